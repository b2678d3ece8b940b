#pragma once
#include "elementwise/rows.h"
#include "move/copying.h"

// Elements that lie apart.
namespace vmkm::elementwise {

// ---- Row by row ----

// The elements of row i, which `next` gives one after another.
using move::row;
template <class T> const Number<T>& row(const Number<T>& number, std::ptrdiff_t) { return number; }

// One element or more, one after another: `length` is a number, or a Constant.
template <class Op, class Length, class Target, class... Sources> void combineInTurn(Op op, Length length, Target dst, Sources... source) {
    const auto combineNext = [&](auto...) { store(dst.next(), op(load(source.next())...)); };
    if constexpr (isConstant<Length>) {
        forEachBelow(length, combineNext);
    } else {
        const auto end = dst.after(length);  // GCC would keep a counter in memory, which takes 1.3 times as long
        do combineNext();
        while (dst.at != end);
    }
}
template <class Op, class Width, class Target, class... Sources>
void combineOneApart(Op op, Width width, std::ptrdiff_t height, const Target& dst, const Sources&... source) {
    for (std::ptrdiff_t i = 0; i < height; ++i) combineInTurn(op, width, row(dst, i), row(source, i)...);
}

// `columns` is the number of elements in a row, or 0 if it is not known. Known ones take 0.6 of the time.
template <int columns, class Op, class Extent, class View, class... Sources>
void combineApart(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const Shape shape = extent;
    const auto combineOne = [=](const auto& to, const auto&... from) {
        if constexpr (columns > 0) combineOneApart(op, Constant<columns>(), shape.height, to, from...);
        else combineOneApart(op, shape.width, shape.height, to, from...);
    };
    forEachMember<0>(count, combineOne, dst, source...);
}
template <class Op, class Extent, class View, class... Sources>
void combineRowsApart(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr int most = 6;  // columns that have a loop of their own
    static constexpr auto loops = tableOf<most + 1>([](auto columns) { return &combineApart<columns, Op, Extent, View, Sources...>; });
    const int columns = Shape(extent).width;
    loops[columns <= most ? columns : 0](op, extent, count, dst, source...);
}

// ---- Element by element, each of all members ----

using move::Steps;
template <class View> auto elementsAt(const View& view, std::ptrdiff_t i, std::ptrdiff_t j) {
    return Steps{view.member(0).at(i, j), view.objStride};
}
template <class M> auto elementsAt(const Single<M>& single, std::ptrdiff_t i, std::ptrdiff_t j) { return Number{load(single.at(i, j))}; }
template <class View> auto elementsAt(const Numbers<View>& numbers, std::ptrdiff_t, std::ptrdiff_t) {
    return elementsAt(numbers.view, 0, 0);
}
template <class T> const Number<T>& elementsAt(const Number<T>& number, std::ptrdiff_t, std::ptrdiff_t) { return number; }

template <class T> bool isRun(const Steps<T>& elements) { return elements.stride == sizeof(T); }
template <class T> bool isRun(const Number<T>&) { return true; }
template <class T> T* rowOf(const Steps<T>& elements) { return elements.at; }

template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineElements(Op op, std::ptrdiff_t count, Steps<T> dst, Sources... source) {
    if (isRun(dst) && (isRun(source) && ...)) return combineRun(op, count, dst.at, rowOf(source)...);
#pragma GCC unroll 6
    for (; count > 0; --count) store(dst.next(), op(load(source.next())...));
}
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineElementByElement(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    // Members that stay in the first cache; or all, if each element of them is a run: then no line is read twice.
    const bool areRuns = isRun(elementsAt(dst, 0, 0)) && (isRun(elementsAt(source, 0, 0)) && ...);
    const std::ptrdiff_t block = areRuns ? count : std::max<std::ptrdiff_t>(8192 / dst.objStride, 16);
    for (std::ptrdiff_t k = 0; k < count; k += block)
        for (std::ptrdiff_t i = 0; i < shape.height; ++i)
            for (std::ptrdiff_t j = 0; j < shape.width; ++j)
                combineElements(op, std::min(block, count - k), elementsAt(dst.from(k), i, j), elementsAt(source.from(k), i, j)...);
}

// ---- In place of a source that is used transposed ----

// Small squares may replace one (vmkm.h): each is computed before any of it is written. On one thread, the first one may also replace a
// matrix that all of them share: so it comes last.
constexpr int32_t largestSquareInPlace = 6;
constexpr bool areSmallSquares(Shape shape) {
    return shape.width == shape.height && shape.width > 1 && shape.width <= largestSquareInPlace;
}
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineSquaresInPlace(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    typename View::Element results[largestSquareInPlace * largestSquareInPlace];
    const auto square = Dense<typename View::Element>{results}.view(shape).member(0);
    for (std::ptrdiff_t k = count - 1; k >= 0; --k) {
        combineOneApart(op, shape.width, shape.height, square, source.member(k)...);
        for (std::ptrdiff_t i = 0; i < shape.height; ++i) move::copyOneByOne(row(square, i), row(dst.member(k), i), shape.width);
    }
}

// Whether small squares do: what is above the diagonal of the first result is below that of a source, or anywhere in one that all share.
template <class View, class... Sources> bool replaceOthers(Shape shape, const View& dst, const Sources&... source) {
    if (!areSmallSquares(shape)) return false;
    const auto* const place = dst.member(0).at(0, 1);
    const auto isReplaced = [=]<class Source>(const Source& one) {
        if constexpr (requires { one.member(0).at(1, 0); })
            return one.member(0).at(1, 0) == place || (repeats<Source> && one.member(0).at(0, 1) == place);
        else return false;
    };
    return (isReplaced(source) || ...);
}

// ---- A pointer for each element ----

template <class Op, class T, class... Sources>
void combinePerElement(Op op, Shape shape, std::ptrdiff_t count, const PerElementView<T>& dst, const Sources&... source) {
    if ((count == 1 && areSmallSquares(shape)) || replaceOthers(shape, dst, source...))
        return combineSquaresInPlace(op, shape, count, dst, source...);
    if (count > 3) return combineElementByElement(op, shape, count, dst, source...);  // reads the pointers once for all members
    combineApart<0>(op, shape, count, dst, source...);
}

}  // namespace vmkm::elementwise
