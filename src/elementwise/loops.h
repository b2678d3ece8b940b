#pragma once
#include "elementwise/kernels.h"
#include "elementwise/sources.h"
#include "elementwise/squares.h"

// The loops over objects, one for each way in which their elements may lie. All copy the operands, which then stay in registers:
// a store might change what a reference refers to.
namespace vmkm::elementwise {

// A function of k that gives the N adjacent elements for result k, or those for `together` results that follow each other.
template <int N, int together, class View> auto held(const View& view) {
    return [=](std::ptrdiff_t k) { return view.member(k).base; };
}
template <int N, int together, class View> auto held(const Shared<View>& shared) {
    using T = std::remove_const_t<typename View::Element>;
    using Rows = Row<T, together * N>;
    const auto* const base = shared.source.member(0).base;
    return [rows = Rows::gather([=](int place) { return load(base + place % N); })](std::ptrdiff_t) -> const Rows& { return rows; };
}
template <int N, int together, class View> auto held(const Numbers<View>& numbers) {
    return [view = numbers.view](std::ptrdiff_t k) __attribute__((always_inline)) {
        const auto* const first = view.member(k).base;
        if constexpr (together == 1) {
            return load(first);
        } else {
            using T = std::remove_const_t<typename View::Element>;
            const auto several = Row<T, together>::load(first);
            return Row<T, together * N>::gather([=](int place) __attribute__((always_inline)) { return T{several.head[place / N]}; });
        }
    };
}
template <int N, int together, class View> auto held(const Shared<Numbers<View>>& shared) {
    return [number = load(shared.source.view.member(0).base)](std::ptrdiff_t) { return number; };
}

// Objects of N adjacent elements, so many of them `together`. Returns how many are done.
template <int N, int together = 1, class Op, class View, class... Sources>
[[gnu::noinline]] std::ptrdiff_t combineObjects(Op op, std::ptrdiff_t count, const View& to, const Sources&... from) {
    std::ptrdiff_t k = 0;
    [&](auto dst, auto... source) {
        const auto next = [&]() __attribute__((always_inline)) {
            combine<together * N>(op, dst.member(k).base, source(k)...);
            k += together;
        };
        if constexpr (strided<View> &&
                      N < ((isMatrix<Sources> && ...) ? 9 : 5))  // a loop within one cache line runs slower on some processors
            while (k <= count - 2 * together) next(), next();
        while (k <= count - together) next();
    }(to, held<N, together>(from)...);
    return k;
}
// Rows of adjacent elements, in squares of a known order or in any shape.
template <int order, class Op, class View, class... Sources>
[[gnu::noinline]] void combineRows(Op op, std::ptrdiff_t length, std::ptrdiff_t rows, std::ptrdiff_t count, const View& to,
                                   const Sources&... from) {
    [&](auto dst, auto... source) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            if constexpr (order > 0) {
#pragma GCC unroll 6
                for (int i = 0; i < order; ++i) combine<order>(op, dst.member(k).at(i, 0), adjacentRow(source, k, i)...);
            } else {
                for (std::ptrdiff_t i = 0; i < rows; ++i) combineRun(op, length, dst.member(k).at(i, 0), adjacentRow(source, k, i)...);
            }
    }(to, from...);
}
// N x N squares without gaps, some sources transposed.
template <int N, bool... transposed, class Op, class View, class... Sources>
[[gnu::noinline]] void combineSquares(Op op, std::ptrdiff_t count, const View& to, const Sources&... from) {
    const auto square = []<bool isTransposed>(auto elements, std::bool_constant<isTransposed>) __attribute__((always_inline)) {
        if constexpr (isTransposed) return transposedSquare<N>(elements);
        else return elements;
    };
    [&](auto dst, auto... source) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            combine<N * N>(op, dst.member(k).base, square(adjacentRow(source, k, 0), std::bool_constant<transposed>{})...);
    }(to, from...);
}
// All sources transposed: one transposition will do, that of the results.
template <int N, int together, class Op, class View, class... Sources>
[[gnu::noinline]] void combineTransposedSquares(Op op, std::ptrdiff_t count, const View& to, const Sources&... source) {
    using T = typename View::Element;
    std::ptrdiff_t k = 0;
    [&](auto dst, auto... source) {
        for (; k <= count - together; k += together)
            transposedSquares<N>(combined<T, together * N * N>(op, adjacentRow(source, k, 0)...)).store(dst.member(k).base);
    }(to, source...);
    if constexpr (together > 1) combineTransposedSquares<N, 1>(op, count - k, to.from(k), source.from(k)...);
}
// Rows of elements that lie apart; `columns` is their number, or 0 when it is not known.
template <int columns = 0, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineEach(Op op, Shape shape, std::ptrdiff_t count, const Target& to, const Sources&... from) {
    [&](auto dst, auto... source) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            for (std::ptrdiff_t i = 0; i < shape.height; ++i)
                combineApart<columns>(op, shape.width, row(dst.member(k), i), row(source.member(k), i)...);
    }(to, from...);
}
// Element by element, each for all results of a block.
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineAcross(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const std::ptrdiff_t block = std::max<std::ptrdiff_t>(8192 / dst.objStride, 16);  // stays in the first cache
    for (std::ptrdiff_t k = 0; k < count; k += block)
        for (std::ptrdiff_t i = 0; i < shape.height; ++i)
            for (std::ptrdiff_t j = 0; j < shape.width; ++j)
                combineLine(op, std::min(block, count - k), Steps{dst.member(k).at(i, j), dst.objStride},
                            Steps{source.member(k).at(i, j), source.objStride}...);
}

}  // namespace vmkm::elementwise
