#pragma once
#include <array>
#include <bit>
#include <cstddef>

#include "arithmetic/additions.h"
#include "solve/rows.h"

// The minors of squares of small order, the determinants of their parts: each is formed once and serves all larger ones that contain it.
namespace vmkm {

template <class Real, class Element, int n> SquareOf<Real, n> transposed(const SquareOf<Element, n>& a) {
    SquareOf<Real, n> result;
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) result[j][i] = a[i][j];
    return result;
}

// Whether squares are read and written like one long row each: small ones of floats whose rows are gapless. Determinants of order 3
// take 1.4 times as long row by row.
template <int n, class Members> bool areLongRows(const Members& members) {
    constexpr bool pays = n <= 3 && Members::lanes == 4 && Members::elements == Elements::adjacent;
    if constexpr (pays) return members.rowStride == n * sizeof(typename Members::Element);
    else return false;
}

// Calls use(transposes) if these are squares of floats that lie column by column, and returns whether they are. The rows of their
// transposes are read and written in whole registers: determinants and inverses of order 3 take 1.4 times as long element by element.
template <class T, class Use> bool withTransposes(const GroupView<T, 4, Elements::strided>& members, const Use& use) {
    if (members.rowStride != sizeof(T)) return false;
    use(GroupView<T, 4, Elements::adjacent>{members.bases, members.elemStride, members.rowStride});
    return true;
}
template <class Others, class Use> bool withTransposes(const Others&, const Use&) { return false; }

template <class Real, int n, class Members> void loadSquares(SquareOf<Real, n>& a, const Members& from) {
    // Two of order 3 that follow each other, in half as many loads: determinants of doubles take 1.4 times as long without.
    if constexpr (n == 3 && Members::lanes == 2 && Members::elements == Elements::adjacent)
        if (from.rowStride == n * sizeof(double) && from.bases[1] == from.bases[0] + n * n)
            return forEachConstant<n * n>([&](int e) { a.all[e] = columnOf<n * n>(from.bases[0], e); });
    const auto loadTransposes = [&](const auto& transposes) {
        SquareOf<Real, n> columns;
        loadSquares(columns, transposes);
        a = transposed<Real>(columns);
    };
    if (withTransposes(from, loadTransposes)) return;
    if (areLongRows<n>(from)) return loadRow<n * n>(a.all, from, 0);
    for (int i = 0; i < n; ++i) loadRow<n>(a[i], from, i);
}
template <class Real, int n, class Members> void storeSquares(const SquareOf<Real, n>& a, const Members& to) {
    if (withTransposes(to, [&](const auto& transposes) { storeSquares(transposed<Real>(a), transposes); })) return;
    if (areLongRows<n>(to)) return storeRow<n * n>(a.all, to, 0);
    for (int i = 0; i < n; ++i) storeRow<n>(a[i], to, i);
}

// A set of rows or columns: the number whose bit r stands for row r.
constexpr unsigned only(auto... members) { return (0u | ... | (1u << members)); }

// The minors on some columns and every set of as many rows.
template <class Real, int n, unsigned columns> struct Minors {
    static constexpr int size = std::popcount(columns);
    std::array<Real, 1 << n> on;  // of these, only sets of `size` rows are used
};

// The order in which the terms of an expansion are added, "0-1+2", by their places in the minor. It may be another one for minors that have
// the last row of the matrix, and for the one that lacks only the first row.
template <std::size_t length> struct Expansion {
    using Text = const char (&)[length];
    Additions<length> withoutLastRow, withLastRow, withoutFirstRow;

    constexpr Expansion(Text all) : Expansion(all, all) {}
    constexpr Expansion(Text others, Text withLast) : Expansion(others, withLast, withLast) {}
    constexpr Expansion(Text others, Text withLast, Text withoutFirst)
        : withoutLastRow(others), withLastRow(withLast), withoutFirstRow(withoutFirst) {}

    constexpr Additions<length> of(unsigned rows, int n) const {
        if (!(rows & only(n - 1))) return withoutLastRow;
        return rows == only(n) - 1 - only(0) ? withoutFirstRow : withLastRow;
    }
};

// Calls use(rows) for every set of `size` rows, which is a constant: so no loop is left, nor a table.
template <int n, int size, class Use> void forEachSet(const Use& use) {
    forEachConstant<1 << n>([&](auto rows) {
        if constexpr (std::popcount(unsigned{rows}) == size) use(rows);
    });
}

template <int first, int second, class Real, int n> auto minorsOnColumns(const SquareOf<Real, n>& a) {
    Minors<Real, n, only(first, second)> minors;
    forEachSet<n, 2>([&](auto rows) {
        constexpr int r = std::countr_zero(unsigned{rows}), t = std::bit_width(unsigned{rows}) - 1;
        minors.on[rows] = a[r][first] * a[t][second] - a[r][second] * a[t][first];
    });
    return minors;
}

// The terms of the expansion of the minor on these rows, by their places in it.
template <int column, unsigned rows, class Real, int n, unsigned columns> struct ExpansionTerms {
    const SquareOf<Real, n>& a;
    const Minors<Real, n, columns>& minors;

    Real operator[](std::size_t place) const {
        constexpr auto row = [] {
            std::array<int, n> result{};
            for (int r = 0, next = 0; r < n; ++r)
                if (rows & only(r)) result[next++] = r;
            return result;
        }();
        return a[row[place]][column] * minors.on[rows & ~only(row[place])];
    }
};

// With one more column, along which they are expanded.
template <int column, Expansion expansion, class Real, int n, unsigned columns>
auto expanded(const SquareOf<Real, n>& a, const Minors<Real, n, columns>& minors) {
    Minors<Real, n, columns | only(column)> larger;
    forEachSet<n, larger.size>([&](auto rows) {
        larger.on[rows] = sum<expansion.of(rows, n)>(ExpansionTerms<column, unsigned{rows}, Real, n, columns>{a, minors});
    });
    return larger;
}

}  // namespace vmkm
