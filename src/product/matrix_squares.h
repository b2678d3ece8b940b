#pragma once
#include "product/matrix_small.h"

// Products of squares that have a kernel for their order. All of a[k] and b[k] is read before d[k] is written, which may lie on either.
namespace vmkm::product {

// ---- Floats that fill registers: those of order 2 one, those of order 4 four ----

// Reads a 2x2 matrix, row by row, of which the rows or the columns are adjacent.
inline Lanes<float, 4> load2x2(const Matrix<const float>& m, bool inRows) {
    if (inRows) return twoAndTwo(m.at(0, 0), m.at(1, 0));
    return pick<0, 2, 1, 3>(twoAndTwo(m.at(0, 0), m.at(0, 1)));
}
// Takes half the time of a register for each row. So short a loop takes up to 1.2 times as long if it is not unrolled.
template <template <class> class View, Adjacent adjacent>
void multiplyOrder2(std::ptrdiff_t count, const Operands<float, View>& operands, const RowsBySums&) {
    const auto a = operands.a, b = operands.b;
    const auto d = knownArray(operands.d);
    const bool manyA = !a.isSingle(), rowsOfA = a.elemStride == sizeof(float);
    Lanes<float, 4> ofA = load2x2(a.member(0), rowsOfA);
#pragma GCC unroll 2
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (manyA) ofA = load2x2(a.member(k), rowsOfA);
        const Lanes<float, 4> ofB = load2x2(b.member(k), adjacent == Adjacent::inRows);
        const auto product = 0 + pick<0, 0, 2, 2>(ofA) * pick<0, 1, 0, 1>(ofB) + pick<1, 1, 3, 3>(ofA) * pick<2, 3, 2, 3>(ofB);
        const auto to = d.member(k);
        _mm_storel_pi(reinterpret_cast<__m64*>(to.at(0, 0)), product);
        _mm_storeh_pi(reinterpret_cast<__m64*>(to.at(1, 0)), product);
    }
}

// Reads the rows of a 4x4 matrix; or its columns, where those are adjacent. Returns whether it is rows.
inline bool load4x4(Lanes<float, 4>* lines, const Matrix<const float>& m) {
    const bool inRows = m.elemStride == sizeof(float);
    for (int i = 0; i < 4; ++i) lines[i] = loadRegister<Lanes<float, 4>>(inRows ? m.at(i, 0) : m.at(0, i));
    return inRows;
}
template <bool rowsOfA> void multiplyLines(const Lanes<float, 4>* a, const Lanes<float, 4>* rowsOfB, const Matrix<float>& d) {
    forEachConstant<4>([&](auto i) {
        const auto term = [&](auto l) { return (rowsOfA ? pick<l, l, l, l>(a[i]) : pick<i, i, i, i>(a[l])) * rowsOfB[l]; };
        storeRegister(d.at(i, 0), term(Constant<0>{}) + term(Constant<1>{}) + term(Constant<2>{}) + term(Constant<3>{}));
    });
}
inline void multiply4x4(const Matrix<const float>& a, const Matrix<const float>& b, const Matrix<float>& d) {
    Lanes<float, 4> linesOfA[4], rowsOfB[4];
    if (!load4x4(rowsOfB, b)) transpose(rowsOfB);
    if (load4x4(linesOfA, a)) multiplyLines<true>(linesOfA, rowsOfB, d);
    else multiplyLines<false>(linesOfA, rowsOfB, d);
}
// Elements are spread faster from a register than from memory: this takes 0.7 of the time of the general kernel.
template <template <class> class View> void multiplyOrder4(std::ptrdiff_t count, const Operands<float, View>& operands, const RowsBySums&) {
    const auto a = operands.a, b = operands.b;
    const auto d = knownArray(operands.d);
    for (std::ptrdiff_t k = 0; k < count; ++k) multiply4x4(a.member(k), b.member(k), d.member(k));
}

// ---- Others ----

// Row i of a[k] is read before row i of d[k] is written.
template <class T, template <class> class View, Adjacent adjacent, int order>
void multiplySquares(std::ptrdiff_t count, const Operands<T, View>& operands, const RowsBySums&) {
    constexpr Stepping by = order > 2 ? startingWithFirst : inTurn;
    const auto a = operands.a, b = operands.b;
    const auto d = knownArray(operands.d);
    const bool manyB = !b.isSingle();
    InRegisters<T, order> rowsOfB[order]{};
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (k == 0 || manyB) loadRows<adjacent, order>(rowsOfB, b.member(k), order);
        auto from = a.member(k);
        auto to = d.member(k);
        for (int i = 0; i < order; ++i, toNextRow(from), toNextRow(to)) {
            const auto row = sumOfKnown<T, by, order>([&](int l) { return load(from.at(0, l)) * rowsOfB[l]; });
            if constexpr (adjacent == Adjacent::nowhere) row.storeApart([&](int j) { return to.at(0, j); });
            else row.store(to.base);
        }
    }
}

// With a pointer for each element. All of a[k] is read before d[k] is written, which may lie on it even if it is used transposed.
template <class T, int order>
void multiplySquaresOfPointers(std::ptrdiff_t count, const Operands<T, PerElementView>& operands, const RowsBySums&) {
    constexpr Stepping by = order > 2 ? startingWithFirst : inTurn;
    const auto a = operands.a, b = operands.b;
    const auto d = operands.d;
    const bool manyB = !b.isSingle();
    const int rows = order > 4 ? operands.rows : order;  // order 5 takes 1.3 times as long if GCC unrolls its rows
    InRegisters<T, order> rowsOfB[order]{}, rowsOfD[order];
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (k == 0 || manyB) loadRows<Adjacent::nowhere, order>(rowsOfB, b.member(k), order);
        auto from = a.member(k);
        for (int i = 0; i < rows; ++i, toNextRow(from))
            rowsOfD[i] = sumOfKnown<T, by, order>([&](int l) { return load(from.at(0, l)) * rowsOfB[l]; });
        auto to = d.member(k);
        for (int i = 0; i < rows; ++i, toNextRow(to)) rowsOfD[i].storeApart([&](int j) { return to.at(0, j); });
    }
}

// ---- The table ----

// By order, from 2 on.
template <class T, template <class> class View, Adjacent adjacent>
constexpr auto squareKernels = tableOf<mostInPlace - 1>([](auto i) -> ProductKernel<T, View>* {
    constexpr int order = i() + 2;
    constexpr bool fillsRegisters = sizeof(T) == 4 && adjacent != Adjacent::nowhere;
    if constexpr (fillsRegisters && order == 2) return multiplyOrder2<View, adjacent>;
    else if constexpr (fillsRegisters && order == 4) return multiplyOrder4<View>;
    else if constexpr (adjacent != Adjacent::nowhere && order == 2) return multiplyFewRows<T, View, adjacent, 2, 2, 2>;
    else if constexpr (isPerElement<View<T>>) return multiplySquaresOfPointers<T, order>;
    else return multiplySquares<T, View, adjacent, order>;
});

// Whether a square has a kernel for its order: those whose sums start with their first term, and all of order 2. Others are shapes like any
// other.
template <class T, template <class> class View> bool isSmallSquare(const Operands<T, View>& of, Sums sums) {
    return sums == Sums::fromFirst || of.areSquares(2);
}
template <class T, template <class> class View, Adjacent adjacent>
void multiplySmallSquares(std::ptrdiff_t count, const Operands<T, View>& of) {
    squareKernels<T, View, adjacent>[of.inner - 2](count, of, {.inTurn = of.inner});
}

// Whether to compute the transposed products in their place. Where d lies on a square b, rows of b are then read after others of d are
// written: so row i of d must replace row i of b, which it doesn't if b is used transposed. An array b that begins elsewhere is not written
// to. A single b stays as it is: where others share it, its rows are read once. Matrices of pointers are read whole before.
template <class T, template <class> class View> bool mayTurn(const Operands<T, View>& of) {
    if constexpr (isPerElement<View<T>>) return true;
    else if (of.rows > mostInPlace || !of.areSquares(of.rows) || of.b.rowStride == of.d.rowStride) return true;
    else return !of.b.isSingle() && of.b.member(0).base != of.d.member(0).base;
}

}  // namespace vmkm::product
