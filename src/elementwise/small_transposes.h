#pragma once
#include "elementwise/rearranged.h"

// Small matrices without gaps, of which one source is transposed, or all: in registers. Squares of order 2 to 6, up to 4 x 4 elements,
// and 3 x 6 and 6 x 3 but in tables; others are rare, and each takes 10 KB of code.
namespace vmkm::elementwise {

// Combines so many matrices, which fill whole registers. When all sources are transposed, the results are instead.
template <int width, int height, int together, class Op, class T, class... Sources>
[[gnu::always_inline]] inline void combineTransposed(Op op, T* dst, const Sources&... source) {
    using Whole = WholeRow<T, together * width * height>;
    const auto results = [&](int r) __attribute__((always_inline)) { return op(part(source, r, Whole::first(r))...); };
    transposed<width, height, Whole>(results).store(dst);
}
// The first of two is transposed. GCC finds the shuffles of doubles and of 3 x 3 floats, and needs fewer.
template <int width, int height, class Op, class T>
[[gnu::always_inline]] inline void combineMixed(Op op, T* dst, const T* turned, const T* plain) {
    constexpr int lanes = fullLanes<T>, elements = width * height;
    if constexpr (lanes == 2 || elements == 9) {
        const auto at = [=](int place) __attribute__((always_inline)) { return load(turned + transposedFrom<width, height>(place)); };
        combine<elements>(op, dst, Row<T, elements>::gather(at), plain);
    } else {
        using Whole = WholeRow<T, elements>;
        const auto at = [=](int r) __attribute__((always_inline)) { return part(turned, r, Whole::first(r)); };
        RowOf<Whole::registers>{elements - lanes}(op, dst, transposed<width, height, Whole>(at), plain);
    }
}
template <int width, int height, int together, bool mixed, class Op, class View, class... Sources>
void combineSmall(Op op, std::ptrdiff_t count, const View& to, const Sources&... from) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element), lanes = 16 / size;
    constexpr bool tooManyForRegisters = mixed ? width == height && width > (lanes == 4 ? 6 : 7) : width * height > 28;
    const auto lines = [](const auto& first, std::ptrdiff_t length) __attribute__((always_inline)) {
        if constexpr (requires { *first; }) return Matrix{first, length * size, size};
        else return first;
    };
    std::ptrdiff_t k = 0, left = count;
    [&](auto dst, auto... source) __attribute__((always_inline)) {
        for (; left >= together; left -= together, k += together)
            if constexpr (tooManyForRegisters) combineSquares<mixed>(op, width, height, lines(dst(k), width), lines(source(k), height)...);
            else if constexpr (!mixed) combineTransposed<width, height, together>(op, dst(k), source(k)...);
            else
                forEachConstant<together>([&](auto i) __attribute__((always_inline)) {
                    combineMixed<width, height>(op, dst(k + i), source(k + i)...);
                });
    }
    (rowsOf(to), rowsOf(from)...);
    if constexpr (together > 1)
        if (left) combineSmall<width, height, 1, mixed>(op, left, to.from(k), from.from(k)...);
}

// The loop for matrices of one of these shapes, whose digits are width and height; others have none.
template <class Op, class View, class... Sources> using SmallLoop = void(Op, std::ptrdiff_t, const View&, const Sources&...);
template <bool mixed, int... shapes, class Op, class View, class... Sources>
[[gnu::always_inline]] inline SmallLoop<Op, View, Sources...>* smallLoopFor(Op, Shape shape, std::ptrdiff_t count, const View& dst,
                                                                            const Sources&... source) {
    const Shape stored = shape.transposed();
    if (std::max(shape.width, shape.height) > 9 || !isRow(dst, shape)) return nullptr;
    if (!((isRow(source, shape) || isRow(source.transposed(), stored)) && ...)) return nullptr;
    SmallLoop<Op, View, Sources...>* loop = nullptr;
    const auto choose = [&]<int width, int height>() __attribute__((always_inline)) {
        loop = &combineSmall<width, height, 1, mixed, Op, View, Sources...>;
        if constexpr (strided<View> && std::max(width, height) <= (mixed ? 2 : 3))
            if (count > 1 && (mixed || (isRun(dst, shape, 2) && (isRun(source.transposed(), stored, 2) && ...))))
                loop = &combineSmall<width, height, fullLanes<typename View::Element>, mixed, Op, View, Sources...>;
        return true;
    };
    const int digits = shape.width * 10 + shape.height;
    (void)((digits == shapes && choose.template operator()<shapes / 10, shapes % 10>()) || ...);
    return loop;
}

}  // namespace vmkm::elementwise
