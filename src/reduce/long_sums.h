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

// The partial sums of `members` members from `first` on, over whole steps, which end `end` bytes behind their starts. Terms go to
// `partials` registers in turn, in steps of `step` registers; neighbours add up in the end.
template <int step, int partials, int members, class Terms, class Register = typename Terms::Register>
[[gnu::always_inline]] inline void sumSteps(const Terms& terms, int first, std::ptrdiff_t end, Register* sums) {
    constexpr std::ptrdiff_t size = sizeof *sums;
    Register partial[members * partials];
    const auto addStep = [&]<bool begins>(std::ptrdiff_t at) __attribute__((always_inline)) {
        forEachConstant<step * members>([&]<int i>(Constant<i>) __attribute__((always_inline)) {
            constexpr int r = i / members, m = i % members, p = m * partials + r % partials;
            const Register term = terms.ofMember(first + m, at + r * size);
            if constexpr (begins && r < partials) partial[p] = term;
            else partial[p] = partial[p] + term;
        });
    };
    addStep.template operator()<true>(0);
    for (std::ptrdiff_t at = step * size; at < end; at += step * size) addStep.template operator()<false>(at);
    forEachConstant<members>([&]<int m>(Constant<m>) __attribute__((always_inline)) {
        sums[first + m] = sumOfNeighbours<partials>(partial + m * partials);
    });
}

// The sum of a member's partial sums, or of a group's.
template <class Terms> [[gnu::always_inline]] inline auto total(const typename Terms::Register* partial) {
    constexpr int lanes = Terms::lanes;
    constexpr Order order = partialsOrder<float, lanes>();
    if constexpr (Terms::group == 1) {
        return sum<order>(*partial);
    } else {
        std::array<typename Terms::Register, lanes> all;
        std::copy_n(partial, lanes, all.begin());
        transpose(all.data());
        return sum<order>(all);
    }
}

// The same as sumIn<T, by> of each member, of `whole` terms in steps and of `rest` others.
template <Stepping by, class Terms, class Rest>
[[gnu::always_inline]] inline auto sumInSteps(const Terms& terms, std::ptrdiff_t whole, Rest rest) {
    using Register = typename Terms::Register;
    constexpr int lanes = Terms::lanes;
    constexpr std::ptrdiff_t size = sizeof(Register) / lanes;
    typename Terms::value_type sum{};
    if (whole) {
        std::array<Register, Terms::group> partial;
        sumSteps<by.step / lanes, by.partials / lanes, Terms::group>(terms, 0, whole * size, partial.data());
        sum = sum + total<Terms>(partial.data());  // +0, as if the partial sums began there
    }
    if constexpr (requires { Rest::value; }) {
        if constexpr (Rest::value > 0) {
            const auto row = terms.template row<Rest::value>(whole * size);
            for (int j = 0; j < Rest::value; ++j) sum = sum + row[j];
        }
    } else {
        for (std::ptrdiff_t j = whole; j < whole + rest; ++j) sum = sum + terms.template row<1>(j * size)[0];
    }
    return sum;
}

}  // namespace vmkm::reduce
