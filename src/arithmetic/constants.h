#pragma once
#include <array>
#include <concepts>
#include <cstddef>
#include <type_traits>
#include <utility>

// Numbers that are constants where code is made for them.
namespace vmkm {

template <int n> using Constant = std::integral_constant<int, n>;

// Calls use(Constant<n>{}) if n is from first to last. Returns whether it is, or what `use` says if it returns a bool.
template <int first, int last, std::integral Number, class Use> constexpr bool withConstant(Number n, const Use& use) {
    if (n == first) {
        if constexpr (std::is_same_v<decltype(use(Constant<first>{})), bool>) return use(Constant<first>{});
        else use(Constant<first>{});
        return true;
    }
    if constexpr (first < last) return withConstant<first + 1, last>(n, use);
    else return false;
}

// Calls use(Constant<0>{}), use(Constant<1>{}) ... use(Constant<n - 1>{}).
template <int n, class Use> constexpr void forEachConstant(const Use& use) {
    const auto all = [&]<int... i>(std::integer_sequence<int, i...>) { (use(Constant<i>{}), ...); };
    all(std::make_integer_sequence<int, n>{});
}

// The array of entry(Constant<0>{}), entry(Constant<1>{}) ... entry(Constant<n - 1>{}).
template <int n, class Entry> constexpr auto tableOf(const Entry& entry) {
    const auto all = [&]<int... i>(std::integer_sequence<int, i...>) { return std::array{entry(Constant<i>{})...}; };
    return all(std::make_integer_sequence<int, n>{});
}

// Calls use(0) ... use(count - 1), `atOnce` in each round of the loop: 2 or 4 where each does so little that the loop itself would take up
// to a third of the time, else 1.
template <int atOnce, class Use> void repeat(std::ptrdiff_t count, const Use& use) {
    if constexpr (atOnce == 4) {
#pragma GCC unroll 4
        for (std::ptrdiff_t k = 0; k < count; ++k) use(k);
    } else if constexpr (atOnce == 2) {
#pragma GCC unroll 2
        for (std::ptrdiff_t k = 0; k < count; ++k) use(k);
    } else {
        static_assert(atOnce == 1);
        for (std::ptrdiff_t k = 0; k < count; ++k) use(k);
    }
}

// ---- A number n that may be a constant, for which no loop is left ----

template <class Number> constexpr bool isConstant = requires { Number::value; };

// Calls use(0) ... use(n - 1).
template <class Number, class Use> void forEachBelow(Number n, const Use& use) {
    if constexpr (isConstant<Number>) forEachConstant<Number::value>(use);
    else
        for (int i = 0; i < n; ++i) use(i);
}
template <int i> constexpr Constant<i + 1> next(Constant<i>) { return {}; }
constexpr int next(int i) { return i + 1; }

// Calls use.operator()<size>(first) for blocks that make up 0 ... n - 1: all in one if n is a constant, else of `width`, then of one.
template <int width, class Number, class Use> void inBlocks(Number n, const Use& use) {
    if constexpr (isConstant<Number>) {
        use.template operator()<Number::value>(0);
    } else {
        std::ptrdiff_t i = 0;
        for (; i + width <= n; i += width) use.template operator()<width>(i);
        for (; i < n; ++i) use.template operator()<1>(i);
    }
}

}  // namespace vmkm
