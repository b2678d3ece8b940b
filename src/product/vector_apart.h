#pragma once
#include <algorithm>
#include <array>
#include <string_view>

#include "arithmetic/row.h"
#include "product/vector_orders.h"
#include "product/vector_shapes.h"

// Products d = A x + b of order 2 to 6 whose elements lie anywhere.
//
// Vectors are read before the results of the same object are written, so d may lie on x or b.
namespace vmkm {

// The columns of a single matrix, the last element repeated up to `width`. A function of its own, so that not every kernel holds the code;
// by value, so that GCC knows that storing results leaves them alone.
template <class T, int n, int width, class M> [[gnu::noinline]] std::array<Row<T, width>, n> columnsOf(const M& matrix) {
    std::array<Row<T, width>, n> columns;
    for (int j = 0; j < n; ++j) {
        T column[width];
        for (int i = 0; i < width; ++i) column[i] = load(matrix.at(std::min(i, n - 1), j));
        columns[j] = Row<T, width>::load(column);
    }
    return columns;
}

// Result i of object k.
template <Order order, int n, bool hasAdded, class T, class A, class B>
[[gnu::always_inline]] inline T resultOf(const A& matrix, const T (&vector)[n], const B& b, std::ptrdiff_t k, int i) {
    std::array<T, n + 2> terms{};
    for (int j = 0; j < n; ++j) terms[j] = load(matrix.at(i, j)) * vector[j];
    if constexpr (hasAdded) terms[n] = load(b.member(k).at(0, i));
    return sum<order>(terms);
}

// Elements that lie anywhere, one result after the other.
template <class T, Order order, Order lastOrder, int n, bool hasAdded, class Operands>
[[gnu::flatten]] void squaresApart(const Operands& o, int count, const VectorShape&) {
    const auto [a, x, b, d] = o;
    for (int k = 0; k < count; ++k) {
        const auto matrix = a.member(k), from = x.member(k);
        const auto result = d.member(k);
        T vector[n], results[n];
        for (int j = 0; j < n; ++j) vector[j] = load(from.at(0, j));
        for (int i = 0; i < n - 1; ++i) results[i] = resultOf<order, n, hasAdded>(matrix, vector, b, k, i);
        results[n - 1] = resultOf<lastOrder, n, hasAdded>(matrix, vector, b, k, n - 1);
        for (int i = 0; i < n; ++i) store(result.at(0, i), results[i]);
    }
}
// The same for a single matrix: its columns times the elements of x.
template <class T, Order order, Order lastOrder, int n, bool hasAdded, class Operands>
[[gnu::flatten]] void singleSquareApart(const Operands& o, int count, const VectorShape&) {
    constexpr bool ownLastOrder = std::string_view(order.text) != std::string_view(lastOrder.text);
    const auto [a, x, b, d] = o;
    constexpr int width = sizeof(T) == 4 && n == 3 ? 4 : n;  // one register in place of two
    using Column = Row<T, width>;
    const auto columns = columnsOf<T, n, width>(a.member(0));
    for (int k = 0; k < count; ++k) {
        const auto from = x.member(k);
        const auto result = d.member(k);
        std::array<Column, n + 2> terms{};
        T vector[n];
        for (int j = 0; j < n; ++j) vector[j] = load(from.at(0, j)), terms[j] = vector[j] * columns[j];
        if constexpr (hasAdded)
            terms[n] = Column::gather([&, added = b.member(k)](int i) { return load(added.at(0, std::min(i, n - 1))); });
        T last{};
        if constexpr (ownLastOrder) last = resultOf<lastOrder, n, hasAdded>(a.member(0), vector, b, k, n - 1);
        sum<order>(terms).scatter([&](int i, T value) {
            if (i < n) store(result.at(0, i), i == n - 1 && ownLastOrder ? last : value);
        });
    }
}

}  // namespace vmkm
