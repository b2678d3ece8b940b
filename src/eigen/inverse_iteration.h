#pragma once
#include <algorithm>
#include <utility>

#include "eigen/general_solver.h"

// Another way to eigenvectors, from eigenvalues that are known. It stays in the caller's units, where errors are small beside the largest
// element. Those of a balanced matrix may grow there until nothing is left of a vector.
namespace vmkm::general {

// Makes U of H - value, which is zero below its subdiagonal: each row is eliminated with the one before it, or that one with it if its
// pivot is larger. `row` is the one on its way down, and keeps the pivots: the diagonal of `u` is left alone.
template <class Real> void eliminate(Square<Real> h, const Complex<Real>& value, const TriangularForm<Real>& u, Complex<Real>* row) {
    const Real least = epsilon<Real>;  // smaller pivots are nothing but errors
    const auto element = [&](std::ptrdiff_t i, std::ptrdiff_t j) {
        const Complex<Real> x{h(i, j), Real{}};
        return i == j ? x - value : x;
    };
    for (std::ptrdiff_t j = 0; j < h.n; ++j) row[j] = element(0, j);
    for (std::ptrdiff_t k = 0; k < h.n; ++k) {
        const Complex<Real> here = row[k], below = k + 1 < h.n ? element(k + 1, k) : Complex<Real>{};
        const Mask<Real> exchanged = size(here) < size(below);
        const Complex<Real> pivot = choose(exchanged, below, here);
        row[k] = choose(size(pivot) < least, Complex<Real>{least, Real{}}, pivot);
        const Complex<Real> factor = choose(exchanged, here, below) / row[k];
        for (std::ptrdiff_t j = k + 1; j < h.n; ++j) {
            const Complex<Real> next = element(k + 1, j), stays = choose(exchanged, next, row[j]);
            row[j] = choose(exchanged, row[j], next) - factor * stays;
            u.set(k, j, stays);
        }
    }
}

// Solves U x = b, where x is the pivots at first. Of b it is only known that it is next to nothing, and has the signs that make x large:
// beside x, (H - value) x is then next to nothing, too.
template <class Real> void findLargeSolution(const TriangularForm<Real>& u, Complex<Real>* x) {
    Real nothing = epsilon<Real>;
    for (std::ptrdiff_t i = u.t.n - 1; i >= 0; --i) {
        Complex<Real> sum;
        for (std::ptrdiff_t j = i + 1; j < u.t.n; ++j) sum = sum - u.at(i, j) * x[j];
        sum.re = sum.re + choose(sum.re < Real{}, -nothing, nothing);
        x[i] = sum / x[i];
        nothing = nothing * keepInRange(x + i, x + u.t.n);
    }
}

// Has the results of solved matrices, as Solution does. It takes over their memory, in which it expects the eigenvalues where they are, and
// the matrices themselves in `form.im`.
template <class Real> class InverseIteration {
public:
    const std::ptrdiff_t n;

    [[gnu::noinline]] InverseIteration(const Memory<Real>& memory, const Units<Real>& units)
        : n(memory.form.t.n), u(memory.form), h(u.im), zTransposed(u.re), found(memory.vector), x(memory.row), units(units) {
        for (Real* element = h.elements; element != h.row(n); ++element) *element = *element * (Real(1) / units.ofMatrix);
        makeIdentity(zTransposed);
        reduceToHessenberg(h, zTransposed, found.re, found.im);
    }

    Complex<Real> value(std::ptrdiff_t i) const { return u.value(i) * units.ofValues; }
    Real sign(std::ptrdiff_t i) const { return u.imaginary[i]; }

    [[gnu::noinline]] void setTransposed(bool transposed) {
        if (transposed == isTransposed) return;
        isTransposed = transposed;
        transposeFromEnd(h);
        reverseRows(zTransposed);
    }

    [[gnu::noinline]] const Eigenvector<Real>& vector(std::ptrdiff_t i) const {
        const Complex<Real> value = u.value(i) * (units.ofValues / units.ofMatrix);
        eliminate(h, isTransposed ? value.conjugate() : value, u, x);
        findLargeSolution(u, x);
        for (Real* const part : {found.re, found.im}) std::fill_n(part, n, Real{});
        for (std::ptrdiff_t j = 0; j < n; ++j)
            for (std::ptrdiff_t r = 0; r < n; ++r) {
                found.re[r] = found.re[r] + zTransposed(j, r) * x[j].re;
                found.im[r] = found.im[r] + zTransposed(j, r) * x[j].im;
            }
        normalise(n, found.re, found.im, sign(i) == Real{}, Real(1));
        return found;
    }

private:
    const TriangularForm<Real> u;  // with the eigenvalues on its diagonal
    const Square<Real> h, zTransposed;
    const Eigenvector<Real> found;
    Complex<Real>* const x;
    const Units<Real> units;
    bool isTransposed = false;
};

}  // namespace vmkm::general
