#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/group.h"

// What sums add up. Terms are read as if they were stored: whatever loads elements loads products of elements, too.
namespace vmkm::reduce {

// Where a product is read, of two elements or of as many neighbours as a register holds.
template <class T> struct Product {
    const T *x, *y;

    friend Product operator+(Product place, std::ptrdiff_t j) { return {place.x + j, place.y + j}; }
    friend T load(Product place) { return vmkm::load(place.x) * vmkm::load(place.y); }
    template <class Value> friend Value loadWhole(Product place) {
        return vmkm::loadWhole<Value>(place.x) * vmkm::loadWhole<Value>(place.y);
    }
    friend Vector<float, 4> twoAndTwo(Product a, Product b) { return vmkm::twoAndTwo(a.x, b.x) * vmkm::twoAndTwo(a.y, b.y); }
};

// The terms of an array: member(k).at(i, j) is where term j in row i of member k is read, and term(x, j) is what becomes of x then. A
// vector is a matrix of one row. `groupsPay` says whether they do where elements lie apart.
template <class View> struct Squares {
    using T = std::remove_const_t<typename View::Element>;
    static constexpr bool groupsPay = true;
    View view;

    auto member(std::ptrdiff_t k) const {
        auto member = view.member(k);
        if constexpr (requires { member.base; }) member.base = inOwnRegister(member.base);  // else GCC keeps the address of every element
        return member;
    }
    template <class Real> Real term(const Real& x, int) const { return x * x; }
};
template <class View> struct Diagonals {
    using T = std::remove_const_t<typename View::Element>;
    static constexpr bool groupsPay = false;
    View matrices;

    template <class Matrix> struct Diagonal {
        Matrix matrix;
        const T* at(std::ptrdiff_t, std::ptrdiff_t j) const { return matrix.at(j, j); }
    };
    auto member(std::ptrdiff_t k) const { return Diagonal<decltype(matrices.member(k))>{matrices.member(k)}; }
    template <class Real> Real term(const Real& x, int) const { return x; }
};
template <class X, class Y> struct Products {
    using T = std::remove_const_t<typename X::Element>;
    static constexpr bool groupsPay = false;
    X xs;
    Y ys;

    template <class MemberX, class MemberY> struct Pair {
        MemberX x;
        MemberY y;
        Product<T> at(std::ptrdiff_t i, std::ptrdiff_t j) const { return {x.at(i, j), y.at(i, j)}; }
    };
    auto member(std::ptrdiff_t k) const { return Pair<decltype(xs.member(k)), decltype(ys.member(k))>{xs.member(k), ys.member(k)}; }
    template <class Real> Real term(const Real& product, int) const { return product; }
};
// Products with one vector, which is read once: for all that GCC knows, writing results changes it.
template <class X, int n> struct Multiples {
    using T = std::remove_const_t<typename X::Element>;
    static constexpr bool groupsPay = true;
    X xs;
    std::array<T, n> factors;

    auto member(std::ptrdiff_t k) const { return xs.member(k); }
    template <class Real> Real term(const Real& x, int j) const { return x * forAll<Real>(factors[j]); }
};

// One member, or a group of as many as a register has lanes: then each term is a register with those of all members side by side. So a sum
// is written once, for a type Real (see arithmetic/numbers.h). `gapless` says that the members' elements follow each other without gaps:
// the vectors themselves, or where each element has a pointer, those that one pointer leads to.
template <int count, Elements elements, bool gapless, class Terms> struct Members {
    using T = typename Terms::T;
    using Real = RealOf<T, count>;
    using Register = Vector<T, fullLanes<T>>;
    static constexpr int members = count, lanes = fullLanes<T>;
    static constexpr bool isGroup = count > 1, adjacent = elements == Elements::adjacent;

    Members(const Terms& terms, std::ptrdiff_t first) : terms(terms) {
        for (int m = 0; m < members; ++m) member[m] = terms.member(first + m);
    }
    auto place(int m, std::ptrdiff_t i, std::ptrdiff_t j) const {
        if constexpr (adjacent) return member[m].at(i, 0) + j;
        else return member[m].at(i, j);
    }
    // The n terms of row i from term j on.
    template <int n> std::array<Real, n> row(std::ptrdiff_t i, std::ptrdiff_t j) const {
        std::array<Real, n> row;
        if constexpr (gapless && members > 1 && adjacent) loadColumns(row, place(0, 0, 0));
        else if constexpr (gapless && members > 1)
            for (int c = 0; c < n; ++c) row[c] = loadWhole<Real>(place(0, i, j + c));
        else loadFrom<n, elements>(row.data(), [&](int m, std::ptrdiff_t c) { return place(m, i, j + c); });
        for (int c = 0; c < n; ++c) row[c] = terms.term(row[c], c);
        return row;
    }
    Real at(std::ptrdiff_t i, std::ptrdiff_t j) const { return row<1>(i, j)[0]; }
    // As many neighbours as a register holds, of one member.
    template <class Place> Register neighbours(const Place& place) const { return terms.term(loadWhole<Register>(place), 0); }

private:
    const Terms& terms;
    decltype(terms.member(0)) member[members];

    // Products of three floats take half the time that columnOf would.
    template <std::size_t n, class Place> static void loadColumns(std::array<Real, n>& columns, const Place& first) {
        if constexpr (n == 3 && lanes == 4) {
            const Real a = loadWhole<Real>(first), b = loadWhole<Real>(first + 4), c = loadWhole<Real>(first + 8);
            const Real low = __builtin_shufflevector(a, b, 1, 2, 4, 5), high = __builtin_shufflevector(b, c, 2, 3, 5, 6);
            columns[0] = __builtin_shufflevector(a, high, 0, 3, 4, 6);
            columns[1] = __builtin_shufflevector(low, high, 0, 2, 5, 7);
            columns[2] = __builtin_shufflevector(low, c, 1, 3, 4, 7);
        } else {
            for (std::size_t j = 0; j < n; ++j) columns[j] = columnOf<n>(first, j);
        }
    }
};

}  // namespace vmkm::reduce
