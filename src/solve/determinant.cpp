#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/elimination.h"
#include "solve/side_by_side.h"
#include "solve/tolerance.h"

namespace vmkm::inverse {
namespace {

// Determinants of orders 3 to 6. `a` holds the columns as rows: the minors of its first columns, those on the first rows of the matrices,
// lead to the determinant. Of order 4 there are two orders of additions.
template <bool strided, class Value, int n> Value determinant(const Elements<Value, n>& a) {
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
template <bool array, class T> Wide<T> determinant2(const Elements<Wide<T>, 2>& a) {
    const Wide<T> least = inAllLanes(tolerance<T>(2)), one = inAllLanes(T{1}), zero{};
    const auto exchanged = magnitude(a[1][0]) > magnitude(a[0][0]);
    const Wide<T> first = exchanged ? a[1][0] : a[0][0];
    const auto incomplete = magnitude(first) < least;
    const Wide<T> pivot = incomplete ? one : first, multiple = incomplete ? zero : (exchanged ? a[0][0] : a[1][0]) / pivot;
    const Wide<T> last = (exchanged ? a[0][1] : a[1][1]) - (exchanged ? a[1][1] : a[0][1]) * multiple;
    const Wide<T> sign = incomplete ? zero : exchanged ? -one : one;
    return magnitude(last) > least && (array || !incomplete) ? last * sign * pivot : zero;
}

template <bool array, Rows rows, int n, class T, class Source>
[[gnu::always_inline]] inline Wide<T> determinantsOfGroup(const Source& source) {
    Elements<Wide<T>, n> a, columns;
    loadGroup<rows, n, T>(source, a);
    if constexpr (n == 2) return determinant2<array, T>(a);
    else {
        for (int i = 0; i < n; ++i)
            for (int j = 0; j < n; ++j) columns[j][i] = a[i][j];
        constexpr bool strided = n == 4 && rows == Rows::apart && requires { source.elemStride; };
        return determinant<strided>(columns);
    }
}
template <bool array, Rows rows, int n, class T, class Source> [[gnu::noinline]] Wide<T> determinantsByCall(const Source& source) {
    return determinantsOfGroup<array, rows, n, T>(source);
}

template <bool array, Rows rows, int n, class T, class Source>
[[gnu::flatten]] void determinantsSideBySide(const Source source, T* dst, std::ptrdiff_t count) {
    constexpr int lanes = fullLanes<T>;
    inGroups<lanes>(count, [&](std::ptrdiff_t first, const Group<lanes>& group) {
        Wide<T> values;
        if constexpr (rows == Rows::gapless && n < 5) values = determinantsOfGroup<array, rows, n, T>(groupOf(source, first, group));
        else values = determinantsByCall<array, rows, n, T>(groupOf(source, first, group));
        for (int l = 0; l < lanes; ++l) store(dst + first + group[l], T{values[l]});
    });
}

// By elimination. What is below the tolerance counts as 0; in arrays, this 0 may be negative.
template <bool array, class T> T determinantOf(const typename Elimination<T>::Result& eliminated, T tolerance) {
    if (!array && !eliminated.complete) return 0;
    if (!(std::abs(eliminated.last) > tolerance)) return 0;
    return eliminated.last * (eliminated.complete ? eliminated.sign : 0) * eliminated.pivots;
}

constexpr int64_t mostOnOneThread = 14400;  // orders of all matrices together

template <class X> struct Determinant {
    using Many = std::conditional_t<X::array, Count, Once>;

    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> scratch, Dense<T> dst,
                                         Many count) {
        using enum Check;
        if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, count}, src, scratch, dst)) return failure;

        const int64_t order = shape.order;
        const auto slice = [&](int32_t first, int32_t objects, void* memory) -> vmkmStatusCode {
            const auto source = src.view(shape).from(first);
            T* const results = dst.base + first;
            const auto sideBySide = [&]<int n>() {
                if constexpr (!std::is_same_v<D, PerElement>)
                    if (src.elemStride == sizeof(T)) {
                        if (src.rowStride == n * sizeof(T))
                            return determinantsSideBySide<X::array, Rows::gapless, n, T>(source, results, objects);
                        return determinantsSideBySide<X::array, Rows::adjacent, n, T>(source, results, objects);
                    }
                determinantsSideBySide<X::array, Rows::apart, n, T>(source, results, objects);
            };
            const auto oneByOne = [&] {
                const Elimination<T> elimination(order, memory, tolerance<T>(order));
                for (int32_t k = 0; k < objects; ++k) {
                    const auto matrix = source.member(k);
                    const auto eliminated =
                        elimination.template run<true>(order, [&](std::ptrdiff_t i, std::ptrdiff_t j) { return load(matrix.at(i, j)); });
                    store(results + k, determinantOf<X::array>(eliminated, tolerance<T>(order)));
                }
            };
            withOrder(order, sideBySide, oneByOne);
            return vmkmOk;
        };
        if constexpr (X::array)
            if (order * count.objects > mostOnOneThread) {
                const int64_t nanoseconds = order <= 6 ? order * order / 4 : order * order * order / 4;
                return spread(count.objects, nanoseconds * count.objects, {scratch.base, sizeof(T) * order * (order + 1)}, slice);
            }
        return slice(0, count.objects, scratch.base);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDet_m, Determinant<m>)
VMKM_EXPORT_ARRAYS(vmkmDet_ma, Determinant<ma>)

}  // namespace vmkm::inverse
