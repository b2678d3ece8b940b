#pragma once
#include "arithmetic/numbers.h"

// Complex numbers, each of one matrix or of several, and their rotations.
namespace vmkm::general {

template <class Real> struct Complex {
    Real re{}, im{};

    friend Complex operator+(const Complex& x, const Complex& y) { return {x.re + y.re, x.im + y.im}; }
    friend Complex operator-(const Complex& x, const Complex& y) { return {x.re - y.re, x.im - y.im}; }
    friend Complex operator*(const Complex& x, const Complex& y) { return {x.re * y.re - x.im * y.im, x.re * y.im + x.im * y.re}; }
    friend Complex operator*(const Complex& x, const Real& y) { return {x.re * y, x.im * y}; }
    friend Complex operator/(const Complex& x, const Complex& y) {
        const Real squares = y.re * y.re + y.im * y.im;
        const Complex product = x * y.conjugate();
        return {product.re / squares, product.im / squares};
    }
    friend Complex choose(const Mask<Real>& where, const Complex& x, const Complex& y) {
        return {vmkm::choose(where, x.re, y.re), vmkm::choose(where, x.im, y.im)};
    }
    Complex conjugate() const { return {re, -im}; }
};

template <class Real> Real size(const Complex<Real>& x) { return magnitude(x.re) + magnitude(x.im); }

// The unitary matrix (cosine, -sine; sine, conjugate cosine). It multiplies a pair of columns from the right.
template <class Real> struct Rotation {
    Complex<Real> cosine;
    Real sine;

    void operator()(Complex<Real>& x, Complex<Real>& y) const {
        const Complex<Real> old = x;
        x = old * cosine + y * sine;
        y = y * cosine.conjugate() - old * sine;
    }
    // What the inverse matrix does to a pair of rows, from the left.
    Rotation inverseForRows() const { return {cosine.conjugate(), sine}; }
};

}  // namespace vmkm::general
