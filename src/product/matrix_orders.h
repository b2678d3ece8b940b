#pragma once
#include "arithmetic/steps.h"

// In which order the products of an element are added up. It fixes the last bits of every result.
namespace vmkm::product {

// By the element's row: in whole groups of four result rows, and in the one, two or three rows left over.
struct ProductAdditions {
    Stepping whole, left[3][3];

    constexpr Stepping of(int row, int rows) const {
        const int over = rows % 4, grouped = rows - over;
        return row < grouped ? whole : left[over - 1][row - grouped];
    }
    // How many rows, from the first on, go in the steps of whole groups, for up to seven terms: too few for steps of eight. The others go
    // in turn.
    constexpr int stepped(int rows, int terms) const {
        const int over = rows % 4;
        if (whole == inTurn || terms < whole.step) return 0;
        return over && left[over - 1][0] != whole ? rows - over : rows;
    }
};

// In ascending order, starting at +0, or with the first product: ((p0 + p1) + p2) + ...
// Whoever asks for the latter compares addresses: nothing has to be read for it.
inline constexpr ProductAdditions productsInTurn{{1, 1}, {{{1, 1}}, {{1, 1}, {1, 1}}, {{1, 1}, {1, 1}, {1, 1}}}};
inline constexpr ProductAdditions firstProductFirst{};

// Of adjacent elements, by which factors are used transposed.
template <class T, bool transposed1, bool transposed2>
constexpr ProductAdditions adjacentAdditions = [] {
    constexpr Stepping narrow{16 / sizeof(T), 16 / sizeof(T)}, wide{8, 8};
    return ProductAdditions{narrow, {{wide}, {narrow, narrow}, {narrow, narrow, narrow}}};
}();
template <>
inline constexpr ProductAdditions adjacentAdditions<float, false, true>{{4, 4}, {{{8, 8}}, {{8, 8}, {8, 4}}, {{8, 4}, {8, 4}, {8, 4}}}};
template <>
inline constexpr ProductAdditions adjacentAdditions<double, false, true>{{2, 2}, {{{8, 8}}, {{8, 4}, {8, 2}}, {{8, 2}, {8, 2}, {8, 2}}}};
template <>
inline constexpr ProductAdditions adjacentAdditions<double, true, false>{{2, 2}, {{{8, 4}}, {{2, 2}, {2, 2}}, {{2, 2}, {2, 2}, {2, 2}}}};

struct ProductShape {
    int rows, inner, columns;
    const ProductAdditions& orders;

    bool startsWithFirst() const { return &orders == &firstProductFirst; }
};

}  // namespace vmkm::product
