#pragma once
#include "product/vector_by_columns.h"
#include "product/vector_by_rows.h"

// Products d = A x + b, one member after the other: registers full of results.
//
// x and b are read before d is written, which may lie on them.
namespace vmkm::product {

constexpr int mostResults = 32;  // that a kernel makes without knowing their number

// How the results of a member go into registers: `known` is their number, or 0 for any that fills one. The last register overlaps the one
// before: what both hold is computed and stored twice. A last row that has its own additions is in none.
template <class T, int known, bool differ> struct ResultRegisters {
    static constexpr int lanes = fullLanes<T>, knownUsual = known - (known && differ);
    static constexpr int size = known ? std::min(knownUsual, lanes) : lanes;  // results in a register
    static constexpr int most = ((known ? knownUsual : mostResults) + lanes - 1) / lanes;
    static_assert(size > 0, "if all rows are last ones, their additions are the usual ones");
    Rows rows;

    int usual() const { return known ? knownUsual : rows.usual; }
    int count() const { return known ? known : rows.count; }
    int last() const { return (usual() - 1) / lanes; }

    // Calls use(r, first) for each register r, whose results begin with `first`.
    template <class Use> void forEach(const Use& use) const {
        if constexpr (known) {
            forEachConstant<most>([&](auto r) { use(r, std::min(r * lanes, knownUsual - size)); });
        } else {
            for (int r = 0; r < last(); ++r) use(r, r * lanes);
            use(last(), rows.usual - size);
        }
    }
};

// Elements `first` to first + size - 1 of a vector.
template <int size, bool apart, class T, class M> Lanes<T, fullLanes<T>> readPart(const M& vector, int first) {
    using Part = InRegisters<T, size>;
    if constexpr (apart) return Part::loadApart([&](int l) { return vector.at(0, first + l); }).part[0];
    else return Part::load(vector.base + first).part[0];
}
// Those before `begin` may be left out.
template <int size, bool apart, class T, class M>
void writePart(const M& vector, int first, [[maybe_unused]] int begin, const Lanes<T, fullLanes<T>>& part) {
    if constexpr (apart)
        for (int l = begin - first; l < size; ++l) store(vector.at(0, first + l), T{part[l]});
    else InRegisters<T, size>{part}.store(vector.base + first);
}

template <ShapeAdditions additions, int terms, int known, VectorCall call, class Source, class Result>
int multiplyInRegisters(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows rows) {
    using T = typename Result::Element;
    using Registers = ResultRegisters<T, known, additions.differ>;
    using InMemory = std::conditional_t<call.lines == Lines::columns, AdjacentColumns<T, terms, Registers::size>, ShortRows<T, terms>>;
    using Columns = std::conditional_t<call.matrices, InMemory, KeptColumns<T, terms, Registers>>;
    using Factors =
        std::conditional_t<call.alongRows(terms), SumsAlongRows<T, additions, terms>, SumsOfColumns<T, additions, terms, call, Columns>>;
    constexpr int lanes = fullLanes<T>, size = Registers::size;
    constexpr bool apart = call.apart();
    // Copied views, which no result can overwrite.
    const Source a = as, x = asVectors(call.vectors ? knownArray(xs) : xs), b = asVectors(bs);
    const Result d = asVectors(knownArray(ds));
    const Registers registers{rows};

    Factors factors;
    if constexpr (!call.matrices) factors.columns.read(a.member(0), registers);
    if constexpr (!call.vectors) factors.setVector(x.member(0));
    repeat<known && known <= 4 ? 2 : 1>(count, [&](std::ptrdiff_t k) {
        if constexpr (call.matrices) factors.setMatrix(a.member(k));
        if constexpr (call.vectors) factors.setVector(x.member(k));
        const auto from = b.member(k);
        const auto to = d.member(k);
        if constexpr (additions.differ)
            if (const int i = registers.count() - 1; registers.usual() == i)
                store(to.at(0, i), factors.lastSum(i, call.hasAdded() ? load(from.at(0, i)) : T{}));
        Lanes<T, lanes> lastAdded{};
        if constexpr (call.hasAdded())
            lastAdded = readPart<size, apart, T>(from, registers.usual() - size);  // before results are written on it
        registers.forEach([&](int r, int first) {
            auto added = lastAdded;
            if constexpr (call.hasAdded())
                if (r < registers.last()) added = readPart<size, apart, T>(from, first);
            writePart<size, apart, T>(to, first, r * lanes, factors.template sums<size>(r, first, added));
        });
    });
    return count;
}

}  // namespace vmkm::product
