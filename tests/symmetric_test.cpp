// Eigenvalues and eigenvectors of symmetric matrices.
#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "core.h"
#include "objects.h"

namespace {

constexpr auto valuesM = VMKM_SINGLES(vmkmEigenValuesSym_m);
constexpr auto valuesMa = VMKM_ARRAYS(vmkmEigenValuesSym_ma);
constexpr auto vectorsM = VMKM_SINGLES(vmkmEigenValuesVectorsSym_m);
constexpr auto vectorsMa = VMKM_ARRAYS(vmkmEigenValuesVectorsSym_ma);

// Makes every matrix symmetric, of the elements that `element()` gives.
template <class Matrices, class Element> void fill(Matrices& matrices, const Element& element) {
    for (int k = 0; k < matrices.count; ++k)
        for (int i = 0; i < matrices.rows; ++i)
            for (int j = 0; j <= i; ++j) {
                const double x = element(i == j);
                matrices.set(k, i, j, x), matrices.set(k, j, i, x);
            }
    matrices.remember();
}

// The largest element of A V - V diag(values), for elements of the size `scale`, or of V'V - 1.
template <class Source, class Vectors, class T>
double fault(const Source& a, int k, const Vectors& v, int vk, const T* values, double scale) {
    double worst = 0;
    const int n = a.rows;
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) {
            double residual = -double(v(vk, i, j)) * values[j], product = -(i == j);
            for (int l = 0; l < n; ++l) {
                residual += double(a(k, i, l)) * v(vk, l, j);
                product += double(v(vk, l, i)) * v(vk, l, j);
            }
            worst = std::max({worst, std::abs(residual) / scale, std::abs(product)});
        }
    return worst;
}

TEST(EigenSym, SolvesMatricesOfAnyOrder) {
    const double scale = 1024;  // far above the tolerances, which are absolute
    std::minstd_rand random(3);
    const auto element = [&](bool) { return std::uniform_real_distribution<>(-scale, scale)(random); };
    everywhere([&]<class T, As as>() {
        for (int n : {1, 2, 3, 4, 5, 6, 7, 8, 9, 24, 25})
            for (const Gaps& gaps : {Gaps{}, {.elem = 1, .row = 2, .object = 3, .shift = 1}, {.row = 1, .shift = 4}}) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", gap " << gaps.elem);
                const int count = 11;
                const double tolerance = single<T> ? 1e-3 : 1e-15 * n;  // float drops elements of up to some 3e-4
                Objects<T, as, Kind::matrices> src(n, n, count, gaps), vectors(n, n, count, gaps);
                Objects<T, as, Kind::matrix> one(n, n, 1, gaps), oneVectors(n, n, 1, gaps);
                fill(src, element);
                const auto scratch = std::make_unique<T[]>(n * n);
                std::vector<T> values(count * n), alone(count * n), ofOne(n);
                ASSERT_EQ(call(vectorsMa.get<T, as>(), src, scratch.get(), vectors, values.data(), n, count), vmkmOk);
                ASSERT_EQ(call(valuesMa.get<T, as>(), src, scratch.get(), alone.data(), n, count), vmkmOk);
                EXPECT_TRUE(src.untouched());
                EXPECT_TRUE(vectors.gapsUntouched());
                for (int k = 0; k < count; ++k) {
                    const T* const own = &values[k * n];
                    EXPECT_LT(fault(src, k, vectors, k, own, scale), tolerance);
                    const auto first = [&](T x, T y) { return n == 2 ? std::abs(x) > std::abs(y) : x > y; };
                    EXPECT_TRUE(std::is_sorted(own, own + n, first));

                    copyMember(one, src, k);
                    ASSERT_EQ(call(vectorsM.get<T, as>(), one, scratch.get(), oneVectors, ofOne.data(), n), vmkmOk);
                    EXPECT_LT(fault(src, k, oneVectors, 0, ofOne.data(), scale), tolerance);
                    ASSERT_EQ(call(valuesM.get<T, as>(), one, scratch.get(), ofOne.data(), n), vmkmOk);
                    for (int j = 0; j < n; ++j) {
                        EXPECT_NEAR(alone[k * n + j], own[j], scale * tolerance);
                        EXPECT_NEAR(ofOne[j], own[j], scale * tolerance);
                    }
                }
                EXPECT_TRUE(oneVectors.gapsUntouched());
            }
    });
}

// Equal eigenvalues, zeros in unlucky places and elements of very different size, where the iteration meets its special cases.
TEST(EigenSym, SolvesUnluckyMatrices) {
    std::minstd_rand random(5);
    const std::function<double(bool)> kinds[] = {
        [&](bool diagonal) { return int(random() % 3) - 1 + diagonal / 2.0; },  // the half keeps them from being singular
        [&](bool) { return std::ldexp(std::uniform_real_distribution<>(-1, 1)(random), -int(random() % 20)); },
    };
    everywhere([&]<class T, As as>() {
        const double tolerance = 4 * std::sqrt(std::numeric_limits<T>::epsilon());  // what counts as 0 may be as large
        for (int n : {3, 4, 5, 6, 7, 25})
            for (const auto& element : kinds) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", kind " << &element - kinds);
                Objects<T, as, Kind::matrices> src(n, n, 1), vectors(n, n, 1);
                Objects<T, as, Kind::matrix> one(n, n, 1), oneVectors(n, n, 1);
                std::vector<T> scratch(n * n), values(n);
                for (int k = 0; k < (n == 25 ? 20 : 3000); ++k) {
                    fill(src, element), copyMember(one, src, 0);
                    ASSERT_NE(call(vectorsMa.get<T, as>(), src, scratch.data(), vectors, values.data(), n, 1), vmkmErrNoConvergence);
                    ASSERT_LT(fault(src, 0, vectors, 0, values.data(), 1), tolerance) << k;
                    ASSERT_NE(call(vectorsM.get<T, as>(), one, scratch.data(), oneVectors, values.data(), n), vmkmErrNoConvergence);
                    ASSERT_LT(fault(one, 0, oneVectors, 0, values.data(), 1), tolerance) << k;
                }
            }
    });
}

// A block of the first matrix falls apart in a sweep before that of the second has begun.
TEST(EigenSym, LetsNoMatrixEndTheSweepOfAnother) {
    const int n = 5;
    const int matrices[][n * n] = {{1, 0, 2, 0, 0, 0, 1, 1, -1, 1, 2, 1, -1, 1, 0, 0, -1, 1, 1, -1, 0, 1, 0, -1, 3},
                                   {1, 0, -2, -2, 2, 0, 3, 0, -1, 0, -2, 0, 1, 1, 1, -2, -1, 1, -1, -1, 2, 0, 1, -1, 1}};
    everywhere([&]<class T, As as>() {
        Objects<T, as, Kind::matrices> src(n, n, 2), vectors(n, n, 2);
        for (int k : {0, 1})
            for (int e = 0; e < n * n; ++e) src.set(k, e / n, e % n, matrices[k][e]);
        T scratch[n * n], values[2 * n];
        ASSERT_EQ(call(vectorsMa.get<T, as>(), src, scratch, vectors, values, n, 2), vmkmOk);
        for (int k : {0, 1}) EXPECT_LT(fault(src, k, vectors, k, values + k * n, 1), 1e-3);
        ASSERT_EQ(call(valuesMa.get<T, as>(), src, scratch, values, n, 2), vmkmOk);
        EXPECT_NEAR(values[1], 2.489, 1e-3);
    });
}

// What a caller sees of the tolerances and of the order of the eigenvalues.
TEST(EigenSym, GivesWhatItSaysForSimpleMatrices) {
    const double h = 1 / std::sqrt(2.0);
    struct Case {
        int order;
        std::vector<double> matrix, values, vectors;
    };
    const Case regular[] = {
        {1, {0}, {0}, {1}},
        {2, {3, 0, 0, 1}, {3, 1}, {-1, 0, 0, -1}},
        {2, {-1, 0, 0, -3}, {-3, -1}, {0, -1, 1, 0}},
        {2, {1, 0, 0, 1}, {1, 1}, {0, -1, 1, 0}},
        {2, {0, 1, 1, 0}, {1, -1}, {h, -h, h, h}},
        {3, {1, 0, 0, 0, 3, 0, 0, 0, 2}, {3, 2, 1}, {0, 0, 1, 1, 0, 0, 0, 1, 0}},
        {3, {2, 0, 0, 0, 2, 0, 0, 0, 2}, {2, 2, 2}, {1, 0, 0, 0, 1, 0, 0, 0, 1}},
    };
    const Case singular = {3, {0, 0, 0, 0, 1, 0, 0, 0, 2}, {0, 1, 2}, {1, 0, 0, 0, 1, 0, 0, 0, 1}};
    const Case singularSorted = {3, singular.matrix, {2, 1, 0}, {0, 0, 1, 0, 1, 0, 1, 0, 0}};
    const Case singularPair = {2, {1, 1, 1, 1}, {9, 9}, {9, 9, 9, 9}};
    everywhere([&]<class T, As as>() {
        for (int gap : {0, 1}) {
            const auto check = [&](const Case& c, bool array, vmkmStatusCode expected) {
                const int n = c.order;
                T scratch[9], values[3] = {9, 9, 9}, alone[3] = {9, 9, 9};
                const auto run = [&](auto src, auto vectors, const auto& withVectors, const auto& withoutVectors, auto... count) {
                    for (int e = 0; e < n * n; ++e) src.set(0, e / n, e % n, c.matrix[e]), vectors.set(0, e / n, e % n, 9);
                    EXPECT_EQ(call(withVectors, src, scratch, vectors, values, n, count...), expected);
                    EXPECT_EQ(call(withoutVectors, src, scratch, alone, n, count...), expected);
                    for (int e = 0; e < n * n; ++e) {
                        EXPECT_EQ(vectors(0, e / n, e % n), T(c.vectors[e])) << e;
                        EXPECT_EQ(std::signbit(vectors(0, e / n, e % n)), c.vectors[e] < 0) << e;
                    }
                };
                const Gaps gaps = {.elem = gap};
                using Single = Objects<T, as, Kind::matrix>;
                using Array = Objects<T, as, Kind::matrices>;
                if (array) run(Array(n, n, 1, gaps), Array(n, n, 1, gaps), vectorsMa.get<T, as>(), valuesMa.get<T, as>(), 1);
                else run(Single(n, n, 1, gaps), Single(n, n, 1, gaps), vectorsM.get<T, as>(), valuesM.get<T, as>());
                for (int j = 0; j < n; ++j) EXPECT_EQ(values[j], T(c.values[j])) << j;
                if (expected) std::sort(values, values + n), std::sort(alone, alone + n);
                for (int j = 0; j < n; ++j) EXPECT_EQ(alone[j], values[j]) << j;
            };
            for (const Case& c : regular)
                for (bool array : {false, true}) check(c, array, vmkmOk);
            for (bool array : {false, true}) check(singularPair, array, vmkmErrSingularMatrix);
            const bool unsorted = single<T> && as != As::perElement && gap;
            check(unsorted ? singular : singularSorted, false, vmkmErrSingularMatrix);
            check(singular, true, vmkmErrSingularMatrix);
        }
    });
}

TEST(EigenSym, StopsAtTheFirstMemberThatFails) {
    std::minstd_rand random(7);
    const auto element = [&](bool diagonal) { return std::uniform_real_distribution<>(1, 2)(random) + 4 * diagonal; };
    everywhere([&]<class T, As as>() {
        for (int n : {2, 3, 6, 25})
            for (int bad = 0; bad < 10; ++bad)
                for (bool endless : {false, true}) {
                    if (endless && n == 2) continue;
                    const int count = 10;
                    Objects<T, as, Kind::matrices> src(n, n, count), vectors(n, n, count);
                    fill(src, element);
                    for (int k : {bad, count - 1})
                        for (int e = 0; e < n * n; ++e) src.set(k, e / n, e % n, endless ? NAN : 0);
                    const vmkmStatusCode expected = endless ? vmkmErrNoConvergence : vmkmErrSingularMatrix;
                    std::vector<T> scratch(n * n), values(n * count, 99), alone = values;
                    EXPECT_EQ(call(vectorsMa.get<T, as>(), src, scratch.data(), vectors, values.data(), n, count), expected);
                    EXPECT_EQ(call(valuesMa.get<T, as>(), src, scratch.data(), alone.data(), n, count), expected);
                    for (int k = 0; k < bad; ++k) {
                        EXPECT_LT(fault(src, k, vectors, k, &values[k * n], 1), 1e-4) << k;
                        EXPECT_NEAR(alone[k * n], values[k * n], 1e-3);
                    }
                    const Objects<T, as, Kind::matrices> fresh(n, n, count);
                    for (int k = bad + 1; k < count; ++k) {
                        EXPECT_EQ(values[k * n], 99);
                        EXPECT_EQ(alone[k * n], 99);
                        EXPECT_EQ(vectors(k, 0, 0), fresh(k, 0, 0));
                    }
                }
    });
}

TEST(EigenSym, GivesTheSameBitsInAnyCompanyAndOnAnyThread) {
    std::minstd_rand random(9);
    int calls = 0;
    const auto element = [&](bool diagonal) {  // from diagonal to dense, so that neighbours take different ways
        return diagonal || random() % 5 < unsigned(++calls / 50 % 6) ? 8 * std::uniform_real_distribution<>(-1, 1)(random) : 0;
    };
    everywhere([&]<class T, As as>() {
        const int n = 4, count = 4001;
        Objects<T, as, Kind::matrices> src(n, n, count), vectors(n, n, count), one(n, n, 1), oneVectors(n, n, 1);
        fill(src, element);
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < n; ++i) src.set(k, i, i, src(k, i, i) + 40);
        std::vector<T> scratch(n * n), values(n * count), alone(n * count), expected(2 * n);
        const auto solve = [&] {
            EXPECT_EQ(call(vectorsMa.get<T, as>(), src, scratch.data(), vectors, values.data(), n, count), vmkmOk);
            EXPECT_EQ(call(valuesMa.get<T, as>(), src, scratch.data(), alone.data(), n, count), vmkmOk);
        };
        for (bool threads : {false, true}) {
            if (threads) onSeveralThreads(solve);
            else solve();
            for (int k = 0; k < count; ++k) {
                copyMember(one, src, k);
                call(vectorsMa.get<T, as>(), one, scratch.data(), oneVectors, &expected[0], n, 1);
                call(valuesMa.get<T, as>(), one, scratch.data(), &expected[n], n, 1);
                ASSERT_FALSE(std::memcmp(&values[k * n], &expected[0], n * sizeof(T))) << k;
                ASSERT_FALSE(std::memcmp(&alone[k * n], &expected[n], n * sizeof(T))) << k;
                for (int e = 0; e < n * n; ++e) {
                    const T in = vectors(k, e / n, e % n), by = oneVectors(0, e / n, e % n);
                    ASSERT_FALSE(std::memcmp(&in, &by, sizeof(T))) << k;
                }
            }
        }
    });
}

TEST(EigenSym, StaysOnItsThreadUpToItsLimit) {
    everywhere([]<class T, As as>() {
        const auto asked = [](bool withVectors, int n, int count) {
            Objects<T, as, Kind::matrices> src(n, n, count), vectors(n, n, count);
            std::vector<T> scratch(n * n), values(n * count);
            const Core core({});
            if (withVectors) call(vectorsMa.get<T, as>(), src, scratch.data(), vectors, values.data(), n, count);
            else call(valuesMa.get<T, as>(), src, scratch.data(), values.data(), n, count);
            return core.threadsAsked;
        };
        EXPECT_EQ(asked(false, 4, 50), 0);
        EXPECT_EQ(asked(false, 4, 51), 1);
        EXPECT_EQ(asked(true, 2, 70), 0);
        EXPECT_EQ(asked(true, 2, 71), 1);
    });
}

TEST(EigenSym, ReportsTheFirstFault) {
    everywhere([]<class T, As as>() {
        Objects<T, as, Kind::matrices> src(1, 1, 1), vectors(1, 1, 1);
        Objects<T, as, Kind::matrix> one(1, 1, 1), oneVectors(1, 1, 1);
        T scratch[1], values[1];
        // Everything is wrong at first; then one fault after the other is mended.
        const auto check = [&](bool array, const auto& callWith, auto&... operands) {
            ((operands.objStride = operands.rowStride = operands.elemStride = 6, operands.offset = -4), ...);
            EXPECT_EQ(callWith(nullptr, values, 0, 0), vmkmErrNullPointer);
            EXPECT_EQ(callWith(scratch, nullptr, 0, 0), vmkmErrNullPointer);
            EXPECT_EQ(callWith(scratch, values, 0, 0), vmkmErrSizeNotPositive);
            if (array) {
                EXPECT_EQ(callWith(scratch, values, 1, 0), vmkmErrCountNotPositive);
            }
            const auto expectUntilMended = [&](vmkmStatusCode status, const auto& mend) {
                const auto next = [&](auto& operand) {
                    EXPECT_EQ(callWith(scratch, values, 1, 1), status);
                    mend(operand);
                };
                (next(operands), ...);
            };
            if (as == As::perElement || (array && as == As::perObject)) expectUntilMended(vmkmErrBadOffset, [](auto& o) { o.offset = 0; });
            if (as != As::perElement || array)
                expectUntilMended(vmkmErrBadStride, [](auto& o) { o.objStride = o.rowStride = o.elemStride = 8; });
            EXPECT_EQ(callWith(scratch, values, 1, 1), vmkmOk);
        };
        check(
            true, [&](T* s, T* v, int n, int count) { return call(vectorsMa.get<T, as>(), src, s, vectors, v, n, count); }, src, vectors);
        check(
            true, [&](T* s, T* v, int n, int count) { return call(valuesMa.get<T, as>(), src, s, v, n, count); }, src);
        check(
            false, [&](T* s, T* v, int n, int) { return call(vectorsM.get<T, as>(), one, s, oneVectors, v, n); }, one, oneVectors);
        check(
            false, [&](T* s, T* v, int n, int) { return call(valuesM.get<T, as>(), one, s, v, n); }, one);
    });
}

}  // namespace
