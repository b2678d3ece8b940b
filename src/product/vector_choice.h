#pragma once
#include <numeric>

#include "product/vector_blocks.h"
#include "product/vector_large.h"
#include "product/vector_rows.h"

// Which kernel makes a product d = A x + b.
namespace vmkm::product {

constexpr int fewestMembers = 8;  // for which it pays to read first what they share

// Matrices that many callers have, by width and height. Arrays of these are fastest; an entry costs some 30 KB. Up to 7 wide.
inline constexpr Shape commonShapes[] = {{2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {4, 3}, {3, 4}, {6, 3}, {3, 6}};

template <CallAdditions additions, VectorCall call, class Source, class Result> class VectorProducts {
    using T = typename Result::Element;
    using Kernel = int(const Source& a, const Source& x, const Source& b, const Result& d, int count, Rows rows);
    static constexpr bool isArray = call.matrices || call.vectors;
    // Terms for which there are kernels. Sums of eight and more may go in steps.
    static constexpr int mostInSteps = 7, mostTerms = additions.others == AnyAdditions::inTurn ? 12 : mostInSteps;

public:
    static void multiply(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, int results) {
        if constexpr (call.matrices && !call.vectors && !call.transposed && !call.apart && isStandard<Source>)
            if (const int members = call.hasAdded ? 0 : membersOfTall(a, x, b, d, count, terms, results)) {
                multiplyTall(a, x, b, d, terms, members * results);
                if (members < count) multiply(a.from(members), x, b, d.from(members), count - members, terms, results);
                return;
            }
        if (terms > mostTerms) return multiplyAny(a, x, b, d, count, terms, results);
        // The last member of an odd number may add up in its own way.
        const Rows rows{results, additions.usual(terms, results, Place::first)};
        const Rows ofLast{results, additions.usual(terms, results, Place::last)};
        const int alike = rows.usual == ofLast.usual ? count : count - count % 2;
        if (isArray && alike >= fewestMembers) multiplyMany(a, x, b, d, alike, terms, rows);
        else if (alike) oneByOne(terms, results)(a, x, b, d, alike, rows);
        if (alike < count) oneByOne(terms, results)(a.from(alike), x.from(alike), b.from(alike), d.from(alike), 1, ofLast);
    }

private:
    static void multiplyAny(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, int results) {
        constexpr Adjacent inA = call.transposed ? Adjacent::columns : Adjacent::rows;
        multiplyLarge<additions.others, call.hasAdded, call.apart ? Adjacent::none : inA>(a, x, b, d, count, terms, results);
    }

    // Many gapless matrices times one vector: their rows are those of one tall matrix, if all have the usual additions. Returns of how many
    // members it is made: a multiple of eight, so that no last rows are left that would have their own.
    static int membersOfTall(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, int results) {
        if (count < fewestMembers || additions.areSquares(terms, results) || !areGapless(a, x, b, d, terms, results)) return 0;
        if (additions.usual(terms, results, Place::first) < results) return 0;
        return std::min(count, (1 << 30) / results) / 8 * 8;
    }
    // Its rows go as members of one row each.
    static void multiplyTall(const Source& a, const Source& x, const Source& b, const Result& d, int terms, int rows) {
        static constexpr auto kernels = tableOf<mostInSteps>([](auto i) -> Kernel* {
            constexpr Block block{call, i + 1, 1, fullLanes<T>};
            constexpr RowAdditions all = additions.template of<T>(i + 1, 0);
            return multiplyBlocks<RowAdditions(all.step, false), block>;
        });
        if (terms > mostInSteps) return multiplyAny(a, x, b, d, 1, terms, rows);
        constexpr std::ptrdiff_t size = sizeof(T);
        kernels[terms - 1]({a.base, a.rowStride, a.rowStride, size}, x, b, {d.base, size, size, size}, rows, {});
    }

    // What the kernel for many leaves, too few for it, goes one by one.
    [[gnu::noinline]] static void multiplyMany(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms,
                                               Rows rows) {
        int done = 0;
        if (const auto kernel = forMany(a, x, b, d, terms, rows.count)) done = kernel(a, x, b, d, count, rows);
        if (done < count) oneByOne(terms, rows.count)(a.from(done), x.from(done), b.from(done), d.from(done), count - done, rows);
    }

    // By the number of terms, from 1 on: for any number of rows, and for squares with their own additions.
    static Kernel* oneByOne(int terms, int rows) {
        static constexpr auto kernels = tableOf<mostTerms>([](auto i) -> Kernel* {
            constexpr int terms = i + 1;
            return multiplyOneByOne<additions.template of<T>(terms, 0), terms, 0, call.hasAdded>;
        });
        static constexpr auto ofSquares = tableOf<mostTerms>([](auto i) -> Kernel* {
            constexpr int order = i + 1;
            if constexpr (!additions.areSquares(order, order)) return nullptr;
            else return multiplyOneByOne<additions.template of<T>(order, order), order, order, call.hasAdded>;
        });
        return additions.areSquares(terms, rows) ? ofSquares[terms - 1] : kernels[terms - 1];
    }

    // Null: all go one by one.
    static Kernel* forMany(const Source& a, const Source& x, const Source& b, const Result& d, int terms, int results) {
        if constexpr (call.matrices ? !call.apart : call.vectors)
            for (std::size_t i = 0; i < std::size(commonShapes); ++i)
                if (commonShapes[i].width == terms && commonShapes[i].height == results) return inBlocks(a, x, b, d, i);
        if constexpr (call.vectors && !call.matrices) {
            static constexpr auto sideBySide = tableOf<mostInSteps>([](auto i) -> Kernel* {
                return multiplySideBySide<additions.template of<T>(i + 1, 0), i + 1, 0, call.hasAdded, call.apart>;
            });
            if (terms <= mostInSteps) return sideBySide[terms - 1];
        }
        return nullptr;
    }

    // Of a common shape. Null if there are gaps between the rows of many matrices.
    static Kernel* inBlocks(const Source& a, const Source& x, const Source& b, const Result& d, int common) {
        const auto [terms, results] = commonShapes[common];
        if constexpr (call.matrices)
            if (!haveGaplessRows(a, terms, results)) return nullptr;
        if constexpr (!call.apart && isStandard<Source>)
            if (areGapless(a, x, b, d, terms, results)) return blockKernels<true>[common];
        return blockKernels<false>[common];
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

    // A single matrix is read by its strides: the same kernels serve it transposed.
    static constexpr VectorCall ofBlocks{
        call.transposed && call.matrices, call.matrices, call.vectors, call.addedVectors, call.hasAdded, call.apart};
    // `gapless`: the members follow each other without gaps.
    template <bool gapless>
    static constexpr auto blockKernels = tableOf<std::size(commonShapes)>([](auto i) -> Kernel* {
        constexpr int terms = commonShapes[i].width, results = commonShapes[i].height, lanes = fullLanes<T>;
        constexpr RowAdditions ofShape = additions.template of<T>(terms, results);
        // Two or three results leave lanes empty. Side by side, these were up to 1.4 times faster.
        constexpr bool sideBySide = results < 4 && results % lanes && gapless == (lanes == 2);
        // They fill whole registers. As many as there are lanes are faster for short results, and slower for long ones.
        constexpr int members = results < 6 ? lanes : std::lcm(results, lanes) / results;
        if constexpr (sideBySide && !call.apart && !call.matrices) return multiplySideBySide<ofShape, terms, results, call.hasAdded, false>;
        else return multiplyBlocks<ofShape, Block{ofBlocks, terms, results, gapless && !ofShape.differ ? members : 1}>;
    });
};

}  // namespace vmkm::product
