#pragma once
#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"

// The road of every call, behind its checks: how the elements lie, slices on threads, kernel.
namespace vmkm {

struct Work {
    int64_t amount;               // as the family counts it, against its limit
    Limit limit;                  // up to which a call stays on its own thread
    int64_t nanoseconds;          // about how long it takes there
    int32_t group = wholeGroups;  // of members that a kernel takes together: see threads.h
};

// Calls kernel.operator()<elements>(objects, memory, views...) for all members, in slices if the work exceeds its limit. The views begin
// with the first member of the slice; a single object is the same for all. Returns the status of the first member that fails.
template <class T, class Many, class Kernel, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode forMembers(Many many, const Work& work, Scratch scratch, const Kernel& kernel,
                                                        const Views&... views) {
    const auto run = [&]<Elements elements>() {
        const auto slice = [kernel, views...](int32_t first, auto objects, void* memory) {
            return kernel.template operator()<elements>(objects, memory, views.from(first)...);
        };
        return inSlices(many, work.amount, work.limit.when(elements == Elements::adjacent), work.nanoseconds, scratch, slice, work.group);
    };
    return withElements<T>(run, views...);
}

}  // namespace vmkm
