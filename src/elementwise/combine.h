#pragma once
#include <algorithm>
#include <utility>

#include "elementwise/sources.h"
#include "frame/operands.h"
#include "move/transposing.h"

// combineArrays runs an operation over arrays of matrices or vectors, in the way that suits the places of their elements.
namespace vmkm {

template <bool... transposed, class Op, class Extent, class Target, class... Sources>
void combineArrays(Op op, Extent extent, std::ptrdiff_t count, const Target& dst, const Sources&... source);

namespace elementwise {

constexpr std::ptrdiff_t blockBytes = 8192;  // of each operand: so much of all of them stays in the first cache

// Calls `use` with the number as a constant; false when it is none of the known ones.
template <int... known, class Use> bool withKnown(std::ptrdiff_t number, const Use& use) {
    return ((number == known && (use.template operator()<known>(), true)) || ...);
}

// ---- Adjacent elements in every row ----

// Results of N elements without gaps; `together` so many that follow each other without gaps, too.
template <int N, int together = 1, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineRuns(Op op, std::ptrdiff_t count, const Target& to, const Sources&... source) {
    std::ptrdiff_t k = 0;
    [&](auto dst, auto... held) {
        for (; k <= count - together; k += together) combine<together * N>(op, dst.member(k).base, held(k)...);
    }(to, source.template held<N, together>()...);
    if constexpr (together > 1) combineRuns<N>(op, count - k, to.from(k), from(source, k)...);
}
// Results of any shape, or squares of a known order.
template <int order, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineRows(Op op, std::ptrdiff_t length, std::ptrdiff_t rows, std::ptrdiff_t count, const Target& to,
                                   const Sources&... from) {
    [&](auto dst, auto... source) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            if constexpr (order > 0) {
#pragma GCC unroll 6
                for (int i = 0; i < order; ++i) combine<order>(op, dst.member(k).at(i, 0), source.row(k, i)...);
            } else {
                for (std::ptrdiff_t i = 0; i < rows; ++i) combine(op, length, dst.member(k).at(i, 0), source.row(k, i)...);
            }
    }(to, from...);
}

// The number of elements when each operand is one run without gaps, otherwise 0.
template <class T, class... Sources>
[[gnu::always_inline]] inline std::ptrdiff_t wholeRun(Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const Sources&... source) {
    const std::ptrdiff_t element = sizeof(T), row = element * shape.width, matrix = row * shape.height;
    const bool whole = dst.elemStride == element && (source.elementsFollow(element) && ...) &&
                       (shape.height == 1 || (dst.rowStride == row && (source.rowsFollow(row) && ...))) &&
                       (count == 1 || (dst.objStride == matrix && (source.matricesFollow(matrix) && ...)));
    return whole ? shape.elements() * count : 0;
}
template <class Op, class T, class... Runs> [[gnu::noinline]] void combineRun(Op op, std::ptrdiff_t elements, T* dst, Runs... source) {
    combine(op, elements, dst, source...);
}

template <class Op, class Extent, class Target, class... Sources>
[[gnu::noinline]] void combineAdjacent(Op op, Extent extent, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    using T = typename Target::Element;
    constexpr std::ptrdiff_t size = sizeof(T);
    const Shape shape = extent;
    std::ptrdiff_t length = shape.width, rows = shape.height;
    if (rows > 1 && dst.rowStride == length * size && (source.rowsFollow(length * size) && ...)) length *= std::exchange(rows, 1);

    const auto runs = [&]<int N>() {
        if constexpr (requires { dst.objStride; } && N < 16)
            if (dst.objStride == N * size && (source.canJoin(N * size) && ...))
                return combineRuns<N, fullLanes<T>>(op, count, dst, source...);
        combineRuns<N>(op, count, dst, source...);
    };
    const auto squares = [&]<int order>() { combineRows<order>(op, length, rows, count, dst, asMembers(dst, source)...); };
    if constexpr (std::is_same_v<Extent, Shape>) {
        if (rows == 1 && withKnown<4, 9, 16, 25, 36>(length, runs)) return;
        if (rows == length && withKnown<3, 4, 5, 6>(length, squares)) return;
    } else {
        if (withKnown<3, 4, 5, 6>(length, runs)) return;
    }
    squares.template operator()<0>();
}

// ---- Squares without gaps, transposed sources among them ----

template <int N, bool... transposed, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineSquares(Op op, std::ptrdiff_t count, const Target& to, const Sources&... from) {
    const auto hold = []<bool isTransposed>(const auto& source, std::bool_constant<isTransposed>) {
        if constexpr (isTransposed) return source.template heldTransposed<N>();
        else return source.template held<N * N>();
    };
    [&](auto dst, auto... held) {
        for (std::ptrdiff_t k = 0; k < count; ++k) combine<N * N>(op, dst.member(k).base, held(k)...);
    }(to, hold(from, std::bool_constant<transposed>{})...);
}
// All sources transposed: one transposition will do, that of the result.
template <int N, int together = 1, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineTransposedSquares(Op op, std::ptrdiff_t count, const Target& to, const Sources&... source) {
    using T = typename Target::Element;
    std::ptrdiff_t k = 0;
    [&](auto dst, auto... held) {
        for (; k <= count - together; k += together)
            transposedSquares<N>(combined<T, together * N * N>(op, held(k)...)).store(dst.member(k).base);
    }(to, source.template held<N * N, together>()...);
    if constexpr (together > 1) combineTransposedSquares<N>(op, count - k, to.from(k), from(source, k)...);
}

// ---- Other transposed sources: put in the order of the results, a block at a time ----

template <class T> Strided<T> part(const Strided<T>& view, std::ptrdiff_t i, std::ptrdiff_t j) {
    return {view.member(0).at(i, j), view.objStride, view.rowStride, view.elemStride};
}

template <bool transposed, class Source> struct Block {
    Source operator()(const Source& source, Shape, std::ptrdiff_t, std::ptrdiff_t i, std::ptrdiff_t j) const {
        if constexpr (isMatrix<Source>) return {part(source.view, i, j)};
        else return source;
    }
};
template <template <class> class Kind, class View> struct Block<true, Kind<View>> {
    using T = typename Kind<View>::T;
    alignas(16) T elements[blockBytes / sizeof(T)];

    Kind<View> operator()(const Kind<View>& source, Shape shape, std::ptrdiff_t count, std::ptrdiff_t i, std::ptrdiff_t j) {
        constexpr std::ptrdiff_t size = sizeof(T);
        constexpr bool shared = std::is_same_v<Kind<View>, Shared<View>>;
        const Strided<T> block{elements, shared ? 0 : shape.elements() * size, shape.width * size, size};
        transposeMatrices(part(source.view, i, j).transposed(), block, shape.transposed(), shared ? 1 : static_cast<int32_t>(count));
        return {{elements, block.objStride, block.rowStride, size}};
    }
};

template <bool... transposed, class Op, class T, class... Sources>
[[gnu::noinline]] void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const Sources&... source) {
    constexpr std::ptrdiff_t most = blockBytes / sizeof(T), side = 32;
    static_assert(side * side <= most);
    const bool small = shape.elements() <= most;
    const std::ptrdiff_t width = small ? shape.width : side, height = small ? shape.height : side,
                         members = small ? most / shape.elements() : 1;

    [&](auto... block) {
        for (std::ptrdiff_t k = 0; k < count; k += members)
            for (std::ptrdiff_t i = 0; i < shape.height; i += height)
                for (std::ptrdiff_t j = 0; j < shape.width; j += width) {
                    const Shape here{static_cast<int32_t>(std::min(width, shape.width - j)),
                                     static_cast<int32_t>(std::min(height, shape.height - i))};
                    const std::ptrdiff_t now = std::min(members, count - k);
                    combineArrays<(transposed && false)...>(op, here, now, part(dst.from(k), i, j),
                                                            block(from(source, k), here, now, i, j)...);
                }
    }(Block<transposed, Sources>{}...);
}
template <bool... transposed, class Op, class T, class... Sources>
void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const Tabled<T>& dst, const Sources&... source) {
    for (std::ptrdiff_t k = 0; k < count; ++k) combineTransposed<transposed...>(op, shape, 1, single(dst, k), single(source, k)...);
}

// ---- Elements apart from each other ----

template <int columns, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineEach(Op op, Shape shape, std::ptrdiff_t count, const Target& to, const Sources&... from) {
    [&](auto dst, auto... source) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            for (std::ptrdiff_t i = 0; i < shape.height; ++i)
                combineApart<columns>(op, shape.width, row(dst.member(k), i), source.walk(k, i)...);
    }(to, from...);
}
// Element by element, each for all results of a block.
template <class Op, class Target, class... Sources>
[[gnu::noinline]] void combineAcross(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    const std::ptrdiff_t block = std::max<std::ptrdiff_t>(blockBytes / dst.objStride, 16);
    for (std::ptrdiff_t k = 0; k < count; k += block)
        for (std::ptrdiff_t i = 0; i < shape.height; ++i)
            for (std::ptrdiff_t j = 0; j < shape.width; ++j)
                combineLine(op, std::min(block, count - k), Steps{dst.member(k).at(i, j), dst.objStride}, source.across(k, i, j)...);
}

template <class Op, class Target, class... Sources>
void combineScattered(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    const auto each = [&]<int columns>() { combineEach<columns>(op, shape, count, dst, asMembers(dst, source)...); };
    if constexpr (requires { dst.elemStride; }) {
        if constexpr (requires { dst.objStride; })
            if (dst.objStride < dst.elemStride && count > 1) return combineAcross(op, shape, count, dst, source...);
        if (withKnown<3, 4, 5, 6>(shape.width, each)) return;
    } else {
        if (count > 1) return combineAcross(op, shape, count, dst, source...);
    }
    each.template operator()<0>();
}

// ---- The choice ----

template <class Op, class Extent, class Target, class... Sources>
[[gnu::noinline]] void combinePlain(Op op, Extent extent, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    constexpr std::ptrdiff_t size = sizeof(typename Target::Element);
    if (dst.elemStride == size && (source.elementsFollow(size) && ...)) return combineAdjacent(op, extent, count, dst, source...);
    combineScattered(op, extent, count, dst, source...);
}

template <bool... transposed, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineMatrices(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    constexpr std::ptrdiff_t size = sizeof(typename Target::Element);
    if (shape.width == 1)  // a column is as good as a row
        return combinePlain(op, shape.transposed(), count, dst.transposed(), turned(source)...);
    if constexpr ((transposed || ...)) {
        const std::ptrdiff_t row = shape.width * size;
        const auto squares = [&]<int N>() {
            if constexpr ((transposed + ...) == 1) return combineSquares<N, transposed...>(op, count, dst, source...);
            else if constexpr (N == 3 && requires { dst.objStride; })
                if (dst.objStride == N * row && (source.canJoin(N * row) && ...))
                    return combineTransposedSquares<N, fullLanes<typename Target::Element>>(op, count, dst, source...);
            combineTransposedSquares<N>(op, count, dst, source...);
        };
        if (dst.elemStride == size && ((transposed ? source.rowsFollow(size) : source.elementsFollow(size)) && ...)) {
            if (shape.width == shape.height && dst.rowStride == row &&
                ((transposed ? source.elementsFollow(row) : source.rowsFollow(row)) && ...) && withKnown<3, 4, 5, 6>(shape.width, squares))
                return;
            return combineTransposed<transposed...>(op, shape, count, dst, source...);
        }
    }
    combinePlain(op, shape, count, dst, source...);
}

}  // namespace elementwise

// `transposed`: which sources are. Their views already are as the operation uses them.
template <bool... transposed, class Op, class Extent, class Target, class... Sources>
[[gnu::always_inline]] inline void combineArrays(Op op, Extent extent, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    using namespace elementwise;
    if constexpr (requires { dst.elements; }) {
        combineScattered(op, extent, count, dst, source...);
    } else {
        if constexpr (requires { dst.objStride; })
            if (const std::ptrdiff_t run = wholeRun(extent, count, dst, source...))
                return combineRun(op, run, dst.base, source.row(0, 0)...);
        if constexpr (std::is_same_v<Extent, Shape>) combineMatrices<transposed...>(op, extent, count, dst, source...);
        else combinePlain(op, extent, count, dst, source...);
    }
}

}  // namespace vmkm
