// General eigenvalues and eigenvectors. Errors are measured on the caller's matrix, in order x epsilon x norm.
#include <algorithm>
#include <array>
#include <cfenv>
#include <cmath>
#include <complex>
#include <limits>
#include <vector>

#include "faults.h"
#include "mode.h"
#include "objects.h"

namespace {

// Solves general eigenproblems through the library and measures the results against the caller's
// matrix in long double, with no reference solver for most of them. A Problem holds sources, room
// for the results and the measures: find calls one of the functions, errorOfValues checks the
// eigenvalues by traces, and errorOf checks vectors by their equations. expectSolved joins these
// and compares the functions with each other. The tests then supply matrices that are hard to
// solve, or check bits, order, threads, places in memory and arguments.
constexpr auto valuesM = VMKM_SINGLES(vmkmEigenValues_m);
constexpr auto valuesMa = VMKM_ARRAYS(vmkmEigenValues_ma);
constexpr auto bothM = VMKM_SINGLES(vmkmEigenValuesVectors_m);
constexpr auto bothMa = VMKM_ARRAYS(vmkmEigenValuesVectors_ma);
constexpr auto leftM = VMKM_SINGLES(vmkmEigenValuesVectorsLeft_m);
constexpr auto leftMa = VMKM_ARRAYS(vmkmEigenValuesVectorsLeft_ma);
constexpr auto rightM = VMKM_SINGLES(vmkmEigenValuesVectorsRight_m);
constexpr auto rightMa = VMKM_ARRAYS(vmkmEigenValuesVectorsRight_ma);

enum Find { values, both, left, right };

// Fills the results before a call. No element of a vector of length 1 can be 77, so one that still
// is was not written.
template <class T> constexpr T untouched = 77;
using Complex = std::complex<long double>;

// The library itself tells the size. Eigenvalues alone need less: 96 bytes instead of 168 for
// floats of order 3.
template <class T> Scratch<T> scratchFor(int order, bool vectors) {
    const auto sizeOfValues = single<T> ? vmkmEigenValuesGetBufSize_32f : vmkmEigenValuesGetBufSize_64f;
    const auto sizeOfVectors = single<T> ? vmkmEigenValuesVectorsGetBufSize_32f : vmkmEigenValuesVectorsGetBufSize_64f;
    int32_t bytes = 0;
    EXPECT_EQ((vectors ? sizeOfVectors : sizeOfValues)(order, &bytes), vmkmOk);
    return Scratch<T>(bytes);
}

// Matrices with room for all results, in one description.
template <class T, As as, Kind kind = Kind::matrices> struct Problem {
    int order, count;
    Objects<T, as, kind> src, right, left;
    // Without gaps: the values of member k start at k * order.
    std::vector<T> re, im;

    Problem(int order, int count, Gaps gaps = {})
        : order(order), count(count), src(order, order, count, gaps), right(order, order, count, gaps), left(order, order, count, gaps) {
        clear();
    }
    void clear() {
        // After this, whatever an earlier call found can't pass for a result of the next one.
        re.assign(order * count, untouched<T>);
        im = re;
        for (auto* vectors : {&right, &left}) {
            fill(*vectors, [](int, int, int) { return untouched<T>; });
            vectors->remember();
        }
    }
    // Member k of the source becomes `element(i, j)`, or these elements.
    template <class Element> void setBy(int k, const Element& element) {
        // Each element is computed just before it is written, so `element` may read the one in its
        // place, as a test that scales rows does. The source is not remembered here: who checks
        // later that it is untouched must do that first.
        for (int i = 0; i < order; ++i)
            for (int j = 0; j < order; ++j) src.set(k, i, j, static_cast<T>(element(i, j)));
    }
    void set(int k, const std::vector<double>& elements, double factor = 1) {
        setBy(k, [&](int i, int j) { return factor * elements[i * order + j]; });
        src.remember();
    }
    vmkmStatusCode find(Find what) {
        // Any function that finds vectors gets the larger size, even if it finds one set.
        const Scratch<T> scratch = scratchFor<T>(order, what != values);
        // The vectors come between source and values, the right ones first. The function for a
        // single matrix takes no count.
        const auto run = [&](const auto& single, const auto& array, auto&... vectors) {
            if constexpr (kind == Kind::matrix) return call(single, src, vectors..., re.data(), im.data(), order, scratch);
            else return call(array, src, vectors..., re.data(), im.data(), order, count, scratch);
        };
        if (what == values) return run(valuesM, valuesMa);
        if (what == both) return run(bothM, bothMa, right, left);
        // Needs the qualifier, because in here a plain `left` is the member with the vectors.
        return what == Find::left ? run(leftM, leftMa, left) : run(rightM, rightMa, right);
    }

    Complex value(int k, int j) const { return {re[k * order + j], im[k * order + j]}; }

    // The results of member k, for comparisons of bits: eigenvalues, right and left vectors.
    std::array<std::vector<T>, 3> results(int k) const {
        std::array<std::vector<T>, 3> all;
        // The real parts of all values, then the imaginary ones.
        for (const auto* parts : {&re, &im}) all[0].insert(all[0].end(), &(*parts)[k * order], &(*parts)[k * order] + order);
        for (int i = 0; i < order; ++i)
            for (int j = 0; j < order; ++j) {
                all[1].push_back(right(k, i, j));
                all[2].push_back(left(k, i, j));
            }
        return all;
    }
    long double norm(int k) const {
        // In long double, where the squares of elements as large as 1e307 still fit.
        long double squares = 0;
        for (int i = 0; i < order; ++i)
            for (int j = 0; j < order; ++j) squares += std::pow<long double>(src(k, i, j), 2);
        // 1 for a matrix of zeros, so that errors can be divided by it.
        return squares > 0 ? std::sqrt(squares) : 1;
    }

    // Vector j of member k. Of a complex pair, the real and the imaginary parts of one are stored side by side.
    std::vector<Complex> vector(const Objects<T, as, kind>& vectors, int k, int j) const {
        const long double imaginary = value(k, j).imag();
        // Of a pair, the value with the positive imaginary part stands first, at j, and both share
        // columns j and j + 1. The second value therefore looks one column back.
        const int first = imaginary < 0 ? j - 1 : j;
        // A stored right vector belongs to the value with the positive imaginary part, a stored
        // left one to the other, as far as the equation of the transpose goes. So the right vector
        // is conjugated for a negative part and the left one for a positive part. For real values
        // it makes no difference.
        const bool conjugate = (imaginary > 0) == (&vectors == &left);
        std::vector<Complex> x(order);
        for (int i = 0; i < order; ++i) {
            // A real value has one column only. Reading the next would mix in another vector, or
            // go past the last column.
            const Complex stored(vectors(k, i, first), imaginary ? vectors(k, i, first + 1) : 0);
            x[i] = conjugate ? std::conj(stored) : stored;
        }
        return x;
    }

    // By how much x misses the equation A x = lambda x, or that of the transpose, measured against the matrix, or where units are mixed,
    // against the factors in each row.
    long double residual(int k, bool transposed, Complex lambda, const std::vector<Complex>& x, bool mixedUnits) const {
        const long double size = norm(k);
        long double squares = 0;
        for (int i = 0; i < order; ++i) {
            // Element i of A x - lambda x, which would be 0 for exact results.
            Complex sum = -lambda * x[i];
            long double factors = std::abs(lambda);
            for (int l = 0; l < order; ++l) {
                const long double factor = transposed ? src(k, l, i) : src(k, i, l);
                sum += factor * x[l];
                factors += std::abs(factor);
            }
            // In mixed units each row is measured by the sum of its own magnitudes and that of
            // lambda, so a large row can't hide what a small one misses. A row of zeros with
            // lambda 0 would give 0 / 0, which errorOf turns into infinity.
            squares += std::norm(sum / (mixedUnits ? factors : size));
        }
        return std::sqrt(squares);
    }

    // The largest error of a set of vectors, written for member k: of their equations, their lengths, and that a largest element is real.
    double errorOf(const Objects<T, as, kind>& vectors, int k, bool mixedUnits = false) const {
        long double worst = 0;
        for (int j = 0; j < order; ++j) {
            const std::vector<Complex> x = vector(vectors, k, j);
            // `imaginary` starts at 1, which would be a huge error, and falls to the smallest
            // imaginary part among the elements that are largest but for rounding. One of them
            // being real is enough, as several may tie.
            long double squares = 0, largest = 0, imaginary = 1;
            for (const Complex& element : x) {
                squares += std::norm(element);
                largest = std::max(largest, std::abs(element));
            }
            for (const Complex& element : x)
                if (std::abs(element) > largest * (1 - 20 * epsilon<T>)) imaginary = std::min(imaginary, std::abs(element.imag()));
            const long double missed = residual(k, &vectors == &right, value(k, j), x, mixedUnits);
            // A NaN must not get into std::max: it compares as false, so the old `worst` would
            // stay and the failure would be lost. Once infinite, `worst` remains so.
            for (const long double e : {missed, std::abs(std::sqrt(squares) - 1), imaginary})
                worst = std::isnan(e) ? std::numeric_limits<long double>::infinity() : std::max(worst, e);
        }
        // In units of order * epsilon, so the same bound serves each order and both types.
        return static_cast<double>(worst / (order * epsilon<T>));
    }

    // That of the eigenvalues: the sums of their powers are the traces of the matrix's powers, which settles every one.
    double errorOfValues(int k) const {
        const long double size = norm(k);
        long double worst = 0;
        std::vector<long double> power(order * order);
        // The identity, power 0 of the matrix. Each round multiplies by the source divided by its
        // norm, which keeps the powers from overflowing.
        for (int i = 0; i < order; ++i) power[i * order + i] = 1;
        for (int p = 1; p <= order; ++p) {
            // A copy, since every element of the new power needs a whole row of the old one.
            const auto last = power;
            Complex sum = 0;
            for (int i = 0; i < order; ++i) {
                for (int j = 0; j < order; ++j) {
                    long double& element = power[i * order + j] = 0;
                    for (int l = 0; l < order; ++l) element += last[i * order + l] * src(k, l, j) / size;
                }
                // Row i is complete here, so its diagonal element can be taken. For 0, 1; 1, 0 the
                // norm is sqrt(2): the first powers of -1 and 1 add up to 0, the first trace, and
                // the second ones to 1/2 + 1/2 = 1, the trace of the scaled square.
                sum += std::pow(value(k, i) / size, p) - power[i * order + i];
            }
            // No eigenvalue exceeds the norm, so the scaled ones are at most 1 in magnitude, and a
            // small error in one grows at most p times in its power p. Dividing by p takes that
            // back.
            worst = std::isnan(std::abs(sum)) ? std::numeric_limits<long double>::infinity() : std::max(worst, std::abs(sum) / p);
        }
        return static_cast<double>(worst / (order * epsilon<T>));
    }
};

// Finds everything, and expects errors below `most`. Each function gives the same eigenvalues and vectors, and writes no others.
template <class AnyProblem> void expectSolved(AnyProblem& problem, double most) {
    ASSERT_EQ(problem.find(both), vmkmOk);
    for (int k = 0; k < problem.count; ++k) {
        EXPECT_LT(problem.errorOfValues(k), most) << "member " << k;
        EXPECT_LT(problem.errorOf(problem.right, k), most) << "member " << k;
        EXPECT_LT(problem.errorOf(problem.left, k), most) << "member " << k;
        // A pair must stand together, the positive imaginary part first, and be conjugate to the
        // bit. Vector relies on this when it looks for the columns.
        for (int j = 0; j < problem.order; ++j)
            if (problem.value(k, j).imag() > 0) {
                ASSERT_LT(j + 1, problem.order);
                EXPECT_EQ(problem.value(k, j + 1), std::conj(problem.value(k, j)));
            }
    }
    EXPECT_TRUE(problem.src.untouched() && problem.right.gapsUntouched() && problem.left.gapsUntouched());

    // One member is enough for comparing the functions: the last, which is where a remainder
    // behind full groups would be.
    const auto all = problem.results(problem.count - 1);
    for (const Find what : {values, left, right}) {
        problem.clear();
        ASSERT_EQ(problem.find(what), vmkmOk);
        const auto some = problem.results(problem.count - 1);
        EXPECT_EQ(some[0], all[0]);
        // The set that was asked for has the same bits as before. The other one still holds its
        // markers, so it must differ.
        EXPECT_EQ(some[1] == all[1], what == right);
        EXPECT_EQ(some[2] == all[2], what == left);
        EXPECT_EQ(problem.right.untouched(), what != right);
        EXPECT_EQ(problem.left.untouched(), what != left);
    }
}

TEST(GeneralEigen, SolvesEveryOrderInEveryDescription) {
    everywhere([]<class T, As as>() {
        for (int order : {1, 2, 3, 4, 5, 6, 7, 8, 9, 17, 34})
            for (const Gaps& gaps : {Gaps{}, Gaps{.elem = 1, .row = 2, .object = 1, .shift = 1}}) {
                SCOPED_TRACE(testing::Message() << "order " << order << ", " << gaps);
                Problem<T, as> several(order, order < 10 ? 21 : 3, gaps);
                expectSolved(several, 8);
                Problem<T, as, Kind::matrix> one(order, 1, gaps);
                expectSolved(one, 8);
            }
    });
}

// Fewer vectors than eigenvalues, eigenvalues that agree, iterations that go round in circles, elements of very different sizes, noise in
// place of a zero; all of them at any scale and in every mode.
TEST(GeneralEigen, SolvesUnkindMatrices) {
    std::vector<double> oneVector(81);  // for nine eigenvalues
    // Index i is row * 9 + column, so i % 10 is 0 on the diagonal and 1 just right of it. The
    // value 1 thus stands nine times and has a single vector.
    for (int i = 0; i < 81; ++i) oneVector[i] = i % 10 < 2;
    constexpr double e = epsilon<float>;
    // Row by row, and square, so the order follows from the number of elements. Among them, 0, 0,
    // 1, 1, 0, 0, 0, 1, 0 is a cyclic shift: its three values all have magnitude 1, so none of
    // them stands out in an iteration.
    const std::vector<double> matrices[] = {
        oneVector,
        {0, 0, 0, 0},
        {0, 1, 0, 0},
        {0, 0, 1, 0},
        {0, 1, 1, 0},
        {1, 1, 0, 1},
        {1, 1e-17, 1, 1},
        {1, 1e-8, 1, 1},
        {2, -1, 1, 0},
        {1, -2, 3, 2},
        {1, 2, 3, 4, 5, 6, 7, 8, 10},
        {0, 0, 3, 1, -1, 0, 0, 3, 0},
        {0, 1, 0, 0, 0, 1, 0, 0, 0},
        {0, 4, 0, -1, 3, 1, 0, -4, 0},
        {0, 0, 1, 1, 0, 0, 0, 1, 0},
        {-.93, -.42, .11, .08, .65, .19, -.85, -.8, -.86},
        {1, 1, 0, 6e-17, 0, 0, 0, 0, 1},
        {-5e-8, -6e-16, 4, 4, 5e-8, 3, 0, 0, 4},
        {0, 0, -1, -4, 0, 0, -5, 5, 1, 5, 0, 0, 4, -5, 0, 0},
        {0, .01, 0, .01, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0},
        {0, 0, 0, 1, 0, -1, 1, 1, 0, 1, -1, 0, 0, -1, -1, -1},
        {2, 1, 0, 0, 0, 2, 0, 0, 0, 0, 2, 1, 0, 0, 0, 2},
        {0, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, 1, 0, 1, -1, 0},
        {0, 1, 0, 2, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 2},
        {1, 2e-4, 3e-8, 4e-12, 5e-4, 6e-8, 7e-12, 8e-16, 1e-8, 3e-12, 2e-16, 5e-20, 4e-12, 7e-16, 6e-20, 9e-24},
        {1, 0, 0, 0, 0, 4e-15, 1e-15, 2e-15, 0, -3e-15, 2e-15, 5e-15, 0, 1e-15, -1e-15, 3e-15},
        {1, e, 4 * e, -4 * e, 3 * e, 4 * e, e, 0, 0, 0, 1, -e, -4 * e, 4 * e, 1, -e},
        {0, 0, 4e-8, 0, 0, 0, 0, 4e-8, -1.7, 9e-3, 0, 0, 9e-3, -1.7, 0, 0},
        {0, 0, 0, 0, 2e-6, 0, 0, -.7, 0, 0, 0, .7, 0, 0, 0, 0, -1.3e-6, 0, 0, 0, 0, 0, 0, -1.2e-6, 0},
        {0, 0, 0, 0, 0, 0, 0, .7, -1.3e-6, 0, 0, -.7, 0, 0, 0, 0, 0, 0, 0, -1.2e-6, 2e-6, 0, 0, 0, 0},
        {1, 1, 2, 1, 0, 0, 0, 1, 1, 0, 0, 0, 0, 1, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0},
        {0, 0, 0, 0, 2, -3, 0, 0, 0, 4, -2, 0, 0, 0, 0, 0, -4, 0, 0, -4, 0, 0, 1, 0, 0, 0, 0, 0, 4, 0, 0, 0, 0, 0, 0, 0},
        {1, 2, 1, 0, 1, 2, 0, 2, 1, 1, 1, 1, 0, 0, 2, 1, 0, 2, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 2, 0, 0, 0, 0, 0, 1},
    };
    inBothTypes([&]<class T>() {
        for (const std::vector<double>& matrix : matrices)
            for (const double factor : {1.0, 1e-8, single<T> ? 1e-28 : 1e-280, single<T> ? 1e25 : 1e200, single<T> ? 1e37 : 1e307})
                for (const int rounding : {_MM_ROUND_NEAREST, _MM_ROUND_TOWARD_ZERO, _MM_ROUND_UP, _MM_ROUND_DOWN})
                    for (const bool flush : {false, true}) {
                        const int order = static_cast<int>(std::sqrt(matrix.size()));
                        Problem<T, As::standard> problem(order, 2);
                        // The largest element is 10, and 10 * 1e37 and 10 * 1e307 are still finite
                        // in float and double, though their squares are not.
                        for (int k : {0, 1}) problem.set(k, matrix, factor);
                        {
                            // Ends before the errors are measured, so the measuring itself rounds
                            // as usual.
                            const Mode mode(rounding | (flush ? flushToZero : 0));
                            ASSERT_EQ(problem.find(both), vmkmOk);
                        }
                        // Zeros must be positive in each mode, although x - x is -0 when rounding
                        // down.
                        for (const std::vector<T>& numbers : problem.results(0))
                            for (T number : numbers) EXPECT_NE(bits(number), bits(-T{0}));
                        const double error =
                            std::max({problem.errorOfValues(0), problem.errorOf(problem.right, 0), problem.errorOf(problem.left, 0)});
                        // Directed rounding may be off by a whole unit in the last place rather
                        // than half of one, and its errors lean to one side, so it gets more room.
                        EXPECT_LT(error, rounding == _MM_ROUND_NEAREST ? 11 : 20)
                            << testing::PrintToString(matrix) << " * " << factor << ", rounding " << rounding << ", flush " << flush;
                    }
    });
}

// Elements much larger than the eigenvalues, because rows and columns have units of their own: companions of polynomials, masses between
// springs, a slow oscillation and a fast one, an aircraft, states that nothing depends on. Each value is as exact as its own size, and
// each equation of a vector as its own factors.
TEST(GeneralEigen, MixedUnitsHideNoValue) {
    // A value that lies s away from its diagonal element fulfils s * (s + difference of the
    // diagonal) = product of the other two elements. Here s is about 2.4e-11 and the difference
    // 5635, so s in the brackets can be dropped.
    const double shift = 9801 * 1.4e-11 / (5635 + 1.6e-5);  // of values from the diagonal, in the cases of order 2
    // The larger value of 2^-11, 2^-6; 2^-6, 1. The trace is 1 + 2^-11 and the determinant 2^-12,
    // so the root is that of 1 + 2^-22. The smaller value is written as determinant / large, which
    // loses no digits, while a difference would.
    const double large = (1 + 0x1p-11 + std::sqrt(1 + 0x1p-22)) / 2;
    // The expected values must stand in ascending order of real plus imaginary part, as the found
    // ones are sorted that way. The first case has 1000 to 4000 as the roots of its polynomial:
    // 10000 is their sum, 24e12 their product.
    const struct {
        std::vector<double> matrix;
        std::vector<Complex> values;
        double most;  // error, in epsilons
    } cases[] = {
        {{10000, -35e6, 5e10, -24e12, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0}, {1000, 2000, 3000, 4000}, 500},
        {{210, -17500, 735000, -1624e4, 1764e5, -72e7, 1, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0,
          0,   0,      1,      0,       0,      0,     0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1, 0},
         {10, 20, 30, 40, 50, 60},
         20000},
        {{0, 0, 1, 0, 0, 0, 0, 1, -2000700, 700, 0, 0, 700, -2000700, 0, 0},
         {{0, -std::sqrt(2001400)}, {0, -std::sqrt(2e6)}, {0, std::sqrt(2e6)}, {0, std::sqrt(2001400)}},
         10},
        {{0, 0, 0, -1e-9, 0, 0, 100, 0, 0, -1e-5, 0, 0, 1e-6, -1e-6, 0, 0},
         {{0, -std::sqrt(1e-3)}, {0, -std::sqrt(1e-15)}, {0, std::sqrt(1e-15)}, {0, std::sqrt(1e-3)}},
         10},
        {{-21, 15, 0, -9810, -290, -8900, 47000, 0, 0, -6, -5300, 0, 0, 0, 1000, 0},
         {-8819.313823993682, -5380.307340555855, {-10.689417725231411, -15.667358231233452}, {-10.689417725231411, 15.667358231233452}},
         4000},
        {{2, 1e-12, 0, 1e12, 2, 1e20, 0, 1e-20, 2}, {2 - std::sqrt(2), 2, 2 + std::sqrt(2)}, 50},
        {{2e-20, 1e-20, 5e25, 1e-20, 2e-20, 7, 0, 0, 3e-28}, {3e-28, 1e-20, 3e-20}, 4},
        {{1, 0, 0, 0, 2e-9, 1e-9, 0, 2e-9, 3e-9}, {1e-9, 4e-9, 1}, 10},
        {{5635, 9801, 1.4e-11, -1.6e-5}, {-1.6e-5 - shift, 5635 + shift}, 4},
        {{5635, 1.4e-11, 9801, -1.6e-5}, {-1.6e-5 - shift, 5635 + shift}, 4},
        {{1e-9, 2e-6, -.08, -9e20}, {-9e20, 1e-9}, 4},
        {{0x1p-11, 0x1p-6, 0x1p-6, 1}, {0x1p-12 / large, large}, 4},
        {{1, 3, 0, 0, 2, 2, 0, 0, 0, 1e8, 5, 1000, 0, 1e5, .002, 4}, {-1, 3, 4, 6}, 20},
        {{2, 1. / 32, 0, 32, 2, 32, 0, 1. / 32, 2}, {2 - std::sqrt(2), 2, 2 + std::sqrt(2)}, 8},
        {{0, 0, 0, 0, -1e-10, 1, 0, 0, 0, -1.1111e-6, 0, 1, 0, 0, -1.122211e-3, 0, 0, 1, 0, -.1122211, 0, 0, 0, 1, -1.1111},
         {-1, -.1, -.01, -.001, -1e-4},
         50},
        {{0, 0, 0, -8e-8, 1, 0, 0, -6.41e-5, 0, 1, 0, -.01368, 0, 0, 1, -.817}, {-.8, -.01, -.005, -.002}, 50},
        {{0, 10, 0, 0, -4e-6, 0, 0, 0, 0, 0, 0, -1e-7, 5e4, 0, 100, -10},
         {-9.9999989999999, {0, -std::sqrt(4e-5)}, -1.00000010000002e-6, {0, std::sqrt(4e-5)}},
         10},
    };
    inBothTypes([&]<class T>() {
        for (const auto& [matrix, expected, most] : cases) {
            const int order = expected.size();
            SCOPED_TRACE(testing::PrintToString(matrix));
            Problem<T, As::standard> p(order, 1);
            p.set(0, matrix);
            ASSERT_EQ(p.find(both), vmkmOk);
            EXPECT_LT(p.errorOf(p.right, 0, true), 20);
            EXPECT_LT(p.errorOf(p.left, 0, true), 20);
            std::vector<Complex> found;
            for (int j = 0; j < order; ++j) found.push_back(p.value(0, j));
            // Complex numbers have no order of their own. The sum of the parts tells a pair apart
            // as well, because only the sign of the imaginary part differs.
            std::sort(found.begin(), found.end(),
                      [](const Complex& x, const Complex& y) { return x.real() + x.imag() < y.real() + y.imag(); });
            // Relative to each value, not to the norm: beside large elements, a small value that
            // was lost in rounding would pass otherwise.
            for (int j = 0; j < order; ++j) EXPECT_LT(std::abs(found[j] - expected[j]) / std::abs(expected[j]), most * epsilon<T>) << j;
        }
    });
}

// Rows in units of their own, whose small elements belong to large ones of the vectors.
TEST(GeneralEigen, VectorsHoldInTheCallersUnits) {
    inBothTypes([]<class T>() {
        for (const int order : {2, 3, 5, 8}) {
            Problem<T, As::standard> p(order, 50);
            for (int k = 0; k < p.count; ++k)
                p.setBy(k, [&](int i, int j) { return std::ldexp(p.src(k, i, j), (i * 5 + k) % order * 40 / order); });
            ASSERT_EQ(p.find(both), vmkmOk);
            for (int k = 0; k < p.count; ++k)
                EXPECT_LT(std::max(p.errorOf(p.right, k), p.errorOf(p.left, k)), 50) << k << " of order " << order;
        }
    });
}

// Polynomials with slow poles. Only balanced units keep these, but they leave nothing of the vectors.
TEST(GeneralEigen, BalancingSpoilsNoVectors) {
    inBothTypes([]<class T>() {
        for (const int order : {5, 10}) {
            // From -1 to -1e-4 in equal ratios; for order 5 these are -1, -.1, -.01, -.001 and
            // -.0001.
            const auto pole = [&](int i) { return -std::pow(10, -4. * i / (order - 1)); };
            std::vector<double> factors(order + 1);  // of (x - pole(0)) (x - pole(1)) ...
            factors[0] = 1;
            for (int i = 0; i < order; ++i)
                for (int j = i + 1; j > 0; --j) factors[j] -= factors[j - 1] * pole(i);
            Problem<T, As::standard> p(order, 9);
            for (int k = 0; k < p.count; ++k)
                p.setBy(k, [&](int i, int j) {
                    // Odd members are the transposes, with the factors in the first column instead
                    // of the first row.
                    if (k % 2) std::swap(i, j);
                    return i == 0 ? -factors[j + 1] : i == j + 1;
                });
            // setBy doesn't do this, and expectSolved checks that the source is untouched.
            p.src.remember();
            SCOPED_TRACE(order);
            expectSolved(p, 20);
            // One member of each form. Ascending order is that of the poles, as pole(0) = -1 is
            // the least.
            for (int k : {0, 1}) {
                const auto found = p.re.begin() + k * order;
                std::sort(found, found + order);
                for (int i = 0; i < order; ++i) EXPECT_LT(std::abs(found[i] / pole(i) - 1), 200 * epsilon<T>) << i;
            }
        }
    });
}

// Columns in units of their own. In floats, the vectors of small values miss their equations by more than others would, and are right.
TEST(GeneralEigen, SmallValuesKeepTheirVectors) {
    constexpr double columns[] = {0x1p-17, 0x1p-10, 0x1p12}, numbers[3][3] = {{-3, 3, 2}, {-3, -1, 3}, {0, -2, -3}};
    // Multiplies each column by its unit, which spans 29 powers of two.
    const auto element = [&](int i, int j) { return numbers[i][j] * columns[j]; };
    Problem<float, As::standard> p(3, 1);
    // The same matrix in double serves as the exact solution.
    Problem<double, As::standard> exact(3, 1);
    p.setBy(0, element);
    exact.setBy(0, element);
    ASSERT_EQ(p.find(left), vmkmOk);
    ASSERT_EQ(exact.find(left), vmkmOk);
    for (int j = 0; j < 3; ++j) {
        // Both vectors have length 1, so the sum is 1 or -1 if they have the same direction. The
        // sign is free, hence the magnitude below.
        double cosine = 0;
        for (int i = 0; i < 3; ++i) cosine += p.left(0, i, j) * exact.left(0, i, j);
        EXPECT_NEAR(std::abs(cosine), 1, 1e-6) << j;
    }
}

// Where a value stands twice, so do vectors only if there is no second one.
TEST(GeneralEigen, VectorsOfEqualValuesAreIndependent) {
    inBothTypes([&]<class T>() {
        for (const int order : {2, 3, 4, 5}) {
            Problem<T, As::standard> p(order, 1);
            // A matrix of ones has its order as one value and 0 for the rest, with a full set of
            // independent vectors: 3, 0, 0 for order 3.
            p.set(0, std::vector<double>(order * order, 1));
            ASSERT_EQ(p.find(both), vmkmOk);
            for (const auto* vectors : {&p.right, &p.left})
                for (int j = 0; j < order; ++j)
                    for (int i = 0; i < j; ++i) {
                        double cosine = 0;
                        for (int r = 0; r < order; ++r) cosine += (*vectors)(0, r, i) * (*vectors)(0, r, j);
                        // Not parallel is all that is asked; vectors of equal values need not be
                        // orthogonal.
                        EXPECT_LT(std::abs(cosine), 0.9) << "vectors " << i << " and " << j << " of order " << order;
                    }
        }
    });
}

// One matrix has a pair of values where the others have none. A program may stop at every invalid operation.
TEST(GeneralEigen, RaisesNoExceptions) {
    everywhere([]<class T, As as>() {
        Problem<T, as> p(3, 4);
        // Member 1 has 1 + i sqrt(6), 1 - i sqrt(6) and 4; the others are diagonal. Members worked
        // on together thus need different branches, and what is computed for the wrong one may not
        // raise a flag.
        for (int k = 0; k < 4; ++k)
            p.set(k, k == 1 ? std::vector<double>{1, 2, 0, -3, 1, 0, 0, 0, 4} : std::vector<double>{2, 0, 0, 0, 3, 0, 0, 0, 5});
        // The flags stay set until cleared, so anything raised before the call would be blamed on
        // it.
        std::feclearexcept(FE_ALL_EXCEPT);
        ASSERT_EQ(p.find(both), vmkmOk);
        EXPECT_FALSE(std::fetestexcept(FE_INVALID | FE_DIVBYZERO | FE_OVERFLOW));
    });
}

TEST(GeneralEigen, ValuesStandInTheOrderOfTheDiagonal) {
    // Found values are compared in place, without sorting, so their order is part of what is
    // promised: 2, 5; 0, 7 gives 7 before 2, but its transpose gives 2 before 7.
    const struct {
        std::vector<double> matrix;
        std::vector<Complex> values;
    } cases[] = {
        {{-3}, {-3}},
        {{2, 5, 0, 7}, {7, 2}},
        {{2, 0, 5, 7}, {2, 7}},
        {{0, 1, 1, 0}, {-1, 1}},
        {{1, 2, 2, 1}, {-1, 3}},
        {{1, 2, 3, 1}, {1 - std::sqrt(6), 1 + std::sqrt(6)}},
        {{1, -2, 3, 1}, {{1, std::sqrt(6)}, {1, -std::sqrt(6)}}},
        {{3, 0, 0, 4, 1, 0, 5, 6, 2}, {3, 1, 2}},
        {{0, 0, 1, 1, 0, 0, 0, 1, 0}, {{-0.5, std::sqrt(0.75)}, {-0.5, -std::sqrt(0.75)}, 1}},
        {{4, 1, 2, -3, 2, 5, 1, -1, 3}, {5, {2, std::sqrt(8)}, {2, -std::sqrt(8)}}},
    };
    everywhere([&]<class T, As as>() {
        for (const auto& [matrix, expected] : cases) {
            const int order = expected.size();
            Problem<T, as> problem(order, 1);
            problem.set(0, matrix);
            ASSERT_EQ(problem.find(values), vmkmOk);
            for (int j = 0; j < order; ++j)
                EXPECT_LT(std::abs(problem.value(0, j) - expected[j]), 40 * epsilon<T>) << j << " of " << testing::PrintToString(matrix);
        }
    });
}

// Models of movements have 1 as their only eigenvalue, and one vector for it. Rounding would leave few digits of it.
TEST(GeneralEigen, TriangularMatricesKeepTheirDiagonals) {
    inBothTypes([]<class T>() {
        for (const int order : {3, 4, 6, 33})
            for (const bool lower : {false, true}) {
                Problem<T, As::standard> p(order, 2);
                // Its rows and columns come in another order, in which it doesn't look triangular.
                const auto row = [&](int i) { return i * 5 % order; };
                for (int k : {0, 1}) p.setBy(k, [&](int i, int j) { return (lower ? row(j) < row(i) : row(i) < row(j)) ? .1 : i == j; });
                ASSERT_EQ(p.find(both), vmkmOk);
                // Exactly 1, with no tolerance, for both members.
                EXPECT_EQ(p.re, std::vector<T>(2 * order, 1)) << "order " << order << ", lower " << lower;
                EXPECT_LT(std::max(p.errorOf(p.right, 0), p.errorOf(p.left, 0)), 5);
            }
    });
}

// A point and its speed in a frame that turns: each value stands twice, and has one vector. Rounding would leave few digits of it.
TEST(GeneralEigen, StatesMayComeInAnyOrder) {
    const double turn[3][3] = {{0, -.3, .2}, {.3, 0, -.1}, {-.2, .1, 0}};
    inBothTypes([&]<class T>() {
        Problem<T, As::standard> p(6, 1);
        // Ascending at first, because next_permutation stops after the last arrangement: only from
        // here does it reach all 720.
        int states[] = {0, 1, 2, 3, 4, 5};  // three coordinates, then their speeds
        do {
            p.setBy(0, [&](int i, int j) {
                const int a = states[i], b = states[j];
                // Within the coordinates and within the speeds the frame turns, and each
                // coordinate also changes by its own speed, b == a + 3. Everything else is 0.
                return a / 3 == b / 3 ? turn[a % 3][b % 3] : b == a + 3;
            });
            ASSERT_EQ(p.find(values), vmkmOk);
            for (int j = 0; j < 6; ++j) {
                // The turn has the values 0 and plus or minus i times the root of .3^2 + .2^2 +
                // .1^2 = .14. Taking the magnitude of the imaginary part makes one of each pair.
                const Complex found(p.re[j], std::abs(p.im[j])), turning(0, std::sqrt(.14L));
                EXPECT_LT(std::min(std::abs(found), std::abs(found - turning)), 10 * epsilon<T>) << testing::PrintToString(states);
            }
        } while (std::next_permutation(states, states + 6));
    });
}

TEST(GeneralEigen, VectorsMayTakeThePlaceOfTheMatrix) {
    for (const int order : {1, 2, 5, 34}) {
        Problem<double, As::standard> apart(order, 9), inPlace(order, 9);
        for (const int k : {2, 6}) apart.setBy(k, [](int i, int j) { return j < i ? 1e-17 : (i * 7 + j * 3) % 3; });  // noise for zeros
        ASSERT_EQ(apart.find(both), vmkmOk);
        const auto expect = [&, order = order](const auto& vectors, auto* function, auto&... places) {
            // Each call overwrites the source with vectors, so it has to be filled anew.
            fill(inPlace.src, apart.src);
            ASSERT_EQ(
                call(function, inPlace.src, places..., inPlace.re.data(), inPlace.im.data(), order, 9, scratchFor<double>(order, true)),
                vmkmOk);
            for (int k = 0; k < 9; ++k) EXPECT_EQ(inPlace.results(k)[0], apart.results(k)[0]);
            // The source now holds the vectors, which must be those found with separate places.
            expectElements(inPlace.src, vectors);
        };
        expect(apart.right, vmkmEigenValuesVectors_ma_64f, inPlace.src, inPlace.left);
        expect(apart.left, vmkmEigenValuesVectors_ma_64f, inPlace.right, inPlace.src);
        expect(apart.right, vmkmEigenValuesVectorsRight_ma_64f, inPlace.src);
        expect(apart.left, vmkmEigenValuesVectorsLeft_ma_64f, inPlace.src);
    }
}

// Each member gets the bits that it would get alone, whatever stands beside it, on any number of threads. One that has a NaN or an infinity
// gets nothing, or nothing but NaN if it is of order 2.
TEST(GeneralEigen, MembersDoNotDependOnEachOther) {
    everywhere([]<class T, As as>() {
        using Limits = std::numeric_limits<T>;
        constexpr T infinity = Limits::infinity(), nan = Limits::quiet_NaN(), most = Limits::max();
        for (const int order : {2, 3, 20, 33}) {
            const int count = order < 20 ? 1001 : 61;
            Problem<T, as> all(order, count);
            // Failures fall on different places among their neighbours. Member 16, for one, is a
            // matrix with noise that fails as well.
            const auto fails = [](int k) { return k % 7 == 3 || k % 50 == 16; };
            for (int k = 0; k < count; ++k) {
                if (k % 10 == 1) all.src.set(k, order - 1, k % order, most);
                if (k % 10 == 5) all.setBy(k, [](int i, int j) { return i == j; });
                if (k % 10 == 6)  // noise in place of zeros
                    all.setBy(k, [](int i, int j) { return j < i ? 1e-17 : (i * 7 + j * 3) % 3; });
                if (k % 10 == 7)  // small elements below the diagonal, and done long before the others
                    all.setBy(k, [](int i, int j) { return std::ldexp((i * 7 + j * 3) % 5 - 1.9, -2 * (i + j)); });
                if (k % 10 == 8)  // units of their own
                    all.setBy(k, [](int i, int j) { return std::ldexp((i * 7 + j * 3) % 5 - 1.9, 9 * (i % 3 - j % 3)); });
                const T bad[] = {-infinity, nan, infinity, nan};
                // Stands after all other changes to the member, or they would overwrite the bad
                // element. Member 16 gets -infinity, 17 a NaN, and 10 an infinity.
                if (fails(k)) all.src.set(k, k % order, order - 1, bad[k % 4]);
            }
            const vmkmStatusCode failure = order > 2 ? vmkmErrNoConvergence : vmkmOk;
            const auto check = [&] {
                // Members 0 to 20 of each hundred: from 20 on, the step of 80 leads to the next
                // hundred.
                for (int k = 0; k < count; k += k % 100 < 20 ? 1 : 80) {
                    // In the standard description whatever that of `all`, so the bits may not
                    // depend on the description either.
                    Problem<T, As::standard, Kind::matrix> one(order, 1);
                    copyMember(one.src, all.src, k);
                    ASSERT_EQ(one.find(both), fails(k) ? failure : vmkmOk);
                    const auto results = all.results(k), alone = one.results(0);
                    const auto isNothing = [=](T x) { return order > 2 ? x == untouched<T> : std::isnan(x); };
                    for (int set = 0; set < 3; ++set) {
                        if (!fails(k)) ASSERT_EQ(results[set], alone[set]) << "member " << k << " of order " << order;
                        else ASSERT_TRUE(std::all_of(results[set].begin(), results[set].end(), isNothing)) << k;
                        // Also the other way round: a member that doesn't fail has more than
                        // markers or NaNs in each set.
                        ASSERT_EQ(std::all_of(alone[set].begin(), alone[set].end(), isNothing), fails(k)) << k;
                    }
                }
            };
            // One status stands for the whole array, although most members have their results.
            ASSERT_EQ(all.find(both), failure);
            check();
            onSeveralThreads([&] {
                // Without this, the results of the first call would satisfy the check that
                // follows.
                all.clear();
                ASSERT_EQ(all.find(both), failure);
            });
            check();
        }
    });
}

TEST(GeneralEigen, TheOnlyElementIsTheValue) {
    everywhere([]<class T, As as>() {
        const T elements[] = {-2, std::numeric_limits<T>::infinity(), -0., std::numeric_limits<T>::quiet_NaN()};
        Problem<T, as> p(1, 4);
        for (int k = 0; k < 4; ++k) p.src.set(k, 0, 0, elements[k]);
        T nothing;  // no scratch memory is needed
        ASSERT_EQ(call(bothMa, p.src, p.right, p.left, p.re.data(), p.im.data(), 1, 4, &nothing), vmkmOk);
        // Compares bytes, since a NaN differs from itself and -0 equals 0.
        EXPECT_EQ(std::memcmp(p.re.data(), elements, sizeof elements), 0);
        for (int k = 0; k < 4; ++k) EXPECT_TRUE(p.im[k] == 0 && p.right(k, 0, 0) == 1 && p.left(k, 0, 0) == 1) << k;
    });
}

TEST(GeneralEigen, StaysOnItsThreadUpToItsLimit) {
    const auto check = [](Find what, int order, int most) {
        // For a single thread the library must not ask at all at `most` members, and ask once with
        // one more.
        const auto find = [&](int count) { EXPECT_EQ((Problem<float, As::standard>(order, count).find(what)), vmkmOk); };
        EXPECT_EQ(questionsForThreads([&] { find(most); }), 0);
        EXPECT_EQ(questionsForThreads([&] { find(most + 1); }), 1);
    };
    for (const auto& [order, most] : {std::pair{1, 125}, {2, 35}, {3, 16}, {6, 4}, {12, 1}})
        for (const Find what : {both, left, right}) check(what, order, most);
    check(values, 1, 125);
    check(values, 4, 12);
}

// Mends one argument after another: what is still wrong decides the status.
TEST(GeneralEigen, ChecksInOrder) {
    expectChecksOfAll(valuesM, valuesMa, bothM, bothMa, leftM, leftMa, rightM, rightMa);
    everywhere([]<class T, As as>() {
        for (const bool vectors : {false, true}) {
            // The standard description has no offset, so there the first fault of an operand is
            // its stride.
            constexpr vmkmStatusCode badPlace = as == As::standard ? vmkmErrBadStride : vmkmErrBadOffset;
            Problem<T, as> p(2, 2);
            int order = 0, count = 0;
            T* realParts = nullptr;
            // For order 2 from the start: the variable `order` is still 0, for which no size is
            // given.
            const Scratch<T> scratch = scratchFor<T>(2, true);
            const auto status = [&] {
                if (vectors) return call(bothMa, p.src, p.right, p.left, realParts, p.im.data(), order, count, scratch);
                return call(valuesMa, p.src, realParts, p.im.data(), order, count, scratch);
            };
            const auto setStrides = [](auto& operand, int32_t object, int32_t row) {
                operand.objStride = object;
                operand.rowStride = row;
            };
            // Copies the good strides when it is created, so it has to stand before the loop that
            // spoils them. Those of the source fit the vectors too, since all three have the same
            // layout.
            const auto mendStrides = [&, object = p.src.objStride, row = p.src.rowStride](auto& operand) {
                setStrides(operand, object, row);
            };
            for (auto* operand : {&p.src, &p.right, &p.left}) {
                // A stride of 2 bytes is no multiple of the size of an element.
                setStrides(*operand, 0, 2);
                operand->offset = -4;
            }
            EXPECT_EQ(status(), vmkmErrNullPointer);
            realParts = p.re.data();
            EXPECT_EQ(status(), vmkmErrSizeNotPositive);
            order = 2;
            EXPECT_EQ(status(), vmkmErrCountNotPositive);
            count = 1;
            EXPECT_EQ(status(), badPlace);
            p.src.offset = 0;
            EXPECT_EQ(status(), vmkmErrBadStride);
            mendStrides(p.src);
            // For the values alone the source is the only operand, so nothing is wrong any more.
            // With vectors, the next fault is that of the right ones.
            EXPECT_EQ(status(), vectors ? badPlace : vmkmOk);
            p.right.offset = 0;
            // With offsets, it is now the one of the left vectors, which comes before the strides
            // of the right ones.
            EXPECT_EQ(status(), vectors ? badPlace : vmkmOk);
            p.left.offset = 0;
            EXPECT_EQ(status(), vectors ? vmkmErrBadStride : vmkmOk);
            mendStrides(p.right);
            EXPECT_EQ(status(), vectors ? vmkmErrBadStride : vmkmOk);
            mendStrides(p.left);
            EXPECT_EQ(status(), vmkmOk);
        }
    });
}

TEST(GeneralEigen, NeedsAllPointers) {
    double m = 1;
    const auto run = [&](int without) {
        // The other pointers all lead to the same number, which will do for order 1. The last of
        // the six is the scratch memory: it may not be null even though this order doesn't use it.
        const auto p = [&](int i) { return i == without ? nullptr : &m; };
        return vmkmEigenValuesVectors_m_64f(p(0), 8, 8, p(1), 8, 8, p(2), 8, 8, p(3), p(4), 1, p(5));
    };
    for (int i = 0; i < 6; ++i) EXPECT_EQ(run(i), vmkmErrNullPointer) << i;
}

TEST(GeneralEigen, SizeOfScratch) {
    int32_t bytes = 7;
    // Order 0 is wrong too, so this shows that the pointer is checked first.
    EXPECT_EQ(vmkmEigenValuesGetBufSize_32f(0, nullptr), vmkmErrNullPointer);
    EXPECT_EQ(vmkmEigenValuesGetBufSize_32f(0, &bytes), vmkmErrSizeNotPositive);
    for (int order : {9459, INT32_MAX})  // more than 2 GiB
        EXPECT_EQ(vmkmEigenValuesVectorsGetBufSize_64f(order, &bytes), vmkmErrSizeNotPositive);
    // Calls that fail leave the size as it was.
    EXPECT_EQ(bytes, 7);
    // The sizes with vectors fit 3 * n * n + 5 * n elements: 42 for order 3, which is 168 or 336
    // bytes. For doubles of order 9458 that is 2147268656, just within an int32_t; order 9459
    // would need 2147722704.
    const std::tuple<decltype(&vmkmEigenValuesGetBufSize_32f), int, int> sizes[] = {
        {vmkmEigenValuesGetBufSize_32f, 3, 96},
        {vmkmEigenValuesGetBufSize_64f, 3, 192},
        {vmkmEigenValuesVectorsGetBufSize_32f, 3, 168},
        {vmkmEigenValuesVectorsGetBufSize_64f, 3, 336},
        {vmkmEigenValuesVectorsGetBufSize_64f, 9458, 2147268656}};
    for (const auto& [size, order, expected] : sizes) {
        EXPECT_EQ(size(order, &bytes), vmkmOk);
        EXPECT_EQ(bytes, expected);
        expectChecks(size);
    }
}

}  // namespace
