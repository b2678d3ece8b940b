#pragma once
#include "arithmetic/constants.h"
#include "product/vector_kernels.h"

// Products d = A x + b of arrays whose objects follow each other without gaps. The results fill every register, also where one object ends
// and the next begins. Returns how many of the last objects it leaves.
namespace vmkm::product {

// The elements of as many rows as a register has lanes: lane l of columns[j] is element j of row l.
template <int terms, class Value> [[gnu::always_inline]] inline void loadRows(Value* columns, const NumberOf<Value>* first) {
    constexpr int lanes = lanesOf<Value>;
    const auto whole = [&](int r) { return loadWhole<Value>(first + r * lanes); };
    if constexpr (lanes == 4 && terms == 2) {
        columns[0] = __builtin_shufflevector(whole(0), whole(1), 0, 2, 4, 6);
        columns[1] = __builtin_shufflevector(whole(0), whole(1), 1, 3, 5, 7);
    } else if constexpr (lanes == 2 && terms == 3) {
        columns[0] = __builtin_shufflevector(whole(0), whole(1), 0, 3);
        columns[1] = __builtin_shufflevector(whole(0), whole(2), 1, 2);
        columns[2] = __builtin_shufflevector(whole(1), whole(2), 0, 3);
    } else {
        loadAdjacent<terms, lanes, NumberOf<Value>>(columns, [&](int l) { return first + l * terms; });
    }
}
// Matrices of adjacent rows, all by one vector: their rows are those of a single matrix.
template <class T, RowOrder order, int terms, class Operands>
[[gnu::noinline, gnu::flatten]] int multiplyAllRows(const Operands& o, int count, const VectorShape& shape, int) {
    constexpr int lanes = fullLanes<T>;
    const std::ptrdiff_t rows = std::ptrdiff_t{count} * shape.results;
    if (rows < lanes) return count;
    const T* const a = o.a.base;
    T* const d = o.d.base;
    const auto inRow = WholeRow<T, terms>::load(o.x.base);
    Vector<T, lanes> vector[terms];
    for (int j = 0; j < terms; ++j) vector[j] = filled(load(o.x.base + j));
    const auto multiply = [&](std::ptrdiff_t i) __attribute__((always_inline)) {
        const T* const first = a + i * terms;
        Products<T, terms> products;
        if constexpr (terms < 4) {
            Vector<T, lanes> columns[terms];
            loadRows<terms>(columns, first);
            products.ofColumns(vector, [&](int j) { return columns[j]; });
        } else {
            products.template ofRows<0, lanes>(inRow, Matrix<const T>{first, terms * sizeof(T), sizeof(T)}, 0);
        }
        storeWhole(d + i, products.template sum<order, false>());
    };
    std::ptrdiff_t i = 0;
    if constexpr (terms <= 4)  // so short that the loop shows
        for (; i + 2 * lanes <= rows; i += 2 * lanes) multiply(i), multiply(i + lanes);
    for (; i + lanes <= rows; i += lanes) multiply(i);
    if (i < rows) multiply(rows - lanes);
    return 0;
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
// Matrices of adjacent columns, all by one vector.
template <class T, RowOrder order, int terms, int results, class Operands>
[[gnu::noinline, gnu::flatten]] int multiplyAllColumns(const Operands& o, int count, const VectorShape&, int) {
    constexpr int lanes = fullLanes<T>, members = results == 6 ? lanes / 2 : lanes;
    const T* a = o.a.base;
    T* d = o.d.base;
    Vector<T, lanes> vector[terms];
    for (int j = 0; j < terms; ++j) vector[j] = filled(load(o.x.base + j));
    for (; count >= members; count -= members, a += members * terms * results, d += members * results)
        forEachConstant<members * results / lanes>([&](auto r) {
            constexpr int member = r * lanes / results, i = r * lanes % results;
            const T* const column = a + member * terms * results;
            Products<T, terms> products;
            products.ofColumns(vector, [&](int j) {
                return joined<std::min(lanes, results - i), Vector<T, lanes>>(column + j * results + i, column + (terms + j) * results);
            });
            storeWhole(d + r * lanes, products.template sum<order, false>());
        });
    return count;
}

// One matrix of two or three rows and columns in 32f: four vectors take a register for each result. Lane l of register r is element 4 r + l
// of their results.
template <RowOrder order, int terms, int results, bool hasAdded, class Operands>
[[gnu::noinline, gnu::flatten]] int multiplyAllVectors(const Operands& o, int count, const VectorShape&, int) {
    using Value = Vector<float, 4>;
    if (count < 4) return count;
    Value matrix[results][terms], added[results] = {};
    for (int e = 0; e < 4 * results; ++e) {
        for (int j = 0; j < terms; ++j) matrix[e / 4][j][e % 4] = load(o.a.member(0).at(e % results, j));
        if constexpr (hasAdded) added[e / 4][e % 4] = load(o.b.base + e % results);
    }
    const bool eachAdded = hasAdded && o.b.objStride;
    const float *x = o.x.base, *b = o.b.base;
    float* d = o.d.base;
    for (; count >= 4; count -= 4, x += 4 * terms, d += 4 * results) {
        Value totals[results];
        forEachConstant<results>([&](auto r) {
            Products<float, terms> products;
            forEachConstant<terms>([&](auto j) {
                constexpr auto place = [](int l) { return (4 * decltype(r)::value + l) / results * terms + decltype(j)::value; };
                constexpr int first = std::min(place(0), 4 * terms - 4);  // all four lanes lie among the four elements from here on
                const Value near = loadWhole<Value>(x + first);
                products.product[j] = matrix[r][j] * __builtin_shufflevector(near, near, place(0) - first, place(1) - first,
                                                                             place(2) - first, place(3) - first);
            });
            if constexpr (hasAdded) products.added = eachAdded ? loadWhole<Value>(b + 4 * r) : added[r];
            totals[r] = products.template sum<order, hasAdded>();
        });
        for (int r = 0; r < results; ++r) storeWhole(d + 4 * r, totals[r]);
        if (eachAdded) b += 4 * results;
    }
    return count;
}

}  // namespace vmkm::product
