#pragma once
#include <algorithm>
#include <type_traits>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "frame/views.h"
#include "product/matrix_orders.h"

// Products of small matrices, d[k] = a[k] b[k]: the rows of b[k] stay in registers while those of a[k] pass.
//
// All of b[k] is read before d[k] is written, and row i of a[k] before row i of d[k]. So d may lie on b, and on an a that is used as
// stored.
namespace vmkm::product {

constexpr int mostSmall = 7;  // the inner length: sums of eight terms may go in steps of eight; and the columns that a kernel takes

// Where elements are adjacent: in the rows of b and d; in the columns of b, which is used transposed, and the rows of d; or nowhere.
enum class Layout { rows, columnsOfB, apart };

// How many products, of how many rows. The sums of the first `stepped` rows go in steps of a register, the others in turn.
struct Extent {
    std::ptrdiff_t count, rows, stepped;
};

// Loads the rows of b into registers.
template <Layout layout, int inner, class T, int columns>
[[gnu::always_inline]] inline void loadRows(InRegisters<T, columns> (&rows)[inner], const Matrix<const T>& b) {
    using Row = InRegisters<T, columns>;
    if constexpr (layout == Layout::rows) {
        for (int l = 0; l < inner; ++l) rows[l] = Row::load(b.at(l, 0));
    } else if constexpr (layout == Layout::apart) {
        for (int l = 0; l < inner; ++l) rows[l] = Row::gather([&](int j) { return b.at(l, j); });
    } else {  // as many columns at a time as a register has lanes, transposed there
        for (int r = 0; r < Row::registers; ++r) {
            typename Row::Register part[inner];
            loadAdjacent<inner, Row::lanes, T>(part, [&](int lane) { return b.at(0, std::min(Row::first(r) + lane, columns - 1)); });
            for (int l = 0; l < inner; ++l) rows[l].part[r] = part[l];
        }
    }
}

// GCC would keep an address for each element of a square, and run out of registers, if it saw how a row follows from the one before.
template <class T> [[gnu::always_inline]] inline void toNextRow(Matrix<T>& matrix) {
    matrix.base = inOwnRegister(shifted(matrix.base, matrix.rowStride));
}

// The kernel. `order` is that of the sums that do not go in steps. Where they start with the first product, the matrices are squares.
template <class T, template <class> class Array, Layout layout, Stepping order, int inner, int columns>
void multiplyMembers(const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds, const Extent& extent) {
    constexpr bool square = order == startingWithFirst;
    constexpr int step = square || inner < fullLanes<T> ? 0 : fullLanes<T>;
    const std::ptrdiff_t count = extent.count, rows = square ? inner : extent.rows, stepped = extent.stepped;
    const auto a = as, b = bs;  // copies, which no result can overwrite
    const auto d = ds;
    InRegisters<T, columns> rowsOfB[inner]{};
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        // A single b is kept where it takes long to collect.
        if (layout != Layout::apart || !k || !b.isSingle()) loadRows<layout>(rowsOfB, b.member(k));
        auto from = a.member(k);
        auto to = d.member(k);
        for (std::ptrdiff_t i = 0; i < rows; ++i, toNextRow(from), toNextRow(to)) {
            const auto term = [&](int l) __attribute__((always_inline)) { return load(from.at(0, l)) * rowsOfB[l]; };
            const auto row = step && i < stepped ? sumOfKnown<T, Stepping{step, step}, inner>(term) : sumOfKnown<T, order, inner>(term);
            if constexpr (layout == Layout::apart) row.scatter([&](int j) { return to.at(0, j); });
            else row.store(to.base);
        }
    }
}

// By layout, and by inner length and number of columns, from 1 on.
template <class T, template <class> class Array>
constexpr auto kernels = tableOf<3>([](auto layout) {
    return tableOf<mostSmall>([=](auto inner) {
        return tableOf<mostSmall>(
            [=](auto columns) { return &multiplyMembers<T, Array, Layout{layout()}, inTurn, inner() + 1, columns() + 1>; });
    });
});
// By layout, and by order, from 3 to 6.
template <class T, template <class> class Array>
constexpr auto squareKernels = tableOf<3>([](auto layout) {
    return tableOf<4>([=](auto n) { return &multiplyMembers<T, Array, Layout{layout()}, startingWithFirst, n() + 3, n() + 3>; });
});

// Views go by reference all the way: a copy that is read at once takes longer than a small product.
template <class T, template <class> class Array>
[[gnu::always_inline]] inline void callKernel(const ProductShape& shape, bool adjacent, const Extent& extent, const Array<const T>& a,
                                              const Array<const T>& b, const Array<T>& d) {
    const int layout = int(!adjacent ? Layout::apart : b.elemStride == sizeof(T) ? Layout::rows : Layout::columnsOfB);
    if (shape.startsWithFirst()) return squareKernels<T, Array>[layout][shape.inner - 3](a, b, d, extent);
    const auto& byColumns = kernels<T, Array>[layout][shape.inner - 1];
    if (shape.columns <= mostSmall) return byColumns[shape.columns - 1](a, b, d, extent);
    for (int j = 0; j < shape.columns; j += mostSmall)
        byColumns[std::min(mostSmall, shape.columns - j) - 1](a, b.columnsFrom(j), d.columnsFrom(j), extent);
}

// Many members with adjacent elements, the sums of whose rows all go in the same steps: two kinds are quicker as products of another shape.
template <class T, template <class> class Array>
[[gnu::noinline]] void multiplyMany(const ProductShape& shape, const Extent& extent, const Array<const T>& a, const Array<const T>& b,
                                    const Array<T>& d) {
    const auto [count, rows, stepped] = extent;
    if (shape.columns == 1 && rows > 1 && d.rowStride == sizeof(T))  // a column is a row of the transposed product
        return multiplyMany<T, Array>({1, shape.inner, shape.rows, shape.orders}, {count, 1, stepped > 0}, b.transposed(), a.transposed(),
                                      d.transposed());
    if constexpr (std::is_same_v<Array<T>, StandardView<T>>) {
        const std::ptrdiff_t nextOfA = rows == 1 ? a.objStride : a.rowStride, nextOfD = rows == 1 ? d.objStride : d.rowStride;
        if (b.isSingle() && a.objStride == rows * nextOfA && d.objStride == rows * nextOfD)  // all rows are those of one tall matrix
            return callKernel<T, Array>(shape, true, {1, count * rows, count * stepped}, {a.base, 0, nextOfA, a.elemStride}, b,
                                        {d.base, 0, nextOfD, d.elemStride});
    }
    callKernel<T, Array>(shape, true, extent, a, b, d);
}

template <class T, template <class> class Array>
[[gnu::always_inline]] inline void multiplySmall(const ProductShape& shape, bool adjacent, std::ptrdiff_t count, const Array<const T>& a,
                                                 const Array<const T>& b, const Array<T>& d) {
    const Extent extent{count, shape.rows, adjacent ? shape.orders.stepped(shape.rows, shape.inner) : 0};
    const bool alike = !extent.stepped || extent.stepped == extent.rows;
    if (count > 1 && adjacent && alike && !shape.startsWithFirst()) multiplyMany<T, Array>(shape, extent, a, b, d);
    else callKernel<T, Array>(shape, adjacent, extent, a, b, d);
}

}  // namespace vmkm::product
