#pragma once
#include "frame/road.h"
#include "product/vector_choice.h"
#include "product/vector_shapes.h"

// The functions that multiply matrices by vectors.
namespace vmkm::product {

// The code, operand and length of an added vector that is not there.
struct none {
    static constexpr bool array = false;
    static constexpr std::size_t arity = 0;
    template <class, class> using Operand = none;
};

inline constexpr WorkLimits vectorLimits{{2500, 1440}, {3600, 1440}, {3600, 1440}, {3600, 1440}, {1440}};
inline constexpr WorkLimits gaxpyLimits{{7000, 5000}, {5000}, {7000, 500}, {6000, 5000}, {4500}, {7000}};

// dst = src1 src2 + src3, for arrays of any of these.
template <const VectorOrders& orders, class A, class X, class B = none> struct MatrixVector {
    static constexpr bool array = A::array || X::array, hasAdded = !std::is_same_v<B, none>;
    using Choice = VectorChoice<A, X, hasAdded>;
    using D = std::conditional_t<array, va, v>;
    using AddedLength = std::conditional_t<hasAdded, Length, none>;

    template <class T, class Description>
    static vmkmStatusCode implementation(typename A::template Operand<Description, const T> src1, Shape stored,
                                         typename X::template Operand<Description, const T> src2, Length src2Length,
                                         typename B::template Operand<Description, const T> src3, AddedLength src3Length,
                                         typename D::template Operand<Description, T> dst, CountOf<D> many) {
        const auto [terms, results] = A::transposed ? stored.transposed() : stored;
        bool positive = stored.positive() && src2Length.length > 0, fit = src2Length.length == terms;
        if constexpr (hasAdded) positive = positive && src3Length.length > 0, fit = fit && src3Length.length == results;
        if (const auto failure = UsualChecks::failure({positive, many.objects, fit}, src1, src2, src3, dst)) return failure;

        const auto a = used<A>(src1, stored);
        const auto x = src2.view(src2Length);
        const auto& b = [&]() -> decltype(auto) {
            if constexpr (hasAdded) return src3.view(src3Length);
            else return (x);  // no copy: reading what was just written in other pieces takes longer than a small product
        }();
        const auto d = dst.view(Length{results});
        constexpr bool scattered = std::is_same_v<Description, PerElement>;
        Layout layout = !scattered && areAdjacent<T>(src1, src2, src3, dst) ? adjacent : apart;
        if constexpr (hasAligned<T, Description>)
            if (layout == adjacent && (x.objStride | d.objStride) % 16 == 0 && many.objects >= orders.alignedCount) layout = aligned;
        const int64_t count = many.objects, products = count * stored.elements();
        int64_t elements = (X::array ? count : 1) * terms + count * results;
        if constexpr (hasAdded) elements += (B::array ? count : 1) * results;
        else elements += (A::array ? count : 1) * stored.elements();
        const Work work{elements, (hasAdded ? gaxpyLimits : vectorLimits).template of<T, Description>(),
                        products / (layout == apart ? 4 : 16)};
        return inSlices(many, work, layout != apart, {}, Run<T, Description>{layout, {terms, results}}, a, x, b, d);
    }

private:
    // Where the elements of rows and vectors are: apart; adjacent; adjacent, and object strides are multiples of 16 bytes, which changes
    // the order of some sums.
    enum Layout { apart, adjacent, aligned };
    template <class T, class Description>
    static constexpr bool hasAligned = array&& std::is_same_v<Description, Standard> &&
                                       sizeof(T) == 4 && orders.aligned != orders.squares[0];

    template <class T, class Description, Layout layout>
    static constexpr Sums sums = [] {
        constexpr bool standard = std::is_same_v<Description, Standard>;
        if (layout == apart) return Sums{orders.apart, Summing::oneByOne};
        return Sums{layout == aligned ? orders.aligned : orders.squares[2 * (sizeof(T) / 8) + !standard],
                    sizeof(T) == 4 && standard ? orders.others32f : orders.others};
    }();

    // What the road of a call leads to.
    template <class T, class Description> struct Run {
        Layout layout;
        VectorShape shape;

        template <class... Views> [[gnu::noinline]] void operator()(int32_t count, void*, const Views&... views) const {
            multiply(count, views...);
        }
        template <class... Views>
        [[gnu::always_inline]] void operator()(std::integral_constant<int32_t, 1>, void*, const Views&... views) const {
            multiply(1, views...);
        }

    private:
        template <class... Views> [[gnu::always_inline]] void multiply(int32_t count, const Views&... views) const {
            if constexpr (std::is_same_v<Description, PerObject>) multiplyGiven(count, {listed(views)...});
            else multiplyGiven(count, {views...});
        }
        using Given = std::conditional_t<
            std::is_same_v<Description, PerElement>, VectorOperands<T, Scattered>,
            std::conditional_t<std::is_same_v<Description, PerObject>, VectorOperands<T, Tabled>, VectorOperands<T, Strided>>>;

        [[gnu::always_inline]] void multiplyGiven(int32_t count, const Given& given) const {
            if constexpr (!std::is_same_v<Description, PerElement>) {
                if constexpr (hasAligned<T, Description>)
                    if (layout == aligned) return multiplyIn<aligned>(count, given);
                if (layout == adjacent) return multiplyIn<adjacent>(count, given);
            }
            multiplyIn<apart>(count, given);
        }
        template <Layout in> [[gnu::always_inline]] void multiplyIn(int32_t count, const Given& given) const {
            constexpr Sums all = sums<T, Description, in>;
            const int terms = shape.terms, results = shape.results;
            const bool square = all.areSquares(terms, results);
            // How many results are summed like the first ones, in pairs of objects and in the last one of an odd number.
            const bool alike = all.others == Summing::oneByOne || square || terms < fullLanes<T>;
            const int pairs = alike ? results : usualResults(all.others, results, Place::first);
            const int last = alike ? results : usualResults(all.others, results, Place::last);
            const int inPairs = array ? count - (count % 2 && pairs != last) : 0;

            int done = 0;
            if constexpr (array && in != apart) {
                if (terms > mostTerms || results > mostResults || (terms >= 8 && pairs != results)) return multiplyAny<in>(count, given);
                const auto fastest = Choice::template forMany<T, all, Given>(terms, results);
                if (fastest && (A::array || count > 1))  // a single matrix is copied first, which takes longer than one product
                    done = inPairs - fastest(given, inPairs, shape, pairs);
            }
            if (done == 0) {
                done = inPairs ? inPairs : count;
                oneByOne<in>(done, given, inPairs ? pairs : last);
            }
            if (done < inPairs) finish<in>(inPairs - done, given, done, pairs), done = inPairs;
            if (done < count) finish<in>(count - done, given, done, last);
        }
        template <Layout in> [[gnu::noinline]] void finish(int32_t count, const Given& given, int32_t first, int usual) const {
            const auto a = given.a.from(first);
            const auto x = given.x.from(first), b = given.b.from(first);
            const auto d = given.d.from(first);
            oneByOne<in>(count, {a, x, b, d}, usual);
        }
        template <Layout in> [[gnu::always_inline]] void oneByOne(int32_t count, const Given& given, int usual) const {
            constexpr Sums all = sums<T, Description, in>;
            const int terms = shape.terms;
            const bool square = all.areSquares(terms, shape.results);
            if (square) Choice::template squares<T, all, in == apart, Given>[terms - 2](given, count, shape, usual);
            else if (terms < 8 || (terms <= mostTerms && usual == shape.results))
                Choice::template rows<T, all, Given>[terms - 1](given, count, shape, usual);
            else multiplyAny<in>(count, given);
        }
        template <Layout in> [[gnu::always_inline]] void multiplyAny(int32_t count, const Given& given) const {
            constexpr Adjacent elements = in == apart ? Adjacent::none : A::transposed ? Adjacent::columns : Adjacent::rows;
            multiplyAnyVectors<T, sums<T, Description, in>.others, {A::array || !hasAdded, true, hasAdded}, elements>(given, count, shape);
        }
    };
};

}  // namespace vmkm::product
