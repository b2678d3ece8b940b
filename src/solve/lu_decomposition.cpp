#include "solve/careful.h"
#include "solve/elimination.h"
#include "solve/groups.h"

// Gaussian elimination with partial pivoting. In memory, rows stay where they are: `pivotOrder` says which one is the first row of the
// triangular factors, which the second and so on. Of each row, the multipliers replace what is left of the diagonal.
namespace vmkm {
namespace {

// The orders 3 to 6 have a tolerance and a division of their own.
constexpr bool isOrder3To6(int order) { return order >= 3 && order <= 6; }

// The least magnitude of a pivot.
template <class T> constexpr T leastPivot(int order) {
    using Limits = std::numeric_limits<T>;
    return isOrder3To6(order) ? 2 * Limits::min() : Limits::epsilon() * (1 + Limits::epsilon());
}
// Whether a pivot of this magnitude may be too small, or something may have left the range of the numbers.
template <class Real> Mask<Real> isDoubtful(const Real& pivot, int order) {
    using T = NumberOf<Real>;
    constexpr T most = std::numeric_limits<T>::max() / 64;
    return !((pivot >= forAll<Real>(std::max(leastPivot<T>(order), leastUsual<T>))) & (pivot <= forAll<Real>(most)));
}

// Copies of matrices of known order, the rows of each in the order of its pivots.
template <class Real, int n> struct PivotedRows : SquareOf<Real, n> {
    Real places[n];  // where the rows were
    bool inDoubt;

    PivotedRows() {
        for (int i = 0; i < n; ++i) places[i] = forAll<Real>(i);
    }
    // Exchanges row k for the first one with the largest element in column k, and returns its magnitude. A NaN counts as the largest in row
    // k, and never elsewhere.
    Real bringPivot(int k, int) {
        auto& a = *this;
        Real largest = magnitude(a[k][k]);
        Mask<Real> isLarger[n], later{};
        for (int i = k + 1; i < n; ++i) {
            isLarger[i] = magnitude(a[i][k]) > largest;
            largest = larger(magnitude(a[i][k]), largest);
        }
        for (int i = n - 1; i > k; --i) {  // the last row that is larger than all before it
            const Mask<Real> isPivot = isLarger[i] & !later;
            later = later | isLarger[i];
            exchange(isPivot, places[k], places[i]);
            for (int j = 0; j < n; ++j) exchange(isPivot, a[k][j], a[i][j]);
        }
        return largest;
    }
    template <class Pivots, class Destination> void storeTo(const Pivots& pivotOrder, const Destination& dst) const {
        for (int i = 0; i < n; ++i) {
            const auto place = [&](int l) { return static_cast<int32_t>(numberOf(l, places[i])); };
            for (int l = 0; l < lanesOf<Real>; ++l) store(pivotOrder[l].at(0, i), place(l));
            if constexpr (takesWholeRows<Destination>) storeRow<n>(rowAt(i, *this, places).data(), dst, i);
            else storeRow<n>((*this)[i], dst, place);
        }
    }
};

// One matrix in memory, where only the order of the rows changes.
template <class Rows> struct PivotedInPlace {
    using T = decltype(Rows::Number::value);
    Rows rows;
    Anywhere<int32_t>* places;

    PivotedInPlace(const Rows& rows, int32_t* pivotOrder, int n) : rows(rows), places(reinterpret_cast<Anywhere<int32_t>*>(pivotOrder)) {
        for (int i = 0; i < n; ++i) places[i] = i;
    }
    auto operator[](int i) const { return rows[places[i]]; }
    T bringPivot(int k, int n) const {
        T largest = magnitude(T((*this)[k][k]));
        int pivot = k;
        for (int i = k + 1; i < n; ++i) {
            const T size = magnitude(T((*this)[i][k]));
            if (!(size > largest)) continue;
            largest = size;
            pivot = i;
        }
        std::swap(places[k], places[pivot]);
        return largest;
    }
};

// Subtracts a multiple of another row from a row, from column j on. Of single matrices with adjacent elements, as many columns at once as
// fill a register: large ones take up to 4 times as long without.
template <class Real, class Row> void subtractMultiple(const Row& row, const Row& other, const Real& multiple, int j, int end) {
    if constexpr (std::is_pointer_v<Row> && std::is_floating_point_v<Real>) {
        using Register = Lanes<Real, fullLanes<Real>>;
        for (; j + fullLanes<Real> <= end; j += fullLanes<Real>)
            storeRegister(row + j, loadRegister<Register>(row + j) - loadRegister<Register>(other + j) * multiple);
    }
    for (; j < end; ++j) row[j] = Real(row[j]) - Real(other[j]) * multiple;
}

// Returns which of the matrices are in doubt.
template <class Real, class Rows> Mask<Real> decompose(Rows& a, int n) {
    Mask<Real> inDoubt{};
#pragma GCC unroll largestKnownOrder  // so that small orders stay in registers
    for (int k = 0; k < n; ++k) {
        inDoubt = inDoubt | isDoubtful<Real>(a.bringPivot(k, n), n);
        const auto top = a[k];
        const Real pivot = top[k], reciprocal = 1 / pivot;
        for (int i = k + 1; i < n; ++i) {
            const auto row = a[i];
            const Real multiplier = isOrder3To6(n) && k == n - 2 ? row[k] / pivot : row[k] * reciprocal;
            row[k] = multiplier;
            subtractMultiple<Real>(row, top, multiplier, k + 1, n);
        }
    }
    return inDoubt;
}

// The same for any order: row i of a matrix is column i here, for elimination.h exchanges columns.
template <class Real> struct PivotedColumns {
    int n;
    Workspace<Real> a;
    IndexOfEach<Real> places[largestInBuffer];  // where the columns were
    bool inDoubt;

    template <class Source> PivotedColumns(int n, const Source& src) : n(n), a(n) {
        a[0][0] = Real{};  // GCC does not know that there is a row
        for (int i = 0; i < n; ++i) loadRow(Column<Real>{a, i}, src, i, n);
        decompose();
    }
    template <class Pivots, class Destination> void storeTo(const Pivots& pivotOrder, const Destination& dst) const {
        for (int i = 0; i < n; ++i) {
            const auto place = [&](int l) { return places[i][l]; };
            for (int l = 0; l < lanesOf<Real>; ++l) store(pivotOrder[l].at(0, i), place(l));
            storeRow(Column<Real>{a, i}, dst, place, n);
        }
    }

private:
    [[gnu::noinline]] void decompose() {
        Mask<Real> doubtful{};
        for (int i = 0; i < n; ++i) places[i].fill(i);
        eliminate<false>(a, n, [&](int k, const IndexOfEach<Real>& found) {
            for (int l = 0; l < lanesOf<Real>; ++l) std::swap(places[k][l], places[found[l]][l]);
            doubtful = doubtful | isDoubtful<Real>(magnitude(a[k][k]), n);
            return 1 / a[k][k];
        });
        inDoubt = any(doubtful);
    }
};

// One matrix, each column of which is in its own unit. Roundings leave less than n * leastPivot of equal columns (except for orders 3 to 6,
// where leastPivot is next to 0). So a pivot must reach that, or leastPivot in the unit of the largest column.
template <class T, class Rows> [[gnu::noinline]] bool failsInUnits(const Rows& rows, Shape shape, int32_t* pivotOrder) {
    const int n = shape.height;
    PivotedInPlace a(rows, pivotOrder, n);
    return inUnits<T>(a, shape, [&](const T* units) {
        decompose<T>(a, n);
        const T largest = *std::max_element(units, units + n);
        bool singular = false;
        for (int k = 0; k < n; ++k) {
            const T pivot = magnitude(T(a[k][k]));
            const T least = leastPivot<T>(n) * std::min(largest / units[k], static_cast<T>(n));
            singular |= pivot < least || pivot * units[k] == 0;  // or vanishes in the caller's unit
        }
        return singular;
    });
}

template <class T> struct LUDecomposition : Algorithm<T, vmkmErrSingularMatrix> {
    template <class Real, int n> static bool compute(Order<n>, PivotedRows<Real, n>& a) { return any(decompose<Real>(a, n)); }
    template <int n, class Source> auto operator()(Order<n> size, const Source& src) const {
        PivotedRows<RealOf<T, Source::lanes>, n> found;
        loadRows(found, src, size);
        found.inDoubt = computeCopies<LUDecomposition>(size, found);
        return found;
    }
    template <class Source> auto operator()(Shape shape, const Source& src) const {
        return PivotedColumns<RealOf<T, Source::lanes>>(shape.height, src);
    }
    template <class Source, class Pivots, class Destination>
    bool carefully(Shape shape, const Source& src, const Pivots& pivotOrder, const Destination& dst) const {
        const auto width = [=](int) { return shape.width; };
        return failsInCopy<Source::elements>(src[0], dst[0], shape, width,
                                             [&](const auto& rows) { return failsInUnits<T>(rows, shape, pivotOrder[0].base); });
    }
};

template <class A> struct LUDecomp {
    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<int32_t> pivotOrder,
                                         typename A::template Operand<D, T> dst, SquareShape shape, CountOf<A> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, pivotOrder, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto members, Scratch, const auto&... views) {
            return computeMembers<how>(LUDecomposition<T>{}, shape, members, views...);
        };
        const int64_t n = shape.order, elements = n * n * count.members, nanoseconds = elements * n / (32 / int64_t{sizeof(T)});
        return forMembers<T>(count, {elements, {1000}, nanoseconds, betweenGroups<T>(n <= largestInBuffer)}, noScratch, kernel,
                             src.view(shape), pivotOrder.view(Length{shape.order}), dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUDecomp_m, LUDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmLUDecomp_ma, LUDecomp<ma>)

}  // namespace vmkm
