#pragma once
#include <bit>
#include <cmath>

#include "solve/buffers.h"

// Gaussian elimination with exchanges of columns, of matrices of any order, one or several side by side: for inverses, determinants and,
// transposed, LU decompositions.
namespace vmkm {

template <class Real> struct Pivots {
    using T = NumberOf<Real>;
    Real noise{};           // the rounding error of a sum of elements
    Mask<Real> singular{};  // one is 0, or nothing but rounding error
    Real extreme{};         // the largest one, or the reciprocal of the smallest

    Pivots() = default;
    Pivots(int order, const Real& largestElement) : noise(largestElement * (T(4 * order) * std::numeric_limits<T>::epsilon())) {}

    // The pivot is what is left of a sum, in which elements of the matrix are multiplied with `factors` or less.
    void add(const Real& pivot, const Real& reciprocal, const Real& factors) {
        singular = singular | !(magnitude(pivot) > factors * noise);
        extreme = larger(larger(magnitude(pivot), magnitude(reciprocal)), extreme);
    }
    // Whether something may have overflowed, or vanished although it counts.
    Mask<Real> areExtreme() const { return extreme > Real{} + (sizeof(T) == 4 ? T(0x1p42) : T(0x1p340)); }
};

// Determinants, whose exponents are kept apart.
template <class Real> struct UnboundedProduct {
    using T = NumberOf<Real>;
    Real value = Real{} + 1;
    int64_t exponents[lanesOf<Real>] = {};
    bool negative[lanesOf<Real>] = {};

    T of(int l) const {
        const T size = std::ldexp(numberOf(l, value), static_cast<int>(std::clamp<int64_t>(exponents[l], -9999, 9999)));
        return negative[l] ? -size : size;
    }
    void multiply(const Real& factor) {
        value = value * factor;
        const Real power = powerOfTwo(magnitude(value));
        value = value / power;
        multiplyPowerOfTwo(power);
    }
    void multiplyPowerOfTwo(const Real& power) {
        using Bits = std::conditional_t<sizeof(T) == 4, uint32_t, uint64_t>;
        using Limits = std::numeric_limits<T>;
        for (int l = 0; l < lanesOf<Real>; ++l)
            exponents[l] +=
                static_cast<int64_t>(std::bit_cast<Bits>(T{numberOf(l, power)}) >> (Limits::digits - 1)) - Limits::max_exponent + 1;
    }
};

template <class Real> class Elimination {
    using T = NumberOf<Real>;
    static constexpr int lanes = lanesOf<Real>;
    using Columns = int[lanes];

    Real* elements;
    std::ptrdiff_t stride;
    int order;

public:
    // Large orders are in the caller's scratch memory: it may lie anywhere, and has room for more than the elements.
    Elimination(Buffer<Real, int>& a, int order, void* scratch = nullptr) : elements(a[0]), stride(a[1] - a[0]), order(order) {
        if (order <= largestInBuffer) return;
        elements = reinterpret_cast<Real*>((reinterpret_cast<uintptr_t>(scratch) + sizeof(T) - 1) & -sizeof(T)), stride = order;
    }

    Real* operator[](std::ptrdiff_t i) const { return elements + i * stride; }

    // Multiplies rows and columns with powers of two, so that the largest element of each is from 1 to 2. Nothing gets lost: where rows
    // have small elements, columns go first.
    [[gnu::noinline, gnu::flatten]] static void scale(Elimination a, Real* rows, Real* columns) {
        const int order = a.order;
        std::fill_n(columns, order, Real{});
        for (int i = 0; i < order; ++i) {
            Real largest{};
            for (int j = 0; j < order; ++j) largest = larger(magnitude(a[i][j]), largest);
            rows[i] = 1 / powerOfTwo(largest);
            for (int j = 0; j < order; ++j) columns[j] = larger(magnitude(a[i][j]) * rows[i], columns[j]);
        }
        for (int j = 0; j < order; ++j) columns[j] = 1 / powerOfTwo(columns[j]);
        for (int i = 0; i < order; ++i)
            for (int j = 0; j < order; ++j) a[i][j] = a[i][j] * columns[j] * rows[i];
    }

    // Replaces the matrices, with such elements, by their inverses, whose rows are exchanged: row k of matrix l belongs to column
    // columns[k][l].
    [[gnu::noinline, gnu::flatten]] static Pivots<Real> invert(Elimination a, Columns* columns, const Real& largest) {
        Pivots<Real> pivots(a.order, largest);
        for (int k = 0; k < a.order; ++k) std::fill_n(columns[k], lanes, k);
        a.template takeSteps<true>([&](int k, const Columns& found) {
            Real factors{};
            for (int j = 0; j < k; ++j) factors = larger(magnitude(a[k][j]), factors);
            for (int l = 0; l < lanes; ++l) std::swap(columns[k][l], columns[found[l]][l]);
            const Real reciprocal = 1 / a[k][k];
            pivots.add(a[k][k], reciprocal, factors);
            return reciprocal;
        });
        return pivots;
    }

    // Multiplies the determinants with those of these matrices, which are used up.
    [[gnu::noinline, gnu::flatten]] static Pivots<Real> multiply(UnboundedProduct<Real>& determinants, Elimination a) {
        Pivots<Real> pivots;
        a.template takeSteps<false>([&](int k, const Columns& found) {
            const Real pivot = a[k][k], reciprocal = 1 / pivot;
            pivots.add(pivot, reciprocal, Real{});
            determinants.multiply(pivot);
            for (int l = 0; l < lanes; ++l) determinants.negative[l] ^= found[l] != k;
            return choose(pivot == Real{}, pivot, reciprocal);  // then all others are 0 too, or a NaN
        });
        return pivots;
    }

    // Calls `pivot(k, found)` when each matrix l has exchanged column k for column found[l]: where row k has its largest element from there
    // on. It returns the reciprocals of the pivots.
    template <bool inverse, class Pivot> void takeSteps(const Pivot& pivot) const {
        const auto& a = *this;
        const auto row = [&](int i) {
            if constexpr (lanes == 1) return AdjacentRow<Real>{a[i]};
            else return a[i];
        };
        for (int k = 0; k < order; ++k) {
            Columns found;
            exchangeColumns(k, found);
            const Real reciprocal = pivot(k, found);
            const int first = inverse ? 0 : k + 1;
            if (inverse) a[k][k] = Real{} + 1;
            for (int j = first; j < order; ++j) a[k][j] = a[k][j] * reciprocal;
            for (int i = first; i < order; ++i) {
                if (i == k) continue;
                const Real multiple = a[i][k];
                if (inverse) a[i][k] = Real{};
                subtractMultiple(row(i), row(k), multiple, first, order);
            }
        }
    }

private:
    void exchangeColumns(int k, Columns& found) const {
        const auto& a = *this;
        Real largest = magnitude(a[k][k]), place = Real{} + T(k), index = place;
        for (int j = k + 1; j < order; ++j) {
            const Real size = magnitude(a[k][j]);
            const auto isLarger = size > largest;
            index = index + 1, place = choose(isLarger, index, place), largest = larger(size, largest);
        }
        std::ptrdiff_t from[lanes];
        for (int l = 0; l < lanes; ++l) found[l] = static_cast<int>(numberOf(l, place)), from[l] = std::ptrdiff_t{found[l]} * lanes + l;
        for (int i = 0; i < order; ++i) {  // without a branch: whether an exchange is needed, no processor can foresee
            typedef T Number __attribute__((may_alias));
            Number* const row = reinterpret_cast<Number*>(a[i]);
            for (int l = 0; l < lanes; ++l) std::swap(row[k * lanes + l], row[from[l]]);
        }
    }
};

}  // namespace vmkm
