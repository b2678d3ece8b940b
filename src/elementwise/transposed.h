#pragma once
#include <tuple>

#include "elementwise/adjacent.h"
#include "elementwise/apart.h"
#include "move/any_order.h"
#include "move/transposing.h"

// Matrices of which some are transposed: rows of the results are adjacent elements, and so are rows of each source, or its columns.
namespace vmkm::elementwise {

// ---- Small usual shapes without gaps: a whole matrix in registers ----
// In squares, as below, floats take 1.5 to 2.1 times as long.

constexpr int longestSide = 9;
// By rows and columns.
constexpr bool usualShapes[longestSide + 1][longestSide + 1] = {
    {},
    {},
    {0, 0, 1, 1, 1, 0, 0, 0, 0, 0},  // 2x2, 2x3 and 2x4
    {0, 0, 1, 1, 1, 0, 1, 0, 0, 1},
    {0, 0, 1, 1, 1, 0, 0, 0, 0, 0},
    {0, 0, 0, 0, 0, 1, 0, 0, 0, 0},
    {0, 0, 0, 1, 0, 0, 1, 0, 0, 0},
    {0, 0, 0, 0, 0, 0, 0, 1, 0, 0},
    {0, 0, 1, 0, 0, 0, 0, 0, 1, 0},
    {0, 0, 0, 1, 0, 0, 0, 0, 0, 0},
};
constexpr bool isUsual(Shape shape) {
    return shape.width <= longestSide && shape.height <= longestSide && usualShapes[shape.height][shape.width];
}

// The row of all elements of a source, given the row that is stored.
template <bool isTransposed, int width, int height, class Row> auto rowInOrder(const Row& stored) {
    if constexpr (isTransposed && std::is_pointer_v<Row>) {
        using Whole = InRegisters<std::remove_cvref_t<decltype(*stored)>, width * height>;
        return move::transposed<width, height, Whole>([=](int r) { return registerOf<Whole::lanes>(stored, r, Whole::first(r)); });
    } else {
        return stored;
    }
}

// The loops for sources of which these are transposed.
template <bool... isTransposed> struct WholeMatrices {
    template <int width, int height, class Op, class T, class... Rows> static void combineOne(Op op, T* dst, const Rows&... stored) {
        // A number is the same either way. If nothing else is in order, only the results have to be transposed.
        constexpr bool nothingInOrder = ((isTransposed || std::floating_point<Rows>)&&...);
        if constexpr (nothingInOrder) {
            const auto results = [&]<int lanes>(std::ptrdiff_t j) { return RealOf<T, lanes>(op(registerOf<lanes>(stored, 0, j)...)); };
            move::transposeWhole<width, height>(results, dst);
        } else {
            using Whole = InRegisters<T, width * height>;
            combineRow<Whole::lanes, Whole::registers>(op, width * height, dst, rowInOrder<isTransposed, width, height>(stored)...);
        }
    }

    template <int width, int height, class Op, class View, class... Sources>
    static void combineShape(Op op, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        using Whole = InRegisters<typename View::Element, width * height>;
        const auto one = [=](const auto& to, const auto&... from) { combineOne<width, height>(op, rowOf(to), rowOf(from)...); };
        forEachMember<Whole::registers>(count, one, dst, held<Whole::lanes, Whole::registers>(source, width * height)...);
    }

    template <class Op, class View, class... Sources>
    static void combine(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        constexpr int n = longestSide + 1;
        static constexpr auto loops = tableOf<n * n>([](auto i) -> void (*)(Op, std::ptrdiff_t, const View&, const Sources&...) {
            constexpr int width = i % n, height = i / n;
            if constexpr (isUsual({width, height})) return &combineShape<width, height, Op, View, Sources...>;
            else return nullptr;
        });
        loops[shape.height * n + shape.width](op, count, dst, source...);
    }
};

// ---- Others: in squares, of as many rows and columns as a register has lanes ----

using move::Square, move::squareAt;
template <class T> Square<T> squareAt(const Number<T>& number, std::ptrdiff_t, std::ptrdiff_t) {
    Square<T> square;
    for (auto& row : square.row) row = filled(number.value);
    return square;
}

// The same of a source that may be transposed.
template <bool isTransposed, class Source> auto squareInOrder(const Source& source, std::ptrdiff_t i, std::ptrdiff_t j) {
    if constexpr (isTransposed) return move::transposed(squareAt(source.transposed(), j, i));
    else return squareAt(source, i, j);
}

template <class Op, class T, class... Squares> Square<T> combineSquares(Op op, const Square<T>& first, const Squares&... rest) {
    Square<T> results;
    for (int r = 0; r < fullLanes<T>; ++r) results.row[r] = op(first.row[r], rest.row[r]...);
    return results;
}

// The loops for sources of which these are transposed.
template <bool... isTransposed> struct InSquares {
    template <class Op, class... Sources> static auto resultsAt(std::ptrdiff_t i, std::ptrdiff_t j, Op op, const Sources&... source) {
        if constexpr ((isTransposed && ...)) return move::transposed(combineSquares(op, squareAt(source.transposed(), j, i)...));
        else return combineSquares(op, squareInOrder<isTransposed>(source, i, j)...);
    }

    // As many rows as a square has, from row i on. The first `done` ones have their results already. The last square reaches back over the
    // one before, where a source may be overwritten by then: so it is computed first.
    template <class Op, class T, class... Sources>
    static void combineRows(std::ptrdiff_t i, int done, Op op, std::ptrdiff_t width, const Matrix<T>& dst, const Sources&... source) {
        const std::ptrdiff_t last = width - fullLanes<T>;
        const Square<T> end = resultsAt(i, last, op, source...);
        for (std::ptrdiff_t j = 0; j < last; j += fullLanes<T>) move::storeSquare(resultsAt(i, j, op, source...), dst, i, j, done);
        move::storeSquare(end, dst, i, last, done);
    }

    template <class Op, class View, class... Sources>
    [[gnu::noinline]] static void combine(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        constexpr int side = fullLanes<typename View::Element>;
        const auto combineOne = [=](const auto& to, const auto&... from) {
            std::ptrdiff_t i = 0;
            for (; i + side <= shape.height; i += side) combineRows(i, 0, op, shape.width, to, from...);
            const std::ptrdiff_t last = shape.height - side;
            if (i < shape.height) combineRows(last, i - last, op, shape.width, to, from...);
        };
        forEachMember<0>(count, combineOne, dst, source...);
    }
};

// ---- The choice ----

// A single matrix beside an array is written in order once for all members, if it has room.
constexpr std::ptrdiff_t mostElements = 1024;
template <class T> struct Room {
    T elements[mostElements];

    Room() {}  // leaves them as they are
};
template <class Source, class T> const Source& singleInOrder(const Source& source, Shape, Room<T>&&) { return source; }
template <class T> Single<Matrix<const T>> singleInOrder(const Single<Matrix<const T>>& single, Shape shape, Room<T>&& room) {
    if (isAdjacent<T>(single) || shape.elements() > mostElements) return single;
    const StandardView<T> written = Dense<T>{room.elements}.view(shape);
    move::copyInAnyOrder(alone(single), written, shape, 1);
    return {{written.base, written.rowStride, written.elemStride}};
}

// Calls use.operator()<isTransposed...>(), which tells of each source whether it is transposed: at least one is. What repeats is in order:
// numbers, and single matrices of usual shapes since singleInOrder. combineInSquares passes others as arrays.
template <class T, bool... isTransposed, class Use, class... Sources> void withTransposed(const Use& use, const Sources&... source) {
    constexpr std::size_t known = sizeof...(isTransposed);
    if constexpr (known < sizeof...(Sources)) {
        const auto& next = std::get<known>(std::tie(source...));
        if constexpr (!repeats<std::remove_cvref_t<decltype(next)>>)
            if (!everyMatrix(isAdjacent<T>, next)) return withTransposed<T, isTransposed..., true>(use, source...);
        withTransposed<T, isTransposed..., false>(use, source...);
    } else if constexpr ((isTransposed || ...)) {
        use.template operator()<isTransposed...>();
    } else {
        __builtin_unreachable();  // where the sanitized tests stop
    }
}

// Single matrices come as arrays, which are asked whether they are transposed: a large one may still be.
template <class Op, class View, class... Arrays>
void combineInSquares(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Arrays&... source) {
    const auto inSquares = [&]<bool... isTransposed>() { InSquares<isTransposed...>::combine(op, shape, count, dst, source...); };
    withTransposed<typename View::Element>(inSquares, source...);
}

template <class Op, class View, class... Sources>
void combineByShape(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    const auto isGapless = [=](const auto& matrix) {
        constexpr std::ptrdiff_t size = sizeof(T);
        return isAdjacent<T>(matrix) ? matrix.rowStride == shape.width * size : matrix.elemStride == shape.height * size;
    };
    const auto whole = [&]<bool... isTransposed>() { WholeMatrices<isTransposed...>::combine(op, shape, count, dst, source...); };

    if (isUsual(shape) && everyMatrix(isGapless, dst, source...)) return withTransposed<T>(whole, source...);
    if (std::min(shape.width, shape.height) < fullLanes<T>) return combineRowsApart(op, shape, count, dst, source...);
    constexpr int32_t band = 32;  // columns of a large matrix, whose lines stay in the first cache
    if (shape.width < 2 * band) return combineInSquares(op, shape, count, dst, arrayLike<View>(source)...);
    for (int32_t j = 0, width; j < shape.width; j += width) {
        width = shape.width - j < 2 * band ? shape.width - j : band;
        combineByShape(op, {width, shape.height}, count, dst.columnsFrom(j), source.columnsFrom(j)...);
    }
}

template <class Op, class View, class... Sources>
void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const auto combineInOrder = [&](const auto&... from) {
        if constexpr ((repeats<Sources> || ...))
            if (everyMatrix(isAdjacent<typename View::Element>, from...)) return combineAdjacent(op, shape, count, dst, from...);
        combineByShape(op, shape, count, dst, from...);
    };
    combineInOrder(singleInOrder(source, shape, Room<typename View::Element>())...);
}

}  // namespace vmkm::elementwise
