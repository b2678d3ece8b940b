#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/whole_row.h"
#include "frame/views.h"
#include "product/matrix_orders.h"

// Products of matrices of any shape, for long sums and for elements that lie apart: up to twelve columns of b are copied at a time.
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

// One element after the other.
template <class T, class A, class B, class D> void multiplyEachElement(const ProductShape& shape, const A& a, const B& b, const D& d) {
    constexpr bool scattered = !std::is_same_v<A, Matrix<const T>>;  // then all sums are in turn
    for (int i = 0; i < shape.rows; ++i)
        withSum<T>(scattered ? inTurn : shape.orders.of(i, shape.rows), [&](const auto& sum) {
            for (int j = 0; j < shape.columns; ++j)
                store(d.at(i, j), sum(shape.inner, [&](std::ptrdiff_t k) { return load(a.at(i, k)) * load(b.at(k, j)); }));
        });
}

template <class T> void multiplyLarge(const ProductShape& shape, const Matrix<const T>& a, const Matrix<const T>& b, const Matrix<T>& d) {
    const int rows = shape.rows, inner = shape.inner;
    if (inner > mostCopied / 4) return multiplyEachElement<T>(shape, a, b, d);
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
        else if (columnsLeft > 2 || sizeof(T) == 4) next.template operator()<4>();
        else next.template operator()<2>();
    }
}

}  // namespace vmkm::product
