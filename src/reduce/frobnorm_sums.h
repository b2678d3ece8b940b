#pragma once
#include "reduce/additions.h"

// The ways in which the squares of a matrix add up. `squares` are those of one matrix, or of a group side by side.
namespace vmkm::reduce {

// ---- Small square matrices

// All n x n squares, counted row by row from 0 to 9, then from a on.
template <int n, Additions additions>
constexpr auto sumOfAll = []<class Members>(Members squares) {
    std::array<typename Members::Real, n * n> all;
    for (int i = 0; i < n; ++i) {
        const auto row = squares.template row<n>(0, 0);
        std::copy_n(row.data(), n, &all[i * n]);
        squares.dropFirstRow();
    }
    return sum<additions>(all);
};

// Adds up registers of squares, lane by lane: registerOf(m, r) is register r of member m. One member comes after the other, which needs
// fewer registers.
template <Additions additions, class Members, class Registers> auto sumsInLanes(const Members&, const Registers& registerOf) {
    typename Members::Block sums;
    for (int m = 0; m < Members::members; ++m) sums.of[m] = sum<additions>([&](int r) { return registerOf(m, r); });
    return sums.lanes();
}

// Each of the n columns adds up, `down`; then their sums do, `across`.
template <int n, Additions down, Additions across>
constexpr auto sumOfColumns = []<class Members>(const Members& squares) {
    static_assert(down.combines(n));
    constexpr int lanes = Members::lanes;
    std::array<typename Members::Real, n> columns;
    int j = 0;
    for (; j + lanes <= n; j += lanes) {
        const auto sums = sumsInLanes<down>(squares, [&](int m, int i) { return squares.inRegister(m, i, j); });
        for (int l = 0; l < lanes; ++l) columns[j + l] = sums[l];
    }
    for (; j < n; ++j) columns[j] = sum<down>([&](int i) { return squares.at(i, j); });
    return sum<across>(columns);
};

// Doubles of even columns add up, and those of odd ones. Registers of two are counted row by row, as in sumOfAll.
template <int n, Additions additions>
constexpr auto sumOfEvenAndOdd = [](const auto& squares) {
    static_assert(additions.combines(n * n / 2));
    constexpr int perRow = n / 2;
    return sum<"0+1">(sumsInLanes<additions>(squares, [&](int m, int r) { return squares.inRegister(m, r / perRow, r % perRow * 2); }));
};

// Registers 0 to 5 hold columns 0 to 3 of each row, registers 6 to 8 columns 4 and 5 of two rows each.
template <bool aligned>
constexpr auto sumOf6x6Floats = [](const auto& squares) {
    constexpr Additions across = "(0+2)+(1+3)";
    const auto registerOf = [&](int m, int r) { return r < 6 ? squares.inRegister(m, r, 0) : squares.ofTwoRows(m, 2 * (r - 6), 4); };
    if constexpr (aligned) {
        const auto first = sumsInLanes<"((0+1)+(2+3))+(4+5)">(squares, registerOf);
        const auto last = sumsInLanes<"6+7+8">(squares, registerOf);
        return sum<across>(first) + sum<across>(last);
    } else {
        return sum<across>(sumsInLanes<"(((0+1)+5)+((2+3)+4))+(6+7+8)">(squares, registerOf));
    }
};

// For members of an array: those in whole groups add up otherwise than those behind the last one.
template <class InGroup, class Alone> auto sumByGroup(const InGroup& inGroup, const Alone& alone) {
    return [=]<class Members>(const Members& squares) {
        static_assert(Members::adjacent, "other groups give the bits of single members");
        if constexpr (Members::isGroup) return inGroup(squares);
        else return alone(squares);
    };
}

// ---- Short rows

// How a row is added to a sum so far: that is term 0, and the squares are terms 1 to 6. Where `toPartials` is given, rows go to partial
// sums first, as many as a register has lanes; the first of these may add otherwise.
struct OntoSum {
    Additions<18> toTotal, toPartials = "", toFirstPartial = toPartials;
};

template <Additions additions, std::size_t width, class Real> Real withRow(const Real& soFar, const std::array<Real, width>& row) {
    static_assert(additions.combines(width + 1));
    return sum<additions>([&](int term) { return term ? row[term - 1] : soFar; });
}
template <int width, OntoSum additions> auto sumOfRows(int height) {
    return [height]<class Members>(const Members& squares) {
        constexpr int lanes = Members::lanes;
        typename Members::Real total{};
        int i = 0;
        if constexpr (additions.toPartials.end() > 0) {
            std::array<typename Members::Real, lanes> partials{};
            for (; i + lanes <= height; i += lanes) {
                partials[0] = withRow<additions.toFirstPartial>(partials[0], squares.template row<width>(i, 0));
                for (int p = 1; p < lanes; ++p)
                    partials[p] = withRow<additions.toPartials>(partials[p], squares.template row<width>(i + p, 0));
            }
            total = sum<additionsOfPartials<typename Members::T, lanes>()>(partials);
        }
        squares.template forRows<width>(i, height, [&](const auto& row) { total = withRow<additions.toTotal>(total, row); });
        return total;
    };
}

// ---- Any rows

// Partial sums, one for each lane of a register, go on from row to row. They take whole steps of two registers; what is left of a row goes
// to the first one. Height and width may be constants.
template <Additions across, class Height, class Width> auto sumInLanes(Height height, Width width) {
    return [=]<class Members>(const Members& squares) {
        using Block = typename Members::Block;
        constexpr int lanes = Members::lanes;
        const std::ptrdiff_t rest = width - width % (2 * lanes);
        typename Block::InLanes partials{};
        for (int i = 0; i < height; ++i) {
            Block block = Block::ofLanes(partials);
            for (std::ptrdiff_t j = 0; j < rest; j += 2 * lanes) block = block + squares.block(i, j) + squares.block(i, j + lanes);
            partials = block.lanes();
            partials[0] = addInTurn(partials[0], squares, i, rest, width);
        }
        return sum<across>(partials);
    };
}

// Each row is added to the total in steps.
template <Stepping steps> auto sumInSteps(int height, std::ptrdiff_t width) {
    return [=]<class Members>(const Members& squares) {
        typename Members::Real total{};
        if constexpr (Members::isGroup) {
            const auto addRow = [&](const auto& row) {
                const auto square = [&](std::ptrdiff_t j) { return row[j]; };
                total = sumIn<typename Members::T, steps>(row.size(), square, total);
            };
            const auto addRows = [&]<int known>(Constant<known>) { squares.template forRows<known>(0, height, addRow); };
            if (withConstant<1, Members::knownWidths>(width, addRows)) return total;
        }
        for (int i = 0; i < height; ++i) total = addInSteps<steps>(total, squares, i, 0, width);
        return total;
    };
}

// The same in steps of eight registers, then of one. Rows shorter than eight registers have no steps.
template <class Height, class Width> auto sumInWideSteps(Height height, Width width) {
    return [=]<class Members>(const Members& squares) {
        constexpr int lanes = Members::lanes;
        const std::ptrdiff_t wide = width - width % (8 * lanes);
        typename Members::Real total{};
        for (int i = 0; i < height; ++i) {
            if (wide) {
                total = addInSteps<Stepping{8 * lanes, 8 * lanes}>(total, squares, i, 0, wide);
                total = addInSteps<Stepping{lanes, lanes}>(total, squares, i, wide, width);
            } else {
                total = addInTurn(total, squares, i, 0, width);
            }
        }
        return total;
    };
}

// Squares add up in pairs, the pairs in steps; then comes a last square. Every element has a pointer: all are one row. Their number may be
// a constant.
template <Stepping steps, class Number> auto sumOfPairs(Number elements) {
    return [=]<class Members>(const Members& squares) {
        using T = typename Members::T;
        const auto pair = [&](std::ptrdiff_t p) { return squares.at(0, 2 * p) + squares.at(0, 2 * p + 1); };
        const auto sumOfAllPairs = [&] {
            if constexpr (isConstant<Number>) return sumOfKnown<T, steps, elements / 2>(pair);
            else return sumIn<T, steps>(elements / 2, pair);
        };
        const auto total = sumOfAllPairs();
        return elements % 2 ? total + squares.at(0, elements - 1) : total;
    };
}

}  // namespace vmkm::reduce
