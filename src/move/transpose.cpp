#include "frame/checks.h"
#include "frame/entry.h"
#include "move/any_order.h"
#include "move/transposing.h"
#include "vmkcore.h"

namespace vmkm::move {

// Small matrices without gaps. The results have so many columns and rows.
template <int width, int height, class Source, class Target>
[[gnu::noinline]] void copySmallColumns(const Source& source, const Target& target, std::ptrdiff_t count) {
    using T = typename Target::Element;
    const Source src = knownArray(source);  // copies stay in registers: a store might change what a reference refers to
    const Target dst = knownArray(target);
    repeat<width * height <= 9 ? 2 : 1>(count, [&](std::ptrdiff_t k) {
        const auto at = [from = src.member(k).base]<int lanes>(std::ptrdiff_t e) { return loadRegister<RealOf<T, lanes>>(from + e); };
        transposeWhole<width, height>(at, dst.member(k).base);
    });
}

// As squareAt, for matrices that come from memory: what the next strip will read is asked for in time.
template <class T> Square<T> squareAheadAt(const Matrix<const T>& matrix, std::ptrdiff_t i, std::ptrdiff_t j) {
    constexpr std::ptrdiff_t line = 64 / sizeof(T);
    if (j % line == 0)
        for (int r = 0; r < fullLanes<T>; ++r) _mm_prefetch(matrix.at(i + r + strip<T>, 0) + j, _MM_HINT_T0);
    return squareAt(matrix, i, j);
}
// As storeSquare, past the caches.
template <class T> void streamSquare(const Square<T>& square, const Matrix<T>& matrix, std::ptrdiff_t i, std::ptrdiff_t j) {
    for (int r = 0; r < fullLanes<T>; ++r) streamRegister(matrix.at(i + r, 0) + j, square.row[r]);
}

// In bands of columns that stay on few pages of memory.
template <class T> void transposePastCaches(const Matrix<const T>& from, const Matrix<T>& to, Shape shape) {
    constexpr int32_t band = 4096 / sizeof(T);
    const std::ptrdiff_t untilLine = strip<T> - reinterpret_cast<std::uintptr_t>(to.base) % 64 / sizeof(T);
    for (int32_t left = 0, width; left < shape.width; left += width) {
        width = shape.width - left < 2 * band ? shape.width - left : band;
        const auto at = [=](std::ptrdiff_t i, std::ptrdiff_t j) { return squareAheadAt(from, i, left + j); };
        const auto put = [=](std::ptrdiff_t i, std::ptrdiff_t j, const Square<T>& square) { streamSquare(square, to, left + i, j); };
        transposeSquares<T>({width, shape.height}, at, put, untilLine);
    }
}

template <class Source, class Target>
[[gnu::noinline]] void copyLargeColumns(const Source& source, const Target& target, Shape shape, std::ptrdiff_t count, bool pastCaches) {
    using T = typename Target::Element;
    const Source src = source;  // copies stay in registers: a store might change what a reference refers to
    const Target dst = target;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const Matrix<const T> from = src.member(k).transposed();
        const Matrix<T> to = dst.member(k);
        const auto at = [=](std::ptrdiff_t i, std::ptrdiff_t j) { return squareAt(from, i, j); };
        const auto put = [=](std::ptrdiff_t i, std::ptrdiff_t j, const Square<T>& square) { storeSquare(square, to, i, j); };
        if (pastCaches) transposePastCaches<T>(from, to, shape.transposed());
        else transposeSquares<T>(shape.transposed(), at, put);
    }
    if (pastCaches) _mm_sfence();  // the caller's later stores come after the streamed ones
}

template <class Source, class Target>
[[gnu::noinline]] void copyColumnsToRows(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count, bool pastCaches) {
    constexpr int largest = isStandard<Source> ? 9 : 6;  // columns and rows that have a loop of their own
    const auto ofWidth = [&](auto width) {
        return withConstant<2, largest>(shape.height, [&](auto height) { copySmallColumns<width, height>(src, dst, count); });
    };
    const bool areGapless = isOneRow(src.transposed(), shape.transposed()) && isOneRow(dst, shape);
    if (areGapless && withConstant<2, largest>(shape.width, ofWidth)) return;
    // Squares need as many columns and rows as they have, and pay where copyInOrder has no loop for such short rows. Those of floats also
    // pay if there are many rows.
    constexpr bool floats = std::is_same_v<typename Target::Element, float>;
    const bool hasShortRows = shape.width <= 6 && (!floats || shape.height <= 6);
    if (shape.height < 4) copyInOrder(src.transposed(), dst.transposed(), shape.transposed(), count);  // which then has short rows
    else if (hasShortRows || shape.width < 4) copyInOrder(src, dst, shape, count);
    else copyLargeColumns(src, dst, shape, count, pastCaches);
}
// For any_order.h.
template void copyColumnsToRows(const StandardView<const float>&, const StandardView<float>&, Shape, std::ptrdiff_t, bool);
template void copyColumnsToRows(const StandardView<const float>&, const PerObjectView<float>&, Shape, std::ptrdiff_t, bool);
template void copyColumnsToRows(const PerObjectView<const float>&, const StandardView<float>&, Shape, std::ptrdiff_t, bool);
template void copyColumnsToRows(const PerObjectView<const float>&, const PerObjectView<float>&, Shape, std::ptrdiff_t, bool);
template void copyColumnsToRows(const StandardView<const double>&, const StandardView<double>&, Shape, std::ptrdiff_t, bool);
template void copyColumnsToRows(const StandardView<const double>&, const PerObjectView<double>&, Shape, std::ptrdiff_t, bool);
template void copyColumnsToRows(const PerObjectView<const double>&, const StandardView<double>&, Shape, std::ptrdiff_t, bool);
template void copyColumnsToRows(const PerObjectView<const double>&, const PerObjectView<double>&, Shape, std::ptrdiff_t, bool);

namespace {

int32_t cacheBytes() {
    int32_t bytes = 0;
    vmkGetMaxCacheSizeB(&bytes);
    return bytes;
}

// For floats, the core library tells how large the caches are. When it is asked is a promise, for programs may bring a core library of
// their own:
// - once for an array of more than 128 KiB with its results, unless these are squares of order 3 to 6;
// - then, unless the array was too large, and for a single matrix: for each matrix with more than 128 columns and 128 rows.
// Either may take three quarters of the cache.
template <class Many, class Source, class Target> void copyFloats(const Source& src, const Target& dst, Shape shape, int32_t count) {
    const std::ptrdiff_t one = 8 * shape.elements(), all = one * count;  // bytes of source and destination
    const auto exceedCache = [](std::ptrdiff_t bytes) {
        const int32_t cache = cacheBytes();
        return cache > 0 && bytes > cache - cache / 4;
    };
    const bool square3To6 = shape.width == shape.height && shape.width >= 3 && shape.width <= 6;
    const bool pastCaches = std::is_same_v<Many, Count> && !square3To6 && all > 128 << 10 && exceedCache(all);
    if (pastCaches || std::min(shape.width, shape.height) <= 128) return copyInAnyOrder(src, dst, shape, count, pastCaches);
    for (std::ptrdiff_t k = 0; k < count; ++k) copyInAnyOrder(src.from(k), dst.from(k), shape, 1, exceedCache(one));
}

template <class X> struct Transpose {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Shape shape, typename X::template Operand<D, T> dst,
                                         CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const Shape result = shape.transposed();
        const auto from = src.view(shape);
        const auto to = dst.view(result);
        if constexpr (std::is_same_v<T, float> && !std::is_same_v<D, PerElement>)
            if (areAdjacent<T>(from, to)) {
                copyFloats<CountOf<X>>(from.transposed(), to, result, count.members);
                return vmkmOk;
            }
        copyInAnyOrder(from.transposed(), to, result, count.members);
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmTranspose_m, Transpose<m>)
VMKM_EXPORT_ARRAYS(vmkmTranspose_ma, Transpose<ma>)

}  // namespace vmkm::move
