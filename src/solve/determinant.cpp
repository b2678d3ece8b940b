#include <xmmintrin.h>

#include "solve/elimination.h"
#include "solve/groups.h"
#include "solve/minors.h"
#include "solve/unbounded.h"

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
template <bool strided, class Value> Value determinant(const SquareOf<Value, 1>& a) { return a.all[0]; }
// By elimination: a determinant is not 0 unless the matrix is singular.
template <bool strided, class Value> Value determinant(const SquareOf<Value, 2>& columns) {
    const auto exchanged = magnitude(columns[0][1]) > magnitude(columns[0][0]);
    const auto row = [&](int i, int j) { return choose(exchanged, columns[j][1 - i], columns[j][i]); };
    const Value pivot = row(0, 0), multiple = choose(pivot == Value{}, row(1, 0), row(1, 0) / pivot),
                last = row(1, 1) - row(0, 1) * multiple;
    return choose(exchanged, -last, last) * pivot;
}

template <class Value, int n, class Source> Value determinantsOf(const Source& source) {
    SquareOf<RealOf<typename Source::Element, Source::lanes>, n> a;
    SquareOf<Value, n> columns;
    loadSquares(a, source);
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) columns[j][i] = a[i][j];
    constexpr bool strided = n == 4 && Source::elements == Elements::strided;
    return determinant<strided>(columns);
}

// The determinant of one matrix of any order, which is used up. Each pivot is the largest element of its row: so that this means something,
// rows and columns first get units of their own. Rows go first, to the upper end of what a number can hold: so nothing vanishes that
// counts.
template <class T, class Number, class Rows> Unbounded<T> determinantInUnits(Rows& a, int n) {
    Unbounded<T> determinant = 1;
    const auto changeUnit = [&](Number largest, int64_t exponent, const auto& element) {
        const Unbounded<T> unit(1, Unbounded<T>(largest).exponent - exponent);
        for (int i = 0; i < n && !(largest == 0); ++i) element(i) = static_cast<Number>(element(i) / unit);
        determinant = determinant * unit;
    };
    const auto largestOf = [&](const auto& element) {
        Number largest = 0;
        for (int i = 0; i < n; ++i) largest = magnitude(element(i)) > largest ? magnitude(element(i)) : largest;
        return largest;
    };
    for (int i = 0; i < n; ++i) {
        const auto element = [&](int j) -> Number& { return a[i][j]; };
        changeUnit(largestOf(element), std::numeric_limits<T>::max_exponent - 1, element);
    }
    for (int j = 0; j < n; ++j) {
        const auto element = [&](int i) -> Number& { return a[i][j]; };
        changeUnit(largestOf(element), 0, element);
    }
    for (int k = 0; k < n; ++k) {
        int pivot = k;
        for (int j = k + 1; j < n; ++j)
            if (magnitude(a[k][j]) > magnitude(a[k][pivot])) pivot = j;
        if (pivot != k) {
            determinant = -determinant;
            for (int i = k; i < n; ++i) std::swap(a[i][k], a[i][pivot]);
        }
        determinant = determinant * Unbounded<T>(a[k][k]);
        const Number reciprocal = a[k][k] == 0 ? a[k][k] : 1 / a[k][k];  // else a NaN would follow
        for (int j = k + 1; j < n; ++j) a[k][j] = a[k][j] * reciprocal;
        for (int i = k + 1; i < n; ++i)
            for (int j = k + 1; j < n; ++j) a[i][j] = a[i][j] - a[k][j] * a[i][k];
    }
    return determinant;
}

// Whether nothing overflows, and no digit vanishes in a number that is too small, while `compute` stores its results. The processor takes
// note of it.
template <class Compute> bool staysInRange(const Compute& compute) {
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

template <class T> struct Determinants : Algorithm<T, vmkmOk> {
    void* memory;

    // Orders up to 6 are sums. Whether those of groups stay in range is up to the caller, who asks for many at once: it takes longer than a
    // small determinant.
    template <int n, class Source, class Destination> bool operator()(Constant<n>, const Source& source, const Destination& dst) const {
        const auto compute = [&] {
            const auto sums = determinantsOf<RealOf<T, Source::lanes>, n>(source);
            storeRow<1>(&sums, dst, 0);
        };
        if constexpr (Source::lanes == 1) return !staysInRange(compute);
        else return compute(), false;
    }
    template <class Source, class Destination> bool operator()(int n, const Source& source, const Destination& dst) const {
        using Real = RealOf<T, Source::lanes>;
        Buffer<Real, int> buffer(n, n);
        const Elimination<Real> a(buffer, n, memory);
        loadMatrices(a, source, n, n);
        UnboundedProduct<Real> determinants;
        const bool inDoubt = any(Elimination<Real>::multiply(determinants, a).areExtreme());
        for (int l = 0; l < Source::lanes && !inDoubt; ++l) store(dst[l].at(0, 0), determinants.of(l));
        return inDoubt;
    }
    // The sum in numbers without bounds stays exact if its terms are.
    template <class Source, class Destination> bool alone(int n, const Source& source, const Destination& dst) const {
        Unbounded<T> determinant;
        const auto known = [&]<int order>(Constant<order>) { determinant = determinantsOf<Unbounded<T>, order>(source); };
        if (!withConstant<1, largestKnown>(n, known)) {
            if (!(*this)(n, source, dst)) return false;
            Buffer<T, int> own(n, n);
            const Elimination<T> a(own, n, memory);
            loadMatrices(a, source, n, n);
            if (n <= largestInBuffer) {
                Buffer<Unbounded<T>, int> unbounded(n, n);
                for (int i = 0; i < n; ++i) std::copy_n(a[i], n, unbounded[i]);
                determinant = determinantInUnits<T, Unbounded<T>>(unbounded, n);
            } else {
                determinant = determinantInUnits<T, T>(a, n);
            }
        }
        store(dst[0].at(0, 0), static_cast<T>(determinant));
        return false;
    }
};

constexpr int32_t limit = 14400;  // orders of all matrices together

template <class X> struct Determinant {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> scratch, Dense<T> dst,
                                         CountOf<X> many) {
        if (const auto failure = UsualChecks::failure({shape, many}, src, scratch, dst)) return failure;
        const int order = shape.order;
        const auto kernel = [=]<Elements how>(auto objects, void* memory, const auto& source, const auto& results) -> vmkmStatusCode {
            const Determinants<T> determinants{{}, memory};
            if (order > largestKnown) return computeMembers<how>(determinants, order, objects, source, results);
            const auto compute = [&](std::ptrdiff_t first, auto count) {
                computeMembers<how>(determinants, order, count, source.from(first), results.from(first));
            };
            constexpr int32_t atOnce = 256;
            for (int32_t first = 0; first < objects; first += atOnce) {
                const int32_t count = std::min<int32_t>(atOnce, objects - first);
                if (count > 1 && staysInRange([&] { compute(first, count); })) continue;
                for (int32_t k = first; k < first + count; ++k) compute(k, Constant<1>{});
            }
            return vmkmOk;
        };
        const int64_t n = order, nanoseconds = n * n * (n <= largestKnown ? 1 : n) / 4;
        return forMembers<T>(many, {n * many.objects, {limit}, nanoseconds * many.objects, independent},
                             {scratch.base, sizeof(T) * n * (n + 1)}, kernel, src.view(shape), dst.view(Length{1}));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDet_m, Determinant<m>)
VMKM_EXPORT_ARRAYS(vmkmDet_ma, Determinant<ma>)

}  // namespace vmkm
