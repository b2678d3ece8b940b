#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/vector_rows.h"

// Products d = A x + b of known shapes: as many results at a time as a register has lanes, those of several members where these follow each
// other without gaps.
namespace vmkm::product {

// What a kernel takes at a time: `members`, whose results are counted through. Where elements are apart, A is a single matrix.
struct Block : VectorCall {
    int terms, results, members;

    constexpr int all() const { return members * results; }
    // The place of element j of a result's row, and of its vector.
    constexpr int inMatrices(int result, int j) const {
        const int k = result / results, i = result % results;
        return k * terms * results + (transposed ? j * results + i : i * terms + j);
    }
    constexpr int inVectors(int result, int j) const { return vectors ? result / results * terms + j : j; }
};

// The result in a lane of register r. Lanes too many hold the last one, too.
template <class T, Block block> constexpr int resultIn(int r, int lane) {
    const int first = block.apart ? r * fullLanes<T> : InRegisters<T, block.all()>::first(r);
    return std::min(first + lane, block.all() - 1);
}
// The same, but for results that an earlier register holds: they may be anything, and are the first one after them.
template <class T, Block block> constexpr int newResultIn(int r, int lane) {
    return std::max(resultIn<T, block>(r, lane), std::min(r * fullLanes<T>, block.all() - 1));
}

// A register with the elements `at` these places of n that begin at p. Single loads are the last resort.
template <auto at, int n, class T> auto elementsAt(const T* p) {
    constexpr int lanes = fullLanes<T>, first = std::ranges::min(at), last = std::ranges::max(at);
    using Value = Lanes<T, lanes>;
    constexpr bool inOne = last - first < lanes;
    constexpr TwoRegisters<lanes> nearest{std::min(first, n - lanes), std::max(last + 1 - lanes, 0)};
    constexpr TwoRegisters<lanes> shared{first / lanes * lanes, last / lanes * lanes};  // other places need them, too
    constexpr bool isShared = lanes == 4 && shared.high + lanes <= n && shared.hold(at) && (shared.low == shared.high || !inOne);
    constexpr TwoRegisters<lanes> from = isShared ? shared : nearest;
    return [&]<int... l>(std::integer_sequence<int, l...>) {
        if constexpr (inOne || (lanes == 4 && from.hold(at)))
            return __builtin_shufflevector(loadWhole<Value>(p + from.low), loadWhole<Value>(p + from.high), from.lane(at[l])...);
        else return Value{load(p + at[l])...};
    }
    (std::make_integer_sequence<int, lanes>{});
}

// The products of rows and their vectors, each row in a lane. They are multiplied as they lie; then rows and lanes are exchanged.
template <class T, int terms, class RowAt, class VectorAt>
void multiplyRows(Lanes<T, fullLanes<T>> (&product)[terms], const RowAt& rowAt, const VectorAt& vectorAt) {
    using Row = InRegisters<T, terms>;
    typename Row::Register block[Row::registers][Row::lanes];
    for (int l = 0; l < Row::lanes; ++l) {
        const Row row = Row::load(rowAt(l)), vector = Row::load(vectorAt(l));
        for (int r = 0; r < Row::registers; ++r) block[r][l] = row.part[r] * vector.part[r];
    }
    for (int r = 0; r < Row::registers; ++r) {
        transpose(block[r]);
        for (int l = 0; l < Row::lanes; ++l) product[Row::first(r) + l] = block[r][l];
    }
}

// The columns of a single matrix: for each register, the elements of the rows that its results belong to. Not inlined, so that not every
// kernel holds the code; by value, so that GCC knows that no result overwrites them.
constexpr int mostInColumns = 36;  // registers
template <class T> using Columns = std::array<Lanes<T, fullLanes<T>>, mostInColumns>;
template <class T, class M> [[gnu::noinline]] Columns<T> columnsOf(const M& matrix, const int* rows, int registers, int terms) {
    Columns<T> columns;
    for (int r = 0; r < registers; ++r, rows += fullLanes<T>)
        for (int j = 0; j < terms; ++j)
            columns[r * terms + j] = InRegisters<T, fullLanes<T>>::gather([&](int l) { return matrix.at(rows[l], j); }).part[0];
    return columns;
}

// What is multiplied for the results of a block. What its members share is read once.
template <class T, Block block> struct Factors {
    static constexpr int lanes = fullLanes<T>, terms = block.terms, registers = InRegisters<T, block.all()>::registers;
    static constexpr bool alongRows = block.matrices && !block.transposed && terms >= lanes;
    // Whether elements of vectors are picked from whole registers. One double is as quick to read into all lanes.
    static constexpr bool picks = block.vectors && !block.apart && (block.members > 1 || (lanes == 4 && terms >= lanes));
    static_assert(block.matrices || registers * terms <= mostInColumns);
    using Value = Lanes<T, lanes>;
    Columns<T> columns;   // of a single matrix
    Value vector[terms];  // of a single vector, or of a single member: each element in all lanes

    template <class M> void readMatrix(const M& matrix) {
        static constexpr auto rows =
            tableOf<registers * lanes>([](int i) { return resultIn<T, block>(i / lanes, i % lanes) % block.results; });
        columns = columnsOf<T>(matrix, rows.data(), registers, terms);
    }
    template <class V> void readVector(const V& from) {
        for (int j = 0; j < terms; ++j) vector[j] = filled(load(from.at(0, j)));
    }

    // The products for register r. The matrices and vectors of the block begin at a and x.
    template <int r> void multiply(Value (&product)[terms], const T* a, const T* x) const {
        if constexpr (alongRows) multiplyRows<T>(product, rowAt<r>(a), vectorAt<r>(x));
        else forEachConstant<terms>([&](auto j) { product[j] = ofMatrices<r, j>(a) * ofVectors<r, j>(x); });
    }
    // Their sums in whole steps of a register, which need fewer exchanges of rows and lanes.
    template <int r> Value sumsInSteps(const T* a, const T* x) const {
        using Row = InRegisters<T, terms>;
        Value partial[lanes];
        for (int l = 0; l < lanes; ++l) {
            const Row row = Row::load(rowAt<r>(a)(l)), vector = Row::load(vectorAt<r>(x)(l));
            partial[l] = row.part[0] * vector.part[0];
            for (int i = 1; i < Row::registers; ++i) partial[l] += row.part[i] * vector.part[i];
        }
        transpose(partial);
        partial[0] += Value{};  // sums begin with +0
        return sum<additionsOfPartials<T, lanes>()>(partial);
    }

private:
    template <int r> static auto rowAt(const T* a) {
        return [a](int l) { return a + block.inMatrices(newResultIn<T, block>(r, l), 0); };
    }
    template <int r> static auto vectorAt(const T* x) {
        return [x](int l) { return x + block.inVectors(newResultIn<T, block>(r, l), 0); };
    }
    template <int r, int j> Value ofMatrices(const T* a) const {
        constexpr auto at = tableOf<lanes>([](int l) { return block.inMatrices(resultIn<T, block>(r, l), j); });
        if constexpr (block.matrices) return elementsAt<at, terms * block.all()>(a);
        else return columns[r * terms + j];
    }
    template <int r, int j> Value ofVectors(const T* x) const {
        constexpr auto at = tableOf<lanes>([](int l) { return block.inVectors(resultIn<T, block>(r, l), j); });
        if constexpr (picks) return elementsAt<at, terms * block.members>(x);
        else return vector[j];
    }
};

// The sums of the products for register r, and of b if there is one. Last rows may add up in their own way.
template <class T, RowAdditions additions, Block block, int r, class Value>
Value sumsFor(const Value (&product)[block.terms], const Value& b) {
    const auto term = [&](int j) { return product[j]; };
    const Value usual = sumOf<T, additions, /*isLast=*/false, block.terms, block.hasAdded>(term, b);
    if constexpr (!additions.differ) return usual;
    constexpr auto isLast = [](int l) { return newResultIn<T, block>(r, l) % block.results == block.results - 1; };
    const Value last = sumOf<T, additions, /*isLast=*/true, block.terms, block.hasAdded>(term, b);
    return [&]<int... l>(std::integer_sequence<int, l...>) {
        return __builtin_shufflevector(usual, last, (isLast(l) ? sizeof...(l) + l : l)...);
    }
    (std::make_integer_sequence<int, fullLanes<T>>{});
}

// The elements of b for the results of the block that begins with member k. A single b is repeated: the block fills whole registers then.
template <Block block, class Results, class Source> Results readAdded(const Source& b, int k) {
    if constexpr (block.apart) return Results::gather([&](int i) { return b.member(k).at(0, i); });
    else if constexpr (block.members == 1 || block.addedVectors) return Results::load(b.member(k).at(0, 0));
    else return Results::gather([&](int i) { return b.member(0).at(0, i % block.results); });
}

// Returns how many members it has done: whole blocks.
template <RowAdditions additions, Block block, class Source, class Result>
int multiplyBlocks(const Source& as, const Source& xs, const Source& bs, const Result& ds, int count, Rows) {
    using T = typename Result::Element;
    using Results = InRegisters<T, block.all()>;
    const Source a = as, x = xs, b = bs;  // copies, which no result can overwrite
    const Result d = asArray(ds);
    Factors<T, block> factors;
    if constexpr (!block.matrices) factors.readMatrix(a.member(0));
    if constexpr (!block.vectors) factors.readVector(x.member(0));

    Results added{};
    if constexpr (block.hasAdded && !block.addedVectors) added = readAdded<block, Results>(b, 0);

    constexpr int lanes = fullLanes<T>;
    constexpr bool inSteps =
        factors.alongRows && !block.hasAdded && !additions.differ && additions.step == lanes && block.terms % lanes == 0;
    constexpr int atOnce = block.terms * block.results <= 4 ? 2 : 1;  // blocks: the loop itself takes half of the time of a tiny one
    int k = 0;
    while (k + atOnce * block.members <= count)
        for (int n = 0; n < atOnce; ++n, k += block.members) {
            if constexpr (block.vectors && !factors.picks) factors.readVector(x.member(k));
            Results total;
            forEachConstant<Results::registers>([&](auto r) {
                const T *const matrix = a.member(k).at(0, 0), *const vector = x.member(k).at(0, 0);
                if constexpr (inSteps) total.part[r] = factors.template sumsInSteps<r>(matrix, vector);
                else {
                    typename Results::Register product[block.terms];
                    factors.template multiply<r>(product, matrix, vector);
                    // Not all at once, which takes too many registers. No result is written yet.
                    if constexpr (block.addedVectors) added.part[r] = readAdded<block, Results>(b, k).part[r];
                    total.part[r] = sumsFor<T, additions, block, r>(product, added.part[r]);
                }
            });
            if constexpr (block.apart) total.scatter([&](int i) { return d.member(k).at(0, i); });
            else total.store(d.member(k).at(0, 0));
        }
    return k;
}

}  // namespace vmkm::product
