#pragma once
#include <algorithm>

#include "eigen/hessenberg.h"

// The second step of the general eigenproblem: sweeps of the double-shift QR iteration split H into blocks of one and two rows, with zeros
// below. The largest elements are near 1.
//
// All matrices of a group take every sweep together: one that has nothing to do, or no more, is reflected by I - 0, which changes no bit
// of it.
namespace vmkm::general {

// Two shifts, as the eigenvalues of (a, b; c, d): their sum is a + d, their product a d - bc.
template <class Real> struct Shifts {
    Real a{}, d{}, bc{};

    // Of two real ones, the closer one to d twice.
    Shifts closer() const {
        const Real half = (a - d) * NumberOf<Real>{0.5}, square = half * half + bc, root = squareRoot(larger(square, Real{}));
        const Real far = choose(half < Real{}, half - root, half + root);
        const Mask<Real> real = (Real{} < square) & !(far == Real{});
        const Real close = d - bc / choose(real, far, Real(1));
        return {choose(real, close, a), choose(real, close, d), choose(real, Real{}, bc)};
    }
};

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
    for (std::ptrdiff_t k = 1; k < end; ++k) {
        const Real x = h(k, k - 1), before = h(k - 1, k - 1), here = h(k, k);
        const Real least = choose(stuck < Real(k), negligible, negligibleAtLast);
        const Mask<Real> coupled = !(magnitude(x) <= larger((magnitude(before) + magnitude(here)) * epsilon<Real>, least));
        h(k, k - 1) = choose(coupled, x, Real{});

        const Mask<Real> three = coupled & coupledBefore, begins = three & !threeBefore;
        coupledBefore = coupled;
        threeBefore = three;
        if (!any(three)) continue;
        blocks.first = std::min(blocks.first, k - 2);
        blocks.last = k;
        assign(begins, blocks.top, Real(k - 2));
        assign(three, blocks.bottom, Real(k));
        assign(three, blocks.end.a, before);
        assign(three, blocks.end.d, here);
        assign(three, blocks.end.bc, x * h(k - 1, k));
        assign(three, blocks.below, magnitude(x));
    }
    return blocks;
}

// Three rows of a column, of which a reflection leaves the first.
template <class Real> struct Bulge { Real x{}, y{}, z{}; };

// The one that begins a sweep in row k: a multiple of the first column of (H - s)(H - t), where s and t are the shifts.
template <class Real> Bulge<Real> firstBulge(const Mask<Real>& where, Square<Real> h, std::ptrdiff_t k, const Shifts<Real>& shifts) {
    const Real from = h(k, k) - shifts.a, fromOther = h(k, k) - shifts.d;
    const Real x = (from * fromOther - shifts.bc) * (Real(1) / choose(where, h(k + 1, k), Real(1))) + h(k, k + 1);
    return {x, (h(k + 1, k + 1) - shifts.a) + fromOther, h(k + 2, k + 1)};
}

// Shifts get lost on their way down through small elements, and the sweeps go round in circles. Between two of these a sweep can begin as
// well: the elements that it leaves out are within epsilon of the largest.
template <class Real> void beginLater(const Mask<Real>& where, Square<Real> h, const Shifts<Real>& shifts, Blocks<Real>& blocks) {
    for (std::ptrdiff_t k = blocks.first + 1; k < blocks.last - 1; ++k) {
        const Mask<Real> inside = where & (blocks.top < Real(k)) & (Real(k + 1) < blocks.bottom);
        const Bulge<Real> bulge = firstBulge(inside, h, k, shifts);
        const Real leftOut = magnitude(h(k, k - 1)) * (magnitude(bulge.y) + magnitude(bulge.z));
        assign(inside & (leftOut <= magnitude(bulge.x) * epsilon<Real>), blocks.top, Real(k));
    }
}

// Reflects two or three neighbouring rows, or columns.
template <int length, class Real> struct ShortReflection {
    Real tau, y, z, tauY = tau * y, tauZ = tau * z;

    // One column of these rows: its elements are `stride` apart.
    void operator()(Real* column, std::ptrdiff_t stride) const {
        Real &a = column[0], &b = column[stride];
        Real sum = a + y * b;
        if constexpr (length == 3) {
            Real& c = column[2 * stride];
            sum = sum + z * c;
            c = c - tauZ * sum;
        }
        a = a - tau * sum;
        b = b - tauY * sum;
    }
};

// Reflects rows and columns from k on: the bulge is then one row further down. Without Z, only what is within the blocks matters.
template <int length, class Real>
void moveBulge(Square<Real> h, Square<Real> zTransposed, std::ptrdiff_t k, const Blocks<Real>& blocks, const Shifts<Real>& shifts) {
    const std::ptrdiff_t n = h.n, end = blocks.last + 1;
    const Mask<Real> begins = blocks.top == Real(k);
    Bulge<Real> bulge;
    if (k > 0) {
        bulge = {h(k, k - 1), h(k + 1, k - 1), length == 3 ? h(k + 2, k - 1) : Real{}};
        for (int i = 1; i < length; ++i) h(k + i, k - 1) = Real{};
    }
    const Real before = bulge.x;
    if (length == 3 && any(begins)) {
        const Bulge<Real> first = firstBulge(begins, h, k, shifts);
        assign(begins, bulge.x, first.x);
        assign(begins, bulge.y, first.y);
        assign(begins, bulge.z, first.z);
    }
    const Reflection<Real> found(bulge.x, bulge.y * bulge.y + bulge.z * bulge.z);
    if (k > 0) h(k, k - 1) = choose(begins, before - before * found.tau, found.beta);

    const ShortReflection<length, Real> reflect{found.tau, bulge.y / found.divisor, bulge.z / found.divisor};
    const bool all = zTransposed.elements;
    for (std::ptrdiff_t j = k; j < (all ? n : end); ++j) reflect(&h(k, j), n);
    for (std::ptrdiff_t i = all ? 0 : blocks.first; i < std::min(k + 4, end); ++i) reflect(&h(i, k), 1);
    for (std::ptrdiff_t j = 0; j < n && all; ++j) reflect(&zTransposed(k, j), n);
}

// A bulge begins at the top of each block, and leaves it at the bottom.
template <class Real> void sweep(Square<Real> h, Square<Real> zTransposed, const Blocks<Real>& blocks, const Shifts<Real>& shifts) {
    for (std::ptrdiff_t k = blocks.first; k < blocks.last - 1; ++k) moveBulge<3>(h, zTransposed, k, blocks, shifts);
    moveBulge<2>(h, zTransposed, blocks.last - 1, blocks, shifts);
}

// Leaves H with blocks of one and two rows, and Z as what leads there. Says for which matrices this did not succeed. Where units were
// mixed, some blocks are much slower than others.
template <class Real> Mask<Real> iterate(Square<Real> h, Square<Real> zTransposed, const Mask<Real>& mixed) {
    Real bottom{}, sweeps{}, cycles{};  // the last row that is left, and how long it has been
    std::ptrdiff_t end = h.n;
    for (std::ptrdiff_t budget = 30 * h.n;; --budget) {
        Blocks<Real> blocks = split(h, end, choose(Real(1) < cycles, bottom, Real{}));
        if (blocks.last == 0 || budget == 0) return Real{} < blocks.bottom;
        end = blocks.last + 1;
        const Mask<Real> same = blocks.bottom == bottom;
        bottom = blocks.bottom;
        sweeps = choose(same, sweeps + Real(1), Real{});
        cycles = choose(same, cycles, Real{});

        Shifts<Real> shifts = blocks.end.closer();
        // Ten sweeps for one row are a cycle. Shifts from elsewhere lead out of it, each time others.
        if (const Mask<Real> cycle = sweeps == Real(10); any(cycle)) {
            assign(cycle, sweeps, Real{});
            assign(cycle, cycles, cycles + Real(1));
            const Real distance = blocks.below * cycles * NumberOf<Real>(1.3);
            assign(cycle, shifts.a, blocks.end.d + distance);
            assign(cycle, shifts.d, blocks.end.d + distance);
            assign(cycle, shifts.bc, -distance * distance);
        }
        if (const Mask<Real> circling = mixed & (Real{} < cycles); any(circling)) beginLater(circling, h, shifts, blocks);
        sweep(h, zTransposed, blocks, shifts);
    }
}

}  // namespace vmkm::general
