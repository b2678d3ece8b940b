#pragma once
#include <algorithm>

#include "arithmetic/group.h"
#include "product/matrix_large.h"
#include "product/matrix_squares.h"

// Products of matrices whose elements lie apart, in one operand or in all. Short sums are formed as where elements are adjacent: the rows
// of b[k] stay in registers. Long ones go in groups of members. All sums go in turn, those of small squares from the first
// product on.
namespace vmkm::product {

template <class View> constexpr bool isPerElement = std::is_same_v<View, PerElementView<typename View::Element>>;

// ---- Short sums ----

constexpr int mostApart = 6;  // terms of a sum, and columns of a block: the larger, the more shapes are fast
static_assert(mostApart >= mostInPlace);

// By number of terms and of columns, each from 1 on.
template <class T, template <class> class Array>
constexpr auto kernelsApart = tableOf<mostApart>([](auto i) {
    return tableOf<mostApart>(
        [=](auto j) -> ProductKernel<T, Array>* { return multiplyMembers<T, Array, FactorLayout::apart, i() + 1, j() + 1, false>; });
});

// Small squares with a pointer for each element. All of a[k] and b[k] is read before d[k] is written, which may lie on either of them, even
// if that is used transposed.
template <class T, int order>
void multiplySquares(const PerElementView<const T>& as, const PerElementView<const T>& bs, const PerElementView<T>& ds,
                     const Extent& extent) {
    using Row = InRegisters<T, order>;
    constexpr Stepping by = order > 2 ? startingWithFirst : inTurn;
    const std::ptrdiff_t count = extent.count;
    const std::ptrdiff_t rows = order > 4 ? extent.rows : order;  // order 5 takes 1.3 times as long if GCC unrolls its rows
    const auto a = as, b = bs;                                    // copied views, which no result can overwrite
    const auto d = ds;
    const bool manyB = !b.isSingle();
    Row rowsOfB[order]{}, rowsOfD[order];
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (k == 0 || manyB) loadRows<FactorLayout::apart, order>(rowsOfB, b.member(k), order);
        auto from = a.member(k);
        for (int i = 0; i < rows; ++i, toNextRow(from))
            rowsOfD[i] = sumOfKnown<T, by, order>([&](int l) { return load(from.at(0, l)) * rowsOfB[l]; });
        auto to = d.member(k);
        for (int i = 0; i < rows; ++i, toNextRow(to)) rowsOfD[i].scatter([&](int j) { return to.at(0, j); });
    }
}
// By order, from 2 on. Strided ones work in place as matrix_small.h says.
template <class T, template <class> class Array>
constexpr auto squareKernelsApart = tableOf<mostInPlace - 1>([](auto i) -> ProductKernel<T, Array>* {
    constexpr int order = i() + 2;
    if constexpr (isPerElement<Array<T>>) return multiplySquares<T, order>;
    else return multiplyMembers<T, Array, FactorLayout::apart, order, order, true>;
});

template <class T, template <class> class Array>
void multiplyShortSums(const ProductShape& shape, const Extent& extent, const Array<const T>& a, const Array<const T>& b,
                       const Array<T>& d) {
    if (isSmallSquare(shape)) return squareKernelsApart<T, Array>[shape.inner - 2](a, b, d, extent);
    for (std::ptrdiff_t j = 0; j < extent.columns; j += mostApart) {
        const std::ptrdiff_t columns = std::min<std::ptrdiff_t>(mostApart, extent.columns - j);
        kernelsApart<T, Array>[shape.inner - 1][columns - 1](a, b.columnsFrom(j), d.columnsFrom(j), extent);
    }
}

// ---- Long sums ----

constexpr int mostCopied = 1600;   // elements of a factor, to the stack
constexpr int mostInGroups = 100;  // where strides lead to them: larger members take less time one by one

// Where elements lie is found out once for a group, and what follows is arithmetic on whole registers.
template <int lanes, class T, template <class> class Array>
void multiplyGroups(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    using Real = RealOf<T, lanes>;
    const int rows = shape.rows, inner = shape.inner, columns = shape.columns;
    constexpr int most = isPerElement<Array<T>> ? mostCopied : mostInGroups;
    Real rowsOfA[most], columnsOfB[most];
    const auto copy = [&](Real* to, int lines, const auto& from) {
        for (int i = 0; i < lines; ++i) loadRow(to + i * inner, from, i, inner);
    };
    inGroups<lanes>(count, [&](std::ptrdiff_t k, const Group<lanes>& group) {
        if (!k || !a.isSingle()) copy(rowsOfA, rows, groupView(a, k, group));
        if (!k || !b.isSingle()) copy(columnsOfB, columns, groupView(b.transposed(), k, group));
        const auto to = groupView(d, k, group);
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j) {
                const Real *row = rowsOfA + i * inner, *column = columnsOfB + j * inner;
                Real total{};
                for (int l = 0; l < inner; ++l) total = total + row[l] * column[l];
                storeTo<1, Elements::strided>(&total, [&](int lane, int) { return to[lane].at(i, j); });
            }
    });
}

// One function for all callers, as multiplyLarge.
template <class T, template <class> class Array>
[[gnu::noinline]] void multiplyLongSums(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                                        const Array<T>& d) {
    const std::ptrdiff_t elements = std::ptrdiff_t{std::max(shape.rows, shape.columns)} * shape.inner;  // of the larger factor
    if constexpr (isPerElement<Array<T>>) {
        if (elements > mostCopied)
            for (std::ptrdiff_t k = 0; k < count; ++k) multiplyEachElement<T>(shape, a.member(k), b.member(k), d.member(k));
        else if (count == 1) multiplyGroups<1>(shape, count, a, b, d);
        else multiplyGroups<4>(shape, count, a, b, d);
    } else {  // what fills no group goes one by one, too
        const std::ptrdiff_t grouped = elements <= mostInGroups ? count - count % 4 : 0;
        multiplyGroups<4>(shape, grouped, a, b, d);
        for (std::ptrdiff_t k = grouped; k < count; ++k) multiplyLarge<T>(shape, a.member(k), b.member(k), d.member(k));
    }
}

// ---- The choice ----

template <class T, template <class> class Array>
void multiplyApart(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    if (shape.inner > mostApart) return multiplyLongSums<T>(shape, count, a, b, d);
    // The second factor stays in registers: let that be a single one, in the transposed product. But d[k] may lie on a square
    // b[k] that is used transposed: then b[k] must be read whole before. (`multiplySquares` reads both factors.)
    const bool keepsB = isSmallSquare(shape) && !isPerElement<Array<T>>;
    if (a.isSingle() && !b.isSingle() && !keepsB)
        return multiplyShortSums<T>(shape, {count, shape.columns, shape.rows, 0}, b.transposed(), a.transposed(), d.transposed());
    multiplyShortSums<T>(shape, {count, shape.rows, shape.columns, 0}, a, b, d);
}

}  // namespace vmkm::product
