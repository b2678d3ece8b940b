#pragma once
#include <smmintrin.h>

#include <array>
#include <utility>

#include "arithmetic/lanes.h"
#include "arithmetic/row.h"
#include "frame/views.h"
#include "product/vector_orders.h"

// Products d = A x + b of order 2 to 6, in several ways that differ in speed alone: see multiplyAdjacentSquares.
//
// A is given as it is used: transposed, if it is to be. Vectors are matrices of one row, and a single operand is an array
// whose members are all the same. Vectors are read before the results of the same objects are written, so d may lie on x or b.
namespace vmkm {

struct Each {  // which operands have a member of their own for each result
    bool matrix, vector, added;
};
template <class View> constexpr bool isVector = requires(View view) { view.member(0); };  // or there is no added vector

// A single product.
template <class T, const SquareOrders& orders, int n, class A, class X, class B, class D>
[[gnu::flatten]] void multiplyOne(const A& a, const X& x, const B& b, const D& d) {
    constexpr auto order = squareOrder<orders, n, false, isVector<B>>, lastOrder = squareOrder<orders, n, true, isVector<B>>;
    const auto matrix = a.member(0);
    const auto result = d.member(0);
    T vector[n], results[n];
    for (int j = 0; j < n; ++j) vector[j] = load(x.member(0).at(0, j));
    for (int i = 0; i < n; ++i) {
        std::array<T, n + 2> terms{};
        for (int j = 0; j < n; ++j) terms[j] = load(matrix.at(i, j)) * vector[j];
        if constexpr (isVector<B>) terms[n] = load(b.member(0).at(0, i));
        results[i] = i == n - 1 ? sum<lastOrder>(terms) : sum<order>(terms);
    }
    for (int i = 0; i < n; ++i) store(result.at(0, i), results[i]);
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
template <class T, Order order, Order lastOrder, int n, Each each, Read matrices, class A, class X, class B, class D>
[[gnu::flatten]] void multiplySideBySide(std::ptrdiff_t count, const A a, const X x, const B b, const D d) {
    constexpr int lanes = fullLanes<T>;
    using V = Vector<T, lanes>;
    V matrix[n][n], vector[n], added[n] = {};
    const auto fill = [](V* row, const auto& single, int i) {
        for (int j = 0; j < n; ++j)
            for (int l = 0; l < lanes; ++l) row[j][l] = load(single.member(0).at(i, j));
    };
    if constexpr (!each.matrix)
        for (int i = 0; i < n; ++i) fill(matrix[i], a, i);
    if constexpr (!each.vector) fill(vector, x, 0);
    if constexpr (!each.added && isVector<B>) fill(added, b, 0);

    inGroups<lanes>(count, [&](std::ptrdiff_t first, const Group<lanes>& group) {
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
                    loadAdjacent<n, lanes, T>(matrix[row], [&, o = members(a, first, group)](int l) { return o[l].at(row, 0); });
            if constexpr (each.added)
                loadAdjacent<size, lanes, T>(added + i, [o = members(b, first, group)](int l) { return o[l].base + i; });
            const auto sums = sumsOfRows<order, lastOrder, i, size>(matrix, vector, added);
            storeAdjacent<size, lanes, T>(sums.data(), [&](int l) { return results[l].base + i; });
        });
    });
}

// Order 3, 32f, vectors without gaps between them: four vectors in three full registers. Lane l of register r is element
// e = 4 r + l of the twelve, which is row e % 3 of vector e / 3. `count` is a multiple of four.
template <Each each, class A, class X, class B, class D>
[[gnu::flatten]] void multiplyTriples(std::ptrdiff_t count, const A a, const X x, const B b, const D d) {
    using V = Vector<float, 4>;
    V matrix[3][3], added[3] = {};
    for (int e = 0; e < 12; ++e) {
        for (int j = 0; j < 3; ++j) matrix[e / 4][j][e % 4] = load(a.member(0).at(e % 3, j));
        if constexpr (isVector<B>) added[e / 4][e % 4] = load(b.member(0).at(0, e % 3));
    }
    for (std::ptrdiff_t k = 0; k < count; k += 4) {
        const float* vectors = x.member(k).base;
        const auto sumOf = [&]<int r>() {
            const auto product = [&]<int j>() {  // with element j of each lane's vector; these lie among four adjacent ones
                constexpr auto place = [](int l) { return (4 * r + l) / 3 * 3 + j; };
                constexpr auto lane = [=](int l) { return place(l) - place(0); };
                const V near = _mm_loadu_ps(vectors + place(0));
                return matrix[r][j] * __builtin_shufflevector(near, near, 0, lane(1), lane(2), lane(3));
            };
            V total = product.template operator()<0>() + product.template operator()<1>() + product.template operator()<2>();
            if constexpr (each.added) total = total + _mm_loadu_ps(b.member(k).base + 4 * r);
            else if constexpr (isVector<B>) total = total + added[r];
            return total;
        };
        const V results[] = {sumOf.template operator()<0>(), sumOf.template operator()<1>(), sumOf.template operator()<2>()};
        for (int r = 0; r < 3; ++r) _mm_storeu_ps(d.member(k).base + 4 * r, results[r]);
    }
}

// 64f, elements adjacent, products added in `pairs`: two rows of a matrix at a time. One shuffle and one blend add up a pair
// of products of both.
template <int n, Each each, class A, class X, class D>
[[gnu::flatten]] void multiplyRowPairs(std::ptrdiff_t count, const A a, const X x, const D d) {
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
template <Each each, class A, class X, class D>
[[gnu::flatten]] void multiplyFourRows(std::ptrdiff_t count, const A a, const X x, const D d) {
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
template <class T, Order order, int n, Each each, class A, class X, class B, class D>
[[gnu::flatten]] void multiplyColumns(std::ptrdiff_t count, const A a, const X x, const B b, const D d) {
    using Column = Row<T, n>;
    std::array<Column, n + 2> terms{};
    Column columns[n];
    T single[n];
    for (int j = 0; j < n; ++j) {
        if constexpr (!each.matrix) columns[j] = Column::gather([&](int i) { return load(a.member(0).at(i, j)); });
        if constexpr (!each.vector) single[j] = load(x.member(0).base + j);
    }
    if constexpr (isVector<B> && !each.added) terms[n] = Column::load(b.member(0).base);

#pragma GCC unroll 2  // the speed of so short a loop hangs on where it happens to lie
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto matrix = a.member(k);
        const T* vector = x.member(k).base;
        for (int j = 0; j < n; ++j) {
            if constexpr (each.matrix) columns[j] = Column::load(matrix.at(0, j));
            terms[j] = (each.vector ? load(vector + j) : single[j]) * columns[j];
        }
        if constexpr (each.added) terms[n] = Column::load(b.member(k).base);
        sum<order>(terms).store(d.member(k).base);
    }
}

// Arrays whose elements are all adjacent, in the fastest way.
template <class T, const SquareOrders& orders, int n, Each each, bool transposed, class A, class X, class B, class D>
void multiplyAdjacentSquares(std::ptrdiff_t count, const A& a, const X& x, const B& b, const D& d) {
    constexpr auto order = squareOrder<orders, n, false, isVector<B>>, lastOrder = squareOrder<orders, n, true, isVector<B>>;
    constexpr std::ptrdiff_t rowSize = n * sizeof(T);
    constexpr bool single = sizeof(T) == 4;
    if constexpr (!single && each.matrix && !transposed) {
        multiplyRowPairs<n, each>(count, a, x, d);
    } else if constexpr (n == 4 && each.matrix && !transposed) {
        multiplyFourRows<each>(count, a, x, d);
    } else if constexpr (!single || (each.matrix ? transposed : n == 4)) {
        if constexpr (single && n < 4)
            if (a.elemStride == rowSize)
                return multiplySideBySide<T, order, lastOrder, n, each, Read::runToTranspose>(count, a.transposed(), x, b, d);
        multiplyColumns<T, order, n, each>(count, a, x, b, d);
    } else {
        if constexpr (each.matrix && n != 4 && n != 6)
            if (a.rowStride == rowSize) return multiplySideBySide<T, order, lastOrder, n, each, Read::run>(count, a, x, b, d);
        multiplySideBySide<T, order, lastOrder, n, each, Read::rows>(count, a, x, b, d);
    }
}

// Where the elements of an array's objects lie, up to 6 x 6 each: an address is the sum of the object's part and the element's.
template <class T> class Anywhere {
    T* const* table = nullptr;
    std::ptrdiff_t start, step = 0, elements[36];

public:
    template <class View> [[gnu::noinline]] Anywhere(const View& view, int rows, int n) {
        const auto place = [&](const auto& element) {
            for (int e = 0; e < rows * n; ++e) elements[e] = element(e / n, e % n);
        };
        if constexpr (requires { view.elements; }) {
            start = view.offset, step = view.objStride;
            place([&](int i, int j) { return reinterpret_cast<std::ptrdiff_t>(view.elements[i * view.rowStep + j * view.elemStep]); });
        } else {
            if constexpr (requires { view.objects; }) table = view.objects, start = view.offset;
            else start = reinterpret_cast<std::ptrdiff_t>(view.base), step = view.objStride;
            place([&](int i, int j) { return i * view.rowStride + j * view.elemStride; });
        }
    }

    template <std::size_t lanes> auto objects(std::ptrdiff_t first, const std::array<std::ptrdiff_t, lanes>& group) const {
        std::array<std::ptrdiff_t, lanes> parts;
        for (std::size_t l = 0; l < lanes; ++l) {
            const std::ptrdiff_t k = first + group[l];
            parts[l] = start + (table ? reinterpret_cast<std::ptrdiff_t>(table[k]) : k * step);
        }
        return parts;
    }
    T* at(std::ptrdiff_t object, int e) const { return reinterpret_cast<T*>(object + elements[e]); }
};

// Arrays whose elements may lie apart, side by side. One kernel serves all descriptions.
template <class T, Order order, Order lastOrder, int n, bool eachMatrix, bool hasAdded>
[[gnu::flatten]] void multiplyScattered(std::ptrdiff_t count, const Anywhere<const T>& a, const Anywhere<const T>& x,
                                        const Anywhere<const T>* b, const Anywhere<T>& d) {
    constexpr int lanes = fullLanes<T>;
    using V = Vector<T, lanes>;
    V matrix[n][n], vector[n], added[n] = {};
    const auto read = [](V* row, const Anywhere<const T>& from, int i, std::ptrdiff_t first, const Group<lanes>& group) {
        const auto objects = from.objects(first, group);
        load<n, lanes, T>(row, [&](int l, int j) { return from.at(objects[l], i * n + j); });
    };
    if (!eachMatrix)
        for (int i = 0; i < n; ++i) read(matrix[i], a, i, 0, {});
    inGroups<lanes>(count, [&](std::ptrdiff_t first, const Group<lanes>& group) {
        read(vector, x, 0, first, group);
        if constexpr (hasAdded) read(added, *b, 0, first, group);
        const auto objects = d.objects(first, group);
        inBlocks<n, lanes>([&]<int i, int size>() {
            if (eachMatrix)
                for (int row = i; row < i + size; ++row) read(matrix[row], a, row, first, group);
            const auto results = sumsOfRows<order, lastOrder, i, size>(matrix, vector, added);
            store<size, lanes, T>(results.data(), [&](int l, int j) { return d.at(objects[l], i + j); });
        });
    });
}
template <class T, const SquareOrders& orders, int n, bool eachMatrix, class A, class X, class B, class D>
void multiplyScatteredSquares(std::ptrdiff_t count, const A& a, const X& x, const B& b, const D& d) {
    constexpr auto order = squareOrder<orders, n, false, isVector<B>>, lastOrder = squareOrder<orders, n, true, isVector<B>>;
    const auto run = [&](const Anywhere<const T>* added) {
        multiplyScattered<T, order, lastOrder, n, eachMatrix, isVector<B>>(count, {a, n, n}, {x, 1, n}, added, {d, 1, n});
    };
    if constexpr (isVector<B>) {
        const Anywhere<const T> added(b, 1, n);
        run(&added);
    } else {
        run(nullptr);
    }
}

}  // namespace vmkm
