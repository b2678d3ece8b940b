#pragma once
#include "arithmetic/numbers.h"
#include "arithmetic/sums.h"
#include "solve/minors.h"
#include "solve/tolerance.h"

// Inverses of orders 3 to 6 as cofactors divided by the determinant, of as many matrices side by side as a register has lanes.
// An inverter returns false, and there are no inverses, if one of the matrices is singular.
namespace vmkm {

template <class T> using Wide = Vector<T, fullLanes<T>>;

// Whether one of these is all but 0. A NaN is not.
template <class T, class Value> bool anyBelow(T tolerance, Value x) { return any(magnitude(x) < tolerance); }

// The orders of additions, by the columns on which the minors stand: the last ones (and all: determinants), the first ones, or the first
// and the last without some in the middle.
struct Expansions {
    Expansion<6> last3;
    Expansion<8> last4;
    Expansion<10> last5;
    Expansion<12> last6;
    Expansion<6> first3;
    Expansion<8> middle4;
    Expansion<8> first4;
    Expansion<10> middle5, first5;
};

template <const Expansions& by, class T> struct ByMinors {
    using Value = Wide<T>;

    template <int n> static bool invert(const SquareOf<Value, n>& a, SquareOf<Value, n>& inverse) {
        Value reciprocal;
        const auto singularBy = [&](const auto& determinant) __attribute__((always_inline)) {
            const Value value = determinant.on[only(n) - 1];
            if (anyBelow(tolerance<T>(n), value)) return true;
            reciprocal = 1 / value;
            return false;
        };
        // The minors without column i make row i.
        const auto finishRow = [&]<unsigned columns>(const Minors<Value, n, columns>& minors) __attribute__((always_inline)) {
            constexpr int i = std::countr_one(columns);
            for (int j = 0; j < n; ++j) {
                const Value minor = minors.on[(only(n) - 1) & ~only(j)];
                inverse[i][j] = ((i + j) % 2 ? 0 - minor : minor) * reciprocal;
            }
        };
        if constexpr (n == 4) {
            const auto on23 = minorsOnColumns<2, 3>(a);
            const auto on123 = expanded<1, by.last3>(a, on23);
            if (singularBy(expanded<0, by.last4>(a, on123))) return false;
            finishRow(on123);
            finishRow(expanded<0, by.last3>(a, on23));
            const auto on01 = minorsOnColumns<0, 1>(a);
            finishRow(expanded<3, by.first3>(a, on01));
            finishRow(expanded<2, by.first3>(a, on01));
        } else if constexpr (n == 5) {
            const auto on34 = minorsOnColumns<3, 4>(a);
            const auto on234 = expanded<2, by.last3>(a, on34);
            const auto on1234 = expanded<1, by.last4>(a, on234);
            if (singularBy(expanded<0, by.last5>(a, on1234))) return false;
            finishRow(on1234);
            finishRow(expanded<0, by.last4>(a, on234));
            finishRow(expanded<0, by.middle4>(a, expanded<1, by.last3>(a, on34)));
            const auto on012 = expanded<2, by.first3>(a, minorsOnColumns<0, 1>(a));
            finishRow(expanded<4, by.first4>(a, on012));
            finishRow(expanded<3, by.first4>(a, on012));
        } else {
            const auto on345 = expanded<3, by.last3>(a, minorsOnColumns<4, 5>(a));
            const auto on2345 = expanded<2, by.last4>(a, on345);
            const auto on12345 = expanded<1, by.last5>(a, on2345);
            if (singularBy(expanded<0, by.last6>(a, on12345))) return false;
            finishRow(on12345);
            finishRow(expanded<0, by.last5>(a, on2345));
            finishRow(expanded<0, by.middle5>(a, expanded<1, by.last4>(a, on345)));
            const auto on012 = expanded<2, by.first3>(a, minorsOnColumns<0, 1>(a));
            finishRow(expanded<5, by.middle5>(a, expanded<4, by.first4>(a, on012)));
            const auto on0123 = expanded<3, by.first4>(a, on012);
            finishRow(expanded<5, by.first5>(a, on0123));
            finishRow(expanded<4, by.first5>(a, on0123));
        }
        return true;
    }
};

// The determinant by its first column, from the first row of its multiple of the inverse. The order is that of the rows.
template <Order order, class Value, int n>
[[gnu::always_inline]] inline Value determinant(const SquareOf<Value, n>& a, const SquareOf<Value, n>& multiple) {
    std::array<Value, n> terms;
    for (int r = 0; r < n; ++r) terms[r] = a[r][0] * multiple[0][r];
    return sum<order>(terms);
}

template <class Value, int n> [[gnu::always_inline]] inline void scale(SquareOf<Value, n>& a, Value factor) {
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) a[i][j] = a[i][j] * factor;
}

template <class T, int factor, Order order, class Value> bool invert3(const SquareOf<Value, 3>& a, SquareOf<Value, 3>& inverse) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const int r = (j + 1) % 3, s = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
            inverse[i][j] = a[r][c] * a[s][d] - a[r][d] * a[s][c];
        }
    const Value det = determinant<order>(a, inverse);
    if (anyBelow(tolerance<T>(3, factor), det)) return false;
    scale(inverse, 1 / det);
    return true;
}

// A matrix whose determinant is all but zero is singular; or one whose last pivot is.
enum class Singular { byDeterminant, byLastPivot };

// As InverterOfAnyOrder does it.
template <class T, Singular singular, class Value> bool invert2(const SquareOf<Value, 2>& a, SquareOf<Value, 2>& inverse) {
    constexpr T least = tolerance<T>(2);
    const auto exchanged = magnitude(a[1][0]) > magnitude(a[0][0]);
    const Value pivot = exchanged ? a[1][0] : a[0][0];
    if (anyBelow(least, pivot)) return false;
    const Value multiple = (exchanged ? a[0][0] : a[1][0]) * (1 / pivot);
    const Value last = (exchanged ? a[0][1] : a[1][1]) - (exchanged ? a[1][1] : a[0][1]) * multiple;
    const Value det = (exchanged ? -last : last) * pivot;
    const auto isSingular = singular == Singular::byLastPivot ? !(magnitude(last) > least) : magnitude(det) <= least;
    if (any(isSingular)) return false;
    const Value reciprocal = 1 / det;
    for (int i = 0; i < 2; ++i)
        for (int j = 0; j < 2; ++j) {
            const Value minor = a[1 - j][1 - i];
            const Value scaled = (magnitude(minor) > least ? minor : least) * reciprocal;
            inverse[i][j] = i == j ? scaled : -scaled;
        }
    return true;
}

// A cofactor of order 4 as the sum of its six products. Terms 2k and 2k + 1 take from row `alone` the k-th of the columns other than
// `without`; of the two columns left, the first one gives its element in row g and the other one in row h, or the other way round.
template <Order order, class Value>
[[gnu::always_inline]] inline Value cofactor4(const SquareOf<Value, 4>& a, int alone, int g, int h, int without) {
    const auto column = [=](int place) { return place + (place >= without); };
    std::array<Value, 6> terms;
#pragma GCC unroll unrolled
    for (int k = 0; k < 3; ++k) {
        const int y = column(k == 0), z = column(2 - (k == 2));
        terms[2 * k] = a[alone][column(k)] * (a[g][y] * a[h][z]);
        terms[2 * k + 1] = a[alone][column(k)] * (a[h][y] * a[g][z]);
    }
    return sum<order>(terms);
}

// The inverses of order 4 times the determinants, which are returned.
[[gnu::always_inline]] inline Wide<float> adjugate4(const SquareOf<Wide<float>, 4>& a, SquareOf<Wide<float>, 4>& adjugate) {
#pragma GCC unroll unrolled
    for (int j = 0; j < 4; ++j) {
        const int alone = (j + 2) % 4, g = j ^ 1, h = alone ^ 1;
        adjugate[0][j] = cofactor4<"(2+((5+(1-0))-4))-3">(a, alone, g, h, 0);
        adjugate[1][j] = cofactor4<"(4+(3+((0-1)-2)))-5">(a, alone, g, h, 1);
        adjugate[2][j] = cofactor4<"(2+(5-(4+(0-1))))-3">(a, alone, g, h, 2);
        adjugate[3][j] = cofactor4<"3+(((4-(1-0))-5)-2)">(a, alone, g, h, 3);
    }
    return determinant<"(3+1)+(2+0)">(a, adjugate);
}
[[gnu::always_inline]] inline Wide<double> adjugate4(const SquareOf<Wide<double>, 4>& a, SquareOf<Wide<double>, 4>& adjugate) {
    SquareOf<Wide<double>, 4> columns;
    for (int e = 0; e < 16; ++e) columns[e % 4][e / 4] = a[e / 4][e % 4];
#pragma GCC unroll unrolled
    for (int j = 0; j < 4; ++j) {
        const int even = j % 2, odd = 1 - even;  // rows in which the minor is the cofactor, and in which it is its opposite
        adjugate[even][j] = cofactor4<"0-1-2+3+4-5">(columns, odd, 2, 3, j);
        adjugate[odd][j] = cofactor4<"1-0+2-3-4+5">(columns, even, 2, 3, j);
        adjugate[even + 2][j] = cofactor4<"4-2-5+0+3-1">(columns, odd + 2, 0, 1, j);
        adjugate[odd + 2][j] = cofactor4<"2-4+5-0-3+1">(columns, even + 2, 0, 1, j);
    }
    return determinant<"(0+2)+(1+3)">(a, adjugate);
}

template <class T, int factor> bool invert4(const SquareOf<Wide<T>, 4>& a, SquareOf<Wide<T>, 4>& inverse) {
    const Wide<T> det = adjugate4(a, inverse);
    if (anyBelow(tolerance<T>(4, factor), det)) return false;
    scale(inverse, 1 / det);
    return true;
}

}  // namespace vmkm
