#pragma once
#include <array>

#include "arithmetic/additions.h"
#include "arithmetic/constants.h"
#include "arithmetic/numbers.h"

// The orders of additions of long sums.
namespace vmkm {

// In steps of so many terms, which go to so many partial sums in turn.
struct Stepping {
    int step, partials;
    friend bool operator==(Stepping, Stepping) = default;
};
inline constexpr Stepping inTurn{1, 1};
inline constexpr Stepping startingWithFirst{};  // in turn, but from the first term on, not from +0: only for sums of known length

// How the partial sums of the element type T are added up.
template <class T, int partials> constexpr auto additionsOfPartials() {
    static_assert(partials == 1 || partials == 2 || partials == 4 || partials == 8);
    if constexpr (partials == 1) return Additions("0");
    else if constexpr (partials == 2) return Additions("0+1");
    else if constexpr (partials == 4) return Additions("(0+2)+(1+3)");
    else if constexpr (sizeof(T) == 4) return Additions("((0+4)+(2+6))+((1+5)+(3+7))");
    else return Additions("((0+2)+(4+6))+((1+3)+(5+7))");
}

// A long sum: of term(0) ... term(count - 1) in such steps. What is left of the terms after whole steps follows one by one; a sum of
// fewer terms than a step is a plain running sum. The first partial sum goes on from `start`, the others start at +0. A term is a number,
// or a vector that holds the same term of several sums.
template <class T, int step, int partials> struct SteppedSum {
    static_assert(step > 0 && step % partials == 0);  // startingWithFirst is for sumOfKnown
    static_assert(step <= 16, "raise `unroll`, too: else the partial sums would not stay in registers");
    template <class Term> auto operator()(std::ptrdiff_t count, const Term& term, decltype(term(0)) start = decltype(term(0)){}) const {
        auto total = start;
        std::ptrdiff_t next = 0;
        if (count >= step) {
            std::array<decltype(total), partials> partial{start};
            for (; next + step <= count; next += step)
#pragma GCC unroll 16
                for (int l = 0; l < step; ++l) partial[l % partials] = partial[l % partials] + term(next + l);
            total = sum<additionsOfPartials<T, partials>()>(partial);
        }
        for (; next < count; ++next) total = total + term(next);
        return total;
    }
};
template <class T, Stepping by> inline constexpr SteppedSum<T, by.step, by.partials> sumIn;

// The same of n terms, a constant: no loop is left. The terms of a partial sum are formed one after the other, which needs fewer registers.
template <class T, Stepping by, int n, class Term> auto sumOfKnown(const Term& term) {
    using Value = decltype(term(0));
    if constexpr (by == startingWithFirst) {
        Value total = term(0);
        for (int k = 1; k < n; ++k) total = total + term(k);
        return total;
    } else {
        constexpr int whole = n / by.step * by.step;  // terms in whole steps
        const auto partial = [&](int l) {
            Value sum = term(l);
            for (int k = l + by.partials; k < whole; k += by.partials) sum = sum + term(k);
            return sum;
        };
        Value total{};  // +0 is added once: that makes the same of a sum of -0 as adding it to every partial sum
        if constexpr (whole > 0) total = total + sum<additionsOfPartials<T, by.partials>()>(partial);
        for (int k = whole; k < n; ++k) total = total + term(k);
        return total;
    }
}

// The steps of sums that are chosen at run time: all that tables of additions may hand to withSum.
template <class T>
inline constexpr std::array knownSteps{inTurn, Stepping{fullLanes<T>, fullLanes<T>}, Stepping{8, fullLanes<T>},
                                       Stepping{8, 2 * fullLanes<T>}, Stepping{8, 8}};

// Calls `use` with the SteppedSum of these steps: chosen once for many sums.
template <class T, class Use> void withSum(Stepping by, const Use& use) {
    const auto place = std::ranges::find(knownSteps<T>, by) - knownSteps<T>.begin();
    const bool isKnown = withConstant<0, knownSteps<T>.size() - 1>(place, [&](auto i) { use(sumIn<T, knownSteps<T>[i]>); });
    if (!isKnown) __builtin_unreachable();  // where the sanitized tests stop
}

}  // namespace vmkm
