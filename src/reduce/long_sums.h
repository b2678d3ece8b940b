#pragma once
#include "reduce/orders.h"
#include "reduce/terms.h"

// Sums over runs of adjacent elements of any length. Whole steps are added up within each member's registers, of which a lane is a partial
// sum. Those of a group are then turned to stand side by side, where the rest of the runs follows.
namespace vmkm::reduce {

template <int n, class Value> [[gnu::always_inline]] inline Value sumOfNeighbours(const Value* values) {
    if constexpr (n == 1) return *values;
    else return sumOfNeighbours<n / 2>(values) + sumOfNeighbours<n / 2>(values + n / 2);
}

// The partial sums of each member over whole steps, which end `end` bytes behind its start: each of all members side by side. Terms go to
// `partials` registers in turn, in steps of `step` registers; neighbours add up in the end.
template <int step, int partials, class Terms>
[[gnu::always_inline]] inline auto sumsOfSteps(const Terms& terms, std::ptrdiff_t end) {
    using Register = typename Terms::Register;
    constexpr std::ptrdiff_t size = sizeof(Register);
    constexpr int members = Terms::group, together = std::min(members, 8 / partials);  // as many as registers hold the sums of
    Register sums[members];
    forEachConstant<members / together>([&]<int t>(Constant<t>) __attribute__((always_inline)) {
        Register partial[together * partials];
        const auto addStep = [&]<bool begins>(std::ptrdiff_t at) __attribute__((always_inline)) {
            forEachConstant<step * together>([&]<int i>(Constant<i>) __attribute__((always_inline)) {
                constexpr int r = i / together, m = i % together, p = m * partials + r % partials;
                const Register term = terms.ofMember(t * together + m, at + r * size);
                if constexpr (begins && r < partials) partial[p] = term;
                else partial[p] = partial[p] + term;
            });
        };
        addStep.template operator()<true>(0);
        for (std::ptrdiff_t at = step * size; at < end; at += step * size) addStep.template operator()<false>(at);
        for (int m = 0; m < together; ++m) sums[t * together + m] = sumOfNeighbours<partials>(partial + m * partials);
    });
    std::array<typename Terms::value_type, Terms::lanes> result;
    if constexpr (members > 1) transpose(sums), std::copy_n(sums, members, result.begin());
    else std::memcpy(&result, sums, sizeof result);
    return result;
}

// Adds the `count` terms from `offset` on, one after the other.
template <class Terms, class Count>
[[gnu::always_inline]] inline auto addInTurn(typename Terms::value_type sum, const Terms& terms, std::ptrdiff_t offset, Count count) {
    if constexpr (!requires { Count::value; }) {
        for (std::ptrdiff_t j = 0; j < count; ++j) sum = sum + terms.template row<1>(offset + j * terms.size)[0];
    } else if constexpr (Count::value > 0) {
        const auto row = terms.template row<Count::value>(offset);
        for (int j = 0; j < Count::value; ++j) sum = sum + row[j];
    }
    return sum;
}

// The same as sumIn<T, by> of each member, of `whole` terms in steps and of `rest` others.
template <Stepping by, class Terms, class Rest>
[[gnu::always_inline]] inline auto sumInSteps(const Terms& terms, std::ptrdiff_t whole, Rest rest) {
    constexpr int lanes = Terms::lanes;
    typename Terms::value_type total{};
    if (whole)  // +0 as if the partial sums began there
        total = total + sum<partialsOrder<float, lanes>()>(sumsOfSteps<by.step / lanes, by.partials / lanes>(terms, whole * terms.size));
    return addInTurn(total, terms, whole * terms.size, rest);
}

// The same as ContinuedSums of each member.
template <class Terms, class Rest>
[[gnu::always_inline]] inline auto continuedSum(const Terms& terms, std::ptrdiff_t whole, Rest rest) {
    if (!whole) return addInTurn(typename Terms::value_type{}, terms, 0, rest);
    auto partial = sumsOfSteps<2, 1>(terms, whole * terms.size);
    partial[0] = addInTurn(partial[0], terms, whole * terms.size, rest);
    return sum<partialsOrder<float, Terms::lanes>()>(partial);
}

// The same as WideSum of each member.
template <class Terms, class Rest>
[[gnu::always_inline]] inline auto wideSum(const Terms& terms, std::ptrdiff_t whole, std::ptrdiff_t count, Rest rest) {
    constexpr int lanes = Terms::lanes;
    constexpr Order order = partialsOrder<float, lanes>();
    typename Terms::value_type total{};
    std::ptrdiff_t next = whole;
    if (whole) {
        total = sum<order>(sumsOfSteps<8, 8>(terms, whole * terms.size));
        if (next + lanes <= count) {
            std::array<typename Terms::value_type, lanes> partial{total};
            for (; next + lanes <= count; next += lanes) {
                const auto row = terms.template row<lanes>(next * terms.size);
                for (int l = 0; l < lanes; ++l) partial[l] = partial[l] + row[l];
            }
            total = sum<order>(partial);
        }
    }
    for (; next + lanes <= count; next += lanes) total = addInTurn(total, terms, next * terms.size, Constant<lanes>{});
    return addInTurn(total, terms, next * terms.size, rest);
}

}  // namespace vmkm::reduce
