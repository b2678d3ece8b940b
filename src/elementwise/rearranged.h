#pragma once
#include "elementwise/loops.h"
#include "move/transposing.h"

// Transposed matrices of any shape are copied into the order of the results, and combined from there.
namespace vmkm::elementwise {

// A single one beside an array, once and for all. Where it would take longer, or nothing needs to be done, the source itself.
template <class Source> struct InOrder {
    const Source& operator()(const Source& source, Shape, std::ptrdiff_t) const { return source; }
};
template <class View>
    requires isMatrix<View>
struct InOrder<Shared<View>> {
    using T = std::remove_const_t<typename View::Element>;
    static constexpr int most = 64;
    T elements[most];
    const T* first = elements;
    Shared<View> written;

    InOrder() {}  // leaves the elements as they are
    InOrder(const InOrder&) = delete;

    // By reference: what is stored in pieces and then copied whole takes several times as long.
    const Shared<View>& operator()(const Shared<View>& shared, Shape shape, std::ptrdiff_t count) {
        const std::ptrdiff_t all = shape.elements(), few = shape.width == shape.height ? 64 : 30;  // squares have faster loops
        return count <= 1 || all > most || all * count < few || isRow(shared.source, shape) ? shared : write(shared.source, shape);
    }

private:
    [[gnu::noinline]] const Shared<View>& write(const View& source, Shape shape) {
        const Matrix<const T> from = source.member(0);
        T* to = elements;
        for (int i = 0; i < shape.height; ++i)
            for (int j = 0; j < shape.width; ++j) *to++ = load(from.at(i, j));
        constexpr std::ptrdiff_t size = sizeof(T);
        if constexpr (strided<View>) written.source = {first, 0, shape.width * size, size};
        else written.source = {&first, 0, 0, shape.width * size, size};
        return written;
    }
};

// Arrays, a block at a time.
constexpr std::ptrdiff_t blockBytes = 4096;  // of each operand: so much of all of them stays in the first cache

template <class Source> struct Block {
    const Source& operator()(const Source& numbers, Shape, std::ptrdiff_t) const { return numbers; }
};
template <class T> struct Block<Strided<const T>> {
    alignas(16) T elements[blockBytes / sizeof(T)];

    Block() {}  // leaves them as they are

    [[gnu::noinline]] Strided<const T> operator()(const Strided<const T>& source, Shape shape, std::ptrdiff_t count) {
        if (elementsFollow(source, sizeof(T))) return source;
        transposeMatrices(source.transposed(), Dense<T>{elements}.view(shape), shape.transposed(), static_cast<int32_t>(count));
        return Dense<const T>{elements}.view(shape);
    }
};

// When all sources are transposed, the results are instead.
template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineTurned(Op op, Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const Sources&... source) {
    alignas(16) T elements[blockBytes / sizeof(T)];
    combineAdjacent(op, shape.transposed(), count, Dense<T>{elements}.view(shape.transposed()), source.transposed()...);
    transposeMatrices(Dense<const T>{elements}.view(shape.transposed()), dst, shape.transposed(), static_cast<int32_t>(count));
}

template <class Op, class T, class... Sources>
[[gnu::noinline]] void combineRearranged(Op op, Shape shape, std::ptrdiff_t count, const Strided<T>& dst, const Sources&... source) {
    constexpr std::ptrdiff_t most = blockBytes / sizeof(T), side = sizeof(T) == 4 ? 32 : 16;
    static_assert(side * side <= most);
    const bool small = shape.elements() <= most, allTransposed = !((isMatrix<Sources> && elementsFollow(source, sizeof(T))) || ...);
    const std::ptrdiff_t width = small ? shape.width : side, height = small ? shape.height : side,
                         members = small ? most / shape.elements() : 1;
    [&](auto... block) {
        for (std::ptrdiff_t k = 0; k < count; k += members)
            for (std::ptrdiff_t i = 0; i < shape.height; i += height)
                for (std::ptrdiff_t j = 0; j < shape.width; j += width) {
                    const Shape here{static_cast<int32_t>(std::min(width, shape.width - j)),
                                     static_cast<int32_t>(std::min(height, shape.height - i))};
                    const std::ptrdiff_t now = std::min(members, count - k);
                    const auto to = rowsAt(dst.from(k), i, j);
                    if (allTransposed) combineTurned(op, here, now, to, rowsAt(source.from(k), i, j)...);
                    else combineAdjacent(op, here, now, to, block(rowsAt(source.from(k), i, j), here, now)...);
                }
    }(Block<Sources>{}...);
}

// The single object at result k.
template <class Source> auto single(const Source& source, std::ptrdiff_t k) {
    using Single = Strided<typename Source::Element>;
    if constexpr (isMatrix<Source>) return Single{source.member(k).base, 0, source.rowStride, source.elemStride};
    else return Numbers<Single, true>{single(source.view, k)};
}

}  // namespace vmkm::elementwise
