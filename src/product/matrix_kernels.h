#pragma once
#include "product/many_objects.h"
#include "product/matrix_shapes.h"
#include "product/matrix_squares.h"

// The kernels of matrix products as the exported functions use them: for many members, d[k] = a[k] b[k].
namespace vmkm::product {

template <class T, template <class> class Array> struct ProductOperands {
    Array<const T> a, b;
    Array<T> d;
};
template <class Operands> using ProductKernel = Kernel<Operands, ProductShape>;

// Rows of adjacent elements.
template <class T, int n, bool transposed1, bool transposed2, ProductOrders orders, template <class> class Array>
[[gnu::flatten]] void adjacentSquares(const ProductOperands<T, Array>& operands, int count, const ProductShape&) {
    const auto [a, b, d] = operands;  // copies stay in registers
    for (int k = 0; k < count; ++k) {
        const AdjacentMatrix<const T, transposed1> ak(a.member(k));
        const AdjacentMatrix<const T, transposed2> bk(b.member(k));
        const AdjacentMatrix<T, false> dk(d.member(k));
        if constexpr (n == 4 && sizeof(T) == 4 && orders == firstProductFirst) multiply4x4(ak, bk, dk);
        else multiplySquares<T, n, orders>(ak, bk, dk);
    }
}

template <class T, int n, ProductOrders orders, template <class> class Array>
[[gnu::flatten]] void squaresApart(const ProductOperands<T, Array>& operands, int count, const ProductShape&) {
    const auto [a, b, d] = operands;
    for (int k = 0; k < count; ++k) multiplySquares<T, n, orders>(a.member(k), b.member(k), d.member(k));
}
// The same for object strides, with a kernel of its own that needs no list.
template <class T, auto* kernel> void withStrides(const ProductOperands<T, Listed>& o, int count, const ProductShape& shape) {
    kernel({o.a.strided(), o.b.strided(), o.d.strided()}, count, shape);
}
template <class T> void stridedShapes(const ProductOperands<T, Listed>& o, int count, const ProductShape& shape) {
    for (int k = 0; k < count; ++k) multiplyShapes(shape, o.a.member(k), o.b.member(k), o.d.member(k));
}

// Reads all of a[k] and b[k] before it writes d[k], and a single a before anything else: d may lie on either.
template <class T, int n, ProductOrders orders>
void scatteredSquares(const ProductOperands<T, Scattered>& o, int count, const ProductShape&) {
    T elements[n][n];
    const AdjacentMatrix<const T, false> a({elements[0], sizeof elements[0], sizeof(T)});
    for (int k = 0; k < count; ++k) {
        if (k == 0 || o.a.objStride)
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < n; ++j) elements[i][j] = load(o.a.member(k).at(i, j));
        multiplySquares<T, n, orders>(a, o.b.member(k), o.d.member(k));
    }
}
template <class T> void scatteredShapes(const ProductOperands<T, Scattered>& o, int count, const ProductShape& shape) {
    for (int k = 0; k < count; ++k)
        for (int i = 0; i < shape.rows; ++i) multiplyRow<T>(sumIn<T, inTurn>, shape, i, o.a.member(k), o.b.member(k), o.d.member(k));
}

}  // namespace vmkm::product
