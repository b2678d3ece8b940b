#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/elimination.h"
#include "solve/small_orders.h"
#include "solve/small_squares.h"
#include "solve/tolerance.h"

namespace vmkm {
namespace {

// Determinants of orders 3 to 6. `a` holds the columns as rows: the minors of its first columns, those on the first rows of the matrices,
// lead to the determinant. Of order 4 there are two orders of additions.
template <bool strided, class Value, int n> Value determinant(const SquareOf<Value, n>& a) {
    const auto on01 = minorsOnColumns<0, 1>(a);
    constexpr unsigned all = only(n) - 1;
    if constexpr (n == 3) {
        return expanded<2, Expansion("2-1+0")>(a, on01).on[all];
    } else if constexpr (n == 4) {
        constexpr auto three = strided ? Expansion("2-1+0", "2-1+0", "0-1+2") : Expansion("0-1+2", "0-1+2");
        return expanded<3, Expansion("1-0-2+3")>(a, expanded<2, three>(a, on01)).on[all];
    } else {
        const auto on0123 = expanded<3, Expansion("1-0-2+3", "3-0+1-2")>(a, expanded<2, Expansion("0-1+2", "2+0-1")>(a, on01));
        if constexpr (n == 5) return expanded<4, Expansion("0-3-1+2+4")>(a, on0123).on[all];
        else return expanded<5, Expansion("-0-4+1-2+3+5")>(a, expanded<4, Expansion("0-1+2-3+4", "4+0-1+2-3")>(a, on0123)).on[all];
    }
}

// As it comes from elimination; see determinantOf.
template <class T, class Value> Value determinant2(const SquareOf<Value, 2>& a, bool array) {
    constexpr T least = tolerance<T>(2);
    const Value one = Value{} + 1, zero{};
    const auto exchanged = magnitude(a[1][0]) > magnitude(a[0][0]);
    const Value first = exchanged ? a[1][0] : a[0][0];
    const auto incomplete = magnitude(first) < least;
    const Value pivot = incomplete ? one : first, multiple = incomplete ? zero : (exchanged ? a[0][0] : a[1][0]) / pivot;
    const Value last = (exchanged ? a[0][1] : a[1][1]) - (exchanged ? a[1][1] : a[0][1]) * multiple;
    const Value sign = incomplete ? zero : exchanged ? -one : one;
    return (magnitude(last) > least) & (array ? ~decltype(incomplete){} : ~incomplete) ? last * sign * pivot : zero;
}

// Machine code that several kernels share.
template <class Value, int n> [[gnu::noinline]] Value determinantByCall(const SquareOf<Value, n>& a) { return determinant<false>(a); }

template <bool gapless> struct SmallDeterminants {
    bool array;

    template <int n, class Source, class Destination>
    [[gnu::always_inline]] vmkmStatusCode operator()(Constant<n>, bool, const Source& source, const Destination& dst) const {
        using T = typename Source::Element;
        using Value = Side<T, Source::lanes>;
        SquareOf<Value, n> a, columns;
        loadSquares<gapless>(a, source);
        for (int i = 0; i < n; ++i)
            for (int j = 0; j < n; ++j) columns[j][i] = a[i][j];
        constexpr bool strided = n == 4 && Source::elements == Elements::strided;
        Value result;
        if constexpr (n == 2) result = determinant2<T>(a, array);
        else if constexpr (n < 6) result = determinant<strided>(columns);
        else result = determinantByCall(columns);
        storeRow<1>(&result, dst, 0);
        return vmkmOk;
    }
};

// By elimination. What is below the tolerance counts as 0; in arrays, this 0 may be negative.
template <bool array, class T> T determinantOf(const typename Elimination<T>::Result& eliminated, T tolerance) {
    if (!array && !eliminated.complete) return 0;
    if (!(std::abs(eliminated.last) > tolerance)) return 0;
    return eliminated.last * (eliminated.complete ? eliminated.sign : 0) * eliminated.pivots;
}

constexpr int32_t limit = 14400;  // orders of all matrices together

template <class X> struct Determinant {
    template <class T, class D>
    [[gnu::flatten]] static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> scratch,
                                                          Dense<T> dst, CountOf<X> many) {
        using enum Check;
        if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, many}, src, scratch, dst)) return failure;

        const int64_t order = shape.order;
        const auto run = [&]<Elements elements>() {
            const auto slice = [&](int32_t first, int32_t objects, void* memory) {
                const auto source = src.view(shape).from(first);
                const auto results = dst.view(Length{1}).from(first);
                constexpr int lanes = fullLanes<T>;
                if constexpr (elements == Elements::adjacent)
                    if (order >= 2 && order <= 4 && areGapless(order, source))
                        return quicklySideBySide<lanes, elements, 4>(order, objects, SmallDeterminants<true>{X::array}, source, results);
                const SmallDeterminants<false> kernel{X::array};
                if (order == 2) return quicklySideBySide<lanes, elements, 2>(order, objects, kernel, source, results);
                if (isSmall(order)) return sideBySide<lanes, elements>(order, objects, kernel, source, results);
                const Elimination<T> elimination(order, memory, tolerance<T>(order));
                return oneByOne(objects, [&](int k) {
                    const auto matrix = source.member(k);
                    const auto eliminated =
                        elimination.template run<true>(order, [&](std::ptrdiff_t i, std::ptrdiff_t j) { return load(matrix.at(i, j)); });
                    store(results.member(k).base, determinantOf<X::array>(eliminated, tolerance<T>(order)));
                    return vmkmStatusCode{vmkmOk};
                });
            };
            const int64_t nanoseconds = order <= 6 ? order * order / 4 : order * order * order / 4;
            const Scratch memory{scratch.base, sizeof(T) * order * (order + 1)};
            return inSlices(many, order * many.objects, limit, nanoseconds * many.objects, memory, slice);
        };
        return withElements<T>(run, src);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDet_m, Determinant<m>)
VMKM_EXPORT_ARRAYS(vmkmDet_ma, Determinant<ma>)

}  // namespace vmkm
