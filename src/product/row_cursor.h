#pragma once
#include "frame/views.h"

namespace vmkm::product {

// The rows of a matrix, one after the other. Of each, elements 0 to length - 1 are used.
template <class M, int length> struct RowCursor {
    M matrix;
    int i = 0;

    auto at(int j) const { return matrix.at(i, j); }
    void next() { ++i; }
};
// Elements that lie apart are reached from the row's first or second one: addresses of this processor add a stride up to one, two or four
// times for free. Up to three elements need the first one only. If GCC saw through that, it would keep an address for each element of the
// matrix, and run out of registers.
template <class T, int length> struct RowCursor<Matrix<T>, length> {
    Matrix<T> matrix;
    std::ptrdiff_t elemStride = inOwnRegister(matrix.elemStride);
    T* second = inOwnRegister(shifted(matrix.base, elemStride));

    [[gnu::always_inline]] T* at(int j) const {
        return length > 3 && j % 4 ? shifted(second, (j - 1) * elemStride) : shifted(matrix.base, j * elemStride);
    }
    [[gnu::always_inline]] void next() {
        matrix.base = inOwnRegister(shifted(matrix.base, matrix.rowStride)), second = inOwnRegister(shifted(matrix.base, elemStride));
    }
};
template <int length, class M> [[gnu::always_inline]] inline auto rowsOf(const M& matrix) { return RowCursor<M, length>{matrix}; }

}  // namespace vmkm::product
