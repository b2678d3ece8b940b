#pragma once
#include "move/copying.h"

// Transposes strided matrices whose rows hold adjacent elements, in square pieces that fit the registers.
// Source and destination do not overlap.
namespace vmkm::move {

// Whether `work` bytes are too many for a cache that also holds other things; a size of 0 is not known.
inline bool exceeds(double work, int32_t cacheBytes) { return cacheBytes > 0 && work > cacheBytes - cacheBytes / 4; }

// Asked for each large matrix: whether its transpose bypasses the caches.
using Streamed = bool(Shape);
template <bool answer> bool always(Shape) { return answer; }

// `shape` is that of the source. Compiled in transpose.cpp.
template <class Source, class Target>
void transposeMatrices(const Source& src, const Target& dst, Shape shape, int32_t count, Streamed streamed);

template <class Source, class Target> void transposeMatrices(const Source& src, const Target& dst, Shape shape, int32_t count) {
    constexpr int32_t usualCache = 32 << 20;
    const double work = 2.0 * sizeof(typename Target::Element) * shape.width * shape.height * count;
    transposeMatrices(src, dst, shape, count, exceeds(work, usualCache) ? always<true> : always<false>);
}

}  // namespace vmkm::move
