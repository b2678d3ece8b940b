#pragma once
#include <algorithm>
#include <cstddef>

#include "eigen/balance.h"
#include "eigen/range.h"

// The units in which matrices are solved: their elements are then up to 2, so that no tolerance depends on their size, and nothing
// overflows. Most are divided by the power of two at their largest element, which is exact. Those whose rows and columns have units of
// their own are balanced.
namespace vmkm::general {

// Whether a row or a column is so small beside the largest element that it may have another unit. This spares even matrices the time of
// Balancing, at the price of the three bits that their small eigenvalues may lose. Order 2 is a single Pair (triangular_form.h), whose
// formula gains nothing from other units while all are in its range.
template <class Real> Mask<Real> mayMixUnits(Square<Real> m, const Real& largest) {
    const NumberOf<Real> small = m.n > 2 ? 0x1p-3 : 0x1p-10;
    Real least = largest;  // but for zeros
    for (std::ptrdiff_t i = 0; i < m.n; ++i) {
        Real row{}, column{};
        for (std::ptrdiff_t j = 0; j < m.n; ++j) {
            row = larger(row, magnitude(m(i, j)));
            column = larger(column, magnitude(m(j, i)));
        }
        for (const Real& size : {row, column}) assign((Real{} < size) & (size < least), least, size);
    }
    return least < largest * small;
}

// Whether Balancing may have to sort a matrix into blocks: it isn't upper triangular, and a row depends on another one that does not depend
// on it. Order 2 is solved exactly without.
template <class Real> Mask<Real> mayNeedBlocks(Square<Real> m) {
    Mask<Real> below{}, oneWay{};
    for (std::ptrdiff_t i = m.n > 2 ? 1 : m.n; i < m.n; ++i)
        for (std::ptrdiff_t j = 0; j < i; ++j) {
            const Mask<Real> none = m(i, j) == Real{};
            below = below | !none;
            oneWay = oneWay | !(none == (m(j, i) == Real{}));
        }
    return below & oneWay;
}

// Errors of balanced vectors grow when these get their units back, at most by the ratio of the units. Up to 2^7, one matrix in 1000 has a
// vector that misses its equation by more than 50 epsilons, and none by 300: to check them all would take longer than it is worth.
constexpr int harmlessGrowth = 7;

template <class Real> struct Units {
    std::ptrdiff_t n;
    Mask<Real> finite, mixed, sorted;  // which matrices are, or were
    Mask<Real> apart;                  // where errors of vectors may grow by more than `harmlessGrowth`
    Real ofMatrix, ofValues;           // the units of the largest element and of the eigenvalues
    Origins<Real> origins;

    // Brings vectors back into the units and the order of their origins. Where units were mixed, their largest elements are then near 1.
    // `room` is for a vector.
    void restore(Real* re, Real* im, Real* room) const {
        if (any(mixed)) {
            Real largest = Real(exponentOfZero<Real>);
            for (std::ptrdiff_t i = 0; i < n; ++i)
                largest = larger(largest, exponentOf(larger(magnitude(re[i]), magnitude(im[i]))) + origins.exponents[i]);
            for (Real* const part : {re, im})
                for (std::ptrdiff_t i = 0; i < n; ++i) assign(mixed, part[i], scaled(part[i], origins.exponents[i] - largest));
        }
        if (!any(sorted)) return;
        for (Real* const part : {re, im}) {
            std::copy_n(part, n, room);
            forEach(sorted, [&](int l) {
                for (std::ptrdiff_t i = 0; i < n; ++i)
                    numbersOf(l, part)[static_cast<std::ptrdiff_t>(numbersOf(l, origins.rows)[i])] = numbersOf(l, room)[i];
            });
        }
    }
};

// Changes the units of m, and says to which. A matrix that is not finite becomes 0, to be solved at once. The other arguments are those of
// Balancing.
template <class Real> Units<Real> changeUnits(Square<Real> m, const Origins<Real>& origins, Real* blocks, Real* room) {
    Range<Real> range;
    for (const Real* x = m.elements; x != m.row(m.n); ++x) range.include(*x);
    const Mask<Real> mixed = range.finite & mayMixUnits(m, range.largest);
    Balancing<Real> balancing(m, origins, blocks, room);
    forEach(mixed | (range.finite & mayNeedBlocks(m)), [&](int l) { balancing.sortIntoBlocks(l); });
    const Real size = any(mixed) ? balancing.changeUnits(mixed, range.largest) : Real{};
    Mask<Real> sorted{};
    Real highest = origins.exponents[0], lowest = highest;
    for (std::ptrdiff_t i = 0; i < m.n; ++i) {
        sorted = sorted | !(origins.rows[i] == Real(i));
        highest = larger(highest, origins.exponents[i]);
        lowest = smaller(lowest, origins.exponents[i]);
    }
    const Real gain = exponentOf(range.largest) - size;  // by how much smaller elements are, and their errors
    const Mask<Real> apart = mixed & (gain + Real(harmlessGrowth) < highest - lowest);

    const Real unit = powerOfTwo(range.largest), factor = choose(mixed, Real(1), Real(1) / unit);
    for (Real* x = m.elements; x != m.row(m.n); ++x) *x = choose(range.finite, *x * factor, Real{});
    return {m.n, range.finite, mixed, sorted, apart, unit, choose(mixed, powerOfTwoTo(size), unit), origins};
}

}  // namespace vmkm::general
