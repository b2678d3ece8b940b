#pragma once
#include "product/vector_gapless.h"
#include "product/vector_large.h"
#include "product/vector_planes.h"
#include "product/vector_registers.h"
#include "product/vector_rows.h"

// Which kernel makes the products d = A x + b of a call.
namespace vmkm::product {

// Kernels are made for so many terms, and for common shapes of at most as many results. Longer rows are for vector_large.h, and so are some
// of more than seven terms: see mostOneByOne. Few callers have long ones that lie column by column.
inline constexpr int mostVectorTerms = 12, mostRareTerms = 9;

// Matrices that many callers have, by terms and results. A kernel that knows the number of results takes 0.65 to 1 of the time of one that
// does not. Where elements lie apart, members have pointers, or matrices lie column by column, only the first `mostCommon` shapes have one:
// all would take hundreds of KB more. Of adjacent elements, single products and few vectors with one matrix have one only for the squares
// among those. Add a shape at the end; or, for every layout, among the first ones, and raise `mostCommon`. A matrix of five rows and three
// columns is {3, 5}.
inline constexpr SmallShape commonShapes[] = {{2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {4, 3},   {3, 4}, {6, 3}, {3, 6}, {3, 2},
                                              {2, 3}, {9, 3}, {3, 9}, {7, 7}, {8, 8}, {12, 12}, {4, 2}, {6, 2}, {2, 4}, {2, 6}};
inline constexpr int mostCommon = 11;
static_assert(std::all_of(commonShapes, commonShapes + mostCommon, [](SmallShape s) { return s.terms <= mostRareTerms; }));
// Functions that add along rows have no kernel here for last rows of `lastStep` terms or more: with them, such a shape would not be fast.
static_assert(std::ranges::all_of(commonShapes, [](SmallShape s) {
    const bool areAlike = usualRows(StepRule::alongRows, s.results, Place::first) == s.results;
    return s.terms <= mostVectorTerms && s.results <= mostVectorTerms && (s.terms < lastStep || areAlike);
}));

// The fewest members for which it pays to read first what they share, and to find the planes that they lie in.
inline constexpr int fewestSharing = 8, fewestInPlanes = 32;

// The shapes that have kernels: the first `common` ones from above; then, for each number of terms, those of `few` results and less, and
// last the shape of any number of results, which is written 0.
template <int common, int few, int mostTerms> struct KernelShapes {
    static constexpr int count = common + mostTerms * (few + 1);

    static constexpr SmallShape at(int place) {
        if (place < common) return commonShapes[place];
        return {(place - common) / (few + 1) + 1, (place - common + 1) % (few + 1)};
    }
    static constexpr int placeOf(int terms, int results) {
        int place = 0;
        while (at(place).terms != terms || (at(place).results != results && at(place).results != 0)) ++place;
        return place;
    }
    // The same, from a table.
    static int find(int terms, int results) {
        static constexpr int most = mostVectorTerms + 1;  // as many results as that, or more, are any number
        static constexpr auto places = tableOf<mostTerms * most>([](auto i) -> char { return placeOf(i / most + 1, i % most + 1); });
        return places[(terms - 1) * most + std::min(results, most) - 1];
    }
};

// `x` stands for the b that is not there.
template <CallAdditions additions, VectorCall call, class Source, class Result> struct VectorProducts {
    const Source &a, &x, &b;
    const Result& d;
    const int terms, results;

    void multiply(int count) const {
        // The last member of an odd number may have other rows with their own additions.
        const Rows rows = rowsAt(Place::first), ofLast = rowsAt(Place::last);
        const int alike = rows.usual == ofLast.usual ? count : count - count % 2;
        const int done = alike > 0 ? fillRegisters(alike, rows) : 0;
        if (done < alike) oneByOne(done, alike - done, rows);
        if (alike < count) oneByOne(alike, count - alike, ofLast);
    }

private:
    using T = typename Result::Element;
    using Kernel = int(const Source& a, const Source& x, const Source& b, const Result& d, int count, Rows rows);
    static constexpr int lanes = fullLanes<T>;
    static constexpr std::ptrdiff_t size = sizeof(T);

    static constexpr bool hasRegisterKernels = call.matrices ? !call.apart() : call.vectors;
    static constexpr int fewestMembers = call.matrices ? 1 : fewestSharing;
    static constexpr bool hasAllShapes = hasRegisterKernels && !call.apart() && isStandard<Source>;
    static constexpr int common = hasAllShapes && !call.isRare ? std::size(commonShapes) : mostCommon;
    static constexpr int mostTerms = call.isRare ? mostRareTerms : mostVectorTerms;
    using Shapes = KernelShapes<common, hasAllShapes ? lanes - 1 : 0, mostTerms>;
    static_assert(Shapes::at(Shapes::placeOf(3, 3)).results == 3 && Shapes::at(Shapes::placeOf(4, 4)).results == 4 &&
                      Shapes::at(Shapes::placeOf(5, 5)).results == 5 && Shapes::at(Shapes::placeOf(6, 6)).results == 6,
                  "squares may have their own additions, so they need their own kernels");
    // Terms of the kernels that fill no registers. Longer sums in steps, like those of last rows, are left to vector_large.h.
    static constexpr int mostOneByOne = additions.others == StepRule::inTurn ? mostTerms : lastStep - 1;
    static_assert(mostOneByOne >= 6);  // squares up to that order work in place, but not in vector_large.h
    // Results of those kernels where columns are adjacent: vector_large.h reads longer ones a register at a time.
    static constexpr int mostInColumns = 16;

    Rows rowsAt(Place place) const { return {results, additions.usualCount(terms, results, place)}; }

    // Returns how many members it has done: none if there is no kernel, or if they are too few for it.
    int fillRegisters(int count, Rows rows) const {
        if constexpr (mayBeInPlanes)
            if (terms <= mostTerms && count >= fewestInPlanes && areInPlanes()) {
                static constexpr auto kernels = tableOf<Shapes::count>([](auto place) { return rowKernels<Shapes::at(place)>(); });
                return multiplyPlanes<mostTerms>(a, x, b, d, count, terms, rows, kernels[Shapes::find(terms, results)]);
            }
        if (!hasRegisterKernels || count < fewestMembers || terms > mostTerms) return 0;
        if (terms >= lastStep && rows.usual < results) return 0;
        const Kernels& kernels = ownKernels();
        if (kernels.gapless && areGapless())
            if (const int done = kernels.gapless(a, x, b, d, count, rows)) return done;
        const bool isReadable = !call.matrices || lineLength() >= 4 || haveGaplessLines();  // short lines are read with the next one
        return kernels.registers && isReadable && results <= mostResults ? kernels.registers(a, x, b, d, count, rows) : 0;
    }
    // So many members from `first` on, which is even, so that each stays in its place of a pair.
    void oneByOne(int first, int count, Rows rows) const {
        if (first == 0) return oneByOne(a, x, b, d, count, rows);
        oneByOne(a.from(first), x.from(first), b.from(first), d.from(first), count, rows);
    }
    void oneByOne(const Source& a, const Source& x, const Source& b, const Result& d, int count, Rows rows) const {
        const bool areLongColumns = call.lines == Lines::columns && results > mostInColumns;
        if (terms > mostOneByOne || areLongColumns)
            multiplyLongRows<additions.others, call.hasAdded, call.lines>(a, x, b, d, count, terms, results);
        else ownKernels().oneByOne(a, x, b, d, count, rows);
    }

    int lineLength() const { return call.lines == Lines::columns ? results : terms; }
    bool haveGaplessLines() const {
        if constexpr (call.apart()) return false;
        else return (call.lines == Lines::columns ? a.elemStride : a.rowStride) == lineLength() * size;
    }
    // Whether arrays are in planes.
    static constexpr bool mayBeInPlanes = call.apart() && (call.matrices || call.vectors) && requires { d.objStride; };
    bool areInPlanes() const {
        return isInPlanes(d) && (!call.matrices || isInPlanes(a)) && (!call.vectors || isInPlanes(x)) &&
               (!call.addedVectors || isInPlanes(b));
    }
    // Whether the members of each array follow each other without gaps.
    bool areGapless() const {
        if constexpr (!hasAllShapes) return false;
        else
            return (!call.matrices || (a.objStride == terms * results * size && haveGaplessLines())) &&
                   (!call.vectors || x.objStride == terms * size) && (!call.addedVectors || b.objStride == results * size) &&
                   d.objStride == results * size;
    }

    // ---- The kernels for a shape, or null ----

    struct Kernels {
        Kernel* gapless;    // for members that follow each other without gaps
        Kernel* registers;  // for others, whose results fill registers
        Kernel* oneByOne;
    };
    const Kernels& ownKernels() const {
        static constexpr auto kernels = tableOf<Shapes::count>([](auto place) {
            constexpr SmallShape shape = Shapes::at(place);
            Kernel* gapless = nullptr;
            if constexpr (hasAllShapes && place < common) gapless = gaplessKernel<shape>();
            return Kernels{gapless, registerKernel<shape>(), kernelOfRows<shape, (place < mostCommon)>()};
        });
        return kernels[Shapes::find(terms, results)];
    }

    // What they need to know of the call. Functions that differ in something else share them: a single matrix is read as if its elements
    // lay anywhere.
    static constexpr VectorCall known = [] {
        VectorCall known = call;
        known.isRare = false;
        if (!call.matrices && !call.apart()) known.lines = Lines::rows;
        return known;
    }();
    // A single b is an array whose members are all the same.
    static constexpr VectorCall knownArrays = [] {
        VectorCall arrays = known;
        arrays.addedVectors = call.hasAdded;
        return arrays;
    }();

    // Null, too, where members alone are as fast.
    template <SmallShape shape> static constexpr Kernel* gaplessKernel() {
        constexpr ShapeAdditions all = additions.template ofShape<T>(shape.terms, shape.results);
        if constexpr (all.differ || shape.template membersTogether<T>() == 1) return nullptr;
        else if constexpr (call.alongRows(shape.terms)) return multiplyGaplessRows<all, shape, known, T>;
        else if constexpr (shape.terms < 4) return multiplyGapless<all, shape, known, T>;
        else return nullptr;
    }
    template <SmallShape shape> static constexpr Kernel* registerKernel() {
        constexpr int terms = shape.terms, results = shape.results;
        if constexpr (!hasRegisterKernels || (!hasAllShapes && results == 0)) return nullptr;
        else return multiplyInRegisters<additions.template ofShape<T>(terms, results), terms, results, knownArrays>;
    }
    template <SmallShape shape> static constexpr RowKernels<T> rowKernels() {
        constexpr int terms = shape.terms, fixedRows = additions.areSquares(terms, shape.results) ? shape.results : 0;
        constexpr ShapeAdditions ofShape = additions.template ofShape<T>(terms, fixedRows);
        return {multiplyRow<ofShape, false, terms, call, T>, multiplyRow<ofShape, ofShape.differ, terms, call, T>, call.hasAdded};
    }
    template <SmallShape shape, bool isCommon> static constexpr Kernel* kernelOfRows() {
        constexpr int terms = shape.terms, results = shape.results;
        if constexpr (terms > mostOneByOne) return nullptr;
        else {
            // Of adjacent elements, only few members come here, or those of short rows with gaps.
            constexpr int known = isCommon && (terms == results || call.apart()) ? results : 0;
            // Which rows differ depends on the member, but in squares.
            constexpr int fixedRows = additions.areSquares(terms, results) ? results : 0;
            return multiplyOneByOne<additions.template ofShape<T>(terms, fixedRows), terms, known, call.hasAdded>;
        }
    }
};

}  // namespace vmkm::product
