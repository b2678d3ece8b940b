#pragma once
#include "product/vector_gapless.h"
#include "product/vector_large.h"
#include "product/vector_registers.h"
#include "product/vector_rows.h"

// Which kernel makes the products d = A x + b of a call.
namespace vmkm::product {

// Matrices that many callers have, by width and height. A kernel that knows the number of results takes 0.75 to 1 of the time of one that
// does not. Where elements lie apart, or members have pointers, there are kernels for the first `mostCommon` shapes, and others go one by
// one, as do all arrays of matrices whose elements lie apart: all kernels would take 350 KB more.
inline constexpr Shape commonShapes[] = {{2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {4, 3}, {3, 4}, {6, 3},
                                         {3, 6}, {3, 2}, {2, 3}, {9, 3}, {3, 9}, {7, 7}, {8, 8}, {12, 12}};
inline constexpr int mostCommon = 9;

// `x` stands for the b that is not there.
template <CallAdditions additions, VectorCall call, class Source, class Result> struct VectorProducts {
    const Source &a, &x, &b;
    const Result& d;
    const int terms, results;

    void multiply(int count) const {
        // The last member of an odd number may have more rows with their own additions.
        const Rows rows = rowsAt(Place::first), ofLast = rowsAt(Place::last);
        const int alike = rows.usual == ofLast.usual ? count : count - count % 2;
        int done = 0;
        if constexpr (hasKernels)
            if (alike >= fewestMembers) done = multiplyMany(alike, rows);
        if (done < alike) multiplyFew({done, alike}, rows);
        if (alike < count) multiplyFew({alike, count}, ofLast);
    }

private:
    using T = typename Result::Element;
    using Kernel = int(const Source& a, const Source& x, const Source& b, const Result& d, int count, Rows rows);
    using OneByOne = void(const Source& a, const Source& x, const Source& b, const Result& d, Members, Rows rows);
    static constexpr int lanes = fullLanes<T>;
    static constexpr std::ptrdiff_t size = sizeof(T);

    static constexpr bool hasKernels = call.matrices ? !call.apart : call.vectors;  // for many members
    static constexpr int fewestMembers = call.matrices ? 3 : 8;  // for which it pays to choose, and to read first what they share
    static constexpr bool hasAllShapes = !call.apart && isStandard<Source>;
    static constexpr int common = hasAllShapes ? std::size(commonShapes) : mostCommon;
    static constexpr int mostTerms = 12;
    // With more than seven, last rows may go in steps of eight: see vector_large.h.
    static constexpr int mostOneByOne = additions.others == StepRule::inTurn ? mostTerms : 7;

    Rows rowsAt(Place place) const { return {results, additions.usual(terms, results, place)}; }

    // The first members. Returns how many it has done: none if there is no kernel, or if they are too few for it.
    int multiplyMany(int count, Rows rows) const {
        if (terms > mostTerms || (terms > mostOneByOne && rows.usual < results)) return 0;
        if constexpr (hasAllShapes)
            if (areGapless())
                if (const int done = multiplyTogether(count, rows)) return done;
        if constexpr (call.matrices)
            if ((call.transposed ? results : terms) < 4 && !haveGaplessRows()) return 0;
        Kernel* kernel = ofCommonShape();
        if constexpr (hasAllShapes) {
            if (!kernel && results < lanes) kernel = ofFewResults();
            if (!kernel && results <= mostResults) kernel = ofAnyShape();
        }
        return kernel ? kernel(a, x, b, d, count, rows) : 0;
    }
    // Members without gaps, where each alone would leave lanes empty.
    int multiplyTogether(int count, Rows rows) const {
        if (std::min(terms, results) >= 2 && std::max(terms, results) <= 3) return ofGapless()(a, x, b, d, count, rows);
        if constexpr (call.matrices && !call.transposed && !call.vectors) {
            // The rows of matrices that share a vector are those of one tall matrix. Of a multiple of eight, it has no last rows of its
            // own.
            const bool alike = rows.usual == results && !additions.areSquares(terms, results);
            const int members = std::min(count, (1 << 30) / results) / 8 * 8, all = members * results;
            if (!alike || results % lanes == 0 || members == 0) return 0;
            ofAnyShape()(a, x, b, d, 1, {all, all});
            return members;
        }
        return 0;
    }
    // One by one.
    void multiplyFew(Members members, Rows rows) const {
        constexpr Adjacent inA = call.transposed ? Adjacent::columns : Adjacent::rows;
        if (terms > mostOneByOne)
            multiplyLarge<additions.others, call.hasAdded, call.apart ? Adjacent::none : inA>(a, x, b, d, members, terms, results);
        else if (additions.areSquares(terms, results)) squareOneByOne()(a, x, b, d, members, rows);
        else oneByOne()(a, x, b, d, members, rows);
    }

    bool haveGaplessRows() const { return call.transposed ? a.elemStride == results * size : a.rowStride == terms * size; }
    // Whether the members of each array follow each other without gaps.
    bool areGapless() const {
        return (!call.matrices || (a.objStride == terms * results * size && haveGaplessRows())) &&
               (!call.vectors || x.objStride == terms * size) && (!call.addedVectors || b.objStride == results * size) &&
               d.objStride == results * size;
    }

    // ---- The kernels ----

    // What those in registers need to know of the call. Functions that differ in something else share them.
    static constexpr VectorCall shared{.transposed = call.matrices && call.transposed,
                                       .matrices = call.matrices,
                                       .vectors = call.vectors,
                                       .addedVectors = call.hasAdded,
                                       .hasAdded = call.hasAdded,
                                       .apart = call.apart};

    Kernel* ofGapless() const {
        static constexpr auto kernels = tableOf<4>([](auto i) -> Kernel* {
            constexpr SmallShape shape{i / 2 + 2, i % 2 + 2};
            return multiplyGapless<additions.template ofRows<T>(shape.terms, shape.results), shape, call, T>;
        });
        return kernels[(terms - 2) * 2 + results - 2];
    }
    // Null: there is none.
    Kernel* ofCommonShape() const {
        static constexpr auto kernels = tableOf<common>([](auto i) -> Kernel* {
            constexpr int terms = commonShapes[i].width, results = commonShapes[i].height;
            return multiplyInRegisters<additions.template ofRows<T>(terms, results), terms, results, shared>;
        });
        for (int i = 0; i < common; ++i)
            if (commonShapes[i].width == terms && commonShapes[i].height == results) return kernels[i];
        return nullptr;
    }
    Kernel* ofFewResults() const {
        static constexpr auto kernels = tableOf<mostTerms*(lanes - 1)>([](auto i) -> Kernel* {
            constexpr int terms = i / (lanes - 1) + 1, results = i % (lanes - 1) + 1;
            return multiplyInRegisters<additions.template ofRows<T>(terms, results), terms, results, shared>;
        });
        return kernels[(terms - 1) * (lanes - 1) + results - 1];
    }
    Kernel* ofAnyShape() const {
        static constexpr auto kernels = tableOf<mostTerms>([](auto i) -> Kernel* {
            constexpr int terms = i + 1;
            constexpr RowAdditions all = additions.template ofRows<T>(terms, 0);
            constexpr RowAdditions alike{all.step, false};
            return multiplyInRegisters<(terms > mostOneByOne ? alike : all), terms, 0, shared>;
        });
        return kernels[terms - 1];
    }
    OneByOne* oneByOne() const {
        static constexpr auto kernels = tableOf<mostOneByOne>(
            [](auto i) -> OneByOne* { return multiplyOneByOne<additions.template ofRows<T>(i + 1, 0), i + 1, 0, call.hasAdded>; });
        return kernels[terms - 1];
    }
    OneByOne* squareOneByOne() const {
        static constexpr auto kernels = tableOf<6>([](auto i) -> OneByOne* {
            constexpr int order = i + 1;
            if constexpr (!additions.areSquares(order, order)) return nullptr;
            else return multiplyOneByOne<additions.template ofRows<T>(order, order), order, order, call.hasAdded>;
        });
        return kernels[terms - 1];
    }
};

}  // namespace vmkm::product
