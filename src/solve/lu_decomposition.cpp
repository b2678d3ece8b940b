#include <utility>

#include "frame/road.h"
#include "solve/elimination.h"

// Gaussian elimination with partial pivoting. In memory, rows stay where they are: `pivotOrder` says which one is the first row of the
// triangular factors, which the second and so on. Of each row, the multipliers replace what is left of the diagonal.
namespace vmkm {
namespace {

// Rows in a buffer, each matrix in the order of its pivots.
template <class Real, class Order> struct PivotedRows : Buffer<Real, Order> {
    static constexpr bool inRegisters = lanesOf<Real> > 1;
    Index<Real> places[std::is_same_v<Order, int> ? largestInBuffer : largestKnown];

    explicit PivotedRows(Order n) : Buffer<Real, Order>(n, n) {
        for (int i = 0; i < n; ++i) places[i] = Index<Real>{} + i;
    }

    void exchange(int k, int pivot, int n) {
        if (pivot == k) return;
        std::swap(places[k], places[pivot]);
#pragma GCC unroll 6
        for (int j = 0; j < n; ++j) std::swap((*this)[k][j], (*this)[pivot][j]);
    }
    // In registers: exchanges row k for the last one that is larger than all before it.
    [[gnu::always_inline]] void exchange(int k, const Mask<Real> (&isLarger)[largestKnown], int n) {
        Mask<Real> later{};
#pragma GCC unroll 6
        for (int i = n - 1; i > k; --i) {
            const Mask<Real> chosen = isLarger[i] & !later;
            later = later | isLarger[i];
            vmkm::exchange(chosen, places[k], places[i]);
#pragma GCC unroll 6
            for (int j = 0; j < n; ++j) vmkm::exchange(chosen, (*this)[k][j], (*this)[i][j]);
        }
    }
};

// Rows in the caller's memory, where only the order changes.
template <Elements elements, class M> struct PivotedInPlace {
    static constexpr bool inRegisters = false;
    M matrix;
    AdjacentRow<int32_t> places;

    auto operator[](int i) const { return rowInPlace<elements>(matrix, places[i]); }
    void exchange(int k, int pivot, int) const {
        const int32_t place = places[k];
        places[k] = int32_t{places[pivot]}, places[pivot] = place;
    }
};

// The least magnitude of a pivot.
template <class T> constexpr T leastPivot(int order) {
    using Limits = std::numeric_limits<T>;
    return isKnown(order) ? 2 * Limits::min() : Limits::epsilon() * (1 + Limits::epsilon());
}
// Whether a pivot of this magnitude may be too small, or something may have left the range of the numbers.
template <class Real> [[gnu::always_inline]] inline Mask<Real> isDoubtful(const Real& pivot, int order) {
    using T = NumberOf<Real>;
    constexpr T most = std::numeric_limits<T>::max() / 64, least = 1 / most;
    return !((pivot >= forAll<Real>(std::max(leastPivot<T>(order), least))) & (pivot <= forAll<Real>(most)));
}

// Subtracts a multiple of one row from another, from column j on.
template <class Row, class Real>
[[gnu::always_inline]] inline void subtractMultiple(const Row& row, const Row& other, const Real& multiplier, int j, const int end) {
    if constexpr (lanesOf<Real> == 1 && !(requires { row.matrix; })) {
        using Whole = Vector<Real, fullLanes<Real>>;
        const auto at = [j](const Row& any) {
            if constexpr (requires { any.first; }) return any.first + j;
            else return any + j;
        };
        Real *const to = at(row), *const from = at(other);
        const int whole = isKnown(end) ? 0 : (end - j) / fullLanes<Real> * fullLanes<Real>;
#pragma GCC unroll 4
        for (int i = 0; i < whole; i += fullLanes<Real>)
            storeWhole(to + i, loadWhole<Whole>(to + i) - loadWhole<Whole>(from + i) * multiplier);
        j += whole;
    }
#pragma GCC unroll 6
    for (; j < end; ++j) row[j] = row[j] - other[j] * multiplier;
}

template <class Real, class Order, class Rows> [[gnu::always_inline]] inline Mask<Real> eliminate(Rows& a, Order order) {
    const int n = order;
    Mask<Real> doubtful{};
#pragma GCC unroll 6
    for (int k = 0; k < n; ++k) {
        // The first of the largest elements of the column. A NaN counts as the largest in row k, and never elsewhere.
        Real largest = magnitude(Real(a[k][k]));
        if constexpr (Rows::inRegisters) {
            Mask<Real> isLarger[largestKnown];
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i) {
                const Real size = magnitude(a[i][k]);
                isLarger[i] = size > largest, largest = choose(isLarger[i], size, largest);
            }
            a.exchange(k, isLarger, n);
        } else {
            int pivot = k;
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i) {
                const Real size = magnitude(Real(a[i][k]));
                pivot = size > largest ? i : pivot, largest = larger(size, largest);
            }
            a.exchange(k, pivot, n);
        }
        doubtful = doubtful | isDoubtful(largest, n);

        const auto top = a[k];
        const Real pivot = top[k], reciprocal = 1 / pivot;
#pragma GCC unroll 6
        for (int i = k + 1; i < n; ++i) {
            const auto row = a[i];
            const Real multiplier = isKnown(n) && k == n - 2 ? row[k] / pivot : row[k] * reciprocal;
            row[k] = multiplier;
            subtractMultiple(row, top, multiplier, k + 1, n);
        }
    }
    return doubtful;
}

// Machine code that several kernels share: for one matrix, or several of known order,
template <class Real, class Order, class Rows> [[gnu::noinline]] unsigned eliminateByCall(Rows& a, Order n) {
    return objectsIn(eliminate<Real>(a, n));
}
// for one matrix in doubt, with each column in its own unit,
template <class T, class Rows> [[gnu::noinline]] bool isSingular(Rows& a, int n) {
    return inUnits<T>(a, n, n, [&](const T* units) {
        eliminateByCall<T>(a, n);
        // In small columns beside larger ones, a pivot also has to exceed what rounding leaves of equal columns.
        const T largest = *std::max_element(units, units + n);
        bool singular = false;
        for (int k = 0; k < n; ++k) singular |= magnitude(T(a[k][k])) < leastPivot<T>(n) * std::min(largest / units[k], static_cast<T>(n));
        return singular;
    });
}
// and for several of any order, which are transposed.
template <class Real> [[gnu::noinline]] unsigned eliminateByCall(Elimination<Real> a, int n, int (*places)[lanesOf<Real>]) {
    Mask<Real> doubtful{};
    a.template takeSteps<false>([&](int k, const auto& found) __attribute__((always_inline)) {
        for (int l = 0; l < lanesOf<Real>; ++l) std::swap(places[k][l], places[found[l]][l]);
        doubtful = doubtful | isDoubtful(magnitude(a[k][k]), n);
        return 1 / a[k][k];
    });
    return objectsIn(doubtful);
}

template <class T> struct LUDecomposition : Algorithm<T, vmkmErrSingularMatrix> {
    static constexpr bool quickAlone = true;
    template <class Order, class Source, class Pivots, class Destination>
    unsigned operator()(Order n, bool careful, const Source& src, const Pivots& pivotOrder, const Destination& dst) const {
        using Real = Side<T, Source::lanes>;
        constexpr bool mayBeCareful = Source::lanes == 1 && std::is_same_v<Order, int>;
        if constexpr (mayBeCareful)
            if (this->isLarge(n)) {
                const auto matrix = copiedRows<Source::elements>(src[0], dst[0], n, n).matrix;
                for (int i = 0; i < n; ++i) store(pivotOrder[0].at(0, i), i);
                const PivotedInPlace<Source::elements, std::remove_const_t<decltype(matrix)>> a{matrix, {pivotOrder[0].base}};
                return isSingular<T>(a, n);
            }
        if constexpr (Source::lanes == 1 || !std::is_same_v<Order, int>) {
            PivotedRows<Real, Order> a(n);
            loadMatrices(a, src, n, n);
            const unsigned out = [&]() -> unsigned {
                if constexpr (mayBeCareful)
                    if (careful) return isSingular<T>(a, n);
                return eliminateByCall<Real>(a, n);
            }();
            return storeFactors(a, n, out, pivotOrder, dst, [&](int i, int l) { return numberOf(l, a.places[i]); });
        } else {
            Buffer<Real, int> buffer(n, n);
            constexpr std::ptrdiff_t size = sizeof(Real);
            const RowsInPlace<Elements::strided, Matrix<Real>> a{{buffer[0], size, (buffer[1] - buffer[0]) * size}};
            int places[largestInBuffer][Source::lanes];
            for (int i = 0; i < n; ++i) std::fill_n(places[i], Source::lanes, i);
            loadMatrices(a, src, n, n);
            const unsigned out = eliminateByCall(Elimination(buffer, n), n, places);
            return storeFactors(a, n, out, pivotOrder, dst, [&](int i, int l) { return places[i][l]; });
        }
    }

private:
    // `place` says where the row of pivot i was.
    template <class Rows, class Order, class Pivots, class Destination, class Place>
    [[gnu::always_inline]] static unsigned storeFactors(Rows& a, Order n, unsigned out, const Pivots& pivotOrder, const Destination& dst,
                                                        const Place& place) {
        for (int l = 0; l < Destination::lanes; ++l)
            for (int i = 0; i < n; ++i) store(pivotOrder[l].at(0, i), static_cast<int32_t>(place(i, l)));
        if (!out) storeMatrices(a, dst, n, n, [&](int i) { return [&, i](int l) { return static_cast<int>(place(i, l)); }; });
        return out;
    }
};

template <class A> struct LUDecomp {
    template <class T, class D>
    [[gnu::always_inline]] static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<int32_t> pivotOrder,
                                                                typename A::template Operand<D, T> dst, SquareShape shape,
                                                                CountOf<A> many) {
        if (const auto failure = UsualChecks::failure({shape, many}, src, pivotOrder, dst)) return failure;
        const int64_t n = shape.order, elements = n * n * many.objects;
        const auto kernel = [=]<Elements how>(auto objects, void*, const auto&... views) __attribute__((always_inline)) {
            return sideBySide<how>(shape.order, objects, LUDecomposition<T>{}, views...);
        };
        return forMembers<T>(many, {elements, {1000}, elements * n / (32 / int64_t{sizeof(T)}), independent}, {}, kernel,
                             listed(src.view(shape)), pivotOrder.view(Length{shape.order}), listed(dst.view(shape)));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUDecomp_m, LUDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmLUDecomp_ma, LUDecomp<ma>)

}  // namespace vmkm
