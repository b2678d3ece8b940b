// Determinants and inverses.
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "core.h"
#include "objects.h"

namespace {

constexpr auto detM = VMKM_SINGLES(vmkmDet_m);
constexpr auto detMa = VMKM_ARRAYS(vmkmDet_ma);
constexpr auto invertM = VMKM_SINGLES(vmkmInvert_m);
constexpr auto invertMa = VMKM_ARRAYS(vmkmInvert_ma);

template <class T> constexpr T least = std::numeric_limits<T>::min();
template <class T> constexpr T tolerance(int order) { return 2 * order * order * order * least<T>; }

// As much as the functions may use, off any alignment.
template <class T> struct Scratch {
    std::unique_ptr<char[]> memory;
    explicit Scratch(int order) : memory(new char[1 + order * order * sizeof(T) + 4 * order]) {}
    operator T*() const { return reinterpret_cast<T*>(memory.get() + 1); }
};

template <class Objects, class Value> void fill(Objects& matrices, const Value& value) {
    for (int k = 0; k < matrices.count; ++k)
        for (int i = 0; i < matrices.rows; ++i)
            for (int j = 0; j < matrices.columns; ++j) matrices.set(k, i, j, value(k, i, j));
}

template <class Objects> long double determinant(const Objects& a, int k) {
    const int n = a.rows;
    std::vector<std::vector<long double>> m(n, std::vector<long double>(n));
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) m[i][j] = a(k, i, j);
    long double product = 1;
    for (int c = 0; c < n; ++c) {
        int pivot = c;
        for (int i = c; i < n; ++i)
            if (std::abs(m[i][c]) > std::abs(m[pivot][c])) pivot = i;
        if (pivot != c) std::swap(m[c], m[pivot]), product = -product;
        product *= m[c][c];
        for (int i = c + 1; i < n; ++i)
            for (int j = n - 1; j >= c; --j) m[i][j] -= m[i][c] / m[c][c] * m[c][j];
    }
    return product;
}

const Gaps layouts[] = {{}, {.row = 2, .object = 1, .shift = 1}, {.elem = 1, .object = 1}};
constexpr int count = 7;  // not a multiple of any group

TEST(Determinant, OfAllOrders) {
    everywhere([]<class T, As as>() {
        for (int n = 1; n <= 9; ++n)
            for (const Gaps& gaps : layouts) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", gaps " << gaps.elem << gaps.row);
                Objects<T, as, Kind::matrices> src(n, n, count, gaps);
                Objects<T, as, Kind::matrix> one(n, n, 1, gaps);
                std::vector<T> dst(count + 1, 99);
                ASSERT_EQ(call(detMa.get<T, as>(), src, n, (T*)Scratch<T>(n), dst.data(), count), vmkmOk);
                for (int k = 0; k < count; ++k) {
                    const long double expected = determinant(src, k), size = std::pow(2.0L, n) + std::abs(expected);
                    EXPECT_NEAR(dst[k], expected, size * n * n * std::numeric_limits<T>::epsilon());
                    copyMember(one, src, k);
                    T alone;
                    ASSERT_EQ(call(detM.get<T, as>(), one, n, (T*)Scratch<T>(n), &alone), vmkmOk);
                    EXPECT_EQ(alone, dst[k]);
                }
                EXPECT_EQ(dst[count], 99);
            }
    });
}

// The largest element of a x - 1, next to what its terms add up to.
template <class A, class X> double residual(const A& a, int k, const X& x, int l) {
    double worst = 0;
    for (int i = 0; i < a.rows; ++i)
        for (int j = 0; j < a.rows; ++j) {
            long double sum = -(i == j), size = 1;
            for (int m = 0; m < a.rows; ++m) {
                const long double term = static_cast<long double>(a(k, i, m)) * x(l, m, j);
                sum += term, size += std::abs(term);
            }
            worst = std::max(worst, static_cast<double>(std::abs(sum) / size));
        }
    return worst;
}

// Each row and column has a large element, which wanders from member to member.
template <class Objects> void makeRegular(Objects& a) {
    fill(a, [&](int k, int i, int j) { return a(k, i, j) + (((k % 2 ? i : a.rows - 1 - i) + k) % a.rows == j ? 9 : 0); });
}

TEST(Inverse, OfAllOrders) {
    everywhere([]<class T, As as>() {
        for (int n = 1; n <= 9; ++n)
            for (const Gaps& gaps : layouts) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", gaps " << gaps.elem << gaps.row);
                const double accuracy = 10 * n * std::numeric_limits<T>::epsilon();
                Objects<T, as, Kind::matrices> src(n, n, count, gaps), dst(n, n, count, gaps);
                Objects<T, as, Kind::matrix> one(n, n, 1, gaps), inverse(n, n, 1, gaps);
                makeRegular(src);
                const Scratch<T> scratch(n);
                ASSERT_EQ(call(invertMa.get<T, as>(), src, (T*)scratch, dst, n, count), vmkmOk);
                EXPECT_TRUE(dst.gapsUntouched());
                for (int k = 0; k < count; ++k) {
                    EXPECT_LT(residual(src, k, dst, k), accuracy) << k;
                    copyMember(one, src, k);
                    ASSERT_EQ(call(invertM.get<T, as>(), one, (T*)scratch, inverse, n), vmkmOk);
                    EXPECT_TRUE(inverse.gapsUntouched());
                    EXPECT_LT(residual(one, 0, inverse, 0), accuracy) << k;
                }
                if (n > 6) continue;
                ASSERT_EQ(call(invertMa.get<T, as>(), src, (T*)scratch, src, n, count), vmkmOk);
                for (int k = 0; k < count; ++k)
                    for (int e = 0; e < n * n; ++e) EXPECT_EQ(src(k, e / n, e % n), dst(k, e / n, e % n));
            }
    });
}

// ---- The orders of additions

using Set = std::vector<int>;  // rows or columns
Set without(Set set, int member) {
    set.erase(std::find(set.begin(), set.end(), member));
    return set;
}

// The order in which an expansion adds its terms: places in the minor, or a name for an order that depends on the rows.
Set inOrder(std::string order, const Set& rows, int n) {
    const int k = rows.size(), missing = n * (n - 1) / 2 - std::accumulate(rows.begin(), rows.end(), 0);  // if it is only one
    const bool last = rows.back() == n - 1;
    if (order == "up") order = std::string("012345").substr(0, k);
    if (order == "down") order = std::string("543210").substr(6 - k);
    if (order == "last first")
        order = last ? std::to_string(k - 1) + std::string("01234").substr(0, k - 1) : std::string("01234").substr(0, k);
    if (order == "first four") order = last ? "2103" : "2310";
    if (order == "apart three") order = rows[0] ? "012" : "210";
    static const Set middle[] = {{5, 4, 3, 1, 2}, {5, 4, 3, 2, 0}, {5, 3, 4, 1, 0}, {5, 4, 2, 1, 0}, {5, 3, 2, 1, 0}, {4, 3, 2, 1, 0}};
    static const Set first[] = {{3, 4, 1, 2, 5}, {3, 4, 2, 0, 5}, {3, 4, 1, 0, 5}, {2, 4, 1, 0, 5}, {2, 3, 1, 0, 5}, {4, 3, 2, 1, 0}};
    if (order == "middle five") return middle[missing];
    if (order == "first five") return first[missing];
    Set result;
    for (char place : order) result.push_back(rows[place - '0']);
    return result;
}

struct Step {  // minors on these columns are expanded along one of them
    Set columns;
    int along;
    const char* order;
};

// Minors of a matrix of order n with the elements at(i, j).
template <class T, class At> struct Minors {
    int n;
    std::vector<Step> steps;
    At at;

    T on(const Set& rows, const Set& columns) const {
        if (rows.size() == 2) return at(rows[0], columns[0]) * at(rows[1], columns[1]) - at(rows[0], columns[1]) * at(rows[1], columns[0]);
        const auto step = std::find_if(steps.begin(), steps.end(), [&](const Step& s) { return s.columns == columns; });
        const auto place = [](const Set& set, int member) { return std::find(set.begin(), set.end(), member) - set.begin(); };
        T sum = 0;
        for (int r : inOrder(step->order, rows, n)) {
            const T term = at(r, step->along) * on(without(rows, r), without(columns, step->along));
            sum = (place(rows, r) + place(columns, step->along)) % 2 ? sum - term : sum + term;
        }
        return sum;
    }
};
const Set all = {0, 1, 2, 3, 4, 5};
Set firstOf(int n) { return {all.begin(), all.begin() + n}; }

TEST(Determinant, AddsInItsOrder) {
    everywhere([]<class T, As as>() {
        for (int n = 3; n <= 6; ++n)
            for (const Gaps& gaps : layouts) {
                const bool apart = gaps.elem && as != As::perElement;
                const char* const three = n > 4 ? "last first" : apart ? "apart three" : "up";
                std::vector<Step> steps = {{firstOf(3), 2, three}, {firstOf(4), 3, "last first"}, {firstOf(5), 4, "last first"}};
                steps.resize(n - 3);
                steps.push_back({firstOf(n), n - 1, std::array{"down", "up", "03124", "041235"}[n - 3]});
                Objects<T, as, Kind::matrices> src(n, n, count, gaps);
                std::vector<T> dst(count);
                call(detMa.get<T, as>(), src, n, (T*)Scratch<T>(n), dst.data(), count);
                for (int k = 0; k < count; ++k) {
                    const auto transposed = [&](int i, int j) { return src(k, j, i); };
                    EXPECT_EQ(dst[k], (Minors<T, decltype(transposed)>{n, steps, transposed}.on(firstOf(n), firstOf(n)))) << n << apart;
                }
            }
    });
}

struct Orders {  // of minors by their number of rows, on the last columns, on the first ones, and on others
    const char *last3, *last4, *last5, *last6, *middle4, *first4, *middle5, *first5;
};
const Orders adjacent64f = {"down", "0321", "down", "down", "0321", "0321", "down", "down"};
const Orders singleApart = {"up", "up", "up", "up", "0321", "0321", "middle five", "middle five"};
const Orders arrayApart = {"last first", "last first", "last first", "last first", "2310", "first four", "middle five", "first five"};

std::vector<Step> stepsOfInverse(int n, const Orders& o) {
    if (n == 4)
        return {{{1, 2, 3}, 1, o.last3}, {{0, 2, 3}, 0, o.last3}, {{0, 1, 3}, 3, "down"}, {{0, 1, 2}, 2, "down"}, {firstOf(4), 0, o.last4}};
    if (n == 5)
        return {{{2, 3, 4}, 2, o.last3},     {{1, 3, 4}, 1, o.last3},     {{0, 1, 2}, 2, "down"},
                {{1, 2, 3, 4}, 1, o.last4},  {{0, 2, 3, 4}, 0, o.last4},  {{0, 1, 3, 4}, 0, o.middle4},
                {{0, 1, 2, 4}, 4, o.first4}, {{0, 1, 2, 3}, 3, o.first4}, {firstOf(5), 0, o.last5}};
    return {{{3, 4, 5}, 3, o.last3},         {{0, 1, 2}, 2, "down"},         {{2, 3, 4, 5}, 2, o.last4},
            {{1, 3, 4, 5}, 1, o.last4},      {{0, 1, 2, 4}, 4, o.first4},    {{0, 1, 2, 3}, 3, o.first4},
            {{1, 2, 3, 4, 5}, 1, o.last5},   {{0, 2, 3, 4, 5}, 0, o.last5},  {{0, 1, 3, 4, 5}, 0, o.middle5},
            {{0, 1, 2, 4, 5}, 5, o.middle5}, {{0, 1, 2, 3, 5}, 5, o.first5}, {{0, 1, 2, 3, 4}, 4, o.first5},
            {firstOf(6), 0, o.last6}};
}

template <class T, class A, class X> void expectInverse(const std::vector<Step>& steps, const A& a, int k, const X& x) {
    const int n = a.rows;
    const auto at = [&](int i, int j) { return a(k, i, j); };
    const Minors<T, decltype(at)> minors{n, steps, at};
    const T reciprocal = 1 / minors.on(firstOf(n), firstOf(n));
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) {
            const T minor = minors.on(without(firstOf(n), j), without(firstOf(n), i));
            EXPECT_EQ(x(k, i, j), ((i + j) % 2 ? -minor : minor) * reciprocal) << "order " << n << ", element " << i << j;
        }
}

TEST(Inverse, AddsInItsOrder) {
    everywhere([]<class T, As as>() {
        for (int n = 3; n <= 6; ++n)
            for (const Gaps& gaps : layouts) {
                const bool adjacent = !gaps.elem && as != As::perElement;
                if (adjacent && n > 3 && (n == 4 || single<T>)) continue;  // see the next test
                const auto steps = [&](bool array) -> std::vector<Step> {
                    if (n > 3) return stepsOfInverse(n, adjacent ? adjacent64f : array ? arrayApart : singleApart);
                    if (!adjacent || (single<T> && array && as == As::standard)) return {{firstOf(3), 0, "up"}};
                    return {{firstOf(3), 0, single<T> ? "120" : "021"}};
                };
                Objects<T, as, Kind::matrices> src(n, n, count, gaps), dst(n, n, count, gaps);
                Objects<T, as, Kind::matrix> one(n, n, 1, gaps), inverse(n, n, 1, gaps);
                call(invertMa.get<T, as>(), src, (T*)Scratch<T>(n), dst, n, count);
                for (int k = 0; k < count; ++k) {
                    expectInverse<T>(steps(true), src, k, dst);
                    copyMember(one, src, k);
                    call(invertM.get<T, as>(), one, (T*)Scratch<T>(n), inverse, n);
                    expectInverse<T>(steps(false), one, 0, inverse);
                }
            }
    });
}

// The other orders of additions are too many to write them twice: what came out when each operation had been checked.
TEST(Inverse, GivesTheSameBitsEverywhere) {
    const auto expectSum = []<class T>(int n, auto expected) {
        Objects<T, As::standard, Kind::matrices> src(n, n, 1000), dst(n, n, 1000);
        ASSERT_EQ(call(invertMa.get<T, As::standard>(), src, (T*)Scratch<T>(n), dst, n, 1000), vmkmOk);
        decltype(expected) sum = 0;
        for (int k = 0; k < 1000; ++k)
            for (int e = 0; e < n * n; ++e) sum = sum * 31 + std::bit_cast<decltype(sum)>(dst(k, e / n, e % n));
        EXPECT_EQ(sum, expected) << n;
    };
    expectSum.operator()<float>(4, 986515907u);
    expectSum.operator()<float>(5, 1283698946u);
    expectSum.operator()<float>(6, 1898038581u);
    expectSum.operator()<double>(4, uint64_t{13449445747289556668u});
}

// ---- Singular matrices

template <class T, As as> void makeDiagonal(Objects<T, as, Kind::matrices>& a, std::initializer_list<T> last) {
    const int first = a.rows - static_cast<int>(last.size());
    fill(a, [&](int, int i, int j) { return i != j ? T{0} : i < first ? T{1} : last.begin()[i - first]; });
}

TEST(Determinant, OfSingularMatricesIsZero) {
    everywhere([]<class T, As as>() {
        for (int n : {1, 2, 7}) {  // smaller ones than the tolerance count as 0
            Objects<T, as, Kind::matrices> src(n, n, 1);
            const auto determinant = [&](T last) {
                makeDiagonal(src, {last});
                T dst;
                call(detMa.get<T, as>(), src, n, (T*)Scratch<T>(n), &dst, 1);
                return dst;
            };
            EXPECT_EQ(determinant(1), 1);
            EXPECT_EQ(determinant(tolerance<T>(n)), 0);
            EXPECT_EQ(determinant(-2 * tolerance<T>(n)), -2 * tolerance<T>(n));
            EXPECT_EQ(determinant(std::numeric_limits<T>::quiet_NaN()), 0);
        }
    });
}

TEST(Inverse, ExistsAboveTheTolerance) {
    everywhere([]<class T, As as>() {
        for (int n = 1; n <= 7; ++n)
            for (const Gaps& gaps : layouts) {
                Objects<T, as, Kind::matrices> src(n, n, 1, gaps), dst(n, n, 1, gaps);
                const auto status = [&](T last) {
                    makeDiagonal(src, {last});
                    return call(invertMa.get<T, as>(), src, (T*)Scratch<T>(n), dst, n, 1);
                };
                const bool adjacent = !gaps.elem && as != As::perElement;
                const T limit = tolerance<T>(n) * (adjacent && !single<T> && (n == 3 || n == 4) ? 2 : 1);
                const bool itself = n >= 3 && n <= 6;
                EXPECT_EQ(status(limit), itself ? vmkmOk : vmkmErrSingularMatrix) << n;
                EXPECT_EQ(status(-limit / 2), vmkmErrSingularMatrix) << n;
                EXPECT_EQ(status(-limit * 2), vmkmOk) << n;
                EXPECT_EQ(dst(0, n - 1, n - 1), -1 / (limit * 2));
            }
    });
}

// Order 2 and those above 6: a minor that is nearly 0 counts as the tolerance.
TEST(Inverse, OfOtherOrders) {
    everywhere([]<class T, As as>() {
        Objects<T, as, Kind::matrices> src(2, 2, 1), dst(2, 2, 1);
        const auto status = [&](T first, T last) {
            makeDiagonal(src, {first, last});
            return call(invertMa.get<T, as>(), src, (T*)Scratch<T>(2), dst, 2, 1);
        };
        EXPECT_EQ(status(1, 1), vmkmOk);
        EXPECT_EQ(dst(0, 0, 1), -tolerance<T>(2));
        // Singular by the determinant or, of pointers per element, by the last pivot.
        const T big = 1 / std::sqrt(least<T>), small = least<T>;
        EXPECT_EQ(status(big, small), as == As::perElement ? vmkmErrSingularMatrix : vmkmOk);
        EXPECT_EQ(status(1 / big, 1 / big), as == As::perElement ? vmkmOk : vmkmErrSingularMatrix);
    });
}

TEST(Inverse, StopsAtTheFirstSingularMatrix) {
    everywhere([]<class T, As as>() {
        for (int n = 1; n <= 7; ++n)
            for (const Gaps& gaps : layouts)
                for (int bad = 0; bad < count; ++bad) {
                    SCOPED_TRACE(testing::Message() << "order " << n << ", member " << bad);
                    Objects<T, as, Kind::matrices> src(n, n, count, gaps), dst(n, n, count, gaps), old(n, n, count, gaps), all(n, n, count);
                    makeRegular(src);
                    call(invertMa.get<T, as>(), src, (T*)Scratch<T>(n), all, n, count);
                    for (int k : {bad, count - 1})
                        for (int j = 0; j < n; ++j) src.set(k, n / 2, j, 0);
                    ASSERT_EQ(call(invertMa.get<T, as>(), src, (T*)Scratch<T>(n), dst, n, count), vmkmErrSingularMatrix);
                    for (int k = 0; k < count; ++k)
                        for (int e = 0; e < n * n; ++e)
                            EXPECT_NEAR(dst(k, e / n, e % n), (k < bad ? all : old)(k, e / n, e % n), k < bad ? 1e-5 : 0);
                    EXPECT_TRUE(dst.gapsUntouched());
                }
    });
}

// ---- Threads and arguments

TEST(Inverse, GivesTheSameOnAnyNumberOfThreads) {
    everywhere([]<class T, As as>() {
        for (int n : {2, 3}) {
            const int count = 100003, bad = 70001;
            Objects<T, as, Kind::matrices> src(n, n, count), dst(n, n, count);
            makeRegular(src);
            for (int k : {bad, count - 1})
                for (int j = 0; j < n; ++j) src.set(k, 1, j, 0);
            const Scratch<T> scratch(n);
            std::vector<T> determinants(count);
            const auto run = [&] {
                EXPECT_EQ(call(detMa.get<T, as>(), src, n, (T*)scratch, determinants.data(), count), vmkmOk);
                EXPECT_EQ(call(invertMa.get<T, as>(), src, (T*)scratch, dst, n, count), vmkmErrSingularMatrix);
            };
            const auto results = [&] {
                std::vector<T> all = std::exchange(determinants, std::vector<T>(count));
                for (int k = 0; k < bad; ++k)
                    for (int e = 0; e < n * n; ++e) all.push_back(dst(k, e / n, e % n)), dst.set(k, e / n, e % n, 0);
                return all;
            };
            run();
            const std::vector<T> alone = results();
            onSeveralThreads(run);
            EXPECT_EQ(results(), alone);
        }
    });
}

TEST(Inverse, StaysOnItsThreadUpToItsLimit) {
    everywhere([]<class T, As as>() {
        for (int gap : {0, 1}) {
            const int limit = single<T> && as == As::standard && !gap ? 3600 : 2500, count = std::max(14400 / 4, limit / 8) + 1;
            Objects<T, as, Kind::matrices> src(4, 4, count, {.elem = gap});
            makeRegular(src);
            std::vector<T> determinants(count);
            const auto asked = [&](int objects, bool inverse) {
                Core core({});
                const Scratch<T> scratch(4);
                if (inverse) call(invertMa.get<T, as>(), src, (T*)scratch, src, 4, objects);
                else call(detMa.get<T, as>(), src, 4, (T*)scratch, determinants.data(), objects);
                return core.threadsAsked;
            };
            EXPECT_EQ(asked(14400 / 4, false), 0);
            EXPECT_EQ(asked(14400 / 4 + 1, false), 1);
            EXPECT_EQ(asked(limit / 8, true), 0);
            EXPECT_EQ(asked(limit / 8 + 1, true), 1);
        }
    });
}

// With everything wrong at first, then one fault after the other mended.
TEST(Inverse, ReportsTheFirstFault) {
    everywhere([]<class T, As as>() {
        const auto expectInOrder = [](auto& src, bool array, bool strides, bool offsets, const auto& callWith) {
            T scratch[2] = {};
            src.set(0, 0, 0, 1);
            src.objStride = src.rowStride = src.elemStride = 2, src.offset = -8;
            EXPECT_EQ(callWith(nullptr, 0, 0), vmkmErrNullPointer);
            if (array) {
                EXPECT_EQ(callWith(scratch, 0, 0), vmkmErrCountNotPositive);
            }
            EXPECT_EQ(callWith(scratch, 0, 1), vmkmErrSizeNotPositive);
            if (strides) {
                EXPECT_EQ(callWith(scratch, 1, 1), vmkmErrBadStride);
            }
            src.objStride = src.rowStride = src.elemStride = 8;
            if (offsets) {
                EXPECT_EQ(callWith(scratch, 1, 1), vmkmErrBadOffset);
            }
            src.offset = 0;
            EXPECT_EQ(callWith(scratch, 1, 1), vmkmOk);
        };
        Objects<T, as, Kind::matrices> many(1, 1, 1);
        Objects<T, as, Kind::matrix> one(1, 1, 1);
        const auto ofMany = [&](const auto& callWith) { expectInOrder(many, true, true, as != As::standard, callWith); };
        const auto ofOne = [&](const auto& callWith) { expectInOrder(one, false, as != As::perElement, as == As::perElement, callWith); };
        T dst[1];
        ofMany([&](T* scratch, int n, int count) { return call(detMa.get<T, as>(), many, n, scratch, dst, count); });
        ofMany([&](T* scratch, int n, int count) { return call(invertMa.get<T, as>(), many, scratch, many, n, count); });
        ofOne([&](T* scratch, int n, int) { return call(detM.get<T, as>(), one, n, scratch, dst); });
        ofOne([&](T* scratch, int n, int) { return call(invertM.get<T, as>(), one, scratch, one, n); });
    });
}

}  // namespace
