#pragma once
#include <array>
#include <cstddef>
#include <type_traits>

#include "arithmetic/steps.h"
#include "frame/views.h"

// The orders in which a reduction adds up its terms: tables beside the exports choose among them.
namespace vmkm::reduce {

// Of sums with three, four, five and six terms.
template <Order three, Order four, Order five, Order six> struct ShortSums {
    template <class Value, std::size_t terms> [[gnu::always_inline]] static Value of(const std::array<Value, terms>& term) {
        if constexpr (terms == 3) return sum<three>(term);
        if constexpr (terms == 4) return sum<four>(term);
        if constexpr (terms == 5) return sum<five>(term);
        if constexpr (terms == 6) return sum<six>(term);
    }
};
using InOrder = ShortSums<"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5">;
using LastFirst = ShortSums<"0+1+2", "3+0+1+2", "4+0+1+2+3", "5+0+1+2+3+4">;
using FromTheEnd = ShortSums<"1+2+0", "2+3+1+0", "3+4+2+0+1", "4+5+3+0+1+2">;
using PairByPair = ShortSums<"0+1+2", "(0+1)+(2+3)", "((0+1)+(2+3))+4", "((0+1)+(2+3))+(4+5)">;

// Of other lengths. `four` says whether elements in double precision that lie apart have four partial sums.
template <class Operand, class T> constexpr Stepping stepsOf(Elements elements, bool four) {
    constexpr bool single = std::is_same_v<T, float>;
    if (elements != Elements::scattered) return {8, elements == Elements::strided && !single && four ? 4 : 8};
    if (single && Operand::array) return {4, 4};
    return {8, single ? 8 : 4};
}

// Members in groups of four (two in double precision), counted from the array's first, may add up otherwise than those
// behind the last whole group.
template <class InGroup, class Behind> struct ByPlace {
    template <class Terms> [[gnu::always_inline]] static auto of(const Terms& terms) {
        if constexpr (std::is_arithmetic_v<typename Terms::value_type>) return Behind::of(terms);
        else return InGroup::of(terms);
    }
};

}  // namespace vmkm::reduce
