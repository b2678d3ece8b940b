#pragma once
#include <algorithm>

#include "eigen/hessenberg.h"

// The second step of the general eigenproblem: sweeps of the double-shift QR iteration split H into single rows and pairs, with zeros
// below. The largest elements are near 1.
//
// All matrices of a group take every sweep together: one that has nothing to do, or no more, is reflected by I - 0, which changes no number
// but -0 to 0.
namespace vmkm::general {

// How many sweeps a row may take until it is split off. Most take two or three.
constexpr int sweepsOfCycle = 10;  // so many go round in circles
constexpr int mostSweeps = 30;     // on average: then a matrix has no result

// Two shifts, as the eigenvalues of (a, b; c, d): their sum is a + d, their product a d - bc.
template <class Real> struct Shifts {
    Real a{}, d{}, bc{};

    friend Shifts choose(const Mask<Real>& where, const Shifts& x, const Shifts& y) {
        return {vmkm::choose(where, x.a, y.a), vmkm::choose(where, x.d, y.d), vmkm::choose(where, x.bc, y.bc)};
    }
    // Where they are real, twice the one that is closer to d: with both, matrices of order 3 take up to 1.3 times as long.
    Shifts closer() const {
        const Real half = (a - d) * NumberOf<Real>{0.5}, square = half * half + bc, root = squareRoot(larger(square, Real{}));
        const Real far = vmkm::choose(half < Real{}, half - root, half + root);
        const Mask<Real> real = (Real{} < square) & !(far == Real{});
        const Real close = d - bc / vmkm::choose(real, far, Real(1));
        return choose(real, Shifts{close, close, Real{}}, *this);
    }
};

// Of each matrix, the last rows that are still coupled, three or more: the next sweep treats them.
template <class Real> struct CoupledRows {
    Real top = -1, bottom{};             // the first and the last one
    Shifts<Real> corner;                 // the last two of them, and of their columns
    Real below{};                        // the size of the last element below the diagonal
    std::ptrdiff_t first = 0, last = 0;  // of all that are coupled, also before these. None are left when `last` is 0
};

// Splits H where an element below the diagonal is as good as zero: within epsilon of its neighbours, or next to nothing. Where sweeps have
// gone round in circles, larger ones are too, up to row `stuck`. Behind that row a matrix is finished: it must not change because others
// of its group are not.
template <class Real> CoupledRows<Real> split(Square<Real> h, std::ptrdiff_t end, const Real& stuck) {
    const auto n = static_cast<NumberOf<Real>>(h.n);
    const Real negligible = n * epsilon<Real> * epsilon<Real>;  // what is left of zeros: sweeps may never make it smaller
    const Real negligibleWhenStuck = 4 * n * epsilon<Real>;     // errors of the largest elements after a few sweeps
    CoupledRows<Real> rows;
    rows.first = end;
    Mask<Real> coupledBefore{}, threeBefore{};
    for (std::ptrdiff_t k = 1; k < end; ++k) {
        const Real x = h(k, k - 1), before = h(k - 1, k - 1), here = h(k, k);
        const Real least = choose(stuck < Real(k), negligible, negligibleWhenStuck);
        const Mask<Real> coupled = !(magnitude(x) <= larger((magnitude(before) + magnitude(here)) * epsilon<Real>, least));
        h(k, k - 1) = choose(coupled, x, Real{});

        const Mask<Real> three = coupled & coupledBefore, begins = three & !threeBefore;
        coupledBefore = coupled;
        threeBefore = three;
        if (!any(three)) continue;
        rows.first = std::min(rows.first, k - 2);
        rows.last = k;
        assign(begins, rows.top, Real(k - 2));
        assign(three, rows.bottom, Real(k));
        assign(three, rows.corner, Shifts<Real>{before, here, x * h(k - 1, k)});
        assign(three, rows.below, magnitude(x));
    }
    return rows;
}

// Three rows of a column, of which a reflection leaves the first.
template <class Real> struct Bulge {
    Real x{}, y{}, z{};

    friend Bulge choose(const Mask<Real>& where, const Bulge& a, const Bulge& b) {
        return {vmkm::choose(where, a.x, b.x), vmkm::choose(where, a.y, b.y), vmkm::choose(where, a.z, b.z)};
    }
};

// The one that begins a sweep in row k: a multiple of the first column of (H - s)(H - t), where s and t are the shifts.
template <class Real> Bulge<Real> firstBulge(const Mask<Real>& where, Square<Real> h, std::ptrdiff_t k, const Shifts<Real>& shifts) {
    const Real from = h(k, k) - shifts.a, fromOther = h(k, k) - shifts.d;
    const Real x = (from * fromOther - shifts.bc) * (Real(1) / choose(where, h(k + 1, k), Real(1))) + h(k, k + 1);
    return {x, (h(k + 1, k + 1) - shifts.a) + fromOther, h(k + 2, k + 1)};
}

// Reflects two or three neighbouring rows, or columns.
template <int length, class Real> struct ShortReflection {
    Real tau, y, z;  // I - tau v v^T, where v is (1, y, z)
    Real tauY = tau * y, tauZ = tau * z;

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

// Reflects rows and columns from k on: the bulge is then one row further down. Without Z, only what is within the coupled rows matters.
template <int length, class Real>
void moveBulge(Square<Real> h, Square<Real> zTransposed, std::ptrdiff_t k, const CoupledRows<Real>& rows, const Shifts<Real>& shifts) {
    const std::ptrdiff_t n = h.n, end = rows.last + 1;
    const Mask<Real> begins = rows.top == Real(k);
    Bulge<Real> bulge;
    if (k > 0) {
        bulge = {h(k, k - 1), h(k + 1, k - 1), length == 3 ? h(k + 2, k - 1) : Real{}};
        for (int i = 1; i < length; ++i) h(k + i, k - 1) = Real{};
    }
    if (length == 3 && any(begins)) assign(begins, bulge, firstBulge(begins, h, k, shifts));
    const Reflection<Real> found(bulge.x, bulge.y * bulge.y + bulge.z * bulge.z);
    if (k > 0) h(k, k - 1) = choose(begins, Real{}, found.beta);

    const ShortReflection<length, Real> reflect{found.tau, bulge.y / found.divisor, bulge.z / found.divisor};
    const bool all = zTransposed.elements;
    for (std::ptrdiff_t j = k; j < (all ? n : end); ++j) reflect(&h(k, j), n);
    for (std::ptrdiff_t i = all ? 0 : rows.first; i < std::min(k + 4, end); ++i) reflect(&h(i, k), 1);
    for (std::ptrdiff_t j = 0; j < n && all; ++j) reflect(&zTransposed(k, j), n);
}

// Of each matrix, a bulge begins at the top of the coupled rows, and leaves them at the bottom.
template <class Real> void sweep(Square<Real> h, Square<Real> zTransposed, const CoupledRows<Real>& rows, const Shifts<Real>& shifts) {
    for (std::ptrdiff_t k = rows.first; k < rows.last - 1; ++k) moveBulge<3>(h, zTransposed, k, rows, shifts);
    moveBulge<2>(h, zTransposed, rows.last - 1, rows, shifts);
}

template <class Real> struct Cycles {
    Real row{}, sweeps{};  // the last row that is left, and its sweeps in this cycle
    Real count{};          // of its cycles

    // Before a sweep for `bottom`. Returns where a cycle ends.
    Mask<Real> next(const Real& bottom) {
        const Mask<Real> same = bottom == row;
        row = bottom;
        sweeps = choose(same, sweeps + Real(1), Real{});
        const Mask<Real> ends = sweeps == Real(sweepsOfCycle);
        assign(ends, sweeps, Real{});
        count = choose(same, choose(ends, count + Real(1), count), Real{});
        return ends;
    }
};

// Order 2 is a pair already. Where units mix, its coupling may look small and be large in the caller's units: it stays, unless its
// product with the other one is lost.
template <class Real> void splitPair(Square<Real> h, const Mask<Real>& mixed) {
    constexpr NumberOf<Real> least = std::numeric_limits<NumberOf<Real>>::min() / epsilon<Real>;
    const Real coupling = h(1, 0);
    split(h, 2, Real{});
    assign(mixed & (least < magnitude(h(0, 1) * coupling)), h(1, 0), coupling);
}

// Leaves H with single rows and pairs, and multiplies Z by what leads there. Returns for which matrices this takes too long.
template <class Real> Mask<Real> iterate(Square<Real> h, Square<Real> zTransposed) {
    Cycles<Real> cycles;
    std::ptrdiff_t end = h.n;
    for (std::ptrdiff_t budget = mostSweeps * h.n;; --budget) {
        const Real stuck = choose(Real(1) < cycles.count, cycles.row, Real{});
        const CoupledRows<Real> rows = split(h, end, stuck);
        if (rows.last == 0 || budget == 0) return Real{} < rows.bottom;
        end = rows.last + 1;

        // Shifts from elsewhere lead out of a cycle, each time others. Any that are about as far away as the last coupling is large will
        // do.
        const Mask<Real> cycleEnds = cycles.next(rows.bottom);
        const Real distance = rows.below * cycles.count * NumberOf<Real>(1.3), elsewhere = rows.corner.d + distance;
        const Shifts<Real> shifts = choose(cycleEnds, Shifts<Real>{elsewhere, elsewhere, -distance * distance}, rows.corner.closer());
        sweep(h, zTransposed, rows, shifts);
    }
}

}  // namespace vmkm::general
