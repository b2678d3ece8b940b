#pragma once
#include <utility>

#include "eigen/triangular_form.h"

// The last stage: eigenvectors, from M = Z T Z^H.
namespace vmkm::general {

// Turns this into the form of the transpose, M^T = Z T^H Z^H, read from its end so that the factor is upper triangular too. The eigenvalues
// are the conjugate ones in reverse order.
template <class Real> void transpose(const TriangularForm<Real>& form) {
    const auto& [t, imaginary, re, im] = form;
    const std::ptrdiff_t n = t.n;
    for (std::ptrdiff_t i = 0; i < n; ++i)
        for (std::ptrdiff_t j = 0; j < n - 1 - i; ++j) std::swap(t(i, j), t(n - 1 - j, n - 1 - i));
    for (std::ptrdiff_t i = 0; i < n; ++i)
        for (std::ptrdiff_t j = 0; j < i; ++j) t(i, j) = -t(i, j);
    std::reverse(imaginary, imaginary + n);
    for (std::ptrdiff_t i = 0; i < n; ++i) imaginary[i] = -imaginary[i];
    for (std::ptrdiff_t i = 0; i < n / 2; ++i)
        std::swap_ranges(re.row(i), re.row(i + 1), re.row(n - 1 - i)), std::swap_ranges(im.row(i), im.row(i + 1), im.row(n - 1 - i));
}

// An eigenvector and room for its coordinates in Z. That of Z's own column is real and has no room.
template <class Real> struct Eigenvector {
    Real *re, *im;
    Complex<Real>* x;
};

// Solves (T - T(e, e)) x = 0, and returns x(e).
template <class Real> Real findCoordinates(const TriangularForm<Real>& form, std::ptrdiff_t e, Complex<Real>* x) {
    const auto valueAt = [&](std::ptrdiff_t i) { return Complex<Real>{form.t(i, i), form.imaginary[i]}; };
    const auto size = [](const Complex<Real>& number) { return magnitude(number.re) + magnitude(number.im); };
    const Complex<Real> value = valueAt(e);
    const Real least = larger(size(value) * epsilon<Real>, Real(epsilon<Real> * epsilon<Real>)), most = 1 / epsilon<Real>;
    const Real error = larger(size(value), Real(1)) * epsilon<Real>;  // of a value: between equal ones, it keeps their vectors apart
    Real own = 1;
    for (std::ptrdiff_t i = e - 1; i >= 0; --i) {
        Complex<Real> sum = form.at(i, e) * own;
        for (std::ptrdiff_t j = i + 1; j < e; ++j) sum = sum + form.at(i, j) * x[j];
        Complex<Real> pivot = value - valueAt(i);
        pivot = choose(size(pivot) < least, Complex<Real>{error, Real{}}, pivot);
        const Real squares = pivot.re * pivot.re + pivot.im * pivot.im;
        const Complex<Real> product = sum * pivot.conjugate();
        x[i] = {product.re / squares, product.im / squares};
        if (const Mask<Real> large = most < size(x[i]); any(large)) {
            const Real factor = Real(1) / choose(large, size(x[i]), Real(1));
            for (std::ptrdiff_t j = i; j < e; ++j) x[j] = x[j] * factor;
            own = own * factor;
        }
    }
    return own;
}

// Gives a vector this length, and makes its largest element real. A real vector keeps its sign; what is left of its imaginary parts then
// are errors.
template <class Real> void normalise(std::ptrdiff_t n, Real* re, Real* im, const Mask<Real>& real, const Real& length) {
    Real largest{};
    Complex<Real> at{Real(1), Real{}};
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        const Real square = re[r] * re[r] + im[r] * im[r];
        at = choose(largest < square, Complex<Real>{re[r], im[r]}, at), largest = larger(largest, square);
    }
    const Real size = squareRoot(at.re * at.re + at.im * at.im), divisor = choose(real & (at.re < Real{}), -size, size);
    const Complex<Real> turn{at.re / divisor, -at.im / divisor};
    Real squares{};
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        const Complex<Real> turned = Complex<Real>{re[r], im[r]} * turn;
        re[r] = turned.re, im[r] = choose(real, Real{}, turned.im);
        squares = squares + (re[r] * re[r] + im[r] * im[r]);
    }
    const Real scale = length / squareRoot(squares);
    for (std::ptrdiff_t r = 0; r < n; ++r) re[r] = re[r] * scale, im[r] = im[r] * scale;
}

// Vector e of M, of this length.
template <class Real>
[[gnu::noinline]] void findVector(const TriangularForm<Real>& form, std::ptrdiff_t e, const Real& length, const Eigenvector<Real>& v) {
    const auto& [re, im, x] = v;
    const std::ptrdiff_t n = form.t.n;
    const Real own = findCoordinates(form, e, x);
    for (std::ptrdiff_t r = 0; r < n; ++r) re[r] = form.re(e, r) * own, im[r] = form.im(e, r) * own;
    for (std::ptrdiff_t j = 0; j < e; ++j) {
        const Complex<Real> factor = x[j];
        const Real *const zRe = form.re.row(j), *const zIm = form.im.row(j);
        for (std::ptrdiff_t r = 0; r < n; ++r) {
            const Complex<Real> term = Complex<Real>{zRe[r], zIm[r]} * factor;
            re[r] = re[r] + term.re, im[r] = im[r] + term.im;
        }
    }
    normalise(n, re, im, form.imaginary[e] == Real{}, length);
}

}  // namespace vmkm::general
