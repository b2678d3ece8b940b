#pragma once
#include "arithmetic/numbers.h"

// The symmetric eigenproblem of order 2.
namespace vmkm::symmetric {

// From the elements a, b and c of the upper triangle, of which the largest is from 1 to 2. The value of larger magnitude comes first: it is
// promised for this order only. `vectorRows` are the rows of the matrix whose columns are the vectors, or null. Sums with zero give no
// negative zeros.
template <class Real> void closedForm(const Real& a, const Real& b, const Real& c, Real* values, Real (*vectorRows)[2]) {
    const Real zero = {}, one = forAll<Real>(1), rounding = forAll<Real>(2 * epsilon<Real>);
    const Real trace = a + c, difference = a - c, twice = b + b;
    const Real distance = squareRoot(difference * difference + twice * twice);  // of the values
    // What is left of the trace of a stress without its mean is rounding.
    const auto negative = trace < -rounding, rising = difference < zero;
    const Real first = choose(negative, trace - distance, trace + distance) * 0.5f;
    const Real second = zero + (a * c - b * b) / choose(first == zero, one, first);
    const Real most = choose(first * second < zero, zero - first, first);  // rounding must not exchange them
    values[0] = first;
    values[1] = choose(magnitude(second) > magnitude(first), most, second);
    if (!vectorRows) return;

    // (p, q) is (sum, -twice) at length 1, or its opposite.
    const Real sum = choose(rising, difference - distance, difference + distance);
    const auto flat = magnitude(sum) > magnitude(twice);
    const Real divisor = choose(flat, sum, twice), tangent = (zero - choose(flat, twice, sum)) / choose(divisor == zero, one, divisor);
    const Real x = one / squareRoot(tangent * tangent + one), y = zero + tangent * x;
    const Real p = choose(flat, x, y), q = choose(flat, y, x);
    // The signs are promised, too: programs compare vectors with stored ones.
    const auto ofFirst = negative == rising;  // whether (sum, twice) is the direction of the first vector
    vectorRows[0][0] = choose(ofFirst, zero - p, q);
    vectorRows[0][1] = choose(ofFirst, zero - q, zero - p);
    vectorRows[1][0] = choose(ofFirst, q, p);
    vectorRows[1][1] = choose(ofFirst, zero - p, q);
}

}  // namespace vmkm::symmetric
