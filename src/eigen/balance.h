#pragma once
#include <cstddef>
#include <limits>
#include <utility>

#include "eigen/exponents.h"
#include "eigen/square.h"

// Balances matrices whose rows and columns have units of their own. Errors are relative to the largest element: where units mix, they hide
// the small eigenvalues. M = P D M' D^-1 P^T has the same ones, whatever the order P and the units D. In M', row and column i are of
// similar size, and the largest come first, for then errors are relative to the size of their rows. What stands alone is at the ends: it
// gets no errors from the rest. D has powers of two, so that nothing is rounded.
namespace vmkm::general {

// Row and column i of M' are row and column rows[i] of M, in a unit of 2^exponents[i].
template <class Real> struct Origins { Real *rows, *exponents; };

template <class Real> class Balancing {
public:
    // `origins` receives n numbers in each list, and `sizes` is room for as many.
    Balancing(Square<Real> m, const Origins<Real>& origins, Real* sizes)
        : m(m), rows(origins.rows), exponents(origins.exponents), sizes(sizes) {}

    // Makes M' of the matrices M in which the mask holds, with elements up to 2. Returns the exponent of their largest ones before M' was
    // divided by it.
    Real run(const Mask<Real>& where, const Real& largest) {
        for (std::ptrdiff_t i = 0; i < m.n; ++i) {
            rows[i] = Real(i);
            exponents[i] = Real{};
        }
        forEach(where, [&](int l) { setApart(l); });
        while (equalise(where)) {}

        const Real least = Real(std::numeric_limits<NumberOf<Real>>::min_exponent);
        Real size = least;
        for (std::ptrdiff_t i = 0; i < m.n; ++i) size = larger(size, choose(isApart(i), exponentOf(m(i, i)), sizes[i]));
        assign(size == least, size, larger(size, exponentOf(largest)));  // no eigenvalue but 0: nothing is small beside the rest

        forEach(where, [&](int l) { sort(l); });
        limitUnits(size, largest);
        for (std::ptrdiff_t i = 0; i < m.n; ++i)
            for (std::ptrdiff_t j = 0; j < m.n; ++j) assign(where, m(i, j), scaled(m(i, j), exponents[j] - exponents[i] - size));
        return size;
    }

private:
    // What stands alone has this exponent at first, or its opposite: beside the rest, its couplings are then next to nothing.
    static constexpr NumberOf<Real> apart = 0x1p22;
    static_assert(apart < -exponentOfZero<Real>, "zero is less than that");
    static_assert(apart - exponentOfZero<Real> < 2 / epsilon<Real>, "sums of these whole numbers are exact");
    Mask<Real> isApart(std::ptrdiff_t i) const { return magnitude(exponents[i]) == Real(apart); }

    void exchange(int l, std::ptrdiff_t a, std::ptrdiff_t b) {
        const auto swap = [l](Real& x, Real& y) { std::swap(numbersOf(l, &x)[0], numbersOf(l, &y)[0]); };
        if (a == b) return;
        for (Real* const list : {rows, exponents, sizes}) swap(list[a], list[b]);
        for (std::ptrdiff_t i = 0; i < m.n; ++i) swap(m(a, i), m(b, i));
        for (std::ptrdiff_t i = 0; i < m.n; ++i) swap(m(i, a), m(i, b));
    }

    // A row that depends on no others goes to the end, and a column that no others depend on to the beginning: their diagonal elements are
    // eigenvalues.
    void setApart(int l) {
        std::ptrdiff_t first = 0, end = m.n;  // what is not set apart
        const auto isAlone = [&](std::ptrdiff_t i, std::ptrdiff_t rowStep, std::ptrdiff_t columnStep) {
            for (std::ptrdiff_t j = first; j < end; ++j)
                if (j != i && numbersOf(l, m.elements)[i * rowStep + j * columnStep] != 0) return false;
            return true;
        };
        for (std::ptrdiff_t i = end; i-- > first;)
            if (isAlone(i, m.n, 1)) {
                exchange(l, i, --end);
                numbersOf(l, exponents)[end] = -apart;
                i = end;
            }
        for (std::ptrdiff_t j = first; j < end; ++j)
            if (isAlone(j, 1, m.n)) {
                exchange(l, j, first);
                numbersOf(l, exponents)[first++] = apart;
                j = first - 1;
            }
    }

    // One step towards rows and columns of similar size. Returns whether any have changed. In the end none do: each change makes
    // the larger of the two sizes smaller, and the other one no larger than that.
    bool equalise(const Mask<Real>& where) {
        Mask<Real> changed{};
        for (std::ptrdiff_t i = 0; i < m.n; ++i) {
            Real row = Real(exponentOfZero<Real>), column = row;
            for (std::ptrdiff_t j = 0; j < m.n; ++j) {
                row = larger(row, exponentOf(m(i, j)) + exponents[j]);
                column = larger(column, exponentOf(m(j, i)) - exponents[j]);
            }
            sizes[i] = row - exponents[i];
            const Real step = choose(where & !isApart(i), half(sizes[i] - (column + exponents[i])), Real{});
            exponents[i] = exponents[i] + step;
            changed = changed | !(step == Real{});
        }
        return any(changed);
    }

    void sort(int l) {
        const auto size = [&](std::ptrdiff_t i) {
            const NumberOf<Real> exponent = numbersOf(l, exponents)[i];
            return magnitude(exponent) == apart ? exponent : numbersOf(l, sizes)[i];
        };
        for (std::ptrdiff_t i = 0; i < m.n; ++i) {
            std::ptrdiff_t largest = i;
            for (std::ptrdiff_t j = i + 1; j < m.n; ++j)
                if (size(largest) < size(j)) largest = j;
            exchange(l, i, largest);
        }
    }

    // Moves units together. Errors of M' are relative to `size`. In the caller's units they grow by the ratio of two units, which must not
    // make them larger than 128 times those of M: noise in place of a zero, as in a matrix that was rotated, would pass for a number in
    // another unit, and spoil the vectors. Only where elements of M' would become larger than `size`, units stay further apart.
    void limitUnits(const Real& size, const Real& largest) {
        Real least{};
        for (std::ptrdiff_t i = 0; i < m.n; ++i) least = smaller(least, choose(isApart(i), Real{}, exponents[i]));
        const Real most = least + (exponentOf(largest) - size) + Real(7);

        // What was set apart may have any unit. It gets one in which its couplings are as large as the rest, if these limits allow it.
        for (std::ptrdiff_t i = 0; i < m.n; ++i)
            assign(exponents[i] < Real(apart), exponents[i], choose(isApart(i), most, smaller(exponents[i], most)));
        while (lowerUnits(size)) {}
        for (std::ptrdiff_t i = m.n; i-- > 0;) {
            Real unit = least;
            for (std::ptrdiff_t j = i + 1; j < m.n; ++j) unit = larger(unit, exponentOf(m(i, j)) + exponents[j] - size);
            assign(exponents[i] == Real(apart), exponents[i], unit);
        }
    }

    // Lowers those in which an element of M' is larger than `size`. Returns whether there are any.
    bool lowerUnits(const Real& size) {
        Mask<Real> changed{};
        for (std::ptrdiff_t j = 0; j < m.n; ++j) {
            Real most = exponents[j];
            for (std::ptrdiff_t i = 0; i < m.n; ++i) most = smaller(most, exponents[i] + size - exponentOf(m(i, j)));
            const Mask<Real> tooHigh = (most < exponents[j]) & (exponents[j] < Real(apart));
            assign(tooHigh, exponents[j], most);
            changed = changed | tooHigh;
        }
        return any(changed);
    }

    const Square<Real> m;
    Real *const rows, *const exponents, *const sizes;
};

}  // namespace vmkm::general
