#pragma once
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <type_traits>

#include "eigen/square.h"

// Balances a matrix whose rows and columns have units of their own. Errors are relative to its largest element: where units mix, they hide
// the small eigenvalues. M = P D M' D^-1 P^T has the same ones, whatever the order P and the units D. In M', row and column i are of
// similar size, and what stands alone is at the ends: it gets no errors from the rest. D has powers of two, so that nothing is rounded.
namespace vmkm::general {

// Of row and column i of M': they are row and column `row` of M, in a unit of 2^exponent.
struct Origin {
    int32_t row, exponent;
};

// The exponent of x, which isn't zero.
template <class T> int exponentOf(T x) {
    using Bits = std::conditional_t<sizeof(T) == 4, uint32_t, uint64_t>;
    constexpr int digits = std::numeric_limits<T>::digits - 1, most = std::numeric_limits<T>::max_exponent;
    const int found = static_cast<int>(std::bit_cast<Bits>(x) >> digits & (2 * most - 1));
    return found > 0 ? found - (most - 1) : std::ilogb(x);
}
// x 2^exponent.
template <class T> T scaled(T x, int exponent) {
    using Bits = std::conditional_t<sizeof(T) == 4, uint32_t, uint64_t>;
    constexpr int digits = std::numeric_limits<T>::digits - 1, most = std::numeric_limits<T>::max_exponent;
    if (exponent <= -most + 1 || exponent >= most) return std::ldexp(x, exponent);
    return x * std::bit_cast<T>(static_cast<Bits>(exponent + most - 1) << digits);
}

template <class T> class Balancing {
public:
    // `origins` is room for n of them.
    Balancing(const Numbers<T>& elements, std::ptrdiff_t n, Origin* origins) : elements(elements), n(n), origins(origins), end(n) {
        for (std::ptrdiff_t i = 0; i < n; ++i) origins[i] = {static_cast<int32_t>(i), 0};
    }

    // Makes M' of M, with elements up to 2, and returns what they have been divided by. Even units it leaves alone, and returns 0.
    T run() {
        const int before = size();
        while (setRowApart()) {}
        while (setColumnApart()) {}
        while (equalise()) {}
        const int after = size();
        if (wereEven(before - after)) return 0;

        shrinkCouplings(after);
        const int unit = std::max(after, std::numeric_limits<T>::min_exponent);  // not 0, which would say that they were even
        for (std::ptrdiff_t i = 0; i < n; ++i)
            for (std::ptrdiff_t j = 0; j < n; ++j) m(i, j) = scaled(m(i, j), origins[j].exponent - origins[i].exponent - unit);
        return std::ldexp(T{1}, unit);
    }

private:
    static constexpr int ofZero = -1'000'000'000;  // its exponent: below all others, whatever the units

    T& m(std::ptrdiff_t i, std::ptrdiff_t j) const { return elements[i * n + j]; }

    // Of an element in its new units. The elements themselves change in the end: on the way, they might overflow.
    int exponent(std::ptrdiff_t i, std::ptrdiff_t j) const {
        return m(i, j) == 0 ? ofZero : exponentOf(m(i, j)) + origins[j].exponent - origins[i].exponent;
    }

    // The exponent of the largest element, but for the couplings of what was set apart.
    int size() const {
        int most = ofZero;
        for (std::ptrdiff_t i = 0; i < n; ++i) most = std::max(most, exponent(i, i));
        for (std::ptrdiff_t i = first; i < end; ++i)
            for (std::ptrdiff_t j = first; j < end; ++j) most = std::max(most, exponent(i, j));
        return most == ofZero ? 0 : most;
    }

    void exchange(std::ptrdiff_t a, std::ptrdiff_t b) {
        if (a == b) return;
        std::swap(origins[a], origins[b]);
        for (std::ptrdiff_t i = 0; i < n; ++i) std::swap(m(a, i), m(b, i));
        for (std::ptrdiff_t i = 0; i < n; ++i) std::swap(m(i, a), m(i, b));
    }

    // Whether row or column i of what is left is zero beside its diagonal element.
    template <class Element> bool areZero(std::ptrdiff_t i, const Element& element) const {
        for (std::ptrdiff_t j = first; j < end; ++j)
            if (j != i && element(j) != 0) return false;
        return true;
    }
    // A row that depends on no others goes to the end, and a column that no others depend on to the beginning: their diagonal elements are
    // eigenvalues. These return whether there was one.
    bool setRowApart() {
        for (std::ptrdiff_t i = end; i-- > first;)
            if (areZero(i, [&](std::ptrdiff_t j) { return m(i, j); })) {
                exchange(i, --end);
                return true;
            }
        return false;
    }
    bool setColumnApart() {
        for (std::ptrdiff_t j = first; j < end; ++j)
            if (areZero(j, [&](std::ptrdiff_t i) { return m(i, j); })) {
                exchange(j, first++);
                return true;
            }
        return false;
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

    // Whether there is next to nothing to gain: then the matrix stays as it is, and results keep their bits. `gain` is the exponent by
    // which the largest element has shrunk.
    bool wereEven(int gain) const {
        const auto [least, most] =
            std::minmax_element(origins, origins + n, [](const Origin& a, const Origin& b) { return a.exponent < b.exponent; });
        const bool allCoupled = first == 0 && end == n;
        return allCoupled && most->exponent - least->exponent < 4 && gain < 3;
    }

    // What was set apart may have any unit. It gets one in which its couplings are no larger than the rest.
    void shrinkCouplings(int size) {
        for (std::ptrdiff_t j = end; j < n; ++j)
            for (std::ptrdiff_t i = 0; i < j; ++i) origins[j].exponent -= std::max(exponent(i, j) - size, 0);
        for (std::ptrdiff_t i = first; i-- > 0;)
            for (std::ptrdiff_t j = i + 1; j < n; ++j) origins[i].exponent += std::max(exponent(i, j) - size, 0);
    }

    Numbers<T> elements;
    std::ptrdiff_t n;
    Origin* origins;
    std::ptrdiff_t first = 0, end;  // what is not set apart
};

}  // namespace vmkm::general
