#pragma once
#include "elementwise/rows.h"
#include "move/transposing.h"

// Transposed sources whose elements are adjacent as stored. What is transposed are the sources or, if all of them are to be, the results.
namespace vmkm::elementwise {

template <class... Sources> constexpr bool allTransposed = ((Sources::transposed || Sources::isNumber) && ...);

// Matrices of a known shape, without gaps, in registers.
template <Shape shape, class... Sources> struct Small {
    template <class Op, class Target, class... Walks>
    [[gnu::noinline]] static void combine(Op op, std::ptrdiff_t count, Target dst, Walks... walk) {
        using T = std::remove_pointer_t<decltype(dst.next())>;
        using Whole = InRegisters<T, shape.elements()>;
        const auto held = [](const auto& rows) {
            if constexpr (requires { rows.row; }) return Whole::load(rows.row);
            else return rows;
        };
        [&](auto... rows) __attribute__((always_inline)) {
            repeat<Whole::registers <= 3>(
                count, [&]() __attribute__((always_inline)) { one<Whole>(op, nextRow(dst), nextRow(rows)...); });
        }
        (held(walk)...);
    }

private:
    template <class Whole, class Op, class T, class... Rows> [[gnu::always_inline]] static void one(Op op, T* dst, const Rows&... row) {
        if constexpr (allTransposed<Sources...>) {
            const auto results = [&](int r) __attribute__((always_inline)) { return op(part(row, r, Whole::first(r))...); };
            move::transposed<shape.width, shape.height, Whole>(results).store(dst);
        } else {
            RowOf<Whole::registers>::combine(op, shape.elements(), dst, inOrder<Whole, Sources::transposed>(row)...);
        }
    }
    template <class Whole, bool transposed, class Row> [[gnu::always_inline]] static decltype(auto) inOrder(const Row& row) {
        const auto stored = [&](int r) __attribute__((always_inline)) { return part(row, r, Whole::first(r)); };
        if constexpr (transposed) return move::transposed<shape.width, shape.height, Whole>(stored);
        else return (row);
    }
};

// In squares, member by member. All sources are transposed.
template <class Op, class Target, class... Sources>
void combineInSquares(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    using T = typename Target::T;
    const auto one = [&](const Matrix<T>& to, const auto&... from) __attribute__((always_inline)) {
        const auto at = [&](std::ptrdiff_t i, std::ptrdiff_t j) __attribute__((always_inline)) { return op(part(from.at(0, i), 0, j)...); };
        move::transposeSquares<T>(shape.transposed(), at, move::storingIn(to));
    };
    for (std::ptrdiff_t k = 0; k < count; ++k) one(dst.view.member(k), source.member(k)...);
}

// Memory for a source that is written in order first, as much as stays in the first cache.
constexpr std::ptrdiff_t roomElements = 1024;
template <class T, class Source> struct Room {
    T memory[roomElements];

    Room() {}  // leaves the memory as it is

    decltype(auto) inOrder(const Source& source, Shape shape, std::ptrdiff_t count) {
        if constexpr (Source::transposed) {
            constexpr bool single = Source::role == Role::single;
            const StandardView<T> ordered = Dense<T>{memory}.view(shape);
            move::transposeMatrices(source.view.transposed(), ordered, shape.transposed(), single ? 1 : static_cast<int32_t>(count));
            const StandardView<const T> view{memory, single ? 0 : ordered.objStride, ordered.rowStride, ordered.elemStride};
            return elementwise::Source<Source::role, false, StandardView<const T>>{view};
        } else {
            return (source);
        }
    }
};
template <class Op, class Target, class... Sources>
void combineInOrder(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    const auto inRoom = [&](auto&&... room) { combineAdjacent(op, shape, count, dst, room.inOrder(source, shape, count)...); };
    inRoom(Room<typename Target::T, Sources>()...);
}

// What is too much for the room, half by half.
template <class Op, class Target, class... Sources>
void combineHalves(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    if (shape.elements() * count <= roomElements) return combineInOrder(op, shape, count, dst, source...);
    if (const std::ptrdiff_t half = count / 2) {
        combineHalves(op, shape, half, dst, source...);
        combineHalves(op, shape, count - half, dst.from(half), source.from(half)...);
    } else if (const int32_t columns = (shape.width / 2 + 15) & -16; shape.width > shape.height) {  // whole cache lines
        combineHalves(op, {columns, shape.height}, 1, dst, source...);
        combineHalves(op, {shape.width - columns, shape.height}, 1, dst.partAt(0, columns), source.partAt(0, columns)...);
    } else {
        const int32_t rows = (shape.height / 2 + 15) & -16;
        combineHalves(op, {shape.width, rows}, 1, dst, source...);
        combineHalves(op, {shape.width, shape.height - rows}, 1, dst.partAt(rows, 0), source.partAt(rows, 0)...);
    }
}

// Calls combine() of the shape that the matrices have; false if it is none of these.
template <class Source> bool isGapless(const Source& source, Shape shape) {
    constexpr std::ptrdiff_t size = sizeof(typename Source::T);
    return Source::transposed ? source.elementsFollow(shape.height * size) : source.rowsFollow(shape.width * size);
}
template <Shape... shapes, class Op, class Target, class... Sources>
bool combineSmall(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    if (!isGapless(dst, shape) || !(isGapless(source, shape) && ...)) return false;
    const auto is = [=](Shape one) { return shape.width == one.width && shape.height == one.height; };
    return ((is(shapes) && (Small<shapes, Sources...>::combine(op, count, dst.rows(), source.rows()...), true)) || ...);
}

// False for few elements, which are faster one by one.
template <class Op, class Target, class... Sources>
bool combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    constexpr bool onlySingle = (!(Sources::transposed && Sources::role == Role::each) && ...);
    if (onlySingle && count > 15 && shape.elements() <= roomElements) return combineInOrder(op, shape, count, dst, source...), true;
    if (combineSmall<Shape{2, 2}, Shape{2, 3}, Shape{2, 4}, Shape{3, 2}, Shape{3, 3}, Shape{3, 4}, Shape{3, 6}, Shape{4, 2}, Shape{4, 3},
                     Shape{4, 4}, Shape{5, 5}, Shape{6, 3}, Shape{6, 6}>(op, shape, count, dst, source...))
        return true;
    if constexpr (allTransposed<Sources...>)
        if (std::min(shape.width, shape.height) >= 4) return combineInSquares(op, shape, count, dst, source...), true;
    if (shape.elements() * count < 32) return false;
    return combineHalves(op, shape, count, dst, source...), true;
}

}  // namespace vmkm::elementwise
