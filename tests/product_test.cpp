/*
 * Multiplies matrices in every combination of single or array and plain or transposed factors, and
 * demands exact equality with sums added up in a stated order, since rounding depends on that
 * order. forEveryProduct hands each family of functions to a test as a Product, which makes
 * operands of fitting shapes, calls the right function and states the steps of its sums.
 * expectProducts replays those steps with inSteps. The other tests compare calls with each other,
 * over memory layouts, threads and overlapping operands, or check signs of zeros and error codes.
 */
#include <algorithm>
#include <cmath>

#include "faults.h"
#include "objects.h"
#include "sums.h"

// Products of two matrices, against sums written out as vector registers add them up.
namespace {

// Floating-point addition isn't associative, so both numbers are part of the expected result and
// not a matter of speed alone.
struct Steps {  // of so many products, which go to so many partial sums in turn
    std::size_t products, partials = 1;
};

// Of adjacent elements. Rows go in groups of four; those left over have steps of their own.
template <class T> Steps stepsOfRow(bool transposed1, bool transposed2, int rows, int i) {
    // Elements in a register of 16 bytes: 4 floats or 2 doubles.
    constexpr std::size_t lanes = 16 / sizeof(T);
    // For 7 rows, rows 0 to 3 are a group and 4 to 6 are left over. With fewer than 4 rows there
    // is no group, and all of them count as left over.
    const int left = rows % 4;
    if (i < rows - left) return {lanes, lanes};
    // A last single row takes eight products at a time, into eight partial sums, except for
    // doubles with only the first factor transposed, which have four.
    if (left == 1) return {8, lanes == 2 && transposed1 && !transposed2 ? 4u : 8u};
    if (transposed1 || !transposed2) return {lanes, lanes};
    // Only a plain first and a transposed second factor with two or three rows left over get here.
    // Of 6 rows, row 4 has twice the lanes as partial sums, 8 for floats and 4 for doubles, and
    // row 5 has just the lanes. With three left over, all have the lanes.
    return {8, left == 2 && i == rows - 2 ? 2 * lanes : lanes};
}

// Up to which order products of squares start their sums with the first product, not with 0: of adjacent elements, and of others. 2 is
// none.
struct FromFirst {
    // The first index is sizeof(T) / 8, so 0 for float and 1 for double; the second is 1 for
    // As::perObject. Elements described one by one never count as adjacent and need no column
    // here.
    int adjacent[2][2] = {{6, 6}, {6, 6}};  // 32f, 64f; standard, _L
    // Indexed by the value of As, so the order of that enum must stay as it is.
    int apart[3] = {6, 6, 6};               // 32f, 32f_L, 32f_P; 64f always 6
    bool oneByOne64f = false;               // of adjacent elements, standard: other shapes too add one product after the other
    template <class T, As as> int upTo(bool isAdjacent) const {
        if (isAdjacent) return adjacent[sizeof(T) / 8][as == As::perObject];
        return sizeof(T) == 8 ? 6 : apart[static_cast<int>(as)];
    }
};

// Gaps after rows or objects, and shifted blocks, leave elements adjacent. inPlanes counts as
// apart because its elem is 1.
template <class T, As as> bool areAdjacent(Gaps gaps) { return as != As::perElement && !gaps.elem; }

// The functions of one name: whether the factors are arrays, and used transposed.
template <Kind kind1, bool transposed1, Kind kind2, bool transposed2, class Functions> struct Product {
    // One array among the factors makes the result an array; the single factor is then used for
    // every member.
    static constexpr bool array1 = kind1 == Kind::matrices, array2 = kind2 == Kind::matrices, array = array1 || array2;
    static constexpr Kind result = array ? Kind::matrices : Kind::matrix;
    Functions functions;
    FromFirst fromFirst;

    // operands() fills these in this order with plain braces, so the order of the members matters.
    template <class T, As as> struct Operands {
        Objects<T, as, kind1> a;
        Objects<T, as, kind2> b;
        Objects<T, as, result> d;

        // The product number l of the sum for element (i, j) of member k. A single factor has only
        // member 0, and a transposed one is read with its indices swapped.
        T product(int k, int i, int l, int j) const {
            const int ka = array1 ? k : 0, kb = array2 ? k : 0;
            return (transposed1 ? a(ka, l, i) : a(ka, i, l)) * (transposed2 ? b(kb, j, l) : b(kb, l, j));
        }
    };
    // A transposed factor is made with its sides swapped: for a product of 4x9 by 9x14, a
    // transposed first factor has 9 rows and 4 columns. Single operands get a count of 1 whatever
    // count is asked for.
    template <class T, As as> static Operands<T, as> operands(int rows, int inner, int columns, int count, Gaps gaps = {}) {
        return {{transposed1 ? inner : rows, transposed1 ? rows : inner, array1 ? count : 1, gaps},
                {transposed2 ? columns : inner, transposed2 ? inner : columns, array2 ? count : 1, gaps},
                {rows, columns, array ? count : 1, gaps}};
    }
    // Each factor passes its width before its height. The function is chosen by the description of
    // a, so b and d must have the same one. A caller may drop the Status: its destructor then
    // fails the test unless the code is vmkmOk.
    template <class A, class B, class D> Status multiply(A& a, B& b, D& d) const {
        if constexpr (array) return call(functions, a, a.columns, a.rows, b, b.columns, b.rows, d, d.count);
        else return call(functions, a, a.columns, a.rows, b, b.columns, b.rows, d);
    }
    template <class T, As as> Steps steps(int rows, int inner, int columns, int i, bool isAdjacent) const {
        // Orders 1 and 2 are left out, so a limit of 2 in FromFirst applies to no square at all.
        const bool square = rows == inner && rows == columns && rows >= 3;
        const bool isFromFirst = square && rows <= fromFirst.template upTo<T, as>(isAdjacent);
        // Whether such a sum starts with 0 or with its first product can change no more than the
        // sign of a zero, so one kind of step serves for both. KeepsNegativeZerosOfSmallSquares
        // tells them apart.
        if (!isAdjacent || isFromFirst || (fromFirst.oneByOne64f && sizeof(T) == 8 && as == As::standard)) return {oneByOne};
        return stepsOfRow<T>(transposed1, transposed2, rows, i);
    }
};
// Deduces the type of the functions, so that only kinds and transpositions have to be written out
// in the list below.
template <Kind kind1, bool transposed1, Kind kind2, bool transposed2, class Functions>
auto product(Functions functions, FromFirst fromFirst = {}) {
    return Product<kind1, transposed1, kind2, transposed2, Functions>{functions, fromFirst};
}

// The test is a generic lambda, compiled anew for each of the 16 products. So it can use
// product.array in an if constexpr and leave out the products without arrays.
template <class Test> void forEveryProduct(const Test& test) {
    constexpr Kind one = Kind::matrix, many = Kind::matrices;
    const auto run = [&](const char* name, const auto& product) {
        SCOPED_TRACE(name);
        test(product);
    };
    run("mm", product<one, false, one, false>(VMKM_SINGLES(vmkmMul_mm)));
    run("mt", product<one, false, one, true>(VMKM_SINGLES(vmkmMul_mt)));
    // The braces give only what differs from the usual limit of 6. Here, float squares of order 6
    // are no longer added one by one when adjacent, but by stepsOfRow, while doubles keep the
    // limit.
    run("tm", product<one, true, one, false>(VMKM_SINGLES(vmkmMul_tm), {.adjacent = {{5, 5}, {6, 6}}}));
    run("tt", product<one, true, one, true>(VMKM_SINGLES(vmkmMul_tt)));
    run("mam", product<many, false, one, false>(VMKM_ARRAYS(vmkmMul_mam), {.apart = {6, 3, 3}}));
    run("mat", product<many, false, one, true>(VMKM_ARRAYS(vmkmMul_mat), {.apart = {3, 3, 3}}));
    run("tam", product<many, true, one, false>(VMKM_ARRAYS(vmkmMul_tam), {.apart = {3, 3, 3}}));
    run("tat", product<many, true, one, true>(VMKM_ARRAYS(vmkmMul_tat), {.apart = {6, 3, 6}}));
    run("mma", product<one, false, many, false>(VMKM_ARRAYS(vmkmMul_mma)));
    // With the 2, no square of adjacent floats described per object starts from its first product.
    run("mta", product<one, false, many, true>(VMKM_ARRAYS(vmkmMul_mta), {.adjacent = {{6, 2}, {6, 6}}}));
    run("tma", product<one, true, many, false>(VMKM_ARRAYS(vmkmMul_tma)));
    run("tta", product<one, true, many, true>(VMKM_ARRAYS(vmkmMul_tta), {.adjacent = {{6, 2}, {6, 2}}}));
    run("mama", product<many, false, many, false>(VMKM_ARRAYS(vmkmMul_mama), {.apart = {5, 6, 6}}));
    run("mata", product<many, false, many, true>(VMKM_ARRAYS(vmkmMul_mata), {.oneByOne64f = true}));
    run("tama", product<many, true, many, false>(VMKM_ARRAYS(vmkmMul_tama)));
    run("tata", product<many, true, many, true>(VMKM_ARRAYS(vmkmMul_tata)));
}

// The first two have adjacent elements and must give sums in the same steps, although the second
// has gaps after rows and objects and starts one byte off. The third has a gap after every
// element, which calls for other steps.
constexpr Gaps adjacent{}, adjacentWithGaps{.row = 1, .object = 3, .shift = 1}, apart{.elem = 1, .row = 1, .object = 2};

template <class T, As as, class Product>
void expectProducts(const Product& product, int rows, int inner, int columns, int members, const Gaps& gaps) {
    SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, description " << int(as) << ", " << rows << 'x' << inner << 'x' << columns
                                    << ", " << gaps);
    auto o = product.template operands<T, as>(rows, inner, columns, members, gaps);
    ASSERT_EQ(product.multiply(o.a, o.b, o.d), vmkmOk);
    for (int i = 0; i < rows; ++i) {
        // Steps depend on the row but not on the member or column.
        const Steps steps = product.template steps<T, as>(rows, inner, columns, i, areAdjacent<T, as>(gaps));
        // The count is that of the result, not the members asked for, since a product of two
        // single matrices has only one.
        for (int k = 0; k < o.d.count; ++k)
            for (int j = 0; j < columns; ++j) {
                std::vector<T> products(inner);
                for (int l = 0; l < inner; ++l) products[l] = o.product(k, i, l, j);
                // The comparison is exact, so a function that adds the same products in another
                // order may fail by the last bit.
                ASSERT_EQ(o.d(k, i, j), inSteps(steps.products, steps.partials, products)) << "at " << k << ' ' << i << ' ' << j;
            }
    }
    // The functions may write elements of the result only: no bytes in its gaps, and nothing in
    // the factors.
    EXPECT_TRUE(o.d.gapsUntouched() && o.a.untouched() && o.b.untouched());
}

TEST(Product, AddsInTheStatedOrder) {
    const struct {
        int rows, inner, columns, members = 3;
    } shapes[] = {
        {2, 2, 2},      {3, 3, 3, 259}, {4, 4, 4},   {5, 5, 5},   {6, 6, 6},   {1, 1, 1, 1},                                // squares
        {2, 2, 1},      {3, 3, 1, 259}, {4, 4, 1},   {6, 6, 1},   {7, 8, 1},   {9, 8, 1, 1}, {17, 2, 1, 1}, {13, 9, 1, 1},  // one column
        {3, 3, 4, 259}, {4, 4, 5},      {3, 9, 3},   {6, 8, 3},   {5, 8, 7},   {4, 9, 14},   {1, 3, 19},    {7, 7, 41},
        {5, 13, 3},     {6, 13, 9},     {7, 13, 11}, {9, 17, 16}, {40, 40, 7}, {2, 1600, 9},  // long sums
        {601, 3, 5},    {2, 3, 601},                                                          // many rows or columns
        {4, 12, 4},     {7, 10, 9},     {3, 11, 2},  {2, 4, 3},   {3, 2, 2},
    };
    forEveryProduct([&](const auto& product) {
        everywhere([&]<class T, As as>() {
            for (const auto& [rows, inner, columns, members] : shapes)
                for (const Gaps& gaps : {adjacent, adjacentWithGaps, apart})
                    expectProducts<T, as>(product, rows, inner, columns, members, gaps);
            // Small shapes, many of which have kernels of their own.
            for (int rows : {1, 2, 3, 5})
                for (int inner = 1; inner <= 12; ++inner)
                    for (int columns : {1, 2, 3, 4, 5, 7}) {
                        // Inner sizes from 1 to 12 give sums shorter than one step of eight,
                        // exactly one step, and one step with up to four products left over.
                        for (int members : {5, 11}) expectProducts<T, as>(product, rows, inner, columns, members, adjacent);
                        for (int members : {1, 5}) expectProducts<T, as>(product, rows, inner, columns, members, apart);
                        expectProducts<T, as>(product, rows, inner, columns, 50, inPlanes);
                    }
            // With one gap after each element, the elements of a row are 4 * 2 * 512 = 4096 bytes
            // apart for float and 8192 for double.
            if (as == As::standard) expectProducts<T, as>(product, 4, 4, 4, 512, inPlanes);  // planes a multiple of 4096 bytes apart
        });
    });
}

// The same memory, column by column.
template <class T, As as, Kind kind> void layByColumns(Objects<T, as, kind>& matrices) {
    // Moves no bytes: the same block is read with other strides, so an element gets another index.
    // It must have no gaps, or the strides would no longer fit. For 2x3 floats the strides become
    // 4 and 8, and element (1, 2) is at byte 4 + 16 = 20, the last of 24.
    matrices.rowStride = sizeof(T);
    matrices.elemStride = sizeof(T) * matrices.rows;
}

// Adjacent elements of columns are the rows of a transposed product. Here, each operand lies by rows or by columns.
TEST(Product, TakesMatricesColumnByColumn) {
    forEveryProduct([&](const auto& product) {
        inBothTypes([&]<class T>() {
            const auto test = [&]<As as>() {
                for (const auto& [rows, inner, columns] : {std::tuple{2, 2, 2},
                                                           {3, 3, 3},
                                                           {4, 4, 4},
                                                           {5, 5, 5},
                                                           {6, 6, 6},
                                                           {8, 8, 8},
                                                           {3, 4, 2},
                                                           {5, 6, 9},
                                                           {7, 13, 4},
                                                           {1, 3, 1}})
                    for (int layout = 1; layout < 8; ++layout) {
                        // The bits of layout say which of a, b and d lie by columns. 0 is left
                        // out, as all three would lie by rows.
                        SCOPED_TRACE(testing::Message()
                                     << sizeof(T) << " bytes, " << rows << 'x' << inner << 'x' << columns << ", layout " << layout);
                        auto o = product.template operands<T, as>(rows, inner, columns, 3);
                        if (layout & 1) layByColumns(o.a);
                        if (layout & 2) layByColumns(o.b);
                        if (layout & 4) layByColumns(o.d);
                        // The reference has the same values with a gap after each element. They
                        // must be copied after the layouts have been changed, because layByColumns
                        // changes which value an index finds.
                        auto apart = product.template operands<T, as>(rows, inner, columns, 3, Gaps{.elem = 1});
                        fill(apart.a, o.a);
                        fill(apart.b, o.b);
                        product.multiply(apart.a, apart.b, apart.d);
                        product.multiply(o.a, o.b, o.d);
                        expectElements(o.d, apart.d);
                        // Now one factor has gaps and the other is dense, so the operands of one
                        // call differ in their strides.
                        product.multiply(apart.a, o.b, o.d);
                        expectElements(o.d, apart.d);
                    }
            };
            // There is no run for As::perElement: its arguments contain no row or element strides,
            // so a layout by columns would change nothing.
            test.template operator()<As::standard>();
            test.template operator()<As::perObject>();
        });
    });
}

// A pointer to each element of objects that are described by strides.
template <class T, Kind kind> class Pointers {
    std::vector<T*> table;

public:
    // Strides are in bytes, but a pointer counts in elements, hence the division. In planes of 50
    // float members, neighbours in a row are 400 bytes apart, which is 100 elements. The table
    // points into the block of the objects, so they have to outlive it.
    explicit Pointers(Objects<T, As::standard, kind>& objects) {
        T* const base = std::get<0>(objects.args());
        for (int i = 0; i < objects.rows; ++i)
            for (int j = 0; j < objects.columns; ++j)
                table.push_back(base + (i * objects.rowStride + j * objects.elemStride) / int{sizeof(T)});
    }
    auto args() const {
        // The table has the elements of member 0 only; the next member is one element further.
        // That is true just for objects in planes, so arrays have to be made with such gaps.
        if constexpr (kind == Kind::matrices) return std::tuple{table.data(), 0, int{sizeof(T)}};
        else return std::tuple{table.data(), 0};
    }
};

TEST(Product, TakesPointersToPlanesOfOneBlock) {
    forEveryProduct([&](const auto& product) {
        if constexpr (product.array)
            inBothTypes([&]<class T>() {
                for (const auto& [rows, inner, columns] : {std::tuple{3, 3, 3}, {1, 4, 2}, {5, 1, 7}, {4, 7, 1}}) {
                    auto o = product.template operands<T, As::standard>(rows, inner, columns, 50, inPlanes);
                    product.multiply(o.a, o.b, o.d);
                    // Taking the bits leaves zeros behind, so the second call can't pass on the
                    // results of the first.
                    const auto byStrides = takeBits(o.d);
                    const Pointers a(o.a), b(o.b), d(o.d);
                    // The functions for pointers to elements work on the very memory that was
                    // described by strides, and have to give the same bits.
                    call(product.functions.template get<T, As::perElement>(), a, o.a.columns, o.a.rows, b, o.b.columns, o.b.rows, d, 50);
                    EXPECT_EQ(takeBits(o.d), byStrides) << rows << 'x' << inner << 'x' << columns;
                }
            });
    });
}

// Every product is 0 * -1 = -0. A sum that starts with 0 ends as +0, since 0 + -0 is +0, while one
// that starts with its first product stays -0. So the sign of an element shows how its sum began.
TEST(Product, KeepsNegativeZerosOfSmallSquares) {
    forEveryProduct([&](const auto& product) {
        everywhere([&]<class T, As as>() {
            for (const Gaps& gaps : {adjacent, apart}) {
                const int largest = product.fromFirst.template upTo<T, as>(areAdjacent<T, as>(gaps));
                // Goes one order past the usual limit of 6, so that the change back to +0 is seen
                // too.
                for (int n = 1; n <= 7; ++n) {
                    auto o = product.template operands<T, as>(n, n, n, 1, gaps);
                    fill(o.a, [](int, int, int) { return 0; });
                    fill(o.b, [](int, int, int) { return -1; });
                    product.multiply(o.a, o.b, o.d);
                    EXPECT_EQ(std::signbit(o.d(0, n - 1, n - 1)), n >= 3 && n <= largest)
                        << "order " << n << ", " << sizeof(T) << " bytes, description " << int(as) << ", " << gaps;
                }
            }
        });
    });
}

TEST(Product, IsTheSameOnAnyNumberOfThreads) {
    forEveryProduct([&](const auto& product) {
        if constexpr (product.array)
            everywhere([&]<class T, As as>() {
                for (const int n : {4, 7}) {
                    // Odd counts, which an even number of threads can't share equally.
                    const int count = n == 4 ? 10001 : 3001;
                    auto o = product.template operands<T, as>(n, n, n, count);
                    expectSameOnSeveralThreads([&] { product.multiply(o.a, o.b, o.d); }, o.d);
                }
            });
    });
}

TEST(Product, AsksForThreadsWhenThereIsWorkForThem) {
    forEveryProduct([&](const auto& product) {
        if constexpr (product.array)
            everywhere([&]<class T, As as>() {
                // The expected number of questions is written as a comparison: 0 for 5 members and
                // 1 for 5000.
                for (const int count : {5, 5000}) {
                    auto o = product.template operands<T, as>(2, 2, 2, count);
                    EXPECT_EQ(questionsForThreads([&] { product.multiply(o.a, o.b, o.d); }), count > 5);
                }
            });
    });
}

TEST(Product, WorksInPlaceOnSmallSquares) {
    // The product written apart must come first, as the second call overwrites one of its own
    // factors. The results are then compared by their bits.
    const auto inPlace = [](const auto& product, auto& operands, auto& result) {
        product.multiply(operands.a, operands.b, operands.d);
        product.multiply(operands.a, operands.b, result);
        expectElements(result, operands.d);
    };
    forEveryProduct([&]<Kind kind1, bool transposed1, Kind kind2, bool transposed2, class Functions>(
                        const Product<kind1, transposed1, kind2, transposed2, Functions>& product) {
        everywhere([&]<class T, As as>() {
            constexpr Kind result = Product<kind1, transposed1, kind2, transposed2, Functions>::result;
            // Used only where the first factor is transposed, so it stands for both factors
            // transposed. That is the one case in which a transposed first factor may take the
            // result.
            constexpr bool tataByElement = kind1 == kind2 && kind1 == Kind::matrices && transposed2 && as == As::perElement;
            for (int n = 3; n <= 6; ++n)
                for (const Gaps& gaps : {adjacent, apart, inPlanes}) {
                    const int members = gaps.planes ? 115 : 3;
                    auto first = product.template operands<T, as>(n, n, n, members, gaps);
                    // A second set of operands, because the first call in place has replaced a
                    // factor of the first set by a product.
                    auto second = product.template operands<T, as>(n, n, n, members, gaps);
                    if constexpr (kind1 == result && (!transposed1 || tataByElement)) inPlace(product, first, first.a);
                    if constexpr (kind2 == result) inPlace(product, second, second.b);
                    // The result goes to the first factor while the second lies by columns. Such a
                    // layout needs strides, so elements described one by one are left out.
                    if constexpr (kind1 == result && !transposed1 && as != As::perElement) {
                        auto secondByColumns = product.template operands<T, as>(n, n, n, 3);
                        layByColumns(secondByColumns.b);
                        inPlace(product, secondByColumns, secondByColumns.a);
                    }
                    if constexpr (kind2 == result && as != As::perElement) {
                        auto byColumns = product.template operands<T, as>(n, n, n, 3);
                        layByColumns(byColumns.b);
                        layByColumns(byColumns.d);
                        inPlace(product, byColumns, byColumns.b);
                        layByColumns(byColumns.a);
                        // By now b holds an earlier product. That does no harm, since inPlace
                        // computes its reference from the present values each time.
                        inPlace(product, byColumns, byColumns.b);
                    }
                }
        });
    });
    const auto mma = product<Kind::matrix, false, Kind::matrices, false>(VMKM_ARRAYS(vmkmMul_mma));
    everywhere([&]<class T, As as>() {
        // Here the matrices needn't be square: the first factor is n x n, so the result has the
        // shape of the second for any number of columns. The condition in the loop skips elements
        // described one by one.
        for (int n = 1; n <= 4 && as != As::perElement; ++n)
            for (const int columns : {1, 11}) {  // a vector, or blocks of columns
                auto o = mma.template operands<T, as>(n, n, columns, 9);
                inPlace(mma, o, o.b);
            }
    });
}

TEST(Product, ChecksItsArgumentsInOrder) {
    forEveryProduct([](const auto& product) { expectChecksOfAll(product.functions); });
    const float matrix[9] = {};
    float result[9] = {};
    const float* const sources[] = {matrix};
    float* const results[] = {result};
    // Most rows have a second fault that is checked later, so together they fix the order:
    // pointers, count, sizes, shapes, then the stride of the first source before the offset of the
    // result. A stride of 6 or an offset of 2 is no multiple of the 4 bytes of a float.
    struct {
        const float* src1;
        int width, height, count, stride, offset;
        vmkmStatusCode status;
    } const cases[] = {
        {nullptr, 3, 3, 0, 4, 0, vmkmErrNullPointer},    {matrix, 0, 3, 0, 4, 0, vmkmErrCountNotPositive},
        {matrix, 0, 3, 1, 4, 0, vmkmErrSizeNotPositive}, {matrix, 2, 3, 1, 0, 0, vmkmErrShapeMismatch},
        {matrix, 3, 3, 1, 6, -4, vmkmErrBadStride},      {matrix, 3, 3, 1, 4, -4, vmkmErrBadOffset},
        {matrix, 3, 3, 1, 4, 2, vmkmErrBadOffset},       {matrix, 3, 3, 1, 4, 0, vmkmOk},
    };
    for (const auto& c : cases)
        EXPECT_EQ(vmkmMul_mma_32f_L(c.src1, 12, c.stride, c.width, c.height, sources, 0, 12, 4, 3, 3, results, c.offset, 12, 4, c.count),
                  c.status);
    // The first matrix is 3 wide and 2 high, so its transpose has 2 columns, which don't match the
    // 3 rows of the second.
    EXPECT_EQ(vmkmMul_tm_32f(matrix, 12, 4, 3, 2, matrix, 12, 4, 2, 3, result, 12, 4), vmkmErrShapeMismatch);  // would suit mm
}

TEST(Product, MultipliesDense4x4MatricesThatOverlap) {
    float memory[40], separate[16];
    for (int i = 0; i < 40; ++i) memory[i] = static_cast<float>(std::sin(i));
    EXPECT_EQ(vmkmMul_mm4x4_32f(memory, nullptr, memory), vmkmErrNullPointer);
    EXPECT_EQ(vmkmMul_mm4x4_32f(memory + 1, memory + 17, separate), vmkmOk);
    for (int i = 0; i < 16; ++i) {
        // Element i is in row i / 4 and column i % 4: for i = 6, a starts at memory + 5 and b at
        // memory + 19. The brackets below fix the order of the additions.
        const float *a = memory + 1 + i / 4 * 4, *b = memory + 17 + i % 4;
        EXPECT_EQ(separate[i], ((a[0] * b[0] + a[1] * b[4]) + a[2] * b[8]) + a[3] * b[12]);
    }
    // The result covers elements 8 to 23, and so the end of the first factor, 1 to 16, and the
    // start of the second, 17 to 32. It must still be what was computed apart.
    vmkmMul_mm4x4_32f(memory + 1, memory + 17, memory + 8);
    EXPECT_TRUE(std::equal(separate, separate + 16, memory + 8));
}

}  // namespace
