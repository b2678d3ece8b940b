#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "elementwise/sources.h"

// Loops over rows of adjacent elements. An operation takes a vector of elements of each source, in the order of its arguments. A source may
// be overwritten: each result is stored before more is read, and where registers overlap, the last one is computed first.
namespace vmkm::elementwise {

// Register r of a row, which begins with element j. A row is an address, registers, or a number that stands for each element.
template <class T> [[gnu::always_inline]] inline auto part(const T* row, int, std::ptrdiff_t j) {
    return loadWhole<Vector<T, fullLanes<T>>>(row + j);
}
template <class T, int n> [[gnu::always_inline]] inline auto part(const InRegisters<T, n>& row, int r, std::ptrdiff_t) {
    return row.part[r];
}
template <std::floating_point T> T part(T number, int, std::ptrdiff_t) { return number; }

// Two elements, or one, of a row that does not fill a register.
template <int some, class T> [[gnu::always_inline]] inline auto few(const T* row, int j) { return loadWhole<RealOf<T, some>>(row + j); }
template <int some, class T, int n> [[gnu::always_inline]] inline auto few(const InRegisters<T, n>& row, int j) {
    if constexpr (some == 2) return __builtin_shufflevector(row.part[0], row.part[0], 0, 1);
    else return T{row.part[0][j]};
}
template <int, std::floating_point T> T few(T number, int) { return number; }

// Rows by what is known about them: the number of elements, that of registers, or nothing. `load` keeps a row that all results share.
template <int length> struct ShortRow {
    static constexpr bool inPairs = true;

    template <class T> static auto load(const T* row, std::ptrdiff_t) { return InRegisters<T, length>::load(row); }

    template <class Op, class T, class... Rows>
    [[gnu::always_inline]] static void combine(Op op, std::ptrdiff_t, T* dst, const Rows&... row) {
        if constexpr (length >= 2) storeWhole(dst, op(few<2>(row, 0)...));
        if constexpr (length % 2) storeWhole(dst + length - 1, op(few<1>(row, length - 1)...));
    }
};
template <int registers> struct RowOf {
    static constexpr bool inPairs = registers <= 3;

    template <class T> static auto load(const T* row, std::ptrdiff_t length) {
        return InRegisters<T, registers * fullLanes<T>>::load(row, length);
    }
    template <class Op, class T, class... Rows>
    [[gnu::always_inline]] static void combine(Op op, std::ptrdiff_t length, T* dst, const Rows&... row) {
        constexpr int lanes = fullLanes<T>, last = registers - 1;
        const auto end = op(part(row, last, length - lanes)...);
        forEachConstant<last>([&](auto r) __attribute__((always_inline)) { storeWhole(dst + r * lanes, op(part(row, r, r * lanes)...)); });
        storeWhole(dst + length - lanes, end);
    }
};
struct LongRow {
    static constexpr bool inPairs = false;

    template <class T> static const T* load(const T* row, std::ptrdiff_t) { return row; }

    template <class Op, class T, class... Rows>
    [[gnu::always_inline]] static void combine(Op op, std::ptrdiff_t length, T* dst, const Rows&... row) {
        constexpr int lanes = fullLanes<T>;
        const std::ptrdiff_t last = length - lanes;
        const auto next = [&](std::ptrdiff_t j) __attribute__((always_inline)) { storeWhole(dst + j, op(part(row, 0, j)...)); };
        const auto end = op(part(row, 0, last)...);
        std::ptrdiff_t j = 0;
        for (; j + 7 * lanes < last; j += 8 * lanes)
            forEachConstant<8>([&](auto r) __attribute__((always_inline)) { next(j + r * lanes); });
        for (; j < last; j += lanes) next(j);
        storeWhole(dst + last, end);
    }
};

// Calls `use` with the kind of a row of so many elements.
template <class T, class Use> [[gnu::always_inline]] inline void withRow(std::ptrdiff_t length, const Use& use) {
    constexpr int lanes = fullLanes<T>;
    const auto ofLength = [&](auto n) __attribute__((always_inline)) { use(ShortRow<n>()); };
    const auto ofRegisters = [&](auto n) __attribute__((always_inline)) { use(RowOf<n>()); };
    if (length < lanes) withConstant<1, lanes - 1>(length, ofLength);
    else if (length > 9 * lanes || !withConstant<1, 9>((length + lanes - 1) / lanes, ofRegisters)) use(LongRow());
}

// The next row of a walk. A single row is the same each time.
template <class T> [[gnu::always_inline]] inline T* nextRow(Steps<T>& rows) { return rows.next(); }
template <class T> [[gnu::always_inline]] inline T* nextRow(Listed<T>& rows) { return rows.next(); }
template <class Walk> [[gnu::always_inline]] inline auto nextRow(Numbers<Walk>& numbers) { return load(numbers.walk.next()); }
template <class T> T nextRow(Number<T> number) { return number.value; }
template <class T> [[gnu::always_inline]] inline const T& nextRow(const T& row) { return row; }

// Short rows take 0.6 of the time in pairs.
template <bool inPairs, class Next> [[gnu::always_inline]] inline void repeat(std::ptrdiff_t count, const Next& next) {
    if constexpr (inPairs)
        for (; count > 1; count -= 2) next(), next();
    for (; count > 0; --count) next();
}

template <class Row, class Op, class Target, class... Walks>
[[gnu::noinline]] void combineRows(Row, Op op, std::ptrdiff_t length, std::ptrdiff_t count, Target dst, Walks... walk) {
    const auto held = [=]<class Walk>(const Walk& rows) {
        if constexpr (requires { rows.row; }) return Row::load(rows.row, length);
        else return rows;
    };
    [&](auto... rows) __attribute__((always_inline)) {
        repeat<Row::inPairs>(
            count, [&]() __attribute__((always_inline)) { Row::combine(op, length, nextRow(dst), nextRow(rows)...); });
    }
    (held(walk)...);
}

// All in one row.
template <class Op, class T, class... Rows> [[gnu::noinline]] void combineRun(Op op, std::ptrdiff_t length, T* dst, Rows... row) {
    if (length >= fullLanes<T>) LongRow::combine(op, length, dst, row...);
    else withConstant<1, fullLanes<T> - 1>(length, [&](auto n) { ShortRow<n>::combine(op, n, dst, row...); });
}

// Short rows that follow each other, beside something that repeats: as many as a register has lanes fill `length` registers.
template <int length, class T> struct Together {
    static constexpr int lanes = fullLanes<T>;
    using Row = InRegisters<T, length * lanes>;

    static Steps<const T> walk(Steps<const T> rows) { return {rows.at, lanes * rows.stride}; }
    static Number<T> walk(Number<T> number) { return number; }
    static Numbers<Steps<const T>> walk(Numbers<Steps<const T>> numbers) { return numbers; }
    [[gnu::always_inline]] static Row walk(Same<T> same) {
        Row row;
        for (int e = 0; e < length * lanes; ++e) row.part[e / lanes][e % lanes] = load(same.row + e % length);
        return row;
    }

    template <class Walk> [[gnu::always_inline]] static decltype(auto) next(Walk& rows) { return nextRow(rows); }
    [[gnu::always_inline]] static Row next(Numbers<Steps<const T>>& numbers) {
        const auto all = loadWhole<Vector<T, lanes>>(numbers.walk.at);
        numbers.walk.at += lanes;
        Row row;
        forEachConstant<length>([&](auto r) __attribute__((always_inline)) {
            constexpr int e = r * lanes;
            if constexpr (lanes == 2) row.part[r] = __builtin_shufflevector(all, all, e / length, (e + 1) / length);
            else row.part[r] = pick<e / length, (e + 1) / length, (e + 2) / length, (e + 3) / length>(all);
        });
        return row;
    }
};
template <int length, class Op, class T, class... Walks>
[[gnu::noinline]] void combineTogether(Op op, std::ptrdiff_t count, T* dst, Walks... walk) {
    using Of = Together<length, T>;
    [&](auto... rows) __attribute__((always_inline)) {
        repeat<RowOf<length>::inPairs>(
            count / Of::lanes, [&]() __attribute__((always_inline)) {
                RowOf<length>::combine(op, length * Of::lanes, dst, Of::next(rows)...);
                dst += length * Of::lanes;
            });
    }
    (Of::walk(walk)...);
}

// Matrices whose rows are adjacent elements. Those without gaps are one row each. Of others, the rows of each are an array, or each row
// goes through all members.
template <class Op, class Target, class... Sources>
void combineAdjacent(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    using T = typename Target::T;
    constexpr std::ptrdiff_t lanes = fullLanes<T>, block = 64;  // members in the first cache
    const auto combineRow = [&](std::ptrdiff_t i, std::ptrdiff_t length, std::ptrdiff_t k, std::ptrdiff_t members) {
        withRow<T>(length, [&](auto row) { combineRows(row, op, length, members, dst.from(k).rows(i), source.from(k).rows(i)...); });
    };
    const std::ptrdiff_t row = shape.width * sizeof(T), all = row * shape.height;
    if (shape.height > 1 && !(dst.rowsFollow(row) && (source.rowsFollow(row) && ...))) {
        if (count < shape.height) {
            for (std::ptrdiff_t k = 0; k < count; ++k)
                combineAdjacent(op, Shape{shape.width, 1}, shape.height, dst.rowsAsArray(k), source.rowsAsArray(k)...);
            return;
        }
        for (std::ptrdiff_t k = 0; k < count; k += block)
            for (std::ptrdiff_t i = 0; i < shape.height; ++i) combineRow(i, shape.width, k, std::min(block, count - k));
        return;
    }
    const std::ptrdiff_t length = shape.elements();
    std::ptrdiff_t done = 0;
    if constexpr (isStandard<decltype(dst.view)> && (Sources::repeats || ...))
        if (count >= 2 * lanes && dst.membersFollow(all) && (source.membersFollow(all) && ...)) {
            const std::ptrdiff_t whole = count - count % lanes;
            if (withConstant<2, 9>(length, [&](auto n) { combineTogether<n>(op, whole, dst.view.base, source.rows()...); })) done = whole;
        }
    if (done < count) combineRow(0, length, done, count - done);
}

}  // namespace vmkm::elementwise
