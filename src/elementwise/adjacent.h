#pragma once
#include "elementwise/rows.h"

// Matrices whose rows are adjacent elements.
namespace vmkm::elementwise {

// ---- One row of each member ----

template <class Op, class View, class... Sources>
using RowLoop = void(Op, std::ptrdiff_t length, std::ptrdiff_t count, const View& dst, const Sources&... source);

// The row of a single matrix, which stays in registers while members pass. Other sources are read for each.
template <class T, int lanes, int registers> struct HeldRow {
    RealOf<T, lanes> part[registers];

    const HeldRow& member(std::ptrdiff_t) const { return *this; }
};
template <int lanes, int registers, class Source> Source held(const Source& source, std::ptrdiff_t) { return source; }
template <int lanes, int registers, class T>
    requires(registers > 0)
auto held(const Single<Matrix<const T>>& single, std::ptrdiff_t length) {
    HeldRow<T, lanes, registers> row;
    for (int r = 0; r < registers; ++r) row.part[r] = registerOf<lanes>(single.base, r, r < registers - 1 ? r * lanes : length - lanes);
    return row;
}

template <int lanes, int registers, class Op, class View, class... Sources>
void combineRows(Op op, std::ptrdiff_t length, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const auto combineOne = [=](const auto& to, const auto&... from) {
        combineRow<lanes, registers>(op, length, rowOf(to), rowOf(from)...);
    };
    forEachMember<registers>(count, combineOne, dst, held<lanes, registers>(source, length)...);
}

constexpr int registersFor(std::ptrdiff_t elements, int lanes) { return static_cast<int>((elements + lanes - 1) / lanes); }

// The loop for rows of so many elements. Those of 8x8 floats, 6x6 doubles and less, and of short vectors, have loops whose number of
// registers is known: they take up to half the time.
template <class Extent, class Op, class View, class... Sources> RowLoop<Op, View, Sources...>* loopFor(std::ptrdiff_t length) {
    constexpr int lanes = fullLanes<typename View::Element>, longest = std::is_same_v<Extent, Shape> ? 18 * lanes : 12;
    static constexpr auto loops =
        tableOf<registersFor(longest, lanes) + 1>([](auto registers) { return &combineRows<lanes, registers, Op, View, Sources...>; });
    static constexpr RowLoop<Op, View, Sources...>* shortRows[] = {
        &combineRows<1, 1, Op, View, Sources...>, &combineRows<2, 1, Op, View, Sources...>, &combineRows<2, 2, Op, View, Sources...>};
    if (length < lanes) return shortRows[length - 1];
    return loops[length <= longest ? registersFor(length, lanes) : 0];
}

// ---- Short rows without gaps, beside a source that repeats ----
// As many of them as a register has lanes are joined into one row, which fills its registers.

// For vectors of 2 to 6 elements, and matrices of 2 or 3 columns and rows.
constexpr int longestJoined = 3 * 3;
constexpr bool isJoined(bool isMatrix, int length) {
    return isMatrix ? length == 2 * 2 || length == 2 * 3 || length == 3 * 3 : length >= 2 && length <= 6;
}

template <int length, class T> auto joined(const StandardView<T>& rows) {
    return Gapless<fullLanes<std::remove_const_t<T>> * length, T>{rows.base};
}
template <int length, class T> const Number<T>& joined(const Number<T>& number) { return number; }
template <int length, class T> auto joined(const Single<Matrix<const T>>& single) {
    constexpr int lanes = fullLanes<T>;
    HeldRow<T, lanes, length> row;
    forEachConstant<lanes * length>([&](auto e) { row.part[e / lanes][e % lanes] = load(single.base + e % length); });
    return row;
}

// A number for each of the rows that are joined.
template <int length, class T> struct RepeatedNumbers { Lanes<T, fullLanes<T>> numbers; };
template <int length, class T> struct JoinedNumbers {
    const T* first;

    auto member(std::ptrdiff_t k) const {
        return RepeatedNumbers<length, T>{loadRegister<Lanes<T, fullLanes<T>>>(first + k * fullLanes<T>)};
    }
};
template <int length, class T> auto joined(const Numbers<StandardView<const T>>& numbers) {
    return JoinedNumbers<length, T>{numbers.view.base};
}
template <int lanes, int length, class T> auto registerOf(const RepeatedNumbers<length, T>& row, int, std::ptrdiff_t j) {
    constexpr int words = sizeof(T) / 4;
    using Words = Lanes<int, 4>;  // shuffled into another register, without a copy
    Words word;                   // of the numbers, for each word of the register
    for (int w = 0; w < 4; ++w) word[w] = (j + w / words) / length * words + w % words;
    return Lanes<T, lanes>(__builtin_shuffle(Words(row.numbers), word));
}

template <int length, class Extent, class Op, class T, class... Sources>
void combineJoined(Op op, std::ptrdiff_t /*length*/, std::ptrdiff_t count, const StandardView<T>& dst, const Sources&... source) {
    constexpr int lanes = fullLanes<T>;
    const auto combineOne = [=](const auto& to, const auto&... from) {
        combineRow<lanes, length>(op, lanes * length, rowOf(to), rowOf(from)...);
    };
    forEachMember<length>(count / lanes, combineOne, joined<length>(dst), joined<length>(source)...);
    if (const std::ptrdiff_t rest = count % lanes)
        loopFor<Extent, Op, StandardView<T>, Sources...>(length)(op, length, rest, dst.from(count - rest), source.from(count - rest)...);
}

// Whether the members of an array follow each other without gaps.
template <class Source> bool isGapless(const Source& source, std::ptrdiff_t length) {
    if constexpr (requires { source.view; }) return isGapless(source.view, 1);
    else if constexpr (requires { source.objStride; }) return source.objStride == length * std::ptrdiff_t{sizeof(typename Source::Element)};
    else return true;
}

// ---- Rows with gaps between them ----
// One member after the other, in the order of memory: a row of several members, then the next one, takes up to twice as long from beyond
// the first cache.

template <class T> T* rowAt(const Matrix<T>& matrix, std::ptrdiff_t i) { return matrix.at(i, 0); }
template <class T> T rowAt(const Number<T>& number, std::ptrdiff_t) { return number.value; }

// Rows of so many registers. Two to four of them need no loop: it would take up to half of the time. 0 stands for any number.
// Together in one function, all of these would take up to 1.4 times as long.
template <int lanes, int registers, int height, class Op, class View, class... Sources>
[[gnu::noinline]] void combineEachRow(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const auto combineOne = [=](const auto& to, const auto&... from) {
        const auto combineNext = [&](std::ptrdiff_t i) { combineRow<lanes, registers>(op, shape.width, rowAt(to, i), rowAt(from, i)...); };
        if constexpr (height > 0) forEachConstant<height>(combineNext);
        else repeat<4>(shape.height, combineNext);
    };
    forEachMember<0>(count, combineOne, dst, source...);
}

template <class Op, class View, class... Sources>
[[gnu::noinline]] void combineSeparateRows(Op op, Shape shape, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    const auto ofWidth = [&](auto width) {
        constexpr int lanes = std::min(fullLanes<typename View::Element>, width / 2 * 2), registers = registersFor(width, lanes);
        const auto ofHeight = [&](auto height) { combineEachRow<lanes, registers, height>(op, shape, count, dst, source...); };
        if (!withConstant<2, 4>(shape.height, ofHeight)) ofHeight(Constant<0>());
    };
    if (withConstant<2, 8>(shape.width, ofWidth)) return;
    // Longer rows would take up to 1.4 times as long if the number of their registers was not known.
    constexpr int lanes = fullLanes<typename View::Element>;
    const auto ofRegisters = [&](auto registers) { combineEachRow<lanes, registers, 0>(op, shape, count, dst, source...); };
    if (!withConstant<3, 8>(registersFor(shape.width, lanes), ofRegisters)) ofRegisters(Constant<0>());
}

// ---- The choice ----

template <class Op, class Extent, class View, class... Sources>
[[gnu::noinline]] void combineAdjacent(Op op, Extent extent, std::ptrdiff_t count, const View& dst, const Sources&... source) {
    using T = typename View::Element;
    constexpr bool matrices = std::is_same_v<Extent, Shape>;
    const Shape shape = extent;
    const std::ptrdiff_t row = shape.width * std::ptrdiff_t{sizeof(T)}, length = shape.elements();
    if constexpr (matrices)
        if (shape.height > 1 && !everyMatrix([=](const auto& matrix) { return matrix.rowStride == row; }, dst, source...))
            return combineSeparateRows(op, shape, count, dst, source...);
    if constexpr (isStandard<View> && (repeats<Sources> || ...)) {
        static constexpr auto loops = tableOf<longestJoined + 1>([](auto n) -> RowLoop<Op, View, Sources...>* {
            if constexpr (isJoined(matrices, n)) return &combineJoined<n, Extent, Op, T, Sources...>;
            else return nullptr;
        });
        if (length <= longestJoined && loops[length] && count >= 8 && isGapless(dst, length) && (isGapless(source, length) && ...))
            return loops[length](op, length, count, dst, source...);
    }
    loopFor<Extent, Op, View, Sources...>(length)(op, length, count, dst, source...);
}

}  // namespace vmkm::elementwise
