#pragma once
#include <algorithm>

#include "elementwise/sources.h"
#include "frame/operands.h"
#include "move/transposing.h"

// Transposed matrices are copied into the order of the results, a block at a time, and combined from there.
namespace vmkm::elementwise {

template <class Op, class Extent, class View, class... Sources>
void combineMembers(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source);

constexpr std::ptrdiff_t blockBytes = 4096;  // of each operand: so much of all of them stays in the first cache

template <class T> Strided<T> part(const Strided<T>& view, std::ptrdiff_t i, std::ptrdiff_t j) {
    return {view.member(0).at(i, j), view.objStride, view.rowStride, view.elemStride};
}

template <class View> Numbers<View> part(const Numbers<View>& numbers, std::ptrdiff_t, std::ptrdiff_t) { return numbers; }

template <class Source> struct Block {
    Source operator()(const Source& numbers, Shape, std::ptrdiff_t, std::ptrdiff_t, std::ptrdiff_t) const { return numbers; }
};
template <class T> struct Block<Strided<const T>> {
    alignas(16) T elements[blockBytes / sizeof(T)];

    Block() {}  // leaves them as they are

    [[gnu::noinline]] Strided<const T> operator()(const Strided<const T>& whole, Shape shape, std::ptrdiff_t count, std::ptrdiff_t i,
                                                  std::ptrdiff_t j) {
        const Strided<const T> source = part(whole, i, j);
        if (elementsFollow(source, sizeof(T))) return source;
        transposeMatrices(source.transposed(), Dense<T>{elements}.view(shape), shape.transposed(), static_cast<int32_t>(count));
        return Dense<const T>{elements}.view(shape);
    }
};

// When all sources are transposed, the results are instead.
template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineAndTranspose(Op op, Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const Sources&... source) {
    alignas(16) T elements[blockBytes / sizeof(T)];
    const Strided<T> results = Dense<T>{elements}.view(shape.transposed());
    combineMembers(op, shape.transposed(), count, results, source.transposed()...);
    transposeMatrices(Strided<const T>{results.base, results.objStride, results.rowStride, results.elemStride}, dst, shape.transposed(),
                      static_cast<int32_t>(count));
}

template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineRearranged(Op op, Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const Sources&... source) {
    constexpr std::ptrdiff_t most = blockBytes / sizeof(T), side = sizeof(T) == 4 ? 32 : 16;
    static_assert(side * side <= most);
    const bool small = shape.elements() <= most,
               allTransposed = small && shape.height > 1 && !((isMatrix<Sources> && elementsFollow(source, sizeof(T))) || ...);
    const std::ptrdiff_t width = small ? shape.width : side, height = small ? shape.height : side,
                         members = small ? most / shape.elements() : 1;
    [&](auto... block) {
        for (std::ptrdiff_t k = 0; k < count; k += members)
            for (std::ptrdiff_t i = 0; i < shape.height; i += height)
                for (std::ptrdiff_t j = 0; j < shape.width; j += width) {
                    const Shape here{static_cast<int32_t>(std::min(width, shape.width - j)),
                                     static_cast<int32_t>(std::min(height, shape.height - i))};
                    const std::ptrdiff_t now = std::min(members, count - k);
                    if (allTransposed) combineAndTranspose(op, here, now, part(dst.from(k), i, j), part(source.from(k), i, j)...);
                    else combineMembers(op, here, now, part(dst.from(k), i, j), block(source.from(k), here, now, i, j)...);
                }
    }(Block<Sources>{}...);
}

// The single object at result k.
template <class T> Strided<T> single(const Tabled<T>& view, std::ptrdiff_t k) {
    return {view.member(k).base, 0, view.rowStride, view.elemStride};
}
template <class T> Numbers<Strided<T>> single(const Numbers<Tabled<T>>& source, std::ptrdiff_t k) { return {single(source.view, k)}; }

template <class Op, class T, class... Sources>
void combineRearranged(Op op, Shape shape, std::ptrdiff_t count, const Tabled<T>& dst, const Sources&... source) {
    for (std::ptrdiff_t k = 0; k < count; ++k) combineRearranged(op, shape, 1, single(dst, k), single(source, k)...);
}

}  // namespace vmkm::elementwise
