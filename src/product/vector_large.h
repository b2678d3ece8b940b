#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/vector_call.h"

// Products d = A x + b of any size. d may lie on b, but not on x, which is read again for each block of results.
namespace vmkm::product {

// The sums of the products of a vector and `rows` rows from i on, in steps of whole registers.
template <class T, Stepping by, int rows>
InRegisters<T, rows> sumsAlongRows(const Matrix<const T>& matrix, std::ptrdiff_t i, const T* vector, int terms) {
    constexpr int lanes = fullLanes<T>, registers = by.partials / lanes;
    using Rows = InRegisters<T, rows>;
    using Value = Lanes<T, lanes>;
    Value partial[registers][std::max(rows, lanes)] = {};  // of each row: by.partials partial sums
    const T* row[rows];
    for (int r = 0; r < rows; ++r) row[r] = matrix.at(i + r, 0);
    std::ptrdiff_t j = 0;
#pragma GCC unroll 2
    for (; j + by.step <= terms; j += by.step)
        for (int l = 0; l < by.step; l += lanes)
            for (int r = 0; r < rows; ++r)
                partial[l / lanes % registers][r] += loadRegister<Value>(row[r] + j + l) * loadRegister<Value>(vector + j + l);
    for (int left = registers / 2; left > 0; left /= 2)  // pairs, as additionsOfPartials says
        for (int p = 0; p < left; ++p)
            for (int r = 0; r < rows; ++r) partial[p][r] = partial[2 * p][r] + partial[2 * p + 1][r];
    Rows total;
    for (int r = 0; r < Rows::registers; ++r) {
        Value ofRows[lanes];
        std::copy_n(partial[0] + Rows::first(r), lanes, ofRows);
        total.part[r] = sumsOfLanes(ofRows);
    }
    for (; j < terms; ++j) total = total + load(vector + j) * Rows::loadApart([&](int r) { return row[r] + j; });
    return total;
}

// The same sums, but in turn.
template <class T, int rows> InRegisters<T, rows> sumsInTurn(const Matrix<const T>& matrix, std::ptrdiff_t i, const T* vector, int terms) {
    constexpr int lanes = fullLanes<T>;
    using Rows = InRegisters<T, rows>;
    using Value = Lanes<T, lanes>;
    const T* row[rows];
    for (int r = 0; r < rows; ++r) row[r] = matrix.at(i + r, 0);
    Rows total{};
    std::ptrdiff_t j = 0;
    for (; j + lanes <= terms; j += lanes)
        for (int r = 0; r < Rows::registers; ++r) {
            Value product[lanes];
            for (int l = 0; l < lanes; ++l)
                product[l] = loadRegister<Value>(row[std::min(Rows::first(r) + l, rows - 1)] + j) * loadRegister<Value>(vector + j);
            transpose(product);
            for (int l = 0; l < lanes; ++l) total.part[r] += product[l];
        }
    for (; j < terms; ++j) total = total + load(vector + j) * Rows::loadApart([&](int r) { return row[r] + j; });
    return total;
}

// Results i to i + size - 1 of one member, which have the usual additions.
template <StepRule rule, bool hasAdded, Lines lines, int size, class M, class V, class D>
void multiplyBlockOfRows(const M& matrix, const V& vector, const V& added, const D& to, std::ptrdiff_t i, int terms) {
    using T = std::remove_pointer_t<decltype(to.at(0, 0))>;
    using Results = InRegisters<T, size>;
    constexpr Stepping usual = usualStepping<T>(rule);
    const auto term = [&](std::ptrdiff_t j) {
        if constexpr (lines == Lines::columns) return load(vector.at(0, j)) * Results::load(matrix.at(i, j));
        else return load(vector.at(0, j)) * Results::loadApart([&](int l) { return matrix.at(i + l, j); });
    };
    Results total;
    if constexpr (lines == Lines::rows && usual == inTurn) total = sumsInTurn<T, size>(matrix, i, vector.at(0, 0), terms);
    else if constexpr (lines == Lines::rows) total = sumsAlongRows<T, usual, size>(matrix, i, vector.at(0, 0), terms);
    else total = sumIn<T, usual>(terms, term);
    if constexpr (hasAdded) total = total + Results::loadApart([&](int l) { return added.at(0, i + l); });
    if constexpr (lines == Lines::none) total.storeApart([&](int l) { return to.at(0, i + l); });
    else total.store(to.at(0, i));
}

// Many results at a time: fewer sums would wait for their additions. The last ones, where they have their own additions, follow one by one.
template <StepRule rule, bool hasAdded, Lines lines, class Source, class Result>
[[gnu::noinline]] void multiplyLongRows(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms,
                                        int results) {
    static_assert(!hasAdded || rule == StepRule::inTurn);  // the last ones add no b
    using T = typename Result::Element;
    for (int k = 0; k < count; ++k) {
        const Place place = placeOf(k, count);
        const int usual = usualRows(rule, results, place);
        const auto matrix = a.member(k);
        const auto vector = x.member(k), added = b.member(k);
        const auto to = d.member(k);
        std::ptrdiff_t i = 0;
        const auto multiplyBlocks = [&](auto size) {
            for (; i + size <= usual; i += size) multiplyBlockOfRows<rule, hasAdded, lines, size>(matrix, vector, added, to, i, terms);
        };
        if constexpr (lines == Lines::columns && rule == StepRule::inTurn) multiplyBlocks(Constant<8 * fullLanes<T>>{});
        if constexpr (lines == Lines::columns) multiplyBlocks(Constant<4 * fullLanes<T>>{});
        multiplyBlocks(Constant<4>{});
        withConstant<1, 3>(usual - i, multiplyBlocks);
        for (i = usual; i < results; ++i) {
            const auto storeSum = [&]<int step, int partials>(const SteppedSum<T, step, partials>& sum) {
                if constexpr (lines == Lines::rows && partials > 1)
                    sumsAlongRows<T, Stepping{step, partials}, 1>(matrix, i, vector.at(0, 0), terms).store(to.at(0, i));
                else store(to.at(0, i), sum(terms, [&](std::ptrdiff_t j) { return load(matrix.at(i, j)) * load(vector.at(0, j)); }));
            };
            withSum<T>(lastStepping<T>(rule, i - usual, results - usual, place), storeSum);
        }
    }
}

}  // namespace vmkm::product
