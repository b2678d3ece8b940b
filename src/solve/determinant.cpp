#include <xmmintrin.h>

#include "solve/determinant_by_elimination.h"
#include "solve/determinant_by_minors.h"
#include "solve/groups.h"

namespace vmkm {
namespace {

// Whether nothing overflows, no digit vanishes in a number that is too small, and no pivot is 0, while `compute` stores its results. The
// processor takes note of it.
template <class Compute> bool staysInRange(const Compute& compute) {
    constexpr unsigned lost = _MM_EXCEPT_OVERFLOW | _MM_EXCEPT_UNDERFLOW | _MM_EXCEPT_DIV_ZERO;
    const unsigned before = _mm_getcsr();
    if (before & lost) _mm_setcsr(before & ~lost);
    asm volatile("" ::: "memory");
    compute();
    asm volatile("" ::: "memory");
    const unsigned after = _mm_getcsr();
    if ((before | after) & lost) _mm_setcsr((after & ~lost) | (before & lost));
    return !(after & lost);
}

// Long and rare: one function for all ways in which elements may lie.
template <bool ownAdditions, class T, int n> [[gnu::noinline]] Unbounded<T> unboundedDeterminantOf(const SquareOf<T, n>& a) {
    return determinantOf<Unbounded<T>, ownAdditions>(a);
}

template <class T> struct Determinants : Algorithm<T, vmkmOk> {
    void* memory;  // the caller's, for orders that are too large for a buffer

    explicit Determinants(void* memory) : memory(memory) {}

    // One member finds out itself whether it stays in range; for groups, computeInRange does. Results are stored before that is known, for
    // no source is overwritten.
    template <class Size, class Source, class Destination> bool operator()(Size size, const Source& source, const Destination& dst) const {
        const auto compute = [&] { storeResults(plainly(size, source), dst); };
        if constexpr (Source::lanes == 1) return !staysInRange(compute);
        compute();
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
            const Workspace<T> a(shape.width, memory);
            loadRows(a, source, shape);
            determinant = unboundedDeterminantOf(a, shape.width);
        }
        store(dst[0].at(0, 0), static_cast<T>(determinant));
        return false;
    }

private:
    // They follow each other, so that whole groups are stored at once: those of order 3 take 1.3 times as long one by one. In the last
    // group, lanes too many repeat its last member.
    template <class Real, class Destination> static void storeResults(const Real& determinants, const Destination& dst) {
        T* const first = dst[0].at(0, 0);
        const std::ptrdiff_t count = dst[Destination::lanes - 1].at(0, 0) - first + 1;
        if (count == Destination::lanes) return storeWhole(first, determinants);
        for (int l = 0; l < count; ++l) store(first + l, T{numberOf(l, determinants)});
    }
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

// Computes members in groups, and those that may have left the range alone. The processor is asked about many at once, for that takes
// longer than a small determinant.
template <Elements how, class T, class Count, class Source, class Results>
void computeInRange(const Determinants<T>& determinants, Shape shape, Count members, const Source& source, const Results& results) {
    const auto compute = [&](std::ptrdiff_t first, auto count) {
        computeMembers<how>(determinants, shape, count, source.from(first), results.from(first));
    };
    constexpr std::ptrdiff_t atOnce = 256;
    for (std::ptrdiff_t first = 0; first < members; first += atOnce) {
        const std::ptrdiff_t count = std::min(atOnce, members - first);
        if (count > 1 && staysInRange([&] { compute(first, count); })) continue;
        for (std::ptrdiff_t k = first; k < first + count; ++k) compute(k, Constant<1>{});
    }
}

constexpr int32_t limit = 14400;  // orders of all matrices together

template <class X> struct Determinant {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> scratch, Dense<T> dst,
                                         CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto members, void* memory, const auto& source, const auto& results) {
            computeInRange<how>(Determinants<T>(memory), shape, members, source, results);
        };
        const int64_t n = shape.order, nanoseconds = n * n * (n <= largestKnownOrder ? 1 : n) / 4;
        return forMembers<T>(count, {n * count.members, {limit}, nanoseconds * count.members, independent},
                             {scratch.base, sizeof(T) * n * (n + 1)}, kernel, src.view(shape), dst.view(Length{1}));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDet_m, Determinant<m>)
VMKM_EXPORT_ARRAYS(vmkmDet_ma, Determinant<ma>)

}  // namespace vmkm
