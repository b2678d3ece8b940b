#pragma once
#include <cstddef>

#include "arithmetic/numbers.h"

namespace vmkm::general {

// A square matrix, row after row. `Real` is the same number of several matrices, or of one (arithmetic/numbers.h).
template <class Real> struct Square {
    Real* elements;
    std::ptrdiff_t n;

    Real* row(std::ptrdiff_t i) const { return elements + i * n; }
    Real& operator()(std::ptrdiff_t i, std::ptrdiff_t j) const { return row(i)[j]; }
};

// Assigns where the mask holds.
template <class Real> void assign(const Mask<Real>& where, Real& x, const Real& value) { x = choose(where, value, x); }

}  // namespace vmkm::general
