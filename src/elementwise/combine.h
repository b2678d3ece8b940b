#pragma once
#include "elementwise/operations.h"
#include "elementwise/transposed.h"

// Chooses the loop that suits the places of the elements:
//     all in one run        a single loop
//     adjacent elements     member by member, or row by row
//     transposed sources    small ones in registers, others in squares
//     elements apart        one by one
namespace vmkm::elementwise {

// All elements in one loop; false when they are not one run.
template <class Op, class T, class... Sources>
[[gnu::always_inline]] inline bool combineWhole(Op op, Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const Sources&... source) {
    if (!isRun(dst, shape, count) || !(isRun(source, shape, count) && ...)) return false;
    combineRun(op, shape.elements() * count, dst.base, firstRow(source, 0)...);
    return true;
}

// If `mixed`, the last of two sources is not transposed.
template <bool mixed, class Op, class View, class... Sources>
[[gnu::always_inline]] inline void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    if (const auto loop = smallLoopFor<mixed, 0x33, 0x44, 0x22, 0x23, 0x32, 0x34, 0x43, 0x55, 0x66>(op, shape, count, dst, source...))
        return loop(op, shape, count, dst, source...);
    const auto both = merged(op);
    if constexpr (isStrided<View>)
        if (const auto loop = smallLoopFor<mixed, 0x36, 0x63, 0x39, 0x93, 0x77, 0x88, 0x24, 0x42, 0x28>(both, shape, count, dst, source...))
            return loop(both, shape, count, dst, source...);
    if (std::min(shape.width, shape.height) >= fullLanes<typename View::Element>)
        return combineInSquares<mixed>(both, shape, count, dst, source...);
    combineEach(both, shape, count, dst, allEqual(source)...);
}
template <class Op, class View, class X, class... Y>
[[gnu::noinline]] void combineBesideTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const X& x, const Y&... y) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    if constexpr ((isMatrix<Y> && ...)) {
        if (elementsFollow(x, size)) return combineTransposed<true>(swapped(op), shape, count, dst, y..., x);
        if ((elementsFollow(y, size) && ...)) return combineTransposed<true>(op, shape, count, dst, x, y...);
    }
    combineTransposed<false>(op, shape, count, dst, x, y...);
}
// A small single matrix stays in registers.
template <class Op, class T, class X>
[[gnu::noinline]] void combineWithSingle(Op op, Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const X& x, const Shared<X>& y) {
    if (count > 3 && elementsFollow(y, sizeof(T)))
        if (const auto loop = smallLoopFor<true, 0x22, 0x23, 0x32, 0x33, 0x34, 0x43, 0x44, 0x36, 0x63>(op, shape, count, dst, x, y))
            return loop(op, shape, count, dst, x, y);
    combineBesideTransposed(op, shape, count, dst, x, y.source);
}

// Elements of a row that lie apart. A column is as good as a row.
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineEveryElement(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    if (shape.width == 1 && shape.height > 1)
        return combineEveryElement(op, shape.transposed(), count, dst.transposed(), source.transposed()...);
    if (count == 1 && shape.height == 1) return combineApart(op, shape.width, row(dst.member(0), 0), row(source.member(0), 0)...);
    if constexpr (isStrided<View>) {
        if (count > 1 && dst.objStride < dst.elemStride) return combineAcross(op, shape, count, dst, source...);
        if (count > 3 && shape.height == 1)
            return combineEveryElement(op, {shape.width, int32_t(count)}, 1, asRows(dst), asRows(source)...);
    }
    if (!withConstant<2, 6>(shape.width, [&](auto columns) { combineEach<columns>(op, shape, count, dst, source...); }))
        combineEach(op, shape, count, dst, source...);
}

template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineScattered(Op op, Shape shape, std::ptrdiff_t count, const Scattered<T>& dst, const Sources&... source) {
    // The loop over the members is begun again for each element: that takes long for few.
    if (count > 3 || (count > 1 && (shape.width == 1 || count >= shape.elements()))) return combineAcross(op, shape, count, dst, source...);
    if (count > 1 || shape.width != shape.height || shape.width > 6) return combineEach(op, shape, count, dst, source...);

    T results[6 * 6];  // `dst` may be a transposed source
    const Strided<T> square = Dense<T>{results}.view(shape);
    combineEach(op, shape, 1, square, source...);
    copyRows<0, false>(square, dst, shape.width, shape.height, 1);
}

template <class Op, class Extent, class View, class... Sources>
[[gnu::noinline]] void combineSlice(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... sources) {
    if constexpr (isStrided<View>)
        if (combineWhole(op, extent, count, dst, sources...)) return;

    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    constexpr bool matrices = std::is_same_v<Extent, Shape>;
    const Shape shape = extent;
    const auto members = [&](const auto&... source) __attribute__((always_inline)) {
        if (matrices && shape.width == 1) {
            if (isRow(dst, shape) && (isRow(source, shape) && ...)) return combineAdjacent(op, extent, count, dst, source...);
        } else if (dst.elemStride == size) {
            if ((elementsFollow(source, size) && ...)) return combineAdjacent(op, extent, count, dst, source...);
            if constexpr (matrices)
                if ((areLines(source) && ...)) {
                    if constexpr (requires { combineWithSingle(op, shape, count, dst, source...); })
                        return combineWithSingle(op, shape, count, dst, source...);
                    return combineBesideTransposed(op, shape, count, dst, unmarked(source)...);
                }
        }
        combineEveryElement(merged(op), shape, count, dst, allEqual(source)...);
    };
    if constexpr (!matrices) return members(sources...);
    // Nothing when the results lie apart; in a list, where all sources are transposed, only for many members.
    const bool gains = dst.elemStride == size && (isStrided<View> || count > 15 || (elementsFollow(sources, size) || ...));
    [&](auto... inOrder) { members(inOrder(sources, shape, gains ? count : 0)...); }(InOrder<Sources>{}...);
}

// What the road of a call leads to. Results that lie apart, and a single object without gaps, go straight to their loops.
template <class Op, class Extent> struct Combine {
    Extent extent;

    template <class View, class... Sources>
    [[gnu::always_inline]] void operator()(auto count, void*, const View& dst, const Sources&... source) const {
        constexpr std::ptrdiff_t size = sizeof(typename View::Element);
        constexpr bool array = std::is_same_v<decltype(count), int32_t>;
        // Of single objects: copies, for only these calls need them in memory.
        const auto passed = []<class Any>(const Any& view) -> std::conditional_t<array, const Any&, Any> { return view; };
        if constexpr (byElement<View>) combineScattered(Op{}, extent, count, dst, source...);
        else if (dst.elemStride != size && Shape(extent).width > 1)
            combineEveryElement(merged(Op{}), extent, count, passed(dst), passed(allEqual(source))...);
        else if constexpr (array) combineSlice(Op{}, extent, count, dst, source...);
        else if (!combineWhole(Op{}, extent, 1, dst, source...)) {
            if constexpr (std::is_same_v<Extent, const Shape>)
                if (dst.elemStride == size && (areLines(source) && ...) && !(elementsFollow(source, size) && ...))
                    return combineBesideTransposed(Op{}, extent, 1, passed(dst), passed(source)...);
            combineSlice(Op{}, extent, 1, passed(dst), passed(source)...);
        }
    }
};

}  // namespace vmkm::elementwise
