#include "arithmetic/steps.h"
#include "solve/careful.h"
#include "solve/qr.h"

// QR decomposition by Householder reflections. The vector of each is its column, divided by what makes the first element 1; this one is not
// stored, for R has its diagonal there.
namespace vmkm {
namespace {

// How long sums add up, which fixes the last bits. Those of known orders go in turn, unless they are in doubt.
constexpr Stepping ofProducts{4, 4}, ofSquares{8, 8};

// The elements of a row from `first` on that Columns holds: one, or as many as fill one or two registers.
template <class Real, class Columns> struct ColumnsOf {
    static constexpr int width = sizeof(Columns) / sizeof(Real);

    template <class Element> static Columns load(const Element* first) {
        if constexpr (width == 1) return *first;
        else return loadRegister<Columns>(first);
    }
    template <class Element> static void store(Element* first, const Columns& columns) {
        if constexpr (width == 1) *first = columns;
        else storeRegister(first, columns);
    }
};

// Reflection k adds multiples of its vector to the columns behind it: here, to those from j on that `count` Columns hold.
template <Stepping by, class Columns, int count, class Real, class Rows>
void reflect(Rows& a, int k, int j, int height, const Real& coefficient) {
    using Of = ColumnsOf<Real, Columns>;
    Columns multiples[count];
    for (int c = 0; c < count; ++c) {
        const auto columns = [&](std::ptrdiff_t i) { return Of::load(&a[i][j + c * Of::width]); };
        const auto product = [&](std::ptrdiff_t i) { return Real(a[k + 1 + i][k]) * columns(k + 1 + i); };
        multiples[c] = coefficient * sumIn<NumberOf<Real>, by>(height - k - 1, product, columns(k));
        Of::store(&a[k][j + c * Of::width], multiples[c] + columns(k));
    }
    for (int i = k + 1; i < height; ++i) {
        const Real element = a[i][k];
        const auto first = &a[i][j];
#pragma GCC unroll 2
        for (int c = 0; c < count; ++c) {
            const auto place = first + c * Of::width;
            Of::store(place, element * multiples[c] + Of::load(place));
        }
    }
}

// All columns behind it. Of single matrices with adjacent elements, as many at once as fill a line of the cache, or a register.
template <Stepping by, class Real, class Rows> void reflectOthers(Rows& a, int k, int width, int height, const Real& coefficient) {
    using T = NumberOf<Real>;
    int j = k + 1;
    if constexpr (std::is_floating_point_v<Real> && std::is_pointer_v<std::decay_t<decltype(a[0])>> && by != inTurn) {
        using Register = Lanes<T, fullLanes<T>>;
        const auto own = rowsOf(a);  // where the matrix lies stays in registers
        for (; j + 4 * fullLanes<T> <= width; j += 4 * fullLanes<T>) reflect<by, Twice<Register>, 2>(own, k, j, height, coefficient);
        for (; j + fullLanes<T> <= width; j += fullLanes<T>) reflect<by, Register, 1>(own, k, j, height, coefficient);
    }
    for (; j < width; ++j) reflect<by, Real, 1>(a, k, j, height, coefficient);
}

// The sum of squares of element(0) to element(count - 1).
template <Stepping by, class Real, class Element> Real sumOfSquares(int count, const Element& element) {
    constexpr Stepping bySquares = by == inTurn ? inTurn : ofSquares;
    const auto square = [&](std::ptrdiff_t i) {
        const Real x = element(i);
        return x * x;
    };
    return sumIn<NumberOf<Real>, bySquares>(count, square);
}

// The least sum of squares of a column that is beyond doubt. Where all elements are below 1, it may be smaller while no term can vanish.
template <class Real> Real leastSquares(const Real& largest) {
    constexpr auto epsilon = std::numeric_limits<NumberOf<Real>>::epsilon(), min = std::numeric_limits<NumberOf<Real>>::min();
    const Real usual = forAll<Real>(epsilon);
    return choose(largest < forAll<Real>(1), larger(largest * largest * usual, forAll<Real>(min / epsilon)), usual);
}

// The power of two at the largest element of column k from row k on.
template <class Real, class Rows> Real unitOfColumn(Rows& a, int k, int height) {
    Real largest{};
    for (int i = k; i < height; ++i) largest = larger(magnitude(Real(a[i][k])), largest);
    return powerOfTwo(largest);
}

// By one reflection after the other. Returns which of the matrices have a column that is as good as dependent on those before it, or where
// something may have left the range of the numbers. That cannot happen if `careful`: then each column gets a unit of its own at each step.
template <Stepping by, bool careful, class Real, class Rows, class Size> Mask<Real> decompose(Rows& a, Size size) {
    using T = NumberOf<Real>;
    const int height = size.height, width = size.width, last = reflections({width, height});
    const Real one = forAll<Real>(1), most = forAll<Real>(std::numeric_limits<T>::max() / 64);
    const Real largest = careful ? one : largestElement<Real>(a, height, width);
    const Real least = careful ? forAll<Real>(std::numeric_limits<T>::epsilon()) : leastSquares(largest);
    Mask<Real> failed{};
#pragma GCC unroll largestKnownOrder  // so that small orders stay in registers
    for (int k = 0; k < last; ++k) {
        const auto element = [&](std::ptrdiff_t i) { return Real(a[k + i][k]); };  // of the column that becomes 0 below the diagonal
        const Real unit = careful ? unitOfColumn<Real>(a, k, height) : one, reciprocal = one / unit;
        const Real squares = sumOfSquares<by, Real>(height - k, [&](std::ptrdiff_t i) { return element(i) * reciprocal; });
        failed = failed | (squares < least * reciprocal * reciprocal);
        if (!careful) failed = failed | !(larger(largest, squares) <= most);  // the last column may have no squares

        // Of two choices the one without cancellation.
        const Real first = element(0), norm = squareRoot(squares) * unit;
        const Real scale = one / (first + choose(first > Real{}, norm, -norm));
        const Real coefficient = -2 / sumOfSquares<by, Real>(height - k, [&](std::ptrdiff_t i) { return i ? element(i) * scale : one; });
        const auto product = [&](std::ptrdiff_t i) { return element(1 + i) * scale * element(1 + i); };
        a[k][k] = sumIn<T, by>(height - k - 1, product, first) * coefficient + first;
        for (int i = k + 1; i < height; ++i) a[i][k] = Real(a[i][k]) * scale;
        reflectOthers<by>(a, k, width, height, coefficient);
    }
    return failed;
}

// The same for one matrix, each column of which is in its own unit.
template <class T, class Rows> [[gnu::noinline]] bool failsInUnits(const Rows& a, Shape shape) {
    return inUnits<T>(a, shape, [&](const T*) { return decompose<ofProducts, true, T>(a, shape); });
}

template <class T> struct QRDecomposition : Algorithm<T, vmkmErrZeroDivisor> {
    template <class Real, class Size> static bool compute(Size size, Buffer<Real, Size>& a) {
        static_assert(largestKnownOrder == 6, "larger orders add up like a Shape");
        constexpr Stepping by = std::is_same_v<Size, Shape> ? ofProducts : inTurn;
        return any(decompose<by, false, Real>(a, size));
    }
    template <class Size, class Source> auto operator()(Size size, const Source& src) const {
        FoundRows<RealOf<T, Source::lanes>, Size> found(size);
        loadRows(found.rows, src, size);
        found.inDoubt = computeCopies<QRDecomposition>(size, found.rows);
        return found;
    }
    template <class Source, class Destination> bool carefully(Shape shape, const Source& src, const Destination& dst) const {
        const auto width = [=](int) { return shape.width; };
        return failsInCopy<Source::elements>(src[0], dst[0], shape, width, [&](const auto& a) { return failsInUnits<T>(a, shape); });
    }
};

template <class X> struct QRDecomp {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> dst, Shape shape, CountOf<X> count) {
        if (const auto failure = qrFailure(shape, count, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto members, Scratch, const auto&... views) {
            return computeMembers<how>(QRDecomposition<T>{}, shape, members, views...);
        };
        const int64_t work = 2 * shape.elements() * count.members, nanoseconds = work * shape.width / (32 / int64_t{sizeof(T)});
        return forMembers<T>(count, {work, qrLimits.of<T, D>(), nanoseconds, betweenGroups<T>(Buffer<T, Shape>::fits(shape))}, noScratch,
                             kernel, src.view(shape), dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmQRDecomp_m, QRDecomp<m>)
VMKM_EXPORT_ARRAYS(vmkmQRDecomp_ma, QRDecomp<ma>)

}  // namespace vmkm
