#include "eigen/members.h"

namespace vmkm::general {
namespace {

template <class T, bool vectors> vmkmStatusCode scratchSize(SquareShape shape, Dense<int32_t> size) {
    using enum Check;
    if (const auto failure = Checks<nulls, sizes>::failure({shape, Once{}}, size)) return failure;
    constexpr int32_t tooLarge = 1 << 16;  // larger ones cannot be multiplied out
    const int64_t bytes = scratchElements(std::min(shape.order, tooLarge), vectors) * int64_t{sizeof(T)};
    if (bytes > INT32_MAX) return vmkmErrSizeNotPositive;
    store(size.base, static_cast<int32_t>(bytes));
    return vmkmOk;
}

struct ValuesOnly {
    template <class T> static vmkmStatusCode solve(Memory<T> memory, Eigenvalues<T> values) {
        const auto h = memory.matrix();
        const Work<T> work = memory.work(0);
        reduceToHessenberg(h, work.norms, work.parts[0]);
        clearBelowSubdiagonal(h);
        return iterate<ShiftsFrom::elements>(h, NoVectors{}, values);
    }
};

template <ShiftsFrom from> struct BothSides {
    template <class T> static vmkmStatusCode solve(Memory<T> memory, Eigenvalues<T> values) {
        const Work<T> work = memory.work(2);
        if (const auto failure = findSchurForm<from>(memory, work, values)) return failure;
        const auto t = memory.matrix(), right = memory.vectors(0), left = memory.vectors(1);
        std::copy_n(right.elements, t.n * t.n, left.elements);
        if (const auto failure = findRightVectors(t, right, work)) return failure;
        findLeftVectors(t, left, work);
        return vmkmOk;
    }
};

template <class X> struct EigenValues {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> realParts, Dense<T> imaginaryParts,
                                         SquareShape order, CountOf<X> count, Dense<T> scratch) {
        return solveMembers<ValuesOnly>(order, count, scratch, realParts, imaginaryParts, src);
    }
};

template <class X> struct EigenValuesVectors {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, typename X::template Operand<D, T> rightVectors,
                                         typename X::template Operand<D, T> leftVectors, Dense<T> realParts, Dense<T> imaginaryParts,
                                         SquareShape order, CountOf<X> count, Dense<T> scratch) {
        // Single matrices in double precision keep it for the shifts as well.
        using Stages = BothSides<X::array || sizeof(T) == 4 ? ShiftsFrom::floats : ShiftsFrom::elements>;
        return solveMembers<Stages>(order, count, scratch, realParts, imaginaryParts, src, rightVectors, leftVectors);
    }
};

}  // namespace

VMKM_EXPORT(vmkmEigenValuesGetBufSize_32f, scratchSize<float, false>)
VMKM_EXPORT(vmkmEigenValuesGetBufSize_64f, scratchSize<double, false>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_32f, scratchSize<float, true>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_64f, scratchSize<double, true>)

VMKM_EXPORT_SINGLES(vmkmEigenValues_m, EigenValues<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValues_ma, EigenValues<ma>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectors_m, EigenValuesVectors<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectors_ma, EigenValuesVectors<ma>)

}  // namespace vmkm::general
