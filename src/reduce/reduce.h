#pragma once
#include <array>
#include <cstddef>
#include <type_traits>

#include "arithmetic/constants.h"
#include "arithmetic/numbers.h"
#include "frame/road.h"
#include "reduce/groups.h"

// One number for each member of an array: what all reductions have in common.
namespace vmkm::reduce {

template <class T> Work workOn(int64_t elements, Limit limit) {
    return {elements, limit, elements / (64 / int64_t{sizeof(T)})};  // some 64 bytes take a nanosecond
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
    const auto ofGroup = [&](std::ptrdiff_t k) __attribute__((always_inline)) {
        if constexpr (fullLanes<T> == 4) return Vector<T, 4>{sum(k), sum(k + 1), sum(k + 2), sum(k + 3)};
        else return Vector<T, 2>{sum(k), sum(k + 1)};
    };
    if constexpr (std::is_same_v<Finish, Root>) reduceInGroups<Finish>(dst, count, ofGroup, sum);
    else
        for (std::ptrdiff_t k = 0; k < count; ++k) store(dst + k, Finish::of(sum(k)));
}

}  // namespace vmkm::reduce
