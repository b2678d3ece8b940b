#pragma once
#include <algorithm>
#include <array>
#include <string_view>

#include "arithmetic/row.h"
#include "product/row_cursor.h"
#include "product/vector_orders.h"
#include "product/vector_shapes.h"

// Products d = A x + b of order 2 to 6 whose elements lie anywhere.
//
// Vectors are read before the results of the same object are written, so d may lie on x or b.
namespace vmkm::product {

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

// One result, from the elements of a row.
template <Order order, class T, std::size_t n, class Element>
[[gnu::always_inline]] inline T resultOf(const Element& element, const std::array<T, n>& vector, T added) {
    std::array<T, n + 2> terms{};
    for (std::size_t j = 0; j < n; ++j) terms[j] = element(j) * vector[j];
    terms[n] = added;
    T result = sum<order>(terms);
    asm("" : "+x"(result));  // else GCC mixes the rows, and runs out of registers
    return result;
}

// Elements that lie anywhere, one result after the other.
template <class T, Order order, Order lastOrder, int n, bool hasAdded, class Operands>
[[gnu::flatten]] void squaresApart(const Operands& o, int count, const VectorShape&) {
    const auto [a, x, b, d] = o;
    for (int k = 0; k < count; ++k) {
        std::array<T, n> vector, results, added{};
        const RowCursor from(x.member(k));
        for (int j = 0; j < n; ++j) vector[j] = load(from.at(j));
        if constexpr (hasAdded) {
            const RowCursor addedFrom(b.member(k));
            for (int i = 0; i < n; ++i) added[i] = load(addedFrom.at(i));
        }
        RowCursor row(a.member(k));
        const auto element = [&](int j) { return load(row.at(j)); };
        for (int i = 0; i < n - 1; ++i, row.next()) results[i] = resultOf<order>(element, vector, added[i]);
        results[n - 1] = resultOf<lastOrder>(element, vector, added[n - 1]);
        const RowCursor to(d.member(k));
        for (int i = 0; i < n; ++i) store(to.at(i), results[i]);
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
#pragma GCC unroll 2  // so short that the loop shows
    for (int k = 0; k < count; ++k) {
        std::array<Column, n + 2> terms{};
        std::array<T, n> vector;
        const auto from = x.member(k);
        for (int j = 0; j < n; ++j) vector[j] = load(from.at(0, j)), terms[j] = vector[j] * columns[j];
        if constexpr (hasAdded)
            terms[n] = Column::gather([&, added = b.member(k)](int i) { return load(added.at(0, std::min(i, n - 1))); });
        T last{};
        if constexpr (ownLastOrder)
            last = resultOf<lastOrder>([&](int j) { return load(a.member(0).at(n - 1, j)); }, vector, load(b.member(k).at(0, n - 1)));
        const auto to = d.member(k);
        sum<order>(terms).scatter([&](int i, T value) {
            if (i < n) store(to.at(0, i), i == n - 1 && ownLastOrder ? last : value);
        });
    }
}

// `oneMatrix`: for many vectors.
template <class T, Order order, Order lastOrder, int n, bool oneMatrix, bool hasAdded, class Operands>
constexpr VectorKernel<Operands>* apartKernel() {
    if constexpr (oneMatrix) return singleSquareApart<T, order, lastOrder, n, hasAdded, Operands>;
    else return squaresApart<T, order, lastOrder, n, hasAdded, Operands>;
}

}  // namespace vmkm::product
