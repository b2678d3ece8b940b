#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "frame/views.h"
#include "product/matrix_additions.h"

// Products of small matrices, d[k] = a[k] b[k]: the rows of b[k] stay in registers while those of a[k] pass.
//
// All of b[k] is read before d[k] is written, and row i of a[k] before row i of d[k]. So d may lie on b, and on an a that is used as
// stored.
//
// There is a table of kernels for squares, and one for other shapes whose elements are adjacent. For another shape, make them larger: up
// to 7 terms, and 8 columns of floats. Squares are as many as the promised additions have.
namespace vmkm::product {

constexpr int mostTerms = 6;                                            // of a sum
template <class T> constexpr int mostColumns = sizeof(T) == 4 ? 8 : 6;  // wider products go in blocks

// Where elements are adjacent: in the rows of b and d; in the columns of b, which is used transposed, and the rows of d; or nowhere.
enum class FactorLayout { rows, columnsOfB, apart };
template <class View> FactorLayout layoutOf(bool adjacent, const View& b) {
    if (!adjacent) return FactorLayout::apart;
    return b.elemStride == sizeof(typename View::Element) ? FactorLayout::rows : FactorLayout::columnsOfB;
}

// How many products, of how many rows and columns. The sums of the first `stepped` rows go in steps of a register, the others in turn.
struct Extent {
    std::ptrdiff_t count, rows, columns, stepped;
};

// Loads the rows of b into registers.
template <FactorLayout layout, int inner, class T, int most>
void loadRows(InRegisters<T, most> (&rows)[inner], const Matrix<const T>& b, std::ptrdiff_t columns) {
    using Row = InRegisters<T, most>;
    if constexpr (layout == FactorLayout::rows) {
        for (int l = 0; l < inner; ++l) rows[l] = Row::load(b.at(l, 0), columns);
    } else if constexpr (layout == FactorLayout::apart) {
        for (int l = 0; l < inner; ++l) rows[l] = Row::gather([&](int j) { return b.at(l, j); });
    } else {  // as many columns at a time as a register has lanes, transposed there
        for (int r = 0; r < Row::registers; ++r) {
            typename Row::Register part[inner];
            loadAdjacent<inner, Row::lanes, T>(part,
                                               [&](int lane) { return b.at(0, std::min(Row::first(r, columns) + lane, columns - 1)); });
            for (int l = 0; l < inner; ++l) rows[l].part[r] = part[l];
        }
    }
}

// If GCC saw how a row follows from the one before, it would keep an address for each element of a square, and run out of registers: that
// takes a tenth more code and time.
template <class T> void toNextRow(Matrix<T>& matrix) { matrix.base = inOwnRegister(shifted(matrix.base, matrix.rowStride)); }

// The kernel for `inner` products in a sum and `most` columns, where 8 stands for 5 to 8: `extent` says how many. From order 3 on, the sums
// of squares start with the first product.
template <class T, template <class> class Array, FactorLayout layout, int inner, int most, bool square>
void multiplyMembers(const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds, const Extent& extent) {
    constexpr int lanes = fullLanes<T>;
    constexpr Stepping others = square && inner > 2 ? startingWithFirst : inTurn;
    const std::ptrdiff_t count = extent.count, stepped = extent.stepped;
    const std::ptrdiff_t rows = square ? inner : extent.rows, columns = most == 8 ? extent.columns : most;
    const auto a = as, b = bs;  // copies, which no result can overwrite
    const auto d = asArray(ds);
    InRegisters<T, most> rowsOfB[inner]{};
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        loadRows<layout>(rowsOfB, b.member(k), columns);
        auto from = a.member(k);
        auto to = d.member(k);
        for (std::ptrdiff_t i = 0; i < rows; ++i, toNextRow(from), toNextRow(to)) {
            const auto term = [&](int l) { return load(from.at(0, l)) * rowsOfB[l]; };
            const bool inSteps = !square && inner >= lanes && i < stepped;
            const auto row = inSteps ? sumOfKnown<T, Stepping{lanes, lanes}, inner>(term) : sumOfKnown<T, others, inner>(term);
            if constexpr (layout == FactorLayout::apart) row.scatter([&](int j) { return to.at(0, j); });
            else row.store(to.base, columns);
        }
    }
}

// ---- Squares of floats that fill registers: those of order 2 one, those of order 4 four ----

// Reads a 2x2 matrix, row by row.
inline Lanes<float, 4> load2x2(const Matrix<const float>& m) {
    if (m.elemStride == sizeof(float)) return twoAndTwo(m.at(0, 0), m.at(1, 0));
    return pick<0, 2, 1, 3>(twoAndTwo(m.at(0, 0), m.at(0, 1)));
}
// Takes half the time of a register for each row.
template <template <class> class Array>
void multiplyOrder2(const Array<const float>& as, const Array<const float>& bs, const Array<float>& ds, const Extent& extent) {
    const std::ptrdiff_t count = extent.count;
    const auto a = as, b = bs;
    const auto d = asArray(ds);
    const bool manyA = !a.isSingle();
    Lanes<float, 4> ofA = load2x2(a.member(0));
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (manyA) ofA = load2x2(a.member(k));
        const Lanes<float, 4> ofB = load2x2(b.member(k));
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
    const auto d = asArray(ds);
    for (std::ptrdiff_t k = 0; k < count; ++k) multiply4x4(a.member(k), b.member(k), d.member(k));
}

// ---- The tables ----

template <class T, template <class> class Array>
using ProductKernel = void(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, const Extent&);

// Of squares: by layout, and by order from 2 on.
template <class T, template <class> class Array>
constexpr auto squareKernels = tableOf<3>([](auto l) {
    return tableOf<5>([=](auto i) -> ProductKernel<T, Array>* {
        constexpr FactorLayout layout{l()};
        constexpr int order = i() + 2;
        constexpr bool fillsRegisters = sizeof(T) == 4 && layout != FactorLayout::apart;
        if constexpr (fillsRegisters && order == 2) return multiplyOrder2<Array>;
        else if constexpr (fillsRegisters && order == 4) return multiplyOrder4<Array>;
        else return multiplyMembers<T, Array, layout, order, order, true>;
    });
});

// Of other shapes: by layout, and by inner length and number of columns from 1 on.
template <class T, template <class> class Array>
constexpr auto kernels = tableOf<2>([](auto l) {
    return tableOf<mostTerms>([=](auto i) {
        return tableOf<mostColumns<T>>([=](auto j) -> ProductKernel<T, Array>* {
            constexpr int columns = j() + 1, most = sizeof(T) == 4 && columns > 4 ? 8 : columns;
            return multiplyMembers<T, Array, FactorLayout{l()}, i() + 1, most, false>;
        });
    });
});

// Whether it is in the table of squares: those whose sums start with the first product, and all of order 2.
inline bool isSmallSquare(const ProductShape& shape) {
    return shape.additions.fromFirst || (shape.rows == 2 && shape.inner == 2 && shape.columns == 2);
}
template <class T, template <class> class Array>
void multiplySmallSquares(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                          const Array<T>& d) {
    squareKernels<T, Array>[int(layoutOf(shape.adjacent, b))][shape.inner - 2](a, b, d, {count, shape.rows, shape.columns, 0});
}

// Other shapes with adjacent elements.
template <class T, template <class> class Array>
void multiplySmall(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    const std::ptrdiff_t rows = shape.rows, columns = shape.columns;
    const std::ptrdiff_t stepped = shape.additions.steppedRows<T>(shape.rows, shape.inner);
    const auto& kernelFor = kernels<T, Array>[int(layoutOf(true, b))][shape.inner - 1];  // for so many columns, less one

    constexpr std::ptrdiff_t most = 2 * fullLanes<T>;
    if (columns > mostColumns<T>) {
        for (std::ptrdiff_t j = 0; j < columns; j += most) {
            const std::ptrdiff_t width = std::min(most, columns - j);
            kernelFor[width - 1](a, b.columnsFrom(j), d.columnsFrom(j), {count, rows, width, stepped});
        }
        return;
    }
    if constexpr (isStandard<Array<T>>) {
        const bool gapless = a.objStride == rows * a.rowStride && d.objStride == rows * d.rowStride;
        const bool sumsAlike = stepped == 0 || stepped == rows;
        if (b.isSingle() && gapless && sumsAlike)  // all rows are those of one tall matrix: b is read once
            return kernelFor[columns - 1](a, b, d, {1, count * rows, columns, count * stepped});
    }
    kernelFor[columns - 1](a, b, d, {count, rows, columns, stepped});
}

}  // namespace vmkm::product
