#include "arithmetic/steps.h"
#include "solve/careful.h"
#include "solve/groups.h"

// The Cholesky factor L of A = L L^T, in the lower triangle of a matrix: the reciprocals of L's diagonal elements stand on the diagonal,
// so that no solution divides. Nothing above the diagonal is read or written.
namespace vmkm {
namespace {

// Returns which of the matrices are in doubt: those with a pivot that is too small, or NaN because something has overflowed.
template <Stepping by, class Real, class Rows, class Size> Mask<Real> decompose(Rows& a, Size size) {
    const int n = size.height;
    Mask<Real> inDoubt{};
#pragma GCC unroll largestKnownOrder  // so that small orders stay in registers
    for (int j = 0; j < n; ++j) {
        const auto upper = a[j];
        const auto rest = [&](const auto& row) {
            const auto term = [&](std::ptrdiff_t k) { return -(Real(row[k]) * Real(upper[k])); };
            return sumIn<NumberOf<Real>, by>(j, term, row[j]);
        };
        const Real pivot = rest(upper), reciprocal = 1 / squareRoot(pivot);
        inDoubt = inDoubt | !(pivot > forAll<Real>(leastUsual<NumberOf<Real>>));
        upper[j] = reciprocal;
        for (int i = j + 1; i < n; ++i) {
            const auto row = a[i];
            row[j] = rest(row) * reciprocal;
        }
    }
    return inDoubt;
}

// One matrix, divided by unit^2 so that products count beside small elements; its factor, then divided by unit, is brought back in the end.
// Numbers overflow only in rows that make the matrix not definite. The factor has no finite diagonal element there. A NaN is no failure,
// nor is what follows it.
template <Stepping by, class T, class Rows> [[gnu::noinline]] bool failsInUnits(const Rows& a, Shape shape) {
    constexpr T leastRoot = sizeof(T) == 4 ? T(0x1p30) : T(0x1p254);  // of the largest element, once divided
    const int n = shape.height;
    T largest = std::numeric_limits<T>::min();
    for (int i = 0; i < n; ++i) largest = larger(magnitude(T(a[i][i])), largest);
    const T unit = std::min(powerOfTwo(squareRoot(largest)) / leastRoot, T{1});
    int firstNaN = n;  // its row
    for (int i = 0; i < n; ++i)
        for (int j = 0; j <= i; ++j) {
            if (std::isnan(T(a[i][j]))) firstNaN = std::min(firstNaN, i);
            a[i][j] = a[i][j] / unit / unit;  // the square may be out of range
        }
    decompose<by, T>(a, shape);
    for (int i = 0; i < n; ++i) {
        if (i < firstNaN && !std::isfinite(T(a[i][i]))) return true;
        for (int j = 0; j < i; ++j) a[i][j] = a[i][j] * unit;
        a[i][i] = a[i][i] / unit;
    }
    return false;
}

template <class T, Stepping by> struct CholeskyDecomposition : Algorithm<T, vmkmErrNotPositiveDefinite> {
    template <class Real, class Size> struct Factor : FoundRows<Real, Size> {
        using FoundRows<Real, Size>::FoundRows;
        template <class Destination> void storeTo(const Destination& dst) const {
            forEachBelow(this->size.height, [&](auto i) { storeRow(this->rows[i], dst, i, next(i)); });
        }
    };
    template <class Size, class Source> auto operator()(Size size, const Source& src) const {
        using Real = RealOf<T, Source::lanes>;
        Factor<Real, Size> found(size);
        forEachBelow(size.height, [&](auto i) { loadRow(found.rows[i], src, i, next(i)); });
        found.inDoubt = any(decompose<by, Real>(found.rows, size));
        return found;
    }
    template <class Source, class Destination> bool carefully(Shape shape, const Source& src, const Destination& dst) const {
        const auto toDiagonal = [](int i) { return i + 1; };
        return failsInCopy<Source::elements>(src[0], dst[0], shape, toDiagonal,
                                             [&](const auto& a) { return failsInUnits<by, T>(a, shape); });
    }
};

constexpr WorkLimits limits{
    .standard32f = {7500}, .standard64f = {2000}, .perObject32f = {2000}, .perObject64f = {720, 2000}, .perElement32f = {2000}};

template <class X> struct CholeskyDecomp {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, typename X::template Operand<D, T> dst,
                                         SquareShape shape, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto members, Scratch, const auto&... views) {
            constexpr Stepping by = sizeof(T) == 8 && how != Elements::adjacent ? Stepping{8, 4} : Stepping{8, 8};
            return computeMembers<how>(CholeskyDecomposition<T, by>{}, shape, members, views...);
        };
        const int64_t n = shape.order, elements = n * n * count.members, nanoseconds = elements * n / (64 / int64_t{sizeof(T)});
        return forMembers<T>(count, {elements, limits.of<T, D>(), nanoseconds, betweenGroups<T>(n <= largestInBuffer)}, noScratch, kernel,
                             src.view(shape), dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCholeskyDecomp_m, CholeskyDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmCholeskyDecomp_ma, CholeskyDecomp<ma>)

}  // namespace vmkm
