/*
 * Copies the element of matrices of order 1, uses a closed form for order 2 and hands larger ones
 * to solveGroup, one at a time or interleaved in the lanes of a Real. There they are read into
 * working memory, divided by a power of two, solved in place, multiplied back and written out. A
 * mask of failed matrices goes along: it turns their results into NaN and, together with the sizes
 * of the eigenvalues, gives the status. Results are written whatever the status is.
 */
#include <algorithm>

#include "arithmetic/group.h"
#include "eigen/closed_form.h"
#include "eigen/range.h"
#include "eigen/symmetric_solver.h"
#include "frame/slices.h"

// Eigenvalues of symmetric matrices, alone or with their eigenvectors.
namespace vmkm {
namespace {

using namespace symmetric;

template <class Real> constexpr NumberOf<Real> notANumber = std::numeric_limits<NumberOf<Real>>::quiet_NaN();
constexpr int largestInGroups = 64;  // larger ones would take too much of the stack

// The status of the first matrix that has one; bit l of `failures` stands for matrix l.
template <class Real> vmkmStatusCode statusOf(int n, const Real* values, unsigned failures) {
    Real least = magnitude(values[0]), most = least;
    for (int j = 1; j < n; ++j) {
        const Real size = magnitude(values[j]);
        least = smaller(size, least);
        most = larger(size, most);
    }
    // A matrix counts as singular when its smallest eigenvalue is at most n * epsilon of its
    // largest, in absolute value. `<=` lets the zero matrix count too, as 0 <= 0.
    const unsigned all = failures | membersIn(least <= most * (n * epsilon<Real>));
    if (!all) return vmkmOk;
    // Isolates the lowest set bit. With failures 0b100 and matrix 1 singular, all is 0b110 and
    // first is 0b010, so the result is the singular status of matrix 1. A matrix with both gets
    // the no-convergence status.
    const unsigned first = all & -all;
    return first & failures ? vmkmErrNoConvergence : vmkmErrSingularMatrix;
}

// Never fails: 0 and NaN are errors from order 2 on, as promised.
template <class T, class Source, class... Vectors>
vmkmStatusCode solveOrderOne(std::ptrdiff_t count, Source src, StandardView<T> values, Vectors... vectors) {
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        store(values.member(k).base, load(src.member(k).at(0, 0)));
        (store(vectors.member(k).at(0, 0), T{1}), ...);
    }
    return vmkmOk;
}

template <class Real, class Source, class Values, class... Vectors>
vmkmStatusCode solveOrderTwo(const Source& src, const Values& results, const Vectors&... vectors) {
    Real rows[2][2], values[2], vectorRows[2][2];
    Range<Real> range;
    for (int i : {0, 1}) {
        loadRow<2, Real>(rows[i], src, i);
        for (int j : {0, 1}) range.include(rows[i][j]);
    }
    // Scaling by a power of two keeps the digits of the elements, so that multiplying by unit
    // afterwards undoes it.
    const Real unit = powerOfTwo(range.largest), factor = 1 / unit;
    const Real a = choose(range.finite, rows[0][0] * factor, forAll<Real>(notANumber<Real>));  // makes NaN of all results
    // Takes just the upper triangle, though range has seen all four elements: a lower one that
    // isn't finite still makes the matrix fail.
    closedForm(a, rows[0][1] * factor, rows[1][1] * factor, values, sizeof...(vectors) ? vectorRows : nullptr);
    const Real scaledBack[] = {values[0] * unit, values[1] * unit};
    storeRow<2, Real>(scaledBack, results, 0);
    ((storeRow<2, Real>(vectorRows[0], vectors, 0), storeRow<2, Real>(vectorRows[1], vectors, 1)), ...);
    // The values are still the scaled ones. The test compares their ratio, which the unit doesn't
    // change.
    return statusOf(2, values, membersIn(!range.finite));
}

template <class Real, class Source> void read(const Source& src, const Square<Real>& a) {
    // Number l of each Real comes from matrix l, so one operation on a Real works on all matrices
    // of the group.
    for (int i = 0; i < a.order; ++i)
        for (int j = 0; j < a.order; ++j)
            for (int l = 0; l < lanesOf<Real>; ++l) store(reinterpret_cast<NumberOf<Real>*>(a.row(i) + j) + l, load(src[l].at(i, j)));
}

template <class Real> Range<Real> rangeOf(const Square<Real>& a) {
    Range<Real> range;
    for (int i = 0; i < a.order; ++i)
        for (int j = 0; j < a.order; ++j) range.include(a(i, j));
    return range;
}

// Divides matrices by the power of two at their largest element, and returns it. One that is not finite becomes 0.
template <class Real> Real changeUnits(const Square<Real>& a, const Range<Real>& range) {
    const Real unit = powerOfTwo(range.largest), factor = 1 / unit;
    // Zeros in place of a matrix that isn't finite keep NaN and infinity out of the solver.
    // solveGroup still reports it as failed, since it adds !range.finite to the mask.
    for (int i = 0; i < a.order; ++i)
        for (int j = 0; j < a.order; ++j) a(i, j) = choose(range.finite, a(i, j) * factor, Real{});
    return unit;
}

// Writes the results of matrix l. Views come by value: copies stay in registers.
template <class Real, class Values, class... Vectors>
void write(int n, int l, const Problem<Real>& problem, Values values, Vectors... vectors) {
    const auto number = [l](const auto* list) { return load(reinterpret_cast<const NumberOf<Real>*>(list) + l); };
    for (int j = 0; j < n; ++j) {
        store(values.at(0, j), number(problem.values + j));
        if constexpr (sizeof...(vectors) > 0) {
            // The solver leaves eigenvectors in rows, and places[j] tells which row belongs to
            // value j. The order can differ between the matrices of a group, hence the lookup for
            // each l. Element i of that row goes to (i, j), so vectors become columns.
            const Element<Real>* const from = problem.matrix.row(static_cast<int>(number(problem.places + j)));
            for (int i = 0; i < n; ++i) (store(vectors.at(i, j), number(from + i)), ...);
        }
    }
}

// Solves one matrix in the caller's memory, or several side by side on the stack. In a loop this must not be inlined: what it takes of the
// stack is free again when it returns.
template <class Real, class Source, class Values, class... Vectors>
[[gnu::noinline]] vmkmStatusCode solveGroup(int n, Scratch scratch, const Source& src, const Values& results, const Vectors&... vectors) {
    constexpr int lanes = lanesOf<Real>;
    constexpr bool withVectors = sizeof...(vectors) > 0;
    constexpr auto elementsOnStack = [](int order) { return 3 * order + (lanes > 1 ? order * order : 0); };
    static_assert(lanes > 1 ? elementsOnStack(largestInGroups) * sizeof(Real) <= mostOfStack
                            : elementsOnStack(1) * sizeof(Real) <= mostOfStackPerRow);
    // Three lists of n Reals, followed by the matrix if there are several lanes: 3 * 64 + 64 * 64
    // = 4288 Reals at order 64. A single matrix can be of any order, so it goes to the scratch
    // memory instead and just the lists are here.
    const auto room = static_cast<Real*>(__builtin_alloca(elementsOnStack(n) * sizeof(Real)));
    Real* const elements = lanes > 1 ? room + 3 * n : scratch.elements<Real>(std::ptrdiff_t{n} * n);
    const Square<Real> a = {reinterpret_cast<Element<Real>*>(elements), n};
    read(src, a);
    const Range<Real> range = rangeOf(a);
    const Real unit = changeUnits(a, range);
    const Problem<Real> problem = {a, room, room + n, room + 2 * n};
    const auto failed = solve<withVectors>(n, problem) | !range.finite;
    // Must come before the loop below, which overwrites the values of failed matrices with NaN and
    // changes the units of the others.
    const vmkmStatusCode status = statusOf(n, problem.values, membersIn(failed));

    const auto result = [&](const Real& x) {  // no negative zeros
        return choose(failed, Real(notANumber<Real>), choose(x == 0, Real{}, x));
    };
    // Only the values are multiplied by unit: scaling a matrix leaves its eigenvectors as they
    // are.
    for (int j = 0; j < n; ++j) {
        problem.values[j] = result(problem.values[j] * unit);
        for (int i = 0; i < n && withVectors; ++i) a(j, i) = result(a(j, i));
    }
    for (int l = 0; l < lanes; ++l) write(n, l, problem, results[l], vectors[l]...);
    return status;
}

template <class Real, class... Views> vmkmStatusCode solveMembers(int n, std::ptrdiff_t count, Scratch scratch, const Views&... views) {
    return inGroups<lanesOf<Real>>(
        count, [&](std::ptrdiff_t first, const auto& group) { return solveGroup<Real>(n, scratch, groupView(views, first, group)...); });
}

// `Vectors` is the same as X, for functions that find them.
template <class X, class... Vectors> struct EigenValues {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename Vectors::template Operand<D, T>... vectors, Dense<T> values, SquareShape shape,
                                         CountOf<X> count) {
        using enum Check;
        if (const auto failure = Checks<nulls, sizes, counts, offsets, strides>::failure({shape, count}, src, scratch, values, vectors...))
            return failure;

        constexpr bool withVectors = sizeof...(vectors) > 0;
        const int n = shape.order;
        // With vectors, order 40 gives 4: up to four matrices are solved one by one, five or more
        // in groups. Without vectors, two are enough for a group.
        const int few = withVectors ? std::max(n / 10, 1) : 1;  // which take less time one by one than with most lanes empty
        const auto kernel = [=]<Elements elements>(int32_t members, Scratch scratch, const auto&... views) {
            if (n == 1) return solveOrderOne(members, views...);
            if (n == 2) {
                constexpr int lanes = X::array ? fullLanes<T> : 1;
                return inGroups<lanes>(members, [&](std::ptrdiff_t first, const Group<lanes>& group) {
                    return solveOrderTwo<RealOf<T, lanes>>(groupView<elements>(views, first, group)...);
                });
            }
            // Groups here are twice as wide as those for order 2. Beyond largestInGroups the stack
            // bound asserted in solveGroup would no longer hold.
            if constexpr (X::array)
                if (n <= largestInGroups && members > few) return solveMembers<RealOf<T, 2 * fullLanes<T>>>(n, members, scratch, views...);
            return solveMembers<T>(n, members, scratch, views...);
        };
        // Numbers read and written: at order 10 with vectors 2 * 100 + 10 = 210 for each matrix,
        // without them 110. Widening n first keeps n * n from overflowing an int.
        const int64_t elements = int64_t{n} * n, work = (withVectors ? 2 * elements + n : elements + n) * count.members;
        // The division is by 4 for float and 2 for double, so the estimate doubles with the size
        // of T: 210 * 18 / 2 = 1890 for one such matrix of doubles.
        const int64_t nanoseconds = work * (n + 8) / (16 / int64_t{sizeof(T)});
        // The scratch size is n * n numbers, what solveGroup takes for a matrix solved alone.
        return forMembers<T>(count, {work, {withVectors ? 700 : 1000}, nanoseconds, betweenGroups<T>(n <= largestInGroups)},
                             {scratch.base, elements * sizeof(T)}, kernel, src.view(shape), values.view(Shape{n, 1}),
                             vectors.view(shape)...);
    }
};

}  // namespace

// Without a second type the pack of vectors is empty, which switches off all work on eigenvectors
// at compile time.
VMKM_EXPORT_SINGLES(vmkmEigenValuesSym_m, EigenValues<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesSym_ma, EigenValues<ma>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsSym_m, EigenValues<m, m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsSym_ma, EigenValues<ma, ma>)

}  // namespace vmkm
