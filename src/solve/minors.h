#pragma once
#include <array>
#include <bit>
#include <utility>

#include "arithmetic/sums.h"

// Minors of a small matrix, the determinants of its parts: each is formed once and serves all larger ones that contain it.
// Everything is straight-line code over a value type that is one number, or the same number of several matrices.
namespace vmkm {

template <class Value, int n> struct Elements {
    Value of[n][n];

    Value* operator[](int i) { return of[i]; }
    const Value* operator[](int i) const { return of[i]; }
};

// Calls use.template operator()<i>() for i = 0 ... n - 1.
template <int n, class Use> [[gnu::always_inline]] inline void forEach(const Use& use) {
    [&]<int... i>(std::integer_sequence<int, i...>) __attribute__((always_inline)) { (use.template operator()<i>(), ...); }
    (std::make_integer_sequence<int, n>{});
}

// A set of rows or columns: the number whose bit r stands for row r.
constexpr unsigned only(auto... members) { return (0u | ... | (1u << members)); }

// The minors on some columns and every set of as many rows.
template <class Value, int n, unsigned columns> struct Minors {
    static constexpr int size = std::popcount(columns);
    std::array<Value, 1 << n> on;  // of these, only sets of `size` rows are used
};

// In which order the terms of an expansion are added: by their place in the minor, and perhaps by the rows on which it stands.
template <std::size_t length> struct Expansion {
    Order<length> others, withLastRow, withoutFirstRow, withoutThirdRow;  // the two last ones of minors that lack only one row
    using Text = const char (&)[length];

    constexpr Expansion(Text all) : Expansion(all, all) {}
    constexpr Expansion(Text others, Text last) : Expansion(others, last, last) {}
    constexpr Expansion(Text others, Text last, Text notFirst) : Expansion(others, last, notFirst, last) {}
    constexpr Expansion(Text others, Text last, Text notFirst, Text notThird)
        : others(others), withLastRow(last), withoutFirstRow(notFirst), withoutThirdRow(notThird) {}

    constexpr const Order<length>& of(unsigned rows, int n) const {
        const unsigned missing = only(n) - 1 - rows;
        return missing >> (n - 1) ? others : missing == only(0) ? withoutFirstRow : missing == only(2) ? withoutThirdRow : withLastRow;
    }
};

// Calls use.template operator()<rows>() for every set of `size` of n rows.
template <int n, int size, class Use> [[gnu::always_inline]] inline void forRows(const Use& use) {
    forEach<1 << n>([&]<int set>() __attribute__((always_inline)) {
        if constexpr (std::popcount(unsigned{set}) == size) use.template operator()<unsigned{set}>();
    });
}

template <int first, int second, class Value, int n> [[gnu::always_inline]] inline auto minorsOnColumns(const Elements<Value, n>& a) {
    Minors<Value, n, only(first, second)> minors;
    forRows<n, 2>([&]<unsigned rows>() __attribute__((always_inline)) {
        constexpr int r = std::countr_zero(rows), s = std::bit_width(rows) - 1;
        minors.on[rows] = a[r][first] * a[s][second] - a[r][second] * a[s][first];
    });
    return minors;
}

// With one more column, along which they are expanded.
template <int column, Expansion expansion, class Value, int n, unsigned columns>
[[gnu::always_inline]] inline auto expanded(const Elements<Value, n>& a, const Minors<Value, n, columns>& minors) {
    Minors<Value, n, columns | only(column)> larger;
    forRows<n, larger.size>([&]<unsigned rows>() __attribute__((always_inline)) {
        std::array<Value, larger.size> terms;
        for (int r = 0, place = 0; r < n; ++r)
            if (rows & only(r)) terms[place++] = a[r][column] * minors.on[rows & ~only(r)];
        larger.on[rows] = sum<expansion.of(rows, n)>(terms);
    });
    return larger;
}

}  // namespace vmkm
