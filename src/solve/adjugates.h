#pragma once
#include <immintrin.h>

#include <limits>

#include "arithmetic/row.h"
#include "solve/minors.h"

// Inverses of orders 3 to 6 as cofactors divided by the determinant, of as many matrices side by side as a register has lanes.
// An inverter returns the set of lanes whose matrices are singular. If there is one, it may have left anything in the inverses.
namespace vmkm {

template <class T> using Wide = Vector<T, fullLanes<T>>;

inline Wide<float> inAllLanes(float x) { return _mm_set1_ps(x); }
inline Wide<double> inAllLanes(double x) { return _mm_set1_pd(x); }
inline Wide<float> magnitude(Wide<float> x) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), x); }
inline Wide<double> magnitude(Wide<double> x) { return _mm_andnot_pd(_mm_set1_pd(-0.0), x); }

// What a determinant or a pivot must reach, for a matrix not to be singular.
template <class T> constexpr T tolerance(int64_t order, int factor = 2) {
    return static_cast<T>(factor * order * order * order) * std::numeric_limits<T>::min();
}
// A NaN is not below it.
inline unsigned lanesBelow(float tolerance, Wide<float> x) { return _mm_movemask_ps(magnitude(x) < inAllLanes(tolerance)); }
inline unsigned lanesBelow(double tolerance, Wide<double> x) { return _mm_movemask_pd(magnitude(x) < inAllLanes(tolerance)); }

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

    template <int n> static unsigned invert(const Elements<Value, n>& a, Elements<Value, n>& inverse) {
        Value reciprocal;
        unsigned singular = 0;
        const auto divideBy = [&](const auto& determinant) __attribute__((always_inline)) {
            singular = lanesBelow(tolerance<T>(n), determinant.on[only(n) - 1]);
            reciprocal = 1 / determinant.on[only(n) - 1];
            return !singular;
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
            if (!divideBy(expanded<0, by.last4>(a, on123))) return singular;
            finishRow(on123);
            finishRow(expanded<0, by.last3>(a, on23));
            const auto on01 = minorsOnColumns<0, 1>(a);
            finishRow(expanded<3, by.first3>(a, on01));
            finishRow(expanded<2, by.first3>(a, on01));
        } else if constexpr (n == 5) {
            const auto on34 = minorsOnColumns<3, 4>(a);
            const auto on234 = expanded<2, by.last3>(a, on34);
            const auto on1234 = expanded<1, by.last4>(a, on234);
            if (!divideBy(expanded<0, by.last5>(a, on1234))) return singular;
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
            if (!divideBy(expanded<0, by.last6>(a, on12345))) return singular;
            finishRow(on12345);
            finishRow(expanded<0, by.last5>(a, on2345));
            finishRow(expanded<0, by.middle5>(a, expanded<1, by.last4>(a, on345)));
            const auto on012 = expanded<2, by.first3>(a, minorsOnColumns<0, 1>(a));
            finishRow(expanded<5, by.middle5>(a, expanded<4, by.first4>(a, on012)));
            const auto on0123 = expanded<3, by.first4>(a, on012);
            finishRow(expanded<5, by.first5>(a, on0123));
            finishRow(expanded<4, by.first5>(a, on0123));
        }
        return 0;
    }
};

// The inverse from its multiple by the determinant, which is the sum of the terms column 0 * row 0 in that order.
template <class T, int factor, Order order, class Value, int n>
[[gnu::always_inline]] inline unsigned divideByDeterminant(const Elements<Value, n>& a, Elements<Value, n>& inverse) {
    std::array<Value, n> terms;
    for (int r = 0; r < n; ++r) terms[r] = a[r][0] * inverse[0][r];
    const Value determinant = sum<order>(terms);
    if (const unsigned singular = lanesBelow(tolerance<T>(n, factor), determinant)) return singular;
    const Value reciprocal = 1 / determinant;
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) inverse[i][j] = inverse[i][j] * reciprocal;
    return 0;
}

template <class T, int factor, Order order> unsigned invert3(const Elements<Wide<T>, 3>& a, Elements<Wide<T>, 3>& inverse) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const int r = (j + 1) % 3, s = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
            inverse[i][j] = a[r][c] * a[s][d] - a[r][d] * a[s][c];
        }
    return divideByDeterminant<T, factor, order>(a, inverse);
}

// A cofactor of order 4 as the sum of its six products of three. Terms 2k and 2k + 1 take from row `alone` the k-th of the columns other
// than `without`; of the two columns left, the first one gives its element in row g and the other one in row h, or the other way round.
template <int alone, int g, int h, int without, Order order, class Value>
[[gnu::always_inline]] inline Value cofactor4(const Elements<Value, 4>& a) {
    std::array<Value, 6> terms;
    forEach<3>([&]<int k>() __attribute__((always_inline)) {
        constexpr auto column = [](int place) { return place + (place >= without); };
        constexpr int y = column(k == 0), z = column(2 - (k == 2));
        terms[2 * k] = a[alone][column(k)] * (a[g][y] * a[h][z]);
        terms[2 * k + 1] = a[alone][column(k)] * (a[h][y] * a[g][z]);
    });
    return sum<order>(terms);
}

template <class Value, int n> [[gnu::always_inline]] inline Elements<Value, n> transposed(const Elements<Value, n>& a) {
    Elements<Value, n> result;
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) result[i][j] = a[j][i];
    return result;
}

inline unsigned invert4(const Elements<Wide<double>, 4>& a, Elements<Wide<double>, 4>& inverse) {
    const auto columns = transposed(a);
    forEach<16>([&]<int e>() __attribute__((always_inline)) {
        constexpr int i = e / 4, j = e % 4, g = i < 2 ? 2 : 0;
        constexpr auto order = i < 2         ? (i + j) % 2 ? Order("1-0+2-3-4+5") : Order("0-1-2+3+4-5")
                                       : (i + j) % 2 ? Order("2-4+5-0-3+1")
                                             : Order("4-2-5+0+3-1");
        inverse[i][j] = cofactor4<i ^ 1, g, g + 1, j, order>(columns);
    });
    return divideByDeterminant<double, 4, "(0+2)+(1+3)">(a, inverse);
}

}  // namespace vmkm
