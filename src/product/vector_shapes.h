#pragma once
#include "arithmetic/lanes.h"
#include "arithmetic/row.h"
#include "product/many_objects.h"
#include "product/vector_orders.h"

// Products d = A x + b of any shape: `results` sums of `terms` products each.
namespace vmkm::product {

template <class T, template <class> class Array> struct VectorOperands {
    Array<const T> a, x, b;
    Array<T> d;
};
struct VectorShape {
    int terms, results;
    bool hasAdded;  // there is a b
    Summing summing;
};

template <class Operands> using VectorKernel = Kernel<Operands, VectorShape>;

// Which elements of A are adjacent: those of a row, those of a column, or none for sure. Those of the vectors are, too, then.
enum class Adjacent { none, rows, columns };

// Results i to i + lanes - 1 of one object, summed in steps of `most` vectors along its rows.
template <class T, int most, class A>
[[gnu::always_inline]] inline Vector<T, fullLanes<T>> sumsAlongRows(const Matrix<A>& matrix, int i, const T* vector, int terms) {
    constexpr int lanes = fullLanes<T>;
    using V = Row<T, lanes>;
    Vector<T, lanes> partials[most][lanes] = {};
    std::ptrdiff_t l = 0;
    for (; l + most * lanes <= terms; l += most * lanes)
        for (int v = 0; v < most; ++v)
            for (int j = 0; j < lanes; ++j)
                partials[v][j] = partials[v][j] + V::load(matrix.at(i + j, 0) + l + v * lanes).head * V::load(vector + l + v * lanes).head;
    if (most == 2)
        for (int j = 0; j < lanes; ++j) partials[0][j] = partials[0][j] + partials[1][j];
    transpose(partials[0]);
    auto totals = sum<partialsOrder<T, lanes>()>(partials[0]);
    for (; l < terms; ++l) totals = totals + V::gather([&](int j) { return load(matrix.at(i + j, l)); }).head * load(vector + l);
    return totals;
}

// As many results at a time as there are lanes, while they are summed in the same steps.
template <class T, Adjacent adjacent, class Operands>
[[gnu::flatten]] void vectorShapes(const Operands& o, int count, const VectorShape& shape) {
    constexpr int lanes = fullLanes<T>;
    const auto [terms, results, hasAdded, summing] = shape;
    for (int k = 0; k < count; ++k) {
        const Place place = k % 2 ? Place::second : k == count - 1 ? Place::last : Place::first;
        const auto matrix = o.a.member(k);
        const auto vector = o.x.member(k);
        const auto result = o.d.member(k);
        const auto finish = [&](int i, T total) { store(result.at(0, i), hasAdded ? total + load(o.b.member(k).at(0, i)) : total); };
        const auto steps = [&](int i) {
            const Stepping by = adjacent == Adjacent::none ? Stepping{1, 1} : steppingOf<T>(summing, i, results, place);
            return terms < by.step ? Stepping{1, 1} : by;
        };
        for (int i = 0; i < results;) {
            const Stepping by = steps(i);
            int end = i + 1;
            while (end < results && steps(end) == by) ++end;
            const auto several = [&](const auto& sums) {
                for (; i + lanes <= end; i += lanes) {
                    const Vector<T, lanes> totals = sums();
                    for (int j = 0; j < lanes; ++j) finish(i + j, totals[j]);
                }
            };
            if constexpr (adjacent == Adjacent::rows) {
                const T* from = vector.at(0, 0);
                if (by == Stepping{lanes, lanes}) several([&] { return sumsAlongRows<T, 1>(matrix, i, from, terms); });
                if (by == Stepping{2 * lanes, 2 * lanes}) several([&] { return sumsAlongRows<T, 2>(matrix, i, from, terms); });
            }
            withSum<T>(by, [&]<class Sum>(const Sum& sum) {
                if constexpr (Sum::by.step == 1 || (adjacent == Adjacent::columns && Sum::by == Stepping{lanes, lanes}))
                    several([&] {
                        return sum(terms, [&](std::ptrdiff_t l) {
                            using Column = Row<T, lanes>;
                            Column column;
                            if constexpr (adjacent == Adjacent::columns) column = Column::load(matrix.at(i, l));
                            else column = Column::gather([&](int j) { return load(matrix.at(i + j, l)); });
                            return column.head * load(vector.at(0, l));
                        });
                    });
                for (; i < end; ++i) finish(i, sum(terms, [&](std::ptrdiff_t l) { return load(matrix.at(i, l)) * load(vector.at(0, l)); }));
            });
        }
    }
}

}  // namespace vmkm::product
