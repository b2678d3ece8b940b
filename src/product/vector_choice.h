#pragma once
#include "product/vector_gapless.h"
#include "product/vector_large.h"
#include "product/vector_registers.h"
#include "product/vector_rows.h"

// Which kernel makes the products d = A x + b of a call.
namespace vmkm::product {

// Matrices that many callers have, by width and height. Other shapes need nothing; for these, a kernel knows the number of results, which
// takes 0.75 to 1 of the time and some 40 KB. Where elements lie apart, or members have pointers, other shapes go one by one: more kernels
// would take 350 KB.
inline constexpr Shape commonShapes[] = {{2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {4, 3}, {3, 4}, {6, 3},
                                         {3, 6}, {3, 2}, {2, 3}, {9, 3}, {3, 9}, {7, 7}, {8, 8}, {12, 12}};

template <CallAdditions additions, VectorCall call, class Source, class Result> class VectorProducts {
    using T = typename Result::Element;
    using Kernel = int(const Source& a, const Source& x, const Source& b, const Result& d, int count, Rows rows);
    static constexpr int lanes = fullLanes<T>;
    static constexpr bool hasKernels = call.matrices ? !call.apart : call.vectors;  // for many members
    static constexpr int fewestMembers = call.matrices ? 3 : 8;  // for which it pays to choose, and to read first what they share
    static constexpr int mostTerms = 12;
    static constexpr int mostOneByOne = additions.others == AnyAdditions::inTurn ? mostTerms : 7;  // then last rows go in steps of eight
    static constexpr int common = call.apart ? 9 : std::size(commonShapes);  // the first ones, where elements are apart

public:
    static void multiply(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, int results) {
        // The last member of an odd number may have more rows with their own additions.
        const Rows rows{results, additions.usual(terms, results, Place::first)};
        const Rows ofLast{results, additions.usual(terms, results, Place::last)};
        const int alike = rows.usual == ofLast.usual ? count : count - count % 2;
        if (hasKernels && alike >= fewestMembers) multiplyMany(a, x, b, d, alike, terms, rows);
        else if (alike) multiplyFew(a, x, b, d, alike, terms, rows);
        if (alike < count) multiplyFew(a.from(alike), x.from(alike), b.from(alike), d.from(alike), 1, terms, ofLast);
    }

private:
    static void multiplyMany(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, Rows rows) {
        int done = 0;
        if constexpr (hasKernels) done = multiplyFirst(a, x, b, d, count, terms, rows);
        if (done < count) multiplyFew(a.from(done), x.from(done), b.from(done), d.from(done), count - done, terms, rows);
    }
    // Returns how many members it has done: none if there is no kernel, or if they are too few for it.
    static int multiplyFirst(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, Rows rows) {
        if (terms > mostTerms || (terms > mostOneByOne && rows.usual < rows.count)) return 0;
        if constexpr (!call.apart && isStandard<Source>)
            if (areGapless(a, x, b, d, terms, rows.count))
                if (const int done = multiplyTogether(a, x, b, d, count, terms, rows)) return done;
        const auto kernel = inRegisters(a, terms, rows.count);
        return kernel ? kernel(a, x, b, d, count, rows) : 0;
    }
    // Members without gaps, where each alone would leave lanes empty.
    static int multiplyTogether(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, Rows rows) {
        const int results = rows.count;
        if (std::min(terms, results) >= 2 && std::max(terms, results) <= 3) return gapless(terms, results)(a, x, b, d, count, rows);
        if constexpr (call.matrices && !call.transposed && !call.vectors) {
            // The rows of matrices that share a vector are those of one tall matrix. Of a multiple of eight, it has no last rows of its
            // own.
            const bool alike = rows.usual == results && !additions.areSquares(terms, results);
            const int members = std::min(count, (1 << 30) / results) / 8 * 8, all = members * results;
            if (!alike || results % lanes == 0 || members == 0) return 0;
            ofAnyShape(terms)(a, x, b, d, 1, {all, all});
            return members;
        }
        return 0;
    }
    static void multiplyFew(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, Rows rows) {
        constexpr Adjacent inA = call.transposed ? Adjacent::columns : Adjacent::rows;
        if (terms > mostOneByOne)
            multiplyLarge<additions.others, call.hasAdded, call.apart ? Adjacent::none : inA>(a, x, b, d, count, terms, rows.count);
        else if (additions.areSquares(terms, rows.count)) squareOneByOne(terms)(a, x, b, d, count, rows);
        else oneByOne(terms)(a, x, b, d, count, rows);
    }

    static bool haveGaplessRows(const Source& a, int terms, int results) {
        constexpr std::ptrdiff_t size = sizeof(T);
        return call.transposed ? a.elemStride == results * size : a.rowStride == terms * size;
    }
    // Whether the members of each array follow each other without gaps.
    static bool areGapless(const Source& a, const Source& x, const Source& b, const Result& d, int terms, int results) {
        constexpr std::ptrdiff_t size = sizeof(T);
        return (!call.matrices || (a.objStride == size * terms * results && haveGaplessRows(a, terms, results))) &&
               (!call.vectors || x.objStride == terms * size) && (!call.addedVectors || b.objStride == results * size) &&
               d.objStride == results * size;
    }

    // ---- The kernels ----

    // Null: there is none.
    static Kernel* inRegisters(const Source& a, int terms, int results) {
        if constexpr (call.matrices)
            if ((call.transposed ? results : terms) < 4 && !haveGaplessRows(a, terms, results)) return nullptr;
        for (int i = 0; i < common; ++i)
            if (commonShapes[i].width == terms && commonShapes[i].height == results) return ofCommonShape(i);
        if constexpr (call.apart || !isStandard<Source>) return nullptr;
        else if (results < lanes) return ofFewResults(terms, results);
        else if (results > mostResults || additions.areSquares(terms, results)) return nullptr;
        else return ofAnyShape(terms);
    }
    static Kernel* gapless(int terms, int results) {
        static constexpr auto kernels = tableOf<4>([](auto i) -> Kernel* {
            constexpr SmallShape shape{i / 2 + 2, i % 2 + 2};
            return multiplyGapless<additions.template of<T>(shape.terms, shape.results), shape, call, T>;
        });
        return kernels[(terms - 2) * 2 + results - 2];
    }
    static Kernel* ofCommonShape(int i) {
        static constexpr auto kernels = tableOf<common>([](auto i) -> Kernel* {
            constexpr int terms = commonShapes[i].width, results = commonShapes[i].height;
            return multiplyInRegisters<additions.template of<T>(terms, results), terms, results, call>;
        });
        return kernels[i];
    }
    static Kernel* ofFewResults(int terms, int results) {
        static constexpr auto kernels = tableOf<mostTerms*(lanes - 1)>([](auto i) -> Kernel* {
            constexpr int terms = i / (lanes - 1) + 1, results = i % (lanes - 1) + 1;
            return multiplyInRegisters<additions.template of<T>(terms, results), terms, results, call>;
        });
        return kernels[(terms - 1) * (lanes - 1) + results - 1];
    }
    static Kernel* ofAnyShape(int terms) {
        static constexpr auto kernels = tableOf<mostTerms>([](auto i) -> Kernel* {
            constexpr int terms = i + 1;
            constexpr RowAdditions all = additions.template of<T>(terms, 0);
            constexpr RowAdditions alike{all.step, false};
            return multiplyInRegisters<(terms > mostOneByOne ? alike : all), terms, 0, call>;
        });
        return kernels[terms - 1];
    }
    static Kernel* oneByOne(int terms) {
        static constexpr auto kernels = tableOf<mostOneByOne>(
            [](auto i) -> Kernel* { return multiplyOneByOne<additions.template of<T>(i + 1, 0), i + 1, 0, call.hasAdded>; });
        return kernels[terms - 1];
    }
    static Kernel* squareOneByOne(int order) {
        static constexpr auto kernels = tableOf<6>([](auto i) -> Kernel* {
            constexpr int order = i + 1;
            if constexpr (!additions.areSquares(order, order)) return nullptr;
            else return multiplyOneByOne<additions.template of<T>(order, order), order, order, call.hasAdded>;
        });
        return kernels[order - 1];
    }
};

}  // namespace vmkm::product
