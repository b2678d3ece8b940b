#pragma once
#include "elementwise/sources.h"
#include "move/transposing.h"

// Small matrices without gaps, of which one source is transposed, or all: in registers. Squares of order 2 to 6, up to 4 x 4 elements,
// and 3 x 6 and 6 x 3 but in tables; others are rare, and each takes 10 KB of code.
namespace vmkm::elementwise {

// Combines so many matrices, which fill whole registers. When all sources are transposed, the results are instead.
template <int width, int height, int together, class Op, class T, class... Sources>
[[gnu::always_inline]] inline void combineTransposed(Op op, T* dst, const Sources&... source) {
    if constexpr (sizeof(T) == 8 && width * height == 36) {  // too many for the registers: 2 x 2 at a time
        for (int i = 0; i < height; i += 2)
            for (int j = 0; j < width; j += 2) {
                Vector<T, 2> piece[]{op(part(source, 0, j * height + i)...), op(part(source, 0, (j + 1) * height + i)...)};
                transpose(piece);
                for (int r = 0; r < 2; ++r) storeWhole(dst + (i + r) * width + j, piece[r]);
            }
    } else {
        using Whole = WholeRow<T, together * width * height>;
        const auto results = [&](int r) __attribute__((always_inline)) { return op(part(source, r, Whole::first(r))...); };
        transposed<width, height, Whole>(results).store(dst);
    }
}
// One of two is transposed. GCC finds the shuffles of doubles and of 3 x 3 floats, and needs fewer.
template <int width, int height, bool isFirst, class Op, class T>
[[gnu::always_inline]] inline void combineMixed(Op op, T* dst, const T* x, const T* y) {
    constexpr int lanes = fullLanes<T>, elements = width * height;
    const auto inOrder = [&](const auto& combine, const auto& turned) __attribute__((always_inline)) {
        if constexpr (isFirst) combine(op, dst, turned, y);
        else combine(op, dst, x, turned);
    };
    const T* const stored = isFirst ? x : y;
    if constexpr (lanes == 2 || elements == 9) {
        const auto at = [=](int place) __attribute__((always_inline)) { return load(stored + transposedFrom<width, height>(place)); };
        inOrder(ShortRow<elements>(0), Row<T, elements>::gather(at));
    } else {
        using Whole = WholeRow<T, elements>;
        const auto at = [=](int r) __attribute__((always_inline)) { return part(stored, r, Whole::first(r)); };
        inOrder(RowOf<Whole::registers>{elements - lanes}, transposed<width, height, Whole>(at));
    }
}
// `plain` is the one of two sources that is not transposed, or 2.
template <int width, int height, int together, int plain, class Op, class View, class... Sources>
void combineSmall(Op op, std::ptrdiff_t count, const View& to, const Sources&... from) {
    std::ptrdiff_t k = 0;
    [&](auto dst, auto... source) __attribute__((always_inline)) {
        for (; k <= count - together; k += together) {
            if constexpr (plain == 2) combineTransposed<width, height, together>(op, dst(k), source(k)...);
            else combineMixed<width, height, plain == 1>(op, dst(k), source(k)...);
        }
    }
    (rowsOf(to), rowsOf(from)...);
    if constexpr (together > 1)
        if (k < count) combineSmall<width, height, 1, plain>(op, count - k, to.from(k), from.from(k)...);
}

// The loop for such matrices, whose rows or columns are adjacent elements; others have none.
template <class Op, class View, class... Sources> using SmallLoop = void(Op, std::ptrdiff_t, const View&, const Sources&...);
template <class Op, class View, class... Sources>
[[gnu::always_inline]] inline SmallLoop<Op, View, Sources...>* smallLoopFor(Op, Shape shape, std::ptrdiff_t count, const View& dst,
                                                                            const Sources&... source) {
    using T = typename View::Element;
    using Loop = SmallLoop<Op, View, Sources...>;
    const Shape stored = shape.transposed();
    if (!isRow(dst, shape) || !((isRow(source, shape) || isRow(source.transposed(), stored)) && ...)) return nullptr;
    const auto ofShape = [&]<int width, int height>() -> Loop* {
        if constexpr ((isMatrix<Sources> && ...)) {
            const bool plain[]{elementsFollow(source, sizeof(T))...};
            if (plain[0]) return &combineSmall<width, height, 1, 0, Op, View, Sources...>;
            if (plain[1]) return &combineSmall<width, height, 1, 1, Op, View, Sources...>;
        }
        if constexpr (strided<View> && width <= 3 && height <= 3)
            if (count > 1 && isRun(dst, shape, count) && (isRun(source.transposed(), stored, count) && ...))
                return &combineSmall<width, height, fullLanes<T>, 2, Op, View, Sources...>;
        return &combineSmall<width, height, 1, 2, Op, View, Sources...>;
    };
    return withConstant<2, 6>(shape.width, [&](auto width) {
        return withConstant<2, 6>(shape.height, [&](auto height) -> Loop* {
            constexpr bool isUsual = width == height || std::max<int>(width, height) <= 4 || (strided<View> && width * height == 18);
            if constexpr (isUsual) return ofShape.template operator()<width, height>();
            return nullptr;
        });
    });
}

}  // namespace vmkm::elementwise
