#pragma once
#include "product/matrix_apart.h"
#include "product/matrix_large.h"
#include "product/matrix_small.h"
#include "product/matrix_squares.h"
#include "product/one_column.h"

// The choice of a kernel, by where the elements lie and by shape.
namespace vmkm::product {

// Rows of d, and rows or columns of the factors, are adjacent elements.
template <class T, template <class> class View>
void multiplyAdjacent(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    if (isSmallSquare(of, additions.sums)) {
        if (of.adjacent() == Adjacent::inRows) return multiplySmallSquares<T, View, Adjacent::inRows>(count, of);
        return multiplySmallSquares<T, View, Adjacent::inColumnsOfB>(count, of);
    }
    if (of.inner <= mostTerms) {
        const RowsBySums rows = additions.rowsBySums<T>(of.rows, of.inner);
        if (!rows.others) return multiplySmall(count, of, rows);
    }
    for (std::ptrdiff_t k = 0; k < count; ++k) multiplyLarge(of.member(k), additions);
}

// Whether the rows or the columns of the matrices are adjacent elements.
template <class View> bool hasLines(const View& view) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    return view.elemStride == size || view.rowStride == size;
}

template <class T, template <class> class View>
void multiply(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    if constexpr (!isPerElement<View<T>>) {
        if (isOneColumn(of, additions)) return multiplyOneColumn(count, of, additions);
        if (hasLines(of.a) && hasLines(of.b)) {
            if (of.d.elemStride == sizeof(T)) return multiplyAdjacent(count, of, additions);
            // There, rows of b are read after others of d are written, which may lie on a square b as it is stored.
            const bool mayOverwrite = of.b.rowStride != sizeof(T) && of.rows <= mostInPlace && of.areSquares(of.rows);
            if (of.d.rowStride == sizeof(T) && !mayOverwrite) return multiplyAdjacent(count, of.transposed(), additions);
        }
    }
    multiplyApart(count, of, additions);
}

}  // namespace vmkm::product
