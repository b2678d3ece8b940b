#pragma once
#include "arithmetic/steps.h"
#include "reduce/terms.h"

// How terms add up, of one member or of a group side by side.
namespace vmkm::reduce {

// Three, four, five and six terms.
using ShortAdditions = std::array<Additions<20>, 4>;
inline constexpr ShortAdditions inOrder = {"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5"};
inline constexpr ShortAdditions lastFirst = {"0+1+2", "3+0+1+2", "4+0+1+2+3", "5+0+1+2+3+4"};
inline constexpr ShortAdditions fromTheEnd = {"1+2+0", "2+3+1+0", "3+4+2+0+1", "4+5+3+0+1+2"};
inline constexpr ShortAdditions pairByPair = {"0+1+2", "(0+1)+(2+3)", "((0+1)+(2+3))+4", "((0+1)+(2+3))+(4+5)"};

template <ShortAdditions additions, class Real, std::size_t length> Real shortSum(const std::array<Real, length>& terms) {
    if constexpr (length == 1) return Real{} + terms[0];
    else if constexpr (length == 2) return Real{} + terms[0] + terms[1];
    else return sum<additions[length - 3]>(terms);
}

// What follows adds terms `begin` to `end` of row i to a sum, or to partial sums.

// One after the other.
template <class Members>
auto addInTurn(typename Members::Real sum, const Members& terms, std::ptrdiff_t i, std::ptrdiff_t begin, std::ptrdiff_t end) {
    if constexpr (Members::adjacent && Members::members > 1) {
        const auto add = [&]<int n>(Constant<n>) {
            for (const auto& term : terms.template row<n>(i, begin)) sum = sum + term;
            begin += n;
        };
        while (begin + Members::lanes <= end) add(Constant<Members::lanes>{});
        withConstant<1, Members::lanes - 1>(end - begin, add);
    } else {
#pragma GCC unroll 4
        for (; begin < end; ++begin) sum = sum + terms.at(i, begin);
    }
    return sum;
}

// As many partial sums as a register has lanes. Those of one member are the lanes of a register, where its elements are adjacent.
template <class Members>
using Partials = std::conditional_t<Members::members == 1 && Members::adjacent, typename Members::Register,
                                    std::array<typename Members::Real, Members::lanes>>;

// Gives each member of a group a register with its own partial sums, or takes them back.
template <class Members> auto* exchanged(Partials<Members>& partial) {
    if constexpr (Members::members == 1) return &partial;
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

// Whole steps of adjacent terms, as they lie in memory: lane l of a member's registers is partial sum l. Several registers add up in pairs.
template <Stepping by, class Members>
auto addSteps(Partials<Members> partial, const Members& terms, std::ptrdiff_t i, std::ptrdiff_t begin, std::ptrdiff_t end) {
    using Register = typename Members::Register;
    constexpr int lanes = Members::lanes, registers = by.partials / lanes;
    constexpr int together = std::min(Members::members, 8 / registers);  // as many members as leave registers for their terms
    Register* const own = exchanged<Members>(partial);
    forEachConstant<Members::members / together>([&](auto t) {
        constexpr int first = t * together;
        Register sums[together][registers] = {};
        decltype(terms.place(0, i, begin)) start[together];
        for (int m = 0; m < together; ++m) {
            sums[m][0] = own[first + m];
            start[m] = terms.place(first + m, i, begin);
        }
        for (std::ptrdiff_t j = 0; j < end - begin; j += by.step)
            for (int r = 0; r < by.step / lanes; ++r)
                for (int m = 0; m < together; ++m) sums[m][r % registers] += terms.neighbours(start[m] + j + r * lanes);
        for (int m = 0; m < together; ++m) own[first + m] = sumInPairs<registers>(sums[m]);
    });
    exchanged<Members>(partial);
    return partial;
}

// In steps; what is left after whole ones follows in turn.
template <Stepping by, class Members>
auto addInSteps(typename Members::Real total, const Members& terms, std::ptrdiff_t i, std::ptrdiff_t begin, std::ptrdiff_t end) {
    if constexpr (by == inTurn) return addInTurn(total, terms, i, begin, end);
    else if constexpr (Members::adjacent) {
        constexpr Additions across = additionsOfPartials<float, Members::lanes>();
        const std::ptrdiff_t rest = end - (end - begin) % by.step;
        if (rest > begin) total = sum<across>(addSteps<by>(Partials<Members>{total}, terms, i, begin, rest));
        return addInTurn(total, terms, i, rest, end);
    } else
        return sumIn<typename Members::T, by>(
            end - begin, [&](std::ptrdiff_t j) { return terms.at(i, begin + j); }, total);
}

}  // namespace vmkm::reduce
