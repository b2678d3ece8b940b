#pragma once
#include "frame/road.h"
#include "product/vector_choice.h"

// The functions that multiply matrices by vectors.
namespace vmkm::product {

// The code, operand and length of an added vector that is not there.
struct none {
    static constexpr bool array = false;
    template <class, class> using Operand = none;
};

inline constexpr WorkLimits vectorLimits{{2500, 1440}, {3600, 1440}, {3600, 1440}, {3600, 1440}, {1440}};
inline constexpr WorkLimits gaxpyLimits{{7000, 5000}, {5000}, {7000, 500}, {6000, 5000}, {4500}, {7000}};

// dst = src1 src2 + src3, for arrays of any of these.
template <const VectorOrders& orders, class A, class X, class B = none> struct MatrixVector {
    static constexpr bool array = A::array || X::array, hasAdded = !std::is_same_v<B, none>;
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
        const int64_t third = hasAdded ? (B::array ? count : 1) * results : (A::array ? count : 1) * stored.elements();
        const Work work{(X::array ? count : 1) * terms + count * results + third,
                        (hasAdded ? gaxpyLimits : vectorLimits).template of<T, Description>(), products / (layout == apart ? 4 : 16),
                        wholeGroups, /*countsAll=*/!hasAdded};
        return inSlices(many, work, layout != apart, {}, Run<T, Description>{layout, {terms, results}}, a, x, b, d);
    }

private:
    // Where the elements of rows and vectors are. Aligned: adjacent, and object strides are multiples of 16 bytes: some sums differ.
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
            multiply(count, VectorOperands{given(views)...});
        }
        template <class... Views>
        [[gnu::always_inline]] void operator()(std::integral_constant<int32_t, 1>, void*, const Views&... views) const {
            multiply(1, VectorOperands{given(views)...});
        }

    private:
        template <class View> [[gnu::always_inline]] static decltype(auto) given(const View& view) {
            asm volatile("" ::: "memory");  // else GCC joins two addresses in a register to store them: 2 ns more
            if constexpr (std::is_same_v<Description, PerObject>) return tabled(view);
            else return (view);
        }
        template <class Operands> [[gnu::always_inline]] void multiply(int count, const Operands& operands) const {
            if constexpr (hasAligned<T, Description>)
                if (layout == aligned) return multiplyIn<aligned>(count, operands);
            if constexpr (!std::is_same_v<Description, PerElement>)
                if (layout == adjacent) return multiplyIn<adjacent>(count, operands);
            multiplyIn<apart>(count, operands);
        }
        template <Layout in, class Operands> [[gnu::always_inline]] void multiplyIn(int count, const Operands& operands) const {
            VectorProducts<T, A, X, hasAdded, sums<T, Description, in>, in == apart, Operands>::multiply(operands, count, shape);
        }
    };
};

}  // namespace vmkm::product
