#include "reduce/reduce.h"

namespace vmkm::reduce {
namespace {

// ---- Square matrices: how their squares add up is written down

// All squares, counted row by row from 0 to 9, then from a on.
template <int n, Additions additions>
constexpr auto sumOfAll = []<class Members>(const Members& squares) {
    std::array<typename Members::Real, n * n> all;
    for (int i = 0; i < n; ++i) {
        const auto row = squares.template row<n>(i, 0);
        std::copy_n(row.data(), n, &all[i * n]);
    }
    return sum<additions>(all);
};

// Whole registers of squares, counted row by row: `perRow` of each row, from a column on. Their lanes add up apart. One member comes after
// the other, which needs fewer registers.
template <int perRow, Additions additions, class Members> auto sumsInLanes(const Members& squares, int column = 0) {
    typename Members::Block sums;
    for (int m = 0; m < Members::members; ++m)
        sums.of[m] = sum<additions>([&](int r) { return squares.inRegister(m, r / perRow, column + r % perRow * Members::lanes); });
    return sums.lanes();
}

constexpr auto sumOf3x3 = []<class Members>(const Members& squares) {
    constexpr bool single = Members::lanes == 4;
    if constexpr (single && Members::isGroup) return sumOfAll<3, "(((0+1)+8)+(2+3))+((4+5)+(6+7))">(squares);
    else if constexpr (single) return sumOfAll<3, "(0+3+6)+(1+4+7)+(2+5+8)">(squares);
    else if constexpr (Members::isGroup) return sumOfAll<3, "(((0+1)+8)+(2+5))+((3+4)+(6+7))">(squares);
    else return sumOfAll<3, "(0+3+6)+(2+5+8)+(1+4+7)">(squares);
};

constexpr auto sumOf4x4 = []<class Members>(const Members& squares) {
    if constexpr (Members::lanes == 2) return sum<"0+1">(sumsInLanes<2, "((0+1)+(2+3))+((4+5)+(6+7))">(squares));
    else {
        const auto columns = sumsInLanes<1, "(0+1)+(2+3)">(squares);
        if constexpr (Members::isGroup) return sum<"(0+1)+(2+3)">(columns);
        else return sum<"(0+2)+(1+3)">(columns);
    }
};

constexpr auto sumOf5x5 = []<class Members>(const Members& squares) {
    constexpr Additions down = "((0+1)+(2+3))+4";
    const auto lastColumn = sum<down>([&](int i) { return squares.at(i, 4); });
    if constexpr (Members::lanes == 4) return sum<"(0+2)+(1+3)">(sumsInLanes<1, down>(squares)) + lastColumn;
    else return (sum<"0+1">(sumsInLanes<1, down>(squares)) + sum<"0+1">(sumsInLanes<1, down>(squares, 2))) + lastColumn;
};

constexpr auto sumOf6x6Doubles = [](const auto& squares) {
    return sum<"0+1">(sumsInLanes<3, "((((0+1)+(2+3))+(g+h))+((4+5)+(6+7)))+(((8+9)+(a+b))+((c+d)+(e+f)))">(squares));
};
template <bool aligned>
constexpr auto sumOf6x6Floats = [](const auto& squares) {
    const auto last = tableOf<6>([&](int i) { return squares.template row<2>(i, 4); });  // columns 4 and 5 add up by even and by odd rows
    const auto even4 = last[0][0] + last[2][0] + last[4][0], odd4 = last[1][0] + last[3][0] + last[5][0];
    const auto even5 = last[0][1] + last[2][1] + last[4][1], odd5 = last[1][1] + last[3][1] + last[5][1];
    if constexpr (aligned) {
        const auto columns = sumsInLanes<1, "((0+1)+(2+3))+(4+5)">(squares);
        return sum<"(0+2)+(1+3)">(columns) + ((even4 + odd4) + (even5 + odd5));
    } else {
        const auto columns = sumsInLanes<1, "((0+1)+5)+((2+3)+4)">(squares);
        return ((columns[0] + even4) + (columns[2] + odd4)) + ((columns[1] + even5) + (columns[3] + odd5));
    }
};

// ---- Any matrices

// Partial sums go on from row to row; what is left of a row after whole steps goes to the first.
template <Additions across, class Members, class Rows> auto sumOfPartials(const Members& squares, Rows rows, std::ptrdiff_t length) {
    using Block = typename Members::Block;
    const std::ptrdiff_t rest = length - length % (2 * Members::lanes);
    typename Block::InLanes partials{};
    for (int i = 0; i < rows; ++i) {
        Block block = Block::ofLanes(partials);
        for (std::ptrdiff_t j = 0; j < rest; j += Members::lanes) block = block + squares.block(i, j);
        partials = block.lanes();
        partials[0] = addInTurn(partials[0], squares, i, rest, length);
    }
    return sum<across>(partials);
}

// Adds a row in steps of eight registers, then of one; fewer squares than fill the eight follow in turn.
template <class Members> auto addInWideSteps(typename Members::Real total, const Members& squares, int i, std::ptrdiff_t length) {
    constexpr int lanes = Members::lanes;
    const std::ptrdiff_t wide = length - length % (8 * lanes);
    if (!wide) return addInTurn(total, squares, i, 0, length);
    total = addInSteps<Stepping{8 * lanes, 8 * lanes}>(total, squares, i, 0, wide);
    return addInSteps<Stepping{lanes, lanes}>(total, squares, i, wide, length);
}

// Rows of three to six squares add up in turn. Without gaps between the rows, the last square of a row comes first, but a row of four is a
// sum of its own. Arrays of pointers to doubles that lie apart are `special`: they have no such rows of four, and partial sums for rows of
// three.
template <int width, bool gapless, bool special, class Members> auto sumByRows(const Members& squares, int height) {
    using Real = typename Members::Real;
    constexpr int lanes = Members::lanes;
    constexpr bool ownSums = gapless && width == 4 && !special, lastFirst = gapless && width > 3 && !ownSums;
    const auto addRow = [&](Real sum, int i) {
        auto row = squares.template row<width>(i, 0);
        if (lastFirst) std::rotate(row.begin(), row.end() - 1, row.end());
        for (const Real& square : row) sum = sum + square;
        return sum;
    };
    const auto addSumOfRow = [&](Real sum, int i) { return sum + addRow(Real{}, i); };

    Real total{};
    int i = 0;
    if ((Members::adjacent || width == 3) && height >= lanes) {  // rows go to partial sums in turn
        std::array<Real, lanes> partials{};
        for (; i + lanes <= height; i += lanes) {
            partials[0] = width == 3 && !gapless ? addRow(partials[0], i) : addSumOfRow(partials[0], i);
            for (int p = 1; p < lanes; ++p) partials[p] = addSumOfRow(partials[p], i + p);
        }
        total = sum<additionsOfPartials<float, lanes>()>(partials);
    }
    for (; i < height; ++i) total = ownSums ? addSumOfRow(total, i) : addRow(total, i);
    return total;
}

// ---- Which matrices take which: norms(sumOf) writes the norms of all members, roots of sumOf(squares), in a loop of its own

struct Layout {
    Shape shape;
    bool gapless;  // no bytes between rows
    bool aligned;  // all rows are on 16-byte boundaries if the first one is

    int order() const { return shape.width == shape.height ? shape.width : 0; }  // 0 if they are not square
};

constexpr Additions<12> ofPartials(bool single, bool adjacent) {
    if (!single) return "0+1";
    if (adjacent) return "(0+2)+(1+3)";
    return "(0+1)+(2+3)";
}

// Shapes that have no additions of their own. Matrices without gaps are one row, but for single ones in double precision.
template <class X, class D, class T, bool adjacent, class Norms> void normsOfAny(const Norms& norms, const Layout& layout) {
    constexpr bool single = std::is_same_v<T, float>, perObject = std::is_same_v<D, PerObject>;
    constexpr bool inPartials = X::array ? adjacent && !perObject : single;
    const auto normsOfRows = [&](auto rows, std::ptrdiff_t length) {
        norms([=]<class Members>(const Members& squares) {
            if constexpr (inPartials) return sumOfPartials<ofPartials(single, adjacent)>(squares, rows, length);
            else {
                typename Members::Real total{};
                for (int i = 0; i < rows; ++i)
                    if constexpr (perObject && adjacent) total = addInWideSteps(total, squares, i, length);
                    else total = addInSteps<Stepping{8, X::array && !single ? 4 : 8}>(total, squares, i, 0, length);
                return total;
            }
        });
    };
    if (layout.gapless && (X::array || single)) normsOfRows(Constant<1>{}, layout.shape.elements());
    else normsOfRows(layout.shape.height, layout.shape.width);
}

// Adjacent elements in the standard description.
template <class X, class D, class T, class Norms> void normsOfAdjacent(const Norms& norms, const Layout& layout) {
    constexpr bool single = std::is_same_v<T, float>;
    const int order = X::array || single ? layout.order() : 0;
    if (order == 2 && !X::array) return norms(sumOfAll<2, "(0+1)+(2+3)">);
    if (order == 3) return norms(sumOf3x3);
    if (order == 4) return norms(sumOf4x4);
    if (order == 5) return norms(sumOf5x5);
    if constexpr (X::array && single) {
        if (order == 6 && layout.aligned) return norms(sumOf6x6Floats<true>);
        if (order == 6) return norms(sumOf6x6Floats<false>);
    } else if constexpr (X::array) {
        if (order == 6) return norms(sumOf6x6Doubles);
    }
    normsOfAny<X, D, T, true>(norms, layout);
}

// Single matrices whose elements lie apart.
template <class X, class D, class T, class Norms> void normsOfSingleApart(const Norms& norms, const Layout& layout) {
    const int order = std::is_same_v<T, float> ? layout.order() : 0;
    if (order == 2) return norms(sumOfAll<2, "(0+1)+(2+3)">);
    if (order == 3) return norms(sumOfAll<3, "(0+3+6)+(1+4+7)+(2+5+8)">);
    if (order == 4) return norms(sumOfAll<4, "((0+4+8+c)+(1+5+9+d))+((2+6+a+e)+(3+7+b+f))">);
    if (order == 5) return norms(sumOfAll<5, "((0+5+4+a+f+e+k+o)+(1+6+9+b+g+j+l))+((2+7+c+h+m)+(3+8+d+i+n))">);
    normsOfAny<X, D, T, false>(norms, layout);
}

// Other arrays with strides.
template <class X, class D, class T, bool adjacent, class Norms> void normsOfOthers(const Norms& norms, const Layout& layout) {
    constexpr bool special = std::is_same_v<D, PerObject> && std::is_same_v<T, double> && !adjacent;
    constexpr int narrowest = special ? 3 : 4;
    if (layout.order() == 3) return norms(sumOfAll<3, "0+1+2+4+3+5+8+6+7">);
    const auto byRows = [&, height = layout.shape.height]<int width>(Constant<width>) {
        if (layout.gapless) norms([=](const auto& squares) { return sumByRows<width, true, special>(squares, height); });
        else norms([=](const auto& squares) { return sumByRows<width, false, special>(squares, height); });
    };
    if (!withConstant<narrowest, 6>(layout.shape.width, byRows)) normsOfAny<X, D, T, adjacent>(norms, layout);
}

// Pointers per element: the sums of two squares each add up, then a last square.
template <class X, class Norms> void normsOfPerElement(const Norms& norms, const Shape& shape) {
    if (X::array && shape.width == 3 && shape.height == 3) return norms(sumOfAll<3, "0+1+2+3+4+5+6+7+8">);
    norms([count = shape.elements()]<class Members>(const Members& squares) {
        constexpr int lanes = Members::lanes;
        constexpr Stepping steps = X::array ? Stepping{lanes, lanes} : Stepping{8, lanes == 4 ? 8 : 4};
        const auto pair = [&](std::ptrdiff_t p) { return squares.at(0, 2 * p) + squares.at(0, 2 * p + 1); };
        const auto total = sumIn<typename Members::T, steps>(count / 2, pair);
        return count % 2 ? total + squares.at(0, count - 1) : total;
    });
}

template <class View> Layout layoutOf(const View& matrices, const Shape& shape) {
    const bool gapless = matrices.rowStride == shape.width * matrices.elemStride;
    if constexpr (isStandard<View>) return {shape, gapless, matrices.objStride % 16 == 0 && matrices.rowStride % 16 == 0};
    else return {shape, gapless, false};
}

constexpr WorkLimits limits{.standard32f = {2500, 1800},
                            .standard64f = {1800, 1500},
                            .perObject32f = {1600},
                            .perObject64f = {1600},
                            .perElement32f = {1500},
                            .perElement64f = {2500}};

template <class X> struct FrobNorm {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Shape shape, Dense<T> dst, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto kernel = [=]<Elements elements>(auto objects, void*, const auto& results, const auto& matrices) {
            constexpr bool adjacent = elements == Elements::adjacent;
            const Squares squares{asArray(matrices)};
            const auto norms = [&](const auto& sumOf) {
                reduceMembers<Result::root, elements, false>(results.base, objects, squares, sumOf);
            };
            if constexpr (elements == Elements::perElement) {
                const auto normsOfGapless = [&](const auto& sumOf) {
                    reduceMembers<Result::root, elements, true>(results.base, objects, squares, sumOf);
                };
                if (squares.isGapless(1)) normsOfPerElement<X>(normsOfGapless, shape);
                else normsOfPerElement<X>(norms, shape);
            } else if constexpr (adjacent && std::is_same_v<D, Standard>) normsOfAdjacent<X, D, T>(norms, layoutOf(matrices, shape));
            else if constexpr (!X::array) normsOfSingleApart<X, D, T>(norms, layoutOf(matrices, shape));
            else normsOfOthers<X, D, T, adjacent>(norms, layoutOf(matrices, shape));
        };
        const Work work = workOn<T>(shape.elements() * count.members, limits.of<T, D>());
        return forMembers<T>(count, work, {}, kernel, dst.view(Length{1}), src.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmFrobNorm_m, FrobNorm<m>)
VMKM_EXPORT_ARRAYS(vmkmFrobNorm_ma, FrobNorm<ma>)

}  // namespace vmkm::reduce
