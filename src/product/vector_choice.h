#pragma once
#include "product/vector_side_by_side.h"

// Which kernel is the fastest for a small shape, as measured.
namespace vmkm::product {

// For products of A and X, which say whether they are arrays and whether A is transposed. `all`: the orders of additions of the call.
template <class A, class X, bool hasAdded> class VectorChoice {
    static constexpr bool array = A::array || X::array;

    // Many objects whose rows and vectors have adjacent elements. Null: `rows`.
    template <class T, Sums all, int terms, int results, class Operands> static constexpr auto adjacentKernel() -> VectorKernel<Operands>* {
        constexpr RowOrders orders = all.template of<T>(terms, results == 8 ? 9 : results);
        constexpr bool square = terms == results && terms > 1 && terms <= 6, tiny = terms <= 3 && results <= 3 && sizeof(T) == 4;
        constexpr bool listed = requires(Operands o) { o.d.objects; };
        constexpr Adjacent elements = A::transposed || !A::array ? Adjacent::columns : Adjacent::rows;  // a single matrix is copied
        constexpr Each each{A::array, X::array || !square, hasAdded};
        // Where one object alone would leave lanes empty.
        constexpr bool sideBySide = square ? tiny || (sizeof(T) == 4 && (A::array ? terms == 5 && !A::transposed : terms >= 5))
                                           : !A::array && results <= 3 && results % fullLanes<T>;

        if constexpr (!square && (listed || results == 1 || orders.differ())) return nullptr;
        else if constexpr (!sideBySide || A::array) {
            // With a constant for all up to 6, a few would be 1.4 times faster, and the library 45 KB larger.
            constexpr int known = square || results < fullLanes<T> || (terms * results == 6 && results < 4) ? results : 0;
            constexpr auto vectors = multiplyVectors<T, orders, terms, known, each, elements, Operands>;
            if constexpr (sideBySide) return multiplySquares<T, orders, terms, each, elements, vectors, Operands>;
            else return vectors;
        } else {
            constexpr auto single = multiplySideBySide<T, orders, terms, results, each, elements, Operands>;
            if constexpr (tiny && terms > 1 && !listed) return multiplyPacked<orders, terms, results, hasAdded, single, Operands>;
            else return single;
        }
    }
    // By terms and results: 1 to 6, 7 for more, and 8 for those whose last row may have an order of its own.
    template <class T, Sums all, class Operands> static constexpr auto adjacentKernels = []<int... i>(std::integer_sequence<int, i...>) {
        return std::array<VectorKernel<Operands>*, sizeof...(i)>{adjacentKernel<T, all, i / 8 + 1, i % 8 + 1, Operands>()...};
    }
    (std::make_integer_sequence<int, 8 * mostTerms>{});

public:
    template <class T, Sums all, class Operands> static VectorKernel<Operands>* forMany(int terms, int results) {
        return adjacentKernels<T, all, Operands>[(terms - 1) * 8 + (results < 7 ? results : results % 4 == 1 ? 8 : 7) - 1];
    }

    // Single objects, elements that lie apart, and objects too few for those: by terms, and for squares from 2 to 6.
    template <class T, Sums all, class Operands> static constexpr auto rows = []<int... i>(std::integer_sequence<int, i...>) {
        return std::array<VectorKernel<Operands>*, sizeof...(i)>{
            multiplyRows<T, all.template of<T>(i + 1, 0), i + 1, 0, hasAdded, Operands>...};
    }
    (std::make_integer_sequence<int, mostTerms>{});
    template <class T, Sums all, bool isApart, class Operands>
    static constexpr auto squares = []<int... i>(std::integer_sequence<int, i...>) {
        constexpr Sums own{all.squares, Summing::oneByOne};
        constexpr Each each{A::array, X::array, hasAdded};
        using Kernels = std::array<VectorKernel<Operands>*, sizeof...(i)>;
        if constexpr (isApart && array && !A::array)
            return Kernels{multiplyVectors<T, own.template of<T>(i + 2, i + 2), i + 2, i + 2, each, Adjacent::none, Operands>...};
        else return Kernels{multiplyRows<T, own.template of<T>(i + 2, i + 2), i + 2, i + 2, hasAdded, Operands>...};
    }
    (std::make_integer_sequence<int, 5>{});
};

}  // namespace vmkm::product
