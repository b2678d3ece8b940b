#include "arithmetic/in_registers.h"
#include "arithmetic/inverse4.h"
#include "solve/groups.h"
#include "solve/inverse_by_determinant.h"
#include "solve/inverse_by_elimination.h"

namespace vmkm {
namespace {

template <class T> struct Inversion : Algorithm<T, vmkmErrSingularMatrix> {
    Scratch scratch;  // the caller's, for orders that are too large for a buffer
    bool inOrder;     // the terms of determinants of order 3 are added from the first to the last

    Inversion(Scratch scratch, bool inOrder) : scratch(scratch), inOrder(inOrder) {}

    // Orders up to 4 by determinants. Of orders 3 and 4, it takes less to see that most are large than that they can be trusted.
    template <int n, class Source> auto operator()(Order<n>, const Source& source) const requires(n <= 4) {
        using Real = RealOf<T, Source::lanes>;
        SquareOf<Real, n> a;
        loadSquares(a, source);
        const auto largest = largestOfColumns(a);  // first: after the inverse, the elements would have to be read again
        InverseByDeterminant<Real, n> found;
        const Real determinant = invertByDeterminant(a, found.inverse);
        if constexpr (n <= 2) found.inDoubt = any(!areTrusted(determinant, a, found.inverse));
        else found.inDoubt = any(!areLarge<n>(determinant, largest));
        if constexpr (n == 3 && std::is_same_v<Real, Lanes<double, 2>>)
            found.inDoubt = found.inDoubt && isOneDoubtful<n>(determinant, largest, largestElement(found.inverse), source);
        return found;
    }
    template <int n> auto again(Order<n>) const requires(1 < n && n <= 4) {
        return [this](Order<n>, const auto& source) { return invertDoubtful<n>(source); };
    }
    // All others by elimination.
    template <class Size, class Source> auto operator()(Size size, const Source& source) const {
        return InversesByElimination<RealOf<T, Source::lanes>, Size>(size, source);
    }
    // In units in which the largest element of each row and column is from 1 to 2.
    template <class Source, class Destination> bool carefully(Shape shape, const Source& source, const Destination& destination) const {
        const int n = shape.width;
        const Workspace<T> a(n, scratch);
        const auto columns = static_cast<IndexOfEach<T>*>(__builtin_alloca(n * sizeof(IndexOfEach<T>)));  // no order is too large
        const auto ofRows = static_cast<T*>(__builtin_alloca(2 * n * sizeof(T))), ofColumns = ofRows + n;
        const auto isSingular = [&](int turns) {
            loadRows(a, source, shape);
            scale(a, n, ofRows, ofColumns, turns);
            return invert(a, n, T{1}, columns).singular;
        };
        if (isSingular(1) && isSingular(5)) return true;  // the second time in better units
        restoreUnits(a, n, ofRows, ofColumns, [&](int i, int) { return columns[i][0]; });
        for (int i = 0; i < n; ++i) storeRow(a[i], destination, columns[i][0], n);
        return false;
    }

private:
    // A second look at groups of 3x3 doubles, whose inverses wait in registers. Larger ones would not fit there, and flat floats fail.
    template <int n, class Real, class Source>
    [[gnu::noinline]] static bool isOneDoubtful(Real determinant, LargestOfColumns<Real> largest, Real ofInverse, const Source& source) {
        SquareOf<Real, n> a;
        loadSquares(a, source);
        return any(!areClear(determinant, a, largest, ofInverse));
    }
    // By determinants where these can be trusted, else by elimination.
    template <int n, class Source> auto invertDoubtful(const Source& source) const {
        using Real = RealOf<T, Source::lanes>;
        SquareOf<Real, n> a;
        loadSquares(a, source);
        InverseByDeterminant<Real, n> found;
        const Real determinant = invertByDeterminant(a, found.inverse);
        // What passed a quick look is trusted here, too: so no bit depends on what stands beside a matrix.
        Mask<Real> doubtful = !areClear(determinant, a, largestOfColumns(a), largestElement(found.inverse));
        if (any(doubtful)) doubtful = doubtful & !areTrusted(determinant, a, found.inverse);
        found.inDoubt = any(doubtful);
        if (!found.inDoubt) return found;
        PivotedColumns<Real, Order<n>> better(Order<n>{});
        found.inDoubt = any(doubtful & invertInUnits(better, Order<n>{}, source));
        for (int i = 0; i < n; ++i)
            for (int k = 0; k < n; ++k) {
                const Mask<Real> isRow = doubtful & (better.places[k] == forAll<Real>(i));
                for (int j = 0; j < n; ++j) found.inverse[i][j] = choose(isRow, better[k][j], found.inverse[i][j]);
            }
        return found;
    }
    template <class Real> Real invertByDeterminant(const SquareOf<Real, 1>& a, SquareOf<Real, 1>& inverse) const {
        inverse[0][0] = 1 / a[0][0];
        return a[0][0];
    }
    template <class Real> Real invertByDeterminant(const SquareOf<Real, 2>& a, SquareOf<Real, 2>& inverse) const {
        return invert2(a, inverse);
    }
    template <class Real> Real invertByDeterminant(const SquareOf<Real, 3>& a, SquareOf<Real, 3>& inverse) const {
        if (inOrder) return invert3<"0+1+2">(a, inverse);
        if constexpr (std::is_same_v<T, float>) return invert3<"1+2+0">(a, inverse);
        else return invert3<"0+2+1">(a, inverse);
    }
    template <class Real> Real invertByDeterminant(const SquareOf<Real, 4>& a, SquareOf<Real, 4>& inverse) const {
        return invert4(a, inverse);
    }
};

// One matrix of order 4 is inverted in double precision: so it keeps its digits if it is nearly singular.
template <class Source, class Destination>
[[gnu::noinline]] vmkmStatusCode invertInDouble(const Inversion<float>& usual, const Source& source, const Destination& destination) {
    using Row = InRegisters<float, 4>;
    const auto from = source[0];
    const auto to = destination[0];
    Lanes<float, 4> rows[4], largest{};
    for (int i = 0; i < 4; ++i) {
        if constexpr (Source::elements == Elements::adjacent) rows[i] = Row::load(from.at(i, 0)).part[0];
        else rows[i] = Row::loadApart([&](int j) { return from.at(i, j); }).part[0];
        largest = larger(magnitude(rows[i]), largest);
    }
    const Determinant4 determinant(inPairs(rows));
    determinant.storeInverse(rows);
    const LargestOfColumns<double> ofColumns({largest[0], largest[1], largest[2], largest[3]});
    const auto isRegular = [&] {
        SquareOf<double, 4> a;
        loadSquares(a, source);
        return std::abs(determinant.value) > sizeOfTerms(a) * leastRegular<float>;
    };
    if (!areLarge<4>(determinant.value, ofColumns) && !isRegular()) {
        // Elimination tells whether the matrix is singular. Its inverse has fewer digits: it stays only if the determinant has none.
        if (usual.carefully({4, 4}, source, destination)) return usual.failure;
        if (determinant.isRoundingError() || !std::isfinite(determinant.value)) return vmkmOk;
    }
    for (int i = 0; i < 4; ++i) {
        if constexpr (Source::elements == Elements::adjacent) Row{{rows[i]}}.store(to.at(i, 0));
        else Row{{rows[i]}}.storeApart([&](int j) { return to.at(i, j); });
    }
    return vmkmOk;
}

constexpr WorkLimits limits{
    .standard32f = {3600, 2500}, .standard64f = {2500}, .perObject32f = {2500}, .perObject64f = {2500}, .perElement32f = {2500}};

template <class X> struct Inverse {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> dst, SquareShape shape, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, scratch, dst)) return failure;
        const auto kernel = [=]<Elements how>(auto members, Scratch scratch, const auto& source, const auto& destination) {
            const bool inOrder = how != Elements::adjacent || (X::array && std::is_same_v<D, Standard> && sizeof(T) == 4);
            const Inversion<T> inversion(scratch, inOrder);
            if constexpr (!X::array && std::is_same_v<T, float>)
                if (shape.order == 4)
                    return invertInDouble(inversion, groupView<how>(source, 0, Group<1>{}), groupView<how>(destination, 0, Group<1>{}));
            return computeMembers<how>(inversion, shape, members, source, destination);
        };
        const int64_t order = shape.order, nanoseconds = order * order * order * count.members / (32 / int64_t{sizeof(T)});
        return forMembers<T>(count, {2 * order * count.members, limits.of<T, D>(), nanoseconds, betweenGroups<T>(order <= largestInBuffer)},
                             {scratch.base, sizeof(T) * order * (order + 1)}, kernel, src.view(shape), dst.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmInvert_m, Inverse<m>)
VMKM_EXPORT_ARRAYS(vmkmInvert_ma, Inverse<ma>)

}  // namespace vmkm
