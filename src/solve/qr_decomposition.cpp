#include "arithmetic/steps.h"
#include "solve/careful.h"
#include "solve/qr.h"

// QR decomposition by Householder reflections. The vector of each is its column, divided by what makes the first element 1; this one is not
// stored, for R has its diagonal there.
namespace vmkm {
namespace {

// Reflection k adds multiples of its vector to the columns behind it: here, to column j, or to as many from there on as Columns holds.
template <Stepping by, class Columns, class Real, class Rows> void reflect(Rows& a, int k, int j, int height, const Real& coefficient) {
    constexpr bool isOne = std::is_same_v<Columns, Real>;
    const auto elements = [&](std::ptrdiff_t i) -> Columns {
        if constexpr (isOne) return a[i][j];
        else return loadWhole<Columns>(a[i] + j);
    };
    const auto add = [&](std::ptrdiff_t i, const Columns& multiples) {
        if constexpr (isOne) a[i][j] = multiples + elements(i);
        else storeWhole(a[i] + j, multiples + elements(i));
    };
    const auto product = [&](std::ptrdiff_t i) { return Real(a[k + 1 + i][k]) * elements(k + 1 + i); };
    const Columns multiples = coefficient * sumIn<NumberOf<Real>, by>(height - k - 1, product, elements(k));
    add(k, multiples);
    for (int i = k + 1; i < height; ++i) add(i, Real(a[i][k]) * multiples);
}

// Returns which of the matrices have a column that is as good as dependent on those before it, or where something may have left the range
// of the numbers; that cannot happen where each column has its own unit.
template <Stepping by, class Real, class Rows> Mask<Real> decompose(Rows& a, const int height, const int width, bool withUnits) {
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
#pragma GCC unroll 6
    for (int k = 0; k < last; ++k) {
        const auto sumOfSquares = [&](const auto& element) {
            const auto square = [&](std::ptrdiff_t i) {
                const Real x = element(k + i);
                return x * x;
            };
            if constexpr (by == inTurn)
                return sumIn<T, by>(
                    height - k - 1, [&](std::ptrdiff_t i) { return square(1 + i); }, square(0));
            else return sumIn<T, Stepping{8, 8}>(height - k, square);
        };
        const auto element = [&](std::ptrdiff_t i) { return Real(a[i][k]); };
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
        const Real first = element(k), norm = squareRoot(squares) * unit;
        const Real scale = one / (first + choose(first > none, norm, -norm));
        const Real coefficient = -2 / sumOfSquares([&](int i) { return i == k ? one : element(i) * scale; });
        const Real dot = sumIn<T, by>(
            height - k - 1, [&](std::ptrdiff_t i) { return element(k + 1 + i) * scale * element(k + 1 + i); }, first);
        a[k][k] = dot * coefficient + first;
        for (int i = k + 1; i < height; ++i) a[i][k] = element(i) * scale;

        int j = k + 1;
        if constexpr (std::is_floating_point_v<Real> && std::is_pointer_v<std::decay_t<decltype(a[0])>> && by != inTurn)
            for (; j + fullLanes<T> <= width; j += fullLanes<T>) reflect<by, Vector<T, fullLanes<T>>>(a, k, j, height, coefficient);
        for (; j < width; ++j) reflect<by, Real>(a, k, j, height, coefficient);
    }
    return failed;
}

template <class T> struct QRDecomposition : Algorithm<T, vmkmErrZeroDivisor> {
    template <class Size, class Source, class Destination> bool operator()(Size size, const Source& src, const Destination& dst) const {
        using Real = RealOf<T, Source::lanes>;
        constexpr Stepping by = std::is_same_v<Size, Shape> ? Stepping{4, 4} : inTurn;
        Buffer<Real, Size> a(size);
        loadRows(a, src, size);
        if (any(decompose<by, Real>(a, size.height, size.width, false))) return true;
        storeRows(a, dst, size);
        return false;
    }
    template <class Source, class Destination> bool carefully(Shape shape, const Source& src, const Destination& dst) const {
        const auto width = [=](int) { return shape.width; };
        return failsInCopy<Source::elements>(src[0], dst[0], shape, width, [&](const auto& a) {
            return inUnits<T>(a, shape, [&](const T*) { return decompose<Stepping{4, 4}, T>(a, shape.height, shape.width, true); });
        });
    }
};

template <class X> struct QRDecomp {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> dst, Shape shape, CountOf<X> many) {
        if (const auto failure = qrFailure(shape, many, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto objects, void*, const auto&... views) {
            return computeMembers<how>(QRDecomposition<T>{}, shape, objects, views...);
        };
        const int64_t work = 2 * shape.elements() * many.objects;
        return forMembers<T>(many, {work, qrLimits.of<T, D>(), work * shape.width / 4, independent}, {}, kernel, src.view(shape),
                             dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmQRDecomp_m, QRDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmQRDecomp_ma, QRDecomp<ma>)

}  // namespace vmkm
