#pragma once
#include <limits>

#include "arithmetic/numbers.h"

namespace vmkm {

// The largest magnitude among the elements of a matrix, or of several, and whether all are finite.
template <class Real> struct Range {
    Real largest{};
    Mask<Real> finite = Real{} == Real{};

    void include(const Real& x) {
        const Real size = magnitude(x);
        largest = larger(size, largest);
        finite = finite & (size < forAll<Real>(std::numeric_limits<NumberOf<Real>>::infinity()));
    }
};

}  // namespace vmkm
