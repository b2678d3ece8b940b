#pragma once
#include "product/vector_shapes.h"
#include "product/vector_together.h"

// Which kernel makes a product: the fastest for its shape, as measured.
namespace vmkm::product {

// Products of A and X, which say whether they are arrays and whether A is transposed; `isApart`: their elements are not adjacent.
template <class T, class A, class X, bool hasAdded, Sums sums, bool isApart, class Operands> class VectorProducts {
    static constexpr bool array = A::array || X::array, floats = sizeof(T) == 4, listed = requires(Operands o) { o.d.objects; };
    using Kernel = VectorKernel<Operands>;
    using ByShape = std::array<Kernel*, 8 * (mostInRows + 1)>;

public:
    [[gnu::always_inline]] static void multiply(const Operands& given, int count, const VectorShape& shape) {
        if constexpr (isApart && array && !A::array && !hasAdded)  // as if each had its matrix: a copy of a single one takes longer
            if (count < 4) return VectorProducts<T, X, X, hasAdded, sums, true, Operands>::multiply(given, count, shape);
        const int terms = shape.terms, results = shape.results;
        // How many results are summed like the first ones, in pairs of objects and in the last one of an odd number.
        const bool alike = sums.others == Summing::oneByOne || sums.areSquares(terms, results) || terms < 4;
        const int pairs = alike ? results : usualResults(sums.others, results, Place::first);
        const int last = alike ? results : usualResults(sums.others, results, Place::last);
        const int inPairs = array ? count - (count % 2 && pairs != last) : 0;

        int done = 0;
        if constexpr (array && !isApart) {
            if ((terms > mostInRows && terms != mostTerms) || results > mostResults || (terms >= 8 && pairs != results))
                return multiplyAny(given, count, shape);
            if (A::array || count == 4 || count > (terms * results > 9 ? 4 : 7)) {  // else copying a single matrix takes too long
                const int column = results < 7 ? results : results % 4 == 1 && (terms > 3 || results == 9) ? 8 : 7;
                const int index = std::min(terms - 1, mostInRows) * 8 + column - 1;
                const int fewest = tall ? 1 : A::array ? 8 : terms * results <= 9 ? 4 : 4 * terms * results;  // for which it pays to begin
                if constexpr (!listed)
                    if (const auto kernel = kernelsWithoutGaps[index]; count >= fewest && kernel && haveNoGaps(given, shape))
                        done = inPairs - kernel(given, inPairs, shape, pairs);
                if (const auto kernel = adjacentKernels[index]; kernel && !done) done = inPairs - kernel(given, inPairs, shape, pairs);
            }
        }
        if (done == 0) {
            done = inPairs ? inPairs : count;
            multiplyRowByRow(given, done, shape, inPairs ? pairs : last);
        }
        if (done < inPairs) finish(given, done, inPairs, shape, pairs), done = inPairs;
        if (done < count) finish(given, done, count, shape, last);
    }

private:
    static bool haveNoGaps(const Operands& given, const VectorShape& shape) {
        constexpr std::ptrdiff_t size = sizeof(T);
        const std::ptrdiff_t vector = shape.terms * size, result = shape.results * size;
        const std::ptrdiff_t line = A::transposed ? given.a.elemStride : given.a.rowStride;
        return (!A::array || (given.a.objStride == shape.terms * result && line == (A::transposed ? result : vector))) &&
               (!X::array || given.x.objStride == vector) && (!given.b.objStride || !hasAdded || given.b.objStride == result) &&
               given.d.objStride == result;
    }
    [[gnu::noinline]] static void finish(const Operands& given, int done, int count, const VectorShape& shape, int usual) {
        multiplyRowByRow({given.a.from(done), given.x.from(done), given.b.from(done), given.d.from(done)}, count - done, shape, usual);
    }
    // Single objects, elements that lie apart, and objects too few for other kernels.
    [[gnu::always_inline]] static void multiplyRowByRow(const Operands& given, int count, const VectorShape& shape, int usual) {
        if constexpr (isApart && array && !A::array)
            if (shape.terms == 4 && shape.results == 3 && count > 3)
                return void(
                    multiplyVectors<T, sums.template of<T>(4, 3), 4, 3, each, Adjacent::none, Operands>(given, count, shape, usual));
        const int terms = shape.terms, kernel = sums.areSquares(terms, shape.results) ? terms + mostInRows - 2 : terms - 1;
        if (terms < 8 || (terms <= mostInRows && usual == shape.results)) kernelsForFew[kernel](given, count, shape, usual);
        else multiplyAny(given, count, shape);
    }
    [[gnu::always_inline]] static void multiplyAny(const Operands& given, int count, const VectorShape& shape) {
        constexpr Adjacent elements = isApart ? Adjacent::none : A::transposed ? Adjacent::columns : Adjacent::rows;
        multiplyAnyVectors<T, sums.others, {A::array || !hasAdded, true, hasAdded}, elements>(given, count, shape);
    }

    static constexpr Each each{A::array, X::array, hasAdded};
    // Of many objects; a single matrix is copied.
    static constexpr Adjacent adjacent = isApart ? Adjacent::none : A::transposed || !A::array ? Adjacent::columns : Adjacent::rows;
    static constexpr bool tall = adjacent == Adjacent::rows && !X::array;  // without gaps, all matrices are one

    // By the number of terms, from 1 on; then those of squares, from 2 to 6.
    static constexpr auto kernelsForFew = tableOf<mostInRows + 5>([](auto i) -> Kernel* {
        constexpr int terms = i < mostInRows ? i + 1 : i - mostInRows + 2, known = i < mostInRows ? 0 : terms;
        constexpr RowOrders orders = sums.template of<T>(terms, known);
        if constexpr (known && !sums.areSquares(terms, known)) return nullptr;
        else if constexpr (known && (isApart ? array && !A::array : A::array))
            return multiplyVectors<T, orders, terms, known, each, adjacent, Operands>;
        else return multiplyRows<T, orders, terms, known, hasAdded, Operands>;
    });

    // Many objects whose rows and vectors have adjacent elements: by terms (up to 9, and 12), and by results from 1 to 6, 7 for more, and 8
    // for those whose last row may have an order of its own.
    template <class Choose> static constexpr ByShape ofShapes(const Choose& choose) {
        return tableOf<ByShape{}.size()>([&](auto i) -> Kernel* {
            constexpr int terms = i / 8 < mostInRows ? i / 8 + 1 : mostTerms, results = i % 8 + 1;
            constexpr RowOrders orders = sums.template of<T>(terms, results == 8 ? 9 : results);
            return choose.template operator()<terms, results, orders>();
        });
    }

    // Where the objects follow each other without gaps: common shapes, if one object leaves lanes empty or its addresses show. Else null.
    static constexpr auto withoutGaps = []<int terms, int results, RowOrders orders>() -> Kernel* {
        constexpr int known = results == 8 && terms == 3 ? 9 : results <= 6 ? results : 0;
        constexpr bool common = terms == 3 || (known <= 3 && terms <= (A::array ? 9 : 4)) || (terms == known && (floats || A::array));
        constexpr bool gains = terms > 1 && known > 1 && common && (known % fullLanes<T> || (A::array && (floats || !X::array)));
        if constexpr (listed || orders.differ() || !(tall || gains)) return nullptr;
        else return multiplyWithoutGaps<T, orders.usual, terms, (tall ? 1 : known), each, adjacent, Operands>;
    };
    static constexpr ByShape kernelsWithoutGaps = ofShapes(withoutGaps);

    // Others. Null: row by row.
    static constexpr ByShape adjacentKernels = ofShapes([]<int terms, int results, RowOrders orders>() -> Kernel* {
        constexpr bool square = terms == results && terms > 1 && terms <= 6;
        constexpr bool usual = std::min(terms, results) == 3 && (terms * results == 12 || terms * results == 18);  // in lists
        // With a constant, a few are up to 1.4 times faster. For all up to 6, the library would be 160 KB larger.
        constexpr bool common = square || results <= 3 || terms == 3;
        constexpr int known = results == 8 && terms == 3 ? 9 : results <= 6 && common ? results : 0;
        // Where one object alone would leave lanes empty.
        constexpr bool sideBySide = A::array ? floats && square && (terms < 4 || (terms == 5 && !A::transposed))
                                             : (square ? floats && terms != 4 : results <= 3 && results % fullLanes<T>);

        if constexpr (!square && (results == 1 || orders.differ() || (listed && !usual) || (terms > 9 && results < 4))) return nullptr;
        else if constexpr (!sideBySide || A::array) {
            // Matrices with gaps read a single vector again, so that they share a kernel with those that have one each.
            constexpr bool again =
                A::array && !square && ((listed && terms * results == 18) || withoutGaps.template operator()<terms, results, orders>());
            constexpr auto vectors =
                multiplyVectors<T, orders, terms, known, Each{A::array, X::array || again, hasAdded}, adjacent, Operands>;
            if constexpr (sideBySide) return multiplySideBySide<T, orders, terms, known, each, adjacent, vectors, Operands>;
            else return vectors;
        } else return multiplySideBySide<T, orders, terms, results, each, adjacent, static_cast<Kernel*>(nullptr), Operands>;
    });
};

}  // namespace vmkm::product
