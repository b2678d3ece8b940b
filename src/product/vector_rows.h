#pragma once
#include "arithmetic/lanes.h"
#include "product/vector_additions.h"

// Products d = A x + b of few terms, row after row, from elements that lie anywhere.
//
// d may lie on x or b: all of x is read first, and each element of b before the result in its place is written.
namespace vmkm::product {

struct Rows {
    int count;
    int usual;  // how many, from the first on, have the usual additions
};

template <class T, MatrixAdditions additions, int terms, bool hasAdded, class Term, class Value>
Value sumOfRow(bool isUsual, const Term& term, const Value& b) {
    if (isUsual || !additions.differ) return sumOf<T, additions.usual, terms, hasAdded>(term, b);
    return sumOf<T, additions.last, terms, hasAdded>(term, b);
}

// GCC would keep an address for each element of a square, and run out of registers, if it saw how a row follows from the one before.
template <class T> void toNextRow(Matrix<T>& matrix) { matrix.base = inOwnRegister(shifted(matrix.base, matrix.rowStride)); }
template <class T> void toNextRow(PerElementMatrix<T>& matrix) { matrix.elements = inOwnRegister(matrix.elements + matrix.rowStep); }

// One member after the other. `known` is the number of rows, or 0 for any. Returns how many members it has done: all.
template <MatrixAdditions additions, int terms, int known, bool hasAdded, class Source, class Result>
int multiplyOneByOne(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    const Source a = as, x = xs, b = bs;  // copies, which no result can overwrite
    const Result d = asArray(ds);
    const int end = known ? known : rows.count;
    for (int k = 0; k < count; ++k) {
        auto matrix = a.member(k);
        const auto from = x.member(k), added = b.member(k);
        const auto to = d.member(k);
        T vector[terms];
        for (int j = 0; j < terms; ++j) vector[j] = load(from.at(0, j));
        for (int i = 0; i < end; ++i, toNextRow(matrix)) {
            const auto term = [&](int j) { return vector[j] * load(matrix.at(0, j)); };
            const T own = hasAdded ? load(added.at(0, i)) : T{};
            store(to.at(0, i), sumOfRow<T, additions, terms, hasAdded>(i < rows.usual, term, own));
        }
    }
    return count;
}

// Many vectors of one matrix, each in a lane of its own. Some rows at a time are first copied, each element to all lanes. Returns how many
// members it has done: a multiple of the lanes.
template <MatrixAdditions additions, int terms, bool hasAdded, class Source, class Result>
int multiplySideBySide(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    constexpr int lanes = fullLanes<T>, mostRows = 32;
    using Value = Vector<T, lanes>;
    const Source x = xs, b = bs;  // copies, which no result can overwrite
    const Result d = asArray(ds);
    const int whole = count - count % lanes;
    for (int first = 0; first < rows.count; first += mostRows) {
        const int end = std::min(first + mostRows, rows.count);
        Value matrix[mostRows][terms];
        for (int i = first; i < end; ++i)
            for (int j = 0; j < terms; ++j) matrix[i - first][j] = filled(load(as.member(0).at(i, j)));
        for (int k = 0; k < whole; k += lanes) {
            Value vector[terms], added{};
            load<terms, lanes, T>(vector, [&](int l, int j) { return x.member(k + l).at(0, j); });
            for (int i = first; i < end; ++i) {
                const auto term = [&](int j) { return vector[j] * matrix[i - first][j]; };
                if constexpr (hasAdded) load<1, lanes, T>(&added, [&](int l, int) { return b.member(k + l).at(0, i); });
                const Value total = sumOfRow<T, additions, terms, hasAdded>(i < rows.usual, term, added);
                store<1, lanes, T>(&total, [&](int l, int) { return d.member(k + l).at(0, i); });
            }
        }
    }
    return whole;
}

}  // namespace vmkm::product
