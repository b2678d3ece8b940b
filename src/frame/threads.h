#pragma once
#include <cstdint>
#include <type_traits>

namespace vmkm {

// Spreads `count` objects over as many threads as make the call faster: `slice(first, objects)` is called once for each
// run of objects, and all together cover them once. Slices start at multiples of four objects, so that kernels may treat
// objects in groups of two or four and give the same bits on any number of threads.
// `nanoseconds` is what one thread would roughly take for everything.
void spread(int32_t count, int64_t nanoseconds, void (*slice)(const void* context, int32_t first, int32_t objects), const void* context);

template <class Slice> void spread(int32_t count, int64_t nanoseconds, const Slice& slice) {
    spread(
        count, nanoseconds,
        [](const void* context, int32_t first, int32_t objects) { (*static_cast<const Slice*>(context))(first, objects); }, &slice);
}

}  // namespace vmkm
