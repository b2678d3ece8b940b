#pragma once
#include "product/matrix_apart.h"
#include "product/matrix_large.h"
#include "product/matrix_small.h"
#include "product/matrix_squares.h"

// The choice of a kernel, by where the elements lie and by shape. matrix_small.h says how to make another shape fast.
namespace vmkm::product {

// Whether multiplyAdjacent takes these: of b and d, elements are adjacent as the tables of kernels know it; of a, in rows or in columns,
// for multiplySmall may transpose the products, and 2x2 and 4x4 floats are read a register at a time.
template <class T, template <class> class View> bool areAdjacent(const Operands<T, View>& of) {
    return of.adjacent() != Adjacent::nowhere && (of.a.elemStride == sizeof(T) || of.a.rowStride == sizeof(T));
}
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

template <class T, template <class> class View>
void multiply(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    if constexpr (!isPerElement<View<T>>) {
        constexpr std::ptrdiff_t size = sizeof(T);
        if (of.columns == 1 && of.b.rowStride == size && of.d.rowStride == size && multiplyOneColumn(count, of, additions)) return;
        if constexpr (isStandard<View<T>>)
            if (of.rows == 1 && of.a.elemStride == size && of.d.elemStride == size && multiplyOneRow(count, of, additions)) return;
        if (areAdjacent(of)) return multiplyAdjacent(count, of, additions);
        // Columns of adjacent elements are the rows of the transposed products.
        const Operands<T, View> transposed = of.transposed();
        if (areAdjacent(transposed) && mayTurn(of)) return multiplyAdjacent(count, transposed, additions);
    }
    if constexpr (requires { of.d.objStride; }) {
        const bool pays = count >= fullLanes<T> && count * of.inner >= 48;  // fewer take up to 2.4 times as long there
        if (pays && isInPlanes(of.d) && multiplyPlanes(count, of, additions)) return;
    }
    multiplyApart(count, of, additions);
}

}  // namespace vmkm::product
