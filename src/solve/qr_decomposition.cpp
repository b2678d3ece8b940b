#include "arithmetic/steps.h"
#include "solve/qr.h"

// QR decomposition by Householder reflections. The vector of each is its column, divided by what makes the first element 1; this one is not
// stored, for R has its diagonal there.
namespace vmkm {
namespace {

// Of matrices side by side in two vectors, those in one: elements are two apart.
template <class V> struct HalfRows {
    V* first;
    std::ptrdiff_t stride;
    V* operator[](std::ptrdiff_t i) const { return first + i * stride; }
};

// Reflection k adds multiples of its vector to the columns behind it. This finds those for the `columns` from j on, and on the way adds the
// ones of the reflection before: so each element is read and written once for both. Elements are `step` apart.
template <Stepping by, int columns, int step = 1, bool isFirst = false, class Real, class Rows, class Multiples>
[[gnu::always_inline]] inline void reflect(std::ptrdiff_t k, std::ptrdiff_t j, std::ptrdiff_t height, const Real& coefficient, Rows&& a,
                                           const Multiples& multiples) {
    if constexpr (!isFirst)
        if (!k) return reflect<by, columns, step, true>(k, j, height, coefficient, a, multiples);
    const auto load = [&](const auto& row) __attribute__((always_inline)) {
        if constexpr (columns == 1) return Real(row[step * j]);
        else if constexpr (step == 1) return Row<Real, columns>::gather([&](int c) { return Real(row[j + c]); });
        else return Row<NumberOf<Real>, 3 * lanesOf<Real>>{row[2 * j], {row[2 * j + 2], {row[2 * j + 4], {}}}};
    };
    const auto store = [&](const auto& row, const auto& elements) __attribute__((always_inline)) {
        if constexpr (columns == 1) row[step * j] = elements;
        else if constexpr (step == 1) elements.scatter([&](int c, Real element) { row[j + c] = element; });
        else row[2 * j] = elements.head, row[2 * j + 2] = elements.tail.head, row[2 * j + 4] = elements.tail.tail.head;
    };
    const auto before = isFirst ? decltype(load(multiples)){} : load(multiples);
    const auto reflected = [&](const auto& row) __attribute__((always_inline)) {
        auto elements = load(row);
        if (!isFirst) store(row, elements = Real(row[step * (k - 1)]) * before + elements);
        return elements;
    };
    if (!isFirst) store(a[k - 1], before + load(a[k - 1]));
    const auto dot = sumIn<NumberOf<Real>, by>(
        height - k - 1,
        [&](std::ptrdiff_t i) __attribute__((always_inline)) {
            const auto row = a[k + 1 + i];
            const auto elements = reflected(row);
            return Real(row[step * k]) * elements;
        },
        reflected(a[k]));
    store(multiples, coefficient * dot);
}

// Returns which of the matrices have a column that is as good as dependent on those before it, or where something may have left the range
// of the numbers; that cannot happen where each column has its own unit. `multiples` is room for a row.
template <Stepping by, class Real, class Rows, class Multiples>
[[gnu::always_inline]] inline Mask<Real> decompose(Rows& a, const Multiples& multiples, const int height, const int width, bool withUnits) {
    using T = NumberOf<Real>;
    constexpr T leastSquares = std::numeric_limits<T>::epsilon(), mostSquares = std::numeric_limits<T>::max() / 64;
    const Real none{}, one = none + 1;
    Real least = forAll<Real>(leastSquares);
    if (!withUnits) {  // of small elements, smaller sums are beyond doubt while none of their terms can vanish
        const Real largest = largestElement<Real>(a, height, width), vanishing = forAll<Real>(std::numeric_limits<T>::min() / leastSquares);
        least = choose(largest < one, larger(largest * largest * least, vanishing), least);
    }
    Mask<Real> failed = one < none;
    const int last = reflections({width, height});
    const auto finish = [&](int k) __attribute__((always_inline)) {  // column k, which only misses the last reflection
        const Real multiple = multiples[k];
        a[k - 1][k] = multiple + a[k - 1][k];
#pragma GCC unroll 6
        for (int i = k; i < height; ++i) a[i][k] = Real(a[i][k - 1]) * multiple + a[i][k];
    };
#pragma GCC unroll 6
    for (int next = 0; next < last; ++next) {
        const int k = next;  // by reference, as the lambdas have it, it would be no constant
        if (k) finish(k);
        const auto top = a[k];
        const auto sumOfSquares = [&](const auto& element) __attribute__((always_inline)) {
            const auto square = [&](std::ptrdiff_t i) {
                const Real x = element(k + i);
                return x * x;
            };
            if constexpr (by == inTurn)
                return sumIn<T, by>(
                    height - k - 1, [&](std::ptrdiff_t i) { return square(1 + i); }, square(0));
            else return sumIn<T, Stepping{8, 8}>(height - k, square);
        };
        const auto element = [&](int i) { return Real(a[i][k]); };
        Real unit = one;
        if (withUnits) {
            Real largest = none;
            for (int i = k; i < height; ++i) largest = larger(magnitude(element(i)), largest);
            unit = powerOfTwo(largest);
        }
        const Real reciprocal = one / unit, squares = sumOfSquares([&](int i) { return element(i) * reciprocal; });
        failed = failed | (squares < least * reciprocal * reciprocal);
        if (!withUnits) failed = failed | !(squares <= none + mostSquares);

        // Of two choices the one without cancellation.
        const Real first = top[k], norm = squareRoot(squares) * unit;
        const Real scale = one / (first + choose(first > none, norm, -norm));
        const Real coefficient = -2 / sumOfSquares([&](int i) { return i == k ? one : element(i) * scale; });
        const Real dot = sumIn<T, by>(
            height - k - 1, [&](std::ptrdiff_t i) { return element(k + 1 + i) * scale * element(k + 1 + i); }, first);
        top[k] = dot * coefficient + first;
#pragma GCC unroll 6
        for (int i = k + 1; i < height; ++i) a[i][k] = element(i) * scale;

        constexpr int together = by == inTurn ? 1 : lanesOf<Real> == 1 ? 4 : 3;  // columns for which there are registers
        inBlocks<together>(
            width - k - 1, [&]<int columns>(std::ptrdiff_t first) __attribute__((always_inline)) {
                if constexpr (together != 3) reflect<by, columns>(k, k + 1 + first, height, coefficient, a, multiples);
                else
                    for (int h = 0; h < 2; ++h)
                        reflect<by, columns, 2>(k, k + 1 + first, height, h ? coefficient.b : coefficient.a,
                                                HalfRows{&a[0]->a + h, 2 * (a[1] - a[0])}, &multiples->a + h);
            });
    }
    if (last && last < width) finish(last);
    return failed;
}

// Machine code that several kernels share.
template <Stepping by, class Real, class Matrices, class Height, class Width>
[[gnu::noinline]] unsigned decomposeByCall(Matrices& a, Height height, Width width) {
    Real multiples[by == inTurn ? largestKnown : largestInBuffer];
    return objectsIn(decompose<by, Real>(a, +multiples, height, width, false));
}

// One matrix of any shape,
template <class T, class Rows>
[[gnu::noinline]] bool decomposeAlone(Rows a, AdjacentRow<T> multiples, int height, int width, bool withUnits) {
    return decompose<Stepping{4, 4}, T>(a, multiples, height, width, withUnits);
}
// and one in doubt, with each column in its own unit.
template <class T, class Rows> [[gnu::noinline]] bool isDependent(Rows a, AdjacentRow<T> multiples, int height, int width) {
    return inUnits<T>(a, height, width, [&](const T*) { return decomposeAlone<T>(a, multiples, height, width, true); });
}

template <class T> struct QRDecomposition : Algorithm<T, vmkmErrZeroDivisor> {
    static constexpr int quickOrders = 0;
    static constexpr bool quickTogether = true;
    void* memory;

    template <class Size, class Source, class Destination>
    unsigned operator()(Size size, bool careful, const Source& src, const Destination& dst) const {
        using Real = Side<T, Source::lanes>;
        const auto height = equations(size), width = unknowns(size);
        if constexpr (Source::lanes == 1)
            if (this->isLarge(size)) {
                const auto rows = copiedRows<Source::elements>(src[0], dst[0], height, width);
                return isDependent<T>(rows, {static_cast<T*>(memory)}, height, width);
            }
        Buffer<Real, std::remove_const_t<decltype(height)>> a(height, width);
        loadMatrices(a, src, height, width);
        unsigned out;
        if constexpr (Source::lanes == 1) {
            T multiples[largestInBuffer];
            const RowsInPlace<Elements::adjacent, Matrix<T>> rows{{a[0], (a[1] - a[0]) * std::ptrdiff_t{sizeof(T)}, sizeof(T)}};
            if (careful) out = isDependent<T>(rows, {multiples}, height, width);
            else out = decomposeAlone<T>(rows, {multiples}, height, width, false);
        } else {
            constexpr Stepping by = std::is_same_v<Size, Shape> ? Stepping{4, 4} : inTurn;
            out = decomposeByCall<by, Real>(a, height, width);
        }
        if (!out) storeMatrices(a, dst, height, width, [](auto i) { return i; });
        return out;
    }
};

template <class X> struct QRDecomp {
    template <class T, class D>
    [[gnu::always_inline]] static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                                                typename X::template Operand<D, T> dst, Shape shape, CountOf<X> many) {
        if (const auto failure = qrFailure(shape, many, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto objects, void* memory, const auto&... views) __attribute__((always_inline)) {
            return sideBySide<how>(shape, objects, QRDecomposition<T>{{}, memory}, views...);
        };
        const int64_t work = 2 * shape.elements() * many.objects;
        return forMembers<T>(many, {work, qrLimits.of<T, D>(), work * shape.width / 4, independent},
                             {scratch.base, shape.height * sizeof(T)}, kernel, listed(src.view(shape)), listed(dst.view(shape)));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmQRDecomp_m, QRDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmQRDecomp_ma, QRDecomp<ma>)

}  // namespace vmkm
