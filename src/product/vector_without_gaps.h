#pragma once
#include "arithmetic/constants.h"
#include "product/vector_kernels.h"

// Products d = A x + b of arrays whose objects follow each other without gaps: results fill every register, also across two objects.
namespace vmkm::product {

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

// One matrix of up to three rows and columns and an array of vectors, or one vector and an array of matrices. The rows of all matrices are
// those of a single one: `results` is 1 then. Lane l of register r is element r * lanes + l of the results.
template <class T, RowOrder order, int terms, int results, Each each, Adjacent adjacent, class Operands>
[[gnu::noinline, gnu::flatten]] int multiplyWithoutGaps(const Operands& o, int count, const VectorShape& shape, int) {
    constexpr bool rows = adjacent == Adjacent::rows;
    constexpr int lanes = fullLanes<T>, members = results == 6 ? lanes / 2 : rows && terms <= 4 ? 2 * lanes : lanes;
    constexpr int registers = members * results / lanes;
    using Value = Vector<T, lanes>;
    std::ptrdiff_t left = std::ptrdiff_t{count} * (rows ? shape.results : 1);
    if (rows && left < members) return count;

    Value single[each.matrix ? 1 : registers][terms], added[registers] = {};  // what is the same for all
    const auto vectorInRow = WholeRow<T, terms>::load(o.x.base);
    if constexpr (each.matrix)
        for (int j = 0; j < terms; ++j) single[0][j] = filled(load(o.x.base + j));
    else
        for (int e = 0; e < registers * lanes; ++e)
            for (int j = 0; j < terms; ++j) single[e / lanes][j][e % lanes] = load(o.a.member(0).at(e % results, j));
    const bool eachAdded = each.hasAdded && o.b.objStride;
    for (int e = 0; each.hasAdded && e < registers * lanes; ++e) added[e / lanes][e % lanes] = load(o.b.base + e % results);

    const T *a = o.a.base, *x = o.x.base, *b = o.b.base;
    T* d = o.d.base;
    const auto multiplyGroup = [&]() __attribute__((always_inline)) {
        Value totals[registers];
        forEachConstant<registers>([&](auto r) {
            constexpr int member = r * lanes / results, i = r * lanes % results;
            const T* const first = a + member * terms * results;
            Products<T, terms> products;
            if constexpr (!each.matrix) {
                forEachConstant<terms>([&](auto j) {
                    constexpr auto place = [](int l) { return (4 * decltype(r)::value + l) / results * terms + decltype(j)::value; };
                    constexpr int begin = std::min(place(0), 4 * terms - 4);  // all four lanes lie among the four elements from here on
                    const Value near = loadWhole<Value>(x + begin);
                    products.product[j] = single[r][j] * __builtin_shufflevector(near, near, place(0) - begin, place(1) - begin,
                                                                                 place(2) - begin, place(3) - begin);
                });
            } else if constexpr (!rows) {
                products.ofColumns(single[0], [&](int j) {
                    return joined<std::min(lanes, results - i), Value>(first + j * results + i, first + (terms + j) * results);
                });
            } else if constexpr (terms < 4) {
                Value columns[terms];
                const auto whole = [&](int r) { return loadWhole<Value>(first + r * lanes); };
                if constexpr (terms == 2) columns[0] = whole(0), columns[1] = whole(1), partBlock<2>(columns);
                else if constexpr (lanes == 2 && terms == 3) {
                    columns[0] = __builtin_shufflevector(whole(0), whole(1), 0, 3);
                    columns[1] = __builtin_shufflevector(whole(0), whole(2), 1, 2);
                    columns[2] = __builtin_shufflevector(whole(1), whole(2), 0, 3);
                } else loadAdjacent<terms, lanes, T>(columns, [&](int l) { return first + l * terms; });
                products.ofColumns(single[0], [&](int j) { return columns[j]; });
            } else {
                products.template ofRows<0, lanes>(vectorInRow, Matrix<const T>{first, terms * sizeof(T), sizeof(T)}, 0);
            }
            if constexpr (each.hasAdded) products.added = eachAdded ? loadWhole<Value>(b + r * lanes) : added[r];
            totals[r] = products.template sum<order, each.hasAdded>();
        });
        for (int r = 0; r < registers; ++r) storeWhole(d + r * lanes, totals[r]);
        if constexpr (each.matrix) a += members * terms * results;
        else x += members * terms;
        if (eachAdded) b += members * results;
        d += members * results;
    };
    for (; left >= members; left -= members) multiplyGroup();
    if constexpr (!rows) return left;
    a -= (members - left) * terms, d -= members - left;  // some rows once more
    if (left > 0) multiplyGroup();
    return 0;
}

}  // namespace vmkm::product
