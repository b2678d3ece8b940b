#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/lanes.h"
#include "product/vector_call.h"

// Products d = A x + b of few terms, row after row, from elements that lie anywhere.
//
// d may lie on x or b: all of x is read first, and each element of b before the result in its place is written.
namespace vmkm::product {

template <class T, ShapeAdditions additions, int terms, bool hasAdded, class Term, class Value>
Value sumOfRow(bool isUsual, const Term& term, const Value& b) {
    if (isUsual || !additions.differ) return sumOf<T, additions, /*isLast=*/false, terms, hasAdded>(term, b);
    return sumOf<T, additions, /*isLast=*/true, terms, hasAdded>(term, b);
}

// One member after the other. `known` is the number of rows, or 0 for any.
template <ShapeAdditions additions, int terms, int known, bool hasAdded, class Source, class Result>
int multiplyOneByOne(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    const Source a = as, x = asVectors(xs), b = asVectors(bs);  // copied views, which no result can overwrite
    const Result d = asVectors(knownArray(ds));
    const int results = known ? known : rows.count;
    repeat<known && known <= 4 ? 2 : 1>(count, [&](std::ptrdiff_t k) {
        auto matrix = a.member(k);
        const auto from = x.member(k), added = b.member(k);
        const auto to = d.member(k);
        T vector[terms];
        for (int j = 0; j < terms; ++j) vector[j] = load(from.at(0, j));
        for (int i = 0; i < results; ++i, toNextRow(matrix)) {
            const auto term = [&](int j) { return vector[j] * load(matrix.at(0, j)); };
            const T own = hasAdded ? load(added.at(0, i)) : T{};
            store(to.at(0, i), sumOfRow<T, additions, terms, hasAdded>(i < rows.usual, term, own));
        }
    });
    return count;
}

}  // namespace vmkm::product
