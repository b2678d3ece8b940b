#pragma once
#include <algorithm>

#include "product/matrix_kernels.h"
#include "product/matrix_large.h"

// Which kernel makes a product, by its shape and by how the elements lie.
namespace vmkm::product {

// Up to eight columns, or any number in parts; but not in parts what is read once for many rows, and squares in lists.
template <class T, template <class> class Array>
[[gnu::always_inline]] inline void multiplyNarrow(const Array<const T>& a, const Array<const T>& b, const Array<T>& d,
                                                  const Extent& extent) {
    const bool listed = std::is_same_v<Array<T>, Tabled<T>>;
    const bool whole = extent.columns <= 8 && (listed ? extent.inner == extent.columns : extent.count == 1 && extent.rows > 16);
    const std::ptrdiff_t most = !whole && isLarge<T>(extent.inner, extent.columns) ? fullLanes<T> : extent.columns;
    if (const auto kernel = shortKernels<T, Array>[extent.inner - 1][most - 1]) return kernel(a, b, d, extent);
    if constexpr (std::is_same_v<Array<T>, Tabled<T>>) {  // one object after the other
        const auto kernel = shortKernels<T, Strided>[extent.inner - 1][most - 1];
        const Extent one{1, extent.rows, extent.stepped, extent.inner, extent.columns};
        Strided<const T> ak{nullptr, 0, a.rowStride, a.elemStride}, bk{nullptr, 0, b.rowStride, b.elemStride};
        Strided<T> dk{nullptr, 0, d.rowStride, d.elemStride};
        for (std::ptrdiff_t k = 0; k < extent.count; ++k) {
            ak.base = a.member(k).base, bk.base = b.member(k).base, dk.base = d.member(k).base;
            kernel(ak, bk, dk, one);
        }
    }
}

template <class T, template <class> class Array>
[[gnu::noinline]] void multiplyWide(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, const Extent& extent) {
    const auto [count, rows, stepped, inner, columns] = extent;
    constexpr std::ptrdiff_t atOnce = 2 * fullLanes<T>;
    for (std::ptrdiff_t j = 0; j < columns; j += atOnce)
        multiplyNarrow<T, Array>(a, columnsFrom(j, b), columnsFrom(j, d),
                                 {count, rows, stepped, inner, std::min<std::ptrdiff_t>(atOnce, columns - j)});
}

// Sums that do not start with their first product. Adjacent are the elements of rows, or of columns where a factor is used transposed.
// The sizes come one by one: GCC reads neighbours in memory as one, which has to wait when they were just written.
template <class T, template <class> class Array>
[[gnu::always_inline]] inline void multiplyAdjacent(int rows, int inner, int columns, const ProductOrders& orders, std::ptrdiff_t count,
                                                    const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    Extent extent{count, rows, orders.stepped(rows, inner), inner, columns};
    const bool longSteps = inner >= 8 && extent.stepped < rows && orders.whole != inTurn;
    if (inner > longestShort || longSteps) {
        for (std::ptrdiff_t k = 0; k < count; ++k) multiplyLarge<T>({rows, inner, columns, orders}, a.member(k), b.member(k), d.member(k));
        return;
    }
    const bool alike = extent.stepped == 0 || extent.stepped == rows;
    if constexpr (std::is_same_v<Array<T>, Strided<T>>)
        if (alike && columns > 2 && !b.objStride && a.objStride == rows * a.rowStride &&
            d.objStride == rows * d.rowStride)  // one tall matrix
            extent = {1, count * rows, count * extent.stepped, inner, columns};
    if (alike && columns == 1 && d.rowStride == sizeof(T)) {  // a row of the transposed product
        const Extent transposed{extent.count, 1, extent.stepped > 0, inner, extent.rows};
        const auto multiply = extent.rows > 8 && !isLarge<T>(inner, extent.rows) ? multiplyWide<T, Array> : multiplyNarrow<T, Array>;
        if constexpr (std::is_same_v<Array<T>, Strided<T>>)
            if (!a.objStride)  // the vectors are the rows of one tall matrix
                return multiply({b.base, 0, b.objStride, b.rowStride}, a.transposed(), {d.base, 0, d.objStride, sizeof(T)},
                                {1, count, transposed.stepped * count, inner, rows});
        return multiply(b.transposed(), a.transposed(), d.transposed(), transposed);
    }
    if (columns > 8 && !isLarge<T>(inner, columns)) multiplyWide<T, Array>(a, b, d, extent);
    else multiplyNarrow<T, Array>(a, b, d, extent);
}

}  // namespace vmkm::product
