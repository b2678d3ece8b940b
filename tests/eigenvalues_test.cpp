// General eigenvalues and eigenvectors. What they must satisfy is tested on the caller's matrices; the few exact cases are worked by hand.
#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <limits>
#include <vector>

#include "core.h"
#include "objects.h"

namespace {

constexpr auto valuesM = VMKM_SINGLES(vmkmEigenValues_m);
constexpr auto valuesMa = VMKM_ARRAYS(vmkmEigenValues_ma);
constexpr auto vectorsM = VMKM_SINGLES(vmkmEigenValuesVectors_m);
constexpr auto vectorsMa = VMKM_ARRAYS(vmkmEigenValuesVectors_ma);

template <class T> constexpr T eps = std::numeric_limits<T>::epsilon();
template <class T> constexpr T untouched = 77;
using Complex = std::complex<double>;

// Memory of exactly the stated size, off any alignment.
template <class T> class Scratch {
public:
    Scratch(int order, bool vectors) {
        constexpr bool single = sizeof(T) == 4;
        const auto size = vectors ? (single ? vmkmEigenValuesVectorsGetBufSize_32f : vmkmEigenValuesVectorsGetBufSize_64f)
                                  : (single ? vmkmEigenValuesGetBufSize_32f : vmkmEigenValuesGetBufSize_64f);
        int32_t bytes = 0;
        EXPECT_EQ(size(order, &bytes), vmkmOk);
        memory.resize(bytes + 1, 0xFF);  // NaN
    }
    T* data() { return reinterpret_cast<T*>(memory.data() + 1); }

private:
    std::vector<unsigned char> memory;
};

// Matrices with room for all results, in one description.
template <class T, As as, Kind kind = Kind::matrices> struct Problem {
    int order, count;
    Objects<T, as, kind> src, right, left;
    std::vector<T> re, im;

    Problem(int order, int count, Gaps gaps = {})
        : order(order),
          count(count),
          src(order, order, count, gaps),
          right(order, order, count, gaps),
          left(order, order, count, gaps),
          re(order * count, untouched<T>),
          im(re) {
        for (auto* vectors : {&right, &left}) {
            for (int k = 0; k < count; ++k)
                for (int i = 0; i < order * order; ++i) vectors->set(k, i / order, i % order, untouched<T>);
            vectors->remember();
        }
    }
    void set(int k, const std::vector<double>& elements, double factor = 1) {
        for (int i = 0; i < order * order; ++i) src.set(k, i / order, i % order, static_cast<T>(factor * elements[i]));
        src.remember();
    }
    vmkmStatusCode findValues() {
        Scratch<T> scratch(order, false);
        if constexpr (kind == Kind::matrix) return call(valuesM.get<T, as>(), src, re.data(), im.data(), order, scratch.data());
        else return call(valuesMa.get<T, as>(), src, re.data(), im.data(), order, count, scratch.data());
    }
    vmkmStatusCode findVectors() {
        Scratch<T> scratch(order, true);
        if constexpr (kind == Kind::matrix)
            return call(vectorsM.get<T, as>(), src, right, left, re.data(), im.data(), order, scratch.data());
        else return call(vectorsMa.get<T, as>(), src, right, left, re.data(), im.data(), order, count, scratch.data());
    }

    Complex value(int k, int j) const { return {re[k * order + j], im[k * order + j]}; }

    // The eigenvector for the eigenvalue in position j, put together from the columns of a pair where it is complex.
    std::vector<Complex> vector(const Objects<T, as, kind>& vectors, int k, int j) const {
        const int first = im[k * order + j] < 0 ? j - 1 : j;
        const double sign = value(k, j).imag() == 0 ? 0 : (first == j) == (&vectors == &right) ? 1 : -1;
        std::vector<Complex> x(order);
        for (int i = 0; i < order; ++i) x[i] = Complex(vectors(k, i, first), sign ? sign * vectors(k, i, first + 1) : 0);
        return x;
    }
    // The largest error of all vectors of member k: of their equations, relative to the matrix, and of their length.
    double error(int k) const {
        double norm = 0, worst = 0;
        for (int i = 0; i < order * order; ++i) norm += std::abs(double{src(k, i / order, i % order)});
        for (const auto* vectors : {&right, &left})
            for (int j = 0; j < order; ++j) {
                const std::vector<Complex> x = vector(*vectors, k, j);
                double length = 0, residual = 0;
                for (int i = 0; i < order; ++i) {
                    Complex sum = -value(k, j) * x[i];
                    for (int l = 0; l < order; ++l) sum += double{vectors == &left ? src(k, i, l) : src(k, l, i)} * x[l];
                    length += std::norm(x[i]), residual += std::norm(sum);
                }
                for (const double e : {std::sqrt(residual) / norm, std::abs(std::sqrt(length) - 1)})
                    worst = std::isnan(e) ? std::numeric_limits<double>::infinity() : std::max(worst, e);
            }
        return worst;
    }
};

template <class Test> void forShapes(const Test& test) {
    for (int order = 1; order <= 9; ++order)
        for (const Gaps gaps : {Gaps{}, Gaps{.elem = 1, .row = 2, .object = 1, .shift = 1}}) {
            SCOPED_TRACE(testing::Message() << "order " << order << ", gaps " << gaps.elem);
            test(order, gaps);
        }
    test(30, Gaps{});
}

TEST(EigenValuesVectors, SatisfyTheirEquations) {
    everywhere([]<class T, As as>() {
        forShapes([](int order, Gaps gaps) {
            const auto check = [&](auto problem) {
                ASSERT_EQ(problem.findVectors(), vmkmOk);
                for (int k = 0; k < problem.count; ++k) {
                    EXPECT_LT(problem.error(k), 30 * eps<T>) << "member " << k;
                    for (int j = 0; j < order; ++j) {
                        const Complex value = problem.value(k, j);
                        if (value.imag() > 0) {
                            EXPECT_EQ(problem.value(k, j + 1), std::conj(value));
                        }
                        for (const auto* vectors : {&problem.right, &problem.left}) {
                            const auto x = problem.vector(*vectors, k, j);
                            const Complex largest =
                                *std::max_element(x.begin(), x.end(), [](Complex a, Complex b) { return std::norm(a) < std::norm(b); });
                            EXPECT_LT(std::abs(largest.imag()), 4 * eps<T>);
                        }
                    }
                }
                EXPECT_TRUE(problem.src.untouched() && problem.right.gapsUntouched() && problem.left.gapsUntouched());
            };
            check(Problem<T, as>(order, 20, gaps));
            check(Problem<T, as, Kind::matrix>(order, 1, gaps));
        });
    });
}

// The sums of all powers of the eigenvalues are the traces of the matrix's powers: this settles every eigenvalue.
TEST(EigenValues, HaveTheRightPowerSums) {
    everywhere([]<class T, As as>() {
        forShapes([](int order, Gaps gaps) {
            const auto check = [&](auto problem) {
                ASSERT_EQ(problem.findValues(), vmkmOk);
                EXPECT_TRUE(problem.src.untouched());
                for (int k = 0; k < problem.count; ++k) {
                    double norm = 0;
                    for (int i = 0; i < order * order; ++i) norm += std::pow(problem.src(k, i / order, i % order), 2);
                    std::vector<double> power(order * order);
                    for (int i = 0; i < order; ++i) power[i * order + i] = 1;
                    for (int p = 1; p <= order; ++p) {
                        const auto last = power;
                        Complex sum = 0;
                        for (int i = 0; i < order; ++i) {
                            for (int j = 0; j < order; ++j) {
                                double& element = power[i * order + j] = 0;
                                for (int l = 0; l < order; ++l) element += last[i * order + l] * problem.src(k, l, j) / std::sqrt(norm);
                            }
                            sum += std::pow(problem.value(k, i) / std::sqrt(norm), p) - power[i * order + i];
                        }
                        EXPECT_LT(std::abs(sum), 20 * order * eps<T>) << "member " << k << ", power " << p;
                    }
                }
            };
            check(Problem<T, as>(order, 20, gaps));
            check(Problem<T, as, Kind::matrix>(order, 1, gaps));
        });
    });
}

TEST(EigenValues, StandInTheOrderOfTheDiagonal) {
    const struct {
        int order;
        std::vector<double> matrix;
        std::vector<Complex> values;
    } cases[] = {
        {1, {-3}, {-3}},
        {2, {2, 5, 0, 7}, {7, 2}},
        {2, {2, 0, 5, 7}, {2, 7}},
        {2, {0, 1, 1, 0}, {-1, 1}},
        {2, {1, 2, 3, 1}, {1 - std::sqrt(6), 1 + std::sqrt(6)}},
        {2, {1, -2, 3, 1}, {{1, std::sqrt(6)}, {1, -std::sqrt(6)}}},
        {3, {0, 0, 1, 1, 0, 0, 0, 1, 0}, {{-0.5, std::sqrt(0.75)}, {-0.5, -std::sqrt(0.75)}, 1}},
        {3, {4, 1, 2, -3, 2, 5, 1, -1, 3}, {5, {2, std::sqrt(8)}, {2, -std::sqrt(8)}}},
    };
    everywhere([&]<class T, As as>() {
        for (const auto& [order, matrix, values] : cases)
            for (const bool vectors : {false, true}) {
                Problem<T, as> problem(order, 1);
                problem.set(0, matrix);
                ASSERT_EQ(vectors ? problem.findVectors() : problem.findValues(), vmkmOk);
                for (int j = 0; j < order; ++j)
                    EXPECT_LT(std::abs(problem.value(0, j) - values[j]), 40 * eps<T>) << j << " of " << matrix[0];
            }
    });
}

TEST(EigenValues, TakeElementsUpToEpsilonForZero) {
    everywhere([]<class T, As as>() {
        Problem<T, as> problem(2, 2);
        problem.set(0, {1, eps<T>, 1, 1});
        problem.set(1, {1, 1.001 * eps<T>, 1, 1});
        ASSERT_EQ(problem.findValues(), vmkmOk);
        EXPECT_EQ(problem.value(0, 1), Complex(1));
        EXPECT_NEAR(std::abs(problem.value(1, 1) - 1.0), std::sqrt(eps<T>), std::sqrt(eps<T>) / 100);
    });
}

// Repeated eigenvalues with a single eigenvector, and elements whose squares are out of range.
TEST(EigenValuesVectors, StayAccurate) {
    everywhere([]<class T, As as>() {
        constexpr bool single = sizeof(T) == 4;
        const double large = single ? 1e10 : 1e18, huge = single ? 1e24 : 1e160;
        const double a = single ? 1e-22 : 1e-161, b = single ? 1e-20 : 1e-160, c = single ? 1e-24 : 1e-170, d = single ? 1e-15 : 1e-50;
        const std::vector<double> matrices[] = {
            {0, eps<T> / 10, 1, 0},
            {0, 0, 1, 0},
            {1, 1, 0, 1},
            {1, 2.5 * eps<T>, 1, 1},
            {2, -1, 1, 0},
            {2, 1, -1, 0},
            {1, 2, 3, 4},
            {1, -2, 3, 1},
            {4, 1, 2, -3, 2, 5, 1, -1, 3},
            {1, 2, 3, 4, 5, 6, 7, 8, 10},
            {1, 2e-4, 3e-8, 4e-12, 5e-4, 6e-8, 7e-12, 8e-16, 1e-8, 3e-12, 2e-16, 5e-20, 4e-12, 7e-16, 6e-20, 9e-24},
            {0, large, large, 0, 0, large, 0, 0, 0},
            {0, 0, 0, large, 0, 0, large, large, 0},
            {1, 2 * a, 3 * a, 1, 2, 3, 3, -1, 1},
            {1, 0, 0, 0, 0, b, 0, 0, 0, 0, b, c, 0, 0, -c, b},
            {1, 0, 0, 0, 0, 4 * d, d, 2 * d, 0, -3 * d, 2 * d, 5 * d, 0, d, -d, 3 * d},
        };
        for (const std::vector<double>& matrix : matrices)
            for (const double factor : {1.0, huge, 1 / huge, eps<T> / 10.0, 1e-32}) {
                const int order = static_cast<int>(std::sqrt(matrix.size()));
                if (factor != 1 && order > (factor > 1 ? 2 : 4)) continue;  // larger ones must be in the range that the iteration needs
                Problem<T, as> problem(order, 1);
                problem.set(0, matrix, factor);
                ASSERT_EQ(problem.findVectors(), vmkmOk);
                EXPECT_LT(problem.error(0), 20 * eps<T>) << testing::PrintToString(matrix) << " * " << factor;
            }
    });
}

TEST(EigenValuesVectors, MayTakeThePlaceOfTheMatrix) {
    for (const int order : {1, 2, 5}) {
        Problem<double, As::standard> apart(order, 3), inPlace(order, 3);
        ASSERT_EQ(apart.findVectors(), vmkmOk);
        Scratch<double> scratch(order, true);
        ASSERT_EQ(call(vmkmEigenValuesVectors_ma_64f, inPlace.src, inPlace.src, inPlace.left, inPlace.re.data(), inPlace.im.data(), order,
                       3, scratch.data()),
                  vmkmOk);
        EXPECT_EQ(inPlace.re, apart.re);
        for (int k = 0; k < 3; ++k) EXPECT_EQ(inPlace.src(k, 0, order - 1), apart.right(k, 0, order - 1));
    }
}

TEST(EigenValuesVectors, AMemberThatFailsEndsTheArray) {
    everywhere([]<class T, As as>() {
        for (const bool vectors : {false, true}) {
            Problem<T, as> problem(4, 3);
            problem.set(1, {NAN, 1, 0, 0, 1, 1, 1, 0, 1, 1, 1, 0, 1, 1, 1, 5});
            ASSERT_EQ(vectors ? problem.findVectors() : problem.findValues(), vmkmErrNoConvergence);
            for (int j = 0; j < 12; ++j) {
                EXPECT_EQ(problem.re[j] == untouched<T>, j >= 4 && j != 7) << j;
                EXPECT_EQ(problem.im[j] == untouched<T>, j >= 4 && j != 7) << j;
            }
            EXPECT_EQ(problem.value(1, 3), Complex(5));
            if (!vectors) continue;
            EXPECT_LT(problem.error(0), 30 * eps<T>);
            for (const auto* written : {&problem.right, &problem.left})
                for (int k = 1; k < 3; ++k)
                    for (int i = 0; i < 16; ++i) ASSERT_EQ((*written)(k, i / 4, i % 4), untouched<T>);
        }
    });
}

// Each member gets the bits that it would get alone, on any number of threads.
TEST(EigenValuesVectors, MembersDoNotDependOnEachOther) {
    everywhere([]<class T, As as>() {
        for (const int order : {3, 8}) {
            const int count = 2000;
            Problem<T, as> all(order, count);
            const auto check = [&] {
                for (int k = 0; k < count; k += 111) {
                    Problem<T, As::standard> one(order, 1);
                    for (int i = 0; i < order * order; ++i) one.src.set(0, i / order, i % order, all.src(k, i / order, i % order));
                    ASSERT_EQ(one.findVectors(), vmkmOk);
                    for (int j = 0; j < order; ++j) ASSERT_EQ(one.value(0, j), all.value(k, j));
                    for (int i = 0; i < order * order; ++i) {
                        ASSERT_EQ(one.right(0, i / order, i % order), all.right(k, i / order, i % order));
                        ASSERT_EQ(one.left(0, i / order, i % order), all.left(k, i / order, i % order));
                    }
                }
            };
            ASSERT_EQ(all.findVectors(), vmkmOk);
            check();
            onSeveralThreads([&] {
                std::fill(all.re.begin(), all.re.end(), untouched<T>);
                ASSERT_EQ(all.findVectors(), vmkmOk);
            });
            check();
        }
    });
}

// Mends one argument after another: what is still wrong decides the status.
TEST(EigenValuesVectors, ChecksInOrder) {
    everywhere([]<class T, As as>() {
        for (const bool vectors : {false, true}) {
            constexpr vmkmStatusCode badPlace = as == As::standard ? vmkmErrBadStride : vmkmErrBadOffset;
            Problem<T, as> p(2, 2);
            int order = 0, count = 0;
            T* realParts = nullptr;
            Scratch<T> scratch(2, true);
            const auto status = [&] {
                if (vectors)
                    return call(vectorsMa.get<T, as>(), p.src, p.right, p.left, realParts, p.im.data(), order, count, scratch.data());
                return call(valuesMa.get<T, as>(), p.src, realParts, p.im.data(), order, count, scratch.data());
            };
            const auto mend = [](auto& what, auto value) { what = value; };
            const int32_t stride = p.src.objStride, row = p.src.rowStride;
            for (auto* operand : {&p.src, &p.right, &p.left}) operand->objStride = 0, operand->rowStride = 2, operand->offset = -4;
            EXPECT_EQ(status(), vmkmErrNullPointer);
            mend(realParts, p.re.data());
            EXPECT_EQ(status(), vmkmErrSizeNotPositive);
            mend(order, 2);
            EXPECT_EQ(status(), vmkmErrCountNotPositive);
            mend(count, 1);
            EXPECT_EQ(status(), badPlace);
            mend(p.src.offset, 0);
            EXPECT_EQ(status(), vmkmErrBadStride);
            mend(p.src.objStride, stride), mend(p.src.rowStride, row);
            EXPECT_EQ(status(), vectors ? badPlace : vmkmOk);
            mend(p.right.offset, 0);
            EXPECT_EQ(status(), vectors ? badPlace : vmkmOk);
            mend(p.left.offset, 0);
            EXPECT_EQ(status(), vectors ? vmkmErrBadStride : vmkmOk);
            mend(p.right.objStride, stride), mend(p.right.rowStride, row);
            EXPECT_EQ(status(), vectors ? vmkmErrBadStride : vmkmOk);
            mend(p.left.objStride, stride), mend(p.left.rowStride, row);
            EXPECT_EQ(status(), vmkmOk);
        }
    });
}

TEST(EigenValuesVectors, NeedsAllPointers) {
    double m = 1;
    const auto run = [&](int without) {
        const auto p = [&](int i) { return i == without ? nullptr : &m; };
        return vmkmEigenValuesVectors_m_64f(p(0), 8, 8, p(1), 8, 8, p(2), 8, 8, p(3), p(4), 1, p(5));
    };
    for (int i = 0; i < 6; ++i) EXPECT_EQ(run(i), vmkmErrNullPointer) << i;
}

TEST(EigenValues, SizeOfScratch) {
    int32_t bytes = 7;
    EXPECT_EQ(vmkmEigenValuesGetBufSize_32f(0, nullptr), vmkmErrNullPointer);
    EXPECT_EQ(vmkmEigenValuesGetBufSize_32f(0, &bytes), vmkmErrSizeNotPositive);
    for (int order : {9459, INT32_MAX})  // more than 2 GiB
        EXPECT_EQ(vmkmEigenValuesVectorsGetBufSize_64f(order, &bytes), vmkmErrSizeNotPositive);
    EXPECT_EQ(bytes, 7);
    const std::tuple<decltype(&vmkmEigenValuesGetBufSize_32f), int, int> sizes[] = {
        {vmkmEigenValuesGetBufSize_32f, 3, 96},
        {vmkmEigenValuesGetBufSize_64f, 3, 192},
        {vmkmEigenValuesVectorsGetBufSize_32f, 3, 168},
        {vmkmEigenValuesVectorsGetBufSize_64f, 3, 336},
        {vmkmEigenValuesVectorsGetBufSize_64f, 9458, 2147268656}};
    for (const auto& [size, order, expected] : sizes) {
        EXPECT_EQ(size(order, &bytes), vmkmOk);
        EXPECT_EQ(bytes, expected);
    }
}

}  // namespace
