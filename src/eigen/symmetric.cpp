#include "eigen/symmetric_groups.h"
#include "eigen/symmetric_pairs.h"
#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"

// Eigenvalues of symmetric matrices, alone or with their eigenvectors.
namespace vmkm {
namespace {

using namespace symmetric;

// The matrix in `a`, of any order from 2 up, worked on in place and in its results.
template <class T, class Square, class Vectors>
[[gnu::noinline]] vmkmStatusCode solveInPlace(int order, const Square& a, const Square& values, const Vectors& vectors,
                                              const Rules& rules) {
    if (order == 2) return solvePair<T>(load(a.place.at(0, 0)), load(a.place.at(0, 1)), load(a.place.at(1, 1)), values, vectors);
    return solve(order, a, values, vectors, rules);
}

template <class Real, class T, class Source, class Vectors>
vmkmStatusCode solveOne(int order, const Source& src, T* scratch, const Matrix<T>& values, const Vectors& vectors, const Rules& rules) {
    if (order == 1) {
        store(values.base, load(src.at(0, 0)));
        if constexpr (wanted<Vectors>) store(vectors.at(0, 0), T{1});
        return vmkmOk;
    }
    constexpr std::ptrdiff_t size = sizeof(T);
    const Matrix<T> a = {scratch, order * size, size};
    for (int i = 0; i < order; ++i)
        for (int j = 0; j < order; ++j) store(a.at(i, j), load(src.at(i, j)));
    return solveInPlace<T>(order, elements<Real>(a), elements<Real>(values), elements<Real>(vectors), rules);
}

template <class T, class D> Rules rulesOfOne(bool withVectors, bool adjacent) {
    if (!withVectors) return {.up = {.wideRoot = adjacent}};
    const bool strided = std::is_same_v<T, float> && std::is_same_v<D, Standard> && !adjacent;
    return {.alignedColumnsStay = true,
            .singularIsSorted = !strided,
            .up = {.wideRoot = true, .anyPlusIsPlus = strided},
            .down = {.wideRoot = true}};
}

template <class T, class Operand> bool isAdjacent(const Operand& operand) {
    if constexpr (requires { operand.elemStride; }) return operand.elemStride == sizeof(T);
    else return std::is_same_v<Operand, NoVectors>;
}

// The road of every call; `vectors` is an operand, or NoVectors.
template <class X, class D, class T, class Source, class Vectors>
vmkmStatusCode solveMembers(const Source& src, Dense<T> scratch, const Vectors& vectors, Dense<T> values, SquareShape shape,
                            CountOf<X> count) {
    using enum Check;
    if (const auto failure = Checks<nulls, sizes, counts, offsets, strides>::failure({shape, count}, src, scratch, vectors, values))
        return failure;

    constexpr bool withVectors = wanted<Vectors>;
    const int order = shape.order;
    const auto results = values.view(Shape{order, 1});
    if constexpr (!X::array) {
        return solveOne<T>(order, src.view(shape).member(0), scratch.base, results.member(0), vectors.view(shape).member(0),
                           rulesOfOne<T, D>(withVectors, isAdjacent<T>(src) && isAdjacent<T>(vectors)));
    } else {
        using Real = std::conditional_t<withVectors, double, T>;
        using Several = std::conditional_t<std::is_same_v<Real, float>, Singles, Doubles>;
        const auto slice = [&](int32_t first, int32_t objects, void* memory) {
            const auto sources = src.view(shape).from(first);
            const auto targets = vectors.view(shape).from(first);
            const auto lists = results.from(first);
            if (order > 2 && order <= largestInGroups) return solveInGroups<Several>(order, objects, sources, lists, targets);
            return oneByOne(objects, [&](std::ptrdiff_t k) {
                return solveOne<Real>(order, sources.member(k), static_cast<T*>(memory), lists.member(k), targets.member(k),
                                      rulesOfArrays(withVectors));
            });
        };
        const int64_t elements = int64_t{order} * order, work = (withVectors ? 2 * elements + order : elements + order) * count.objects;
        return inSlices(count, work, withVectors ? 700 : 1000, work * order, {scratch.base, elements * sizeof(T)}, slice);
    }
}

template <class X> struct Values {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch, Dense<T> values, SquareShape order,
                                         CountOf<X> count) {
        return solveMembers<X, D>(src, scratch, NoVectors{}, values, order, count);
    }
};
template <class X> struct ValuesVectors {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> vectors, Dense<T> values, SquareShape order, CountOf<X> count) {
        return solveMembers<X, D>(src, scratch, vectors, values, order, count);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmEigenValuesSym_m, Values<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesSym_ma, Values<ma>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsSym_m, ValuesVectors<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsSym_ma, ValuesVectors<ma>)

}  // namespace vmkm
