#pragma once
#include "arithmetic/group.h"

// What sums add up: terms that are made of the elements of all members of an array. A vector is a matrix of one row.
//
//   T                   the type of an element
//   member(k).at(i, j)  where the element lies that term j of row i is made of: an address, or what loads as from one (see Product)
//   term(x, j)          term j of a row, made of element x, of one member or of several side by side
//   inRegister(x, j)    terms of one member from j on, made of a register of elements; j may be left out where it makes no difference
//   toNextRow(member)   makes row 1 of a member its row 0, for sumOfAll: members of views have it (frame/views.h)
//   follow(distance)    whether each member begins so many elements behind the one before
//   groupsPay           whether members side by side are faster even where their elements lie apart
namespace vmkm::reduce {

// The same of a view. Where each element has a pointer, that is about what one pointer leads to.
template <class View> bool membersFollow(const View& view, std::ptrdiff_t distance) {
    if constexpr (requires { view.objStride; }) return view.objStride == distance * std::ptrdiff_t{sizeof(typename View::Element)};
    else return false;  // each has a pointer of its own
}

template <class View> struct Squared {
    using T = std::remove_const_t<typename View::Element>;
    static constexpr bool groupsPay = true;
    View xs;

    bool follow(std::ptrdiff_t distance) const { return membersFollow(xs, distance); }
    auto member(std::ptrdiff_t k) const { return xs.member(k); }
    template <class Real> Real term(const Real& x, std::ptrdiff_t) const { return x * x; }
    template <class Register> Register inRegister(const Register& x, std::ptrdiff_t = 0) const { return x * x; }
};

}  // namespace vmkm::reduce
