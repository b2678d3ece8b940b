#pragma once
#include <cstdint>
#include <type_traits>

#include "frame/operands.h"

namespace vmkm {

// The most work that a call does on its own thread, without asking for others. How work is counted is up to the family.
struct Limit {
    int32_t adjacent, apart = adjacent;  // by the elements of the rows

    constexpr int32_t when(bool isAdjacent) const { return isAdjacent ? adjacent : apart; }
};
struct WorkLimits {
    Limit standard32f, standard64f, perObject32f, perObject64f, perElement32f, perElement64f = perElement32f;

    template <class T, class Description> constexpr Limit of() const {
        constexpr bool single = std::is_same_v<T, float>;
        if (std::is_same_v<Description, PerElement>) return single ? perElement32f : perElement64f;
        if (std::is_same_v<Description, PerObject>) return single ? perObject32f : perObject64f;
        return single ? standard32f : standard64f;
    }
};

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
