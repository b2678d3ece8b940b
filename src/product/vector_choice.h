#pragma once
#include "product/vector_gapless.h"
#include "product/vector_large.h"
#include "product/vector_registers.h"
#include "product/vector_rows.h"

// Which kernel makes the products d = A x + b of a call.
namespace vmkm::product {

// Kernels are made for so many terms, and for common shapes of at most as many results. Longer rows are for vector_large.h, and so are some
// of more than seven terms: see mostOneByOne.
inline constexpr int mostVectorTerms = 12;

// Matrices that many callers have, by terms and results. A kernel that knows the number of results takes 0.65 to 1 of the time of one that
// does not. Where elements lie apart, or members have pointers, only the first `mostCommon` shapes have one: all would take 350 KB more. Of
// adjacent elements, single products and few vectors with one matrix have one only for the squares among those. Add a shape at the end; or,
// for every layout, among the first ones, and raise `mostCommon`.
inline constexpr SmallShape commonShapes[] = {{2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {4, 3}, {3, 4}, {6, 3},
                                              {3, 6}, {3, 2}, {2, 3}, {9, 3}, {3, 9}, {7, 7}, {8, 8}, {12, 12}};
inline constexpr int mostCommon = 9;
constexpr int placeOfShape(int terms, int results) {
    const auto isIt = [=](SmallShape s) { return s.terms == terms && s.results == results; };
    return std::ranges::find_if(commonShapes, isIt) - commonShapes;
}
// Functions that add along rows have no kernel here for last rows of `lastStep` terms or more: with them, such a shape would not be fast.
static_assert(std::ranges::all_of(commonShapes, [](SmallShape s) {
    const bool areAlike = usualRows(StepRule::alongRows, s.results, Place::first) == s.results;
    return s.terms <= mostVectorTerms && s.results <= mostVectorTerms && (s.terms < lastStep || areAlike);
}));
// Squares with their own additions need their own kernels everywhere.
static_assert(std::max({placeOfShape(3, 3), placeOfShape(4, 4), placeOfShape(5, 5), placeOfShape(6, 6)}) < mostCommon);

// `x` stands for the b that is not there.
template <CallAdditions additions, VectorCall call, class Source, class Result> struct VectorProducts {
    const Source &a, &x, &b;
    const Result& d;
    const int terms, results;

    void multiply(int count) const {
        // The last member of an odd number may have other rows with their own additions.
        const Rows rows = rowsAt(Place::first), ofLast = rowsAt(Place::last);
        const int alike = rows.usual == ofLast.usual ? count : count - count % 2;
        if (alike == 0) return oneByOne(count, ofLast);
        const int done = multiplyAlike(alike, rows);
        if (done < alike) multiplyFrom(done, alike - done, rows);
        if (alike < count) multiplyFrom(alike, count - alike, ofLast);
    }

private:
    using T = typename Result::Element;
    using Kernel = int(const Source& a, const Source& x, const Source& b, const Result& d, int count, Rows rows);
    static constexpr int lanes = fullLanes<T>;
    static constexpr std::ptrdiff_t size = sizeof(T);

    static constexpr bool hasKernels = call.matrices ? !call.apart : call.vectors;  // that fill registers
    static constexpr int fewestMembers = call.matrices ? 1 : 8;                     // for which it pays to read first what they share
    static constexpr bool hasAllShapes = !call.apart && isStandard<Source>;
    static constexpr int common = hasAllShapes ? std::size(commonShapes) : mostCommon;
    // Terms of the kernels that fill no registers. Longer sums in steps, like those of last rows, are left to vector_large.h.
    static constexpr int mostOneByOne = additions.others == StepRule::inTurn ? mostVectorTerms : lastStep - 1;
    static_assert(mostOneByOne >= 6);  // squares up to that order work in place, but not in vector_large.h

    Rows rowsAt(Place place) const { return {results, additions.usualCount(terms, results, place)}; }

    // Returns how many members it has done: all, but for a few that are left of groups.
    int multiplyAlike(int count, Rows rows) const {
        if constexpr (hasKernels)
            if (count >= fewestMembers)
                if (const int done = fillRegisters(count, rows)) return done;
        oneByOne(count, rows);
        return count;
    }
    // So many members behind the first ones: those are an even number, so that each stays in its place of a pair.
    void multiplyFrom(int first, int count, Rows rows) const {
        const Source nextA = a.from(first), nextX = x.from(first), nextB = b.from(first);
        const Result nextD = d.from(first);
        VectorProducts{nextA, nextX, nextB, nextD, terms, results}.oneByOne(count, rows);
    }

    // Returns how many members it has done: none if there is no kernel, or if they are too few for it.
    int fillRegisters(int count, Rows rows) const {
        if (terms > mostVectorTerms || (terms > mostOneByOne && rows.usual < results)) return 0;
        if constexpr (hasAllShapes)
            if (Kernel* const kernel = gaplessKernel(); kernel && areGapless())
                if (const int done = kernel(a, x, b, d, count, rows)) return done;
        // Kernels may read short rows together with the next one, so there must be no gap.
        if constexpr (call.matrices)
            if ((call.transposed ? results : terms) < 4 && !haveGaplessRows()) return 0;
        Kernel* kernel = commonKernel();
        if constexpr (hasAllShapes)
            if (!kernel && results <= mostResults) kernel = kernelOfAnyShape();
        return kernel ? kernel(a, x, b, d, count, rows) : 0;
    }
    void oneByOne(int count, Rows rows) const {
        constexpr Adjacent inA = call.transposed ? Adjacent::columns : Adjacent::rows;
        if (terms > mostOneByOne)
            multiplyLongRows<additions.others, call.hasAdded, call.apart ? Adjacent::none : inA>(a, x, b, d, count, terms, results);
        else kernelOfRows()(a, x, b, d, count, rows);
    }

    bool haveGaplessRows() const { return call.transposed ? a.elemStride == results * size : a.rowStride == terms * size; }
    // Whether the members of each array follow each other without gaps.
    bool areGapless() const {
        return (!call.matrices || (a.objStride == terms * results * size && haveGaplessRows())) &&
               (!call.vectors || x.objStride == terms * size) && (!call.addedVectors || b.objStride == results * size) &&
               d.objStride == results * size;
    }

    // ---- The kernels that fill registers, or null ----

    // What they need to know of the call. Functions that differ in something else share them: a single b is an array whose members are all
    // the same.
    static constexpr VectorCall shared{.transposed = call.matrices && call.transposed,
                                       .matrices = call.matrices,
                                       .vectors = call.vectors,
                                       .addedVectors = call.hasAdded,
                                       .hasAdded = call.hasAdded,
                                       .apart = call.apart};

    // The place in commonShapes, or behind them.
    int shape() const {
        static constexpr auto places = tableOf<mostVectorTerms * mostVectorTerms>(
            [](auto i) -> char { return placeOfShape(i / mostVectorTerms + 1, i % mostVectorTerms + 1); });
        return results <= mostVectorTerms ? places[(terms - 1) * mostVectorTerms + results - 1] : std::size(commonShapes);
    }
    Kernel* commonKernel() const {
        static constexpr auto kernels = tableOf<common>([](auto i) -> Kernel* {
            constexpr int terms = commonShapes[i].terms, results = commonShapes[i].results;
            return multiplyInRegisters<additions.template ofRows<T>(terms, results), terms, results, shared>;
        });
        return shape() < common ? kernels[shape()] : nullptr;
    }
    // Null, too, where members alone are as fast.
    Kernel* gaplessKernel() const {
        static constexpr auto kernels = tableOf<common>([](auto i) -> Kernel* {
            constexpr SmallShape shape = commonShapes[i];
            constexpr RowAdditions all = additions.template ofRows<T>(shape.terms, shape.results);
            if constexpr (all.differ || shape.template membersTogether<T>() == 1) return nullptr;
            else if constexpr (isAlongRows(call, shape.terms)) return multiplyGaplessRows<all, shape, call, T>;
            else if constexpr (shape.terms < 4) return multiplyGapless<all, shape, call, T>;
            else return nullptr;
        });
        return shape() < common ? kernels[shape()] : nullptr;
    }
    // It knows the number of results if they do not fill a register.
    Kernel* kernelOfAnyShape() const {
        static constexpr auto kernels = tableOf<mostVectorTerms * lanes>([](auto i) -> Kernel* {
            constexpr int terms = i / lanes + 1, known = i % lanes;
            return multiplyInRegisters<additions.template ofRows<T>(terms, known), terms, known, shared>;
        });
        return kernels[(terms - 1) * lanes + (results < lanes ? results : 0)];
    }

    // ---- The others, for up to mostOneByOne terms ----

    Kernel* kernelOfRows() const {
        static constexpr auto ofCommonShapes = tableOf<mostCommon>([](auto i) -> Kernel* {
            constexpr int terms = commonShapes[i].terms, results = commonShapes[i].results;
            // Which rows differ depends on the member, but in squares.
            constexpr int fixedRows = additions.areSquares(terms, results) ? results : 0;
            // Of adjacent elements, only few members come here, or those of short rows with gaps.
            constexpr int known = terms == results || call.apart ? results : 0;
            return multiplyOneByOne<additions.template ofRows<T>(terms, fixedRows), terms, known, call.hasAdded>;
        });
        static constexpr auto ofAnyShape = tableOf<mostOneByOne>(
            [](auto i) -> Kernel* { return multiplyOneByOne<additions.template ofRows<T>(i + 1, 0), i + 1, 0, call.hasAdded>; });
        return shape() < mostCommon ? ofCommonShapes[shape()] : ofAnyShape[terms - 1];
    }
};

}  // namespace vmkm::product
