/*
 * Goes through the members one by one and makes their results in blocks that share a register:
 * full ones, then a shorter one, then single rows for results that are summed in other steps. A
 * block is summed either along its rows, as registers of partial sums that are transposed at the
 * end, or column by column, each times one element of x. x is read again for each block, after
 * earlier results have been stored, so d must not lie on it.
 */
#pragma once
#include "arithmetic/constants.h"
#include "product/vector_kernels.h"

// Products d = A x + b of sizes that are known at run time only.
namespace vmkm::product {

// The sums of `size` results from row i on, in steps of whole registers along rows of adjacent elements.
template <class T, Stepping by, int size>
[[gnu::always_inline]] inline Vector<T, fullLanes<T>> sumsAlongRows(const Matrix<const T>& matrix, int i, const T* vector, int terms) {
    constexpr int lanes = fullLanes<T>, registers = by.partials / lanes;
    using Value = Vector<T, lanes>;
    // partials[v][r] belongs to row i + r. Rows from `size` on stay zero, so the transposition
    // below has a full square for a short block too.
    Value partials[registers][lanes] = {};
    std::ptrdiff_t l = 0;
    // Stops when a whole step no longer fits: with steps of 8 and 11 terms, 0 to 7 are summed
    // here, 8 to 10 below.
    for (; l + by.step <= terms; l += by.step)
        for (int v = 0; v < registers; ++v)
            for (int r = 0; r < size; ++r)
                partials[v][r] += loadWhole<Value>(matrix.at(i + r, 0) + l + v * lanes) * loadWhole<Value>(vector + l + v * lanes);
    for (int r = 0; registers == 2 && r < size; ++r) partials[0][r] += partials[1][r];
    // Rows become lanes: partials[0][p] then holds partial sum p of each row, and adding the
    // registers leaves each row's total in its own lane.
    transpose(partials[0]);
    Value totals = sum<partialsOrder<T, lanes>()>(partials[0]);
    for (; l < terms; ++l) totals += WholeRow<T, size>::gather([&](int r) { return matrix.at(i + r, l); }).part[0] * load(vector + l);
    return totals;
}

constexpr int mostCopied = 2048;  // elements of a single matrix

// As many results at a time as a register has lanes, while they are summed in the same steps.
template <class T, Summing summing, Each each, Adjacent adjacent, class Operands>
[[gnu::noinline, gnu::flatten]] void multiplyAnyVectors(const Operands& o, int count, const VectorShape& shape) {
    constexpr int lanes = fullLanes<T>;
    constexpr Stepping usual = usualStepping<T>(summing);
    const int terms = shape.terms, results = shape.results;
    if constexpr (adjacent == Adjacent::rows && !each.matrix)
        if (count > 8 && std::int64_t{terms} * results <= mostCopied) {  // then its columns are adjacent
            T columns[mostCopied];
            // Element (i, j) goes to j * results + i, which the strides below give in bytes: with
            // 3 results, (1, 2) lies at 7.
            for (int j = 0, e = 0; j < terms; ++j)
                for (int i = 0; i < results; ++i, ++e) columns[e] = load(o.a.member(0).at(i, j));
            const T* const base = columns;
            auto a = o.a;
            // Where operands list their objects' addresses, `base` becomes the list. It and the
            // copy are locals, which must last until the call below returns.
            if constexpr (requires { a.objects; }) a.objects = &base, a.offset = 0;
            else a.base = base;
            a.rowStride = sizeof(T), a.elemStride = results * sizeof(T);
            return multiplyAnyVectors<T, summing, each, Adjacent::columns, Operands>({a, o.x, o.b, o.d}, count, shape);
        }
    const int inPairs = usualResults(summing, results, Place::first), inLast = usualResults(summing, results, Place::last);
    for (int k = 0; k < count; ++k) {
        // An odd k comes first in the choice: four members are first, second, first, second, while
        // the fifth of five is last.
        const Place place = k % 2 ? Place::second : k == count - 1 ? Place::last : Place::first;
        const int end = place == Place::last ? inLast : inPairs;
        const auto matrix = o.a.member(k);
        const auto vector = asVectors(o.x).member(k);
        const auto added = asVectors(o.b).member(k);
        const auto to = asVectors(o.d).member(k);
        const auto block = [&]<int size>(int i) __attribute__((always_inline)) {
            using Column = WholeRow<T, size>;
            Column totals;
            // Steps shorter than a register can't load whole registers along a row, so these go
            // column by column.
            if constexpr (adjacent == Adjacent::rows && usual.step >= lanes)
                totals.part[0] = sumsAlongRows<T, usual, size>(matrix, i, vector.at(0, 0), terms);
            else
                totals.part[0] = sumIn<T, usual>(
                    terms, [&](std::ptrdiff_t l) __attribute__((always_inline)) {
                        if constexpr (adjacent == Adjacent::columns)
                            return load(vector.at(0, 0) + l) * Column::load(matrix.at(i, l)).part[0];
                        else return load(vector.at(0, l)) * Column::gather([&](int r) { return matrix.at(i + r, l); }).part[0];
                    });
            if constexpr (each.hasAdded) totals = totals + loadVector<adjacent, 0, Column>(added, i);
            storeVector<adjacent, 0>(to, i, totals);
        };
        int i = 0;
        for (; i + lanes <= end; i += lanes) block.template operator()<lanes>(i);
        // With 4 lanes and end = 7, the loop leaves i = 4 and this makes a block of 3.
        if (withConstant<1, lanes - 1>(
                end - i, [&](auto size) __attribute__((always_inline)) { block.template operator()<size>(i); }))
            i = end;
        // The stepping depends on a row's position among these remaining ones, hence the
        // differences from `end`.
        for (; i < results; ++i)
            withSum<T>(othersStepping<T>(summing, i - end, results - end, place), [&](const auto& sum) {
                store(to.at(0, i), sum(terms, [&](std::ptrdiff_t l) { return load(matrix.at(i, l)) * load(vector.at(0, l)); }));
            });
    }
}

}  // namespace vmkm::product
