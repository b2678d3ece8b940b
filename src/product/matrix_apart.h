#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/group.h"
#include "product/matrix_large.h"

// Products of matrices whose elements lie apart, in groups of members: where an element lies is found out once for all of them, and what
// follows is arithmetic on whole registers. Most strided small squares and long sums go elsewhere: see matrix.cpp.
namespace vmkm::product {

constexpr int mostTermsApart = 6;  // of a sum; where strides say how elements lie, a large kernel is faster with more
constexpr int mostCopied = 1600;   // elements of a factor, to the stack
static_assert(mostTermsApart >= mostInPlace && mostCopied >= mostInPlace * mostInPlace);

inline bool canBeCopied(const ProductShape& shape) {
    return std::ptrdiff_t{std::max(shape.rows, shape.columns)} * shape.inner <= mostCopied;
}

template <class View> bool isSingle(const View& view) {
    if constexpr (requires { view.isSingle(); }) return view.isSingle();
    else return !view.objStride;
}

// Reads all elements of a group, then writes its results, which may lie on a factor. `inner` is a constant, or a number.
template <int lanes, class T, class Inner, template <class> class Array>
void multiplyGroups(const ProductShape& shape, Inner inner, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                    const Array<T>& d) {
    using Real = RealOf<T, lanes>;
    const int rows = shape.rows, columns = shape.columns;
    const bool fromFirst = shape.additions.fromFirst;
    Real rowsOfA[mostCopied], columnsOfB[mostCopied];
    const auto copy = [&](Real* to, int lines, const auto& from) {
        for (int i = 0; i < lines; ++i) loadRow(to + i * inner, from, i, inner);
    };
    inGroups<lanes>(count, [&](std::ptrdiff_t k, const Group<lanes>& group) {
        if (!k || !isSingle(a)) copy(rowsOfA, rows, groupView(a, k, group));
        if (!k || !isSingle(b)) copy(columnsOfB, columns, groupView(b.transposed(), k, group));
        const auto to = groupView(d, k, group);
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j) {
                const Real *row = rowsOfA + i * inner, *column = columnsOfB + j * inner;
                Real total = row[0] * column[0];
                if (!fromFirst) total = Real{} + total;
                for (int l = 1; l < inner; ++l) total = total + row[l] * column[l];
                storeTo<1, Elements::strided>(&total, [&](int lane, int) { return to[lane].at(i, j); });
            }
    });
}

template <class T, template <class> class Array>
void multiplyApart(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    if (!canBeCopied(shape)) {
        for (std::ptrdiff_t k = 0; k < count; ++k) multiplyEachElement<T>(shape, a.member(k), b.member(k), d.member(k));
        return;
    }
    const auto multiply = [&]<int lanes>() {
        const auto use = [&](auto inner) { multiplyGroups<lanes>(shape, inner, count, a, b, d); };
        if (!withConstant<1, mostTermsApart>(shape.inner, use)) use(shape.inner);
    };
    if (count == 1) multiply.template operator()<1>();
    else multiply.template operator()<4>();
}

}  // namespace vmkm::product
