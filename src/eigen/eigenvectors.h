#pragma once
#include "eigen/triangular_form.h"

// The last step of the general eigenproblem: an eigenvector of T is that of M, in the coordinates of Z.
namespace vmkm::general {

// An eigenvector, and room for its coordinates in Z: two numbers for each but the last.
template <class Real> struct Eigenvector { Real *re, *im, *room; };

// Divides what is from x to `end` by the size of *x where this is so large that the next numbers might overflow. Returns the factor.
template <class Real> Real keepInRange(Complex<Real>* x, Complex<Real>* end) {
    constexpr NumberOf<Real> most = 1 / epsilon<Real>;
    const Mask<Real> large = Real(most) < size(*x);
    if (!any(large)) return 1;
    const Real factor = Real(1) / choose(large, size(*x), Real(1));
    for (; x != end; ++x) *x = *x * factor;
    return factor;
}

// Solves (T - T(e, e)) x = 0, and returns x(e), which is real.
template <class Real> Real findCoordinates(const TriangularForm<Real>& form, std::ptrdiff_t e, Complex<Real>* x) {
    const Complex<Real> value = form.value(e);
    // Values closer than `least` are equal: it is relative, for small ones may be exact, too. Within a block, what couples equal ones may
    // be nothing but an error: then `error` keeps their vectors apart.
    const Real least = larger(size(value) * epsilon<Real>, Real(epsilon<Real> * epsilon<Real>));
    const Real error = larger(size(value), Real(1)) * epsilon<Real>;
    Real own = 1;
    for (std::ptrdiff_t i = e - 1; i >= 0; --i) {
        Complex<Real> sum = form.at(i, e) * own;
        for (std::ptrdiff_t j = i + 1; j < e; ++j) sum = sum + form.at(i, j) * x[j];
        const Complex<Real> pivot = value - form.value(i);
        const Real closest = choose(form.blocks[i] == form.blocks[e], error, least);
        x[i] = sum / choose(size(pivot) < least, Complex<Real>{closest, Real{}}, pivot);
        own = own * keepInRange(x + i, x + e);
    }
    return own;
}

// Vector e of M, of any length.
template <class Real> void findVector(const TriangularForm<Real>& form, std::ptrdiff_t e, const Eigenvector<Real>& v) {
    const auto& [re, im, room] = v;
    const auto x = reinterpret_cast<Complex<Real>*>(room);
    const std::ptrdiff_t n = form.t.n;
    const Real own = e > 0 ? findCoordinates(form, e, x) : Real(1);
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        re[r] = form.re(e, r) * own;
        im[r] = form.im(e, r) * own;
    }
    for (std::ptrdiff_t j = 0; j < e; ++j) {
        const Complex<Real> factor = x[j];
        const Real *const zRe = form.re.row(j), *const zIm = form.im.row(j);
        for (std::ptrdiff_t r = 0; r < n; ++r) {
            const Complex<Real> term = Complex<Real>{zRe[r], zIm[r]} * factor;
            re[r] = re[r] + term.re;
            im[r] = im[r] + term.im;
        }
    }
}

// Gives a vector this length, and makes its largest element real. A real vector keeps its sign; what is left of its imaginary parts then
// are errors.
template <class Real> void normalise(std::ptrdiff_t n, Real* re, Real* im, const Mask<Real>& real, const Real& length) {
    Real largest{};
    Complex<Real> at{Real(1), Real{}};
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        const Real square = re[r] * re[r] + im[r] * im[r];
        at = choose(largest < square, Complex<Real>{re[r], im[r]}, at);
        largest = larger(largest, square);
    }
    const Real size = squareRoot(at.re * at.re + at.im * at.im), divisor = choose(real & (at.re < Real{}), -size, size);
    const Complex<Real> turn{at.re / divisor, -at.im / divisor};
    Real squares{};
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        const Complex<Real> turned = Complex<Real>{re[r], im[r]} * turn;
        re[r] = turned.re;
        im[r] = choose(real, Real{}, turned.im);
        squares = squares + (re[r] * re[r] + im[r] * im[r]);
    }
    const Real scale = length / squareRoot(squares);
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        re[r] = re[r] * scale;
        im[r] = im[r] * scale;
    }
}

}  // namespace vmkm::general
