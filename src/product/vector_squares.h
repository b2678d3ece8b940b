#pragma once
#include <smmintrin.h>

#include <array>
#include <utility>

#include "arithmetic/row.h"
#include "arithmetic/together.h"
#include "product/vector_apart.h"

// Products d = A x + b of order 2 to 6 whose elements are adjacent, in several ways that differ in speed alone: see adjacentKernel at the
// end.
//
// Vectors are read before the results of the same objects are written, so d may lie on x or b.
namespace vmkm::product {

// Arrays without gaps, whose strides are known when they are compiled: the addresses of several objects then take one register.
template <class T, std::ptrdiff_t objStride, std::ptrdiff_t rowStride, std::ptrdiff_t elemStride> struct Packed {
    T* base;

    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(base, k * objStride), rowStride, elemStride}; }
    Packed from(std::ptrdiff_t k) const { return {shifted(base, k * objStride)}; }
};
template <class T, int n, bool transposed> struct PackedVectors {
    static constexpr int row = n * sizeof(T);
    Packed<const T, n * row, transposed ? sizeof(T) : row, transposed ? row : sizeof(T)> a;
    Packed<const T, row, 0, sizeof(T)> x, b;
    Packed<T, row, 0, sizeof(T)> d;
};

struct Each {  // which operands have a member of their own for each result
    bool matrix, vector;
    bool hasAdded;
};

// Each element of a single matrix or vector, in all lanes of a vector of its own.
template <class V, int rows, int n, class M> [[gnu::noinline]] std::array<V, rows * n> elementsOf(const M& matrix) {
    std::array<V, rows * n> elements;
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < n; ++j) elements[i * n + j] = __builtin_shuffle(V{load(matrix.at(i, j))}, decltype(V{} < V{}){});
    return elements;
}

// Results i to i + size - 1 of objects side by side.
template <Order order, Order lastOrder, int i, int size, int n, class V>
[[gnu::always_inline]] inline std::array<V, size> sumsOfRows(const V (&matrix)[n][n], const V (&vector)[n], const V (&added)[n]) {
    const auto sumOf = [&]<int row>() {
        std::array<V, n + 2> terms;
        for (int j = 0; j < n; ++j) terms[j] = matrix[row][j] * vector[j];
        terms[n] = added[row], terms[n + 1] = V{};
        if constexpr (row == n - 1) return sum<lastOrder>(terms);
        else return sum<order>(terms);
    };
    return [&]<int... j>(std::integer_sequence<int, j...>) { return std::array<V, size>{sumOf.template operator()<i + j>()...}; }
    (std::make_integer_sequence<int, size>{});
}
// Calls step<i, size>() for i = 0 to n - 1, as many at a time as there are lanes: more results would not stay in registers.
template <int n, int lanes, class Step> [[gnu::always_inline]] inline void inBlocks(const Step& step) {
    [&]<int... block>(std::integer_sequence<int, block...>) {
        (step.template operator()<block * lanes, std::min(lanes, n - block * lanes)>(), ...);
    }
    (std::make_integer_sequence<int, (n + lanes - 1) / lanes>{});
}

// Objects side by side, elements adjacent. The matrices of an array are read row by row, or as one run, if there are no gaps
// between their rows; A is then given as it is stored.
enum class Read { rows, run, runToTranspose };
template <class T, Order order, Order lastOrder, int n, Each each, Read matrices, class Operands>
[[gnu::flatten]] void squaresSideBySide(const Operands& operands, int count, const VectorShape&) {
    const auto [a, x, b, d] = operands;  // copies stay in registers
    constexpr int lanes = fullLanes<T>;
    using V = Vector<T, lanes>;
    V matrix[n][n], vector[n], added[n] = {};
    if constexpr (!each.matrix) std::memcpy(matrix, elementsOf<V, n, n>(a.member(0)).data(), sizeof matrix);
    if constexpr (!each.vector) std::memcpy(vector, elementsOf<V, 1, n>(x.member(0)).data(), sizeof vector);

    inGroups<lanes>(count, [&, a = a, x = x, b = b, d = d](std::ptrdiff_t first, const Group<lanes>& group) {
        if constexpr (each.vector) loadAdjacent<n, lanes, T>(vector, [o = members(x, first, group)](int l) { return o[l].base; });
        if constexpr (each.matrix && matrices != Read::rows) {
            V run[n * n];
            loadAdjacent<n * n, lanes, T>(run, [o = members(a, first, group)](int l) { return o[l].base; });
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < n; ++j) matrix[i][j] = run[matrices == Read::run ? i * n + j : j * n + i];
        }
        const auto results = members(d, first, group);
        inBlocks<n, lanes>([&]<int i, int size>() {
            if constexpr (each.matrix && matrices == Read::rows)
                for (int row = i; row < i + size; ++row)
                    loadAdjacent<n, lanes, T>(matrix[row], [o = members(a, first, group), row](int l) { return o[l].at(row, 0); });
            if constexpr (each.hasAdded)
                loadAdjacent<size, lanes, T>(added + i, [o = members(b, first, group)](int l) { return o[l].base + i; });
            const auto sums = sumsOfRows<order, lastOrder, i, size>(matrix, vector, added);
            storeAdjacent<size, lanes, T>(sums.data(), [&](int l) { return results[l].base + i; });
        });
    });
}

// Order 3, 32f, vectors without gaps between them, of which only the first addresses are listed: four vectors in three full
// registers. Lane l of register r is element e = 4 r + l of the twelve, which is row e % 3 of vector e / 3.
template <Order order, bool hasAdded, bool eachAdded>
[[gnu::flatten]] void packedTriples(const VectorOperands<float, Listed>& o, int count, const VectorShape& shape) {
    using V = Vector<float, 4>;
    V matrix[3][3], added[3] = {};
    for (int e = 0; e < 12; ++e) {
        for (int j = 0; j < 3; ++j) matrix[e / 4][j][e % 4] = load(o.a.member(0).at(e % 3, j));
        if constexpr (hasAdded) added[e / 4][e % 4] = load(o.b.member(0).at(0, e % 3));
    }
    const float *x = o.x.member(0).base, *b = o.b.member(0).base;
    float* d = o.d.member(0).base;
    std::ptrdiff_t k = 0;  // elements done
    for (const std::ptrdiff_t end = std::ptrdiff_t{count} / 4 * 12; k < end; k += 12) {
        const auto sumOf = [&]<int r>() {
            const auto product = [&]<int j>() {  // with element j of each lane's vector; these lie among four adjacent ones
                constexpr auto place = [](int l) { return (4 * r + l) / 3 * 3 + j; };
                constexpr auto lane = [=](int l) { return place(l) - place(0); };
                const V near = _mm_loadu_ps(x + k + place(0));
                return matrix[r][j] * __builtin_shufflevector(near, near, 0, lane(1), lane(2), lane(3));
            };
            V total = product.template operator()<0>() + product.template operator()<1>() + product.template operator()<2>();
            if constexpr (eachAdded) total = total + _mm_loadu_ps(b + k + 4 * r);
            else if constexpr (hasAdded) total = total + added[r];
            return total;
        };
        const V results[] = {sumOf.template operator()<0>(), sumOf.template operator()<1>(), sumOf.template operator()<2>()};
        for (int r = 0; r < 3; ++r) _mm_storeu_ps(d + k + 4 * r, results[r]);
    }
    for (; k < std::ptrdiff_t{count} * 3; k += 3) {
        const float *xk = x + k, *bk = eachAdded ? b + k : b;
        float* dk = d + k;
        const VectorOperands<float, Listed> one{o.a, {&xk, 0, 0, sizeof *x}, {&bk, 0, 0, sizeof *b}, {&dk, 0, 0, sizeof *d}};
        squaresApart<float, order, order, 3, hasAdded>(one, 1, shape);
    }
}

// 64f, elements adjacent, products added in `pairs`: two rows of a matrix at a time. One shuffle and one blend add up a pair
// of products of both.
template <int n, Each each, class Operands> [[gnu::flatten]] void squaresInRowPairs(const Operands& o, int count, const VectorShape&) {
    const auto a = o.a, x = o.x;
    const auto d = o.d;
    double vector[n];
    const auto read = [&](std::ptrdiff_t k) {
        for (int j = 0; j < n; ++j) vector[j] = load(x.member(k).base + j);
    };
    if (!each.vector) read(0);
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (each.vector) read(k);
        const auto matrix = a.member(k);
        double* results = d.member(k).base;
        for (int i = 0; i + 1 < n; i += 2) {
            const double *upper = matrix.at(i, 0), *lower = matrix.at(i + 1, 0);
            const auto pair = [&](int j) {
                const __m128d factors{vector[j], vector[j + 1]};
                __m128d p = _mm_loadu_pd(upper + j) * factors, q = _mm_loadu_pd(lower + j) * factors;
                if (n == 2) p = p + __m128d{}, q = q + __m128d{};  // this order starts at +0
                return _mm_shuffle_pd(p, q, 1) + _mm_blend_pd(p, q, 2);
            };
            __m128d sums = pair(0);
            for (int j = 2; j + 1 < n; j += 2) sums = sums + pair(j);
            if (n % 2) sums = sums + __m128d{load(upper + n - 1), load(lower + n - 1)} * vector[n - 1];
            _mm_storeu_pd(results + i, sums);
        }
        if constexpr (n % 2) {
            std::array<double, n> terms;
            for (int j = 0; j < n; ++j) terms[j] = load(matrix.at(n - 1, j)) * vector[j];
            store(results + n - 1, sum<squareOrder<pairs, n, true, false>>(terms));
        }
    }
}

// Order 4, 32f, elements adjacent, products added in `halves`, likewise.
template <Each each, class Operands> [[gnu::flatten]] void squaresOfFourRows(const Operands& o, int count, const VectorShape&) {
    const auto a = o.a, x = o.x;
    const auto d = o.d;
    __m128 vector = _mm_loadu_ps(x.member(0).base);
#pragma GCC unroll 2
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (each.vector) vector = _mm_loadu_ps(x.member(k).base);
        const auto matrix = a.member(k);
        const auto halves = [&](int i) {  // of rows i and i + 1
            const __m128 p = _mm_loadu_ps(matrix.at(i, 0)) * vector, q = _mm_loadu_ps(matrix.at(i + 1, 0)) * vector;
            return _mm_blend_ps(p, q, 0b1100) + _mm_shuffle_ps(p, q, _MM_SHUFFLE(1, 0, 3, 2));
        };
        const __m128 upper = halves(0), lower = halves(2);
        _mm_storeu_ps(d.member(k).base,
                      _mm_shuffle_ps(upper, lower, _MM_SHUFFLE(2, 0, 2, 0)) + _mm_shuffle_ps(upper, lower, _MM_SHUFFLE(3, 1, 3, 1)));
    }
}

// Elements adjacent: the columns of A times the elements of x. The matrices of an array are transposed ones, whose columns
// are rows as they are stored.
template <class T, Order order, int n, Each each, class Operands>
[[gnu::flatten]] void squaresByColumns(const Operands& o, int count, const VectorShape&) {
    const auto a = o.a, x = o.x, b = o.b;
    const auto d = o.d;
    using Column = Row<T, n>;
    std::array<Column, n + 2> terms{};
    std::array<Column, n> columns;
    T single[n];
    if constexpr (!each.matrix) columns = columnsOf<T, n, n>(a.member(0));
    if constexpr (!each.vector)
        for (int j = 0; j < n; ++j) single[j] = load(x.member(0).base + j);

    const auto multiply = [&](std::ptrdiff_t k) __attribute__((always_inline)) {
        const auto matrix = a.member(k);
        const T* vector = x.member(k).base;
        for (int j = 0; j < n; ++j) {
            if constexpr (each.matrix) columns[j] = Column::load(matrix.at(0, j));
            terms[j] = (each.vector ? load(vector + j) : single[j]) * columns[j];
        }
        if constexpr (each.hasAdded) terms[n] = Column::load(b.member(k).base);
        sum<order>(terms).store(d.member(k).base);
    };
    std::ptrdiff_t k = 0;
    if constexpr (sizeof(T) == 4 && n == 4)  // so short that the loop shows
        for (; k + 1 < count; k += 2) multiply(k), multiply(k + 1);
    for (; k < count; ++k) multiply(k);
}

// Order 5 in steps along rows: the last object of an odd number has an order of its own.
template <Each each> void steppedSquares(const VectorOperands<float, Listed>& o, int count, const VectorShape& shape) {
    const auto squares = [&]<const SquareOrders & by>(int first, int objects) {
        squaresSideBySide<float, squareOrder<by, 5, false, false>, squareOrder<by, 5, true, false>, 5, each, Read::rows,
                          VectorOperands<float, Listed>>({o.a, o.x.from(first), o.b, o.d.from(first)}, objects, shape);
    };
    const int left = count % 2;
    squares.template operator()<steppedRows32f>(0, count - left);
    squares.template operator()<steppedColumns32f>(count - left, left);
}

// The fastest way for each, as measured. `gapless`: the matrices of an array have no gaps between their rows.
template <class T, const SquareOrders& orders, int n, Each each, bool transposed, bool gapless, class Operands>
constexpr auto* adjacentKernel() {
    constexpr auto order = squareOrder<orders, n, false, each.hasAdded>;
    constexpr auto lastOrder = squareOrder<orders, n, true, each.hasAdded>;
    constexpr bool single = sizeof(T) == 4;
    constexpr Read read = !gapless || n > 3 ? Read::rows : transposed ? Read::runToTranspose : Read::run;
    if constexpr (!each.matrix) {
        if constexpr (single && n != 4) return squaresSideBySide<T, order, lastOrder, n, each, Read::rows, Operands>;
        else return squaresByColumns<T, order, n, each, Operands>;
    } else if constexpr (transposed) {
        if constexpr (single && read == Read::runToTranspose) return squaresSideBySide<T, order, lastOrder, n, each, read, Operands>;
        else return squaresByColumns<T, order, n, each, Operands>;
    } else {
        if constexpr (!single) return squaresInRowPairs<n, each, Operands>;
        else if constexpr (n == 4) return squaresOfFourRows<each, Operands>;
        else return squaresSideBySide<T, order, lastOrder, n, each, read, Operands>;
    }
}
// The same for object strides, with a kernel of its own that needs no list.
template <class T, auto* kernel> void withStrides(const VectorOperands<T, Listed>& o, int count, const VectorShape& shape) {
    kernel({o.a.strided(), o.x.strided(), o.b.strided(), o.d.strided()}, count, shape);
}
// And for arrays without gaps.
template <class T, auto* kernel> void withoutGaps(const VectorOperands<T, Listed>& o, int count, const VectorShape& shape) {
    kernel({{o.a.strided().base}, {o.x.strided().base}, {o.b.strided().base}, {o.d.strided().base}}, count, shape);
}

}  // namespace vmkm::product
