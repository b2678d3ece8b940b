#pragma once
#include "arithmetic/additions.h"
#include "arithmetic/inverse4.h"
#include "arithmetic/numbers.h"
#include "solve/elimination.h"
#include "solve/minors.h"

// Inverses of orders 1 to 6, several side by side in registers. Those of orders 2 to 4 hold if the determinant is trusted.
namespace vmkm {

// A determinant is trusted if the terms that it is the sum of are not much larger, and none of them may have overflowed or vanished. In
// some modes, what overflows becomes the largest number, and all below the least becomes 0. The sums have up to 24 terms.
template <class T> constexpr T least = std::numeric_limits<T>::min() / std::numeric_limits<T>::epsilon();

template <class Value, int n> Value largestOf(const SquareOf<Value, n>& a) {
    Value largest[] = {magnitude(a.all[0]), magnitude(a.all[n > 1])};  // one after the other would wait
#pragma GCC unroll 64
    for (int e = 2; e < n * n; ++e) largest[e % 2] = larger(largest[e % 2], magnitude(a.all[e]));
    return larger(largest[0], largest[1]);
}
template <int n, class Value> Value power(const Value& x) {
    if constexpr (n == 1) return x;
    else return power<n / 2>(x) * power<n - n / 2>(x);
}

// Most are trusted for the largest elements alone.
template <int n, class Value> Mask<Value> isLarge(const Value& determinant, const Value& largest) {
    using T = NumberOf<Value>;
    constexpr T scale = 1 << 13;
    return magnitude(determinant) * scale > larger(power<n>(largest) * T{32}, Value{} + least<T> * scale);
}
// Whether a determinant is not trusted.
template <int n, class Value, class Members>
[[gnu::noinline, gnu::flatten]] bool isDoubtful(Value determinant, Value largest, const Members& members) {
    using T = NumberOf<Value>;
    SquareOf<Value, n> a;
    loadSquares(a, members);
    std::array<Value, only(n)> sums{Value{} + 1};  // over the ways to take an element of each of the first rows, from these columns
    forEachConstant<only(n) - 1>([&](auto columns) {
        forEachConstant<n>([&](auto j) {
            if constexpr (~columns & only(j)) sums[columns | only(j)] += sums[columns] * magnitude(a[std::popcount(unsigned{columns})][j]);
        });
    });
    const Value sum = sums.back(), others = power<n - 1>(largest);
    const Value limit = larger(larger(sum * T(0x1p-10), others * least<T>), Value{} + least<T>);
    const auto inRange = larger(sum, others) < Value{} + std::numeric_limits<T>::max() / 32;
    return any(!(isLarge<n>(determinant, largest) | ((magnitude(determinant) > limit) & inRange)));
}

template <class Value> Value invert2(const SquareOf<Value, 2>& a, SquareOf<Value, 2>& inverse) {
    const auto exchanged = magnitude(a[1][0]) > magnitude(a[0][0]);
    const auto row = [&](int i, int j) { return choose(exchanged, a[1 - i][j], a[i][j]); };
    const Value last = row(1, 1) - row(0, 1) * (row(1, 0) * (1 / row(0, 0)));
    const Value determinant = choose(exchanged, -last, last) * row(0, 0), reciprocal = 1 / determinant;
    inverse = {a[1][1] * reciprocal, 0 - a[0][1] * reciprocal, 0 - a[1][0] * reciprocal, a[0][0] * reciprocal};
    return choose(magnitude(row(0, 0)) < Value{} + std::numeric_limits<NumberOf<Value>>::min(), Value{}, determinant);
}

// The order is that in which the terms of the determinant are added.
template <Additions order, class Value> Value invert3(const SquareOf<Value, 3>& a, SquareOf<Value, 3>& inverse) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const int r = (j + 1) % 3, s = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
            inverse[i][j] = a[r][c] * a[s][d] - a[r][d] * a[s][c];
        }
    const Value det = sum<order>(std::array{a[0][0] * inverse[0][0], a[1][0] * inverse[0][1], a[2][0] * inverse[0][2]});
    const Value reciprocal = 1 / det;
    for (Value& element : inverse.all) element = element * reciprocal;
    return det;
}

// By minors that are formed once: those without column i make row i.
template <class Value> Value invert4(const SquareOf<Value, 4>& a, SquareOf<Value, 4>& inverse) {
    const auto on23 = minorsOnColumns<2, 3>(a);
    const auto on01 = minorsOnColumns<0, 1>(a);
    const auto product = [&](unsigned rows) { return on01.on[rows] * on23.on[15 - rows]; };
    const Value det = (product(3) - product(5)) + (product(9) + product(6)) - (product(10) - product(12)), reciprocal = 1 / det;
    const auto finishRow = [&]<unsigned columns>(const Minors<Value, 4, columns>& minors) {
        constexpr int i = std::countr_one(columns);
        forEachConstant<4>([&](auto j) { inverse[i][j] = minors.on[15 & ~only(j)] * ((i + j) % 2 ? -reciprocal : reciprocal); });
    };
    finishRow(expanded<1, Expansion("0-1+2")>(a, on23));
    finishRow(expanded<0, Expansion("0-1+2")>(a, on23));
    finishRow(expanded<3, Expansion("0-1+2")>(a, on01));
    finishRow(expanded<2, Expansion("0-1+2")>(a, on01));
    return det;
}
inline double invert4InDouble(const SquareOf<float, 4>& a, SquareOf<float, 4>& inverse) {
    Vector<float, 4> rows[4];
    std::memcpy(rows, a.all, sizeof rows);
    const Determinant4 determinant(inPairs(rows));
    determinant.storeInverse(rows);
    std::memcpy(inverse.all, rows, sizeof rows);
    return determinant.value;
}

// Order 1, and orders 5 and 6: the elimination of elimination.h, with columns exchanged in registers, which takes half the time here. Row
// k of what comes out belongs to columns[k].
template <class Value, int n>
[[gnu::noinline, gnu::flatten]] Mask<Value> invertWithColumns(const SquareOf<Value, n>& matrix, SquareOf<Value, n>& inverse,
                                                              Index<Value> (&columns)[n]) {
    SquareOf<Value, n> a = matrix;
    Pivots<Value> pivots(n, largestOf(a));
    for (int k = 0; k < n; ++k) columns[k] = Index<Value>{} + k;
#pragma GCC unroll 6
    for (int k = 0; k < n; ++k) {
        Mask<Value> isLarger[n];
        Value factors{};
#pragma GCC unroll 6
        for (int j = 0; j < k; ++j) factors = larger(magnitude(a[k][j]), factors);
#pragma GCC unroll 6
        for (int j = k + 1; j < n; ++j) {
            isLarger[j] = magnitude(a[k][j]) > magnitude(a[k][k]);
            exchange(isLarger[j], a[k][k], a[k][j]);
            exchange(isLarger[j], columns[k], columns[j]);
        }
        const Value reciprocal = 1 / a[k][k];
        pivots.add(a[k][k], reciprocal, factors);
#pragma GCC unroll 6
        for (int j = 0; j < n; ++j) a[k][j] = j == k ? reciprocal : a[k][j] * reciprocal;
#pragma GCC unroll 6
        for (int i = 0; i < n; ++i) {
            if (i == k) continue;
#pragma GCC unroll 6
            for (int j = k + 1; j < n; ++j) exchange(isLarger[j], a[i][k], a[i][j]);
            const Value multiple = a[i][k];
#pragma GCC unroll 6
            for (int j = 0; j < n; ++j) a[i][j] = (j == k ? Value{} : a[i][j]) - multiple * a[k][j];
        }
    }
    inverse = a;
    return pivots.singular | pivots.areExtreme();
}

}  // namespace vmkm
