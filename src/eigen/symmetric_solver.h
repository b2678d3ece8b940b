#pragma once
#include "eigen/ql_iteration.h"
#include "eigen/tridiagonal.h"

// The symmetric eigenproblem from order 3 on, in two steps: tridiagonal.h and ql_iteration.h.
namespace vmkm::symmetric {

template <class Real> void reverse(const Mask<Real>& where, int n, Real* list) {
    for (int i = 0, j = n - 1; i < j; ++i, --j) exchange(where, list[i], list[j]);
}

// Descending: the first largest value changes places with the first one, and so on.
template <bool withPlaces, class Real> void sort(int n, Real* values, Real* places) {
    for (int i = 0; i < n - 1; ++i) {
        Real largest = values[i], at = i;
        for (int j = i + 1; j < n; ++j) {
            const auto larger = values[j] > largest;
            largest = choose(larger, values[j], largest);
            at = choose(larger, Real(j), at);
        }
        for (int j = i + 1; j < n; ++j) {
            const auto chosen = at == j;
            exchange(chosen, values[i], values[j]);
            if constexpr (withPlaces) exchange(chosen, places[i], places[j]);
        }
    }
}

// Returns for which matrices there is no result. Without the attribute it is compiled for each way in which the
// caller's elements may lie: 40 KB more, for 1% of the time.
template <bool withVectors, class Real> [[gnu::noinline]] Mask<Real> solve(int n, const Problem<Real>& problem) {
    const auto [matrix, values, couplings, places] = problem;
    makeTridiagonal(n, problem);
    if constexpr (withVectors) multiplyReflections(n, problem);

    // The sweeps go from the end with the larger value to that with the smaller one: some matrices are reversed. Those whose elements fall
    // from row to row would take up to 1.6 times as long.
    const auto reversed = !(magnitude(values[n - 1]) > magnitude(values[0]));
    reverse(reversed, n, values);
    reverse(reversed, n - 1, couplings);
    if constexpr (withVectors)
        for (int i = 0, j = n - 1; i < j; ++i, --j)
            for (int e = 0; e < n; ++e) exchange(reversed, matrix(i, e), matrix(j, e));
    const auto endless = makeDiagonal<withVectors>(n, problem);
    reverse(reversed, n, values);  // back, for `sort` takes the first one of equal values
    if constexpr (withVectors) {
        for (int i = 0; i < n; ++i) places[i] = i;
        reverse(reversed, n, places);
    }
    sort<withVectors>(n, values, places);
    return endless;
}

}  // namespace vmkm::symmetric
