#pragma once
#include <algorithm>

#include "arithmetic/lanes.h"
#include "arithmetic/row.h"
#include "frame/views.h"
#include "product/matrix_kernels.h"
#include "product/matrix_orders.h"

// Products of matrices of any shape: which kernels make them. Large ones, and those whose elements lie apart, are computed up to twelve
// columns at a time, from a copy of those columns of b.
namespace vmkm::product {

struct ProductShape {
    int rows, inner, columns;
    const ProductOrders& orders;  // where elements are adjacent
};

constexpr int mostCopied = 6144;  // elements of b, on the stack

// Copies columns `first` to `first + columns - 1` of b, and zeros up to `width`.
template <int width, class T> void copyColumns(T* copy, const Matrix<const T>& b, int rows, int first, int columns) {
    constexpr int lanes = fullLanes<T>;
    for (int j = 0; j < width; j += lanes) {
        const bool whole = j + lanes <= columns;
        int k = 0;
        if (whole && b.elemStride == sizeof(T)) {
            for (; k < rows; ++k) Row<T, lanes>::load(b.at(k, first + j)).store(copy + k * width + j);
        } else if (whole && b.rowStride == sizeof(T)) {
            for (; k + lanes <= rows; k += lanes) {
                Vector<T, lanes> block[lanes];
                loadAdjacent<lanes, lanes, T>(block, [&](int l) { return b.at(k, first + j + l); });
                for (int r = 0; r < lanes; ++r) Row<T, lanes>{block[r], {}}.store(copy + (k + r) * width + j);
            }
        }
        for (; k < rows; ++k)
            for (int l = j; l < j + lanes; ++l) copy[k * width + l] = l < columns ? load(b.at(k, first + l)) : T{};
    }
}

// Some rows of up to `width` columns of a product.
template <class T> struct PartOfProduct {
    Matrix<const T> a;
    const T* columnsOfB;
    Matrix<T> d;
    int rows, inner, columns;
};
template <int width, class T> [[gnu::noinline]] void multiplyPart(Stepping by, const PartOfProduct<T>& part) {
    withSum<T>(
        by, [&](const auto& sum) __attribute__((always_inline)) {
            const T *a = part.a.base, *b = static_cast<const T*>(__builtin_assume_aligned(part.columnsOfB, 16));
            T* d = part.d.base;
            const std::ptrdiff_t aElemStride = part.a.elemStride, inner = part.inner, dElemStride = part.d.elemStride;
            const int columns = part.columns;
            const auto keep = [&](const Row<T, width>& row) __attribute__((always_inline)) {
                if (columns == width && dElemStride == sizeof(T)) return row.store(d);
                row.scatter([&](int j, T value) {
                    if (j < columns) store(shifted(d, j * dElemStride), value);
                });
            };
            for (int i = 0; i < part.rows; ++i) {
                keep(sum(
                    inner, [=](std::ptrdiff_t k) __attribute__((always_inline)) {
                        return load(shifted(a, k * aElemStride)) * Row<T, width>::load(b + k * width);
                    }));
                a = shifted(a, part.a.rowStride), d = shifted(d, part.d.rowStride);
            }
        });
}

template <class T> void multiplyShapes(const ProductShape& shape, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    const int widest = mostCopied / shape.inner, left = shape.rows % 4, whole = shape.rows - left;
    if (widest < 4) {
        for (int i = 0; i < shape.rows; ++i)
            withSum<T>(orders[shape.orders.of(i, shape.rows, shape.inner)], [&](const auto& sum) {
                for (int j = 0; j < shape.columns; ++j)
                    store(d.at(i, j), sum(shape.inner, [&](std::ptrdiff_t k) { return load(a.at(i, k)) * load(b.at(k, j)); }));
            });
        return;
    }
    alignas(16) T columnsOfB[mostCopied];
    for (int first = 0; first < shape.columns;) {
        const auto next = [&]<int width>() {
            const int columns = std::min(width, shape.columns - first);
            copyColumns<width>(columnsOfB, b, shape.inner, first, columns);
            const auto rows = [&](Stepping by, int i, int count) {
                const Matrix<const T> from{a.at(i, 0), a.rowStride, a.elemStride};
                const Matrix<T> to{d.at(i, first), d.rowStride, d.elemStride};
                multiplyPart<width, T>(by, {from, columnsOfB, to, count, shape.inner, columns});
            };
            if (whole) rows(shape.orders.whole, 0, whole);
            for (int i = 0; i < left; ++i) rows(shape.orders.left[left - 1][i], whole + i, 1);
            first += columns;
        };
        const int columnsLeft = shape.columns - first;
        if (columnsLeft > 8 && columnsLeft <= 12 && widest >= 12) next.template operator()<12>();
        else if (columnsLeft > 4 && widest >= 8) next.template operator()<8>();
        else if (columnsLeft > 2 || sizeof(T) == 4) next.template operator()<4>();
        else next.template operator()<2>();
    }
}

template <class T, template <class> class Array>
void runKernels(int order, int inner, int columns, const Array<const T>& a, const Array<const T>& b, const Array<T>& d,
                std::ptrdiff_t count, std::ptrdiff_t rows) {
    if (b.elemStride == sizeof(T)) runKernels<T, Lie::rows, Array>(order, inner, columns, a, b, d, count, rows);
    else runKernels<T, Lie::columns, Array>(order, inner, columns, a, b, d, count, rows);
}

// One row times b, where all sums have the same order.
template <class T, template <class> class Array>
void multiplyRow(int order, int inner, std::ptrdiff_t columns, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                 const Array<T>& d) {
    constexpr std::ptrdiff_t size = sizeof(T);
    if (b.elemStride != size && a.elemStride == size && (inner > 4 || columns > 4))
        if (const auto kernel = dotsKernels<T, Array>[order][inner > 8 ? 0 : inner]) return kernel(a, b, d, count, 1, inner, columns);
    std::ptrdiff_t done = 0;
    if constexpr (std::is_same_v<Array<T>, Strided<T>>)
        if (count == 1 && columns > 8) {  // many products of eight columns each
            const Strided<const T> same{a.base, 0, a.rowStride, a.elemStride}, eight{b.base, 8 * b.elemStride, b.rowStride, b.elemStride};
            runKernels<T, Array>(order, inner, 8, same, eight, {d.base, 8 * size, 0, size}, columns / 8, 1);
            done = columns / 8 * 8;
        }
    if (done < columns) runKernels<T, Array>(order, inner, columns - done, a, partOf(b, 0, done), partOf(d, 0, done), count, 1);
}

// Rows that are all added up in the same order.
template <class T, template <class> class Array>
void multiplyAlike(int order, std::ptrdiff_t rows, int inner, int columns, std::ptrdiff_t count, const Array<const T>& a,
                   const Array<const T>& b, const Array<T>& d) {
    constexpr std::ptrdiff_t size = sizeof(T);
    if constexpr (std::is_same_v<Array<T>, Strided<T>>)
        if (order && !b.objStride && a.objStride == rows * a.rowStride && d.objStride == rows * d.rowStride)
            rows *= count, count = 1;  // one tall matrix

    if (columns == 1 && d.rowStride == size)  // a row of the transposed product
        multiplyRow<T, Array>(order, inner, rows, count, b.transposed(), a.transposed(), d.transposed());
    else if (rows == 1) multiplyRow<T, Array>(order, inner, columns, count, a, b, d);
    else if (inner > 8 && b.elemStride != size) dotsKernels<T, Array>[order][0](a, b, d, count, rows, inner, columns);
    else runKernels<T, Array>(order, inner, columns, a, b, d, count, rows);
}

// `adjacent`: the elements of rows, or of columns where a factor is used transposed.
template <class T, template <class> class Array>
[[gnu::noinline]] void multiply(const ProductShape& shape, bool adjacent, std::ptrdiff_t count, const Array<const T>& a,
                                const Array<const T>& b, const Array<T>& d) {
    constexpr std::ptrdiff_t size = sizeof(T);
    const int rows = shape.rows, inner = shape.inner, columns = shape.columns;
    if (!adjacent && inner <= 6 && columns <= 6)
        return runKernels<T, Lie::apart, Array>(shape.orders.whole.partials, inner, columns, a, b, d, count, rows);
    if (adjacent && inner <= 8)
        if (const int order = shape.orders.ofAll(rows, inner); order >= 0)
            return multiplyAlike<T, Array>(order, rows, inner, columns, count, a, b, d);
    // Long sums have kernels for few rows or columns.
    const bool dots = a.elemStride == size && b.rowStride == size;
    const bool few =
        columns == 1 ? d.rowStride == size && (a.rowStride == size || dots) : (rows <= 4 || columns <= 4) && (b.elemStride == size || dots);
    if (!adjacent || (inner > 8 && !few)) {
        for (std::ptrdiff_t k = 0; k < count; ++k) multiplyShapes<T>(shape, a.member(k), b.member(k), d.member(k));
        return;
    }
    for (int i = 0, end; i < rows; i = end) {
        const int order = shape.orders.of(i, rows, inner);
        end = i < rows - rows % 4 ? rows - rows % 4 : i + 1;
        while (end < rows && shape.orders.of(end, rows, inner) == order) ++end;
        if (i) multiplyAlike<T, Array>(order, end - i, inner, columns, count, partOf(a, i, 0), b, partOf(d, i, 0));
        else multiplyAlike<T, Array>(order, end, inner, columns, count, a, b, d);
    }
}

}  // namespace vmkm::product
