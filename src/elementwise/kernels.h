#pragma once
#include <concepts>
#include <cstring>

#include "arithmetic/row.h"
#include "move/copying.h"

// The innermost loops of every element-wise function. An operation takes one element of each source, or one vector of
// each. Each result is stored before more is read: right in place, and easy on the registers.
namespace vmkm {

// Adjacent elements. A source is a pointer to them, a row held in registers, or a number that stands for every element.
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

// Elements that lie apart. A source gives the address of one after the other, or is a number that stands for every element.
template <class Source> [[gnu::always_inline]] inline auto next(Source& source) {
    if constexpr (std::floating_point<Source>) return source;
    else return load(source.next());
}

template <int known = 0, class Op, class Target, class... Sources>
[[gnu::always_inline]] inline void combineApart(Op op, std::ptrdiff_t elements, Target dst, Sources... source) {
    const auto one = [&] {
        const auto result = op(next(source)...);
        store(dst.next(), result);
    };
    if constexpr (known > 0) {
        for (int j = 0; j < known; ++j) one();
    } else {
#pragma GCC unroll 4
        for (; elements > 0; --elements) one();
    }
}

// Elements at equal distances, be they adjacent or not.
template <class T> bool isAdjacent(const Steps<T>& steps) { return steps.stride == sizeof(T); }
template <std::floating_point T> bool isAdjacent(T) { return true; }
template <class T> T* start(const Steps<T>& steps) { return steps.at; }
template <std::floating_point T> T start(T number) { return number; }

template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineLine(Op op, std::ptrdiff_t elements, Steps<T> dst, Sources... source) {
    if (isAdjacent(dst) && (isAdjacent(source) && ...)) combine(op, elements, dst.at, start(source)...);
    else combineApart(op, elements, dst, source...);
}

}  // namespace vmkm
