#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "frame/views.h"
#include "product/matrix_additions.h"

// Products of matrices of any shape, as of small ones, but the rows of b lie on the stack: eight or up to four columns of it at a time.
namespace vmkm::product {

template <class T, int columns> constexpr int mostRows = 48 * 1024 / sizeof(InRegisters<T, columns>);  // the nearest cache holds them

// Rows whose sums go in the same steps. All sizes are copies, which no result can overwrite.
template <int columns, class T, class Sum>
void multiplyRows(const Sum& sum, int rows, int inner, bool adjacent, Matrix<const T> a, const InRegisters<T, columns>* rowsOfB,
                  Matrix<T> d) {
    for (int i = 0; i < rows; ++i) {
        const auto row = sum(inner, [&](std::ptrdiff_t l) { return load(a.at(0, l)) * rowsOfB[l]; });
        if (adjacent) row.store(d.base);
        else row.scatter([&](int j) { return d.at(0, j); });
        a.base = a.at(1, 0);
        d.base = d.at(1, 0);
    }
}

template <int columns, class T>
void multiplyColumns(const ProductShape& shape, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    using Row = InRegisters<T, columns>;
    const int rows = shape.rows, inner = shape.inner;
    const bool adjacent = b.elemStride == sizeof(T) && d.elemStride == sizeof(T);  // else each element is read and written alone
    Row rowsOfB[mostRows<T, columns>];
    if (adjacent)
        for (int l = 0; l < inner; ++l) rowsOfB[l] = Row::load(b.at(l, 0));
    else
        for (int l = 0; l < inner; ++l) rowsOfB[l] = Row::gather([&](int j) { return b.at(l, j); });

    int end;
    for (int i = 0; i < rows; i = end) {
        const Stepping by = shape.additions.template ofRow<T>(i, rows);
        end = std::max(i + 1, rows - rows % 4);
        while (end < rows && shape.additions.template ofRow<T>(end, rows) == by) ++end;
        withSum<T>(by, [&](const auto& sum) {
            multiplyRows<columns, T>(sum, end - i, inner, adjacent, {a.at(i, 0), a.rowStride, a.elemStride}, rowsOfB,
                                     {d.at(i, 0), d.rowStride, d.elemStride});
        });
    }
}

// One element after the other.
template <class T, class A, class B, class D> void multiplyEachElement(const ProductShape& shape, const A& a, const B& b, const D& d) {
    for (int i = 0; i < shape.rows; ++i)
        withSum<T>(shape.additions.template ofRow<T>(i, shape.rows), [&](const auto& sum) {
            for (int j = 0; j < shape.columns; ++j)
                store(d.at(i, j), sum(shape.inner, [&](std::ptrdiff_t l) { return load(a.at(i, l)) * load(b.at(l, j)); }));
        });
}

template <class T> void multiplyLarge(const ProductShape& shape, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    if (shape.inner > mostRows<T, 4>) return multiplyEachElement<T>(shape, a, b, d);
    for (int j = 0; j < shape.columns;) {
        const int left = shape.columns - j;
        const auto multiply = [&](auto columns) { multiplyColumns<columns, T>(shape, a, b.columnsFrom(j), d.columnsFrom(j)); };
        if (left >= 8 && shape.inner <= mostRows<T, 8>) {
            multiply(Constant<8>{});
            j += 8;
        } else {
            withConstant<1, 4>(std::min(left, 4), multiply);
            j += 4;
        }
    }
}

}  // namespace vmkm::product
