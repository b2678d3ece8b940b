#include "move/copying.h"

namespace vmkm::move {

// Without tables of pointers, copies are so fast that more lengths deserve kernels of their own.
template <class Source, class Target>
constexpr bool areStrided =
    std::is_same_v<Source, Strided<typename Source::Element>>&& std::is_same_v<Target, Strided<typename Target::Element>>;

template <bool adjacent, class Source, class Target>
void copyRows(const Source& src, const Target& dst, std::ptrdiff_t elements, std::ptrdiff_t rows, std::ptrdiff_t count) {
    const auto ofLength = [&](auto known) { copyRows<known(), adjacent>(src, dst, elements, rows, count); };
    constexpr int shortest = adjacent ? 1 : 3, longest = adjacent && areStrided<Source, Target> ? 16 : 6;
    if (!withConstant<shortest, longest>(elements, ofLength)) copyRows<0, adjacent>(src, dst, elements, rows, count);
}

template <class Source, class Target> void copyMatrices(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    if (shape.width == 1 && shape.height > 1) return copyMatrices(src.transposed(), dst.transposed(), shape.transposed(), count);
    if constexpr (requires { src.elemStride, dst.elemStride; }) {
        constexpr std::ptrdiff_t size = sizeof(typename Target::Element);
        if (src.elemStride != size || dst.elemStride != size) return copyRows<false>(src, dst, shape.width, shape.height, count);

        const std::ptrdiff_t rowBytes = shape.width * size, all = shape.elements();
        const bool gapless = shape.height == 1 || (src.rowStride == rowBytes && dst.rowStride == rowBytes);
        if constexpr (areStrided<Source, Target>)
            if (gapless && src.objStride == all * size && dst.objStride == all * size) return copyRows<true>(src, dst, all * count, 1, 1);
        if (gapless && ((areStrided<Source, Target> && all * size <= 128) || shape.width > 6))
            return copyRows<true>(src, dst, all, 1, count);
        copyRows<true>(src, dst, shape.width, shape.height, count);
    } else {
        copyRows<0, false>(src, dst, shape.width, shape.height, count);
    }
}

#define VMKM_COPIES_FROM(Source, T)                                                               \
    template void copyMatrices(const Source<const T>&, const Strided<T>&, Shape, std::ptrdiff_t); \
    template void copyMatrices(const Source<const T>&, const Tabled<T>&, Shape, std::ptrdiff_t);  \
    template void copyMatrices(const Source<const T>&, const Scattered<T>&, Shape, std::ptrdiff_t);
VMKM_COPIES_FROM(Strided, float)
VMKM_COPIES_FROM(Strided, double)
VMKM_COPIES_FROM(Tabled, float)
VMKM_COPIES_FROM(Tabled, double)
VMKM_COPIES_FROM(Scattered, float)
VMKM_COPIES_FROM(Scattered, double)

}  // namespace vmkm::move
