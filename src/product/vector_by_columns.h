#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/vector_call.h"

// A register of results as the sum of x[j] times column j of as many rows: no lanes are exchanged.
namespace vmkm::product {

// Each element of a vector in all lanes of a register. Adjacent floats are read together; the third of three is read alone, as it would
// have to join the others first. With `hasNext`, the last lane holds the next element if that has been read into the same register, and 0
// for the second of three.
template <bool apart, int terms, class T, bool hasNext = false, class M>
void readSpread(Lanes<T, fullLanes<T>> (&vector)[terms], const M& from) {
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
            constexpr int last = hasNext ? std::min(l + 1, Row::lanes - 1) : l;
            vector[j] = pick<l, l, l, last>(row.part[r]);
        });
        if constexpr (together < terms) vector[together] = filled(load(from.base + together));
    }
}

// ---- Where columns come from: column<size>(r, first, j) is element j of rows `first` to first + size - 1, which are for register r of the
// results. Other lanes may have anything in them. last(i, j) is element j of row i, the last one ----

// A single matrix, whose elements stay in registers.
template <class T, int terms, class Registers> struct KeptColumns {
    Lanes<T, fullLanes<T>> columns[Registers::most][terms];
    T lastRow[terms];

    template <class M> void read(const M& matrix, const Registers& registers) {
        for (int j = 0; j < terms; ++j) {
            registers.forEach([&](int r, int first) {
                columns[r][j] = InRegisters<T, Registers::size>::loadApart([&](int l) { return matrix.at(first + l, j); }).part[0];
            });
            lastRow[j] = load(matrix.at(registers.count() - 1, j));
        }
    }
    template <int size> auto column(int r, int /*first*/, int j) const { return columns[r][j]; }
    T last(int /*i*/, int j) const { return lastRow[j]; }
};
// Columns of adjacent elements, in registers of so many results. Three are read faster with an element of the next column, if its own
// element of the vector, or 0, is there to meet it (see readSpread): with another one, their product might overflow where no result does.
template <class T, int terms, int results> struct AdjacentColumns {
    Matrix<const T> matrix;

    template <int size> auto column(int /*r*/, int first, int j) const {
        const T* const begin = matrix.at(0, j) + first;
        const bool isNextThere = j % fullLanes<T> != fullLanes<T> - 1;
        if (size == 3 && j < terms - 1 && isNextThere) return loadRegister<Lanes<T, fullLanes<T>>>(begin);
        return InRegisters<T, size>::load(begin).part[0];
    }
    T last(int i, int j) const { return load(matrix.at(i, j)); }
};
// Rows of less than four elements, without gaps between them. Were all elements read alone, lists of 2x2 and 3x3 matrices would take 1.2 to
// 1.6 times as long.
template <class T, int terms> struct ShortRows {
    Matrix<const T> matrix;

    template <int size> auto column(int /*r*/, int first, int j) const {
        constexpr int lanes = fullLanes<T>, all = terms * size;
        const T* const begin = matrix.base + std::ptrdiff_t{terms} * first;
        if constexpr (size == lanes) {
            return columnOf<terms>(begin, j);
        } else if constexpr (size == 1 || all < lanes) {
            return InRegisters<T, size>::loadApart([&](int i) { return begin + i * terms + j; }).part[0];
        } else {  // floats, of which two reads hold a column; the second one serves all columns
            const TwoRegisters<lanes> from{std::min(j, all - lanes), all - lanes};
            const auto lane = [&](int i) { return from.lane(std::min(i, size - 1) * terms + j); };
            const auto low = loadRegister<Lanes<float, 4>>(begin + from.low), high = loadRegister<Lanes<float, 4>>(begin + from.high);
            return __builtin_shuffle(low, high, Lanes<int, 4>{lane(0), lane(1), lane(2), lane(3)});
        }
    }
};

// A matrix, and its vector.
template <class T, ShapeAdditions additions, int terms, VectorCall call, class Columns> struct SumsOfColumns {
    using Value = Lanes<T, fullLanes<T>>;
    Value vector[terms];  // each element in all lanes
    Columns columns;

    template <class M> void setMatrix(const M& from) { columns.matrix = from; }
    template <class M> void setVector(const M& from) {
        constexpr bool hasNext = std::is_same_v<Columns, AdjacentColumns<T, terms, 3>>;
        readSpread<call.apart(), terms, T, hasNext>(vector, from);
    }

    // Results `first` to first + size - 1, which are in register r.
    template <int size> Value sums(int r, int first, const Value& added) const {
        const auto term = [&](int j) { return vector[j] * columns.template column<size>(r, first, j); };
        return sumOf<T, additions, /*isLast=*/false, terms, call.hasAdded()>(term, added);
    }
    // Result i, which has its own additions.
    T lastSum(int i, T added) const {
        const auto term = [&](int j) { return vector[j][0] * columns.last(i, j); };
        return sumOf<T, additions, /*isLast=*/true, terms, call.hasAdded()>(term, added);
    }
};

}  // namespace vmkm::product
