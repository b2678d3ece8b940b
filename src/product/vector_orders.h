#pragma once
#include <array>
#include <string_view>

#include "arithmetic/steps.h"
#include "frame/operands.h"

// In which order the products of a matrix row and a vector are added up. It fixes the last bits of every result.
namespace vmkm::product {

// A text, as in Additions: digits are the row's products, b is the element of an added vector, which comes last where it is not named. Or
// no text: then from +0 on, in steps of so many products.
struct RowAdditions {
    char text[20] = {};
    int step = 0;

    constexpr RowAdditions(const char* order) { std::ranges::copy(std::string_view(order), text); }
    constexpr RowAdditions(int products) : step(products) {}
    friend bool operator==(const RowAdditions&, const RowAdditions&) = default;
};
// The last row of a matrix may have an order of its own.
struct RowsAdditions {
    RowAdditions usual, last;

    constexpr RowsAdditions(const RowAdditions& first, const RowAdditions& own) : usual(first), last(own) {}
    constexpr RowsAdditions(const char* all) : RowsAdditions(all, all) {}
    constexpr bool differ() const { return usual != last; }
};

// Of the squares of order 3 to 6.
using SquareAdditions = std::array<RowsAdditions, 4>;
inline constexpr SquareAdditions ascending{"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5"};
inline constexpr SquareAdditions pairs{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1)+(2+3)+(4+5)"};
inline constexpr SquareAdditions pairsAround4{"0+1+2", "(0+1)+(2+3)", "(0+1+4)+(2+3)", "(0+1)+(2+3)+(4+5)"};
inline constexpr SquareAdditions pairsThenThrees{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1+4)+(2+3+5)"};
inline constexpr SquareAdditions halves{"0+1+2", "(0+2)+(1+3)", {"(0+1+4)+(2+3)", "(0+2+4)+(1+3)"}, "(0+2+4)+(1+3+5)"};
inline constexpr SquareAdditions pairsThenHalves{"0+1+2", "(0+1)+(2+3)", halves[2], halves[3]};
inline constexpr SquareAdditions lastFirst{
    "0+1+2", {"0+3+1+2", "0+(3+b)+1+2"}, {"0+4+1+2+3", "0+(4+b)+1+2+3"}, {"0+5+1+2+3+4", "0+(5+b)+1+2+3+4"}};
inline constexpr SquareAdditions addedFirst{"0+b+1+2", "3+b+0+1+2", "4+b+0+1+2+3", "5+b+0+1+2+3+4"};

// Of other shapes. Along rows and down columns, up to three of the last results are summed in their own way. How many, and how, depends on
// the object's place in the array: in a pair, or the last of an odd number.
enum class Summing { oneByOne, byEight, alongRows, downColumns };
enum class Place { first, second, last };
template <class T> constexpr Stepping usualStepping(Summing summing) {
    constexpr int lanes = 16 / sizeof(T);
    return summing == Summing::oneByOne ? inTurn : summing == Summing::byEight ? Stepping{8, 8} : Stepping{lanes, lanes};
}
constexpr int usualResults(Summing summing, int results, Place place) {
    const bool last = place == Place::last;
    const int left = last ? results % 8 : results % 4;
    const int most = summing == Summing::alongRows ? (last ? 3 : 1) : summing == Summing::downColumns && last ? 1 : 0;
    return left <= most ? results - left : results;
}
// Of result i of the `count` others.
template <class T> constexpr Stepping othersStepping(Summing summing, int i, int count, Place place) {
    if (summing == Summing::oneByOne || summing == Summing::byEight) return usualStepping<T>(summing);  // there are none
    if (summing == Summing::downColumns || (place == Place::last && count == 1)) return {8, 8};
    const bool wide = place == Place::last ? count == 2 && i == 0 : place == Place::first;
    return {8, static_cast<int>((wide ? 32 : 16) / sizeof(T))};
}

// The orders of a call: all squares of order 2 to 6 have their own where `squares` is not null.
struct Sums {
    const SquareAdditions* squares;
    Summing others;

    constexpr bool areSquares(int terms, int results) const { return squares && terms == results && terms >= 2 && terms <= 6; }
    // How many results, from the first on, are summed in the usual order. Up to three products have but one.
    constexpr int usual(int terms, int results, Place place) const {
        return terms < 4 || areSquares(terms, results) ? results : usualResults(others, results, place);
    }
    // Squares whose results are all summed alike, or in orders of their own.
    constexpr bool areKnown(int terms, int results) const { return terms == results && terms <= 6 && (squares || terms != 5); }
    // Of few products: the other rows have less than eight, which are summed one by one. `results`: of known squares, else 0.
    template <class T> constexpr RowsAdditions of(int terms, int results) const {
        if (areSquares(terms, results) && terms > 2) return (*squares)[terms - 3];
        const int step = usualStepping<T>(others).step, usual = terms < step || terms < 4 ? 1 : step;
        return {usual, results ? usual : 1};
    }
};

// How the elements of rows and vectors lie. Aligned: adjacent, and the vectors' object strides are multiples of 16 bytes.
enum class Layout { apart, adjacent, aligned };

// The orders of the functions of one name.
struct VectorAdditions {
    const SquareAdditions* squares[4];  // of adjacent elements: 32f, 32f_L, 64f, 64f_L; null: as other shapes
    Summing others;
    const SquareAdditions* apart = &ascending;    // squares of elements that are not adjacent
    const SquareAdditions* aligned = squares[0];  // squares of aligned 32f, from so many objects on
    int alignedCount = 1;
    Summing others32f = others;  // standard description

    template <class T, class Description> constexpr Sums of(Layout layout) const {
        constexpr bool standard = std::is_same_v<Description, Standard>, floats = sizeof(T) == 4;
        if (layout == Layout::apart) return {apart, Summing::oneByOne};
        return {layout == Layout::aligned ? aligned : squares[2 * !floats + !standard], floats && standard ? others32f : others};
    }
    template <class T, class Description> constexpr bool haveAligned() const {
        return std::is_same_v<Description, Standard> && sizeof(T) == 4 && aligned != squares[0];
    }
};
inline constexpr VectorAdditions additionsOfMv{{&ascending, nullptr, &pairs, nullptr}, Summing::alongRows};
inline constexpr VectorAdditions additionsOfTv{{&ascending, nullptr, &ascending, nullptr}, Summing::downColumns};
inline constexpr VectorAdditions additionsOfMva{.squares = {&halves, nullptr, &pairs, &pairs},
                                                .others = Summing::alongRows,
                                                .aligned = &pairsThenHalves,
                                                .others32f = Summing::byEight};
inline constexpr VectorAdditions additionsOfTva{{&pairsAround4, nullptr, &ascending, nullptr}, Summing::downColumns};
inline constexpr VectorAdditions additionsOfMav{{&halves, &halves, &pairs, &pairs}, Summing::alongRows};  // and mava
inline constexpr VectorAdditions additionsOfTav{{&pairsAround4, &pairsAround4, &ascending, &pairs}, Summing::downColumns};
inline constexpr VectorAdditions additionsOfTava{{&pairsAround4, &pairsAround4, &ascending, nullptr}, Summing::downColumns};
inline constexpr VectorAdditions additionsOfGaxpy{{&halves, &halves, &pairs, &pairs}, Summing::oneByOne, &lastFirst};  // mv, mva
inline constexpr VectorAdditions additionsOfGaxpyMvav{
    {&halves, &halves, &pairs, &pairs}, Summing::oneByOne, &addedFirst, &pairsThenThrees, 12};

}  // namespace vmkm::product
