#pragma once
#include "product/vector_kernels.h"

// Products d = A x + b of any size.
namespace vmkm::product {

// The sum of the products of a row and a vector, both of adjacent elements, in steps of whole registers.
template <class T, Stepping by> [[gnu::always_inline]] inline T sumAlongRow(const T* row, const T* vector, int terms) {
    constexpr int lanes = fullLanes<T>;
    using Value = Vector<T, lanes>;
    Value partial[by.partials / lanes] = {};
    int j = 0;
    for (; j + by.step <= terms; j += by.step)
        for (int l = 0; l < by.step; l += lanes)
            partial[l % by.partials / lanes] += loadWhole<Value>(row + j + l) * loadWhole<Value>(vector + j + l);
    T total = sum<additionsOfPartials<T, by.partials>()>([&](int l) { return T{partial[l / lanes][l % lanes]}; });
    for (; j < terms; ++j) total += load(row + j) * load(vector + j);
    return total;
}

// One row after the other where its elements are adjacent, else as many results at a time as a register has lanes.
template <class T, Summing summing, bool hasAdded, Adjacent adjacent, bool apart, class Matrices, class Source, class Result>
[[gnu::noinline, gnu::flatten]] void multiplyLarge(const Matrices& a, const Source& x, const Source& b, const Result& d, int count,
                                                   const VectorShape& shape) {
    constexpr int lanes = fullLanes<T>;
    constexpr Stepping usual = usualStepping<T>(summing);
    constexpr bool alongRows = adjacent == Adjacent::rows && usual.step >= lanes;
    const int terms = shape.terms, results = shape.results;
    for (int k = 0; k < count; ++k) {
        const Place place = k % 2 ? Place::second : k == count - 1 ? Place::last : Place::first;
        const int end = usualResults(summing, results, place);
        const auto matrix = a.member(k);
        const auto vector = x.member(k), added = b.member(k);
        const auto to = d.member(k);
        const auto multiplyBlock = [&]<int size>(int i, Constant<size>) __attribute__((always_inline)) {
            using Part = InRegisters<T, size>;
            const auto term = [&](std::ptrdiff_t j) __attribute__((always_inline)) {
                const auto column = adjacent == Adjacent::columns ? Part::load(matrix.at(0, j) + i)
                                                                  : Part::gather([&](int l) { return matrix.at(i + l, j); });
                return load(vector.at(0, j)) * column.part[0];
            };
            Part total{{sumIn<T, usual>(terms, term)}};
            if constexpr (hasAdded) total = total + read<T, size, apart>(added, i);
            write<apart>(to, i, total);
        };
        if constexpr (!alongRows) inBlocks<lanes>(0, end, multiplyBlock);
        for (int i = alongRows ? 0 : end; i < results; ++i) {
            const Stepping by = i < end ? usual : othersStepping<T>(summing, i - end, results - end, place);
            withSum<T>(by, [&]<int step, int partials>(const SteppedSum<T, step, partials>& sum) {
                if constexpr (alongRows && step >= lanes)
                    store(to.at(0, i), sumAlongRow<T, Stepping{step, partials}>(matrix.at(i, 0), vector.at(0, 0), terms));
                else store(to.at(0, i), sum(terms, [&](std::ptrdiff_t j) { return load(matrix.at(i, j)) * load(vector.at(0, j)); }));
            });
        }
    }
}

}  // namespace vmkm::product
