#pragma once
#include "eigen/reflection.h"

// The first stage: M = Q H Q^T, where H is zero below its first subdiagonal.
namespace vmkm::general {

// Turns M into H. The reflections stay below the subdiagonal and in `taus`; `work` is room for a column.
template <class T> void reduceToHessenberg(Square<T> m, T* taus, T* work) {
    for (std::ptrdiff_t k = 0; k + 2 < m.n; ++k) {
        T* const v = &m(k + 2, k);
        const auto [tau, beta] = reflect(m(k + 1, k), v, m.n - k - 2);
        m(k + 1, k) = beta;
        taus[k] = tau;
        if (!(std::abs(tau) > tiny<T>)) continue;
        reflectColumns(m, k + 1, tau, v, work);
        reflectRows(m, k + 1, k + 1, tau, v);
    }
}

// Q, as the product of these reflections.
template <class T> void formOrthogonal(Square<T> h, const T* taus, Square<T> q) {
    std::fill_n(q.elements, q.n * q.n, T{0});
    for (std::ptrdiff_t k = 0; k < q.n; ++k) q(k, k) = 1;
    for (std::ptrdiff_t k = q.n - 3; k >= 0; --k) {
        const T* const v = &h(k + 2, k);
        const T tau = taus[k];
        if (std::abs(tau) > tiny<T>) reflectRows(q, k + 1, k + 2, tau, v);
        q(k + 1, k + 1) = 1 - tau;
        for (std::ptrdiff_t r = k + 2; r < q.n; ++r) q(r, k + 1) = -tau * v[r - k - 2];
    }
}

// Removes the reflections from H.
template <class T> void clearBelowSubdiagonal(Square<T> h) {
    for (std::ptrdiff_t c = 0; c + 2 < h.n; ++c) std::fill(&h(c + 2, c), h.column(c + 1), T{0});
}

}  // namespace vmkm::general
