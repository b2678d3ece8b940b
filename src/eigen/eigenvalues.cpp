#include <cstdint>

#include "arithmetic/group.h"
#include "eigen/general_solver.h"
#include "frame/slices.h"

// Eigenvalues of general matrices, alone or with eigenvectors. They are found for the transpose: so its vectors are the first side, and the
// eigenvalues of a lower triangular matrix stand in the order of its diagonal. Several matrices at a time, larger ones one by one.
namespace vmkm::general {
namespace {

constexpr int64_t scratchElements(int64_t n, bool vectors) { return Memory<float>::size(n, vectors); }

// Which matrix the vectors belong to: the source, or its transpose.
enum class Of { source, transpose };

// Stores the number of matrix l, never as -0.
template <class Real> void write(int l, const Real& number, NumberOf<Real>* to) {
    const NumberOf<Real> x = numberOf(l, number);
    store(to, x == 0 ? 0 : x);
}

// Finds the vectors of a group of members.
template <class Real, class Vectors>
void storeVectors(GeneralSolver<Real>& solver, std::ptrdiff_t n, const Group<lanesOf<Real>>& group, Of side, const Vectors& vectors) {
    if (side == Of::source) solver.transpose();
    for (std::ptrdiff_t i = 0; i < n; ++i) {
        const Real sign = solver.sign(i);
        if (!any(!(sign < Real{}))) continue;  // the second vector of a pair is the conjugate of the first
        const Eigenvector<Real> v = solver.vector(i);
        for (int l = 0; l < lanesOf<Real>; ++l) {
            const bool isPair = numberOf(l, sign) > 0;
            if (numberOf(l, sign) < 0) continue;
            const auto to = vectors.member(group[l]);
            for (std::ptrdiff_t r = 0; r < n; ++r) write(l, v.re[r], to.at(solver.row(l, r), i));
            for (std::ptrdiff_t r = 0; r < n && isPair; ++r) write(l, v.im[r], to.at(solver.row(l, r), i + 1));
        }
    }
}

// Solves a group of members. Their vectors belong to the matrices that `sides` says, one after the other. In a loop it must not be inlined:
// what it takes of the stack is free again when it returns.
template <class Real, class Source, class Values, class... Vectors>
[[gnu::noinline]] vmkmStatusCode solveTogether(const Memory<Real>& memory, const Group<lanesOf<Real>>& group,
                                               [[maybe_unused]] const Of* sides, const Source& sources, const Values& realParts,
                                               const Values& imaginaryParts, const Vectors&... vectors) {
    constexpr int lanes = lanesOf<Real>;
    const std::ptrdiff_t n = memory.n;
    for (int l = 0; l < lanes; ++l) {
        const auto from = sources.member(group[l]);
        auto* to = reinterpret_cast<NumberOf<Real>*>(memory.elements) + l;
        for (std::ptrdiff_t i = 0; i < n; ++i)
            for (std::ptrdiff_t j = 0; j < n; ++j, to += lanes) store(to, load(from.at(i, j)));
    }
    GeneralSolver<Real> solver(memory, static_cast<Origin*>(__builtin_alloca(lanes * n * sizeof(Origin))));
    for (std::ptrdiff_t i = 0; i < n; ++i) {
        const Complex<Real> value = solver.value(i);
        for (int l = 0; l < lanes; ++l) {
            write(l, value.re, realParts.member(group[l]).at(0, i));
            write(l, value.im, imaginaryParts.member(group[l]).at(0, i));
        }
    }
    (storeVectors(solver, n, group, *sides++, vectors), ...);
    return solver.anyFailed() ? vmkmErrNoConvergence : vmkmOk;
}

// Larger matrices are solved one by one, in the caller's memory: together they would leave the cache, and need a stack of their own.
constexpr int64_t mostTogether = scratchElements(32, true);

template <class T, class... Views>
vmkmStatusCode solveSlice(std::ptrdiff_t n, int32_t objects, void* scratch, const Of* sides, const Views&... views) {
    constexpr bool withVectors = sizeof...(views) > 3;
    const auto solveOne = [&](std::ptrdiff_t k, Group<1> = {}) {
        const std::uintptr_t beyond = reinterpret_cast<std::uintptr_t>(scratch) % sizeof(T);  // there is room for one element more
        T* const elements = reinterpret_cast<T*>(static_cast<char*>(scratch) + (beyond ? sizeof(T) - beyond : 0));
        return solveTogether(Memory<T>{elements, n, withVectors}, {k}, sides, views...);
    };
    if (scratchElements(n, withVectors) > mostTogether) return inGroups<1>(objects, solveOne);
    Several<T> elements[mostTogether];
    return inGroups<lanesOf<Several<T>>>(objects, [&](std::ptrdiff_t first, const auto& group) {
        if (first + 1 == objects) return solveOne(first);
        return solveTogether(Memory<Several<T>>{elements, n, withVectors}, group, sides, views.from(first)...);
    });
}

template <class T, bool vectors> vmkmStatusCode scratchSize(SquareShape shape, Dense<int32_t> size) {
    using enum Check;
    if (const auto failure = Checks<nulls, sizes>::failure({shape, Once{}}, size)) return failure;
    constexpr int32_t tooLarge = 1 << 16;  // larger ones cannot be multiplied out
    const int64_t bytes = scratchElements(std::min(shape.order, tooLarge), vectors) * int64_t{sizeof(T)};
    if (bytes > INT32_MAX) return vmkmErrSizeNotPositive;
    store(size.base, static_cast<int32_t>(bytes));
    return vmkmOk;
}

// An operand for each side whose vectors a function finds.
template <Of, class Operand> using For = Operand;

template <class X, Of... sides> struct EigenValues {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src,
                                         For<sides, typename X::template Operand<D, T>>... vectors, Dense<T> realParts,
                                         Dense<T> imaginaryParts, SquareShape shape, CountOf<X> count, Dense<T> scratch) {
        using enum Check;
        using Places = Checks<offsets, strides>;
        const Sizes given{shape, count};
        if (const auto failure = Checks<nulls, sizes, counts>::failure(given, src, scratch, realParts, imaginaryParts, vectors...))
            return failure;
        if (const auto failure = Places::failure(given, src)) return failure;
        if (const auto failure = Places::failure(given, vectors...)) return failure;

        constexpr bool withVectors = sizeof...(sides) > 0;
        const int64_t n = shape.order, work = n * ((withVectors ? 3 : 1) * n + 1) * count.objects;
        const std::size_t bytes = scratchElements(n, withVectors) * sizeof(T);
        const auto kernel = [=](int32_t objects, void* memory, const auto&... views) {
            static constexpr std::array<Of, sizeof...(sides)> whose{sides...};
            return solveSlice<T>(n, objects, memory, whose.data(), views...);
        };
        const Shape list{shape.order, 1};
        return inSlices(count, {work, {withVectors ? 500 : 250}, work * 10, independent}, false, {scratch.base, bytes}, kernel,
                        src.view(shape).transposed(), realParts.view(list), imaginaryParts.view(list), vectors.view(shape)...);
    }
};

}  // namespace

VMKM_EXPORT(vmkmEigenValuesGetBufSize_32f, scratchSize<float, false>)
VMKM_EXPORT(vmkmEigenValuesGetBufSize_64f, scratchSize<double, false>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_32f, scratchSize<float, true>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_64f, scratchSize<double, true>)

VMKM_EXPORT_SINGLES(vmkmEigenValues_m, EigenValues<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValues_ma, EigenValues<ma>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectors_m, EigenValues<m, Of::transpose, Of::source>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectors_ma, EigenValues<ma, Of::transpose, Of::source>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsLeft_m, EigenValues<m, Of::source>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsLeft_ma, EigenValues<ma, Of::source>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsRight_m, EigenValues<m, Of::transpose>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsRight_ma, EigenValues<ma, Of::transpose>)

}  // namespace vmkm::general
