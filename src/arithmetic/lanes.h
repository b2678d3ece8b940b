#pragma once
#include <emmintrin.h>

#include <cstring>

#include "arithmetic/numbers.h"
#include "frame/views.h"

// Members side by side: a register holds the same element of as many members as it has lanes, so that a computation written for one member
// serves them all, and gives each the bits that it would have alone. Here elements come into such registers, and back to where they were.
namespace vmkm {

// One number, or the same number of several members.
template <class T, int lanes>
using RealOf =
    std::conditional_t<lanes == 1, T, std::conditional_t<(lanes > fullLanes<T>), Twice<Lanes<T, fullLanes<T>>>, Lanes<T, lanes>>>;

// ---- Whole registers ----

// A register, two of them, or another value, that begins at any address.
template <class Value, class T> Value loadRegister(const T* first) {
    if constexpr (requires { Value{}.a; }) {
        using Half = decltype(Value{}.a);
        return {loadRegister<Half>(first), loadRegister<Half>(first + lanesOf<Half>)};
    } else {
        return *reinterpret_cast<const Anywhere<Value>*>(first);  // as `load` does it; here, GCC makes better code of this form
    }
}
template <class T, class Value> void storeRegister(T* first, const Value& value) {
    std::memcpy(static_cast<void*>(first), &value, sizeof value);
}

// Two elements from a on and two from b on.
inline Lanes<float, 4> twoAndTwo(const float* a, const float* b) {
    return __builtin_shufflevector(loadRegister<Lanes<float, 2>>(a), loadRegister<Lanes<float, 2>>(b), 0, 1, 2, 3);
}

// As many registers as they have lanes: lanes and registers exchanged.
inline void transpose(Lanes<float, 4>* v) { _MM_TRANSPOSE4_PS(v[0], v[1], v[2], v[3]); }
inline void transpose(Lanes<double, 2>* v) {
    const Lanes<double, 2> first = __builtin_shufflevector(v[0], v[1], 0, 2);  // which GCC can join with reading them
    v[1] = __builtin_shufflevector(v[0], v[1], 1, 3);
    v[0] = first;
}

// The shuffle of integers writes to another register; that of floats overwrites its operand, which would have to be copied first.
template <int... lane> Lanes<float, 4> pick(Lanes<float, 4> v) {
    return Lanes<float, 4>(__builtin_shuffle(Lanes<int, 4>(v), Lanes<int, 4>{lane...}));
}

// An element for each lane: that of lane l is at `at(l)`.
template <int lanes, class T, class At> RealOf<T, lanes> loadLanes(const At& at) {
    const auto all = [&]<int... lane>(std::integer_sequence<int, lane...>) { return RealOf<T, lanes>{loadRegister<T>(at(lane))...}; };
    return all(std::make_integer_sequence<int, lanes>{});
}

// ---- Elements that lie anywhere: element j of lane l is at `at(l, j)` ----

template <int n, int lanes, class T, class At> void loadApart(RealOf<T, lanes>* elements, const At& at) {
    for (int j = 0; j < n; ++j) elements[j] = loadLanes<lanes, T>([&](int l) { return at(l, j); });
}
template <int n, int lanes, class T, class At> void storeApart(const RealOf<T, lanes>* elements, const At& at) {
    for (int j = 0; j < n; ++j) {
        T* places[lanes];  // found first: after each write, GCC would read the pointers to them again
        for (int l = 0; l < lanes; ++l) places[l] = at(l, j);
        for (int l = 0; l < lanes; ++l) store(places[l], numberOf(l, elements[j]));
    }
}

// ---- Adjacent elements: those of lane l begin at `at(l)` ----
// They come in blocks of as many as a register has lanes, then of two, then of one.

template <int lanes> constexpr int blockOf(int n) {
    if (n >= lanes) return lanes;
    return n >= 2 ? 2 : 1;
}

template <int size, int lanes, class T, class At> void loadBlock(RealOf<T, lanes>* block, const At& at) {
    if constexpr (size == 1) {
        block[0] = loadLanes<lanes, T>(at);
    } else if constexpr (size == lanes) {  // a register from each member, then one for each element
        for (int l = 0; l < lanes; ++l) block[l] = loadRegister<RealOf<T, lanes>>(at(l));
        transpose(block);
    } else {
        const Lanes<T, lanes> low = twoAndTwo(at(0), at(1)), high = twoAndTwo(at(2), at(3));
        block[0] = __builtin_shufflevector(low, high, 0, 2, 4, 6);
        block[1] = __builtin_shufflevector(low, high, 1, 3, 5, 7);
    }
}
template <int size, int lanes, class T, class At> void storeBlock(const RealOf<T, lanes>* block, const At& at) {
    if constexpr (size == 1) {
        storeApart<1, lanes, T>(block, [&](int l, int) { return at(l); });
    } else if constexpr (size == lanes) {
        RealOf<T, lanes> members[lanes];
        for (int j = 0; j < lanes; ++j) members[j] = block[j];
        transpose(members);
        for (int l = 0; l < lanes; ++l) storeRegister(at(l), members[l]);
    } else {
        const __m128 low = _mm_unpacklo_ps(block[0], block[1]), high = _mm_unpackhi_ps(block[0], block[1]);
        _mm_storel_pi(reinterpret_cast<__m64*>(at(0)), low);
        _mm_storeh_pi(reinterpret_cast<__m64*>(at(1)), low);
        _mm_storel_pi(reinterpret_cast<__m64*>(at(2)), high);
        _mm_storeh_pi(reinterpret_cast<__m64*>(at(3)), high);
    }
}

template <int n, int lanes, class T, int first = 0, class At> void loadAdjacent(RealOf<T, lanes>* elements, const At& at) {
    constexpr int size = blockOf<lanes>(n - first);
    loadBlock<size, lanes, T>(elements + first, [&](int l) { return at(l) + first; });
    if constexpr (n > first + size) loadAdjacent<n, lanes, T, first + size>(elements, at);
}
template <int n, int lanes, class T, int first = 0, class At> void storeAdjacent(const RealOf<T, lanes>* elements, const At& at) {
    constexpr int size = blockOf<lanes>(n - first);
    storeBlock<size, lanes, T>(elements + first, [&](int l) { return at(l) + first; });
    if constexpr (n > first + size) storeAdjacent<n, lanes, T, first + size>(elements, at);
}

// ---- Either of them, in any Real: element j of lane l is at `place(l, j)` ----

template <int n, Elements elements, class Real, class Place> void loadElements(Real* values, const Place& place) {
    using T = NumberOf<Real>;
    constexpr int lanes = lanesOf<Real>;
    if constexpr (lanes > fullLanes<T>) {  // two registers
        Lanes<T, lanes / 2> first[n], second[n];
        loadElements<n, elements>(first, place);
        loadElements<n, elements>(second, [&](int l, std::ptrdiff_t j) { return place(lanes / 2 + l, j); });
        for (int j = 0; j < n; ++j) values[j] = {first[j], second[j]};
    } else if constexpr (elements == Elements::adjacent) {
        loadAdjacent<n, lanes, T>(values, [&](int l) { return place(l, 0); });
    } else {
        loadApart<n, lanes, T>(values, place);
    }
}
template <int n, Elements elements, class Real, class Place> void storeElements(const Real* values, const Place& place) {
    using T = NumberOf<Real>;
    constexpr int lanes = lanesOf<Real>;
    if constexpr (lanes > fullLanes<T>) {
        Lanes<T, lanes / 2> first[n], second[n];
        for (int j = 0; j < n; ++j) {
            first[j] = values[j].a;
            second[j] = values[j].b;
        }
        storeElements<n, elements>(first, place);
        storeElements<n, elements>(second, [&](int l, std::ptrdiff_t j) { return place(lanes / 2 + l, j); });
    } else if constexpr (elements == Elements::adjacent) {
        storeAdjacent<n, lanes, T>(values, [&](int l) { return place(l, 0); });
    } else {
        storeApart<n, lanes, T>(values, place);
    }
}

// ---- Rows without gaps between them ----

// Column j of as many rows of `width` elements as a register has lanes, which begin at `rows`. Of floats, up to a width of 3.
template <int width, class Rows> auto columnOf(const Rows& rows, int j) {
    using T = decltype(load(rows));
    static_assert(sizeof(T) == 8 || width <= 3);
    const auto from = [=](int e) {
        auto whole = loadRegister<Lanes<T, fullLanes<T>>>(rows + e);
        if constexpr (sizeof(T) == 8) asm("" : "+x"(whole));  // else GCC reads parts of it again
        return whole;
    };
    if constexpr (width == 1) {
        return from(0);
    } else if constexpr (sizeof(T) == 8) {
        return __builtin_shuffle(from(j & -2), from((j + width) & -2), Lanes<long, 2>{j % 2, 2 + (j + width) % 2});
    } else if constexpr (width == 2) {
        return __builtin_shuffle(from(0), from(4), Lanes<int, 4>{j, j + 2, j + 4, j + 6});
    } else if (j == 2) {
        return __builtin_shufflevector(from(2), from(8), 0, 3, 4, 7);
    } else {  // reads are what takes the time: these columns share two of them
        const auto lastTwoRows = __builtin_shufflevector(from(4), from(8), 2, 3, 5, 6);
        return __builtin_shuffle(from(j), lastTwoRows, Lanes<int, 4>{0, 3, 4 + j, 6 + j});
    }
}

}  // namespace vmkm
