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

    // Orders up to 4 by determinants.
    template <int n, class Source> auto operator()(Order<n>, const Source& source) const requires(n <= 4) {
        using Real = RealOf<T, Source::lanes>;
        SquareOf<Real, n> a;
        loadSquares(a, source);
        const auto terms = aboutTermsOf(a);  // first: after the inverse, the elements would have to be read again
        InverseByDeterminant<Real, n> found;
        found.determinant = invertByDeterminant(a, found.inverse);
        found.inDoubt = any(!areTrusted<n>(found.determinant, terms));
        return found;
    }
    template <int n, class Source, class Destination>
    [[gnu::noinline]] bool storeBetter(Order<n> size, const Source& source, const Destination& destination) const
        requires(n > 1 && n <= 4) {
        return (*this)(size, source).storeBetter(source, destination);
    }
    // All others by elimination.
    template <class Size, class Source> auto operator()(Size size, const Source& source) const {
        return InversesByElimination<RealOf<T, Source::lanes>, Size>(size, source);
    }
    // In units in which the largest element of each row and column is from 1 to 2. A matrix that is not finite has no inverse but NaNs.
    template <class Source, class Destination> bool carefully(Shape shape, const Source& source, const Destination& destination) const {
        const int n = shape.width;
        const Workspace<T> a(n, scratch);
        if (n > 1 && !isFinite(source[0], n)) {
            std::fill_n(a[0], n, std::numeric_limits<T>::quiet_NaN());
            for (int i = 0; i < n; ++i) storeRow(a[0], destination, i, n);
            return false;
        }
        const auto columns = static_cast<IndexOfEach<T>*>(__builtin_alloca(n * sizeof(IndexOfEach<T>)));  // no order is too large
        const auto ofRows = static_cast<T*>(__builtin_alloca(2 * n * sizeof(T))), ofColumns = ofRows + n;
        const auto isSingular = [&](int turns) {
            loadRows(a, source, shape);
            scale(a, n, ofRows, ofColumns, true, turns);
            return invert(a, n, T{1}, columns).singular;
        };
        if (isSingular(1) && isSingular(5)) return true;  // the second time in better units
        restoreUnits(a, n, ofRows, ofColumns, [&](int i, int) { return columns[i][0]; });
        for (int i = 0; i < n; ++i) storeRow(a[i], destination, columns[i][0], n);
        return false;
    }

private:
    template <class M> static bool isFinite(const M& matrix, int n) {
        for (int i = 0; i < n; ++i)
            for (int j = 0; j < n; ++j)
                if (!std::isfinite(load(matrix.at(i, j)))) return false;
        return true;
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
    Lanes<float, 4> rows[4];
    for (int i = 0; i < 4; ++i) {
        if constexpr (Source::elements == Elements::adjacent) rows[i] = Row::load(from.at(i, 0)).part[0];
        else rows[i] = Row::loadApart([&](int j) { return from.at(i, j); }).part[0];
    }
    const Determinant4 determinant(inPairs(rows));
    if (!(determinant.change() * mostRounding < std::abs(determinant.value))) {
        // Elimination tells whether the matrix is singular. Its inverse has fewer digits: it stays only if the determinant has none.
        if (usual.carefully({4, 4}, source, destination)) return usual.failure;
        if (determinant.isRoundingError() || !std::isfinite(determinant.value)) return vmkmOk;
    }
    determinant.storeInverse(rows);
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
