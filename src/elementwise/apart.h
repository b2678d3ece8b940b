#pragma once
#include "elementwise/rows.h"

// Loops over elements that lie apart.
namespace vmkm::elementwise {

template <class T> T nextElement(Number<T> number) { return number.value; }
template <class Walk> [[gnu::always_inline]] inline auto nextElement(Walk& walk) { return load(walk.next()); }

// Row by row, one member after the other.
template <class Op, class Target, class... Sources>
void combineByRows(Op op, Shape shape, std::ptrdiff_t count, const Target& to, const Sources&... from) {
    const auto combineRow = [&](auto dst, auto... walk) __attribute__((always_inline)) {
        for (int32_t j = 0; j < shape.width; ++j) store(dst.next(), op(nextElement(walk)...));
    };
    [&](auto dst, auto... source) {  // copies stay in registers: a store might change what a reference refers to
        for (std::ptrdiff_t k = 0; k < count; ++k)
            for (std::ptrdiff_t i = 0; i < shape.height; ++i) combineRow(dst.row(k, i), source.row(k, i)...);
    }(to, from...);
}

// Element by element, each of all members: these may be adjacent.
template <class Op, class T, class... Walks>
[[gnu::noinline]] void combineElements(Op op, std::ptrdiff_t count, Steps<T> dst, Walks... walk) {
    const auto isAdjacent = [](const auto& elements) {
        if constexpr (requires { elements.stride; }) return elements.stride == sizeof(T);
        else return true;
    };
    const auto row = [](const auto& elements) {
        if constexpr (requires { elements.at; }) return elements.at;
        else return elements.value;
    };
    if (isAdjacent(dst) && (isAdjacent(walk) && ...)) return combineRun(op, count, dst.at, row(walk)...);
#pragma GCC unroll 4
    for (; count > 0; --count) store(dst.next(), op(nextElement(walk)...));
}
template <class Op, class Target, class... Sources>
void combineByElements(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    const std::ptrdiff_t block = std::max<std::ptrdiff_t>(4096 / dst.view.objStride, 8);  // members in the first cache
    for (std::ptrdiff_t k = 0; k < count; k += block)
        for (std::ptrdiff_t i = 0; i < shape.height; ++i)
            for (std::ptrdiff_t j = 0; j < shape.width; ++j)
                combineElements(op, std::min(block, count - k), dst.from(k).elements(i, j), source.from(k).elements(i, j)...);
}

// The longer way through the memory is the better one: along the rows, or through the members if these are many and the rows short, or if
// the members lie one within the other. Where each element has a pointer, that is read once for all members.
template <class Op, class Target, class... Sources>
void combineApart(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    using T = typename Target::T;
    constexpr bool strided = isStandard<decltype(dst.view)>, scattered = requires { dst.view.elements; };
    if constexpr (strided)
        if (count > 3 && (shape.width <= 4 || dst.view.objStride < dst.view.elemStride))
            return combineByElements(op, shape, count, dst, source...);
    if constexpr (scattered)
        if (count > 3) return combineByElements(op, shape, count, dst, source...);
    if constexpr (scattered && (Sources::transposed || ...))
        if (count == 1 && shape.width == shape.height && shape.width <= 6) {  // `dst` may be a transposed source
            T results[6 * 6];
            const StandardView<T> square = Dense<T>{results}.view(shape);
            combineByRows(op, shape, 1, Results{square}, source...);
            return move::copyMatrices(square, dst.view, shape, 1);
        }
    combineByRows(op, shape, count, dst, source...);
}

}  // namespace vmkm::elementwise
