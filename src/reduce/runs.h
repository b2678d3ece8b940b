#pragma once
#include "reduce/reduce.h"

// Sums over runs of terms of any length: a vector, a matrix whose rows follow each other without a gap, else row by row. Whole steps are
// added up within each member's registers, of which a lane is a partial sum. Those of a group are then turned to stand side by side, where
// the rest of the run follows. A group has only one run.
namespace vmkm::reduce {

template <int n, class Value> [[gnu::always_inline]] inline Value sumOfNeighbours(const Value* values) {
    if constexpr (n == 1) return *values;
    else return sumOfNeighbours<n / 2>(values) + sumOfNeighbours<n / 2>(values + n / 2);
}

// As many partial sums as a register has lanes: in a register for adjacent elements of one member; of a group, each of all side by side.
template <class Terms>
using Partials =
    std::conditional_t<Terms::group == 1 && Terms::adjacent, typename Terms::Register, std::array<typename Terms::Value, Terms::lanes>>;

// The partial sums over the first `count` terms, which are whole steps. Terms go to `partials` registers in turn, in steps of `step`
// registers; neighbours add up in the end. The first register goes on from `start`, +0 in groups.
template <int step, int partials, class Terms>
[[gnu::always_inline]] inline Partials<Terms> sumsOfSteps(const Terms& terms, std::ptrdiff_t count, Partials<Terms> start) {
    using Register = typename Terms::Register;
    constexpr int lanes = Terms::lanes, members = Terms::group, together = std::min(members, 8 / partials);  // that fit the registers
    Register sums[members];
    forEachConstant<members / together>([&]<int t>(Constant<t>) __attribute__((always_inline)) {
        Register partial[together * partials];
        const auto addStep = [&]<bool begins>(std::ptrdiff_t at) __attribute__((always_inline)) {
            forEachConstant<step * together>([&]<int i>(Constant<i>) __attribute__((always_inline)) {
                constexpr int r = i / together, m = i % together, p = m * partials + r % partials;
                const Register term = terms.ofMember(t * together + m, at + r * lanes);
                if constexpr (begins && r < partials) partial[p] = term;
                else partial[p] = partial[p] + term;
                if constexpr (begins && members == 1 && r == 0) partial[0] = start + partial[0];
            });
        };
        addStep.template operator()<true>(0);
        for (std::ptrdiff_t at = step * lanes; at < count; at += step * lanes) addStep.template operator()<false>(at);
        for (int m = 0; m < together; ++m) sums[t * together + m] = sumOfNeighbours<partials>(partial + m * partials);
    });
    if constexpr (members == 1) return sums[0];
    else {
        transpose(sums);
        sums[0] = start[0] + sums[0];
        std::copy_n(sums, lanes, start.begin());
        return start;
    }
}

// Adds the `count` terms from term j on, one after the other; of groups, these are fewer than eight.
template <class Terms>
[[gnu::always_inline]] inline auto addInTurn(typename Terms::Value sum, const Terms& terms, std::ptrdiff_t j, std::ptrdiff_t count) {
    const auto add = [&]<int n>(Constant<n>) __attribute__((always_inline)) {
        const auto row = terms.template row<n>(j);
        for (int c = 0; c < n; ++c) sum = sum + row[c];
        j += n;
    };
    if constexpr (Terms::group == 1) {
        if (__builtin_constant_p(count)) return withConstant<1, 7>(count, add), sum;
#pragma GCC unroll 1
        for (; count > 0; --count) add(Constant<1>{});
    } else {
        if (count >= 4) add(Constant<4>{});
        withConstant<1, 3>(count % 4, add);
    }
    return sum;
}

// What follows are the orders of additions of runs of `length` terms.

// The same as sumIn<T, by> of each member.
template <Stepping by> struct InSteps {
    template <class Terms>
    [[gnu::always_inline]] static auto of(const Terms& terms, std::ptrdiff_t length,
                                          typename Terms::Value total = typename Terms::Value{}) {
        constexpr int lanes = Terms::lanes;
        if constexpr (Terms::adjacent) {
            const std::ptrdiff_t rest = length % by.step, whole = length - rest;
            if (whole)
                total = sum<partialsOrder<float, lanes>()>(
                    sumsOfSteps<by.step / lanes, by.partials / lanes>(terms, whole, Partials<Terms>{total}));
            return addInTurn(total, terms, whole, rest);
        } else {  // takes longer to bring into registers than to add up
            return sumIn<typename Terms::Value, by>(
                length, [&](std::ptrdiff_t j) { return terms.template row<1>(j)[0]; }, total);
        }
    }
};

// Eight registers of partial sums, then one for what is left; fewer terms than fill the eight are added one by one.
struct Wide {
    template <class Terms> [[gnu::always_inline]] static auto of(const Terms& terms, std::ptrdiff_t length, typename Terms::Value total) {
        constexpr int lanes = Terms::lanes;
        const std::ptrdiff_t rest = length % lanes, wide = length / (8 * lanes) * 8 * lanes, end = length - rest;
        std::ptrdiff_t next = wide;
        if (wide) {
            total = sum<partialsOrder<float, lanes>()>(sumsOfSteps<8, 8>(terms, wide, Partials<Terms>{total}));
            Partials<Terms> partial{total};
            for (; next < end; next += lanes) {
                const auto row = terms.template row<lanes>(next);
                for (int l = 0; l < lanes; ++l) partial[l] = partial[l] + row[l];
            }
            total = sum<partialsOrder<float, lanes>()>(partial);
        }
        for (; next < end; next += lanes) total = addInTurn(total, terms, next, lanes);
        return addInTurn(total, terms, next, rest);
    }
};

// One sum, with which each run starts.
template <class Terms, class Order> struct SumOfRuns {
    typename Terms::Value sum{};
    [[gnu::always_inline]] void add(const Terms& terms, std::ptrdiff_t length) { sum = Order::of(terms, length, sum); }
    [[gnu::always_inline]] auto total() const { return sum; }
};

// Partial sums that go on from run to run; what is left of a run after the whole steps goes to the first.
template <class Terms, Order fold> struct ContinuedSums {
    Partials<Terms> partial{};
    [[gnu::always_inline]] void add(const Terms& terms, std::ptrdiff_t length) {
        const std::ptrdiff_t rest = length % std::size_t{2 * Terms::lanes}, whole = length - rest;  // unsigned: a mask is enough
        if constexpr (Terms::adjacent) {
            if (whole) partial = sumsOfSteps<2, 1>(terms, whole, partial);
        } else if (__builtin_expect(whole > 0, false)) {  // GCC prepares a likely loop, which short runs pay for
            for (std::ptrdiff_t j = 0; j < whole; j += 2 * Terms::lanes)
                for (int l = 0; l < 2 * Terms::lanes; ++l) partial[l % Terms::lanes] += terms.template row<1>(j + l)[0];
        }
        partial[0] = addInTurn(partial[0], terms, whole, rest);
    }
    [[gnu::always_inline]] auto total() const { return sum<fold>(partial); }
};

}  // namespace vmkm::reduce
