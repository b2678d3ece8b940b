#pragma once
#include <gtest/gtest.h>

#include <bit>
#include <cstdint>
#include <cstring>
#include <random>
#include <tuple>
#include <type_traits>
#include <vector>

#include "memory.h"
#include "vmkm.h"

// Operands for tests: objects in any description, in blocks of exactly the size that the strides describe, so that an access beyond them
// is a crash, and with known bytes in every gap.

template <class T> constexpr bool single = sizeof(T) == 4;

// To compare zeros with their signs, and NaNs.
template <class T> auto bits(T value) { return std::bit_cast<std::conditional_t<single<T>, uint32_t, uint64_t>>(value); }

enum class As { standard, perObject, perElement };
enum class Kind { matrix, matrices, vector, vectors, constants };

struct Gaps {  // in elements, between elements, rows and objects; `shift` moves every block off its alignment, in bytes
    int elem = 0, row = 0, object = 0, shift = 0;
};

template <class T, As description, Kind kind> class Objects {
    static constexpr bool array = kind == Kind::matrices || kind == Kind::vectors || kind == Kind::constants;
    static constexpr As as =
        (description == As::perObject && !array) || (description == As::perElement && kind == Kind::constants) ? As::standard : description;

public:
    Objects(int rows, int columns, int count, Gaps gaps = {}) : rows(rows), columns(columns), count(count), shift(gaps.shift) {
        elemStride = E * (1 + gaps.elem);
        rowStride = elemStride * columns + E * gaps.row;
        objStride = rowStride * rows + E * gaps.object;
        const int member = (rows - 1) * rowStride + (columns - 1) * elemStride + E;
        if (as == As::standard) {
            addBlock((count - 1) * objStride + member);
        } else if (as == As::perObject) {
            offset = E * gaps.object;
            for (int k = 0; k < count; ++k) addBlock(offset + member);
        } else {
            offset = E * gaps.object;
            objStride = E * (1 + gaps.elem);
            for (int p = 0; p < rows * columns; ++p) addBlock(offset + (count - 1) * objStride + E);
        }
        std::minstd_rand random(rows * 64 + columns * 8 + count);
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < rows; ++i)
                for (int j = 0; j < columns; ++j) set(k, i, j, static_cast<T>(std::uniform_real_distribution<>(-2, 2)(random)));
        remember();
    }

    T operator()(int k, int i, int j) const {
        T value;
        std::memcpy(&value, at(k, i, j), E);
        return value;
    }
    void set(int k, int i, int j, T value) { std::memcpy(at(k, i, j), &value, E); }

    // The arguments that describe the objects, in the order of every function.
    auto args() {
        if constexpr (as == As::standard) {
            T* base = reinterpret_cast<T*>(blocks[0].data);
            if constexpr (kind == Kind::matrices) return std::tuple{base, objStride, rowStride, elemStride};
            if constexpr (kind == Kind::matrix) return std::tuple{base, rowStride, elemStride};
            if constexpr (kind == Kind::vectors) return std::tuple{base, objStride, elemStride};
            if constexpr (kind == Kind::vector) return std::tuple{base, elemStride};
            if constexpr (kind == Kind::constants) return std::tuple{base, objStride};
        } else if constexpr (as == As::perObject) {
            if constexpr (kind == Kind::matrices) return std::tuple{table.data(), offset, rowStride, elemStride};
            if constexpr (kind == Kind::vectors) return std::tuple{table.data(), offset, elemStride};
            if constexpr (kind == Kind::constants) return std::tuple{table.data(), offset};
        } else {
            if constexpr (array) return std::tuple{table.data(), offset, objStride};
            else return std::tuple{table.data(), offset};
        }
    }

    void remember() {
        before.clear();
        for (const Memory& block : blocks) before.emplace_back(block.data, block.data + block.size);
    }
    // That since `remember` no byte has changed, or none but the elements.
    bool untouched() const {
        for (std::size_t b = 0; b < blocks.size(); ++b)
            if (std::memcmp(before[b].data(), blocks[b].data, blocks[b].size)) return false;
        return true;
    }
    bool gapsUntouched() {
        const std::vector<std::vector<unsigned char>> now = bytes();
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < rows; ++i)
                for (int j = 0; j < columns; ++j) {
                    const auto [block, byte] = place(k, i, j);
                    std::memcpy(blocks[block].data + byte, before[block].data() + byte, E);
                }
        const bool same = untouched();
        for (std::size_t b = 0; b < blocks.size(); ++b) std::memcpy(blocks[b].data, now[b].data(), blocks[b].size);
        return same;
    }

    int rows, columns, count;
    int32_t objStride, rowStride, elemStride, offset = 0;

private:
    static constexpr int32_t E = sizeof(T);
    std::vector<Memory> blocks;
    std::vector<T*> table;
    std::vector<std::vector<unsigned char>> before;
    int shift;

    void addBlock(int size) {
        blocks.emplace_back(size, shift);
        std::memset(blocks.back().data, 0xA5, size);
        table.push_back(reinterpret_cast<T*>(blocks.back().data));
    }
    std::vector<std::vector<unsigned char>> bytes() const {
        std::vector<std::vector<unsigned char>> all;
        for (const Memory& block : blocks) all.emplace_back(block.data, block.data + block.size);
        return all;
    }
    std::pair<std::size_t, std::size_t> place(int k, int i, int j) const {
        if (as == As::standard) return {0, std::size_t(k) * objStride + i * rowStride + j * elemStride};
        if (as == As::perObject) return {k, offset + i * rowStride + j * elemStride};
        return {i * columns + j, offset + std::size_t(k) * objStride};
    }
    unsigned char* at(int k, int i, int j) const {
        const auto [block, byte] = place(k, i, j);
        return blocks[block].data + byte;
    }
};

// Gives a single object the elements of member k.
template <class One, class Many> void copyMember(One& one, const Many& many, int k) {
    for (int i = 0; i < many.rows; ++i)
        for (int j = 0; j < many.columns; ++j) one.set(0, i, j, many(k, i, j));
}

// Calls a function with its flat argument list, put together from objects and plain arguments.
template <class T, As as, Kind kind> auto flat(Objects<T, as, kind>& objects) { return objects.args(); }
template <class Plain>
    requires(!requires(Plain plain) { plain.args(); })
auto flat(Plain plain) { return std::tuple{plain}; }
template <class Function, class... Args> vmkmStatusCode call(Function* function, Args&&... args) {
    return std::apply(function, std::tuple_cat(flat(args)...));
}

// The functions of one name: family.get<T, as>() is the one for an element type and a description.
template <class F, class D, class FL, class DL, class FP, class DP> struct Family {
    F* f;
    D* d;
    FL* fl;
    DL* dl;
    FP* fp;
    DP* dp;
    template <class T, As as> auto get() const {
        constexpr bool single = std::is_same_v<T, float>;
        if constexpr (as == As::standard) return pick<single>(f, d);
        else if constexpr (as == As::perObject) return pick<single>(fl, dl);
        else return pick<single>(fp, dp);
    }

private:
    template <bool first, class A, class B> static auto pick(A a, B b) {
        if constexpr (first) return a;
        else return b;
    }
};
#define VMKM_ARRAYS(name) \
    Family { name##_32f, name##_64f, name##_32f_L, name##_64f_L, name##_32f_P, name##_64f_P }
#define VMKM_SINGLES(name) \
    Family { name##_32f, name##_64f, name##_32f, name##_64f, name##_32f_P, name##_64f_P }

// Runs `test.template operator()<T, as>()` for both element types and the three descriptions.
template <class Test> void everywhere(const Test& test) {
    const auto descriptions = [&]<class T>() {
        test.template operator()<T, As::standard>();
        test.template operator()<T, As::perObject>();
        test.template operator()<T, As::perElement>();
    };
    descriptions.template operator()<float>();
    descriptions.template operator()<double>();
}
