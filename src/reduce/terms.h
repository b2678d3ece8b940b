#pragma once
#include "arithmetic/group.h"

// What sums add up. Terms are made of the elements of all members of an array: term(x, j) is term j, made of the x at member(k).at(i, j). A
// vector is a matrix of one row. `groupsPay` says whether members side by side do, where elements lie apart.
namespace vmkm::reduce {

// Whether the members of a view follow each other without gaps: vectors of `length` elements, or where each element has a pointer, what one
// pointer leads to.
template <class View> bool areGapless(const View& view, int32_t length) {
    constexpr int64_t size = sizeof(typename View::Element);
    if constexpr (requires { view.elements; }) return view.objStride == size;
    else if constexpr (requires { view.base; }) return view.objStride == length * size;
    else return false;
}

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

}  // namespace vmkm::reduce
