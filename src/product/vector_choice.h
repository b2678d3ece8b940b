#pragma once
#include "product/vector_shapes.h"
#include "product/vector_side_by_side.h"

// Which kernel makes a product: the fastest for its shape, as measured.
namespace vmkm::product {

// Products of A and X, which say whether they are arrays and whether A is transposed; `isApart`: their elements are not adjacent.
template <class T, class A, class X, bool hasAdded, Sums sums, bool isApart, class Operands> class VectorProducts {
    static constexpr bool array = A::array || X::array;
    using Kernel = VectorKernel<Operands>;
    template <int n> using Kernels = std::array<Kernel*, n>;

public:
    [[gnu::always_inline]] static void multiply(const Operands& given, int count, const VectorShape& shape) {
        const int terms = shape.terms, results = shape.results;
        // How many results are summed like the first ones, in pairs of objects and in the last one of an odd number.
        const bool alike = sums.others == Summing::oneByOne || sums.areSquares(terms, results) || terms < fullLanes<T>;
        const int pairs = alike ? results : usualResults(sums.others, results, Place::first);
        const int last = alike ? results : usualResults(sums.others, results, Place::last);
        const int inPairs = array ? count - (count % 2 && pairs != last) : 0;

        int done = 0;
        if constexpr (array && !isApart) {
            if (terms > mostTerms || results > mostResults || (terms >= 8 && pairs != results)) return multiplyAny(given, count, shape);
            const auto fastest = adjacentKernels[(terms - 1) * 8 + (results < 7 ? results : results % 4 == 1 ? 8 : 7) - 1];
            if (fastest && (A::array || count > 1))  // a single matrix is copied first, which takes longer than one product
                done = inPairs - fastest(given, inPairs, shape, pairs);
        }
        if (done == 0) {
            done = inPairs ? inPairs : count;
            multiplyRowByRow(given, done, shape, inPairs ? pairs : last);
        }
        if (done < inPairs) finish(given, done, inPairs, shape, pairs), done = inPairs;
        if (done < count) finish(given, done, count, shape, last);
    }

private:
    [[gnu::noinline]] static void finish(const Operands& given, int done, int count, const VectorShape& shape, int usual) {
        const auto a = given.a.from(done), x = given.x.from(done), b = given.b.from(done);
        const auto d = given.d.from(done);
        multiplyRowByRow({a, x, b, d}, count - done, shape, usual);
    }
    // Single objects, elements that lie apart, and objects too few for other kernels.
    [[gnu::always_inline]] static void multiplyRowByRow(const Operands& given, int count, const VectorShape& shape, int usual) {
        const int terms = shape.terms;
        if constexpr (sums.squares != nullptr)
            if (sums.areSquares(terms, shape.results)) {
                squareKernels[terms - 2](given, count, shape, usual);
                return;
            }
        if (terms < 8 || (terms <= mostTerms && usual == shape.results)) rowKernels[terms - 1](given, count, shape, usual);
        else multiplyAny(given, count, shape);
    }
    [[gnu::always_inline]] static void multiplyAny(const Operands& given, int count, const VectorShape& shape) {
        constexpr Adjacent elements = isApart ? Adjacent::none : A::transposed ? Adjacent::columns : Adjacent::rows;
        multiplyAnyVectors<T, sums.others, {A::array || !hasAdded, true, hasAdded}, elements>(given, count, shape);
    }

    template <int n, class Choose> static constexpr Kernels<n> kernels(const Choose& choose) {
        Kernels<n> table{};
        forEachConstant<n>([&](auto i) { table[i] = choose(i); });
        return table;
    }
    // By the number of terms, from 1 on.
    static constexpr Kernels<mostTerms> rowKernels =
        kernels<mostTerms>([](auto i) -> Kernel* { return multiplyRows<T, sums.template of<T>(i + 1, 0), i + 1, 0, hasAdded, Operands>; });
    // By their order, from 2 to 6.
    static constexpr Kernels<5> squareKernels = kernels<5>([](auto i) -> Kernel* {
        constexpr int n = i + 2;
        constexpr RowOrders orders = sums.template of<T>(n, n);
        if constexpr (isApart && array && !A::array)
            return multiplyVectors<T, orders, n, n, Each{false, true, hasAdded}, Adjacent::none, Operands>;
        else return multiplyRows<T, orders, n, n, hasAdded, Operands>;
    });
    // Many objects whose rows and vectors have adjacent elements: by terms, and by results from 1 to 6, 7 for more, and 8 for those whose
    // last row may have an order of its own. Null: row by row.
    static constexpr Kernels<8 * mostTerms> adjacentKernels = kernels<8 * mostTerms>([](auto i) -> Kernel* {
        constexpr int terms = i / 8 + 1, results = i % 8 + 1;
        constexpr RowOrders orders = sums.template of<T>(terms, results == 8 ? 9 : results);
        constexpr bool square = terms == results && terms > 1 && terms <= 6, tiny = terms <= 3 && results <= 3 && sizeof(T) == 4;
        constexpr bool listed = requires(Operands o) { o.d.objects; };
        constexpr Adjacent elements = A::transposed || !A::array ? Adjacent::columns : Adjacent::rows;  // a single matrix is copied
        constexpr Each each{A::array, X::array, hasAdded};
        // Where one object alone would leave lanes empty.
        constexpr bool sideBySide = square ? tiny || (sizeof(T) == 4 && (A::array ? terms == 5 && !A::transposed : terms >= 5))
                                           : !A::array && results <= 3 && results % fullLanes<T>;

        if constexpr (!square && (listed || results == 1 || orders.differ())) return nullptr;
        else if constexpr (!sideBySide || A::array) {
            // With a constant for all up to 6, a few would be 1.4 times faster, and the library 160 KB larger.
            constexpr int known = square || results < fullLanes<T> || (terms * results == 6 && results < 4) ? results : 0;
            constexpr auto vectors = multiplyVectors<T, orders, terms, known, each, elements, Operands>;
            if constexpr (sideBySide) return multiplySideBySide<T, orders, terms, terms, each, elements, vectors, Operands>;
            else return vectors;
        } else {
            constexpr auto single = multiplySideBySide<T, orders, terms, results, each, elements, static_cast<Kernel*>(nullptr), Operands>;
            if constexpr (tiny && terms > 1 && !listed) return multiplyPacked<orders, terms, results, hasAdded, single, Operands>;
            else return single;
        }
    });
};

}  // namespace vmkm::product
