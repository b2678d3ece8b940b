#include <utility>

#include "frame/road.h"
#include "solve/groups.h"

// Gaussian elimination with partial pivoting. In memory, rows stay where they are: `pivotOrder` says which one is the first row of the
// triangular factors, which the second and so on. Of each row, the multipliers replace what is left of the diagonal.
namespace vmkm {
namespace {

// Rows in a buffer, each matrix in the order of its pivots.
template <class Real, class Order> struct PivotedRows : Buffer<Real, Order> {
    using T = NumberOf<Real>;
    using Index = std::conditional_t<sizeof(T) == 4, int, long>;  // as wide as a T
    using Indices = std::conditional_t<lanesOf<Real> == 1, Index, Mask<Real>>;
    static constexpr bool inRegisters = !std::is_same_v<Order, int> && lanesOf<Real> > 1;

    Indices places[std::is_same_v<Order, int> ? largestInBuffer : largestKnown];

    explicit PivotedRows(Order n) : Buffer<Real, Order>(n, n) {}

    // Exchanges row k and row pivots[l] of each matrix l.
    void exchange(int k, const Indices& pivots, int n) {
        const auto exchangeOne = []<class Value>(int l, Value& x, Value& y) {
            typedef NumberOf<Value> Number __attribute__((may_alias));
            if constexpr (lanesOf<Real> == 1) std::swap(x, y);
            else std::swap(reinterpret_cast<Number*>(&x)[l], reinterpret_cast<Number*>(&y)[l]);
        };
        for (int l = 0; l < lanesOf<Real>; ++l) {
            const int pivot = static_cast<int>(numberOf(l, pivots));
            if (pivot == k) continue;
            exchangeOne(l, places[k], places[pivot]);
#pragma GCC unroll 6
            for (int j = 0; j < n; ++j) exchangeOne(l, (*this)[k][j], (*this)[pivot][j]);
        }
    }
    // The same in registers, where each matrix chooses among the rows that were larger than all before them.
    [[gnu::always_inline]] void exchangeLarger(int k, const Mask<Real> (&isLarger)[largestKnown], int n) {
        Mask<Real> later{};
#pragma GCC unroll 6
        for (int i = n - 1; i > k; --i) {
            const Mask<Real> chosen = isLarger[i] & !later;
            later = later | isLarger[i];
            const auto exchangeChosen = [&](auto& x, auto& y) {
                const auto old = x;
                x = choose(chosen, y, x), y = choose(chosen, old, y);
            };
            exchangeChosen(places[k], places[i]);
#pragma GCC unroll 6
            for (int j = 0; j < n; ++j) exchangeChosen((*this)[k][j], (*this)[i][j]);
        }
    }
};

// Rows in the caller's memory, where only the order changes.
template <Elements elements, class M> struct PivotedInPlace {
    static constexpr bool inRegisters = false;
    using Indices = int;
    M matrix;
    struct {
        int32_t* first;
        Place<int32_t> operator[](int i) const { return {first + i}; }
    } places;

    auto operator[](int i) const { return rowInPlace<elements>(matrix, places[i]); }
    void exchange(int k, int pivot, int) const {
        const int32_t place = places[k];
        places[k] = int32_t{places[pivot]}, places[pivot] = place;
    }
};

// What a pivot must reach in a matrix whose largest element is 1 or more.
template <class T> constexpr T leastPivot(int order) {
    using Limits = std::numeric_limits<T>;
    return isKnown(order) ? 2 * Limits::min() : Limits::epsilon() * (1 + Limits::epsilon());
}

// Returns which of the matrices have a pivot that is too small or, unless they are in units of their largest elements, where something may
// have left the range of the numbers.
template <class Real, class Order, class Rows> [[gnu::always_inline]] inline Mask<Real> eliminate(Rows& a, Order order, bool inUnits) {
    using T = NumberOf<Real>;
    constexpr T mostUsual = std::numeric_limits<T>::max() / 64;
    using Indices = typename Rows::Indices;
    const int n = order;
    const Real none{}, one = none + 1, least = none + (inUnits ? leastPivot<T>(n) : std::max(leastPivot<T>(n), 1 / mostUsual));
    Mask<Real> tooSmall{}, usual = one > none;
    for (int i = 0; i < n; ++i) a.places[i] = Indices{} + i;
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
            a.exchangeLarger(k, isLarger, n);
        } else {
            Indices pivots = Indices{} + k;
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i) {
                const Real size = magnitude(Real(a[i][k]));
                const auto isLarger = size > largest;
                largest = choose(isLarger, size, largest), pivots = choose(isLarger, Indices{} + i, pivots);
            }
            a.exchange(k, pivots, n);
        }
        tooSmall = tooSmall | (largest < least), usual = usual & (largest <= none + mostUsual);

        const auto top = a[k];
        const Real pivot = top[k], reciprocal = one / pivot;
#pragma GCC unroll 6
        for (int i = k + 1; i < n; ++i) {
            const auto row = a[i];
            const Real multiplier = isKnown(n) && k == n - 2 ? row[k] / pivot : row[k] * reciprocal;
            row[k] = multiplier;
            subtractMultiple(row, top, multiplier, k + 1, n);
        }
    }
    return inUnits ? tooSmall : tooSmall | !usual;
}

// Machine code that several kernels share.
template <class Real, class Order, class Rows> [[gnu::noinline]] Mask<Real> eliminateByCall(Rows& a, Order n) {
    return eliminate<Real>(a, n, false);
}

template <class T, class Rows> [[gnu::noinline]] bool eliminateInUnits(Rows& a, int n) {
    const T unit = toUnit<T>(a, n, n);
    const bool singular = eliminate<T>(a, n, true);
    for (int i = 0; i < n && unit != 1; ++i) {
        const auto row = a[i];
        for (int j = i; j < n; ++j) row[j] = row[j] * unit;
    }
    return singular;
}

template <class T> struct LUDecomposition : Algorithm<T, vmkmErrSingularMatrix> {
    template <class Order, class Source, class Pivots, class Destination>
    unsigned operator()(Order n, bool careful, const Source& src, const Pivots& pivotOrder, const Destination& dst) const {
        using Real = Side<T, Source::lanes>;
        PivotedRows<Real, Order> a(n);
        loadMatrices(a, src, n, n);
        const unsigned out = [&]() -> unsigned {
            if constexpr (std::is_same_v<Real, T> && std::is_same_v<Order, int>)
                if (careful) return eliminateInUnits<T>(a, n);
            return objectsIn(eliminateByCall<Real>(a, n));
        }();
        const auto place = [&](int i) { return [&, i](int l) { return static_cast<int32_t>(numberOf(l, a.places[i])); }; };
        for (int l = 0; l < Source::lanes; ++l)
            for (int i = 0; i < n; ++i) store(pivotOrder[l].at(0, i), place(i)(l));
        storeMatrices(a, dst, out, n, n, place);
        return out;
    }
};

template <class A> struct LUDecomp {
    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<int32_t> pivotOrder,
                                         typename A::template Operand<D, T> dst, SquareShape shape, CountOf<A> many) {
        using enum Check;
        if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, many}, src, pivotOrder, dst))
            return failure;
        const int64_t n = shape.order, elements = n * n * many.objects;
        const auto kernel = [=]<Elements how>(auto objects, void*, const auto& source, const auto& pivots, const auto& destination) {
            if (n <= largestInBuffer) return sideBySide<how>(shape.order, objects, LUDecomposition<T>{}, source, pivots, destination);
            return oneByOne(objects, [&](int k) {
                const auto dst = destination.member(k);
                copyInPlace<how>(source.member(k), dst, n, n);
                PivotedInPlace<how, std::remove_const_t<decltype(dst)>> rows{dst, {pivots.member(k).base}};
                for (int i = 0; i < n; ++i) rows.places[i] = i;
                return eliminateInUnits<T>(rows, n) ? vmkmErrSingularMatrix : vmkmOk;
            });
        };
        return forMembers<T>(many, {elements, {1000}, elements * n / (32 / int64_t{sizeof(T)}), independent}, {}, kernel, src.view(shape),
                             pivotOrder.view(Length{shape.order}), dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUDecomp_m, LUDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmLUDecomp_ma, LUDecomp<ma>)

}  // namespace vmkm
