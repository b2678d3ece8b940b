#pragma once
#include <algorithm>
#include <string_view>

#include "arithmetic/steps.h"

// In which order the products of a matrix row and a vector are added up. It fixes the last bits of every result.
namespace vmkm::product {

// For matrices of order 3 to 6. Digits are the row's products; b is the element of an added vector, which comes last where
// it is not named; z is a +0 to start from. The last row may have an order of its own.
struct SquareOrders {
    const char* rows[4];
    const char* lastRow[4] = {};
};
// That order for terms in which b and z follow the n products. Order 2 has only one.
template <const SquareOrders& orders, int n, bool lastRow, bool added>
constexpr auto squareOrder = [] {
    constexpr int entry = n - 3;
    constexpr std::string_view text = n == 2 ? "z+0+1" : lastRow && orders.lastRow[entry] ? orders.lastRow[entry] : orders.rows[entry];
    constexpr std::string_view end = added && text.find('b') == text.npos ? "+b" : "";
    char order[text.size() + end.size() + 1] = {};
    std::copy(end.begin(), end.end(), std::copy(text.begin(), text.end(), order));
    for (char& c : order) c = c == 'b' ? '0' + n : c == 'z' ? '0' + n + 1 : c;
    return Order(order);
}();

inline constexpr SquareOrders ascending{{"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5"}};
inline constexpr SquareOrders pairs{{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1)+(2+3)+(4+5)"}};
inline constexpr SquareOrders pairsAround4{{"0+1+2", "(0+1)+(2+3)", "(0+1+4)+(2+3)", "(0+1)+(2+3)+(4+5)"}};
inline constexpr SquareOrders pairsThenThrees{{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1+4)+(2+3+5)"}};
inline constexpr SquareOrders halves{{"0+1+2", "(0+2)+(1+3)", "(0+1+4)+(2+3)", "(0+2+4)+(1+3+5)"}, {nullptr, nullptr, "(0+2+4)+(1+3)"}};
inline constexpr SquareOrders pairsThenHalves{{"0+1+2", "(0+1)+(2+3)", "(0+1+4)+(2+3)", "(0+2+4)+(1+3+5)"},
                                              {nullptr, nullptr, "(0+2+4)+(1+3)"}};
inline constexpr SquareOrders lastFirst{{"0+1+2", "0+3+1+2", "0+4+1+2+3", "0+5+1+2+3+4"},
                                        {nullptr, "0+(3+b)+1+2", "0+(4+b)+1+2+3", "0+(5+b)+1+2+3+4"}};
inline constexpr SquareOrders addedFirst{{"0+b+1+2", "3+b+0+1+2", "4+b+0+1+2+3", "5+b+0+1+2+3+4"}};

// Other shapes: how the sum for result i of `results` steps. Along rows and down columns that also depends on the object's place
// in the array: in a pair, or the last of an odd number.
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

// What that comes to in orders 3 to 6. Along rows, the last object of an odd number follows the order down columns.
inline constexpr SquareOrders steppedColumns32f{{"z+0+1+2", "(z+0+2)+(1+3)", "(z+0+2)+(1+3)+4", "(z+0+2)+(1+3)+4+5"}};
inline constexpr SquareOrders steppedColumns64f{{"z+0+1+2", "(z+0+2)+(1+3)", "(z+0+2)+(1+3)+4", "(z+0+2+4)+(1+3+5)"}};
inline constexpr SquareOrders steppedRows32f{{"z+0+1+2", "(z+0+2)+(1+3)", "(z+0+2)+(1+3)+4", "(z+0+2)+(1+3)+4+5"},
                                             {nullptr, nullptr, "z+0+1+2+3+4"}};

// The orders of the functions of one name.
struct VectorOrders {
    const SquareOrders* squares[4];  // of adjacent elements: 32f, 32f_L, 64f, 64f_L
    Summing others;
    const SquareOrders* apart = &ascending;  // squares of elements that are not adjacent
    // Squares of 32f with object strides in multiples of 16 bytes, from so many objects on.
    const SquareOrders* aligned = squares[0];
    int alignedCount = 1;
    Summing others32f = others;        // standard description
    bool steppedSquares32f_L = false;  // by steppedRows32f
};
inline constexpr VectorOrders ordersOfMv{{&ascending, nullptr, &pairs, nullptr}, Summing::alongRows};
inline constexpr VectorOrders ordersOfTv{{&ascending, nullptr, &ascending, nullptr}, Summing::downColumns};
inline constexpr VectorOrders ordersOfMva{.squares = {&halves, &steppedRows32f, &pairs, &pairs},
                                          .others = Summing::alongRows,
                                          .aligned = &pairsThenHalves,
                                          .others32f = Summing::byEight,
                                          .steppedSquares32f_L = true};
inline constexpr VectorOrders ordersOfTva{{&pairsAround4, &steppedColumns32f, &ascending, &steppedColumns64f}, Summing::downColumns};
inline constexpr VectorOrders ordersOfMav{{&halves, &halves, &pairs, &pairs}, Summing::alongRows};  // and mava
inline constexpr VectorOrders ordersOfTav{{&pairsAround4, &pairsAround4, &ascending, &pairs}, Summing::downColumns};
inline constexpr VectorOrders ordersOfTava{{&pairsAround4, &pairsAround4, &ascending, &steppedColumns64f}, Summing::downColumns};
inline constexpr VectorOrders ordersOfGaxpy{{&halves, &halves, &pairs, &pairs}, Summing::oneByOne, &lastFirst};  // mv, mva
inline constexpr VectorOrders ordersOfGaxpyMvav{{&halves, &halves, &pairs, &pairs}, Summing::oneByOne, &addedFirst, &pairsThenThrees, 12};

}  // namespace vmkm::product
