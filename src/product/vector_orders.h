#pragma once
#include <algorithm>
#include <string_view>

#include "arithmetic/steps.h"

// In which order the products of a matrix row and a vector are added up. It fixes the last bits of every result.
//
// An order is a text. Digits are the row's products, b is the element of an added vector, which comes last where it is not named, z is a +0
// to start from, and s is the sum of whole steps: of as many products as a register has lanes, to as many partial sums. h is the same
// without a +0.
namespace vmkm::product {

// Of the squares of order 3 to 6. The last row may have an order of its own.
struct SquareOrders {
    const char* rows[4];
    const char* lastRow[4] = {};
};
inline constexpr SquareOrders ascending{{"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5"}};
inline constexpr SquareOrders pairs{{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1)+(2+3)+(4+5)"}};
inline constexpr SquareOrders pairsAround4{{"0+1+2", "(0+1)+(2+3)", "(0+1+4)+(2+3)", "(0+1)+(2+3)+(4+5)"}};
inline constexpr SquareOrders pairsThenThrees{{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1+4)+(2+3+5)"}};
inline constexpr SquareOrders halves{{"0+1+2", "h", "(0+1+4)+(2+3)", "(0+2+4)+(1+3+5)"}, {nullptr, nullptr, "(0+2+4)+(1+3)"}};
inline constexpr SquareOrders pairsThenHalves{{"0+1+2", "(0+1)+(2+3)", "(0+1+4)+(2+3)", "(0+2+4)+(1+3+5)"},
                                              {nullptr, nullptr, "(0+2+4)+(1+3)"}};
inline constexpr SquareOrders lastFirst{{"0+1+2", "0+3+1+2", "0+4+1+2+3", "0+5+1+2+3+4"},
                                        {nullptr, "0+(3+b)+1+2", "0+(4+b)+1+2+3", "0+(5+b)+1+2+3+4"}};
inline constexpr SquareOrders addedFirst{{"0+b+1+2", "3+b+0+1+2", "4+b+0+1+2+3", "5+b+0+1+2+3+4"}};

// Of other shapes: how the sum for result i of `results` steps. Along rows and down columns that also depends on the object's place in the
// array: in a pair, or the last of an odd number.
enum class Summing { oneByOne, byEight, alongRows, downColumns };
enum class Place { first, second, last };
template <class T> constexpr Stepping steppingOf(Summing summing, int i, int results, Place place) {
    constexpr int lanes = 16 / sizeof(T);
    if (summing == Summing::oneByOne) return {1, 1};
    if (summing == Summing::byEight) return {8, 8};
    const bool last = place == Place::last;
    if (summing == Summing::downColumns) return last && results % 8 == 1 && i == results - 1 ? Stepping{8, 8} : Stepping{lanes, lanes};
    const int left = last ? results % 8 : results % 4;  // after whole blocks of rows
    if (i < results - left || left >= (last ? 4 : 2)) return {lanes, lanes};
    if (last && left == 1) return {8, 8};
    return {8, (last ? left == 2 && i == results - 2 : place == Place::first) ? 2 * lanes : lanes};
}
// How many results are summed like the first ones of a large matrix: all but up to three.
constexpr int usualResults(Summing summing, int results, Place place) {
    const bool last = place == Place::last;
    const int left = last ? results % 8 : results % 4;
    const int others = summing == Summing::alongRows ? (last ? 3 : 1) : summing == Summing::downColumns && last ? 1 : 0;
    return left <= others ? results - left : results;
}

// The text for `terms` products, up to eight, in these steps.
struct OrderText {
    char text[40] = {};
    int length = 0;
    constexpr OrderText& operator+=(std::string_view more) {
        for (const char c : more) text[length++] = c;
        return *this;
    }
};
template <class T> constexpr OrderText steppedOrder(Stepping by, int terms) {
    OrderText order;
    int next = 0;
    if (terms >= by.step && by.step == 8) order += "((z+0+4)+(2+6))+((1+5)+(3+7))", next = 8;  // of 32f
    else if (terms >= by.step && by.step > 1) order += "s", next = terms / by.step * by.step;
    else order += "z";
    for (; next < terms; ++next) {
        const char term[] = {'+', static_cast<char>('0' + next)};
        order += {term, 2};
    }
    return order;
}

// The orders of the functions of one name.
struct VectorOrders {
    const SquareOrders* squares[4];  // of adjacent elements: 32f, 32f_L, 64f, 64f_L; null: as other shapes
    Summing others;
    const SquareOrders* apart = &ascending;  // squares of elements that are not adjacent
    // Squares of 32f with object strides in multiples of 16 bytes, from so many objects on.
    const SquareOrders* aligned = squares[0];
    int alignedCount = 1;
    Summing others32f = others;  // standard description
};
inline constexpr VectorOrders ordersOfMv{{&ascending, nullptr, &pairs, nullptr}, Summing::alongRows};
inline constexpr VectorOrders ordersOfTv{{&ascending, nullptr, &ascending, nullptr}, Summing::downColumns};
inline constexpr VectorOrders ordersOfMva{.squares = {&halves, nullptr, &pairs, &pairs},
                                          .others = Summing::alongRows,
                                          .aligned = &pairsThenHalves,
                                          .others32f = Summing::byEight};
inline constexpr VectorOrders ordersOfTva{{&pairsAround4, nullptr, &ascending, nullptr}, Summing::downColumns};
inline constexpr VectorOrders ordersOfMav{{&halves, &halves, &pairs, &pairs}, Summing::alongRows};  // and mava
inline constexpr VectorOrders ordersOfTav{{&pairsAround4, &pairsAround4, &ascending, &pairs}, Summing::downColumns};
inline constexpr VectorOrders ordersOfTava{{&pairsAround4, &pairsAround4, &ascending, nullptr}, Summing::downColumns};
inline constexpr VectorOrders ordersOfGaxpy{{&halves, &halves, &pairs, &pairs}, Summing::oneByOne, &lastFirst};  // mv, mva
inline constexpr VectorOrders ordersOfGaxpyMvav{{&halves, &halves, &pairs, &pairs}, Summing::oneByOne, &addedFirst, &pairsThenThrees, 12};

// How objects are summed whose number of products is known: all rows in `squares` order where they are squares of order 2 to 6 and it is
// not null, or else as others. `ownRow`: one of the last rows, which may differ.
struct Sums {
    const SquareOrders* squares;
    Summing others;

    constexpr bool areSquares(int terms, int results) const { return squares && terms == results && terms >= 2 && terms <= 6; }
    // Whether the last row of an object in a pair has an order of its own; `results` is 0 where that is true of all.
    template <class T> constexpr bool lastRowDiffers(int terms, int results) const {
        if (areSquares(terms, results)) return terms > 2 && squares->lastRow[terms - 3];
        return others == Summing::alongRows && terms >= steppingOf<T>(others, 0, 64, Place::first).step && (!results || results % 4 == 1);
    }
    // The same sums, told in one way: so what comes to the same is one kernel.
    template <class T> constexpr Sums of(int terms, int results) const {
        if (areSquares(terms, results) && terms > 2) {
            const int n = terms - 3;
            const auto same = [](const char* a, const char* b) { return a && b ? std::string_view(a) == b : a == b; };
            for (const SquareOrders* first : {&ascending, &pairs, &pairsAround4, &halves, &pairsThenHalves, squares})
                if (same(first->rows[n], squares->rows[n]) && same(first->lastRow[n], squares->lastRow[n]))
                    return {first, Summing::oneByOne};
        }
        if (terms < steppingOf<T>(others, 0, 64, Place::first).step) return {nullptr, Summing::oneByOne};
        if (terms == 2 && results == 2) return {nullptr, Summing::oneByOne};
        return {nullptr, others == Summing::alongRows && !lastRowDiffers<T>(terms, results) ? Summing::downColumns : others};
    }
};
template <class T, Sums sums, int terms, int results, bool ownRow, bool hasAdded>
constexpr auto orderOf = [] {
    constexpr OrderText text = [] {
        OrderText order;
        if constexpr (!sums.areSquares(terms, results)) {
            constexpr int lanes = 16 / sizeof(T);
            constexpr Stepping usual = steppingOf<T>(sums.others, 0, 64, Place::first);
            static_assert(usual.step <= lanes || usual.step == 8);
            order = steppedOrder<T>(ownRow ? inTurn : usual, terms);
        } else if constexpr (terms == 2) order += "z+0+1";
        else if constexpr (ownRow && sums.squares->lastRow[terms - 3]) order += sums.squares->lastRow[terms - 3];
        else order += sums.squares->rows[terms - 3];
        if (hasAdded && std::string_view(order.text, order.length).find('b') == std::string_view::npos) order += "+b";
        return order;
    }();
    char order[text.length + 1] = {};
    const std::string_view letters = "bzsh";  // terms that follow the products
    for (int i = 0; i < text.length; ++i) {
        const auto letter = letters.find(text.text[i]);
        const int term = terms + static_cast<int>(letter);
        order[i] = letter == std::string_view::npos ? text.text[i] : static_cast<char>(term < 10 ? '0' + term : 'a' + term - 10);
    }
    return Order(order);
}();

}  // namespace vmkm::product
