/*
 * Combines small squares element by element while turning the sources whose columns, not rows,
 * hold adjacent elements. squareLoopFor compares shape and strides, makes the order a compile-time
 * constant and returns a pointer to a loop, or null for layouts it does not take. If all matrices
 * are transposed, the operation works on them as stored, and its results are turned once. If one
 * of two is in order, the other is turned before they meet. The loops do not check strides again,
 * so a pointer holds only for the layout it was chosen for.
 */
#pragma once
#include "elementwise/sources.h"

// Squares of order 2 to 6 without gaps, of which one source is transposed, or all: in registers.
namespace vmkm::elementwise {

// Which element of one or more squares comes to this place when each is transposed.
template <int order> constexpr int transposedFrom(int place) {
    // The squares before this one are skipped whole, then row and column change places. For order
    // 3, place 14 is row 1, column 2 of the second square: 9 + 2 * 3 + 1 = 16, which is its row 2,
    // column 1.
    constexpr int elements = order * order;
    return place / elements * elements + place % order * order + place % elements / order;
}

// Of elements in registers. What a compiler makes of single elements moved between registers is far slower.
template <int order, class T, int all> [[gnu::always_inline]] inline WholeRow<T, all> transposedSquares(const WholeRow<T, all>& stored) {
    using Whole = WholeRow<T, all>;
    constexpr int lanes = Whole::lanes;
    Whole result;
    forEachConstant<Whole::registers>([&](auto r) __attribute__((always_inline)) {
        const auto pick = [&]<int place>(Constant<place>) __attribute__((always_inline)) {  // two elements, twice each if there is room
            constexpr int a = transposedFrom<order>(place), b = transposedFrom<order>(place + 1);
            // Lanes are counted from where the register begins, not as a % lanes: this stays right
            // for a register that begins elsewhere than at a multiple of lanes.
            constexpr int ra = std::min(a / lanes, Whole::registers - 1), rb = std::min(b / lanes, Whole::registers - 1);
            constexpr int la = a - Whole::first(ra), lb = b - Whole::first(rb);
            if constexpr (lanes == 2) return __builtin_shufflevector(stored.part[ra], stored.part[rb], la, 2 + lb);
            else return __builtin_shufflevector(stored.part[ra], stored.part[rb], la, la, 4 + lb, 4 + lb);
        };
        constexpr int first = Whole::first(r);
        // One shuffle reads two registers, but four floats of a column can lie in four: so they
        // are picked as two pairs and then joined. For order 2 the pairs are 0 0 2 2 and 1 1 3 3,
        // and lanes 0, 2, 4, 6 of both give 0 2 1 3.
        if constexpr (lanes == 2) result.part[r] = pick(Constant<first>{});
        else result.part[r] = __builtin_shufflevector(pick(Constant<first>{}), pick(Constant<first + 2>{}), 0, 2, 4, 6);
    });
    return result;
}

// When all sources are transposed, the results are instead. `together` squares fill whole registers.
template <int order, int together, class Op, class T, class... Sources>
[[gnu::always_inline]] inline void combineAndTranspose(Op op, T* dst, const Sources&... source) {
    constexpr int lanes = fullLanes<T>;
    if constexpr (lanes == 2 && order % 2 == 0 && order > 2) {  // in pieces of 2 x 2: together they would not fit the registers
        for (int i = 0; i < order; i += 2)
            for (int j = 0; j < order; j += 2) {
                // Source and result pieces lie mirrored at the diagonal. For order 4 with i = 0
                // and j = 2, elements 8, 9 and 12, 13 are combined, and the results go as 8, 12 to
                // places 2, 3 and as 9, 13 to places 6, 7.
                const int from = j * order + i, to = i * order + j;
                const Vector<T, lanes> a = op(part(source, 0, from)...), b = op(part(source, 0, from + order)...);
                storeWhole(dst + to, __builtin_shufflevector(a, b, 0, 2));
                storeWhole(dst + to + order, __builtin_shufflevector(a, b, 1, 3));
            }
    } else {
        WholeRow<T, together * order * order> results;
        forEachConstant<results.registers>([&](auto r) __attribute__((always_inline)) {
            results.part[r] = op(part(source, r, results.first(r))...);
        });
        transposedSquares<order>(results).store(dst);
    }
}
template <int order, int together, class Op, class View, class... Sources>
void combineTransposed(Op op, std::ptrdiff_t count, const View& to, const Sources&... from) {
    // Of 10 squares taken 4 at a time, k stops at 8, and the last 2 go one by one through the
    // instance for single squares.
    std::ptrdiff_t k = 0;
    [&](auto dst, auto... source) __attribute__((always_inline)) {
        for (; k <= count - together; k += together) combineAndTranspose<order, together>(op, dst(k), source(k)...);
    }
    (rowsOf(to), rowsOf(from)...);
    if constexpr (together > 1)
        if (k < count) combineTransposed<order, 1>(op, count - k, to.from(k), from.from(k)...);
}

// One of two sources is transposed.
template <int order, class T> [[gnu::always_inline]] inline auto transposedSquare(const T* stored) {
    using Square = Row<T, order * order>;
    // Of orders 2 to 6, only 2 x 2 floats fill one register exactly and can be shuffled in it.
    // Others are gathered from memory: for order 3, place 1 loads element 3.
    if constexpr (order * order == fullLanes<T>)
        return Square{transposedSquares<order>(WholeRow<T, order * order>::load(stored)).part[0], {}};
    else return Square::gather([=](int place) __attribute__((always_inline)) { return load(stored + transposedFrom<order>(place)); });
}
template <int order, bool firstIsTransposed, class Op, class View>
void combineMixed(Op op, std::ptrdiff_t count, const View& to, const auto& fromX, const auto& fromY) {
    // The turned source keeps its place as first or second operand, because a difference depends
    // on it.
    [&](auto dst, auto x, auto y) __attribute__((always_inline)) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            if constexpr (firstIsTransposed) combine<order * order>(op, dst(k), transposedSquare<order>(x(k)), y(k));
            else combine<order * order>(op, dst(k), x(k), transposedSquare<order>(y(k)));
    }
    (rowsOf(to), rowsOf(fromX), rowsOf(fromY));
}

// The loop for such squares, whose rows or columns are adjacent elements; other shapes have none.
template <class Op, class View, class... Sources> using SquareLoop = void(Op, std::ptrdiff_t, const View&, const Sources&...);
template <class Op, class View, class... Sources>
[[gnu::always_inline]] inline SquareLoop<Op, View, Sources...>* squareLoopFor(Shape shape, std::ptrdiff_t count, const View& dst,
                                                                              const Sources&... source) {
    using T = typename View::Element;
    const std::ptrdiff_t row = shape.width * sizeof(T);
    if (shape.width != shape.height || dst.rowStride != row) return nullptr;
    // Each source must have no gaps between its rows or between its columns: for order 3 in
    // floats, either follow each other at 12 bytes.
    if (!((rowsFollow(source, row) || elementsFollow(source, row)) && ...)) return nullptr;
    return withConstant<2, 6>(shape.width, [&](auto order) -> SquareLoop<Op, View, Sources...>* {
        if constexpr ((isMatrix<Sources> && ...)) {
            // A source in order makes the other one count as transposed, without a look at its
            // strides. So two sources that are both in order must not come here. From order 2 on,
            // no matrix can pass for both layouts, as a row is longer than an element.
            const bool plain[]{elementsFollow(source, sizeof(T))...};
            if (plain[0]) return &combineMixed<order, false, Op, View, Sources...>;
            if (plain[1]) return &combineMixed<order, true, Op, View, Sources...>;
        }
        // A group is loaded across the borders of its squares, so each must begin where the one
        // before ends, in the results and in all sources. Four 3 x 3 squares of floats fill nine
        // registers, which a single one with its 9 elements cannot do.
        if constexpr (strided<View> && order <= 3)
            if (count > 1 && isRun(dst, shape, count) && (isRun(source.transposed(), shape, count) && ...))
                return &combineTransposed<order, fullLanes<T>, Op, View, Sources...>;
        return &combineTransposed<order, 1, Op, View, Sources...>;
    });
}

}  // namespace vmkm::elementwise
