#pragma once
#include <algorithm>
#include <limits>

#include "arithmetic/numbers.h"

// The first half of the general eigenproblem: M = Z H Z^T, where H has only blocks of one and two rows on its diagonal, and zeros below.
// At first, H is zero below its subdiagonal. Then the double-shift QR iteration splits it, with reflections from both sides.
//
// `Real` is the same number of several matrices, or of one (arithmetic/numbers.h). Their largest elements are near 1. All take every sweep
// together: one that has nothing to do, or no more, is reflected by I - 0, which changes no bit of it.
namespace vmkm::general {

// A square matrix, row after row.
template <class Real> struct Square {
    Real* elements;
    std::ptrdiff_t n;

    Real* row(std::ptrdiff_t i) const { return elements + i * n; }
    Real& operator()(std::ptrdiff_t i, std::ptrdiff_t j) const { return row(i)[j]; }
};

// One step towards M = D M' D^-1, where the rows and columns of M' are of similar size. Errors are relative to the largest element, and
// where a matrix mixes units, that is much larger than its eigenvalues. D has powers of two on its diagonal: nothing is rounded. Returns
// which matrices changed.
template <class Real> Mask<Real> balance(Square<Real> m, Real* diagonal) {
    constexpr NumberOf<Real> similar = 0x1p-4, most = sizeof(similar) == 4 ? 0x1p30 : 0x1p250;  // squares don't overflow
    Real product{};  // of opposite elements. It stays: nothing is gained far below its root
    for (std::ptrdiff_t i = 0; i < m.n; ++i)
        for (std::ptrdiff_t j = 0; j <= i; ++j) product = larger(product, magnitude(m(i, j) * m(j, i)));
    const Real least = squareRoot(product) * similar;

    Mask<Real> changed{};
    for (std::ptrdiff_t i = 0; i < m.n; ++i) {
        Real row = least, column = least;
        for (std::ptrdiff_t j = 0; j < m.n; ++j)
            if (j != i) row = larger(row, magnitude(m(i, j))), column = larger(column, magnitude(m(j, i)));
        const Mask<Real> apart = ((column < row * similar) | (row < column * similar)) & (Real{} < row * column);
        if (!any(apart)) continue;
        const Real ratio = squareRoot(row) / squareRoot(choose(apart, column, Real(1))), old = diagonal[i];
        const Real wanted = choose(apart, old * powerOfTwo(ratio), old);
        diagonal[i] = choose(wanted < Real(most), larger(wanted, Real(1 / most)), Real(most));
        const Real factor = diagonal[i] / old;
        for (std::ptrdiff_t j = 0; j < m.n; ++j)
            if (j != i) m(i, j) = m(i, j) / factor, m(j, i) = m(j, i) * factor;
        changed = changed | !(factor == Real(1));
    }
    return changed;
}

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

// Two shifts, as the eigenvalues of (a, b; c, d): their sum is a + d, their product a d - bc.
template <class Real> struct Shifts { Real a{}, d{}, bc{}; };

// Of each matrix, the last block of at least three rows, which the next sweep treats.
template <class Real> struct Blocks {
    Real top = -1, bottom{};             // its first row, or where the sweep begins, and its last
    Shifts<Real> end;                    // its last two rows
    Real below{};                        // the size of the last element below the diagonal
    std::ptrdiff_t first = 0, last = 0;  // the rows of all these blocks. None are left when `last` is 0
};

// Splits H where an element below the diagonal is as good as zero: within epsilon of its neighbours, or next to nothing. Where sweeps have
// gone round in circles, larger ones are too, up to row `stuck`: the rows behind it are finished, and alone a matrix has none there.
template <class Real> Blocks<Real> split(Square<Real> h, std::ptrdiff_t end, const Real& stuck) {
    const Real negligible = static_cast<NumberOf<Real>>(h.n) * epsilon<Real> * epsilon<Real>;
    const Real negligibleAtLast = 4 * static_cast<NumberOf<Real>>(h.n) * epsilon<Real>;
    Blocks<Real> blocks;
    blocks.first = end;
    Mask<Real> coupledBefore{}, threeBefore{};
    const auto put = [](Real& x, const Mask<Real>& where, const Real& value) { x = choose(where, value, x); };
    for (std::ptrdiff_t k = 1; k < end; ++k) {
        const Real x = h(k, k - 1), before = h(k - 1, k - 1), here = h(k, k);
        const Real least = choose(stuck < Real(k), negligible, negligibleAtLast);
        const Mask<Real> coupled = !(magnitude(x) <= larger((magnitude(before) + magnitude(here)) * epsilon<Real>, least));
        h(k, k - 1) = choose(coupled, x, Real{});
        const Mask<Real> three = coupled & coupledBefore, begins = three & !threeBefore;
        coupledBefore = coupled, threeBefore = three;
        if (!any(three)) continue;
        blocks.last = k, blocks.first = std::min(blocks.first, k - 2);
        put(blocks.bottom, three, Real(k));
        put(blocks.end.a, three, before), put(blocks.end.d, three, here), put(blocks.end.bc, three, x * h(k - 1, k));
        put(blocks.below, three, magnitude(x));
        put(blocks.top, begins, Real(k - 2));
    }
    return blocks;
}

// Of two real shifts, the closer one to the last element twice.
template <class Real> Shifts<Real> closer(const Shifts<Real>& shifts) {
    const auto& [a, d, bc] = shifts;
    const Real half = (a - d) * NumberOf<Real>{0.5}, square = half * half + bc, root = squareRoot(larger(square, Real{}));
    const Real far = choose(half < Real{}, half - root, half + root);
    const Mask<Real> real = (Real{} < square) & !(far == Real{});
    const Real close = d - bc / choose(real, far, Real(1));
    return {choose(real, close, a), choose(real, close, d), choose(real, Real{}, bc)};
}

// What the first reflection of a sweep from row k on turns: a multiple of the first column of (H - s)(H - t), where s and t are the shifts.
template <class Real> struct Bulge {
    Real x, y, z;

    Bulge(const Mask<Real>& where, Square<Real> h, std::ptrdiff_t k, const Shifts<Real>& shifts) {
        const Real from = h(k, k) - shifts.a, fromOther = h(k, k) - shifts.d;
        x = (from * fromOther - shifts.bc) * (Real(1) / choose(where, h(k + 1, k), Real(1))) + h(k, k + 1);
        y = (h(k + 1, k + 1) - shifts.a) + fromOther, z = h(k + 2, k + 1);
    }
};

// Shifts get lost on their way down through small elements, and the sweeps go round in circles. Between two of these a sweep can begin as
// well: the elements that it leaves out are within epsilon of the largest.
template <class Real> void beginLater(const Mask<Real>& where, Square<Real> h, const Shifts<Real>& shifts, Blocks<Real>& blocks) {
    for (std::ptrdiff_t k = blocks.first + 1; k < blocks.last - 1; ++k) {
        const Mask<Real> inside = where & (blocks.top < Real(k)) & (Real(k + 1) < blocks.bottom);
        const Bulge<Real> bulge(inside, h, k, shifts);
        const Real leftOut = magnitude(h(k, k - 1)) * (magnitude(bulge.y) + magnitude(bulge.z));
        blocks.top = choose(inside & (leftOut <= magnitude(bulge.x) * epsilon<Real>), Real(k), blocks.top);
    }
}

// One sweep: the first reflection makes a bulge at the top of the block, the others chase it down the diagonal.
template <class Real> void sweep(Square<Real> h, Square<Real> zTransposed, const Blocks<Real>& blocks, const Shifts<Real>& shifts) {
    const std::ptrdiff_t n = h.n, end = blocks.last + 1;
    const bool all = zTransposed.elements;  // else, only rows and columns within the blocks matter
    const auto step = [&]<int length>(std::ptrdiff_t k) __attribute__((always_inline)) {
        const Mask<Real> begins = blocks.top == Real(k);
        Real x{}, y{}, z{}, before{};
        if (k > 0) {
            x = before = h(k, k - 1), y = h(k + 1, k - 1), h(k + 1, k - 1) = Real{};
            if constexpr (length == 3) z = h(k + 2, k - 1), h(k + 2, k - 1) = Real{};
        }
        if constexpr (length == 3)
            if (any(begins)) {
                const Bulge<Real> first(begins, h, k, shifts);
                x = choose(begins, first.x, x), y = choose(begins, first.y, y), z = choose(begins, first.z, z);
            }
        const Reflection<Real> reflection(x, y * y + z * z);
        if (k > 0) h(k, k - 1) = choose(begins, before - before * reflection.tau, reflection.beta);
        y = y / reflection.divisor, z = z / reflection.divisor;
        const Real tau = reflection.tau, tauY = tau * y, tauZ = tau * z;
        const auto reflect = [&](Real * m, std::ptrdiff_t stride) __attribute__((always_inline)) {
            Real &a = m[0], &b = m[stride];
            Real sum = a + y * b;
            if constexpr (length == 3) sum = sum + z * m[2 * stride], m[2 * stride] = m[2 * stride] - tauZ * sum;
            a = a - tau * sum, b = b - tauY * sum;
        };
        for (std::ptrdiff_t j = k; j < (all ? n : end); ++j) reflect(&h(k, j), n);
        for (std::ptrdiff_t i = all ? 0 : blocks.first; i < std::min(k + 4, end); ++i) reflect(&h(i, k), 1);
        if (all)
            for (std::ptrdiff_t j = 0; j < n; ++j) reflect(&zTransposed(k, j), n);
    };
    for (std::ptrdiff_t k = blocks.first; k < blocks.last - 1; ++k) step.template operator()<3>(k);
    step.template operator()<2>(blocks.last - 1);
}

// Leaves H with blocks of one and two rows, and Z as what leads there. Says for which matrices this did not succeed.
template <class Real> Mask<Real> iterate(Square<Real> h, Square<Real> zTransposed) {
    Real bottom{}, sweeps{}, cycles{};  // the last row that is left, and how long it has been
    std::ptrdiff_t end = h.n;
    for (std::ptrdiff_t budget = 30 * h.n;; --budget) {
        Blocks<Real> blocks = split(h, end, choose(Real(1) < cycles, bottom, Real{}));
        if (!blocks.last || !budget) return Real{} < blocks.bottom;
        end = blocks.last + 1;
        const Mask<Real> same = blocks.bottom == bottom;
        bottom = blocks.bottom, sweeps = choose(same, sweeps + Real(1), Real{}), cycles = choose(same, cycles, Real{});

        Shifts<Real> shifts = closer(blocks.end);
        // Ten sweeps for one row are a cycle. Shifts from elsewhere lead out of it, each time others.
        if (const Mask<Real> cycle = sweeps == Real(10); any(cycle)) {
            sweeps = choose(cycle, Real{}, sweeps), cycles = choose(cycle, cycles + Real(1), cycles);
            const Real distance = blocks.below * cycles * NumberOf<Real>(1.3), elsewhere = blocks.end.d + distance;
            shifts.a = choose(cycle, elsewhere, shifts.a), shifts.d = choose(cycle, elsewhere, shifts.d);
            shifts.bc = choose(cycle, -distance * distance, shifts.bc);
        }
        if (const Mask<Real> circling = Real{} < cycles; any(circling)) beginLater(circling, h, shifts, blocks);
        sweep(h, zTransposed, blocks, shifts);
    }
}

}  // namespace vmkm::general
