#pragma once
#include "frame/road.h"
#include "product/vector_shapes.h"
#include "product/vector_squares.h"

// The functions that multiply matrices by vectors.
namespace vmkm::product {

// The code, operand and length of an added vector that is not there.
struct none {
    static constexpr bool array = false;
    static constexpr std::size_t arity = 0;
    template <class, class> using Operand = none;
};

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
        const auto b = [&] {
            if constexpr (hasAdded) return src3.view(src3Length);
            else return decltype(x){};
        }();
        const auto d = dst.view(Length{results});
        const VectorShape shape{terms, results, hasAdded, summing<T, Description>};
        const int order = terms == results && terms <= largestSquare ? terms : 1;
        Layout layout = !std::is_same_v<Description, PerElement> && areAdjacent<T>(src1, src2, src3, dst) ? adjacent : apart;
        if constexpr (array && std::is_same_v<Description, Standard>)
            if (layout == adjacent) {
                constexpr std::ptrdiff_t size = sizeof(T);
                const bool gapless = (!A::array || (a.objStride == stored.elements() * size && src1.rowStride == stored.width * size)) &&
                                     (!X::array || x.objStride == terms * size) && (!B::array || b.objStride == results * size) &&
                                     d.objStride == results * size;
                if ((x.objStride | d.objStride) % 16 == 0 && many.objects >= orders.alignedCount) layout = aligned;
                else if (gapless) layout = packed;
            }
        if constexpr (A::array && std::is_same_v<Description, PerObject>)
            if (layout == adjacent && src1.rowStride == stored.width * std::ptrdiff_t{sizeof(T)}) layout = packed;
        const int64_t count = many.objects, products = count * stored.elements();
        int64_t elements = (X::array ? count : 1) * terms + count * results;
        if constexpr (hasAdded) elements += (B::array ? count : 1) * results;
        else elements += (A::array ? count : 1) * stored.elements();
        const Work work{elements, (hasAdded ? gaxpyLimits : productLimits).template of<T, Description>(),
                        products / (layout == apart ? 4 : 16)};
        const RunKernel<Operands<T, Description>, VectorShape> run{kernels<T, Description>[layout][order], shape, order > 1};
        return inSlices(many, work, layout != apart, {}, run, a, x, b, d);
    }

private:
    template <class T, class Description>
    static constexpr Summing summing = sizeof(T) == 4 && std::is_same_v<Description, Standard> ? orders.others32f : orders.others;

    // Where the elements of rows and vectors are: apart; adjacent; adjacent without gaps within matrices or, where they have an object
    // stride, between vectors; adjacent, and object strides are multiples of 16 bytes, which changes the order of some sums.
    enum Layout { apart, adjacent, packed, aligned };
    template <class Description>
    static constexpr int layouts = std::is_same_v<Description, PerElement>  ? 1
                                   : !array                                 ? 2
                                   : std::is_same_v<Description, PerObject> ? 3
                                                                            : 4;

    template <class T, class Description>
    using Operands = std::conditional_t<std::is_same_v<Description, PerElement>, VectorOperands<T, Scattered>, VectorOperands<T, Listed>>;

    // The kernel for squares of order n, or for any shape if that is 1.
    template <class T, class Description, Layout layout, int n>
    static constexpr auto kernelFor() -> VectorKernel<Operands<T, Description>>* {
        using In = Operands<T, Description>;
        constexpr int column = 2 * (sizeof(T) / 8) + std::is_same_v<Description, PerObject>;
        if constexpr (n == 1) {
            constexpr bool oneByOne = layout == apart || summing<T, Description> == Summing::oneByOne;
            constexpr Adjacent elements = oneByOne ? Adjacent::none : A::transposed ? Adjacent::columns : Adjacent::rows;
            return vectorShapes<T, elements, In>;
        } else {
            constexpr bool isAligned = layout == aligned && column == 0;
            constexpr const SquareOrders& by = *(layout == apart ? orders.apart : isAligned ? orders.aligned : orders.squares[column]);
            constexpr auto order = squareOrder<by, n, false, hasAdded>;
            constexpr auto lastOrder = squareOrder<by, n, true, hasAdded>;
            constexpr bool oneMatrix = array && !A::array;
            if constexpr (array && layout == apart && std::is_same_v<Description, Standard>)
                return withStrides<T, apartKernel<T, order, lastOrder, n, oneMatrix, hasAdded, VectorOperands<T, Strided>>()>;
            else if constexpr (!array || layout == apart) return apartKernel<T, order, lastOrder, n, oneMatrix, hasAdded, In>();
            else if constexpr (std::is_same_v<Description, PerObject>) {
                if constexpr (column == 1 && orders.steppedSquares32f_L && n == 5) return steppedSquares<each>;
                else return adjacentKernel<T, by, n, each, A::transposed, layout == packed, In>();
            } else if constexpr (layout == packed && !A::array && column == 0 && n == 3) return packedTriples<order, hasAdded, B::array>;
            else if constexpr (layout == packed && A::array && column == 0 && (n <= 3 || !A::transposed))
                return withoutGaps<T, adjacentKernel<T, by, n, each, A::transposed, true, PackedVectors<T, n, A::transposed>>()>;
            else return withStrides<T, adjacentKernel<T, by, n, each, A::transposed, false, VectorOperands<T, Strided>>()>;
        }
    }
    template <class T, class Description>
    static constexpr auto kernels = kernelTable<Operands<T, Description>, VectorShape, layouts<Description>>([]<int layout, int n>() {
        return kernelFor<T, Description, Layout(layout), n>();
    });
};

}  // namespace vmkm::product
