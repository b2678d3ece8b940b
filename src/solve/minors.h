#pragma once
#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <ranges>

#include "arithmetic/sums.h"
#include "solve/groups.h"

// Squares of small order in registers, and their minors, the determinants of their parts: each is formed once and serves all larger ones
// that contain it. They are of a value type that is one number, or the same number of several matrices.
namespace vmkm {

// Loops over minors become straight-line code, so that their tables vanish; with sanitizers, that would take minutes to compile.
#ifdef __SANITIZE_ADDRESS__
constexpr int unrolled = 1;
#else
constexpr int unrolled = 64;
#endif

template <class Value, int n> struct SquareOf {  // row by row
    Value all[n * n];

    Value* operator[](int i) { return all + i * n; }
    const Value* operator[](int i) const { return all + i * n; }
};

// Two matrices of an odd number of elements, one behind the other, in half as many loads.
template <int n> [[gnu::always_inline]] inline void loadPairWithoutGaps(const double* first, SquareOf<Vector<double, 2>, n>& a) {
    constexpr int count = n * n;
    Vector<double, 2> pairs[count];
    for (int p = 0; p < count; ++p) pairs[p] = loadWhole<Vector<double, 2>>(first + 2 * p);
    for (int e = 0; e < count; ++e) {
        const Vector<double, 2> one = pairs[e / 2], other = pairs[(count + e) / 2];
        a.all[e] = e % 2 ? __builtin_shufflevector(one, other, 1, 2) : __builtin_shufflevector(one, other, 0, 3);
    }
}

template <int n, class Members> bool isGapless(const Members& members) {
    if constexpr (n > 4 || Members::elements != Elements::adjacent || Members::lanes == 1) return false;
    else return members.rowStride == n * sizeof(typename Members::Element);
}

template <class Value, int n, class Members> [[gnu::always_inline]] inline void loadSquares(SquareOf<Value, n>& a, const Members& from) {
    if constexpr (Members::lanes == 2 && n == 3 && Members::elements == Elements::adjacent)
        if (isGapless<n>(from) && from.bases[1] == from.bases[0] + n * n) [[likely]]
            return loadPairWithoutGaps(from.bases[0], a);
    if (isGapless<n>(from)) [[likely]]
        return loadRow<n * n>(a.all, from, 0);
    for (int i = 0; i < n; ++i) loadRow<n>(a[i], from, i);
}
template <class Value, int n, class Members>
[[gnu::always_inline]] inline void storeSquares(const SquareOf<Value, n>& a, const Members& to) {
    if (isGapless<n>(to)) [[likely]]
        return storeRow<n * n>(a.all, to, 0);
    for (int i = 0; i < n; ++i) storeRow<n>(a[i], to, i);
}

// A set of rows or columns: the number whose bit r stands for row r.
constexpr unsigned only(auto... members) { return (0u | ... | (1u << members)); }

// The minors on some columns and every set of as many rows.
template <class Value, int n, unsigned columns> struct Minors {
    static constexpr int size = std::popcount(columns);
    std::array<Value, 1 << n> on;  // of these, only sets of `size` rows are used
};

// The order in which the terms of an expansion are added and subtracted, "0-1+2", by their places in the minor. It may depend on the rows.
template <std::size_t length> struct Expansion {
    using Text = const char (&)[length];
    Order<length> others, withLastRow, withoutFirstRow;  // the last one of minors that lack only this row

    constexpr Expansion(Text all) : Expansion(all, all) {}
    constexpr Expansion(Text others, Text last) : Expansion(others, last, last) {}
    constexpr Expansion(Text others, Text last, Text notFirst) : others(others), withLastRow(last), withoutFirstRow(notFirst) {}

    constexpr const char* of(unsigned rows, int n) const {
        const unsigned missing = only(n) - 1 - rows;
        return (missing >> (n - 1) ? others : missing == only(0) ? withoutFirstRow : withLastRow).text;
    }
};

template <int n, int size>
constexpr auto setsOfRows = [] {
    constexpr auto all = std::views::iota(0u, only(n));
    constexpr auto isOfSize = [](unsigned rows) { return std::popcount(rows) == size; };
    std::array<unsigned, std::ranges::count_if(all, isOfSize)> result{};
    std::ranges::copy_if(all, result.begin(), isOfSize);
    return result;
}();

template <int first, int second, class Value, int n> [[gnu::always_inline]] inline auto minorsOnColumns(const SquareOf<Value, n>& a) {
    Minors<Value, n, only(first, second)> minors;
    constexpr auto& sets = setsOfRows<n, 2>;
#pragma GCC unroll unrolled
    for (std::size_t s = 0; s < sets.size(); ++s) {
        const int r = std::countr_zero(sets[s]), t = std::bit_width(sets[s]) - 1;
        minors.on[sets[s]] = a[r][first] * a[t][second] - a[r][second] * a[t][first];
    }
    return minors;
}

struct ExpansionTerm {
    int row;
    unsigned otherRows;
    bool negative;
};
template <int n, int size, Expansion expansion>
constexpr auto expansionTerms = [] {
    std::array<std::array<ExpansionTerm, size>, setsOfRows<n, size>.size()> all{};
    for (std::size_t s = 0; s < all.size(); ++s) {
        const unsigned rows = setsOfRows<n, size>[s];
        const char* order = expansion.of(rows, n);
        for (ExpansionTerm& term : all[s]) {
            term.negative = *order == '-';
            if (*order == '-' || *order == '+') ++order;
            int place = *order++ - '0';
            while (!(rows & only(term.row)) || place--) ++term.row;
            term.otherRows = rows & ~only(term.row);
        }
    }
    return all;
}();

// With one more column, along which they are expanded.
template <int column, Expansion expansion, class Value, int n, unsigned columns>
[[gnu::always_inline]] inline auto expanded(const SquareOf<Value, n>& a, const Minors<Value, n, columns>& minors) {
    Minors<Value, n, columns | only(column)> larger;
    constexpr auto& terms = expansionTerms<n, larger.size, expansion>;
#pragma GCC unroll unrolled
    for (std::size_t s = 0; s < terms.size(); ++s) {
        Value sum{};
#pragma GCC unroll unrolled
        for (int t = 0; t < larger.size; ++t) {
            const ExpansionTerm& term = terms[s][t];
            const Value product = a[term.row][column] * minors.on[term.otherRows];
            sum = t == 0 ? (term.negative ? -product : product) : term.negative ? sum - product : sum + product;
        }
        larger.on[setsOfRows<n, larger.size>[s]] = sum;
    }
    return larger;
}

}  // namespace vmkm
