#pragma once
#include "frame/road.h"
#include "product/vector_shapes.h"
#include "product/vector_side_by_side.h"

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
    static constexpr Each each{A::array, X::array, hasAdded};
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

    // The fastest for many objects whose rows and vectors have adjacent elements, as measured. Null: multiplyRows.
    template <class T, Sums all, int terms, int results, class Operands> static constexpr auto adjacentKernel() -> VectorKernel<Operands>* {
        constexpr Sums own = all.template of<T>(terms, results == 8 ? 9 : results);
        constexpr bool square = terms == results && terms > 1 && terms <= 6, tiny = terms <= 3 && results <= 3 && sizeof(T) == 4;
        constexpr bool listed = requires(Operands o) { o.d.objects; };
        constexpr Adjacent elements = A::transposed || !A::array ? Adjacent::columns : Adjacent::rows;  // a single matrix is copied
        constexpr Each each{A::array, X::array || !square, hasAdded};
        // Where one object alone would leave lanes empty.
        constexpr bool sideBySide = square ? tiny || (terms == 5 && sizeof(T) == 4 && !(A::array && A::transposed))
                                           : !A::array && results <= 3 && results % fullLanes<T>;

        if constexpr (!square && (listed || results == 1 || own.template lastRowDiffers<T>(terms, results % 8 ? results : 9)))
            return nullptr;
        else if constexpr (!sideBySide || A::array) {
            // With a constant for the number of results, larger ones would be 10% faster, and the library 0.3 MB larger.
            constexpr auto vectors = multiplyVectors < T, own, terms, square || results < fullLanes<T> ? results : 0, each, elements,
                           Operands > ;
            if constexpr (sideBySide) return multiplySquares<T, own, terms, each, elements, vectors, Operands>;
            else return vectors;
        } else {
            constexpr auto single = multiplySideBySide<T, own, terms, results, each, elements, Operands>;
            if constexpr (tiny && terms > 1 && !listed) return multiplyPacked<own, terms, results, hasAdded, single, Operands>;
            else return single;
        }
    }
    // By terms and results: 1 to 6, 7 for more, and 8 for those whose last row may have an order of its own.
    template <class T, Sums all, class Operands> static constexpr auto adjacentKernels = []<int... i>(std::integer_sequence<int, i...>) {
        return std::array<VectorKernel<Operands>*, sizeof...(i)>{adjacentKernel<T, all, i / 8 + 1, i % 8 + 1, Operands>()...};
    }
    (std::make_integer_sequence<int, 8 * mostTerms>{});

    // The kernels of single objects, of elements that lie apart, and of objects too few for those: by terms, and for squares from 2 to 6.
    template <class T, Sums all, class Operands> static constexpr auto rowKernels = []<int... i>(std::integer_sequence<int, i...>) {
        constexpr Sums own{nullptr, all.others};
        return std::array<VectorKernel<Operands>*, sizeof...(i)>{
            multiplyRows<T, own.template of<T>(i + 1, 3), i + 1, 0, hasAdded, Operands>...};
    }
    (std::make_integer_sequence<int, mostTerms>{});
    template <class T, Sums all, bool isApart, class Operands>
    static constexpr auto squareKernels = []<int... i>(std::integer_sequence<int, i...>) {
        constexpr Sums own{all.squares, Summing::oneByOne};
        using Kernels = std::array<VectorKernel<Operands>*, sizeof...(i)>;
        if constexpr (isApart && array && !A::array)
            return Kernels{multiplyVectors<T, own, i + 2, i + 2, each, Adjacent::none, Operands>...};
        else return Kernels{multiplyRows<T, own.template of<T>(i + 2, i + 2), i + 2, i + 2, hasAdded, Operands>...};
    }
    (std::make_integer_sequence<int, 5>{});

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
                const int kernel = (terms - 1) * 8 + (results < 7 ? results : results % 4 == 1 ? 8 : 7) - 1;
                if (const auto fastest = adjacentKernels<T, all, Given>[kernel]) done = inPairs - fastest(given, inPairs, shape, pairs);
            }
            if (done == count) return;
            if (done == 0 && (!array || pairs == last)) return oneByOne<in>(count, given, last);
            finish<in>(inPairs - done, given, done, pairs);
            finish<in>(count - inPairs, given, inPairs, last);
        }
        template <Layout in> [[gnu::noinline]] void finish(int32_t count, const Given& given, int32_t first, int usual) const {
            if (count == 0) return;
            const auto a = given.a.from(first);
            const auto x = given.x.from(first), b = given.b.from(first);
            const auto d = given.d.from(first);
            oneByOne<in>(count, {a, x, b, d}, usual);
        }
        template <Layout in> [[gnu::always_inline]] void oneByOne(int32_t count, const Given& given, int usual) const {
            constexpr Sums all = sums<T, Description, in>;
            const int terms = shape.terms;
            const bool square = all.areSquares(terms, shape.results);
            if (square) squareKernels<T, all, in == apart, Given>[terms - 2](given, count, shape, usual);
            else if (terms < 8 || (terms <= mostTerms && usual == shape.results))
                rowKernels<T, all, Given>[terms - 1](given, count, shape, usual);
            else multiplyAny<in>(count, given);
        }
        template <Layout in> [[gnu::always_inline]] void multiplyAny(int32_t count, const Given& given) const {
            constexpr Adjacent elements = in == apart ? Adjacent::none : A::transposed ? Adjacent::columns : Adjacent::rows;
            multiplyAnyVectors<T, sums<T, Description, in>.others, {A::array || !hasAdded, true, hasAdded}, elements>(given, count, shape);
        }
    };
};

}  // namespace vmkm::product
