#pragma once
#include "solve/elimination.h"
#include "solve/unbounded.h"

// Determinants of any order, as products of pivots.
namespace vmkm {

// Or 0, if a pivot is: then so is all that is left of its row, and no NaN follows.
template <class Real> Real reciprocalOf(const Real& pivot) {
    const auto isZero = pivot == Real{};
    return choose(isZero, pivot, 1 / choose(isZero, forAll<Real>(1), pivot));
}

// The matrices are used up.
template <class Real> [[gnu::noinline]] Real determinantOf(const Workspace<Real>& a, int n) {
    Real product = forAll<Real>(1);
    NumberOf<Real> signs[lanesOf<Real>];
    std::fill_n(signs, lanesOf<Real>, 1);
    eliminate<false>(a, n, [&](int k, const auto& found) {
        for (int l = 0; l < lanesOf<Real>; ++l) signs[l] = found[l] == k ? signs[l] : -signs[l];
        product = product * a[k][k];
        return reciprocalOf(a[k][k]);
    });
    Real sign;
    std::memcpy(&sign, signs, sizeof sign);
    return product * sign + forAll<Real>(0);  // which makes a 0 positive
}

// The same for one matrix whose numbers may be of any size. Each pivot is the largest element of its row: so that this means something,
// rows and columns first get units in which their largest elements are from 1 to 2.
template <class T> Unbounded<T> determinantInUnits(Buffer<Unbounded<T>, Shape>& a, int n) {
    Unbounded<T> determinant = 1;
    const auto takeUnit = [&](const auto& element) {
        Unbounded<T> largest = 0;
        for (int i = 0; i < n; ++i) largest = larger(magnitude(element(i)), largest);
        if (largest == 0) return;
        const Unbounded<T> unit = powerOfTwo(largest);
        for (int i = 0; i < n; ++i) element(i) = element(i) / unit;
        determinant = determinant * unit;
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
        const Unbounded<T> reciprocal = reciprocalOf(a[k][k]);
        for (int j = k + 1; j < n; ++j) a[k][j] = a[k][j] * reciprocal;
        for (int i = k + 1; i < n; ++i)
            for (int j = k + 1; j < n; ++j) a[i][j] = a[i][j] - a[k][j] * a[i][k];
    }
    return determinant;
}
// Of an order for which there is no room for such numbers: elements that are small beside their row and column may vanish.
template <class T> Unbounded<T> determinantInUnits(const Workspace<T>& a, int n) {
    const auto factors = static_cast<T*>(__builtin_alloca(2 * n * sizeof(T)));  // no order is too large
    scale(a, n, factors, factors + n, true);
    Unbounded<T> determinant = 1;
    for (int i = 0; i < 2 * n; ++i) determinant = determinant / Unbounded<T>(factors[i]);
    eliminate<false>(a, n, [&](int k, const auto& found) {
        if (found[0] != k) determinant = -determinant;
        determinant = determinant * Unbounded<T>(a[k][k]);
        return reciprocalOf(a[k][k]);
    });
    return determinant;
}

template <class T> [[gnu::noinline]] Unbounded<T> unboundedDeterminantOf(const Workspace<T>& a, int n) {
    if (n > largestInBuffer) return determinantInUnits(a, n);
    Buffer<Unbounded<T>, Shape> unbounded({n, n});
    for (int i = 0; i < n; ++i) std::copy_n(a[i], n, unbounded[i]);
    return determinantInUnits(unbounded, n);
}

}  // namespace vmkm
