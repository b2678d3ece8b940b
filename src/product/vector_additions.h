#pragma once
#include <array>
#include <string_view>

#include "arithmetic/lanes.h"
#include "arithmetic/steps.h"
#include "frame/operands.h"

// In which order the products of a matrix row and a vector are added up. It fixes the last bits of every result.
namespace vmkm::product {

// The additions of the rows of one matrix. Texts, as in Additions: digits are a row's products, b is the element of an added vector, which
// comes last where it is not named. Or no text: then from +0 on, in steps of so many products, and in last rows one after the other.
struct ShapeAdditions {
    char usual[20] = {}, last[20] = {};
    int step = 0;
    bool differ;  // whether there are last rows with their own additions

    constexpr ShapeAdditions(const char* all) : ShapeAdditions(all, all) {}
    constexpr ShapeAdditions(std::string_view first, std::string_view own) : differ(first != own) {
        std::ranges::copy(first, usual);
        std::ranges::copy(own, last);
    }
    constexpr ShapeAdditions(int products, bool hasLast) : step(products), differ(hasLast && products > 1) {}
};

// Whether a text adds up the products 0 ... terms - 1, each of them once, and b only where there is one.
constexpr bool combines(std::string_view text, int terms, bool hasAdded) {
    for (char product = '0'; product <= '9'; ++product)
        if (std::ranges::count(text, product) != (product < '0' + terms)) return false;
    return std::ranges::count(text, 'b') <= hasAdded;
}

// The sum of term(0) ... term(terms - 1), and of b if there is one. A term is a number, or a register with the terms of several results.
template <class T, ShapeAdditions additions, bool isLast, int terms, bool hasAdded, class Term, class Value>
Value sumOf(const Term& term, const Value& b) {
    static constexpr Additions<20> order(isLast ? additions.last : additions.usual);
    constexpr std::string_view text = order.text;
    if constexpr (text.empty()) {
        constexpr int step = isLast ? 1 : additions.step;
        const Value total = sumOfKnown<T, Stepping{step, step}, terms>(term);
        return hasAdded ? total + b : total;
    } else {
        static_assert(combines(text, terms, hasAdded), "these additions are for another number of terms");
        const auto letter = [&](int l) { return l < terms ? term(l) : b; };
        const Value total = sum<order, 0, text.size()>(letter);
        return hasAdded && text.find('b') == text.npos ? total + b : total;
    }
}

// The partial sums of a register for each row, added up as `additionsOfPartials` says.
inline Lanes<double, 2> sumsOfLanes(Lanes<double, 2>* rows) {
    transpose(rows);
    return rows[0] + rows[1];
}
inline Lanes<float, 4> sumsOfLanes(const Lanes<float, 4>* rows) {
    const auto halves = [](const Lanes<float, 4>& a, const Lanes<float, 4>& b) {
        return __builtin_shufflevector(a, b, 0, 1, 4, 5) + __builtin_shufflevector(a, b, 2, 3, 6, 7);
    };
    const Lanes<float, 4> first = halves(rows[0], rows[1]), second = halves(rows[2], rows[3]);
    return __builtin_shufflevector(first, second, 0, 2, 4, 6) + __builtin_shufflevector(first, second, 1, 3, 5, 7);
}

// Whether the products of usual rows fill a register, and are added up as its lanes are.
template <class T> constexpr bool areOfLanes(const ShapeAdditions& additions) {
    return sizeof(T) == 4 && std::string_view(additions.usual) == "(0+2)+(1+3)";
}

// SquareAdditions of order 3 to 6. The last row alone may have its own.
using SquareAdditions = std::array<ShapeAdditions, 4>;
inline constexpr SquareAdditions ascending{"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5"};
inline constexpr SquareAdditions pairs{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1)+(2+3)+(4+5)"};
inline constexpr SquareAdditions pairsAround4{"0+1+2", "(0+1)+(2+3)", "(0+1+4)+(2+3)", "(0+1)+(2+3)+(4+5)"};
inline constexpr SquareAdditions pairsThenThrees{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1+4)+(2+3+5)"};
inline constexpr SquareAdditions halves{"0+1+2", "(0+2)+(1+3)", {"(0+1+4)+(2+3)", "(0+2+4)+(1+3)"}, "(0+2+4)+(1+3+5)"};
inline constexpr SquareAdditions pairsThenHalves{"0+1+2", "(0+1)+(2+3)", halves[2], halves[3]};
inline constexpr SquareAdditions lastAfterFirst{
    "0+1+2", {"0+3+1+2", "0+(3+b)+1+2"}, {"0+4+1+2+3", "0+(4+b)+1+2+3"}, {"0+5+1+2+3+4", "0+(5+b)+1+2+3+4"}};
inline constexpr SquareAdditions addedFirst{"0+b+1+2", "3+b+0+1+2", "4+b+0+1+2+3", "5+b+0+1+2+3+4"};

// Matrices of any other shape. Along rows and down columns, up to three of the last rows have their own additions. How many, and which,
// depends on the member's place in the array: in a pair, or the last of an odd number.
//
// Of a product of matrices whose second factor has one column, the last row may, and all members are alike. If the first factor is used
// transposed, it may have other steps.
enum class StepRule { inTurn, byEight, alongRows, downColumns, ofColumn, ofColumnTransposed };
enum class Place { first, second, last };
constexpr Place placeOf(int k, int count) {
    if (k % 2 == 1) return Place::second;
    return k == count - 1 ? Place::last : Place::first;
}

template <class T> constexpr Stepping usualStepping(StepRule rule) {
    constexpr int lanes = fullLanes<T>;
    if (rule == StepRule::inTurn) return inTurn;
    if (rule == StepRule::byEight) return {8, 8};
    return {lanes, lanes};
}
constexpr int usualRows(StepRule rule, int rows, Place place) {
    if (rule == StepRule::ofColumn || rule == StepRule::ofColumnTransposed) return rows % 4 == 1 ? rows - 1 : rows;
    const bool isLastMember = place == Place::last;
    int mostOwn = 0;  // so many of the last rows may have their own additions
    if (rule == StepRule::alongRows) mostOwn = isLastMember ? 3 : 1;
    if (rule == StepRule::downColumns) mostOwn = isLastMember ? 1 : 0;
    if (!mostOwn) return rows;  // else GCC makes loops for last rows that are never there
    const int left = rows % (isLastMember ? 8 : 4);
    return left <= mostOwn ? rows - left : rows;
}
// Of members in pairs, at most one row differs, and only behind blocks of four: vector_registers.h has room for no other.
static_assert([] {
    for (const StepRule rule : {StepRule::inTurn, StepRule::byEight, StepRule::alongRows, StepRule::downColumns, StepRule::ofColumn,
                                StepRule::ofColumnTransposed})
        for (int rows = 1; rows <= 8; ++rows)
            if (usualRows(rule, rows, Place::first) < (rows % 4 == 1 ? rows - 1 : rows)) return false;
    return true;
}());
// Last rows with their own additions go in steps of so many terms: shorter ones in turn.
constexpr int lastStep = 8;
// The steps of row i of the `count` last ones.
template <class T> constexpr Stepping lastStepping(StepRule rule, int i, int count, Place place) {
    constexpr int oneRegister = fullLanes<T>, two = 2 * oneRegister;
    if (rule == StepRule::downColumns || rule == StepRule::ofColumn) return {lastStep, 8};
    if (rule == StepRule::ofColumnTransposed || place == Place::first) return {lastStep, two};
    if (place == Place::second || count == 3) return {lastStep, oneRegister};
    if (count == 1) return {lastStep, 8};
    return {lastStep, i == 0 ? two : oneRegister};
}

// The additions of a call, for matrices of every shape.
struct CallAdditions {
    const SquareAdditions* squares;  // null: as other shapes
    StepRule others;

    // Whether matrices have the additions of squares.
    constexpr bool areSquares(int terms, int rows) const { return squares && terms == rows && terms >= 3 && terms <= 6; }
    // How many rows, from the first on, have the usual additions.
    constexpr int usualCount(int terms, int rows, Place place) const {
        if (areSquares(terms, rows)) return (*squares)[terms - 3].differ ? rows - 1 : rows;
        return terms < 4 ? rows : usualRows(others, rows, place);
    }
    // For a kernel that knows the number of rows, or 0 for one that takes any. Last rows of lastStep terms or more are left to
    // vector_large.h.
    template <class T> constexpr ShapeAdditions ofShape(int terms, int rows) const {
        if (areSquares(terms, rows)) return (*squares)[terms - 3];
        const int step = usualStepping<T>(others).step, usual = usualCount(terms, rows, Place::first);
        const bool areLast = rows && !usual;  // all of them
        const bool hasLast = terms < lastStep && !areLast && (!rows || usual < rows);
        return {terms < 4 || terms < step || (areLast && terms < lastStep) ? 1 : step, hasLast};
    }
};

// How the elements of the matrices' rows, as stored, and of vectors lie. Aligned: adjacent, and the vectors' object strides are multiples
// of 16 bytes. Turned: those of vectors are adjacent, and those of the matrices' columns. Its additions are those of elements apart.
enum class Layout { apart, turned, adjacent, aligned };

// SquareAdditions of adjacent elements, by element type and description. Null: as other shapes.
struct AdjacentSquares {
    const SquareAdditions *standard32f, *perObject32f, *standard64f, *perObject64f;
};
inline constexpr const SquareAdditions* asOthers = nullptr;

// The additions of the functions of one name.
struct FunctionAdditions {
    AdjacentSquares squares;
    StepRule others;
    StepRule othersStandard32f = others;
    const SquareAdditions* apart = &ascending;             // squares of elements that are not adjacent
    const SquareAdditions* aligned = squares.standard32f;  // squares of aligned 32f, from so many members on
    int alignedCount = 1;

    template <class T, class Description> constexpr CallAdditions ofCall(Layout layout) const {
        constexpr bool standard = std::is_same_v<Description, Standard>;
        if (layout == Layout::apart || layout == Layout::turned) return {apart, StepRule::inTurn};
        if (layout == Layout::aligned) return {aligned, othersStandard32f};
        if (sizeof(T) == 8) return {standard ? squares.standard64f : squares.perObject64f, others};
        if (standard) return {squares.standard32f, othersStandard32f};
        return {squares.perObject32f, others};
    }
    template <class T, class Description> constexpr bool haveAligned() const {
        return std::is_same_v<Description, Standard> && sizeof(T) == 4 && aligned != squares.standard32f;
    }
};

inline constexpr FunctionAdditions additionsOfMv{{&ascending, asOthers, &pairs, asOthers}, StepRule::alongRows};
inline constexpr FunctionAdditions additionsOfTv{{&ascending, asOthers, &ascending, asOthers}, StepRule::downColumns};
inline constexpr FunctionAdditions additionsOfMva{.squares = {&halves, asOthers, &pairs, &pairs},
                                                  .others = StepRule::alongRows,
                                                  .othersStandard32f = StepRule::byEight,
                                                  .aligned = &pairsThenHalves};
inline constexpr FunctionAdditions additionsOfTva{{&pairsAround4, asOthers, &ascending, asOthers}, StepRule::downColumns};
inline constexpr FunctionAdditions additionsOfMav{{&halves, &halves, &pairs, &pairs}, StepRule::alongRows};  // and mava
inline constexpr FunctionAdditions additionsOfTav{{&pairsAround4, &pairsAround4, &ascending, &pairs}, StepRule::downColumns};
inline constexpr FunctionAdditions additionsOfTava{{&pairsAround4, &pairsAround4, &ascending, asOthers}, StepRule::downColumns};
inline constexpr FunctionAdditions additionsOfGaxpy{// mv, mva
                                                    .squares = {&halves, &halves, &pairs, &pairs},
                                                    .others = StepRule::inTurn,
                                                    .apart = &lastAfterFirst};
inline constexpr FunctionAdditions additionsOfGaxpyMvav{.squares = {&halves, &halves, &pairs, &pairs},
                                                        .others = StepRule::inTurn,
                                                        .apart = &addedFirst,
                                                        .aligned = &pairsThenThrees,
                                                        .alignedCount = 12};

}  // namespace vmkm::product
