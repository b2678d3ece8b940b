/*
 * Turns a right-hand side into the solution in two sweeps over the same x: forward through the
 * rows of the factor, then backward through its columns. The exported functions share one
 * implementation, which checks the arguments, chooses a limit and hands the solver with views of
 * the operands to solveSystems. Element type, access, kind of call and order settle at compile
 * time how sums are added, so a change to these choices can change the last bits of results.
 */
#include "arithmetic/steps.h"
#include "solve/systems.h"

// Solutions of L L^T x = b with the Cholesky factor L, which has the reciprocals of its diagonal elements on the diagonal.
namespace vmkm {
namespace {

// The order in which the back substitution subtracts the terms i + 1 to n - 1 from element i. It fixes the last bits.
enum class Back { ascending, descending, lastFirst };
// For n = 5 and i = 1, t = 0, 1, 2 gives elements 2, 3, 4 ascending, 4, 3, 2 descending and 4, 2,
// 3 with the last first.
template <class Index> constexpr Index termOf(Back back, int n, int i, Index t) {
    if (back == Back::descending) return n - 1 - t;
    if (back == Back::lastFirst) return t ? i + t : n - 1;
    return i + 1 + t;
}

// By how a call reaches the elements, and by the order: 0 stands for those above 6.
template <class T, Elements elements, bool array, bool shared> constexpr Back backOf(int order) {
    if (order == 0) return elements == Elements::adjacent ? Back::ascending : Back::descending;
    // Order matters from 3 on: there element 0 has two terms, which lastFirst would take as 2, 1
    // instead of 1, 2.
    if (order <= 3) return Back::ascending;
    if (order < 6 && !array && sizeof(T) == 4 && elements == Elements::adjacent) return Back::ascending;
    if (order == 6 && array && !shared && sizeof(T) == 8 && elements == Elements::perElement) return Back::descending;
    return Back::lastFirst;
}

// How long sums add up.
template <class T, bool isLargeInArray> constexpr Stepping steppingOf(Elements elements) {
    if (isLargeInArray && elements == Elements::strided) return {2, 2};
    if (sizeof(T) == 8 && elements != Elements::adjacent) return {8, 4};
    return {8, 8};
}

template <class T, Elements elements, bool array, bool shared> struct CholeskySolver : RowsInOrder {
    template <class Size, class Rows, class M> static void load(Size size, Rows& rows, const M& from) {
        forEachBelow(size.height, [&](auto i) { loadRow(rows[i], from, i, next(i)); });
    }

    // Both forms of `solve` in systems.h.
    template <class Real, class /*Element*/ = Real, class Size, class X, class Rows> static void solve(Size size, X&& x, const Rows& rows) {
        constexpr bool isKnown = !std::is_same_v<Size, Shape>, isLargeInArray = array && !isKnown;
        constexpr int order = isKnown ? int{Size{}.height} : 0;
        // Without this, a known order 7 would fall through to lastFirst in backOf, while a Shape
        // of that order gets ascending or descending.
        static_assert(order <= 6, "larger orders add up like a Shape");
        constexpr Back back = backOf<T, elements, array, shared>(order);
        constexpr Stepping by = steppingOf<T, isLargeInArray>(elements);
        const auto n = size.height;
        // x holds b at first. Rows must go upwards, as row i needs the final x[j] of all j below
        // i.
        forEachBelow(n, [&](int i) {
            const auto row = rows[i];
            // Negative, because sumIn adds the terms to the x[i] it starts from.
            const auto term = [&](std::ptrdiff_t j) { return -(Real(row[j]) * Real(x[j])); };
            x[i] = sumIn<T, by>(i, term, x[i]) * Real(row[i]);
        });
        forEachBelow(n, [&](int done) {
            const int i = n - 1 - done;
            const auto term = [&](std::ptrdiff_t t) {
                // Row and column are exchanged here: column i of L below the diagonal serves as
                // row i of the transpose, so elements above the diagonal are not read.
                const auto j = termOf(back, n, i, t);
                return -(Real(rows[j][i]) * Real(x[j]));
            };
            // `done` is also the number of terms: 0 for the last element, n - 1 for the first.
            x[i] = sumIn<T, by>(done, term, x[i]) * Real(rows[i][i]);
        });
    }
};

constexpr WorkLimits limitsOfMva{
    .standard32f = {1200}, .standard64f = {720}, .perObject32f = {720}, .perObject64f = {720}, .perElement32f = {720}};
constexpr WorkLimits limitsOfMava{.standard32f = {2050, 1700},
                                  .standard64f = {1700},
                                  .perObject32f = {1700},
                                  .perObject64f = {1700},
                                  .perElement32f = {1700},
                                  .perElement64f = {2050}};

template <class A, class X> struct CholeskyBackSubst {
    static constexpr bool shared = X::array && !A::array;  // one factor for many right-hand sides
    template <class D>
    using ChecksOf = std::conditional_t<shared && std::is_same_v<D, PerObject>,
                                        Checks<Check::nulls, Check::strides, Check::offsets, Check::sizes, Check::counts>, UsualChecks>;

    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, typename X::template Operand<D, const T> src2,
                                         typename X::template Operand<D, T> dst, SquareShape shape, CountOf<X> count) {
        if (const auto failure = ChecksOf<D>::failure({shape, count}, src, src2, dst)) return failure;
        const Length length{shape.order};
        // The factor decides, not the right-hand sides: one factor for many of them still takes
        // limitsOfMva.
        const Limit limit = (A::array ? limitsOfMava : limitsOfMva).template of<T, D>();
        return solveSystems<CholeskySolver, A, X, T>(shape, count, limit, noScratch, src2.view(length), dst.view(length), src.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCholeskyBackSubst_mv, CholeskyBackSubst<m, v>)
VMKM_EXPORT_ARRAYS(vmkmCholeskyBackSubst_mva, CholeskyBackSubst<m, va>)
VMKM_EXPORT_ARRAYS(vmkmCholeskyBackSubst_mava, CholeskyBackSubst<ma, va>)

}  // namespace vmkm
