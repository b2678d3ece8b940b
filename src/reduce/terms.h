#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/group.h"

// What sums add up: elements, their squares or products, of one member of an array or of several side by side.
namespace vmkm::reduce {

// Whether the members of a view follow each other without gaps: vectors of `length` elements, or where each element has a pointer, what one
// pointer leads to.
template <class View> bool areGapless(const View& view, int32_t length) {
    constexpr int64_t size = sizeof(typename View::Element);
    if constexpr (requires { view.elements; }) return view.objStride == size;
    else if constexpr (requires { view.base; }) return view.objStride == length * size;
    else return false;
}

// The terms of all members of an array, here squares: member(k).at(i, j) is where x is for term j in row i, and term(x, j) is what is made
// of it. A vector is a matrix of one row. `groupsPay` says whether members side by side do, where elements lie apart.
template <class View> struct Squares {
    using T = std::remove_const_t<typename View::Element>;
    static constexpr bool groupsPay = true;
    View xs;

    bool isGapless(int32_t length) const { return areGapless(xs, length); }
    auto member(std::ptrdiff_t k) const {
        auto member = xs.member(k);
        if constexpr (requires { member.base; }) member.base = inOwnRegister(member.base);  // else GCC keeps the address of every element
        return member;
    }
    template <class Real> Real term(const Real& x, int) const { return x * x; }
};

// All columns of as many vectors as a register has lanes, which follow each other without gaps and begin at `first`.
template <class Real, std::size_t n, class Place> void loadColumns(std::array<Real, n>& columns, const Place& first) {
    if constexpr (n == 3 && lanesOf<Real> == 4) {  // half the time that columnOf would take for products
        const Real a = loadWhole<Real>(first), b = loadWhole<Real>(first + 4), c = loadWhole<Real>(first + 8);
        const Real low = __builtin_shufflevector(a, b, 1, 2, 4, 5), high = __builtin_shufflevector(b, c, 2, 3, 5, 6);
        columns[0] = __builtin_shufflevector(a, high, 0, 3, 4, 6);
        columns[1] = __builtin_shufflevector(low, high, 0, 2, 5, 7);
        columns[2] = __builtin_shufflevector(low, c, 1, 3, 4, 7);
    } else {
        for (std::size_t j = 0; j < n; ++j) columns[j] = columnOf<n>(first, j);
    }
}

// The terms of one member, or of a group of as many as a register has lanes: then a term is a register with those of all members. So a sum
// is written once, for a type Real (see arithmetic/numbers.h). A group may be `gapless`: see above.
template <int count, Elements elements, bool gapless, class Terms> struct Members {
    using T = typename Terms::T;
    using Real = RealOf<T, count>;
    using Register = Vector<T, fullLanes<T>>;
    static constexpr int members = count, lanes = fullLanes<T>;
    static constexpr bool isGroup = count > 1, adjacent = elements == Elements::adjacent;

    Members(const Terms& terms, std::ptrdiff_t first) : terms(terms) {
        for (int m = 0; m < members; ++m) member[m] = terms.member(first + m);
    }

    // The n terms of row i from term j on.
    template <int n> std::array<Real, n> row(std::ptrdiff_t i, std::ptrdiff_t j) const {
        const auto at = [&](int m) { return place(m, i, j); };
        std::array<Real, n> row;
        if constexpr (isGroup && gapless && adjacent) loadColumns(row, at(0));
        else if constexpr (adjacent) loadAdjacent<n, members, T>(row.data(), at);
        else
            for (int c = 0; c < n; ++c) row[c] = loadApart(i, j + c);
        for (int c = 0; c < n; ++c) row[c] = terms.term(row[c], c);
        return row;
    }
    Real at(std::ptrdiff_t i, std::ptrdiff_t j) const { return row<1>(i, j)[0]; }

    // Of adjacent elements, as many terms of one member as a register has lanes, from a place of it on.
    auto place(int m, std::ptrdiff_t i, std::ptrdiff_t j) const {
        if constexpr (adjacent) return member[m].at(i, 0) + j;
        else return member[m].at(i, j);
    }
    template <class Place> Register neighbours(const Place& first) const { return terms.term(loadWhole<Register>(first), 0); }

private:
    const Terms& terms;
    decltype(terms.member(0)) member[members];

    Real loadApart(std::ptrdiff_t i, std::ptrdiff_t j) const {
        if constexpr (gapless) return loadWhole<Real>(place(0, i, j));
        else return loadOfBlock<1, members, T>(0, [&](int m) { return place(m, i, j); });
    }
};

}  // namespace vmkm::reduce
