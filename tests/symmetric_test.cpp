// Eigenvalues and eigenvectors of symmetric matrices.
#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "faults.h"
#include "mode.h"
#include "objects.h"

namespace {

// Entries ending in _m solve a single matrix; those ending in _ma take a count of matrices as
// their last argument. The tests hold the two families, and the entries with and without vectors,
// to the same bits.
constexpr auto valuesM = VMKM_SINGLES(vmkmEigenValuesSym_m);
constexpr auto valuesMa = VMKM_ARRAYS(vmkmEigenValuesSym_ma);
constexpr auto vectorsM = VMKM_SINGLES(vmkmEigenValuesVectorsSym_m);
constexpr auto vectorsMa = VMKM_ARRAYS(vmkmEigenValuesVectorsSym_ma);

// Makes every matrix symmetric, of the elements that `element()` gives.
template <class Matrices, class Element> void makeSymmetric(Matrices& matrices, const Element& element) {
    for (int k = 0; k < matrices.count; ++k)
        for (int i = 0; i < matrices.rows; ++i)
            for (int j = 0; j <= i; ++j) {
                // Drawn once for each pair and stored on both sides of the diagonal. With a random
                // `element`, a second draw for (j, i) would make the matrix unsymmetric.
                const double x = element(i == j);
                matrices.set(k, i, j, x);
                matrices.set(k, j, i, x);
            }
    matrices.remember();
}

// The largest element of A V - V diag(values) against the norm of A, or of V'V - 1, in units of order x epsilon.
template <class Source, class Vectors, class T> double fault(const Source& a, int k, const Vectors& v, int vk, const T* values) {
    // The sums run in long double so that, where it is wider than T, the rounding of this check
    // stays small beside the rounding it measures.
    long double norm = 0, residuals = 0, products = 0;
    const int n = a.rows;
    for (int i = 0; i < n; ++i) {
        long double row = 0;
        for (int j = 0; j < n; ++j) {
            // Both sums start with the term to subtract: `residual` ends as element (i, j) of A V
            // - V diag(values), `product` as that of V'V - 1. The start of `product` is -1 on the
            // diagonal and 0 elsewhere.
            long double residual = -static_cast<long double>(v(vk, i, j)) * values[j], product = -(i == j);
            for (int l = 0; l < n; ++l) {
                residual += static_cast<long double>(a(k, i, l)) * v(vk, l, j);
                product += static_cast<long double>(v(vk, l, i)) * v(vk, l, j);
            }
            row += std::abs(a(k, i, j));
            // std::max(x, NaN) keeps x, so a NaN would vanish from the maximum below. Infinity
            // fails every comparison with a bound instead. A NaN in V needs no test of its own in
            // `product`, because each residual of column j sums over that whole column.
            if (std::isnan(residual)) return INFINITY;
            residuals = std::max(residuals, std::abs(residual));
            products = std::max(products, std::abs(product));
        }
        // The norm is the largest sum of absolute values in a row.
        norm = std::max(norm, row);
    }
    // A zero matrix has norm 0, and 0 / 0 would give NaN, so its residuals count undivided. The
    // singular members of later tests rely on this.
    return std::max(norm == 0 ? residuals : residuals / norm, products) / (n * epsilon<T>);
}
// The unit grows with the order: at order 4, a bound of 4 admits an error of 4 * 4 = 16 epsilon.
constexpr double mostFault = 4;

template <class T> bool inOrder(int n, const T* values) {
    // Order 2 is sorted by falling magnitude, other orders by falling value: {-3, -1} is in order
    // for order 2, while in a larger matrix -1 would have to come first. Equal neighbours pass. So
    // does a NaN, as comparisons with it are false, which is why callers also check `fault` or
    // leave such members out.
    return std::is_sorted(values, values + n, [n](T x, T y) { return n == 2 ? std::abs(x) > std::abs(y) : x > y; });
}
// Stricter than == for zeros, since 0 and -0 differ, and looser for NaNs, since equal bits match.
// Members that fail to converge can therefore be compared as well.
template <class T> bool sameBits(const T* x, const T* y, int count) { return !std::memcmp(x, y, count * sizeof(T)); }

// Solves the same random matrices in four ways: as an array with and without vectors, then the
// last member alone with and without vectors. The array results are judged by `fault`, and the
// other ways must reproduce their eigenvalues bit for bit.
TEST(EigenSym, SolvesMatricesOfAnyOrder) {
    std::minstd_rand random(3);
    const auto number = [&] { return std::uniform_real_distribution<>(-1, 1)(random); };
    // Each kind maps "is on the diagonal" to an element. The third spreads magnitudes over some 40
    // powers of two, the fourth is the identity with small noise and so has nearly equal
    // eigenvalues. The last is .5 * identity plus 4 everywhere: one eigenvalue is 4n + .5 and the
    // other n - 1 are .5, for order 3 that is 12.5, .5, .5.
    const std::function<double(bool)> kinds[] = {
        [&](bool) { return number(); },
        [&](bool) { return int(random() % 3) - 1; },  // equal and vanishing eigenvalues, zeros in unlucky places
        [&](bool) { return std::ldexp(number(), -int(random() % 40)); },
        [&](bool diagonal) { return diagonal + 1e-6 * number(); },
        [&](bool diagonal) { return diagonal * .5 + 4; },
    };
    everywhere([&]<class T, As as>() {
        for (int n : {1, 2, 3, 4, 5, 6, 7, 8, 9, 24, 25, 33})
            for (const Gaps& gaps : {Gaps{}, {.elem = 1, .row = 2, .object = 3, .shift = 1}, {.row = 1, .shift = 4}})
                for (const auto& element : kinds) {
                    // `element` is a reference into `kinds`, so the difference of addresses is its
                    // index.
                    SCOPED_TRACE(testing::Message() << "order " << n << ", gap " << gaps.elem << ", kind " << &element - kinds);
                    // Checking one member takes about n cubed steps, so only small orders without
                    // row gaps get the long array.
                    const int count = n < 9 && !gaps.row ? 101 : 11;
                    Objects<T, as, Kind::matrices> src(n, n, count, gaps), vectors(n, n, count, gaps);
                    Objects<T, as, Kind::matrix> one(n, n, 1, gaps), oneVectors(n, n, 1, gaps);
                    makeSymmetric(src, element);
                    std::vector<T> scratch(n * n), values(count * n), alone(count * n), ofOne(n);
                    // Not compared with vmkmOk, because a random matrix may well be singular: at
                    // order 1 the second kind gives 0 about once in three. Such a matrix still has
                    // eigenvalues and vectors to check; only failed convergence leaves nothing to
                    // judge.
                    ASSERT_NE(call(vectorsMa, src, scratch.data(), vectors, values.data(), n, count), vmkmErrNoConvergence);
                    ASSERT_NE(call(valuesMa, src, scratch.data(), alone.data(), n, count), vmkmErrNoConvergence);
                    EXPECT_TRUE(src.untouched());
                    EXPECT_TRUE(vectors.gapsUntouched());
                    ASSERT_TRUE(sameBits(values.data(), alone.data(), count * n));
                    for (int k = 0; k < count; ++k) {
                        // The eigenvalues lie packed without gaps, whatever the layout of the
                        // matrices: those of member k start at k * n.
                        ASSERT_LT(fault(src, k, vectors, k, &values[k * n]), mostFault) << k;
                        ASSERT_TRUE(inOrder(n, &values[k * n])) << k;
                    }
                    copyMember(one, src, count - 1);
                    ASSERT_NE(call(vectorsM, one, scratch.data(), oneVectors, ofOne.data(), n), vmkmErrNoConvergence);
                    EXPECT_TRUE(sameBits(ofOne.data(), &values[(count - 1) * n], n));
                    // Here the matrix is the last member of `src`, but its vectors are member 0 of
                    // `oneVectors`; this is why `fault` takes two indices.
                    EXPECT_LT(fault(src, count - 1, oneVectors, 0, ofOne.data()), mostFault);
                    ASSERT_NE(call(valuesM, one, scratch.data(), ofOne.data(), n), vmkmErrNoConvergence);
                    EXPECT_TRUE(sameBits(ofOne.data(), &values[(count - 1) * n], n));
                    EXPECT_TRUE(oneVectors.gapsUntouched());
                }
    });
}

// Checks known eigenvalues at scales where squares of elements overflow or underflow, under each
// rounding direction and with flushing to zero.
TEST(EigenSym, SolvesMatricesOfAnyScaleInAnyMode) {
    // `values` belong to the matrix before scaling, in the order in which the results come, so the
    // largest magnitude is first.
    struct Case {
        std::vector<double> matrix;
        double scale;
        std::vector<double> values;
    };
    const double h = std::sqrt(5.0);
    // The values follow by hand: 39 on the diagonal and 8 beside it give 39 + 3 * 8 = 63 once and
    // 39 - 8 = 31 three times. At scale 9e37 the largest eigenvalue, 3.41 * 9e37 = 3.07e38, still
    // fits a float, but the trace, 6 * 9e37 = 5.4e38, does not.
    const Case cases[] = {
        {{39, 8, 8, 8, 8, 39, 8, 8, 8, 8, 39, 8, 8, 8, 8, 39}, 1e4, {63, 31, 31, 31}},
        {{1, 0, .06, 0, 1, 0, .06, 0, 1}, .005, {1.06, 1, .94}},
        {{1, 0, 1e-8, 0, 1, 0, 1e-8, 0, 1}, 1, {1 + 1e-8, 1, 1 - 1e-8}},
        {{2, 1, 3e-4, 1, 2, 0, 3e-4, 0, 3}, 1e6, {3.000212143283461, 2.999787879216539, 0.9999999775}},
        {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}, .004, {1, 1, 1, 1}},
        {{2, -1, 0, -1, 2, -1, 0, -1, 2}, 1e19, {2 + std::sqrt(2.0), 2, 2 - std::sqrt(2.0)}},
        {{2, -1, 0, -1, 2, -1, 0, -1, 2}, 9e37, {2 + std::sqrt(2.0), 2, 2 - std::sqrt(2.0)}},
        {{2, -1, 0, -1, 2, -1, 0, -1, 2}, 1e-35, {2 + std::sqrt(2.0), 2, 2 - std::sqrt(2.0)}},
        {{2, -1, 0, -1, 2, -1, 0, -1, 2}, 1e160, {2 + std::sqrt(2.0), 2, 2 - std::sqrt(2.0)}},
        {{2, -1, 0, -1, 2, -1, 0, -1, 2}, 1e-300, {2 + std::sqrt(2.0), 2, 2 - std::sqrt(2.0)}},
        {{1, 2, 2, -1}, 1e19, {h, -h}},
        {{1, 2, 2, -1}, 1e-30, {h, -h}},
        {{1, 2, 2, -1}, 1e160, {h, -h}},
        {{3, 1, 1, 3}, 1e-160, {4, 2}},
    };
    everywhere([&]<class T, As as>() {
        for (const Case& c : cases)
            for (int flags : {0, _MM_ROUND_TOWARD_ZERO, _MM_ROUND_UP, _MM_ROUND_DOWN, flushToZero}) {
                // Leaves out scales that T can't hold as normal numbers: float skips 1e160, 1e-160
                // and 1e-300 but keeps 9e37 and 1e-35.
                if (T(c.scale) < std::numeric_limits<T>::min() || T(c.scale) > std::numeric_limits<T>::max()) continue;
                SCOPED_TRACE(testing::Message() << "case " << &c - cases << ", flags " << flags);
                const int n = static_cast<int>(c.values.size());
                Objects<T, as, Kind::matrices> src(n, n, 1), vectors(n, n, 1);
                Objects<T, as, Kind::matrix> one(n, n, 1), oneVectors(n, n, 1);
                fill(src, [&](int, int i, int j) { return c.matrix[i * n + j] * c.scale; });
                copyMember(one, src, 0);
                // Sized for order 4, the largest among the cases; a larger case needs larger
                // arrays.
                T scratch[16], values[4], ofOne[4];
                {
                    // `Mode` lives only for the two calls. The matrices are filled before it and
                    // the results judged after it, so the test's own arithmetic stays out of the
                    // mode.
                    const Mode mode(flags);
                    EXPECT_EQ(call(vectorsMa, src, scratch, vectors, values, n, 1), vmkmOk);
                    EXPECT_EQ(call(vectorsM, one, scratch, oneVectors, ofOne, n), vmkmOk);
                }
                EXPECT_LT(fault(src, 0, vectors, 0, values), 2 * mostFault);  // directed rounding may err by twice as much
                EXPECT_TRUE(sameBits(values, ofOne, n));
                // The error is allowed relative to the largest eigenvalue, not to each one. For
                // the first case this is 4 * 63 = 252 epsilon, and three times that under directed
                // rounding.
                const double bound = (flags & _MM_ROUND_MASK ? 3 : 1) * n * epsilon<T> * std::abs(c.values[0]);
                for (int j = 0; j < n; ++j) EXPECT_LT(std::abs(values[j] / c.scale - c.values[j]), bound) << j;
            }
    });
}

// What a caller sees of the order and the signs of the results, and which matrices are singular.
TEST(EigenSym, GivesWhatItSaysForSimpleMatrices) {
    const double h = 1 / std::sqrt(2.0);
    // `vectors` is written row by row, and its column j belongs to values[j].
    struct Case {
        std::vector<double> matrix, values, vectors;
        vmkmStatusCode status = vmkmOk;
    };
    // {-1, 0, 0, -3} shows the order by magnitude: -3 comes first, and its vector (0, 1) is the
    // first column. Singular is relative to the largest eigenvalue: 1e-9 times the identity is
    // regular, but 1e-9 beside 1e9 is not. A smallest value of 1e-6 beside 1 is still regular in
    // float, where 3 * epsilon is about 3.6e-7.
    const Case cases[] = {
        {{0}, {0}, {1}},
        {{3, 0, 0, 1}, {3, 1}, {-1, 0, 0, -1}},
        {{-1, 0, 0, -3}, {-3, -1}, {0, -1, 1, 0}},
        {{1, 0, 0, 1}, {1, 1}, {0, -1, 1, 0}},
        {{1, 0, 0, 3}, {3, 1}, {0, -1, 1, 0}},
        {{-2, 0, 0, 0}, {-2, 0}, {-1, 0, 0, -1}, vmkmErrSingularMatrix},
        {{-2, 0, 0, -0.}, {-2, 0}, {-1, 0, 0, -1}, vmkmErrSingularMatrix},
        {{0, 1, 1, 0}, {1, -1}, {h, -h, h, h}},
        {{1, 1, 1, 1}, {2, 0}, {h, -h, h, h}, vmkmErrSingularMatrix},
        {{0, 0, 0, 0}, {0, 0}, {0, -1, 1, 0}, vmkmErrSingularMatrix},
        {{1, 0, 0, 0, 3, 0, 0, 0, 2}, {3, 2, 1}, {0, 0, 1, 1, 0, 0, 0, 1, 0}},
        {{2, 0, 0, 0, 2, 0, 0, 0, 2}, {2, 2, 2}, {1, 0, 0, 0, 1, 0, 0, 0, 1}},
        {{0, 0, 0, 0, 1, 0, 0, 0, 2}, {2, 1, 0}, {0, 0, 1, 0, 1, 0, 1, 0, 0}, vmkmErrSingularMatrix},
        {{1e-9, 0, 0, 0, 1e-9, 0, 0, 0, 1e-9}, {1e-9, 1e-9, 1e-9}, {1, 0, 0, 0, 1, 0, 0, 0, 1}},
        {{1e9, 0, 0, 0, 1e9, 0, 0, 0, 1e-9}, {1e9, 1e9, 1e-9}, {1, 0, 0, 0, 1, 0, 0, 0, 1}, vmkmErrSingularMatrix},
        {{1, 0, 0, 0, 1e-3, 0, 0, 0, 1e-6}, {1, 1e-3, 1e-6}, {1, 0, 0, 0, 1, 0, 0, 0, 1}},
        {{1e30, 0, 0, 0, 1e30, 0, 0, 0, 0}, {1e30, 1e30, 0}, {1, 0, 0, 0, 1, 0, 0, 0, 1}, vmkmErrSingularMatrix},
    };
    everywhere([&]<class T, As as>() {
        for (const Case& c : cases)
            for (bool array : {false, true}) {
                SCOPED_TRACE(testing::Message() << "case " << &c - cases << (array ? ", array" : ""));
                const int n = static_cast<int>(c.values.size());
                T scratch[9], values[3], alone[3];
                // `count` is a pack so that one lambda serves both families: it holds 1 for the
                // arrays and is empty for the single matrices.
                const auto check = [&](auto src, auto vectors, const auto& withVectors, const auto& withoutVectors, auto... count) {
                    fill(src, [&](int, int i, int j) { return c.matrix[i * n + j]; });
                    EXPECT_EQ(call(withVectors, src, scratch, vectors, values, n, count...), c.status);
                    EXPECT_EQ(call(withoutVectors, src, scratch, alone, n, count...), c.status);
                    expectElements(vectors, [&](int, int i, int j) { return T(c.vectors[i * n + j]); });
                };
                using Single = Objects<T, as, Kind::matrix>;
                using Array = Objects<T, as, Kind::matrices>;
                if (array) check(Array(n, n, 1), Array(n, n, 1), vectorsMa, valuesMa, 1);
                else check(Single(n, n, 1), Single(n, n, 1), vectorsM, valuesM);
                for (int j = 0; j < n; ++j) {
                    EXPECT_EQ(values[j], T(c.values[j])) << j;
                    // 0 == -0, so the comparison above would let a negative zero through. This
                    // line asks for a positive zero, even for the matrix whose last element is -0.
                    EXPECT_EQ(std::signbit(values[j]), c.values[j] < 0) << j;
                    EXPECT_EQ(alone[j], values[j]) << j;
                }
            }
    });
}

// An element or the trace may be 0 but for rounding, and diagonal elements may agree but for it. Order 2 would exchange its values, too.
TEST(EigenSym, RoundingDecidesNoSigns) {
    everywhere([]<class T, As as>() {
        // Gives each matrix as a function of a small e. In the first, an element is 0 but for e;
        // in the second, two diagonal elements differ by 2e. The third has the trace -e / 2: its
        // eigenvalues are near 1.118 and -1.118, and for e > 0 the negative one has the slightly
        // larger magnitude.
        const auto matrices = [](T e) -> std::vector<std::vector<T>> {
            return {{2, -e / 4, 1, -e / 4, 3, 1, 1, 1, 3}, {2, 1, 0, 1, 2 + 2 * e, 1, 0, 1, 2}, {.5, 1, 1, -.5f - e / 2}};
        };
        for (const T unit : {1e-20, 1.0, 1e20})
            for (std::size_t which = 0; which < matrices(0).size(); ++which) {
                SCOPED_TRACE(testing::Message() << "matrix " << which << " * " << unit);
                const int n = which < 2 ? 3 : 2;
                Objects<T, as, Kind::matrices> src(n, n, 2), vectors(n, n, 2);
                Objects<T, as, Kind::matrix> one(n, n, 1), oneVectors(n, n, 1);
                // Member 0 gets e = 0 and member 1 gets e = epsilon, so they differ by rounding
                // only.
                fill(src, [&](int k, int i, int j) { return unit * matrices(k * epsilon<T>)[which][i * n + j]; });
                // Takes the member with e = epsilon, whose values start at values + n.
                copyMember(one, src, 1);
                T scratch[9], values[6], ofOne[3];
                call(vectorsMa, src, scratch, vectors, values, n, 2);
                call(vectorsM, one, scratch, oneVectors, ofOne, n);
                EXPECT_TRUE(sameBits(ofOne, values + n, n));
                for (int i = 0; i < n; ++i) {
                    // The bound is coarse on purpose: exchanged eigenvalues of order 2 would
                    // differ by about 2.2, and a vector of the other sign by twice its elements.
                    EXPECT_NEAR(values[i] / unit, values[n + i] / unit, 0.01);
                    for (int j = 0; j < n; ++j) EXPECT_NEAR(vectors(0, i, j), vectors(1, i, j), 0.01);
                }
            }
    });
}

// The verdict must depend on the ratio of the smallest to the largest eigenvalue, so the same
// matrices are judged in units from 1e-30 to 1e30.
TEST(EigenSym, JudgesSingularMatricesInEveryUnit) {
    everywhere([]<class T, As as>() {
        for (const double unit : {1e-30, 1.0, 1e6, 1e30})
            for (const bool singular : {false, true}) {
                Objects<T, as, Kind::matrices> src(3, 3, 3), vectors(3, 3, 3);
                fill(src, [&](int k, int i, int j) {
                    // With d on the diagonal and -1 beside it, the eigenvalues are d + 1 twice and
                    // d - 2. So 2 gives an exact 0, and 2.0001 gives 0.0001 beside 3.0001, well
                    // above the limit even in float. Only the middle one of three members is
                    // singular, and that must decide the status of the whole call.
                    const double diagonal = singular && k == 1 ? 2 : 2.0001;
                    return unit * (i == j ? diagonal : -1);
                });
                T scratch[9], values[9];
                const vmkmStatusCode expected = singular ? vmkmErrSingularMatrix : vmkmOk;
                EXPECT_EQ(call(valuesMa, src, scratch, values, 3, 3), expected) << unit;
                EXPECT_EQ(call(vectorsMa, src, scratch, vectors, values, 3, 3), expected) << unit;

                const T least = (singular ? 2.9 : 3.1) * epsilon<T>;  // the limit is order * epsilon
                // The diagonal is least, 1, 1 in units of `unit`, so `least` is itself the ratio
                // that is judged, just below or just above 3 epsilon.
                fill(src, [&](int, int i, int j) { return i == j ? unit * (i ? 1 : least) : 0; });
                EXPECT_EQ(call(valuesMa, src, scratch, values, 3, 3), expected) << unit;
            }
    });
}

// Spoils a member at each position in turn and checks that the others are still solved, and that
// the status reports the worst member.
TEST(EigenSym, LetsNoMemberHarmAnother) {
    std::minstd_rand random(7);
    const auto element = [&](bool diagonal) { return std::uniform_real_distribution<>(1, 2)(random) + 4 * diagonal; };
    struct Bad {
        double diagonal, beside;
        vmkmStatusCode status;
    };
    // The first is the zero matrix and the second is all ones, which has rank 1 and so is singular
    // from order 2 on. The others bring in values that are not finite.
    const Bad kinds[] = {
        {0, 0, vmkmErrSingularMatrix}, {1, 1, vmkmErrSingularMatrix}, {1, NAN, vmkmErrNoConvergence}, {-INFINITY, 1, vmkmErrNoConvergence}};
    everywhere([&]<class T, As as>() {
        for (int n : {2, 3, 6, 25})
            for (int bad = 0; bad < 10; ++bad)
                for (const Bad& kind : kinds) {
                    const int count = 10, last = count - 1;
                    Objects<T, as, Kind::matrices> src(n, n, count), vectors(n, n, count);
                    makeSymmetric(src, element);
                    const auto spoil = [&](int k, const Bad& with) {
                        for (int e = 0; e < n * n; ++e) src.set(k, e / n, e % n, e / n == e % n ? with.diagonal : with.beside);
                    };
                    // The order matters: for bad == last, the second call must replace the zero
                    // matrix. At other positions the last member stays singular, so a member
                    // without convergence has to prevail over a later singular one in the status.
                    spoil(last, kinds[0]);
                    spoil(bad, kind);
                    std::vector<T> scratch(n * n), values(n * count), alone(n * count);
                    EXPECT_EQ(call(vectorsMa, src, scratch.data(), vectors, values.data(), n, count), kind.status);
                    EXPECT_EQ(call(valuesMa, src, scratch.data(), alone.data(), n, count), kind.status);
                    for (int k = 0; k < count; ++k) {
                        if (k == bad && kind.status == vmkmErrNoConvergence) {
                            // A member without convergence gets NaN in its results. One element
                            // each of both sets of values and of the vectors is looked at, from
                            // different ends.
                            EXPECT_TRUE(std::isnan(values[k * n]) && std::isnan(alone[k * n + n - 1]) && std::isnan(vectors(k, 0, n - 1)));
                            continue;
                        }
                        // Singular members are judged here too: their status is an error, but
                        // their results must be as good as the others'.
                        EXPECT_LT(fault(src, k, vectors, k, &values[k * n]), mostFault) << k;
                        EXPECT_TRUE(inOrder(n, &values[k * n])) << k;
                        EXPECT_TRUE(sameBits(&alone[k * n], &values[k * n], n)) << k;
                    }
                }
    });
}

// Each member of a large array must come out with the bits it gets when solved alone, with and
// without `onSeveralThreads`.
TEST(EigenSym, GivesTheSameBitsInAnyCompanyAndOnAnyThread) {
    std::minstd_rand random(9);
    int calls = 0;
    // Only elements off the diagonal count as calls, since || stops at `diagonal`. The count moves
    // through six stages of 50 calls: at stage 0 the element is 0, at stage 2 it is nonzero in two
    // cases of five, at stage 5 in all. A matrix of order 4 takes 6 such calls, so a stage lasts
    // for about eight matrices.
    const auto element = [&](bool diagonal) {  // from diagonal to dense, so that neighbours take different ways
        return diagonal || random() % 5 < unsigned(++calls / 50 % 6) ? 8 * std::uniform_real_distribution<>(-1, 1)(random) : 0;
    };
    everywhere([&]<class T, As as>() {
        for (int n : {2, 4, 7, 70}) {
            const int count = n < 70 ? 2001 : 16;
            Objects<T, as, Kind::matrices> src(n, n, count);
            Objects<T, as, Kind::matrix> one(n, n, 1), oneVectors(n, n, 1);
            makeSymmetric(src, element);
            // Members 0, 97, 194 and so on are not finite: infinity at even indices, NaN at odd
            // ones. Member 0 is among them at every count, so the array call below must report
            // vmkmErrNoConvergence.
            for (int k = 0; k < count; k += 97) src.set(k, 0, 0, k % 2 ? NAN : INFINITY);
            std::vector<T> scratch(n * n), ofOne(n);
            for (bool threads : {false, true}) {
                Objects<T, as, Kind::matrices> vectors(n, n, count);
                std::vector<T> values(n * count);
                const auto solve = [&] {
                    EXPECT_EQ(call(vectorsMa, src, scratch.data(), vectors, values.data(), n, count), vmkmErrNoConvergence);
                };
                if (threads) onSeveralThreads(solve);
                else solve();
                for (int k = 0; k < count; ++k) {
                    copyMember(one, src, k);
                    const vmkmStatusCode status = call(vectorsM, one, scratch.data(), oneVectors, ofOne.data(), n);
                    // Exactly the spoiled members may fail alone, which shows that failure didn't
                    // spread in the array either.
                    ASSERT_EQ(status == vmkmErrNoConvergence, k % 97 == 0) << k;
                    ASSERT_TRUE(sameBits(&values[k * n], ofOne.data(), n)) << k;
                    expectElements(oneVectors, [&](int, int i, int j) { return vectors(k, i, j); });
                }
            }
        }
    });
}

TEST(EigenSym, StaysOnItsThreadUpToItsLimit) {
    everywhere([]<class T, As as>() {
        // Returns how often the call asked for threads, as `questionsForThreads` counts it.
        const auto asked = [](bool withVectors, int n, int count) {
            Objects<T, as, Kind::matrices> src(n, n, count), vectors(n, n, count);
            std::vector<T> scratch(n * n), values(n * count);
            return questionsForThreads([&] {
                if (withVectors) call(vectorsMa, src, scratch.data(), vectors, values.data(), n, count);
                else call(valuesMa, src, scratch.data(), values.data(), n, count);
            });
        };
        // Each pair of lines pins a limit from both sides, one member apart: 50 and 51 for values
        // alone at order 4, 70 and 71 with vectors at order 2. A change of the library's limits
        // has to change these numbers too.
        EXPECT_EQ(asked(false, 4, 50), 0);
        EXPECT_EQ(asked(false, 4, 51), 1);
        EXPECT_EQ(asked(true, 2, 70), 0);
        EXPECT_EQ(asked(true, 2, 71), 1);
    });
}

TEST(EigenSym, ReportsTheFirstFault) {
    expectChecksOfAll(valuesM, valuesMa, vectorsM, vectorsMa);
    everywhere([]<class T, As as>() {
        Objects<T, as, Kind::matrices> src(1, 1, 1), vectors(1, 1, 1);
        Objects<T, as, Kind::matrix> one(1, 1, 1), oneVectors(1, 1, 1);
        T scratch[1], values[1];
        // Everything is wrong at first; then one fault after the other is mended.
        const auto check = [&](bool array, const auto& callWith, auto&... operands) {
            ((operands.objStride = operands.rowStride = operands.elemStride = 6, operands.offset = -4), ...);
            // The arguments get better line by line, so each line shows which check goes first:
            // pointers before the size, the size before the count, and all of them before offsets
            // and strides, which are still wrong here.
            EXPECT_EQ(callWith(nullptr, values, 0, 0), vmkmErrNullPointer);
            EXPECT_EQ(callWith(scratch, nullptr, 0, 0), vmkmErrNullPointer);
            EXPECT_EQ(callWith(scratch, values, 0, 0), vmkmErrSizeNotPositive);
            if (array) {
                // The entries for single matrices have no count, and their lambdas below ignore
                // it.
                EXPECT_EQ(callWith(scratch, values, 1, 0), vmkmErrCountNotPositive);
            }
            // Expects `status` before each operand is mended. With two operands, the first call
            // sees both faulty and the second only the last one, so a fault in either must be
            // noticed.
            const auto expectUntilMended = [&](vmkmStatusCode status, const auto& mend) {
                const auto next = [&](auto& operand) {
                    EXPECT_EQ(callWith(scratch, values, 1, 1), status);
                    mend(operand);
                };
                (next(operands), ...);
            };
            // Offsets are expected to be judged only in these layouts. Elsewhere the offset stays
            // at -4, and the final call must succeed regardless.
            if (as == As::perElement || (array && as == As::perObject)) expectUntilMended(vmkmErrBadOffset, [](auto& o) { o.offset = 0; });
            // For a single matrix in the layout `perElement`, the strides stay at 6 and must not
            // matter.
            if (as != As::perElement || array)
                expectUntilMended(vmkmErrBadStride, [](auto& o) { o.objStride = o.rowStride = o.elemStride = 8; });
            EXPECT_EQ(callWith(scratch, values, 1, 1), vmkmOk);
        };
        // The operands after the lambda have to be the very objects it captures by reference;
        // otherwise spoiling and mending them would not reach the call.
        check(
            true, [&](T* s, T* v, int n, int count) { return call(vectorsMa, src, s, vectors, v, n, count); }, src, vectors);
        check(
            true, [&](T* s, T* v, int n, int count) { return call(valuesMa, src, s, v, n, count); }, src);
        check(
            false, [&](T* s, T* v, int n, int) { return call(vectorsM, one, s, oneVectors, v, n); }, one, oneVectors);
        check(
            false, [&](T* s, T* v, int n, int) { return call(valuesM, one, s, v, n); }, one);
    });
}

}  // namespace
