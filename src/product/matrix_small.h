#pragma once
#include <algorithm>
#include <type_traits>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "frame/views.h"
#include "product/matrix_additions.h"

// Products of small matrices, d[k] = a[k] b[k]: the rows of b[k] stay in registers while those of a[k] pass.
//
// All of b[k] is read before d[k] is written, and row i of a[k] before row i of d[k]. So d may lie on b, and on an a that is used as
// stored.
//
// `multiplySmall` finds the kernel in one of two tables: of squares, or of other shapes. The limits of the tables say what there are
// kernels for; what has none goes to matrix_large.h.
namespace vmkm::product {

// Where elements are adjacent: in the rows of b and d; in the columns of b, which is used transposed, and the rows of d; or nowhere.
enum class Layout { rows, columnsOfB, apart };
template <class View> Layout layoutOf(bool adjacent, const View& b) {
    if (!adjacent) return Layout::apart;
    return b.elemStride == sizeof(typename View::Element) ? Layout::rows : Layout::columnsOfB;
}

// How many products, of how many rows and columns. The sums of the first `stepped` rows go in steps of a register, the others in turn.
struct Extent {
    std::ptrdiff_t count, rows, columns, stepped;
};

// What a kernel is made for.
struct Made {
    Layout layout;
    int rows;  // 0: any number
    int inner;
    int columns;  // 8: from 5 to 8, as `extent` says
    constexpr bool isSquare() const { return rows == inner && columns == inner && inner > 1; }
};

// Loads the rows of b into registers.
template <Layout layout, int inner, class T, int most>
void loadRows(InRegisters<T, most> (&rows)[inner], const Matrix<const T>& b, std::ptrdiff_t columns) {
    using Row = InRegisters<T, most>;
    if constexpr (layout == Layout::rows) {
        for (int l = 0; l < inner; ++l) rows[l] = Row::load(b.at(l, 0), columns);
    } else if constexpr (layout == Layout::apart) {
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

// GCC would keep an address for each element of a square, and run out of registers, if it saw how a row follows from the one before.
template <class T> void toNextRow(Matrix<T>& matrix) { matrix.base = inOwnRegister(shifted(matrix.base, matrix.rowStride)); }

// The kernel. From order 3 on, the sums of squares start with the first product.
template <class T, template <class> class Array, Made made>
void multiplyMembers(const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds, const Extent& extent) {
    constexpr int lanes = fullLanes<T>, inner = made.inner;
    constexpr bool apart = made.layout == Layout::apart, square = made.isSquare();
    constexpr Stepping others = square && inner > 2 ? startingWithFirst : inTurn;
    const std::ptrdiff_t count = extent.count, stepped = extent.stepped;
    const std::ptrdiff_t rows = made.rows ? made.rows : extent.rows, columns = made.columns == 8 ? extent.columns : made.columns;
    const auto a = as, b = bs;  // copies, which no result can overwrite
    const auto d = asArray(ds);
    InRegisters<T, made.columns> rowsOfB[inner]{};
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (!apart || !k || !b.isSingle()) loadRows<made.layout>(rowsOfB, b.member(k), columns);  // a single one apart is collected once
        auto from = a.member(k);
        auto to = d.member(k);
        for (std::ptrdiff_t i = 0; i < rows; ++i, toNextRow(from), toNextRow(to)) {
            const auto term = [&](int l) { return load(from.at(0, l)) * rowsOfB[l]; };
            const bool inSteps = !square && inner >= lanes && i < stepped;
            const auto row = inSteps ? sumOfKnown<T, Stepping{lanes, lanes}, inner>(term) : sumOfKnown<T, others, inner>(term);
            if constexpr (apart) row.scatter([&](int j) { return to.at(0, j); });
            else row.store(to.base, columns);
        }
    }
}

// The elements of a 2x2 matrix, row by row.
inline Vector<float, 4> loadOrder2(const Matrix<const float>& m) {
    if (m.elemStride == sizeof(float)) return twoAndTwo(m.at(0, 0), m.at(1, 0));
    return pick<0, 2, 1, 3>(twoAndTwo(m.at(0, 0), m.at(0, 1)));
}
// The kernel for order 2 in single precision: a matrix is one register. That takes half the time of a register for each row.
template <template <class> class Array>
void multiplyOrder2(const Array<const float>& as, const Array<const float>& bs, const Array<float>& ds, const Extent& extent) {
    const std::ptrdiff_t count = extent.count;
    const auto a = as, b = bs;
    const auto d = asArray(ds);
    const bool manyA = !a.isSingle();
    Vector<float, 4> ofA = loadOrder2(a.member(0));
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (manyA) ofA = loadOrder2(a.member(k));
        const Vector<float, 4> ofB = loadOrder2(b.member(k));
        const auto product = 0 + pick<0, 0, 2, 2>(ofA) * pick<0, 1, 0, 1>(ofB) + pick<1, 1, 3, 3>(ofA) * pick<2, 3, 2, 3>(ofB);
        const auto to = d.member(k);
        _mm_storel_pi(reinterpret_cast<__m64*>(to.at(0, 0)), product);
        _mm_storeh_pi(reinterpret_cast<__m64*>(to.at(1, 0)), product);
    }
}

template <class T, template <class> class Array>
using ProductKernel = void(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, const Extent&);

// Of squares: by layout, and by order from 2 on.
template <class T, template <class> class Array>
constexpr auto squareKernels = tableOf<3>([](auto l) {
    return tableOf<5>([=](auto i) -> ProductKernel<T, Array>* {
        constexpr Layout layout{l()};
        constexpr int order = i() + 2;
        if constexpr (sizeof(T) == 4 && order == 2 && layout != Layout::apart) return multiplyOrder2<Array>;
        else return multiplyMembers<T, Array, Made{layout, order, order, order}>;
    });
});

// Of other shapes: by layout, and by inner length and number of columns from 1 on. `rows`: 0 for any number, or 1: such kernels take 0.6 to
// 0.8 of the time of the others.
template <class View, int rows = 0> constexpr int mostTerms = isStandard<View> && !rows ? 9 : 6;
template <class T> constexpr int mostColumns = sizeof(T) == 4 ? 8 : 6;
constexpr int mostApart = 4;  // columns whose elements lie apart: each is collected alone, so that more at a time gain little

// Where a table has null, the product goes in blocks of fewer columns. Squares must not, for d may lie on a.
template <class T, template <class> class Array, int rows = 0>
constexpr auto kernels = tableOf<3>([](auto l) {
    return tableOf<mostTerms<Array<T>, rows>>([=](auto i) {
        return tableOf<mostColumns<T>>([=](auto j) -> ProductKernel<T, Array>* {
            constexpr Layout layout{l()};
            constexpr int inner = i() + 1, columns = j() + 1;
            constexpr bool isApart = layout == Layout::apart, sharesKernel = sizeof(T) == 4 && columns > 4 && !isApart;
            if constexpr (isApart && (rows == 1 || (columns > mostApart && columns != inner))) return nullptr;
            else return multiplyMembers<T, Array, Made{layout, rows, inner, sharesKernel ? 8 : columns}>;
        });
    });
});

template <class T, template <class> class Array>
void multiplyInBlocks(Layout layout, int inner, const Extent& extent, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    const auto& byColumns = kernels<T, Array>[int(layout)][inner - 1];
    const std::ptrdiff_t columns = extent.columns;
    if (columns <= mostColumns<T> && byColumns[columns - 1]) return byColumns[columns - 1](a, b, d, extent);
    const std::ptrdiff_t most = layout == Layout::apart ? mostApart : 2 * fullLanes<T>;
    for (std::ptrdiff_t j = 0; j < columns; j += most) {
        const std::ptrdiff_t width = std::min(most, columns - j);
        byColumns[width - 1](a, b.columnsFrom(j), d.columnsFrom(j), {extent.count, extent.rows, width, extent.stepped});
    }
}

// Many members with adjacent elements, the sums of whose rows all go in the same steps: two kinds are quicker as products of another shape.
template <class T, template <class> class Array>
void multiplyMany(int inner, const Extent& extent, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    const auto [count, rows, columns, stepped] = extent;
    if (columns == 1 && rows > 1 && d.rowStride == sizeof(T))  // a column is a row of the transposed product
        return multiplyMany<T, Array>(inner, {count, 1, rows, stepped > 0}, b.transposed(), a.transposed(), d.transposed());
    const Layout layout = layoutOf(true, b);
    if constexpr (std::is_same_v<Array<T>, StandardView<T>>) {
        const std::ptrdiff_t nextOfA = rows == 1 ? a.objStride : a.rowStride, nextOfD = rows == 1 ? d.objStride : d.rowStride;
        if (b.isSingle() && a.objStride == rows * nextOfA && d.objStride == rows * nextOfD)  // all rows are those of one tall matrix
            return multiplyInBlocks<T, Array>(layout, inner, {1, count * rows, columns, count * stepped},
                                              {a.base, 0, nextOfA, a.elemStride}, b, {d.base, 0, nextOfD, d.elemStride});
        if (rows == 1 && inner <= mostTerms<Array<T>, 1> && columns <= mostColumns<T>)
            return kernels<T, Array, 1>[int(layout)][inner - 1][columns - 1](a, b, d, extent);
    }
    multiplyInBlocks<T, Array>(layout, inner, extent, a, b, d);
}

// Whether there is a kernel, for members of a View.
template <class View> bool isSmall(const ProductShape& shape) {
    using T = typename View::Element;
    return shape.inner <= mostTerms<View> && shape.additions.template steppedRows<T>(shape.rows, shape.inner) >= 0;
}

template <class T, template <class> class Array>
void multiplySmall(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    const int rows = shape.rows, inner = shape.inner, columns = shape.columns;
    const Extent extent{count, rows, columns, shape.additions.template steppedRows<T>(rows, inner)};
    const Layout layout = layoutOf(shape.adjacent, b);
    const bool alike = !extent.stepped || extent.stepped == rows;
    if (shape.additions.fromFirst || (rows == 2 && inner == 2 && columns == 2))
        squareKernels<T, Array>[int(layout)][inner - 2](a, b, d, extent);
    else if (count > 1 && shape.adjacent && alike) multiplyMany<T, Array>(inner, extent, a, b, d);
    else multiplyInBlocks<T, Array>(layout, inner, extent, a, b, d);
}

}  // namespace vmkm::product
