#pragma once
#include <bit>

#include "arithmetic/steps.h"

// In which order the products of an element are added up. It fixes the last bits of every result.
namespace vmkm::product {

// The steps that there are, by number. Sums of up to 8 terms differ only in the number of their partial sums.
inline constexpr Stepping orders[]{startingWithFirst, inTurn, {2, 2}, {4, 4}, {8, 8}, {8, 2}, {8, 4}};
constexpr int orderOf(Stepping by, int terms) {
    if (terms < by.step) return 1;
    return std::bit_width(unsigned(by.partials)) + 3 * (terms > 8 && by.step > by.partials);
}

// By the element's row: in whole groups of four result rows, and in the one, two or three rows left over.
struct RowOrders {
    Stepping whole, left[3][3];

    constexpr int of(int row, int rows, int terms) const {
        const int over = rows % 4, grouped = rows - over;
        return orderOf(row < grouped ? whole : left[over - 1][row - grouped], terms);
    }
};
struct ProductOrders : RowOrders {
    signed char alike[8][9] = {};  // the order of all rows of small products: by rows, of which four make a group, and terms; -1: several

    constexpr ProductOrders(const RowOrders& by) : RowOrders(by) {
        for (int rows = 1; rows < 8; ++rows)
            for (int terms = 1; terms <= 8; ++terms) {
                alike[rows][terms] = of(0, rows, terms);
                for (int i = 1; i < rows; ++i)
                    if (of(i, rows, terms) != alike[rows][terms]) alike[rows][terms] = -1;
            }
    }
    constexpr int ofAll(int rows, int terms) const { return alike[rows < 4 ? rows : 4 + rows % 4][terms]; }
};

// In ascending order, starting at +0, or with the first product: ((p0 + p1) + p2) + ...
inline constexpr ProductOrders productsInTurn{RowOrders{{1, 1}, {{{1, 1}}, {{1, 1}, {1, 1}}, {{1, 1}, {1, 1}, {1, 1}}}}};
inline constexpr ProductOrders firstProductFirst{RowOrders{}};

// Of adjacent elements, by which factors are used transposed.
template <class T, bool transposed1, bool transposed2>
constexpr ProductOrders adjacentOrders = [] {
    constexpr Stepping narrow{16 / sizeof(T), 16 / sizeof(T)}, wide{8, 8};
    return ProductOrders(RowOrders{narrow, {{wide}, {narrow, narrow}, {narrow, narrow, narrow}}});
}();
template <>
inline constexpr ProductOrders adjacentOrders<float, false, true>{
    RowOrders{{4, 4}, {{{8, 8}}, {{8, 8}, {8, 4}}, {{8, 4}, {8, 4}, {8, 4}}}}};
template <>
inline constexpr ProductOrders adjacentOrders<double, false, true>{
    RowOrders{{2, 2}, {{{8, 8}}, {{8, 4}, {8, 2}}, {{8, 2}, {8, 2}, {8, 2}}}}};
template <>
inline constexpr ProductOrders adjacentOrders<double, true, false>{
    RowOrders{{2, 2}, {{{8, 4}}, {{2, 2}, {2, 2}}, {{2, 2}, {2, 2}, {2, 2}}}}};

}  // namespace vmkm::product
