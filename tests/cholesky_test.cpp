// Cholesky decompositions and the solution of linear systems with them. The order of operations is fixed for each way of calling:
// the tests compute in these orders too, one number at a time.
#include <algorithm>
#include <cmath>
#include <limits>

#include "faults.h"
#include "mode.h"
#include "objects.h"
#include "sums.h"

namespace {

// Holds the Cholesky functions to the bits that plain scalar loops give. makePositiveDefinite
// prepares the matrices, the decomposition writes factors with the reciprocals of their diagonals,
// and expectFactors computes each element again from the matrix and the factor itself. For the
// solutions, orderOf names the order in which a way of calling subtracts its terms, and solution
// computes in that order what the library must return. The other tests look at the ends of the
// number range, NaNs, the number of threads, the limits of work and which of several faults is
// reported.
constexpr auto decompM = VMKM_SINGLES(vmkmCholeskyDecomp_m);
constexpr auto decompMa = VMKM_ARRAYS(vmkmCholeskyDecomp_ma);
constexpr auto solveMv = VMKM_SINGLES(vmkmCholeskyBackSubst_mv);
constexpr auto solveMva = VMKM_ARRAYS(vmkmCholeskyBackSubst_mva);
constexpr auto solveMava = VMKM_ARRAYS(vmkmCholeskyBackSubst_mava);

const Gaps someGaps[] = {{}, {.row = 1, .object = 1, .shift = 1}, {.elem = 1, .row = 1}, inPlanes};
constexpr int count = 7;  // a group in vector registers, and some behind it

// Positive definite below and on the diagonal. Nothing above it may be read: elements there are NaN, pointers to them null.
template <class T, As as, Kind kind> void makePositiveDefinite(Objects<T, as, kind>& a) {
    for (int k = 0; k < a.count; ++k)
        for (int i = 0; i < a.rows; ++i) {
            // The diagonal becomes at least 2 * rows. With elements below 2 in magnitude, that
            // outweighs the rest of its row: for order 3 it is at least 6, and the two others add
            // up to less than 4. Such a matrix is positive definite.
            a.set(k, i, i, std::abs(a(k, i, i)) + 2 * a.rows);
            for (int j = i + 1; j < a.columns; ++j) a.set(k, i, j, std::numeric_limits<T>::quiet_NaN());
        }
    // The table has an entry for each place in a matrix, not for each member, so this loop needs
    // no k.
    if constexpr (as == As::perElement)
        for (int i = 0; i < a.rows; ++i)
            for (int j = i + 1; j < a.columns; ++j) std::get<0>(a.args())[i * a.columns + j] = nullptr;
    // Must come last, as the checks for untouched elements compare with what is remembered here.
    a.remember();
}

// ---- Decomposition

// That the lower triangle of `l` holds the factor of each matrix, with the reciprocals of its diagonal, and nothing else was written.
template <class T, As as, Kind kind> void expectFactors(Objects<T, as, kind>& l, const Objects<T, as, kind>& a) {
    EXPECT_TRUE(l.gapsUntouched());
    for (int k = 0; k < l.count; ++k)
        for (int i = 0; i < l.rows; ++i) {
            for (int j = 0; j <= i; ++j) {
                // Starts from the matrix but uses the finished elements of l, so errors don't add
                // up from one element to the next. For the lower triangle 4; 2, 5 the factor is
                // 1/2; 2 * 1/2 = 1, and then 1 / sqrt(5 - 1 * 1) = 1/2. Multiplying by l(k, j, j)
                // stands for the division, because the diagonal holds reciprocals.
                T rest = a(k, i, j);
                for (int p = 0; p < j; ++p) rest -= l(k, i, p) * l(k, j, p);
                const T expected = i == j ? 1 / std::sqrt(rest) : rest * l(k, j, j);
                // The loop above subtracts one product at a time with ascending p. Up to order 8
                // the library must agree with that to the bit, beyond it only within 4 epsilon.
                if (l.rows <= 8) ASSERT_EQ(bits(l(k, i, j)), bits(expected)) << k << ' ' << i << ' ' << j;
                else ASSERT_NEAR(l(k, i, j), expected, 4 * epsilon<T>) << k << ' ' << i << ' ' << j;
            }
            for (int j = i + 1; j < l.rows; ++j) ASSERT_EQ(l(k, i, j), l.remembered(k, i, j));
        }
}

TEST(CholeskyDecomposition, WritesTheLowerTriangleOfTheFactor) {
    everywhere([]<class T, As as>() {
        for (int n : {1, 2, 3, 4, 5, 6, 7, 8, 20, 33})
            for (const Gaps& gaps : someGaps) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", " << gaps);
                // The destination has gaps of its own, so a function that took the strides of one
                // operand for the other would be noticed.
                Objects<T, as, Kind::matrices> a(n, n, count, gaps), l(n, n, count, {.row = 2, .object = 1});
                makePositiveDefinite(a);
                ASSERT_EQ(call(decompMa, a, l, n, count), vmkmOk);
                EXPECT_TRUE(a.untouched());
                expectFactors(l, a);

                Objects<T, as, Kind::matrix> one(n, n, 1, gaps), factor(n, n, 1, gaps);
                makePositiveDefinite(one);
                ASSERT_EQ(call(decompM, one, factor, n), vmkmOk);
                EXPECT_TRUE(one.untouched());
                expectFactors(factor, one);

                // In place.
                ASSERT_EQ(call(decompM, one, one, n), vmkmOk);
                // Comes after the checks of a and one as sources, since it overwrites both.
                ASSERT_EQ(call(decompMa, a, a, n, count), vmkmOk);
                for (int i = 0; i < n; ++i)
                    for (int j = 0; j <= i; ++j) {
                        ASSERT_EQ(one(0, i, j), factor(0, i, j));
                        // l has adjacent elements, whatever the gaps of a. Above order 8, results
                        // with and without gaps between elements need not have the same bits, so
                        // these are left out. The single factor has the same gaps as the matrix
                        // and is compared at each order.
                        for (int k = 0; k < count && (n <= 8 || !gaps.elem); ++k) ASSERT_EQ(a(k, i, j), l(k, i, j));
                    }
            }
    });
}

// What shows that a matrix is not definite may overflow, and what counts beside small elements may vanish.
TEST(CholeskyDecomposition, IsRightAtTheEndsOfTheRange) {
    for (float diagonal : {1e-30f, 1.0f})
        for (float other : {1e10f, 1e20f}) {
            // The last pivot is diagonal - 2 * (other / sqrt(diagonal))^2, far below 0. With 1 and
            // 1e20 the square is 1e40, more than a float holds; with 1e-30 and 1e10 the quotient
            // is 1e25 and its square overflows too. The infinity still has to count as a negative
            // pivot.
            float a[] = {diagonal, 0, 0, 0, diagonal, 0, other, other, diagonal};
            EXPECT_EQ(vmkmCholeskyDecomp_m_32f(a, 12, 4, a, 12, 4, 3), vmkmErrNotPositiveDefinite) << diagonal << ' ' << other;
        }
    // The square of 1.5 * 2^-64 is 0.5625 * 2^-126, below the smallest normal float. If it were
    // flushed to zero, the last element would be 2^63 instead of 2^63 / sqrt(0.4375), about 1.5 *
    // 2^63.
    float a[] = {1, 0, 0x1.8p-64f, 0x1p-126f};
    {
        const Mode mode(flushToZero);
        ASSERT_EQ(vmkmCholeskyDecomp_m_32f(a, 8, 4, a, 8, 4, 2), vmkmOk);
    }
    EXPECT_FLOAT_EQ(a[3], 0x1p63f / std::sqrt(1 - 0.5625f));
}

// What overflows makes NaNs, which must not hide that a matrix is not definite. One that has NaNs itself is no failure, unless what comes
// before them is.
TEST(CholeskyDecomposition, TellsOverflowFromNaNs) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    // In the first case the reciprocal root is 1e15, and 1e30 * 1e15 overflows to infinity. That
    // times the 0 in the second row is NaN, which gets into the third pivot, yet the matrix has to
    // be reported. In the third case the second pivot is 1 - 25 before the NaN is reached; in the
    // fourth the NaN comes first, so the later 1 - 25 doesn't count.
    struct {
        float lower[4][4];
        vmkmStatusCode status;
    } const cases[] = {
        {{{1e-30f}, {0, 1}, {1e30f, 0, 1}, {0, 0, 0, 1}}, vmkmErrNotPositiveDefinite},
        {{{0x1p-149f}, {0x1p-75f, 1.2f}, {0, 0, 1}, {1, 0, 0, 1}}, vmkmErrNotPositiveDefinite},
        {{{1}, {5, 1}, {0, nan, 1}, {0, 0, 0, 1}}, vmkmErrNotPositiveDefinite},
        {{{1}, {0, nan}, {5, 0, 1}, {0, 0, 0, 1}}, vmkmOk},
        {{{nan}, {5, 1}, {0, 0, 1}, {0, 0, 0, 1}}, vmkmOk},
    };
    for (const auto& [lower, status] : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &lower - &cases[0].lower);
        Objects<float, As::standard, Kind::matrices> a(4, 4, count), l(4, 4, count);
        // Only member 2 gets the case; the others are identity matrices, so the status has to come
        // from one member in the midst of good ones.
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < 4; ++i)
                for (int j = 0; j <= i; ++j) a.set(k, i, j, k == 2 ? lower[i][j] : i == j);
        EXPECT_EQ(call(decompMa, a, l, 4, count), status);
        Objects<float, As::standard, Kind::matrix> one(4, 4, 1);
        copyMember(one, a, 2);
        EXPECT_EQ(call(decompM, one, one, 4), status);
        if (status == vmkmOk) {
            // Even a row of zeros gets the NaN, since 0 times a NaN is NaN, and so it reaches the
            // last pivot.
            EXPECT_TRUE(std::isnan(one(0, 3, 3)) && std::isnan(l(2, 3, 3)));
        }
    }
}

// ---- Solution

enum class Back { ascending, descending, lastFirst };  // how the back substitution subtracts its terms
// Solution uses `back` in its second sweep only, but step and partials, which go to inSteps, in
// both.
struct Order {
    Back back;
    size_t step, partials = 1;
};
// One matrix and one vector, one matrix and many vectors, or a matrix for each vector.
enum class Operands { mv, mva, mava };
// The first line that applies decides, so exceptions stand before the rules they break. Orders 1
// and 2 are not small: they go the way of those above 6.
template <class T, As as> Order orderOf(Operands operands, int n, bool adjacent) {
    const bool small = n >= 3 && n <= 6, inArray = operands != Operands::mv;
    if (as == As::perElement && operands == Operands::mava && n == 6 && !single<T>) return {Back::descending, oneByOne};
    if (small) return {n == 3 || (!inArray && adjacent && single<T> && n < 6) ? Back::ascending : Back::lastFirst, oneByOne};
    if (adjacent) return {Back::ascending, 8, 8};
    if (as != As::perElement && inArray) return {Back::descending, 2, 2};
    return {Back::descending, 8, single<T> ? 8u : 4u};
}

// Solves L y = b downwards and then the transpose of L times x = y upwards, in the same x. With
// the factor 1/2; 1, 1/2 and b = 8, 9: y is 4 and (9 - 4) / 2 = 2.5, then x[1] = 1.25 and x[0] =
// (4 - 1.25) / 2 = 1.375. Here m picks the factor and k the vector.
template <class T, class L, class B> std::vector<T> solution(Order order, const L& l, int m, const B& b, int k) {
    const int n = l.rows;
    std::vector<T> x(n);
    for (int i = 0; i < n; ++i) {
        std::vector<T> terms;
        for (int j = 0; j < i; ++j) terms.push_back(-(l(m, i, j) * x[j]));
        x[i] = inSteps(order.step, order.partials, terms, b(k, 0, i)) * l(m, i, i);
    }
    for (int i = n - 1; i >= 0; --i) {
        std::vector<T> terms;
        // Column i below the diagonal serves as row i of the transpose, so nothing above the
        // diagonal is needed. These x[j] are final already, while x[i] still holds the result of
        // the first sweep.
        for (int j = i + 1; j < n; ++j) terms.push_back(-(l(m, j, i) * x[j]));
        if (order.back == Back::descending) std::reverse(terms.begin(), terms.end());
        // For terms 1, 2, 3 this gives 3, 1, 2, where descending gives 3, 2, 1.
        if (order.back == Back::lastFirst && !terms.empty()) std::rotate(terms.begin(), terms.end() - 1, terms.end());
        x[i] = inSteps(order.step, order.partials, terms, x[i]) * l(m, i, i);
    }
    return x;
}

template <class T, As as, Kind kind> Objects<T, as, kind> decomposed(Objects<T, as, kind>& a, Gaps gaps) {
    Objects<T, as, kind> l(a.rows, a.rows, a.count, gaps);
    // Gives the destination NaNs or null pointers above its diagonal too, so that a solution that
    // reads there doesn't go unnoticed.
    makePositiveDefinite(l);
    if constexpr (kind == Kind::matrix) EXPECT_EQ(call(decompM, a, l, a.rows), vmkmOk);
    else EXPECT_EQ(call(decompMa, a, l, a.rows, a.count), vmkmOk);
    return l;
}

TEST(CholeskySolution, SubtractsInItsOrder) {
    everywhere([]<class T, As as>() {
        for (int n : {1, 2, 3, 4, 5, 6, 7, 8, 9, 20, 33})
            for (const Gaps& gaps : someGaps) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", " << gaps);
                Objects<T, as, Kind::matrices> a(n, n, count, gaps);
                Objects<T, as, Kind::matrix> one(n, n, 1, gaps);
                Objects<T, as, Kind::vectors> b(1, n, count, gaps), x(1, n, count, gaps);
                Objects<T, as, Kind::vector> v(1, n, 1, gaps), u(1, n, 1, gaps);
                makePositiveDefinite(a);
                makePositiveDefinite(one);
                Objects<T, as, Kind::matrices> l = decomposed(a, gaps);
                Objects<T, as, Kind::matrix> f = decomposed(one, gaps);

                // The status is an argument, so the library has been called, and `solved` filled,
                // before this body runs.
                const auto expect = [&](Operands operands, const auto& factors, const auto& given, auto& solved, auto status) {
                    ASSERT_EQ(status, vmkmOk);
                    const Order order = orderOf<T, as>(operands, n, !gaps.elem && as != As::perElement);
                    for (int k = 0; k < solved.count; ++k) {
                        // A single factor serves all the vectors, so its member is 0.
                        const std::vector<T> expected = solution<T>(order, factors, factors.count > 1 ? k : 0, given, k);
                        for (int j = 0; j < n; ++j) ASSERT_EQ(bits(solved(k, 0, j)), bits(expected[j])) << int(operands) << k << j;
                    }
                    EXPECT_TRUE(solved.gapsUntouched());
                };
                // Needs the results of the call before it in `solved`; hence each way of calling
                // is checked in place before the next one overwrites x.
                const auto expectInPlace = [&](const auto& functions, auto& factors, const auto& given, const auto& solved,
                                               auto... counts) {
                    std::remove_cvref_t<decltype(given)> both(1, n, given.count, gaps);
                    fill(both, given);
                    ASSERT_EQ(call(functions, factors, both, both, n, counts...), vmkmOk);
                    expectElements(both, solved);
                };
                expect(Operands::mv, f, v, u, call(solveMv, f, v, u, n));
                expectInPlace(solveMv, f, v, u);
                expect(Operands::mva, f, b, x, call(solveMva, f, b, x, n, count));
                expectInPlace(solveMva, f, b, x, count);
                expect(Operands::mava, l, b, x, call(solveMava, l, b, x, n, count));
                expectInPlace(solveMava, l, b, x, count);

                // A x = b, where A is the mirror image of its lower triangle.
                for (int k = 0; k < count; ++k)
                    for (int i = 0; i < n; ++i) {
                        double sum = 0;
                        // Takes each pair of indices from the lower triangle, as the upper one
                        // holds NaNs. x is that of the last call, which had a factor for each
                        // member.
                        for (int j = 0; j < n; ++j) sum += double(a(k, std::max(i, j), std::min(i, j))) * x(k, 0, j);
                        ASSERT_NEAR(sum, b(k, 0, i), 16 * epsilon<T>);
                    }
            }
    });
}

// ---- Threads and arguments

TEST(Cholesky, IsTheSameOnAnyNumberOfThreads) {
    everywhere([]<class T, As as>() {
        for (int n : {3, 7}) {
            // Odd: 44445 for order 3, 8163 for order 7, so that groups of two or more in a power
            // of two leave a remainder.
            const int count = 400000 / (n * n) | 1;
            Objects<T, as, Kind::matrices> a(n, n, count), l(n, n, count);
            Objects<T, as, Kind::matrix> one(n, n, 1);
            Objects<T, as, Kind::vectors> b(1, n, count), x(1, n, count), y(1, n, count);
            makePositiveDefinite(a);
            makePositiveDefinite(one);
            // Outside of run, which is repeated: a second time would decompose the factor.
            call(decompM, one, one, n);
            vmkmStatusCode status;
            const auto run = [&] {
                status = call(decompMa, a, l, n, count);
                call(solveMva, one, b, x, n, count);
                call(solveMava, l, b, y, n, count);
            };
            expectSameOnSeveralThreads(run, l, x, y);
            EXPECT_EQ(status, vmkmOk);
            a.set(count / 2, 0, 0, 0);
            onSeveralThreads(run);
            EXPECT_EQ(status, vmkmErrNotPositiveDefinite);
        }
    });
}

TEST(Cholesky, AsksForThreadsAboveItsLimitOfWork) {
    everywhere([]<class T, As as>() {
        for (int gap : {0, 1}) {
            const bool adjacent = !gap && as != As::perElement, standard32f = as == As::standard && single<T>;
            const int n = 4;
            const auto expect = [&](int limit, int once, int each, const auto& run) {
                // The largest count whose work, once + each * count, stays within the limit. For
                // 720, 16 and 8 it is 88, as 16 + 8 * 88 = 720, and 89 must make the library ask.
                const int most = (limit - once) / each;
                for (int count : {most, most + 1}) {
                    // New for each count, because the decomposition overwrites its matrices.
                    Objects<T, as, Kind::matrices> a(n, n, count, {.elem = gap});
                    Objects<T, as, Kind::matrix> one(n, n, 1, {.elem = gap});
                    Objects<T, as, Kind::vectors> x(1, n, count, {.elem = gap});
                    makePositiveDefinite(a);
                    const int questions = questionsForThreads([&] { run(a, one, x, count); });
                    EXPECT_EQ(questions, count > most) << sizeof(T) << int(as) << gap << ' ' << limit << ' ' << count;
                }
            };
            const bool perObject64f = as == As::perObject && !single<T>;
            const int ofDecomposition = perObject64f && adjacent ? 720 : 2000;
            expect(standard32f ? 7500 : ofDecomposition, 0, 16, [&](auto& a, auto&, auto&, int k) { call(decompMa, a, a, n, k); });
            expect(standard32f ? 1200 : 720, 16, 8, [&](auto&, auto& l, auto& x, int k) { call(solveMva, l, x, x, n, k); });
            const int ofMava = (standard32f && adjacent) || (as == As::perElement && !single<T>) ? 2050 : 1700;
            expect(ofMava, 0, 24, [&](auto& l, auto&, auto& x, int k) { call(solveMava, l, x, x, n, k); });
        }
    });
}

TEST(Cholesky, ReportsTheFirstFault) {
    expectChecksOfAll(decompM, decompMa, solveMv, solveMva, solveMava);
    float a[1] = {1}, x[1] = {1};
    float *const at[] = {a}, *const xt[] = {x};
    // The cases go from many faults to none, so each status shows which fault comes first. Usually
    // that is the pointer, then count, order, stride and offset. The _L function with one matrix
    // looks at stride and offset before order and count. A stride of 6 is no multiple of a float's
    // 4 bytes.
    struct {
        float* dst;
        int count, order, stride, offset;
        vmkmStatusCode usual, ofMva_L;
    } const cases[] = {
        {nullptr, 0, 0, 6, -4, vmkmErrNullPointer, vmkmErrNullPointer},
        {x, 0, 0, 6, -4, vmkmErrCountNotPositive, vmkmErrBadStride},
        {x, 1, 0, 6, -4, vmkmErrSizeNotPositive, vmkmErrBadStride},
        {x, 1, 1, 6, -4, vmkmErrBadStride, vmkmErrBadStride},
        {x, 0, 0, 4, -4, vmkmErrCountNotPositive, vmkmErrBadOffset},
        {x, 1, 1, 4, -4, vmkmErrBadOffset, vmkmErrBadOffset},
        {x, 0, 0, 4, 0, vmkmErrCountNotPositive, vmkmErrSizeNotPositive},
        {x, 0, 1, 4, 0, vmkmErrCountNotPositive, vmkmErrCountNotPositive},
        {x, 1, 1, 4, 0, vmkmOk, vmkmOk},
    };
    for (const auto& [dst, count, n, stride, offset, usual, ofMva_L] : cases) {
        float* const* table = dst ? xt : nullptr;
        EXPECT_EQ(vmkmCholeskyDecomp_ma_32f_L(at, 0, 4, 4, table, offset, stride, 4, n, count), usual);
        EXPECT_EQ(vmkmCholeskyDecomp_ma_32f_P(at, 0, 4, table, offset, stride, n, count), usual);
        EXPECT_EQ(vmkmCholeskyBackSubst_mva_32f_L(a, 4, 4, xt, 0, 4, table, offset, stride, n, count), ofMva_L);
        EXPECT_EQ(vmkmCholeskyBackSubst_mva_32f_P(at, 0, xt, 0, 4, table, offset, stride, n, count), usual);
        EXPECT_EQ(vmkmCholeskyBackSubst_mava_32f_L(at, 0, 4, 4, xt, 0, 4, table, offset, stride, n, count), usual);
        // The functions below take no offset, so cases that have one say nothing about them.
        if (offset) continue;
        EXPECT_EQ(vmkmCholeskyDecomp_ma_32f(a, 4, 4, 4, dst, stride, 4, 4, n, count), usual);
        EXPECT_EQ(vmkmCholeskyBackSubst_mva_32f(a, 4, 4, x, 4, 4, dst, stride, 4, n, count), usual);
        // This function has no count, so it can't report a bad one.
        if (count == 1) {
            EXPECT_EQ(vmkmCholeskyBackSubst_mv_32f(a, 4, 4, x, 4, dst, stride, n), usual);
        }
    }
}

}  // namespace
