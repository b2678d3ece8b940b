#pragma once
#include <concepts>
#include <cstring>

#include "arithmetic/row.h"
#include "move/copying.h"

// The innermost loops of every element-wise function. An operation takes one element of each source, or one vector of
// each. Each result is stored before more is read: right in place, and easy on the registers.
namespace vmkm::elementwise {

using namespace move;  // for transposed operands

// N adjacent elements. A source is a pointer to them, a row held in registers, or a number that stands for every element.
template <int lanes, class T> [[gnu::always_inline]] inline Vector<T, lanes> head(const T* elements) {
    Vector<T, lanes> vector;
    std::memcpy(&vector, static_cast<const void*>(elements), sizeof vector);
    return vector;
}
template <int lanes, class T, int N> [[gnu::always_inline]] inline Vector<T, lanes> head(const Row<T, N>& row) { return row.head; }
template <int lanes, std::floating_point T> T head(T number) { return number; }

template <class T> const T* after(std::ptrdiff_t elements, const T* source) { return source + elements; }
template <class T, int N> [[gnu::always_inline]] inline const auto& after(std::ptrdiff_t, const Row<T, N>& row) { return row.tail; }
template <std::floating_point T> T after(std::ptrdiff_t, T number) { return number; }

template <int N, class Op, class T, class... Sources> [[gnu::always_inline]] inline void combine(Op op, T* dst, const Sources&... source) {
    constexpr int lanes = Row<T, N>::lanes;
    const Vector<T, lanes> result = op(head<lanes>(source)...);
    std::memcpy(static_cast<void*>(dst), &result, sizeof result);
    if constexpr (N > lanes) combine<N - lanes>(op, dst + lanes, after(lanes, source)...);
}
template <class T, int N, class Op, class... Sources>
[[gnu::always_inline]] inline Row<T, N> combined(Op op, const Sources&... source) {  // in registers
    constexpr int lanes = Row<T, N>::lanes;
    if constexpr (N > lanes) return {op(head<lanes>(source)...), combined<T, N - lanes>(op, after(lanes, source)...)};
    else return {op(head<lanes>(source)...), {}};
}

// Any number of adjacent elements.
template <class Op, class T, class... Sources>
[[gnu::always_inline]] inline void combine(Op op, std::ptrdiff_t elements, T* dst, Sources... source) {
    const auto inStepsOf = [&]<int N>() {
        for (; elements >= N; elements -= N) {
            combine<N>(op, dst, source...);
            dst += N;
            ((source = after(N, source)), ...);
        }
    };
    inStepsOf.template operator()<8 * fullLanes<T>>();
    inStepsOf.template operator()<fullLanes<T>>();
    inStepsOf.template operator()<1>();
}
template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineRun(Op op, std::ptrdiff_t elements, T* dst, Sources... source) {
    combine(op, elements, dst, source...);
}

// Elements that lie apart: source and destination give the address of one after the other.
template <int known = 0, class Op, class Target, class... Sources>
[[gnu::always_inline]] inline void combineApart(Op op, std::ptrdiff_t elements, Target dst, Sources... source) {
    if constexpr (known > 0) elements = known;
    for (; elements > 0; --elements) {
        const auto result = op(load(source.next())...);
        store(dst.next(), result);
    }
}

// Elements at equal distances; those at distance 0 are one number for all.
template <class Source> constexpr bool isKnown = !requires(Source source) { source.stride; };

template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineLine(Op op, std::ptrdiff_t elements, Steps<T> dst, Sources... source) {
    constexpr std::ptrdiff_t size = sizeof(T);
    if (dst.stride != size || !((source.stride == size || source.stride == 0) && ...)) return combineApart(op, elements, dst, source...);

    // Finds out of one source after the other whether it is a run or a number, and puts it behind the rest.
    const auto asRun = [&](const auto& self, auto first, auto... rest) __attribute__((always_inline)) {
        constexpr int place = (0 + ... + isKnown<decltype(rest)>);
        constexpr bool isFactor = sizeof...(Sources) > 2 && place % 2 == 1;  // which stand behind what they multiply
        if constexpr (!isKnown<decltype(first)>) {
            if constexpr (!isFactor)
                if (first.stride) return self(self, rest..., first.at);
            self(self, rest..., load(first.at));
        } else if constexpr ((std::is_pointer_v<decltype(first)> || ... || std::is_pointer_v<decltype(rest)>)) {
            combineRun(op, elements, dst.at, first, rest...);
        }
    };
    asRun(asRun, source...);
}

}  // namespace vmkm::elementwise
