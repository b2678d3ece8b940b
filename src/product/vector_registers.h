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
    auto total = typename Row::Register{} + sumsOfLanes(partial);
    if constexpr (whole < Row::registers) {
        multiplyPart(part, whole, vector, rowAt);
        transpose(part);
        for (int j = whole * lanes; j < terms; ++j) total += part[j - Row::first(whole)];
    }
    return total;
}

// ---- The kernel ----

constexpr int mostResults = 32;  // of a single matrix, where their number is not known

// A and x, and how they make a register of results. `known` is how many results there are, or 0 for any number.
template <class T, RowAdditions additions, int terms, int known, VectorCall call> struct Factors {
    static constexpr int lanes = fullLanes<T>, size = known && known < lanes ? known : lanes;
    static constexpr int mostRegisters = ((known ? known : mostResults) + lanes - 1) / lanes;
    // Whether rows are multiplied as they lie. Else a register holds the sums of x[j] times column j, which needs no exchange of lanes.
    static constexpr bool alongRows = call.matrices && !call.transposed && (terms >= 4 || size < lanes);
    using Row = InRegisters<T, terms>;
    using Part = InRegisters<T, size>;
    using Value = typename Part::Register;
    Value columns[mostRegisters][terms];  // of a single matrix
    Value vector[terms];                  // each element in all lanes
    Row vectorInRow;                      // as it lies

    template <class M> void readMatrix(const M& matrix, int results) {
        for (int r = 0; r * lanes < results; ++r)
            for (int j = 0; j < terms; ++j)
                columns[r][j] = Part::gather([&](int l) { return matrix.at(std::min(r * lanes, results - size) + l, j); }).part[0];
    }
    template <class M> void readVector(const M& from) {
        if constexpr (alongRows) vectorInRow = Row::load(from.base);
        else readSpread<call.apart, terms, T>(vector, from);
    }

    // Results i to i + size - 1, which are register r, from a member's own matrix or the single one. `lastDiffers`: the last one has its
    // own additions.
    template <class M> Value multiply(const M& matrix, int r, int i, bool lastDiffers, const Value& added) const {
        // Of known results, those that another register holds too are not computed again.
        const auto rowAt = [&](int l) { return matrix.at(known ? std::clamp(i + l, r * lanes, known - 1) : i + l, 0); };
        if constexpr (alongRows && additions.step == lanes && !additions.differ) {
            return sumsInSteps<terms, T>(vectorInRow, rowAt);
        } else if constexpr (alongRows) {
            const auto product = productsOfRows<terms, T>(vectorInRow, rowAt);
            return sums([&](int j) { return product[j]; }, r, i, lastDiffers, added);
        } else if constexpr (call.matrices) {
            return sums([&](int j) { return vector[j] * columnAt(matrix, i, j); }, r, i, lastDiffers, added);
        } else {
            return sums([&](int j) { return vector[j] * columns[r][j]; }, r, i, lastDiffers, added);
        }
    }

    // Register r of a vector like the results: elements i to i + size - 1.
    template <class M> static Value readPart(const M& vector, int i) {
        if constexpr (call.apart) return Part::gather([&](int l) { return vector.at(0, i + l); }).part[0];
        else return Part::load(vector.base + i).part[0];
    }
    template <class M> static void writePart(const M& vector, int r, int i, const Value& part) {
        if constexpr (call.apart)  // what the register before holds too need not be written twice
            for (int l = r * lanes - i; l < size; ++l) store(vector.at(0, i + l), T{part[l]});
        else Part{part}.store(vector.base + i);
    }

private:
    // Column j of rows i to i + size - 1; other lanes may have anything in them. Stored rows of less than four elements have no gaps.
    static Value columnAt(const Matrix<const T>& matrix, int i, int j) {
        if constexpr (!call.transposed) return columnOf<terms>(matrix.base + std::ptrdiff_t{terms} * i, j);
        else if (size == 3 && j < terms - 1) return loadWhole<Value>(matrix.at(0, j));  // faster with an element of the next row
        else return Part::load(matrix.at(0, j) + i).part[0];
    }
    // The last result may have its own additions, if it is the first one behind whole groups of four. So the others beside it are also in
    // the register before, which is stored later: but not where elements are apart.
    template <class Term> static Value sums(const Term& term, int r, int i, bool lastDiffers, const Value& added) {
        const auto usual = [&] { return sumOf<T, additions, /*isLast=*/false, terms, call.hasAdded>(term, added); };
        if (!additions.differ || !lastDiffers) return usual();
        Value total = sumOf<T, additions, /*isLast=*/true, terms, call.hasAdded>(term, added);
        if constexpr (call.apart) {
            const Value others = usual();
            for (int l = r * lanes - i; l < size - 1; ++l) total[l] = others[l];
        }
        return total;
    }
};

template <RowAdditions additions, int terms, int known, VectorCall call, class Source, class Result>
int multiplyInRegisters(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    using Factors = Factors<T, additions, terms, known, call>;
    using Part = typename Factors::Part;
    constexpr int lanes = Factors::lanes;
    const Source a = as, x = xs, b = bs;  // copies, which no result can overwrite
    const Result d = asArray(ds);
    const int results = known ? known : rows.count, last = (results - 1) / lanes;  // its last register
    const bool lastDiffers = known || rows.usual < results;

    Factors factors;
    if constexpr (!call.matrices) factors.readMatrix(a.member(0), results);
    if constexpr (!call.vectors) factors.readVector(x.member(0));
    const auto multiplyMember = [&](int k) {
        if constexpr (call.vectors) factors.readVector(x.member(k));
        const auto matrix = a.member(k);
        const auto from = b.member(k);
        const auto to = d.member(k);
        typename Part::Register nextAdded{};
        if constexpr (call.hasAdded) nextAdded = factors.readPart(from, results - Factors::size);
        const auto multiply = [&](int r, int i) {
            const auto added = nextAdded;
            if constexpr (call.hasAdded)  // before results are written over it
                if (r > 0) nextAdded = factors.readPart(from, (r - 1) * lanes);
            factors.writePart(to, r, i, factors.multiply(matrix, r, i, lastDiffers && r == last, added));
        };
        // The last register first: the one before overwrites what both hold.
        multiply(last, results - Factors::size);
        if constexpr (known) forEachConstant<(known - 1) / lanes>([&](auto n) { multiply(last - 1 - n, (last - 1 - n) * lanes); });
        else
            for (int r = last - 1; r >= 0; --r) multiply(r, r * lanes);
    };
    if constexpr (terms * known == 4) {  // so short a loop takes 1.6 times as long if it is not unrolled
#pragma GCC unroll 2
        for (int k = 0; k < count; ++k) multiplyMember(k);
    } else {
        for (int k = 0; k < count; ++k) multiplyMember(k);
    }
    return count;
}

}  // namespace vmkm::product
