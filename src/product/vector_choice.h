#pragma once
#include "product/vector_groups.h"
#include "product/vector_kernels.h"
#include "product/vector_large.h"

// Which kernel makes a product d = A x + b.
namespace vmkm::product {

constexpr int mostTerms = 12;     // for which there are kernels
constexpr int fewestVectors = 8;  // for which it pays to copy their matrix, or to form groups
constexpr int mostCopied = 2048;  // elements of a matrix

// A and X say whether they are arrays, and whether A is transposed. `apart`: not all elements of rows and vectors are adjacent.
template <class T, Sums sums, class A, class X, bool hasAdded, bool apart, class Source, class Result> class VectorProducts {
    static constexpr Adjacent adjacent = apart ? Adjacent::none : A::transposed ? Adjacent::columns : Adjacent::rows;
    static constexpr bool oneMatrix = !A::array && X::array, grouped = (A::array || X::array) && !apart && isStandard<Source>;
    using Matrices = std::conditional_t<A::array, Source, StandardView<const T>>;  // a single one is copied

public:
    static void multiply(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, int results) {
        const int inPairs = sums.usual(terms, results, Place::first), inLast = sums.usual(terms, results, Place::last);
        const int alike = inPairs == inLast ? count : count - count % 2;
        if (alike) multiplyAlike(a, x, b, d, alike, {terms, results, inPairs});
        if (alike < count) multiplyAlike(a.from(alike), x.from(alike), b.from(alike), d.from(alike), 1, {terms, results, inLast});
    }

private:
    // Members with the same number of usual results.
    static void multiplyAlike(const Source& a, const Source& x, const Source& b, const Result& d, int count, const VectorShape& shape) {
        if constexpr (grouped)
            if (const auto kernel = count < fewestVectors ? nullptr : inGroups(shape); kernel && haveNoGaps(a, x, b, d, shape)) {
                const int left = kernel(a, x, b, d, count), done = count - left;
                if (left) multiplyAlike(a.from(done), x.from(done), b.from(done), d.from(done), left, shape);
                return;
            }
        if constexpr (oneMatrix)
            if (count >= fewestVectors && std::int64_t{shape.terms} * shape.results <= mostCopied) {
                T columns[mostCopied];  // then they are adjacent
                for (int j = 0, e = 0; j < shape.terms; ++j)
                    for (int i = 0; i < shape.results; ++i, ++e) columns[e] = load(a.member(0).at(i, j));
                const Matrices copy{columns, 0, sizeof(T), shape.results * std::ptrdiff_t{sizeof(T)}};
                return multiplyEach<Adjacent::columns>(copy, x, b, d, count, shape);
            }
        multiplyEach<adjacent>(a, x, b, d, count, shape);
    }
    template <Adjacent elements, class M>
    static void multiplyEach(const M& a, const Source& x, const Source& b, const Result& d, int count, const VectorShape& shape) {
        constexpr bool inLanes = std::is_same_v<M, Matrices> && elements != Adjacent::none && (A::array || X::array);
        using Kernel = void(const M&, const Source&, const Source&, const Result&, int, const VectorShape&);
        // By the number of terms, from 1 on: first for any number of results, then for known squares.
        static constexpr auto kernels = tableOf<mostTerms>([](auto i) {
            return tableOf<2>([](auto square) -> Kernel* {
                constexpr int terms = decltype(i)::value + 1, results = square ? terms : 0;
                constexpr Made made{terms, results, sums.template of<T>(terms, results), hasAdded};
                if constexpr (square && !sums.areKnown(terms, terms)) return nullptr;
                else if constexpr (inLanes) return multiplyInLanes<T, made, elements, apart, M, Source, Result>;
                else return multiplyOneByOne<T, made, Source, Result>;
            });
        });
        if (shape.terms > mostTerms || (shape.terms >= 8 && shape.usual < shape.results))
            multiplyLarge<T, sums.others, hasAdded, elements, apart>(a, x, b, d, count, shape);
        else kernels[shape.terms - 1][sums.areKnown(shape.terms, shape.results)](a, x, b, d, count, shape);
    }
    static bool haveNoGaps(const Source& a, const Source& x, const Source& b, const Result& d, const VectorShape& shape) {
        constexpr std::ptrdiff_t size = sizeof(T);
        const std::ptrdiff_t vector = shape.terms * size, result = shape.results * size;
        const bool lines = A::transposed ? a.elemStride == result : a.rowStride == vector;
        return (!A::array || (lines && a.objStride == shape.terms * result)) && (!X::array || x.objStride == vector) &&
               (!hasAdded || !b.objStride || b.objStride == result) && d.objStride == result;
    }

    // By terms and results. Null for larger members: they fill registers by themselves.
    static auto inGroups(const VectorShape& shape) {
        using Kernel = int(const Source&, const Source&, const Source&, const Result&, int);
        static constexpr auto kernels = tableOf<mostTerms>([](auto i) {
            return tableOf<mostTerms>([](auto r) -> Kernel* {
                constexpr int terms = decltype(i)::value + 1, results = r + 1;
                constexpr RowsAdditions orders = sums.template of<T>(terms, results);
                constexpr bool is6x6 = terms == 6 && results == 6 && (A::transposed || !A::array);
                if constexpr (results >= fullLanes<T> && terms * results > 18 && !is6x6) return nullptr;
                else return multiplyGroups<T, orders.usual, Group{terms, results, A::transposed, A::array, X::array}, hasAdded>;
            });
        });
        const bool has = shape.usual == shape.results && shape.terms <= mostTerms && shape.results <= mostTerms;
        return has ? kernels[shape.terms - 1][shape.results - 1] : nullptr;
    }
};

}  // namespace vmkm::product
