#pragma once
#include <optional>

#include "arithmetic/steps.h"
#include "frame/operands.h"

// In which order the products of an element are added up: it fixes the last bits of every result. Nothing here has another reason than that
// results stay what they are.
namespace vmkm::product {

// What functions do differently. The sums of squares from order 3 on start with the first product, up to the order that stands here. All
// other sums start at +0, so that a sum of -0 alone is +0.
struct SumRules {
    int fromFirst32f = 6, fromFirst32f_L = 6, fromFirst64f_L = 6;
    int fromFirstApart32f = 6, fromFirstApart32f_L = 6, fromFirstApart32f_P = 6;
    bool inTurn64f = false;  // other sums of adjacent elements go in turn, too: of the standard description only

    template <class T, class Description> constexpr int mostFromFirst(bool adjacent) const {
        constexpr bool perObject = std::is_same_v<Description, PerObject>;
        if (sizeof(T) == 8) return adjacent && perObject ? fromFirst64f_L : 6;
        if (std::is_same_v<Description, PerElement>) return fromFirstApart32f_P;
        if (perObject) return adjacent ? fromFirst32f_L : fromFirstApart32f_L;
        return adjacent ? fromFirst32f : fromFirstApart32f;
    }
};

// What a call does.
struct ProductAdditions {
    bool fromFirst;                 // small squares alone, which use nothing below: one after the other, from the first product on
    bool inTurn;                    // one after the other; else in the steps below
    bool transposed1, transposed2;  // which factors are used transposed

    // Of the elements of a row. Rows go by fours, and the one, two or three rows left over in ways of their own.
    template <class T> constexpr Stepping ofRow(int row, int rows) const {
        constexpr int lanes = fullLanes<T>;
        constexpr Stepping ofRegister{lanes, lanes};
        const int left = rows % 4;
        if (inTurn) return vmkm::inTurn;
        if (row < rows - left) return ofRegister;
        if (left == 1) return {8, lanes == 2 && transposed1 && !transposed2 ? 4 : 8};
        if (transposed1 || !transposed2) return ofRegister;
        return {8, left == 2 && row == rows - 2 ? 2 * lanes : lanes};
    }
    // How many rows, from the first on, have sums in steps of a register, while the others go in turn; nothing if some go in other steps.
    template <class T> constexpr std::optional<int> steppedRows(int rows, int inner) const {
        constexpr int lanes = fullLanes<T>;
        const int whole = rows - rows % 4;
        if (inTurn || inner < lanes) return 0;
        if (whole == rows) return rows;
        // Where the first row left over has `lanes` partial sums, so have the others.
        const Stepping left = ofRow<T>(whole, rows);
        if (left.partials == lanes && inner % left.step < lanes) return rows;  // the same additions as in steps of a register
        if (inner < left.step) return whole;
        return {};
    }
};

struct ProductShape {
    int rows, inner, columns;
    bool adjacent;  // the elements of the rows of all operands, as stored
    ProductAdditions additions;
};

}  // namespace vmkm::product
