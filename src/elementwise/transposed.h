#pragma once
#include "elementwise/adjacent.h"
#include "move/transposing.h"

// Matrices of which some are transposed: rows of the results are adjacent elements, and so are rows of each source, or its columns.
namespace vmkm::elementwise {

// ---- The shapes that people use, without gaps, in registers ----

constexpr bool isUsual(Shape shape) {
    const auto [least, most] = std::minmax(shape.width, shape.height);
    return least == most ? least >= 2 && most <= 6 : least == 3 && (most == 4 || most == 6);
}

// Marks a source that is transposed. Of its members, loops need to know where they begin.
template <class T> struct Stored { const T* first; };
template <class T> const T* rowOf(const Stored<T>& matrix) { return matrix.first; }
template <class Source> struct Transposed {
    Source source;

    auto member(std::ptrdiff_t k) const { return Stored{source.member(k).base}; }
};
template <int elements, class Source> auto gapless(const Transposed<Source>& transposed) {
    return Transposed{gapless<elements>(transposed.source)};
}

template <class Source> constexpr bool isTransposed = false;
template <class Source> constexpr bool isTransposed<Transposed<Source>> = true;
template <class T> constexpr bool isTransposed<Number<T>> = true;

template <int width, int height, class M> auto rowInOrder(const M& matrix) { return rowOf(matrix); }
template <int width, int height, class T> auto rowInOrder(const Stored<T>& matrix) {
    using Whole = InRegisters<T, width * height>;
    return move::transposed<width, height, Whole>(
        [=](int r) { return loadWhole<typename Whole::Register>(matrix.first + Whole::first(r)); });
}

// Where all sources are transposed, or numbers, they are combined as they are stored, and the results transposed.
template <int width, int height, class Op, class T, class... Sources> void combineAndTranspose(Op op, T* dst, const Sources&... source) {
    using Whole = InRegisters<T, width * height>;
    const auto resultsAt = [&](std::ptrdiff_t j) { return op(registerOf<Whole::lanes>(rowOf(source), 0, j)...); };
    if constexpr (width % Whole::lanes == 0 && height % Whole::lanes == 0) {
        const auto at = [&](std::ptrdiff_t i, std::ptrdiff_t j) { return resultsAt(i * height + j); };
        move::transposeSquares<T>({height, width}, at, move::storingIn(Matrix<T>{dst, width * sizeof(T), sizeof(T)}));
    } else {
        move::transposed<width, height, Whole>([&](int r) { return resultsAt(Whole::first(r)); }).store(dst);
    }
}
template <int width, int height, class Op, class View, class... Sources>
void combineInRegisters(Op op, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using Whole = InRegisters<typename View::Element, width * height>;
    const auto combineOne = [=](const auto& to, const auto&... from) {
        if constexpr ((isTransposed<Sources> && ...)) combineAndTranspose<width, height>(op, rowOf(to), from...);
        else combineRow<Whole::lanes, Whole::registers>(op, width * height, rowOf(to), rowInOrder<width, height>(from)...);
    };
    constexpr int elements = width * height;
    forEachMemberOf<Whole::registers>(count, combineOne, gapless<elements>(dst),
                                      held<Whole::lanes, Whole::registers>(gapless<elements>(source), elements)...);
}

template <class Op, class View, class... Sources>
void combineMarked(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    static constexpr auto loops = tableOf<5 * 5>([](auto i) -> void (*)(Op, std::ptrdiff_t, const View&, const Sources&...) {
        constexpr int width = 2 + i % 5, height = 2 + i / 5;
        if constexpr (isUsual({width, height})) return &combineInRegisters<width, height, Op, View, Sources...>;
        else return nullptr;
    });
    loops[(shape.height - 2) * 5 + shape.width - 2](op, count, dst, source...);
}

// Finds out which sources are transposed, and marks them. A single one is in order by now.
template <class Op, class View, class X, class T>
void combineUsual(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const X& x, const Number<T>& number) {
    combineMarked(op, shape, count, dst, Transposed<X>{x}, number);
}
template <class Op, class View, class X, class Y>
void combineUsual(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const X& x, const Y& y) {
    constexpr auto isInOrder = isAdjacent<typename View::Element>;
    if constexpr (repeats<Y>) combineMarked(op, shape, count, dst, Transposed<X>{x}, y);
    else if constexpr (repeats<X>) combineMarked(op, shape, count, dst, x, Transposed<Y>{y});
    else if (isInOrder(x)) combineMarked(op, shape, count, dst, x, Transposed<Y>{y});
    else if (isInOrder(y)) combineMarked(op, shape, count, dst, Transposed<X>{x}, y);
    else combineMarked(op, shape, count, dst, Transposed<X>{x}, Transposed<Y>{y});
}

// ---- Others, if all sources are transposed: the results are, in squares that fill registers ----

template <class T> const T* columnOf(const Matrix<const T>& matrix, std::ptrdiff_t j) { return matrix.at(0, j); }
template <class T> T columnOf(const Number<T>& number, std::ptrdiff_t) { return number.value; }

template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineInSquares(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    const auto combineOne = [=](const Matrix<T>& to, const auto&... from) {
        const auto at = [&](std::ptrdiff_t i, std::ptrdiff_t j) { return op(registerOf<fullLanes<T>>(columnOf(from, i), 0, j)...); };
        move::transposeSquares<T>(shape.transposed(), at, move::storingIn(to));
    };
    for (std::ptrdiff_t k = 0; k < count; ++k) combineOne(dst.member(k), source.member(k)...);
}

// ---- Others: what is transposed is written in order first ----

constexpr int32_t side = 32, roomElements = side * side;

template <class Source> struct InOrder {
    const Source& source;

    InOrder(const Source& number, Shape, std::ptrdiff_t) : source(number) {}
};
template <class T> struct InOrder<StandardView<const T>> {
    T written[roomElements];
    StandardView<const T> source;

    InOrder(const StandardView<const T>& array, Shape shape, std::ptrdiff_t count) : source(array) {
        if (isAdjacent<T>(array)) return;
        const StandardView<T> ordered = Dense<T>{written}.view(shape);
        move::transposeMatrices(array.transposed(), ordered, shape.transposed(), count);
        source = {written, ordered.objStride, ordered.rowStride, ordered.elemStride};
    }
};

// A single matrix is written once for all members.
template <class Source> struct SingleInOrder {
    const Source& source;

    SingleInOrder(const Source& array, Shape) : source(array) {}
};
template <class T> struct SingleInOrder<Single<Matrix<const T>>> {
    InOrder<StandardView<const T>> array;
    Single<Matrix<const T>> source;

    SingleInOrder(const Single<Matrix<const T>>& single, Shape shape) : array(alone(single), shape, 1), source{array.source.member(0)} {}
};

// As many members at a time as there is room for, large matrices in pieces.
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineInOrder(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const std::ptrdiff_t members = count > 1 ? std::max<std::ptrdiff_t>(roomElements / shape.elements(), 1) : 1;
    for (std::ptrdiff_t k = 0; k < count; k += members)
        for (int32_t i = 0; i < shape.height; i += side)
            for (int32_t j = 0; j < shape.width; j += side) {
                const Shape piece{std::min(side, shape.width - j), std::min(side, shape.height - i)};
                const std::ptrdiff_t some = std::min(members, count - k);
                combineAdjacent(op, piece, some, partFrom(dst.from(k), i, j),
                                InOrder<Sources>(partFrom(source.from(k), i, j), piece, some).source...);
            }
}

// ---- The choice ----

template <class Op, class View, class... Sources>
void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source);

// Member by member: for what is too large to write it in order at once, or has a pointer for each member.
template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineOneByOne(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    for (std::ptrdiff_t k = 0; k < count; ++k) combineTransposed(op, shape, 1, alone(dst.member(k)), alone(source.member(k))...);
}

template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    const auto isGapless = [=](const auto& matrix) {
        constexpr std::ptrdiff_t size = sizeof(T);
        if constexpr (requires { matrix.objStride; })
            if (count > 1 && matrix.objStride != shape.elements() * size) return false;
        return isAdjacent<T>(matrix) ? matrix.rowStride == shape.width * size : matrix.elemStride == shape.height * size;
    };
    if constexpr ((repeats<Sources> || ...)) {
        const auto isSingleTransposed = []<class Source>(const Source& one) { return repeats<Source> && !isAdjacent<T>(one); };
        if (shape.elements() > roomElements) return combineOneByOne(op, shape, count, dst, source...);
        if (!everyMatrix([=](const auto& one) { return !isSingleTransposed(one); }, source...))
            return combineTransposed(op, shape, count, dst, SingleInOrder<Sources>(source, shape).source...);
        if (everyMatrix(isAdjacent<T>, source...)) return combineAdjacent(op, shape, count, dst, source...);
    }
    const bool areAllTransposed = everyMatrix([](const auto& matrix) { return !isAdjacent<T>(matrix); }, source...);
    if (isUsual(shape) && everyMatrix(isGapless, dst, source...)) combineUsual(op, shape, count, dst, source...);
    else if (areAllTransposed && std::min(shape.width, shape.height) >= fullLanes<T>) combineInSquares(op, shape, count, dst, source...);
    else if constexpr (isStandard<View>) combineInOrder(op, shape, count, dst, source...);
    else combineOneByOne(op, shape, count, dst, source...);
}

}  // namespace vmkm::elementwise
