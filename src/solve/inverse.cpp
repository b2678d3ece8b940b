#include "solve/elimination.h"
#include "solve/groups.h"
#include "solve/small_inverses.h"

namespace vmkm {
namespace {

// Scaled, which only a single matrix can be, it is right for any.
template <class T, class Source, class Destination>
bool failsByElimination(int n, bool scaled, void* memory, const Source& source, const Destination& destination) {
    using Real = RealOf<T, Source::lanes>;
    Buffer<Real, int> buffer(n, n);
    const Elimination<Real> a(buffer, n, memory);
    const auto columns = static_cast<int(*)[lanesOf<Real>]>(__builtin_alloca(n * sizeof(int[lanesOf<Real>])));
    const auto scales = static_cast<Real*>(__builtin_alloca(2 * n * sizeof(Real)));
    loadMatrices(a, source, n, n);
    if (scaled) Elimination<Real>::scale(a, scales, scales + n);
    const auto pivots = Elimination<Real>::invert(a, columns, scaled ? Real{} + 1 : largestElement<Real>(a, n, n));
    for (int i = 0; i < n && scaled; ++i)
        for (int j = 0; j < n; ++j) a[i][j] = a[i][j] * scales[j] * scales[n + columns[i][0]];
    const bool out = any(scaled ? pivots.singular : pivots.singular | pivots.areExtreme());
    if (!out) storeMatrices(a, destination, n, n, [&](int i) { return [&, i](int l) { return columns[i][l]; }; });
    return out;
}

// `inOrder`: the terms of determinants of order 3 are added from the first to the last.
template <class T, bool array, bool inOrder> struct Inversion : Algorithm<T, vmkmErrSingularMatrix> {
    void* memory;

    // Single matrices of order 4 are inverted in double precision: so those that are nearly singular keep their digits.
    static constexpr bool order4InDouble = std::is_same_v<T, float> && !array;

    // Orders 2 to 4 by determinants, which have to be trusted; the others by elimination.
    template <int n, class Source, class Destination>
    bool operator()(Constant<n> order, const Source& source, const Destination& destination) const {
        using Real = RealOf<T, Source::lanes>;
        SquareOf<Real, n> a, inverse;
        loadSquares(a, source);
        if constexpr (n == 1 || n > 4) {
            Index<Real> rows[n];
            const bool inDoubt = any(invertWithColumns(a, inverse, rows));
            if (!inDoubt)
                storeMatrices(inverse, destination, order, order, [&](auto i) { return [&, i](int l) { return numberOf(l, rows[i]); }; });
            return inDoubt;
        } else {
            const Real largest = largestOf(a);
            const Real determinant = [&]() -> Real {
                if constexpr (n == 2) return invert2(a, inverse);
                else if constexpr (n == 4 && order4InDouble) return static_cast<T>(invert4InDouble(a, inverse));
                else if constexpr (n == 4) return invert4(a, inverse);
                else if constexpr (inOrder) return invert3<"0+1+2">(a, inverse);
                else return std::is_same_v<T, float> ? invert3<"1+2+0">(a, inverse) : invert3<"0+2+1">(a, inverse);
            }();
            const bool inDoubt = any(!isLarge<n>(determinant, largest)) && isDoubtful<n>(determinant, largest, source);
            if (!inDoubt) storeSquares(inverse, destination);
            return inDoubt;
        }
    }
    template <class Source, class Destination> bool operator()(int n, const Source& source, const Destination& destination) const {
        return failsByElimination<T>(n, false, memory, source, destination);
    }
    template <class Source, class Destination> bool alone(int n, const Source& source, const Destination& destination) const {
        SquareOf<T, 4> a, inverse;
        if (n == 4) loadSquares(a, source);
        if (largestKnown < n && n <= largestInBuffer && !failsByElimination<T>(n, false, memory, source, destination)) return false;
        if (failsByElimination<T>(n, true, memory, source, destination)) return true;
        if constexpr (order4InDouble)  // there elimination only judges, as for arrays
            if (n == 4 && std::abs(invert4InDouble(a, inverse)) > 0) storeSquares(inverse, destination);
        return false;
    }
};

constexpr WorkLimits limits{{3600, 2500}, {2500}, {2500}, {2500}, {2500}};

template <class X> struct Inverse {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> dst, SquareShape shape, CountOf<X> many) {
        if (const auto failure = UsualChecks::failure({shape, many}, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto objects, void* memory, const auto&... views) {
            constexpr bool inOrder = how != Elements::adjacent || (X::array && std::is_same_v<D, Standard> && sizeof(T) == 4);
            return computeMembers<how>(Inversion<T, X::array, inOrder>{{}, memory}, shape.order, objects, views...);
        };
        const int64_t order = shape.order;
        const double nanoseconds = 0.5 * (order * order * order) * many.objects;
        return forMembers<T>(many,
                             {2 * order * many.objects, limits.of<T, D>(), static_cast<int64_t>(std::min(nanoseconds, 1e18)), independent},
                             {scratch.base, sizeof(T) * order * (order + 1)}, kernel, src.view(shape), dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmInvert_m, Inverse<m>)
VMKM_EXPORT_ARRAYS(vmkmInvert_ma, Inverse<ma>)

}  // namespace vmkm
