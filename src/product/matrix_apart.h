#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/together.h"
#include "product/matrix_kernels.h"
#include "product/matrix_large.h"

// Products of matrices whose elements lie apart: of several members side by side, so that each pointer to an element is followed once for
// all of them, and what follows is arithmetic on whole registers.
namespace vmkm::product {

constexpr int mostScattered = 1600;  // elements of a factor

// All of a group is read before any of it is written.
template <int lanes, class T, class Inner, template <class> class Array>
void multiplySideBySide(const ProductShape& shape, Inner inner, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                        const Array<T>& d) {
    using Real = Side<T, lanes>;
    const int rows = shape.rows, columns = shape.columns;
    const bool startsWithFirst = &shape.orders == &firstProductFirst;
    Real rowsOfA[mostScattered], columnsOfB[mostScattered];
    const auto copy = [&](Real * to, int lines, const auto& from) __attribute__((always_inline)) {
        for (int i = 0; i < lines; ++i)
            for (int l = 0; l < inner; ++l, ++to) load<1, lanes, T>(to, [&](int lane, int) { return from[lane].at(i, l); });
    };
    inGroups<lanes>(
        count, [&](std::ptrdiff_t k, const Group<lanes>& group) __attribute__((always_inline)) {
            if (!k || differ(a)) copy(rowsOfA, rows, together(a, k, group));
            if (!k || differ(b)) copy(columnsOfB, columns, together(b.transposed(), k, group));
            const auto to = together(d, k, group);
            const Real* row = rowsOfA;
            for (int i = 0; i < rows; ++i, row += inner) {
                const Real* column = columnsOfB;
                for (int j = 0; j < columns; ++j, column += inner) {
                    Real total = row[0] * column[0];
                    if (!startsWithFirst) total = Real{} + total;
                    for (int l = 1; l < inner; ++l) total = total + row[l] * inOwnRegister(column)[l];
                    store<1, lanes, T>(&total, [&](int lane, int) { return to[lane].at(i, j); });
                }
            }
        });
}

// Squares from order 3 on take less time one by one, their rows in registers.
template <class T, int n, class A, class B, class D>
void multiplySquares(bool startsWithFirst, std::ptrdiff_t count, const A& as, const B& bs, const D& ds) {
    const auto a = as;  // see multiplyMembers
    const auto b = bs;
    const auto d = ds;
    using Row = WholeRow<T, n>;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        Row factor[n];
        RowCursor other(b.member(k));
        for (int l = 0; l < n; ++l, other.next()) factor[l] = Row::gather([&](int j) { return other.at(j); });
        RowCursor to(d.member(k));
        const auto multiplyRows = [&](auto from) __attribute__((always_inline)) {
            for (int i = 0; i < n; ++i, from.next(), to.next()) {
                Row row = load(from.at(0)) * factor[0];
                if (!startsWithFirst) row = Row{} + row;
                for (int l = 1; l < n; ++l) row = row + load(from.at(l)) * factor[l];
                row.scatter([&](int j) { return to.at(j); });
            }
        };
        if constexpr (std::is_same_v<A, Scattered<const T>>) multiplyRows(RowCursor(Held<T, n, n>(a.member(k)).member(0)));
        else multiplyRows(RowCursor(a.member(k)));
    }
}

template <class T, template <class> class Array>
[[gnu::noinline]] void multiplyApart(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                                     const Array<T>& d) {
    constexpr bool scattered = std::is_same_v<Array<T>, Scattered<T>>;
    const int inner = shape.inner;
    const auto [least, most] = std::minmax({shape.rows, inner, shape.columns});
    const auto multiplySquares = [&](auto n) {
        const auto multiply = [&](const auto& a) { product::multiplySquares<T, n>(&shape.orders == &firstProductFirst, count, a, b, d); };
        if constexpr (scattered)
            if (!a.objStride && count > 1) return multiply(Held<T, n, n>(a.member(0)));
        multiply(a);
    };
    if (least == most && withConstant<3, 6>(inner, multiplySquares)) return;
    // Copies do not pay where each element is used once.
    if (most * std::ptrdiff_t{inner} > mostScattered || (scattered ? count == 1 && least == 1 && inner > 6 : least > 6)) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            if constexpr (scattered) multiplyEachElement<T>(shape, a.member(k), b.member(k), d.member(k));
            else multiplyLarge<T>(shape, a.member(k), b.member(k), d.member(k));
        return;
    }
    if (count > 1) return multiplySideBySide<fullLanes<T>>(shape, inner, count, a, b, d);
    if (!withConstant < 3, scattered ? 4 : 3 > (inner, [&](auto n) { multiplySideBySide<1>(shape, n, 1, a, b, d); }))
        multiplySideBySide<1>(shape, inner, 1, a, b, d);
}

}  // namespace vmkm::product
