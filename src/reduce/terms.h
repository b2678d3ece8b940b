#pragma once
#include <tuple>

#include "arithmetic/constants.h"
#include "arithmetic/group.h"

// The terms of sums. A sum is written once, for a type Real (see arithmetic/numbers.h): that of one member of the array, or those of as
// many members as a register has lanes, side by side.
namespace vmkm::reduce {

// An operand that is the same for all members. Where its length is known a copy takes its place: for all that GCC knows, writing results
// changes the original.
template <class View> struct ForAll : View {
    auto operator[](int) const { return View::member(0); }
    ForAll from(std::ptrdiff_t) const { return *this; }
};
template <class T, int length> struct Copy {
    T elements[length];

    Matrix<const T> operator[](int) const { return {elements, 0, sizeof(T)}; }
};
template <int length, class View> const View& known(const View& operand) { return operand; }
template <int length, class View> auto known(const ForAll<View>& operand) {
    Copy<std::remove_const_t<typename View::Element>, length> copy;
    for (int j = 0; j < length; ++j) copy.elements[j] = load(operand[0].at(0, j));
    return copy;
}
template <class Operand> constexpr bool sameForAll = false;
template <class View> constexpr bool sameForAll<ForAll<View>> = true;
template <class T, int length> constexpr bool sameForAll<Copy<T, length>> = true;

// Whether whole registers can be filled with elements of several members: vectors of `length` elements follow one another without gaps, or
// each element has a pointer to it and to those of the next members.
template <class T> bool isPacked(int32_t length, const StandardView<const T>& x) { return x.objStride == length * int64_t{sizeof(T)}; }
template <class T> bool isPacked(int32_t, const PerObjectView<const T>&) { return false; }
template <class T> bool isPacked(int32_t, const PerElementView<const T>& x) { return x.objStride == sizeof(T); }
template <class View> bool isPacked(int32_t, const ForAll<View>&) { return true; }

// An operand as the members from `first` on see it: [m] is the matrix of member m. A vector is a matrix of one row.
template <Elements elements, int members, class Operand> decltype(auto) ofMembers(const Operand& operand, std::ptrdiff_t first) {
    if constexpr (sameForAll<Operand>) return (operand);  // no copy
    else return groupView<elements>(operand, first, groupOf<members>(members));
}

// `makeTerm` makes a term of an element of each operand.
template <class T, int count, Elements elements, bool packed, class MakeTerm, class... Operands> struct Terms {
    static constexpr int members = count, lanes = fullLanes<T>;
    static constexpr bool adjacent = elements == Elements::adjacent;
    using Real = RealOf<T, members>;
    using Register = Vector<T, lanes>;
    MakeTerm makeTerm;
    std::tuple<Operands...> operands;

    // Term j of row i.
    Real at(std::ptrdiff_t i, std::ptrdiff_t j) const {
        return made([&]<class Operand>(const Operand& operand) {
            if constexpr (packed && !adjacent && members > 1 && !sameForAll<Operand>) return loadWhole<Real>(place(operand[0], i, j));
            else return loadOfBlock<1, members, T>(0, [&](int m) { return place(operand[m], i, j); });
        });
    }
    // The n terms from there on.
    template <int n> std::array<Real, n> row(std::ptrdiff_t i, std::ptrdiff_t j) const {
        std::array<Real, n> terms;
        if constexpr (!adjacent)
            for (int c = 0; c < n; ++c) terms[c] = at(i, j + c);
        else if constexpr (packed && members == 4 && (n == 2 || n == 3)) fillPacked<n>(terms.data());
        else fill<n>(terms.data(), i, j);
        return terms;
    }
    // As many terms of member m alone as a register has lanes.
    Register ofMember(int m, std::ptrdiff_t i, std::ptrdiff_t j) const {
        return made([&](const auto& operand) {
            if constexpr (adjacent) return loadWhole<Register>(place(operand[m], i, j));
            else return loadOfBlock<1, lanes, T>(0, [&](int l) { return place(operand[m], i, j + l); });
        });
    }

private:
    template <class Load> auto made(const Load& load) const {
        return std::apply([&](const auto&... operand) { return makeTerm(load(operand)...); }, operands);
    }
    template <class Matrix> static auto place(const Matrix& matrix, std::ptrdiff_t i, std::ptrdiff_t j) {
        if constexpr (adjacent) return matrix.at(i, 0) + j;
        else return matrix.at(i, j);
    }
    // Terms are made where the elements lie in memory, a block of columns at a time, and then put side by side: once, not for each operand.
    template <int n> void fill(Real* terms, std::ptrdiff_t i, std::ptrdiff_t j) const {
        constexpr int columns = blockOf<members>(n);
        for (int r = 0; r < columns; ++r)
            terms[r] = made(
                [&](const auto& operand) { return loadOfBlock<columns, members, T>(r, [&](int m) { return place(operand[m], i, j); }); });
        partBlock<columns>(terms);
        if constexpr (n > columns) fill<n - columns>(terms + columns, i, j + columns);
    }
    // The same of packed vectors of two or three floats: takes half the time.
    template <int n> void fillPacked(Real* terms) const {
        for (int r = 0; r < n; ++r)
            terms[r] = made([&]<class Operand>(const Operand& operand) {
                const T* start = place(operand[0], 0, 0);
                if constexpr (!sameForAll<Operand>) return loadWhole<Real>(start + r * lanes);
                else return loadOfBlock<1, lanes, T>(0, [&](int l) { return start + (r * lanes + l) % n; });
            });
        if constexpr (n == 2) return partBlock<2>(terms);
        const Real low = __builtin_shufflevector(terms[0], terms[1], 1, 2, 4, 5);
        const Real high = __builtin_shufflevector(terms[1], terms[2], 2, 3, 5, 6);
        terms[0] = __builtin_shufflevector(terms[0], high, 0, 3, 4, 6);
        terms[1] = __builtin_shufflevector(low, high, 0, 2, 5, 7);
        terms[2] = __builtin_shufflevector(low, terms[2], 1, 3, 4, 7);
    }
};

}  // namespace vmkm::reduce
