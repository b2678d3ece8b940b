#pragma once
#include <algorithm>

#include "product/matrix_kernels.h"
#include "product/matrix_orders.h"

// Products of matrices of any shape, from kernels for up to eight columns.
namespace vmkm::product {

struct ProductShape {
    int rows, inner, columns;
    const ProductOrders& orders;
};

// Some columns of b in rows of eight.
template <class T> void copyColumns(T* copy, const Matrix<const T>& b, int rows, int columns) {
    constexpr int lanes = fullLanes<T>;
    int i = 0;
    if (b.rowStride == sizeof(T))
        for (; i + lanes <= rows; i += lanes)
            for (int j = 0; j < columns; j += lanes) {
                Vector<T, lanes> block[lanes];
                loadAdjacent<lanes, lanes, T>(block, [&](int lane) { return b.at(i, std::min(j + lane, columns - 1)); });
                for (int r = 0; r < lanes; ++r) WholeRow<T, lanes>{{block[r]}}.store(copy + (i + r) * 8 + j);
            }
    for (; i < rows; ++i)
        for (int j = 0; j < columns; ++j) copy[i * 8 + j] = load(b.at(i, j));
}

// Rows that are all added up in the same order; up to eight columns.
template <class T>
void multiplyCopied(int order, int rows, int inner, int columns, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    constexpr int longest = 768, most = 32;
    constexpr std::ptrdiff_t size = sizeof(T);
    if (inner > longest) {
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j)
                withSum<T>(orders[order], [&](const auto& sum) {
                    store(d.at(i, j), sum(inner, [&](std::ptrdiff_t l) { return load(a.at(i, l)) * load(b.at(l, j)); }));
                });
        return;
    }
    alignas(16) T copy[8 * longest], results[8 * most];
    copyColumns(copy, b, inner, columns);
    const Strided<const T> dense{copy, 0, 8 * size, size};
    const auto run = [&](int i, int count, const Strided<T>& to) {
        runKernel<T, Lie::rows, Strided>(order, inner, columns, {a.at(i, 0), 0, a.rowStride, a.elemStride}, dense, to, 1, count);
    };
    if (d.elemStride == size) return run(0, rows, {d.base, 0, d.rowStride, size});
    for (int i = 0, count; i < rows; i += count) {
        count = std::min(most, rows - i);
        run(i, count, {results, 0, 8 * size, size});
        for (int r = 0; r < count; ++r)
            for (int j = 0; j < columns; ++j) store(d.at(i + r, j), results[8 * r + j]);
    }
}

// Up to eight columns of rows that are all added up in the same order.
template <class T, template <class> class Array>
void multiplyColumns(int order, std::ptrdiff_t rows, int inner, int columns, std::ptrdiff_t count, const Array<const T>& a,
                     const Array<const T>& b, const Array<T>& d) {
    const bool adjacent = d.elemStride == sizeof(T) && (inner <= 8 || (b.elemStride == sizeof(T) && inner <= 64));
    if (!adjacent || (b.elemStride != sizeof(T) && b.rowStride != sizeof(T)))
        for (std::ptrdiff_t k = 0; k < count; ++k) multiplyCopied<T>(order, rows, inner, columns, a.member(k), b.member(k), d.member(k));
    else if (b.elemStride == sizeof(T)) runKernel<T, Lie::rows, Array>(order, inner, columns, a, b, d, count, rows);
    else runKernel<T, Lie::columns, Array>(order, inner, columns, a, b, d, count, rows);
}

// Rows that are all added up in the same order.
template <class T, template <class> class Array>
void multiplyAlike(int order, std::ptrdiff_t rows, int inner, int columns, std::ptrdiff_t count, const Array<const T>& a,
                   const Array<const T>& b, const Array<T>& d) {
    constexpr bool strided = std::is_same_v<Array<T>, Strided<T>>;
    if constexpr (strided)
        if (!b.objStride && a.objStride == rows * a.rowStride && d.objStride == rows * d.rowStride)
            rows *= count, count = 1;  // one tall matrix
    if (columns > 8) {
        for (int j = 0, width; j < columns; j += width) {
            const int left = columns - j;
            width = left > 8 ? std::min(8, (left + 7) / 8 * 4) : left;
            multiplyColumns<T, Array>(order, rows, inner, width, count, a, partOf(b, 0, j), partOf(d, 0, j));
        }
        return;
    }
    if (columns > 1 || rows == 1 || d.rowStride != sizeof(T) || inner > 8)
        return multiplyColumns<T, Array>(order, rows, inner, columns, count, a, b, d);
    // A single column is a row of the transposed product.
    const auto x = b.transposed();
    auto an = a.transposed();
    auto dn = d.transposed();
    for (std::ptrdiff_t width, members; rows; rows -= width * members) {
        width = std::min<std::ptrdiff_t>(rows, 8), members = 1;
        if constexpr (strided)
            if (count == 1) members = rows / width, an.objStride = width * a.rowStride, dn.objStride = width * d.rowStride;
        multiplyColumns<T, Array>(order, 1, inner, width, count * members, x, an, dn);
        an = partOf(an, 0, width * members), dn = partOf(dn, 0, width * members);
    }
}

template <class T, template <class> class Array>
[[gnu::noinline]] void multiply(const ProductShape& shape, bool adjacent, std::ptrdiff_t count, const Array<const T>& a,
                                const Array<const T>& b, const Array<T>& d) {
    const int rows = shape.rows, inner = shape.inner, columns = shape.columns;
    const Stepping whole = shape.orders.whole;
    if (!adjacent) {
        if (rows == inner && inner == columns && inner <= 6 && inner > 1)
            return runKernel<T, Lie::apart, Array>(whole.partials, inner, columns, a, b, d, count, rows);
    } else if (whole == startingWithFirst) {  // squares
        if (b.elemStride == sizeof(T)) return runKernel<T, Lie::rows, Array>(0, inner, inner, a, b, d, count, rows);
        else return runKernel<T, Lie::columns, Array>(0, inner, inner, a, b, d, count, rows);
    }
    const auto order = [&](int i) { return orderOf(shape.orders.of(i, rows), inner); };
    for (int i = 0; i < rows;) {
        const int first = i;
        do i = i < rows - rows % 4 ? rows - rows % 4 : i + 1;
        while (i < rows && order(i) == order(first));
        if (!first) multiplyAlike<T, Array>(order(first), i, inner, columns, count, a, b, d);
        else multiplyAlike<T, Array>(order(first), i - first, inner, columns, count, partOf(a, first, 0), b, partOf(d, first, 0));
    }
}
// Of elements that each have a pointer.
template <class T>
void multiplyScattered(const ProductShape& shape, std::ptrdiff_t count, const Scattered<const T>& a, const Scattered<const T>& b,
                       const Scattered<T>& d) {
    const auto [rows, inner, columns, orders] = shape;
    if (rows == inner && inner == columns && inner <= 6 && inner > 1)
        return runKernel<T, Lie::apart, Scattered>(orders.whole.partials, inner, columns, a, b, d, count, rows);
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto ak = a.member(k), bk = b.member(k);
        const auto dk = d.member(k);
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j)
                store(dk.at(i, j), sumIn<T, inTurn>(inner, [&](std::ptrdiff_t l) { return load(ak.at(i, l)) * load(bk.at(l, j)); }));
    }
}

}  // namespace vmkm::product
