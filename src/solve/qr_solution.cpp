/*
 * Applies the stored Householder reflections to each right-hand side, then substitutes backward
 * with R. QRBackSubst checks the operands and passes their views to solveSystems with QRSolver.
 * For known orders, load also forms the coefficient of each reflection, so it must run before
 * solve, which uses them for every x it gets; other shapes go to solveAnyShape, which derives the
 * coefficients from the rows as it goes. The order of additions is part of the result in both.
 */
#include <string_view>

#include "arithmetic/steps.h"
#include "solve/qr.h"
#include "solve/systems.h"

// Solutions of Q R x = b, or those with the smallest residual: the reflections of Q go over b, then R is substituted.
namespace vmkm {
namespace {

// How the orders 3 to 6 form the sum of a reflection: 0 is the term of its own row, 1 the one below that, and so on. It fixes the last
// bits, which programs compare with stored ones.
struct DotAdditions {
    std::string_view first[4];  // of the first reflection, for orders 3 to 6
    std::string_view later[4];  // of the others, by the number of rows below

    // Order 2 has no entry in `first`, so its only reflection takes later[0]. Order 5 takes
    // first[2] for reflection 0 and later[1], with two rows below, for reflection 2.
    constexpr std::string_view of(int n, int reflection) const { return reflection || n < 3 ? later[n - 2 - reflection] : first[n - 3]; }
};
constexpr DotAdditions lastRowFirst{{"102", "3012", "40123", "501234"}, {"10", "201", "3012", "40123"}};
// Differs from lastRowFirst only in order 6, whose first reflection adds rows 5, 3, 4, 0, 1, 2.
constexpr DotAdditions lastRowFirstStrided{{"102", "3012", "40123", "534012"}, {"10", "201", "3012", "40123"}};
constexpr DotAdditions nextRowFirst{{"102", "1023", "10234", "102345"}, {"10", "102", "1023", "10234"}};
constexpr DotAdditions nextRowFirstStrided{{"102", "1230", "34012", "354012"}, {"10", "102", "1023", "10234"}};

// `term` gets row numbers of the whole matrix, and the sum grows from left to right. For n = 5 and
// reflection 2, "201" gives (term(4) + term(2)) + term(3).
template <const DotAdditions& additions, int n, int reflection, class Term> auto added(const Term& term) {
    constexpr std::string_view rows = additions.of(n, reflection);
    auto sum = term(reflection + rows[0] - '0');
    forEachConstant<n - reflection - 1>([&]<int t>(Constant<t>) { sum = sum + term(reflection + rows[t + 1] - '0'); });
    return sum;
}

constexpr const DotAdditions& additionsOf(bool strided, bool shared) {
    if (shared) return strided ? nextRowFirstStrided : nextRowFirst;
    return strided ? lastRowFirstStrided : lastRowFirst;
}

// Makes solutions of the right-hand sides x, for a matrix of any shape.
template <class Real, class Element, class X, class Rows> [[gnu::noinline]] void solveAnyShape(Shape shape, X x, const Rows& rows) {
    const auto [width, height] = shape;
    const auto at = [&](int i, int j) -> Element { return rows[i][j]; };
    const auto sum = [](std::ptrdiff_t count, const auto& term) { return sumIn<NumberOf<Real>, Stepping{8, 8}>(count, term); };
    for (int k = 0; k < reflections(shape); ++k) {
        const int below = k + 1, left = height - below;
        // The leading 1 is the vector's element k, whose place holds the diagonal of R. With the
        // vector (1, 2, 2) and x = (9, 0, 0), squares is 9, dot is 9 and factor is -2, so x
        // becomes (7, -4, -4), which has the same length.
        const Element squares = 1 + sum(left, [&](int i) { return at(below + i, k) * at(below + i, k); });
        const Real dot = Real(x[k]) + sum(left, [&](int i) { return Real(at(below + i, k)) * Real(x[below + i]); });
        const Real factor = Real(-2 / squares) * dot;
        x[k] = Real(x[k]) + factor;
        for (int i = below; i < height; ++i) x[i] = Real(x[i]) + Real(at(i, k)) * factor;
    }
    // Only the first `width` elements become the solution. With more rows than columns, those
    // after them hold the part of b that no solution can reach, and they stay as they are.
    for (int i = width - 1; i >= 0; --i) {
        const Real known = sum(width - 1 - i, [&](int j) { return Real(at(i, i + 1 + j)) * Real(x[i + 1 + j]); });
        x[i] = (Real(x[i]) - known) / Real(at(i, i));
    }
}

template <class T, Elements elements, bool shared> struct QRSolver : RowsInOrder {
    static constexpr const DotAdditions& additions = additionsOf(elements == Elements::strided, shared);

    template <class Real> struct Factors : LargestSquare<Real> {
        Real coefficients[largestKnownOrder - 1];  // -2 / (v^T v) of each reflection
    };
    template <class Rows, class M> static void load(Shape shape, Rows& rows, const M& from) { loadRows(rows, from, shape); }
    template <int n, class Real, class M> static void load(Order<n> size, Factors<Real>& rows, const M& from) {
        loadRows(rows, from, size);
        forEachConstant<n - 1>([&]<int k>(Constant<k>) {
            // Row k of this column belongs to R, so the vector's 1 has to be put in.
            const auto square = [&](int i) { return i == k ? forAll<Real>(1) : rows[i][k] * rows[i][k]; };
            rows.coefficients[k] = -2 / added<lastRowFirst, n, k>(square);  // these add up alike in every call
        });
    }
    template <class Real, int n> static void solve(Order<n>, Real (&x)[n], const Factors<Real>& rows) {
        static_assert(n <= 6, "larger orders add up like a Shape");
        const auto& coefficients = rows.coefficients;
        if constexpr (n == 1) {
            x[0] = x[0] / rows[0][0];
        } else if constexpr (n == 2) {  // adds like solveAnyShape: a sum begins with 0
            const Real factor = (x[0] + (Real{} + rows[1][0] * x[1])) * coefficients[0];
            x[1] = (x[1] + rows[1][0] * factor) / rows[1][1];
            x[0] = (x[0] + factor - (Real{} + rows[0][1] * x[1])) / rows[0][0];
        } else {
            Real scales[n - 1];
            forEachConstant<n - 1>([&]<int k>(Constant<k>) {
                // Later reflections read only rows below k, so x[k] can wait for its part, which
                // is kept in scales[k].
                scales[k] = added<additions, n, k>([&](int i) { return i == k ? x[k] : rows[i][k] * x[i]; }) * coefficients[k];
                for (int i = k + 1; i < n; ++i) x[i] = x[i] + rows[i][k] * scales[k];  // x[k] gets its part below
            });
            x[n - 1] = x[n - 1] / rows[n - 1][n - 1];
            // Here the reflection's part is added after the product, but in the rows above before
            // any product. Rounding makes the two differ, so they can't be merged into one loop as
            // they stand.
            x[n - 2] = ((x[n - 2] - rows[n - 2][n - 1] * x[n - 1]) + scales[n - 2]) / rows[n - 2][n - 2];
            for (int i = n - 3; i >= 0; --i) {
                x[i] = scales[i] + x[i];
                if (n > 3) x[i] = x[i] - rows[i][n - 1] * x[n - 1];
                // Above order 3 the last column is already done: row 1 of order 5 subtracts
                // columns 4, 2, 3.
                for (int j = i + 1; j < n - (n > 3); ++j) x[i] = x[i] - rows[i][j] * x[j];
                x[i] = x[i] / rows[i][i];
            }
        }
    }

    template <class Real, class Element, class X, class Rows> static void solve(Shape shape, X x, const Rows& rows) {
        solveAnyShape<Real, Element>(shape, x, rows);
    }
};

template <class A, class X> struct QRBackSubst {
    // The unnamed parameter is the one LUSolver calls `array`; the sums here don't depend on it.
    template <class T, Elements elements, bool, bool shared> using Solver = QRSolver<T, elements, shared>;

    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, const T> src2, typename X::template Operand<D, T> dst, Shape shape,
                                         CountOf<X> count) {
        if (const auto failure = qrFailure(shape, count, src, scratch, src2, dst)) return failure;
        // The reflections need all `height` elements of x, while a destination has only `width`;
        // the scratch is therefore as long as a right-hand side.
        return solveSystems<Solver, A, X, T>(shape, count, qrLimits.of<T, D>(), {scratch.base, shape.height * sizeof(T)},
                                             src2.view(Length{shape.height}), dst.view(Length{shape.width}), src.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmQRBackSubst_mv, QRBackSubst<m, v>)
VMKM_EXPORT_ARRAYS(vmkmQRBackSubst_mva, QRBackSubst<m, va>)
VMKM_EXPORT_ARRAYS(vmkmQRBackSubst_mava, QRBackSubst<ma, va>)

}  // namespace vmkm
