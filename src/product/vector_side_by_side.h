/*
 * Gives each object a lane, so that one register holds the same element of several objects and one
 * sum makes the same result for all of them. What all objects share is spread over the lanes once,
 * before the loop; arrays are loaded anew for each group, whose results are stored after its
 * operands have been read. Matrices of four elements go another way, two objects at a time. Unless
 * `others` takes over, the return value is the number of objects left at the end, which the caller
 * must still do.
 */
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
        // Elements are loaded as one run from a matrix's base, so both strides must be exact: for
        // 3 results of 32f in columns, 4 bytes between rows and 12 between columns. Gaps between
        // whole matrices don't matter, as each has its own address.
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
    // x of both objects is read before either result is stored.
    if constexpr (each.matrix && terms * results == 4) {  // two matrices where they lie: a register holds all of one
#pragma GCC unroll 2
        for (; k + 2 <= count; k += 2) {
            Value product[2];
            for (int l = 0; l < 2; ++l) {
                // Copies two floats as one double, which gives x0, x1, x0, x1.
                const Value both = _mm_castpd_ps(_mm_set1_pd(loadWhole<double>(reinterpret_cast<const double*>(x.member(k + l).base))));
                const Value whole = loadWhole<Value>(a.member(k + l).base);
                // Columns a00, a10, a01, a11 become a00, a01, a10, a11, so that each lane meets
                // its factor in `both`.
                product[l] = both * (columns ? __builtin_shufflevector(whole, whole, 0, 2, 1, 3) : whole);
            }
            partBlock<2>(product);
            // Starting at +0 matters for the sign of zero: -0 + -0 would stay -0.
            const Value total = Value{} + product[0] + product[1];
            _mm_storel_pi(reinterpret_cast<__m64*>(d.member(k).base), total);
            _mm_storeh_pi(reinterpret_cast<__m64*>(d.member(k + 1).base), total);
        }
        return count - k;
    }
    for (; k + lanes <= count; k += lanes) {
        const auto read = [&]<int size>(Value * elements, const auto& array, int begin = 0) __attribute__((always_inline)) {
            loadAdjacent<size, lanes, T>(elements, [from = array.from(k), begin](int l) { return from.member(l).base + begin; });
        };
        Value added[results], totals[results];
        // Lane l of vector[j] becomes element j of object k + l; matrices and b are laid out
        // likewise.
        if constexpr (each.vector) read.template operator()<terms>(vector, x);
        if constexpr (each.matrix && !rowByRow) read.template operator()<results * terms>(matrix.data(), a);
        if constexpr (each.hasAdded) read.template operator()<results>(added, b);
        forEachConstant<results>([&](auto i) __attribute__((always_inline)) {
            // Loads just the row that the next sum needs, instead of keeping the whole matrix in
            // registers.
            if constexpr (rowByRow) read.template operator()<terms>(&matrix[i * terms], a, i * terms);
            Products<T, terms> products;
            products.ofColumns(
                vector, [&](int j) __attribute__((always_inline)) { return matrix[columns ? j * results + i : i * terms + j]; });
            if constexpr (each.hasAdded) products.added = added[i];
            // The last result may have an order of additions of its own.
            totals[i] = products.template sum<orders.of(i == results - 1), each.hasAdded>();
        });
        storeAdjacent<results, lanes, T>(totals, [to = d.from(k)](int l) { return to.member(l).base; });
    }
    // With 4 lanes and 10 objects, 8 are done and 2 are returned.
    return count - k;
}

}  // namespace vmkm::product
