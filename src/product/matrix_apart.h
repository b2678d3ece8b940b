#pragma once
#include <algorithm>

#include "arithmetic/group.h"
#include "product/matrix_large.h"
#include "product/matrix_squares.h"

// Products of matrices whose elements lie apart, in one operand or in all. Short sums are formed as where elements are adjacent: the rows
// of b[k] stay in registers. Long ones go in groups of members. All sums go in turn, those of small squares from the first term on.
namespace vmkm::product {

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
    const auto multiplyBlock = [&](const Operands<T, View>& block) {
        kernelsApart<T, View>[of.inner - 1][block.columns - 1](count, block, {.inTurn = of.rows});
    };
    if (of.columns <= mostApart) return multiplyBlock(of);
    for (std::ptrdiff_t j = 0; j < of.columns; j += mostApart)
        multiplyBlock(of.columnsFrom(j, std::min<std::ptrdiff_t>(mostApart, of.columns - j)));
}

// ---- Long sums ----

// How many elements of a factor are copied to the stack. Where strides lead to them, larger members take less time one by one.
template <class View, class Real> constexpr int mostCopied = isPerElement<View> ? 25 * 1024 / sizeof(Real) : 100;

// Copies both factors first: where elements lie is found out once for a group, and what follows is arithmetic on whole registers.
template <int lanes, class T, template <class> class View> void multiplyGroups(std::ptrdiff_t count, const Operands<T, View>& of) {
    using Real = RealOf<T, lanes>;
    const int rows = of.rows, inner = of.inner, columns = of.columns;
    Real rowsOfA[mostCopied<View<T>, Real>], columnsOfB[mostCopied<View<T>, Real>];
    inGroups<lanes>(count, [&](std::ptrdiff_t k, const Group<lanes>& group) {
        const auto copy = [&](Real* to, int lines, const auto& view) {
            if (k && view.isSingle()) return;
            const auto from = groupView(view, k, group);
            for (int i = 0; i < lines; ++i) loadRow(to + i * inner, from, i, inner);
        };
        copy(rowsOfA, rows, of.a);
        copy(columnsOfB, columns, of.b.transposed());
        const auto to = groupView(of.d, k, group);
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j) {
                const Real *row = rowsOfA + i * inner, *column = columnsOfB + j * inner;
                Real total{};
                for (int l = 0; l < inner; ++l) total = total + row[l] * column[l];
                storeElements<1, Elements::strided>(&total, [&](int lane, int) { return to[lane].at(i, j); });
            }
    });
}

// One element after the other.
template <class T, template <class> class Member> void multiplyEachElement(const Operands<T, Member>& of, ProductAdditions additions) {
    for (int i = 0; i < of.rows; ++i)
        withSum<T>(additions.ofRow<T>(i, of.rows), [&](const auto& sum) {
            for (int j = 0; j < of.columns; ++j)
                store(of.d.at(i, j), sum(of.inner, [&](std::ptrdiff_t l) { return load(of.a.at(i, l)) * load(of.b.at(l, j)); }));
        });
}

// One function for all callers, as multiplyLarge.
template <class T, template <class> class View>
[[gnu::noinline]] void multiplyLongSums(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    const std::ptrdiff_t elements = std::ptrdiff_t{std::max(of.rows, of.columns)} * of.inner;  // of the larger factor
    constexpr int lanes = fullLanes<T>;
    if constexpr (isPerElement<View<T>>) {
        if (count > 1 && elements <= mostCopied<View<T>, RealOf<T, lanes>>) multiplyGroups<lanes>(count, of);
        else if (elements <= mostCopied<View<T>, T>) multiplyGroups<1>(count, of);
        else
            for (std::ptrdiff_t k = 0; k < count; ++k) multiplyEachElement(of.member(k), additions);
    } else {  // what fills no group goes one by one, too
        const std::ptrdiff_t grouped = elements <= mostCopied<View<T>, T> ? count - count % lanes : 0;
        multiplyGroups<lanes>(grouped, of);
        for (std::ptrdiff_t k = grouped; k < count; ++k) multiplyLarge(of.member(k), additions);
    }
}

// ---- The choice ----

template <class T, template <class> class View>
void multiplyApart(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    // The second factor stays in registers: let that be a single one.
    if (of.a.isSingle() && !of.b.isSingle() && of.inner <= mostApart && mayTurn(of))
        return multiplyApart(count, of.transposed(), additions);
    if (isSmallSquare(of, additions.sums)) return multiplySmallSquares<T, View, Adjacent::nowhere>(count, of);
    if (of.inner <= mostApart) return multiplyShortSums(count, of);
    multiplyLongSums(count, of, additions);
}

}  // namespace vmkm::product
