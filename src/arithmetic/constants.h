#pragma once
#include <array>
#include <type_traits>
#include <utility>

// Numbers that are constants where code is made for them.
namespace vmkm {

template <int n> using Constant = std::integral_constant<int, n>;

// Calls use(Constant<n>{}) if n is from first to last. Returns its result, or true if it has none; for any other n, a value that is false.
template <int first, int last, class Use> constexpr auto withConstant(int n, const Use& use) {
    using Result = decltype(use(Constant<first>{}));
    if (n != first) {
        if constexpr (first < last) return withConstant<first + 1, last>(n, use);
        else return std::conditional_t<std::is_void_v<Result>, bool, Result>{};
    }
    if constexpr (std::is_void_v<Result>) return use(Constant<first>{}), true;
    else return use(Constant<first>{});
}

// Calls use(Constant<0>{}), use(Constant<1>{}) ... use(Constant<n - 1>{}).
template <int n, class Use> constexpr void forEachConstant(const Use& use) {
    [&]<int... i>(std::integer_sequence<int, i...>) { (use(Constant<i>{}), ...); }
    (std::make_integer_sequence<int, n>{});
}

// The array of entry(Constant<0>{}), entry(Constant<1>{}) ... entry(Constant<n - 1>{}).
template <int n, class Entry> constexpr auto tableOf(const Entry& entry) {
    const auto all = [&]<int... i>(std::integer_sequence<int, i...>) { return std::array{entry(Constant<i>{})...}; };
    return all(std::make_integer_sequence<int, n>{});
}

// Calls use(0) ... use(n - 1), with constants if n is one.
template <class Number, class Use> void forEachBelow(Number n, const Use& use) {
    if constexpr (requires { Number::value; }) forEachConstant<Number::value>(use);
    else
        for (int i = 0; i < n; ++i) use(i);
}
template <int i> constexpr Constant<i + 1> next(Constant<i>) { return {}; }
constexpr int next(int i) { return i + 1; }

}  // namespace vmkm
