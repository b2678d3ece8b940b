#pragma once
#include "product/matrix_operands.h"
#include "product/matrix_small.h"

// Products of matrices whose second factor has one column: it is a vector, for which there are faster kernels.
namespace vmkm::product {

// Whether such products are for multiplyOneColumn: where columns, and rows or columns of `a`, are adjacent elements, and sums go in steps
// of a register. A single row behind blocks of four may have others. multiplySmall keeps a matrix that many products share in registers, if
// it is small and its rows add up alike: here, they would take up to three times as long.
template <class T, template <class> class View>
bool isOneColumn(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    constexpr std::ptrdiff_t size = sizeof(T);
    if (of.columns != 1 || of.b.rowStride != size || of.d.rowStride != size) return false;
    const RowsBySums rows = additions.rowsBySums<T>(of.rows, of.inner);
    if (count > 1 && of.a.isSingle() && of.inner <= mostTerms && rows.areAlike()) return false;
    if (of.a.elemStride != size && of.a.rowStride != size) return false;
    if (of.inner < leastStepped) return true;  // so few terms have only one order
    if (additions.sums != Sums::byRows) return false;
    return of.rows % 4 == 1 || rows.stepped == of.rows;
}

// Computes all of `count` products. Compiled beside the kernels, in vector_arrays.cpp.
template <class T, template <class> class View> void multiplyOneColumn(std::ptrdiff_t count, const Operands<T, View>&, ProductAdditions);

}  // namespace vmkm::product
