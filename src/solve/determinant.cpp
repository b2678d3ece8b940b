#include <xmmintrin.h>

#include "frame/road.h"
#include "solve/elimination.h"
#include "solve/minors.h"

namespace vmkm {
namespace {

// Determinants of orders 3 to 6. `a` holds the columns as rows: the minors of its first columns, those on the first rows of the matrices,
// lead to the determinant. Of order 4 there are two orders of additions.
template <bool strided, class Value, int n> [[gnu::always_inline]] inline Value determinant(const SquareOf<Value, n>& a) {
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
template <bool strided, class Value> Value determinant(const SquareOf<Value, 1>& a) { return a.all[0]; }
// By elimination: a determinant is not 0 unless the matrix is singular.
template <bool strided, class Value> [[gnu::always_inline]] inline Value determinant(const SquareOf<Value, 2>& columns) {
    const auto exchanged = magnitude(columns[0][1]) > magnitude(columns[0][0]);
    const auto row = [&](int i, int j) { return choose(exchanged, columns[j][1 - i], columns[j][i]); };
    const Value pivot = row(0, 0), multiple = choose(pivot == Value{}, row(1, 0), row(1, 0) / pivot),
                last = row(1, 1) - row(0, 1) * multiple;
    return choose(exchanged, -last, last) * pivot;
}

template <int n, class Source> [[gnu::always_inline]] inline auto determinantsInRegisters(const Source& source) {
    SquareOf<Side<typename Source::Element, Source::lanes>, n> a, columns;
    loadSquares(a, source);
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) columns[j][i] = a[i][j];
    constexpr bool strided = n == 4 && Source::elements == Elements::strided;
    return determinant<strided>(columns);
}
// Machine code that several kernels share.
template <int n, class Source> [[gnu::noinline]] auto determinantsByCall(const Source& source) {
    return determinantsInRegisters<n>(source);
}

// Whether nothing overflows, and no digit vanishes in a number that is too small, while `compute` stores its results. The processor takes
// note of it, which costs nothing.
template <class Compute> [[gnu::always_inline]] inline bool staysInRange(const Compute& compute) {
    constexpr unsigned lost = _MM_EXCEPT_OVERFLOW | _MM_EXCEPT_UNDERFLOW;
    const unsigned before = _mm_getcsr();
    if (before & lost) _mm_setcsr(before & ~lost);
    asm volatile("" ::: "memory");
    compute();
    asm volatile("" ::: "memory");
    const unsigned after = _mm_getcsr();
    if ((before | after) & lost) _mm_setcsr((after & ~lost) | (before & lost));
    return !(after & lost);
}

template <class T> struct DeterminantByElimination : Algorithm<T, vmkmOk> {
    static constexpr int leastKnown = largestKnown + 1;  // up to there, determinants are sums
    void* memory = nullptr;

    // Scaled, it is right for any matrix.
    template <class Source, class Destination> unsigned operator()(int n, bool scaled, const Source& source, const Destination& dst) const {
        using Real = Side<T, Source::lanes>;
        Buffer<Real, int> buffer(n, n);
        const Elimination<Real> a(buffer, n, memory);
        loadMatrices(a, source, n, n);
        UnboundedProduct<Real> determinants;
        if constexpr (Source::lanes == 1)
            if (scaled) {
                const auto scales = static_cast<Real*>(__builtin_alloca(2 * n * sizeof(Real)));
                Elimination<Real>::scale(a, scales, scales + n);
                for (int i = 0; i < 2 * n; ++i) determinants.multiplyPowerOfTwo(1 / scales[i]);
            }
        const auto pivots = Elimination<Real>::multiply(determinants, a);
        const unsigned out = scaled ? 0 : objectsIn(pivots.areExtreme());
        for (int l = 0; l < Source::lanes && !out; ++l) store(dst[l].at(0, 0), determinants.of(l));
        return out;
    }
};

// The same for one matrix of small order, as the sum that it is: so it stays exact if the terms are.
template <Elements elements, class Source, class Destination>
[[gnu::noinline, gnu::noclone, gnu::cold]] void determinantOfScaled(int n, const Source& source, const Destination& dst) {
    using T = typename Destination::Element;
    Buffer<T, int> copy(n, n);
    const Elimination<T> a(copy, n);
    T scales[2 * largestKnown], sum = 0;
    loadMatrices(a, source, n, n);
    Elimination<T>::scale(a, scales, scales + n);
    const auto scaled = together<elements>(Strided<const T>{a[0], 0, n * std::ptrdiff_t{sizeof(T)}, sizeof(T)}, 0, Group<1>{});
    const auto compute = [&] {
        withConstant<1, largestKnown>(n, [&]<int order>(Constant<order>) { sum = determinantsByCall<order>(scaled); });
    };
    if (!staysInRange(compute)) return void(DeterminantByElimination<T>{}(n, true, source, dst));
    UnboundedProduct<T> determinant;
    determinant.multiply(sum);
    for (int i = 0; i < 2 * n; ++i) determinant.multiplyPowerOfTwo(1 / scales[i]);
    store(dst[0].at(0, 0), determinant.of(0));
}

constexpr int32_t limit = 14400;  // orders of all matrices together

template <class X> struct Determinant {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> scratch, Dense<T> dst,
                                         CountOf<X> many) {
        if (const auto failure = UsualChecks::failure({shape, many}, src, scratch, dst)) return failure;

        const int64_t order = shape.order;
        const auto kernel = [=]<Elements how>(auto objects, void* memory, const auto& source, const auto& results) -> vmkmStatusCode {
            const auto ofSmall = [&]<int n>(Constant<n>) {
                const auto compute = [&]<int lanes>(std::ptrdiff_t first, std::ptrdiff_t count, Constant<lanes>) {
                    const auto matrices = source.from(first);  // a copy, which stays in registers
                    T* const determinants = results.member(first).base;
                    inGroups<lanes>(
                        count, [&](std::ptrdiff_t k, const auto& group) __attribute__((always_inline)) {
                            const auto from = together<how>(matrices, k, group);
                            const auto values = [&]() __attribute__((always_inline)) {
                                if constexpr (n > 4 || lanes == 1) return determinantsByCall<n>(from);
                                else return determinantsInRegisters<n>(from);
                            }
                            ();
                            if (k + lanes <= count) [[likely]]
                                std::memcpy(static_cast<void*>(determinants + k), &values, sizeof values);
                            else
                                for (int l = 0; k + l < count; ++l) store(determinants + k + l, numberOf(l, values));
                        });
                };
                constexpr int atOnce = 256;
                for (int first = 0; first < objects; first += atOnce) {
                    const int count = std::min(atOnce, objects - first);
                    if (count > 1 && staysInRange([&] { compute(first, count, Constant<fullLanes<T>>{}); })) [[likely]]
                        continue;
                    for (int k = first; k < first + count; ++k) {
                        if (staysInRange([&] { compute(k, 1, Constant<1>{}); })) continue;
                        const Group<1> one{};
                        determinantOfScaled<how == Elements::strided ? how : Elements::adjacent>(n, together<how>(source, k, one),
                                                                                                 together<how>(results, k, one));
                    }
                }
            };
            if (withConstant<1, largestKnown>(order, ofSmall)) return vmkmOk;
            return sideBySide<how>(shape.order, objects, DeterminantByElimination<T>{{}, memory}, listed(source), results);
        };
        const int64_t nanoseconds = order <= 6 ? order * order / 4 : order * order * order / 4;
        return forMembers<T>(many, {order * many.objects, {limit}, nanoseconds * many.objects, independent},
                             {scratch.base, sizeof(T) * order * (order + 1)}, kernel, src.view(shape), dst.view(Length{1}));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDet_m, Determinant<m>)
VMKM_EXPORT_ARRAYS(vmkmDet_ma, Determinant<ma>)

}  // namespace vmkm
