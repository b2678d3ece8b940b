#pragma once
#include "eigen/symmetric_problem.h"

// The second step of the symmetric eigenproblem: sweeps of rotations (implicit QL) make the tridiagonal matrix diagonal.
namespace vmkm::symmetric {

// Of each matrix, the values that are coupled from `first` on.
template <class Real> struct CoupledValues {
    Real end, atEnd;  // the last one, and its value
    int last;         // the largest end

    CoupledValues(int first, int n, const Real* values, const Real* couplings) : end(first), atEnd(values[first]), last(first) {
        constexpr NumberOf<Real> negligible = 2 * epsilon<Real>;
        auto coupled = Real{} == Real{};
        for (; last < n - 1; ++last) {
            coupled = coupled & (magnitude(couplings[last]) > negligible);
            if (!any(coupled)) break;
            end = choose(coupled, Real(last + 1), end);
            atEnd = choose(coupled, values[last + 1], atEnd);
        }
    }
};

template <class Real> void rotate(int n, Element<Real>* a, Element<Real>* b, const Real& cosine, const Real& sine) {
    for (int j = 0; j < n; ++j) {
        const Real x = a[j], y = b[j];
        a[j] = cosine * x - sine * y;
        b[j] = sine * x + cosine * y;
    }
}

// One sweep from the end of the coupled values up to `first`.
template <bool withVectors, class Real> void sweep(int first, int n, const Problem<Real>& problem, const CoupledValues<Real>& block) {
    const auto [vectors, d, couplings, unused] = problem;
    const auto& [end, atEnd, last] = block;
    const Real one = 1, least = epsilon<Real> * epsilon<Real>;
    const auto sweeping = end > first;

    // How far the last value is from the shift.
    const Real coupling = choose(sweeping, couplings[first], one), square = coupling * coupling;
    const Real half = 0.5f * (d[first + 1] - d[first]), root = squareRoot(half * half + square);
    // The divisor is `half` plus the root with its sign. Only where `half` is next to 0, the sign of the coupling decides.
    const Real signedRoot = choose(coupling > 0, root, -root);
    const auto plus = half * coupling > epsilon<Real> * square;
    Real g = (atEnd - d[first]) + square / choose(plus, half + signedRoot, half - signedRoot);

    Real s = one, c = one, p = {};  // they stay so until the sweep of a matrix begins
    for (int i = last - 1; i >= first; --i) {
        const auto active = end > i;
        const Real f = s * couplings[i], b = c * couplings[i];
        const Real r = squareRoot(f * f + g * g), divisor = larger(r, least);
        if (i + 1 < last) couplings[i + 1] = choose(end > i + 1, r, couplings[i + 1]);
        const auto turns = active & (r > least);
        const Real sine = choose(turns, f / divisor, Real{}), cosine = choose(turns, g / divisor, one);
        if constexpr (withVectors) rotate(n, vectors.row(i), vectors.row(i + 1), cosine, sine);

        const Real next = d[i + 1] - p, step = (d[i] - next) * sine + (cosine + cosine) * b;
        p = step * sine;
        d[i + 1] = next + p;
        g = choose(active, step * cosine - b, g);
        s = choose(active, sine, one);
        c = cosine;
    }
    d[first] = d[first] - p;
    couplings[first] = choose(sweeping, g, couplings[first]);
}

// Returns for which matrices this takes too long.
template <bool withVectors, class Real> Mask<Real> makeDiagonal(int n, const Problem<Real>& problem) {
    constexpr int mostSweeps = 30;  // for each value
    Mask<Real> endless{};
    for (int first = 0; first < n - 1; ++first)
        for (int sweeps = 0;; ++sweeps) {
            const CoupledValues<Real> block(first, n, problem.values, problem.couplings);
            if (block.last == first) break;
            if (sweeps == mostSweeps) {
                endless = endless | (block.end > first);
                break;
            }
            sweep<withVectors>(first, n, problem, block);
        }
    return endless;
}

}  // namespace vmkm::symmetric
