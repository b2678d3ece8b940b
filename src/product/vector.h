#pragma once
#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/threads.h"
#include "product/vector_shapes.h"
#include "product/vector_squares.h"

// The functions that multiply matrices by vectors.
namespace vmkm {

// The code, operand and length of an added vector that is not there.
struct none {
    static constexpr bool array = false;
    static constexpr std::size_t arity = 0;
    template <class, class> using Operand = none;
    none view(none) const { return {}; }
    none from(std::ptrdiff_t) const { return {}; }
};

// The work, in elements, up to which a call stays on its thread. By element type and description: 32f, 32f_L, 64f, 64f_L.
struct WorkLimits {
    int adjacent[4], apart[4], perElement[2];

    template <class T, class Description> constexpr int of(bool isAdjacent) const {
        constexpr int type = sizeof(T) / 8;
        if (std::is_same_v<Description, PerElement>) return perElement[type];
        return (isAdjacent ? adjacent : apart)[2 * type + std::is_same_v<Description, PerObject>];
    }
};
inline constexpr WorkLimits productLimits{{2500, 3600, 3600, 3600}, {1440, 1440, 1440, 1440}, {1440, 1440}};
inline constexpr WorkLimits gaxpyLimits{{7000, 7000, 5000, 6000}, {5000, 500, 5000, 5000}, {4500, 7000}};

// dst = src1 src2 + src3, for arrays of any of these.
template <const VectorOrders& orders, class A, class X, class B = none> struct MatrixVector {
    static constexpr Each each{A::array, X::array, B::array};
    static constexpr bool array = A::array || X::array, hasAdded = !std::is_same_v<B, none>;
    using D = std::conditional_t<array, va, v>;
    using Many = std::conditional_t<array, Count, Once>;
    using AddedLength = std::conditional_t<hasAdded, Length, none>;

    template <class T, class Description>
    static vmkmStatusCode implementation(typename A::template Operand<Description, const T> src1, Shape stored,
                                         typename X::template Operand<Description, const T> src2, Length src2Length,
                                         typename B::template Operand<Description, const T> src3, AddedLength src3Length,
                                         typename D::template Operand<Description, T> dst, Many many) {
        const auto [terms, results] = A::transposed ? stored.transposed() : stored;
        bool positive = stored.positive() && src2Length.length > 0, fit = src2Length.length == terms;
        if constexpr (hasAdded) positive = positive && src3Length.length > 0, fit = fit && src3Length.length == results;
        using enum Check;
        if (const vmkmStatusCode failure =
                Checks<nulls, counts, sizes, shapes, strides, offsets>::failure(Sizes{positive, many.objects, fit}, src1, src2, src3, dst))
            return failure;

        const auto a = used<A>(src1, stored);
        const auto x = src2.view(src2Length), d = dst.view(Length{results});
        const auto b = src3.view(src3Length);
        const Layout layout = layoutOf<T>(src1.view(stored), x, b, d, many.objects);
        if constexpr (array) {
            const int64_t count = many.objects;
            int64_t work = (X::array ? count : 1) * terms + count * results;
            if constexpr (hasAdded) work += (B::array ? count : 1) * results;
            else work += (A::array ? count : 1) * stored.elements();
            if (work > (hasAdded ? gaxpyLimits : productLimits).template of<T, Description>(layout != Layout::apart)) {
                spread(many.objects, count * stored.elements() / (layout == Layout::apart ? 5 : 16), [&](int32_t first, int32_t objects) {
                    multiply<T, Description>(layout, objects, {terms, results}, a.from(first), x.from(first), b.from(first), d.from(first));
                });
                return vmkmOk;
            }
        }
        multiply<T, Description>(layout, many.objects, {terms, results}, a, x, b, d);
        return vmkmOk;
    }

private:
    enum class Layout { apart, adjacent, aligned };  // elements; aligned: adjacent, and object strides in multiples of 16 bytes

    template <class T, class A1, class X1, class B1, class D1>
    static Layout layoutOf(const A1& stored, const X1& x, const B1& b, const D1& d, int32_t count) {
        const auto adjacent = []<class View>(const View& view) {
            if constexpr (requires { view.elemStride; }) return view.elemStride == sizeof(T);
            else return !isVector<View>;
        };
        if (!(adjacent(stored) && adjacent(x) && adjacent(b) && adjacent(d))) return Layout::apart;
        if constexpr (requires { x.rowStride + x.objStride + d.objStride; })
            if ((x.objStride | d.objStride) % 16 == 0 && count >= orders.alignedCount) return Layout::aligned;
        return Layout::adjacent;
    }

    template <class T, class Description, class A1, class X1, class B1, class D1>
    [[gnu::noinline]] static void multiply(Layout layout, std::ptrdiff_t count, Shape shape, const A1& a, const X1& x, const B1& b,
                                           const D1& d) {
        constexpr bool perElement = std::is_same_v<Description, PerElement>;
        constexpr int column = 2 * (sizeof(T) / 8) + std::is_same_v<Description, PerObject>;
        const auto square = [&]<int n>() {
            if constexpr (!array) {
                if (perElement || layout == Layout::apart) multiplyOne<T, *orders.apart, n>(a, x, b, d);
                else multiplyOne<T, *orders.squares[column], n>(a, x, b, d);
            } else {
                if constexpr (!perElement)
                    if (layout != Layout::apart) return multiplyAdjacent<T, n, column>(layout, count, a, x, b, d);
                multiplyScatteredSquares<T, *orders.apart, n, A::array>(count, a, x, b, d);
            }
        };
        switch (shape.width == shape.height ? shape.width : 0) {
            case 2:
                return square.template operator()<2>();
            case 3:
                return square.template operator()<3>();
            case 4:
                return square.template operator()<4>();
            case 5:
                return square.template operator()<5>();
            case 6:
                return square.template operator()<6>();
        }
        constexpr Summing summing = column == 0 ? orders.others32f : orders.others;
        if constexpr (!perElement && summing != Summing::oneByOne)
            if (layout != Layout::apart && shape.width >= (summing == Summing::byEight ? 8 : fullLanes<T>))
                return multiplyShapes < T, summing,
                       A::transposed ? Adjacent::columns : Adjacent::rows > (count, shape.width, shape.height, a, x, b, d);
        multiplyShapes<T, Summing::oneByOne, Adjacent::none>(count, shape.width, shape.height, a, x, b, d);
    }

    template <class T, int n, int column, class A1, class X1, class B1, class D1>
    static void multiplyAdjacent(Layout layout, std::ptrdiff_t count, const A1& a, const X1& x, const B1& b, const D1& d) {
        const auto multiplyBy = [&]<const SquareOrders & order>(std::ptrdiff_t first, std::ptrdiff_t objects) {
            multiplyAdjacentSquares<T, order, n, each, A::transposed>(objects, a.from(first), x.from(first), b.from(first), d.from(first));
        };
        constexpr const SquareOrders& ordersOfAll = *orders.squares[column];
        if constexpr (column == 0) {
            if (layout == Layout::aligned) return multiplyBy.template operator()<*orders.aligned>(0, count);
            if constexpr (n == 3 && !A::array) {
                const auto gapless = []<class View>(const View& view, bool isArray) {
                    if constexpr (isVector<View>) return !isArray || view.objStride == 3 * sizeof(T);
                    else return true;
                };
                if (gapless(x, true) && gapless(b, B::array) && gapless(d, true)) {
                    const std::ptrdiff_t left = count % 4;
                    multiplyTriples<each>(count - left, a, x, b, d);
                    return multiplyBy.template operator()<ordersOfAll>(count - left, left);
                }
            }
        }
        if constexpr (column == 1 && orders.steppedSquares32f_L && n == 5)
            if (count % 2) {
                multiplyBy.template operator()<steppedColumns32f>(count - 1, 1);
                return multiplyBy.template operator()<ordersOfAll>(0, count - 1);
            }
        multiplyBy.template operator()<ordersOfAll>(0, count);
    }
};

}  // namespace vmkm
