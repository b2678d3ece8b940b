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

// Calls `slice(first, objects, scratch)` for all of `count` members, once for each run of them, on as many threads as make the call faster.
// Slices start at multiples of `group` members. `nanoseconds` is about what one thread would take for everything.
void spread(int32_t count, int32_t group, int64_t nanoseconds, Scratch scratch,
            void (*slice)(const void* context, int32_t first, int32_t objects, void* scratch), const void* context);

// Kernels add up in orders that depend on a member's place in its group of two or four: slices of whole groups give the same bits on any
// number of threads. Where members never depend on each other, each may have a thread.
constexpr int32_t wholeGroups = 4, independent = 1;

// What a slice returns: a status, or nothing.
template <class Slice, class Objects>
[[gnu::always_inline]] inline vmkmStatusCode statusOf(const Slice& slice, int32_t first, Objects objects, void* memory) {
    if constexpr (std::is_void_v<decltype(slice(first, objects, memory))>) return slice(first, objects, memory), vmkmOk;
    else return slice(first, objects, memory);
}

// The same for slices that may fail. The others are completed when one does; the result is the status of the failed one that comes first in
// the array.
template <class Slice>
vmkmStatusCode spread(int32_t count, int64_t nanoseconds, Scratch scratch, const Slice& slice, int32_t group = wholeGroups) {
    struct Context {
        const Slice& slice;
        std::atomic<int64_t> failure{INT64_MAX};  // the first object of the slice, then the status in the lower half
    } context{slice};
    const auto run = [](const void* c, int32_t first, int32_t objects, void* memory) {
        auto& [slice, failure] = *static_cast<Context*>(const_cast<void*>(c));
        const vmkmStatusCode status = statusOf(slice, first, objects, memory);
        const int64_t own = int64_t{first} << 32 | static_cast<uint32_t>(status);
        for (int64_t known = failure; status && own < known && !failure.compare_exchange_weak(known, own);) {}
    };
    spread(count, group, nanoseconds, scratch, run, &context);
    return context.failure == INT64_MAX ? vmkmOk : static_cast<vmkmStatusCode>(context.failure);
}

// Whether a call should ask for threads. The limits are about calls of microseconds: one that takes long is spread whatever its work.
constexpr bool isLarge(int64_t work, int32_t limit, int64_t nanoseconds) { return work > limit || nanoseconds > 100'000; }

// Calls `slice(first, objects, scratch)` for all objects: with the caller's scratch memory, or in slices if the call is large. Of a single
// object, `objects` is a constant.
template <class Many, class Slice>
[[gnu::always_inline]] inline vmkmStatusCode inSlices(Many many, int64_t work, int32_t limit, int64_t nanoseconds, Scratch scratch,
                                                      const Slice& slice, int32_t group = wholeGroups) {
    if constexpr (std::is_same_v<Many, Once>) return statusOf(slice, 0, std::integral_constant<int32_t, 1>{}, scratch.callers);
    // One function with everything in it, for both ways: what GCC leaves as a call in a loop costs several times a short sum.
    const auto shared = [slice](int32_t first, int32_t objects, void* memory) __attribute__((noinline, flatten)) {
        return statusOf(slice, first, objects, memory);
    };
    if (isLarge(work, limit, nanoseconds)) return spread(many.objects, nanoseconds, scratch, shared, group);
    return shared(0, many.objects, scratch.callers);
}

}  // namespace vmkm
