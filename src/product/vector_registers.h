#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/vector_rows.h"

// Products d = A x + b, one member after the other: registers full of results. The last one overlaps the one before, so that there may be
// any number of them.
//
// x and b are read before d is written, which may lie on them.
namespace vmkm::product {

// Each element of a vector in all lanes of a register. Of adjacent floats, four are read at a time.
template <bool apart, int terms, class T, class M> void readSpread(Lanes<T, fullLanes<T>> (&vector)[terms], const M& from) {
    if constexpr (apart) {
        for (int j = 0; j < terms; ++j) vector[j] = filled(load(from.at(0, j)));
    } else if constexpr (sizeof(T) == 8 || terms < 4) {
        for (int j = 0; j < terms; ++j) vector[j] = filled(load(from.base + j));
    } else {
        using Row = InRegisters<T, terms>;
        const Row row = Row::load(from.base);
        forEachConstant<terms>([&](auto j) {
            constexpr int r = j / Row::lanes, l = j - Row::first(r);
            vector[j] = pick<l, l, l, l>(row.part[r]);
        });
    }
}

// ---- Adjacent elements of rows, as many rows as a register has lanes. Row l begins at `rowAt(l)` ----

// Register r of each row times that of the vector.
template <int terms, class T, class RowAt>
void multiplyPart(Lanes<T, fullLanes<T>>* product, int r, const InRegisters<T, terms>& vector, const RowAt& rowAt) {
    for (int l = 0; l < fullLanes<T>; ++l) product[l] = InRegisters<T, terms>::loadPart(rowAt(l), r) * vector.part[r];
}
// All products, in the end each row in a lane.
template <int terms, class T, class RowAt>
std::array<Lanes<T, fullLanes<T>>, terms> productsOfRows(const InRegisters<T, terms>& vector, const RowAt& rowAt) {
    using Row = InRegisters<T, terms>;
    std::array<typename Row::Register, terms> product;
    for (int r = 0; r < Row::registers; ++r) {
        typename Row::Register part[Row::lanes];
        multiplyPart(part, r, vector, rowAt);
        transpose(part);
        for (int l = 0; l < std::min(Row::lanes, terms); ++l) product[Row::first(r) + l] = part[l];
    }
    return product;
}
// Their sums in steps of a register: rows and lanes are exchanged only once, and for the terms that are left.
template <int terms, class T, class RowAt> Lanes<T, fullLanes<T>> sumsInSteps(const InRegisters<T, terms>& vector, const RowAt& rowAt) {
    using Row = InRegisters<T, terms>;
    constexpr int lanes = Row::lanes, whole = terms / lanes;
    typename Row::Register partial[lanes], part[lanes];
    multiplyPart(partial, 0, vector, rowAt);
    for (int r = 1; r < whole; ++r) {
        multiplyPart(part, r, vector, rowAt);
        for (int l = 0; l < lanes; ++l) partial[l] += part[l];
    }
    transpose(partial);
    auto total = typename Row::Register{} + sum<additionsOfPartials<T, lanes>()>(partial);
    if constexpr (whole < Row::registers) {
        multiplyPart(part, whole, vector, rowAt);
        transpose(part);
        for (int j = whole * lanes; j < terms; ++j) total += part[j - Row::first(whole)];
    }
    return total;
}

// ---- The kernel ----

// Column j of rows i to i + size - 1 of a matrix whose stored rows have adjacent elements. Other lanes have anything in them. Where stored
// rows are shorter than four elements, they follow each other without gaps.
template <bool transposed, int terms, int size, class T> auto columnAt(const Matrix<const T>& matrix, int i, int j) {
    if constexpr (!transposed) return columnOf<terms>(matrix.base + std::ptrdiff_t{terms} * i, j);
    else if (size == 3 && j < terms - 1) return loadWhole<Lanes<T, fullLanes<T>>>(matrix.at(0, j));  // and an element of the next one
    else return InRegisters<T, size>::load(matrix.at(0, j) + i).part[0];
}

// The sums for a register of results. If the last of them has its own additions, it is the only one that no other register holds, but for
// squares whose elements are apart.
template <class T, RowAdditions additions, int terms, int size, VectorCall call, class Term, class Value>
Value sumsFor(bool isLast, const Term& term, const Value& b) {
    const auto sums = [&]<bool own>() { return sumOf<T, additions, own, terms, call.hasAdded>(term, b); };
    if (!additions.differ || !isLast) return sums.template operator()<false>();
    Value total = sums.template operator()<true>();
    if constexpr (call.apart) {
        const Value usual = sums.template operator()<false>();
        for (int l = 0; l < size - 1; ++l) total[l] = usual[l];
    }
    return total;
}

// For so many terms, and `known` results, or any number of them: 0.
constexpr int mostResults = 32;  // of a single matrix
template <RowAdditions additions, int terms, int known, VectorCall call, class Source, class Result>
int multiplyInRegisters(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    constexpr int lanes = fullLanes<T>, size = known && known < lanes ? known : lanes;
    constexpr int mostRegisters = ((known ? known : mostResults) + lanes - 1) / lanes;
    constexpr bool alongRows = call.matrices && !call.transposed && (terms >= 4 || size < lanes);
    using Part = InRegisters<T, size>;
    using Value = typename Part::Register;
    const Source a = as, x = xs, b = bs;  // copies, which no result can overwrite
    const Result d = asArray(ds);
    const int results = known ? known : rows.count, registers = (results + lanes - 1) / lanes;
    const bool lastDiffers = known || rows.usual < results;
    const auto first = [=](int r) { return std::min(r * lanes, results - size); };

    Value columns[mostRegisters][terms];  // of a single matrix
    if constexpr (!call.matrices)
        for (int r = 0; r < registers; ++r)
            for (int j = 0; j < terms; ++j) columns[r][j] = Part::gather([&](int l) { return a.member(0).at(first(r) + l, j); }).part[0];

    InRegisters<T, terms> vectorInRow;
    Value vector[terms];
    const auto readVector = [&](int k) {
        if constexpr (alongRows) vectorInRow = InRegisters<T, terms>::load(x.member(k).base);
        else readSpread<call.apart, terms, T>(vector, x.member(k));
    };
    const auto readAdded = [&](int k, int i) {
        const auto from = b.member(k);
        if constexpr (!call.hasAdded) return Value{};
        else if constexpr (call.apart) return Part::gather([&](int l) { return from.at(0, i + l); }).part[0];
        else return Part::load(from.base + i).part[0];
    };
    if constexpr (!call.vectors) readVector(0);

    for (int k = 0; k < count; ++k) {
        if constexpr (call.vectors) readVector(k);
        const auto matrix = a.member(k);
        const auto to = d.member(k);
        Value nextAdded = readAdded(k, results - size);
        const auto multiply = [&](int r, int i) {
            const Value added = nextAdded;
            if (r > 0) nextAdded = readAdded(k, (r - 1) * lanes);  // results that overlap it may be written over it
            const bool isLast = lastDiffers && r == registers - 1;
            // Of known results, those that another register holds too are not computed again.
            const auto rowAt = [&](int l) { return matrix.at(known ? std::clamp(i + l, r * lanes, known - 1) : i + l, 0); };
            Value total;
            if constexpr (alongRows && terms >= 8 && additions.step == lanes) {
                total = sumsInSteps<terms, T>(vectorInRow, rowAt);
            } else if constexpr (alongRows) {
                const auto product = productsOfRows<terms, T>(vectorInRow, rowAt);
                total = sumsFor<T, additions, terms, size, call>(
                    isLast, [&](int j) { return product[j]; }, added);
            } else {
                const auto term = [&](int j) {
                    if constexpr (call.matrices) return vector[j] * columnAt<call.transposed, terms, size>(matrix, i, j);
                    else return vector[j] * columns[r][j];
                };
                total = sumsFor<T, additions, terms, size, call>(isLast, term, added);
            }
            if constexpr (call.apart) Part{total}.scatter([&](int l) { return to.at(0, i + l); });
            else Part{total}.store(to.base + i);
        };
        // The last register first: the one before overwrites what both hold.
        multiply(registers - 1, results - size);
        if constexpr (known)
            forEachConstant<mostRegisters - 1>([&](auto n) { multiply(mostRegisters - 2 - n, (mostRegisters - 2 - n) * lanes); });
        else
            for (int r = registers - 2; r >= 0; --r) multiply(r, r * lanes);
    }
    return count;
}

}  // namespace vmkm::product
