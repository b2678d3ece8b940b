#pragma once
#include <cmath>
#include <limits>

#include "eigen/balance.h"
#include "eigen/range.h"

// The units in which matrices are solved: their elements are then up to 2, so that no tolerance depends on their size, and nothing
// overflows. Most are divided by the power of two at their largest element, which is exact. Those whose rows and columns have units of
// their own are balanced.
namespace vmkm::general {

// Whether a row or a column is so small beside the largest element that it may have another unit. Order 2 is a single Block
// (triangular_form.h), whose formula gains nothing from other units while all are in its range.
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

template <class Real> class Units {
    using T = NumberOf<Real>;

public:
    // Changes the units of m. A matrix that is not finite becomes 0, to be solved at once. `origins` is room for n of each matrix.
    Units(Square<Real> m, Origin* origins) : n(m.n), origins(origins) {
        Range<Real> range;
        for (const Real* x = m.elements; x != m.row(n); ++x) range.include(*x);
        finite = range.finite;

        Real ofBalanced{};
        forEach(finite & mayMixUnits(m, range.largest),
                [&](int l) { numbersOf(l, &ofBalanced)[0] = Balancing<T>(numbersOf(l, m.elements), n, origins + l * n).run(); });
        balanced = Real{} < ofBalanced;
        ofValues = choose(balanced, ofBalanced, powerOfTwo(range.largest));
        const Real factor = choose(balanced, Real(1), Real(1) / ofValues);
        for (Real* x = m.elements; x != m.row(n); ++x) *x = choose(finite, *x * factor, Real{});
    }

    // From now on, vectors are those of the transposes.
    void transpose() {
        forEach(balanced, [&](int l) {
            for (std::ptrdiff_t i = 0; i < n; ++i) origins[l * n + i].exponent *= -1;
        });
    }

    // Brings the vectors of balanced matrices back into the units and the order of their origins. Their largest elements are then near 1.
    // `room` is for a vector.
    void restore(Real* re, Real* im, Real* room) const {
        forEach(balanced, [&](int l) {
            const Origin* const origin = origins + l * n;
            int largest = std::numeric_limits<int>::min();  // exponent
            for (std::ptrdiff_t i = 0; i < n; ++i) {
                const T size = larger(magnitude(numbersOf(l, re)[i]), magnitude(numbersOf(l, im)[i]));
                if (size > 0) largest = std::max(largest, exponentOf(size) + origin[i].exponent);
            }
            for (Real* const part : {re, im}) {
                const Numbers<T> numbers = numbersOf(l, part), restored = numbersOf(l, room);
                for (std::ptrdiff_t i = 0; i < n; ++i) restored[origin[i].row] = scaled(numbers[i], origin[i].exponent - largest);
                for (std::ptrdiff_t i = 0; i < n; ++i) numbers[i] = restored[i];
            }
        });
    }

    Mask<Real> finite, balanced;  // which matrices are
    Real ofValues;                // the unit of the eigenvalues

private:
    std::ptrdiff_t n;
    Origin* origins;  // one matrix after the other
};

}  // namespace vmkm::general
