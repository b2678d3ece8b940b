#pragma once
#include "product/matrix_small.h"

// Products of squares that have a kernel for their order. They work in place: d may lie on b, and on an a that is used as stored.
namespace vmkm::product {

// ---- Floats that fill registers: those of order 2 one, those of order 4 four ----

// Reads a 2x2 matrix, row by row.
inline Lanes<float, 4> load2x2(const Matrix<const float>& m, bool transposed) {
    if (transposed) return pick<0, 2, 1, 3>(twoAndTwo(m.at(0, 0), m.at(0, 1)));
    return twoAndTwo(m.at(0, 0), m.at(1, 0));
}
// Takes half the time of a register for each row. So short a loop takes up to 1.2 times as long if it is not unrolled.
template <template <class> class Array, FactorLayout layout>
void multiplyOrder2(const Array<const float>& as, const Array<const float>& bs, const Array<float>& ds, const Extent& extent) {
    const std::ptrdiff_t count = extent.count;
    const auto a = as, b = bs;
    const auto d = knownArray(ds);
    const bool manyA = !a.isSingle(), transposedA = a.elemStride != sizeof(float);
    Lanes<float, 4> ofA = load2x2(a.member(0), transposedA);
#pragma GCC unroll 2
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (manyA) ofA = load2x2(a.member(k), transposedA);
        const Lanes<float, 4> ofB = load2x2(b.member(k), layout == FactorLayout::columnsOfB);
        const auto product = 0 + pick<0, 0, 2, 2>(ofA) * pick<0, 1, 0, 1>(ofB) + pick<1, 1, 3, 3>(ofA) * pick<2, 3, 2, 3>(ofB);
        const auto to = d.member(k);
        _mm_storel_pi(reinterpret_cast<__m64*>(to.at(0, 0)), product);
        _mm_storeh_pi(reinterpret_cast<__m64*>(to.at(1, 0)), product);
    }
}

// Reads the rows of a 4x4 matrix; or its columns, where it is used transposed. Returns whether it is.
inline bool load4x4(Lanes<float, 4>* lines, const Matrix<const float>& m) {
    const bool transposed = m.elemStride != sizeof(float);
    for (int i = 0; i < 4; ++i) lines[i] = loadWhole<Lanes<float, 4>>(transposed ? m.at(0, i) : m.at(i, 0));
    return transposed;
}
template <bool transposedA> void multiplyLines(const Lanes<float, 4>* a, const Lanes<float, 4>* rowsOfB, const Matrix<float>& d) {
    forEachConstant<4>([&](auto i) {
        const auto term = [&](auto l) { return (transposedA ? pick<i, i, i, i>(a[l]) : pick<l, l, l, l>(a[i])) * rowsOfB[l]; };
        storeWhole(d.at(i, 0), term(Constant<0>{}) + term(Constant<1>{}) + term(Constant<2>{}) + term(Constant<3>{}));
    });
}
// Both factors are read before anything is written.
inline void multiply4x4(const Matrix<const float>& a, const Matrix<const float>& b, const Matrix<float>& d) {
    Lanes<float, 4> linesOfA[4], rowsOfB[4];
    if (load4x4(rowsOfB, b)) transpose(rowsOfB);
    if (load4x4(linesOfA, a)) multiplyLines<true>(linesOfA, rowsOfB, d);
    else multiplyLines<false>(linesOfA, rowsOfB, d);
}
// Elements are spread faster from a register than from memory: this takes 0.7 of the time of the general kernel.
template <template <class> class Array>
void multiplyOrder4(const Array<const float>& as, const Array<const float>& bs, const Array<float>& ds, const Extent& extent) {
    const std::ptrdiff_t count = extent.count;
    const auto a = as, b = bs;
    const auto d = knownArray(ds);
    for (std::ptrdiff_t k = 0; k < count; ++k) multiply4x4(a.member(k), b.member(k), d.member(k));
}

// ---- The table ----

// By layout, and by order from 2 on.
template <class T, template <class> class Array>
constexpr auto squareKernels = tableOf<2>([](auto l) {
    return tableOf<mostInPlace - 1>([=](auto i) -> ProductKernel<T, Array>* {
        constexpr FactorLayout layout{decltype(l)::value};
        constexpr int order = i() + 2;
        if constexpr (sizeof(T) == 4 && order == 2) return multiplyOrder2<Array, layout>;
        else if constexpr (sizeof(T) == 4 && order == 4) return multiplyOrder4<Array>;
        else if constexpr (order == 2) return multiplyFewRows<T, Array, layout, 2, 2, 2>;
        else return multiplyMembers<T, Array, layout, order, order, true>;
    });
});

// Whether a square has a kernel for its order, here or in matrix_apart.h: those whose sums start with the first product, and all of
// order 2. Others are shapes like any other.
inline bool isSmallSquare(const ProductShape& shape) {
    return shape.additions.fromFirst || (shape.rows == 2 && shape.inner == 2 && shape.columns == 2);
}
template <class T, template <class> class Array>
void multiplySmallSquares(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                          const Array<T>& d) {
    squareKernels<T, Array>[int(layoutOf<T>(true, b))][shape.inner - 2](a, b, d, {count, shape.rows, shape.columns, 0});
}

}  // namespace vmkm::product
