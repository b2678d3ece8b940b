#pragma once
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>

#include "eigen/square.h"

// Balances a matrix whose rows and columns have units of their own. Errors are relative to its largest element: where units mix, they hide
// the small eigenvalues. M = P D M' D^-1 P^T has the same ones, whatever the order P and the units D. In M', row and column i are of
// similar size, and what stands alone is at the ends: it gets no errors from the rest. D has powers of two, so that nothing is rounded.
namespace vmkm::general {

// A matrix that may stand beside others, with its elements `step` apart.
template <class T> struct Alone {
    T* elements;
    std::ptrdiff_t n, step;

    T& operator()(std::ptrdiff_t i, std::ptrdiff_t j) const { return elements[(i * n + j) * step]; }
};

// Row and column i of M' are these of M, in a unit of 2^exponent.
struct Origin {
    int32_t row, exponent;
};

template <class T> class Balancing {
public:
    Balancing(const Alone<T>& matrix, Origin* origins) : m(matrix), origins(origins), end(matrix.n) {
        for (std::ptrdiff_t i = 0; i < m.n; ++i) origins[i] = {static_cast<int32_t>(i), 0};
    }

    // Makes M' of M, with elements up to 2, and returns what they have been divided by. Even units it leaves alone, and returns 0.
    T run() {
        const int before = size();
        setApart();
        while (equalise()) {}
        const int after = size();
        if (areEven(before - after)) return 0;

        shrinkCouplings(after);
        const int unit = std::max(after, std::numeric_limits<T>::min_exponent);  // its reciprocal is a normal number, too
        for (std::ptrdiff_t i = 0; i < m.n; ++i)
            for (std::ptrdiff_t j = 0; j < m.n; ++j) m(i, j) = std::ldexp(m(i, j), origins[j].exponent - origins[i].exponent - unit);
        return std::ldexp(T{1}, unit);
    }

private:
    static constexpr int ofZero = -1'000'000'000;  // its exponent: below all others, whatever the units

    // Of an element in its new units. The elements themselves change in the end: on the way, they might overflow.
    int exponent(std::ptrdiff_t i, std::ptrdiff_t j) const {
        return m(i, j) == 0 ? ofZero : std::ilogb(m(i, j)) + origins[j].exponent - origins[i].exponent;
    }

    // The exponent of the largest element, but for the couplings of what was set apart.
    int size() const {
        int most = ofZero;
        for (std::ptrdiff_t i = 0; i < m.n; ++i) most = std::max(most, exponent(i, i));
        for (std::ptrdiff_t i = first; i < end; ++i)
            for (std::ptrdiff_t j = first; j < end; ++j) most = std::max(most, exponent(i, j));
        return most == ofZero ? 0 : most;
    }

    void exchange(std::ptrdiff_t a, std::ptrdiff_t b) {
        if (a == b) return;
        std::swap(origins[a], origins[b]);
        for (std::ptrdiff_t i = 0; i < m.n; ++i) std::swap(m(a, i), m(b, i));
        for (std::ptrdiff_t i = 0; i < m.n; ++i) std::swap(m(i, a), m(i, b));
    }

    template <class Element> bool standsAlone(const Element& couplingTo) const {
        for (std::ptrdiff_t i = first; i < end; ++i)
            if (couplingTo(i) != 0) return false;
        return true;
    }
    // Rows that depend on no others go to the end, one after the other, and columns that no others depend on to the beginning. Their
    // diagonal elements are eigenvalues.
    void setApart() {
        for (std::ptrdiff_t i = end; i-- > 0;)
            if (standsAlone([&](std::ptrdiff_t j) { return i == j ? 0 : m(i, j); })) {
                exchange(i, --end);
                i = end;  // begin again
            }
        for (std::ptrdiff_t j = 0; j < end; ++j)
            if (standsAlone([&](std::ptrdiff_t i) { return i == j ? 0 : m(i, j); })) {
                exchange(j, first);
                j = first++;  // begin again
            }
    }

    // One step towards rows and columns of similar size. Returns whether any have changed.
    bool equalise() {
        bool changed = false;
        for (std::ptrdiff_t i = first; i < end; ++i) {
            int row = ofZero, column = ofZero;
            for (std::ptrdiff_t j = first; j < end; ++j) {
                row = std::max(row, exponent(i, j));
                column = std::max(column, exponent(j, i));
            }
            const int half = (row - column) / 2;
            origins[i].exponent += half;
            changed = changed || half != 0;
        }
        return changed;
    }

    // Whether there is next to nothing to gain: then results keep their bits. `gain` is by how much the largest element has shrunk.
    bool areEven(int gain) const {
        const auto [least, most] =
            std::minmax_element(origins, origins + m.n, [](const Origin& a, const Origin& b) { return a.exponent < b.exponent; });
        const bool allCoupled = first == 0 && end == m.n;
        return allCoupled && most->exponent - least->exponent < 4 && gain < 3;
    }

    // What was set apart may have any unit: one in which its couplings are no larger than the rest.
    void shrinkCouplings(int size) {
        for (std::ptrdiff_t j = end; j < m.n; ++j)
            for (std::ptrdiff_t i = 0; i < j; ++i) origins[j].exponent -= std::max(exponent(i, j) - size, 0);
        for (std::ptrdiff_t i = first; i-- > 0;)
            for (std::ptrdiff_t j = i + 1; j < m.n; ++j) origins[i].exponent += std::max(exponent(i, j) - size, 0);
    }

    Alone<T> m;
    Origin* origins;
    std::ptrdiff_t first = 0, end;  // what is not set apart
};

// The size of the elements of several matrices, or of one.
template <class Real> struct Extent {
    Real largest{}, least = std::numeric_limits<NumberOf<Real>>::max();  // element, and row or column
    Mask<Real> finite = Real{} == Real{};

    explicit Extent(Square<Real> m) {
        for (std::ptrdiff_t i = 0; i < m.n; ++i) {
            Real row{}, column{};
            for (std::ptrdiff_t j = 0; j < m.n; ++j) {
                const Real x = magnitude(m(i, j));
                finite = finite & (x < Real(std::numeric_limits<NumberOf<Real>>::infinity()));
                row = larger(row, x);
                column = larger(column, magnitude(m(j, i)));
            }
            largest = larger(largest, row);
            for (const Real& size : {row, column}) least = choose((Real{} < size) & (size < least), size, least);
        }
    }

    // Where units may mix. Two rows have a formula of their own, which gains nothing from other units while all are in its range.
    Mask<Real> mayMix(std::ptrdiff_t n) const { return finite & (least < largest * NumberOf<Real>(n > 2 ? 0x1p-3 : 0x1p-10)); }
};

}  // namespace vmkm::general
