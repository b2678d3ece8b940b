#pragma once
#include <algorithm>
#include <array>
#include <cstddef>

namespace vmkm {

// An order of additions and subtractions, written as it is read: Order("((0+2)+(1+3))-4") combines five terms that way.
template <std::size_t length> struct Order {
    char text[length];
    constexpr Order(const char (&t)[length]) { std::copy_n(t, length, text); }

    // Where the operand that ends before `end` begins: a term, or a group in brackets.
    constexpr std::size_t operandBefore(std::size_t end) const {
        std::size_t at = end - 1, depth = text[at] == ')';
        while (depth) {
            --at;
            depth += text[at] == ')';
            depth -= text[at] == '(';
        }
        return at;
    }
    // Terms are 0 to 9, then a to z.
    constexpr std::size_t term(std::size_t at) const { return text[at] <= '9' ? text[at] - '0' : text[at] - 'a' + 10; }
};

// The sum of `terms` in that order; a term is a number, or a vector that holds the same term of several sums.
template <Order order, std::size_t begin = 0, std::size_t end = sizeof(order.text) - 1, class Terms>
[[gnu::always_inline]] inline auto sum(const Terms& terms) {
    constexpr std::size_t last = order.operandBefore(end);
    if constexpr (last != begin) {  // left + last, additions of equal rank from left to right
        const auto left = sum<order, begin, last - 1>(terms);
        if constexpr (order.text[last - 1] == '-') return left - sum<order, last, end>(terms);
        else return left + sum<order, last, end>(terms);
    } else if constexpr (order.text[begin] == '(') return sum<order, begin + 1, end - 1>(terms);
    else return terms[order.term(begin)];
}

// A long sum of `count` terms in `partials` interleaved partial sums: term l of the whole steps goes to partial sum
// l % partials, `fold` adds these up, and the terms left over (fewer than `step`) follow one by one. A sum of fewer
// terms than a step is a plain running sum. It goes on from `start`, the first partial sum does; the others start at +0.
// `term(l)` is a number, or a vector that holds the same term of several sums.
template <std::size_t step, std::size_t partials, Order fold, class Term>
[[gnu::always_inline]] inline auto steppedSum(std::ptrdiff_t count, const Term& term, decltype(term(0)) start = decltype(term(0)){}) {
    using Value = decltype(term(0));
    Value total = start;
    std::ptrdiff_t next = 0;
    if (count >= std::ptrdiff_t{step}) {
        std::array<Value, partials> partial{start};
        for (; next + std::ptrdiff_t{step} <= count; next += step)
            for (std::size_t l = 0; l < step; ++l) partial[l % partials] = partial[l % partials] + term(next + l);
        total = sum<fold>(partial);
    }
    for (; next < count; ++next) total = total + term(next);
    return total;
}

}  // namespace vmkm
