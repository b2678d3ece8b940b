#include <utility>

#include "solve/elimination.h"
#include "solve/groups.h"

// Gaussian elimination with partial pivoting. In memory, rows stay where they are: `pivotOrder` says which one is the first row of the
// triangular factors, which the second and so on. Of each row, the multipliers replace what is left of the diagonal.
namespace vmkm {
namespace {

// The least magnitude of a pivot.
template <class T> constexpr T leastPivot(int order) {
    using Limits = std::numeric_limits<T>;
    return isKnown(order) ? 2 * Limits::min() : Limits::epsilon() * (1 + Limits::epsilon());
}
// Whether a pivot of this magnitude may be too small, or something may have left the range of the numbers.
template <class Real> Mask<Real> isDoubtful(const Real& pivot, int order) {
    using T = NumberOf<Real>;
    constexpr T most = std::numeric_limits<T>::max() / 64, least = 1 / most;
    return !((pivot >= forAll<Real>(std::max(leastPivot<T>(order), least))) & (pivot <= forAll<Real>(most)));
}

// Matrices side by side, the rows of each in the order of its pivots.
template <class Real, int n> struct PivotedRows : Buffer<Real, Constant<n>> {
    Index<Real> places[n];

    PivotedRows() {
        for (int i = 0; i < n; ++i) places[i] = Index<Real>{} + i;
    }
    // Exchanges row k for the first one with the largest element in column k, and returns its magnitude. A NaN counts as the largest in row
    // k, and never elsewhere.
    Real bringPivot(int k, int) {
        auto& a = *this;
        Real largest = magnitude(a[k][k]);
        Mask<Real> isLarger[n], later{};
        for (int i = k + 1; i < n; ++i) isLarger[i] = magnitude(a[i][k]) > largest, largest = larger(magnitude(a[i][k]), largest);
        for (int i = n - 1; i > k; --i) {  // the last row that is larger than all before it
            const Mask<Real> chosen = isLarger[i] & !later;
            later = later | isLarger[i];
            if (lanesOf<Real> == 1 && !any(chosen)) continue;
            exchange(chosen, places[k], places[i]);
            for (int j = 0; j < n; ++j) exchange(chosen, a[k][j], a[i][j]);
        }
        return largest;
    }
};

// One matrix in memory, where only the order of the rows changes.
template <class Rows> struct PivotedInPlace {
    Rows rows;
    int32_t* places;

    PivotedInPlace(const Rows& rows, int32_t* places, int n) : rows(rows), places(places) {
        for (int i = 0; i < n; ++i) store(places + i, i);
    }
    auto operator[](int i) const { return rows[load(places + i)]; }
    auto bringPivot(int k, int n) const {
        auto largest = magnitude((*this)[k][k] + 0);
        int pivot = k;
        for (int i = k + 1; i < n; ++i) {
            const auto size = magnitude((*this)[i][k] + 0);
            pivot = size > largest ? i : pivot, largest = larger(size, largest);
        }
        const int32_t place = load(places + k);
        store(places + k, load(places + pivot)), store(places + pivot, place);
        return largest;
    }
};

// Returns which of the matrices are in doubt.
template <class Real, class Rows> Mask<Real> eliminate(Rows& a, const int n) {
    Mask<Real> inDoubt{};
#pragma GCC unroll 6
    for (int k = 0; k < n; ++k) {
        inDoubt = inDoubt | isDoubtful<Real>(a.bringPivot(k, n), n);
        const auto top = a[k];
        const Real pivot = top[k], reciprocal = 1 / pivot;
        for (int i = k + 1; i < n; ++i) {
            const auto row = a[i];
            const Real multiplier = isKnown(n) && k == n - 2 ? row[k] / pivot : row[k] * reciprocal;
            row[k] = multiplier;
            subtractMultiple(row, top, multiplier, k + 1, n);
        }
    }
    return inDoubt;
}

// The same for one matrix, each column of which is in its own unit: in small ones beside larger ones, a pivot also has to exceed what
// rounding leaves of equal columns. In the caller's unit it must not vanish.
template <class T, class Rows> bool isSingular(Rows& a, int n, const T* units) {
    eliminate<T>(a, n);
    const T largest = *std::max_element(units, units + n);
    bool singular = false;
    for (int k = 0; k < n; ++k) {
        const T pivot = magnitude(T(a[k][k]));
        singular |= pivot < leastPivot<T>(n) * std::min(largest / units[k], static_cast<T>(n)) || pivot * units[k] == 0;
    }
    return singular;
}

template <class T> struct LUDecomposition : Algorithm<T, vmkmErrSingularMatrix> {
    template <int n, class Source, class Pivots, class Destination>
    bool operator()(Constant<n> order, const Source& src, const Pivots& pivotOrder, const Destination& dst) const {
        using Real = RealOf<T, Source::lanes>;
        PivotedRows<Real, n> a;
        loadMatrices(a, src, order, order);
        const bool inDoubt = any(eliminate<Real>(a, n));
        if (!inDoubt) storeFactors(a, order, pivotOrder, dst, [&](int i, int l) { return numberOf(l, a.places[i]); });
        return inDoubt;
    }
    // Several of any order are transposed.
    template <class Source, class Pivots, class Destination>
    bool operator()(int n, const Source& src, const Pivots& pivotOrder, const Destination& dst) const {
        using Real = RealOf<T, Source::lanes>;
        constexpr std::ptrdiff_t size = sizeof(Real);
        Buffer<Real, int> buffer(n, n);
        const RowsInPlace<Elements::strided, Matrix<Real>> a{{buffer[0], size, (buffer[1] - buffer[0]) * size}};
        int places[largestInBuffer][Source::lanes];
        for (int i = 0; i < n; ++i) std::fill_n(places[i], Source::lanes, i);
        loadMatrices(a, src, n, n);
        Mask<Real> inDoubt{};
        Elimination(buffer, n).template takeSteps<false>([&](int k, const auto& found) {
            for (int l = 0; l < Source::lanes; ++l) std::swap(places[k][l], places[found[l]][l]);
            inDoubt = inDoubt | isDoubtful(magnitude(buffer[k][k]), n);
            return 1 / buffer[k][k];
        });
        if (!any(inDoubt)) storeFactors(a, n, pivotOrder, dst, [&](int i, int l) { return places[i][l]; });
        return any(inDoubt);
    }
    template <class Source, class Pivots, class Destination>
    bool alone(int n, const Source& src, const Pivots& pivotOrder, const Destination& dst) const {
        return failsInCopy<Source::elements>(src[0], dst[0], n, n, [&](const auto& rows, bool carefully) {
            PivotedInPlace a(rows, pivotOrder[0].base, n);
            return carefully ? inUnits<T>(a, n, n, [&](const T* units) { return isSingular(a, n, units); }) : eliminate<T>(a, n);
        });
    }

private:
    // `place` says where the row of pivot i was.
    template <class Rows, class Order, class Pivots, class Destination, class Place>
    static void storeFactors(Rows& a, Order n, const Pivots& pivotOrder, const Destination& dst, const Place& place) {
        for (int l = 0; l < Destination::lanes; ++l)
            for (int i = 0; i < n; ++i) store(pivotOrder[l].at(0, i), static_cast<int32_t>(place(i, l)));
        storeMatrices(a, dst, n, n, [&](int i) { return [&, i](int l) { return static_cast<int>(place(i, l)); }; });
    }
};

template <class A> struct LUDecomp {
    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<int32_t> pivotOrder,
                                         typename A::template Operand<D, T> dst, SquareShape shape, CountOf<A> many) {
        if (const auto failure = UsualChecks::failure({shape, many}, src, pivotOrder, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto objects, void*, const auto&... views) {
            return computeMembers<how>(LUDecomposition<T>{}, shape.order, objects, views...);
        };
        const int64_t n = shape.order, elements = n * n * many.objects;
        return forMembers<T>(many, {elements, {1000}, elements * n / (32 / int64_t{sizeof(T)}), independent}, {}, kernel, src.view(shape),
                             pivotOrder.view(Length{shape.order}), dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUDecomp_m, LUDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmLUDecomp_ma, LUDecomp<ma>)

}  // namespace vmkm
