#include "reduce/reduce.h"

namespace vmkm::reduce {
namespace {

// How matrices lie: without gaps between their rows; with all rows on 16-byte boundaries if the first one is.
struct Layout {
    Shape shape;
    bool gapless, aligned;

    int order() const { return shape.width == shape.height ? shape.width : 0; }  // 0 if they are not square
};

// ---- Ways to add up squares, of one member or of a group

// All of an n x n matrix, row by row.
template <int n, class Members> auto allOf(const Members& squares) {
    std::array<typename Members::Real, n * n> all;
    for (int i = 0; i < n; ++i) {
        const auto row = squares.template row<n>(i, 0);
        for (int j = 0; j < n; ++j) all[i * n + j] = row[j];
    }
    return all;
}

// As many columns as a register has lanes, each added up in the order `down`. Row i begins with square first + i * step of all n x n.
template <int n, int step, Additions down, class Members> auto columnsOf(const Members& squares, int first = 0) {
    Partials<Members> columns{};
    auto* const own = exchanged<Members>(columns);
    for (int m = 0; m < Members::members; ++m)
        own[m] = sum<down>([&](int i) { return squares.neighbours(squares.place(m, (first + i * step) / n, (first + i * step) % n)); });
    exchanged<Members>(columns);
    return columns;
}

// Matrices with additions of their own. Those in groups may have others: see reduceVectors.
template <int n, Additions alone, Additions inGroup = alone>
constexpr auto allSquares = []<class Members>(const Members& squares) {
    if constexpr (Members::isGroup) return sum<inGroup>(allOf<n>(squares));
    else return sum<alone>(allOf<n>(squares));
};
template <int n, int step, Additions down, Additions alone, Additions inGroup = alone>
constexpr auto byColumns = []<class Members>(const Members& squares) {
    if constexpr (Members::isGroup) return sum<inGroup>(columnsOf<n, step, down>(squares));
    else return sum<alone>(columnsOf<n, step, down>(squares));
};
constexpr auto fiveColumns = []<class Members>(const Members& squares) {
    constexpr Additions down = "((0+1)+(2+3))+4";
    const auto last = sum<down>([&](int i) { return squares.at(i, 4); });
    if constexpr (Members::lanes == 4) return sum<"(0+2)+(1+3)">(columnsOf<5, 5, down>(squares)) + last;
    else return (sum<"0+1">(columnsOf<5, 5, down>(squares)) + sum<"0+1">(columnsOf<5, 5, down>(squares, 2))) + last;
};
// Columns 4 and 5 add up by even and by odd rows.
template <bool aligned>
constexpr auto sixColumns = [](const auto& squares) {
    const auto last = tableOf<6>([&](int i) { return squares.template row<2>(i, 4); });
    const auto half = [&](int odd, int j) { return last[odd][j] + last[odd + 2][j] + last[odd + 4][j]; };
    if constexpr (aligned) {
        const auto c = columnsOf<6, 6, "((0+1)+(2+3))+(4+5)">(squares);
        return ((c[0] + c[2]) + (c[1] + c[3])) + ((half(0, 0) + half(1, 0)) + (half(0, 1) + half(1, 1)));
    } else {
        const auto c = columnsOf<6, 6, "((0+1)+5)+((2+3)+4)">(squares);
        return ((c[0] + half(0, 0)) + (c[2] + half(1, 0))) + ((c[1] + half(0, 1)) + (c[3] + half(1, 1)));
    }
};

// Row by row. Without gaps between the rows, the last element of a row comes first, but a row of four is a sum of its own. Arrays
// of pointers to doubles that lie apart are `special`: they have no such rows of four, and take rows of three to partial sums.
template <int width, bool special, class Members> auto sumByRows(const Members& squares, int height, bool gapless) {
    using Real = typename Members::Real;
    constexpr int lanes = Members::lanes;
    const bool whole = gapless && width == 4 && !special, lastFirst = gapless && width > 3 && !whole;
    const auto addRow = [&](Real sum, int i) {
        const auto row = squares.template row<width>(i, 0);
        if (lastFirst) sum = sum + row[width - 1];
        for (int j = 0; j < width - 1; ++j) sum = sum + row[j];
        return lastFirst ? sum : sum + row[width - 1];
    };
    const auto addWhole = [&](Real sum, int i) { return sum + addRow(Real{}, i); };

    Real total{};
    int i = 0;
    if ((Members::adjacent || width == 3) && height >= lanes) {  // rows go to partial sums in turn
        std::array<Real, lanes> partial{};
        for (; i + lanes <= height; i += lanes)
            for (int p = 0; p < lanes; ++p)
                partial[p] = width == 3 && !gapless && p == 0 ? addRow(partial[p], i) : addWhole(partial[p], i + p);
        total = sum<additionsOfPartials<float, lanes>()>(partial);
    }
    for (; i < height; ++i) total = whole ? addWhole(total, i) : addRow(total, i);
    return total;
}

// Adds a row in steps of eight registers, then of one; fewer squares than fill the eight follow in turn.
template <class Members> auto addInWideSteps(typename Members::Real total, const Members& squares, int i, std::ptrdiff_t length) {
    constexpr int lanes = Members::lanes;
    const std::ptrdiff_t wide = length - length % (8 * lanes);
    if (!wide) return addInTurn(total, squares, i, 0, length);
    total = addInSteps<Stepping{8 * lanes, 8 * lanes}>(total, squares, i, 0, wide);
    return addInSteps<Stepping{lanes, lanes}>(total, squares, i, wide, length);
}

// Partial sums go on from row to row; what is left of a row after whole steps goes to the first.
template <Additions across, class Members> auto sumOfPartials(const Members& squares, int rows, std::ptrdiff_t length) {
    constexpr int lanes = Members::lanes;
    const std::ptrdiff_t rest = length - length % (2 * lanes);
    Partials<Members> partial{};
    for (int i = 0; i < rows; ++i) {
        if constexpr (Members::adjacent) {
            if (rest) partial = addSteps<Stepping{2 * lanes, lanes}>(partial, squares, i, 0, rest);
        } else {
            for (std::ptrdiff_t j = 0; j < rest; j += lanes)
                for (int l = 0; l < lanes; ++l) partial[l] = partial[l] + squares.at(i, j + l);
        }
        partial[0] = addInTurn(partial[0], squares, i, rest, length);
    }
    return sum<across>(partial);
}

constexpr Additions<12> ofPartials(bool single, bool adjacent) {
    if (!single) return "0+1";
    if (adjacent) return "(0+2)+(1+3)";
    return "(0+1)+(2+3)";
}

// ---- Which matrices take which: norms(sumOf) writes the roots of all sums sumOf(squares)

// All shapes that have no additions of their own. Matrices without gaps are one row, but for single ones in double precision.
template <class X, class D, class T, bool adjacent, class Norms> void normsByRows(const Norms& norms, const Layout& layout) {
    constexpr bool single = std::is_same_v<T, float>, perObject = std::is_same_v<D, PerObject>;
    const bool oneRow = layout.gapless && (X::array || single);
    const int rows = oneRow ? 1 : layout.shape.height;
    const std::ptrdiff_t length = oneRow ? layout.shape.elements() : layout.shape.width;

    constexpr bool inPartials = X::array ? adjacent && !perObject : single;
    norms([=]<class Members>(const Members& squares) {
        if constexpr (inPartials) return sumOfPartials<ofPartials(single, adjacent)>(squares, rows, length);
        typename Members::Real total{};
        for (int i = 0; i < rows; ++i)
            if constexpr (perObject && adjacent) total = addInWideSteps(total, squares, i, length);
            else total = addInSteps<Stepping{8, X::array && !single ? 4 : 8}>(total, squares, i, 0, length);
        return total;
    });
}

// Adjacent elements: arrays of the standard description, and single matrices.
template <class X, class D, class Norms> void normsOfAdjacent32f(const Norms& norms, const Layout& layout) {
    const int order = layout.order();
    if (!X::array && order == 2) return norms(allSquares<2, "(0+1)+(2+3)">);
    if (order == 3) return norms(allSquares<3, "(0+3+6)+(1+4+7)+(2+5+8)", "(((0+1)+8)+(2+3))+((4+5)+(6+7))">);
    if (order == 4) return norms(byColumns<4, 4, "(0+1)+(2+3)", "(0+2)+(1+3)", "(0+1)+(2+3)">);
    if (order == 5) return norms(fiveColumns);
    if (X::array && order == 6 && layout.aligned) return norms(sixColumns<true>);
    if (X::array && order == 6) return norms(sixColumns<false>);
    normsByRows<X, D, float, true>(norms, layout);
}
template <class X, class D, class Norms> void normsOfAdjacent64f(const Norms& norms, const Layout& layout) {
    const int order = X::array ? layout.order() : 0;
    if (order == 3) return norms(allSquares<3, "(0+3+6)+(2+5+8)+(1+4+7)", "(((0+1)+8)+(2+5))+((3+4)+(6+7))">);
    if (order == 4) return norms(byColumns<4, 2, "((0+1)+(2+3))+((4+5)+(6+7))", "0+1">);
    if (order == 5) return norms(fiveColumns);
    if (order == 6) return norms(byColumns<6, 2, "((((0+1)+(2+3))+(g+h))+((4+5)+(6+7)))+(((8+9)+(a+b))+((c+d)+(e+f)))", "0+1">);
    normsByRows<X, D, double, true>(norms, layout);
}

// Single matrices whose elements lie apart.
template <class X, class D, class T, class Norms> void normsOfSingleApart(const Norms& norms, const Layout& layout) {
    const int order = std::is_same_v<T, float> ? layout.order() : 0;
    if (order == 2) return norms(allSquares<2, "(0+1)+(2+3)">);
    if (order == 3) return norms(allSquares<3, "(0+3+6)+(1+4+7)+(2+5+8)">);
    if (order == 4) return norms(allSquares<4, "((0+4+8+c)+(1+5+9+d))+((2+6+a+e)+(3+7+b+f))">);
    if (order == 5) return norms(allSquares<5, "((0+5+4+a+f+e+k+o)+(1+6+9+b+g+j+l))+((2+7+c+h+m)+(3+8+d+i+n))">);
    normsByRows<X, D, T, false>(norms, layout);
}

// Other arrays with strides.
template <class X, class D, class T, bool adjacent, class Norms> void normsOfOthers(const Norms& norms, const Layout& layout) {
    constexpr bool special = std::is_same_v<D, PerObject> && std::is_same_v<T, double> && !adjacent;
    constexpr int narrowest = special ? 3 : 4;
    if (layout.order() == 3) return norms(allSquares<3, "0+1+2+4+3+5+8+6+7">);
    const auto byRows = [&]<int width>(Constant<width>) {
        norms([layout](const auto& squares) { return sumByRows<width, special>(squares, layout.shape.height, layout.gapless); });
    };
    if (!withConstant<narrowest, 6>(layout.shape.width, byRows)) normsByRows<X, D, T, adjacent>(norms, layout);
}

// Pointers per element: the sums of two squares each add up, then a last square.
template <class X, class Norms> void normsOfPerElement(const Norms& norms, const Layout& layout) {
    if (X::array && layout.order() == 3) return norms(allSquares<3, "0+1+2+3+4+5+6+7+8">);
    norms([count = layout.shape.elements()]<class Members>(const Members& squares) {
        constexpr int lanes = Members::lanes;
        constexpr Stepping steps = X::array ? Stepping{lanes, lanes} : Stepping{8, lanes == 4 ? 8 : 4};
        const auto pair = [&](std::ptrdiff_t p) { return squares.at(0, 2 * p) + squares.at(0, 2 * p + 1); };
        const auto total = sumIn<typename Members::T, steps>(count / 2, pair);
        return count % 2 ? total + squares.at(0, count - 1) : total;
    });
}

template <class X, class D, Elements elements, class T, class Norms> void normsOf(const Norms& norms, const Layout& layout) {
    constexpr bool adjacent = elements == Elements::adjacent, standard = std::is_same_v<D, Standard>;
    if constexpr (elements == Elements::perElement) normsOfPerElement<X>(norms, layout);
    else if constexpr (adjacent && standard && std::is_same_v<T, float>) normsOfAdjacent32f<X, D>(norms, layout);
    else if constexpr (adjacent && standard) normsOfAdjacent64f<X, D>(norms, layout);
    else if constexpr (!X::array) normsOfSingleApart<X, D, T>(norms, layout);
    else normsOfOthers<X, D, T, adjacent>(norms, layout);
}

template <class View> bool isAligned(const View& matrices) {
    if constexpr (isStandard<View>) return matrices.objStride % 16 == 0 && matrices.rowStride % 16 == 0;
    else return false;
}

constexpr WorkLimits limits{{2500, 1800}, {1800, 1500}, {1600}, {1600}, {1500}, {2500}};

template <class X> struct FrobNorm {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Shape shape, Dense<T> dst, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto kernel = [=]<Elements elements>(auto objects, void*, const auto& results, const auto& matrices) {
            const auto choose = [=]<bool gapless>(const Layout& layout) {
                const auto norms = [=](const auto& sumOf) {
                    reduceMembers<Result::root, elements, gapless>(results.base, objects, Squares{asArray(matrices)}, sumOf);
                };
                normsOf<X, D, elements, T>(norms, layout);
            };
            // Each in code of its own, which takes half the time.
            if constexpr (elements == Elements::perElement) {
                if (areGapless(matrices, 1)) choose.template operator()<true>({shape, true, false});
                else choose.template operator()<false>({shape, true, false});
            } else {
                if (matrices.rowStride == shape.width * matrices.elemStride) choose.template operator()<false>({shape, true, false});
                else choose.template operator()<false>({shape, false, isAligned(matrices)});
            }
        };
        const Work work = workOn<T>(shape.elements() * count.objects, limits.of<T, D>());
        return forMembers<T>(count, work, {}, kernel, dst.view(Length{1}), src.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmFrobNorm_m, FrobNorm<m>)
VMKM_EXPORT_ARRAYS(vmkmFrobNorm_ma, FrobNorm<ma>)

}  // namespace vmkm::reduce
