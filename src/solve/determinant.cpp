#include <xmmintrin.h>

#include "solve/determinant_by_elimination.h"
#include "solve/determinant_by_minors.h"
#include "solve/groups.h"

namespace vmkm {
namespace {

// Tells whether a computation stays in the range of the numbers: nothing overflows, no digit vanishes in a number that is too small, and no
// pivot is 0. The processor takes note of it, in flags that the caller finds as they were.
class Range {
    static constexpr unsigned lost = _MM_EXCEPT_OVERFLOW | _MM_EXCEPT_UNDERFLOW | _MM_EXCEPT_DIV_ZERO;
    const unsigned ofCaller = _mm_getcsr() & lost;

public:
    Range() {
        if (ofCaller) _mm_setcsr(_mm_getcsr() & ~lost);
    }
    ~Range() {
        if (ofCaller) _mm_setcsr(_mm_getcsr() | ofCaller);
    }
    Range(const Range&) = delete;

    template <class Compute> bool holds(const Compute& compute) const {
        asm volatile("" ::: "memory");
        compute();
        asm volatile("" ::: "memory");
        const unsigned now = _mm_getcsr();
        if (now & lost) _mm_setcsr(now & ~lost);
        return !(now & lost);
    }
};

// Long and rare: one function for all ways in which elements may lie.
template <bool ownAdditions, class T, int n> [[gnu::noinline]] Unbounded<T> unboundedDeterminantOf(const SquareOf<T, n>& a) {
    return determinantOf<Unbounded<T>, ownAdditions>(a);
}

template <class T> struct Determinants : Algorithm<T, vmkmOk> {
    Scratch scratch;  // the caller's, for orders that are too large for a buffer

    explicit Determinants(Scratch scratch) : scratch(scratch) {}

    template <class Size, class Source, class Destination> bool operator()(Size size, const Source& source, const Destination& dst) const {
        const auto determinant = plainly(size, source);
        storeRow<1>(&determinant, dst, 0);
        return false;
    }
    template <class Source, class Destination> bool carefully(Shape shape, const Source& source, const Destination& dst) const {
        Unbounded<T> determinant;
        const auto byMinors = [&]<int n>(Order<n>) {
            SquareOf<T, n> a;
            loadSquares(a, source);
            determinant = unboundedDeterminantOf<haveOwnAdditions(n, Source::elements)>(a);
        };
        if (!withKnownOrder(shape, byMinors)) {
            const Workspace<T> a(shape.width, scratch);
            loadRows(a, source, shape);
            determinant = unboundedDeterminantOf(a, shape.width);
        }
        store(dst[0].at(0, 0), static_cast<T>(determinant));
        return false;
    }

private:
    template <int n, class Source> static auto plainly(Order<n>, const Source& source) {
        using Real = RealOf<T, Source::lanes>;
        SquareOf<Real, n> a;
        loadSquares(a, source);
        return determinantOf<Real, haveOwnAdditions(n, Source::elements)>(a);
    }
    template <class Source> static auto plainly(Shape shape, const Source& source) {
        const Workspace<RealOf<T, Source::lanes>> a(shape.width);
        loadRows(a, source, shape);
        return determinantOf(a, shape.width);
    }
};

// Computes members side by side, and asks about the range after every `atOnce` of them, for that takes longer than a small determinant.
// Those among which one has left it are computed again, fewer at once, and in the end that one alone, carefully.
template <Elements how, class T, class Source>
void computeInRange(const Range& range, const Determinants<T>& determinants, Shape shape, std::ptrdiff_t members, std::ptrdiff_t atOnce,
                    const Source& source, const StandardView<T>& results) {
    for (std::ptrdiff_t first = 0; first < members; first += atOnce) {
        const std::ptrdiff_t count = std::min(atOnce, members - first);
        const auto some = source.from(first);
        const auto found = results.from(first);
        if (range.holds([&] { computeMembers<how>(determinants, shape, count, some, found); })) continue;
        if (count == 1) determinants.carefully(shape, groupView<how>(some, 0, Group<1>{}), groupView<how>(found, 0, Group<1>{}));
        else computeInRange<how>(range, determinants, shape, count, std::max<std::ptrdiff_t>(atOnce / 8, 1), some, found);
    }
}

constexpr int32_t limit = 14400;  // orders of all matrices together

template <class X> struct Determinant {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> scratch, Dense<T> dst,
                                         CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto members, Scratch scratch, const auto& source, const auto& results) {
            const Range range;
            computeInRange<how>(range, Determinants<T>(scratch), shape, members, std::max(8, 2048 >> std::min(shape.order, 8)), source,
                                results);
        };
        const int64_t n = shape.order, nanoseconds = n * n * (n <= largestKnownOrder ? 1 : n) / 4;
        return forMembers<T>(count, {n * count.members, {limit}, nanoseconds * count.members, SlicesBegin::anywhere},
                             {scratch.base, sizeof(T) * n * (n + 1)}, kernel, src.view(shape), dst.view(Length{1}));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDet_m, Determinant<m>)
VMKM_EXPORT_ARRAYS(vmkmDet_ma, Determinant<ma>)

}  // namespace vmkm
