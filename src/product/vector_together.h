#pragma once
#include "arithmetic/constants.h"
#include "product/vector_kernels.h"

// Products d = A x + b of several objects at once: faster where one object alone would leave lanes empty.
namespace vmkm::product {

// Each object in a lane of its own, wherever it lies. Matrices of an array that have gaps in them are for the kernel `others`.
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
    for (int j = 0; !each.vector && j < terms; ++j) vector[j] = filled(load(o.x.member(0).base + j));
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

// The first `size` lanes from p on, the others from q on. Also reads what lies behind the former and before the latter.
template <int size, class Value, class T> [[gnu::always_inline]] inline Value joined(const T* p, const T* q) {
    if constexpr (size == lanesOf<Value>) return loadWhole<Value>(p);
    else if constexpr (lanesOf<Value> == 2) return Value{load(p), load(q)};
    else if constexpr (size == 2) return twoAndTwo(p, q);
    else {
        Value value = loadWhole<Value>(size == 3 ? p : q - 1);
        value[size == 3 ? 3 : 0] = load(size == 3 ? q : p);
        return value;
    }
}

// Objects that follow each other without gaps, so many that their results fill whole registers: lane l of register r is element
// r * lanes + l of these. With a single vector, the rows of all matrices are those of a tall one: `results` is 1 then.
template <class T, RowOrder order, int terms, int results, Each each, Adjacent adjacent, class Operands>
[[gnu::noinline, gnu::flatten]] int multiplyWithoutGaps(const Operands& o, int count, const VectorShape& shape, int) {
    constexpr bool rows = adjacent == Adjacent::rows, tall = results == 1;
    constexpr int lanes = fullLanes<T>, period = results / std::min(results & -results, lanes);  // registers, until one ends with an object
    constexpr int most = tall ? 2 : 4 * results / (period * lanes);  // periods in a short loop: more than four objects leave too many
    constexpr int registers = period * std::clamp((tall ? 8 : 12) / (period * terms), 1, most), members = registers * lanes / results;
    using Value = Vector<T, lanes>;
    std::ptrdiff_t left = std::ptrdiff_t{count} * (tall ? shape.results : 1);
    if (left < members) return count;

    const T *a = o.a.base, *x = o.x.base, *b = o.b.base;
    T* d = o.d.base;
    constexpr auto read = terms * results <= 9 ? blocksOf<T, Matrix<const T>> : blocksByCall<T, Matrix<const T>>;
    const auto blocks = each.matrix ? Blocks<T>{} : read(o.a.member(0), terms, results, period * lanes);
    Value vector[terms];
    WholeRow<T, registers * lanes> added;
    const auto commonVector = WholeRow<T, terms>::load(x);
    for (int j = 0; !each.vector && j < terms; ++j) vector[j] = filled(load(x + j));
    const std::ptrdiff_t addedStep = o.b.objStride ? registers * lanes : 0;
    if (each.hasAdded && !addedStep) {  // a single vector, repeated for all members of a group
        added = decltype(added)::gather([=](int e) { return b + e % results; });
        b = reinterpret_cast<const T*>(&added);
    }

    const auto multiplyGroup = [&]() __attribute__((always_inline)) {
        Value totals[registers];
        forEachConstant<registers>([&](auto r) {
            constexpr int member = r * lanes / results, i = r * lanes % results;
            const T* const first = a + member * terms * results;
            Products<T, terms> products;
            forEachConstant<each.vector ? terms : 0>([&](auto j) { vector[j] = elementsFor<r, j, terms, results, members * terms>(x); });
            if constexpr (!each.matrix) {
                products.ofColumns(vector, [&](int j) { return blocks[r % period * terms + j]; });
            } else if constexpr (!rows) {
                products.ofColumns(vector, [&](int j) {
                    return joined<std::min(lanes, results - i), Value>(first + j * results + i, first + (terms + j) * results);
                });
            } else if constexpr (terms < 4) {
                products.ofColumns(vector, [&](int j) { return columnOf<terms>(a + r * lanes * terms, j); });
            } else {
                const auto vectorOf = [&](int l) {
                    return each.vector ? WholeRow<T, terms>::load(x + (r * lanes + l) / results * terms) : commonVector;
                };
                products.template ofRows<0, lanes>(vectorOf, Matrix<const T>{a, terms * sizeof(T), sizeof(T)}, r * lanes);
            }
            if constexpr (each.hasAdded) products.added = loadWhole<Value>(b + r * lanes);
            Value total = products.template sum<order, each.hasAdded>();
            if constexpr (period > 4) asm("" : "+x"(total));  // else GCC mixes the sums, and runs out of registers
            totals[r] = total;
        });
        for (int r = 0; r < registers; ++r) storeWhole(d + r * lanes, totals[r]);
        a += members * terms * results, x += members * terms, b += addedStep, d += members * results;
    };
    for (; left >= members; left -= members) multiplyGroup();
    if constexpr (!tall) return left;
    a -= (members - left) * terms, d -= members - left;  // some rows once more
    if (left > 0) multiplyGroup();
    return 0;
}

}  // namespace vmkm::product
