#pragma once
#include "product/vector_kernels.h"

// Products d = A x + b of members that follow each other without gaps. Taken as many at a time as a register has lanes, their results fill
// whole registers, and every element has a constant place.
namespace vmkm::product {

// A register with the elements `at` these ascending places of n, a multiple of its lanes, that begin at p. Single loads are the last
// resort.
template <auto at, int n, class T> [[gnu::always_inline]] inline auto elementsAt(const T* p) {
    constexpr int lanes = fullLanes<T>, first = at.front(), last = at.back();
    using Value = Vector<T, lanes>;
    constexpr bool inOne = last - first < lanes;
    constexpr TwoRegisters<lanes> nearest{std::min(first, n - lanes), std::max(last + 1 - lanes, 0)};
    constexpr TwoRegisters<lanes> shared{first / lanes * lanes, last / lanes * lanes};  // other places need them, too
    constexpr bool isShared = lanes == 4 && shared.hold(at) && (shared.low == shared.high || !inOne);
    constexpr TwoRegisters<lanes> from = isShared ? shared : nearest;
    return [&]<int... l>(std::integer_sequence<int, l...>) __attribute__((always_inline)) {
        if constexpr (inOne || (lanes == 4 && from.hold(at)))
            return __builtin_shufflevector(loadWhole<Value>(p + from.low), loadWhole<Value>(p + from.high), from.lane(at[l])...);
        else return Value{load(p + at[l])...};
    }
    (std::make_integer_sequence<int, lanes>{});
}

struct Group {
    int terms, results;
    bool transposed, matrices, vectors;  // whether A is stored transposed; of which operands each member has its own

    // The place of element j of a result's row, and of its vector. The results of all members are counted through.
    constexpr int inMatrices(int result, int j) const {
        const int k = result / results, i = result % results;
        return k * terms * results + (transposed ? j * results + i : i * terms + j);
    }
    constexpr int inVectors(int result, int j) const { return result / results * terms + j; }
};

// Returns how many members are left, too few for a group.
template <class T, RowAdditions order, Group group, bool hasAdded>
[[gnu::noinline, gnu::flatten]] int multiplyGroups(const StandardView<const T>& as, const StandardView<const T>& xs,
                                                   const StandardView<const T>& bs, const StandardView<T>& ds, int count) {
    constexpr int lanes = fullLanes<T>, terms = group.terms, results = group.results;
    constexpr bool wholeRows = group.matrices && !group.transposed && terms >= lanes;
    using Value = Vector<T, lanes>;
    using Results = InRegisters<T, results * lanes>;
    const T *a = as.base, *x = xs.base, *b = bs.base;
    T* d = ds.base;

    // What the members have in common is read once.
    Value column[results][terms];
    const auto matrix = as.member(0);
    for (int r = 0; r < (group.matrices ? 0 : results); ++r)
        for (int j = 0; j < terms; ++j)
            column[r][j] = InRegisters<T, lanes>::gather([&](int l) { return matrix.at((r * lanes + l) % results, j); }).part[0];
    const auto vector = InRegisters<T, terms>::load(x);
    const bool manyAdded = hasAdded && bs.objStride;
    Results added{}, total;
    if (hasAdded && !manyAdded) added = Results::gather([=](int e) { return b + e % results; });

    for (; count >= lanes; count -= lanes) {
        if (manyAdded) added = Results::load(b);
        forEachConstant<results>([&](auto r) __attribute__((always_inline)) {
            if constexpr (wholeRows) {
                const auto rowAt = [&](int l) { return a + group.inMatrices(r * lanes + l, 0); };
                const auto vectorOf = [&](int l) { return group.vectors ? vector.load(x + group.inVectors(r * lanes + l, 0)) : vector; };
                total.part[r] = sumsOfRows<T, order, terms, lanes, hasAdded>(rowAt, vectorOf, added.part[r]);
            } else {
                Value product[terms];
                forEachConstant<terms>([&](auto j) __attribute__((always_inline)) {
                    constexpr auto inMatrices = tableOf<lanes>([=](int l) { return group.inMatrices(r * lanes + l, j); });
                    constexpr auto inVectors = tableOf<lanes>([=](int l) { return group.inVectors(r * lanes + l, j); });
                    if constexpr (group.matrices) product[j] = elementsAt<inMatrices, lanes * terms * results>(a);
                    else product[j] = column[r][j];
                    if constexpr (group.vectors) product[j] *= elementsAt<inVectors, lanes * terms>(x);
                    else product[j] *= spread(vector, j);
                });
                const auto term = [&](int j) __attribute__((always_inline)) { return product[j]; };
                total.part[r] = sumOf<T, order, terms, hasAdded>(term, added.part[r]);
            }
        });
        total.store(d);
        d += results * lanes;
        if (group.matrices) a += terms * results * lanes;
        if (group.vectors) x += terms * lanes;
        if (manyAdded) b += results * lanes;
    }
    return count;
}

}  // namespace vmkm::product
