#pragma once
#include "frame/slices.h"
#include "reduce/additions.h"

// One number for each member of an array: what all reductions have in common. An export's file has its terms and its additions.
namespace vmkm::reduce {

template <class T> Work workOn(int64_t elements, Limit limit) {
    return {elements, limit, elements / (64 / int64_t{sizeof(T)}), wholeGroups, /*countsAll=*/true};  // some 64 bytes take a nanosecond
}

// What becomes of a sum.
enum class Result { sum, root };
template <Result result, class Real> Real finished(const Real& sum) {
    if constexpr (result == Result::root) return squareRoot(sum);
    else return sum;
}

// Writes where nothing may be aligned. Results are no addresses: GCC need not read operands' strides again, as it would after a `store`.
template <class Value, class T> void write(T* dst, const Value& value) {
    typedef Value Anywhere __attribute__((aligned(1)));
    *reinterpret_cast<Anywhere*>(dst) = value;
}

// Writes the result of each member, whose sum is sumOf(Members): of groups first, where these pay, then of single members. Groups may be
// `gapless`: see areGapless.
template <Result result, Elements elements, bool gapless, class T, class Terms, class Sum>
void reduceMembers(T* dst, std::ptrdiff_t count, const Terms& terms, const Sum& sumOf) {
    constexpr int lanes = fullLanes<T>;
    std::ptrdiff_t k = 0;
    if constexpr (elements == Elements::adjacent || gapless || Terms::groupsPay)
#pragma GCC unroll 2
        for (; k + lanes <= count; k += lanes) write(dst + k, finished<result>(sumOf(Members<lanes, elements, gapless, Terms>(terms, k))));
#pragma GCC unroll 2
    for (; k < count; ++k) write(dst + k, finished<result>(sumOf(Members<1, elements, gapless, Terms>(terms, k))));
}

// Adjacent vectors of which lengths load faster, by loadColumns, if they are gapless: the others are not compiled twice.
template <class T, int n> constexpr bool columnsOfGapless = sizeof(T) == 4 ? n == 2 || n == 3 : n == 3 || n == 5;

// The steps of vectors with more than six elements. How many partial sums doubles have that lie a stride apart is up to the function.
template <class Operand, class T> constexpr Stepping stepsOf(Elements elements, int partialsOfStrided64f) {
    constexpr bool single = std::is_same_v<T, float>;
    if (elements == Elements::adjacent) return {8, 8};
    if (elements == Elements::strided) return {8, single ? 8 : partialsOfStrided64f};
    if (single && Operand::array) return {4, 4};
    return {8, single ? 8 : 4};
}

// The terms of vectors whose length is known. An overload may make others of them: see dot_product.cpp.
template <int n, class Terms> const Terms& ofLength(const Terms& terms) { return terms; }

// Writes the results of vectors with `length` terms. Three to six of them take additions(inGroup): members in groups of four (two in double
// precision), counted from the array's first, may add up otherwise than those behind the last whole group.
template <Result result, auto additions, Stepping steps, Elements elements, class T, class Terms>
void reduceVectors(T* dst, std::ptrdiff_t count, int32_t length, const Terms& terms) {
    const bool gapless = terms.isGapless(length);
    const auto ofKnown = [&]<int n>(Constant<n>) {
        const auto sumOf = []<class Members>(const Members& members) {
            return shortSum<additions(Members::isGroup)>(members.template row<n>(0, 0));
        };
        if constexpr (elements == Elements::perElement || (elements == Elements::adjacent && columnsOfGapless<T, n>))
            if (gapless) return reduceMembers<result, elements, true>(dst, count, ofLength<n>(terms), sumOf);
        reduceMembers<result, elements, false>(dst, count, ofLength<n>(terms), sumOf);
    };
    if (withConstant<1, 6>(length, ofKnown)) return;

    const auto sumOf = [length]<class Members>(const Members& members) {
        return addInSteps<steps>(typename Members::Real{}, members, 0, 0, length);
    };
    if constexpr (elements == Elements::perElement)
        if (gapless) return reduceMembers<result, elements, true>(dst, count, terms, sumOf);
    reduceMembers<result, elements, false>(dst, count, terms, sumOf);
}

}  // namespace vmkm::reduce
