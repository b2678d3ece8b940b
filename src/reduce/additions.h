#pragma once
#include "arithmetic/steps.h"
#include "reduce/members.h"

// How terms add up, of one member or of a group side by side.
namespace vmkm::reduce {

// Three, four, five and six terms. Which of these a function has is a promise; a new one may take any, say inOrder.
using ShortAdditions = std::array<Additions<20>, 4>;
inline constexpr ShortAdditions inOrder = {"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5"};
inline constexpr ShortAdditions lastTermFirst = {"0+1+2", "3+0+1+2", "4+0+1+2+3", "5+0+1+2+3+4"};
inline constexpr ShortAdditions fromTheEnd = {"1+2+0", "2+3+1+0", "3+4+2+0+1", "4+5+3+0+1+2"};
inline constexpr ShortAdditions pairByPair = {"0+1+2", "(0+1)+(2+3)", "((0+1)+(2+3))+4", "((0+1)+(2+3))+(4+5)"};

// Whether a length is a constant, and such additions are for it.
template <class Length> constexpr bool isShort = false;
template <int n> constexpr bool isShort<Constant<n>> = n <= 6;

// One or two terms are added to +0: their sum is never -0.
template <ShortAdditions additions, class Real, std::size_t length> Real shortSum(const std::array<Real, length>& terms) {
    if constexpr (length == 1) return Real{} + terms[0];
    else if constexpr (length == 2) return Real{} + terms[0] + terms[1];
    else return sum<additions[length - 3]>(terms);
}

// What follows adds terms `begin` to `end` of row i to a sum.

// One after the other.
template <class Members>
auto addInTurn(typename Members::Real sum, const Members& terms, std::ptrdiff_t i, std::ptrdiff_t begin, std::ptrdiff_t end) {
    if constexpr (Members::adjacent && Members::isGroup) {  // blocks of terms load faster
        const auto add = [&]<int n>(Constant<n>) {
            for (const auto& term : terms.template row<n>(i, begin)) sum = sum + term;
            begin += n;
        };
        while (begin + Members::lanes <= end) add(Constant<Members::lanes>{});
        withConstant<1, Members::lanes - 1>(end - begin, add);
    } else {
        for (; begin < end; ++begin) sum = sum + terms.at(i, begin);
    }
    return sum;
}

// Pairs of adjacent values add up, then pairs of their sums, and so on.
template <int count, class Value> Value sumInPairs(const Value* values) {
    if constexpr (count == 1) return *values;
    else return sumInPairs<count / 2>(values) + sumInPairs<count / 2>(values + count / 2);
}

// In steps, as sumIn does; adjacent terms in whole registers, which add up in pairs before their lanes do.
template <Stepping by, class Members>
auto addInSteps(typename Members::Real total, const Members& terms, std::ptrdiff_t i, std::ptrdiff_t begin, std::ptrdiff_t end) {
    if constexpr (by == inTurn) return addInTurn(total, terms, i, begin, end);
    else if constexpr (!Members::adjacent) {
        const auto term = [&](std::ptrdiff_t j) { return terms.at(i, begin + j); };
        return sumIn<typename Members::T, by>(end - begin, term, total);
    } else {
        using Block = typename Members::Block;
        static_assert(by.step == by.partials, "the terms of the first step begin the partial sums");
        constexpr int lanes = Members::lanes, blocks = by.step / lanes;
        const std::ptrdiff_t rest = end - (end - begin) % by.step;
        if (begin < rest) {
            Block partials[blocks];  // if they began with 0, sums of 16 doubles would take 1.3 times as long
            for (int b = 0; b < blocks; ++b) partials[b] = terms.block(i, begin + b * lanes);
            partials[0] = Block::ofLanes(typename Block::InLanes{total}) + partials[0];
            for (begin += by.step; begin < rest; begin += by.step)
                for (int b = 0; b < blocks; ++b) partials[b] = partials[b] + terms.block(i, begin + b * lanes);
            total = sum<additionsOfPartials<typename Members::T, lanes>()>(sumInPairs<blocks>(partials).lanes());
        }
        return addInTurn(total, terms, i, rest, end);
    }
}

}  // namespace vmkm::reduce
