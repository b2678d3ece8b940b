// Determinants and inverses.
#include <algorithm>
#include <array>
#include <bit>
#include <cfenv>
#include <cmath>
#include <limits>
#include <memory>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "faults.h"
#include "mode.h"
#include "objects.h"

namespace {

constexpr auto detM = VMKM_SINGLES(vmkmDet_m);
constexpr auto detMa = VMKM_ARRAYS(vmkmDet_ma);
constexpr auto invertM = VMKM_SINGLES(vmkmInvert_m);
constexpr auto invertMa = VMKM_ARRAYS(vmkmInvert_ma);

// As much as the functions may use.
template <class T> Scratch<T> scratchFor(int order) { return Scratch<T>(order * order * sizeof(T) + order * sizeof(int32_t)); }

// Each row and column has a large element, which wanders from member to member.
template <class Objects> void makeRegular(Objects& a) {
    // Adds 9 to one element of each row and keeps what the others already hold. Odd members step
    // down the rows, even ones up: in order 3, member 0 has the 9 at columns 2, 1, 0 of rows 0, 1,
    // 2, and member 1 at columns 1, 2, 0. So pivots must be searched for in different places
    // within one array.
    fill(a, [&](int k, int i, int j) {
        const int place = k % 2 ? i : a.rows - 1 - i;
        return a(k, i, j) + ((place + k) % a.rows == j ? 9 : 0);
    });
}

// The reference that results are compared with: Gaussian elimination with row exchanges on a copy
// in long double, so the object itself stays as it is.
template <class Objects> long double determinant(const Objects& a, int k) {
    const int n = a.rows;
    std::vector<std::vector<long double>> m(n, std::vector<long double>(n));
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) m[i][j] = a(k, i, j);
    long double product = 1;
    for (int c = 0; c < n; ++c) {
        int pivot = c;
        // Takes the largest element left in the column as pivot, which keeps the factors at
        // magnitude 1 or less.
        for (int i = c; i < n; ++i)
            if (std::abs(m[i][c]) > std::abs(m[pivot][c])) pivot = i;
        std::swap(m[c], m[pivot]);
        // The pivot is the largest of its column, so a zero here means that the whole rest of the
        // column is zero, and the division below would fail.
        if (m[c][c] == 0) return 0;
        // Each exchange of two rows turns the sign of the determinant. If the pivot is in place
        // already, the swap above did nothing and the sign stays.
        product *= pivot == c ? m[c][c] : -m[c][c];
        // The inner loop runs from the last column down to c because m[i][c] is part of the factor
        // for the whole row: it may become zero only after the other columns have used it.
        for (int i = c + 1; i < n; ++i)
            for (int j = n - 1; j >= c; --j) m[i][j] -= m[i][c] / m[c][c] * m[c][j];
    }
    return product;
}

constexpr int orders[] = {1, 2, 3, 4, 5, 6, 7, 8, 13, 33};  // each way to compute them
// The third layout is the only one with a gap between elements. The tests of the order of
// additions expect another order for it, so a new layout here must fit their conditions too.
const Gaps layouts[] = {{}, {.row = 2, .object = 1, .shift = 1}, {.elem = 1, .object = 1}};
constexpr int count = 7;  // not a multiple of any group

// Computes all determinants in one call and compares them with the long double reference, then
// computes each matrix alone, which must give the very same bits as it did within the array.
TEST(Determinant, OfAllOrders) {
    everywhere([]<class T, As as>() {
        for (int n : orders)
            for (const Gaps& gaps : layouts) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", " << gaps);
                Objects<T, as, Kind::matrices> src(n, n, count, gaps);
                Objects<T, as, Kind::matrix> one(n, n, 1, gaps);
                // One element more than there are matrices: the 99 at the end shows whether the
                // function writes past its last result.
                std::vector<T> dst(count + 1, 99);
                makeRegular(src);
                ASSERT_EQ(call(detMa, src, n, scratchFor<T>(n), dst.data(), count), vmkmOk);
                for (int k = 0; k < count; ++k) {
                    // The quotient makes this a relative error, of at most 9 epsilons in order 3,
                    // for example. It needs a determinant other than zero, which is why the
                    // matrices are made regular first.
                    EXPECT_NEAR(dst[k] / determinant(src, k), 1, n * n * epsilon<T>);
                    copyMember(one, src, k);
                    T alone;
                    ASSERT_EQ(call(detM, one, n, scratchFor<T>(n), &alone), vmkmOk);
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
            // The sum starts at -1 on the diagonal and at 0 elsewhere, so exact factors leave 0.
            // The size starts at 1 and only grows, so the division below never has a zero divisor.
            long double sum = -(i == j), size = 1;
            for (int m = 0; m < a.rows; ++m) {
                const long double term = static_cast<long double>(a(k, i, m)) * x(l, m, j);
                sum += term;
                size += std::abs(term);
            }
            // Comparisons with a NaN are false, so std::max would keep the old worst and the NaN
            // would go unnoticed. Infinity fails every bound that callers set.
            if (std::isnan(sum)) return INFINITY;
            worst = std::max(worst, static_cast<double>(std::abs(sum) / size));
        }
    return worst;
}

// Checks a x = 1 for the array and for each matrix alone, then repeats both with the source as
// destination. The functions must therefore have read what they need of a matrix before they
// overwrite it.
TEST(Inverse, OfAllOrders) {
    everywhere([]<class T, As as>() {
        for (int n : orders)
            for (const Gaps& gaps : layouts) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", " << gaps);
                const double accuracy = 10 * n * epsilon<T>;
                Objects<T, as, Kind::matrices> src(n, n, count, gaps), dst(n, n, count, gaps);
                Objects<T, as, Kind::matrix> one(n, n, 1, gaps), inverse(n, n, 1, gaps);
                makeRegular(src);
                const Scratch<T> scratch = scratchFor<T>(n);
                ASSERT_EQ(call(invertMa, src, scratch, dst, n, count), vmkmOk);
                EXPECT_TRUE(dst.gapsUntouched());
                for (int k = 0; k < count; ++k) {
                    EXPECT_LT(residual(src, k, dst, k), accuracy) << k;
                    // Copied afresh for each member, since the call in place below leaves the
                    // inverse in it.
                    copyMember(one, src, k);
                    ASSERT_EQ(call(invertM, one, scratch, inverse, n), vmkmOk);
                    EXPECT_TRUE(inverse.gapsUntouched());
                    EXPECT_LT(residual(one, 0, inverse, 0), accuracy) << k;
                    ASSERT_EQ(call(invertM, one, scratch, one, n), vmkmOk);
                    expectElements(one, inverse);
                }
                // This comes last because it overwrites the matrices that all the checks above
                // read.
                ASSERT_EQ(call(invertMa, src, scratch, src, n, count), vmkmOk);
                expectElements(src, dst);
            }
    });
}

// ---- The orders of additions

using Set = std::vector<int>;  // rows or columns
// Works on its own copy and keeps the order of the rest. The member must be in the set, for
// erasing at the end of a vector is undefined.
Set without(Set set, int member) {
    set.erase(std::find(set.begin(), set.end(), member));
    return set;
}

// The order in which an expansion adds its terms: places in the minor, or a name for an order that depends on the rows.
Set inOrder(std::string order, const Set& rows, int n) {
    const int k = rows.size();
    const bool last = rows.back() == n - 1;
    // The named orders become digits here, each the place of a row in the set. With four rows,
    // "up" is "0123"; with three, "down" skips 6 - 3 characters and is "210". One digit per place
    // and strings of this length limit the sets to six rows.
    if (order == "up") order = std::string("012345").substr(0, k);
    if (order == "down") order = std::string("543210").substr(6 - k);
    // If the last row of the whole matrix is in the minor, its term is added first, then the
    // others upwards. Rows {0, 2, 3} of order 4 give "201", thus rows 3, 0, 2; rows {0, 1, 2} stay
    // "012".
    if (order == "last first")
        order = last ? std::to_string(k - 1) + std::string("01234").substr(0, k - 1) : std::string("01234").substr(0, k);
    // For three rows only: upwards if row 0 is missing, downwards if it is there.
    if (order == "apart three") order = rows[0] ? "012" : "210";
    Set result;
    for (char place : order) result.push_back(rows[place - '0']);
    return result;
}

struct Step {  // minors on these columns are expanded along one of them
    Set columns;
    // A column of the matrix, not a place within the set, and it must be one of the columns above.
    int along;
    // Either a name that inOrder knows or the digits themselves, one for each row of the minor.
    const char* order;
};

// Minors of a matrix of order n with the elements at(i, j).
template <class T, class At> struct Minors {
    int n;
    // Needs an entry for each set of three or more columns that the recursion comes to. Sets of
    // two are computed directly.
    std::vector<Step> steps;
    At at;

    // Expands a minor recursively, with each product and sum rounded to T in a fixed order, so
    // that results can be compared bit by bit. Both sets must be ascending, of equal size and with
    // at least two members.
    T on(const Set& rows, const Set& columns) const {
        if (rows.size() == 2) return at(rows[0], columns[0]) * at(rows[1], columns[1]) - at(rows[0], columns[1]) * at(rows[1], columns[0]);
        // The step found is used without a check, so a set of columns that has no step would read
        // past the end of the list.
        const auto step = std::find_if(steps.begin(), steps.end(), [&](const Step& s) { return s.columns == columns; });
        const auto place = [](const Set& set, int member) { return std::find(set.begin(), set.end(), member) - set.begin(); };
        T sum = 0;
        for (int r : inOrder(step->order, rows, n)) {
            const T term = at(r, step->along) * on(without(rows, r), without(columns, step->along));
            // The sign follows from the places within the sets, not from the numbers of row and
            // column. For rows {0, 1, 3} and columns {0, 1, 2}, row 3 and column 2 both have place
            // 2; the sum 4 is even, so the term is added.
            sum = (place(rows, r) + place(columns, step->along)) % 2 ? sum - term : sum + term;
        }
        return sum;
    }
};
// Six members, thus firstOf takes orders up to 6.
const Set all = {0, 1, 2, 3, 4, 5};
Set firstOf(int n) { return {all.begin(), all.begin() + n}; }

// Floating-point addition is not associative, so the last bits show in which order terms were
// added. The test rebuilds each determinant by the expected expansion and demands equality,
// without tolerance.
TEST(Determinant, AddsInItsOrder) {
    everywhere([]<class T, As as>() {
        for (int n = 3; n <= 6; ++n)
            for (const Gaps& gaps : layouts) {
                const bool apart = gaps.elem && as != As::perElement;
                const char* const upToFour = apart ? "apart three" : "up";
                // Only order 4 uses the second choice: above it the first applies, and for order 3
                // this step is cut off below.
                const char* const three = n > 4 ? "last first" : upToFour;
                std::vector<Step> steps = {{firstOf(3), 2, three}, {firstOf(4), 3, "last first"}, {firstOf(5), 4, "last first"}};
                // Keeps the steps for fewer than n columns; the one for all n columns follows with
                // an order of its own. For order 5, the sets of three and four columns stay, and
                // the set of five is added along column 4 in the order "03124".
                steps.resize(n - 3);
                steps.push_back({firstOf(n), n - 1, std::array{"down", "up", "03124", "041235"}[n - 3]});
                Objects<T, as, Kind::matrices> src(n, n, count, gaps);
                std::vector<T> dst(count);
                call(detMa, src, n, scratchFor<T>(n), dst.data(), count);
                for (int k = 0; k < count; ++k) {
                    // Rows and columns are exchanged, which leaves the determinant as it is but
                    // makes the expansion run along the last row of the matrix instead of its last
                    // column.
                    const auto transposed = [&](int i, int j) { return src(k, j, i); };
                    EXPECT_EQ(dst[k], (Minors<T, decltype(transposed)>{n, steps, transposed}.on(firstOf(n), firstOf(n)))) << n << apart;
                }
            }
    });
}

// Rebuilds the inverse from signed minors and the determinant and demands the same bits. For order
// 3 the minors are of order 2, so only the step for the whole matrix is needed.
template <class T, class A, class X> void expectInverse(const std::vector<Step>& steps, const A& a, int k, const X& x) {
    const int n = a.rows;
    const auto at = [&](int i, int j) { return a(k, i, j); };
    const Minors<T, decltype(at)> minors{n, steps, at};
    // The minors are multiplied by this reciprocal. Dividing each by the determinant would round
    // once instead of twice and could give other bits.
    const T reciprocal = 1 / minors.on(firstOf(n), firstOf(n));
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) {
            // Row and column trade places, as the inverse takes the transposed cofactors: its
            // element (0, 1) leaves out row 1 and column 0, and is negated because 0 + 1 is odd.
            const T minor = minors.on(without(firstOf(n), j), without(firstOf(n), i));
            EXPECT_EQ(x(k, i, j), ((i + j) % 2 ? -minor : minor) * reciprocal) << "order " << n << ", element " << i << j;
        }
}

TEST(Inverse, OfOrder3AddsInItsOrder) {
    everywhere([]<class T, As as>() {
        for (const Gaps& gaps : layouts) {
            const bool adjacent = !gaps.elem && as != As::perElement;
            // The order depends on how elements lie, on their type, and on whether an array or a
            // single matrix is inverted. Elements apart, and arrays of floats in the standard
            // layout, add rows 0, 1, 2. Otherwise floats add 1, 2, 0 and doubles 0, 2, 1.
            const auto steps = [&](bool array) -> std::vector<Step> {
                if (!adjacent || (single<T> && array && as == As::standard)) return {{firstOf(3), 0, "up"}};
                return {{firstOf(3), 0, single<T> ? "120" : "021"}};
            };
            Objects<T, as, Kind::matrices> src(3, 3, count, gaps), dst(3, 3, count, gaps);
            Objects<T, as, Kind::matrix> one(3, 3, 1, gaps), inverse(3, 3, 1, gaps);
            makeRegular(src);
            call(invertMa, src, scratchFor<T>(3), dst, 3, count);
            for (int k = 0; k < count; ++k) {
                expectInverse<T>(steps(true), src, k, dst);
                copyMember(one, src, k);
                call(invertM, one, scratchFor<T>(3), inverse, 3);
                expectInverse<T>(steps(false), one, 0, inverse);
            }
        }
    });
}

// Floats that lie column by column are read and written in another way, but get the same bits as all whose elements are apart.
TEST(Inverse, OfColumnsAddsLikeThatOfElementsApart) {
    inBothTypes([]<class T>() {
        for (int n = 1; n <= 6; ++n)
            for (const Gaps& gaps : {Gaps{}, Gaps{.row = 2, .object = 1, .shift = 1}}) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", " << gaps);
                Objects<T, As::standard, Kind::matrices> apart(n, n, count, {.elem = 1}), inverse(n, n, count, {.elem = 1});
                Objects<T, As::standard, Kind::matrices> columns(n, n, count, gaps);
                // With the strides exchanged, neighbours in memory belong to one column. This must
                // happen before the object is filled, since it changes where each element lies.
                std::swap(columns.rowStride, columns.elemStride);
                makeRegular(apart);
                fill(columns, apart);
                const Scratch<T> scratch = scratchFor<T>(n);

                std::vector<T> determinants(count), ofColumns(count);
                call(detMa, apart, n, scratch, determinants.data(), count);
                call(detMa, columns, n, scratch, ofColumns.data(), count);
                EXPECT_EQ(ofColumns, determinants);

                call(invertMa, apart, scratch, inverse, n, count);
                // First in place, then from the other layout into this one: reading and writing by
                // columns are thus also checked separately from each other.
                call(invertMa, columns, scratch, columns, n, count);
                expectElements(columns, inverse);
                call(invertMa, apart, scratch, columns, n, count);
                expectElements(columns, inverse);
                EXPECT_TRUE(columns.gapsUntouched());
            }
    });
}

// ---- Any matrix

// Large numbers, whose squares overflow, and their reciprocals: by their exponents, which are repeated along a diagonal.
template <class T> constexpr int far = std::numeric_limits<T>::max_exponent * 5 / 8;
// Each entry is multiplied by far, so 1 stands for 2^80 in floats and 2^640 in doubles. With {1,
// -1} the factors of a float determinant alternate between 2^80 and 2^-80: their product is
// harmless, but two large ones multiplied first would overflow.
const std::vector<int> units[] = {{0}, {1}, {-1}, {1, -1}, {1, 1, -1, -1}, {-1, -1, 1, 1}, {0, 0, 1}, {-1, 0}};

constexpr int roundings[] = {_MM_ROUND_NEAREST, _MM_ROUND_DOWN, _MM_ROUND_UP, _MM_ROUND_TOWARD_ZERO};

// Member k has the diagonal of units[k], turned by a row.
template <class T, class Objects> void makeDiagonals(Objects& a) {
    // Row i has its only element in column i + 1, and the last row in column 0. The small factors
    // 1, 2, 3 repeat, so a misplaced element shows in the result. The object may have no more
    // members than units has entries.
    fill(a, [&](int k, int i, int j) {
        const auto& exponents = units[k];
        return (i + 1) % a.rows == j ? std::ldexp(T(i % 3 + 1), far<T> * exponents[i % exponents.size()]) : T{0};
    });
}

TEST(Determinant, IsFiniteWhateverOverflowsOrVanishes) {
    everywhere([]<class T, As as>() {
        for (int n : orders)
            for (const Gaps& gaps : layouts) {
                Objects<T, as, Kind::matrices> src(n, n, std::size(units), gaps);
                makeDiagonals<T>(src);
                std::vector<T> dst(src.count);
                const auto compute = [&] { ASSERT_EQ(call(detMa, src, n, scratchFor<T>(n), dst.data(), src.count), vmkmOk); };
                compute();
                for (int k = 0; k < src.count; ++k) {
                    // Moving the diagonal by one row is a cycle of n rows, which takes n - 1
                    // exchanges: the sign is plus for odd orders and minus for even ones.
                    long double expected = n % 2 ? 1 : -1;
                    int exponent = 0;
                    for (int i = 0; i < n; ++i) {
                        expected *= i % 3 + 1;
                        exponent += far<T> * units[k][i % units[k].size()];
                    }
                    // Units are added up as an exponent and applied once at the end, so the
                    // expected value overflows or vanishes only if the determinant itself does.
                    EXPECT_EQ(dst[k], static_cast<T>(std::ldexp(expected, exponent))) << "order " << n << ", units " << k;
                }
                // This is the only element of the last row, so the row is now zero and so is each
                // determinant.
                for (int k = 0; k < src.count; ++k) src.set(k, n - 1, 0, 0);
                compute();
                EXPECT_EQ(dst, std::vector<T>(src.count, 0)) << "order " << n;
                if (n < 3 || n > 6) {  // the sign of others is what their additions make it
                    for (T determinant : dst) EXPECT_FALSE(std::signbit(determinant)) << "order " << n;
                }
                // For most members the zero row is still there. An early return of 0 on finding it
                // would hide the NaN, which must win.
                for (int k = 0; k < src.count; ++k) src.set(k, k % n, 0, std::numeric_limits<T>::quiet_NaN());
                compute();
                for (T determinant : dst) EXPECT_TRUE(std::isnan(determinant)) << "order " << n;
            }
    });
}

TEST(Determinant, KeepsTheCallersFlags) {
    everywhere([]<class T, As as>() {
        Objects<T, as, Kind::matrices> src(3, 3, count);
        for (int i = 0; i < 3; ++i) src.set(1, i, i, std::numeric_limits<T>::min());  // its determinant vanishes
        T dst[count];
        // Flags are sticky: an underflow left by earlier computations would otherwise look like
        // one raised by the call.
        std::feclearexcept(FE_ALL_EXCEPT);
        const Mode overflowed(_MM_EXCEPT_OVERFLOW);
        call(detMa, src, 3, scratchFor<T>(3), dst, count);
        // The flag that was set before must still be set, and none for underflow may have been
        // added.
        EXPECT_EQ(_mm_getcsr() & (_MM_EXCEPT_OVERFLOW | _MM_EXCEPT_UNDERFLOW), _MM_EXCEPT_OVERFLOW);
    });
}

// The determinant of one matrix, and the sum of the magnitudes of its terms: over the ways to take an element of each of the first rows,
// from a set of columns.
template <class Objects> std::pair<long double, long double> termsOf(const Objects& a, int k) {
    const int n = a.rows;
    // Indexed by bit sets of columns: an entry belongs to the determinant of the first rows on
    // just these columns, with as many rows as there are bits. That makes 2^n entries, 256 for
    // order 8.
    std::vector<long double> sums(1 << n), sizes(1 << n);
    sums[0] = sizes[0] = 1;
    // Ascending order suffices, because adding a column always gives a larger number: an entry is
    // complete before it is used. The full set has nothing to add and is left out.
    for (unsigned columns = 0; columns + 1 < sums.size(); ++columns)
        for (int j = 0; j < n; ++j) {
            if (columns >> j & 1) continue;
            const long double element = a(k, std::popcount(columns), j);
            // Each column of the set to the right of j counts as one exchange. In order 2, with
            // column 1 taken by row 0, row 1 takes column 0: one bit is above it, so the term is
            // -a(1, 0) * a(0, 1).
            sums[columns | 1 << j] += (std::popcount(columns >> j) % 2 ? -element : element) * sums[columns];
            sizes[columns | 1 << j] += std::abs(element) * sizes[columns];
        }
    return {sums.back(), sizes.back()};
}

// Of matrices with many zeros and with elements of any size, the smallest included.
TEST(Determinant, IsRightWhateverTheSizesOfTheElements) {
    everywhere([]<class T, As as>() {
        using Limits = std::numeric_limits<T>;
        std::minstd_rand random;
        for (int n = 1; n <= 8; ++n) {
            Objects<T, as, Kind::matrices> src(n, n, 1000);
            fill(src, [&](int, int, int) {
                // For floats this is -149 to 127, so elements reach from the smallest subnormal
                // numbers to nearly the largest finite ones.
                const int exponent =
                    Limits::min_exponent - Limits::digits + random() % (Limits::max_exponent - Limits::min_exponent + Limits::digits);
                // Two in five elements are zero; the others are a multiple of 0.001 from -1 to
                // 0.999, scaled by the exponent.
                return random() % 5 < 2 ? 0 : std::ldexp(T(random() % 2000) / 1000 - 1, exponent);
            });
            std::vector<T> dst(src.count);
            ASSERT_EQ(call(detMa, src, n, scratchFor<T>(n), dst.data(), src.count), vmkmOk);
            for (int k = 0; k < src.count; ++k) {
                const auto [expected, size] = termsOf(src, k);
                // No finite result can be asked for where the determinant itself is beyond the
                // type.
                if (std::abs(expected) > Limits::max()) continue;
                EXPECT_FALSE(std::isnan(dst[k])) << n << ' ' << k;
                if (n <= 6) {
                    // The error is measured against the sum of the magnitudes of all terms, as
                    // these may cancel. The smallest subnormal number is added for results so
                    // small that their rounding is no longer relative.
                    EXPECT_LE(std::abs(dst[k] - expected), size * n * Limits::epsilon() + Limits::denorm_min()) << n << ' ' << k;
                }
            }
        }
    });
    // Only one term is not zero: 2.087e-40 * 0.4062 * 5.549e37, about 0.0047041. Its first factor
    // is subnormal, so the result is right only if that one keeps its digits.
    const float small[] = {2.087e-40f, 0, 3.215e37f, 0, 2.108e-40f, -0.4062f, 0, 5.549e37f, 0};
    float scratch[12], determinant;
    EXPECT_EQ(vmkmDet_m_32f(small, 12, 4, 3, scratch, &determinant), vmkmOk);
    EXPECT_NEAR(determinant, 0.0047041, 1e-7);
}

// Also where the determinant is computed carefully, for the other elements are large.
TEST(Determinant, MayTakeSubnormalNumbersForZero) {
    everywhere([]<class T, As as>() {
        using Limits = std::numeric_limits<T>;
        for (int n : orders) {
            if (n == 1) continue;
            Objects<T, as, Kind::matrices> src(n, n, count);
            // In order 2 the product would be about 0.25 in floats, far from vanishing. It is 0
            // only because the first element, a quarter of the smallest normal number, is read as
            // zero.
            fill(src, [&](int, int i, int j) { return i != j ? 0 : i ? Limits::max() / 4 : Limits::min() / 4; });
            // Starts at 1, so that the zeros expected below must have been written by the call.
            std::vector<T> dst(count, 1);
            {
                const Mode mode(flushToZero);
                call(detMa, src, n, scratchFor<T>(n), dst.data(), count);
            }
            EXPECT_EQ(dst, std::vector<T>(count, 0)) << n;
        }
    });
}

// Of small integers, up to order 6, even if their units are far apart.
TEST(Determinant, OfIntegersIsExact) {
    everywhere([]<class T, As as>() {
        for (int n = 3; n <= 6; ++n) {
            Objects<T, as, Kind::matrices> src(n, n, 50), scaled(n, n, 50);
            // Integers from -3 to 3, whose products and sums have few enough digits to be exact up
            // to order 6.
            fill(src, [&](int k, int i, int j) { return T((k + 3 * i + 5 * j + i * j * k) % 7 - 3); });
            // Rows 0 and 1 are multiplied by 2^far, columns 1 and 2 divided by it. The two gains
            // and two losses cancel in each term, so the determinants must be equal although the
            // elements differ widely in size.
            fill(scaled,
                 [&](int k, int i, int j) { return std::ldexp(src(k, i, j), far<T> * ((i == 0) + (i == 1) - (j == 1) - (j == 2))); });
            std::vector<T> dst(50), ofScaled(50);
            call(detMa, src, n, scratchFor<T>(n), dst.data(), 50);
            call(detMa, scaled, n, scratchFor<T>(n), ofScaled.data(), 50);
            // The reference divides and may be off by a rounding error. The true value is an
            // integer, so rounding restores it.
            for (int k = 0; k < 50; ++k) EXPECT_EQ(dst[k], std::round(determinant(src, k))) << n;
            EXPECT_EQ(ofScaled, dst) << n;
        }
    });
}

TEST(Inverse, ExistsWhateverTheUnits) {
    everywhere([]<class T, As as>() {
        for (int n : orders)
            for (const Gaps& gaps : layouts) {
                Objects<T, as, Kind::matrices> src(n, n, std::size(units), gaps), dst(n, n, src.count, gaps);
                makeDiagonals<T>(src);
                for (int rounding : roundings) {  // where rounding is not to the nearest, what overflows may look like a number
                    {
                        // Lasts for the call only: the reciprocals expected below are computed in
                        // the usual rounding.
                        const Mode mode(rounding);
                        ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), dst, n, src.count), vmkmOk) << n;
                    }
                    for (int k = 0; k < src.count; ++k)
                        for (int i = 0; i < n; ++i)
                            for (int j = 0; j < n; ++j) {
                                // Each row and column has one element, so the inverse has the
                                // reciprocals at the transposed places. Elsewhere the expected
                                // value is 0 and so is the tolerance: those elements must be
                                // exactly zero.
                                const T expected = (j + 1) % n == i ? 1 / src(k, j, i) : 0;
                                EXPECT_NEAR(dst(k, i, j), expected, 4 * epsilon<T> * expected)
                                    << n << " units " << k << " rounding " << rounding;
                            }
                }
            }
    });
}

// Ones in the first row and on the diagonal, and below them a first column so large that ones vanish beside it. Its units show by columns,
// those of the transpose by rows. A chain whose last row and column both have so large a unit shows it by neither.
TEST(Inverse, ExistsWhereverItsUnitsShow) {
    everywhere([]<class T, As as>() {
        for (int n : orders) {
            if (n == 1) continue;
            Objects<T, as, Kind::matrices> src(n, n, 3), dst(n, n, 3);
            const T large = 1 / epsilon<T>;
            // In order 3 the rows are 1 1 1, then large 1 0, then large 0 1.
            const auto element = [=](int i, int j) { return i > 0 && j == 0 ? large : T(i == 0 || i == j); };
            // Has 2 on the diagonal and -1 beside it, with the last row and column multiplied by
            // large. In order 3 the last row is 0, -large, 2 * large * large.
            const auto ofChain = [=](int i, int j) {
                const auto unit = [=](int k) { return k == n - 1 ? large : 1; };
                return std::abs(i - j) > 1 ? 0 : (i == j ? 2 : -1) * unit(i) * unit(j);
            };
            fill(src, [&](int k, int i, int j) { return k == 2 ? ofChain(i, j) : k ? element(j, i) : element(i, j); });
            for (int rounding : roundings) {
                {
                    const Mode mode(rounding);
                    ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), dst, n, src.count), vmkmOk) << n << " rounding " << rounding;
                }
                for (int k = 0; k < src.count; ++k) EXPECT_LT(residual(src, k, dst, k), 10 * n * epsilon<T>) << n << ' ' << k;
            }
        }
    });
}

TEST(Inverse, IsNoNumberIfTheMatrixIsNotFinite) {
    everywhere([]<class T, As as>() {
        for (int n : orders)
            for (const T bad : {std::numeric_limits<T>::quiet_NaN(), std::numeric_limits<T>::infinity()}) {
                // For order 1 the reciprocal of infinity is 0, a number, so the rule does not hold
                // there.
                if (n == 1) continue;
                Objects<T, as, Kind::matrices> src(n, n, count);
                Objects<T, as, Kind::matrix> one(n, n, 1);
                // The diagonal is n + 1 and the rest 1, so each diagonal element outweighs its row
                // and the matrices are regular until the bad element is set.
                fill(src, [=](int, int i, int j) { return (i == j) * n + 1; });
                src.set(2, n - 1, n / 2, bad);
                copyMember(one, src, 2);
                ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), src, n, count), vmkmOk) << n;
                ASSERT_EQ(call(invertM, one, scratchFor<T>(n), one, n), vmkmOk) << n;
                for (int e = 0; e < n * n; ++e) {
                    EXPECT_TRUE(std::isnan(src(2, e / n, e % n)) && std::isnan(one(0, e / n, e % n))) << n << ' ' << e;
                    // The neighbour is inverted in the same call and must not catch the NaN.
                    EXPECT_TRUE(std::isfinite(src(1, e / n, e % n))) << n << ' ' << e;
                }
            }
    });
}

// The determinant is 0. Elimination in floats can't see it, and finds an inverse: it must not be replaced by that of determinants.
TEST(Inverse, IsFiniteWhereTheDeterminantVanishes) {
    everywhere([]<class T, As as>() {
        const T elements[4][4] = {{44, 49, 51, 86}, {87, 95, -81, 22}, {-62, -56, -34, 19}, {-66, -64, -38, -19}};
        Objects<T, as, Kind::matrix> one(4, 4, 1);
        fill(one, [&](int, int i, int j) { return elements[i][j]; });
        // Both outcomes are accepted: the matrix is refused, or all elements of its inverse are
        // finite.
        if (call(invertM, one, scratchFor<T>(4), one, 4) == vmkmErrSingularMatrix) return;  // doubles have the digits to see it
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j) EXPECT_TRUE(std::isfinite(one(0, i, j))) << i << j;
    });
}

// The inverse has the reciprocal units. Those of its columns are so small that an element could vanish before it gets that of its row.
TEST(Inverse, RowsAndColumnsHaveUnitsOfTheirOwn) {
    everywhere([]<class T, As as>() {
        const int huge = std::numeric_limits<T>::max_exponent - 6;
        // For floats, even rows have 2^122 in even columns and 2^22 in odd ones; odd rows have
        // 2^22 and 2^-78. Each exponent is that of the row less that of the column.
        const auto exponent = [=](int i, int j) { return (i % 2 ? 22 : huge) - (j % 2 ? huge - 22 : 0); };
        for (int n : orders) {
            Objects<T, as, Kind::matrices> src(n, n, count), usual(n, n, count), dst(n, n, count);
            makeRegular(src);
            // The inverses of the unscaled matrices have to be found before the next fill
            // overwrites their source.
            ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), usual, n, count), vmkmOk);
            fill(src, [&](int k, int i, int j) { return std::ldexp(src(k, i, j), exponent(i, j)); });
            {
                const Mode mode(flushToZero);
                ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), dst, n, count), vmkmOk) << n;
            }
            for (int k = 0; k < count; ++k)
                for (int i = 0; i < n; ++i)
                    for (int j = 0; j < n; ++j) {
                        // Scaling a row divides the matching column of the inverse, and scaling a
                        // column the matching row. Hence the exponent is taken with its indices
                        // exchanged.
                        const T unit = std::ldexp(T{1}, -exponent(j, i));
                        // The smallest normal number is added because results below it may have
                        // been flushed to zero.
                        EXPECT_NEAR(dst(k, i, j), usual(k, i, j) * unit, 10 * n * epsilon<T> * unit + std::numeric_limits<T>::min())
                            << "order " << n << ", element " << i << j;
                    }
        }
    });
}

// Units of columns do not decide where pivots are found: else residuals reach hundreds of epsilons.
TEST(Inverse, KeepsItsDigitsWhereColumnsHaveUnits) {
    inBothTypes([]<class T>() {
        for (int n : {6, 8}) {
            Objects<T, As::standard, Kind::matrices> src(n, n, 2000), dst(n, n, src.count);
            std::minstd_rand random;
            fill(src, [&](int, int, int j) { return std::ldexp(T(random() % 2001) / 1000 - 1, 9 * (j % 3)); });
            ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), dst, n, src.count), vmkmOk) << n;
            double worst = 0;
            // The inverse is the left factor here, unlike in the other tests.
            for (int k = 0; k < src.count; ++k) worst = std::max(worst, residual(dst, k, src, k));
            EXPECT_LT(worst, 40 * epsilon<T>) << n;
        }
    });
}

// Each column gets a unit before pivots are chosen; up to order 32, only in matrices that are in doubt. Which orders do so fixes the bits.
TEST(Inverse, AboveOrder32UnitsOfColumnsChangeNoBits) {
    inBothTypes([]<class T>() {
        constexpr int n = 33;
        Objects<T, As::standard, Kind::matrices> src(n, n, count), usual(n, n, count), dst(n, n, count);
        std::vector<T> usualDeterminants(count), determinants(count);
        const auto compute = [&](auto& inverses, auto& results) {
            ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), inverses, n, count), vmkmOk);
            ASSERT_EQ(call(detMa, src, n, scratchFor<T>(n), results.data(), count), vmkmOk);
        };
        // Columns get the exponents 0, -1, -2 in turn. Of 33 columns each has 11, so they add up
        // to -33. Powers of two change no digits, which is why all comparisons below can be exact.
        const auto exponent = [](int column) { return -(column % 3); };
        fill(src, [&](int k, int i, int j) { return src(k, i, j) + (j == 0 ? 4 : 0); });  // the largest of each row, whatever the units
        compute(usual, usualDeterminants);
        fill(src, [&](int k, int i, int j) { return std::ldexp(src(k, i, j), exponent(j)); });
        compute(dst, determinants);
        expectElements(dst, [&](int k, int i, int j) { return std::ldexp(usual(k, i, j), -exponent(i)); });
        for (int k = 0; k < count; ++k)
            EXPECT_EQ(determinants[k], std::ldexp(usualDeterminants[k], -n)) << k;  // -n is the sum of all exponents
    });
}

// Reflections of diagonal matrices: their condition is known, and so is their inverse. All values but one are small in every other matrix,
// as in covariances of points on a line: determinants lose more digits of them than elimination does.
TEST(Inverse, IsAsGoodAsItsConditionAllows) {
    everywhere([]<class T, As as>() {
        for (int n : orders) {
            if (n == 1) continue;
            const auto conditionOf = [](int k) { return k % 2 ? (single<T> ? 1e3 : 1e5) : (single<T> ? 1e5 : 1e12); };
            Objects<T, as, Kind::matrices> src(n, n, count), dst(n, n, count);
            std::vector<long double> x(n), y(n), values(n), inverse;
            for (int k = 0; k < count; ++k) {
                // In even members the values fall evenly by powers from 1 to 1 / condition: 1,
                // 1e-6 and 1e-12 for order 3 in doubles. In odd members the first is 1 and all
                // others are 1 / condition. The divisor n - 1 is why order 1 is skipped.
                for (int m = 0; m < n; ++m) values[m] = std::pow(conditionOf(k), k % 2 ? -(m > 0) : -1.0L * m / (n - 1));
                long double xx = 0, yy = 0;
                for (int i = 0; i < n; ++i) {
                    // The first two columns that the object holds at first serve as directions of
                    // the reflections. They must be read before the matrix is overwritten below.
                    x[i] = src(k, i, 0);
                    y[i] = src(k, i, 1);
                    xx += x[i] * x[i];
                    yy += y[i] * y[i];
                }
                // An element of the product reflection by x, diagonal, reflection by y. Power -1
                // takes the reciprocals of the diagonal.
                const auto element = [&](int i, int j, int power) {
                    long double sum = 0;
                    for (int m = 0; m < n; ++m)
                        sum +=
                            ((i == m) - 2 * x[i] * x[m] / xx) * (power > 0 ? values[m] : 1 / values[m]) * ((m == j) - 2 * y[m] * y[j] / yy);
                    return sum;
                };
                // A reflection is symmetric and its own inverse, so the inverse is the product in
                // reverse order, which is the transpose of element with power -1. Hence j comes
                // before i. The order of storing is the one in which expected is read below.
                for (int i = 0; i < n; ++i)
                    for (int j = 0; j < n; ++j) inverse.push_back(element(j, i, -1));
                for (int i = 0; i < n; ++i)
                    for (int j = 0; j < n; ++j) src.set(k, i, j, static_cast<T>(element(i, j, 1)));
            }
            ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), dst, n, count), vmkmOk) << n;
            auto expected = inverse.begin();
            for (int k = 0; k < count; ++k) {
                const double condition = conditionOf(k);
                for (int i = 0; i < n; ++i)
                    for (int j = 0; j < n; ++j)
                        EXPECT_NEAR(dst(k, i, j) / condition, *expected++ / condition, 4 * condition * epsilon<T>) << n;
            }
        }
    });
}

// Elements of nearly the same magnitude, whose determinants are anything beside it, and small integers in other units, many of whose pivots
// are equal: a singular matrix among them changes no bit.
TEST(Inverse, DoesNotDependOnOtherMatrices) {
    everywhere([]<class T, As as>() {
        for (int n = 2; n <= 6; ++n)
            for (bool integers : {false, true}) {
                Objects<T, as, Kind::matrices> src(n, n, 1000), dst(n, n, 1000), others(n, n, 1000);
                // Members that are refused keep what was there, so both destinations must start
                // alike to be comparable.
                fill(others, dst);  // also where both fail
                std::minstd_rand random;
                fill(src, [&](int, int i, int j) {
                    if (integers) return std::ldexp(T(random() % 5) - 2, -far<T> / 4 * (i % 2 + j % 2));
                    return T(random() % 2 ? 1 : -1) * (1 + T(random() % 1000) / 20000);
                });
                const vmkmStatusCode status = call(invertMa, src, scratchFor<T>(n), dst, n, src.count);
                EXPECT_TRUE(status == vmkmOk || status == vmkmErrSingularMatrix) << status;
                // A zero row makes every fourth matrix singular. The three between them must come
                // out as in the first call.
                for (int k = 0; k < src.count; k += 4)
                    for (int j = 0; j < n; ++j) src.set(k, 0, j, 0);
                ASSERT_EQ(call(invertMa, src, scratchFor<T>(n), others, n, src.count), vmkmErrSingularMatrix);
                // The zeroed members are compared with themselves, which leaves them out of the
                // check.
                expectElements(others, [&](int k, int i, int j) { return k % 4 ? dst(k, i, j) : others(k, i, j); });
            }
    });
}

// The determinants of these matrices may be small beside their terms: those that lose too many digits are found out.
TEST(Inverse, IsGoodAlsoIfTheDeterminantIsNearZero) {
    inBothTypes([]<class T>() {
        for (int n : {3, 4}) {
            Objects<T, As::standard, Kind::matrices> src(n, n, 20000), dst(n, n, src.count);
            std::minstd_rand random(7);
            fill(src, [&](int, int, int) { return T(random() % 2 ? 1 : -1) * (1 + T(random() % 1000) / 100000); });
            // A refused matrix leaves its destination alone, so the zeros mark it for the count
            // below.
            fill(dst, [](int, int, int) { return T(0); });
            const vmkmStatusCode status = call(invertMa, src, scratchFor<T>(n), dst, n, src.count);
            int singular = 0;
            for (int k = 0; k < src.count; ++k) {
                if (dst(k, 0, 0) == 0 && dst(k, 0, 1) == 0) ++singular;
                else EXPECT_LT(residual(src, k, dst, k), (single<T> ? 1500 : 20000) * epsilon<T>) << n << ' ' << k;
            }
            // Refusing many matrices would pass the check of residuals easily; this sets a limit
            // to it.
            EXPECT_LT(singular, src.count / 2);
            EXPECT_EQ(status, singular ? vmkmErrSingularMatrix : vmkmOk);
        }
    });
}

TEST(Inverse, IsRefusedIfRowsDependOnEachOther) {
    everywhere([]<class T, As as>() {
        for (int n : orders)
            for (const Gaps& gaps : layouts) {
                Objects<T, as, Kind::matrices> src(n, n, count, gaps);
                // From order 3 on, the elements rise in equal steps: in order 3, row 0 - 2 * row 1
                // + row 2 is zero but for rounding, as 0.1 is not exact. Below that, column 0 is
                // zero, and so is all of the matrix in even members.
                fill(src, [&](int k, int i, int j) { return n < 3 ? T(0.1) * (i + 1) * (j && k % 2) : T(0.1) * (i * n + j + k + 1); });
                src.remember();
                EXPECT_EQ(call(invertMa, src, scratchFor<T>(n), src, n, count), vmkmErrSingularMatrix) << n;
                // Source and destination are the same here, so a refused matrix must still have
                // all its elements.
                EXPECT_TRUE(src.untouched()) << n;
                Objects<T, as, Kind::matrix> one(n, n, 1, gaps);
                for (int k = 0; k < count; ++k) {
                    copyMember(one, src, k);
                    EXPECT_EQ(call(invertM, one, scratchFor<T>(n), one, n), vmkmErrSingularMatrix) << n << ' ' << k;
                }
            }
    });
}

// A single pivot is nothing but rounding error, and that is larger than 1 itself.
TEST(Inverse, IsRefusedIfOneRowDependsOnAllOthers) {
    everywhere([]<class T, As as>() {
        for (int n : orders) {
            if (n == 1) continue;
            Objects<T, as, Kind::matrices> src(n, n, 100), dst(n, n, 100);
            std::minstd_rand random;
            fill(src, [&](int, int, int) { return T(1e9) * (static_cast<int>(random() % 21) - 10); });
            for (int k = 0; k < src.count; ++k)
                for (int j = 0; j < n; ++j) {
                    double sum = 0;
                    for (int i = 0; i < n - 1; ++i) sum += src(k, i, j) * (i % 2 ? -1 : 2);
                    // The last row is 2 * row 0 - row 1 + 2 * row 2 and so on. Summed in double
                    // and then rounded to T, it depends on the others only up to rounding.
                    src.set(k, n - 1, j, static_cast<T>(sum));
                }
            // The status tells only that some matrix was singular. The 7 that must remain in each
            // member shows that all of them were refused.
            fill(dst, [](int, int, int) { return T(7); });
            EXPECT_EQ(call(invertMa, src, scratchFor<T>(n), dst, n, src.count), vmkmErrSingularMatrix) << n;
            for (int k = 0; k < src.count; ++k) EXPECT_EQ(dst(k, 0, 0), 7) << n << ' ' << k;  // none was taken for regular
        }
    });
}

// ---- Threads and arguments

TEST(Inverse, GivesTheSameOnAnyNumberOfThreads) {
    everywhere([]<class T, As as>() {
        for (int n : {2, 4, 5, 8, 40}) {  // the largest in scratch memory
            const int count = 100003 / n / n;
            Objects<T, as, Kind::matrices> src(n, n, count), dst(n, n, count);
            const Scratch<T> scratch = scratchFor<T>(n);
            // Start and step are both odd, so k alternates between odd and even: member 5 gets a
            // zero row and is singular, member 982 a row multiplied by 2^far. Member 5 exists for
            // each order here, so the status expected below is certain.
            for (int k = 5; k < count; k += 977)  // some are singular, and some need more care than others
                for (int j = 0; j < n; ++j) src.set(k, 1, j, k % 2 ? 0 : std::ldexp(src(k, 1, j), far<T>));
            std::vector<T> determinants(count);
            // Runs more than once, so it must leave src as it is: the inverses go to an object of
            // their own.
            const auto run = [&] {
                EXPECT_EQ(call(detMa, src, n, scratch, determinants.data(), count), vmkmOk);
                EXPECT_EQ(call(invertMa, src, scratch, dst, n, count), vmkmErrSingularMatrix);
            };
            expectSameOnSeveralThreads(run, dst, determinants);
        }
    });
}

TEST(Inverse, StaysOnItsThreadUpToItsLimit) {
    everywhere([]<class T, As as>() {
        for (int gap : {0, 1}) {
            // The determinants need 3601 matrices, more than the inverses: limit / 8 is 450 or 312
            // at order 4. One more than the limit is allotted, to test both sides of it.
            const int limit = single<T> && as == As::standard && !gap ? 3600 : 2500, count = std::max(14400 / 4, limit / 8) + 1;
            Objects<T, as, Kind::matrices> src(4, 4, count, {.elem = gap});
            makeRegular(src);
            std::vector<T> determinants(count);
            const auto asked = [&](int objects, bool inverse) {
                // Counts how often the call asks about threads: not at all up to the limit, and
                // once with a single matrix more.
                return questionsForThreads([&] {
                    if (inverse) call(invertMa, src, scratchFor<T>(4), src, 4, objects);
                    else call(detMa, src, 4, scratchFor<T>(4), determinants.data(), objects);
                });
            };
            EXPECT_EQ(asked(14400 / 4, false), 0);
            EXPECT_EQ(asked(14400 / 4 + 1, false), 1);
            EXPECT_EQ(asked(limit / 8, true), 0);
            EXPECT_EQ(asked(limit / 8 + 1, true), 1);
        }
    });
}

TEST(Inverse, ReportsTheFirstFault) {
    expectChecksOfAll(detM, detMa, invertM, invertMa);
    everywhere([]<class T, As as>() {
        Objects<T, as, Kind::matrices> many(1, 1, 1), manyInverses(1, 1, 1);
        Objects<T, as, Kind::matrix> one(1, 1, 1), oneInverse(1, 1, 1);
        // Two elements are enough for order 1, which needs one T and one int32_t.
        T room[2], dst[1];
        const auto at = [&](bool given) { return given ? room : nullptr; };
        // All four wrappers take the same arguments, so that one helper can try each fault on
        // them. Those for single matrices ignore the count.
        const auto determinants = [&](bool given, int n, int count) { return call(detMa, many, n, at(given), dst, count); };
        const auto inverses = [&](bool given, int n, int count) { return call(invertMa, many, at(given), manyInverses, n, count); };
        const auto determinant = [&](bool given, int n, int) { return call(detM, one, n, at(given), dst); };
        const auto inverse = [&](bool given, int n, int) { return call(invertM, one, at(given), oneInverse, n); };
        expectFaultsInOrder(determinants, many);
        expectFaultsInOrder(inverses, many, manyInverses);
        expectFaultsInOrder(determinant, one);
        expectFaultsInOrder(inverse, one, oneInverse);
    });
}

}  // namespace
