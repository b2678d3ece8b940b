#pragma once
#include "eigen/symmetric_problem.h"

// The first step of the symmetric eigenproblem: reflections from both sides make the matrix tridiagonal.
namespace vmkm::symmetric {

// The product v' matrix of the rows and columns from `first` on.
template <class Real> void multiply(int first, int n, const Element<Real>* v, Square<Real> matrix, Real* product) {
    const Real x = v[first];
    for (int j = first; j < n; ++j) product[j] = x * matrix(first, j);
    for (int i = first + 1; i < n; ++i) {
        const Real y = v[i];
        for (int j = first; j < n; ++j) product[j] = product[j] + y * matrix(i, j);
    }
}

// Rows and columns from `first` on of the matrix A become those of A - v w' - w v', where w = beta A v - (beta / 2 v' beta A v) v.
template <class Real> void reflectBothSides(int first, int n, const Element<Real>* v, const Real& beta, Square<Real> a, Real* w) {
    multiply(first, n, v, a, w);
    Real product = {};
    for (int j = first; j < n; ++j) {
        w[j] = beta * w[j];
        product = product + v[j] * w[j];
    }
    const Real part = 0.5f * beta * product;
    for (int j = first; j < n; ++j) w[j] = w[j] - part * v[j];
    for (int i = first; i < n; ++i) {
        const Real x = v[i], y = w[i];
        for (int j = first; j < n; ++j) a(i, j) = a(i, j) - (x * w[j] + y * v[j]);
    }
}

// The reflections are I - beta v v'. Row k keeps the k-th: beta on the diagonal, v behind it.
template <class Real> void makeTridiagonal(int n, const Problem<Real>& problem) {
    const auto [a, diagonal, couplings, room] = problem;
    for (int k = 0; k < n - 2; ++k) {
        const Real lead = a(k, k + 1);
        Real rest = {};
        for (int j = k + 2; j < n; ++j) rest = rest + a(k, j) * a(k, j);
        const auto reflects = rest > epsilon<Real> * epsilon<Real>;
        const Real squares = lead * lead + rest, length = squareRoot(squares);
        const Real signedLength = choose(lead < -epsilon<Real>, -length, length);  // as good as 0 is positive: vectors' signs depend on it
        const Real beta = choose(reflects, 1 / choose(reflects, squares + lead * signedLength, Real(1)), Real{});
        diagonal[k] = a(k, k);
        couplings[k] = choose(reflects, -signedLength, lead);
        a(k, k) = beta;
        a(k, k + 1) = lead + signedLength;
        if (any(reflects)) reflectBothSides(k + 1, n, a.row(k), beta, a, room);
    }
    diagonal[n - 2] = a(n - 2, n - 2);
    couplings[n - 2] = a(n - 2, n - 1);
    diagonal[n - 1] = a(n - 1, n - 1);
}

// Puts the product of the reflections in their place, with its columns in the rows.
template <class Real> void multiplyReflections(int n, const Problem<Real>& problem) {
    const auto [q, diagonal, couplings, w] = problem;
    for (int k = n - 1; k >= 0; --k) {
        for (int j = k; j < n; ++j) {
            q(k, j) = Real(j == k);
            q(j, k) = Real(j == k);
        }
        if (k == 0 || k == n - 1) continue;
        const Element<Real>* const v = q.row(k - 1);
        const Real beta = q(k - 1, k - 1);
        multiply(k, n, v, q, w);
        for (int i = k; i < n; ++i) {
            const Real x = beta * v[i];
            for (int j = k; j < n; ++j) q(i, j) = q(i, j) - x * w[j];
        }
    }
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < i; ++j) {
            const Real x = q(i, j);
            q(i, j) = q(j, i);
            q(j, i) = x;
        }
}

}  // namespace vmkm::symmetric
