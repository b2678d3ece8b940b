#pragma once
#include <algorithm>

#include "arithmetic/steps.h"
#include "frame/operands.h"

// In which order the products of an element are added up: it fixes the last bits of every result. Nothing here has another reason than that
// results stay what they are.
namespace vmkm::product {

constexpr int mostInPlace = 6;  // the largest order of squares whose result may lie on a factor

// How the terms of the sums of a call are added up.
enum class Sums {
    fromFirst,  // one after the other, from the first one on: small squares alone
    inTurn,     // one after the other, from +0 on: a sum of -0 alone is +0
    byRows,     // in steps, which differ between rows
};

// What a function does in its own way.
struct OwnAdditions {
    // The largest order of squares whose sums start with their first term; the smallest is 3.
    int largest32f = 6, largest32f_L = 6, largest64f_L = 6;                 // of adjacent elements
    int largestApart32f = 6, largestApart32f_L = 6, largestApart32f_P = 6;  // of others
    bool inTurn64f = false;  // other sums of adjacent elements go in turn, too: of the standard description only

    template <class T, class Description> constexpr int largest(bool adjacent) const {
        constexpr bool perObject = std::is_same_v<Description, PerObject>;
        if (sizeof(T) == 8) return adjacent && perObject ? largest64f_L : 6;
        if (std::is_same_v<Description, PerElement>) return largestApart32f_P;
        if (perObject) return adjacent ? largest32f_L : largestApart32f_L;
        return adjacent ? largest32f : largestApart32f;
    }
    // `adjacent`: the elements of the rows of all operands, as stored. `order`: of squares, else 0.
    template <class T, class Description> constexpr Sums sums(bool adjacent, int order) const {
        if (order >= 3 && order <= largest<T, Description>(adjacent)) return Sums::fromFirst;
        if (!adjacent || (inTurn64f && sizeof(T) == 8 && std::is_same_v<Description, Standard>)) return Sums::inTurn;
        return Sums::byRows;
    }
};

template <class T> inline constexpr Stepping ofRegister{fullLanes<T>, fullLanes<T>};

constexpr int leastStepped = 4;  // of fewer terms, steps of a register add up as sums in turn do

// The plainest steps that make the same sum of so many terms.
template <class T> constexpr Stepping plainest(Stepping by, int terms) {
    if (terms < std::max(by.step, leastStepped)) return inTurn;
    if (by.partials == fullLanes<T> && terms % by.step < fullLanes<T>) return ofRegister<T>;
    return by;
}

// How many rows, from the first one on, have sums in steps of a register; how many behind them have sums in turn; and how many have others.
struct RowsBySums {
    int stepped = 0, inTurn = 0, others = 0;

    // Whether all of them are of one kind, which kernels know.
    bool areAlike() const { return !others && (!stepped || !inTurn); }
};

// What a call does.
struct ProductAdditions {
    Sums sums;
    bool transposed1, transposed2;  // which factors are used transposed

    // Of the sums of a row. Rows go by fours, and the one, two or three rows left over in ways of their own.
    template <class T> constexpr Stepping ofRow(int row, int rows) const {
        const int left = rows % 4;
        if (sums != Sums::byRows) return inTurn;
        if (row < rows - left) return ofRegister<T>;
        if (left == 1) return {8, sizeof(T) == 8 && transposed1 && !transposed2 ? 4 : 8};
        if (transposed1 || !transposed2) return ofRegister<T>;
        return {8, left == 2 && row == rows - 2 ? 2 * fullLanes<T> : fullLanes<T>};
    }
    template <class T> constexpr RowsBySums rowsBySums(int rows, int terms) const {
        if (sums != Sums::byRows || terms < leastStepped) return {.inTurn = rows};
        const int left = rows % 4, whole = rows - left;
        if (!left) return {.stepped = rows};
        const Stepping ofLeft = plainest<T>(ofRow<T>(whole, rows), terms);  // of the first of them, and of all if it is one of these:
        if (ofLeft == ofRegister<T>) return {.stepped = rows};
        if (ofLeft == inTurn) return {.stepped = whole, .inTurn = left};
        return {.stepped = whole, .others = left};
    }
};

constexpr int fewRows = 3;  // whose sums are alike, so that kernels may be made for so many

// What kernels of small products rely on: they know all sums of small squares, which may work in place; and where they know all sums, those
// in steps of a register come first. Those of few rows are alike.
template <class T> constexpr bool areSmallSumsKnown(ProductAdditions additions, int rows, int terms) {
    const RowsBySums found = additions.rowsBySums<T>(rows, terms);
    if (found.others) return rows != terms || rows > mostInPlace;
    if (rows <= fewRows && found.stepped && found.inTurn) return false;
    for (int row = 0; row < rows; ++row)
        if (plainest<T>(additions.ofRow<T>(row, rows), terms) != (row < found.stepped ? ofRegister<T> : inTurn)) return false;
    return true;
}
template <class T> constexpr bool areSmallSumsKnown(int mostTerms) {
    for (int rows = 1; rows < 12; ++rows)
        for (int terms = 1; terms <= mostTerms; ++terms)
            for (int transposed = 0; transposed < 4; ++transposed)
                if (!areSmallSumsKnown<T>({Sums::byRows, transposed % 2 == 1, transposed / 2 == 1}, rows, terms)) return false;
    return true;
}

}  // namespace vmkm::product
