#include <emmintrin.h>

#include <algorithm>
#include <limits>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "frame/checks.h"
#include "frame/entry.h"
#include "move/transposing.h"
#include "vmkcore.h"

namespace vmkm::move {

// Past the caches. Only whole vectors need an alignment.
template <class T, class Register> [[gnu::always_inline]] inline void stream(T* to, const Register& row, bool aligned) {
    if (aligned) {
        _mm_stream_si128(reinterpret_cast<__m128i*>(to), (__m128i)row);
    } else {
        long long halves[2];
        std::memcpy(halves, &row, sizeof halves);
        for (int h = 0; h < 2; ++h) _mm_stream_si64(reinterpret_cast<long long*>(to) + h, halves[h]);
    }
}

// Asks for a block of memory ahead of its use, one cache line at a time, row after row.
struct Prefetch {
    static constexpr std::ptrdiff_t line = 64;
    const char* row;
    std::ptrdiff_t stride, bytes, at = 0;

    void next() {
        _mm_prefetch(row + at, _MM_HINT_T0);
        at += line;
        if (at >= bytes) at = 0, row += stride;
    }
};

// Large matrices go in pieces of 4 x 4 elements; the last ones of a row or a column reach back over elements that are done.
constexpr std::ptrdiff_t side = 4;
template <bool streamed, class T>
[[gnu::always_inline]] inline void transposePieceAt(std::ptrdiff_t row, std::ptrdiff_t column, const Matrix<const T>& src,
                                                    const Matrix<T>& dst, Shape shape) {
    const std::ptrdiff_t i = std::min(row, shape.height - side), j = std::min(column, shape.width - side);
    const auto at = [ from = src.at(i, 0) + j, &src ](std::ptrdiff_t r, std::ptrdiff_t c) __attribute__((always_inline)) {
        return loadWhole<Vector<T, fullLanes<T>>>(shifted(from, r * src.rowStride) + c);
    };
    T* const to = dst.at(j, 0) + i;
    const bool aligned = (reinterpret_cast<std::uintptr_t>(to) | dst.rowStride) % 16 == 0;
    const auto put = [ =, &dst ](std::ptrdiff_t r, std::ptrdiff_t c, const auto& elements) __attribute__((always_inline)) {
        T* const place = shifted(to, r * dst.rowStride) + c;
        if constexpr (streamed) stream(place, elements, aligned);
        else storeWhole(place, elements);
    };
    transposeSquares<T>(SquareShape{side}, at, put);
}

// In strips of rows, which fill whole cache lines of the destination (of tall matrices, the first strip is shorter to end where
// a line ends), and in bands of columns, 4 KiB wide, which keep to few pages. While one strip is transposed, the next comes from
// memory, which the processor would not foresee.
template <bool streamed, class T> [[gnu::noinline]] void transposeLarge(Matrix<const T> src, Matrix<T> dst, Shape shape) {
    constexpr std::ptrdiff_t size = sizeof(T), band = 4096 / size;
    const std::ptrdiff_t strip = shape.height <= 64 && !(streamed && shape.width > band) ? 64 : 32;
    const std::ptrdiff_t lead = shape.height <= 128 ? 0 : reinterpret_cast<std::uintptr_t>(dst.base) % 64 / 16 * 16 / size;
    const bool gapless = src.rowStride == shape.width * size && shape.width <= band;
    for (std::ptrdiff_t left = 0; left < shape.width; left += band) {
        const std::ptrdiff_t right = std::min<std::ptrdiff_t>(shape.width, left + band);
        for (std::ptrdiff_t top = 0, bottom = strip - lead; top < shape.height; top = bottom, bottom += strip) {
            bottom = std::min<std::ptrdiff_t>(shape.height, bottom);
            Prefetch next{reinterpret_cast<const char*>(src.at(bottom, left)), src.rowStride,
                          gapless ? std::numeric_limits<std::ptrdiff_t>::max() : (right - left) * size};
            for (std::ptrdiff_t column = left; column < right; column += side)
                for (std::ptrdiff_t row = top; row < bottom; row += side) {
                    for (std::ptrdiff_t asked = 0; asked < side * side * size; asked += Prefetch::line) next.next();
                    transposePieceAt<streamed>(row, column, src, dst, shape);
                }
        }
    }
}

// Calls `transpose` for each matrix. A loop over small ones shows unless it takes several at a time.
template <int atOnce = 1, class Source, class Target, class Transpose>
void transposeEach(const Source& source, const Target& target, std::ptrdiff_t count, Transpose transpose) {
    const Source src = source;  // copies stay in registers: a store might change what a reference refers to
    const Target dst = target;
    std::ptrdiff_t k = 0;
    if constexpr (atOnce > 1)
        for (; k + atOnce <= count; k += atOnce)
            for (int i = 0; i < atOnce; ++i) transpose(src.member(k + i), dst.member(k + i));
    for (; k < count; ++k) transpose(src.member(k), dst.member(k));
}

// The kernels of all shapes from 2 x 2 to `longest` x `longest` without gaps.
template <class Source> constexpr int longest = isStandard<Source> ? 9 : 6;
template <class Source, class Target, int rows, int columns>
void transposeGapless(const Source& src, const Target& dst, std::ptrdiff_t count) {
    using T = typename Target::Element;
    using Whole = InRegisters<T, rows * columns>;
    constexpr int atOnce = Whole::registers <= 4 ? 2 : 1;
    transposeEach<atOnce>(
        src, dst, count, [](const auto& from, const auto& to) __attribute__((always_inline)) {
            constexpr bool inSquares = rows % fullLanes<T> == 0 && columns % fullLanes<T> == 0;  // nothing is moved twice
            if constexpr (Whole::registers <= 16 && !inSquares) {
                const Whole stored = Whole::load(from.base);
                transposed<rows, columns, Whole>([&](int r) __attribute__((always_inline)) { return stored.part[r]; }).store(to.base);
            } else {
                constexpr std::ptrdiff_t size = sizeof(T);
                transposeSquares<T>({columns, rows}, partsOf(Matrix<const T>{from.base, columns * size, size}),
                                    storingIn(Matrix<T>{to.base, rows * size, size}));
            }
        });
}
// Null where there is none.
template <class Source, class Target> auto gaplessKernel(std::ptrdiff_t srcStride, std::ptrdiff_t dstStride, Shape shape) {
    constexpr int size = sizeof(typename Target::Element), n = longest<Source> - 1;
    static constexpr auto kernels = tableOf<n * n>([](auto i) { return &transposeGapless<Source, Target, 2 + i / n, 2 + i % n>; });
    const unsigned row = shape.height - 2, column = shape.width - 2;
    const bool exists = row < n && column < n && srcStride == shape.width * size && dstStride == shape.height * size;
    return exists ? kernels[row * n + column] : nullptr;
}

template <class Source, class Target>
[[gnu::noinline]] void transposeLargeMatrices(const Source& src, const Target& dst, Shape shape, int32_t count, Streamed streamed) {
    transposeEach(src, dst, count, [=](const auto& from, const auto& to) {
        const bool shortRows = to.rowStride % 16 && shape.height * sizeof(*to.base) < 512;  // which the caches put together faster
        if (streamed(shape) && !shortRows) transposeLarge<true>(from, to, shape);
        else transposeLarge<false>(from, to, shape);
    });
    _mm_sfence();  // the caller's later stores come after the streamed ones
}

template <class Source, class Target>
[[gnu::noinline]] void transposeOthers(const Source& src, const Target& dst, Shape shape, int32_t count, Streamed streamed) {
    using T = typename Target::Element;
    if (std::min(shape.width, shape.height) < side) return copyMatrices(src.transposed(), dst, shape.transposed(), count);
    if (shape.elements() * sizeof(T) <= 1024)  // up to here the processor keeps ahead by itself
        return transposeEach(src, dst, count,
                             [=](const auto& from, const auto& to) { transposeSquares<T>(shape, partsOf(from), storingIn(to)); });
    transposeLargeMatrices(src, dst, shape, count, streamed);
}

// The exports below use it for two strided operands, and for two with a pointer per object.
template <class Source, class Target>
[[gnu::noinline, gnu::used]] void transposeMatrices(const Source& src, const Target& dst, Shape shape, int32_t count, Streamed streamed) {
    if (const auto kernel = gaplessKernel<Source, Target>(src.rowStride, dst.rowStride, shape)) return kernel(src, dst, count);
    transposeOthers(src, dst, shape, count, streamed);  // apart, which leaves the small ones without a stack frame
}
template void transposeMatrices(const PerObjectView<const float>&, const StandardView<float>&, Shape, int32_t, Streamed);
template void transposeMatrices(const PerObjectView<const double>&, const StandardView<double>&, Shape, int32_t, Streamed);

namespace {

int32_t cacheBytes() {
    int32_t bytes = 0;
    vmkGetMaxCacheSizeB(&bytes);
    return bytes;
}

// Large matrices of floats bypass the caches when the core library says that the array, or each of them, does not fit.
template <class Many> Streamed* streamedFloats(Shape shape, int32_t count) {
    const std::ptrdiff_t all = 8 * shape.elements() * count;  // bytes of source and destination, of which 128 KiB always fit
    const bool square3To6 = shape.width == shape.height && shape.width >= 3 && shape.width <= 6;
    if (std::is_same_v<Many, Count> && !square3To6 && all > 128 << 10 && exceeds(all, cacheBytes())) return always<true>;
    return [](Shape one) {
        if (std::min(one.width, one.height) <= 128) return false;
        const int32_t cache = cacheBytes();
        return cache > 0 && 8 * one.elements() > cache;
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
                if constexpr (std::is_same_v<T, double>) transposeMatrices(from, to, shape, count.objects);
                else transposeMatrices(from, to, shape, count.objects, streamedFloats<CountOf<X>>(shape, count.objects));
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
