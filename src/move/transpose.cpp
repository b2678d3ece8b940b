#include <emmintrin.h>

#include "frame/checks.h"
#include "frame/entry.h"
#include "move/transposing.h"
#include "vmkcore.h"

namespace vmkm::move {

// Small matrices without gaps.
template <int width, int height, class Source, class Target>
[[gnu::noinline]] void transposeSmall(const Source& source, const Target& target, std::ptrdiff_t count) {
    using T = typename Target::Element;
    constexpr int elements = width * height, last = elements - 1, lanes = fullLanes<T>;
    constexpr bool areSquares = width % lanes == 0 && height % lanes == 0, fillAllRegisters = elements > 16 * lanes;
    const Source src = source;  // copies stay in registers: a store might change what a reference refers to
    const Target dst = target;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto from = Dense<const T>{src.member(k).base}.view({width, height}).member(0);  // its strides are constants
        const auto to = Dense<T>{dst.member(k).base}.view({height, width}).member(0);
        if constexpr (areSquares || fillAllRegisters) {
            transposeSquares<T>({width, height}, partsOf(from), storingIn(to));
        } else {
            constexpr bool lastIsAlone = elements % lanes == 1;  // it stays where it is, and would need a register of its own
            using Whole = InRegisters<T, lastIsAlone ? last : elements>;
            const Whole stored = Whole::load(from.base);
            if (lastIsAlone) store(to.base + last, load(from.base + last));
            transposed<height, width, Whole>([&](int r) { return stored.part[r]; }).store(to.base);
        }
    }
}

// As storingIn, past the caches.
template <class T> auto streamingTo(const Matrix<T>& matrix) {
    return [=](std::ptrdiff_t i, std::ptrdiff_t j, const auto& square) {
        for (int r = 0; r < fullLanes<T>; ++r) {
            const auto halves = reinterpret_cast<Lanes<long long, 2>>(square[r]);  // whole registers would have to be aligned
            auto* const to = reinterpret_cast<long long*>(matrix.at(i + r, 0) + j);
            _mm_stream_si64(to, halves[0]);
            _mm_stream_si64(to + 1, halves[1]);
        }
    };
}

template <class Source, class Target>
[[gnu::noinline]] void transposeLarge(const Source& source, const Target& target, Shape shape, std::ptrdiff_t count, bool pastCaches) {
    using T = typename Target::Element;
    const Source src = source;  // copies stay in registers: a store might change what a reference refers to
    const Target dst = target;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto from = partsOf(src.member(k));
        if (pastCaches) transposeSquares<T>(shape, from, streamingTo(dst.member(k)));
        else transposeSquares<T>(shape, from, storingIn(dst.member(k)));
    }
    if (pastCaches) _mm_sfence();  // the caller's later stores come after the streamed ones
}

template <class Source, class Target>
[[gnu::noinline]] void transposeMatrices(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count, bool pastCaches) {
    constexpr int largest = isStandard<Source> ? 9 : 6;  // columns and rows that have a loop of their own; behind pointers, it gains less
    const auto ofWidth = [&](auto width) {
        return withConstant<2, largest>(shape.height, [&](auto height) { transposeSmall<width, height>(src, dst, count); });
    };
    if (isGapless(src, shape) && isGapless(dst, shape.transposed()) && withConstant<2, largest>(shape.width, ofWidth)) return;
    if (std::min(shape.width, shape.height) < fullLanes<typename Target::Element>)
        copyMatrices(src.transposed(), dst, shape.transposed(), count);
    else transposeLarge(src, dst, shape, count, pastCaches);
}
// For extract.cpp; elementwise needs the first two.
template void transposeMatrices(const StandardView<const float>&, const StandardView<float>&, Shape, std::ptrdiff_t, bool);
template void transposeMatrices(const StandardView<const double>&, const StandardView<double>&, Shape, std::ptrdiff_t, bool);
template void transposeMatrices(const PerObjectView<const float>&, const StandardView<float>&, Shape, std::ptrdiff_t, bool);
template void transposeMatrices(const PerObjectView<const double>&, const StandardView<double>&, Shape, std::ptrdiff_t, bool);

namespace {

int32_t cacheBytes() {
    int32_t bytes = 0;
    vmkGetMaxCacheSizeB(&bytes);
    return bytes;
}

// Large matrices of floats bypass the caches when the core library says that the array, or each of them, does not fit.
template <class Many, class Source, class Target> void transposeFloats(const Source& src, const Target& dst, Shape shape, int32_t count) {
    const std::ptrdiff_t one = 8 * shape.elements(), all = one * count;  // bytes of source and destination
    const bool square3To6 = shape.width == shape.height && shape.width >= 3 && shape.width <= 6;
    bool pastCaches = false;
    if (std::is_same_v<Many, Count> && !square3To6 && all > 128 << 10) {
        const int32_t cache = cacheBytes();
        pastCaches = cache > 0 && all > cache - cache / 4;
    }
    if (pastCaches || std::min(shape.width, shape.height) <= 128) return transposeMatrices(src, dst, shape, count, pastCaches);
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const int32_t cache = cacheBytes();
        transposeMatrices(src.from(k), dst.from(k), shape, 1, cache > 0 && one > cache);
    }
}

template <class X> struct Transpose {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Shape shape, typename X::template Operand<D, T> dst,
                                         CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto from = src.view(shape);
        const auto to = dst.view(shape.transposed());
        if constexpr (!std::is_same_v<D, PerElement>)
            if (areAdjacent<T>(from, to)) {
                if constexpr (std::is_same_v<T, float>) transposeFloats<CountOf<X>>(from, to, shape, count.members);
                else transposeMatrices(from, to, shape, count.members);
                return vmkmOk;
            }
        copyMatrices(from.transposed(), to, shape.transposed(), count.members);
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmTranspose_m, Transpose<m>)
VMKM_EXPORT_ARRAYS(vmkmTranspose_ma, Transpose<ma>)

}  // namespace vmkm::move
