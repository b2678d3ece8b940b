#include "frame/road.h"
#include "solve/elimination.h"
#include "solve/small_inverses.h"

namespace vmkm {
namespace {

// Scaled, which only a single matrix can be, it is right for any.
template <class T, class Source, class Destination>
unsigned invertByElimination(int n, bool scaled, void* memory, const Source& source, const Destination& destination) {
    using Real = Side<T, Source::lanes>;
    Buffer<Real, int> buffer(n, n);
    const Elimination<Real> a(buffer, n, memory);
    const auto columns = static_cast<int(*)[lanesOf<Real>]>(__builtin_alloca(n * sizeof(int[lanesOf<Real>])));
    const auto scales = static_cast<Real*>(__builtin_alloca(2 * n * sizeof(Real)));
    loadMatrices(a, source, n, n);
    if (scaled) Elimination<Real>::scale(a, scales, scales + n);
    const auto pivots = Elimination<Real>::invert(a, columns, scaled ? Real{} + 1 : largestElement<Real>(a, n, n));
    for (int i = 0; i < n && scaled; ++i)
        for (int j = 0; j < n; ++j) a[i][j] = a[i][j] * scales[j] * scales[n + columns[i][0]];
    const unsigned out = objectsIn(scaled ? pivots.singular : pivots.singular | pivots.areExtreme());
    if (!out) storeMatrices(a, destination, n, n, [&](int i) { return [&, i](int l) { return columns[i][l]; }; });
    return out;
}

// `inOrder`: the terms of determinants of order 3 are added from the first to the last.
template <class T, bool array, bool inOrder> struct Inversion : Algorithm<T, vmkmErrSingularMatrix> {
    static constexpr int quickOrders = 3;
    void* memory;

    // Single matrices of order 4 are inverted in double precision: so those that are nearly singular keep their digits.
    template <int n, int lanes> static constexpr bool inDouble = n == 4 && std::is_same_v<T, float> && !array && lanes == 1;

    template <int n, class Source, class Destination>
        requires(2 <= n && n <= 4)
    [[gnu::always_inline]] unsigned operator()(Constant<n>, bool, const Source& source, const Destination& destination) const {
        using Real = Side<T, Source::lanes>;
        SquareOf<Real, n> a, inverse;
        loadSquares(a, source);
        unsigned out = 0;
        const auto isTrusted = [&](const Real& determinant, const Real& largest) __attribute__((always_inline)) {
            if (objectsIn(isLarge<n>(determinant, largest)) != only(Source::lanes) - 1) [[unlikely]]
                out = doubtful<n>(determinant, largest, source);
            return !out;
        };
        if constexpr (inDouble<n, Source::lanes>) {
            if (invert4InDouble(a, isTrusted)) storeSquares(a, destination);
        } else if constexpr (n == 4) {
            const auto accept = [&](const Real& det) __attribute__((always_inline)) { return isTrusted(det, largestOf(a)); };
            const auto store = [&](int i, const Real* row) __attribute__((always_inline)) {
                if constexpr (Source::lanes > 1) storeRow<n>(row, destination, i);
                else forEachConstant<n>([&](auto j) { vmkm::store(destination[0].at(i, j), row[j]); });  // a loop leaves the row in memory
            };
            invert4(a, accept, store);
        } else {
            const Real largest = largestOf(a);
            Real determinant;
            if constexpr (n == 2) determinant = invert2(a, inverse);
            else if constexpr (inOrder) determinant = invert3<"0+1+2">(a, inverse);
            else determinant = std::is_same_v<T, float> ? invert3<"1+2+0">(a, inverse) : invert3<"0+2+1">(a, inverse);
            if (isTrusted(determinant, largest)) storeSquares(inverse, destination);
        }
        return out;
    }
    template <int n, class Source, class Destination>
        requires(n == 1 || n > 4)
    unsigned operator()(Constant<n> order, bool, const Source& source, const Destination& destination) const {
        using Real = Side<T, Source::lanes>;
        SquareOf<Real, n> a, inverse;
        loadSquares(a, source);
        Index<Real> rows[n];
        const unsigned out = objectsIn(invertWithColumns(a, inverse, rows));
        if (!out) storeMatrices(inverse, destination, order, order, [&](auto i) { return [&, i](int l) { return numberOf(l, rows[i]); }; });
        return out;
    }
    template <class Source, class Destination>
    unsigned operator()(int n, bool careful, const Source& source, const Destination& destination) const {
        [[maybe_unused]] SquareOf<T, 4> a;
        if constexpr (inDouble<4, Source::lanes>)
            if (n == 4) loadSquares(a, source);
        const unsigned out = invertByElimination<T>(n, careful, memory, source, destination);
        if constexpr (inDouble<4, Source::lanes>)  // there elimination only judges, as for arrays
            if (n == 4 && !out && invert4InDouble(a, [](double det, T) { return std::abs(det) > 0; })) storeSquares(a, destination);
        return out;
    }
};

constexpr WorkLimits limits{{3600, 2500}, {2500}, {2500}, {2500}, {2500}};

template <class X> struct Inverse {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> dst, SquareShape shape, CountOf<X> many) {
        if (const auto failure = UsualChecks::failure({shape, many}, src, scratch, dst)) return failure;

        const int64_t order = shape.order;
        const auto kernel = [=]<Elements how>(auto objects, void* memory, const auto&... views) __attribute__((always_inline)) {
            constexpr bool inOrder = how != Elements::adjacent || (X::array && std::is_same_v<D, Standard> && sizeof(T) == 4);
            return sideBySide<how>(shape.order, objects, Inversion<T, X::array, inOrder>{{}, memory}, views...);
        };
        const double nanoseconds = (order <= 6 ? 0.25 : 0.5) * (order * order * order) * many.objects;
        return forMembers<T>(many,
                             {2 * order * many.objects, limits.of<T, D>(), static_cast<int64_t>(std::min(nanoseconds, 1e18)), independent},
                             {scratch.base, sizeof(T) * order * (order + 1)}, kernel, listed(src.view(shape)), listed(dst.view(shape)));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmInvert_m, Inverse<m>)
VMKM_EXPORT_ARRAYS(vmkmInvert_ma, Inverse<ma>)

}  // namespace vmkm
