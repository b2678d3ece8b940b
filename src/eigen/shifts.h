#pragma once
#include <type_traits>

#include "eigen/working_matrix.h"

// The two shifts of a sweep, and where it starts.
namespace vmkm::general {

// What the shifts are computed from: the matrix's elements, or these rounded to float. Functions differ in it, and with it in the path
// that their iterations take. Rounded ones don't exist for elements beyond the range of float: the iteration then fails.
enum class ShiftsFrom { elements, floats };

template <class T, ShiftsFrom from> class Shifts {
    using Number = std::conditional_t<from == ShiftsFrom::floats, float, T>;
    static constexpr bool rounded = from == ShiftsFrom::floats;
    using Test = std::conditional_t<rounded, Number, double>;

    // The shifts' sum is first + second, their product first * second - rest.
    Number first, second, rest;

    static Number round(T x) { return static_cast<Number>(x); }
    static T quotient(T x, T y) { return rounded ? x * (1 / y) : x / y; }

    // Of the product (H - first shift)(H - second shift) from row m on, divided by the element below the first.
    template <class Precision> void firstColumn(Square<T> h, std::ptrdiff_t m, T* v) const {
        const auto at = [&](int i, int j) { return static_cast<Precision>(h(m + i, m + j)); };
        const Precision fromSecond = second - at(0, 0), fromFirst = first - at(0, 0);
        v[0] = (fromSecond * fromFirst - rest) / at(1, 0) + at(0, 1);
        v[1] = ((at(1, 1) - at(0, 0)) - fromSecond) - fromFirst;
        v[2] = h(m + 2, m + 1);
    }

public:
    // Of the 2x2 block that ends at `last`. Exceptional ones get an iteration out of a cycle.
    Shifts(Square<T> h, std::ptrdiff_t last, bool exceptional) {
        if (exceptional) {
            const T size = std::abs(round(h(last, last - 1))) + std::abs(round(h(last - 1, last - 2)));
            first = second = round(T{0.75} * size + h(last, last));
            rest = round((T{-0.4375} * size) * size);
            return;
        }
        first = round(h(last - 1, last - 1)), second = round(h(last, last)), rest = round(h(last, last - 1) * h(last - 1, last));
        const Number half = (first - second) * Number{0.5}, discriminant = half * half + rest;
        if (!(discriminant > (rounded ? tiny<Number> : 0))) return;
        // They are real: take the one closer to the last element twice.
        const T root = std::sqrt(discriminant), mean = (second + first) * Number{0.5};
        const T larger = first >= -second ? T{mean} + T{root} : T{mean} - T{root};
        first = second = round(std::abs(first) > std::abs(second) ? quotient(second * first - rest, larger) : larger);
        rest = 0;
    }

    // The row from `top` on where the sweep can start, and the vector of its first reflection.
    std::ptrdiff_t start(Square<T> h, std::ptrdiff_t top, std::ptrdiff_t last, T* v) const {
        for (std::ptrdiff_t m = last - 2;; --m) {
            if (std::abs(round(h(m + 1, m))) > tiny<Number>) firstColumn<Number>(h, m, v);
            else firstColumn<T>(h, m, v);  // nothing would be left to divide by
            const auto exactSize = static_cast<T>(double{std::abs(v[0])} + double{std::abs(v[1])} + double{std::abs(v[2])});
            const T size = round(exactSize) > tiny<Number> ? round(exactSize) : exactSize;
            if (size > 0)
                for (int i = 0; i < 3; ++i) v[i] = quotient(v[i], size);
            if (m == top) return m;

            const Number v0 = std::abs(round(v[0])), v1 = std::abs(round(v[1])), v2 = std::abs(round(v[2]));
            const Test before = Test{std::abs(round(h(m, m - 1)))} * (Test{v1} + Test{v2});
            const auto diagonal = static_cast<Number>(Test{std::abs(round(h(m, m)))} + Test{std::abs(round(h(m + 1, m + 1)))} +
                                                      Test{std::abs(round(h(m - 1, m - 1)))});
            if (before <= eps<T> * (diagonal * v0)) return m;
        }
    }
};

}  // namespace vmkm::general
