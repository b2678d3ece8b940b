/*
 * Solves a symmetric 2x2 matrix without iterating: trace and distance of the eigenvalues give both
 * values, then the same distance gives a tangent from which both vectors follow, as columns.
 */
#pragma once
#include "eigen/symmetric_solver.h"

namespace vmkm::symmetric {

// Order 2 in closed form, from the elements a = (0, 0), b = (0, 1) and c = (1, 1). The eigenvalue of larger magnitude comes first.
// A singular matrix gets no results.
template <class T, class List, class Vectors> vmkmStatusCode solvePair(T a, T b, T c, const List& values, const Vectors& vectors) {
    using Real = typename List::Real;
    constexpr T tiny = tolerance<T>;
    const T determinant = a * c - b * b;
    // Nothing is written before this return.
    if (std::abs(determinant) <= tiny) return vmkmErrSingularMatrix;

    const Real trace = Real{a} + c, difference = Real{a} - c, twice = 2 * Real{b};
    const Real distance = std::sqrt(difference * difference + twice * twice);  // of the eigenvalues
    const bool negative = trace < -tiny;
    if (std::abs(trace) > tiny) {
        // Both terms have the same sign, so nothing cancels; the other value follows from the
        // product of the two. Elements -1, 2, -1 give -3, then -3 / -3 = 1.
        values.set(0, Real{0.5} * (negative ? trace - distance : trace + distance));
        values.set(1, determinant / static_cast<T>(values(0)));
    } else {
        values.set(0, Real{0.5} * distance), values.set(1, Real{-0.5} * distance);
    }

    if constexpr (wanted<Vectors>) {
        const bool rising = difference < -tiny;
        const Real sum = rising ? difference - distance : difference + distance;
        const auto cosine = [](Real tangent) { return static_cast<Real>(1 / std::sqrt(static_cast<double>(tangent * tangent) + 1)); };
        Real p = 0, q = 1;
        // (q, p) becomes a unit vector of (trace - distance) / 2, or of (trace + distance) / 2 if
        // `rising`. Dividing by the larger magnitude keeps the tangent within 1; equal values
        // leave p = 0, q = 1.
        if (std::abs(sum) > std::abs(twice)) {
            const Real tangent = (0 - twice) / sum;
            p = cosine(tangent), q = tangent * p;
        } else if (std::abs(twice) > tiny) {
            const Real tangent = (0 - sum) / twice;
            q = cosine(tangent), p = tangent * q;
        }
        // Differences from 0 give no negative zeros.
        if (negative == rising) vectors.set(0, 0, 0 - p), vectors.set(1, 0, q), vectors.set(0, 1, 0 - q), vectors.set(1, 1, 0 - p);
        else vectors.set(0, 0, q), vectors.set(1, 0, p), vectors.set(0, 1, 0 - p), vectors.set(1, 1, q);
    }
    return vmkmOk;
}

}  // namespace vmkm::symmetric
