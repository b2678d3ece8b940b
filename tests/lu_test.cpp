// LU decomposition and solution. The last bits depend on the order of the operations, which is fixed for each way of calling: the tests
// compute in these orders too, one matrix at a time.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

#include "faults.h"
#include "mode.h"
#include "objects.h"
#include "sums.h"

namespace {

// Checks the decomposition and the solution against scalar versions written out here, mostly bit
// for bit. The reference functions factor() and solve() work on plain nested vectors, which
// rowsOf() and setRows() copy from and to the strided operands. An order p names, for each place
// k, the row p[k] that serves there; rows never move in memory, so all reading of factors goes
// through p. The solution tests take their factors from factor(), not from the decomposition under
// test. The last tests look at threads and at the order in which faults are reported.
constexpr auto decompM = VMKM_SINGLES(vmkmLUDecomp_m);
constexpr auto decompMa = VMKM_ARRAYS(vmkmLUDecomp_ma);
constexpr auto solveMv = VMKM_SINGLES(vmkmLUBackSubst_mv);
constexpr auto solveMva = VMKM_ARRAYS(vmkmLUBackSubst_mva);
constexpr auto solveMava = VMKM_ARRAYS(vmkmLUBackSubst_mava);

template <class T> using Rows = std::vector<std::vector<T>>;
using Order = std::vector<int32_t>;

constexpr int sizes[] = {1, 2, 3, 4, 5, 6, 7, 12, 33};
const Gaps gaps[] = {{}, {.row = 1, .object = 2, .shift = 1}, {.elem = 1}, inPlanes};
constexpr int count = 11;  // members: some behind the last group of four or two

// The rows of member k, and the other way round.
template <class Objects> auto rowsOf(const Objects& objects, int k) {
    Rows<decltype(objects(0, 0, 0))> rows(objects.rows);
    for (int i = 0; i < objects.rows; ++i)
        for (int j = 0; j < objects.columns; ++j) rows[i].push_back(objects(k, i, j));
    return rows;
}
template <class Objects, class T> void setRows(Objects& objects, int k, const Rows<T>& rows) {
    for (size_t i = 0; i < rows.size(); ++i)
        for (size_t j = 0; j < rows[i].size(); ++j) objects.set(k, i, j, rows[i][j]);
}

// ---- Decomposition

// The factors of a regular matrix, in its own memory.
template <class T> Order factor(Rows<T>& a) {
    const int n = a.size();
    // With p as the identity at first, an order of 1 skips the loop below and comes back as {0}.
    Order p(n);
    std::iota(p.begin(), p.end(), 0);
    // The last column has no rows below its pivot, so it is left out, and its pivot is not looked
    // at. That is why only regular matrices may come here.
    for (int k = 0; k + 1 < n; ++k) {
        // Every comparison with a NaN is false, and max_element keeps the first of equals. So a
        // NaN in front stays the pivot and one further down is passed over: for 1, NaN, 2 the
        // choice goes from row 0 straight to row 2.
        const auto smaller = [&](int r, int s) { return std::abs(a[r][k]) < std::abs(a[s][k]); };
        std::iter_swap(p.begin() + k, std::max_element(p.begin() + k, p.end(), smaller));
        const T reciprocal = 1 / a[p[k]][k];
        // A quotient and a product with the reciprocal may differ in the last bit, so the choice
        // belongs to the expected result. Order 4 uses reciprocals for k = 0 and 1 and divides for
        // k = 2; orders 2 and 7 never divide.
        const bool divides = k == n - 2 && n >= 3 && n <= 6;
        for (int i = k + 1; i < n; ++i) {
            T& multiplier = a[p[i]][k];
            multiplier = divides ? multiplier / a[p[k]][k] : multiplier * reciprocal;
            // The multiplier is a reference into column k and stays there as the element of the
            // lower factor; the update starts at k + 1 and so leaves it alone.
            for (int j = k + 1; j < n; ++j) a[p[i]][j] -= a[p[k]][j] * multiplier;
        }
    }
    return p;
}

// Multiplies the factors and compares with the rows of the matrix in their new order, which shows
// that the reference itself is right before anything is held against it.
template <class T> void expectProduct(const Rows<T>& factors, const Order& p, const Rows<T>& matrix) {
    const int n = p.size();
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) {
            // The lower factor has ones on its diagonal that are not stored. On and above the
            // diagonal the term k = i is therefore the upper element itself, and the loop adds the
            // terms before it. Below the diagonal the sum starts from zero and runs through k = j.
            T product = i <= j ? factors[p[i]][j] : 0;
            for (int k = 0; k < std::min(i, j + 1); ++k) product += factors[p[i]][k] * factors[p[k]][j];
            // The bound is absolute, 96 epsilons for order 33, and so presumes elements of
            // moderate size.
            EXPECT_NEAR(product, matrix[p[i]][j], (30 + 2 * n) * epsilon<T>);
        }
}

TEST(LUDecomp, FactorsMatrices) {
    everywhere([]<class T, As as>() {
        for (int n : sizes)
            for (const Gaps& gap : gaps) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", " << gap);
                Objects<T, as, Kind::matrices> src(n, n, count, gap), dst(n, n, count, gap), inPlace(n, n, count, gap);
                fill(inPlace, src);
                // One entry more than needed, with a value that no row number here can reach,
                // shows whether the function writes past the last order.
                Order order(n * count + 1, 99), orderInPlace(n * count);
                ASSERT_EQ(call(decompMa, src, order.data(), dst, n, count), vmkmOk);
                ASSERT_EQ(call(decompMa, inPlace, orderInPlace.data(), inPlace, n, count), vmkmOk);
                EXPECT_EQ(order[n * count], 99);
                for (int k = 0; k < count; ++k) {
                    Rows<T> factors = rowsOf(src, k);
                    // The orders lie end to end, n entries for each member, and every one counts
                    // the rows of its own matrix from 0.
                    const Order p = factor(factors), own(&order[k * n], &order[k * n] + n);
                    expectProduct(factors, p, rowsOf(src, k));
                    EXPECT_EQ(own, p) << k;
                    // Equality of whole rows in their stored places also shows that the function
                    // permutes by the order alone and leaves the rows where they were.
                    EXPECT_EQ(rowsOf(dst, k), factors) << k;
                    EXPECT_EQ(rowsOf(inPlace, k), factors) << k;

                    Objects<T, as, Kind::matrix> one(n, n, 1, gap), result(n, n, 1, gap);
                    copyMember(one, src, k);
                    Order ownOrder(n);
                    ASSERT_EQ(call(decompM, one, ownOrder.data(), result, n), vmkmOk);
                    EXPECT_EQ(ownOrder, p) << k;
                    EXPECT_EQ(rowsOf(result, 0), factors) << k;
                    EXPECT_TRUE(result.gapsUntouched());
                    // Decomposes in place last, since this destroys the matrix that the call
                    // before it needed as its source.
                    ASSERT_EQ(call(decompM, one, ownOrder.data(), one, n), vmkmOk);
                    expectElements(one, result);
                }
                // The entry behind the orders is left out, for the order written in place has
                // none.
                EXPECT_EQ(orderInPlace, Order(order.begin(), order.end() - 1));
                EXPECT_TRUE(src.untouched() && dst.gapsUntouched() && inPlace.gapsUntouched());
            }
    });
}

// A NaN is a pivot where it stands first, and is not looked for elsewhere. Of equal elements the first is the pivot.
TEST(LUDecomp, ChoosesAmongEqualAndMissingNumbers) {
    everywhere([]<class T, As as>() {
        const T nan = std::numeric_limits<T>::quiet_NaN();
        const std::pair<std::vector<T>, int32_t> cases[] = {
            {{2, -2, 1}, 0}, {{1, -2, 2}, 1}, {{nan, 1, 2}, 0}, {{1, nan, 2}, 2}, {{-1, 1, nan}, 0}};
        // Orders 3 and 7 stand for the two ways in which factor() forms its last multiplier.
        for (const auto& [column, pivot] : cases)
            for (int n : {3, 7}) {
                Objects<T, as, Kind::matrices> src(n, n, 5), dst(n, n, 5);
                for (int k = 0; k < 5; ++k)
                    for (int i = 0; i < n; ++i) src.set(k, i, 0, i < 3 ? column[i] : 0);
                Order order(5 * n);
                call(decompMa, src, order.data(), dst, n, 5);
                // Only the first entry of each order is compared, and the status is not asked for:
                // the other columns have no part in this choice.
                for (int k = 0; k < 5; ++k) EXPECT_EQ(order[k * n], pivot) << k << " of order " << n;
            }
    });
}

// Where rounding makes the largest number of what overflows, nothing becomes infinite that would tell of it.
TEST(LUDecomp, IsRightWhateverOverflowsOnTheWay) {
    everywhere([]<class T, As as>() {
        for (int n : {3, 7}) {
            // The pivot is the largest power of two of the type. One and a half times as much is
            // still finite, twice that is not.
            const T pivot = std::ldexp(T(1), std::numeric_limits<T>::max_exponent - 1), huge = pivot * T(1.5);
            Objects<T, as, Kind::matrices> a(n, n, 5), dst(n, n, 5);
            for (int k = 0; k < a.count; ++k) {
                for (int i = 0; i < n; ++i)
                    for (int j = 0; j < n; ++j) a.set(k, i, j, i == j ? pivot : 0);
                // Rows 0 to 2 become (p, 0, -h), (0, p, h) and (p, p, h). Both multipliers of row
                // 2 are 1, and equal pivots leave the rows in order. The last element goes from h
                // to 2h, which overflows, and then back to h.
                for (int i : {0, 1}) a.set(k, 2, i, pivot);
                a.set(k, 0, 2, -huge);
                for (int i : {1, 2}) a.set(k, i, 2, huge);
            }
            std::vector<int32_t> order(n * a.count);
            {
                // Rounding toward zero turns the overflow into the largest finite number.
                // Subtracting h from that would leave about a third of h, with no infinity or NaN
                // as a sign. The braces end the life of the mode before the results are compared.
                const Mode mode(_MM_ROUND_TOWARD_ZERO);
                ASSERT_EQ(call(VMKM_ARRAYS(vmkmLUDecomp_ma), a, order.data(), dst, n, a.count), vmkmOk);
            }
            for (int k = 0; k < a.count; ++k) ASSERT_EQ(dst(k, 2, 2), huge) << "order " << n;  // 2 * huge - huge
        }
    });
}

// Two columns that are nearly equal leave a small pivot. It counts in the unit of its column, and for less beside a larger one.
TEST(LUDecomp, JudgesPivotsInTheUnitOfTheirColumn) {
    const struct {
        double first, second, pivot;  // the pivot in epsilons
        vmkmStatusCode status;
    } cases[] = {{.25, .25, 1, vmkmErrSingularMatrix}, {.25, .25, 2, vmkmOk}, {1, .25, 2, vmkmErrSingularMatrix}, {1, .25, 4, vmkmOk}};
    everywhere([&]<class T, As as>() {
        for (const auto& [first, second, pivot, status] : cases) {
            Objects<T, as, Kind::matrix> a(2, 2, 1);
            // The first column has two equal elements, so the multiplier is 1 and the last pivot
            // is second * pivot * epsilon. The second and third cases both leave half an epsilon:
            // it is accepted beside a first pivot of .25 and refused beside one of 1.
            const T elements[] = {T(first), T(second), T(first), T(second * (1 + pivot * epsilon<T>))};
            fill(a, [&](int, int i, int j) { return elements[2 * i + j]; });
            EXPECT_EQ(call(decompM, a, Order(2).data(), a, 2), status) << first << ' ' << pivot;
        }
    });
}

// The last pivot is the square of `small`, in the units of its column: alone, and among regular matrices.
TEST(LUDecomp, RefusesAPivotThatVanishes) {
    everywhere([]<class T, As as>() {
        // Elimination leaves about -0.6 * u * u as the last pivot. For float, 1e-23 gives 6e-47,
        // which rounds to zero, and 1e-21 gives 6e-43, which is subnormal but not zero. For double
        // the products are near 6e-341 and 6e-311.
        const T small = single<T> ? 1e-23 : 1e-170, larger = single<T> ? 1e-21 : 1e-155;
        for (const auto& [u, status] : {std::pair{small, vmkmErrSingularMatrix}, {larger, vmkmOk}})
            for (int count : {1, 9}) {
                Objects<T, as, Kind::matrices> src(3, 3, count), dst(3, 3, count);
                // Of nine members the fifth is changed, so the one status for the whole array has
                // to come from a matrix in the middle.
                setRows(src, count / 2, Rows<T>{{2, 1, u}, {1, 3, u}, {u, u, 0}});
                Order order(3 * count);
                EXPECT_EQ(call(decompMa, src, order.data(), dst, 3, count), status) << count;
                if (status == vmkmOk) {
                    EXPECT_NE(dst(count / 2, 2, 2), 0);
                }
            }
    });
}

// ---- Solution

struct Sums {  // in steps of so many products to so many partial sums, from a column on that is a multiple of `boundary`
    size_t step, partials, boundary = 1;

    template <class T> T operator()(int first, const std::vector<T>& terms) const {
        // Terms before the first multiple of the boundary are added one by one. With a boundary of
        // 2, a sum from column 3 has one such term and a sum from column 4 has none. The minimum
        // covers sums that end before the boundary.
        const size_t before = std::min((boundary - first % boundary) % boundary, terms.size());
        const auto begin = terms.begin() + before;
        // The sum of the leading terms is the start value for the steps. T(0) keeps that addition
        // in the type of the elements.
        return inSteps(step, partials, std::vector<T>(begin, terms.end()), std::accumulate(terms.begin(), begin, T(0)));
    }
};
// Chooses by the way of calling, not by the order of the matrix. A description by elements comes
// first, because for it neither the array nor adjacent elements make a difference.
template <class T, As as> Sums sumsOf(bool array, bool adjacent) {
    if (as == As::perElement) return {single<T> ? 4u : 8u, 4, 2};
    if (array) return adjacent ? Sums{8, 8} : Sums{2, 2};
    // The boundary is a number of elements that fill 16 bytes: 4 floats or 2 doubles.
    if (adjacent) return {8, 8, 16 / sizeof(T)};
    return {8, single<T> ? 8u : 4u};
}

// Solves by forward and then backward substitution. In both passes x holds finished unknowns on
// the side that is read, and the row being solved reads nothing else of it.
template <class T> std::vector<T> solve(const Rows<T>& a, const Order& p, const std::vector<T>& b, bool byReciprocals, Sums sums) {
    const int n = p.size();
    std::vector<T> x(n);
    // Takes the products of row i with the unknowns from first to end away from a number. Orders 3
    // to 6 subtract term by term, the others add all terms up and subtract once.
    const auto subtract = [&](T from, int i, int first, int end, int startWith) {
        std::vector<T> terms;
        for (int j = first; j < end; ++j) terms.push_back(a[p[i]][j] * x[j]);
        if (n < 3 || n > 6) return end > first ? from - sums(first, terms) : from;
        // Begins with the term startWith and takes those before it at the end. In the backward
        // pass for order 4, row 0 has the terms of columns 1, 2, 3 and subtracts them as 3, 1, 2.
        // The last row has no terms and a startWith of -1, hence the test for empty.
        std::rotate(terms.begin(), terms.begin() + (terms.empty() ? 0 : startWith), terms.end());
        for (T term : terms) from -= term;
        return from;
    };
    // The right side is permuted here, by reading b through p; the unknowns themselves are in
    // their natural order. The diagonal of the lower factor is one, so nothing is divided.
    for (int i = 0; i < n; ++i) x[i] = subtract(b[p[i]], i, 0, i, i > 0);
    for (int i = n - 1; i >= 0; --i) {
        const T y = subtract(x[i], i, i + 1, n, n == 3 ? 0 : n - i - 2);
        // Multiplying by the reciprocal rounds twice and dividing once, so the caller has to say
        // which of them the function under test uses.
        x[i] = byReciprocals && n >= 3 && n <= 6 ? y * (1 / a[p[i]][i]) : y / a[p[i]][i];
    }
    return x;
}

constexpr int ordersOfSystems[] = {1, 2, 3, 4, 5, 6, 7, 12, 29, 40};

// Makes every matrix well-conditioned, and such that its rows change places.
template <class Matrices> void makeRegular(Matrices& a) {
    // Adds twice the order to one element of each row: the next column's, and column 0 in the last
    // row. For order 3 that is 6 in columns 1, 2 and 0, so with small elements otherwise the pivot
    // rows are 2, 0, 1.
    fill(a, [&](int k, int i, int j) { return a(k, i, j) + ((i + 1) % a.rows == j ? 2 * a.rows : 0); });
}
// Puts the factors in the place of each matrix.
template <class Matrices> Order factorAll(Matrices& matrices) {
    Order orders;
    for (int k = 0; k < matrices.count; ++k) {
        auto rows = rowsOf(matrices, k);
        const Order p = factor(rows);
        // The rows go back to their old places, and only the order tells which of them is which
        // pivot row.
        setRows(matrices, k, rows);
        orders.insert(orders.end(), p.begin(), p.end());
    }
    return orders;
}

TEST(LUBackSubst, SolvesOneSystem) {
    everywhere([]<class T, As as>() {
        for (int n : ordersOfSystems)
            for (const Gaps& gap : gaps) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", " << gap);
                Objects<T, as, Kind::matrices> matrices(n, n, count, gap);
                Objects<T, as, Kind::matrix> factors(n, n, 1, gap);
                Objects<T, as, Kind::vector> b(1, n, 1, gap), x(1, n, 1, gap);
                makeRegular(matrices);
                for (int k = 0; k < count; ++k) {
                    copyMember(factors, matrices, k);
                    const Order p = factorAll(factors);
                    ASSERT_EQ(call(solveMv, factors, p.data(), b, x, n), vmkmOk);
                    EXPECT_TRUE(x.gapsUntouched());
                    const std::vector<T> solution = rowsOf(x, 0)[0];
                    // Single systems divide by the pivots, even for orders 3 to 6.
                    EXPECT_EQ(solution, solve(rowsOf(factors, 0), p, rowsOf(b, 0)[0], false, sumsOf<T, as>(false, !gap.elem))) << k;
                    for (int i = 0; i < n; ++i) {
                        const std::vector<T> row = rowsOf(matrices, k)[i];
                        // Multiplies the solution by the matrix as it was before factoring. This
                        // catches a mistake that solve() and the function might have in common.
                        EXPECT_NEAR(std::inner_product(row.begin(), row.end(), solution.begin(), T(0)), b(0, 0, i), 50 * epsilon<T>);
                    }
                    fill(x, b);
                    ASSERT_EQ(call(solveMv, factors, p.data(), x, x, n), vmkmOk);
                    EXPECT_EQ(rowsOf(x, 0)[0], solution) << "in place: " << k;
                }
            }
    });
}

TEST(LUBackSubst, SolvesSystemsWithOneMatrixAndWithMany) {
    everywhere([]<class T, As as>() {
        for (int n : ordersOfSystems)
            for (const Gaps& gap : gaps) {
                SCOPED_TRACE(testing::Message() << "order " << n << ", " << gap);
                Objects<T, as, Kind::matrices> factors(n, n, count, gap);
                Objects<T, as, Kind::matrix> one(n, n, 1, gap);
                Objects<T, as, Kind::vectors> b(1, n, count, gap), x(1, n, count, gap);
                makeRegular(factors);
                const Order orders = factorAll(factors);
                copyMember(one, factors, 0);
                const auto expectSolutions = [&](bool shared, const auto& solutions) {
                    for (int k = 0; k < count; ++k) {
                        // With a shared matrix every member reads the factors and the order of
                        // member 0. The same flag tells solve() to use reciprocals, which orders 3
                        // to 6 do only there.
                        const int f = shared ? 0 : k;
                        const Order p(&orders[f * n], &orders[f * n] + n);
                        const Sums sums = sumsOf<T, as>(true, !gap.elem);
                        EXPECT_EQ(rowsOf(solutions, k)[0], solve(rowsOf(factors, f), p, rowsOf(b, k)[0], shared, sums)) << k;
                    }
                };
                ASSERT_EQ(call(solveMava, factors, orders.data(), b, x, n, count), vmkmOk);
                expectSolutions(false, x);
                ASSERT_EQ(call(solveMva, one, orders.data(), b, x, n, count), vmkmOk);
                expectSolutions(true, x);
                EXPECT_TRUE(x.gapsUntouched() && b.untouched());

                // In place.
                Objects<T, as, Kind::vectors> shared(1, n, count, gap), each(1, n, count, gap);
                // Each call in place overwrites its right sides, so each gets a copy and b stays
                // for the expected values.
                fill(shared, b);
                fill(each, b);
                call(solveMva, one, orders.data(), shared, shared, n, count);
                call(solveMava, factors, orders.data(), each, each, n, count);
                expectSolutions(true, shared);
                expectSolutions(false, each);
            }
    });
}

TEST(LUBackSubst, DividesByZeroWithoutAWord) {
    everywhere([]<class T, As as>() {
        for (int n : {3, 7}) {
            Objects<T, as, Kind::matrix> factors(n, n, 1);
            Objects<T, as, Kind::vectors> b(1, n, 5), x(1, n, 5);
            // Only the diagonal is set: ones, and a zero in the last row. The last unknown comes
            // first in the backward pass and is divided by that zero.
            for (int i = 0; i < n; ++i) factors.set(0, i, i, i < n - 1);
            // The last numerator must not come to zero as well, since 0 / 0 is a NaN, for which
            // isinf is false.
            for (int k = 0; k < 5; ++k) b.set(k, 0, n - 1, 50);
            Order order(n);
            std::iota(order.begin(), order.end(), 0);
            EXPECT_EQ(call(solveMva, factors, order.data(), b, x, n, 5), vmkmOk);
            for (int k = 0; k < 5; ++k) EXPECT_TRUE(std::isinf(x(k, 0, n - 1))) << k;
        }
    });
}

// A pivot whose reciprocal overflows.
TEST(LUBackSubst, KeepsTheDigitsOfSmallNumbers) {
    everywhere([]<class T, As as>() {
        const int n = 3, count = 5, least = std::numeric_limits<T>::min_exponent;
        Objects<T, as, Kind::matrix> factors(n, n, 1);
        Objects<T, as, Kind::vectors> b(1, n, count), x(1, n, count);
        fill(factors, [](int, int i, int j) { return i == j; });
        // For float the pivot is 2^-130, and its reciprocal 2^130 is beyond the largest finite
        // number; for double the same holds with 2^-1026. The quotient is about 1.345 / 8, quite
        // ordinary.
        factors.set(0, 2, 2, std::ldexp(T(1), least - 5));
        for (int k = 0; k < count; ++k) b.set(k, 0, 2, std::ldexp(T(1.345), least - 8));
        EXPECT_EQ(call(solveMva, factors, Order{0, 1, 2}.data(), b, x, n, count), vmkmOk);
        // Order 3 with a shared matrix is a case for reciprocals in solve(), but here the bits of
        // the true quotient are asked for. The rest of the matrix is the identity, so the
        // numerator is b itself.
        for (int k = 0; k < count; ++k) EXPECT_EQ(x(k, 0, 2), b(k, 0, 2) / factors(0, 2, 2));
    });
}

// ---- Threads and arguments

TEST(LU, GivesTheSameBitsOnAnyNumberOfThreads) {
    everywhere([]<class T, As as>() {
        // An odd number of members that is no multiple of four either leaves an incomplete group
        // at the end.
        const int n = 4, count = 50003;
        Objects<T, as, Kind::matrices> src(n, n, count), factors(n, n, count);
        Objects<T, as, Kind::matrix> one(n, n, 1);
        Objects<T, as, Kind::vectors> b(1, n, count), each(1, n, count), shared(1, n, count);
        Order orders(n * count);
        const auto run = [&] {
            EXPECT_EQ(call(decompMa, src, orders.data(), factors, n, count), vmkmOk);
            copyMember(one, factors, 0);
            call(solveMava, factors, orders.data(), b, each, n, count);
            call(solveMva, one, orders.data(), b, shared, n, count);
        };
        expectSameOnSeveralThreads(run, factors, orders, each, shared);

        // A column of zeros makes the very last matrix singular. Its status has to reach the
        // caller whichever thread meets it.
        for (int i = 0; i < n; ++i) src.set(count - 1, i, 0, 0);
        onSeveralThreads([&] { ASSERT_EQ(call(decompMa, src, orders.data(), factors, n, count), vmkmErrSingularMatrix); });
    });
}

TEST(LU, StaysOnItsThreadUpToItsLimit) {
    everywhere([]<class T, As as>() {
        // Builds new operands for every question, because the calls work in place. The order is
        // all zeros, which is no permutation but holds valid row numbers; the solutions are not
        // looked at.
        const auto questions = [](int n, int count, const auto& run) {
            Objects<T, as, Kind::matrices> matrices(n, n, count);
            Objects<T, as, Kind::vectors> vectors(1, n, count);
            Order order(n * count);
            return questionsForThreads([&] { run(matrices, vectors, order.data(), n, count); });
        };
        const auto decomp = [](auto& matrices, auto&, int32_t* order, int n, int count) {
            call(decompMa, matrices, order, matrices, n, count);
        };
        const auto solveEach = [](auto& matrices, auto& vectors, int32_t* order, int n, int count) {
            call(solveMava, matrices, order, vectors, vectors, n, count);
        };
        const auto solveShared = [](auto&, auto& vectors, int32_t* order, int n, int count) {
            Objects<T, as, Kind::matrix> matrix(n, n, 1);
            call(solveMva, matrix, order, vectors, vectors, n, count);
        };
        // Each pair of lines encloses a limit from both sides: 10 matrices of order 10 ask for no
        // threads, 11 ask once. A change of a limit in the library has to move its pair here.
        EXPECT_EQ(questions(10, 10, decomp), 0);
        EXPECT_EQ(questions(10, 11, decomp), 1);
        EXPECT_EQ(questions(6, 25, solveEach), 0);
        EXPECT_EQ(questions(6, 26, solveEach), 1);
        EXPECT_EQ(questions(2, 174, solveShared), 0);
        EXPECT_EQ(questions(2, 175, solveShared), 1);
    });
}

TEST(LU, ReportsTheFirstFault) {
    expectChecksOfAll(decompM, decompMa, solveMv, solveMva, solveMava);
    everywhere([]<class T, As as>() {
        Objects<T, as, Kind::matrices> matrices(1, 1, 1), factors(1, 1, 1);
        Objects<T, as, Kind::vectors> vectors(1, 1, 1), solutions(1, 1, 1);
        Objects<T, as, Kind::matrix> matrix(1, 1, 1), factorsOfOne(1, 1, 1);
        Objects<T, as, Kind::vector> vector(1, 1, 1), solution(1, 1, 1);
        int32_t order[1] = {};
        // The lambdas below give functions with different parameters one common form: whether the
        // order is given, the size, and the count. Those for single objects ignore the count.
        const auto at = [&](bool given) { return given ? order : nullptr; };
        const auto decomposeAll = [&](bool given, int n, int count) { return call(decompMa, matrices, at(given), factors, n, count); };
        const auto solveEach = [&](bool given, int n, int count) {
            return call(solveMava, matrices, at(given), vectors, solutions, n, count);
        };
        const auto solveShared = [&](bool given, int n, int count) {
            return call(solveMva, matrix, at(given), vectors, solutions, n, count);
        };
        const auto decompose = [&](bool given, int n, int) { return call(decompM, matrix, at(given), factorsOfOne, n); };
        const auto solveOne = [&](bool given, int n, int) { return call(solveMv, matrix, at(given), vector, solution, n); };
        expectFaultsInOrder(decomposeAll, matrices, factors);
        expectFaultsInOrder(solveEach, matrices, vectors, solutions);
        // The shared matrix is checked in a call of its own, apart from the arrays.
        expectFaultsInOrder(solveShared, vectors, solutions);
        expectFaultsInOrder(solveShared, matrix);
        expectFaultsInOrder(decompose, matrix, factorsOfOne);
        expectFaultsInOrder(solveOne, matrix, vector, solution);
    });
}

}  // namespace
