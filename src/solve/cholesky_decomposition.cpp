#include "arithmetic/steps.h"
#include "solve/groups.h"

// The Cholesky factor L of A = L L^T, in the lower triangle of a matrix: the reciprocals of L's diagonal elements stand on the diagonal,
// so that no solution divides. Nothing above the diagonal is read or written.
namespace vmkm {
namespace {

// Returns which of the matrices have a pivot up to `tolerance`.
template <Stepping by, class Real, class Rows> Mask<Real> decompose(Rows& a, const int n, NumberOf<Real> tolerance) {
    const Real none{}, one = none + 1;
    Mask<Real> failed = one < none;
#pragma GCC unroll 6
    for (int j = 0; j < n; ++j) {
        const auto upper = a[j];
        const auto rest = [&](const auto& row) {
            return sumFrom<by, Real>(row[j], j, [&](std::ptrdiff_t k) { return -(Real(row[k]) * Real(upper[k])); });
        };
        const Real pivot = rest(upper), reciprocal = one / squareRoot(pivot);
        failed = failed | (pivot <= none + tolerance);
        upper[j] = reciprocal;
        for (int i = j + 1; i < n; ++i) {
            const auto row = a[i];
            row[j] = rest(row) * reciprocal;
        }
    }
    return failed;
}

// Positive definite matrices have their largest element on the diagonal. The unit of the factors is the root of that of the matrix.
template <Stepping by, class T, class Rows> bool failsInUnits(const Rows& a, int n) {
    T largest = 0;
    for (int i = 0; i < n; ++i) largest = larger(magnitude(T(a[i][i])), largest);
    const T unit = largest < 1 ? powerOfTwo(squareRoot(largest)) : 1, reciprocal = 1 / unit;
    const auto scale = [&](T ofDiagonal, T below) {
        for (int i = 0; i < n && unit != 1; ++i)
            for (int j = 0; j <= i; ++j) a[i][j] = a[i][j] * (i == j ? ofDiagonal : below);
    };
    scale(reciprocal, reciprocal), scale(reciprocal, reciprocal);  // in two steps: the square may be out of range
    const bool failed = decompose<by, T>(a, n, 0);
    scale(reciprocal, unit);
    return failed;
}

template <class T, Stepping by> struct CholeskyDecomposition : Algorithm<T, vmkmErrNotPositiveDefinite> {
    static constexpr T leastUsual = std::numeric_limits<T>::min() / std::numeric_limits<T>::epsilon();  // below it, products may vanish

    template <class Order, class Source, class Destination> bool operator()(Order n, const Source& src, const Destination& dst) const {
        using Real = RealOf<T, Source::lanes>;
        Buffer<Real, Order> a(n, n);
        loadMatrices(a, src, n, ToDiagonal{});
        const bool inDoubt = any(decompose<by, Real>(a, n, leastUsual));
        if (!inDoubt) storeMatrices(a, dst, n, ToDiagonal{});
        return inDoubt;
    }
    template <class Source, class Destination> bool alone(int n, const Source& src, const Destination& dst) const {
        return failsInCopy<Source::elements>(src[0], dst[0], n, ToDiagonal{}, [&](const auto& a, bool carefully) {
            return carefully ? failsInUnits<by, T>(a, n) : decompose<by, T>(a, n, leastUsual);
        });
    }
};

constexpr WorkLimits limits{{7500}, {2000}, {2000}, {720, 2000}, {2000}};

template <class X> struct CholeskyDecomp {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, typename X::template Operand<D, T> dst,
                                         SquareShape shape, CountOf<X> many) {
        if (const auto failure = UsualChecks::failure({shape, many}, src, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto objects, void*, const auto&... views) {
            constexpr Stepping by = sizeof(T) == 8 && how != Elements::adjacent ? Stepping{8, 4} : Stepping{8, 8};
            return computeMembers<how>(CholeskyDecomposition<T, by>{}, shape.order, objects, views...);
        };
        const int64_t n = shape.order, elements = n * n * many.objects;
        return forMembers<T>(many, {elements, limits.of<T, D>(), elements * n / 8, independent}, {}, kernel, src.view(shape),
                             dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCholeskyDecomp_m, CholeskyDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmCholeskyDecomp_ma, CholeskyDecomp<ma>)

}  // namespace vmkm
