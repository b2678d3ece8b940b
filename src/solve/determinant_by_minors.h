#pragma once
#include "solve/minors.h"

// Determinants of orders 1 to 6, as sums of products.
namespace vmkm {

// Of order 4, elements that are a stride apart have additions of their own.
constexpr bool haveOwnAdditions(int order, Elements elements) { return order == 4 && elements == Elements::strided; }

// Of orders 3 to 6, by minors on the first two columns, then on the first three, and so on. `a` is the transpose: its columns are the rows
// of the matrix. The texts say in which order terms are added.
template <bool ownAdditions, class Real, int n> Real determinantOfColumns(const SquareOf<Real, n>& a) {
    static_assert(!ownAdditions || n == 4);
    constexpr unsigned allRows = only(n) - 1;
    const auto on01 = minorsOnColumns<0, 1>(a);
    if constexpr (n == 3) {
        return expanded<2, Expansion("2-1+0")>(a, on01).on[allRows];
    } else if constexpr (n == 4) {
        constexpr auto additions = ownAdditions ? Expansion("2-1+0", "2-1+0", "0-1+2") : Expansion("0-1+2", "0-1+2");
        const auto on012 = expanded<2, additions>(a, on01);
        return expanded<3, Expansion("1-0-2+3")>(a, on012).on[allRows];
    } else {
        static_assert(n == 5 || n == 6, "larger orders add up like a Shape");
        const auto on012 = expanded<2, Expansion("0-1+2", "2+0-1")>(a, on01);
        const auto on0123 = expanded<3, Expansion("1-0-2+3", "3-0+1-2")>(a, on012);
        if constexpr (n == 5) return expanded<4, Expansion("0-3-1+2+4")>(a, on0123).on[allRows];
        else return expanded<5, Expansion("-0-4+1-2+3+5")>(a, expanded<4, Expansion("0-1+2-3+4", "4+0-1+2-3")>(a, on0123)).on[allRows];
    }
}
// A 0 is positive for this order and the next one, as for those that are eliminated.
template <bool, class Real> Real determinantOfColumns(const SquareOf<Real, 1>& a) { return a[0][0] + forAll<Real>(0); }
// With a pivot: so the determinant is not 0 unless the matrix is singular.
template <bool, class Real> Real determinantOfColumns(const SquareOf<Real, 2>& columns) {
    const auto exchanged = magnitude(columns[0][1]) > magnitude(columns[0][0]);
    const auto row = [&](int i, int j) { return choose(exchanged, columns[j][1 - i], columns[j][i]); };
    const Real pivot = row(0, 0);
    const Real multiple = choose(pivot == Real{}, row(1, 0), row(1, 0) / pivot);
    const Real last = row(1, 1) - row(0, 1) * multiple;
    return choose(exchanged, -last, last) * pivot + forAll<Real>(0);
}

// Computed in numbers of the type Real.
template <class Real, bool ownAdditions, class Element, int n> Real determinantOf(const SquareOf<Element, n>& a) {
    return determinantOfColumns<ownAdditions>(transposed<Real>(a));
}

}  // namespace vmkm
