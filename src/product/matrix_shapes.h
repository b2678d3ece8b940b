#pragma once
#include <algorithm>

#include "arithmetic/lanes.h"
#include "product/matrix_kernels.h"
#include "product/matrix_orders.h"

// Products of matrices of any shape: which kernels make them. Long sums, and those of elements that lie apart, are computed up to twelve
// columns at a time, from a copy of those columns of b.
namespace vmkm::product {

struct ProductShape {
    int rows, inner, columns;
    const ProductOrders& orders;
};

constexpr int mostCopied = 6144;  // elements of b, on the stack

// Copies columns `first` to `first + columns - 1` of b, and some numbers more up to `width`.
template <int width, class T> void copyColumns(T* copy, const Matrix<const T>& b, int rows, int first, int columns) {
    constexpr int lanes = fullLanes<T>;
    for (int j = 0; j < width; j += lanes) {
        const int there = std::min(lanes, columns - j);
        const auto at = [&](int k, int l) { return b.at(k, first + j + std::min(l, there - 1)); };  // the last one in place of missing ones
        int k = 0;
        if (b.elemStride == sizeof(T)) {
            withConstant<1, lanes>(there, [&](auto n) {
                for (; k < rows; ++k) Row<T, lanes>{WholeRow<T, n>::load(at(k, 0)).part[0], {}}.store(copy + k * width + j);
            });
        } else if (there > 0 && b.rowStride == sizeof(T)) {
            for (; k + lanes <= rows; k += lanes) {
                Vector<T, lanes> block[lanes];
                loadAdjacent<lanes, lanes, T>(block, [&](int l) { return at(k, l); });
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

// One element after the other. `sum` is a SteppedSum.
template <class T, class Sum, class A, class B, class D>
[[gnu::always_inline]] inline void multiplyRow(const Sum& sum, const ProductShape& shape, int i, const A& a, const B& b, const D& d) {
    for (int j = 0; j < shape.columns; ++j)
        store(d.at(i, j), sum(shape.inner, [&](std::ptrdiff_t k) { return load(a.at(i, k)) * load(b.at(k, j)); }));
}

template <class T> void multiplyCopied(const ProductShape& shape, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    const int rows = shape.rows, inner = shape.inner;
    if (inner > mostCopied / 4 || shape.columns == 1) {
        for (int i = 0; i < rows; ++i)
            withSum<T>(shape.orders.of(i, rows), [&](const auto& sum) { multiplyRow<T>(sum, shape, i, a, b, d); });
        return;
    }
    alignas(16) T columnsOfB[mostCopied];
    for (int first = 0; first < shape.columns;) {
        const auto next = [&]<int width>() {
            const int columns = std::min(width, shape.columns - first);
            copyColumns<width>(columnsOfB, b, inner, first, columns);
            for (int i = 0, end; i < rows; i = end) {
                const Stepping by = shape.orders.of(i, rows);
                for (end = std::max(i + 1, rows - rows % 4); end < rows && shape.orders.of(end, rows) == by;) ++end;
                const Matrix<const T> from{a.at(i, 0), a.rowStride, a.elemStride};
                const Matrix<T> to{d.at(i, first), d.rowStride, d.elemStride};
                multiplyPart<width, T>(by, {from, columnsOfB, to, end - i, inner, columns});
            }
            first += columns;
        };
        const int columnsLeft = shape.columns - first;
        if (columnsLeft > 8 && columnsLeft <= 12 && inner <= mostCopied / 12) next.template operator()<12>();
        else if (columnsLeft > 4 && inner <= mostCopied / 8) next.template operator()<8>();
        else next.template operator()<4>();
    }
}

// From column j on.
template <class T> Strided<T> columnsFrom(std::ptrdiff_t j, const Strided<T>& m) {
    return {shifted(m.base, j * m.elemStride), m.objStride, m.rowStride, m.elemStride};
}
template <class T> Tabled<T> columnsFrom(std::ptrdiff_t j, const Tabled<T>& m) {
    return {m.objects, m.objStep, m.offset + j * m.elemStride, m.rowStride, m.elemStride};
}

// Up to eight columns.
template <class T, template <class> class Array>
[[gnu::always_inline]] inline void multiplyNarrow(const Array<const T>& a, const Array<const T>& b, const Array<T>& d,
                                                  const Extent& extent) {
    if (const auto kernel = shortKernels<T, Array>[extent.inner - 1][extent.columns - 1]) return kernel(a, b, d, extent);
    if constexpr (std::is_same_v<Array<T>, Tabled<T>>) {  // one object after the other
        const auto kernel = shortKernels<T, Strided>[extent.inner - 1][extent.columns - 1];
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
void multiplyWide(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, const Extent& extent) {
    const auto [count, rows, stepped, inner, columns] = extent;
    constexpr std::ptrdiff_t atOnce = 2 * fullLanes<T>;
    std::ptrdiff_t j = 0;
    if constexpr (std::is_same_v<Array<T>, Strided<T>>)
        if (count == 1) {  // so many columns each, as if they were the members of an array
            j = columns / atOnce * atOnce;
            multiplyNarrow<T, Array>({a.base, 0, a.rowStride, a.elemStride}, {b.base, atOnce * b.elemStride, b.rowStride, b.elemStride},
                                     {d.base, atOnce * d.elemStride, d.rowStride, d.elemStride},
                                     {columns / atOnce, rows, stepped, inner, atOnce});
        }
    for (; j < columns; j += atOnce)
        multiplyNarrow<T, Array>(a, columnsFrom(j, b), columnsFrom(j, d),
                                 {count, rows, stepped, inner, std::min<std::ptrdiff_t>(atOnce, columns - j)});
}

// Sums that do not start with their first product. Adjacent are the elements of rows, or of columns where a factor is used transposed.
template <class T, template <class> class Array>
[[gnu::noinline]] void multiplyAdjacent(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                                        const Array<T>& d) {
    const std::ptrdiff_t rows = shape.rows, inner = shape.inner, columns = shape.columns;
    const bool steps = shape.orders.whole != inTurn;
    const std::ptrdiff_t grouped = steps ? shape.orders.inGroups(rows, inner) : 0;
    if (inner > longestShort || (inner >= 8 && steps && grouped < rows)) {  // the last rows have longer steps
        for (std::ptrdiff_t k = 0; k < count; ++k) multiplyCopied<T>(shape, a.member(k), b.member(k), d.member(k));
        return;
    }
    Extent extent{count, rows, inner < fullLanes<T> ? 0 : grouped, inner, columns};
    const bool alike = extent.stepped == 0 || extent.stepped == rows;
    if constexpr (std::is_same_v<Array<T>, Strided<T>>)
        if (alike && !b.objStride && a.objStride == rows * a.rowStride && d.objStride == rows * d.rowStride)  // one tall matrix
            extent = {1, count * rows, count * extent.stepped, inner, columns};
    if (alike && columns == 1 && d.rowStride == sizeof(T)) {  // a row of the transposed product
        const Extent transposed{extent.count, 1, extent.stepped > 0, inner, extent.rows};
        const auto multiply = extent.rows > 8 ? multiplyWide<T, Array> : multiplyNarrow<T, Array>;
        return multiply(b.transposed(), a.transposed(), d.transposed(), transposed);
    }
    if (columns > 8) multiplyWide<T, Array>(a, b, d, extent);
    else multiplyNarrow<T, Array>(a, b, d, extent);
}

template <class T, template <class> class Array>
[[gnu::noinline]] void multiplyApart(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                                     const Array<T>& d) {
    const int rows = shape.rows, inner = shape.inner, columns = shape.columns;
    constexpr bool scattered = std::is_same_v<Array<T>, Scattered<T>>;
    if (inner == columns && inner <= 6 && (rows == inner || !scattered))
        return squareKernels<T, Array, Lie::apart, inTurn>[inner](a, b, d, {count, rows, 0, inner, columns});
    for (std::ptrdiff_t k = 0; k < count; ++k)
        if constexpr (scattered)
            for (int i = 0; i < rows; ++i) multiplyRow<T>(sumIn<T, inTurn>, shape, i, a.member(k), b.member(k), d.member(k));
        else multiplyCopied<T>(shape, a.member(k), b.member(k), d.member(k));
}

}  // namespace vmkm::product
