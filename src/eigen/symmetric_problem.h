#pragma once
#include <cstddef>
#include <type_traits>

#include "arithmetic/numbers.h"
#include "frame/views.h"

// What the steps of the symmetric eigenproblem work on. They are written for a type Real: one matrix, or several side by side. The largest
// element is from 1 to 2, so that nothing overflows, and what is far below epsilon is nothing.
namespace vmkm::symmetric {

// One matrix may lie anywhere, several are in aligned memory.
template <class Real> using Element = std::conditional_t<lanesOf<Real> == 1, Anywhere<Real>, Real>;

// A square matrix without gaps. The inner loops go along its rows, where one matrix fills vectors too.
template <class Real> struct Square {
    Element<Real>* base;
    std::ptrdiff_t order;

    Element<Real>* row(std::ptrdiff_t i) const { return base + i * order; }
    Element<Real>& operator()(std::ptrdiff_t i, std::ptrdiff_t j) const { return row(i)[j]; }
};

// At the end, value j is at values[j], and its vector is row places[j] of the matrix. Until then, `places` is room for a row.
template <class Real> struct Problem {
    static_assert(std::is_constructible_v<Real, int>, "Real is a number or two registers: a single one can't be made from a number");
    Square<Real> matrix;
    Real *values, *couplings, *places;  // a coupling lies between the values j and j + 1
};

}  // namespace vmkm::symmetric
