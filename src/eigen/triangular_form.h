#pragma once
#include <algorithm>
#include <utility>

#include "eigen/complex.h"
#include "eigen/square.h"

// The third step of the general eigenproblem: M = Z T Z^H, where T is triangular and complex.
namespace vmkm::general {

// Memory for T and Z. Below its diagonal, T holds the imaginary parts of the elements above: (j, i) that of (i, j).
template <class Real> struct TriangularForm {
    Square<Real> t;
    Real* imaginary;      // parts of T's diagonal
    Square<Real> re, im;  // of Z^T. Without elements for eigenvalues alone
    Real* blocks;         // which rows of M belong together (balance.h)

    Complex<Real> value(std::ptrdiff_t i) const { return {t(i, i), imaginary[i]}; }
    Complex<Real> at(std::ptrdiff_t i, std::ptrdiff_t j) const { return {t(i, j), t(j, i)}; }
    void set(std::ptrdiff_t i, std::ptrdiff_t j, const Complex<Real>& x) const {
        t(i, j) = x.re;
        t(j, i) = x.im;
    }
};

// Rotates rows and columns k - 1 and k, but for the four elements that these have in common.
template <class Real> void rotate(const TriangularForm<Real>& form, std::ptrdiff_t k, const Rotation<Real>& rotation) {
    const std::ptrdiff_t n = form.t.n;
    const Rotation<Real> inverse = rotation.inverseForRows();
    for (std::ptrdiff_t i = 0; i < k - 1; ++i) {
        Complex<Real> x = form.at(i, k - 1), y = form.at(i, k);
        rotation(x, y);
        form.set(i, k - 1, x);
        form.set(i, k, y);
    }
    for (std::ptrdiff_t j = k + 1; j < n; ++j) {
        Complex<Real> x = form.at(k - 1, j), y = form.at(k, j);
        inverse(x, y);
        form.set(k - 1, j, x);
        form.set(k, j, y);
    }
    for (std::ptrdiff_t r = 0; r < n; ++r) {
        Complex<Real> x{form.re(k - 1, r), form.im(k - 1, r)}, y{form.re(k, r), form.im(k, r)};
        rotation(x, y);
        form.re(k - 1, r) = x.re;
        form.im(k - 1, r) = x.im;
        form.re(k, r) = y.re;
        form.im(k, r) = y.im;
    }
}

// Two rows of H that belong together, and their eigenvalues.
template <class Real> struct Pair {
    Real a, b, c, d;
    Complex<Real> step;  // from d to the first one
    Real first, second;  // their real parts

    Pair(const Real& a, const Real& b, const Real& c, const Real& d) : a(a), b(b), c(c), d(d) {
        const Real half = (a - d) * NumberOf<Real>{0.5}, bc = b * c, square = half * half + bc, root = squareRoot(magnitude(square));
        const Mask<Real> complex = square < Real{}, apart = bc == Real{};  // apart, the values are d and a
        const Real far = choose(Real{} < half, half + root, half - root);
        const Real shift = bc / choose(apart, Real(1), far);  // of each value from the closer one of a and d, which may be small
        step = choose(complex, Complex<Real>{half, root}, Complex<Real>{choose(apart, Real{}, far), Real{}});
        first = choose(complex, d + half, choose(apart, d, a + shift));
        second = choose(complex, d + half, choose(apart, a, d - shift));
    }
};

// Makes a pair triangular, where there is one.
template <class Real> void rotatePair(const TriangularForm<Real>& form, std::ptrdiff_t k, const Mask<Real>& where, const Pair<Real>& pair) {
    const auto& [a, b, c, d, step, first, second] = pair;
    const Real length = choose(where, squareRoot(step.re * step.re + step.im * step.im + c * c), Real(1));
    const Complex<Real> cosine{choose(where, step.re / length, Real(1)), choose(where, step.im / length, Real{})};
    const Rotation<Real> rotation{cosine, choose(where, c / length, Real{})};
    rotate(form, k, rotation);

    // What becomes of b: the first row of the inverse rotation, times the pair, times the second column of the rotation.
    const Complex<Real> back = cosine.conjugate();
    const Complex<Real> upper = back * b - Complex<Real>{a * rotation.sine, Real{}};
    const Complex<Real> lower = back * d - Complex<Real>{c * rotation.sine, Real{}};
    form.set(k - 1, k, choose(where, back * upper + lower * rotation.sine, form.at(k - 1, k)));
}

// Makes T of H, which has single rows and pairs: the diagonal is then the eigenvalues, of a pair the one with the positive imaginary part
// first. Without Z, the rest of T is left alone.
template <class Real> void makeTriangular(const TriangularForm<Real>& form) {
    const Square<Real> t = form.t;
    std::fill_n(form.imaginary, t.n, Real{});
    Mask<Real> paired{};
    for (std::ptrdiff_t k = 1; k < t.n; ++k) {
        paired = !((t(k, k - 1) == Real{}) | paired);  // behind a pair, this is already an imaginary part
        if (!any(paired)) continue;
        const Pair<Real> pair(t(k - 1, k - 1), t(k - 1, k), t(k, k - 1), t(k, k));
        // In larger orders, small values have errors already: this sum makes those equal that differ by no more.
        assign(paired, t(k - 1, k - 1), t.n == 2 ? pair.first : pair.d + pair.step.re);
        assign(paired, t(k, k), pair.second);
        assign(paired, form.imaginary[k - 1], pair.step.im);
        assign(paired, form.imaginary[k], -pair.step.im);
        if (form.re.elements) rotatePair(form, k, paired, pair);
    }
}

// Turns this into the form of the transpose, M^T = Z T^H Z^H, read from its end so that the factor is upper triangular too. The eigenvalues
// are the conjugate ones in reverse order.
template <class Real> void transpose(const TriangularForm<Real>& form) {
    const auto& [t, imaginary, re, im, blocks] = form;
    const std::ptrdiff_t n = t.n;
    transposeFromEnd(t);
    for (std::ptrdiff_t i = 0; i < n; ++i)
        for (std::ptrdiff_t j = 0; j < i; ++j) t(i, j) = -t(i, j);
    std::reverse(imaginary, imaginary + n);
    std::reverse(blocks, blocks + n);
    for (std::ptrdiff_t i = 0; i < n; ++i) imaginary[i] = -imaginary[i];
    for (const Square<Real>& z : {re, im}) reverseRows(z);
}

}  // namespace vmkm::general
