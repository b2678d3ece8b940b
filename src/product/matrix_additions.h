#pragma once
#include "arithmetic/steps.h"

// In which order the products of an element are added up. It fixes the last bits of every result.
namespace vmkm::product {

struct ProductAdditions {
    bool fromFirst;                 // one after the other, from the first product on; else from +0 on
    bool inTurn;                    // one after the other; else in the steps below
    bool transposed1, transposed2;  // which factors are used transposed

    // Of the elements of a row. Rows go in groups of four, and the one, two or three rows left over in ways of their own.
    template <class T> constexpr Stepping ofRow(int row, int rows) const {
        constexpr int lanes = fullLanes<T>;
        const int left = rows % 4;
        if (inTurn) return vmkm::inTurn;
        if (row < rows - left) return {lanes, lanes};
        if (left == 1) return {8, lanes == 2 && transposed1 && !transposed2 ? 4 : 8};
        if (transposed1 || !transposed2) return {lanes, lanes};
        return {8, left == 2 && row == rows - 2 ? 2 * lanes : lanes};
    }
    // Of up to nine products: how many rows, from the first on, go in steps of a register. The others go in turn. Or -1: some do neither.
    template <class T> constexpr int steppedRows(int rows, int products) const {
        constexpr int lanes = fullLanes<T>;
        const int left = rows % 4;
        if (inTurn || products < lanes) return 0;
        if (left == 0) return rows;
        const Stepping by = ofRow<T>(rows - left, rows);
        if (by.step == lanes) return rows;
        if (products < by.step) return rows - left;
        return by.partials == lanes ? rows : -1;  // one step of eight is as good as several of a register
    }
};

struct ProductShape {
    int rows, inner, columns;
    bool adjacent;  // the elements of the rows of all operands, as stored
    ProductAdditions additions;
};

}  // namespace vmkm::product
