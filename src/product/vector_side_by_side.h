#pragma once
#include "arithmetic/constants.h"
#include "product/vector_kernels.h"

// Products d = A x + b of a few results, objects side by side: faster where one object alone would leave lanes empty.
namespace vmkm::product {

// The elements of a single matrix, row by row, each in all lanes of a register of its own.
template <class T> using Spread = std::array<Vector<T, fullLanes<T>>, 36>;
template <class T, class M> [[gnu::noinline, gnu::noclone]] Spread<T> spread(const M& matrix, int terms, int results) {
    Spread<T> all;
    for (int i = 0, e = 0; i < results; ++i)
        for (int j = 0; j < terms; ++j, ++e) all[e] = filled(load(matrix.at(i, j)));
    return all;
}

// An array of matrices has squares without gaps.
template <class T, RowOrders orders, int terms, int results, Each each, Adjacent adjacent, class Operands>
[[gnu::flatten]] int multiplySideBySide(const Operands& o, int count, const VectorShape&, int) {
    constexpr int lanes = fullLanes<T>;
    constexpr bool rowByRow = each.matrix && terms > 3;  // more rows take too many registers
    using Value = Vector<T, lanes>;
    if (count < lanes) return count;
    Spread<T> matrix;
    Value vector[terms];
    if constexpr (!each.matrix) matrix = spread<T>(o.a.member(0), terms, results);
    if constexpr (!each.vector)
        for (int j = 0; j < terms; ++j) vector[j] = filled(load(o.x.member(0).base + j));
    const auto a = each.matrix ? asArray(o.a) : o.a;  // copies stay in registers
    const auto x = each.vector ? asArray(o.x) : o.x;
    const auto b = o.b;
    const auto d = asArray(o.d);
    int k = 0;
    for (; k + lanes <= count; k += lanes) {
        const auto next = [k](const auto& array) { return members(array, k, groupOf<lanes>(lanes)); };
        const auto read = [&]<int size>(Value * elements, const auto& array, int begin = 0) __attribute__((always_inline)) {
            loadAdjacent<size, lanes, T>(elements, [from = next(array), begin](int l) { return from[l].base + begin; });
        };
        Value added[results], totals[results];
        if constexpr (each.vector) read.template operator()<terms>(vector, x);
        if constexpr (each.matrix && !rowByRow) read.template operator()<results * terms>(matrix.data(), a);
        if constexpr (each.hasAdded) read.template operator()<results>(added, b);
        forEachConstant<results>([&](auto i) __attribute__((always_inline)) {
            if constexpr (rowByRow) read.template operator()<terms>(&matrix[i * terms], a, i * terms);
            Products<T, terms> products;
            products.ofColumns(
                vector, [&](int j) __attribute__((always_inline)) {
                    return matrix[each.matrix && adjacent == Adjacent::columns ? j * results + i : i * terms + j];
                });
            if constexpr (each.hasAdded) products.added = added[i];
            totals[i] = products.template sum < i == results - 1 ? orders.last : orders.usual, each.hasAdded > ();
        });
        storeAdjacent<results, lanes, T>(totals, [to = next(d)](int l) { return to[l].base; });
    }
    return count - k;
}
// The same where an array of matrices may have gaps in them: then by the kernel `others`.
template <class T, RowOrders orders, int n, Each each, Adjacent adjacent, auto* others, class Operands>
int multiplySquares(const Operands& o, int count, const VectorShape& shape, int usual) {
    constexpr std::ptrdiff_t elem = sizeof(T), row = n * elem;
    const bool rows = adjacent == Adjacent::rows;
    if (o.a.rowStride != (rows ? row : elem) || o.a.elemStride != (rows ? elem : row)) return others(o, count, shape, usual);
    return multiplySideBySide<T, orders, n, n, each, adjacent, Operands>(o, count, shape, usual);
}

// One matrix of two or three rows and columns in 32f, vectors without gaps: four of them take a register for each result. Lane l of
// register r is element 4 r + l of their results.
template <RowOrders orders, int terms, int results, bool hasAdded, auto* others, class Operands>
[[gnu::flatten]] int multiplyPacked(const Operands& o, int count, const VectorShape& shape, int usual) {
    constexpr std::ptrdiff_t E = sizeof(float);
    const bool eachAdded = hasAdded && o.b.objStride;
    if (o.x.objStride != terms * E || o.d.objStride != results * E || (eachAdded && o.b.objStride != results * E))
        return others(o, count, shape, usual);
    using Value = Vector<float, 4>;
    if (count < 4) return count;
    Value matrix[results][terms], added[results] = {};
    for (int e = 0; e < 4 * results; ++e) {
        for (int j = 0; j < terms; ++j) matrix[e / 4][j][e % 4] = load(o.a.member(0).at(e % results, j));
        if constexpr (hasAdded) added[e / 4][e % 4] = load(o.b.base + e % results);
    }
    const float *x = o.x.base, *b = o.b.base;
    float* d = o.d.base;
    int k = 0;
    for (; k + 4 <= count; k += 4, x += 4 * terms, d += 4 * results) {
        Value totals[results];
        forEachConstant<results>([&](auto r) __attribute__((always_inline)) {
            Products<float, terms> products;
            forEachConstant<terms>([&](auto j) __attribute__((always_inline)) {
                constexpr auto place = [](int l) { return (4 * decltype(r)::value + l) / results * terms + decltype(j)::value; };
                constexpr int first = std::min(place(0), 4 * terms - 4);  // all four lanes lie among the four elements from here on
                const Value near = loadWhole<Value>(x + first);
                products.product[j] = matrix[r][j] * __builtin_shufflevector(near, near, place(0) - first, place(1) - first,
                                                                             place(2) - first, place(3) - first);
            });
            if constexpr (hasAdded) products.added = eachAdded ? loadWhole<Value>(b + 4 * r) : added[r];
            totals[r] = products.template sum<orders.usual, hasAdded>();
        });
        for (int r = 0; r < results; ++r) std::memcpy(static_cast<void*>(d + 4 * r), totals + r, sizeof(Value));
        if (eachAdded) b += 4 * results;
    }
    return count - k;
}

}  // namespace vmkm::product
