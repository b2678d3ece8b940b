#pragma once
#include <numeric>

#include "product/vector_by_columns.h"
#include "product/vector_by_rows.h"

// Products d = A x + b of members that follow each other without gaps. Alone, each would leave lanes empty; the results of a few, counted
// through, fill whole registers. That takes 0.5 to 0.9 of the time.
//
// The kernels return how many members they have done: fewer than `membersTogether` are left.
namespace vmkm::product {

struct SmallShape {
    int terms, results;
    friend bool operator==(SmallShape, SmallShape) = default;

    // The fewest members whose results fill registers. Of the smallest matrices four: two are done so soon that the loop shows, and their
    // vectors might not fill a register.
    template <class T> constexpr int membersTogether() const {
        return terms == 1 || terms * results == 4 ? 4 : fullLanes<T> / std::gcd(fullLanes<T>, results);
    }

    // Of results `first` to first + n - 1: where element j of their rows lies in matrices of adjacent columns, and of their vectors.
    template <int n> constexpr std::array<int, n> placesInColumns(int first, int j) const {
        std::array<int, n> places{};
        for (int l = 0; l < n; ++l) places[l] = ((first + l) / results * terms + j) * results + (first + l) % results;
        return places;
    }
    template <int n> constexpr std::array<int, n> placesInVectors(int first, int j) const {
        std::array<int, n> places{};
        for (int l = 0; l < n; ++l) places[l] = (first + l) / results * terms + j;
        return places;
    }
};

// A register with the elements at these ascending places, of n that begin at p: two reads hold them.
template <auto places, int n, class T> Lanes<T, fullLanes<T>> elementsAt(const T* p) {
    constexpr int lanes = fullLanes<T>;
    if constexpr (lanes == 2) {
        Lanes<T, lanes> both{load(p + places[0]), load(p + places[1])};
        // GCC would join two that lie apart only where they are used: products of 2x2 doubles take up to 1.3 times as long.
        if constexpr (places[1] != places[0] + 1) asm("" : "+x"(both));
        return both;
    } else {
        static_assert(n >= lanes, "a register would reach beyond the elements");
        constexpr TwoRegisters<lanes> from{std::min(places.front(), n - lanes), std::max(places.back() + 1 - lanes, 0)};
        static_assert(from.hold(places));
        constexpr int a = from.lane(places[0]), b = from.lane(places[1]), c = from.lane(places[2]), d = from.lane(places[3]);
        return __builtin_shufflevector(loadRegister<Lanes<T, lanes>>(p + from.low), loadRegister<Lanes<T, lanes>>(p + from.high), a, b, c,
                                       d);
    }
}

// Few terms, however A is stored.
template <ShapeAdditions additions, SmallShape shape, VectorCall call, class T>
int multiplyGapless(const StandardView<const T>& as, const StandardView<const T>& xs, const StandardView<const T>& bs,
                    const StandardView<T>& ds, int count, Rows) {
    constexpr int lanes = fullLanes<T>, terms = shape.terms, results = shape.results;
    constexpr int members = shape.template membersTogether<T>(), all = members * results;
    using Results = InRegisters<T, all>;
    using Value = typename Results::Register;
    const auto a = as, x = xs, b = bs;  // copied views, which no result can overwrite
    const auto d = ds;
    Results columns[terms], added{};  // of what is single, repeated for each member
    Value vector[terms];
    if constexpr (!call.matrices)
        for (int j = 0; j < terms; ++j) columns[j] = Results::loadApart([&](int i) { return a.member(0).at(i % results, j); });
    if constexpr (!call.vectors) readSpread<false, terms, T>(vector, x.member(0));
    if constexpr (call.added == Added::vector) added = Results::loadApart([&](int i) { return b.member(0).at(0, i % results); });

    std::ptrdiff_t k = 0;
    for (; k + members <= count; k += members) {
        const T *const matrices = a.member(k).base, *const vectors = x.member(k).base;
        if constexpr (call.added == Added::vectors) added = Results::load(b.member(k).base);
        Results total;
        forEachConstant<Results::registers>([&](auto r) {
            Value product[terms];
            forEachConstant<terms>([&](auto j) {
                constexpr auto inMatrices = shape.placesInColumns<lanes>(r * lanes, j);
                constexpr auto inVectors = shape.placesInVectors<lanes>(r * lanes, j);
                Value ofMatrices = columns[j].part[r], ofVectors = vector[j];
                if constexpr (call.matrices && call.lines == Lines::columns) ofMatrices = elementsAt<inMatrices, terms * all>(matrices);
                if constexpr (call.matrices && call.lines == Lines::rows) ofMatrices = columnOf<terms>(matrices + r * lanes * terms, j);
                if constexpr (call.vectors) ofVectors = elementsAt<inVectors, terms * members>(vectors);
                product[j] = ofMatrices * ofVectors;
            });
            const auto term = [&](int j) { return product[j]; };
            total.part[r] = sumOf<T, additions, /*isLast=*/false, terms, call.hasAdded()>(term, added.part[r]);
        });
        total.store(d.member(k).base);
    }
    return k;
}

// Arrays of matrices whose rows are multiplied as they lie.
template <ShapeAdditions additions, SmallShape shape, VectorCall call, class T>
int multiplyGaplessRows(const StandardView<const T>& as, const StandardView<const T>& xs, const StandardView<const T>&,
                        const StandardView<T>& ds, int count, Rows) {
    static_assert(!call.hasAdded());
    constexpr int lanes = fullLanes<T>, terms = shape.terms, results = shape.results;
    constexpr int members = shape.template membersTogether<T>(), all = members * results;
    using Row = InRegisters<T, terms>;
    const auto a = as, x = xs;
    const auto d = ds;
    Row vectors[members] = {Row::load(x.base)};  // the single one, or those of the members
    std::ptrdiff_t k = 0;
    for (; k + members <= count; k += members) {
        const T* const matrices = a.member(k).base;
        if constexpr (call.vectors)
            for (int m = 0; m < members; ++m) vectors[m] = Row::load(x.member(k).base + m * terms);
        InRegisters<T, all> total;
        forEachConstant<total.registers>([&](auto r) {
            const auto vectorOf = [&](int l) -> const Row& { return vectors[call.vectors ? (r * lanes + l) / results : 0]; };
            const auto rowAt = [&](int l) { return matrices + (r * lanes + l) * terms; };
            total.part[r] = sumsOfRows<T, additions, terms>(vectorOf, rowAt);
        });
        total.store(d.member(k).base);
    }
    return k;
}

}  // namespace vmkm::product
