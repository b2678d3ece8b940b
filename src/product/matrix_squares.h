#pragma once
#include "arithmetic/lanes.h"
#include "arithmetic/row.h"
#include "frame/views.h"
#include "product/matrix_orders.h"
#include "product/row_cursor.h"

// Products of square matrices of order 3 to 6, which fit the registers: d = a b.
//
// All of b is read before d is written, and row i of a before row i of d: so d may lie on b, and on an a that is used as stored.
namespace vmkm::product {

// A matrix whose rows hold adjacent elements or, where it is used transposed, its columns.
template <class T, bool transposed> struct AdjacentMatrix {
    T* base;
    std::ptrdiff_t stride;

    explicit AdjacentMatrix(const Matrix<T>& m) : base(m.base), stride(transposed ? m.elemStride : m.rowStride) {}
    T* at(std::ptrdiff_t i, std::ptrdiff_t j) const { return transposed ? shifted(base, j * stride) + i : shifted(base, i * stride) + j; }
};

template <int n, class M, class T> [[gnu::always_inline]] inline void loadRows(Row<T, n> (&rows)[n], const M& m) {
    RowCursor from(m);
    for (int i = 0; i < n; ++i, from.next()) rows[i] = Row<T, n>::gather([&](int j) { return load(from.at(j)); });
}
template <int n, class T> [[gnu::always_inline]] inline void loadRows(Row<T, n> (&rows)[n], const AdjacentMatrix<const T, false>& m) {
    for (int i = 0; i < n; ++i) rows[i] = Row<T, n>::load(m.at(i, 0));
}
template <int n, class T>
    requires(n >= fullLanes<T>)
[[gnu::always_inline]] inline void loadRows(Row<T, n> (&rows)[n], const AdjacentMatrix<const T, true>& m) {
    constexpr int lanes = fullLanes<T>;
    Vector<T, lanes> heads[n];
    loadAdjacent<n, lanes, T>(heads, [&](int j) { return m.at(0, j); });
    for (int i = 0; i < n; ++i) rows[i] = {heads[i], Row<T, n - lanes>::gather([&](int j) { return load(m.at(i, j)); }, lanes)};
}

template <class T, int n, class M> [[gnu::always_inline]] inline void storeRow(const RowCursor<M>& to, const Row<T, n>& row) {
    row.scatter([&](int j, T value) { store(to.at(j), value); });
}
template <class T, int n> [[gnu::always_inline]] inline void storeRow(const RowCursor<AdjacentMatrix<T, false>>& to, const Row<T, n>& row) {
    row.store(to.at(0));
}

template <class T, int n, ProductOrders orders = firstProductFirst, class A, class B, class D>
[[gnu::always_inline]] inline void multiplySquares(const A& a, const B& b, const D& d) {
    Row<T, n> rows[n];
    loadRows(rows, b);
    RowCursor from(a);
    RowCursor to(d);
    const auto row = [&]<int i>() __attribute__((always_inline)) {
        T factors[n];
        for (int k = 0; k < n; ++k) factors[k] = load(from.at(k));
        const auto product = [&](std::ptrdiff_t k) __attribute__((always_inline)) { return factors[k] * rows[k]; };
        if constexpr (orders == firstProductFirst) {
            Row<T, n> sum = product(0);
            for (int k = 1; k < n; ++k) sum = sum + product(k);
            storeRow(to, sum);
        } else {
            storeRow(to, sumIn<T, orders.of(i, n)>(n, product));
        }
        from.next(), to.next();
    };
    [&]<int... i>(std::integer_sequence<int, i...>) { (row.template operator()<i>(), ...); }
    (std::make_integer_sequence<int, n>{});
}

// In single precision and order 4 a row is one register, from which its elements are spread faster than from memory.
// All of a is read before d is written, too.
template <bool transposed, class B>
[[gnu::always_inline]] inline void multiply4x4(const AdjacentMatrix<const float, transposed>& a, const B& b,
                                               const AdjacentMatrix<float, false>& d) {
    using Four = Vector<float, 4>;
    using Bits = Vector<int, 4>;
    Row<float, 4> stored[4], rows[4];
    for (int i = 0; i < 4; ++i) stored[i] = Row<float, 4>::load(transposed ? a.at(0, i) : a.at(i, 0));
    loadRows(rows, b);
    const auto product = [&](int i, int k) __attribute__((always_inline)) {
        const int from = transposed ? k : i, lane = transposed ? i : k;
        return Four(__builtin_shuffle(Bits(stored[from].head), Bits{lane, lane, lane, lane})) * rows[k].head;
    };
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) Row<float, 4>{((product(i, 0) + product(i, 1)) + product(i, 2)) + product(i, 3), {}}.store(d.at(i, 0));
}

}  // namespace vmkm::product
