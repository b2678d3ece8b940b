#pragma once
#include "arithmetic/whole_row.h"
#include "move/copying.h"

// Transposes strided matrices whose rows hold adjacent elements, in square pieces that fit the registers.
// Source and destination do not overlap.
namespace vmkm::move {

// Whether `work` bytes are too many for a cache, by default a usual one, that also holds other things; a size of 0 is not known.
inline bool exceeds(std::ptrdiff_t work, int32_t cacheBytes = 32 << 20) { return cacheBytes > 0 && work > cacheBytes - cacheBytes / 4; }

// Asked for each large matrix: whether its transpose bypasses the caches.
using Streamed = bool(Shape);
template <bool answer> bool always(Shape) { return answer; }

// `shape` is that of the source. Compiled in transpose.cpp.
template <class Source, class Target>
void transposeMatrices(const Source& src, const Target& dst, Shape shape, int32_t count, Streamed streamed);
template <class Source, class Target> void transposeMatrices(const Source& src, const Target& dst, Shape shape, int32_t count) {
    const bool large = exceeds(2 * sizeof(typename Target::Element) * shape.elements() * count);
    transposeMatrices(src, dst, shape, count, large ? always<true> : always<false>);
}

// Which element of one or more matrices comes to this place when each is transposed, to so many columns and rows.
template <int width, int height> constexpr int transposedFrom(int place) {
    constexpr int elements = width * height;
    return place / elements * elements + place % width * height + place % elements / width;
}

// All in registers: `stored(r)` is register r of the matrices as they are. What a compiler makes of single elements moved between
// registers is far slower.
template <int width, int height, class Whole, class Stored> [[gnu::always_inline]] inline Whole transposed(const Stored& stored) {
    constexpr int lanes = Whole::lanes;
    Whole result;
    forEachConstant<Whole::registers>([&](auto r) __attribute__((always_inline)) {
        const auto pick = [&]<int place>(Constant<place>) __attribute__((always_inline)) {  // two elements, twice each if there is room
            constexpr int a = transposedFrom<width, height>(place), b = transposedFrom<width, height>(place + 1);
            constexpr int ra = std::min(a / lanes, Whole::registers - 1), rb = std::min(b / lanes, Whole::registers - 1);
            constexpr int la = a - Whole::first(ra), lb = b - Whole::first(rb);
            if constexpr (lanes == 2) return __builtin_shufflevector(stored(ra), stored(rb), la, 2 + lb);
            else return __builtin_shufflevector(stored(ra), stored(rb), la, la, 4 + lb, 4 + lb);
        };
        constexpr int first = Whole::first(r);
        if constexpr (lanes == 2) result.part[r] = pick(Constant<first>{});
        else if constexpr (width * height == 4) result.part[r] = __builtin_shufflevector(stored(r), stored(r), 0, 2, 1, 3);
        else result.part[r] = __builtin_shufflevector(pick(Constant<first>{}), pick(Constant<first + 2>{}), 0, 2, 4, 6);
    });
    return result;
}

}  // namespace vmkm::move
