#pragma once
#include "eigen/ql_iteration.h"
#include "eigen/tridiagonal.h"

// The symmetric eigenproblem. Orders from 3 on take two steps, tridiagonal.h and ql_iteration.h; order 2 has a closed form.
namespace vmkm::symmetric {

template <class Real> void exchange(const Mask<Real>& where, Real* a, Real* b) {
    const Real x = get(a), y = get(b);
    put(a, choose(where, y, x));
    put(b, choose(where, x, y));
}
template <class Real> void turn(const Mask<Real>& where, int n, Real* list) {
    for (int i = 0, j = n - 1; i < j; ++i, --j) exchange(where, list + i, list + j);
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
            exchange(chosen, values + i, values + j);
            if constexpr (withPlaces) exchange(chosen, places + i, places + j);
        }
    }
}

// Returns for which matrices there is no result. Without the attribute it is compiled for each way in which the
// caller's elements may lie: 40 KB more, for 1% of the time.
template <bool withVectors, class Real> [[gnu::noinline]] Mask<Real> solve(int n, const Problem<Real>& problem) {
    const auto [matrix, values, couplings, places] = problem;
    makeTridiagonal(n, problem);
    if constexpr (withVectors) multiplyReflections(n, problem);

    // The sweeps begin at the end with the smaller value: some matrices are turned round.
    const auto turned = !(magnitude(values[n - 1]) > magnitude(values[0]));
    turn(turned, n, values);
    turn(turned, n - 1, couplings);
    if constexpr (withVectors)
        for (int i = 0, j = n - 1; i < j; ++i, --j)
            for (int e = 0; e < n; ++e) exchange(turned, matrix.row(i) + e, matrix.row(j) + e);
    const auto endless = makeDiagonal<withVectors>(n, problem);
    turn(turned, n, values);
    if constexpr (withVectors) {
        for (int i = 0; i < n; ++i) places[i] = i;
        turn(turned, n, places);
    }
    sort<withVectors>(n, values, places);
    return endless;
}

// From the elements a, b and c of the upper triangle. The value of larger magnitude comes first. Sums with zero give no negative zeros.
template <class Real> void solvePair(const Real& a, const Real& b, const Real& c, Real* values, Real (*vectors)[2]) {
    const Real zero = {}, one = zero + 1;
    const Real trace = a + c, difference = a - c, twice = b + b;
    const Real distance = squareRoot(difference * difference + twice * twice);  // of the values
    const auto negative = trace < zero, rising = difference < zero;
    const Real first = choose(negative, trace - distance, trace + distance) * 0.5f;
    const Real second = zero + (a * c - b * b) / choose(first == zero, one, first);
    const Real most = choose(first * second < zero, zero - first, first);  // rounding must not exchange them
    values[0] = first;
    values[1] = choose(magnitude(second) > magnitude(first), most, second);
    if (!vectors) return;

    const Real sum = choose(rising, difference - distance, difference + distance);
    const auto steep = magnitude(sum) > magnitude(twice);
    const Real divisor = choose(steep, sum, twice), tangent = (zero - choose(steep, twice, sum)) / choose(divisor == zero, one, divisor);
    const Real x = one / squareRoot(tangent * tangent + one), y = zero + tangent * x;
    const Real p = choose(steep, x, y), q = choose(steep, y, x);
    const auto same = (negative & rising) | !(negative | rising);
    vectors[0][0] = choose(same, zero - p, q);
    vectors[0][1] = choose(same, zero - q, zero - p);
    vectors[1][0] = choose(same, q, p);
    vectors[1][1] = choose(same, zero - p, q);
}

}  // namespace vmkm::symmetric
