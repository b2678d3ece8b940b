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

template <class Real> struct Found {
    Real determinant;
    bool inDoubt;

    template <class Destination> void storeTo(const Destination& dst) const { storeWhole(dst[0].at(0, 0), determinant); }
};

template <class T> struct Determinants : Algorithm<T, vmkmOk> {
    Scratch scratch;  // the caller's, for orders that are too large for a buffer

    explicit Determinants(Scratch scratch) : scratch(scratch) {}

    // One member finds out itself whether it stays in range; for groups, computeInRange does.
    template <class Size, class Source> auto operator()(Size size, const Source& source) const {
        Found<RealOf<T, Source::lanes>> found{{}, false};
        const auto compute = [&] {
            found.determinant = plainly(size, source);
            asm volatile("" : : "m"(found.determinant));  // now, not when it is stored
        };
        if constexpr (Source::lanes == 1 || std::is_same_v<Size, Shape>) found.inDoubt = !staysInRange(compute);
        else found.determinant = plainly(size, source);
        return found;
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

// Computes members in groups, and those that may have left the range alone. The processor is asked about many at once, for that takes
// longer than a small determinant.
template <Elements how, class T, class Count, class Source>
void computeInRange(const Determinants<T>& determinants, Shape shape, Count members, const Source& source, const StandardView<T>& results) {
    constexpr std::ptrdiff_t atOnce = 256, mostLanes = 2 * fullLanes<T>;
    T room[atOnce];
    for (std::ptrdiff_t first = 0; first < members; first += atOnce) {
        const std::ptrdiff_t count = std::min(atOnce, members - first);
        T* const to = results.member(first).base;
        T* const found = count % mostLanes == 0 ? to : room;  // the last group stores a whole register, too
        const auto compute = [&] { computeMembers<how>(determinants, shape, count, source.from(first), Dense<T>{found}.view(Length{1})); };
        if (count > 1 && (staysInRange(compute) || shape.width > largestKnownOrder)) {
            if (found == room) std::memcpy(to, room, count * sizeof(T));
            continue;
        }
        for (std::ptrdiff_t k = first; k < first + count; ++k)
            computeMembers<how>(determinants, shape, Constant<1>{}, source.from(k), results.from(k));
    }
}

constexpr int32_t limit = 14400;  // orders of all matrices together

template <class X> struct Determinant {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> scratch, Dense<T> dst,
                                         CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto members, Scratch scratch, const auto& source, const auto& results) {
            computeInRange<how>(Determinants<T>(scratch), shape, members, source, results);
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
