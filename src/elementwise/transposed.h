#pragma once
#include <tuple>

#include "elementwise/adjacent.h"
#include "move/transposing.h"

// Matrices of which some are transposed: rows of the results are adjacent elements, and so are rows of each source, or its columns.
// Small ones are transposed in registers. Others are written in order first, and then combined as matrices of adjacent elements.
namespace vmkm::elementwise {

// ---- Usual shapes without gaps: a whole matrix in registers ----
// In blocks, as below, they take 1.2 to 2.8 times as long.

// Behind pointers, it pays for fewer shapes.
template <class View> constexpr bool isWhole(Shape shape) {
    return isUsual(shape) && (isStandard<View> || std::max(shape.width, shape.height) <= 6);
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
        if constexpr ((isTransposed && ...)) {  // only the results have to be transposed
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
        forEachMemberOf<Whole::registers>(count, one, dst, held<Whole::lanes, Whole::registers>(source, width * height)...);
    }

    template <class Op, class View, class... Sources>
    static void combine(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
        constexpr int n = longestUsual + 1;
        static constexpr auto loops = tableOf<n * n>([](auto i) -> void (*)(Op, std::ptrdiff_t, const View&, const Sources&...) {
            constexpr int width = i % n, height = i / n;
            if constexpr (isWhole<View>({width, height})) return &combineShape<width, height, Op, View, Sources...>;
            else return nullptr;
        });
        loops[shape.height * n + shape.width](op, count, dst, source...);
    }
};

// Finds out which sources are transposed: at least one is, but no single matrix beside an array (see `singleInOrder`). A number counts
// as transposed. Numbers, one for each member, have no loop here: no function has them beside transposed matrices.
template <bool... isTransposed, class Op, class View, class... Sources>
void combineWhole(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    constexpr std::size_t known = sizeof...(isTransposed);
    if constexpr (known < sizeof...(Sources)) {
        const auto& next = std::get<known>(std::tie(source...));
        if constexpr (requires { next.elemStride; })
            if (isAdjacent<typename View::Element>(next)) return combineWhole<isTransposed..., false>(op, shape, count, dst, source...);
        combineWhole<isTransposed..., true>(op, shape, count, dst, source...);
    } else if constexpr ((isTransposed || ...) && !((isTransposed && repeats<Sources>) || ...)) {
        WholeMatrices<isTransposed...>::combine(op, shape, count, dst, source...);
    } else {
        __builtin_unreachable();  // where the sanitized tests stop
    }
}

// ---- Others: in blocks, which are written in order first ----

// Room for the members of a block, which stay in the first cache.
constexpr int32_t mostElements = 1024, mostMembers = 64;
template <class T> struct Room {
    T elements[mostElements];
    T* members[mostMembers];  // where each begins

    Room() {}  // leaves them as they are
};

// Members that are written there, in a view like that of an operand.
template <class Element, class T, class U>
StandardView<Element> viewLike(const StandardView<U>&, const StandardView<T>& written, Room<T>&, std::ptrdiff_t) {
    return {written.base, written.objStride, written.rowStride, written.elemStride};
}
template <class Element, class T, class U>
PerObjectView<Element> viewLike(const PerObjectView<U>&, const StandardView<T>& written, Room<T>& room, std::ptrdiff_t count) {
    for (std::ptrdiff_t k = 0; k < count; ++k) room.members[k] = written.member(k).base;
    return {room.members, 1, 0, written.rowStride, written.elemStride};
}

template <class Source, class T> Source inOrder(const Source& source, Shape shape, std::ptrdiff_t count, Room<T>&& room) {
    if constexpr (requires { source.elemStride; })
        if (!isAdjacent<T>(source)) {
            const StandardView<T> written = Dense<T>{room.elements}.view(shape);
            move::transposeMatrices(source.transposed(), written, shape.transposed(), count);
            return viewLike<const T>(source, written, room, count);
        }
    return source;
}

template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineBlock(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    const auto isTransposed = [](const auto& matrix) { return !isAdjacent<T>(matrix); };
    if (!everyMatrix(isTransposed, source...)) return combineAdjacent(op, shape, count, dst, inOrder(source, shape, count, Room<T>())...);
    Room<T> room;  // only the results have to be transposed
    const StandardView<T> results = Dense<T>{room.elements}.view(shape.transposed());
    combineAdjacent(op, shape.transposed(), count, viewLike<T>(dst, results, room, count), source.transposed()...);
    move::transposeMatrices(viewLike<const T>(dst, results, room, count), dst, shape.transposed(), count);
}

// Parts of a large matrix.
template <class Op, class View, class... Sources> void combineInParts(Op op, Shape shape, const View& dst, const Sources&... source) {
    constexpr int32_t side = 32;
    static_assert(side * side <= mostElements);
    for (int32_t i = 0; i < shape.height; i += side)
        for (int32_t j = 0; j < shape.width; j += side) {
            const Shape part{std::min(side, shape.width - j), std::min(side, shape.height - i)};
            combineBlock(op, part, 1, rowsFrom(dst.columnsFrom(j), i), rowsFrom(source.columnsFrom(j), i)...);
        }
}

template <class Op, class View, class... Sources>
void combineInBlocks(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    if (shape.elements() > mostElements) {
        for (std::ptrdiff_t k = 0; k < count; ++k) combineInParts(op, shape, alone(dst.member(k)), alone(source.member(k))...);
        return;
    }
    const std::ptrdiff_t block = std::min<std::ptrdiff_t>(mostMembers, mostElements / shape.elements());
    for (std::ptrdiff_t k = 0; k < count; k += block) combineBlock(op, shape, std::min(block, count - k), dst.from(k), source.from(k)...);
}

// ---- The choice ----

// A single matrix beside an array is written in order once for all members, if it has room.
template <class Source, class T> const Source& singleInOrder(const Source& source, Shape, Room<T>&&) { return source; }
template <class T> Single<Matrix<const T>> singleInOrder(const Single<Matrix<const T>>& single, Shape shape, Room<T>&& room) {
    if (isAdjacent<T>(single) || shape.elements() > mostElements) return single;
    const StandardView<T> written = Dense<T>{room.elements}.view(shape);
    move::transposeMatrices(alone(single).transposed(), written, shape.transposed(), 1);
    return {{written.base, written.rowStride, written.elemStride}};
}

template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineByShape(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    const auto isGapless = [=](const auto& matrix) {
        constexpr std::ptrdiff_t size = sizeof(T);
        return isAdjacent<T>(matrix) ? matrix.rowStride == shape.width * size : matrix.elemStride == shape.height * size;
    };
    if constexpr ((repeats<Sources> || ...))
        if (everyMatrix(isAdjacent<T>, source...)) return combineAdjacent(op, shape, count, dst, source...);
    if (!isWhole<View>(shape) || !everyMatrix(isGapless, dst, source...))
        return combineInBlocks(op, shape, count, dst, arrayLike<View>(source)...);
    if constexpr (isStandard<View>) combineWhole(op, shape, count, dst, source...);  // with a single matrix in registers
    else combineWhole(op, shape, count, dst, arrayLike<View>(source)...);
}

template <class Op, class View, class... Sources>
void combineTransposed(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    combineByShape(op, shape, count, dst, singleInOrder(source, shape, Room<typename View::Element>())...);
}

}  // namespace vmkm::elementwise
