// QR decompositions and the solution of linear systems with them.
#include <bit>
#include <cmath>
#include <limits>
#include <string>

#include "faults.h"
#include "mode.h"
#include "objects.h"

namespace {

// The suffix tells the operands. The m and mv forms take one matrix or one right side and no
// count. The ma form takes a count of matrices, mva solves many right sides with one
// decomposition, and mava pairs right side k with decomposition k.
constexpr auto decompM = VMKM_SINGLES(vmkmQRDecomp_m);
constexpr auto decompMa = VMKM_ARRAYS(vmkmQRDecomp_ma);
constexpr auto solveMv = VMKM_SINGLES(vmkmQRBackSubst_mv);
constexpr auto solveMva = VMKM_ARRAYS(vmkmQRBackSubst_mva);
constexpr auto solveMava = VMKM_ARRAYS(vmkmQRBackSubst_mava);

struct Size {
    int width, height;
    bool small() const { return width == height && width >= 3 && width <= 6; }  // computed without scratch memory
    // The last column of a square matrix has nothing below its diagonal to remove, so it needs no
    // reflection: 4 x 4 has three, 3 wide and 4 high also three, and 1 x 1 none.
    int reflections() const { return width == height ? width - 1 : width; }
};
// Width comes first and never exceeds height, which the routines reject as a shape mismatch.
const Size sizes[] = {{1, 1}, {2, 2}, {3, 3}, {4, 4},  {5, 5},  {6, 6},    {7, 7},   {13, 13},
                      {1, 4}, {3, 4}, {5, 6}, {6, 20}, {9, 11}, {2, 1100}, {33, 33}, {13, 100}};
const Gaps someGaps[] = {{}, {.row = 1, .object = 1, .shift = 1}, {.elem = 1, .row = 1}, inPlanes};
// Must stay above 2, as tests below address members 1 and 2 directly.
constexpr int count = 7;  // a group in vector registers, and some behind it

// Every other matrix starts with a negative element: the reflections have a choice of signs.
template <class T, As as, Kind kind> void makeRegular(Objects<T, as, kind>& a) {
    // Adding the number of columns to the magnitude keeps the diagonal away from zero: with 3
    // columns, 0.5 becomes 3.5 where k + j is even and -3.5 where it is odd.
    for (int k = 0; k < a.count; ++k)
        for (int j = 0; j < a.columns; ++j) a.set(k, j, j, ((k + j) % 2 ? -1 : 1) * (std::abs(a(k, j, j)) + a.columns));
    a.remember();
}

// H_0 ... H_(m-1) times a column, or H_(m-1) ... H_0.
template <class Factor> void reflect(const Factor& qr, int k, std::vector<double>& column, bool inverse) {
    const int m = Size{qr.columns, qr.rows}.reflections();
    for (int r = 0; r < m; ++r) {
        // The factor nearest the column acts first. With m = 3 the plain product therefore runs j
        // = 2, 1, 0, which applies Q, and the inverse runs 0, 1, 2, which applies its transpose.
        const int j = inverse ? r : m - 1 - r;
        // The vector of reflection j has an unstored 1 in row j and its other elements below the
        // diagonal of column j. Both sums start with the term of that 1, so norm is at least 1 and
        // can be divided by. With the vector (1, 1), the column (3, 1) gives norm 2 and dot 4, and
        // becomes (-1, -3).
        double norm = 1, dot = column[j];
        for (int i = j + 1; i < qr.rows; ++i) {
            // The cast makes the product in double, so that for float the check adds little
            // rounding of its own.
            norm += double(qr(k, i, j)) * qr(k, i, j);
            dot += qr(k, i, j) * column[i];
        }
        column[j] -= 2 / norm * dot;
        for (int i = j + 1; i < qr.rows; ++i) column[i] -= 2 / norm * dot * qr(k, i, j);
    }
}

TEST(QRDecomposition, GivesTheReflectionsThatMakeTheMatrixTriangular) {
    everywhere([]<class T, As as>() {
        for (const Size& size : sizes)
            for (const Gaps& gaps : someGaps) {
                const auto [width, height] = size;
                SCOPED_TRACE(testing::Message() << width << " x " << height << ", " << gaps);
                Objects<T, as, Kind::matrices> a(height, width, count, gaps), qr(height, width, count, gaps);
                Objects<T, as, Kind::matrix> one(height, width, 1, gaps);
                makeRegular(a);
                // The element behind the needed height is a guard: its 99 must survive the call.
                std::vector<T> scratch(height + 1, 99);
                ASSERT_EQ(call(decompMa, a, scratch.data(), qr, width, height, count), vmkmOk);
                EXPECT_TRUE(a.untouched() && qr.gapsUntouched());
                EXPECT_EQ(scratch[height], 99);
                for (int k = 0; k < count; ++k) {
                    // Without a reflection, as in 1 x 1, there is no choice of sign to check.
                    if (size.reflections() > 0) {
                        // The diagonal of R must take the sign opposite to the element it
                        // replaces. A first column (3, 4) gives -5, so the vector starts with 3 +
                        // 5 = 8 instead of 3 - 5 = -2, and 4 / 8 = 0.5 is stored below the
                        // diagonal.
                        EXPECT_LT(qr(k, 0, 0) * a(k, 0, 0), 0) << "the sign that cancels digits: member " << k;
                    }
                    for (int j = 0; j < width; ++j) {
                        std::vector<double> column(height);
                        // Only rows up to j belong to R; what is stored below them describes the
                        // reflection, so the rest of the column stays zero. Multiplying by Q must
                        // then give column j of the input.
                        for (int i = 0; i <= j; ++i) column[i] = qr(k, i, j);
                        reflect(qr, k, column, false);
                        // The allowance grows with the size: 3 wide and 4 high gets 4 * (64 + 4 +
                        // 9) = 308 epsilon.
                        for (int i = 0; i < height; ++i)
                            ASSERT_NEAR(column[i], a(k, i, j), 4 * (64 + height + 3 * width) * epsilon<T>) << k << ' ' << i << ' ' << j;
                    }
                }

                // A single matrix gets the same bits, in place too.
                copyMember(one, a, 1);
                ASSERT_EQ(call(decompM, one, scratch.data(), one, width, height), vmkmOk);
                expectElements(one, [&](int, int i, int j) { return qr(1, i, j); });
                // This overwrites the input, so it has to follow the comparisons with a and the
                // copy of member 1.
                ASSERT_EQ(call(decompMa, a, scratch.data(), a, width, height, count), vmkmOk);
                expectElements(a, qr);
            }
    });
}

// A parabola through points from 0 to 0.01, beside matrices that need no second look.
TEST(QRDecomposition, TakesColumnsOfSmallNumbers) {
    everywhere([]<class T, As as>() {
        for (int height : {4, 10, 500}) {
            Objects<T, as, Kind::matrices> a(height, 3, count), qr(height, 3, count);
            makeRegular(a);
            // Member 2 gets the columns 1, x and x * x. With height 4, only about 1.1e-5 in each
            // row of the third column is independent of the first two. Its sum of squares, about
            // 5e-10, is far below the epsilon of float, yet the matrix must be accepted.
            for (int i = 0; i < height; ++i) {
                const T x = T(0.01) * i / (height - 1);
                a.set(2, i, 0, 1);
                a.set(2, i, 1, x);
                a.set(2, i, 2, x * x);
            }
            std::vector<T> scratch(height);
            ASSERT_EQ(call(decompMa, a, scratch.data(), qr, 3, height, count), vmkmOk) << height;
            // With the third column equal to the second, nothing independent remains to divide by,
            // and this one member must make the whole call report it.
            for (int i = 0; i < height; ++i) a.set(2, i, 2, a(2, i, 1));
            EXPECT_EQ(call(decompMa, a, scratch.data(), qr, 3, height, count), vmkmErrZeroDivisor) << height;
        }
    });
}

// The last column of a square matrix may reach the end of the range: its part of R is as large, and must not overflow on the way.
TEST(QRDecomposition, TakesALastColumnOfLargeNumbers) {
    everywhere([]<class T, As as>() {
        for (int n : {2, 3, 4, 7, 33})
            for (int rounding : {_MM_ROUND_NEAREST, _MM_ROUND_TOWARD_ZERO}) {
                Objects<T, as, Kind::matrices> a(n, n, count), large(n, n, count);
                makeRegular(a);
                for (int k = 0; k < count; ++k) a.set(k, 0, n - 1, 2 * n);  // the first reflection subtracts about twice as much
                // The top element 2 * n becomes two thirds of the maximum. Subtracting about twice
                // that leaves a result that fits, although the subtracted amount, about four
                // thirds of the maximum, does not.
                const T factor = std::numeric_limits<T>::max() / (3 * n);
                // Scaling the last column scales only the last column of R, so a serves as the
                // reference. The copy must be made before a is decomposed in place.
                fill(large, [&](int k, int i, int j) { return j < n - 1 ? a(k, i, j) : a(k, i, j) * factor; });
                std::vector<T> scratch(n);
                // When rounding toward zero, an overflow gives the largest finite number instead
                // of infinity, so looking for infinity alone would not notice it.
                const Mode mode(rounding);
                ASSERT_EQ(call(decompMa, a, scratch.data(), a, n, n, count), vmkmOk);
                ASSERT_EQ(call(decompMa, large, scratch.data(), large, n, n, count), vmkmOk);
                for (int k = 0; k < count; ++k)
                    for (int i = 0; i < n; ++i)
                        ASSERT_NEAR(large(k, i, n - 1) / factor, a(k, i, n - 1), 4 * (64 + 4 * n) * epsilon<T>) << n;
            }
    });
}

// The terms of a sum in an order written as digits.
template <class T> T added(const std::string& order, const std::vector<T>& terms) {
    // Adding one term at a time in T reproduces each rounding: "102" means (t1 + t0) + t2. The
    // order needs at least one digit.
    T sum = terms[order[0] - '0'];
    for (size_t t = 1; t < order.size(); ++t) sum += terms[order[t] - '0'];
    return sum;
}

enum class Operands { mv, mva, mava };
// Digit 0 stands for the reflection's own row and digit i for the i-th row below it. For n = 5 and
// reflection 1, three rows are below, so mv adds in the order "3012" and mva in the order "1023".
std::string dotOrder(Operands operands, bool strided, int n, int reflection) {
    const int below = n - 1 - reflection;
    const std::string nextRowFirst[] = {"", "10", "102", "1023", "10234", "102345"};
    const std::string lastRowFirst[] = {"", "10", "201", "3012", "40123", "501234"};
    if (n == 3) return nextRowFirst[below];
    const char* const ofFirst[] = {"1230", "34012", "354012"};
    // Order 3 has returned already, so n - 4 lies between 0 and 2.
    if (strided && reflection == 0 && operands == Operands::mva) return ofFirst[n - 4];
    // Only mv and mava get here with these conditions, as mva has returned its own order above.
    if (strided && reflection == 0 && n == 6) return "534012";
    return operands == Operands::mva ? nextRowFirst[below] : lastRowFirst[below];
}

// Of orders 3 to 6, in the fixed order of operations.
template <class T, class Factor, class B>
std::vector<T> solution(Operands operands, bool strided, const Factor& qr, int m, const B& b, int k) {
    // All steps stay in T, because the caller compares the result for equality: regrouping any
    // expression here can change the last bit.
    const int n = qr.rows;
    std::vector<T> y(n), x(n), s(n);
    for (int i = 0; i < n; ++i) y[i] = b(k, 0, i);
    for (int j = 0; j < n - 1; ++j) {
        std::vector<T> squares = {1}, products = {y[j]};
        for (int i = j + 1; i < n; ++i) {
            squares.push_back(qr(m, i, j) * qr(m, i, j));
            products.push_back(qr(m, i, j) * y[i]);
        }
        // The quotient is formed before the multiplication, and the squares keep the unstrided mv
        // order whatever the operands are.
        s[j] = added(dotOrder(operands, strided, n, j), products) * (-2 / added(dotOrder(Operands::mv, false, n, j), squares));
        // Row j itself is not updated: its share, s[j] times the unstored 1, is added only during
        // the back substitution.
        for (int i = j + 1; i < n; ++i) y[i] += qr(m, i, j) * s[j];
    }
    x[n - 1] = y[n - 1] / qr(m, n - 1, n - 1);
    // This row adds its s last, whereas the rows above it start from s + y. The last row has no
    // reflection and so no s.
    x[n - 2] = (y[n - 2] - qr(m, n - 2, n - 1) * x[n - 1] + s[n - 2]) / qr(m, n - 2, n - 2);
    for (int i = n - 3; i >= 0; --i) {
        T rest = s[i] + y[i];
        // Above order 3 the last column is subtracted first, then the others from left to right:
        // row 0 of order 5 takes columns 4, 1, 2, 3, and row 0 of order 3 takes 1, 2.
        if (n > 3) rest -= qr(m, i, n - 1) * x[n - 1];
        for (int j = i + 1; j < (n > 3 ? n - 1 : n); ++j) rest -= qr(m, i, j) * x[j];
        x[i] = rest / qr(m, i, i);
    }
    return x;
}

// That R x is what the transpose of Q makes of b, in the rows that R has.
template <class Factor, class B, class X> void expectSolution(const Factor& qr, int m, const B& b, const X& x, int k) {
    std::vector<double> rest(qr.rows);
    for (int i = 0; i < qr.rows; ++i) rest[i] = b(k, 0, i);
    reflect(qr, m, rest, true);
    // In a tall system the rows past the width hold the part of b that no x can reduce, so they
    // are not expected to vanish.
    for (int i = 0; i < qr.columns; ++i) {
        for (int j = i; j < qr.columns; ++j) rest[i] -= double(qr(m, i, j)) * x(k, 0, j);
        ASSERT_NEAR(rest[i], 0, (32 + qr.rows) * epsilon<typename X::Element>) << "equation " << i << " of member " << k;
    }
}

TEST(QRSolution, SolvesOrMinimises) {
    everywhere([]<class T, As as>() {
        for (const Size& size : sizes)
            for (const Gaps& gaps : someGaps) {
                const auto [width, height] = size;
                SCOPED_TRACE(testing::Message() << width << " x " << height << ", " << gaps);
                Objects<T, as, Kind::matrices> qr(height, width, count, gaps);
                Objects<T, as, Kind::matrix> one(height, width, 1, gaps);
                Objects<T, as, Kind::vectors> b(1, height, count, gaps), x(1, width, count, gaps);
                Objects<T, as, Kind::vector> v(1, height, 1, gaps), u(1, width, 1, gaps);
                makeRegular(qr);
                makeRegular(one);
                std::vector<T> scratch(height);
                ASSERT_EQ(call(decompMa, qr, scratch.data(), qr, width, height, count), vmkmOk);
                ASSERT_EQ(call(decompM, one, scratch.data(), one, width, height), vmkmOk);

                const auto expect = [&](Operands operands, const auto& factors, const auto& given, auto& solved, const auto& solve) {
                    // Refilling keeps a solve from relying on what the previous one left. The
                    // length does not change, so the pointer s taken below stays valid.
                    scratch.assign(height, 99);
                    ASSERT_EQ(solve(), vmkmOk);
                    EXPECT_TRUE(solved.gapsUntouched() && given.untouched());
                    for (int k = 0; k < solved.count; ++k) {
                        // A single decomposition serves all right sides; otherwise member k goes
                        // with right side k.
                        const int m = factors.count > 1 ? k : 0;
                        expectSolution(factors, m, given, solved, k);
                        // The exact order of operations is reproduced only for square orders 3 to
                        // 6; other sizes are held to the tolerance alone.
                        if (!size.small()) continue;
                        const auto exact = solution<T>(operands, gaps.elem && as != As::perElement, factors, m, given, k);
                        for (int j = 0; j < width; ++j) ASSERT_EQ(solved(k, 0, j), exact[j]) << int(operands) << k << j;
                    }
                };
                T* const s = scratch.data();
                const auto expectInPlace = [&, height = height](const auto& given, const auto& solved, const auto& solve) {
                    // In place, the vector has to be as long as the right side, and the solution
                    // fills only its first width elements.
                    std::remove_cvref_t<decltype(given)> both(1, height, given.count, gaps);
                    fill(both, given);
                    ASSERT_EQ(solve(both), vmkmOk);
                    expectElements(solved, both);
                };
                // Each in-place check compares with the result that the line before it left in u
                // or x, so the pairs must stay together.
                expect(Operands::mv, one, v, u, [&] { return call(solveMv, one, s, v, u, width, height); });
                expectInPlace(v, u, [&](auto& both) { return call(solveMv, one, s, both, both, width, height); });
                expect(Operands::mva, one, b, x, [&] { return call(solveMva, one, s, b, x, width, height, count); });
                expectInPlace(b, x, [&](auto& both) { return call(solveMva, one, s, both, both, width, height, count); });
                expect(Operands::mava, qr, b, x, [&] { return call(solveMava, qr, s, b, x, width, height, count); });
                expectInPlace(b, x, [&](auto& both) { return call(solveMava, qr, s, both, both, width, height, count); });
            }
    });
}

TEST(QRSolution, TellsWhatIsLeftOfOneRightSide) {
    everywhere([]<class T, As as>() {
        Objects<T, as, Kind::matrix> line(3, 2, 1);
        Objects<T, as, Kind::vector> y(1, 3, 1), x(1, 2, 1);
        for (const T unit : {T(1), std::numeric_limits<T>::max() / 3 * 2}) {  // with the large one, numbers overflow on the way
            // The columns are (1, 1, 1) and (0, 1, 2). They are filled anew for each unit because
            // the decomposition overwrites them.
            fill(line, [](int, int i, int j) { return j ? i : 1; });
            fill(y, [=](int, int, int i) { return i < 2 ? unit : -unit; });  // the best line misses it by 1/3, -2/3, 1/3
            T scratch[3];
            ASSERT_EQ(call(decompM, line, scratch, line, 2, 3), vmkmOk);
            ASSERT_EQ(call(solveMv, line, scratch, y, x, 2, 3), vmkmOk);
            // Three equations less two unknowns leave a single element behind the solution's rows,
            // whose magnitude is the length of the residual: sqrt(1/9 + 4/9 + 1/9) = sqrt(6) / 3.
            // Its sign depends on the reflections, hence the absolute value.
            EXPECT_NEAR(std::abs(scratch[2] / unit), std::sqrt(6.) / 3, 4 * epsilon<T>);
        }
    });
}

// ---- Threads and arguments

TEST(QR, IsTheSameOnAnyNumberOfThreads) {
    everywhere([]<class T, As as>() {
        for (const auto& [width, height, count] : {std::tuple{4, 4, 20001}, {3, 5, 20001}, {40, 40, 301}}) {
            Objects<T, as, Kind::matrices> a(height, width, count), qr(height, width, count);
            Objects<T, as, Kind::matrix> one(height, width, 1);
            Objects<T, as, Kind::vectors> b(1, height, count), x(1, width, count), y(1, width, count);
            makeRegular(a);
            makeRegular(one);
            T scratch[40];
            // Decomposed once, outside run: repeating it in place would take the factors for a new
            // matrix.
            call(decompM, one, scratch, one, width, height);
            vmkmStatusCode status;
            // Inputs and outputs are separate, so every repetition starts from the same numbers.
            // Only the status of the decomposition is kept.
            const auto run = [&] {
                status = call(decompMa, a, scratch, qr, width, height, count);
                call(solveMva, one, scratch, b, x, width, height, count);
                call(solveMava, qr, scratch, b, y, width, height, count);
            };
            expectSameOnSeveralThreads(run, qr, x, y);
            EXPECT_EQ(status, vmkmOk);
            // A zero first column in the middle member, 10000 of 20001, allows no reflection, and
            // the fault must be reported from there too.
            for (int i = 0; i < height; ++i) a.set(count / 2, i, 0, 0);
            onSeveralThreads(run);
            EXPECT_EQ(status, vmkmErrZeroDivisor);
        }
    });
}

TEST(QR, AsksForThreadsAboveItsLimitOfWork) {
    everywhere([]<class T, As as>() {
        const int n = 2, limit = as == As::standard ? 2800 : 1800;
        const auto expect = [&](int once, int each, const auto& run) {
            // The work is once + each * count. With a limit of 2800, a decomposition at 8 per
            // matrix reaches it with 350, and one shared factor at 4 + 4 * count with 699; one
            // more member must ask.
            const int most = (limit - once) / each;
            for (int count : {most, most + 1}) {
                Objects<T, as, Kind::matrices> a(n, n, count);
                Objects<T, as, Kind::matrix> one(n, n, 1);
                Objects<T, as, Kind::vectors> x(1, n, count);
                T scratch[n];
                makeRegular(a);
                const int questions = questionsForThreads([&] { run(a, one, x, scratch, count); });
                // The comparison with a bool demands no question up to the limit and exactly one
                // above it.
                EXPECT_EQ(questions, count > most) << sizeof(T) << int(as) << ' ' << each << ' ' << count;
            }
        };
        expect(0, 8, [&](auto& a, auto&, auto&, T* s, int k) { call(decompMa, a, s, a, n, n, k); });
        // Only the questions are counted, so the matrix passed as factors need not have been
        // decomposed.
        expect(4, 4, [&](auto&, auto& qr, auto& x, T* s, int k) { call(solveMva, qr, s, x, x, n, n, k); });
        expect(0, 8, [&](auto& qr, auto&, auto& x, T* s, int k) { call(solveMava, qr, s, x, x, n, n, k); });
    });
}

TEST(QR, ReportsTheFirstFault) {
    expectChecksOfAll(decompM, decompMa, solveMv, solveMva, solveMava);
    // The leading 1 gives the final, faultless case a divisor other than zero.
    float a[2] = {1}, x[2] = {1}, memory[2];
    float *const at[] = {a, a}, *const xt[] = {x, x};
    // Each case mends the fault reported by the case before and leaves later ones in place, so the
    // statuses also fix the order of the checks.
    struct {
        float* scratch;
        int count, width, stride, offset;
        vmkmStatusCode status;
    } const cases[] = {
        {nullptr, 0, 0, 6, -4, vmkmErrNullPointer},
        {memory, 0, 0, 6, -4, vmkmErrCountNotPositive},
        {memory, 1, 0, 6, -4, vmkmErrSizeNotPositive},
        {memory, 1, 2, 6, -4, vmkmErrBadStride},
        {memory, 1, 2, 4, -4, vmkmErrBadOffset},
        {memory, 1, 2, 4, 0, vmkmErrShapeMismatch},
        {memory, 1, 1, 4, 0, vmkmOk},
    };
    for (const auto& [s, count, width, stride, offset, status] : cases) {
        EXPECT_EQ(vmkmQRDecomp_ma_32f_L(at, 0, 4, 4, s, xt, offset, stride, 4, width, 1, count), status);
        EXPECT_EQ(vmkmQRDecomp_ma_32f_P(at, 0, 4, s, xt, offset, stride, width, 1, count), status);
        EXPECT_EQ(vmkmQRBackSubst_mva_32f_L(a, 4, 4, s, xt, 0, 4, xt, offset, stride, width, 1, count), status);
        EXPECT_EQ(vmkmQRBackSubst_mava_32f_P(at, 0, 4, s, xt, 0, 4, xt, offset, stride, width, 1, count), status);
        // The forms below take no offset, so the case that expects a bad offset does not apply to
        // them.
        if (offset && stride == 4) continue;
        EXPECT_EQ(vmkmQRDecomp_ma_32f(a, 4, 4, 4, s, x, stride, 4, 4, width, 1, count), status);
        EXPECT_EQ(vmkmQRBackSubst_mva_32f(a, 4, 4, s, x, 4, 4, x, stride, 4, width, 1, count), status);
        // Single forms take no count, so a zero count is no fault for them. The case with null
        // scratch still applies, since its null pointer is reported first.
        if (!count && s) continue;
        EXPECT_EQ(vmkmQRDecomp_m_32f(a, 4, 4, s, x, stride, 4, width, 1), status);
        EXPECT_EQ(vmkmQRBackSubst_mv_32f(a, 4, 4, s, x, 4, x, stride, width, 1), status);
    }
}

}  // namespace
