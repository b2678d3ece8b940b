/*
 * Checks the operands of a matrix-vector product, with or without an added vector, finds out how
 * their elements lie, and runs the kernel compiled for that case. `implementation` settles the
 * sizes, the views and one Layout for the whole call, from which it also estimates the work.
 * `inSlices` gets these with a lambda that passes its views on to `multiplyIn`. There the Layout
 * turns into a template argument, so that VectorProducts knows its order of additions at compile
 * time.
 */
#pragma once
#include "frame/slices.h"
#include "product/vector_choice.h"

// The functions that multiply matrices by vectors.
namespace vmkm::product {

// The code, operand, length and view of an added vector that is not there.
struct none {
    static constexpr bool array = false;
    // Operand is the struct itself, so `src3` and its view are empty objects and one body of
    // `implementation` compiles for both kinds of product.
    template <class, class> using Operand = none;
    none view(none) const { return {}; }
};

inline constexpr WorkLimits vectorLimits{.standard32f = {2500, 1440},
                                         .standard64f = {3600, 1440},
                                         .perObject32f = {3600, 1440},
                                         .perObject64f = {3600, 1440},
                                         .perElement32f = {1440}};
inline constexpr WorkLimits gaxpyLimits{.standard32f = {7000, 5000},
                                        .standard64f = {5000},
                                        .perObject32f = {7000, 500 /* not 5000 */},
                                        .perObject64f = {6000, 5000},
                                        .perElement32f = {4500},
                                        .perElement64f = {7000}};

// dst = src1 src2, of single operands or arrays; or dst = src1 src2 + src3, where the matrix is single.
template <const FunctionAdditions& additions, class A, class X, class B = none> struct MatrixVector {
    // One array among the factors is enough to make the result an array.
    static constexpr bool array = A::array || X::array, hasAdded = !std::is_same_v<B, none>;
    static_assert(!hasAdded || !A::array, "no kernel adds vectors to products of many matrices");
    using D = std::conditional_t<array, va, v>;
    using AddedLength = std::conditional_t<hasAdded, Length, none>;

    template <class T, class Description>
    static vmkmStatusCode implementation(typename A::template Operand<Description, const T> src1, Shape stored,
                                         typename X::template Operand<Description, const T> src2, Length src2Length,
                                         typename B::template Operand<Description, const T> src3, AddedLength src3Length,
                                         typename D::template Operand<Description, T> dst, CountOf<D> count) {
        // `terms` is the length that x must have, `results` that of b and dst. Stored with 3 terms
        // and 2 results, a matrix used transposed takes 2 elements of x and gives 3. The length of
        // dst is derived, so no caller can pass a wrong one.
        const auto [terms, results] = A::transposed ? stored.transposed() : stored;
        bool positive = stored.positive() && src2Length.length > 0;
        bool fit = src2Length.length == terms;
        if constexpr (hasAdded) {
            positive = positive && src3Length.length > 0;
            fit = fit && src3Length.length == results;
        }
        // A status other than zero ends the call here, before views are made of the operands.
        if (const auto failure = UsualChecks::failure({positive, count.members, fit}, src1, src2, src3, dst)) return failure;

        const auto a = used<A>(src1, stored);
        const auto x = src2.view(src2Length);
        const auto b = src3.view(src3Length);
        const auto d = dst.view(Length{results});
        const Layout layout = layoutOf<T, Description>(a, x, b, d, count.members);
        const bool isAdjacent = layout == Layout::adjacent || layout == Layout::aligned;

        const int64_t products = count.members * stored.elements();
        // What is single counts once, however many members there are. One 4 x 4 matrix times 100
        // vectors: 400 + 400 elements of vectors and 16 of the matrix make an amount of 816. The
        // 1600 products are put at 100 ns, or at 400 ns where elements are apart and d is not in
        // planes.
        const auto elementsOf = [=](bool isArray, int64_t each) { return isArray ? count.members * each : each; };
        const int64_t ofVectors = elementsOf(X::array, terms) + elementsOf(array, results);
        // A Gaxpy counts b in place of its matrix, which is single.
        const int64_t others = hasAdded ? elementsOf(B::array, results) : elementsOf(A::array, stored.elements());
        const Work work{.amount = ofVectors + others,
                        .limit = (hasAdded ? gaxpyLimits : vectorLimits).template of<T, Description>(),
                        .nanoseconds = products / (layout == Layout::apart && !isInPlanes(d) ? 4 : 16),
                        .countsAll = !hasAdded};
        // The layout is that of the whole call, not of a slice. If each slice chose by its own
        // number of members, a short one could miss `alignedCount` and add up in another order,
        // and the last bits would depend on the slicing.
        const auto run = [layout, terms = terms, results = results](int32_t members, Scratch, const auto&... views) {
            if constexpr (std::is_same_v<Description, PerObject>)
                multiplyIn<T, Description>(layout, perObjectView(views)..., members, terms, results);
            else multiplyIn<T, Description>(layout, views..., members, terms, results);
        };
        if constexpr (hasAdded) return inSlices(count, work, isAdjacent, noScratch, run, a, x, b, d);
        else return inSlices(count, work, isAdjacent, noScratch, run, a, x, x, d);  // x stands for the b that is not there
    }

private:
    template <class Description> static constexpr bool isPerElement = std::is_same_v<Description, PerElement>;
    template <class T, class Description> static constexpr bool hasAligned = array&& additions.template haveAligned<T, Description>();

    // Of the views, not of the caller's operands: kernels count on it.
    template <class T, class Description, class M, class V, class Added, class Result>
    static Layout layoutOf(const M& a, const V& x, const Added& b, const Result& d, int count) {
        if constexpr (!isPerElement<Description>)
            if (areAdjacent<T>(x, b, d)) {
                // `a` comes as it is used. Transposing it again gives the rows as they lie in
                // memory, which is what Layout describes.
                const M stored = A::transposed ? a.transposed() : a;
                if (areAdjacent<T>(stored)) {
                    // The OR has a low bit wherever either stride has one: 16 | 32 = 48 passes, 16
                    // | 24 = 24 leaves 8 and fails. Fewer members than `alignedCount` go on as
                    // adjacent.
                    if constexpr (hasAligned<T, Description>)
                        if ((x.objStride | d.objStride) % 16 == 0 && count >= additions.alignedCount) return Layout::aligned;
                    return Layout::adjacent;
                }
                if (stored.rowStride == sizeof(T)) return Layout::turned;
            }
        return Layout::apart;
    }
    // The layout becomes a constant.
    template <class T, class Description, class Source, class Result>
    static void multiplyIn(Layout layout, const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms,
                           int results) {
        // Called once per possible layout below, and each call compiles a kernel of its own. The
        // `if constexpr` around them keep out kernels for layouts that `layoutOf` cannot return
        // for this T and Description.
        const auto use = [&]<Layout known>() {
            constexpr CallAdditions ofCall = additions.template ofCall<T, Description>(known);
            constexpr Added ofMembers = B::array ? Added::vectors : Added::vector;
            constexpr VectorCall call{.lines = adjacentLines(known, A::transposed),
                                      .matrices = A::array,
                                      .vectors = X::array,
                                      .added = hasAdded ? ofMembers : Added::nothing};
            VectorProducts<ofCall, call, Source, Result>{a, x, b, d, terms, results}.multiply(count);
        };
        if constexpr (hasAligned<T, Description>)
            if (layout == Layout::aligned) return use.template operator()<Layout::aligned>();
        if constexpr (!isPerElement<Description>) {
            if (layout == Layout::adjacent) return use.template operator()<Layout::adjacent>();
            if (layout == Layout::turned) return use.template operator()<Layout::turned>();
        }
        use.template operator()<Layout::apart>();
    }
};

}  // namespace vmkm::product
