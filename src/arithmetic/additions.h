#pragma once
#include <algorithm>
#include <cstddef>
#include <utility>

namespace vmkm {

// An order of additions and subtractions, written as it is read: Additions("((0+2)+(1+3))-4") combines five terms that way.
template <std::size_t size> struct Additions {
    char text[size] = {};
    template <std::size_t length>
        requires(length <= size)
    constexpr Additions(const char (&t)[length]) { std::copy_n(t, length, text); }

    constexpr std::size_t end() const { return std::find(text, text + size, 0) - text; }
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
    constexpr int term(std::size_t at) const { return text[at] <= '9' ? text[at] - '0' : text[at] - 'a' + 10; }
    // Whether the terms are 0 to count - 1, each of them once.
    constexpr bool combines(int count) const {
        int found = 0;
        for (std::size_t at = 0; at < end(); ++at)
            if (text[at] >= '0') {
                if (term(at) >= count || std::find(text, text + at, text[at]) != text + at) return false;
                ++found;
            }
        return found == count;
    }
    friend bool operator==(const Additions&, const Additions&) = default;
};
template <std::size_t length> Additions(const char (&)[length]) -> Additions<length>;

// The sum of `terms` in that order: a list, or a function that forms each term where it is added. A term is a number, or a vector that
// holds the same term of several sums.
template <Additions order, std::size_t begin = 0, std::size_t end = order.end(), class Terms> auto sum(const Terms& terms) {
    if constexpr (begin == 0 && end == order.end() && requires { std::tuple_size<Terms>::value; })
        static_assert(order.combines(std::tuple_size_v<Terms>), "these additions are for another number of terms");
    constexpr std::size_t last = order.operandBefore(end);
    if constexpr (last == begin + 1 && order.text[begin] == '-') return -sum<order, last, end>(terms);
    else if constexpr (last != begin) {  // left + last, additions of equal rank from left to right
        const auto left = sum<order, begin, last - 1>(terms);
        static_assert(order.text[last - 1] == '-' || order.text[last - 1] == '+', "there are additions and subtractions, without spaces");
        if constexpr (order.text[last - 1] == '-') return left - sum<order, last, end>(terms);
        else return left + sum<order, last, end>(terms);
    } else if constexpr (order.text[begin] == '(') return sum<order, begin + 1, end - 1>(terms);
    else if constexpr (requires { terms(0); }) return terms(order.term(begin));
    else return terms[order.term(begin)];
}

}  // namespace vmkm
