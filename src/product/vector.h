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

    // The kernels of many objects whose rows and vectors have adjacent elements: the fastest for each shape, as measured. Null:
    // multiplyRows. With a constant for the number of results, larger ones would be 10% faster, and the library 0.3 MB larger.
    template <class T, Sums all, int terms, int results, class Operands> static constexpr auto adjacentKernel() -> VectorKernel<Operands>* {
        constexpr Sums own = all.template of<T>(terms, results == 8 ? 9 : results);
        constexpr Adjacent elements = A::transposed || !A::array ? Adjacent::columns : Adjacent::rows;  // a single matrix is copied
        constexpr bool square = terms == results && terms > 1 && terms <= 6, whole = results >= fullLanes<T>;
        constexpr bool listed = requires(Operands o) { o.d.objects; };
        constexpr Each each{A::array, X::array || !square, hasAdded};
        if constexpr (!square && (listed || results == 1 || own.template lastRowDiffers<T>(terms, results % 8 ? results : 9)))
            return nullptr;
        else if constexpr (!square && whole) return multiplyVectors<T, own, terms, 0, each, elements, Operands>;
        else {
            constexpr auto vectors = multiplyVectors<T, own, terms, results, each, elements, Operands>;
            if constexpr (sizeof(T) == 8) return vectors;
            else {
                constexpr auto sideBySide = multiplySideBySide<T, own, terms, results, each, elements, Operands>;
                constexpr bool tiny = terms < 4 && results < 4;
                if constexpr (!A::array) {
                    if constexpr (tiny && terms > 1 && results > 1 && !listed)
                        return multiplyPackedVectors<own, terms, results, each, multiplyRows<T, own, terms, results, hasAdded, Operands>,
                                                     Operands>;
                    else if constexpr ((results < 4 && terms < 5) || (square && results > 4)) return sideBySide;
                    else return vectors;
                } else if constexpr (square && (tiny || (results == 5 && !A::transposed)))
                    return multiplyPackedMatrices<T, own, terms, results, each, elements, (A::transposed ? vectors : sideBySide), Operands>;
                else if constexpr (!A::transposed && (tiny || (square && results == 5))) return sideBySide;
                else return vectors;
            }
        }
    }
    // By terms and results: 1 to 6, 7 for more, and 8 for those whose last row may have an order of its own.
    template <class T, Sums all, class Operands> static constexpr auto adjacentKernels = []<int... i>(std::integer_sequence<int, i...>) {
        return std::array<VectorKernel<Operands>*, sizeof...(i)>{adjacentKernel<T, all, i / 8 + 1, i % 8 + 1, Operands>()...};
    }
    (std::make_integer_sequence<int, 8 * mostTerms>{});

    // The kernels of single objects, and of elements that lie apart: by terms, then those of squares.
    template <class T, Sums all, class Operands> static constexpr auto rowKernels = []<int... i>(std::integer_sequence<int, i...>) {
        constexpr auto of = []<int terms>() {
            constexpr Sums own = Sums{nullptr, all.others}.of<T>(terms, 3);
            if constexpr (terms <= 8) return multiplyRows<T, own, terms, 0, hasAdded, Operands>;
            else if constexpr (array && !A::array)
                return multiplyVectors<T, Sums{all.squares, Summing::oneByOne}, terms - 7, terms - 7, each, Adjacent::none, Operands>;
            else return multiplyRows<T, Sums{all.squares, Summing::oneByOne}, terms - 7, terms - 7, hasAdded, Operands>;
        };
        return std::array<VectorKernel<Operands>*, sizeof...(i)>{of.template operator()<i + 1>()...};
    }
    (std::make_integer_sequence<int, 13>{});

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
        // The results that objects at this place sum as usual: for another order, sums need whole steps.
        template <Sums all> int usual(bool square, Place place) const {
            return all.others == Summing::oneByOne || square || shape.terms < fullLanes<T> ? shape.results
                                                                                           : usualResults(all.others, shape.results, place);
        }
        template <Layout in> [[gnu::always_inline]] void multiplyIn(int32_t count, const Given& given) const {
            constexpr Sums all = sums<T, Description, in>;
            const bool square = all.areSquares(shape.terms, shape.results);
            if (array && in != apart && (A::array || count > 1)) return multiplyMany<in>(count, given);
            const int terms = shape.terms, last = usual<all>(square, Place::last);
            if (square || terms < 8 || (terms == 8 && last == shape.results))
                return rowKernels<T, all, Given>[square ? terms + 6 : terms - 1](given, count, shape, last);
            multiplyAny<in>(count, given, shape);
        }
        template <Layout in> [[gnu::noinline]] static void multiplyAny(int32_t count, const Given& given, const VectorShape& shape) {
            constexpr Adjacent elements = in == apart ? Adjacent::none : A::transposed ? Adjacent::columns : Adjacent::rows;
            using Any = std::conditional_t<std::is_same_v<Description, PerElement>, Given, VectorOperands<T, Located>>;
            constexpr Each any{A::array, true, hasAdded};  // a single vector is like many that lie on each other
            multiplyAnyVectors<T, sums<T, Description, in>.others, any, elements, Any>({given.a, given.x, given.b, given.d}, count, shape);
        }
        template <Layout in> void multiplyMany(int32_t count, const Given& given) const {
            if constexpr (array && in != apart) {
                constexpr Sums all = sums<T, Description, in>;
                const int terms = shape.terms, results = shape.results;
                const bool square = all.areSquares(terms, results), steps = terms < 8 || square;  // all other rows have the same order then
                const int pairs = usual<all>(square, Place::first), last = usual<all>(square, Place::last);
                if (terms > mostTerms || results > mostResults || !(steps || pairs == results)) return multiplyAny<in>(count, given, shape);

                const auto rows = [&](int32_t objects, const Given& those, int usually) {
                    if (terms > 8 || (terms == 8 && usually < results)) return multiplyAny<in>(objects, those, shape);
                    rowKernels<T, all, Given>[square ? terms + 6 : terms - 1](those, objects, shape, usually);
                };
                const int many = count - (count % 2 && pairs != last);
                const int kernel = (terms - 1) * 8 + (results < 7 ? results : results % 4 == 1 ? 8 : 7) - 1;
                if (const auto fastest = adjacentKernels<T, all, Given>[kernel]) fastest(given, many, shape, pairs);
                else rows(many, given, pairs);
                if (many == count) return;
                const auto a = given.a.from(many);
                const auto x = given.x.from(many), b = given.b.from(many);
                const auto d = given.d.from(many);
                rows(1, {a, x, b, d}, last);
            }
        }
    };
};

}  // namespace vmkm::product
