#pragma once
#include "elementwise/loops.h"
#include "move/transposing.h"

// Matrices of which one source is transposed, or all.
namespace vmkm::elementwise {

// A single one beside an array, once and for all. Where it would take longer, or nothing needs to be done, the source itself.
template <class Source> struct InOrder {
    const Source& operator()(const Source& source, Shape, std::ptrdiff_t) const { return source; }
};
template <class View>
    requires isMatrix<View>
struct InOrder<Shared<View>> {
    using T = std::remove_const_t<typename View::Element>;
    T elements[64];
    Strided<const T> single;
    Shared<View> written;

    InOrder() {}  // leaves the elements as they are
    InOrder(const InOrder&) = delete;

    // By reference: what is stored in pieces and then copied whole takes several times as long.
    const Shared<View>& operator()(const Shared<View>& shared, Shape shape, std::ptrdiff_t count) {
        const int few = isStrided<View> ? 16 : shape.width == shape.height ? 8 : 3;
        return count < few || shape.elements() > std::ssize(elements) || isRow(shared.source, shape) ? shared : write(shared.source, shape);
    }

private:
    [[gnu::noinline]] const Shared<View>& write(const View& source, Shape shape) {
        T* to = elements;
        for (int i = 0; i < shape.height; ++i)
            for (int j = 0; j < shape.width; ++j) *to++ = load(source.member(0).at(i, j));
        single = {elements, 0, shape.width * std::ptrdiff_t{sizeof(T)}, sizeof(T)};
        if constexpr (isStrided<View>) written.source = single;
        else written.source = tabled(single);
        return written;
    }
};

// A matrix in squares that fill registers. The last ones of a row or a column reach back over others, whose sources may be overwritten by
// then: so the last one of a row is computed first, and of the last rows only what is new is stored. Elements of all rows are adjacent, as
// stored. If `mixed`, the last of two sources is not transposed.
template <bool mixed, class Op, class T, class... Sources>
[[gnu::always_inline]] inline void combineSquares(Op op, std::ptrdiff_t width, std::ptrdiff_t height, const Matrix<T>& dst,
                                                  const Sources&... source) {
    constexpr int side = fullLanes<T>;
    using Square = WholeRow<T, side * side>;
    const auto part = [](const auto& from, std::ptrdiff_t i, std::ptrdiff_t j) __attribute__((always_inline)) {
        if constexpr (requires { from.base; }) return loadWhole<Vector<T, side>>(from.at(i, j));
        else return from;
    };
    const auto results = [&](std::ptrdiff_t i, std::ptrdiff_t j) __attribute__((always_inline)) {
        Square square;
        const auto combined = [&](const auto& turned, const auto&... rest) __attribute__((always_inline)) {
            for (int r = 0; r < side; ++r)
                if constexpr (mixed) square.part[r] = part(turned, j + r, i);
                else square.part[r] = op(part(turned, j + r, i), part(rest, j + r, i)...);
            transpose(square.part);
            if constexpr (mixed)
                for (int r = 0; r < side; ++r) square.part[r] = op(square.part[r], part(rest, i + r, j)...);
        };
        combined(source...);
        return square;
    };
    const auto rows = [&](std::ptrdiff_t i, std::ptrdiff_t done) __attribute__((always_inline)) {
        const auto store = [&](const Square& square, std::ptrdiff_t j) __attribute__((always_inline)) {
            for (int r = 0; r < side; ++r)
                if (r >= done) storeWhole(dst.at(i + r, j), square.part[r]);
        };
        const Square end = results(i, width - side);
        for (std::ptrdiff_t j = 0; j < width - side; j += side) store(results(i, j), j);
        store(end, width - side);
    };
    std::ptrdiff_t i = 0;
    for (; i + side <= height; i += side) rows(i, 0);
    if (i < height) rows(height - side, i - (height - side));
}
template <bool mixed, class Op, class View, class... Sources>
[[gnu::noinline]] void combineInSquares(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element), side = 16 / size, band = 32;  // columns, whose lines stay in the cache
    const auto from = [](const auto& operand, std::ptrdiff_t k, std::ptrdiff_t j) __attribute__((always_inline)) {
        if constexpr (requires { operand.elemStride; })
            return Matrix{operand.member(k).at(0, j), std::max(operand.rowStride, operand.elemStride), size};
        else return firstRow(operand, k);
    };
    for (std::ptrdiff_t k = 0; k < count; ++k)
        for (std::ptrdiff_t j = 0, width; j < shape.width; j += width) {
            width = shape.width - j < band + side ? shape.width - j : band;
            combineSquares<mixed>(op, width, shape.height, from(dst, k, j), from(source, k, j)...);
        }
}

// The first of two is transposed.
template <int width, int height, class Way, class Op, class T, class Plain>
[[gnu::always_inline]] inline void combineMixed(const Way& row, Op op, T* dst, const T* turned, const Plain& plain) {
    if constexpr (std::is_same_v<Way, ShortRow<width * height>>) {
        const auto at = [=](int place) __attribute__((always_inline)) { return load(turned + transposedFrom<width, height>(place)); };
        row(op, dst, Row<T, width * height>::gather(at), plain);
    } else {
        using Whole = WholeRow<T, width * height>;
        const auto at = [=](int r) __attribute__((always_inline)) { return part(turned, r, Whole::first(r)); };
        row(op, dst, transposed<width, height, Whole>(at), plain);
    }
}
// It has no use for `shape`: but so a call passes the caller's arguments on where they are.
template <int width, int height, int together, bool mixed, class Op, class View, class... Sources>
void combineSmall(Op op, Shape shape, std::ptrdiff_t count, const View& to, const Sources&... from) {
    using T = typename View::Element;
    constexpr std::ptrdiff_t size = sizeof(T), lanes = fullLanes<T>, elements = width * height;
    constexpr bool tooManyForRegisters = mixed ? width == height && width > (lanes == 4 ? 6 : 7) : elements > 14 * lanes;
    // GCC finds the shuffles of doubles and of 3 x 3 floats, and needs fewer.
    const std::conditional_t<lanes == 2 || elements == 9, ShortRow<elements>, RowOf<(elements + lanes - 1) / lanes>> row(elements - lanes);
    const auto lines = [](const auto& first, std::ptrdiff_t length) __attribute__((always_inline)) {
        if constexpr (requires { *first; }) return Matrix{first, length * size, size};
        else return first;
    };
    std::ptrdiff_t k = 0, left = count;
    [&](auto dst, auto... source) __attribute__((always_inline)) {
        for (; left >= together; left -= together, k += together)
            if constexpr (tooManyForRegisters) combineSquares<mixed>(op, width, height, lines(dst(k), width), lines(source(k), height)...);
            else if constexpr (!mixed) {  // the results are transposed, so many matrices that they fill whole registers
                using Whole = WholeRow<T, together * width * height>;
                const auto results = [ op, ... row = source(k) ](int r) __attribute__((always_inline)) {
                    return op(part(row, r, Whole::first(r))...);
                };
                transposed<width, height, Whole>(results).store(Whole::registers > 4 ? inOwnRegister(dst(k)) : dst(k));  // or they spill
            } else
                forEachConstant<together>([&](auto i) __attribute__((always_inline)) {
                    combineMixed<width, height>(row, op, dst(k + i), source(k + i)...);
                });
    }
    (rowsOf(to), held(row, from)...);
    if constexpr (together > 1)
        if (left) combineSmall<width, height, 1, mixed>(op, shape, left, to.from(k), from.from(k)...);
}

// The loop for matrices of one of these shapes, whose hexadecimal digits are width and height; others have none.
template <bool mixed, int... shapes, class Op, class View, class... Sources>
[[gnu::always_inline]] inline auto smallLoopFor(Op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const std::ptrdiff_t size = sizeof(typename View::Element), row = size * shape.width, column = size * shape.height;
    decltype(&combineSmall<2, 2, 1, mixed, Op, View, Sources...>) loop = nullptr;
    if ((shape.width | shape.height) > 15 || !rowsFollow(dst, row)) return loop;
    bool plain = false;  // the first source is transposed
    if (!((std::exchange(plain, mixed) ? rowsFollow(source, row) : elementsFollow(source, column)) && ...)) return loop;
    const auto choose = [&]<int width, int height>() __attribute__((always_inline)) {
        loop = &combineSmall<width, height, 1, mixed, Op, View, Sources...>;
        if constexpr (isStrided<View> && std::max(width, height) <= (mixed ? 2 : 3))
            if (count > 3 && (mixed || (isRun(dst, shape, 2) && (isRun(source.transposed(), shape.transposed(), 2) && ...))))
                loop = &combineSmall<width, height, fullLanes<typename View::Element>, mixed, Op, View, Sources...>;
    };
    const int digits = shape.width * 16 + shape.height;
    (void)((digits == shapes && (choose.template operator()<shapes / 16, shapes % 16>(), true)) || ...);
    return loop;
}

}  // namespace vmkm::elementwise
