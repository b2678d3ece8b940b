#pragma once
#include "solve/elimination.h"
#include "solve/minors.h"
#include "solve/unbounded.h"

// Determinants: those of orders up to 6 as sums, all others by elimination.
namespace vmkm {

// Determinants of orders 3 to 6. `a` holds the columns as rows: the minors of its first columns, those on the first rows of the matrices,
// lead to the determinant. Of order 4 there are two orders of additions.
template <bool strided, class Value, int n> Value determinant(const SquareOf<Value, n>& a) {
    const auto on01 = minorsOnColumns<0, 1>(a);
    constexpr unsigned all = only(n) - 1;
    if constexpr (n == 3) {
        return expanded<2, Expansion("2-1+0")>(a, on01).on[all];
    } else if constexpr (n == 4) {
        constexpr auto three = strided ? Expansion("2-1+0", "2-1+0", "0-1+2") : Expansion("0-1+2", "0-1+2");
        return expanded<3, Expansion("1-0-2+3")>(a, expanded<2, three>(a, on01)).on[all];
    } else {
        const auto on0123 = expanded<3, Expansion("1-0-2+3", "3-0+1-2")>(a, expanded<2, Expansion("0-1+2", "2+0-1")>(a, on01));
        if constexpr (n == 5) return expanded<4, Expansion("0-3-1+2+4")>(a, on0123).on[all];
        else return expanded<5, Expansion("-0-4+1-2+3+5")>(a, expanded<4, Expansion("0-1+2-3+4", "4+0-1+2-3")>(a, on0123)).on[all];
    }
}
template <bool strided, class Value> Value determinant(const SquareOf<Value, 1>& a) { return a.all[0]; }
// By elimination: a determinant is not 0 unless the matrix is singular.
template <bool strided, class Value> Value determinant(const SquareOf<Value, 2>& columns) {
    const auto exchanged = magnitude(columns[0][1]) > magnitude(columns[0][0]);
    const auto row = [&](int i, int j) { return choose(exchanged, columns[j][1 - i], columns[j][i]); };
    const Value pivot = row(0, 0);
    const Value multiple = choose(pivot == Value{}, row(1, 0), row(1, 0) / pivot);
    const Value last = row(1, 1) - row(0, 1) * multiple;
    return choose(exchanged, -last, last) * pivot;
}

// Computed in numbers of the type Value.
template <class Value, bool strided, class Element, int n> Value determinantOf(const SquareOf<Element, n>& a) {
    SquareOf<Value, n> columns;
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) columns[j][i] = a[i][j];
    constexpr bool ofStrided = strided && n == 4;
    return determinant<ofStrided>(columns);
}

// By elimination. The matrices are used up.
template <class Real> Real determinantOf(const Workspace<Real>& a, int n) {
    Real product = forAll<Real>(1);
    NumberOf<Real> signs[lanesOf<Real>];
    std::fill_n(signs, lanesOf<Real>, 1);
    eliminate<false>(a, n, [&](int k, const auto& found) {
        for (int l = 0; l < lanesOf<Real>; ++l) signs[l] = found[l] == k ? signs[l] : -signs[l];
        product = product * a[k][k];
        return 1 / a[k][k];
    });
    Real sign;
    std::memcpy(&sign, signs, sizeof sign);
    return product * sign;
}

// The same for one matrix whose numbers may be of any size. Each pivot is the largest element of its row: so that this means something,
// rows and columns first get units in which their largest elements are from 1/2 to 1.
template <class T> Unbounded<T> determinantInUnits(Buffer<Unbounded<T>, Shape>& a, int n) {
    Unbounded<T> determinant = 1;
    const auto takeUnit = [&](const auto& element) {
        Unbounded<T> largest = 0;
        for (int i = 0; i < n; ++i) largest = larger(magnitude(element(i)), largest);
        if (largest == 0) return;
        for (int i = 0; i < n; ++i) element(i) = timesPowerOfTwo(element(i), -largest.exponent);
        determinant = timesPowerOfTwo(determinant, largest.exponent);
    };
    for (int i = 0; i < n; ++i) takeUnit([&](int j) -> Unbounded<T>& { return a[i][j]; });
    for (int j = 0; j < n; ++j) takeUnit([&](int i) -> Unbounded<T>& { return a[i][j]; });
    for (int k = 0; k < n; ++k) {
        int pivot = k;
        for (int j = k + 1; j < n; ++j)
            if (magnitude(a[k][j]) > magnitude(a[k][pivot])) pivot = j;
        if (pivot != k) {
            determinant = -determinant;
            for (int i = k; i < n; ++i) std::swap(a[i][k], a[i][pivot]);
        }
        determinant = determinant * a[k][k];
        const Unbounded<T> reciprocal = a[k][k] == 0 ? a[k][k] : 1 / a[k][k];  // else a NaN would follow
        for (int j = k + 1; j < n; ++j) a[k][j] = a[k][j] * reciprocal;
        for (int i = k + 1; i < n; ++i)
            for (int j = k + 1; j < n; ++j) a[i][j] = a[i][j] - a[k][j] * a[i][k];
    }
    return determinant;
}
// Of an order for which there is no room for such numbers: elements that are small beside their row and column may vanish.
template <class T> Unbounded<T> determinantInUnits(const Workspace<T>& a, int n) {
    const auto factors = static_cast<T*>(__builtin_alloca(2 * n * sizeof(T)));  // no order is too large
    scale(a, n, factors, factors + n);
    Unbounded<T> determinant = 1;
    for (int i = 0; i < 2 * n; ++i) determinant = determinant / Unbounded<T>(factors[i]);
    eliminate<false>(a, n, [&](int k, const auto& found) {
        if (found[0] != k) determinant = -determinant;
        determinant = determinant * Unbounded<T>(a[k][k]);
        return a[k][k] == 0 ? a[k][k] : 1 / a[k][k];
    });
    return determinant;
}

}  // namespace vmkm
