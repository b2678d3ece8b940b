#include "arithmetic/steps.h"
#include "frame/road.h"
#include "solve/groups.h"
#include "solve/qr.h"

// QR decomposition by Householder reflections. The vector of each is its column, divided by what makes the first element 1; this one is not
// stored, for R has its diagonal there.
namespace vmkm {
namespace {

// Several adjacent columns of one matrix at a time, or one of several matrices.
template <int columns, class Real, class Row> auto loadColumns(const Row& row, int j) {
    if constexpr (lanesOf < Real >> 1) return row[j];
    else if constexpr (requires { row.first; }) return vmkm::Row<Real, columns>::load(row.first + j);
    else if constexpr (std::is_pointer_v<Row>) return vmkm::Row<Real, columns>::load(row + j);
    else return vmkm::Row<Real, columns>::gather([&](int c) { return Real(row[j + c]); });
}
template <class Columns, class Row> void storeColumns(const Columns& columns, const Row& row, int j) {
    if constexpr (std::is_assignable_v<decltype(row[j]), Columns>) row[j] = columns;
    else if constexpr (requires { row.first; }) columns.store(row.first + j);
    else if constexpr (std::is_pointer_v<Row>) columns.store(row + j);
    else columns.scatter([&](int c, auto value) { row[j + c] = value; });
}

// Returns which of the matrices have a column that is as good as dependent on those before it, or where something may have left the range
// of the numbers; that cannot happen where each column has its own unit.
template <Stepping by, class Real, class Rows>
[[gnu::always_inline]] inline Mask<Real> decompose(Rows& a, const int height, const int width, bool withUnits) {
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
        const auto top = a[k];
        const auto sumOfSquares = [&](const auto& element) __attribute__((always_inline)) {
            const auto square = [&](std::ptrdiff_t i) {
                const Real x = element(k + i);
                return x * x;
            };
            if constexpr (by.step == 1)
                return steppedSum<1, 1, Order("0")>(
                    height - k - 1, [&](std::ptrdiff_t i) { return square(1 + i); }, square(0));
            else return steppedSum<8, 8, partialsOrder<T, 8>()>(height - k, square);
        };
        const auto element = [&](int i) { return Real(a[i][k]); };
        Real unit = one;
        if (withUnits) {
            Real largest = none;
            for (int i = k; i < height; ++i) largest = larger(magnitude(element(i)), largest);
            unit = powerOfTwo(largest);
        }
        const Real reciprocal = one / unit, squares = sumOfSquares([&](int i) { return withUnits ? element(i) * reciprocal : element(i); });
        failed = failed | (squares < (withUnits ? least * reciprocal * reciprocal : least));
        if (!withUnits) failed = failed | !(squares <= none + mostSquares);

        // Of two choices the one without cancellation.
        const Real first = top[k], norm = withUnits ? squareRoot(squares) * unit : squareRoot(squares);
        const Real scale = one / (first + choose(first > none, norm, -norm));
        const Real coefficient = -2 / sumOfSquares([&](int i) { return i == k ? one : element(i) * scale; });
        const Real dot = steppedSum<by.step, by.partials, partialsOrder<T, by.partials>()>(
            height - k - 1, [&](std::ptrdiff_t i) { return element(k + 1 + i) * scale * element(k + 1 + i); }, first);
        top[k] = dot * coefficient + first;
#pragma GCC unroll 6
        for (int i = k + 1; i < height; ++i) a[i][k] = element(i) * scale;

        const auto reflect = [&]<int columns>(int j) __attribute__((always_inline)) {
            const auto old = loadColumns<columns, Real>(top, j);
            const auto factor = coefficient * steppedSum<by.step, by.partials, partialsOrder<T, by.partials>()>(
                                                  height - k - 1,
                                                  [&](std::ptrdiff_t i) {
                                                      const auto row = a[k + 1 + i];
                                                      return Real(row[k]) * loadColumns<columns, Real>(row, j);
                                                  },
                                                  old);
            storeColumns(factor + old, top, j);
#pragma GCC unroll 6
            for (int i = k + 1; i < height; ++i) {
                const auto row = a[i];
                storeColumns(Real(row[k]) * factor + loadColumns<columns, Real>(row, j), row, j);
            }
        };
        if constexpr (lanesOf < Real >> 1) {
#pragma GCC unroll 6
            for (int j = k + 1; j < width; ++j) reflect.template operator()<1>(j);
        } else {
            inBlocks<4>(width - k - 1, [&]<int columns>(std::ptrdiff_t j) { reflect.template operator()<columns>(k + 1 + j); });
        }
    }
    return failed;
}

// Machine code that several kernels share.
template <Stepping by, class Real, class Matrices, class Height, class Width>
[[gnu::noinline]] unsigned decomposeByCall(Matrices& a, Height height, Width width) {
    return objectsIn(decompose<by, Real>(a, height, width, false));
}

// For any matrix: in units of its largest element.
template <class T, class Rows> [[gnu::noinline]] bool decomposeInUnits(Rows& a, int height, int width) {
    const T unit = toUnit<T>(a, height, width);
    const bool failed = decompose<Stepping{4, 4}, T>(a, height, width, true);
    for (int i = 0; i < width; ++i)
        for (int j = i; j < width; ++j) a[i][j] = a[i][j] * unit;
    return failed;
}

template <class T> struct QRDecomposition : Algorithm<T, vmkmErrZeroDivisor> {
    template <class Size, class Source, class Destination>
    unsigned operator()(Size size, bool careful, const Source& src, const Destination& dst) const {
        using Real = Side<T, Source::lanes>;
        constexpr bool isConstant = !std::is_same_v<Size, Shape>;
        const auto [width, height] = [&] {
            if constexpr (isConstant) return std::pair{size, size};
            else return size;
        }();
        Buffer<Real, std::remove_const_t<decltype(height)>> a(height, width);
        loadMatrices(a, src, height, width);
        const unsigned out = [&, height = height, width = width]() -> unsigned {
            if constexpr (std::is_same_v<Real, T> && !isConstant)
                if (careful) return decomposeInUnits<T>(a, height, width);
            return decomposeByCall < isConstant ? Stepping{1, 1} : Stepping{4, 4}, Real > (a, height, width);
        }();
        storeMatrices(a, dst, out, height, width, [](auto i) { return i; });
        return out;
    }
};

constexpr WorkLimits limits{{2800}, {2800}, {1800}, {1800}, {1800}};

template <class X> struct QRDecomp {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> dst, Shape shape, CountOf<X> many) {
        if (const auto failure = qrFailure(shape, many, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto objects, void*, const auto& source, const auto& destination) {
            if (Buffer<T, int>::fits(shape.height, shape.width))
                return sideBySide<how>(shape, objects, QRDecomposition<T>{}, source, destination);
            return oneByOne(objects, [&](int k) {
                RowsInPlace<how, decltype(destination.member(k))> rows{destination.member(k)};
                copyInPlace<how>(source.member(k), rows.matrix, shape.height, shape.width);
                return decomposeInUnits<T>(rows, shape.height, shape.width) ? vmkmErrZeroDivisor : vmkmOk;
            });
        };
        const int64_t work = 2 * shape.elements() * many.objects;
        return forMembers<T>(many, {work, limits.of<T, D>(), work * shape.width / 4, independent}, {}, kernel, src.view(shape),
                             dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmQRDecomp_m, QRDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmQRDecomp_ma, QRDecomp<ma>)

}  // namespace vmkm
