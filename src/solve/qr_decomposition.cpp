#include <limits>

#include "arithmetic/row.h"
#include "arithmetic/steps.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/qr.h"
#include "solve/small_orders.h"

namespace vmkm {
namespace {

constexpr WorkLimits limits{{2800}, {2800}, {1800}, {1800}, {1800}};

// What becomes 1 in a column that starts with `leading` and has this norm: of two choices the one without cancellation.
template <class Value> [[gnu::always_inline]] inline Value divisor(const Value& leading, const Value& norm) {
    return leading + (leading > 0 ? norm : -norm);
}

// Returns the number of reflections done: fewer than n - 1 when the next column is too small.
template <int n, class Value, class T> [[gnu::noinline]] int decompose(Value (&a)[n][n], T leastSquares) {
#pragma GCC unroll 6
    for (int k = 0; k < n - 1; ++k) {
        Value squares = a[k][k] * a[k][k];
#pragma GCC unroll 6
        for (int i = k + 1; i < n; ++i) squares = squares + a[i][k] * a[i][k];
        if (any(squares < leastSquares)) return k;
        const Value scale = 1 / divisor(a[k][k], squareRoot(squares));
        Value v[n], norm = Value{} + 1;
#pragma GCC unroll 6
        for (int i = k + 1; i < n; ++i) v[i] = a[i][k] * scale, norm = norm + v[i] * v[i];
        const Value coefficient = -2 / norm;
#pragma GCC unroll 6
        for (int j = k; j < n; ++j) {
            Value dot = a[k][j];
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i) dot = dot + a[i][j] * v[i];
            const Value factor = dot * coefficient;
            a[k][j] = factor + a[k][j];
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i) a[i][j] = j == k ? v[i] : v[i] * factor + a[i][j];
        }
    }
    return n - 1;
}

template <class T> struct SmallDecomposition {
    T* scratch;

    template <int n, class Source, class Destination>
    vmkmStatusCode operator()(Constant<n>, bool alone, const Source& from, const Destination& to) const {
        constexpr int lanes = Source::lanes;
        Side<T, lanes> a[n][n];
        for (int i = 0; i < n; ++i) loadRow<n>(a[i], from, i);
        const int done = decompose(a, std::numeric_limits<T>::epsilon());
        const auto status = done == n - 1 ? vmkmOk : vmkmErrZeroDivisor;
        if (status && !alone) return status;
        for (int i = 0; i < n; ++i) storeRow<n>(a[i], to, i);
        // What reflections that are applied one by one leave in the scratch memory.
        for (int i = 0; i < n && done; ++i) store(scratch + i, i < done ? T{1} : numberOf(lanes - 1, a[i][done - 1]));
        return status;
    }
};

// Applies the reflection of v to `width` columns from (k, j) on.
template <int width, Elements elements, class T, class M>
[[gnu::always_inline]] inline void reflect(const M& a, const T* v, T coefficient, int height, int k, int j) {
    using Columns = Row<T, width>;
    const auto row = [&](int i) {
        if constexpr (elements == Elements::adjacent) return Columns::load(a.at(i, j));
        else return Columns::gather([&](int c) { return load(a.at(i, j + c)); });
    };
    const auto keep = [&](int i, const Columns& columns) {
        if constexpr (elements == Elements::adjacent) columns.store(a.at(i, j));
        else columns.scatter([&](int c, T value) { store(a.at(i, j + c), value); });
    };
    const Columns dot = steppedSum<4, 4, partialsOrder<T, 4>()>(
        height - k - 1, [&](std::ptrdiff_t i) { return load(v + k + 1 + i) * row(k + 1 + i); }, row(k));
    const Columns factor = coefficient * dot;
    keep(k, factor + row(k));
    for (int i = k + 1; i < height; ++i) keep(i, load(v + i) * factor + row(i));
}

// Any shape, in the destination; v holds the vector of one reflection after the other.
template <Elements elements, class T, class Source, class Destination>
[[gnu::noinline]] vmkmStatusCode decompose(const Source& src, const Destination& a, Shape shape, T* v) {
    const auto [width, height] = shape;
    for (int i = 0; i < height; ++i)
        for (int j = 0; j < width; ++j) store(a.at(i, j), load(src.at(i, j)));
    for (int k = 0; k < reflections(shape); ++k) {
        const auto sumOfSquares = [&](const auto& element) {
            const SteppedSum<T, 8, 8> sum;
            return sum(height - k, [&](std::ptrdiff_t i) { return element(k + i) * element(k + i); });
        };
        const T squares = sumOfSquares([&](std::ptrdiff_t i) { return load(a.at(i, k)); });
        if (squares < std::numeric_limits<T>::epsilon()) return vmkmErrZeroDivisor;
        const T scale = 1 / divisor(load(a.at(k, k)), squareRoot(squares));
        store(v + k, T{1});
        for (int i = k + 1; i < height; ++i) store(v + i, load(a.at(i, k)) * scale);
        const T coefficient = -2 / sumOfSquares([&](std::ptrdiff_t i) { return load(v + i); });
        int j = k;
        for (; j + 4 <= width; j += 4) reflect<4, elements>(a, v, coefficient, height, k, j);
        if (j + 2 <= width) reflect<2, elements>(a, v, coefficient, height, k, j), j += 2;
        for (; j < width; ++j) reflect<1, elements>(a, v, coefficient, height, k, j);
        for (int i = k + 1; i < height; ++i) store(a.at(i, k), load(v + i));
    }
    return vmkmOk;
}

template <class X> struct QRDecomposition {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> dst, Shape shape, CountOf<X> many) {
        if (const auto failure = qrFailure(shape, many, src, scratch, dst)) return failure;
        const auto run = [&]<Elements elements>() {
            const auto slice = [&](int32_t first, int32_t objects, void* memory) {
                const auto from = src.view(shape).from(first);
                const auto to = dst.view(shape).from(first);
                T* const vector = static_cast<T*>(memory);
                const int order = squareOrder(shape);
                if (isSmall(order)) return sideBySide<lanesFor<X, T>, elements>(order, objects, SmallDecomposition<T>{vector}, from, to);
                return oneByOne(objects, [&](int k) { return decompose<elements>(from.member(k), to.member(k), shape, vector); });
            };
            const int64_t work = 2 * shape.elements() * many.objects;
            const int64_t nanoseconds = isSmall(squareOrder(shape)) ? work / 2 : 2 * work;
            const Scratch memory{scratch.base, shape.height * sizeof(T)};
            return inSlices(many, work, limits.of<T, D>().when(elements == Elements::adjacent), nanoseconds, memory, slice);
        };
        return withElements<T>(run, src, dst);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmQRDecomp_m, QRDecomposition<m>)
VMKM_EXPORT_ARRAYS(vmkmQRDecomp_ma, QRDecomposition<ma>)

}  // namespace vmkm
