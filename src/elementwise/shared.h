#pragma once
#include "elementwise/loops.h"

// Small arrays beside a single object or an array of numbers: what the results share is read once, and short objects go several
// at a time to fill the registers.
namespace vmkm::elementwise {

// Calls `use` with the number as a constant; false when it is none of the known ones.
template <int... known, class Use> [[gnu::always_inline]] inline bool withKnown(std::ptrdiff_t number, const Use& use) {
    return ((number == known && (use.template operator()<known>(), true)) || ...);
}

// Whether an operand is one run of elements without gaps, or one number for all.
template <class View> [[gnu::always_inline]] inline bool isRun(const View& view, Shape shape, std::ptrdiff_t count) {
    const std::ptrdiff_t size = sizeof(typename View::Element), row = size * shape.width;
    if constexpr (strided<View>)
        if (count > 1 && view.objStride != row * shape.height) return false;
    return view.elemStride == size && (shape.height == 1 || view.rowStride == row);
}
template <class View> [[gnu::always_inline]] inline bool isRun(const Numbers<View>& numbers, Shape, std::ptrdiff_t count) {
    return count == 1 || numbers.view.objStride == 0;
}
// Whether combineObjects may take several together.
template <class View> bool canJoin(const View& view, Shape shape, std::ptrdiff_t count) { return isRun(view, shape, count); }
template <class View> bool canJoin(const Shared<View>& shared, Shape shape, std::ptrdiff_t) { return isRun(shared.source, shape, 1); }
template <class View> bool canJoin(const Shared<Numbers<View>>&, Shape, std::ptrdiff_t) { return true; }
template <class View> bool canJoin(const Numbers<View>& numbers, Shape, std::ptrdiff_t) {
    if constexpr (strided<View>) return numbers.view.objStride == sizeof(typename View::Element);
    else return true;
}

// Whether that pays for such a source. One number for all leaves strided arrays a single run, without any of this.
template <class View, class Source> constexpr bool holdingPays = strided<View> && !isMatrix<Source>;
template <class View, class Source> constexpr bool holdingPays<View, Shared<Source>> = !strided<View> || isMatrix<Source>;

// Small objects without gaps beside what must be repeated for them. Returns how many are done.
template <class Op, class Extent, class View, class... Sources>
std::ptrdiff_t combineHeld(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    std::ptrdiff_t done = 0;
    if (!canJoin(dst, extent, count) || !(canJoin(source, extent, count) && ...)) return done;
    const auto objects = [&]<int N>() __attribute__((always_inline)) {
        constexpr int together = strided<View> && N < 16 ? fullLanes<typename View::Element> : 1;
        done = combineObjects<N, together>(op, count, dst, source...);
    };
    if constexpr (std::is_same_v<Extent, Shape>) withKnown<9, 16, 25, 36>(extent.elements(), objects);
    else withKnown<3, 4, 5, 6>(extent.length, objects);
    return done;
}

// A single matrix beside arrays, brought into the order of the results when it is small.
template <class Source> struct InOrder {
    const Source& source;
    InOrder(const Source& given, Shape) : source(given) {}
};
template <class View>
    requires isMatrix<View>
struct InOrder<Shared<View>> {
    using T = std::remove_const_t<typename View::Element>;
    T elements[6 * 6];
    Strided<const T> copy;
    Shared<View> source;
    [[gnu::noinline]] InOrder(const Shared<View>& given, Shape shape) : source(given) {
        if (elementsFollow(given.source, sizeof(T)) || std::max(shape.width, shape.height) > 6) return;
        copy = Dense<const T>{elements}.view(shape), copy.objStride = 0;
        const Matrix<const T> from = given.source.member(0);
        for (int i = 0; i < shape.height; ++i)
            for (int j = 0; j < shape.width; ++j) elements[i * shape.width + j] = load(from.at(i, j));
        if constexpr (std::is_same_v<View, Strided<const T>>) source = {copy};
        else source = {tabled(copy)};
    }
    InOrder(const InOrder&) = delete;
};

}  // namespace vmkm::elementwise
