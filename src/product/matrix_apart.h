#pragma once
#include <algorithm>

#include "arithmetic/group.h"
#include "product/matrix_large.h"
#include "product/matrix_squares.h"

// Products of matrices whose elements lie apart, in one operand or in all. Short sums are formed as where elements are adjacent: the rows
// of b[k] stay in registers. Long ones go in groups of members. All sums go in turn, those of small squares from the first term on.
namespace vmkm::product {

template <class View> constexpr bool isPerElement = std::is_same_v<View, PerElementView<typename View::Element>>;

// ---- Short sums ----

constexpr int mostApart = 6;  // terms of a sum, and columns of a block: the larger, the more shapes are fast
static_assert(mostApart >= mostInPlace);

// By number of terms and of columns, each from 1 on.
template <class T, template <class> class View>
constexpr auto kernelsApart = tableOf<mostApart>([](auto i) {
    return tableOf<mostApart>(
        [=](auto j) -> ProductKernel<T, View>* { return multiplyMembers<T, View, Adjacent::nowhere, i() + 1, j() + 1>; });
});

template <class T, template <class> class View> void multiplyShortSums(std::ptrdiff_t count, const Operands<T, View>& of) {
    for (int j = 0; j < of.columns; j += mostApart) {
        const int columns = std::min(mostApart, of.columns - j);
        kernelsApart<T, View>[of.inner - 1][columns - 1](count, of.columnsFrom(j, columns), {.inTurn = of.rows});
    }
}

// ---- Long sums ----

constexpr int mostCopied = 1600;   // elements of a factor, to the stack
constexpr int mostInGroups = 100;  // where strides lead to them: larger members take less time one by one

// Where elements lie is found out once for a group, and what follows is arithmetic on whole registers.
template <int lanes, class T, template <class> class View> void multiplyGroups(std::ptrdiff_t count, const Operands<T, View>& of) {
    using Real = RealOf<T, lanes>;
    constexpr int most = isPerElement<View<T>> ? mostCopied : mostInGroups;
    const int rows = of.rows, inner = of.inner, columns = of.columns;
    Real rowsOfA[most], columnsOfB[most];
    const auto copy = [&](Real* to, int lines, const auto& from) {
        for (int i = 0; i < lines; ++i) loadRow(to + i * inner, from, i, inner);
    };
    inGroups<lanes>(count, [&](std::ptrdiff_t k, const Group<lanes>& group) {
        if (!k || !of.a.isSingle()) copy(rowsOfA, rows, groupView(of.a, k, group));
        if (!k || !of.b.isSingle()) copy(columnsOfB, columns, groupView(of.b.transposed(), k, group));
        const auto to = groupView(of.d, k, group);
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
template <class T, template <class> class View>
[[gnu::noinline]] void multiplyLongSums(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    const std::ptrdiff_t elements = std::ptrdiff_t{std::max(of.rows, of.columns)} * of.inner;  // of the larger factor
    if constexpr (isPerElement<View<T>>) {
        if (elements > mostCopied)
            for (std::ptrdiff_t k = 0; k < count; ++k) multiplyEachElement(of.member(k), additions);
        else if (count == 1) multiplyGroups<1>(count, of);
        else multiplyGroups<4>(count, of);
    } else {  // what fills no group goes one by one, too
        const std::ptrdiff_t grouped = elements <= mostInGroups ? count - count % 4 : 0;
        multiplyGroups<4>(grouped, of);
        for (std::ptrdiff_t k = grouped; k < count; ++k) multiplyLarge(of.member(k), additions);
    }
}

// ---- The choice ----

template <class T, template <class> class View>
void multiplyApart(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    if (isSmallSquare(of, additions.sums)) return multiplySmallSquares<T, View, Adjacent::nowhere>(count, of);
    if (of.inner > mostApart) return multiplyLongSums(count, of, additions);
    // The second factor stays in registers: let that be a single one, in the transposed product.
    if (of.a.isSingle() && !of.b.isSingle()) return multiplyShortSums(count, of.transposed());
    multiplyShortSums(count, of);
}

}  // namespace vmkm::product
