#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "frame/views.h"
#include "product/matrix_orders.h"

// Products of matrices of any shape, as of small ones, but the rows of b lie on the stack: up to eight columns of it at a time.
namespace vmkm::product {

template <class T, int columns> constexpr int mostRows = 48 * 1024 / sizeof(InRegisters<T, columns>);  // the nearest cache holds them

template <int columns, class T>
[[gnu::noinline]] void multiplyColumns(const ProductShape& shape, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    using Row = InRegisters<T, columns>;
    const int rows = shape.rows, inner = shape.inner;
    const bool adjacent = b.elemStride == sizeof(T) && d.elemStride == sizeof(T);  // else each element is read and written alone
    Row rowsOfB[mostRows<T, columns>];
    for (int l = 0; l < inner; ++l) rowsOfB[l] = adjacent ? Row::load(b.at(l, 0)) : Row::gather([&](int j) { return b.at(l, j); });

    const auto multiplyRows = [&](int first, int end) {
        withSum<T>(
            shape.orders.of(first, rows), [&](const auto& sum) __attribute__((always_inline)) {
                for (int i = first; i < end; ++i) {
                    const Matrix<const T> from{a.at(i, 0), 0, a.elemStride};
                    const Row row = sum(
                        inner, [&](std::ptrdiff_t l) __attribute__((always_inline)) { return load(from.at(0, l)) * rowsOfB[l]; });
                    if (adjacent) row.store(d.at(i, 0));
                    else row.scatter([&](int j) { return d.at(i, j); });
                }
            });
    };
    const int grouped = rows - rows % 4;  // their sums go in the same steps
    if (grouped) multiplyRows(0, grouped);
    for (int i = grouped; i < rows; ++i) multiplyRows(i, i + 1);
}

// One element after the other.
template <class T, class A, class B, class D> void multiplyEachElement(const ProductShape& shape, const A& a, const B& b, const D& d) {
    for (int i = 0; i < shape.rows; ++i)
        withSum<T>(shape.orders.of(i, shape.rows), [&](const auto& sum) {
            for (int j = 0; j < shape.columns; ++j)
                store(d.at(i, j), sum(shape.inner, [&](std::ptrdiff_t l) { return load(a.at(i, l)) * load(b.at(l, j)); }));
        });
}

template <class T> void multiplyLarge(const ProductShape& shape, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    if (shape.inner > mostRows<T, 4>) return multiplyEachElement<T>(shape, a, b, d);
    const int most = shape.inner <= mostRows<T, 8> ? 8 : 4;
    for (int j = 0; j < shape.columns; j += most)
        withConstant<1, 8>(std::min(most, shape.columns - j),
                           [&](auto columns) { multiplyColumns<columns, T>(shape, a, b.columnsFrom(j), d.columnsFrom(j)); });
}

}  // namespace vmkm::product
