#pragma once
#include "reduce/orders.h"
#include "reduce/reduce.h"

// Sums over matrices of any shape, in runs of elements: the whole matrix where its rows follow each other without a gap,
// else row by row.
namespace vmkm::reduce {

// Partial sums that go on from run to run; what is left of a run after the whole steps goes to the first.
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

// Eight registers of partial sums, then one for what is left; fewer terms than fill the eight are added one by one.
template <class T> struct WideSum {
    template <class Term> T operator()(std::ptrdiff_t count, const Term& term, T start) const {
        constexpr int lanes = fullLanes<T>;
        const std::ptrdiff_t rest = count % (8 * lanes), wide = count - rest;
        if (!wide) return sumIn<T, inTurn>(count, term, start);

        const auto registerOfTerms = [&](std::ptrdiff_t r) {
            Vector<T, lanes> terms;
            for (int l = 0; l < lanes; ++l) terms[l] = term(r * lanes + l);
            return terms;
        };
        const auto sums = steppedSum<8, 8, "((0+1)+(2+3))+((4+5)+(6+7))">(wide / lanes, registerOfTerms, Vector<T, lanes>{start});
        const auto termOfRest = [&](std::ptrdiff_t j) { return term(wide + j); };
        return sumIn<T, Stepping{lanes, lanes}>(rest, termOfRest, sum<partialsOrder<T, lanes>()>(sums));
    }
};

}  // namespace vmkm::reduce
