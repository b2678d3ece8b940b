#pragma once
#include "frame/views.h"

// How the kernels of matrix products see their operands.
namespace vmkm {

// Matrices that lie alike, at listed addresses.
template <class T> struct Listed {
    T* const* addresses;
    std::ptrdiff_t rowStride, elemStride;

    Matrix<T> member(std::ptrdiff_t k) const { return {addresses[k], rowStride, elemStride}; }
};

// A matrix whose rows hold adjacent elements or, where it is used transposed, its columns.
template <class T, bool transposed> struct AdjacentMatrix {
    T* base;
    std::ptrdiff_t stride;

    explicit AdjacentMatrix(const Matrix<T>& m) : base(m.base), stride(transposed ? m.elemStride : m.rowStride) {}
    T* at(std::ptrdiff_t i, std::ptrdiff_t j) const { return transposed ? shifted(base, j * stride) + i : shifted(base, i * stride) + j; }
};

}  // namespace vmkm
