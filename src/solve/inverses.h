#pragma once
#include "arithmetic/additions.h"
#include "arithmetic/inverse4.h"
#include "arithmetic/numbers.h"
#include "solve/elimination.h"
#include "solve/minors.h"

// Inverses, of one matrix or several side by side: of orders 2 to 4 by determinants, of all others by elimination.
namespace vmkm {

// ---- By determinants

// A determinant is trusted if the terms that it is the sum of are not much larger, and none of them may have overflowed or vanished. In
// some modes, what overflows becomes the largest number, and all below the least becomes 0. The sums have up to 24 terms.
template <class T> constexpr T least = std::numeric_limits<T>::min() / std::numeric_limits<T>::epsilon();

template <class Value, int n> Value largestOf(const SquareOf<Value, n>& a) {
    Value largest[2] = {};  // one after the other would wait
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) largest[(i + j) % 2] = larger(largest[(i + j) % 2], magnitude(a[i][j]));
    return larger(largest[0], largest[1]);
}
template <int n, class Value> Value power(const Value& x) {
    if constexpr (n == 1) return x;
    else return power<n / 2>(x) * power<n - n / 2>(x);
}

// Most are trusted because they are large beside what the largest element allows.
template <int n, class Value> Mask<Value> isLarge(const Value& determinant, const Value& largest) {
    using T = NumberOf<Value>;
    constexpr T scale = 1 << 13;
    return magnitude(determinant) * scale > larger(power<n>(largest) * T{32}, forAll<Value>(least<T> * scale));
}
// Whether one of the determinants is not trusted. This is rare, and stays out of the way of the others.
template <int n, class Value, class Members> [[gnu::noinline]] bool isDoubtful(Value determinant, Value largest, const Members& members) {
    using T = NumberOf<Value>;
    SquareOf<Value, n> a;
    loadSquares(a, members);
    std::array<Value, only(n)> sums{forAll<Value>(1)};  // over the ways to take an element of each of the first rows, from these columns
    for (unsigned columns = 0; columns < only(n) - 1; ++columns)
        for (int j = 0; j < n; ++j) {
            if (columns & only(j)) continue;
            Value& sum = sums[columns | only(j)];
            sum = sum + sums[columns] * magnitude(a[std::popcount(columns)][j]);
        }
    const Value sum = sums.back(), others = power<n - 1>(largest);
    const Value limit = larger(larger(sum * T(0x1p-10), others * least<T>), forAll<Value>(least<T>));
    const auto inRange = larger(sum, others) < forAll<Value>(std::numeric_limits<T>::max() / 32);
    return any(!(isLarge<n>(determinant, largest) | ((magnitude(determinant) > limit) & inRange)));
}

template <class Value> Value invert2(const SquareOf<Value, 2>& a, SquareOf<Value, 2>& inverse) {
    const auto exchanged = magnitude(a[1][0]) > magnitude(a[0][0]);
    const auto row = [&](int i, int j) { return choose(exchanged, a[1 - i][j], a[i][j]); };
    const Value last = row(1, 1) - row(0, 1) * (row(1, 0) * (1 / row(0, 0)));
    const Value determinant = choose(exchanged, -last, last) * row(0, 0);
    const Value reciprocal = 1 / determinant;
    inverse = {a[1][1] * reciprocal, 0 - a[0][1] * reciprocal, 0 - a[1][0] * reciprocal, a[0][0] * reciprocal};
    return choose(magnitude(row(0, 0)) < forAll<Value>(std::numeric_limits<NumberOf<Value>>::min()), Value{}, determinant);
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
    const Value det = (product(3) - product(5)) + (product(9) + product(6)) - (product(10) - product(12));
    const Value reciprocal = 1 / det;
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

// ---- By elimination, with exchanges of columns

template <class Real> struct Pivots {
    using T = NumberOf<Real>;
    Real noise;             // the rounding error of a sum of elements
    Mask<Real> singular{};  // one is 0, or nothing but rounding error
    Real extreme{};         // the largest one, or the reciprocal of the smallest

    Pivots(int order, const Real& largestElement) : noise(largestElement * (T(4 * order) * std::numeric_limits<T>::epsilon())) {}

    // The pivot is what is left of a sum, in which elements of the matrix are multiplied with `factors` or less.
    void add(const Real& pivot, const Real& reciprocal, const Real& factors) {
        singular = singular | !(magnitude(pivot) > factors * noise);
        extreme = larger(larger(magnitude(pivot), magnitude(reciprocal)), extreme);
    }
    // Whether something may have overflowed, or vanished although it counts.
    Mask<Real> areExtreme() const { return extreme > forAll<Real>(sizeof(T) == 4 ? T(0x1p42) : T(0x1p340)); }
};

// In registers. Row k of what comes out belongs to columns[k]. Returns which matrices are in doubt.
template <class Value, int n> Mask<Value> invertByElimination(SquareOf<Value, n>& a, Square<n>, Value (&columns)[n]) {
    Pivots<Value> pivots(n, largestOf(a));
    for (int k = 0; k < n; ++k) columns[k] = forAll<Value>(k);
#pragma GCC unroll 6  // so that everything stays in registers
    for (int k = 0; k < n; ++k) {
        for (int j = k + 1; j < n; ++j) {
            const Mask<Value> isLarger = magnitude(a[k][j]) > magnitude(a[k][k]);
            exchange(isLarger, columns[k], columns[j]);
            for (int i = 0; i < n; ++i) exchange(isLarger, a[i][k], a[i][j]);
        }
        Value factors{};
        for (int j = 0; j < k; ++j) factors = larger(magnitude(a[k][j]), factors);
        const Value reciprocal = 1 / a[k][k];
        pivots.add(a[k][k], reciprocal, factors);
        a[k][k] = forAll<Value>(1);
        for (int j = 0; j < n; ++j) a[k][j] = a[k][j] * reciprocal;
        for (int i = 0; i < n; ++i) {
            if (i == k) continue;
            const Value multiple = a[i][k];
            a[i][k] = Value{};
            for (int j = 0; j < n; ++j) a[i][j] = a[i][j] - multiple * a[k][j];
        }
    }
    return pivots.singular | pivots.areExtreme();
}

// The number of a column, of each matrix.
template <class Real> using Columns = std::array<int, lanesOf<Real>>;

// Of any order. `largest` is the largest element. Row k of what comes out of matrix l belongs to columns[k][l].
template <class Real> Pivots<Real> invert(const Workspace<Real>& a, int n, const Real& largest, Columns<Real>* columns) {
    Pivots<Real> pivots(n, largest);
    for (int k = 0; k < n; ++k) columns[k].fill(k);
    eliminate<true>(a, n, [&](int k, const Columns<Real>& found) {
        Real factors{};
        for (int j = 0; j < k; ++j) factors = larger(magnitude(a[k][j]), factors);
        for (int l = 0; l < lanesOf<Real>; ++l) std::swap(columns[k][l], columns[found[l]][l]);
        const Real reciprocal = 1 / a[k][k];
        pivots.add(a[k][k], reciprocal, factors);
        return reciprocal;
    });
    return pivots;
}

}  // namespace vmkm
