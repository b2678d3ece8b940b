#pragma once
#include "arithmetic/steps.h"
#include "reduce/terms.h"

// How terms add up. Each function serves one member, or a group of members side by side.
namespace vmkm::reduce {

// Three, four, five and six terms.
using ShortAdditions = std::array<Additions<20>, 4>;
inline constexpr ShortAdditions inOrder = {"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5"};
inline constexpr ShortAdditions lastFirst = {"0+1+2", "3+0+1+2", "4+0+1+2+3", "5+0+1+2+3+4"};
inline constexpr ShortAdditions fromTheEnd = {"1+2+0", "2+3+1+0", "3+4+2+0+1", "4+5+3+0+1+2"};
inline constexpr ShortAdditions pairByPair = {"0+1+2", "(0+1)+(2+3)", "((0+1)+(2+3))+4", "((0+1)+(2+3))+(4+5)"};

template <ShortAdditions orders, class Real, std::size_t length> Real shortSum(const std::array<Real, length>& terms) {
    if constexpr (length == 1) return Real{} + terms[0];
    else if constexpr (length == 2) return Real{} + terms[0] + terms[1];
    else return sum<orders[length - 3]>(terms);
}

// What follows adds terms `begin` to `end` of row i to a sum, or to partial sums.

// One after the other.
template <class Terms>
auto addInTurn(typename Terms::Real sum, const Terms& terms, std::ptrdiff_t i, std::ptrdiff_t begin, std::ptrdiff_t end) {
    std::ptrdiff_t j = begin;
    const auto add = [&]<int n>(Constant<n>) {
        for (const auto& term : terms.template row<n>(i, j)) sum = sum + term;
        j += n;
    };
    constexpr int block = Terms::adjacent ? Terms::members : 1;  // loads best
    while (j + block <= end) add(Constant<block>{});
    while (block > 1 && j < end) add(Constant<1>{});
    return sum;
}

// As many partial sums as a register has lanes. With one member, they are lanes of one.
template <class Terms>
using Partials = std::conditional_t<Terms::members == 1, typename Terms::Register, std::array<typename Terms::Real, Terms::lanes>>;

// Puts partial sums that are side by side into a register of each member, or back.
template <class Terms> auto* turned(Partials<Terms>& partial) {
    if constexpr (Terms::members == 1) return &partial;
    else {
        transpose(partial.data());
        return partial.data();
    }
}

// Neighbours add up, then their sums, and so on.
template <int count, class Value> Value sumInPairs(const Value* values) {
    if constexpr (count == 1) return *values;
    else return sumInPairs<count / 2>(values) + sumInPairs<count / 2>(values + count / 2);
}

// In whole steps, as the terms lie in memory: lane l of a member's registers is partial sum l. Several registers add up in pairs.
template <Stepping by, class Terms>
auto addSteps(Partials<Terms> partial, const Terms& terms, std::ptrdiff_t i, std::ptrdiff_t begin, std::ptrdiff_t end) {
    constexpr int members = Terms::members, lanes = Terms::lanes, registers = by.partials / lanes;
    auto* const own = turned<Terms>(partial);
    typename Terms::Register sums[members][registers] = {};
    for (int m = 0; m < members; ++m) sums[m][0] = own[m];
    for (std::ptrdiff_t j = begin; j < end; j += by.step)
        for (int r = 0; r < by.step / lanes; ++r)
            for (int m = 0; m < members; ++m) sums[m][r % registers] += terms.ofMember(m, i, j + r * lanes);
    for (int m = 0; m < members; ++m) own[m] = sumInPairs<registers>(sums[m]);
    turned<Terms>(partial);
    return partial;
}

// In steps; what is left after whole ones follows in turn.
template <Stepping by, class Terms>
auto addInSteps(typename Terms::Real total, const Terms& terms, std::ptrdiff_t i, std::ptrdiff_t begin, std::ptrdiff_t end) {
    if constexpr (by == inTurn) return addInTurn(total, terms, i, begin, end);
    else if constexpr (Terms::adjacent || Terms::members == 1) {
        constexpr Additions across = additionsOfPartials<float, Terms::lanes>();
        const std::ptrdiff_t rest = end - (end - begin) % by.step;
        if (rest > begin) total = sum<across>(addSteps<by>(Partials<Terms>{total}, terms, i, begin, rest));
        return addInTurn(total, terms, i, rest, end);
    } else return sumFrom<by>(total, end - begin, [&](std::ptrdiff_t j) { return terms.at(i, begin + j); });
}

}  // namespace vmkm::reduce
