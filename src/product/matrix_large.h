#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "frame/views.h"
#include "product/matrix_additions.h"
#include "product/matrix_small.h"

// Products of matrices of any size, one member after the other. d must lie on neither factor.
//
// The rows of b lie on the stack, eight or up to four columns of it at a time, while those of a pass.
namespace vmkm::product {

template <class T, int columns> constexpr int mostRows = 48 * 1024 / sizeof(InRegisters<T, columns>);  // about the nearest cache

// The views come by value, so that no result can overwrite a pointer or a stride.
template <int columns, class T> void multiplyColumns(const ProductShape& shape, Matrix<const T> a, Matrix<const T> b, Matrix<T> d) {
    using Row = InRegisters<T, columns>;
    const int rows = shape.rows, inner = shape.inner;
    const ProductAdditions additions = shape.additions;
    Row rowsOfB[mostRows<T, columns>];
    const FactorLayout layout = layoutOf<T>(shape.adjacent, b);
    inBlocks<4>(inner, [&]<int some>(std::ptrdiff_t l) {
        const Matrix<const T> next{b.at(l, 0), b.rowStride, b.elemStride};
        if (layout == FactorLayout::rows) loadRows<FactorLayout::rows, some>(rowsOfB + l, next, columns);
        else if (layout == FactorLayout::columnsOfB) loadRows<FactorLayout::columnsOfB, some>(rowsOfB + l, next, columns);
        else loadRows<FactorLayout::apart, some>(rowsOfB + l, next, columns);
    });

    const int whole = rows - rows % 4;
    for (int first = 0, end; first < rows; first = end) {
        end = first < whole ? whole : first + 1;  // the sums of these rows go in the same steps
        withSum<T>(additions.ofRow<T>(first, rows), [&](const auto& sum) {
            for (int i = first; i < end; ++i) {
                const Row row = sum(inner, [&](std::ptrdiff_t l) { return load(a.at(i, l)) * rowsOfB[l]; });
                if (layout == FactorLayout::apart) row.scatter([&](int j) { return d.at(i, j); });
                else row.store(d.at(i, 0));
            }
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

// One function for all callers: it is long, and takes much longer than a call.
template <class T>
[[gnu::noinline]] void multiplyLarge(const ProductShape& shape, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    if (shape.inner > mostRows<T, 4>) return multiplyEachElement<T>(shape, a, b, d);
    for (std::ptrdiff_t j = 0; j < shape.columns;) {
        const std::ptrdiff_t left = shape.columns - j;
        const auto multiply = [&](auto columns) { multiplyColumns<columns, T>(shape, a, b.columnsFrom(j), d.columnsFrom(j)); };
        if (left >= 8 && shape.inner <= mostRows<T, 8>) {
            multiply(Constant<8>{});
            j += 8;
        } else {
            withConstant<1, 4>(std::min<std::ptrdiff_t>(left, 4), multiply);
            j += 4;
        }
    }
}

}  // namespace vmkm::product
