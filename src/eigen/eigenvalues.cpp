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
        const auto kernel = [=]<Elements>(int32_t objects, void* memory, const auto&... views) {
            static constexpr std::array<Of, sizeof...(sides)> whose{sides...};
            return solveSlice<T>(n, objects, memory, whose.data(), views...);
        };
        const Shape list{shape.order, 1};
        return forMembers<T>(count, {work, {withVectors ? 500 : 250}, work * 10, independent}, {scratch.base, bytes}, kernel,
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
