#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/row_cursor.h"
#include "product/vector_orders.h"

// Products d = A x + b of few terms, one member after the other.
//
// d may lie on x or b: a kernel reads all of x first, and each element of b before it writes the result in its place.
namespace vmkm::product {

// Which elements of A are adjacent: those of a row, those of a column, or none for sure.
enum class Adjacent { none, rows, columns };

struct VectorShape {
    int terms, results;
    int usual;  // how many results, from the first on, are summed in the usual order
};

// What a kernel is made for.
struct Made {
    int terms, results;  // 0: any number of results
    RowsAdditions orders;
    bool hasAdded;  // whether there is a b
};
template <Made made> int resultsOf(const VectorShape& shape) { return made.results ? made.results : shape.results; }
template <Made made> int usualOf(const VectorShape& shape) {
    constexpr bool differ = made.orders.differ();
    return !differ ? resultsOf<made>(shape) : made.results ? made.results - 1 : shape.usual;
}

// The sum of term(0) ... term(terms - 1), and of b if there is one. A term is a number, or a register with the terms of several results.
template <class T, RowAdditions order, int terms, bool hasAdded, class Term, class Value>
[[gnu::always_inline]] inline Value sumOf(const Term& term, const Value& b) {
    constexpr std::string_view text = order.text;
    if constexpr (text.empty()) {
        const Value total = sumOfKnown<T, Stepping{order.step, order.step}, terms>(term);
        return hasAdded ? total + b : total;
    } else {
        const auto letter = [&](int l) __attribute__((always_inline)) { return l < terms ? term(l) : b; };
        const Value total = sum<Additions(order.text), 0, text.size()>(letter);
        return hasAdded && text.find('b') == text.npos ? total + b : total;
    }
}

// One result after the other, from elements that lie anywhere.
template <class T, Made made, class Source, class Result>
[[gnu::noinline, gnu::flatten]] void multiplyOneByOne(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count,
                                                      const VectorShape& shape) {
    const Source a = as, x = xs, b = bs;  // copies stay in registers
    const Result d = asArray(ds);
    constexpr int terms = made.terms;
    constexpr RowsAdditions orders = made.orders;
    const int results = resultsOf<made>(shape), usual = usualOf<made>(shape);
    for (int k = 0; k < count; ++k) {
        T vector[terms];
        const auto from = rowsOf<terms>(x.member(k));
        for (int j = 0; j < terms; ++j) vector[j] = load(from.at(j));
        auto row = rowsOf<terms>(a.member(k));
        const auto added = b.member(k);
        const auto to = d.member(k);
        const auto next = [&]<RowAdditions order>(int i) __attribute__((always_inline)) {
            const auto term = [&](int j) __attribute__((always_inline)) { return vector[j] * load(row.at(j)); };
            T total = sumOf<T, order, terms, made.hasAdded>(term, made.hasAdded ? load(added.at(0, i)) : T{});
            asm("" : "+x"(total));  // else GCC mixes the rows, and runs out of registers
            row.next();
            store(to.at(0, i), total);
        };
        int i = 0;
        for (; i < usual; ++i) next.template operator()<orders.usual>(i);
        if constexpr (orders.differ())
            for (; i < results; ++i) next.template operator()<orders.last>(i);
    }
}

// The sums of rows and their vectors, each row in a lane. They are multiplied as they lie; then rows and lanes are exchanged.
template <class T, RowAdditions order, int terms, int rows, bool hasAdded, class RowAt, class VectorOf>
[[gnu::always_inline]] inline auto sumsOfRows(const RowAt& rowAt, const VectorOf& vectorOf, const Vector<T, fullLanes<T>>& b) {
    using Whole = InRegisters<T, terms>;
    constexpr int lanes = Whole::lanes, whole = terms / lanes;
    constexpr int extra = order.step == lanes && whole > 1 ? whole - 1 : 0;  // registers that the order adds to the first one
    Vector<T, lanes> block[Whole::registers][lanes] = {}, product[terms];
    for (int l = 0; l < rows; ++l) {
        const Whole row = Whole::load(rowAt(l)), vector = vectorOf(l);
        for (int r = 0; r < Whole::registers; ++r) block[r][l] = row.part[r] * vector.part[r];
        for (int r = 1; r <= extra; ++r) block[0][l] += block[r][l];
    }
    for (int r = Whole::registers - 1; r >= 0; --r) {  // the last one overlaps the one before
        if (r > 0 && r <= extra) continue;
        transpose(block[r]);
        for (int l = 0; l < std::min(lanes, terms); ++l) product[Whole::first(r) - (r ? extra * lanes : 0) + l] = block[r][l];
    }
    return sumOf<T, order, terms - extra * lanes, hasAdded>(
        [&](int j) __attribute__((always_inline)) { return product[j]; }, b);
}

// Elements i to i + n - 1 of a vector, whose elements are adjacent or not.
template <class T, int n, bool apart, class V> [[gnu::always_inline]] inline InRegisters<T, n> read(const V& vector, int i) {
    if constexpr (apart) return InRegisters<T, n>::gather([&](int l) { return vector.at(0, i + l); });
    else return InRegisters<T, n>::load(vector.at(0, 0) + i);
}
template <bool apart, class T, int n, class V>
[[gnu::always_inline]] inline void write(const V& vector, int i, const InRegisters<T, n>& part) {
    if constexpr (apart) part.scatter([&](int l) { return vector.at(0, i + l); });
    else part.store(vector.at(0, 0) + i);
}
// Element j in all lanes.
template <class T, int n> [[gnu::always_inline]] inline auto spread(const InRegisters<T, n>& vector, int j) {
    using Lane = std::conditional_t<sizeof(T) == 4, int, long>;
    const int r = j / fullLanes<T>;
    return __builtin_shuffle(vector.part[r], Vector<Lane, fullLanes<T>>{} + (j - vector.first(r)));
}
// Calls use(i, size) for blocks of results from i on: as many as a register has lanes, and those left over.
template <int lanes, class Use> [[gnu::always_inline]] inline void inBlocks(int i, int end, const Use& use) {
    for (; i + lanes <= end; i += lanes) use(i, Constant<lanes>{});
    withConstant<1, lanes - 1>(
        end - i, [&](auto size) __attribute__((always_inline)) { use(i, size); });
}

// As many results at a time as a register has lanes. The elements of A are adjacent in its rows or in its columns, those of the vectors if
// they are not `apart`.
template <class T, Made made, Adjacent adjacent, bool apart, class Matrices, class Source, class Result>
[[gnu::noinline, gnu::flatten]] void multiplyInLanes(const Matrices& as, const Source& xs, const Source& bs, const Result& ds, int count,
                                                     const VectorShape& shape) {
    constexpr int lanes = fullLanes<T>, terms = made.terms;
    const Matrices a = as;  // copies stay in registers
    const Source x = xs, b = bs;
    const Result d = asArray(ds);
    const int results = resultsOf<made>(shape), usual = usualOf<made>(shape);
    for (int k = 0; k < count; ++k) {
        const auto matrix = a.member(k);
        const auto from = x.member(k), added = b.member(k);
        const auto to = d.member(k);
        InRegisters<T, terms> vector;
        Vector<T, lanes> factor[terms];  // each element of the vector in all lanes
        if constexpr (!apart) vector = read<T, terms, apart>(from, 0);
        if constexpr (adjacent == Adjacent::columns)
            for (int j = 0; j < terms; ++j) factor[j] = apart ? filled(load(from.at(0, j))) : spread(vector, j);

        const auto multiplyBlock = [&]<RowAdditions order, int size>(int i) __attribute__((always_inline)) {
            InRegisters<T, size> total{};
            if constexpr (made.hasAdded) total = read<T, size, apart>(added, i);
            if constexpr (adjacent == Adjacent::rows) {
                const auto rowAt = [&](int l) { return matrix.at(i + l, 0); };
                const auto vectorOf = [&](int) { return vector; };
                total.part[0] = sumsOfRows<T, order, terms, size, made.hasAdded>(rowAt, vectorOf, total.part[0]);
            } else {
                const auto term = [&](int j) __attribute__((always_inline)) {
                    return factor[j] * InRegisters<T, size>::load(matrix.at(0, j) + i).part[0];
                };
                total.part[0] = sumOf<T, order, terms, made.hasAdded>(term, total.part[0]);
            }
            write<apart>(to, i, total);
        };
        const auto multiplyIn = [&]<RowAdditions order>(int begin, int end) __attribute__((always_inline)) {
            inBlocks<lanes>(
                begin, end, [&](int i, auto size) __attribute__((always_inline)) { multiplyBlock.template operator()<order, size>(i); });
        };
        multiplyIn.template operator()<made.orders.usual>(0, usual);
        if constexpr (made.orders.differ()) multiplyIn.template operator()<made.orders.last>(usual, results);
    }
}

}  // namespace vmkm::product
