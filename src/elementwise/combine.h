#pragma once
#include "elementwise/rearranged.h"
#include "elementwise/shared.h"

// combineSlice chooses the loop that suits the places of the elements:
//     all in one run           a single loop
//     beside a single object   it stays in registers
//     adjacent elements        object by object, or row by row
//     transposed sources       small shapes in registers, others rearranged in blocks
//     elements apart           one by one
namespace vmkm::elementwise {

// All elements in one loop; false when they are not one run.
template <class Op, class T, class... Sources>
[[gnu::always_inline]] inline bool combineWhole(Op op, Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const Sources&... source) {
    if (!isRun(dst, shape, count) || !(isRun(source, shape, count) && ...)) return false;
    combineRun(op, shape.elements() * count, dst.base, firstRow(source, 0)...);
    return true;
}

// Rows of adjacent elements. A single object lies like an array of them.
template <class Op, class View, class... Sources>
void combineAdjacent(Op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const std::ptrdiff_t row = shape.width * sizeof(typename View::Element);
    std::ptrdiff_t length = shape.width, rows = shape.height;
    if (dst.rowStride == row && (rowsFollow(source, row) && ...)) length *= std::exchange(rows, 1);
    if constexpr (strided<View> && !(isShared<Sources> || ...))
        if (count == 1 && rows > 1) return combineRow<Op>(length, rows, rowsOfFirst(dst), rowsOfFirst(source)...);
    if (rows == 1) combineRow<Op>(length, count, dst, source...);
    else combinePieces<Op>(rows, length, length, count, dst, source...);
}

// The loop for small matrices without gaps, in a shape that has its own. For objects that lie anywhere, only squares have.
template <class Op, class View, class... Sources> using SmallLoop = void(Op, std::ptrdiff_t, const View&, const Sources&...);
template <class Op, class View, class... Sources>
[[gnu::always_inline]] inline SmallLoop<Op, View, Sources...>* smallLoopFor(Shape shape, std::ptrdiff_t count, const View& dst,
                                                                            const Sources&... source) {
    using T = typename View::Element;
    using Found = SmallLoop<Op, View, Sources...>*;
    constexpr int lanes = fullLanes<T>, mostElements = 32;
    const bool plain[]{isMatrix<Sources> && elementsFollow(source, sizeof(T))...};
    const bool gapless = count > 1 && isRun(dst, shape, count) && (isRun(source.transposed(), shape.transposed(), count) && ...);
    return withConstant<2, 8>(shape.width, [&](auto w) {
        return withConstant<2, 8>(shape.height, [&](auto h) -> Found {
            constexpr int width = decltype(w)::value, height = decltype(h)::value, elements = width * height;
            if constexpr (width == height ? elements <= 25 * lanes : strided<View> && elements <= mostElements) {
                if constexpr ((isMatrix<Sources> && ...)) {
                    if (plain[0]) return &combineSmall<width, height, second, Op, View, Sources...>;
                    if (plain[1]) return &combineSmall<width, height, first, Op, View, Sources...>;
                }
                if constexpr (elements > 16 * lanes)
                    return &combineSmall<width, height, both, Op, View, Sources...>;  // than registers hold
                constexpr int filling = lanes / std::gcd(elements, lanes),
                              together = filling * std::max(1, 4 * lanes / (filling * elements));
                if constexpr (together > 1 && together * elements <= mostRegisters * lanes && strided<View>)
                    if (gapless) return &combineTransposed<width, height, together, Op, View, Sources...>;
                return &combineTransposed<width, height, 1, Op, View, Sources...>;
            }
            return nullptr;
        });
    });
}
// Objects that lie anywhere, one by one in the loop for arrays.
template <class Op, class View, class... Sources>
[[gnu::noinline]] bool combineSingles(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const auto loop = smallLoopFor<Op>(shape, 1, single(dst, 0), single(source, 0)...);
    for (std::ptrdiff_t k = 0; loop && k < count; ++k) loop(op, 1, single(dst, k), single(source, k)...);
    return loop;
}
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineLargeTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr std::ptrdiff_t fewElements = 128;  // for which copying does not pay
    if (shape.elements() * (strided<View> ? count : 1) < fewElements) combineEach(op, shape, count, dst, allEqual(source)...);
    else combineRearranged(op, shape, count, dst, source...);
}
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineBesideTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const std::ptrdiff_t row = shape.width * sizeof(typename View::Element), column = shape.height * sizeof(typename View::Element);
    const auto gapless = [=](const auto& view) { return rowsFollow(view, row) || elementsFollow(view, column); };
    if (dst.rowStride == row && (gapless(source) && ...)) {
        if (const auto loop = smallLoopFor<Op>(shape, count, dst, source...)) return loop(op, count, dst, source...);
        if constexpr (!strided<View>)
            if (combineSingles(op, shape, count, dst, source...)) return;
    }
    combineLargeTransposed(op, shape, count, dst, source...);
}

template <class Op, class View, class... Sources>
void combineColumn(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source);

// Elements of a row that lie apart.
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineEveryElement(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    if constexpr (strided<View>)
        if (count > 1 && dst.objStride < dst.elemStride) return combineAcross(op, shape, count, dst, source...);
    if (!withConstant<3, 6>(shape.width, [&](auto columns) { combineEach<columns>(op, shape, count, dst, source...); }))
        combineEach(op, shape, count, dst, source...);
}

template <class Op, class Extent, class View, class... Sources>
[[gnu::noinline]] void combineMembers(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    constexpr bool matrices = std::is_same_v<Extent, Shape>;
    const Shape shape = extent;
    if constexpr (matrices)
        if (shape.width == 1 && shape.height > 1) return combineColumn(op, shape, count, dst, source...);
    if (dst.elemStride == size) {
        if ((elementsFollow(source, size) && ...)) return combineAdjacent(op, shape, count, dst, source...);
        if constexpr (matrices)
            if (((elementsFollow(source, size) || rowsFollow(source, size)) && ...))
                return combineBesideTransposed(op, shape, count, dst, unmarked(source)...);
    }
    combineEveryElement(op, shape, count, dst, allEqual(unmarked(source))...);
}
template <class Op, class View, class... Sources>  // which is as good as a row
[[gnu::noinline]] void combineColumn(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    combineMembers(op, shape.transposed(), count, dst.transposed(), source.transposed()...);
}

template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineScattered(Op op, Shape shape, std::ptrdiff_t count, const Scattered<T>& dst, const Sources&... source) {
    if (count > 1) return combineAcross(op, shape, count, dst, source...);
    if (shape.width != shape.height || shape.width > 6) return combineEach(op, shape, 1, dst, source...);

    T results[6 * 6];  // `dst` may be a transposed source
    const Strided<T> square = Dense<T>{results}.view(shape);
    combineEach(op, shape, 1, square, source...);
    copyRows<0, false>(square, dst, shape.width, shape.height, 1);
}

template <class Op, class Extent, class View, class... Sources>
void combineArrays(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    if constexpr (((isMatrix<Sources> ? isShared<Sources> : !isShared<Sources>) || ...))
        if (combineHeld(op, extent, count, dst, source...)) return;
    combineMembers(op, extent, count, dst, source...);
}

template <class Op, class Extent, class View, class... Sources>
[[gnu::noinline]] void combineSlice(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    if constexpr (byElement<View>) {
        combineScattered(op, extent, count, dst, source...);
    } else {
        if constexpr (strided<View>)
            if (combineWhole(op, extent, count, dst, unmarked(source)...)) return;
        if constexpr (std::is_same_v<Extent, Shape> && (isShared<Sources> || ...))
            if (count > 1 && (paysToWrite(source, extent, count) || ...))
                return
                    [&](auto... written) { combineArrays(op, extent, count, dst, written(source, extent)...); }(WrittenOut<Sources>{}...);
        combineArrays(op, extent, count, dst, source...);
    }
}

// What the road of a call leads to. A single object without gaps goes straight to the loop.
template <class Op, class Extent> struct Combine {
    Extent extent;

    template <class View, class... Sources>
    [[gnu::always_inline]] void operator()(int32_t count, void*, const View& dst, const Sources&... source) const {
        combineSlice(Op{}, extent, count, dst, source...);
    }
    template <class View, class... Sources>
    [[gnu::always_inline]] void operator()(std::integral_constant<int32_t, 1>, void*, const View& dst, const Sources&... source) const {
        if constexpr (byElement<View>) combineScattered(Op{}, extent, 1, dst, source...);
        else if (!combineWhole(Op{}, extent, 1, dst, source...))
            combineMembers(Op{}, extent, 1, View(dst), Sources(source)...);  // copies, for only this call needs them in memory
    }
};

}  // namespace vmkm::elementwise
