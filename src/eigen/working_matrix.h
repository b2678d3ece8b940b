#pragma once
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <tuple>

#include "arithmetic/lanes.h"

// What the stages of the general eigenproblem work on: aligned memory of their own.
namespace vmkm::general {

template <class T> constexpr T eps = std::numeric_limits<T>::epsilon();
template <class T> constexpr T tiny = 2 * std::numeric_limits<T>::min();  // a magnitude up to this counts as zero

// Bounds for matrices of order n: elements are not told from zero below the first, nor allowed to grow beyond the second.
template <class T> T smallest(std::ptrdiff_t n) { return static_cast<T>(n) * (tiny<T> / eps<T>); }
template <class T> T largest(std::ptrdiff_t n) { return (1 - eps<T>) / smallest<T>(n); }

// A square matrix of order n, column after column.
template <class T> struct Square {
    T* elements;
    std::ptrdiff_t n;

    T* column(std::ptrdiff_t c) const { return elements + c * n; }
    T& operator()(std::ptrdiff_t r, std::ptrdiff_t c) const { return column(c)[r]; }
};

namespace detail {
template <class Value, class Change, class... T> [[gnu::always_inline]] inline void changeAt(const Change& change, T*... columns) {
    std::tuple<std::conditional_t<true, Value, T>...> values{loadWhole<Value>(columns)...};
    std::apply(change, values);
    const auto keep = [&]<class C>(C* column, const Value& value) {
        if constexpr (!std::is_const_v<C>) std::memcpy(static_cast<void*>(column), &value, sizeof value);
    };
    std::apply([&](const auto&... value) { (keep(columns, value), ...); }, values);
}
}  // namespace detail

// Calls change(a, b ...) with the elements of each row from `first` to `end` - 1, of several rows at a time. Columns of const are read.
template <class Change, class T, class... More>
[[gnu::always_inline]] inline void changeRows(std::ptrdiff_t first, std::ptrdiff_t end, const Change& change, T* column, More*... more) {
    using Number = std::remove_const_t<T>;
    constexpr int lanes = fullLanes<Number>;
    std::ptrdiff_t r = first;
    for (; r + lanes <= end; r += lanes) detail::changeAt<Vector<Number, lanes>>(change, column + r, (more + r)...);
    if constexpr (lanes > 2)
        if (r + 2 <= end) detail::changeAt<Vector<Number, 2>>(change, column + r, (more + r)...), r += 2;
    for (; r < end; ++r) detail::changeAt<Number>(change, column + r, (more + r)...);
}

// Turns (x, y), numbers or vectors of them.
template <class T> struct Rotation {
    T cs, sn;

    template <class Value> [[gnu::always_inline]] void operator()(Value& x, Value& y) const {
        const Value old = x;
        x = old * cs + y * sn, y = cs * y - sn * old;
    }
};

// Makes a matrix larger when all elements are below `least`. Returns what it is now a multiple of.
template <class T> T scaleUp(Square<T> m, T least) {
    T* const end = m.elements + m.n * m.n;
    T largest = 0;
    for (const T* x = m.elements; x != end; ++x) {
        if (std::abs(*x) >= least) return 1;
        largest = std::max(largest, std::abs(*x));
    }
    if (!(largest > 0)) return 1;
    const T unit = std::ldexp(T{1}, std::max(std::ilogb(largest), std::numeric_limits<T>::min_exponent));
    std::for_each(m.elements, end, [&](T& x) { x /= unit; });
    return unit;
}

// sqrt(x^2 + y^2), where the squares may be out of range.
template <class T> [[gnu::always_inline]] inline T hypotenuse(T x, T y) {
    const T large = std::max(std::abs(x), std::abs(y)), small = std::min(std::abs(x), std::abs(y));
    if (!(small >= tiny<T>)) return large;
    const T square = large * large;
    const bool inRange = square >= std::numeric_limits<T>::min() && square <= std::numeric_limits<T>::max();
    const T ratio = inRange ? small * small / square : (small / large) * (small / large);
    return large * static_cast<T>(std::sqrt(double{ratio} + 1));
}

}  // namespace vmkm::general
