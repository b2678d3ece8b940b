#pragma once
#include <algorithm>
#include <cstdint>

#include "arithmetic/steps.h"
#include "frame/views.h"

// Solutions by forward and backward substitution with the factors of a matrix. `x` first holds the right-hand side in the order of the
// pivots, then the solution.
namespace vmkm {

// Of known order, for one system or several side by side. `over(x, pivot)` divides by what the factors have on
// the diagonal. The order of the subtractions fixes the last bits.
template <int n, class Value, class Factors, class Over>
[[gnu::always_inline]] inline void substitute(Value* x, const Factors& factors, const Over& over) {
#pragma GCC unroll 6
    for (int i = 1; i < n; ++i)
#pragma GCC unroll 6
        for (int t = 1; t <= i; ++t) {
            const int j = t % i;  // the first column last
            x[i] = x[i] - factors[i][j] * x[j];
        }
#pragma GCC unroll 6
    for (int i = n - 1; i >= 0; --i) {
#pragma GCC unroll 6
        for (int t = i + 1; t < n; ++t) {
            const int j = n == 3 ? t : t == i + 1 ? n - 1 : t - 1;  // the last column first, except in order 3
            x[i] = x[i] - factors[i][j] * x[j];
        }
        x[i] = over(x[i], factors[i][i]);
    }
}

// How the products of other orders add up: in such steps, which begin where the unknowns do or, when there is a boundary, at an unknown
// whose number is a multiple of it.
struct LongSums {
    int step, partials, boundary = 1;
};
template <class T, LongSums by, class Term>
[[gnu::always_inline]] inline T sumOfProducts(std::ptrdiff_t first, std::ptrdiff_t count, const Term& term) {
    const std::ptrdiff_t head = std::min<std::ptrdiff_t>(-first & (by.boundary - 1), count);
    T start{};
    for (std::ptrdiff_t j = 0; j < head; ++j) start = start + term(first + j);
    return steppedSum<by.step, by.partials, partialsOrder<T, by.partials>()>(
        count - head, [&](std::ptrdiff_t j) { return term(first + head + j); }, start);
}

template <LongSums by, Elements elements, class T, class Factors, class Source, class Destination>
[[gnu::noinline]] void substituteAny(const Factors& matrix, const int32_t* pivotOrder, const Source& b, const Destination& destination,
                                     std::ptrdiff_t n) {
    const auto factors = known<elements>(matrix);
    const auto x = known<elements>(destination);
    const auto row = [&](std::ptrdiff_t i) { return std::ptrdiff_t{load(pivotOrder + i)}; };
    const auto sum = [&](std::ptrdiff_t i, std::ptrdiff_t first, std::ptrdiff_t end) {
        const auto product = [&, r = row(i)](std::ptrdiff_t j) { return load(factors.at(r, j)) * load(x.at(0, j)); };
        return sumOfProducts<T, by>(first, end - first, product);
    };
    store(x.at(0, 0), load(b.at(0, row(0))));
    for (std::ptrdiff_t i = 1; i < n; ++i) store(x.at(0, i), load(b.at(0, row(i))) - sum(i, 0, i));
    for (std::ptrdiff_t i = n - 1; i >= 0; --i) {
        const T y = load(x.at(0, i));
        store(x.at(0, i), (i == n - 1 ? y : y - sum(i, i + 1, n)) / load(factors.at(row(i), i)));
    }
}

}  // namespace vmkm
