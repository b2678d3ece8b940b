#pragma once
#include "elementwise/apart.h"
#include "elementwise/operations.h"
#include "elementwise/transposed.h"

// Chooses the loops that suit the places of the elements.
//
//     all elements in one run                 combineRun                  rows.h
//     rows of adjacent elements               combineAdjacent             adjacent.h
//     the same, but some sources transposed   combineTransposed           transposed.h
//     small squares in place of such a source combineSquaresInPlace       apart.h
//     members one within the other            combineElementByElement     apart.h
//     a pointer for each element              combinePerElement           apart.h
//     others                                  combineRowsApart            apart.h
//
// Each is a call of its own: so the choice stays short, which shows in the time of a single member.
//
// Some shapes have faster loops: see isJoined and loopFor in adjacent.h, isSmall in transposed.h, and combineRowsApart in apart.h.
namespace vmkm::elementwise {

// `Extent` is the Shape of matrices, or the Length of vectors, whose loops are compiled for one row. `count` is a number, or a Constant.
template <class Op, class Extent, class Count, class View, class... Sources>
void combine(Op op, Extent extent, Count count, const View& dst, const Sources&... source);

template <class Op, class Extent, class View, class... Sources>
[[gnu::noinline]] void combineMembers(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    constexpr bool matrices = std::is_same_v<Extent, Shape>;
    const Shape shape = extent;
    if constexpr (!requires { dst.elemStride; }) {
        combinePerElement(op, shape, count, dst, source...);
    } else {
        if constexpr (matrices)
            if (shape.height > 1 && (shape.width == 1 || move::liesColumnByColumn(dst, shape)))  // columns are as good as rows
                return combine(op, shape.transposed(), count, dst.transposed(), source.transposed()...);
        if (shape.width == 1 || areAdjacent<T>(dst, source...)) return combineAdjacent(op, extent, count, dst, source...);
        if constexpr (matrices) {
            const auto hasAdjacentLines = [](const auto& matrix) { return areAdjacent<T>(matrix) || areAdjacent<T>(matrix.transposed()); };
            if (areAdjacent<T>(dst) && everyMatrix(hasAdjacentLines, source...)) return combineTransposed(op, shape, count, dst, source...);
            if (replaceOthers(shape, dst, source...)) return combineSquaresInPlace(op, shape, count, dst, source...);
        }
        if constexpr (isStandard<View>)  // members may lie one within the other
            if (count > 1 && dst.objStride < dst.elemStride) return combineElementByElement(op, shape, count, dst, source...);
        combineRowsApart(op, extent, count, dst, source...);
    }
}

// All elements in one run are the fastest, and a single member often is one.
template <class Op, class Extent, class Count, class View, class... Sources>
void combine(Op op, Extent extent, Count count, const View& dst, const Sources&... source) {
    const Shape shape = extent;
    if constexpr (isStandard<View> && !(repeats<Sources> || ...)) {
        const auto isRun = [=](const auto& array) {
            constexpr std::ptrdiff_t size = sizeof(typename View::Element);
            return (array.elemStride == size || shape.width == 1) && (shape.height == 1 || array.rowStride == shape.width * size) &&
                   (count == 1 || array.objStride == shape.elements() * size);
        };
        if (everyMatrix(isRun, dst, source...)) return combineRun(op, shape.elements() * count, dst.base, rowOf(source.member(0))...);
    }
    // Of a single member, copies: they let everything else stay in registers.
    if constexpr (requires { Count::value; }) combineMembers(op, extent, 1, View(dst), Sources(source)...);
    else combineMembers(op, extent, count, dst, source...);
}

}  // namespace vmkm::elementwise
