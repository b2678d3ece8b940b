#pragma once
#include "arithmetic/steps.h"
#include "frame/views.h"

// The Cholesky factor L of A = L L^T, in the lower triangle of a matrix: the reciprocals of L's diagonal elements stand on the diagonal,
// so that no solution divides. Nothing above the diagonal is read or written.
namespace vmkm {

// `start` less `count` products, one after another or, where there are enough, in partial sums.
template <Stepping by, class T, class Product>
[[gnu::always_inline]] inline T lessProducts(T start, std::ptrdiff_t count, const Product& product) {
    return steppedSum<by.step, by.partials, partialsOrder<T, by.partials>()>(
        count, [&](std::ptrdiff_t k) { return -product(k); }, start);
}
template <class T, Elements elements>
constexpr Stepping longSums = sizeof(T) == 8 && elements != Elements::adjacent ? Stepping{8, 4} : Stepping{8, 8};

}  // namespace vmkm
