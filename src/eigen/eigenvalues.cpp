#include "eigen/members.h"

// Eigenvalues of general matrices, alone or with eigenvectors. They are found for the transpose: so its vectors are the first side, and the
// eigenvalues of a lower triangular matrix stand in the order of its diagonal.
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

template <class X> struct Values {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> realParts, Dense<T> imaginaryParts,
                                         SquareShape order, CountOf<X> count, Dense<T> scratch) {
        return solveMembers(order, count, scratch, realParts, imaginaryParts, src, {});
    }
};
template <class X, Of side> struct OneSided {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, typename X::template Operand<D, T> vectors,
                                         Dense<T> realParts, Dense<T> imaginaryParts, SquareShape order, CountOf<X> count,
                                         Dense<T> scratch) {
        return solveMembers(order, count, scratch, realParts, imaginaryParts, src, {side}, vectors);
    }
};
template <class X> struct BothSides {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, typename X::template Operand<D, T> rightVectors,
                                         typename X::template Operand<D, T> leftVectors, Dense<T> realParts, Dense<T> imaginaryParts,
                                         SquareShape order, CountOf<X> count, Dense<T> scratch) {
        return solveMembers(order, count, scratch, realParts, imaginaryParts, src, {Of::transpose, Of::source}, rightVectors, leftVectors);
    }
};

}  // namespace

VMKM_EXPORT(vmkmEigenValuesGetBufSize_32f, scratchSize<float, false>)
VMKM_EXPORT(vmkmEigenValuesGetBufSize_64f, scratchSize<double, false>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_32f, scratchSize<float, true>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_64f, scratchSize<double, true>)

VMKM_EXPORT_SINGLES(vmkmEigenValues_m, Values<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValues_ma, Values<ma>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectors_m, BothSides<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectors_ma, BothSides<ma>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsLeft_m, OneSided<m, Of::source>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsLeft_ma, OneSided<ma, Of::source>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsRight_m, OneSided<m, Of::transpose>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsRight_ma, OneSided<ma, Of::transpose>)

}  // namespace vmkm::general
