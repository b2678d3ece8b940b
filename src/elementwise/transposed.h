#pragma once
#include "elementwise/adjacent.h"
#include "elementwise/apart.h"
#include "move/transposing.h"

// Matrices of which some are transposed: rows of the results are adjacent elements, and so are rows of each source, or its columns.
namespace vmkm::elementwise {

// ---- Shapes that people use, without gaps: a whole matrix in registers ----

constexpr bool isUsual(Shape shape) {
    const int least = std::min(shape.width, shape.height), most = std::max(shape.width, shape.height);
    return least > 1 && (most <= 4 || (most <= 6 && least == most) || (most == 6 && least == 3));
}

// The row of all elements of a source, given the row that is stored.
template <bool isTransposed, int width, int height, class Row> auto inOrder(const Row& stored) {
    if constexpr (isTransposed) {
        using Whole = InRegisters<std::remove_cvref_t<decltype(*stored)>, width * height>;
        return move::transposed<width, height, Whole>([=](int r) { return registerOf<Whole::lanes>(stored, r, Whole::first(r)); });
    } else {
        return stored;
    }
}

// Where all sources are transposed, they are combined as they are stored, and the results transposed.
template <int width, int height, class Op, class T, class... Rows> void combineAndTranspose(Op op, T* dst, const Rows&... stored) {
    using Whole = InRegisters<T, width * height>;
    const auto resultsAt = [&](std::ptrdiff_t j) { return op(registerOf<Whole::lanes>(stored, 0, j)...); };
    if constexpr (width % Whole::lanes == 0 && height % Whole::lanes == 0) {
        const auto at = [&](std::ptrdiff_t i, std::ptrdiff_t j) { return resultsAt(i * height + j); };
        move::transposeSquares<T>({height, width}, at, move::storingIn(Matrix<T>{dst, width * sizeof(T), sizeof(T)}));
    } else {
        move::transposed<width, height, Whole>([&](int r) { return resultsAt(Whole::first(r)); }).store(dst);
    }
}

// The loops, given for each source whether it is transposed. Numbers are what the others are.
template <bool... isTransposed> struct WholeMatrices {
    template <int width, int height, class Op, class View, class... Sources>
    static void combineShape(Op op, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        constexpr int elements = width * height;
        using Whole = InRegisters<typename View::Element, elements>;
        const auto combineOne = [=](const auto& to, const auto&... from) {
            if constexpr ((isTransposed && ...)) combineAndTranspose<width, height>(op, rowOf(to), rowOf(from)...);
            else combineRow<Whole::lanes, Whole::registers>(op, elements, rowOf(to), inOrder<isTransposed, width, height>(rowOf(from))...);
        };
        forEachMemberOf<Whole::registers>(count, combineOne, gapless<elements>(dst),
                                          held<Whole::lanes, Whole::registers>(gapless<elements>(source), elements)...);
    }

    template <class Op, class View, class... Sources>
    static void combine(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        static constexpr auto loops = tableOf<5 * 5>([](auto i) -> void (*)(Op, std::ptrdiff_t, const View&, const Sources&...) {
            constexpr int width = 2 + i % 5, height = 2 + i / 5;
            if constexpr (isUsual({width, height})) return &combineShape<width, height, Op, View, Sources...>;
            else return nullptr;
        });
        loops[(shape.height - 2) * 5 + shape.width - 2](op, count, dst, source...);
    }
};

template <class Op, class View, class X, class T>
void combineWhole(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const X& x, const Number<T>& number) {
    WholeMatrices<true, true>::combine(op, shape, count, dst, x, number);
}
template <class Op, class View, class X, class Y>
void combineWhole(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const X& x, const Y& y) {
    constexpr auto isInOrder = isAdjacent<typename View::Element>;
    if constexpr (!repeats<X> && !repeats<Y>)
        if (!isInOrder(x) && !isInOrder(y)) return WholeMatrices<true, true>::combine(op, shape, count, dst, x, y);
    if constexpr (!repeats<Y>)
        if (isInOrder(x)) return WholeMatrices<false, true>::combine(op, shape, count, dst, x, y);
    if constexpr (!repeats<X>) WholeMatrices<true, false>::combine(op, shape, count, dst, x, y);
}

// ---- Others in squares that fill registers ----
// Squares of transposed sources are transposed, or only their results if all sources are.

template <class T> using Square = InRegisters<T, fullLanes<T> * fullLanes<T>>;

// The square from row i and column j on, as it is stored: its lines are rows or columns.
template <class T> auto storedSquare(const Matrix<const T>& matrix, std::ptrdiff_t i, std::ptrdiff_t j) {
    const std::ptrdiff_t line = std::max(matrix.rowStride, matrix.elemStride);
    Square<T> square;
    for (int r = 0; r < fullLanes<T>; ++r) square.part[r] = loadWhole<Lanes<T, fullLanes<T>>>(shifted(matrix.at(i, j), r * line));
    return square;
}
template <class T> T storedSquare(const Number<T>& number, std::ptrdiff_t, std::ptrdiff_t) { return number.value; }

// The last squares of a row or a column reach back over others, whose sources may be overwritten by then: so the last one of a row is
// computed first, and of the last rows only those are written that are not done.
template <class Op, class T, class... Sources> void combineSquares(Op op, Shape shape, const Matrix<T>& dst, const Sources&... source) {
    constexpr int side = fullLanes<T>;
    const bool areAllTransposed = everyMatrix([](const auto& matrix) { return !isAdjacent<T>(matrix); }, source...);
    const auto square = [=](const auto& from, std::ptrdiff_t i, std::ptrdiff_t j) {
        auto elements = storedSquare(from, i, j);
        if constexpr (requires { from.elemStride; })
            if (!areAllTransposed && !isAdjacent<T>(from)) transpose(elements.part);
        return elements;
    };
    const auto combineOne = [=](const auto&... from) {
        Square<T> results;
        for (int r = 0; r < side; ++r) results.part[r] = op(registerOf<side>(from, r, 0)...);
        if (areAllTransposed) transpose(results.part);
        return results;
    };
    for (std::ptrdiff_t top = 0; top < shape.height; top += side) {
        const std::ptrdiff_t i = std::min<std::ptrdiff_t>(top, shape.height - side), last = shape.width - side;
        const auto store = [=](const Square<T>& results, std::ptrdiff_t j) {
            for (int r = 0; r < side; ++r)
                if (i + r >= top) storeWhole(dst.at(i + r, j), results.part[r]);
        };
        const Square<T> end = combineOne(square(source, i, last)...);
        for (std::ptrdiff_t j = 0; j < last; j += side) store(combineOne(square(source, i, j)...), j);
        store(end, last);
    }
}

template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineInSquares(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr int32_t band = 32;  // columns, whose lines stay in the first cache
    for (std::ptrdiff_t k = 0; k < count; ++k)
        for (int32_t j = 0, width; j < shape.width; j += width) {
            width = shape.width - j < 2 * band ? shape.width - j : band;
            combineSquares(op, {width, shape.height}, dst.member(k).columnsFrom(j), source.member(k).columnsFrom(j)...);
        }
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
    if (isUsual(shape) && everyMatrix(isGapless, dst, source...)) return combineWhole(op, shape, count, dst, source...);
    if (std::min(shape.width, shape.height) >= fullLanes<T>) return combineInSquares(op, shape, count, dst, source...);
    combineRowsApart(op, shape, count, dst, source...);
}

// A single matrix beside an array, written in order.
template <class Source, class T> const Source& written(const Source& source, Shape, T*) { return source; }
template <class T> Single<Matrix<const T>> written(const Single<Matrix<const T>>& single, Shape shape, T* elements) {
    if (isAdjacent<T>(single)) return single;
    const StandardView<T> ordered = Dense<T>{elements}.view(shape);
    move::transposeMatrices(alone(single).transposed(), ordered, shape.transposed(), 1);
    return {{elements, ordered.rowStride, ordered.elemStride}};
}

template <class Op, class View, class... Sources>
void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr std::ptrdiff_t most = 256;
    if constexpr ((repeats<Sources> || ...))
        if (shape.elements() <= most) {
            typename View::Element elements[most];
            return combineByShape(op, shape, count, dst, written(source, shape, elements)...);
        }
    combineByShape(op, shape, count, dst, source...);
}

}  // namespace vmkm::elementwise
