#include "solve/determinant_by_elimination.h"
#include "solve/determinant_by_minors.h"
#include "solve/groups.h"
#include "solve/range.h"

namespace vmkm {
namespace {

template <class Real> struct FoundDeterminants {
    Real determinants;
    static constexpr bool inDoubt = false;  // only the RangeFlags know

    // Writes a whole register, also for a group with fewer members.
    template <class Destination> void storeTo(const Destination& dst) const { storeRegister(dst[0].at(0, 0), determinants); }
};

// Long and rare: one function for all ways in which elements may lie.
template <bool ownAdditions, class T, int n> [[gnu::noinline]] Unbounded<T> unboundedDeterminantOf(const SquareOf<T, n>& a) {
    return determinantOf<Unbounded<T>, ownAdditions>(a);
}

template <class T> struct Determinants : Algorithm<T, vmkmOk> {
    Scratch scratch;  // the caller's, for orders that are too large for a buffer

    explicit Determinants(Scratch scratch) : scratch(scratch) {}

    template <int n, class Source> auto operator()(Order<n>, const Source& source) const {
        using Real = RealOf<T, Source::lanes>;
        SquareOf<Real, n> a;
        loadSquares(a, source);
        return FoundDeterminants<Real>{determinantOf<Real, haveOwnAdditions(n, Source::elements)>(a)};
    }
    template <class Source> auto operator()(Shape shape, const Source& source) const {
        using Real = RealOf<T, Source::lanes>;
        const Workspace<Real> a(shape.width);
        loadRows(a, source, shape);
        return FoundDeterminants<Real>{determinantOf(a, shape.width)};
    }
    template <class Source, class Destination>
    [[gnu::noinline]] bool carefully(Shape shape, const Source& source, const Destination& dst) const {
        Unbounded<T> determinant;
        const auto byMinors = [&]<int n>(Order<n>) {
            SquareOf<T, n> a;
            loadSquares(a, source);
            determinant = unboundedDeterminantOf<haveOwnAdditions(n, Source::elements)>(a);
        };
        if (!this->withKnownOrder(shape, byMinors)) {
            const Workspace<T> a(shape.width, scratch);
            loadRows(a, source, shape);
            determinant = unboundedDeterminantOf(a, shape.width) + Unbounded<T>(0);  // which makes a 0 positive
        }
        store(dst[0].at(0, 0), static_cast<T>(determinant));
        return false;
    }
};

// Determinants of any number of members, each of which stays in the range of the numbers or is computed carefully.
template <class T> class DeterminantsInRange {
    static constexpr int largestStep = 1024, mostCopies = 8;
    const Determinants<T> algorithm;
    const Shape shape;
    const RangeFlags range;
    T room[largestStep];  // where groups are stored, for the last one writes whole registers, too
    static_assert(largestStep % lanesFor<T, Shape> == 0);

    template <Elements how, class Count, class Source> bool staysInRange(Count members, const Source& source, T* results) {
        const auto dst = Dense<T>{results}.view(Length{1});
        return algorithm.fits(shape) && range.holdsWhile([&] { computeMembers<how>(algorithm, shape, members, source, dst); });
    }
    // The same for copies of up to mostCopies members, each divided by the power of two at its largest element: so they rarely leave the
    // range. They get the bits that they would get carefully. Larger orders would not, for these choose other pivots there.
    template <Elements how, class Count, class Source>
    [[gnu::noinline]] bool copiesStayInRange(Count members, const Source& source, T* results) {
        const int n = shape.width, size = n * n;
        if (n > largestKnownOrder) return false;
        T copies[mostCopies * largestKnownOrder * largestKnownOrder], units[mostCopies];
        for (int k = 0; k < members; ++k) {
            T* const copy = copies + k * size;
            for (int i = 0; i < n; ++i) loadRow(copy + i * n, groupView<how>(source, k, Group<1>{}), i, n);
            const T* const inOneRow[] = {copy};
            units[k] = powerOfTwo(largestElement<T>(inOneRow, 1, size));
            for (int e = 0; e < size; ++e) copy[e] /= units[k];  // the flags tell if a digit vanishes here
        }
        constexpr Elements sameAdditions = how == Elements::strided ? how : Elements::adjacent;
        if (!staysInRange<sameAdditions>(members, Dense<const T>{copies}.view(shape), room)) return false;
        for (int k = 0; k < members; ++k) store(results + k, std::ldexp(room[k], n * std::ilogb(units[k])));
        range.forget();
        return true;
    }
    template <Elements how, class Source> void computeOne(const Source& source, T* result) {
        const auto dst = Dense<T>{result}.view(Length{1});
        if (staysInRange<how>(Constant<1>{}, source, result) || copiesStayInRange<how>(Constant<1>{}, source, result)) return;
        algorithm.carefully(shape, groupView<how>(source, 0, Group<1>{}), groupView<how>(dst, 0, Group<1>{}));
        range.forget();
    }
    // Asks about the range after every `step` members. Where one has left it, they are computed again in smaller steps, then as copies, and
    // in the end it is alone.
    template <Elements how, class Source> void compute(std::ptrdiff_t count, int step, const Source& source, T* results) {
        for (std::ptrdiff_t first = 0; first < count; first += step) {
            const int members = std::min<std::ptrdiff_t>(step, count - first);
            const auto some = source.from(first);
            if (step == 1) computeOne<how>(some, results + first);
            else if (staysInRange<how>(members, some, room)) std::memcpy(results + first, room, members * sizeof(T));
            else if (step > mostCopies || !copiesStayInRange<how>(members, some, results + first))
                compute<how>(members, std::max(step / 8, 1), some, results + first);
        }
    }

public:
    DeterminantsInRange(Scratch scratch, Shape shape) : algorithm(scratch), shape(shape) {}

    template <Elements how, class Count, class Source> void compute(Count count, const Source& source, T* results) {
        const int step = shape.width < 8 ? 2 * largestStep >> shape.width : 8;  // the longer they take, the more often it pays to ask
        if constexpr (isConstant<Count>) computeOne<how>(source, results);
        else compute<how>(count, step, source, results);
    }
};

constexpr int32_t limit = 14400;  // orders of all matrices together

template <class X> struct Determinant {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> scratch, Dense<T> dst,
                                         CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto members, Scratch scratch, const auto& source, const auto& results) {
            DeterminantsInRange<T>(scratch, shape).template compute<how>(members, source, results.base);
        };
        const int64_t n = shape.order, elements = n * n * count.members;
        const int64_t nanoseconds = n <= largestKnownOrder ? elements / 4 : elements * n / (64 / int64_t{sizeof(T)});
        return forMembers<T>(count, {n * count.members, {limit}, nanoseconds, betweenGroups<T>(n <= largestInBuffer)},
                             {scratch.base, sizeof(T) * n * (n + 1)}, kernel, src.view(shape), dst.view(Length{1}));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDet_m, Determinant<m>)
VMKM_EXPORT_ARRAYS(vmkmDet_ma, Determinant<ma>)

}  // namespace vmkm
