#pragma once
#include <limits>

#include "eigen/symmetric_numbers.h"
#include "vmkm.h"

// Eigenvalues and eigenvectors of symmetric matrices of order 3 and more. Householder reflections make the matrix tridiagonal, then
// sweeps of rotations (implicit QL) make it diagonal; `vectors` goes through the same reflections and rotations. Tolerances are absolute.
namespace vmkm::symmetric {

// What differs between the functions; most of it shows in the last bits only.
struct Shift {
    bool wideRoot = false;       // its root is taken in double precision
    bool anyPlusIsPlus = false;  // numbers above 0 take the positive root, not only those above the tolerance
};
struct Rules {
    bool smallColumnsStay = false;    // no reflection where the squares below the diagonal add up to the tolerance at most
    bool alignedColumnsStay = false;  // nor where the elements behind the first one hardly add to the length
    bool scaledRotations = false;     // rotations multiply by a reciprocal
    bool singularIsSorted = false;    // the results of singular matrices are sorted too
    Shift up = {}, down = {};         // by direction of the sweeps
};
constexpr Rules rulesOfArrays(bool withVectors) {
    return {.smallColumnsStay = true, .alignedColumnsStay = true, .scaledRotations = withVectors};
}

template <class T> constexpr T tolerance = std::numeric_limits<T>::epsilon();

// Leaves the tridiagonal matrix on the diagonal of `a` and right below it. `v` is room for a vector.
template <class Square, class List, class Vectors>
[[gnu::always_inline]] inline void makeTridiagonal(int n, const Square& a, const List& v, const Vectors& vectors, const Rules& rules) {
    using Real = typename List::Real;
    constexpr auto tiny = tolerance<typename List::Stored>;
    if constexpr (wanted<Vectors>)
        for (int i = 0; i < n; ++i)
            for (int j = 0; j < n; ++j) vectors.set(i, j, Real{} + (i == j));

    for (int k = 0; k < n - 2; ++k) {
        const Real lead = a(k + 1, k);
        Real squares = lead * lead;
        for (int i = k + 2; i < n; ++i) squares = squares + a(i, k) * a(i, k);
        const Real length = squareRoot(squares), signedLength = choose(lead < -tiny, 0 - length, length);
        const auto leads = magnitude(lead) > tiny;
        const Real squaresOfV = choose(leads, (squares + lead * signedLength) * 2, squares + squares);
        auto reflects = !(squaresOfV <= tiny);
        if (rules.smallColumnsStay) reflects = reflects && !(squares <= tiny);
        if (rules.alignedColumnsStay) reflects = reflects && !(magnitude(length - lead) <= tiny);
        if (!any(reflects)) continue;

        const Real beta = 2 / choose(reflects, squaresOfV, Real{} + 1);
        v.set(k + 1, choose(leads, lead + signedLength, length));
        for (int i = k + 2; i < n; ++i) v.set(i, a(i, k));

        const auto reflect = [&](const auto& matrix, int row, int last) {
            Real dot = matrix(row, k + 1) * v(k + 1);
            for (int j = k + 2; j < n; ++j) dot = dot + matrix(row, j) * v(j);
            for (int j = k + 1; j <= last; ++j) matrix.update(reflects, row, j, matrix(row, j) - v(j) * (dot * beta));
        };
        reflect(a.transposed(), k, k + 1);  // what lies below is not read again
        for (int column = k + 1; column < n; ++column) reflect(a.transposed(), column, n - 1);
        for (int row = k + 1; row < n; ++row) reflect(a, row, n - 1);
        if constexpr (wanted<Vectors>) {
            for (int row = 1; row < n && k; ++row) reflect(vectors, row, n - 1);
            for (int i = 1; i < n && !k; ++i) {
                vectors.update(reflects, i, i, 1 - beta * v(i) * v(i));
                for (int j = i + 1; j < n; ++j) {
                    const Real x = (0 - beta) * v(i) * v(j);
                    vectors.update(reflects, i, j, x), vectors.update(reflects, j, i, x);
                }
            }
        }
    }
}

template <class Matrix, class Condition>
[[gnu::always_inline]] inline void exchange(Condition where, const Matrix& matrix, int row, int left, int right) {
    const auto x = matrix(row, left), y = matrix(row, right);
    matrix.update(where, row, left, y), matrix.update(where, row, right, x);
}

// Turns the positions 0 to n - 1 round.
template <class Condition, class List, class Vectors>
[[gnu::always_inline]] inline void turn(Condition where, int n, const List& diagonal, const Vectors& vectors) {
    for (int left = 0, right = n - 1; left < right; ++left, --right) {
        exchange(where, diagonal, 0, left, right);
        if constexpr (wanted<Vectors>)
            for (int row = 0; row < n; ++row) exchange(where, vectors, row, left, right);
    }
}

// Makes the tridiagonal matrix diagonal; couplings(i) lies between the positions i and i + 1 of `d`. False if it takes too long.
template <class List, class Couplings, class Vectors>
[[gnu::always_inline]] inline bool makeDiagonal(int n, const List& d, const Couplings& couplings, const Vectors& vectors,
                                                bool scaledRotations, Shift shift) {
    using Real = typename List::Real;
    constexpr auto tiny = tolerance<typename List::Stored>;
    constexpr int mostSweeps = 30;  // for each position
    const Real one = Real{} + 1;
    for (int l = 0; l < n - 1; ++l)
        for (int sweeps = 0;; ++sweeps) {
            // Each matrix sweeps its block of coupled positions from l to `end`; `last` is the largest end.
            Real end = Real{} + l, atEnd = d(l);
            int last = l;
            for (auto coupled = one == one; last < n - 1; ++last) {
                coupled = coupled && !(magnitude(couplings(last)) <= 2 * tiny);
                if (!any(coupled)) break;
                end = choose(coupled, Real{} + (last + 1), end), atEnd = choose(coupled, d(last + 1), atEnd);
            }
            if (last == l) break;
            if (sweeps == mostSweeps) return false;

            const Real coupling = choose(end > l, couplings(l), one);
            Real g = (d(l + 1) - d(l)) / (2 * coupling), r = squareRoot(g * g + 1);
            if constexpr (std::is_same_v<Real, float>)
                if (shift.wideRoot) r = static_cast<float>(squareRoot(static_cast<double>(g * g) + 1));
            g = (atEnd - d(l)) + coupling / choose(g > (shift.anyPlusIsPlus ? 0 : tiny), g + r, g - r);

            Real s = one, c = one, p = {};
            for (int i = last - 1; i >= l; --i) {
                auto active = end > i;
                const Real f = s * couplings(i), b = c * couplings(i);
                r = squareRoot(f * f + g * g);
                if (i + 1 < last) couplings.update(end > i + 1, i + 1, r);
                if (const auto parted = active && r <= tiny; any(parted)) {  // the block falls apart here, which ends the sweep
                    d.update(parted, i + 1, d(i + 1) - List::rounded(p));
                    couplings.update(parted, i, b);
                    if (i + 1 < last) couplings.update(parted, i + 1, Real{});
                    end = choose(parted, Real{}, end), active = end > i;
                    if (!any(end > l)) break;  // others may begin further up
                }
                r = choose(active, r, one);
                const Real reciprocal = scaledRotations ? 1 / r : one;
                const Real sine = scaledRotations ? f * reciprocal : f / r, cosine = scaledRotations ? g * reciprocal : g / r;
                if constexpr (wanted<Vectors>)
                    for (int row = 0; row < n; ++row) {
                        const Real x = vectors(row, i) * reciprocal, y = vectors(row, i + 1) * reciprocal;
                        const Real sin = scaledRotations ? f : sine, cos = scaledRotations ? g : cosine;
                        vectors.update(active, row, i, cos * x - sin * y), vectors.update(active, row, i + 1, sin * x + cos * y);
                    }
                const Real next = d(i + 1) - p, step = (d(i) - next) * sine + 2 * cosine * b;
                s = choose(active, sine, s), c = choose(active, cosine, c), p = choose(active, step * sine, p);
                d.update(active, i + 1, next + p);
                g = choose(active, step * cosine - b, g);
            }
            d.update(end > l, l, d(l) - List::rounded(p)), couplings.update(end > l, l, g);
        }
    return true;
}

// Puts the eigenvalues in descending order, each with its vector: the first largest one changes places with the first one, and so on.
template <class List, class Vectors> [[gnu::always_inline]] inline void sort(int n, const List& values, const Vectors& vectors) {
    using Real = typename List::Real;
    for (int i = 0; i < n - 1; ++i) {
        Real largest = values(i), at = Real{} + i;
        for (int j = i + 1; j < n; ++j) {
            const auto larger = values(j) > largest;
            largest = choose(larger, values(j), largest), at = choose(larger, Real{} + j, at);
        }
        for (int j = i + 1; j < n; ++j) {
            const auto chosen = at == j;
            if (!any(chosen)) continue;
            exchange(chosen, values, 0, i, j);
            if constexpr (wanted<Vectors>)
                for (int row = 0; row < n; ++row) exchange(chosen, vectors, row, i, j);
        }
    }
}

// The eigenvalues of `a`, which is used up, and the eigenvectors as columns.
template <class Square, class List, class Vectors>
[[gnu::always_inline]] inline vmkmStatusCode solve(int n, const Square& a, const List& values, const Vectors& vectors, const Rules& rules) {
    makeTridiagonal(n, a, values, vectors, rules);

    // The sweeps go up when the last element of the diagonal is larger than the first, else down: up through positions turned round.
    const auto down = !(magnitude(a(n - 1, n - 1)) > magnitude(a(0, 0)));
    for (int i = 0; i < n; ++i) values.set(i, a(i, i));
    for (int i = 0; i < n - 1; ++i) a.set(i, a(i + 1, i));
    turn(down, n - 1, a, NoVectors{});
    turn(down, n, values, vectors);
    Shift shift = rules.down;
    if constexpr (std::is_same_v<decltype(down), const bool>) shift = down ? rules.down : rules.up;
    if (!makeDiagonal(n, values, a, vectors, rules.scaledRotations, shift)) return vmkmErrNoConvergence;
    turn(down, n, values, vectors);

    auto product = values(0);
    for (int i = 1; i < n; ++i) product = product * values(i);
    const bool singular = any(magnitude(product) <= tolerance<typename List::Stored>);
    if (!singular || rules.singularIsSorted) sort(n, values, vectors);
    return singular ? vmkmErrSingularMatrix : vmkmOk;
}

}  // namespace vmkm::symmetric
