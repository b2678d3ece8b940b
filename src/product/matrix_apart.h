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

// Squares from order 3 on take less time one by one, their rows in registers. Where each element has a pointer, all of a is read before a
// row is written, and a single one is read once. There, views are not copied: they were written just now, in other pieces.
template <class T, template <class> class Array, int n>
void multiplySquares(bool startsWithFirst, std::ptrdiff_t count, const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds) {
    constexpr bool scattered = std::is_same_v<Array<T>, Scattered<T>>;
    const std::conditional_t<scattered, const Array<const T>&, Array<const T>> a = as, b = bs;
    const std::conditional_t<scattered, const Array<T>&, Array<T>> d = ds;
    using Factor = WholeRow<T, n>;
    T elements[n][n];
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (scattered && (!k || differ(a))) {
            auto from = rowsOf<n>(a.member(k));
            for (int i = 0; i < n; ++i, from.next())
                for (int l = 0; l < n; ++l) elements[i][l] = load(from.at(l));
            asm("" : "+m"(elements));  // in memory, for the sums need all registers
        }
        Factor factor[n];
        auto other = rowsOf<n>(b.member(k)), from = rowsOf<n>(a.member(k));
        auto to = rowsOf<n>(d.member(k));
        for (int l = 0; l < n; ++l, other.next()) factor[l] = Factor::gather([&](int j) { return other.at(j); });
        for (int i = 0; i < n; ++i, from.next(), to.next()) {
            const auto term = [&](int l) { return (scattered ? elements[i][l] : load(from.at(l))) * factor[l]; };
            Factor sum = term(0);
            if (n > 3 && sizeof(T) == 4 && !startsWithFirst) sum = Factor{} + sum;  // the others always do
            for (int l = 1; l < n; ++l) sum = sum + term(l);
            sum.scatter([&](int j) { return to.at(j); });
        }
    }
}

template <class T, template <class> class Array>
[[gnu::noinline]] void multiplyApart(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                                     const Array<T>& d) {
    constexpr bool scattered = std::is_same_v<Array<T>, Scattered<T>>;
    constexpr int lanes = fullLanes<T>;
    const int inner = shape.inner;
    const auto [least, most] = std::minmax({shape.rows, inner, shape.columns});
    const bool quickTogether = scattered && lanes == 4 && count >= lanes;
    if (least == most && !quickTogether &&
        withConstant<3, 6>(inner, [&](auto n) { multiplySquares<T, Array, n>(&shape.orders == &firstProductFirst, count, a, b, d); }))
        return;
    // Copies do not pay where each element is used once.
    if (most * std::ptrdiff_t{inner} > mostScattered || (scattered ? count == 1 && least == 1 && inner > 6 : least > 6)) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            if constexpr (scattered) multiplyEachElement<T>(shape, a.member(k), b.member(k), d.member(k));
            else multiplyLarge<T>(shape, a.member(k), b.member(k), d.member(k));
        return;
    }
    const auto multiply = [&]<int lanes>() {
        if (!withConstant<1, 6>(inner, [&](auto known) { multiplySideBySide<lanes>(shape, known, count, a, b, d); }))
            multiplySideBySide<lanes>(shape, inner, count, a, b, d);
    };
    if (count == 1) multiply.template operator()<1>();
    else multiply.template operator()<lanes>();
}

}  // namespace vmkm::product
