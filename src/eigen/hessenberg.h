#pragma once
#include <algorithm>
#include <limits>

#include "eigen/square.h"

// The first step of the general eigenproblem: M = Z H Z^T, where H is zero below its subdiagonal.
namespace vmkm::general {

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

// A reflection of rows, or columns, k to n - 1. v[k] is 1, and not stored.
template <class Real> struct LongReflection {
    std::ptrdiff_t k;
    Real tau;
    const Real* v;

    // From column `first` on. `sums` is room for a row.
    void reflectRows(Square<Real> x, std::ptrdiff_t first, Real* sums) const {
        std::copy(x.row(k) + first, x.row(k + 1), sums + first);
        for (std::ptrdiff_t i = k + 1; i < x.n; ++i)
            for (std::ptrdiff_t j = first; j < x.n; ++j) sums[j] = sums[j] + v[i] * x(i, j);
        for (std::ptrdiff_t j = first; j < x.n; ++j) {
            sums[j] = sums[j] * tau;
            x(k, j) = x(k, j) - sums[j];
        }
        for (std::ptrdiff_t i = k + 1; i < x.n; ++i)
            for (std::ptrdiff_t j = first; j < x.n; ++j) x(i, j) = x(i, j) - v[i] * sums[j];
    }
    void reflectColumns(Square<Real> x) const {
        for (std::ptrdiff_t i = 0; i < x.n; ++i) {
            Real* const row = x.row(i);
            Real sum = row[k];
            for (std::ptrdiff_t j = k + 1; j < x.n; ++j) sum = sum + v[j] * row[j];
            sum = sum * tau;
            row[k] = row[k] - sum;
            for (std::ptrdiff_t j = k + 1; j < x.n; ++j) row[j] = row[j] - v[j] * sum;
        }
    }
};

// Turns M into H. Z^T, the identity at first, is left out if it has no elements. `v` and `sums` are room for a row each.
template <class Real> void reduceToHessenberg(Square<Real> m, Square<Real> zTransposed, Real* v, Real* sums) {
    for (std::ptrdiff_t k = 1; k + 1 < m.n; ++k) {
        Real squares{};
        for (std::ptrdiff_t i = k + 1; i < m.n; ++i) squares = squares + m(i, k - 1) * m(i, k - 1);
        const Reflection<Real> found(m(k, k - 1), squares);
        m(k, k - 1) = found.beta;
        for (std::ptrdiff_t i = k + 1; i < m.n; ++i) {
            v[i] = m(i, k - 1) / found.divisor;
            m(i, k - 1) = Real{};
        }
        const LongReflection<Real> reflection{k, found.tau, v};
        reflection.reflectRows(m, k, sums);
        if (zTransposed.elements) reflection.reflectRows(zTransposed, 1, sums);
        reflection.reflectColumns(m);
    }
}

}  // namespace vmkm::general
