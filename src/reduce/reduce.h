#pragma once
#include <array>
#include <cstddef>
#include <type_traits>

#include "arithmetic/constants.h"
#include "arithmetic/numbers.h"
#include "arithmetic/sums.h"
#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "reduce/groups.h"

// One number for each member of an array: what all reductions have in common.
namespace vmkm {

// The road of every call: checks, then kernel<elements>(first, objects) for all members, in slices if the work exceeds its
// limit. `objects` is a Count, or Once.
template <class Many, class T, class Kernel, class... Operands>
vmkmStatusCode reduceMembers(Shape shape, Many count, int64_t work, Limit limit, const Kernel& kernel, Dense<T> dst,
                             const Operands&... sources) {
    using enum Check;
    if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, count}, sources..., dst)) return failure;

    const auto run = [&]<Elements elements>() {  // these decide the order of additions
        if constexpr (std::is_same_v<Many, Once>) kernel.template operator()<elements>(0, count);
        else {
            // One function with everything in it, once: what GCC leaves as a call in a loop costs several times the sums.
            const auto slice = [&](int32_t first, int32_t objects) __attribute__((noinline, flatten)) {
                kernel.template operator()<elements>(first, Count{objects});
            };
            if (work <= limit.when(elements == Elements::adjacent)) slice(0, count.objects);
            else spread(count.objects, work / (64 / int64_t{sizeof(T)}), slice);  // some 64 bytes take a nanosecond
        }
    };
    withElements<T>(run, sources...);
    return vmkmOk;
}

template <class T, class Value> void storeAll(T* first, const Value& values) {
    std::memcpy(static_cast<void*>(first), &values, sizeof values);
}

// What becomes of a sum, or of several members' sums side by side.
struct Plain {
    template <class Value> static Value of(Value sum) { return sum; }
};
struct Root {
    template <class Value> static Value of(Value sum) { return squareRoot(sum); }
};

// Writes each member's result: `sumsOfGroup(k)` are the sums of the group of members from k on, `sumOfOne(k)` is that of member k.
template <class Finish, class T, class Group, class One>
[[gnu::always_inline]] inline void reduceInGroups(T* dst, std::ptrdiff_t count, const Group& sumsOfGroup, const One& sumOfOne) {
    constexpr int lanes = fullLanes<T>;
    std::ptrdiff_t k = 0;
    if constexpr (std::is_same_v<Finish, Plain>) {  // so little work that the loop itself takes time
#pragma GCC unroll 2
        for (; k + lanes <= count; k += lanes) storeAll(dst + k, Finish::of(sumsOfGroup(k)));
    }
    for (; k + lanes <= count; k += lanes) storeAll(dst + k, Finish::of(sumsOfGroup(k)));
    for (; k < count; ++k) store(dst + k, Finish::of(sumOfOne(k)));
}

// The same with sums that are formed one at a time: only the roots are taken together.
template <class Finish, class T, class Sum>
[[gnu::always_inline]] inline void reduceOneByOne(T* dst, std::ptrdiff_t count, const Sum& sum) {
    std::ptrdiff_t k = 0;
    if constexpr (std::is_same_v<Finish, Root>) {
        constexpr int lanes = fullLanes<T>;
        for (; k + lanes <= count; k += lanes) {
            if constexpr (lanes == 4) storeAll(dst + k, Root::of(Vector<T, lanes>{sum(k), sum(k + 1), sum(k + 2), sum(k + 3)}));
            else storeAll(dst + k, Root::of(Vector<T, lanes>{sum(k), sum(k + 1)}));
        }
    }
    for (; k < count; ++k) store(dst + k, Finish::of(sum(k)));
}

}  // namespace vmkm
