// What holds for all that solves, tested once for inverses, LU, Cholesky and QR decompositions: one bad matrix costs the others nothing,
// neither the unit of the elements nor their place makes a matrix singular, what the type can hold is returned, no NaN becomes a number.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "mode.h"
#include "objects.h"

namespace {

enum class Solving { inverse, lu, cholesky, qr };
constexpr Solving families[] = {Solving::inverse, Solving::lu, Solving::cholesky, Solving::qr};
constexpr int largestInBuffer = 32;  // up to this order, a matrix that fails leaves its destination as it was

// Runs one decomposition or inversion from src to dst, which may be the same object. Scratch and
// the order of rows stay inside, so a test that needs the order must call the LU function itself.
template <class T, As as> vmkmStatusCode solve(Solving family, Objects<T, as, Kind::matrices>& src, Objects<T, as, Kind::matrices>& dst) {
    const int n = src.rows, count = src.count;
    if (family == Solving::cholesky) return call(VMKM_ARRAYS(vmkmCholeskyDecomp_ma), src, dst, n, count);
    if (family == Solving::lu) {
        // One element more than needed, as a guard behind the last member's order.
        std::vector<int32_t> order(n * count + 1, 99);
        const auto status = call(VMKM_ARRAYS(vmkmLUDecomp_ma), src, order.data(), dst, n, count);
        EXPECT_EQ(order[n * count], 99);
        for (int k = 0; k < count; ++k) {
            // Sorted, a permutation of n rows reads 0 to n - 1. This is asked of members that
            // failed, too, as the status is not looked at before.
            std::sort(&order[k * n], &order[k * n] + n);
            for (int i = 0; i < n; ++i) EXPECT_EQ(order[k * n + i], i) << "not a permutation: member " << k;
        }
        return status;
    }
    // The inverse gets room for n * (n + 1) elements, the QR decomposition needs n.
    std::vector<T> scratch(n * (n + 1));
    if (family == Solving::inverse) return call(VMKM_ARRAYS(vmkmInvert_ma), src, scratch.data(), dst, n, count);
    scratch.resize(n);
    return call(VMKM_ARRAYS(vmkmQRDecomp_ma), src, scratch.data(), dst, n, n, count);
}
constexpr vmkmStatusCode failureOf(Solving family) {
    if (family == Solving::cholesky) return vmkmErrNotPositiveDefinite;
    return family == Solving::qr ? vmkmErrZeroDivisor : vmkmErrSingularMatrix;
}

// Symmetric, positive definite and well-conditioned, with elements from 1/4 to 2 in magnitude, times a power of two.
template <class T, As as> void makeRegular(Objects<T, as, Kind::matrices>& a, int exponent = 0) {
    for (int k = 0; k < a.count; ++k)
        for (int i = 0; i < a.rows; ++i)
            for (int j = 0; j <= i; ++j) {
                // An element beside the diagonal is at most (1/4 + 8/64) / n = 0.375 / n, so those
                // of a row total less than 0.375 against 1.5 on the diagonal. That dominance is
                // what makes the matrix positive definite. `k` makes members differ.
                const T element = i == j ? T(1.5) : (T(0.25) + T((i * 7 + j * 5 + k) % 9) / 64) / T(a.rows);
                a.set(k, i, j, std::ldexp(element, exponent));
                // Mirrors the element as it was stored, so both halves hold the same bits.
                a.set(k, j, i, a(k, i, j));
            }
}

// Runs `test` for all families, types, descriptions and some orders, with and without gaps.
template <class Test> void forAll(const Test& test) {
    everywhere([&]<class T, As as>() {
        // 32 and 33 lie on both sides of largestInBuffer.
        for (int n : {1, 2, 3, 4, 5, 6, 7, 12, 32, 33})
            for (const Gaps& gaps : {Gaps{}, {.elem = 1, .row = 1}, inPlanes})
                for (Solving family : families) {
                    SCOPED_TRACE(testing::Message() << "family " << int(family) << ", order " << n << ", " << gaps << ", " << sizeof(T)
                                                    << " bytes, description " << int(as));
                    // The type and the description cannot be deduced from the arguments, so the
                    // call operator is named to pass them.
                    test.template operator()<T, as>(family, n, gaps);
                }
    });
}

TEST(Solve, OneBadMatrixCostsTheOthersNothing) {
    forAll([]<class T, As as>(Solving family, int n, Gaps gaps) {
        if (family == Solving::qr && n == 1) return;  // has no reflection that could fail
        constexpr int count = 21;
        Objects<T, as, Kind::matrices> a(n, n, count, gaps), good(n, n, count, gaps), dst(n, n, count, gaps);
        makeRegular(a);
        ASSERT_EQ(solve(family, a, good), vmkmOk);
        // Two bad neighbours among good ones, and the last member: 21 is five groups of four and
        // one, so the last stands alone.
        const auto isBad = [](int k) { return k == 2 || k == 3 || k == count - 1; };
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < n; ++i)
                if (isBad(k)) {
                    // Clears the first column and the first row. That leaves no pivot for LU, no
                    // positive diagonal element for Cholesky and no length for the first
                    // reflection.
                    a.set(k, i, 0, 0);
                    a.set(k, 0, i, 0);
                }
        const auto expectOthers = [&](const auto& results) {
            for (int k = 0; k < count; ++k)
                for (int i = 0; i < n; ++i)
                    for (int j = 0; j < n; ++j) {
                        // Untouched are the bad members and, for Cholesky, whatever lies above the
                        // diagonal. The rest must equal the results of the run without bad members
                        // exactly.
                        const bool keeps = isBad(k) || (family == Solving::cholesky && j > i);
                        // Beyond the buffer a failed matrix may leave anything behind, so nothing
                        // is asked of it.
                        if (isBad(k) && n > largestInBuffer) continue;
                        ASSERT_EQ(results(k, i, j), keeps ? results.remembered(k, i, j) : good(k, i, j)) << k;
                    }
        };
        ASSERT_EQ(solve(family, a, dst), failureOf(family));
        EXPECT_TRUE(dst.gapsUntouched());
        expectOthers(dst);
        Objects<T, as, Kind::matrices> inPlace(n, n, count, gaps);
        fill(inPlace, a);
        // Remembers the input after filling: in place, "as it was" means that a failed matrix
        // still holds its own elements.
        inPlace.remember();
        ASSERT_EQ(solve(family, inPlace, inPlace), failureOf(family));
        expectOthers(inPlace);
    });
}

// The power of two at element (i, j) of the result, where the matrix has `exponent`.
int unitOfResult(Solving family, int i, int j, int exponent) {
    if (family == Solving::inverse) return -exponent;
    if (family == Solving::cholesky) return (i == j ? -exponent : exponent) / 2;
    return j >= i ? exponent : 0;
}

// A power of two as the unit of the elements is one of the results too, and changes nothing else; not where small numbers become 0 either.
TEST(Solve, TheUnitOfTheElementsDoesNotMatter) {
    forAll([]<class T, As as>(Solving family, int n, Gaps gaps) {
        constexpr int count = 9;
        Objects<T, as, Kind::matrices> a(n, n, count, gaps), usual(n, n, count, gaps), dst(n, n, count, gaps);
        makeRegular(a);
        ASSERT_EQ(solve(family, a, usual), vmkmOk);
        // The exponents are even, so that Cholesky's halves are whole. At 66 the squares of floats
        // pass 2^128 and overflow, and so do those of doubles at 520.
        std::vector exponents =
            single<T> ? std::vector{-110, -66, -30, -20, 20, 66, 110} : std::vector{-960, -520, -254, -60, 60, 520, 960};
        exponents.push_back(single<T> ? -116 : -1012);  // for which products of elements vanish
        for (int exponent : exponents) {
            makeRegular(a, exponent);
            {
                // The mode covers the call alone: the block ends it before the expected values are
                // computed.
                const Mode mode(flushToZero);
                ASSERT_EQ(solve(family, a, dst), vmkmOk) << exponent;
            }
            for (int k = 0; k < count; ++k)
                for (int i = 0; i < n; ++i)
                    for (int j = 0; j < n; ++j) {
                        if (family == Solving::cholesky && j > i) continue;
                        const T expected = std::ldexp(usual(k, i, j), unitOfResult(family, i, j, exponent));
                        // Relative to the expected value, so the bound is as strict for tiny
                        // results as for large ones.
                        ASSERT_NEAR(dst(k, i, j), expected, std::abs(expected) * 8 * epsilon<T>) << exponent;
                    }
        }
    });
}

// Small columns beside larger ones: their unit is that of their column of the upper factor. Equal columns are refused in any.
TEST(Solve, EachColumnHasItsOwnUnit) {
    forAll([]<class T, As as>(Solving family, int n, Gaps gaps) {
        const bool isQR = family == Solving::qr;
        if (!(isQR || family == Solving::lu) || n < 2) return;
        constexpr int count = 9;
        Objects<T, as, Kind::matrices> a(n, n, count, gaps), usual(n, n, count, gaps), dst(n, n, count, gaps);
        makeRegular(a);
        ASSERT_EQ(solve(family, a, usual), vmkmOk);
        // The minus binds first: for j + k = 5 this is -5 % 4 = -1, so 2^-25 for floats. The units
        // go down to 2^-75, or 2^-750 for doubles, and differ between neighbouring columns and
        // members.
        const auto unit = [](int k, int j) { return -(j + k) % 4 * (single<T> ? 25 : 250); };  // a column in four is as it was
        fill(a, [&](int k, int i, int j) { return std::ldexp(a(k, i, j), unit(k, j)); });
        ASSERT_EQ(solve(family, a, dst), vmkmOk);
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < n; ++j) {
                    // Below the diagonal are multipliers or reflections, which are ratios within a
                    // column, so its unit cancels out.
                    const T expected = std::ldexp(usual(k, i, j), i <= j ? unit(k, j) : 0);
                    // LU must give the very same bits, which also means that it picks the same
                    // pivots; QR may differ in rounding.
                    ASSERT_NEAR(dst(k, i, j), expected, isQR ? std::abs(expected) * 16 * epsilon<T> : 0) << k << i << j;
                }

        if (isQR && n == 2) return;  // the last column may depend on the first
        for (int exponent : {0, -3, -25, -60}) {
            makeRegular(a);
            for (int i = 0; i < n; ++i)
                for (int j : {0, 1}) a.set(count / 2, i, j, std::ldexp(T(1), exponent - i % 5));
            EXPECT_EQ(solve(family, a, dst), failureOf(family)) << exponent;
        }
    });
}

// Of triangular factors with 2 on the diagonal and 1/2 below it, solutions in place are exact.
TEST(Solve, MoreEquationsThanABufferTakes) {
    everywhere([]<class T, As as>() {
        constexpr int n = 1100;
        Objects<T, as, Kind::matrix> factors(n, n, 1);
        Objects<T, as, Kind::vector> ofLU(1, n, 1), ofCholesky(1, n, 1);
        std::vector<int32_t> order(n);
        // The order of rows that were never exchanged.
        std::iota(order.begin(), order.end(), 0);
        fill(factors, [](int, int i, int j) { return (i == j) * 2 + (i == j + 1) * 0.5; });
        // The solution is all ones: the upper factor turns it into twos, and the lower one, with
        // an implied 1 on its diagonal, gives 2 and then 2 + 2 / 2 = 3.
        fill(ofLU, [](int, int, int i) { return i ? 3 : 2; });
        // The diagonal holds reciprocals, so the factor has 1/2 both on and below it. For ones,
        // the transposed factor gives ones and a last 1/2; the factor itself then gives 1/2, ones,
        // and at the end 1/2 + 1/4 = 0.75.
        fill(ofCholesky, [](int, int, int i) { return i ? 1 : 0.5; });
        ofCholesky.set(0, 0, n - 1, 0.75);
        EXPECT_EQ(call(VMKM_SINGLES(vmkmLUBackSubst_mv), factors, order.data(), ofLU, ofLU, n), vmkmOk);
        EXPECT_EQ(call(VMKM_SINGLES(vmkmCholeskyBackSubst_mv), factors, ofCholesky, ofCholesky, n), vmkmOk);
        for (int i = 0; i < n; ++i) ASSERT_TRUE(ofLU(0, 0, i) == 1 && ofCholesky(0, 0, i) == 1) << i;
    });
}

TEST(Solve, NoNaNBecomesANumber) {
    forAll([]<class T, As as>(Solving family, int n, Gaps gaps) {
        constexpr int count = 9, bad = 4;
        Objects<T, as, Kind::matrices> a(n, n, count, gaps), dst(n, n, count, gaps);
        // Tries a few places along the last row: for order 7 columns 0, 3 and 6. The last row lies
        // in the lower triangle, which Cholesky uses too.
        for (int place = 0; place < n; place += 1 + n / 3) {
            makeRegular(a);
            a.set(bad, n - 1, place, std::numeric_limits<T>::quiet_NaN());
            const auto status = solve(family, a, dst);
            bool isNaN = false;
            for (int i = 0; i < n; ++i)
                for (int j = 0; j <= i; ++j) isNaN |= std::isnan(dst(bad, i, j));
            // Either is right: the matrix is refused, or the NaN is still to be seen. The search
            // covers the lower triangle, as Cholesky writes nothing above it.
            EXPECT_TRUE(status == failureOf(family) || isNaN) << place;
            for (int k = 0; k < count; ++k) EXPECT_TRUE(k == bad || std::isfinite(dst(k, n - 1, 0))) << k;
        }
    });
}

TEST(Solve, FailuresAreTheSameOnAnyNumberOfThreads) {
    for (Solving family : families)
        for (int n : {3, 7}) {
            // The two bad members lie far apart, so that different threads can meet them; the
            // status must come out the same.
            const int count = 30011;
            Objects<float, As::standard, Kind::matrices> a(n, n, count), dst(n, n, count);
            makeRegular(a);
            for (int k : {100, 20000})
                for (int i = 0; i < n; ++i) a.set(k, i, 0, 0);
            SCOPED_TRACE(testing::Message() << "family " << int(family) << ", order " << n);
            expectSameOnSeveralThreads([&] { EXPECT_EQ(solve(family, a, dst), failureOf(family)); }, dst);
        }
}

// Solves systems in place, by the factors of one matrix or by those of one for each.
template <class T, As as, Kind kind>
vmkmStatusCode solveSystems(Solving family, Objects<T, as, kind>& factors, const int32_t* order, Objects<T, as, Kind::vectors>& b) {
    const int n = factors.rows;
    // Chooses the function at compile time by the kind of the factors, as only one of the two
    // accepts them. `order` is read for LU alone.
    const auto run = [&](const auto& byOne, const auto& byEach, auto&&... arguments) {
        if constexpr (kind == Kind::matrix) return call(byOne, factors, arguments...);
        else return call(byEach, factors, arguments...);
    };
    if (family == Solving::lu) return run(VMKM_ARRAYS(vmkmLUBackSubst_mva), VMKM_ARRAYS(vmkmLUBackSubst_mava), order, b, b, n, b.count);
    if (family == Solving::cholesky)
        return run(VMKM_ARRAYS(vmkmCholeskyBackSubst_mva), VMKM_ARRAYS(vmkmCholeskyBackSubst_mava), b, b, n, b.count);
    std::vector<T> scratch(n);
    return run(VMKM_ARRAYS(vmkmQRBackSubst_mva), VMKM_ARRAYS(vmkmQRBackSubst_mava), scratch.data(), b, b, n, n, b.count);
}

// In modes that round to the largest number what overflows, too.
TEST(Solve, SolutionsAreRightWhateverOverflowsOnTheWay) {
    struct System {
        Solving family;
        double factors[2][2], rightSide[2], solution[2];  // in units of the largest number. A solution has the signs of all reflections
    };
    // In the LU system the forward step gives 1 and -1 - 1 = -2, twice the largest number, though
    // the solutions are 0.1 and -0.2. Cholesky meets -1 - 0.25 on its way, and the reflection of
    // QR adds 1 + 1.
    const System systems[] = {
        {Solving::lu, {{10, 0}, {1, 10}}, {1, -1}, {0.1, 0.2}},
        {Solving::cholesky, {{0.25, 0}, {1, 0.25}}, {1, -1}, {21 / 256.0, 5 / 64.0}},
        {Solving::qr, {{10, 0}, {1, 10}}, {1, 1}, {0.1, 0.1}},
    };
    everywhere([&]<class T, As as>() {
        constexpr T most = std::numeric_limits<T>::max();
        constexpr int count = 9, bad = 4;
        for (const auto& [family, factors, rightSide, solution] : systems)
            for (int n : {2, 3, 7}) {  // further equations are x = 0
                Objects<T, as, Kind::matrix> one(n, n, 1);
                Objects<T, as, Kind::matrices> each(n, n, count);
                Objects<T, as, Kind::vectors> b(1, n, count);
                fill(one, [&](int, int i, int j) { return i < 2 && j < 2 ? factors[i][j] : i == j; });
                fill(each, [&](int, int i, int j) { return one(0, i, j); });
                std::vector<int32_t> order(n * count);
                for (int i = 0; i < n * count; ++i) order[i] = i % n;
                const auto expectSolutions = [&](auto& matrices, int mode) {
                    // One member in the middle has a right side as large as the type allows, the
                    // others have units of 1: they must come out right beside it.
                    fill(b, [&](int k, int, int i) { return i < 2 ? T(rightSide[i]) * (k == bad ? most : 1) : 0; });
                    vmkmStatusCode status;
                    {
                        // The overflow flag is set before the call, as if the caller had
                        // overflowed earlier. It is read again before the mode ends, and the
                        // solver must not have cleared it.
                        const Mode rounding(mode | _MM_EXCEPT_OVERFLOW);
                        status = solveSystems(family, matrices, order.data(), b);
                        EXPECT_TRUE(_mm_getcsr() & _MM_EXCEPT_OVERFLOW) << "the caller's flag is gone";
                    }
                    EXPECT_EQ(status, vmkmOk);
                    // Signs are dropped, since a solution by QR carries those of its reflections,
                    // and the large member is measured in units of the largest number.
                    for (int k = 0; k < count; ++k)
                        for (int i = 0; i < n; ++i)
                            EXPECT_NEAR(std::abs(b(k, 0, i)) / (k == bad ? most : 1), i < 2 ? solution[i] : 0, 4 * epsilon<T>)
                                << int(family) << ", order " << n << ", mode " << mode << ", member " << k;
                };
                for (int mode : {_MM_ROUND_NEAREST, _MM_ROUND_DOWN, _MM_ROUND_UP, _MM_ROUND_TOWARD_ZERO}) {
                    expectSolutions(one, mode);
                    expectSolutions(each, mode);
                }
            }
    });
}

// Solutions of systems whose matrix and right-hand side have units of their own.
TEST(Solve, SolutionsAreInTheRightUnit) {
    everywhere([]<class T, As as>() {
        constexpr int count = 9, e = single<T> ? 110 : 1000;
        for (int n : {2, 3, 6, 7, 40})
            for (Solving family : {Solving::lu, Solving::cholesky, Solving::qr}) {
                Objects<T, as, Kind::matrices> a(n, n, count), factors(n, n, count);
                Objects<T, as, Kind::matrix> one(n, n, 1);
                Objects<T, as, Kind::vectors> b(1, n, count);
                std::vector<T> usual;
                // The first pair has no units and yields the usual solution; the rest must differ
                // from it by 2^(ofVector - ofMatrix). The last pair reaches 2^e, 2^110 for floats,
                // from a matrix with small elements.
                for (const auto& [ofMatrix, ofVector] : {std::pair{0, 0}, {-e, -e}, {e, e}, {e, e - 20}, {-20, e - 20}}) {
                    SCOPED_TRACE(testing::Message()
                                 << "family " << int(family) << ", order " << n << ", units " << ofMatrix << ' ' << ofVector);
                    makeRegular(a, ofMatrix);
                    std::vector<int32_t> order(n * count);
                    // Called directly, because solve() keeps the order of rows to itself and the
                    // substitution needs it.
                    if (family == Solving::lu) call(VMKM_ARRAYS(vmkmLUDecomp_ma), a, order.data(), factors, n, count);
                    else ASSERT_EQ(solve(family, a, factors), vmkmOk);
                    // The single matrix gets the factors of member 0, to which the first n entries
                    // of `order` belong, so both ways must give the same first solution.
                    copyMember(one, factors, 0);
                    const auto firstSolution = [&, ofVector = ofVector](auto& by) {
                        fill(b, [&](int k, int, int i) { return std::ldexp(T(1 + (i * 3 + k) % 5), ofVector); });
                        EXPECT_EQ(solveSystems(family, by, order.data(), b), vmkmOk);
                        std::vector<T> x;
                        for (int i = 0; i < n; ++i) x.push_back(b(0, 0, i));
                        return x;
                    };
                    if (usual.empty()) usual = firstSolution(one);
                    for (const std::vector<T>& x : {firstSolution(one), firstSolution(factors)})
                        for (int i = 0; i < n; ++i) {
                            const T expected = std::ldexp(usual[i], ofVector - ofMatrix);
                            EXPECT_NEAR(x[i], expected, std::abs(expected) * 1000 * epsilon<T>);
                        }
                }
            }
    });
}

// Matrices of very different elements, and limits that remain.
TEST(Solve, WhatTheTypeCanHoldIsReturned) {
    // Decomposes or inverts a diagonal matrix, alone and as one of nine, and checks the last
    // member's diagonal where success is expected.
    const auto diagonal = [](Solving family, std::vector<float> elements, vmkmStatusCode expected) {
        const int n = elements.size();
        for (int count : {1, 9}) {
            Objects<float, As::standard, Kind::matrices> a(n, n, count), dst(n, n, count);
            fill(a, [&](int, int i, int j) { return i == j ? elements[i] : 0; });
            EXPECT_EQ(solve(family, a, dst), expected) << int(family) << ' ' << elements[0] << ' ' << n;
            for (int i = 0; i < n && !expected; ++i) {
                // In double, so that the reference neither overflows nor loses digits: 1e30
                // becomes 1e-30 for the inverse and 1e-15 for Cholesky, which stores 1 / sqrt. The
                // ratio is taken without its sign, as a reflection can turn it.
                double right = elements[i];
                if (family == Solving::cholesky) right = std::sqrt(right);
                if (family == Solving::inverse || family == Solving::cholesky) right = 1 / right;
                EXPECT_NEAR(std::abs(dst(count - 1, i, i)) / right, 1, 1e-6) << int(family) << ' ' << elements[i];
            }
        }
    };
    for (Solving family : families) {
        // The products of these diagonals, 1e50 and 1.6e153, are far beyond a float, though each
        // result fits.
        diagonal(family, {1e30f, 1, 1e20f}, vmkmOk);
        diagonal(family, {2e38f, 2e38f, 2e38f, 2e38f}, vmkmOk);
    }
    for (Solving family : {Solving::inverse, Solving::cholesky}) diagonal(family, {1e30f, 1e-37f}, vmkmOk);
    diagonal(Solving::lu, {1e30f, 1e-37f, 1}, vmkmOk);
    for (Solving family : {Solving::lu, Solving::qr}) {
        diagonal(family, {1, 1e-7f}, vmkmOk);
        // The square of 1e-37 vanishes in a float, yet the column is not zero and must be
        // accepted.
        diagonal(family, {1, 1e-37f, 1}, vmkmOk);
        diagonal(family, {1, 1, 1, 1, 1, 1e-7f, 1}, vmkmOk);
    }
    diagonal(Solving::cholesky, {1, 1e-30f, 1}, vmkmOk);

    float a[] = {3e19f, 4e19f}, scratch[2];
    // One column of two elements: its length is 5e19, but the squares, 9e38 and 1.6e39, overflow.
    // The result is -5e19 and, below it, 4 / (3 + 5) = 0.5.
    EXPECT_EQ(vmkmQRDecomp_m_32f(a, 4, 4, scratch, a, 4, 4, 1, 2), vmkmOk);
    EXPECT_FLOAT_EQ(a[0], -5e19f);
    EXPECT_FLOAT_EQ(a[1], 0.5f);

    float tiny[] = {1e-40f, 2e-40f, 3e-40f, 1e-40f}, room[6];  // whose inverse is too large
    // The determinant is (1 - 6) * 1e-80, so the smallest element of the inverse is about 2e39 in
    // magnitude, beyond a float. That is reported as success with infinities, not as a singular
    // matrix.
    EXPECT_EQ(vmkmInvert_m_32f(tiny, 8, 4, room, tiny, 8, 4, 2), vmkmOk);
    for (float x : tiny) EXPECT_TRUE(std::isinf(x)) << x;
}

}  // namespace
