#pragma once
#include <numeric>

#include "elementwise/loops.h"

// Arrays beside a single object, which is written out in the order of the results and then stays in registers.
namespace vmkm::elementwise {

// Whether a matrix is one run of elements without gaps, or an operand one run for all members, or one number for all.
template <class View> [[gnu::always_inline]] inline bool isRow(const View& view, Shape shape) {
    const std::ptrdiff_t size = sizeof(typename View::Element);
    return view.elemStride == size && (shape.height == 1 || view.rowStride == size * shape.width);
}
template <class View> bool isRow(const Numbers<View>&, Shape) { return true; }
template <class View> [[gnu::always_inline]] inline bool isRun(const View& view, Shape shape, std::ptrdiff_t count) {
    if constexpr (strided<View>)
        if (count > 1 && view.objStride != std::ptrdiff_t{sizeof(typename View::Element)} * shape.width * shape.height) return false;
    return isRow(view, shape);
}
template <class View> [[gnu::always_inline]] inline bool isRun(const Numbers<View>& numbers, Shape, std::ptrdiff_t count) {
    if constexpr (strided<View>) return count == 1 || numbers.view.objStride == 0;
    else return false;
}

// Whether the members follow each other without gaps, or need not.
template <class View> bool follows(const View& view, Shape shape) {
    if constexpr (strided<View>) return view.objStride == shape.elements() * std::ptrdiff_t{sizeof(typename View::Element)};
    else return false;
}
template <class View> bool follows(const Numbers<View>& numbers, Shape) {
    if constexpr (strided<View>) return numbers.view.objStride == sizeof(typename View::Element);
    else return false;
}
template <class Source> bool follows(const Shared<Source>&, Shape) { return true; }

// A single matrix in the order of the results.
constexpr int mostWritten = 64;  // elements
template <class Source> struct WrittenOut {
    const Source& operator()(const Source& source, Shape) const { return source; }
};
template <class View>
    requires isMatrix<View>
struct WrittenOut<Shared<View>> {
    using T = std::remove_const_t<typename View::Element>;
    T elements[mostWritten];
    const T* first = elements;
    Shared<View> written;

    WrittenOut() {}  // leaves the elements as they are
    WrittenOut(const WrittenOut&) = delete;

    // By reference: what is stored in pieces and then copied whole takes several times as long.
    [[gnu::noinline]] const Shared<View>& operator()(const Shared<View>& shared, Shape shape) {
        constexpr std::ptrdiff_t size = sizeof(T);
        const Matrix<const T> from = shared.source.member(0);
        T* to = elements;
        for (int i = 0; i < shape.height; ++i)
            for (int j = 0; j < shape.width; ++j) *to++ = load(from.at(i, j));
        if constexpr (strided<View>) written.source = {first, 0, shape.width * size, size};
        else written.source = {&first, 0, 0, shape.width * size, size};
        return written;
    }
};

// Whether that pays. Where a loop of their own takes transposed sources, it does so late.
template <class Source> bool paysToWrite(const Source&, Shape, std::ptrdiff_t) { return false; }
template <class View> bool paysToWrite(const Shared<View>& shared, Shape shape, std::ptrdiff_t count) {
    const std::ptrdiff_t elements = shape.elements(), few = strided<View> || shape.width == shape.height ? 64 : 30;
    return elements <= mostWritten && elements * count >= few && !isRow(shared.source, shape);
}

// Small objects without gaps. False when they are not.
template <class Op, class View, class... Sources>
bool combineHeld(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr std::ptrdiff_t lanes = fullLanes<typename View::Element>, most = mostRegisters * lanes;
    const std::ptrdiff_t elements = shape.elements();
    if (elements > mostWritten || !isRow(dst, shape) || !(isRow(unmarked(source), shape) && ...)) return false;

    if constexpr (strided<View>)
        if (count >= lanes && follows(dst, shape) && (follows(source, shape) && ...)) {
            std::ptrdiff_t done = 0;
            withConstant<2, 9>(elements, [&](auto n) { done = combineJoined<n>(op, count, dst, source...); });
            if (done == count) return true;
            if (done) return combineRow<Op>(elements, count - done, dst.from(done), source.from(done)...), true;
        }
    constexpr bool holds = ((isShared<Sources> && isMatrix<Sources>) || ...);
    constexpr std::ptrdiff_t few = 8;  // members
    if (!holds || elements <= most || count < few) return combineRow<Op>(elements, count, dst, source...), true;
    // What is too long for registers goes in pieces.
    const std::ptrdiff_t pieces = (elements + most - 1) / most;
    return combinePieces<Op>(1, elements, (elements + pieces - 1) / pieces, count, dst, source...), true;
}

}  // namespace vmkm::elementwise
