#pragma once
#include <cstddef>

#include "arithmetic/numbers.h"
#include "frame/views.h"

// The symmetric eigenproblem, written for a type Real: one matrix, or several side by side. The largest element is from 1 to 2, so that
// nothing overflows, and what is far below epsilon is nothing.
namespace vmkm::symmetric {

// One matrix may lie anywhere, several are in aligned memory; as `load` takes them, GCC copies them through the stack.
template <class Real> [[gnu::always_inline]] inline Real get(const Real* from) {
    if constexpr (lanesOf<Real> == 1) return load(from);
    else return *from;
}
template <class Real> [[gnu::always_inline]] inline void put(Real* to, const Real& x) {
    if constexpr (lanesOf<Real> == 1) store(to, x);
    else *to = x;
}

// A square matrix without gaps, at any address. The inner loops go along its rows, where one matrix fills vectors too.
template <class Real> struct SquareAnywhere {
    Real* base;
    std::ptrdiff_t order;

    Real* row(std::ptrdiff_t i) const { return base + i * order; }
    Real operator()(std::ptrdiff_t i, std::ptrdiff_t j) const { return get(row(i) + j); }
    void set(std::ptrdiff_t i, std::ptrdiff_t j, const Real& x) const { put(row(i) + j, x); }
};

// What the solver works on. At the end, value j is at values[j], and its vector is row places[j] of the matrix. The lists serve one step
// after the other, which names them as it uses them: until the values are sorted, `places` is room for a product, and in the end
// `couplings` is free.
template <class Real> struct Problem {
    SquareAnywhere<Real> matrix;
    Real *values, *couplings, *places;  // a coupling lies between the values j and j + 1
};

// The product v' matrix of the rows and columns from `first` on.
template <class Real>
[[gnu::always_inline]] inline void multiply(int first, int n, const Real* v, SquareAnywhere<Real> matrix, Real* product) {
    const Real x = get(v + first);
    for (int j = first; j < n; ++j) product[j] = x * matrix(first, j);
    for (int i = first + 1; i < n; ++i) {
        const Real y = get(v + i);
        for (int j = first; j < n; ++j) product[j] = product[j] + y * matrix(i, j);
    }
}

// Reflections I - beta v v' make the matrix tridiagonal. Row k keeps the k-th: beta on the diagonal, v behind it.
template <class Real> inline void makeTridiagonal(int n, const Problem<Real>& problem) {
    const auto [a, diagonal, couplings, w] = problem;
    for (int k = 0; k < n - 2; ++k) {
        const Real* const v = a.row(k);
        const Real lead = a(k, k + 1);
        Real rest = {};
        for (int j = k + 2; j < n; ++j) rest = rest + a(k, j) * a(k, j);
        const auto reflects = rest > epsilon<Real> * epsilon<Real>;
        const Real squares = lead * lead + rest, length = squareRoot(squares);
        const Real signedLength = choose(lead < -epsilon<Real>, -length, length);
        const Real beta = choose(reflects, 1 / choose(reflects, squares + lead * signedLength, Real(1)), Real{});
        diagonal[k] = a(k, k), couplings[k] = choose(reflects, -signedLength, lead);
        a.set(k, k, beta), a.set(k, k + 1, lead + signedLength);
        if (!any(reflects)) continue;

        // A - v w' - w v', where w = beta A v - (beta / 2 v' beta A v) v
        multiply(k + 1, n, v, a, w);
        Real product = {};
        for (int j = k + 1; j < n; ++j) w[j] = beta * w[j], product = product + get(v + j) * w[j];
        const Real part = 0.5f * beta * product;
        for (int j = k + 1; j < n; ++j) w[j] = w[j] - part * get(v + j);
        for (int i = k + 1; i < n; ++i) {
            const Real x = get(v + i), y = w[i];
            for (int j = k + 1; j < n; ++j) a.set(i, j, a(i, j) - (x * w[j] + y * get(v + j)));
        }
    }
    diagonal[n - 2] = a(n - 2, n - 2), couplings[n - 2] = a(n - 2, n - 1), diagonal[n - 1] = a(n - 1, n - 1);
}

// Puts the product of the reflections in their place, with its columns in the rows.
template <class Real> inline void multiplyReflections(int n, const Problem<Real>& problem) {
    const auto [q, diagonal, couplings, w] = problem;
    for (int k = n - 1; k >= 0; --k) {
        for (int j = k; j < n; ++j) q.set(k, j, Real(j == k)), q.set(j, k, Real(j == k));
        if (k == 0 || k == n - 1) continue;
        const Real* const v = q.row(k - 1);
        const Real beta = q(k - 1, k - 1);
        multiply(k, n, v, q, w);
        for (int i = k; i < n; ++i) {
            const Real x = beta * get(v + i);
            for (int j = k; j < n; ++j) q.set(i, j, q(i, j) - x * w[j]);
        }
    }
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < i; ++j) {
            const Real x = q(i, j);
            q.set(i, j, q(j, i)), q.set(j, i, x);
        }
}

template <class Real> inline void exchange(const Mask<Real>& where, Real* a, Real* b) {
    const Real x = get(a), y = get(b);
    put(a, choose(where, y, x)), put(b, choose(where, x, y));
}
template <class Real> inline void turn(const Mask<Real>& where, int n, Real* list) {
    for (int i = 0, j = n - 1; i < j; ++i, --j) exchange(where, list + i, list + j);
}

template <class Real> inline void rotate(int n, Real* a, Real* b, const Real& cosine, const Real& sine) {
    for (int j = 0; j < n; ++j) {
        const Real x = get(a + j), y = get(b + j);
        put(a + j, cosine * x - sine * y), put(b + j, sine * x + cosine * y);
    }
}

// Sweeps of rotations (implicit QL) make the tridiagonal matrix diagonal. Returns for which matrices that takes too long.
template <bool withVectors, class Real> Mask<Real> makeDiagonal(int n, const Problem<Real>& problem) {
    const auto [vectors, d, couplings, unused] = problem;
    constexpr int mostSweeps = 30;  // for each value
    const Real one = 1, negligible = 2 * epsilon<Real>, least = epsilon<Real> * epsilon<Real>;

    auto endless = one < one;
    for (int l = 0; l < n - 1; ++l)
        for (int sweeps = 0;; ++sweeps) {
            // Each matrix sweeps its block of coupled values from l to `end`; `last` is the largest end.
            Real end = l, atEnd = d[l];
            int last = l;
            for (auto coupled = one == one; last < n - 1; ++last) {
                coupled = coupled & (magnitude(couplings[last]) > negligible);
                if (!any(coupled)) break;
                end = choose(coupled, Real(last + 1), end), atEnd = choose(coupled, d[last + 1], atEnd);
            }
            if (last == l) break;
            const auto sweeping = end > l;
            if (sweeps == mostSweeps) {
                endless = endless | sweeping;
                break;
            }

            const Real coupling = choose(sweeping, couplings[l], one), square = coupling * coupling;
            const Real half = 0.5f * (d[l + 1] - d[l]), root = squareRoot(half * half + square);
            const Real signedRoot = choose(coupling > 0, root, -root);
            const auto plus = half * coupling > epsilon<Real> * square;
            Real g = (atEnd - d[l]) + square / choose(plus, half + signedRoot, half - signedRoot);

            Real s = one, c = one, p = {};  // they stay so until the sweep of a matrix begins
            for (int i = last - 1; i >= l; --i) {
                const auto active = end > i;
                const Real f = s * couplings[i], b = c * couplings[i];
                const Real r = squareRoot(f * f + g * g), divisor = larger(r, least);
                if (i + 1 < last) couplings[i + 1] = choose(end > i + 1, r, couplings[i + 1]);
                const auto turns = active & (r > least);
                const Real sine = choose(turns, f / divisor, Real{}), cosine = choose(turns, g / divisor, one);
                if constexpr (withVectors) rotate(n, vectors.row(i), vectors.row(i + 1), cosine, sine);

                const Real next = d[i + 1] - p, step = (d[i] - next) * sine + (cosine + cosine) * b;
                p = step * sine, d[i + 1] = next + p;
                g = choose(active, step * cosine - b, g), s = choose(active, sine, one), c = cosine;
            }
            d[l] = d[l] - p, couplings[l] = choose(sweeping, g, couplings[l]);
        }
    return endless;
}

// Descending: the first largest value changes places with the first one, and so on.
template <bool withPlaces, class Real> void sort(int n, Real* values, Real* places) {
    for (int i = 0; i < n - 1; ++i) {
        Real largest = values[i], at = i;
        for (int j = i + 1; j < n; ++j) {
            const auto larger = values[j] > largest;
            largest = choose(larger, values[j], largest), at = choose(larger, Real(j), at);
        }
        for (int j = i + 1; j < n; ++j) {
            const auto chosen = at == j;
            exchange(chosen, values + i, values + j);
            if constexpr (withPlaces) exchange(chosen, places + i, places + j);
        }
    }
}

// The matrix is of order 3 or more. Returns for which matrices there is no result.
template <bool withVectors, class Real> [[gnu::noinline]] Mask<Real> solve(int n, const Problem<Real>& problem) {
    const auto [matrix, values, couplings, places] = problem;
    makeTridiagonal(n, problem);
    if constexpr (withVectors) multiplyReflections(n, problem);

    // The sweeps begin at the end with the smaller value: some matrices are turned round.
    const auto turned = !(magnitude(values[n - 1]) > magnitude(values[0]));
    turn(turned, n, values), turn(turned, n - 1, couplings);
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

// Order 2 in closed form, from the elements a, b and c of the upper triangle. The value of larger magnitude comes first. Sums with zero
// give no negative zeros.
template <class Real>
[[gnu::always_inline]] inline void solvePair(const Real& a, const Real& b, const Real& c, Real* values, Real (*vectors)[2]) {
    const Real zero = {}, one = zero + 1;
    const Real trace = a + c, difference = a - c, twice = b + b;
    const Real distance = squareRoot(difference * difference + twice * twice);  // of the values
    const auto negative = trace < zero, rising = difference < zero;
    const Real first = choose(negative, trace - distance, trace + distance) * 0.5f;
    const Real second = zero + (a * c - b * b) / choose(first == zero, one, first);
    const Real most = choose(first * second < zero, zero - first, first);  // rounding must not exchange them
    values[0] = first, values[1] = choose(magnitude(second) > magnitude(first), most, second);
    if (!vectors) return;

    const Real sum = choose(rising, difference - distance, difference + distance);
    const auto steep = magnitude(sum) > magnitude(twice);
    const Real divisor = choose(steep, sum, twice), tangent = (zero - choose(steep, twice, sum)) / choose(divisor == zero, one, divisor);
    const Real x = one / squareRoot(tangent * tangent + one), y = zero + tangent * x;
    const Real p = choose(steep, x, y), q = choose(steep, y, x);
    const auto same = (negative & rising) | !(negative | rising);
    vectors[0][0] = choose(same, zero - p, q), vectors[0][1] = choose(same, zero - q, zero - p);
    vectors[1][0] = choose(same, q, p), vectors[1][1] = choose(same, zero - p, q);
}

}  // namespace vmkm::symmetric
