#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/cholesky.h"
#include "solve/small_orders.h"

namespace vmkm {
namespace {

constexpr WorkLimits limits{{7500}, {2000}, {2000}, {720, 2000}, {2000}};

// A pivot up to this counts as none.
template <class T, class Description, bool array> constexpr T pivotTolerance(Elements elements, int order) {
    if (elements == Elements::scattered && order == 3) return 0x1p-23;
    if (elements == Elements::strided && array && sizeof(T) == 8 && std::is_same_v<Description, Standard> && (order < 3 || order > 5))
        return 0x1p-52;
    return 0;
}

// How many elements of the factor, row by row, are written when the pivot of this row fails.
constexpr int writtenBefore(int failedRow, Elements elements, int order) {
    const int rowsAbove = failedRow * (failedRow + 1) / 2;
    if (elements != Elements::scattered) return rowsAbove + failedRow;
    return failedRow == 1 && order != 4 ? 0 : rowsAbove;
}

// Replaces the lower triangles by their factors. Returns the row in which a pivot fails, or n.
template <int n, class Value, class T> [[gnu::always_inline]] inline int decompose(Value (&a)[n][n], T tolerance) {
#pragma GCC unroll 6
    for (int i = 0; i < n; ++i) {
#pragma GCC unroll 6
        for (int j = 0; j <= i; ++j) {
#pragma GCC unroll 6
            for (int k = 0; k < j; ++k) a[i][j] = a[i][j] - a[i][k] * a[j][k];
            if (j < i) a[i][j] = a[i][j] * a[j][j];
        }
        if (any(a[i][i] <= tolerance)) return i;
        a[i][i] = 1 / squareRoot(a[i][i]);
    }
    return n;
}

template <class T> struct SmallDecomposition {
    T tolerance;

    template <int n, class Source, class Destination>
    vmkmStatusCode operator()(Constant<n>, bool alone, const Source& from, const Destination& to) const {
        Side<T, Source::lanes> a[n][n];
        forEachConstant<n>([&]<int i>(Constant<i>) { loadRow<i + 1>(a[i], from, i); });
        const int failed = decompose(a, tolerance);
        if (failed == n) {
            forEachConstant<n>([&]<int i>(Constant<i>) { storeRow<i + 1>(a[i], to, i); });
            return vmkmOk;
        }
        int left = alone ? writtenBefore(failed, Source::elements, n) : 0;
        for (int i = 0; i < n; ++i)
            for (int j = 0; j <= i && left; ++j, --left) store(to[0].at(i, j), numberOf(0, a[i][j]));
        return vmkmErrNotPositiveDefinite;
    }
};

// The same for any order, in the destination.
template <Stepping by, class T, class A, class L> [[gnu::noinline]] vmkmStatusCode decompose(const A& a, const L& l, int n, T tolerance) {
    for (int i = 0; i < n; ++i) {
        const auto rest = [&](int j) {
            return lessProducts<by>(load(a.at(i, j)), j, [&](std::ptrdiff_t k) { return load(l.at(i, k)) * load(l.at(j, k)); });
        };
        for (int j = 0; j < i; ++j) store(l.at(i, j), rest(j) * load(l.at(j, j)));
        const T pivot = rest(i);
        if (pivot <= tolerance) return vmkmErrNotPositiveDefinite;
        store(l.at(i, i), 1 / squareRoot(pivot));
    }
    return vmkmOk;
}

template <class X> struct CholeskyDecomposition {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, typename X::template Operand<D, T> dst,
                                         SquareShape shape, CountOf<X> many) {
        using enum Check;
        if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, many}, src, dst)) return failure;
        const int64_t n = shape.order, work = n * n * many.objects;
        const auto run = [&]<Elements elements>() {
            const T tolerance = pivotTolerance<T, D, X::array>(elements, n);
            const auto slice = [&](int32_t first, int32_t objects, void*) {
                const auto a = src.view(shape).from(first);
                const auto l = dst.view(shape).from(first);
                if (isSmall(n))
                    return sideBySide<lanesFor<X, T>, elementsFor<X>(elements)>(n, objects, SmallDecomposition<T>{tolerance}, a, l);
                return oneByOne(objects, [&](int k) { return decompose<longSums<T, elements>>(a.member(k), l.member(k), n, tolerance); });
            };
            const int64_t nanoseconds = isSmall(n) ? work / 2 : 2 * work;
            return inSlices(many, work, limits.of<T, D>().when(elements == Elements::adjacent), nanoseconds, {}, slice);
        };
        return withElements<T>(run, src, dst);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCholeskyDecomp_m, CholeskyDecomposition<m>)
VMKM_EXPORT_ARRAYS(vmkmCholeskyDecomp_ma, CholeskyDecomposition<ma>)

}  // namespace vmkm
