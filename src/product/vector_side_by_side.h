#pragma once
#include "product/vector_kernels.h"

// Products d = A x + b of a few small sizes, objects side by side: faster where one object alone would leave lanes empty.
namespace vmkm::product {

// Each element of a single matrix, in all lanes of a register of its own.
template <class V, int elements, int terms, class M> [[gnu::noinline]] std::array<V, elements> elementsOf(const M& matrix) {
    std::array<V, elements> all;
    for (int i = 0; i < elements; ++i) all[i] = filled(load(matrix.at(i / terms, i % terms)));
    return all;
}

// Arrays without gaps, whose strides are known when they are compiled: the addresses of several objects then take one register.
template <class T, std::ptrdiff_t objStride, std::ptrdiff_t rowStride, std::ptrdiff_t elemStride> struct Packed {
    T* base;

    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(base, k * objStride), rowStride, elemStride}; }
    Packed from(std::ptrdiff_t k) const { return {shifted(base, k * objStride)}; }
};
// The same with an address for each.
template <class T, std::ptrdiff_t rowStride, std::ptrdiff_t elemStride> struct PackedRows {
    T* const* objects;
    std::ptrdiff_t offset;

    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(objects[k], offset), rowStride, elemStride}; }
    PackedRows from(std::ptrdiff_t k) const { return {objects + k, offset}; }
};
template <class A, class X, class D> struct PackedOperands {
    const A& a;
    const X &x, &b;
    const D& d;
};

// Objects side by side.
template <class T, Sums sums, int terms, int results, Each each, Adjacent adjacent, class Operands>
[[gnu::flatten]] void multiplySideBySide(const Operands& o, int count, const VectorShape&, int) {
    constexpr int lanes = fullLanes<T>;
    constexpr bool rows = adjacent == Adjacent::rows;
    constexpr bool run = each.matrix && terms * results < 10 && !requires { o.a.rowStride; };  // no gaps in A
    using Value = Vector<T, lanes>;
    std::array<Value, terms * results> matrix;
    Value vector[terms];
    if constexpr (!each.matrix) matrix = elementsOf<Value, terms * results, terms>(o.a.member(0));
    if constexpr (!each.vector)
        for (int j = 0; j < terms; ++j) vector[j] = filled(load(o.x.member(0).base + j));
    const auto step =
        [&, a = o.a, x = o.x, b = o.b, d = o.d ](std::ptrdiff_t first, const Group<lanes>& group) __attribute__((always_inline)) {
        if constexpr (each.vector) loadAdjacent<terms, lanes, T>(vector, [o = members(x, first, group)](int l) { return o[l].base; });
        if constexpr (run)
            loadAdjacent<terms * results, lanes, T>(matrix.data(), [o = members(a, first, group)](int l) { return o[l].base; });
        const auto to = members(d, first, group);
        forEachConstant<(results + lanes - 1) / lanes>([&](auto block) __attribute__((always_inline)) {
            constexpr int i = block * lanes, size = std::min(lanes, results - i);
            Value totals[size], added[size];
            if constexpr (each.hasAdded)
                loadAdjacent<size, lanes, T>(added, [o = members(b, first, group)](int l) { return o[l].base + i; });
            forEachConstant<size>([&](auto r) __attribute__((always_inline)) {
                constexpr int row = i + r;
                if constexpr (each.matrix && !run)
                    loadAdjacent<terms, lanes, T>(&matrix[row * terms], [o = members(a, first, group)](int l) { return o[l].at(row, 0); });
                Products<T, terms> products;
                products.ofColumns(
                    vector, [&](int j)
                                __attribute__((always_inline)) { return matrix[run && !rows ? j * results + row : row * terms + j]; });
                if constexpr (each.hasAdded) products.added = added[r];
                constexpr bool own = row == results - 1 && sums.template lastRowDiffers<T>(terms, results);
                totals[r] = sum<orderOf<T, sums, terms, results, own, each.hasAdded>>(products);
            });
            storeAdjacent<size, lanes, T>(totals, [&](int l) { return to[l].base + i; });
        });
    };
    inGroups<lanes>(count, step);
}
// The same for matrices without gaps and, where they have object strides, arrays without gaps; or else by the kernel `others`.
template <class T, Sums sums, int terms, int results, Each each, Adjacent adjacent, auto* others, class Operands>
void multiplyPackedMatrices(const Operands& o, int count, const VectorShape& shape, int usual) {
    constexpr std::ptrdiff_t E = sizeof(T), matrix = terms * results * E;
    constexpr bool rows = adjacent == Adjacent::rows;
    constexpr std::ptrdiff_t row = rows ? terms * E : E, elem = rows ? E : results * E;
    if (o.a.rowStride != row || o.a.elemStride != elem) return others(o, count, shape, usual);
    const auto multiply = [&](const auto& a, const auto& x, const auto& d) {
        using Packed = PackedOperands<std::remove_cvref_t<decltype(a)>, std::remove_cvref_t<decltype(x)>, std::remove_cvref_t<decltype(d)>>;
        multiplySideBySide<T, sums, terms, results, each, adjacent, Packed>({a, x, x, d}, count, shape, usual);
    };
    if constexpr (requires { o.a.objects; }) {
        if (o.a.objStep != 1 || o.d.objStep != 1 || (each.vector && o.x.objStep != 1)) return others(o, count, shape, usual);
        multiply(PackedRows<const T, row, elem>{o.a.objects, o.a.offset}, PackedRows<const T, 0, E>{o.x.objects, o.x.offset},
                 PackedRows<T, 0, E>{o.d.objects, o.d.offset});
    } else {
        if (o.a.objStride != matrix || (each.vector && o.x.objStride != terms * E) || o.d.objStride != results * E)
            return others(o, count, shape, usual);
        multiply(Packed<const T, matrix, row, elem>{o.a.base}, Packed<const T, terms * E, 0, E>{o.x.base},
                 Packed<T, results * E, 0, E>{o.d.base});
    }
}

// One matrix of two or three rows and columns in 32f, vectors without gaps: four of them take a register for each result. Lane l of
// register r is element 4 r + l of their results.
template <Sums sums, int terms, int results, Each each, auto* others, class Operands>
[[gnu::flatten]] void multiplyPackedVectors(const Operands& o, int count, const VectorShape& shape, int usual) {
    constexpr std::ptrdiff_t E = sizeof(float);
    const bool eachAdded = each.hasAdded && o.b.objStride;
    if (count < 4 || o.x.objStride != terms * E || o.d.objStride != results * E || (eachAdded && o.b.objStride != results * E))
        return others(o, count, shape, usual);
    using Value = Vector<float, 4>;
    Value matrix[results][terms], added[results] = {};
    for (int e = 0; e < 4 * results; ++e) {
        for (int j = 0; j < terms; ++j) matrix[e / 4][j][e % 4] = load(o.a.member(0).at(e % results, j));
        if constexpr (each.hasAdded) added[e / 4][e % 4] = load(o.b.base + e % results);
    }
    const float *x = o.x.base, *b = o.b.base;
    float* d = o.d.base;
    int k = 0;
    for (; k + 4 <= count; k += 4, x += 4 * terms, d += 4 * results) {
        Value totals[results];
        forEachConstant<results>([&](auto r) __attribute__((always_inline)) {
            Products<float, terms> products;
            forEachConstant<terms>([&](auto j) __attribute__((always_inline)) {
                constexpr auto place = [](int l) { return (4 * decltype(r)::value + l) / results * terms + decltype(j)::value; };
                constexpr int first = std::min(place(0), 4 * terms - 4);  // all four lanes lie among the four elements from here on
                const Value near = loadWhole<Value>(x + first);
                products.product[j] = matrix[r][j] * __builtin_shufflevector(near, near, place(0) - first, place(1) - first,
                                                                             place(2) - first, place(3) - first);
            });
            if constexpr (each.hasAdded) products.added = eachAdded ? loadWhole<Value>(b + 4 * r) : added[r];
            totals[r] = sum<orderOf<float, sums, terms, results, false, each.hasAdded>>(products);
        });
        for (int r = 0; r < results; ++r) std::memcpy(static_cast<void*>(d + 4 * r), totals + r, sizeof(Value));
        if (eachAdded) b += 4 * results;
    }
    if (k < count) {
        const auto restOfX = o.x.from(k), restOfB = o.b.from(k);
        const auto restOfD = o.d.from(k);
        others({o.a, restOfX, restOfB, restOfD}, count - k, shape, usual);
    }
}

}  // namespace vmkm::product
