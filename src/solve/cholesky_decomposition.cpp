#include "arithmetic/steps.h"
#include "frame/road.h"
#include "solve/groups.h"

// The Cholesky factor L of A = L L^T, in the lower triangle of a matrix: the reciprocals of L's diagonal elements stand on the diagonal,
// so that no solution divides. Nothing above the diagonal is read or written.
namespace vmkm {
namespace {

// Returns which of the matrices have a pivot up to `tolerance`.
template <Stepping by, class Real, class Rows, class Order>
[[gnu::always_inline]] inline Mask<Real> decompose(Rows& a, Order order, NumberOf<Real> tolerance) {
    const int n = order;
    const Real none{}, one = none + 1;
    Mask<Real> failed = one < none;
#pragma GCC unroll 6
    for (int j = 0; j < n; ++j) {
        const auto upper = a[j];
        const auto rest = [&](const auto& row) __attribute__((always_inline)) {
            return sumFrom<by, Real>(row[j], j, [&](std::ptrdiff_t k) { return -(Real(row[k]) * Real(upper[k])); });
        };
        const Real pivot = rest(upper), reciprocal = one / squareRoot(pivot);
        failed = failed | (pivot <= none + tolerance);
        upper[j] = reciprocal;
#pragma GCC unroll 6
        for (int i = j + 1; i < n; ++i) {
            const auto row = a[i];
            row[j] = rest(row) * reciprocal;
        }
    }
    return failed;
}

// Positive definite matrices have their largest element on the diagonal. The unit of the factors is the root of that of the matrix.
template <Stepping by, class T, class Rows> [[gnu::noinline]] bool decomposeInUnits(Rows& a, int n) {
    T largest = 0;
    for (int i = 0; i < n; ++i) largest = larger(magnitude(T(a[i][i])), largest);
    const T unit = largest < 1 ? powerOfTwo(squareRoot(largest)) : 1, reciprocal = 1 / unit;
    const auto scale = [&](T ofDiagonal, T below) {
        for (int i = 0; i < n; ++i) {
            const auto row = a[i];
            for (int j = 0; j <= i; ++j) row[j] = row[j] * (i == j ? ofDiagonal : below);
        }
    };
    scale(reciprocal, reciprocal), scale(reciprocal, reciprocal);  // in two steps: the square may be out of range
    const bool failed = decompose<by, T>(a, n, 0);
    scale(reciprocal, unit);
    return failed;
}

template <class T, Stepping by> struct CholeskyDecomposition : Algorithm<T, vmkmErrNotPositiveDefinite> {
    static constexpr bool quickAlone = true;
    template <class Order, class Source, class Destination>
    unsigned operator()(Order n, bool careful, const Source& src, const Destination& dst) const {
        using Real = Side<T, Source::lanes>;
        constexpr bool mayBeCareful = std::is_same_v<Real, T> && std::is_same_v<Order, int>;
        if constexpr (mayBeCareful)
            if (this->isLarge(n)) {
                const auto rows = copiedRows<Source::elements>(src[0], dst[0], n, ToDiagonal{});
                return decomposeInUnits<by, T>(rows, n);
            }
        constexpr T leastUsual = std::numeric_limits<T>::min() / std::numeric_limits<T>::epsilon();  // below it, products may vanish
        Buffer<Real, Order> a(n, n);
        loadMatrices(a, src, n, ToDiagonal{});
        const unsigned out = [&]() -> unsigned {
            if constexpr (mayBeCareful)
                if (careful) return decomposeInUnits<by, T>(a, n);
            return objectsIn(decompose<by, Real>(a, n, leastUsual));
        }();
        if (!out) storeMatrices(a, dst, n, ToDiagonal{}, [](auto i) { return i; });
        return out;
    }
};

constexpr WorkLimits limits{{7500}, {2000}, {2000}, {720, 2000}, {2000}};

template <class X> struct CholeskyDecomp {
    template <class T, class D>
    [[gnu::always_inline]] static vmkmStatusCode implementation(typename X::template Operand<D, const T> src,
                                                                typename X::template Operand<D, T> dst, SquareShape shape,
                                                                CountOf<X> many) {
        if (const auto failure = UsualChecks::failure({shape, many}, src, dst)) return failure;
        const int64_t n = shape.order, elements = n * n * many.objects;
        const auto kernel = [=]<Elements how>(auto objects, void*, const auto&... views) __attribute__((always_inline)) {
            constexpr Stepping by = sizeof(T) == 8 && how != Elements::adjacent ? Stepping{8, 4} : Stepping{8, 8};
            return sideBySide<how>(shape.order, objects, CholeskyDecomposition<T, by>{}, views...);
        };
        return forMembers<T>(many, {elements, limits.of<T, D>(), elements * n / 8, independent}, {}, kernel, listed(src.view(shape)),
                             listed(dst.view(shape)));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCholeskyDecomp_m, CholeskyDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmCholeskyDecomp_ma, CholeskyDecomp<ma>)

}  // namespace vmkm
