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
        const int few = strided<View> ? 16 : shape.width == shape.height ? 8 : 3;
        return count < few || shape.elements() > most || isRow(shared.source, shape) ? shared : write(shared.source, shape);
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

// A matrix in squares that fill registers. The last ones of a row or a column reach back over others, whose sources may be overwritten by
// then: so the last one of a row is computed first, and of the last rows only what is new is stored. Elements of all rows are adjacent, as
// stored. If `mixed`, the last of two sources is not transposed.
template <bool mixed, class Op, class T, class... Sources>
[[gnu::always_inline]] inline void combineSquares(Op op, std::ptrdiff_t width, std::ptrdiff_t height, const Matrix<T>& dst,
                                                  const Sources&... source) {
    constexpr int side = fullLanes<T>;
    struct Square {
        Vector<T, side> row[side];
    };
    const auto part = [](const auto& from, std::ptrdiff_t i, std::ptrdiff_t j) __attribute__((always_inline)) {
        if constexpr (requires { from.base; }) return loadWhole<Vector<T, side>>(from.at(i, j));
        else return from;
    };
    const auto results = [&](std::ptrdiff_t i, std::ptrdiff_t j) __attribute__((always_inline)) {
        Square square;
        const auto combined = [&](const auto& turned, const auto&... rest) __attribute__((always_inline)) {
            for (int r = 0; r < side; ++r)
                if constexpr (mixed) square.row[r] = part(turned, j + r, i);
                else square.row[r] = op(part(turned, j + r, i), part(rest, j + r, i)...);
            transpose(square.row);
            if constexpr (mixed)
                for (int r = 0; r < side; ++r) square.row[r] = op(square.row[r], part(rest, i + r, j)...);
        };
        combined(source...);
        return square;
    };
    const auto rows = [&](std::ptrdiff_t i, std::ptrdiff_t done) __attribute__((always_inline)) {
        const auto store = [&](const Square& square, std::ptrdiff_t j) __attribute__((always_inline)) {
            for (int r = 0; r < side; ++r)
                if (r >= done) storeWhole(dst.at(i + r, j), square.row[r]);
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

}  // namespace vmkm::elementwise
