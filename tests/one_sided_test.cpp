// Eigenvalues with one set of vectors. Whatever way leads to them, they must solve the equation, each eigenvalue once.
#include <cmath>
#include <complex>
#include <limits>

#include "core.h"
#include "objects.h"

namespace {

// Solves eigenproblems for random and hand-picked matrices and judges the answers by the equation
// itself, not by stored vectors. Each test hands a generic lambda to onBothSides or, for bad
// arguments, calls the functions directly. Objects holds the sources, Results holds vectors and
// eigenvalues and makes the call on arrays, and expectSolved checks one member at a time. Other
// tests compare two calls with each other: array against single, one thread against several, in
// place against apart.
constexpr auto leftM = VMKM_SINGLES(vmkmEigenValuesVectorsLeft_m);
constexpr auto leftMa = VMKM_ARRAYS(vmkmEigenValuesVectorsLeft_ma);
constexpr auto rightM = VMKM_SINGLES(vmkmEigenValuesVectorsRight_m);
constexpr auto rightMa = VMKM_ARRAYS(vmkmEigenValuesVectorsRight_ma);

// Which matrix a the vectors x are held to. For Left, a is the source as it stands and a * x =
// conj(lambda) * x; for Right, a is its transpose and a * x = lambda * x. expectSolved applies
// both rules.
enum class Of { matrix, transpose };  // Left, Right

// VMKM_SINGLES repeats the standard functions in the places for As::perObject, because a single
// matrix has the standard arguments there too. So all three descriptions can be asked for.
template <Of of, class T, As as> auto single() {
    if constexpr (of == Of::matrix) return leftM.get<T, as>();
    else return rightM.get<T, as>();
}
template <Of of, class T, As as> auto array() {
    if constexpr (of == Of::matrix) return leftMa.get<T, as>();
    else return rightMa.get<T, as>();
}
// Twelve runs of a test: two sides, two element types, three descriptions. An ASSERT that fails in
// the lambda ends only its own run, and the others still follow.
template <class Test> void onBothSides(const Test& test) {
    everywhere([&]<class T, As as>() {
        test.template operator()<Of::matrix, T, as>();
        test.template operator()<Of::transpose, T, as>();
    });
}

// The size is in elements, not bytes: 22 for order 2, 42 for order 3. Where a call takes data() of
// the returned temporary, the vector lives until the end of that whole expression, which is long
// enough.
template <class T> std::vector<T> scratchFor(int order) { return std::vector<T>(order * (3 * order + 5)); }

// Fills the eigenvalues before a call, so that a test can tell which of them the call has written.
constexpr int untouched = 77;
template <class T, As as> struct Results {
    Objects<T, as, Kind::matrices> vectors;
    std::vector<T> re, im;

    // The eigenvalues of all members lie one after the other, those of member k from k * order on.
    // The vectors begin with random elements, as all Objects do, not with the filler.
    Results(int order, int count, Gaps gaps = {})
        : vectors(order, order, count, gaps), re(order * count, untouched), im(order * count, untouched) {}

    // Order and count come from the source, so the vectors must have been made for the same ones.
    // Turning the Status into a plain code counts as looking at it, so ~Status no longer reports a
    // failure and the caller has to check what is returned.
    template <Of of> vmkmStatusCode solve(Objects<T, as, Kind::matrices>& src) {
        return call(array<of, T, as>(), src, vectors, re.data(), im.data(), src.rows, src.count, scratchFor<T>(src.rows).data());
    }
};

template <class T> using Member = std::vector<std::vector<T>>;

// A value is rounded to T first and multiplied by the factor in T afterwards. There must be at
// least as many values in each direction as the objects have rows and columns.
template <class T, As as, Kind kind> void setMember(Objects<T, as, kind>& objects, int k, const Member<double>& values, T factor = 1) {
    for (int i = 0; i < objects.rows; ++i)
        for (int j = 0; j < objects.columns; ++j) objects.set(k, i, j, static_cast<T>(values[i][j]) * factor);
}

// That member k of the vectors solves the equation, is normalised, and that no eigenvalue is missing.
template <Of of, class T, As as> void expectSolved(const Objects<T, as, Kind::matrices>& src, const Results<T, as>& results, int k) {
    using Real = long double;
    using Complex = std::complex<Real>;
    const int n = src.rows;
    const T *re = &results.re[k * n], *im = &results.im[k * n];
    const auto a = [&](int i, int j) -> Real { return of == Of::matrix ? src(k, i, j) : src(k, j, i); };
    // The eigenvalues must add up to the trace, and their squares to the trace of a * a; a value
    // given twice in place of another would solve the equation and still fail here. In a conjugate
    // pair the imaginary parts of the squares cancel, which leaves re * re - im * im. For {{4, 1,
    // 2}, {-3, 2, 5}, {1, -1, 3}} with 5 and 2 +- 2.83i, the sums are 9 = 4 + 2 + 3 and 25 - 4 - 4
    // = 17 = 29 - 12.
    Real size = 0, trace = 0, sum = 0, traceOfSquare = 0, sumOfSquares = 0;
    for (int i = 0; i < n; ++i) {
        trace += a(i, i), sum += re[i], sumOfSquares += Real(re[i]) * re[i] - Real(im[i]) * im[i];
        for (int j = 0; j < n; ++j) size = std::max(size, std::abs(a(i, j))), traceOfSquare += a(i, j) * a(j, i);
    }
    // Relative to the largest element, so that one bound suits every scale: for floats of order 3
    // it is about 1.4e-5 times size. For a matrix of zeros the size is 0, and sums and residuals
    // must be exactly 0.
    const Real tolerance = 40 * n * std::numeric_limits<T>::epsilon();
    EXPECT_LE(std::abs(trace - sum), tolerance * size);
    EXPECT_LE(std::abs(traceOfSquare - sumOfSquares), n * tolerance * size * size);

    for (int j = 0; j < n; ++j) {
        // A complex pair takes two columns: j has the real parts of the vector and j + 1 the
        // imaginary parts. A real eigenvalue has just its own column.
        const bool pair = im[j] != 0;
        // The eigenvalue with the positive imaginary part comes first and its exact conjugate
        // next. This has to be an ASSERT, since column j + 1 is read below and must exist.
        ASSERT_TRUE(!pair || (j + 1 < n && im[j] > 0 && im[j + 1] == -im[j])) << j;
        std::vector<Complex> x(n);
        Real norm = 0, largest = 0;
        for (int i = 0; i < n; ++i) {
            x[i] = Complex(results.vectors(k, i, j), pair ? results.vectors(k, i, j + 1) : 0);
            norm += std::norm(x[i]), largest = std::max(largest, std::abs(x[i]));
        }
        // A complex vector is normalised to length 1 with its largest element real. Where several
        // are equally large, rounding may decide which one that is, so it is enough if one of them
        // is real. In the cyclic permutation below, all three elements of a complex vector have
        // the size 0.577. The start value is a bound, as no imaginary part exceeds the size of its
        // element.
        Real imaginaryPart = largest;  // the least one of the largest elements
        for (const Complex& element : x)
            if (std::abs(element) >= largest - tolerance) imaginaryPart = std::min(imaginaryPart, std::abs(element.imag()));
        EXPECT_NEAR(std::sqrt(norm), 1, tolerance) << j;
        EXPECT_LE(imaginaryPart, tolerance) << j;
        // Only the first eigenvalue of a pair needs a check: a is real, so the conjugate vector
        // solves the equation of the conjugate eigenvalue. The sign matters, because for Left it
        // is the conjugate that belongs to x.
        const Complex lambda(re[j], of == Of::matrix ? -im[j] : im[j]);
        for (int i = 0; i < n; ++i) {
            Complex residual = -lambda * x[i];
            for (int c = 0; c < n; ++c) residual += a(i, c) * x[c];
            EXPECT_LE(std::abs(residual), tolerance * size) << "vector " << j << ", row " << i;
        }
        // Skips the second column of a pair, which has been used as the imaginary part.
        j += pair;
    }
}

TEST(OneSidedEigenVectors, SolveTheirEquationInEveryOrder) {
    onBothSides([]<Of of, class T, As as>() {
        // The second gaps also shift every block by one byte, so sources and vectors are then both
        // spread out and unaligned.
        for (int order : {1, 2, 3, 4, 5, 6, 7, 8, 9, 17, 30})
            for (const Gaps& gaps : {Gaps{}, Gaps{.elem = 1, .row = 2, .object = 3, .shift = 1}}) {
                SCOPED_TRACE(testing::Message() << "order " << order << ", gap " << gaps.elem << ", side " << static_cast<int>(of));
                Objects<T, as, Kind::matrices> src(order, order, 5, gaps);
                Results<T, as> results(order, 5, gaps);
                ASSERT_EQ(results.template solve<of>(src), vmkmOk);
                EXPECT_TRUE(src.untouched());
                EXPECT_TRUE(results.vectors.gapsUntouched());
                for (int k = 0; k < 5; ++k) expectSolved<of>(src, results, k);
            }
    });
}

// The array function has to give exactly what the function for one matrix gives, not just
// something within a tolerance, so both must do the same arithmetic in the same order.
TEST(OneSidedEigenVectors, OfAMemberAreThoseOfItAlone) {
    onBothSides([]<Of of, class T, As as>() {
        for (int order : {2, 3, 4, 5, 6, 9}) {
            Objects<T, as, Kind::matrices> src(order, order, 3);
            Results<T, as> results(order, 3);
            ASSERT_EQ(results.template solve<of>(src), vmkmOk);
            for (int k = 0; k < 3; ++k) {
                Objects<T, as, Kind::matrix> one(order, order, 1), vectors(order, order, 1);
                for (int i = 0; i < order; ++i)
                    for (int j = 0; j < order; ++j) one.set(0, i, j, src(k, i, j));
                std::vector<T> re(order), im(order);
                std::vector<T> scratch(order * (3 * order + 5) + 1, std::numeric_limits<T>::quiet_NaN());  // what it holds doesn't matter
                // One byte past the start is off the alignment of T. The vector has one element
                // more than needed, so the full size still fits behind the shifted pointer: for
                // order 2, 22 of 23 elements.
                const auto unaligned = reinterpret_cast<T*>(reinterpret_cast<char*>(scratch.data()) + 1);
                ASSERT_EQ(call(single<of, T, as>(), one, vectors, re.data(), im.data(), order, unaligned), vmkmOk);
                for (int i = 0; i < order; ++i) {
                    EXPECT_EQ(re[i], results.re[k * order + i]);
                    EXPECT_EQ(im[i], results.im[k * order + i]);
                    for (int j = 0; j < order; ++j) EXPECT_EQ(vectors(0, i, j), results.vectors(k, i, j));
                }
            }
        }
    });
}

// The order of eigenvalues is part of the result and is not sorted: the diagonal 3, 1, 2 comes
// back as it stands, and {{1, 2}, {0, 3}} gives 3 before 1, while {{1, 2}, {2, 1}} gives -1 before
// 3. Both sides must agree on it.
TEST(OneSidedEigenVectors, ComeInTheOrderOfTheReducedMatrix) {
    const double s = std::sqrt(6), w = 2 * std::sqrt(2);
    const struct {
        Member<double> matrix;
        std::vector<double> re, im;
    } cases[] = {
        {{{3, 0, 0}, {0, 1, 0}, {0, 0, 2}}, {3, 1, 2}, {0, 0, 0}},
        {{{0, 1}, {1, 0}}, {-1, 1}, {0, 0}},
        {{{1, 2}, {3, 1}}, {1 - s, 1 + s}, {0, 0}},
        {{{1, 2}, {2, 1}}, {-1, 3}, {0, 0}},
        {{{1, 2}, {0, 3}}, {3, 1}, {0, 0}},
        {{{0, -1}, {1, 0}}, {0, 0}, {1, -1}},
        {{{4, 1, 2}, {-3, 2, 5}, {1, -1, 3}}, {5, 2, 2}, {0, w, -w}},
        {{{0, 0, 1}, {1, 0, 0}, {0, 1, 0}}, {-.5, -.5, 1}, {std::sqrt(.75), -std::sqrt(.75), 0}},
    };
    onBothSides([&]<Of of, class T, As as>() {
        for (const auto& [matrix, re, im] : cases) {
            const int order = matrix.size();
            Objects<T, as, Kind::matrices> src(order, order, 1);
            Results<T, as> results(order, 1);
            setMember(src, 0, matrix);
            ASSERT_EQ(results.template solve<of>(src), vmkmOk);
            expectSolved<of>(src, results, 0);
            for (int i = 0; i < order; ++i) {
                // An absolute bound is enough here, as no expected value is larger than 5.
                EXPECT_NEAR(results.re[i], re[i], 50 * std::numeric_limits<T>::epsilon()) << i;
                EXPECT_NEAR(results.im[i], im[i], 50 * std::numeric_limits<T>::epsilon()) << i;
            }
        }
    });
}

// Fewer vectors than eigenvalues, the same eigenvalue many times, elements whose squares are no numbers any more.
TEST(OneSidedEigenVectors, SolveTheirEquationForUnkindMatrices) {
    // Several of these, such as {{1, 1}, {0, 1}}, have fewer independent vectors than eigenvalues.
    // expectSolved asks that each vector solve the equation and not that they differ, so a vector
    // may be repeated.
    const Member<double> matrices[] = {
        {{0, 0}, {1, 0}},
        {{0, 1}, {0, 0}},
        {{1, 1}, {0, 1}},
        {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}},
        {{0, 1, 0}, {0, 0, 1}, {0, 0, 0}},
        {{2, 1, 0, 0}, {0, 2, 0, 0}, {0, 0, 2, 1}, {0, 0, 0, 2}},
        {{0, 1, 0, 0}, {-1, 0, 0, 0}, {1, 0, 0, 1}, {0, 1, -1, 0}},
        {{1, 2}, {3, 1}},
        {{1, -2}, {3, 2}},
        {{-.93, -.42, .11}, {.08, .65, .19}, {-.85, -.8, -.86}},
        {{0, 1, 0, 2}, {0, 0, 2, 0}, {0, 0, 0, 2}, {0, 0, 0, 2}},
        {{1, 1, 2, 1, 0}, {0, 0, 1, 1, 0}, {0, 0, 0, 1, 2}, {0, 0, 0, 0, 0}, {0, 0, 0, 0, 0}},
        {{1, 2, 1, 0, 1, 2}, {0, 2, 1, 1, 1, 1}, {0, 0, 2, 1, 0, 2}, {0, 0, 0, 0, 0, 2}, {0, 0, 0, 0, 2, 2}, {0, 0, 0, 0, 0, 1}},
    };
    onBothSides([&]<Of of, class T, As as>() {
        constexpr bool isFloat = sizeof(T) == 4;
        // The last two factors take squares out of the range of T: 1e25 squared is 1e50, and a
        // float ends near 3.4e38. The square of 1e18 still fits.
        for (const auto& matrix : matrices)
            for (T factor : {T(1), T(1e-10), T(1e18), isFloat ? T(1e25) : T(1e200), isFloat ? T(1e-25) : T(1e-200)}) {
                const int order = matrix.size();
                if (order > 2 && (factor > 1e19 || factor < 1e-20)) continue;  // beyond the range of the iteration
                SCOPED_TRACE(testing::Message() << "matrix " << &matrix - matrices << " x " << factor << ", side " << static_cast<int>(of));
                Objects<T, as, Kind::matrices> src(order, order, 1);
                Results<T, as> results(order, 1);
                setMember(src, 0, matrix, factor);
                ASSERT_EQ(results.template solve<of>(src), vmkmOk);
                expectSolved<of>(src, results, 0);
            }
    });
}

TEST(OneSidedEigenVectors, EndWithTheFirstMatrixThatFails) {
    onBothSides([]<Of of, class T, As as>() {
        // Only member 1 of three is spoilt, by NaNs or by elements whose squares overflow, so
        // there is a good matrix before it and another after it.
        for (T bad : {std::numeric_limits<T>::quiet_NaN(), T(sizeof(T) == 4 ? 1e30 : 1e200)})
            for (int order : {3, 4, 7}) {
                Objects<T, as, Kind::matrices> src(order, order, 3);
                Results<T, as> results(order, 3);
                const Results<T, as> before(order, 3);
                for (int i = 0; i < order; ++i)
                    for (int j = 0; j < order; ++j) src.set(1, i, j, bad * src(1, i, j));
                EXPECT_EQ(results.template solve<of>(src), vmkmErrNoConvergence);
                expectSolved<of>(src, results, 0);
                // From index order on are the eigenvalues of members 1 and 2, which must still
                // have the filler; for order 3 these are the places 3 to 8.
                for (int i = order; i < 3 * order; ++i) {
                    EXPECT_EQ(results.re[i], untouched);
                    EXPECT_EQ(results.im[i], untouched);
                }
                for (int k = 1; k < 3; ++k)
                    for (int i = 0; i < order; ++i)
                        for (int j = 0; j < order; ++j) EXPECT_EQ(results.vectors(k, i, j), before.vectors(k, i, j));
            }
    });
}

// The eigenvalue found before is written: that of a row and column apart from a block that fails.
TEST(OneSidedEigenVectors, LeaveTheEigenvaluesFound) {
    onBothSides([]<Of of, class T, As as>() {
        Objects<T, as, Kind::matrices> src(4, 4, 1);
        Results<T, as> results(4, 1);
        setMember(src, 0, {{4, 1, 2, 0}, {-3, 2, 5, 0}, {1, -1, 3, 0}, {0, 0, 0, 0}}, T(sizeof(T) == 4 ? 1e30 : 1e200));
        // Set after the scaling, so that it stays a plain 7. The rest of its row and column is 0,
        // which makes 7 an eigenvalue whatever happens to the block of three.
        src.set(0, 3, 3, 7);
        EXPECT_EQ(results.template solve<of>(src), vmkmErrNoConvergence);
        // The 7 is written at its place on the diagonal with imaginary part 0, and the three
        // places of the failed block keep the filler.
        EXPECT_EQ(results.re, (std::vector<T>{untouched, untouched, untouched, 7}));
        EXPECT_EQ(results.im, (std::vector<T>{untouched, untouched, untouched, 0}));
    });
}

TEST(OneSidedEigenVectors, AreTheSameOnAnyNumberOfThreads) {
    onBothSides([]<Of of, class T, As as>() {
        constexpr int order = 5, count = 2003;
        Objects<T, as, Kind::matrices> src(order, order, count);
        // Both begin with different random vectors, so they can agree afterwards only if the calls
        // have written every element. The count is a prime, so several threads can't get equal
        // shares.
        Results<T, as> alone(order, count), shared(order, count);
        ASSERT_EQ(alone.template solve<of>(src), vmkmOk);
        onSeveralThreads([&] { EXPECT_EQ(shared.template solve<of>(src), vmkmOk); });
        EXPECT_EQ(shared.re, alone.re);
        EXPECT_EQ(shared.im, alone.im);
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < order; ++i)
                for (int j = 0; j < order; ++j) ASSERT_EQ(shared.vectors(k, i, j), alone.vectors(k, i, j));
    });
}

TEST(OneSidedEigenVectors, StayOnTheirThreadUpToTheirLimit) {
    onBothSides([]<Of of, class T, As as>() {
        // For each order, the largest count that must not ask for threads. One member more must
        // ask exactly once, so a change of the threshold in the library shows up here.
        for (const auto& [order, most] : {std::pair{1, 125}, {2, 35}, {3, 16}, {6, 4}, {12, 1}}) {
            const Core core({.threads = 8});
            Objects<T, as, Kind::matrices> src(order, order, most + 1);
            Results<T, as> results(order, most + 1);
            std::vector<T> scratch = scratchFor<T>(order);
            // Results::solve would take the count of the source; here the same operands serve for
            // both counts.
            const auto solve = [&](int count) {
                return call(array<of, T, as>(), src, results.vectors, results.re.data(), results.im.data(), order, count, scratch.data());
            };
            EXPECT_EQ(solve(most), vmkmOk);
            EXPECT_EQ(core.threadsAsked, 0);
            EXPECT_EQ(solve(most + 1), vmkmOk);
            EXPECT_EQ(core.threadsAsked, 1);
        }
    });
}

TEST(OneSidedEigenVectors, WorkInPlace) {
    onBothSides([]<Of of, class T, As as>() {
        Objects<T, as, Kind::matrices> src(4, 4, 3);
        Results<T, as> results(4, 3);
        ASSERT_EQ(results.template solve<of>(src), vmkmOk);
        // The call before must come first, as this one replaces the source by its vectors. The
        // first result, written apart, is what they are compared with.
        ASSERT_EQ(call(array<of, T, as>(), src, src, results.re.data(), results.im.data(), 4, 3, scratchFor<T>(4).data()), vmkmOk);
        for (int k = 0; k < 3; ++k)
            for (int i = 0; i < 4; ++i)
                for (int j = 0; j < 4; ++j) EXPECT_EQ(src(k, i, j), results.vectors(k, i, j));
    });
}

// The first of several bad arguments decides: pointers, order, count, then the source before the vectors.
TEST(OneSidedEigenVectors, CheckTheirArgumentsInOrder) {
    // The first argument serves only to deduce T. Most calls have several faults at once, and the
    // status tells which of them was found first.
    const auto check = []<class T>(T, auto standard, auto perObject, auto perElement, auto one) {
        // Room for one matrix of order 2, for which 22 elements of scratch are exactly enough.
        T m[4] = {1, 2, 3, 4}, v[4] = {}, re[2] = {untouched}, im[2], scratch[22];
        const T* srcPtrs[4] = {m, m + 1, m + 2, m + 3};
        T* ptrs[4] = {v, v + 1, v + 2, v + 3};
        // Half an element: positive, but not a multiple of the element size, which strides and
        // offsets have to be.
        constexpr int32_t e = sizeof(T), bad = e / 2;
        EXPECT_EQ(standard(m, 4 * e, 2 * e, e, v, 4 * e, 2 * e, e, re, nullptr, 0, 0, scratch), vmkmErrNullPointer);
        EXPECT_EQ(standard(m, 4 * e, 2 * e, e, v, 4 * e, 2 * e, e, re, im, 0, 0, nullptr), vmkmErrNullPointer);
        EXPECT_EQ(standard(m, 0, 2 * e, e, v, 4 * e, 2 * e, e, re, im, 0, 0, scratch), vmkmErrSizeNotPositive);
        EXPECT_EQ(standard(m, 0, 2 * e, e, v, 4 * e, 2 * e, e, re, im, 2, 0, scratch), vmkmErrCountNotPositive);
        // The stride between members is checked even though there is only one member.
        EXPECT_EQ(standard(m, 0, 2 * e, e, v, 4 * e, 2 * e, e, re, im, 2, 1, scratch), vmkmErrBadStride);
        EXPECT_EQ(standard(m, 4 * e, 2 * e, e, v, 4 * e, 2 * e, bad, re, im, 2, 1, scratch), vmkmErrBadStride);
        // Within one operand the offset goes before the strides: here the row stride of 0 is wrong
        // too.
        EXPECT_EQ(perObject(srcPtrs, -e, 0, e, ptrs, 0, 2 * e, e, re, im, 2, 1, scratch), vmkmErrBadOffset);
        // The stride of the source is reported before the negative offset of the vectors, so one
        // operand is checked completely before the next.
        EXPECT_EQ(perObject(srcPtrs, 0, 0, e, ptrs, -e, 2 * e, e, re, im, 2, 1, scratch), vmkmErrBadStride);
        EXPECT_EQ(perObject(srcPtrs, 0, 2 * e, e, ptrs, bad, 0, e, re, im, 2, 1, scratch), vmkmErrBadOffset);
        EXPECT_EQ(perElement(srcPtrs, 0, 0, ptrs, -e, e, re, im, 2, 1, scratch), vmkmErrBadStride);
        EXPECT_EQ(perElement(srcPtrs, 0, e, ptrs, -e, 0, re, im, 2, 1, scratch), vmkmErrBadOffset);
        EXPECT_EQ(perElement(srcPtrs, 0, e, ptrs, 0, 0, re, im, 2, 1, scratch), vmkmErrBadStride);
        EXPECT_EQ(one(m, 2 * e, 0, nullptr, 2 * e, e, re, im, 0, scratch), vmkmErrNullPointer);
        EXPECT_EQ(one(m, 2 * e, 0, v, 2 * e, e, re, im, 0, scratch), vmkmErrSizeNotPositive);
        EXPECT_EQ(one(m, 2 * e, e, v, -2 * e, e, re, im, 2, scratch), vmkmErrBadStride);
        // None of the calls above may have started to write eigenvalues.
        EXPECT_EQ(re[0], untouched);
    };
    check(0.0f, leftMa.f, leftMa.fl, leftMa.fp, leftM.f), check(0.0, leftMa.d, leftMa.dl, leftMa.dp, leftM.d);
    check(0.0f, rightMa.f, rightMa.fl, rightMa.fp, rightM.f), check(0.0, rightMa.d, rightMa.dl, rightMa.dp, rightM.d);
}

}  // namespace
