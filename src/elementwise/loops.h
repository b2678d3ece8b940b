#pragma once
#include "elementwise/sources.h"
#include "elementwise/transposed.h"

// The loops over objects, one for each way in which their elements may lie. All copy the operands, which then stay in registers:
// a store might change what a reference refers to.
namespace vmkm::elementwise {

// A function of k that gives the row for result k, a number, or what is the same for all results, in registers.
template <class Row, class View> auto held(const Row&, const View& view) {
    return [=](std::ptrdiff_t k) __attribute__((always_inline)) { return firstRow(view, k); };
}
template <class Row, class T> auto held(const Row&, const Tabled<T>& array) {  // a single object would be marked as shared
    return [ objects = array.objects, offset = array.offset ](std::ptrdiff_t k) __attribute__((always_inline)) {
        return shifted(objects[k], offset);
    };
}
template <class Row, class View> auto held(const Row& row, const Shared<View>& shared) {
    return [all = row.load(firstRow(shared.source, 0))](std::ptrdiff_t) -> const auto& { return all; };
}
template <class Row, class View> auto held(const Row&, const Shared<Numbers<View>>& shared) {
    return [number = firstRow(shared.source, 0)](std::ptrdiff_t) { return number; };
}
// A row of adjacent elements for each member; `last` is where its last register begins.
template <class Row, class Op, class View, class... Sources>
void combineRows(std::ptrdiff_t last, std::ptrdiff_t count, const View& to, const Sources&... from) {
    const Row row(last);
    [&](auto dst, auto... source) __attribute__((always_inline)) {
        std::ptrdiff_t k = 0;
        const auto next = [&]() __attribute__((always_inline)) { row(Op{}, dst(k), source(k)...), ++k; };
        if constexpr (Row::isShort)  // a loop within one cache line runs slower on some processors
            while (k + 1 < count) next(), next();
        while (k < count) next();
    }
    (held(row, to), held(row, from)...);
}

// The loop for rows of this length: few sizes are known when this is compiled, and each has its own.
template <class View, class... Sources> using Loop = void(std::ptrdiff_t, std::ptrdiff_t, const View&, const Sources&...);
template <class Op, class View, class... Sources> [[gnu::always_inline]] inline Loop<View, Sources...>* loopFor(std::ptrdiff_t length) {
    constexpr int lanes = fullLanes<typename View::Element>;
    const int registers = std::min<std::ptrdiff_t>((length + lanes - 1) / lanes, mostRegisters + 1);
    if (length < lanes) return withConstant<1, lanes - 1>(length, [](auto n) { return &combineRows<ShortRow<n>, Op, View, Sources...>; });
    if (registers > mostRegisters) return &combineRows<AnyRow, Op, View, Sources...>;
    return withConstant<1, mostRegisters>(registers, [](auto n) { return &combineRows<RowOf<n>, Op, View, Sources...>; });
}

template <class Op, class View, class... Sources>
[[gnu::always_inline]] inline void combineRow(std::ptrdiff_t length, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    loopFor<Op, View, Sources...>(length)(length - fullLanes<typename View::Element>, count, dst, source...);
}

// Rows in pieces, a block of members at a time so that it stays in the first cache.
template <class Op, class View, class... Sources>
void combinePieces(std::ptrdiff_t rows, std::ptrdiff_t length, std::ptrdiff_t piece, std::ptrdiff_t count, const View& dst,
                   const Sources&... source) {
    constexpr std::ptrdiff_t lanes = fullLanes<typename View::Element>, block = 64;
    for (std::ptrdiff_t j = 0; j < length; j += piece) {
        const std::ptrdiff_t here = std::min(piece, length - j);
        const auto loop = loopFor<Op, View, Sources...>(here);
        for (std::ptrdiff_t k = 0; k < count; k += block)
            for (std::ptrdiff_t i = 0; i < rows; ++i)
                loop(here - lanes, std::min(block, count - k), rowsAt(dst.from(k), i, j), rowsAt(source.from(k), i, j)...);
    }
}

// Vectors of N elements that follow each other, each with a number of its own: as many together as a register has lanes, so that they fill
// registers too. Returns how many are done.
template <int N, class View> auto joined(const View& vectors) {
    return [=](std::ptrdiff_t k) { return vectors.member(k).base; };
}
template <int N, class View> auto joined(const Shared<View>& shared) {
    using T = std::remove_const_t<typename View::Element>;
    using Rows = Row<T, fullLanes<T> * N>;
    const auto* const base = shared.source.base;
    return [rows = Rows::gather([=](int place) { return load(base + place % N); })](std::ptrdiff_t) -> const Rows& { return rows; };
}
template <int N, class View> auto joined(const Shared<Numbers<View>>& shared) {
    return [number = firstRow(shared.source, 0)](std::ptrdiff_t) { return number; };
}
template <int N, class View> auto joined(const Numbers<View>& numbers) {
    return [view = numbers.view](std::ptrdiff_t k) __attribute__((always_inline)) {
        using T = std::remove_const_t<typename View::Element>;
        const auto several = Row<T, fullLanes<T>>::load(view.member(k).base);
        return Row<T, fullLanes<T> * N>::gather([=](int place) __attribute__((always_inline)) { return T{several.head[place / N]}; });
    };
}
template <int N, class Op, class T, class... Sources>
[[gnu::noinline]] std::ptrdiff_t combineJoined(Op op, std::ptrdiff_t count, const Strided<T>& to, const Sources&... from) {
    constexpr int together = fullLanes<T>;
    std::ptrdiff_t k = 0;
    [&](auto dst, auto... source) __attribute__((always_inline)) {
        const auto next = [&]() __attribute__((always_inline)) {
            combine<together * N>(op, dst.member(k).base, source(k)...);
            k += together;
        };
        if constexpr (N < 5)  // as above
            while (k <= count - 2 * together) next(), next();
        while (k <= count - together) next();
    }
    (to, joined<N>(from)...);
    return k;
}

// Small matrices without gaps, the first of two sources transposed, or the second, or both.
enum Transposed { first, second, both };
template <int width, int height, Transposed which, class Op, class View, class X, class Y>
void combineSmall(Op op, std::ptrdiff_t count, const View& to, const X& fromX, const Y& fromY) {
    [&](auto dst, auto x, auto y) __attribute__((always_inline)) {
        for (std::ptrdiff_t k = 0; k < count; ++k) {
            const auto inOrder = [](const auto& row, auto isTransposed) __attribute__((always_inline)) {
                if constexpr (isTransposed && !std::is_floating_point_v<std::remove_cvref_t<decltype(row)>>)
                    return transposedMatrix<width, height>(row);
                else return row;
            };
            combine<width * height>(op, dst.member(k).base, inOrder(firstRow(x, k), std::bool_constant<which != second>{}),
                                    inOrder(firstRow(y, k), std::bool_constant<which != first>{}));
        }
    }
    (to, fromX, fromY);
}
// All sources transposed: one transposition will do, that of the results. So many members go together, to fill registers.
template <int width, int height, int together, class Op, class View, class... Sources>
void combineTransposed(Op op, std::ptrdiff_t count, const View& to, const Sources&... from) {
    using T = typename View::Element;
    std::ptrdiff_t k = 0;
    [&](auto dst, auto... source) __attribute__((always_inline)) {
        for (; k <= count - together; k += together)
            transposedMatrices<width, height>(combined<T, together * width * height>(op, firstRow(source, k)...)).store(dst.member(k).base);
    }
    (to, from...);
    if constexpr (together > 1)
        if (k < count) combineTransposed<width, height, 1>(op, count - k, to.from(k), from.from(k)...);
}
// Rows of elements that lie apart; `columns` is their number, or 0 when it is not known.
template <int columns = 0, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineEach(Op op, Shape shape, std::ptrdiff_t count, const Target& to, const Sources&... from) {
    [&](auto dst, auto... source) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            for (std::ptrdiff_t i = 0; i < shape.height; ++i)
                combineApart<columns>(op, shape.width, move::row(dst.member(k), i), move::row(source.member(k), i)...);
    }(to, from...);
}
// Element by element, each for all results of a block.
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineAcross(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const std::ptrdiff_t block = std::max<std::ptrdiff_t>(8192 / dst.objStride, 16);  // stays in the first cache
    for (std::ptrdiff_t k = 0; k < count; k += block)
        for (std::ptrdiff_t i = 0; i < shape.height; ++i)
            for (std::ptrdiff_t j = 0; j < shape.width; ++j)
                combineSteps(op, std::min(block, count - k), Steps{dst.member(k).at(i, j), dst.objStride},
                             Steps{source.member(k).at(i, j), source.objStride}...);
}

}  // namespace vmkm::elementwise
