#pragma once
#include <utility>

#include "eigen/schur_form.h"

// The second half: M = Z T Z^H, where T is triangular and complex, and then the eigenvectors.
namespace vmkm::general {

template <class Real> struct Complex {
    Real re{}, im{};

    friend Complex operator+(const Complex& x, const Complex& y) { return {x.re + y.re, x.im + y.im}; }
    friend Complex operator-(const Complex& x, const Complex& y) { return {x.re - y.re, x.im - y.im}; }
    friend Complex operator*(const Complex& x, const Complex& y) { return {x.re * y.re - x.im * y.im, x.re * y.im + x.im * y.re}; }
    friend Complex operator*(const Complex& x, const Real& y) { return {x.re * y, x.im * y}; }
    friend Complex choose(const Mask<Real>& where, const Complex& x, const Complex& y) {
        return {vmkm::choose(where, x.re, y.re), vmkm::choose(where, x.im, y.im)};
    }
    Complex conjugate() const { return {re, -im}; }
};

// Memory for T and Z. Below its diagonal, T holds the imaginary parts of the elements above: (j, i) that of (i, j).
template <class Real> struct TriangularForm {
    Square<Real> t;
    Real* imaginary;      // parts of T's diagonal
    Square<Real> re, im;  // of (D Z)^T, with D from `balance`. Without elements for eigenvalues alone

    Complex<Real> at(std::ptrdiff_t i, std::ptrdiff_t j) const { return {t(i, j), t(j, i)}; }
    void set(std::ptrdiff_t i, std::ptrdiff_t j, const Complex<Real>& x) const { t(i, j) = x.re, t(j, i) = x.im; }
};

// The unitary matrix (cosine, -sine; sine, conjugate cosine).
template <class Real> struct Rotation {
    Complex<Real> cosine;
    Real sine;

    void operator()(Complex<Real>& x, Complex<Real>& y) const {
        const Complex<Real> old = x;
        x = old * cosine + y * sine, y = y * cosine.conjugate() - old * sine;
    }
};

// Rotates rows and columns k - 1 and k, outside of the block that these have in common.
template <class Real> void rotate(const TriangularForm<Real>& form, std::ptrdiff_t k, const Rotation<Real>& rotation) {
    const std::ptrdiff_t n = form.t.n;
    const Rotation<Real> inverse{rotation.cosine.conjugate(), rotation.sine};
    for (std::ptrdiff_t i = 0; i < k - 1; ++i) {
        Complex<Real> x = form.at(i, k - 1), y = form.at(i, k);
        rotation(x, y);
        form.set(i, k - 1, x), form.set(i, k, y);
    }
    for (std::ptrdiff_t j = k + 1; j < n; ++j) {
        Complex<Real> x = form.at(k - 1, j), y = form.at(k, j);
        inverse(x, y);
        form.set(k - 1, j, x), form.set(k, j, y);
    }
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        Complex<Real> x{form.re(k - 1, r), form.im(k - 1, r)}, y{form.re(k, r), form.im(k, r)};
        rotation(x, y);
        form.re(k - 1, r) = x.re, form.im(k - 1, r) = x.im, form.re(k, r) = y.re, form.im(k, r) = y.im;
    }
}

// Makes T of H, whose blocks have one or two rows: the diagonal is then the eigenvalues, of a pair the one with the positive imaginary part
// first. Without Z, the rest of T is left alone.
template <class Real> void makeTriangular(const TriangularForm<Real>& form) {
    const auto& t = form.t;
    std::fill_n(form.imaginary, t.n, Real{});
    Mask<Real> pair{};
    for (std::ptrdiff_t k = 1; k < t.n; ++k) {
        const Real a = t(k - 1, k - 1), b = t(k - 1, k), c = t(k, k - 1), d = t(k, k);
        pair = !((c == Real{}) | pair);  // behind a pair, c is already an imaginary part
        if (!any(pair)) continue;
        // The eigenvalues are d + s and its conjugate, or real: d + s and d - bc / s. Where bc is 0, they are d and a.
        const Real half = (a - d) * NumberOf<Real>{0.5}, bc = b * c, square = half * half + bc, root = squareRoot(magnitude(square));
        const Mask<Real> complex = square < Real{}, apart = bc == Real{};
        const Real far = choose(Real{} < half, half + root, half - root);
        const Complex<Real> s{choose(complex, half, choose(apart, Real{}, far)), choose(complex, root, Real{})};
        const Real second = choose(complex, d + half, choose(apart, a, d - bc / choose(apart, Real(1), far)));
        const auto put = [&](Real& x, const Real& value) { x = choose(pair, value, x); };
        put(t(k - 1, k - 1), d + s.re), put(form.imaginary[k - 1], s.im);
        put(t(k, k), second), put(form.imaginary[k], -s.im);
        if (!form.re.elements) continue;

        const Real length = choose(pair, squareRoot(s.re * s.re + s.im * s.im + c * c), Real(1));
        const Rotation<Real> rotation{{choose(pair, s.re / length, Real(1)), choose(pair, s.im / length, Real{})},
                                      choose(pair, c / length, Real{})};
        rotate(form, k, rotation);
        // What becomes of b: the first row of the block's inverse rotation times its second column.
        const Complex<Real> back = rotation.cosine.conjugate();
        const Complex<Real> upper = back * b - Complex<Real>{a * rotation.sine, Real{}};
        const Complex<Real> lower = back * d - Complex<Real>{c * rotation.sine, Real{}};
        const Complex<Real> corner = back * upper + lower * rotation.sine;
        put(t(k - 1, k), corner.re), put(t(k, k - 1), corner.im);
    }
}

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
    // M^T needs D^-1 Z. The rows of D Z are as long as D's elements.
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        Real squares{};
        for (std::ptrdiff_t j = 0; j < n; ++j) squares = squares + (re(j, r) * re(j, r) + im(j, r) * im(j, r));
        const Real inverse = Real(1) / powerOfTwo(squares * NumberOf<Real>(1.5));  // exact, in spite of Z's errors
        for (std::ptrdiff_t j = 0; j < n; ++j) re(j, r) = re(j, r) * inverse, im(j, r) = im(j, r) * inverse;
    }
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
    const Real own = e ? findCoordinates(form, e, x) : Real(1);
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
