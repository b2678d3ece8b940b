#pragma once
#include "elementwise/sources.h"

// The loops over objects, one for each way in which their elements may lie. All copy the operands, which then stay in registers:
// a store might change what a reference refers to.
namespace vmkm::elementwise {

// Of what is not marked as a single one: a list, known as an array. All else stays itself, for GCC makes slower loops of a copy.
template <class Source> const Source& listed(const Source& source) { return source; }
template <class T> Tabled<T> listed(const Tabled<T>& array) { return asArray(array); }

// A function of k that gives the row for result k, its number, or what is the same for all results, in registers.
template <class Row, class Source> auto held(const Row&, const Source& source) {
    if constexpr (Row::members == 1 || !isMatrix<Source>) return rowsOf(source);
    else return [first = source.base](std::ptrdiff_t k) { return first + k * Row::elements; };  // rows that follow each other
}
template <class Row, class View> auto held(const Row& row, const Shared<View>& shared) {
    return [all = row.load(firstRow(shared, 0))](std::ptrdiff_t) -> const auto& { return all; };
}
template <class Row, class View> auto held(const Row& row, const Numbers<View, false>& numbers) {
    return [ row, at = held(ShortRow<1, Row::members>(0), listed(numbers.view)) ](std::ptrdiff_t k) __attribute__((always_inline)) {
        if constexpr (Row::members == 1) return load(at(k));
        else return row.repeat(at(k));
    };
}

// A row of adjacent elements for each member; `last` is where its last register begins.
template <class Row, class Op, class View, class... Sources>
void combineRows(Op op, std::ptrdiff_t last, std::ptrdiff_t count, const View& to, const Sources&... from) {
    const Row row(last);
    [&](auto dst, auto... source) __attribute__((always_inline)) {
        std::ptrdiff_t k = 0;
        const auto next = [&]() __attribute__((always_inline)) { row(op, dst(k), source(k)...), k += Row::members; };
        if constexpr (Row::template twoAtOnce<!isStrided<View>>)
            for (; count > Row::members; count -= 2 * Row::members) next(), next();
        for (; count > 0; count -= Row::members) next();  // down: one instruction less in a loop of few
    }
    (held(row, listed(to)), held(row, listed(from))...);
}

// The loops for rows of 0, 1, 2 ... elements, then for those of 1, 2, 3 ... registers: a constant where there are few, and in matrices for
// large squares and 3 x 9; 7 x 7 doubles only beside a single matrix. The last one is for any number.
template <class Op, class View, class... Sources> using Loop = void(Op, std::ptrdiff_t, std::ptrdiff_t, const View&, const Sources&...);
template <bool matrices, class Op, class View, class... Sources>
constexpr auto loopsFor = [] {
    constexpr int lanes = fullLanes<typename View::Element>, kinds = !matrices ? 9 : (isShared<Sources> || ...) && lanes == 2 ? 28 : 21;
    return tableOf<kinds>([]<int n>(Constant<n>) -> Loop<Op, View, Sources...>* {
        constexpr int registers = n - lanes + 1;
        constexpr bool isUsual = registers == 13 || (lanes == 2 ? registers == 14 || registers == 18 || registers == 25 : registers == 16);
        if constexpr (n < lanes) return &combineRows<ShortRow<std::max(n, 1)>, Op, View, Sources...>;
        else if constexpr (registers <= (matrices ? 9 : 6 - lanes / 2) || isUsual)
            return &combineRows<RowOf<registers>, Op, View, Sources...>;
        else return &combineRows<AnyRow<4>, Op, View, Sources...>;
    });
}();

// What is the same for all rows need not follow. Without any source that `repeats`, rows that follow are one run already.
template <class Source> bool follow(const Source& source, Shape shape) {
    if constexpr (isMatrix<Source>) return isShared<Source> || isRun(source, shape, 2);
    else return source.view.objStride == 0 || source.view.objStride == sizeof(typename Source::Element);
}

template <class Source> constexpr bool repeats = isShared<Source>;
template <class View> constexpr bool repeats<Numbers<View, false>> = true;

// Matrices whose rows are adjacent elements: those without gaps are one row.
template <class Op, class Extent, class View, class... Sources>
void combineAdjacent(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr bool matrices = std::is_same_v<Extent, Shape>;
    const Shape shape = extent;
    const std::ptrdiff_t row = shape.width * sizeof(typename View::Element);
    std::ptrdiff_t length = shape.width, rows = shape.height;
    if (dst.rowStride == row && (rowsFollow(source, row) && ...)) length *= std::exchange(rows, 1);
    if constexpr (matrices && isStrided<View>)
        if (count == 1 && rows > 1) return combineAdjacent(op, Shape{shape.width, 1}, rows, rowsOfFirst(dst), rowsOfFirst(source)...);

    constexpr std::ptrdiff_t lanes = fullLanes<typename View::Element>;
    const auto& loops = loopsFor<matrices, Op, View, Sources...>;
    const std::ptrdiff_t kind = length < lanes ? length : lanes - 1 + (length + lanes - 1) / lanes;
    const auto loop = loops[std::min<std::ptrdiff_t>(kind, loops.size() - 1)];
    if (matrices && rows > 1)  // each row of all members of a block, which stays in the first cache
        return [ =, &dst, &source... ]() __attribute__((noinline)) {
            for (std::ptrdiff_t k = 0, block = 64; k < count; k += block)
                for (std::ptrdiff_t i = 0; i < rows; ++i)
                    loop(op, length - lanes, std::min(block, count - k), rowsAt(dst.from(k), i), rowsAt(source.from(k), i)...);
        }
    ();
    // Short rows that follow each other: as many together as a register has lanes, so that they fill registers too.
    const auto joinedLoop = [](auto n) -> Loop<Op, View, Sources...>* { return &combineRows<ShortRow<n, lanes>, Op, View, Sources...>; };
    if constexpr (isStrided<View> && (repeats<Sources> || ...))
        if (count >= 2 * lanes && follow(dst, shape) && (follow(source, shape) && ...))
            if (const auto joined = matrices && length == 9 ? joinedLoop(Constant<9>{}) : withConstant<2, 6>(length, joinedLoop)) {
                const std::ptrdiff_t rest = count % lanes, done = count - rest;
                joined(op, 0, done, dst, source...);
                if (rest) loop(op, length - lanes, rest, dst.from(done), source.from(done)...);
                return;
            }
    loop(op, length - lanes, count, dst, source...);
}

// Rows of elements that lie apart; `columns` is their number, or 0 when it is not known.
template <int columns = 0, class Op, class Target, class... Sources>
[[gnu::noinline]] void combineEach(Op op, Shape shape, std::ptrdiff_t count, const Target& to, const Sources&... from) {
    if (count < 1 || shape.height < 1) __builtin_unreachable();  // loops that ask take up to 1.5 times as long
    [&](auto dst, auto... source) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            for (std::ptrdiff_t i = 0; i < shape.height; ++i)
                combineApart<columns>(op, shape.width, move::row(dst.member(k), i), move::row(source.member(k), i)...);
    }(to, from...);
}
// Element by element, each for all results of a block.
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineAcross(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    for (std::ptrdiff_t k = 0, block = std::max<std::ptrdiff_t>(8192 / dst.objStride, 16); k < count; k += block)  // in the first cache
        for (std::ptrdiff_t i = 0; i < shape.height; ++i)
            for (std::ptrdiff_t j = 0; j < shape.width; ++j)
                combineSteps(op, std::min(block, count - k), Steps{dst.member(k).at(i, j), dst.objStride},
                             Steps{source.member(k).at(i, j), source.objStride}...);
}

}  // namespace vmkm::elementwise
