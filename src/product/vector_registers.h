#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/vector_rows.h"

// Products d = A x + b, one member after the other: registers full of results. The last one overlaps the one before, so that there may be
// any number of them.
//
// x and b are read before d is written, which may lie on them.
namespace vmkm::product {

// Each element of a vector in all lanes of a register. Adjacent floats are read together; the third of three is read alone, as it would
// have to join the others first.
template <bool apart, int terms, class T, class M> void readSpread(Lanes<T, fullLanes<T>> (&vector)[terms], const M& from) {
    if constexpr (apart) {
        for (int j = 0; j < terms; ++j) vector[j] = filled(load(from.at(0, j)));
    } else if constexpr (sizeof(T) == 8) {
        for (int j = 0; j < terms; ++j) vector[j] = filled(load(from.base + j));
    } else {
        constexpr int together = terms == 3 ? 2 : terms;
        using Row = InRegisters<T, together>;
        const Row row = Row::load(from.base);
        forEachConstant<together>([&](auto j) {
            constexpr int r = j / Row::lanes, l = j - Row::first(r);
            vector[j] = pick<l, l, l, l>(row.part[r]);
        });
        if constexpr (together < terms) vector[together] = filled(load(from.base + together));
    }
}

// Whether rows are multiplied as they lie. Else a register holds the sums of x[j] times column j, which needs no exchange of lanes.
constexpr bool isAlongRows(VectorCall call, int terms) { return call.matrices && !call.transposed && terms >= 4; }

// ---- Rows as they lie, as many as a register has lanes: row l begins at `rowAt(l)`, and is multiplied by `vectorOf(l)` ----

// Register r of each row times register r of its vector.
template <class T, int terms, class VectorOf, class RowAt>
void multiplyPart(Lanes<T, fullLanes<T>>* product, int r, const VectorOf& vectorOf, const RowAt& rowAt) {
    for (int l = 0; l < fullLanes<T>; ++l) product[l] = InRegisters<T, terms>::loadPart(rowAt(l), r) * vectorOf(l).part[r];
}
// All products, in the end each row in a lane.
template <class T, int terms, class VectorOf, class RowAt>
std::array<Lanes<T, fullLanes<T>>, terms> productsOfRows(const VectorOf& vectorOf, const RowAt& rowAt) {
    using Row = InRegisters<T, terms>;
    std::array<typename Row::Register, terms> product;
    for (int r = 0; r < Row::registers; ++r) {
        typename Row::Register part[Row::lanes];
        multiplyPart<T, terms>(part, r, vectorOf, rowAt);
        transpose(part);
        for (int l = 0; l < std::min(Row::lanes, terms); ++l) product[Row::first(r) + l] = part[l];
    }
    return product;
}
// Their sums in steps of a register: rows and lanes are exchanged only once, and for the terms that are left.
template <class T, int terms, class VectorOf, class RowAt>
Lanes<T, fullLanes<T>> sumsInSteps(const VectorOf& vectorOf, const RowAt& rowAt) {
    using Row = InRegisters<T, terms>;
    constexpr int lanes = Row::lanes, whole = terms / lanes;
    typename Row::Register partial[lanes], part[lanes];
    multiplyPart<T, terms>(partial, 0, vectorOf, rowAt);
    for (int r = 1; r < whole; ++r) {
        multiplyPart<T, terms>(part, r, vectorOf, rowAt);
        for (int l = 0; l < lanes; ++l) partial[l] += part[l];
    }
    auto total = typename Row::Register{} + sumsOfLanes(partial);
    if constexpr (whole < Row::registers) {
        multiplyPart<T, terms>(part, whole, vectorOf, rowAt);
        transpose(part);
        for (int j = whole * lanes; j < terms; ++j) total += part[j - Row::first(whole)];
    }
    return total;
}
// Their sums as `additions` says.
template <class T, RowAdditions additions, int terms, class VectorOf, class RowAt>
Lanes<T, fullLanes<T>> sumsOfRows(const VectorOf& vectorOf, const RowAt& rowAt) {
    using Value = Lanes<T, fullLanes<T>>;
    if constexpr (additions.step == fullLanes<T>) {
        return sumsInSteps<T, terms>(vectorOf, rowAt);
    } else if constexpr (areOfLanes<T>(additions)) {
        Value product[fullLanes<T>];
        multiplyPart<T, terms>(product, 0, vectorOf, rowAt);
        return sumsOfLanes(product);
    } else {
        const auto product = productsOfRows<T, terms>(vectorOf, rowAt);
        return sumOf<T, additions, /*isLast=*/false, terms, /*hasAdded=*/false>([&](int j) { return product[j]; }, Value{});
    }
}
// The sum of a last row that has its own additions, in all lanes.
template <class T, RowAdditions additions, int terms>
Lanes<T, fullLanes<T>> sumOfLastRow(const InRegisters<T, terms>& vector, const T* row) {
    using Row = InRegisters<T, terms>;
    Row product;
    for (int r = 0; r < Row::registers; ++r) product.part[r] = Row::loadPart(row, r) * vector.part[r];
    const auto term = [&](int j) { return T{product.part[j / Row::lanes][j - Row::first(j / Row::lanes)]}; };
    return filled(sumOf<T, additions, /*isLast=*/true, terms, /*hasAdded=*/false>(term, T{}));
}

// ---- Rows of less than four elements, without gaps between them ----

// Column j of fewer rows than a register has lanes; other lanes may have anything in them. Were all elements read alone, lists of 2x2 and
// 3x3 matrices would take 1.2 to 1.6 times as long.
template <int width, int rows, class T> auto columnOfFew(const T* first, int j) {
    constexpr int lanes = fullLanes<T>, all = width * rows;
    if constexpr (rows == 1 || all < lanes) {
        return InRegisters<std::remove_const_t<T>, rows>::gather([&](int i) { return first + i * width + j; }).part[0];
    } else {  // floats, of which two reads hold a column; the second one serves all columns
        const TwoRegisters<lanes> from{std::min(j, all - lanes), all - lanes};
        const auto lane = [&](int i) { return from.lane(std::min(i, rows - 1) * width + j); };
        const auto low = loadWhole<Lanes<float, 4>>(first + from.low), high = loadWhole<Lanes<float, 4>>(first + from.high);
        return __builtin_shuffle(low, high, Lanes<int, 4>{lane(0), lane(1), lane(2), lane(3)});
    }
}

// ---- The kernel ----

constexpr int mostResults = 32;  // that a kernel makes without knowing their number

// A and x, and how they make a register of results. `known` is how many results there are, or 0 for any number.
template <class T, RowAdditions additions, int terms, int known, VectorCall call> struct Factors {
    static constexpr int lanes = fullLanes<T>, size = known && known < lanes ? known : lanes;
    static constexpr int mostRegisters = ((known ? known : mostResults) + lanes - 1) / lanes;
    static constexpr bool alongRows = isAlongRows(call, terms);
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

    // Results i to i + size - 1, which are register r, from a member's own matrix or the single one. `lastDiffers`: the last of them has
    // its own additions.
    template <class M> Value multiply(const M& matrix, int r, int i, bool lastDiffers, const Value& added) const {
        // Of adjacent elements, such a result is the first behind full registers: here, all lanes may hold it. The register before has
        // those beside it, too, and is stored later.
        static_assert(!additions.differ || call.apart || !known || known % lanes == 1);
        if (!additions.differ || !lastDiffers) return sums</*isLast=*/false>(matrix, r, i, added);
        Value total = sums</*isLast=*/true>(matrix, r, i, added);
        if constexpr (call.apart) {
            const Value usual = sums</*isLast=*/false>(matrix, r, i, added);
            for (int l = r * lanes - i; l < size - 1; ++l) total[l] = usual[l];
        }
        return total;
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
    template <bool isLast, class M> Value sums(const M& matrix, int r, int i, const Value& added) const {
        if constexpr (alongRows) {
            static_assert(!call.hasAdded);
            const auto vectorOf = [&](int) -> const Row& { return vectorInRow; };
            // Of known results, those that another register holds too are not computed again.
            const auto rowAt = [&](int l) { return matrix.at(known ? std::clamp(i + l, r * lanes, known - 1) : i + l, 0); };
            if constexpr (isLast) return sumOfLastRow<T, additions, terms>(vectorInRow, rowAt(size - 1));
            else return sumsOfRows<T, additions, terms>(vectorOf, rowAt);
        } else {
            const auto term = [&](int j) {
                if constexpr (call.matrices) return vector[j] * columnAt(matrix, i, j);
                else return vector[j] * columns[r][j];
            };
            return sumOf<T, additions, isLast, terms, call.hasAdded>(term, added);
        }
    }
    // Column j of rows i to i + size - 1; other lanes may have anything in them. Rows of less than four stored elements have no gaps.
    static Value columnAt(const Matrix<const T>& matrix, int i, int j) {
        if constexpr (call.transposed) {
            if (size == 3 && j < terms - 1) return loadWhole<Value>(matrix.at(0, j));  // faster with an element of the next row
            return Part::load(matrix.at(0, j) + i).part[0];
        } else if constexpr (size == lanes) {
            return columnOf<terms>(matrix.base + std::ptrdiff_t{terms} * i, j);
        } else {
            return columnOfFew<terms, size>(matrix.base, j);
        }
    }
};

template <RowAdditions additions, int terms, int known, VectorCall call, class Source, class Result>
int multiplyInRegisters(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    using Factors = Factors<T, additions, terms, known, call>;
    using Part = typename Factors::Part;
    constexpr int lanes = Factors::lanes;
    // Copied views, which no result can overwrite.
    const Source a = as, x = asVectors(call.vectors ? knownArray(xs) : xs), b = asVectors(bs);
    const Result d = asVectors(knownArray(ds));
    const int results = known ? known : rows.count, last = (results - 1) / lanes;  // its last register

    Factors factors;
    if constexpr (!call.matrices) factors.readMatrix(a.member(0), results);
    if constexpr (!call.vectors) factors.readVector(x.member(0));
    repeat<known && known <= 4 ? 2 : 1>(count, [&](std::ptrdiff_t k) {
        if constexpr (call.vectors) factors.readVector(x.member(k));
        const auto matrix = a.member(k);
        const auto from = b.member(k);
        const auto to = d.member(k);
        typename Part::Register nextAdded{};
        if constexpr (call.hasAdded) nextAdded = factors.readPart(from, results - Factors::size);
        // Results i to i + size - 1, which are register r.
        const auto multiply = [&](int r, int i, bool lastDiffers) {
            const auto added = nextAdded;
            if constexpr (call.hasAdded)  // before results are written over it
                if (r > 0) nextAdded = factors.readPart(from, (r - 1) * lanes);
            factors.writePart(to, r, i, factors.multiply(matrix, r, i, lastDiffers, added));
        };
        // The last register first: the one before overwrites what both hold.
        multiply(last, results - Factors::size, known || rows.usual < results);
        if constexpr (known) forEachConstant<(known - 1) / lanes>([&](auto n) { multiply(last - 1 - n, (last - 1 - n) * lanes, false); });
        else
            for (int r = last - 1; r >= 0; --r) multiply(r, r * lanes, false);
    });
    return count;
}

}  // namespace vmkm::product
