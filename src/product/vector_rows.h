#pragma once
#include "arithmetic/lanes.h"
#include "product/vector_additions.h"

// Products d = A x + b of few terms, row after row, from elements that lie anywhere.
//
// d may lie on x or b: all of x is read first, and each element of b before the result in its place is written.
namespace vmkm::product {

// What is known of a call when it is compiled.
struct VectorCall {
    bool transposed;                       // whether A is stored transposed
    bool matrices, vectors, addedVectors;  // of which operands each member has its own
    bool hasAdded;                         // whether there is a b
    bool apart;                            // whether elements of rows and vectors are not adjacent
};

struct Rows {
    int count;
    int usual;  // how many, from the first on, have the usual additions
};

template <class T, RowAdditions additions, int terms, bool hasAdded, class Term, class Value>
Value sumOfRow(bool isUsual, const Term& term, const Value& b) {
    if (isUsual || !additions.differ) return sumOf<T, additions, /*isLast=*/false, terms, hasAdded>(term, b);
    return sumOf<T, additions, /*isLast=*/true, terms, hasAdded>(term, b);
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

// Elements i to i + n - 1 of the vectors of as many members as a register has lanes, from member k on.
template <int n, bool apart, class T, class View> void loadOfMembers(Lanes<T, fullLanes<T>>* elements, const View& vectors, int k, int i) {
    if constexpr (apart) load<n, fullLanes<T>, T>(elements, [&](int l, int j) { return vectors.member(k + l).at(0, i + j); });
    else loadAdjacent<n, fullLanes<T>, T>(elements, [&](int l) { return vectors.member(k + l).at(0, i); });
}
template <int n, bool apart, class T, class View>
void storeOfMembers(const Lanes<T, fullLanes<T>>* elements, const View& vectors, int k, int i) {
    if constexpr (apart) store<n, fullLanes<T>, T>(elements, [&](int l, int j) { return vectors.member(k + l).at(0, i + j); });
    else storeAdjacent<n, fullLanes<T>, T>(elements, [&](int l) { return vectors.member(k + l).at(0, i); });
}

// Many vectors of one matrix, each in a lane of its own: all rows at once if their number is known, else one after the other. Returns how
// many members it has done: a multiple of the lanes.
template <RowAdditions additions, int terms, int known, bool hasAdded, bool apart, class Source, class Result>
int multiplySideBySide(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    constexpr int lanes = fullLanes<T>, atOnce = known ? known : 1;
    using Value = Lanes<T, lanes>;
    const Source x = xs, b = bs;  // copies, which no result can overwrite
    const Result d = asArray(ds);
    const auto matrix = as.member(0);
    Value row[atOnce][terms];  // each element in all lanes
    const auto readRows = [&](int first) {
        for (int i = 0; i < atOnce; ++i)
            for (int j = 0; j < terms; ++j) row[i][j] = filled(load(matrix.at(first + i, j)));
    };
    if (known) readRows(0);

    const int whole = count - count % lanes, end = known ? known : rows.count;
    for (int k = 0; k < whole; k += lanes) {
        Value vector[terms], added[atOnce] = {}, total[atOnce];
        loadOfMembers<terms, apart, T>(vector, x, k, 0);
        for (int first = 0; first < end; first += atOnce) {
            if (!known) readRows(first);
            if constexpr (hasAdded) loadOfMembers<atOnce, apart, T>(added, b, k, first);
            for (int i = 0; i < atOnce; ++i) {
                const auto term = [&](int j) { return vector[j] * row[i][j]; };
                total[i] = sumOfRow<T, additions, terms, hasAdded>(first + i < rows.usual, term, added[i]);
            }
            storeOfMembers<atOnce, apart, T>(total, d, k, first);
        }
    }
    return whole;
}

}  // namespace vmkm::product
