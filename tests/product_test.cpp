#include <algorithm>
#include <cmath>

#include "core.h"
#include "objects.h"

// Products of two matrices, against sums written out as vector registers add them up.
namespace {

// In steps of so many products, spread over the lanes of so many 16-byte registers; 0 registers: one product after the other.
struct Order {
    int step, registers;
};
template <class T> T add(const std::vector<T>& products, Order order) {
    constexpr int lanes = 16 / sizeof(T);
    const int count = products.size();
    T total = 0, in[4][lanes] = {};
    int next = 0;
    if (order.registers && count >= order.step) {
        for (; next + order.step <= count; next += order.step)
            for (int l = 0; l < order.step; ++l) in[l / lanes % order.registers][l % lanes] += products[next + l];
        for (int l = 0; l < lanes; ++l) {
            if (order.registers >= 2) in[0][l] += in[1][l];
            if (order.registers == 4) in[0][l] += in[2][l] + in[3][l];
        }
        total = lanes == 4 ? (in[0][0] + in[0][2]) + (in[0][1] + in[0][lanes - 1]) : in[0][0] + in[0][1];
    }
    for (; next < count; ++next) total += products[next];
    return total;
}
template <class T> Order orderOfRow(bool transposed1, bool transposed2, int rows, int i) {
    constexpr int lanes = 16 / sizeof(T);
    const int left = rows % 4;
    if (i < rows - left) return {lanes, 1};
    if (left == 1) return {8, lanes == 2 && transposed1 && !transposed2 ? 2 : 8 / lanes};
    if (transposed1 || !transposed2) return {lanes, 1};
    return {8, left == 2 && i == rows - 2 ? 2 : 1};
}

// Orders up to which a sum starts with the first product: of adjacent elements, and of others.
struct Squares {
    int adjacent[2][2] = {{6, 6}, {6, 6}};  // 32f, 64f; standard, _L
    int apart[3] = {6, 6, 6};               // 32f, 32f_L, 32f_P; 64f always 6
    bool oneByOne64f = false;               // of adjacent elements, standard
    template <class T, As as> int upTo(bool isAdjacent) const {
        return isAdjacent ? adjacent[sizeof(T) / 8][as == As::perObject] : sizeof(T) == 8 ? 6 : apart[static_cast<int>(as)];
    }
};

template <Kind kind1, bool transposed1, Kind kind2, bool transposed2, class Functions> struct Product {
    static constexpr Kind result = kind1 == Kind::matrices || kind2 == Kind::matrices ? Kind::matrices : Kind::matrix;
    static constexpr int count = result == Kind::matrices ? 3 : 1;
    Functions functions;
    Squares squares;

    template <class T, As as> struct Operands {
        Objects<T, as, kind1> a;
        Objects<T, as, kind2> b;
        Objects<T, as, result> d;
        Operands(int rows, int inner, int columns, int count, Gaps gaps = {})
            : a(transposed1 ? inner : rows, transposed1 ? rows : inner, kind1 == Kind::matrices ? count : 1, gaps),
              b(transposed2 ? columns : inner, transposed2 ? inner : columns, kind2 == Kind::matrices ? count : 1, gaps),
              d(rows, columns, count, gaps) {}

        T product(int k, int i, int l, int j) const {
            const int ka = kind1 == Kind::matrices ? k : 0, kb = kind2 == Kind::matrices ? k : 0;
            return (transposed1 ? a(ka, l, i) : a(ka, i, l)) * (transposed2 ? b(kb, j, l) : b(kb, l, j));
        }
    };
    template <class T, As as, class A, class B, class D> vmkmStatusCode multiply(A& a, B& b, D& d) const {
        const auto function = functions.template get<T, as>();
        if constexpr (result == Kind::matrices) return call(function, a, a.columns, a.rows, b, b.columns, b.rows, d, d.count);
        else return call(function, a, a.columns, a.rows, b, b.columns, b.rows, d);
    }
};
template <Kind kind1, bool transposed1, Kind kind2, bool transposed2, class Functions>
auto product(Functions functions, Squares squares = {}) {
    return Product<kind1, transposed1, kind2, transposed2, Functions>{functions, squares};
}

template <class Test> void forEveryProduct(const Test& test) {
    constexpr Kind one = Kind::matrix, many = Kind::matrices;
    const auto run = [&](const char* name, const auto& product) {
        SCOPED_TRACE(name);
        test(product);
    };
    run("mm", product<one, false, one, false>(VMKM_SINGLES(vmkmMul_mm)));
    run("mt", product<one, false, one, true>(VMKM_SINGLES(vmkmMul_mt)));
    run("tm", product<one, true, one, false>(VMKM_SINGLES(vmkmMul_tm), {.adjacent = {{5, 5}, {6, 6}}}));
    run("tt", product<one, true, one, true>(VMKM_SINGLES(vmkmMul_tt)));
    run("mam", product<many, false, one, false>(VMKM_ARRAYS(vmkmMul_mam), {.apart = {6, 3, 3}}));
    run("mat", product<many, false, one, true>(VMKM_ARRAYS(vmkmMul_mat), {.apart = {3, 3, 3}}));
    run("tam", product<many, true, one, false>(VMKM_ARRAYS(vmkmMul_tam), {.apart = {3, 3, 3}}));
    run("tat", product<many, true, one, true>(VMKM_ARRAYS(vmkmMul_tat), {.apart = {6, 3, 6}}));
    run("mma", product<one, false, many, false>(VMKM_ARRAYS(vmkmMul_mma)));
    run("mta", product<one, false, many, true>(VMKM_ARRAYS(vmkmMul_mta), {.adjacent = {{6, 2}, {6, 6}}}));
    run("tma", product<one, true, many, false>(VMKM_ARRAYS(vmkmMul_tma)));
    run("tta", product<one, true, many, true>(VMKM_ARRAYS(vmkmMul_tta), {.adjacent = {{6, 2}, {6, 2}}}));
    run("mama", product<many, false, many, false>(VMKM_ARRAYS(vmkmMul_mama), {.apart = {5, 6, 6}}));
    run("mata", product<many, false, many, true>(VMKM_ARRAYS(vmkmMul_mata), {.oneByOne64f = true}));
    run("tama", product<many, true, many, false>(VMKM_ARRAYS(vmkmMul_tama)));
    run("tata", product<many, true, many, true>(VMKM_ARRAYS(vmkmMul_tata)));
}

constexpr Gaps adjacent{}, adjacentWithGaps{.row = 1, .object = 3, .shift = 1}, apart{.elem = 1, .row = 1, .object = 2};

TEST(Product, AddsInTheStatedOrder) {
    const int shapes[][3] = {{3, 3, 3},  {4, 4, 4},  {5, 5, 5},   {6, 6, 6},   {4, 4, 5},    {3, 3, 4}, {1, 1, 1},
                             {5, 13, 3}, {6, 13, 9}, {7, 13, 11}, {9, 17, 16}, {2, 1600, 3}, {2, 2, 2}, {5, 8, 7},
                             {9, 8, 1},  {17, 2, 1}, {13, 9, 1},  {1, 3, 19},  {40, 40, 7},  {7, 7, 41}};
    forEveryProduct([&]<Kind k1, bool t1, Kind k2, bool t2, class F>(const Product<k1, t1, k2, t2, F>& product) {
        everywhere([&]<class T, As as>() {
            for (const auto& [rows, inner, columns] : shapes)
                for (const Gaps& gaps : {adjacent, adjacentWithGaps, apart}) {
                    // One order also in a long array; and an array may have one member.
                    const int count = columns == 1 ? 1 : product.count > 1 && rows == 3 ? 259 : product.count;
                    typename Product<k1, t1, k2, t2, F>::template Operands<T, as> o(rows, inner, columns, count, gaps);
                    ASSERT_EQ((product.template multiply<T, as>(o.a, o.b, o.d)), vmkmOk);
                    const bool isAdjacent = as != As::perElement && !gaps.elem;
                    const bool square =
                        rows == inner && rows == columns && rows >= 3 && rows <= product.squares.template upTo<T, as>(isAdjacent);
                    const bool oneByOne = !isAdjacent || square || (product.squares.oneByOne64f && sizeof(T) == 8 && as == As::standard);
                    for (int k = 0; k < count; ++k)
                        for (int i = 0; i < rows; ++i)
                            for (int j = 0; j < columns; ++j) {
                                std::vector<T> products(inner);
                                for (int l = 0; l < inner; ++l) products[l] = o.product(k, i, l, j);
                                const T expected = add(products, oneByOne ? Order{} : orderOfRow<T>(t1, t2, rows, i));
                                ASSERT_EQ(o.d(k, i, j), expected) << sizeof(T) << static_cast<int>(as) << ' ' << rows << 'x' << inner << 'x'
                                                                  << columns << " gap " << gaps.elem << " at " << k << ' ' << i << ' ' << j;
                            }
                    EXPECT_TRUE(o.d.gapsUntouched() && o.a.untouched() && o.b.untouched());
                }
        });
    });
}

TEST(Product, KeepsNegativeZerosOfSmallSquares) {
    forEveryProduct([&]<Kind k1, bool t1, Kind k2, bool t2, class F>(const Product<k1, t1, k2, t2, F>& product) {
        everywhere([&]<class T, As as>() {
            for (const Gaps& gaps : {adjacent, apart}) {
                int largest = 2;
                for (int n = 2; n <= 7; ++n) {
                    typename Product<k1, t1, k2, t2, F>::template Operands<T, as> o(n, n, n, 1, gaps);
                    for (int i = 0; i < n; ++i)
                        for (int j = 0; j < n; ++j) o.a.set(0, i, j, T{0}), o.b.set(0, i, j, T{-1});
                    product.template multiply<T, as>(o.a, o.b, o.d);
                    if (std::signbit(o.d(0, n - 1, n - 1))) largest = n;
                }
                EXPECT_EQ(largest, (product.squares.template upTo<T, as>(as != As::perElement && !gaps.elem)))
                    << sizeof(T) << static_cast<int>(as) << " gap " << gaps.elem;
            }
        });
    });
}

TEST(Product, IsTheSameOnAnyNumberOfThreads) {
    forEveryProduct([&]<Kind k1, bool t1, Kind k2, bool t2, class F>(const Product<k1, t1, k2, t2, F>& product) {
        if constexpr (product.result == Kind::matrices)
            everywhere([&]<class T, As as>() {
                for (const int n : {4, 7}) {
                    const int count = n == 4 ? 10001 : 3001;
                    typename Product<k1, t1, k2, t2, F>::template Operands<T, as> o(n, n, n, count);
                    product.template multiply<T, as>(o.a, o.b, o.d);
                    o.d.remember();
                    for (int k = 0; k < count; ++k) o.d.set(k, 0, 0, 99);
                    onSeveralThreads([&] { product.template multiply<T, as>(o.a, o.b, o.d); });
                    EXPECT_TRUE(o.d.untouched());
                }
            });
    });
}

TEST(Product, AsksForThreadsWhenThereIsWorkForThem) {
    forEveryProduct([&]<Kind k1, bool t1, Kind k2, bool t2, class F>(const Product<k1, t1, k2, t2, F>& product) {
        if constexpr (product.result == Kind::matrices)
            everywhere([&]<class T, As as>() {
                for (const int count : {5, 5000}) {
                    typename Product<k1, t1, k2, t2, F>::template Operands<T, as> o(2, 2, 2, count);
                    const Core core({.threads = 1});
                    product.template multiply<T, as>(o.a, o.b, o.d);
                    EXPECT_EQ(core.threadsAsked, count > 5);
                }
            });
    });
}

TEST(Product, WorksInPlaceOnSmallSquares) {
    const auto inPlace = []<class T, As as, bool onFirst = false>(const auto& product, int n, Gaps gaps, int columns = 0) {
        typename std::decay_t<decltype(product)>::template Operands<T, as> o(n, n, columns ? columns : n, product.count, gaps);
        product.template multiply<T, as>(o.a, o.b, o.d);
        if constexpr (onFirst) product.template multiply<T, as>(o.a, o.b, o.a);
        else product.template multiply<T, as>(o.a, o.b, o.b);
        for (int k = 0; k < product.count; ++k)
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < o.d.columns; ++j) {
                    const T inPlaceResult = onFirst ? o.a(k, i, j) : o.b(k, i, j);
                    ASSERT_EQ(inPlaceResult, o.d(k, i, j)) << n << ' ' << i << ' ' << j;
                }
    };
    constexpr Kind many = Kind::matrices;
    const auto mama = product<many, false, many, false>(VMKM_ARRAYS(vmkmMul_mama));
    const auto mata = product<many, false, many, true>(VMKM_ARRAYS(vmkmMul_mata));
    const auto tata = product<many, true, many, true>(VMKM_ARRAYS(vmkmMul_tata));
    const auto mma = product<Kind::matrix, false, many, false>(VMKM_ARRAYS(vmkmMul_mma));
    const auto mta = product<Kind::matrix, false, many, true>(VMKM_ARRAYS(vmkmMul_mta));
    everywhere([&]<class T, As as>() {
        for (int n = 3; n <= 6; ++n)
            for (const Gaps& gaps : {adjacent, apart}) {
                inPlace.template operator()<T, as>(mama, n, gaps);
                inPlace.template operator()<T, as>(mata, n, gaps);
                inPlace.template operator()<T, as>(tata, n, gaps);
                inPlace.template operator()<T, as>(mma, n, gaps);
                inPlace.template operator()<T, as>(mta, n, gaps);
                inPlace.template operator()<T, as, true>(mama, n, gaps);
                if (as == As::perElement) inPlace.template operator()<T, as, true>(tata, n, gaps);
            }
        if (as != As::perElement)
            for (int n = 1; n <= 4; ++n) inPlace.template operator()<T, as>(mma, n, adjacent, 11);  // blocks of columns
    });
}

TEST(Product, ChecksItsArgumentsInOrder) {
    const float matrix[9] = {};
    float result[9] = {};
    const float* const sources[] = {matrix};
    float* const results[] = {result};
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
    EXPECT_EQ(vmkmMul_tm_32f(matrix, 12, 4, 3, 2, matrix, 12, 4, 2, 3, result, 12, 4), vmkmErrShapeMismatch);  // would suit mm
}

TEST(Product, MultipliesDense4x4MatricesThatOverlap) {
    float memory[40], separate[16];
    for (int i = 0; i < 40; ++i) memory[i] = static_cast<float>(std::sin(i));
    EXPECT_EQ(vmkmMul_mm4x4_32f(memory, nullptr, memory), vmkmErrNullPointer);
    EXPECT_EQ(vmkmMul_mm4x4_32f(memory + 1, memory + 17, separate), vmkmOk);
    for (int i = 0; i < 16; ++i) {
        const float *a = memory + 1 + i / 4 * 4, *b = memory + 17 + i % 4;
        EXPECT_EQ(separate[i], ((a[0] * b[0] + a[1] * b[4]) + a[2] * b[8]) + a[3] * b[12]);
    }
    vmkmMul_mm4x4_32f(memory + 1, memory + 17, memory + 8);
    EXPECT_TRUE(std::equal(separate, separate + 16, memory + 8));
}

}  // namespace
