#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "move/transposing.h"
#include "vmkcore.h"

namespace vmkm::move {
namespace {

int32_t cacheBytes() {
    int32_t bytes = 0;
    vmkGetMaxCacheSizeB(&bytes);
    return bytes;
}

// Large matrices of floats bypass the caches when the core library says that the array, or each of them, does not fit.
template <class Many> Streamed* streamedFloats(Shape shape, int32_t count) {
    constexpr double alwaysFits = 131072;
    const double all = 8.0 * shape.width * shape.height * count;  // bytes of source and destination
    const bool square3To6 = shape.width == shape.height && shape.width >= 3 && shape.width <= 6;
    if (std::is_same_v<Many, Count> && !square3To6 && all > alwaysFits && exceeds(all, cacheBytes())) return always<true>;
    if (std::min(shape.width, shape.height) <= 128) return always<false>;
    return [](Shape one) {
        const int32_t cache = cacheBytes();
        return cache > 0 && 8.0 * one.width * one.height > cache;
    };
}

template <class X> struct Transpose {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Shape shape, typename X::template Operand<D, T> dst,
                                         CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto from = src.view(shape);
        const auto to = dst.view(shape.transposed());
        if constexpr (!std::is_same_v<D, PerElement>)
            if (from.elemStride == sizeof(T) && to.elemStride == sizeof(T)) {
                if constexpr (std::is_same_v<T, float>)
                    transposeMatrices(from, to, shape, count.objects, streamedFloats<CountOf<X>>(shape, count.objects));
                else transposeMatrices(from, to, shape, count.objects);
                return vmkmOk;
            }
        copyMatrices(from.transposed(), to, shape.transposed(), count.objects);
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmTranspose_m, Transpose<m>)
VMKM_EXPORT_ARRAYS(vmkmTranspose_ma, Transpose<ma>)

}  // namespace vmkm::move
