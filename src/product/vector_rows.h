#pragma once
#include "arithmetic/lanes.h"
#include "product/vector_additions.h"

// Products d = A x + b of few terms, row after row, from elements that lie anywhere.
//
// d may lie on x or b: all of x is read first, and each element of b before the result in its place is written.
namespace vmkm::product {

// What is known of a call when it is compiled.
struct VectorCall {
    bool transposed, matrices, vectors;  // whether A is stored transposed; of which operands each member has its own
    bool hasAdded, apart;                // whether there is a b; whether elements of rows and vectors are not adjacent
};

struct Rows {
    int count;
    int usual;  // how many, from the first on, have the usual additions
};

template <class T, RowAdditions additions, int terms, bool hasAdded, class Term, class Value>
Value sumOfRow(bool isUsual, const Term& term, const Value& b) {
    if (isUsual || !additions.differ) return sumOf<T, additions, false, terms, hasAdded>(term, b);
    return sumOf<T, additions, true, terms, hasAdded>(term, b);
}

// GCC would keep an address for each element of a square, and run out of registers, if it saw how a row follows from the one before.
template <class T> void toNextRow(Matrix<T>& matrix) { matrix.base = inOwnRegister(shifted(matrix.base, matrix.rowStride)); }
template <class T> void toNextRow(PerElementMatrix<T>& matrix) { matrix.elements = inOwnRegister(matrix.elements + matrix.rowStep); }

// One member after the other. `known` is the number of rows, or 0 for any. Returns how many members it has done: all.
template <RowAdditions additions, int terms, int known, bool hasAdded, class Source, class Result>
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

// Many vectors of one matrix, each in a lane of its own. Returns how many members it has done: a multiple of the lanes.
template <RowAdditions additions, int terms, bool hasAdded, class Source, class Result>
int multiplySideBySide(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    constexpr int lanes = fullLanes<T>;
    using Value = Vector<T, lanes>;
    const Source x = xs, b = bs;  // copies, which no result can overwrite
    const Result d = asArray(ds);
    const auto matrix = as.member(0);
    const int whole = count - count % lanes;
    for (int k = 0; k < whole; k += lanes) {
        Value vector[terms], added{};
        load<terms, lanes, T>(vector, [&](int l, int j) { return x.member(k + l).at(0, j); });
        for (int i = 0; i < rows.count; ++i) {
            const auto term = [&](int j) { return vector[j] * filled(load(matrix.at(i, j))); };
            if constexpr (hasAdded) load<1, lanes, T>(&added, [&](int l, int) { return b.member(k + l).at(0, i); });
            const Value total = sumOfRow<T, additions, terms, hasAdded>(i < rows.usual, term, added);
            store<1, lanes, T>(&total, [&](int l, int) { return d.member(k + l).at(0, i); });
        }
    }
    return whole;
}

}  // namespace vmkm::product
