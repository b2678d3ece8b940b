#pragma once
#include <type_traits>

#include "arithmetic/steps.h"
#include "frame/road.h"
#include "reduce/terms.h"

// One number for each member of an array: what all reductions have in common. An export's file has its orders of additions. `vectors.h`, or
// frobnorm.cpp for matrices, finds the one for the call's length. `terms.h` forms the terms, of one member or side by side of several;
// `runs.h` and `squares.h` add them up; the loops below write the results.
namespace vmkm::reduce {

template <class T> Work workOn(int64_t elements, Limit limit) {
    return {elements, limit, elements / (64 / int64_t{sizeof(T)}), wholeGroups, /*countsAll=*/true};  // some 64 bytes take a nanosecond
}

// What becomes of a sum, or of several members' sums side by side.
struct Plain {
    template <class Value> static Value of(Value sum) { return sum; }
};
struct Root {
    template <class Value> static Value of(Value sum) { return squareRoot(sum); }
};

// Writes results where nothing may be aligned. They are no pointers: GCC need not read tables again after them.
template <class Value, class T> [[gnu::always_inline]] inline void write(T* dst, const Value& value) {
    typedef Value Anywhere __attribute__((aligned(1)));
    *reinterpret_cast<Anywhere*>(dst) = value;
}

// Writes each member's result: `sumsOfGroup(k)` are the sums of the group of members from k on, `sumOfOne(k)` is that of member k.
// `quick` ones may be so little work that the loop itself takes time.
template <class Finish, bool quick = true, class T, class Group, class One>
[[gnu::always_inline]] inline void reduceInGroups(T* dst, std::ptrdiff_t count, const Group& sumsOfGroup, const One& sumOfOne) {
    constexpr int lanes = fullLanes<T>;
    std::ptrdiff_t k = 0;
    if constexpr (quick && std::is_same_v<Finish, Plain>) {
#pragma GCC unroll 2
        for (; k + lanes <= count; k += lanes) write(dst + k, Finish::of(sumsOfGroup(k)));
    }
    for (; k + lanes <= count; k += lanes) write(dst + k, Finish::of(sumsOfGroup(k)));
    for (; k < count; ++k) write(dst + k, Finish::of(sumOfOne(k)));
}
// The same with sums that are formed one at a time: only the roots are taken together.
template <class Finish, class T, class Sum>
[[gnu::always_inline]] inline void reduceOneByOne(T* dst, std::ptrdiff_t count, const Sum& sum) {
    const auto ofGroup = [&](std::ptrdiff_t k) __attribute__((always_inline)) {
        if constexpr (fullLanes<T> == 4) return Vector<T, 4>{sum(k), sum(k + 1), sum(k + 2), sum(k + 3)};
        else return Vector<T, 2>{sum(k), sum(k + 1)};
    };
    if constexpr (std::is_same_v<Finish, Root>) reduceInGroups<Finish>(dst, count, ofGroup, sum);
    else
        for (std::ptrdiff_t k = 0; k < count; ++k) write(dst + k, Finish::of(sum(k)));
}

// The orders in which sums add up their terms: tables beside the exports choose among them.

// Of sums with three, four, five and six terms. Fewer are added to +0.
template <Order three, Order four, Order five, Order six> struct ShortSums {
    template <class Value, std::size_t terms> [[gnu::always_inline]] static Value of(const std::array<Value, terms>& term) {
        if constexpr (terms < 3) return terms == 1 ? Value{} + term[0] : Value{} + term[0] + term[terms - 1];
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
