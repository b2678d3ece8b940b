#pragma once
#include "solve/elimination.h"

// Inverses by elimination with exchanges of columns.
namespace vmkm {

template <class Real> struct Pivots {
    using T = NumberOf<Real>;
    Real noise;             // the rounding error of a sum of elements
    Mask<Real> singular{};  // one is 0, or nothing but rounding error
    Real extreme{};         // the largest one, or the reciprocal of the smallest

    Pivots(int order, const Real& largestElement) : noise(largestElement * (T(4 * order) * std::numeric_limits<T>::epsilon())) {}

    // The pivot is what is left of a sum, in which elements of the matrix are multiplied with `factors` or less.
    void add(const Real& pivot, const Real& reciprocal, const Real& factors) {
        singular = singular | !(magnitude(pivot) > factors * noise);
        extreme = larger(larger(magnitude(pivot), magnitude(reciprocal)), extreme);
    }
    // Whether something may have overflowed, or vanished although it counts: products of three such numbers are formed.
    Mask<Real> areExtreme() const { return extreme > forAll<Real>(sizeof(T) == 4 ? T(0x1p42) : T(0x1p340)); }
};

// Copies of matrices, the columns of each in the order of its pivots.
template <class Real, class Size> struct PivotedColumns;
template <class Real, int n> struct PivotedColumns<Real, Order<n>> : SquareOf<Real, n> {
    Real places[n];  // where the columns were

    explicit PivotedColumns(Order<n>) {}
    int place(int k, int member) const { return static_cast<int>(numberOf(member, places[k])); }
};
template <class Real> struct PivotedColumns<Real, Shape> : Workspace<Real> {
    int order;
    IndexOfEach<Real> places[largestInBuffer];

    explicit PivotedColumns(Shape shape) : Workspace<Real>(shape.width), order(shape.width) {}
    int place(int k, int member) const { return places[k][member]; }
};

// Row k of what comes out of matrix l belongs to a.place(k, l). Returns which matrices are in doubt.
template <class Real, int n> [[gnu::noinline]] Mask<Real> invert(PivotedColumns<Real, Order<n>>& a) {
    static_assert(n <= 6, "larger orders exchange columns like a Shape");
    for (int k = 0; k < n; ++k) a.places[k] = forAll<Real>(k);
    Pivots<Real> pivots(n, largestElement<Real, n>(a));
#pragma GCC unroll largestKnownOrder  // so that everything stays in registers
    for (int k = 0; k < n; ++k) {
        for (int j = k + 1; j < n; ++j) {
            const Mask<Real> isLarger = magnitude(a[k][j]) > magnitude(a[k][k]);
            exchange(isLarger, a.places[k], a.places[j]);
            for (int i = 0; i < n; ++i) exchange(isLarger, a[i][k], a[i][j]);
        }
        Real factors{};
        for (int j = 0; j < k; ++j) factors = larger(magnitude(a[k][j]), factors);
        const Real reciprocal = 1 / a[k][k];
        pivots.add(a[k][k], reciprocal, factors);
        a[k][k] = forAll<Real>(1);
        for (int j = 0; j < n; ++j) a[k][j] = a[k][j] * reciprocal;
        for (int i = 0; i < n; ++i) {
            if (i == k) continue;
            const Real multiple = a[i][k];
            a[i][k] = Real{};
            for (int j = 0; j < n; ++j) a[i][j] = a[i][j] - multiple * a[k][j];
        }
    }
    return pivots.singular | pivots.areExtreme();
}

// Of any order. `largest` is about the largest element: it sets the tolerance. Row k of what comes out of matrix l belongs to
// columns[k][l].
template <class Real>
[[gnu::noinline]] Pivots<Real> invert(const Workspace<Real>& a, int n, const Real& largest, IndexOfEach<Real>* columns) {
    Pivots<Real> pivots(n, largest);
    for (int k = 0; k < n; ++k) columns[k].fill(k);
    eliminate<true>(a, n, [&](int k, const IndexOfEach<Real>& found) {
        Real factors{};
        for (int j = 0; j < k; ++j) factors = larger(magnitude(a[k][j]), factors);
        for (int l = 0; l < lanesOf<Real>; ++l) std::swap(columns[k][l], columns[found[l]][l]);
        const Real reciprocal = 1 / a[k][k];
        pivots.add(a[k][k], reciprocal, factors);
        return reciprocal;
    });
    return pivots;
}

template <class Real> Mask<Real> invert(PivotedColumns<Real, Shape>& a) {
    const Pivots<Real> pivots = invert(a, a.order, largestElement<Real>(a, a.order, a.order), a.places);
    return pivots.singular | pivots.areExtreme();
}

// x * unit * other. The units are powers of two, and are multiplied first if that gives another one: x times one of them might leave the
// range of the numbers, and the other would not bring it back.
template <class Real> Real timesUnits(const Real& x, const Real& unit, const Real& other) {
    using Limits = std::numeric_limits<NumberOf<Real>>;
    const Real both = unit * other;
    const Mask<Real> isPower = (both >= forAll<Real>(Limits::min())) & (both < forAll<Real>(Limits::max()));
    return choose(isPower, x * both, x * unit * other);
}
// Gives inverses the units that `scale` took from their matrices. Row i of what came out of matrix l belongs to place(i, l).
template <class Real, class Rows, class Place>
[[gnu::noinline]] void restoreUnits(Rows& a, int n, const Real* ofRows, const Real* ofColumns, const Place& place) {
    for (int i = 0; i < n; ++i) {
        NumberOf<Real> ofEach[lanesOf<Real>];
        for (int l = 0; l < lanesOf<Real>; ++l) ofEach[l] = numberOf(l, ofColumns[place(i, l)]);
        Real ofColumn;
        std::memcpy(&ofColumn, ofEach, sizeof ofColumn);
        for (int j = 0; j < n; ++j) a[i][j] = timesUnits(a[i][j], ofRows[j], ofColumn);
    }
}

// Inverts some matrices in units of their rows and columns, all others as they are. Returns which are in doubt.
template <class Real, class Size> Mask<Real> invertInUnits(PivotedColumns<Real, Size>& a, Size size, const Mask<Real>& some) {
    Real ofRows[largestInBuffer], ofColumns[largestInBuffer];
    scale(a, size.width, ofRows, ofColumns, some);
    const Mask<Real> doubtful = invert(a);
    restoreUnits(a, size.width, ofRows, ofColumns, [&](int k, int l) { return a.place(k, l); });
    return doubtful;
}

// Which matrices have columns whose units are far apart: as they are, most pivots would come from those whose unit is large. Up to this
// limit, errors reach 4 times those in better units. With a quarter of it, they would reach 10 times.
template <class Real, class Size> [[gnu::noinline]] Mask<Real> areColumnsFarApart(const PivotedColumns<Real, Size>& a, Size size) {
    Real largest{}, least = forAll<Real>(std::numeric_limits<NumberOf<Real>>::infinity());
    for (int j = 0; j < size.width; ++j) {
        Real ofColumn{};
        for (int i = 0; i < size.width; ++i) ofColumn = larger(magnitude(a[i][j]), ofColumn);
        largest = larger(ofColumn, largest);
        least = smaller(ofColumn, least);
    }
    return least < largest * NumberOf<Real>(0x1p-8);
}

// The inverses of the doubtful matrices, row by row. Returns which are regular.
template <class Real, int n>
[[gnu::noinline]] Mask<Real> invertByElimination(const SquareOf<Real, n>& a, const Mask<Real>& doubtful, SquareOf<Real, n>& inverse) {
    PivotedColumns<Real, Order<n>> columns(Order<n>{});
    std::copy_n(a.all, n * n, columns.all);
    const Mask<Real> stillDoubtful = invertInUnits(columns, Order<n>{}, doubtful);
    for (int i = 0; i < n; ++i) std::ranges::copy(rowAt(i, columns, columns.places), inverse[i]);
    return !stillDoubtful;
}

// The inverses of a group.
template <class Real, class Size> struct InversesByElimination {
    Size size;
    PivotedColumns<Real, Size> columns;
    bool inDoubt;

    template <class Source> InversesByElimination(Size size, const Source& source) : size(size), columns(size) {
        loadRows(columns, source, size);
        const Mask<Real> farApart = areColumnsFarApart(columns, size);
        if (any(farApart)) {
            inDoubt = any(invertInUnits(columns, size, farApart));
            return;
        }
        const Mask<Real> doubtful = invert(columns);
        inDoubt = any(doubtful);
        if (!inDoubt) return;
        loadRows(columns, source, size);  // all others get the same bits again
        inDoubt = any(invertInUnits(columns, size, doubtful));
    }
    template <class Destination> void storeTo(const Destination& destination) const {
        for (int k = 0; k < size.width; ++k) {
            const auto row = [&](int l) { return columns.place(k, l); };
            if constexpr (takesWholeRows<Destination> && !std::is_same_v<Size, Shape>)
                storeRow(rowAt(k, columns, columns.places), destination, k, size.width);
            else storeRow(columns[k], destination, row, size.width);
        }
    }
};

}  // namespace vmkm
