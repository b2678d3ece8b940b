#pragma once
#include "arithmetic/constants.h"
#include "product/vector_kernels.h"

// Products d = A x + b of a few results, objects side by side: faster where one object alone would leave lanes empty.
namespace vmkm::product {

// Matrices of an array that have gaps in them are for the kernel `others`.
template <class T, RowOrders orders, int terms, int results, Each each, Adjacent adjacent, auto* others, class Operands>
[[gnu::noinline, gnu::flatten]] int multiplySideBySide(const Operands& o, int count, const VectorShape& shape, int usual) {
    constexpr bool columns = adjacent == Adjacent::columns;
    constexpr int lanes = fullLanes<T>;
    if constexpr (each.matrix) {
        constexpr std::ptrdiff_t elem = sizeof(T), line = (columns ? results : terms) * elem;
        if (count < lanes || o.a.rowStride != (columns ? elem : line) || o.a.elemStride != (columns ? line : elem))
            return others(o, count, shape, usual);
    } else if (count < lanes) return count;
    constexpr bool rowByRow = each.matrix && !columns && terms * results > 9;  // more rows take too many registers
    using Value = Vector<T, lanes>;
    std::array<Value, 36> matrix;
    Value vector[terms];
    for (int e = 0; !each.matrix && e < terms * results; ++e) matrix[e] = filled(load(o.a.member(0).at(e % results, e / results)));
    if constexpr (!each.vector)
        for (int j = 0; j < terms; ++j) vector[j] = filled(load(o.x.member(0).base + j));
    const auto a = each.matrix ? asArray(o.a) : o.a;  // copies stay in registers
    const auto x = each.vector ? asArray(o.x) : o.x;
    const auto b = o.b;
    const auto d = asArray(o.d);
    int k = 0;
    for (; k + lanes <= count; k += lanes) {
        const auto read = [&]<int size>(Value * elements, const auto& array, int begin = 0) __attribute__((always_inline)) {
            loadAdjacent<size, lanes, T>(elements, [from = array.from(k), begin](int l) { return from.member(l).base + begin; });
        };
        Value added[results], totals[results];
        if constexpr (each.vector) read.template operator()<terms>(vector, x);
        if constexpr (each.matrix && !rowByRow) read.template operator()<results * terms>(matrix.data(), a);
        if constexpr (each.hasAdded) read.template operator()<results>(added, b);
        forEachConstant<results>([&](auto i) __attribute__((always_inline)) {
            if constexpr (rowByRow) read.template operator()<terms>(&matrix[i * terms], a, i * terms);
            Products<T, terms> products;
            products.ofColumns(
                vector, [&](int j) __attribute__((always_inline)) { return matrix[columns ? j * results + i : i * terms + j]; });
            if constexpr (each.hasAdded) products.added = added[i];
            totals[i] = products.template sum<orders.of(i == results - 1), each.hasAdded>();
        });
        storeAdjacent<results, lanes, T>(totals, [to = d.from(k)](int l) { return to.member(l).base; });
    }
    return count - k;
}

}  // namespace vmkm::product
