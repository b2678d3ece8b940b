#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/group.h"
#include "product/matrix_large.h"

// Products of matrices whose elements have a pointer each: of several members side by side, so that each pointer is followed once for all
// of them, and what follows is arithmetic on whole registers.
namespace vmkm::product {

constexpr int mostPerElement = 1600;  // elements of a factor

// All of a group is read before any of it is written.
template <int lanes, class T, class Inner>
void multiplySideBySide(const ProductShape& shape, Inner inner, std::ptrdiff_t count, const PerElementView<const T>& a,
                        const PerElementView<const T>& b, const PerElementView<T>& d) {
    using Real = RealOf<T, lanes>;
    const int rows = shape.rows, columns = shape.columns;
    const bool startsWithFirst = shape.additions.fromFirst;
    Real rowsOfA[mostPerElement], columnsOfB[mostPerElement];
    const auto copy = [&](Real* to, int lines, const auto& from) {
        for (int i = 0; i < lines; ++i)
            for (int l = 0; l < inner; ++l) load<1, lanes, T>(to++, [&](int lane, int) { return from[lane].at(i, l); });
    };
    inGroups<lanes>(count, [&](std::ptrdiff_t k, const Group<lanes>& group) {
        if (!k || a.objStride) copy(rowsOfA, rows, groupView(a, k, group));
        if (!k || b.objStride) copy(columnsOfB, columns, groupView(b.transposed(), k, group));
        const auto to = groupView(d, k, group);
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j) {
                const Real *row = rowsOfA + i * inner, *column = columnsOfB + j * inner;
                Real total = row[0] * column[0];
                if (!startsWithFirst) total = Real{} + total;
                for (int l = 1; l < inner; ++l) total = total + row[l] * column[l];
                store<1, lanes, T>(&total, [&](int lane, int) { return to[lane].at(i, j); });
            }
    });
}

template <class T>
void multiplyPerElement(const ProductShape& shape, std::ptrdiff_t count, const PerElementView<const T>& a, const PerElementView<const T>& b,
                        const PerElementView<T>& d) {
    if (std::ptrdiff_t{std::max(shape.rows, shape.columns)} * shape.inner > mostPerElement) {
        for (std::ptrdiff_t k = 0; k < count; ++k) multiplyEachElement<T>(shape, a.member(k), b.member(k), d.member(k));
        return;
    }
    const auto multiply = [&]<int lanes>() {
        if (!withConstant<1, 6>(shape.inner, [&](auto inner) { multiplySideBySide<lanes>(shape, inner, count, a, b, d); }))
            multiplySideBySide<lanes>(shape, shape.inner, count, a, b, d);
    };
    if (count == 1) multiply.template operator()<1>();
    else multiply.template operator()<fullLanes<T>>();
}

}  // namespace vmkm::product
