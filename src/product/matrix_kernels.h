#pragma once
#include <algorithm>

#include "product/matrix_shapes.h"
#include "product/matrix_squares.h"

// The kernels of matrix products as the exported functions use them: for many members, d[k] = a[k] b[k].
namespace vmkm {

// Operands with strides come as lists of addresses, so that one kernel serves arrays with an object stride, arrays of
// pointers and single matrices.
template <class T> struct ListedOperands {
    Listed<const T> a, b;
    Listed<T> d;
};
template <class T> struct ScatteredOperands {
    Scattered<const T> a, b;
    Scattered<T> d;
};
template <class Operands> using ProductKernel = void(const Operands& operands, int count, ProductShape shape, const ProductOrders& orders);

// Rows of adjacent elements.
template <class T, int n, bool transposed1, bool transposed2, ProductOrders orders>
void adjacentSquares(const ListedOperands<T>& operands, int count, ProductShape, const ProductOrders&) {
    const auto [a, b, d] = operands;  // copies stay in registers
    for (int k = 0; k < count; ++k) {
        const AdjacentMatrix<const T, transposed1> ak(a.member(k));
        const AdjacentMatrix<const T, transposed2> bk(b.member(k));
        const AdjacentMatrix<T, false> dk(d.member(k));
        if constexpr (n == 4 && sizeof(T) == 4 && orders == firstProductFirst) multiply4x4(ak, bk, dk);
        else multiplySquares<T, n, orders>(ak, bk, dk);
    }
}

template <class T, int n, ProductOrders orders>
void stridedSquares(const ListedOperands<T>& operands, int count, ProductShape, const ProductOrders&) {
    const auto [a, b, d] = operands;
    for (int k = 0; k < count; ++k) multiplySquares<T, n, orders>(a.member(k), b.member(k), d.member(k));
}
template <class T> void stridedShapes(const ListedOperands<T>& o, int count, ProductShape shape, const ProductOrders& orders) {
    for (int k = 0; k < count; ++k) multiplyShapes(shape, orders, o.a.member(k), o.b.member(k), o.d.member(k));
}

// Reads all of a[k] and b[k] before it writes d[k], and a single a before anything else: d may lie on either.
template <class T, int n, ProductOrders orders>
void scatteredSquares(const ScatteredOperands<T>& o, int count, ProductShape, const ProductOrders&) {
    struct Copy {
        T elements[n][n];
        const T* at(int i, int j) const { return &elements[i][j]; }
    } a;
    for (int k = 0; k < count; ++k) {
        if (k == 0 || o.a.objStride)
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < n; ++j) a.elements[i][j] = load(o.a.member(k).at(i, j));
        multiplySquares<T, n, orders>(a, o.b.member(k), o.d.member(k));
    }
}
template <class T> void scatteredShapes(const ScatteredOperands<T>& o, int count, ProductShape shape, const ProductOrders&) {
    for (int k = 0; k < count; ++k)
        for (int i = 0; i < shape.rows; ++i) multiplyRow<T>(SteppedSum<T, 1, 1>{}, shape, i, o.a.member(k), o.b.member(k), o.d.member(k));
}

template <class T> void listAddresses(T** addresses, const Strided<T>& view, int count) {
    T* next = view.base;
    for (int k = 0; k < count; ++k, next = shifted(next, view.objStride)) addresses[k] = next;
}
template <class T> void listAddresses(T** addresses, const Tabled<T>& view, int count) {
    for (int k = 0; k < count; ++k) addresses[k] = shifted(view.objects[k], view.offset);
}

template <class T, class A, class B, class D>
[[gnu::noinline]] void run(ProductKernel<ListedOperands<T>>* kernel, const A& a, const B& b, const D& d, int count, ProductShape shape,
                           const ProductOrders& orders) {
    constexpr int longest = 64;
    const T *as[longest], *bs[longest];
    T* ds[longest];
    for (int first = 0; first < count; first += longest) {
        const int members = std::min(longest, count - first);
        listAddresses(as, a.from(first), members);
        listAddresses(bs, b.from(first), members);
        listAddresses(ds, d.from(first), members);
        kernel({{as, a.rowStride, a.elemStride}, {bs, b.rowStride, b.elemStride}, {ds, d.rowStride, d.elemStride}}, members, shape, orders);
    }
}
template <class T>
void run(ProductKernel<ScatteredOperands<T>>* kernel, const Scattered<const T>& a, const Scattered<const T>& b, const Scattered<T>& d,
         int count, ProductShape shape, const ProductOrders& orders) {
    kernel({a, b, d}, count, shape, orders);
}

}  // namespace vmkm
