#pragma once
#include "arithmetic/constants.h"
#include "product/vector_kernels.h"

// Products d = A x + b of sizes that are known at run time only.
namespace vmkm::product {

// Members that have an object stride, or addresses in a list, or neither: one kernel serves all where a few instructions do not count.
template <class T> struct Located {
    T* const* objects;
    std::ptrdiff_t objStep, offset, objStride, rowStride, elemStride;

    // The view must outlive this.
    Located(const Strided<T>& view) : Located(&view.base, 0, 0, view.objStride, view.rowStride, view.elemStride) {}
    Located(const Tabled<T>& view) : Located(view.objects, view.objStep, view.offset, 0, view.rowStride, view.elemStride) {}
    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(objects[k * objStep], offset + k * objStride), rowStride, elemStride}; }

private:
    // One by one: what was just written in pieces takes long to read in larger ones.
    [[gnu::always_inline]] Located(T* const* o, std::ptrdiff_t step, std::ptrdiff_t at, std::ptrdiff_t stride, std::ptrdiff_t row,
                                   std::ptrdiff_t elem)
        : objects(inOwnRegister(o)),
          objStep(inOwnRegister(step)),
          offset(inOwnRegister(at)),
          objStride(inOwnRegister(stride)),
          rowStride(inOwnRegister(row)),
          elemStride(inOwnRegister(elem)) {}
};

// The sums of `size` results from row i on, in steps of whole registers along rows of adjacent elements.
template <class T, Stepping by, int size>
[[gnu::always_inline]] inline Vector<T, fullLanes<T>> sumsAlongRows(const Matrix<const T>& matrix, int i, const T* vector, int terms) {
    constexpr int lanes = fullLanes<T>, registers = by.partials / lanes;
    using Value = Vector<T, lanes>;
    Value partials[registers][lanes] = {};
    std::ptrdiff_t l = 0;
    for (; l + by.step <= terms; l += by.step)
        for (int v = 0; v < registers; ++v)
            for (int r = 0; r < size; ++r)
                partials[v][r] += loadWhole<Value>(matrix.at(i + r, 0) + l + v * lanes) * loadWhole<Value>(vector + l + v * lanes);
    for (int r = 0; registers == 2 && r < size; ++r) partials[0][r] += partials[1][r];
    transpose(partials[0]);
    Value totals = sum<partialsOrder<T, lanes>()>(partials[0]);
    for (; l < terms; ++l) totals += WholeRow<T, size>::gather([&](int r) { return matrix.at(i + r, l); }).part[0] * load(vector + l);
    return totals;
}

constexpr int mostCopied = 2048;  // elements of a single matrix

// As many results at a time as a register has lanes, while they are summed in the same steps.
template <class T, Summing summing, Each each, Adjacent adjacent, class Operands>
[[gnu::noinline, gnu::flatten]] void multiplyLocated(const Operands& o, int count, const VectorShape& shape) {
    constexpr int lanes = fullLanes<T>;
    constexpr Stepping usual = usualStepping<T>(summing);
    const int terms = shape.terms, results = shape.results;
    if constexpr (adjacent == Adjacent::rows && !each.matrix)
        if (count > 8 && std::int64_t{terms} * results <= mostCopied) {  // then its columns are adjacent
            const auto columns = columnsOf<T, mostCopied>(o.a.member(0), terms, results);
            const Strided<const T> copy{columns.data(), 0, sizeof(T), static_cast<std::ptrdiff_t>(results * sizeof(T))};
            const Located<const T> a{copy};
            return multiplyLocated<T, summing, each, Adjacent::columns, Operands>({a, o.x, o.b, o.d}, count, shape);
        }
    const int usualOf[]{usualResults(summing, results, Place::first), usualResults(summing, results, Place::second),
                        usualResults(summing, results, Place::last)};
    for (int k = 0; k < count; ++k) {
        const Place place = k % 2 ? Place::second : k == count - 1 ? Place::last : Place::first;
        const int end = usualOf[static_cast<int>(place)];
        const auto matrix = o.a.member(k);
        const auto vector = o.x.member(k);
        const auto added = o.b.member(k);
        const auto to = o.d.member(k);
        const auto block = [&]<int size>(int i) __attribute__((always_inline)) {
            using Column = WholeRow<T, size>;
            Column totals;
            if constexpr (adjacent == Adjacent::rows && usual.step >= lanes)
                totals.part[0] = sumsAlongRows<T, usual, size>(matrix, i, vector.at(0, 0), terms);
            else
                totals.part[0] = sumIn<T, usual>(
                    terms, [&](std::ptrdiff_t l) __attribute__((always_inline)) {
                        if constexpr (adjacent == Adjacent::columns)
                            return load(vector.at(0, 0) + l) * Column::load(matrix.at(i, l)).part[0];
                        else return load(vector.at(0, l)) * Column::gather([&](int r) { return matrix.at(i + r, l); }).part[0];
                    });
            if constexpr (adjacent == Adjacent::none) {
                if constexpr (each.hasAdded) totals = totals + Column::gather([&](int r) { return added.at(0, i + r); });
                totals.scatter([&](int r) { return to.at(0, i + r); });
            } else {
                if constexpr (each.hasAdded) totals = totals + Column::load(added.at(0, 0) + i);
                totals.store(to.at(0, 0) + i);
            }
        };
        int i = 0;
        for (; i + lanes <= end; i += lanes) block.template operator()<lanes>(i);
        if (withConstant<1, lanes - 1>(
                end - i, [&](auto size) __attribute__((always_inline)) { block.template operator()<size>(i); }))
            i = end;
        for (; i < results; ++i)
            withSum<T>(othersStepping<T>(summing, i - end, results - end, place), [&](const auto& sum) {
                store(to.at(0, i), sum(terms, [&](std::ptrdiff_t l) { return load(matrix.at(i, l)) * load(vector.at(0, l)); }));
            });
    }
}
// The same for arrays of any kind. A function of its own, which many others share.
template <class T, Summing summing, Each each, Adjacent adjacent, class Operands>
[[gnu::noinline]] void multiplyAnyVectors(const Operands& o, int count, const VectorShape& shape) {
    constexpr bool scattered = requires { o.d.elements; };
    using Any = std::conditional_t<scattered, Operands, VectorOperands<Located<const T>, Located<T>>>;
    multiplyLocated<T, summing, each, adjacent, Any>({o.a, o.x, o.b, o.d}, count, shape);
}

}  // namespace vmkm::product
