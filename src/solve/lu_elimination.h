#pragma once
#include <cstdint>
#include <limits>
#include <utility>

#include "arithmetic/lanes.h"
#include "arithmetic/numbers.h"
#include "frame/views.h"
#include "vmkm.h"

// Gaussian elimination with partial pivoting. No row moves in memory: `pivotOrder` says which one is the first row of the triangular
// factors, which the second and so on. Of each row, the multipliers replace what is left of the diagonal.
namespace vmkm {

template <class T> using Index = std::conditional_t<sizeof(T) == 4, int32_t, int64_t>;  // as wide as a T

// Of matrices of known order, of one or of several side by side: all in registers, or nearly so.
template <class T, int n, int lanes> struct PivotedRows {
    using Value = Side<T, lanes>;
    using Indices = Side<Index<T>, lanes>;

    static constexpr T leastPivot = 2 * std::numeric_limits<T>::min();

    Value rows[n][n];       // in the order of the pivots, once these are chosen
    Indices pivotOrder[n];  // where these rows are in memory

    // Returns how many rows are done when a pivot is too small, that of any of the matrices.
    [[gnu::always_inline]] int eliminate() {
        for (int i = 0; i < n; ++i) pivotOrder[i] = Indices{} + i;
#pragma GCC unroll 6
        for (int k = 0; k < n; ++k) {
            if (any((k < n - 1 ? exchange(k) : magnitude(rows[k][k])) < leastPivot)) return k;
            const Value reciprocal = 1 / rows[k][k];
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i) {
                rows[i][k] = k < n - 2 ? rows[i][k] * reciprocal : rows[i][k] / rows[k][k];
#pragma GCC unroll 6
                for (int j = k + 1; j < n; ++j) rows[i][j] = rows[i][j] - rows[k][j] * rows[i][k];
            }
        }
        return n;
    }

private:
    // Exchanges row k and the one with the largest element in column k, the first of several, and returns the magnitude of that element.
    // A NaN counts as the largest if it is in row k, and never elsewhere.
    [[gnu::always_inline]] Value exchange(int k) {
        Value largest = magnitude(rows[k][k]);
        if constexpr (lanes == 1) {
            int pivot = k;
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i)
                if (const T size = magnitude(rows[i][k]); size > largest) largest = size, pivot = i;
            std::swap(pivotOrder[k], pivotOrder[pivot]);
#pragma GCC unroll 6
            for (int j = 0; j < n; ++j) std::swap(rows[k][j], rows[pivot][j]);
        } else {
            Indices larger[n], later{};
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i) {
                const Value size = magnitude(rows[i][k]);
                larger[i] = size > largest;
                largest = larger[i] ? size : largest;
            }
#pragma GCC unroll 6
            for (int i = n - 1; i > k; --i) {
                const Indices chosen = larger[i] & ~later;
                later |= larger[i];
                const auto exchangeWhereChosen = [&](auto& a, auto& b) {
                    const auto old = a;
                    a = chosen ? b : a;
                    b = chosen ? old : b;
                };
                exchangeWhereChosen(pivotOrder[k], pivotOrder[i]);
#pragma GCC unroll 6
                for (int j = 0; j < n; ++j) exchangeWhereChosen(rows[k][j], rows[i][j]);
            }
        }
        return largest;
    }
};

// Machine code that several kernels share. For a single small matrix the way there would take too long.
template <class T, int n, int lanes> [[gnu::noinline]] int eliminateByCall(PivotedRows<T, n, lanes>& matrices) {
    return matrices.eliminate();
}

// Of a matrix of any order, in the memory of its destination.
template <Elements elements, class T, class Source, class Destination>
[[gnu::noinline]] vmkmStatusCode eliminate(const Source& source, int32_t* pivotOrder, const Destination& destination, std::ptrdiff_t n) {
    const auto src = known<elements>(source);
    const auto dst = known<elements>(destination);
    constexpr T leastPivot = std::numeric_limits<T>::epsilon();  // and not even this one
    const auto row = [=](std::ptrdiff_t k) { return std::ptrdiff_t{load(pivotOrder + k)}; };

    for (std::ptrdiff_t i = 0; i < n; ++i) {
        store(pivotOrder + i, static_cast<int32_t>(i));
        for (std::ptrdiff_t j = 0; j < n; ++j) store(dst.at(i, j), load(src.at(i, j)));
    }
    for (std::ptrdiff_t k = 0; k < n; ++k) {
        std::ptrdiff_t pivot = k;
        T largest = magnitude(load(dst.at(row(k), k)));
        for (std::ptrdiff_t i = k + 1; i < n; ++i)
            if (const T size = magnitude(load(dst.at(row(i), k))); size > largest) largest = size, pivot = i;
        if (largest <= leastPivot) return vmkmErrSingularMatrix;
        const std::ptrdiff_t pivotRow = row(pivot);
        store(pivotOrder + pivot, static_cast<int32_t>(row(k)));
        store(pivotOrder + k, static_cast<int32_t>(pivotRow));

        const T reciprocal = 1 / load(dst.at(pivotRow, k));
        for (std::ptrdiff_t i = k + 1; i < n; ++i) {
            const std::ptrdiff_t r = row(i);
            const T multiplier = load(dst.at(r, k)) * reciprocal;
            store(dst.at(r, k), multiplier);
            std::ptrdiff_t j = k + 1;
            if constexpr (elements == Elements::adjacent) {
                using Several = Vector<T, fullLanes<T>>;
                T *const to = dst.at(r, 0), *const from = dst.at(pivotRow, 0);
                for (; j + fullLanes<T> <= n; j += fullLanes<T>) {
                    const Several rest = loadWhole<Several>(to + j) - loadWhole<Several>(from + j) * multiplier;
                    std::memcpy(static_cast<void*>(to + j), &rest, sizeof rest);
                }
            }
            for (; j < n; ++j) store(dst.at(r, j), load(dst.at(r, j)) - load(dst.at(pivotRow, j)) * multiplier);
        }
    }
    return vmkmOk;
}

}  // namespace vmkm
