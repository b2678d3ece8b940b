#include "arithmetic/steps.h"
#include "solve/qr.h"

// QR decomposition by Householder reflections. The vector of each is its column, divided by what makes the first element 1; this one is not
// stored, for R has its diagonal there.
namespace vmkm {
namespace {

// Reflection k adds multiples of its vector to the columns behind it: here, to those from j on.
template <Stepping by, int columns, class Real, class Rows>
void reflect(Rows& a, std::ptrdiff_t k, std::ptrdiff_t j, std::ptrdiff_t height, const Real& coefficient) {
    const auto elements = [&](std::ptrdiff_t i) {
        if constexpr (columns == 1) return Real(a[i][j]);
        else return Row<Real, columns>::gather([row = a[i], j](int c) { return Real(row[j + c]); });
    };
    const auto add = [&](std::ptrdiff_t i, const auto& multiples) {
        const auto sums = multiples + elements(i);
        if constexpr (columns == 1) a[i][j] = sums;
        else sums.scatter([row = a[i], j](int c, Real element) { row[j + c] = element; });
    };
    const auto products = [&](std::ptrdiff_t i) { return Real(a[k + 1 + i][k]) * elements(k + 1 + i); };
    const auto multiples = coefficient * sumIn<NumberOf<Real>, by>(height - k - 1, products, elements(k));
    add(k, multiples);
    for (std::ptrdiff_t i = k + 1; i < height; ++i) add(i, Real(a[i][k]) * multiples);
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

        constexpr int together = by != inTurn && lanesOf<Real> == 1 ? 4 : 1;
        inBlocks<together>(width - k - 1,
                           [&]<int columns>(std::ptrdiff_t j) { reflect<by, columns>(a, k, k + 1 + j, height, coefficient); });
    }
    return failed;
}

template <class T> struct QRDecomposition : Algorithm<T, vmkmErrZeroDivisor> {
    template <class Size, class Source, class Destination> bool operator()(Size size, const Source& src, const Destination& dst) const {
        using Real = RealOf<T, Source::lanes>;
        constexpr Stepping by = std::is_same_v<Size, Shape> ? Stepping{4, 4} : inTurn;
        const auto height = equations(size), width = unknowns(size);
        Buffer<Real, std::remove_const_t<decltype(height)>> a(height, width);
        loadMatrices(a, src, height, width);
        const bool inDoubt = any(decompose<by, Real>(a, height, width, false));
        if (!inDoubt) storeMatrices(a, dst, height, width);
        return inDoubt;
    }
    template <class Source, class Destination> bool alone(Shape shape, const Source& src, const Destination& dst) const {
        const int height = shape.height, width = shape.width;
        return failsInCopy<Source::elements>(src[0], dst[0], height, width, [&](const auto& a, bool carefully) {
            const auto fails = [&](const T* = {}) { return decompose<Stepping{4, 4}, T>(a, height, width, carefully); };
            return carefully ? inUnits<T>(a, height, width, fails) : fails();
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
