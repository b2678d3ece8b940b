#pragma once
#include <concepts>

#include "arithmetic/numbers.h"
#include "arithmetic/sums.h"
#include "solve/elimination.h"
#include "solve/inverse4.h"
#include "solve/minors.h"

// Inverses of orders 2 to 6, several side by side in registers. Each function says for which matrices it cannot answer.
namespace vmkm {

// A determinant is trusted if the terms that it is the sum of are not much larger, and none of them may have overflowed or vanished.
template <class Value, int n> [[gnu::noinline]] Value sumOfMagnitudes(const SquareOf<Value, n>& a) {
    Value sums[only(n)] = {Value{} + 1};  // over the ways to take an element of each of the first rows, from these columns
    for (unsigned columns = 0; columns < only(n) - 1; ++columns)
        for (int j = 0; j < n; ++j)
            if (~columns & only(j)) sums[columns | only(j)] += sums[columns] * magnitude(a[std::popcount(columns)][j]);
    return sums[only(n) - 1];
}
template <class Value, int n> [[gnu::always_inline]] inline Value largestOf(const SquareOf<Value, n>& a) {
    Value largest = magnitude(a.all[0]);
#pragma GCC unroll unrolled
    for (int e = 1; e < n * n; ++e) largest = larger(largest, magnitude(a.all[e]));
    return largest;
}
template <class Value, int n>
[[gnu::always_inline]] inline Mask<Value> isDoubtful(const SquareOf<Value, n>& a, const Value& determinant, const Value& largest) {
    using T = NumberOf<Value>;
    const Value size = magnitude(determinant), least = Value{} + 8 * std::numeric_limits<T>::min();
    Value power = largest;
    for (int i = 2; i < n; ++i) power = power * largest;
    const Mask<Value> quickly = !(size > larger(power * largest * T(0x1p-8), least));
    if (!any(quickly)) [[likely]]
        return quickly;
    const SquareOf<Value, n> copy = a;  // so that the registers need not be in memory until then
    return !(size > larger(larger(sumOfMagnitudes(copy) * T(0x1p-10), power * least), least));
}

template <class Value, int n> [[gnu::always_inline]] inline void scale(SquareOf<Value, n>& a, const Value& factor) {
#pragma GCC unroll unrolled
    for (int e = 0; e < n * n; ++e) a.all[e] = a.all[e] * factor;
}

template <class Value> [[gnu::always_inline]] inline Mask<Value> invert2(const SquareOf<Value, 2>& a, SquareOf<Value, 2>& inverse) {
    const Value largest = largestOf(a);
    const auto exchanged = magnitude(a[1][0]) > magnitude(a[0][0]);
    const auto row = [&](int i, int j) { return choose(exchanged, a[1 - i][j], a[i][j]); };
    const Value last = row(1, 1) - row(0, 1) * (row(1, 0) * (1 / row(0, 0)));
    const Value determinant = choose(exchanged, -last, last) * row(0, 0), reciprocal = 1 / determinant;
    inverse = {a[1][1] * reciprocal, 0 - a[0][1] * reciprocal, 0 - a[1][0] * reciprocal, a[0][0] * reciprocal};
    return isDoubtful(a, determinant, largest);
}

// The determinant by its first column, from the first row of its multiple of the inverse. The order is that of the rows.
template <Order order, class Value, int n>
[[gnu::always_inline]] inline Value determinant(const SquareOf<Value, n>& a, const SquareOf<Value, n>& multiple) {
    std::array<Value, n> terms;
    for (int r = 0; r < n; ++r) terms[r] = a[r][0] * multiple[0][r];
    return sum<order>(terms);
}

template <Order order, class Value>
[[gnu::always_inline]] inline Mask<Value> invert3(const SquareOf<Value, 3>& a, SquareOf<Value, 3>& inverse) {
    const Value largest = largestOf(a);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const int r = (j + 1) % 3, s = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
            inverse[i][j] = a[r][c] * a[s][d] - a[r][d] * a[s][c];
        }
    const Value det = determinant<order>(a, inverse);
    scale(inverse, 1 / det);
    return isDoubtful(a, det, largest);
}

// By minors that are formed once. Arrays and single matrices have their orders of additions.
template <bool array, class Value>
[[gnu::always_inline]] inline Mask<Value> invert4ByMinors(const SquareOf<Value, 4>& a, SquareOf<Value, 4>& inverse) {
    const Value largest = largestOf(a);
    constexpr auto three = Expansion("0-1+2", array ? "0+2-1" : "0-1+2"), four = Expansion(array ? "0-3-1+2" : "0-1+2-3");
    const auto on23 = minorsOnColumns<2, 3>(a);
    const auto on123 = expanded<1, three>(a, on23);
    const Value det = expanded<0, four>(a, on123).on[15], reciprocal = 1 / det;
    // The minors without column i make row i.
    const auto finishRow = [&]<unsigned columns>(const Minors<Value, 4, columns>& minors) __attribute__((always_inline)) {
        constexpr int i = std::countr_one(columns);
        for (int j = 0; j < 4; ++j) {
            const Value minor = minors.on[15 & ~only(j)];
            inverse[i][j] = ((i + j) % 2 ? 0 - minor : minor) * reciprocal;
        }
    };
    finishRow(on123);
    finishRow(expanded<0, three>(a, on23));
    const auto on01 = minorsOnColumns<0, 1>(a);
    finishRow(expanded<3, Expansion("2-1+0")>(a, on01));
    finishRow(expanded<2, Expansion("2-1+0")>(a, on01));
    return isDoubtful(a, det, largest);
}

// In double precision, products of two elements are exact. So matrices that are nearly singular keep their digits.
inline bool invert4Alone(const SquareOf<float, 4>& a, SquareOf<float, 4>& inverse) {
    Vector<float, 4> rows[4];
    for (int i = 0; i < 4; ++i) rows[i] = Vector<float, 4>{a[i][0], a[i][1], a[i][2], a[i][3]};
    const Inverse4 result(rows);
    for (int e = 0; e < 16; ++e) inverse.all[e] = result.row[e / 4][e % 4];
    return !(std::abs(result.determinant) > result.magnitude * 0x1p-50);
}

// A cofactor of order 4 as the sum of its six products. Terms 2k and 2k + 1 take from row `alone` the k-th of the columns other than
// `without`; of the two columns left, the first one gives its element in row g and the other one in row h, or the other way round.
template <Order order, class Value>
[[gnu::always_inline]] inline Value cofactor4(const SquareOf<Value, 4>& a, int alone, int g, int h, int without) {
    const auto column = [=](int place) { return place + (place >= without); };
    std::array<Value, 6> terms;
#pragma GCC unroll 6
    for (int k = 0; k < 3; ++k) {
        const int y = column(k == 0), z = column(2 - (k == 2));
        terms[2 * k] = a[alone][column(k)] * (a[g][y] * a[h][z]);
        terms[2 * k + 1] = a[alone][column(k)] * (a[h][y] * a[g][z]);
    }
    return sum<order>(terms);
}
template <class Value>
[[gnu::always_inline]] inline Mask<Value> invert4ByProducts(const SquareOf<Value, 4>& a, SquareOf<Value, 4>& inverse) {
    const Value largest = largestOf(a);
#pragma GCC unroll 6
    for (int j = 0; j < 4; ++j) {
        const int alone = (j + 2) % 4, g = j ^ 1, h = alone ^ 1;
        inverse[0][j] = cofactor4<"(2+((5+(1-0))-4))-3">(a, alone, g, h, 0);
        inverse[1][j] = cofactor4<"(4+(3+((0-1)-2)))-5">(a, alone, g, h, 1);
        inverse[2][j] = cofactor4<"(2+(5-(4+(0-1))))-3">(a, alone, g, h, 2);
        inverse[3][j] = cofactor4<"3+(((4-(1-0))-5)-2)">(a, alone, g, h, 3);
    }
    const Value det = determinant<"(3+1)+(2+0)">(a, inverse);
    scale(inverse, 1 / det);
    return isDoubtful(a, det, largest);
}

template <class Real> struct IndicesOf { using Type = Mask<Real>; };
template <std::floating_point T> struct IndicesOf<T> { using Type = int; };
template <class Real> using IndexOf = typename IndicesOf<Real>::Type;

// Orders 5 and 6: the elimination of elimination.h, with columns exchanged in registers, which takes half the time here. Row k of what
// comes out belongs to columns[k].
template <class Value, int n>
[[gnu::noinline]] Mask<Value> eliminate(const SquareOf<Value, n>& matrix, SquareOf<Value, n>& inverse, IndexOf<Value> (&columns)[n]) {
    SquareOf<Value, n> a = matrix;
    Pivots<Value> pivots;
    for (int k = 0; k < n; ++k) columns[k] = IndexOf<Value>{} + k;
#pragma GCC unroll 6
    for (int k = 0; k < n; ++k) {
        Mask<Value> isLarger[n];
        const auto exchange = [&](int j, auto& x, auto& y) __attribute__((always_inline)) {
            const auto old = x;
            x = choose(isLarger[j], y, x), y = choose(isLarger[j], old, y);
        };
        Value factors{};
#pragma GCC unroll 6
        for (int j = 0; j < k; ++j) factors = larger(magnitude(a[k][j]), factors);
#pragma GCC unroll 6
        for (int j = k + 1; j < n; ++j) {
            isLarger[j] = magnitude(a[k][j]) > magnitude(a[k][k]);
            exchange(j, a[k][k], a[k][j]);
            exchange(j, columns[k], columns[j]);
        }
        const Value reciprocal = 1 / a[k][k];
        pivots.add(a[k][k], reciprocal, factors, n);
#pragma GCC unroll 6
        for (int j = 0; j < n; ++j) a[k][j] = j == k ? reciprocal : a[k][j] * reciprocal;
#pragma GCC unroll 6
        for (int i = 0; i < n; ++i) {
            if (i == k) continue;
#pragma GCC unroll 6
            for (int j = k + 1; j < n; ++j) exchange(j, a[i][k], a[i][j]);
            const Value multiple = a[i][k];
#pragma GCC unroll 6
            for (int j = 0; j < n; ++j) a[i][j] = (j == k ? Value{} : a[i][j]) - multiple * a[k][j];
        }
    }
    inverse = a;
    return pivots.singular | pivots.areExtreme();
}

}  // namespace vmkm
