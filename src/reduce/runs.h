#pragma once
#include "reduce/groups.h"
#include "reduce/orders.h"
#include "reduce/reduce.h"

// Sums over runs of elements of any length: a vector, a matrix whose rows follow each other without a gap, else row by row.
// Whole steps of adjacent elements are added up within each member's registers, of which a lane is a partial sum. Those of a group are then
// turned to stand side by side, where the rest of the runs follows. Only single members have several runs.
namespace vmkm::reduce {

template <int n, class Value> [[gnu::always_inline]] inline Value sumOfNeighbours(const Value* values) {
    if constexpr (n == 1) return *values;
    else return sumOfNeighbours<n / 2>(values) + sumOfNeighbours<n / 2>(values + n / 2);
}

// The partial sums of each member over whole steps, which end `end` bytes behind its start: each of all members side by side. Terms go to
// `partials` registers in turn, in steps of `step` registers; neighbours add up in the end. The first sum goes on from `start`, +0 in
// groups.
template <int step, int partials, class Terms>
[[gnu::always_inline]] inline auto sumsOfSteps(const Terms& terms, std::ptrdiff_t end, typename Terms::value_type start) {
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
        if constexpr (members == 1) partial[0] = Register{start} + partial[0];
        for (std::ptrdiff_t at = step * size; at < end; at += step * size) addStep.template operator()<false>(at);
        for (int m = 0; m < together; ++m) sums[t * together + m] = sumOfNeighbours<partials>(partial + m * partials);
    });
    std::array<typename Terms::value_type, Terms::lanes> result;
    if constexpr (members > 1) transpose(sums);
    std::memcpy(&result, sums, sizeof result);
    if constexpr (members > 1) result[0] = start + result[0];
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

// What follows are the orders of additions of runs of `length` terms. `rest` is what whole steps leave, a constant in groups.

// The same as sumIn<T, by> of each member.
template <Stepping by, class Terms, class Rest>
[[gnu::always_inline]] inline auto sumInSteps(const Terms& terms, std::ptrdiff_t length, Rest rest) {
    constexpr int lanes = Terms::lanes;
    const std::ptrdiff_t whole = (length - rest) * terms.size;
    typename Terms::value_type total{};
    if (whole) total = sum<partialsOrder<float, lanes>()>(sumsOfSteps<by.step / lanes, by.partials / lanes>(terms, whole, total));
    return addInTurn(total, terms, whole, rest);
}

// The rest goes to the first partial sum.
template <class Terms, class Rest> [[gnu::always_inline]] inline auto continuedSum(const Terms& terms, std::ptrdiff_t length, Rest rest) {
    const std::ptrdiff_t whole = (length - rest) * terms.size;
    const typename Terms::value_type start{};
    if (!whole) return addInTurn(start, terms, 0, rest);
    auto partial = sumsOfSteps<2, 1>(terms, whole, start);
    partial[0] = addInTurn(partial[0], terms, whole, rest);
    return sum<partialsOrder<float, Terms::lanes>()>(partial);
}

// Eight registers of partial sums, then one for what is left; fewer terms than fill the eight are added one by one.
template <class Terms, class Rest>
[[gnu::always_inline]] inline auto wideSum(const Terms& terms, std::ptrdiff_t length, Rest rest,
                                           typename Terms::value_type total = typename Terms::value_type{}) {
    constexpr int lanes = Terms::lanes;
    constexpr std::ptrdiff_t part = lanes * terms.size;
    const std::ptrdiff_t wide = length / (8 * lanes) * 8 * part, end = (length - rest) * terms.size;
    std::ptrdiff_t next = wide;
    if (wide) {
        total = sum<partialsOrder<float, lanes>()>(sumsOfSteps<8, 8>(terms, wide, total));
        std::array<typename Terms::value_type, lanes> partial{total};
        for (; next < end; next += part) {
            const auto row = terms.template row<lanes>(next);
            for (int l = 0; l < lanes; ++l) partial[l] = partial[l] + row[l];
        }
        total = sum<partialsOrder<float, lanes>()>(partial);
    }
    for (; next < end; next += part) total = addInTurn(total, terms, next, Constant<lanes>{});
    return addInTurn(total, terms, next, rest);
}

// For single members and elements of any kind: partial sums that go on from run to run; what is left of a run after the whole steps goes to
// the first.
template <class T, std::size_t step, std::size_t partials, Order fold> struct ContinuedSums {
    std::array<T, partials> partial{};

    template <class Term> void add(std::ptrdiff_t count, const Term& term) {
        std::ptrdiff_t next = 0;
        for (; next + std::ptrdiff_t{step} <= count; next += step)
            for (std::size_t l = 0; l < step; ++l) partial[l % partials] = partial[l % partials] + term(next + l);
        for (; next < count; ++next) partial[0] = partial[0] + term(next);
    }
    T total() const { return sum<fold>(partial); }
};

// One sum, with which each run starts.
template <class T, class Sum> struct SumOfRuns {
    T sum = 0;

    template <class Term> void add(std::ptrdiff_t count, const Term& term) { sum = Sum{}(count, term, sum); }
    T total() const { return sum; }
};

}  // namespace vmkm::reduce
