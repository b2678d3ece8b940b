#pragma once
#include <tuple>

#include "elementwise/adjacent.h"
#include "elementwise/apart.h"
#include "move/any_order.h"
#include "move/transposing.h"

// Matrices of which some are transposed: rows of the results hold adjacent elements, and so do the rows of each source, or its columns.
// <bool... isTransposed> says of each source whether its columns do.
namespace vmkm::elementwise {

// ---- Small matrices without gaps: all elements as one row, in registers ----

// No element is written before it was read: so squares may replace a source.
// Up to 6x6, squares up to 8x8, and three 3x3 matrices side by side: in squares, as below, they take 1.5 to 3 times as long.
constexpr int longestSide = 9;
constexpr bool isSmall(int width, int height) {
    const auto [shorter, longer] = std::minmax(width, height);
    if (shorter < 2 || longer > longestSide) return false;
    return longer <= 6 || (shorter == longer && longer <= 8) || (shorter == 3 && longer == 9);
}

template <bool isTransposed, int width, int height, class Row> auto inOrder(const Row& stored) {
    if constexpr (isTransposed) {
        using Whole = InRegisters<std::remove_cvref_t<decltype(*stored)>, width * height>;
        return move::transposed<width, height, Whole>([=](int r) { return registerOf<Whole::lanes>(stored, r, Whole::first(r)); });
    } else {
        return stored;
    }
}

template <int width, int height, bool... isTransposed, class Op, class T, class... Rows>
void combineSmall(Op op, T* dst, const Rows&... stored) {
    // If nothing is in order, only the results have to be transposed. A number is the same either way.
    if constexpr (((isTransposed || std::floating_point<Rows>)&&...)) {
        const auto results = [&]<int lanes>(std::ptrdiff_t j) { return RealOf<T, lanes>(op(registerOf<lanes>(stored, 0, j)...)); };
        move::transposeWhole<width, height>(results, dst);
    } else {
        using Whole = InRegisters<T, width * height>;
        combineRow<Whole::lanes, Whole::registers>(op, width * height, dst, inOrder<isTransposed, width, height>(stored)...);
    }
}

template <int width, int height, bool... isTransposed> struct SmallMatrices {
    template <class Op, class View, class... Sources>
    static void combine(Op op, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        using Whole = InRegisters<typename View::Element, width * height>;
        const auto combineOne = [=](const auto& to, const auto&... from) {
            combineSmall<width, height, isTransposed...>(op, rowOf(to), rowOf(from)...);
        };
        forEachMember<Whole::registers>(count, combineOne, dst, held<Whole::lanes, Whole::registers>(source, width * height)...);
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

// `isTransposed` is known of the first sources, and asked of the next one.
template <bool... isTransposed, class Op, class View, class... Sources>
void chooseLoop(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    constexpr std::size_t known = sizeof...(isTransposed);
    if constexpr (known < sizeof...(Sources)) {
        const auto& next = std::get<known>(std::tie(source...));
        if constexpr (isMatrixArray<std::remove_cvref_t<decltype(next)>>)  // all others are in order
            if (!areAdjacent<T>(next)) return chooseLoop<isTransposed..., true>(op, shape, count, dst, source...);
        chooseLoop<isTransposed..., false>(op, shape, count, dst, source...);
    } else if constexpr (!(isTransposed || ...)) {
        combineAdjacent(op, shape, count, dst, source...);
    } else {
        constexpr int n = longestSide + 1;
        static constexpr auto loops = tableOf<n * n>([](auto i) -> void (*)(Op, std::ptrdiff_t, const View&, const Sources&...) {
            constexpr int width = i % n, height = i / n;
            if constexpr (isSmall(width, height))
                return &SmallMatrices<width, height, isTransposed...>::template combine<Op, View, Sources...>;
            else return nullptr;
        });
        const auto isGapless = [=](const auto& matrix) {
            constexpr std::ptrdiff_t size = sizeof(T);
            return areAdjacent<T>(matrix) ? matrix.rowStride == shape.width * size : matrix.elemStride == shape.height * size;
        };
        if (isSmall(shape.width, shape.height) && everyMatrix(isGapless, dst, source...))
            return loops[shape.height * n + shape.width](op, count, dst, source...);
        if (replaceOthers(shape, dst, source...)) return combineSquaresInPlace(op, shape, count, dst, source...);
        if (std::min(shape.width, shape.height) < fullLanes<T>) return combineRowsApart(op, shape, count, dst, source...);
        InSquares<isTransposed...>::combine(op, shape, count, dst, source...);
    }
}

// Large matrices are combined in parts, whose lines stay in the first cache: of 32 columns and rows, or at the end up to so many.
constexpr int32_t mostColumns = 63, mostRows = 64;

// Calls use(first, length) for each part of all columns, or all rows.
template <class Use> void inParts(int32_t all, int32_t most, const Use& use) {
    for (int32_t first = 0, length; first < all; first += length) {
        length = all - first <= most ? all - first : 32;
        use(first, length);
    }
}

// A source, or what it is in order: a single matrix beside an array is written in order once for all members.
template <class Source> struct InOrder {
    const Source& source;

    InOrder(const Source& stored, Shape) : source(stored) {}
};
template <class T> struct InOrder<Single<Matrix<const T>>> {
    Single<Matrix<const T>> source;
    T elements[mostColumns * mostRows];

    InOrder(const Single<Matrix<const T>>& stored, Shape shape) : source(stored) {
        if (areAdjacent<T>(stored)) return;
        const StandardView<T> written = Dense<T>{elements}.view(shape);
        move::copyInAnyOrder(alone(stored), written, shape, 1);
        source = {{written.base, written.rowStride, written.elemStride}};
    }
    InOrder(const InOrder&) = delete;  // `source` is in `elements`
};

template <class Op, class View, class... Sources>
[[gnu::noinline]] void combinePart(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const auto combineInOrder = [&](const auto&... from) { chooseLoop(op, shape, count, dst, from.source...); };
    combineInOrder(InOrder<Sources>(source, shape)...);
}

template <class Op, class View, class... Sources>
void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    if (shape.width <= mostColumns && shape.height <= mostRows) return combinePart(op, shape, count, dst, source...);
    inParts(shape.height, mostRows, [&](int32_t i, int32_t height) {
        inParts(shape.width, mostColumns, [&](int32_t j, int32_t width) {
            const auto partOf = [=](const auto& operand) { return rowsFrom(operand, i).columnsFrom(j); };
            combinePart(op, {width, height}, count, partOf(dst), partOf(source)...);
        });
    });
}

}  // namespace vmkm::elementwise
