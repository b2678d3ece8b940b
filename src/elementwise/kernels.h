#pragma once
#include <bit>
#include <concepts>

#include "arithmetic/constants.h"
#include "arithmetic/whole_row.h"
#include "move/copying.h"

// The innermost loops of every element-wise function. An operation takes one element of each source, or one vector of
// each. Each result is stored before more is read: right in place, and easy on the registers.
namespace vmkm::elementwise {

using namespace move;  // for transposed operands

// N adjacent elements. A source is a pointer to them, a row held in registers, or a number that stands for every element.
template <int lanes, class T> [[gnu::always_inline]] inline auto head(const T* elements) { return loadWhole<Vector<T, lanes>>(elements); }
template <int lanes, class T, int N> [[gnu::always_inline]] inline Vector<T, lanes> head(const Row<T, N>& row) { return row.head; }
template <int lanes, std::floating_point T> T head(T number) { return number; }

template <class T> const T* after(std::ptrdiff_t elements, const T* source) { return source + elements; }
template <class T, int N> [[gnu::always_inline]] inline const auto& after(std::ptrdiff_t, const Row<T, N>& row) { return row.tail; }
template <std::floating_point T> T after(std::ptrdiff_t, T number) { return number; }

template <int N, class Op, class T, class... Sources> [[gnu::always_inline]] inline void combine(Op op, T* dst, const Sources&... source) {
    constexpr int lanes = Row<T, N>::lanes;
    storeWhole(dst, Vector<T, lanes>(op(head<lanes>(source)...)));
    if constexpr (N > lanes) combine<N - lanes>(op, dst + lanes, after(lanes, source)...);
}

// Register r of a row, which begins with element j.
template <class T> [[gnu::always_inline]] inline auto part(const T* row, int, std::ptrdiff_t j) { return head<fullLanes<T>>(row + j); }
template <std::floating_point T> T part(T number, int, std::ptrdiff_t) { return number; }
template <class T, int n> [[gnu::always_inline]] inline auto part(const WholeRow<T, n>& row, int r, std::ptrdiff_t) { return row.part[r]; }

// Rows of adjacent elements: fewer than a register has lanes, in so many registers, or in any number. The last register overlaps the one
// before. It is computed first: `dst` may be a source. `load` brings a row into registers, to stay there. Where `twoAtOnce`, a loop that
// takes the members in pairs is faster.
template <int length, int together = 1> struct ShortRow {  // or as many rows that follow each other
    static constexpr int members = together, elements = length;
    template <bool lists> static constexpr bool twoAtOnce = true;
    explicit ShortRow(std::ptrdiff_t) {}

    template <class T> [[gnu::always_inline]] auto load(const T* row) const {
        return Row<T, length * together>::gather([=](int place) { return vmkm::load(row + place % length); });
    }
    template <class T> [[gnu::always_inline]] auto repeat(const T* numbers) const {  // one for each of them
        constexpr int words = sizeof(T) / 4;  // integers are shuffled into another register, without a copy
        const auto all = loadWhole<Vector<int32_t, 4>>(numbers);
        const auto at = [=](int w) __attribute__((always_inline))->int32_t { return all[w / words / length * words + w % words]; };
        return std::bit_cast<Row<T, length * together>>(Row<int32_t, length * 4>::gather(at));
    }
    template <class Op, class T, class... Sources> [[gnu::always_inline]] void operator()(Op op, T* dst, const Sources&... source) const {
        combine<length * together>(op, dst, source...);
    }
};
template <int registers> struct RowOf {
    static constexpr int members = 1;
    template <bool lists> static constexpr bool twoAtOnce = registers == 2 ? lists : registers <= 3 || registers == 9;
    std::ptrdiff_t last;  // where the last register begins

    template <class T> [[gnu::always_inline]] auto load(const T* row) const {
        WholeRow<T, registers * fullLanes<T>> result;
        forEachConstant<registers>([&](auto r) { result.part[r] = part(row, r, r < registers - 1 ? r * fullLanes<T> : last); });
        return result;
    }
    template <class Op, class T, class... Sources> [[gnu::always_inline]] void operator()(Op op, T* dst, const Sources&... source) const {
        const auto end = op(part(source, registers - 1, last)...);
        forEachConstant<registers - 1>([&](auto r) __attribute__((always_inline)) {
            storeWhole(dst + r * fullLanes<T>, op(part(source, r, r * fullLanes<T>)...));
        });
        storeWhole(dst + last, end);
    }
};
template <int atOnce> struct AnyRow {  // registers, in a long one
    static constexpr int members = 1;
    template <bool lists> static constexpr bool twoAtOnce = false;
    std::ptrdiff_t last;

    template <class T> const T* load(const T* row) const { return row; }
    template <class Op, class T, class... Sources> [[gnu::always_inline]] void operator()(Op op, T* dst, const Sources&... source) const {
        constexpr int lanes = fullLanes<T>;
        const auto end = op(part(source, 0, last)...);
        std::ptrdiff_t j = 0;
        for (; j + (atOnce - 1) * lanes <= last; j += atOnce * lanes)
            for (int r = 0; r < atOnce; ++r) storeWhole(dst + j + r * lanes, op(part(source, 0, j + r * lanes)...));
        for (; j < last; j += lanes) storeWhole(dst + j, op(part(source, 0, j)...));
        storeWhole(dst + last, end);
    }
};
template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineRun(Op op, std::ptrdiff_t elements, T* dst, Sources... source) {
    if (elements >= fullLanes<T>) AnyRow<8>{elements - fullLanes<T>}(op, dst, source...);
    else withConstant<1, fullLanes<T> - 1>(elements, [&](auto n) { ShortRow<n>(0)(op, dst, source...); });
}

// Elements that lie apart: source and destination give the address of one after the other.
template <int known = 0, class Op, class Target, class... Sources>
[[gnu::always_inline]] inline void combineApart(Op op, std::ptrdiff_t elements, Target dst, Sources... source) {
    const auto next = [&](auto...) __attribute__((always_inline)) { store(dst.next(), op(load(source.next())...)); };
    if constexpr (known > 0) return forEachConstant<known>(next);
    const auto end = dst.after(elements);  // GCC would keep a counter in memory, which takes up to 2.5 times as long
    do next();
    while (dst.at != end);
}
template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineManyApart(Op op, std::ptrdiff_t elements, Steps<T> dst, Sources... source) {
#pragma GCC unroll 4
    for (; elements > 0; --elements) store(dst.next(), op(load(source.next())...));
}

// Elements at equal distances; those at distance 0 are one number for all.
template <class Source> constexpr bool isKnown = !requires(Source source) { source.stride; };

template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineSteps(Op op, std::ptrdiff_t elements, Steps<T> dst, Sources... source) {
    constexpr std::ptrdiff_t size = sizeof(T);
    if (dst.stride != size || !((source.stride == size || source.stride == 0) && ...))
        return elements < 32 ? combineApart(op, elements, dst, source...) : combineManyApart(op, elements, dst, source...);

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
