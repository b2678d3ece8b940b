#pragma once
#include "arithmetic/group.h"

// What sums add up: terms that are made of the elements of all members of an array. A vector is a matrix of one row.
//
//   T                   the type of an element
//   member(k).at(i, j)  where the element lies that term j of row i is made of: an address, or what can be loaded from like one
//   term(x, j)          term j of a row, made of element x, of one member or of several side by side
//   inRegister(x, j)    terms of one member from j on, made of a register of elements; j may be left out where it makes no difference
//   toNextRow(member)   makes row 1 of a member its row 0, for sumOfAll: members of views have it (frame/views.h)
//   isGapless(length)   whether members of `length` elements follow each other without gaps
//   groupsPay           whether members side by side are faster even where their elements lie apart
namespace vmkm::reduce {

// Whether the members of a view follow each other without gaps. Where each element has a pointer, that is about what one pointer leads to.
template <class View> bool areGapless(const View& view, std::ptrdiff_t length) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    if constexpr (!requires { view.elemStride; }) return view.objStride == size;
    else if constexpr (requires { view.base; }) return view.objStride == length * size;
    else return false;
}

template <class View> struct Squares {
    using T = std::remove_const_t<typename View::Element>;
    static constexpr bool groupsPay = true;
    View xs;

    bool isGapless(std::ptrdiff_t length) const { return areGapless(xs, length); }
    auto member(std::ptrdiff_t k) const { return xs.member(k); }
    template <class Real> Real term(const Real& x, std::ptrdiff_t) const { return x * x; }
    template <class Register> Register inRegister(const Register& x, std::ptrdiff_t = 0) const { return x * x; }
};

}  // namespace vmkm::reduce
