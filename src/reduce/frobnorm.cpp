#include "reduce/runs.h"
#include "reduce/squares.h"

namespace vmkm::reduce {
namespace {

// The orders in which the squares of the elements are added up.

// Arrays, standard description, adjacent elements: matrices of order 3 to 6.
template <class T, int n> struct OfOrder;
template <> struct OfOrder<float, 3> : ByPlace<ByElements<3, "(((0+1)+8)+(2+3))+((4+5)+(6+7))">, ByColumns<3, 3, "0+1+2", "0+1+2">> {};
template <>
struct OfOrder<float, 4> : ByPlace<ByColumns<4, 4, "(0+1)+(2+3)", "(0+1)+(2+3)">, ByColumns<4, 4, "(0+1)+(2+3)", "(0+2)+(1+3)">> {};
template <> struct OfOrder<float, 5> : ByColumns<5, 5, "((0+1)+(2+3))+4", "((0+2)+(1+3))+4"> {};
template <> struct OfOrder<float, 6> : FourAndTwoColumns<"((0+1)+5)+((2+3)+4)", false> {};
template <> struct OfOrder<double, 3> : ByPlace<ByElements<3, "(((0+1)+8)+(2+5))+((3+4)+(6+7))">, ByColumns<3, 3, "0+1+2", "(0+2)+1">> {};
template <> struct OfOrder<double, 4> : ByColumns<4, 2, "((0+1)+(2+3))+((4+5)+(6+7))", "0+1"> {};
template <> struct OfOrder<double, 5> : ByColumns<5, 5, "((0+1)+(2+3))+4", "((0+1)+(2+3))+4"> {};
template <> struct OfOrder<double, 6> : ByColumns<6, 2, "((((0+1)+(2+3))+(g+h))+((4+5)+(6+7)))+(((8+9)+(a+b))+((c+d)+(e+f)))", "0+1"> {};
// Single precision, when all rows start on 16-byte boundaries if the first does.
using AlignedOfOrder6 = FourAndTwoColumns<"((0+1)+(2+3))+(4+5)", true>;

// Single matrices in single precision, of order 2 to 5.
template <bool adjacent, int n> struct SingleOfOrder : OfOrder<float, n> {};
template <bool adjacent> struct SingleOfOrder<adjacent, 2> : ByElements<2, "(0+1)+(2+3)"> {};
template <> struct SingleOfOrder<false, 3> : ByElements<3, "(0+3+6)+(1+4+7)+(2+5+8)"> {};
template <> struct SingleOfOrder<false, 4> : ByElements<4, "((0+4+8+c)+(1+5+9+d))+((2+6+a+e)+(3+7+b+f))"> {};
template <> struct SingleOfOrder<false, 5> : ByElements<5, "((0+5+4+a+f+e+k+o)+(1+6+9+b+g+j+l))+((2+7+c+h+m)+(3+8+d+i+n))"> {};

// Other arrays with strides: matrices of order 3, and those of 4 to 6 columns by rows.
using Order3 = ByElements<3, "0+1+2+4+3+5+8+6+7">;
template <class T, class D, Elements elements, int width, bool gapless> constexpr RowByRow byRows() {
    if (elements == Elements::adjacent) return {gapless && width > 4, gapless && width == 4, fullLanes<T>};
    if (std::is_same_v<T, double> && std::is_same_v<D, PerObject>) {
        if (width == 3) return {false, false, 2, gapless};
        return {.lastFirst = gapless};
    }
    return {gapless && width > 4, gapless && width == 4};
}

// All other shapes, in runs.
template <class X, class T, class D, Elements elements, class Terms> constexpr auto inRuns() {
    constexpr bool adjacent = elements == Elements::adjacent, single = std::is_same_v<T, float>;
    if constexpr (X::array && !adjacent) return SumOfRuns<Terms, InSteps<Stepping{8, single ? 8 : 4}>>{};
    else if constexpr (std::is_same_v<D, PerObject>) return SumOfRuns<Terms, Wide>{};
    else if constexpr (single && adjacent) return ContinuedSums<Terms, "(0+2)+(1+3)">{};
    else if constexpr (single) return ContinuedSums<Terms, "(0+1)+(2+3)">{};
    else if constexpr (X::array) return ContinuedSums<Terms, "0+1">{};
    else return SumOfRuns<Terms, InSteps<Stepping{8, 8}>>{};
}

// Pointers per element: the sums of two squares each are added up, then a last square.
template <class X, class T>
constexpr Stepping ofPairs = X::array ? Stepping{fullLanes<T>, fullLanes<T>} : Stepping{8, std::is_same_v<T, float> ? 8 : 4};

constexpr WorkLimits limits{{2500, 1800}, {1800, 1500}, {1600}, {1600}, {1500}, {2500}};

template <class X> struct FrobNorm {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Shape shape, Dense<T> dst, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto kernel = [=]<Elements elements>(auto objects, void*, const auto& results, const auto& matrices) {
            if constexpr (elements == Elements::scattered) reduceScattered(results.base, objects, matrices, shape);
            else if constexpr (!X::array && elements == Elements::strided)
                return reduceOneApart(results.base, matrices.base, matrices.rowStride, matrices.elemStride, shape);
            else if (!reduceSmall<D, elements>(results.base, objects, matrices, shape))
                reduceInRuns<D, elements>(results.base, objects, matrices, shape);
        };
        const Work work = workOn<T>(shape.elements() * count.objects, limits.of<T, D>());
        return forMembers<T>(count, work, {}, kernel, dst.view(Length{1}), src.view(shape));
    }

private:
    // Takes everything in registers: a view would go through memory.
    template <class T>
    [[gnu::noinline]] static vmkmStatusCode reduceOneApart(T* dst, const T* base, int64_t rowStride, int64_t elemStride, Shape shape) {
        const Strided<const T> view{base, 0, rowStride, elemStride};
        if (!reduceSmall<Standard, Elements::strided>(dst, 1, view, shape)) reduceInRuns<Standard, Elements::strided>(dst, 1, view, shape);
        return vmkmOk;
    }

    // Matrices that have an order of additions of their own; says whether they have.
    template <class D, Elements elements, class T, class View>
    [[gnu::always_inline]] static bool reduceSmall(T* dst, std::ptrdiff_t count, const View& view, Shape shape) {
        constexpr bool adjacent = elements == Elements::adjacent;
        const bool gapless = view.rowStride == shape.width * view.elemStride, square = shape.width == shape.height;

        const auto inOrder = [=](const auto& order, std::ptrdiff_t rowStride) __attribute__((always_inline)) {
            const auto sum = [=]<int members>(Constant<members>) __attribute__((always_inline)) {
                return [=](std::ptrdiff_t k) __attribute__((always_inline)) {
                    return order.of(Squares<Terms<Square, elements, T, members>>{{k, view}, rowStride});
                };
            };
            if constexpr (X::array) reduceInGroups<Root>(dst, count, sum(Constant<fullLanes<T>>{}), sum(Constant<1>{}));
            else store(dst, Root::of(sum(Constant<1>{})(0)));
        };
        if constexpr (!X::array) {
            const auto ofOrder = [&]<int n>(Constant<n>) __attribute__((always_inline)) {
                inOrder(SingleOfOrder<adjacent, n>{}, view.rowStride);
            };
            return std::is_same_v<T, float> && square && withConstant<2, 5>(shape.width, ofOrder);
        } else if constexpr (adjacent && std::is_same_v<D, Standard>) {
            return square && withConstant<3, 6>(shape.width, [&]<int n>(Constant<n>) {
                       if constexpr (n == 6 && std::is_same_v<T, float>)
                           if (!gapless && view.objStride % 16 == 0 && view.rowStride % 16 == 0)
                               return inOrder(AlignedOfOrder6{}, view.rowStride);
                       if ((n == 6 || (n == 5 && std::is_same_v<T, float>)) && gapless) inOrder(OfOrder<T, n>{}, n * sizeof(T));
                       else inOrder(OfOrder<T, n>{}, view.rowStride);  // slower than a constant
                   });
        } else {
            if (square && shape.width == 3) return inOrder(Order3{}, view.rowStride), true;
            constexpr int narrowest = !adjacent && std::is_same_v<T, double> && std::is_same_v<D, PerObject> ? 3 : 4;
            return withConstant<narrowest, 6>(shape.width, [&]<int width>(Constant<width>) {
                const auto by = [&]<RowByRow rows>() { inOrder(ByRows<width, rows>{shape.height}, view.rowStride); };
                if (gapless) by.template operator()<byRows<T, D, elements, width, true>()>();
                else by.template operator()<byRows<T, D, elements, width, false>()>();
            });
        }
    }

    template <class D, Elements elements, class T, class View>
    [[gnu::always_inline]] static void reduceInRuns(T* dst, std::ptrdiff_t count, const View& view, Shape shape) {
        // Single matrices in double precision are taken row by row, whether there are gaps or not.
        const bool oneRun = view.rowStride == shape.width * view.elemStride && (X::array || std::is_same_v<T, float>);
        const std::ptrdiff_t rows = oneRun ? 1 : shape.height, columns = oneRun ? shape.elements() : shape.width;
        const auto sum = [=]<int members>(Constant<members>, auto rowsOfEach) __attribute__((always_inline)) {
            return [=](std::ptrdiff_t k) __attribute__((always_inline)) {
                const Terms<Square, elements, T, members> squares(k, view);
                auto sums = inRuns<X, T, D, elements, Terms<Square, elements, T, members>>();
                for (std::ptrdiff_t i = 0; i < rowsOfEach; ++i) sums.add(squares.from(i * view.rowStride), columns);
                return sums.total();
            };
        };
        if constexpr (X::array && elements == Elements::adjacent)
            if (oneRun)
                return reduceInGroups<Root>(dst, count, sum(Constant<fullLanes<T>>{}, Constant<1>{}), sum(Constant<1>{}, Constant<1>{}));
        for (std::ptrdiff_t k = 0; k < count; ++k) store(dst + k, Root::of(sum(Constant<1>{}, rows)(k)));
    }

    template <class T, class View> static void reduceScattered(T* dst, std::ptrdiff_t count, const View& view, Shape shape) {
        const std::ptrdiff_t all = shape.elements();
        const bool inOrder = X::array && shape.width == 3 && shape.height == 3;
        const auto sum = [=]<int members>(Constant<members>) {
            return [=](std::ptrdiff_t k) {
                const auto matrix = asVectors<Elements::scattered>(view).member(k);
                const auto one = [&](std::ptrdiff_t e) { return Square::of(loadWhole<Side<T, members>>(matrix.at(0, e))); };
                const auto two = [&](std::ptrdiff_t p) { return one(2 * p) + one(2 * p + 1); };
                if (inOrder) return sumIn<T, inTurn>(9, one);
                const auto ofTwos = sumIn<T, ofPairs<X, T>>(all / 2, two);
                return all % 2 ? ofTwos + one(all - 1) : ofTwos;
            };
        };
        if (X::array && view.objStride == sizeof(T))  // elements of several members lie side by side
            return reduceInGroups<Root>(dst, count, sum(Constant<fullLanes<T>>{}), sum(Constant<1>{}));
        for (std::ptrdiff_t k = 0; k < count; ++k) store(dst + k, Root::of(sum(Constant<1>{})(k)));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmFrobNorm_m, FrobNorm<m>)
VMKM_EXPORT_ARRAYS(vmkmFrobNorm_ma, FrobNorm<ma>)

}  // namespace vmkm::reduce
