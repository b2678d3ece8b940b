#pragma once
#include "elementwise/adjacent.h"
#include "elementwise/apart.h"
#include "move/transposing.h"

// Matrices of which some are transposed: rows of the results are adjacent elements, and so are rows of each source, or its columns.
namespace vmkm::elementwise {

// Calls use.operator()<isTransposed...>(), with a constant for each source, if there is a transposed one. Numbers are what the others are.
template <class T, bool... isTransposed, class Use> void withTransposed(const Use& use) {
    if constexpr ((isTransposed || ...)) use.template operator()<isTransposed...>();
}
template <class T, bool... known, class Use, class Source, class... Rest>
void withTransposed(const Use& use, const Source& source, const Rest&... rest) {
    if constexpr (requires { source.elemStride; })
        if (isAdjacent<T>(source)) return withTransposed<T, known..., false>(use, rest...);
    withTransposed<T, known..., true>(use, rest...);
}

// ---- Usual shapes without gaps: a whole matrix in registers ----
// In squares, they would take 1.4 to 5 times as long.

// The row of all elements of a source, given the row that is stored. A single matrix beside an array is never transposed: see `written`.
template <bool isTransposed, int width, int height, class Row> auto inOrder(const Row& stored) {
    if constexpr (isTransposed && std::is_pointer_v<Row>) {
        using Whole = InRegisters<std::remove_cvref_t<decltype(*stored)>, width * height>;
        return move::transposed<width, height, Whole>([=](int r) { return registerOf<Whole::lanes>(stored, r, Whole::first(r)); });
    } else {
        return stored;
    }
}

template <bool... isTransposed> struct WholeMatrices {
    template <int width, int height, class Op, class T, class... Rows> static void combineOne(Op op, T* dst, const Rows&... stored) {
        if constexpr ((isTransposed && ...)) {  // only the results have to be transposed
            const auto results = [&]<int lanes>(std::ptrdiff_t j) { return RealOf<T, lanes>(op(registerOf<lanes>(stored, 0, j)...)); };
            move::transposeWhole<width, height>(results, dst);
        } else {
            using Whole = InRegisters<T, width * height>;
            combineRow<Whole::lanes, Whole::registers>(op, width * height, dst, inOrder<isTransposed, width, height>(stored)...);
        }
    }

    template <int width, int height, class Op, class View, class... Sources>
    static void combineShape(Op op, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        constexpr int elements = width * height;
        using Whole = InRegisters<typename View::Element, elements>;
        const auto one = [=](const auto& to, const auto&... from) { combineOne<width, height>(op, rowOf(to), rowOf(from)...); };
        forEachMemberOf<Whole::registers>(count, one, gapless<elements>(dst),
                                          held<Whole::lanes, Whole::registers>(gapless<elements>(source), elements)...);
    }

    template <class Op, class View, class... Sources>
    static void combine(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        constexpr int n = longestUsual + 1;
        static constexpr auto loops = tableOf<n * n>([](auto i) -> void (*)(Op, std::ptrdiff_t, const View&, const Sources&...) {
            constexpr int width = i % n, height = i / n;
            if constexpr (isUsual({width, height})) return &combineShape<width, height, Op, View, Sources...>;
            else return nullptr;
        });
        loops[shape.height * n + shape.width](op, count, dst, source...);
    }
};

// ---- Others in squares that fill registers ----

template <class T> using Square = std::array<Lanes<T, fullLanes<T>>, fullLanes<T>>;

// The square of a source from row i and column j on.
template <bool isTransposed, class T> Square<T> squareOf(const Matrix<const T>& matrix, std::ptrdiff_t i, std::ptrdiff_t j) {
    const auto part = move::partsOf(isTransposed ? matrix.transposed() : matrix);
    Square<T> square;
    for (int r = 0; r < fullLanes<T>; ++r) square[r] = isTransposed ? part(j + r, i) : part(i + r, j);
    if (isTransposed) transpose(square.data());
    return square;
}
template <bool, class T> Square<T> squareOf(const Number<T>& number, std::ptrdiff_t, std::ptrdiff_t) {
    Square<T> square;
    square.fill(filled(number.value));
    return square;
}

template <bool... isTransposed, class Op, class T, class... Sources>
void combineSquares(Op op, Shape shape, const Matrix<T>& dst, const Sources&... source) {
    constexpr int side = fullLanes<T>;
    const auto store = move::storingIn(dst);
    const auto combined = [=](const auto&... square) {
        Square<T> results;
        for (int r = 0; r < side; ++r) results[r] = op(square[r]...);
        return results;
    };
    for (std::ptrdiff_t i = 0; i < shape.height; i += side)
        for (std::ptrdiff_t j = 0; j < shape.width; j += side) store(i, j, combined(squareOf<isTransposed>(source, i, j)...));
}

// Squares do not overlap, for `dst` may be a source. What is left on the right and below is computed element by element.
template <bool... isTransposed, class Op, class View, class... Sources>
void combineInSquares(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr int32_t side = fullLanes<typename View::Element>, band = 32;  // columns, whose lines stay in the first cache
    const int32_t width = shape.width / side * side, height = shape.height / side * side;
    for (int32_t j = 0; j < width; j += band) {
        const Shape part{std::min(band, width - j), height};
        const auto one = [=](const auto& to, const auto&... from) { combineSquares<isTransposed...>(op, part, to, from...); };
        forEachMember(count, one, dst.columnsFrom(j), source.columnsFrom(j)...);
    }
    const Shape right{shape.width - width, shape.height}, below{width, shape.height - height};
    if (right.positive()) combineRowsApart(op, right, count, dst.columnsFrom(width), source.columnsFrom(width)...);
    if (below.positive()) combineRowsApart(op, below, count, rowsFrom(dst, height), rowsFrom(source, height)...);
}

// ---- The choice ----

template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineByShape(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    const auto isGapless = [=](const auto& matrix) {
        constexpr std::ptrdiff_t size = sizeof(T);
        if constexpr (requires { matrix.objStride; })
            if (count > 1 && matrix.objStride != shape.elements() * size) return false;
        return isAdjacent<T>(matrix) ? matrix.rowStride == shape.width * size : matrix.elemStride == shape.height * size;
    };
    if constexpr ((repeats<Sources> || ...))
        if (everyMatrix(isAdjacent<T>, source...)) return combineAdjacent(op, shape, count, dst, source...);
    const bool areWhole = isUsual(shape) && everyMatrix(isGapless, dst, source...);
    const auto combineAll = [&]<bool... isTransposed>() {
        if constexpr (!((isTransposed && repeats<Sources>) || ...))
            if (areWhole) return WholeMatrices<isTransposed...>::combine(op, shape, count, dst, source...);
        combineInSquares<isTransposed...>(op, shape, count, dst, source...);
    };
    withTransposed<T>(combineAll, source...);
}

// A single matrix beside an array is written in order once for all members, if it has room here.
template <class T> struct Room {
    static constexpr std::ptrdiff_t most = 256;
    T elements[most];

    Room() {}  // leaves the elements as they are
};
template <class Source, class T> const Source& written(const Source& source, Shape, Room<T>&&) { return source; }
template <class T> Single<Matrix<const T>> written(const Single<Matrix<const T>>& single, Shape shape, Room<T>&& room) {
    if (isAdjacent<T>(single) || shape.elements() > room.most) return single;
    const StandardView<T> ordered = Dense<T>{room.elements}.view(shape);
    move::transposeMatrices(alone(single).transposed(), ordered, shape.transposed(), 1);
    return {{ordered.base, ordered.rowStride, ordered.elemStride}};
}

template <class Op, class View, class... Sources>
void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    combineByShape(op, shape, count, dst, written(source, shape, Room<typename View::Element>())...);
}

}  // namespace vmkm::elementwise
