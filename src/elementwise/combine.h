#pragma once
#include "elementwise/rearranged.h"
#include "elementwise/shared.h"

// combineSlice chooses the loop that suits the places of the elements:
//     all in one run                    a single loop
//     small objects, something shared   what is shared stays in registers
//     adjacent elements                 object by object, or row by row
//     transposed sources                small squares in registers, others rearranged in blocks
//     elements apart                    one by one
// An extent that is a Length, not a Shape, spares the machine code for more than one row.
namespace vmkm::elementwise {

template <class Op, class Extent, class View, class... Sources>
void combineAdjacent(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const Shape shape = extent;
    std::ptrdiff_t length = shape.width, rows = shape.height;
    const auto objects = [&]<int N>() __attribute__((always_inline)) { combineObjects<N>(op, count, dst, source...); };
    const auto squares = [&]<int order>() __attribute__((always_inline)) { combineRows<order>(op, length, rows, count, dst, source...); };
    if constexpr (std::is_same_v<Extent, Shape>) {
        const std::ptrdiff_t row = length * sizeof(typename View::Element);
        if (dst.rowStride == row && (rowsFollow(source, row) && ...)) length *= std::exchange(rows, 1);
        if (rows == 1 ? withKnown<9, 16, 25, 36>(length, objects) : rows == length && withKnown<3, 4, 5, 6>(length, squares)) return;
    } else {
        if (withKnown<3, 4, 5, 6>(length, objects)) return;
    }
    squares.template operator()<0>();
}

template <class Op, class View, class... Sources>
void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    const std::ptrdiff_t row = shape.width * size;
    const auto squares = [&]<int N>() __attribute__((always_inline)) {
        if constexpr ((isMatrix<Sources> && ...)) {
            const bool plain[]{elementsFollow(source, size)...};
            if (plain[0]) return combineSquares<N, false, true>(op, count, dst, source...);
            if (plain[1]) return combineSquares<N, true, false>(op, count, dst, source...);
        }
        if constexpr (N == 3 && strided<View>)
            if (objectsFollow(dst, N * row) && (objectsFollow(source, N * row) && ...))
                return combineTransposedSquares<N, fullLanes<typename View::Element>>(op, count, dst, source...);
        combineTransposedSquares<N, 1>(op, count, dst, source...);
    };
    const bool gapless = dst.rowStride == row && ((elementsFollow(source, row) || rowsFollow(source, row)) && ...);
    if (shape.width == shape.height && gapless && withKnown<3, 4, 5, 6>(shape.width, squares)) return;
    constexpr std::ptrdiff_t fewElements = 128;  // for which copying does not pay
    if (shape.elements() * (strided<View> ? count : 1) < fewElements) return combineEach(op, shape, count, dst, allEqual(source)...);
    combineRearranged(op, shape, count, dst, source...);
}

template <class Op, class Extent, class View, class... Sources>
[[gnu::noinline]] void combineMembers(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    constexpr bool matrices = std::is_same_v<Extent, Shape>;
    const Shape shape = extent;
    if constexpr (matrices)
        if (shape.width == 1 && shape.height > 1)  // a column is as good as a row
            return combineMembers(op, shape.transposed(), count, dst.transposed(), source.transposed()...);
    if (dst.elemStride == size) {
        if ((elementsFollow(source, size) && ...)) return combineAdjacent(op, extent, count, dst, source...);
        if constexpr (matrices)
            if (((elementsFollow(source, size) || rowsFollow(source, size)) && ...))
                return combineTransposed(op, shape, count, dst, source...);
    }
    if constexpr (strided<View>)
        if (count > 1 && dst.objStride < dst.elemStride) return combineAcross(op, shape, count, dst, allEqual(source)...);
    const auto rows = [&]<int columns>() __attribute__((always_inline)) {
        combineEach<columns>(op, shape, count, dst, allEqual(source)...);
    };
    if (!withKnown<3, 4, 5, 6>(shape.width, rows)) rows.template operator()<0>();
}

// All elements in one loop; false when they are not one run.
template <class Op, class Extent, class T, class... Sources>
[[gnu::always_inline]] inline bool combineWhole(Op op, Extent extent, std::ptrdiff_t count, const Strided<T>& dst,
                                                const Sources&... source) {
    if (!isRun(dst, extent, count) || !(isRun(source, extent, count) && ...)) return false;
    combineRun(op, Shape(extent).elements() * count, dst.base, adjacentRow(source, 0, 0)...);
    return true;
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
[[gnu::noinline]] void combineSlice(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    if constexpr (strided<View>)
        if (combineWhole(op, extent, count, dst, unmarked(source)...)) return;
    if constexpr (byElement<View>) {
        combineScattered(op, extent, count, dst, source...);
    } else if constexpr ((holdingPays<View, Sources> || ...)) {
        const auto combine = [&](const auto&... source) {
            const std::ptrdiff_t done = combineHeld(op, extent, count, dst, source...);
            if (done < count) combineMembers(op, extent, count - done, dst.from(done), unmarked(source.from(done))...);
        };
        if constexpr (std::is_same_v<Extent, Shape>) combine(InOrder<Sources>(source, extent).source...);
        else combine(source...);
    } else {
        combineMembers(op, extent, count, dst, unmarked(source)...);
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
