/*
 * Compares every product of matrices and vectors, with and without an added vector, to sums
 * computed one addition at a time. MatrixVector ties the functions of one name to the kinds of
 * their operands, and its Operands own the data. For each result, expected() forms the products
 * and describes the case in a Situation, from which gaxpy() or sumOf() chooses the order of the
 * additions. The tests are generic lambdas that forEveryFunction() calls for each name and
 * everywhere() for types and descriptions.
 */
#include <cfenv>
#include <cmath>

#include "faults.h"
#include "objects.h"
#include "sums.h"

// Products of matrices and vectors, against sums written out in the order that belongs to each function, type and shape.
namespace {

// The letters follow the operands: m for a matrix, t for a transposed one, v for a vector, and an
// a behind a letter where that operand is an array. So mva is one matrix with many vectors and mav
// many matrices with one vector.
enum Name { mv, tv, mva, tva, mav, tav, mava, tava, gaxpyMv, gaxpyMva, gaxpyMvav };

// The start value matters for signs. From T{0} a sum of negative zeros becomes positive zero; from
// p[0], with next = 1, it stays negative.
template <class T> T inTurn(const std::vector<T>& p, T total, std::size_t next = 0) {
    for (; next < p.size(); ++next) total += p[next];
    return total;
}
// Takes 3 to 6 products. Five are added as ((p0 + p1) + (p2 + p3)) + p4, and with six the last two
// form a pair of their own.
template <class T> T inPairs(const std::vector<T>& p) {
    const T four = (p[0] + p[1]) + (p.size() > 3 ? p[2] + p[3] : p[2]);
    if (p.size() < 5) return four;
    return four + (p.size() == 5 ? p[4] : p[4] + p[5]);
}
// Adds products two places apart first, for 3 to 6 of them. With five products the first four
// results take another order than the fifth, hence the parameter i.
template <class T> T inHalves(const std::vector<T>& p, int i) {
    switch (p.size()) {
        case 4:
            return (p[0] + p[2]) + (p[1] + p[3]);
        case 5:
            return i < 4 ? ((p[0] + p[1]) + p[4]) + (p[2] + p[3]) : ((p[0] + p[2]) + p[4]) + (p[1] + p[3]);
        case 6:
            return ((p[0] + p[2]) + p[4]) + ((p[1] + p[3]) + p[5]);
        default:
            return (p[0] + p[1]) + p[2];
    }
}

// All that the order of additions depends on besides the function and the type. The member is k,
// the result within it is i.
struct Situation {
    As as;
    bool adjacent, aligned;  // aligned: object strides are multiples of 16
    int count, k, results, i;
    // Squares of 3 to 6 have orders of their own; a 2 x 2 or a 7 x 7 matrix goes the general way.
    bool square(std::size_t terms) const { return results == static_cast<int>(terms) && results >= 3 && results <= 6; }
};

// Gives a x + b. The place where b enters is part of the order: mostly it is added last, but with
// elements apart it may come in the middle.
template <class T> T gaxpy(Name name, const Situation& s, const std::vector<T>& p, T b) {
    const std::size_t n = p.size();
    // Shapes that are no small squares start from zero, so a sum of negative zeros is positive
    // before b is added.
    if (!s.square(n)) return inTurn(p, T{0}) + b;
    if (s.adjacent) {
        if (sizeof(T) == 8) return inPairs(p) + b;
        // The last float order needs all three: the function with one shared b, aligned strides
        // and at least 12 members. Whatever lacks one of them is added in halves.
        if (name != gaxpyMvav || !s.aligned || s.count < 12) return inHalves(p, s.i) + b;
        return (n == 6 ? ((p[0] + p[1]) + p[4]) + ((p[2] + p[3]) + p[5]) : inPairs(p)) + b;
    }
    const std::vector<T> others(p.begin(), p.end() - 1);  // all but the last
    // For n = 4 this is (((p3 + b) + p0) + p1) + p2: the last product takes b first, and the
    // others follow in turn.
    if (name == gaxpyMvav) return n == 3 ? ((p[0] + b) + p[1]) + p[2] : inTurn(others, p[n - 1] + b);
    if (n == 3) return inTurn(p, p[0], 1) + b;
    // For n = 4 the last result is ((p0 + (p3 + b)) + p1) + p2, and the results before it are
    // (((p0 + p3) + p1) + p2) + b.
    return s.i == s.results - 1 ? inTurn(others, p[0] + (p[n - 1] + b), 1) : inTurn(others, p[0] + p[n - 1], 1) + b;
}

// Gives a x. The cases are tested from the special to the general, and a later one relies on the
// earlier ones having returned.
template <class T> T sumOf(Name name, const Situation& s, const std::vector<T>& p) {
    constexpr std::size_t lanes = 16 / sizeof(T);
    const bool perObject = s.as == As::perObject, transposed = name == tv || name == tva || name == tav || name == tava;
    // With elements apart, small squares start from the first product and other shapes from zero,
    // which differs for negative zeros.
    if (!s.adjacent) return s.square(p.size()) ? inTurn(p, p[0], 1) : inTurn(p, T{0});

    // These functions use the general steps even for small squares, so the branch for squares
    // below must not catch them.
    const bool stepped = perObject && (name == tva || (single<T> ? name == mva : name == tava));  // squares, too
    if (s.square(p.size()) && !stepped) {
        const bool alongRow = name == tv || (single<T> && name == mv) || (!single<T> && transposed && !perObject);
        if (alongRow) return inTurn(p, p[0], 1);
        if (!single<T>) return inPairs(p);
        if (transposed) return p.size() == 5 ? inHalves(p, 0) : inPairs(p);
        return name == mva && p.size() == 4 && s.aligned ? inPairs(p) : inHalves(p, s.i);
    }

    // Most sums go in steps of one register. The last member of an odd number is alone, the others are in pairs.
    if (single<T> && name == mva && !perObject) return inSteps(8, 2 * lanes, p);
    // Members are taken two at a time, so with 11 of them the one with k = 10 is alone, while 12
    // leave none.
    const bool alone = s.k == s.count - 1 && s.count % 2;
    const int left = s.results % (alone ? 8 : 4);  // last rows that may differ
    // Marks the rows behind the last full group that have an order of their own. A lone member
    // with 10 results has left = 2, so these are rows 8 and 9. A paired member with 6 results also
    // has left = 2, but there the limit is 1 and no row is marked.
    const bool isLeft = s.i >= s.results - left && left <= (alone ? 3 : 1);
    // A transposed matrix has a different order only for a lone member with a single row left
    // over.
    if (!isLeft || (transposed && (!alone || left > 1))) return inSteps(lanes, lanes, p);
    if (alone && left == 1) return inSteps(8, 8, p);
    if (alone) return inSteps(8, left == 2 && s.i == s.results - 2 ? 2 * lanes : lanes, p);
    // The two members of a pair differ here: the even one has twice as many partial sums as the
    // odd one.
    return inSteps(8, s.k % 2 ? lanes : 2 * lanes, p);
}

// Stands for the added vector where a function has none.
constexpr Kind nothing = Kind::constants;
constexpr bool isArray(Kind kind) { return kind == Kind::matrices || kind == Kind::vectors; }

// The functions of one name: d = a x, or a x + b, of operands of these kinds.
template <Name name, Kind kindA, Kind kindX, Kind kindB, class Functions> struct MatrixVector {
    static constexpr bool array = isArray(kindA) || isArray(kindX), hasAdded = kindB != nothing;
    static constexpr bool transposed = name == tv || name == tva || name == tav || name == tava;
    Functions functions;

    template <class T, As as> struct Operands {
        // An operand that is no array has one member, however many results there are.
        static constexpr int one(Kind kind, int count) { return isArray(kind) ? count : 1; }
        // Declared first because the initialisers of the operands below read it, and members are
        // initialised in the order of their declaration. Functions without arrays get 1 whatever
        // the caller asks for.
        int count;
        Objects<T, as, kindA> a;
        Objects<T, as, kindX> x;
        // Exists even where nothing is added, so that the checks for untouched operands need no
        // special case.
        Objects<T, as, hasAdded ? kindB : Kind::vector> b;
        Objects<T, as, array ? Kind::vectors : Kind::vector> d;
        Operands(int results, int terms, int n, Gaps gaps, Gaps dstGaps)
            : count(array ? n : 1),
              a(transposed ? terms : results, transposed ? results : terms, one(kindA, count), gaps),
              x(1, terms, one(kindX, count), hasAdded ? dstGaps : gaps),  // so b may have gaps where the others have none
              b(1, results, one(kindB, count), gaps),
              d(1, results, count, dstGaps) {}

        // Zero times -1 is negative zero, and so is b. The sign of the result then shows whether a
        // sum began with a zero or with the first product, which other numbers would hide. The new
        // contents are remembered because the operands are checked for changes afterwards.
        void setAllProductsToNegativeZero() {
            fill(a, [](int, int, int) { return T{0}; });
            fill(x, [](int, int, int) { return T{-1}; });
            fill(b, [](int, int, int) { return T{-0.0}; });
            a.remember();
            x.remember();
            b.remember();
        }
        T expected(int k, int i, bool adjacent) const {
            std::vector<T> products;
            for (int l = 0; l < x.columns; ++l)
                products.push_back(a(k % a.count, transposed ? l : i, transposed ? i : l) * x(k % x.count, 0, l));
            // Only the strides of the vectors and the results count here, and only in the standard
            // description.
            const bool aligned = as == As::standard && x.objStride % 16 == 0 && d.objStride % 16 == 0;
            const Situation s{as, adjacent, aligned, count, k, d.columns, i};
            if constexpr (hasAdded) return gaxpy(name, s, products, b(k % b.count, 0, i));
            else return sumOf(name, s, products);
        }
    };
    template <class T, As as> static Operands<T, as> operands(int results, int terms, int count, Gaps gaps, Gaps dstGaps) {
        return {results, terms, count, gaps, dstGaps};
    }
    template <class T, As as> static Operands<T, as> operands(int results, int terms, int count, Gaps gaps = {}) {
        return {results, terms, count, gaps, gaps};
    }
    // The destination is a parameter of its own, so that a test can pass one of the operands and
    // work in place.
    template <class O, class D> Status run(O& o, D& d) const {
        // Sizes are passed as columns before rows. The added vector, if there is one, stands
        // between x and the destination, and only functions for arrays take a count at the end.
        const auto with = [&](auto&... added) {
            if constexpr (array) return call(functions, o.a, o.a.columns, o.a.rows, o.x, o.x.columns, added..., d, o.count);
            else return call(functions, o.a, o.a.columns, o.a.rows, o.x, o.x.columns, added..., d);
        };
        if constexpr (hasAdded) return with(o.b, o.b.columns);
        else return with();
    }
};

// The name and the kinds are given by the caller and the type of the functions is deduced, so each
// name becomes a type of its own and the tests can branch on it with if constexpr.
template <Name name, Kind a, Kind x, Kind b = nothing, class Functions, class Test> void with(Functions functions, const Test& test) {
    SCOPED_TRACE("function " + std::to_string(name));
    test(MatrixVector<name, a, x, b, Functions>{functions});
}
template <class Test> void forEveryFunction(const Test& test) {
    using enum Kind;
    with<mv, matrix, vector>(VMKM_SINGLES(vmkmMul_mv), test);
    with<tv, matrix, vector>(VMKM_SINGLES(vmkmMul_tv), test);
    with<mva, matrix, vectors>(VMKM_ARRAYS(vmkmMul_mva), test);
    with<tva, matrix, vectors>(VMKM_ARRAYS(vmkmMul_tva), test);
    with<mav, matrices, vector>(VMKM_ARRAYS(vmkmMul_mav), test);
    with<tav, matrices, vector>(VMKM_ARRAYS(vmkmMul_tav), test);
    with<mava, matrices, vectors>(VMKM_ARRAYS(vmkmMul_mava), test);
    with<tava, matrices, vectors>(VMKM_ARRAYS(vmkmMul_tava), test);
    with<gaxpyMv, matrix, vector, vector>(VMKM_SINGLES(vmkmGaxpy_mv), test);
    with<gaxpyMva, matrix, vectors, vectors>(VMKM_ARRAYS(vmkmGaxpy_mva), test);
    with<gaxpyMvav, matrix, vectors, vector>(VMKM_ARRAYS(vmkmGaxpy_mvav), test);
}

constexpr Gaps apart{.elem = 1, .row = 1, .object = 2};

template <class Product, class O> void expectSums(const Product& product, O& o, bool adjacent) {
    ASSERT_EQ(product.run(o, o.d), vmkmOk);
    for (int k = 0; k < o.count; ++k)
        for (int i = 0; i < o.d.columns; ++i) {
            const auto expected = o.expected(k, i, adjacent);
            // Bits are compared and not values, since positive and negative zero are equal as
            // numbers.
            ASSERT_EQ(bits(o.d(k, 0, i)), bits(expected)) << o.d(k, 0, i) << " not " << expected << ": result " << i << " of member " << k;
        }
    EXPECT_TRUE(o.d.gapsUntouched() && o.a.untouched() && o.x.untouched() && o.b.untouched());
}
template <class T, As as, class Product>
void expectSums(const Product& product, int results, int terms, int count, const Gaps& gaps, const Gaps& dstGaps, bool zeros) {
    SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, description " << int(as) << ", " << results << 'x' << terms << ", " << gaps
                                    << " and " << dstGaps);
    auto o = product.template operands<T, as>(results, terms, count, gaps, dstGaps);
    if (zeros) o.setAllProductsToNegativeZero();
    // Operands described element by element are expected to add like elements apart, even when
    // they have no gaps.
    expectSums(product, o, as != As::perElement && !gaps.elem);
}

TEST(MatrixVector, AddsInTheStatedOrder) {
    const int shapes[][2] = {{1, 1},  {2, 2},   {3, 3},   {4, 4},  {5, 5},   {6, 6}, {3, 4}, {4, 3}, {7, 7}, {5, 12},
                             {9, 19}, {10, 13}, {11, 9},  {3, 40}, {2, 3},   {3, 2}, {1, 8}, {2, 8}, {5, 8}, {9, 9},
                             {6, 3},  {40, 5},  {40, 13}, {8, 8},  {12, 12}, {9, 3}, {5, 3}, {3, 6}, {3, 9}, {2, 4}};
    const Gaps someGaps{.row = 1, .object = 3, .shift = 1}, two{.object = 2}, three{.object = 3};
    const std::pair<Gaps, Gaps> layouts[] = {{{}, {}},   {{}, two},      {two, {}},     {someGaps, someGaps},
                                             {two, two}, {three, three}, {apart, apart}};
    forEveryFunction([&](const auto& product) {
        everywhere([&]<class T, As as>() {
            for (const auto& [results, terms] : shapes)
                for (const auto& [gaps, dstGaps] : layouts)
                    for (const int count : {1, 3, 5, 11, 12, 259})  // enough for every order to show in some last bit
                        for (const bool zeros : {false, true}) {
                            // Long arrays: a square, another shape, and all small ones without gaps, which have kernels of their own.
                            const bool gapless = as == As::standard && !dstGaps.object && terms <= 9 && results <= 9;
                            // The 259 members are run in full only for small shapes without gaps.
                            // Otherwise the zeros are left out, and so is every shape whose number
                            // of terms is neither 5 nor 9: 40 x 5 is run, 5 x 12 is not.
                            if (count > 12 && !gapless && (zeros || (terms != 5 && terms != 9))) continue;
                            expectSums<T, as>(product, results, terms, count, gaps, dstGaps, zeros);
                        }
            // Small shapes, many of which have kernels of their own.
            for (int results = 1; results <= 12; ++results)
                for (int terms = 1; terms <= 12; ++terms)
                    for (const Gaps& gaps : {Gaps{}, two, apart, inPlanes})
                        expectSums<T, as>(product, results, terms, gaps.planes ? 35 : 11, gaps, gaps, false);
            // Some operands alone in planes.
            expectSums<T, as>(product, 3, 3, 35, inPlanes, apart, false);
            // The two calls put the operands in planes and the results apart, and the other way
            // round.
            expectSums<T, as>(product, 3, 3, 35, apart, inPlanes, false);
        });
    });
}

// The elements of the columns are adjacent, not those of the rows: the kernels differ, the additions are those of elements apart.
TEST(MatrixVector, TakesMatricesColumnByColumn) {
    forEveryFunction([&](const auto& product) {
        everywhere([&]<class T, As as>() {
            const auto test = [&](int results, int terms, const Gaps& gaps) {
                SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, description " << int(as) << ", " << results << 'x' << terms);
                auto o = product.template operands<T, as>(results, terms, 11, gaps);
                // Only the strides change, not the memory: the same numbers are read as another
                // matrix, stored column after column. expected() reads through the same strides
                // and so sees that matrix too.
                o.a.rowStride = sizeof(T);
                o.a.elemStride = sizeof(T) * o.a.rows;
                // With a single row the stride between its elements is the size of one element, so
                // they are adjacent after all.
                expectSums(product, o, o.a.rows == 1);
            };
            if (as == As::perElement) return;
            for (const Gaps& gaps : {Gaps{}, Gaps{.object = 1}}) {
                for (int results = 1; results <= 9; ++results)
                    for (int terms = 1; terms <= 9; ++terms) test(results, terms, gaps);
                test(12, 12, gaps);
                test(63, 14, gaps);  // as many results as every block has
                test(7, 33, gaps);
            }
        });
    });
}

// Each column has a unit of its own, and its element of the vector the inverse one. A program may stop at every overflow.
TEST(MatrixVector, RaisesNoOverflow) {
    forEveryFunction([](const auto& product) {
        everywhere([&]<class T, As as>() {
            // For float, even columns have the unit 2^100 and odd ones 2^-100; for double the
            // exponents are 1000 and -1000.
            const auto unit = [](int j) { return std::ldexp(T{1}, (j % 2 ? -1 : 1) * (single<T> ? 100 : 1000)); };
            for (int results = 1; results <= 9; ++results)
                for (int terms = 1; terms <= 9; ++terms)
                    for (const Gaps& gaps : {Gaps{}, Gaps{.object = 1}}) {
                        auto o = product.template operands<T, as>(results, terms, 11, gaps);
                        // Every product that belongs to the result is exactly 1. An element
                        // multiplied by its neighbour's number may give 2^200, beyond float, and
                        // would raise the flag even if the product were thrown away. The column of
                        // a transposed matrix is its row index.
                        fill(o.a, [&](int, int i, int j) { return 1 / unit(product.transposed ? i : j); });
                        fill(o.x, [&](int, int, int j) { return unit(j); });
                        // Cleared after the operands are filled, so that only the call itself can
                        // set the flag.
                        std::feclearexcept(FE_ALL_EXCEPT);
                        product.run(o, o.d);
                        EXPECT_FALSE(std::fetestexcept(FE_OVERFLOW)) << results << 'x' << terms << ", " << gaps;
                    }
        });
    });
}

TEST(MatrixVector, IsTheSameOnAnyNumberOfThreads) {
    forEveryFunction([&](const auto& product) {
        if constexpr (product.array)
            everywhere([&]<class T, As as>() {
                for (const int n : {5, 9, 41}) {
                    // The last bit makes the count odd, so that one member is alone at the end:
                    // 24001 for n = 5, 7407 for 9 and 357 for 41.
                    const int count = 600000 / (n * n) | 1;  // enough for several threads
                    auto o = product.template operands<T, as>(n, n, count);
                    expectSameOnSeveralThreads([&] { product.run(o, o.d); }, o.d);
                }
            });
    });
}

TEST(MatrixVector, AsksForThreadsWhenThereIsWorkForThem) {
    forEveryFunction([&](const auto& product) {
        if constexpr (product.array)
            everywhere([&]<class T, As as>() {
                for (const int count : {5, 5000}) {
                    auto o = product.template operands<T, as>(4, 4, count);
                    // The comparison gives the expected number of questions: none for 5 members,
                    // one for 5000.
                    EXPECT_EQ(questionsForThreads([&] { product.run(o, o.d); }), count > 5);
                }
            });
    });
}

TEST(MatrixVector, WorksInPlace) {  // on small squares; on what is added, at any shape
    // The operand to overwrite is chosen by inOperands. With more = 0 the matrix is square, as x
    // needs to be as long as the result; b has that length at any shape, so for n = 2 and more = 4
    // it is tested with 6 x 10.
    const auto inPlace = [](const auto& product, auto inOperands, int more = 0) {
        everywhere([&]<class T, As as>() {
            for (int n = 2; n <= 6; ++n)
                for (const auto& [gaps, count] :
                     {std::pair{Gaps{}, 7}, {Gaps{}, 151}, {Gaps{.object = 1}, 11}, {apart, 11}, {inPlanes, 601}}) {
                    auto o = product.template operands<T, as>(n + more, n + 2 * more, count, gaps);
                    // The result is computed apart first, because the second call destroys an
                    // operand.
                    product.run(o, o.d);
                    auto& in = inOperands(o);
                    product.run(o, in);
                    expectElements(o.d, in);
                }
        });
    };
    const auto x = [](auto& o) -> auto& { return o.x; };
    const auto b = [](auto& o) -> auto& { return o.b; };
    forEveryFunction(
        [&]<Name name, Kind kindA, Kind kindX, Kind kindB, class F>(const MatrixVector<name, kindA, kindX, kindB, F>& product) {
            constexpr Kind result = product.array ? Kind::vectors : Kind::vector;
            // An operand can only be overwritten if it is of the same kind as the result. One
            // vector shared by many members has no room for all their results.
            if constexpr (kindX == result) inPlace(product, x);
            if constexpr (kindB == result)
                for (const int more : {0, 1, 4}) inPlace(product, b, more);
        });
}

TEST(MatrixVector, ChecksItsArgumentsInOrder) {
    forEveryFunction([](const auto& product) { expectChecksOfAll(product.functions); });
    const double matrix[6] = {}, vector[3] = {};
    double result[3] = {};
    const double* const vectors[] = {vector};
    double* const results[] = {result};
    struct {
        // Most cases hold more than one fault, and the status shows which is found first. The
        // first has a null pointer, a count of 0 and unequal lengths; the fifth has a wrong width
        // besides a stride of 4, and the seventh a stride of 12 besides a negative offset.
        // INT32_MIN is a multiple of 8, so divisibility alone would let it pass.
        const double* added;
        int count, width, addedLength, stride, offset;
        vmkmStatusCode status;
    } const cases[] = {
        {nullptr, 0, 3, 2, 8, 0, vmkmErrNullPointer},
        {vector, 0, 0, 2, 8, 0, vmkmErrCountNotPositive},
        {vector, 1, 0, 2, 8, 0, vmkmErrSizeNotPositive},
        {vector, 1, 3, 0, 8, 0, vmkmErrSizeNotPositive},
        {vector, 1, 2, 2, 4, 0, vmkmErrShapeMismatch},
        {vector, 1, 3, 3, 4, 0, vmkmErrShapeMismatch},
        {vector, 1, 3, 2, 12, -8, vmkmErrBadStride},
        {vector, 1, 3, 2, INT32_MIN, 0, vmkmErrBadStride},
        {vector, 1, 3, 2, 8, INT32_MIN, vmkmErrBadOffset},
        {vector, 1, 3, 2, 8, 4, vmkmErrBadOffset},
        {vector, 1, 3, 2, 8, 0, vmkmOk},
    };
    // The matrix has c.width columns and 2 rows, and the vector 3 elements, so only a width of 3
    // and an added length of 2 fit.
    for (const auto& c : cases)
        EXPECT_EQ(vmkmGaxpy_mvav_64f_L(matrix, 24, 8, c.width, 2, vectors, 0, 8, 3, c.added, c.stride, c.addedLength, results, c.offset, 8,
                                       c.count),
                  c.status);
    // A transposed matrix of 3 columns and 2 rows takes vectors of 2 elements. Object strides count even for one member.
    EXPECT_EQ(vmkmMul_tva_64f(matrix, 24, 8, 3, 2, vector, 24, 8, 3, result, 24, 8, 1), vmkmErrShapeMismatch);
    EXPECT_EQ(vmkmMul_tva_64f(matrix, 24, 8, 3, 2, vector, 24, 8, 2, result, 0, 8, 1), vmkmErrBadStride);
    // The same matrix and lengths through the function for one vector, which has no object strides
    // to check.
    EXPECT_EQ(vmkmMul_tv_64f(matrix, 24, 8, 3, 2, vector, 8, 2, result, 8), vmkmOk);
}

}  // namespace
