#pragma once
#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "arithmetic/numbers.h"
#include "frame/views.h"

// Members side by side: a register holds the same element of as many members as it has lanes, so that a computation written for one member
// serves them all, and gives each the bits that it would have alone. Here elements come into such registers, and back to where they were.
namespace vmkm {

// One number, or the same number of several members.
template <class T, int lanes>
using RealOf = std::conditional_t<lanes == 1, T, std::conditional_t<(lanes > fullLanes<T>), Several<T>, Vector<T, lanes>>>;

// ---- Whole registers ----

// A value that begins at any address.
template <class Value, class T> Value loadWhole(const T* first) {
    struct [[gnu::packed, gnu::may_alias]] Anywhere {  // as `load` does it; here, GCC makes better code of this form
        Value value;
    };
    return reinterpret_cast<const Anywhere*>(first)->value;
}
template <class T, class Value> void storeWhole(T* first, const Value& value) {
    std::memcpy(static_cast<void*>(first), &value, sizeof value);
}

// As many registers as they have lanes: lanes and registers exchanged.
inline void transpose(Vector<float, 4>* v) { _MM_TRANSPOSE4_PS(v[0], v[1], v[2], v[3]); }
template <class Pair> void transpose(Pair* v) {
    const Pair first = __builtin_shufflevector(v[0], v[1], 0, 2);
    v[1] = __builtin_shufflevector(v[0], v[1], 1, 3);
    v[0] = first;
}

// As integers, the lanes are shuffled into another register: no copy is needed to keep them.
template <int... lane> Vector<float, 4> pick(Vector<float, 4> v) {
    return Vector<float, 4>(__builtin_shuffle(Vector<int, 4>(v), Vector<int, 4>{lane...}));
}

// ---- Elements that lie anywhere: element j of lane l is at `at(l, j)` ----

template <int n, int lanes, class T, class At> void load(RealOf<T, lanes>* elements, const At& at) {
    const auto all = [&]<int... lane>(int j, std::integer_sequence<int, lane...>) { return RealOf<T, lanes>{load(at(lane, j))...}; };
    for (int j = 0; j < n; ++j) elements[j] = all(j, std::make_integer_sequence<int, lanes>{});
}
template <int n, int lanes, class T, class At> void store(const RealOf<T, lanes>* elements, const At& at) {
    for (int j = 0; j < n; ++j)
        if constexpr (lanes == 1) store(at(0, j), elements[j]);
        else
            for (int l = 0; l < lanes; ++l) store(at(l, j), T{elements[j][l]});
}

// ---- Adjacent elements: those of lane l begin at `at(l)` ----

// They come in blocks of as many columns as a register has lanes, then of two, then of one. A block is read into `columns` registers, each
// with the elements of one lane after those of another, and then put in order: column j into register j.
template <int lanes> constexpr int blockOf(int columns) { return columns >= lanes ? lanes : columns >= 2 && lanes > 2 ? 2 : 1; }

// Two elements from a on and two from b on.
inline Vector<float, 4> twoAndTwo(const float* a, const float* b) {
    return __builtin_shufflevector(loadWhole<Vector<float, 2>>(a), loadWhole<Vector<float, 2>>(b), 0, 1, 2, 3);
}
// Register r of a block.
template <int columns, int lanes, class T, class At> RealOf<T, lanes> loadOfBlock(int r, const At& at) {
    if constexpr (columns == lanes) return loadWhole<RealOf<T, lanes>>(at(r));
    else if constexpr (columns == 2) return twoAndTwo(at(2 * r), at(2 * r + 1));
    else {
        const auto column = [&]<int... lane>(std::integer_sequence<int, lane...>) { return RealOf<T, lanes>{loadWhole<T>(at(lane))...}; };
        return column(std::make_integer_sequence<int, lanes>{});
    }
}
template <int columns, class Register> void partBlock(Register* block) {
    if constexpr (columns == 1) return;
    else if constexpr (sizeof *block == columns * sizeof block[0][0]) transpose(block);
    else {
        const Register first = __builtin_shufflevector(block[0], block[1], 0, 2, 4, 6);
        block[1] = __builtin_shufflevector(block[0], block[1], 1, 3, 5, 7);
        block[0] = first;
    }
}

template <int n, int lanes, class T, class At> void loadAdjacent(RealOf<T, lanes>* elements, const At& at) {
    constexpr int columns = blockOf<lanes>(n);
    for (int r = 0; r < columns; ++r) elements[r] = loadOfBlock<columns, lanes, T>(r, at);
    partBlock<columns>(elements);
    if constexpr (n > columns) loadAdjacent<n - columns, lanes, T>(elements + columns, [&](int l) { return at(l) + columns; });
}

template <int n, int lanes, class T, class At> void storeAdjacent(const RealOf<T, lanes>* elements, const At& at) {
    constexpr int columns = blockOf<lanes>(n);
    if constexpr (columns == 1) {
        store<n, lanes, T>(elements, [&](int l, int j) { return at(l) + j; });
        return;
    } else if constexpr (columns == lanes) {
        RealOf<T, lanes> rows[lanes];
        std::copy_n(elements, lanes, rows);
        transpose(rows);
        for (int l = 0; l < lanes; ++l) storeWhole(at(l), rows[l]);
    } else {  // two of each lane
        const __m128 low = _mm_unpacklo_ps(elements[0], elements[1]), high = _mm_unpackhi_ps(elements[0], elements[1]);
        _mm_storel_pi(reinterpret_cast<__m64*>(at(0)), low);
        _mm_storeh_pi(reinterpret_cast<__m64*>(at(1)), low);
        _mm_storel_pi(reinterpret_cast<__m64*>(at(2)), high);
        _mm_storeh_pi(reinterpret_cast<__m64*>(at(3)), high);
    }
    if constexpr (n > columns) storeAdjacent<n - columns, lanes, T>(elements + columns, [&](int l) { return at(l) + columns; });
}

// ---- Rows without gaps between them ----

// Column j of as many rows as a register has lanes, in two reads and a shuffle; of floats, up to three in a row.
template <int width, class Rows> auto columnOf(const Rows& rows, int j) {
    using T = decltype(load(rows));
    const auto from = [=](int e) {
        auto whole = loadWhole<Vector<T, fullLanes<T>>>(rows + e);
        if constexpr (sizeof(T) == 8) asm("" : "+x"(whole));  // else GCC reads parts of it again
        return whole;
    };
    if constexpr (width == 1) return from(0);
    else if constexpr (sizeof(T) == 8)
        return __builtin_shuffle(from(j & -2), from((j + width) & -2), Vector<long, 2>{j % 2, 2 + (j + width) % 2});
    else if constexpr (width == 2) return __builtin_shuffle(from(0), from(4), Vector<int, 4>{j, j + 2, j + 4, j + 6});
    else return __builtin_shufflevector(from(j), from(j + 6), 0, 3, 4, 7);
}

}  // namespace vmkm
