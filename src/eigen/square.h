#pragma once
#include <algorithm>
#include <cstddef>
#include <type_traits>
#include <utility>

#include "arithmetic/numbers.h"

// The matrices of the general eigenproblem. `Real` is the same number of several matrices, or of one (arithmetic/numbers.h).
namespace vmkm::general {

// A square matrix, row after row.
template <class Real> struct Square {
    static_assert(std::is_constructible_v<Real, int>, "Real is a number or two registers: a single one can't be made from a number");
    Real* elements;
    std::ptrdiff_t n;

    Real* row(std::ptrdiff_t i) const { return elements + i * n; }
    Real& operator()(std::ptrdiff_t i, std::ptrdiff_t j) const { return row(i)[j]; }
};

template <class Real> void makeIdentity(Square<Real> m) {
    std::fill(m.elements, m.row(m.n), Real{});
    for (std::ptrdiff_t i = 0; i < m.n; ++i) m(i, i) = Real(1);
}
template <class Real> void reverseRows(Square<Real> m) {
    for (std::ptrdiff_t i = 0; i < m.n / 2; ++i) std::swap_ranges(m.row(i), m.row(i + 1), m.row(m.n - 1 - i));
}
// The transpose with its rows and columns in reverse order: what is above the diagonal stays there.
template <class Real> void transposeFromEnd(Square<Real> m) {
    for (std::ptrdiff_t i = 0; i < m.n; ++i)
        for (std::ptrdiff_t j = 0; j < m.n - 1 - i; ++j) std::swap(m(i, j), m(m.n - 1 - j, m.n - 1 - i));
}

// Assigns where the mask holds.
template <class M, class Value> void assign(const M& where, Value& x, const Value& value) { x = choose(where, value, x); }

// What a list holds of one matrix among several.
template <class T> struct Numbers {
    T* first;
    std::ptrdiff_t step;

    T& operator[](std::ptrdiff_t i) const { return first[i * step]; }
};
template <class Real> Numbers<NumberOf<Real>> numbersOf(int l, Real* list) {
    return {reinterpret_cast<NumberOf<Real>*>(list) + l, lanesOf<Real>};
}

// Calls use(l) for each matrix l in which a mask holds.
template <class M, class Use> void forEach(const M& mask, const Use& use) {
    const unsigned matrices = membersIn(mask);
    for (int l = 0; matrices >> l != 0; ++l)
        if (matrices >> l & 1) use(l);
}

}  // namespace vmkm::general
