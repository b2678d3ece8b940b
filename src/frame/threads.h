#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "frame/operands.h"
#include "vmkm.h"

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

// Memory to work in: the caller's, or as many bytes for each thread when there are several.
struct Scratch {
    void* callers = nullptr;
    std::size_t bytes = 0;
};

// Spreads `count` objects over as many threads as make the call faster: `slice(first, objects)` is called once for each
// run of objects, and all together cover them once. Slices start at multiples of four objects, so that kernels may treat
// objects in groups of two or four and give the same bits on any number of threads.
// `nanoseconds` is what one thread would roughly take for everything.
void spread(int32_t count, int64_t nanoseconds, Scratch scratch,
            void (*slice)(const void* context, int32_t first, int32_t objects, void* scratch), const void* context);

template <class Slice> void spread(int32_t count, int64_t nanoseconds, const Slice& slice) {
    const auto run = [](const void* context, int32_t first, int32_t objects, void*) {
        (*static_cast<const Slice*>(context))(first, objects);
    };
    spread(count, nanoseconds, {}, run, &slice);
}

// The same for work that needs scratch memory and may fail: `slice(first, objects, scratch)` returns a status. The other slices
// are completed when one fails; the result is the status of the failed one that comes first in the array.
template <class Slice> vmkmStatusCode spread(int32_t count, int64_t nanoseconds, Scratch scratch, const Slice& slice) {
    struct Context {
        const Slice& slice;
        std::atomic<int64_t> failure{INT64_MAX};  // the first object of the slice, then the status in the lower half
    } context{slice};
    const auto run = [](const void* c, int32_t first, int32_t objects, void* memory) {
        auto& [slice, failure] = *static_cast<Context*>(const_cast<void*>(c));
        const vmkmStatusCode status = slice(first, objects, memory);
        const int64_t own = int64_t{first} << 32 | static_cast<uint32_t>(status);
        for (int64_t known = failure; status && own < known && !failure.compare_exchange_weak(known, own);) {}
    };
    spread(count, nanoseconds, scratch, run, &context);
    return context.failure == INT64_MAX ? vmkmOk : static_cast<vmkmStatusCode>(context.failure);
}

// Calls `slice(first, objects, scratch)` for all objects: with the caller's scratch memory, or in slices if the work exceeds the limit.
template <class Many, class Slice>
vmkmStatusCode inSlices(Many many, int64_t work, int32_t limit, int64_t nanoseconds, Scratch scratch, const Slice& slice) {
    if constexpr (std::is_same_v<Many, Once>) return slice(0, 1, scratch.callers);
    const auto shared = [&](int32_t first, int32_t objects, void* memory) __attribute__((noinline, flatten)) {  // by both ways
        return slice(first, objects, memory);
    };
    if (work > limit) return spread(many.objects, nanoseconds, scratch, shared);
    return shared(0, many.objects, scratch.callers);
}

}  // namespace vmkm
