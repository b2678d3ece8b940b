#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>

#include "vmkm.h"

namespace vmkm {

// Memory to work in. A function hands on what its caller gave it; its kernel gets this, or as many bytes for each thread.
struct Scratch {
    void* base = nullptr;
    std::size_t bytes = 0;

    // As the first so many elements of a type. The sanitized tests stop where there is no room for them.
    template <class T> T* elements(std::ptrdiff_t count) const {
        if (count * sizeof(T) > bytes) __builtin_unreachable();
        return static_cast<T*>(base);
    }
    // The same from the first address on that suits the type: callers' memory may begin anywhere.
    template <class T> T* alignedElements() const {
        void* place = base;
        std::size_t room = bytes;
        return static_cast<T*>(std::align(alignof(T), sizeof(T), place, room));
    }
};
constexpr Scratch noScratch;

// How many bytes of its thread's stack a call may take, or for each row of a matrix if that is more: vmkm.h promises it.
constexpr std::size_t mostOfStack = 150'000, mostOfStackPerRow = 24;

// Where slices may begin. In `reduce` and `product`, some promised additions depend on a member's place in its group of two or four: slices
// of whole groups give the same bits on any number of threads. Members of other families are independent: fours or eights stay together
// only where that is faster.
enum class SlicesBegin { anywhere, atWholeGroups, betweenFours, betweenEights };

// For members that a kernel computes side by side, if it does: a group with empty lanes takes as long as a full one.
template <class T> constexpr SlicesBegin betweenGroups(bool areSideBySide) {
    if (!areSideBySide) return SlicesBegin::anywhere;
    return sizeof(T) == 4 ? SlicesBegin::betweenEights : SlicesBegin::betweenFours;
}

// Calls `slice(first, members, scratch)` for all of `count` members, once for each run of them, on as many threads as make the call faster.
// `nanoseconds` is about what one thread would take for everything. All slices are completed when one fails; the result is the status of
// the failed one that comes first in the array.
using Slice = vmkmStatusCode(const void* context, int32_t first, int32_t members, Scratch scratch);
vmkmStatusCode spread(int32_t count, SlicesBegin begin, int64_t nanoseconds, Scratch scratch, Slice* slice, const void* context);

template <class Of> vmkmStatusCode spread(int32_t count, SlicesBegin begin, int64_t nanoseconds, Scratch scratch, const Of& slice) {
    const auto call = [](const void* context, int32_t first, int32_t members, Scratch own) {
        return (*static_cast<const Of*>(context))(first, members, own);
    };
    return spread(count, begin, nanoseconds, scratch, call, &slice);
}

}  // namespace vmkm
