#include "frame/checks.h"
#include "frame/entry.h"
#include "move/copying.h"

namespace vmkm::move {

template <bool adjacent, class Source, class Target>
void copyRows(const Source& src, const Target& dst, std::ptrdiff_t elements, std::ptrdiff_t rows, std::ptrdiff_t count) {
    const auto ofLength = [&](auto known) { copyRows<known(), adjacent>(src, dst, elements, rows, count); };
    constexpr int longest = adjacent ? 16 : 6;
    if (elements > longest || !withConstant<1, longest>(elements, ofLength)) copyRows<0, adjacent>(src, dst, elements, rows, count);
}

// Whether the elements of a matrix follow each other without a gap between its rows.
template <class View> bool isGapless(const View& view, Shape shape) {
    if constexpr (requires { view.elemStride; }) return shape.height == 1 || view.rowStride == shape.width * view.elemStride;
    else return shape.height == 1 || view.rowStep == shape.width * view.elemStep;
}

// The exports below use it for all pairs of views.
template <class Source, class Target>
[[gnu::noinline, gnu::used]] void copyMatrices(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    if (shape.width == 1 && shape.height > 1) return copyMatrices(src.transposed(), dst.transposed(), shape.transposed(), count);
    const bool gapless = isGapless(src, shape) && isGapless(dst, shape);
    const std::ptrdiff_t elements = gapless ? shape.elements() : shape.width, rows = gapless ? 1 : shape.height;
    if constexpr (requires { src.elemStride, dst.elemStride; }) {
        constexpr std::ptrdiff_t size = sizeof(typename Target::Element);
        if (src.elemStride == size && dst.elemStride == size) {
            if constexpr (isStandard<Source> && isStandard<Target>)
                if (gapless && src.objStride == elements * size && dst.objStride == elements * size)
                    return copyRows<true>(src, dst, elements * count, 1, 1);
            return copyRows<true>(src, dst, elements, rows, count);
        }
    }
    copyRows<false>(src, dst, elements, rows, count);
}

namespace {

using enum Check;
using InnerStridesFirst = Checks<nulls, sizes, counts, innerStrides, offsets, objStridesOfMany>;
using OffsetsFirst = Checks<nulls, sizes, counts, offsets, innerStrides, objStridesOfMany>;

template <class X, class T, class Source, class Target>
using ChecksOf = std::conditional_t<std::is_same_v<X, va> && std::is_same_v<T, float> && !std::is_same_v<Source, PerElement> &&
                                        std::is_same_v<Target, PerElement>,
                                    OffsetsFirst, InnerStridesFirst>;

template <class X, class T, class Source, class Target>
vmkmStatusCode copy(typename X::template Operand<Source, const T> src, typename X::template Operand<Target, T> dst,
                    std::conditional_t<std::is_same_v<X, va>, Length, Shape> size, Count count) {
    const Shape shape = size;
    if (const auto status = ChecksOf<X, T, Source, Target>::failure({shape, count}, src, dst)) return status;
    copyMatrices(src.view(shape), dst.view(shape), shape, count.objects);
    return vmkmOk;
}

}  // namespace

// The last letters name the descriptions of the source and of the destination.
#define VMKM_EXPORT_COPIES(name, ...)                                \
    VMKM_EXPORT(name##_SS, copy<__VA_ARGS__, Standard, Standard>)    \
    VMKM_EXPORT(name##_SL, copy<__VA_ARGS__, Standard, PerObject>)   \
    VMKM_EXPORT(name##_SP, copy<__VA_ARGS__, Standard, PerElement>)  \
    VMKM_EXPORT(name##_LS, copy<__VA_ARGS__, PerObject, Standard>)   \
    VMKM_EXPORT(name##_LL, copy<__VA_ARGS__, PerObject, PerObject>)  \
    VMKM_EXPORT(name##_LP, copy<__VA_ARGS__, PerObject, PerElement>) \
    VMKM_EXPORT(name##_PS, copy<__VA_ARGS__, PerElement, Standard>)  \
    VMKM_EXPORT(name##_PL, copy<__VA_ARGS__, PerElement, PerObject>) \
    VMKM_EXPORT(name##_PP, copy<__VA_ARGS__, PerElement, PerElement>)

VMKM_EXPORT_COPIES(vmkmCopy_ma_32f, ma, float)
VMKM_EXPORT_COPIES(vmkmCopy_ma_64f, ma, double)
VMKM_EXPORT_COPIES(vmkmCopy_va_32f, va, float)
VMKM_EXPORT_COPIES(vmkmCopy_va_64f, va, double)

}  // namespace vmkm::move
