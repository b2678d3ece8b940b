#pragma once
#include <cstddef>
#include <limits>
#include <vector>

// Sums in the orders of additions that fix the last bits.

// As many partial sums as a register holds, or more, added up: register by register, then half by half.
template <class T> T folded(std::vector<T> partial) {
    constexpr std::size_t lanes = 16 / sizeof(T);
    while (partial.size() > lanes) {
        std::vector<T> sums;
        for (std::size_t r = 0; r < partial.size(); r += 2 * lanes)
            for (std::size_t l = 0; l < lanes; ++l) sums.push_back(partial[r + l] + partial[r + lanes + l]);
        partial = sums;
    }
    return partial.size() == 4 ? (partial[0] + partial[2]) + (partial[1] + partial[3]) : partial[0] + partial[1];
}

// A step that no sum takes: its terms are added one by one.
constexpr std::size_t oneByOne = std::numeric_limits<std::size_t>::max();

// Whole steps of terms go to `partials` sums in turn, of which the first begins with `start`; then the rest follows one by one.
template <class T> T inSteps(std::size_t step, std::size_t partials, const std::vector<T>& terms, T start = 0) {
    std::size_t next = 0;
    if (terms.size() >= step) {
        std::vector<T> partial(partials);
        partial[0] = start;
        for (; next < terms.size() / step * step; ++next) partial[next % partials] += terms[next];
        start = folded(partial);
    }
    for (; next < terms.size(); ++next) start += terms[next];
    return start;
}
