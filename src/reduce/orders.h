#pragma once
#include <array>
#include <cstddef>
#include <type_traits>

#include "arithmetic/steps.h"

// The orders in which a reduction adds up its terms, as types: tables beside the exports choose among them.
namespace vmkm {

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

// Of the others: one after the other, or in steps of so many terms that go to so many partial sums.
struct RunningSum {
    template <class Term> static auto of(std::ptrdiff_t count, const Term& term, decltype(term(0)) total = decltype(term(0)){}) {
        for (std::ptrdiff_t j = 0; j < count; ++j) total = total + term(j);
        return total;
    }
};
template <std::size_t step, std::size_t partials> struct PartialSums {
    template <class Term> static auto of(std::ptrdiff_t count, const Term& term, decltype(term(0)) start = decltype(term(0)){}) {
        return steppedSum<step, partials, partialsOrder<decltype(term(0)), partials>()>(count, term, start);
    }
};

// Of single objects and of arrays with a pointer per element.
template <class Operand, class T>
using OfScattered = std::conditional_t<std::is_same_v<T, double>, PartialSums<8, 4>,
                                       std::conditional_t<Operand::array, PartialSums<4, 4>, PartialSums<8, 8>>>;

// Members in groups of four (two in double precision), counted from the array's first, may add up otherwise than those
// behind the last whole group.
template <class InGroup, class Behind> struct ByPlace {
    template <class Terms> [[gnu::always_inline]] static auto of(const Terms& terms) {
        if constexpr (std::is_arithmetic_v<typename Terms::value_type>) return Behind::of(terms);
        else return InGroup::of(terms);
    }
};

}  // namespace vmkm
