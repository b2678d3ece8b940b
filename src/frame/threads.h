#pragma once
#include <cstddef>
#include <cstdint>

#include "vmkm.h"

namespace vmkm {

// Memory to work in: the caller's, or as many bytes for each thread when there are several.
struct Scratch {
    void* callers = nullptr;
    std::size_t bytes = 0;
};
constexpr Scratch noScratch;

// The members that a slice has to keep together. In `reduce` and `product`, some promised additions depend on a member's place in its
// group of two or four: slices of whole groups give the same bits on any number of threads. Members of other families are independent.
constexpr int32_t wholeGroups = 4, independent = 1;

// Calls `slice(first, members, scratch)` for all of `count` members, once for each run of them, on as many threads as make the call faster.
// Slices start at multiples of `group` members. `nanoseconds` is about what one thread would take for everything. All slices are completed
// when one fails; the result is the status of the failed one that comes first in the array.
using Slice = vmkmStatusCode(const void* context, int32_t first, int32_t members, void* scratch);
vmkmStatusCode spread(int32_t count, int32_t group, int64_t nanoseconds, Scratch scratch, Slice* slice, const void* context);

template <class Of> vmkmStatusCode spread(int32_t count, int32_t group, int64_t nanoseconds, Scratch scratch, const Of& slice) {
    const auto call = [](const void* context, int32_t first, int32_t members, void* memory) {
        return (*static_cast<const Of*>(context))(first, members, memory);
    };
    return spread(count, group, nanoseconds, scratch, call, &slice);
}

}  // namespace vmkm
