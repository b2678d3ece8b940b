#pragma once
#include <algorithm>
#include <limits>

#include "arithmetic/numbers.h"

// The first stage of the general eigenproblem: M = Z H Z^T, where H is zero below its first subdiagonal.
//
// `Real` is the same number of several matrices, or of one (arithmetic/numbers.h). Their largest elements are near 1.
namespace vmkm::general {

// A square matrix, row after row.
template <class Real> struct Square {
    Real* elements;
    std::ptrdiff_t n;

    Real* row(std::ptrdiff_t i) const { return elements + i * n; }
    Real& operator()(std::ptrdiff_t i, std::ptrdiff_t j) const { return row(i)[j]; }
};

// I - tau v v^T turns (first, rest) into (beta, 0). v is 1, then the rest / divisor: this form of it has the smallest errors.
template <class Real> struct Reflection {
    Real beta, tau, divisor;

    Reflection(const Real& first, const Real& squaresOfRest) {
        constexpr NumberOf<Real> least = std::numeric_limits<NumberOf<Real>>::min() / epsilon<Real>;
        const Mask<Real> none = squaresOfRest < least;
        const Real length = squareRoot(first * first + squaresOfRest);
        beta = choose(none, first, choose(first < Real{}, length, -length));
        divisor = choose(none, Real(1), first - beta);
        tau = choose(none, Real{}, (beta - first) / choose(none, Real(1), beta));
    }
};

// Turns M into H. Z^T, the identity at first, is left out if it has no elements. `v` and `sums` are room for a row each.
template <class Real> void reduceToHessenberg(Square<Real> m, Square<Real> zTransposed, Real* v, Real* sums) {
    const std::ptrdiff_t n = m.n;
    for (std::ptrdiff_t k = 1; k + 1 < n; ++k) {
        Real squares{};
        for (std::ptrdiff_t i = k + 1; i < n; ++i) squares = squares + m(i, k - 1) * m(i, k - 1);
        const Reflection<Real> reflection(m(k, k - 1), squares);
        m(k, k - 1) = reflection.beta;
        for (std::ptrdiff_t i = k + 1; i < n; ++i) v[i] = m(i, k - 1) / reflection.divisor, m(i, k - 1) = Real{};

        const auto reflectRows = [&](Square<Real> x, std::ptrdiff_t first) {  // k to n - 1, from this column on
            std::copy(&x(k, first), x.row(k + 1), sums + first);
            for (std::ptrdiff_t i = k + 1; i < n; ++i)
                for (std::ptrdiff_t j = first; j < n; ++j) sums[j] = sums[j] + v[i] * x(i, j);
            for (std::ptrdiff_t j = first; j < n; ++j) sums[j] = sums[j] * reflection.tau, x(k, j) = x(k, j) - sums[j];
            for (std::ptrdiff_t i = k + 1; i < n; ++i)
                for (std::ptrdiff_t j = first; j < n; ++j) x(i, j) = x(i, j) - v[i] * sums[j];
        };
        reflectRows(m, k);
        if (zTransposed.elements) reflectRows(zTransposed, 1);
        for (std::ptrdiff_t i = 0; i < n; ++i) {
            Real* const row = m.row(i);
            Real sum = row[k];
            for (std::ptrdiff_t j = k + 1; j < n; ++j) sum = sum + v[j] * row[j];
            sum = sum * reflection.tau, row[k] = row[k] - sum;
            for (std::ptrdiff_t j = k + 1; j < n; ++j) row[j] = row[j] - v[j] * sum;
        }
    }
}

}  // namespace vmkm::general
