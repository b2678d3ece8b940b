// Operands for tests: objects in any description, in blocks of exactly the size that the strides describe, so that an access beyond them
// is a crash, and with known bytes in every gap. At first, the elements are random, and no two objects have the same.
//
//     everywhere([]<class T, As as>() {
//         Objects<T, as, Kind::matrices> src(3, 4, 5), dst(4, 3, 5);  // rows, columns, members
//         ASSERT_EQ(call(VMKM_ARRAYS(vmkmTranspose_ma), src, 4, 3, dst, 5), vmkmOk);
//         expectElements(dst, [&](int k, int i, int j) { return src(k, j, i); });
//         EXPECT_TRUE(src.untouched() && dst.gapsUntouched());
//     });
#pragma once
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <limits>
#include <ostream>
#include <random>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "core.h"
#include "memory.h"
#include "vmkm.h"

template <class T> constexpr bool single = sizeof(T) == 4;
template <class T> constexpr T epsilon = std::numeric_limits<T>::epsilon();

// To compare zeros with their signs, and NaNs.
template <class T> auto bits(T value) { return std::bit_cast<std::conditional_t<single<T>, uint32_t, uint64_t>>(value); }

enum class As { standard, perObject, perElement };  // the descriptions
enum class Kind { matrix, matrices, vector, vectors, constants };

// The next of one sequence for all objects.
inline double randomElement() {
    static std::minstd_rand random;
    return std::uniform_real_distribution<>(-2, 2)(random);
}

struct Gaps {  // in elements, between elements, rows and objects; `shift` moves every block off its alignment, in bytes
    int elem = 0, row = 0, object = 0, shift = 0;
    bool planes = false;  // whether the same elements of all objects follow each other

    friend std::ostream& operator<<(std::ostream& out, const Gaps& gaps) {
        return out << "gaps " << gaps.elem << ' ' << gaps.row << ' ' << gaps.object << (gaps.planes ? ", in planes" : "");
    }
};
constexpr Gaps inPlanes{.elem = 1, .planes = true};

template <class T, As description, Kind kind> class Objects {
public:
    using Element = T;
    static constexpr bool array = kind == Kind::matrices || kind == Kind::vectors || kind == Kind::constants;
    // A single object has the standard description in functions per object, and constants have it in functions per element.
    static constexpr bool alwaysStandard =
        (description == As::perObject && !array) || (description == As::perElement && kind == Kind::constants);
    static constexpr As as = alwaysStandard ? As::standard : description;

    Objects(int rows, int columns, int count, Gaps gaps = {}) : rows(rows), columns(columns), count(count), shift(gaps.shift) {
        elemStride = E * (1 + gaps.elem) * (gaps.planes ? count : 1);
        rowStride = elemStride * columns + E * gaps.row;
        objStride = gaps.planes ? E : rowStride * rows + E * gaps.object;
        const int member = (rows - 1) * rowStride + (columns - 1) * elemStride + E;
        if (as == As::standard) {
            addBlock((count - 1) * objStride + member);
        } else if (as == As::perObject) {
            offset = E * gaps.object;
            for (int k = 0; k < count; ++k) addBlock(offset + member);
        } else {
            offset = E * gaps.object;
            objStride = gaps.planes ? E : E * (1 + gaps.elem);
            for (int p = 0; p < rows * columns; ++p) addBlock(offset + (count - 1) * objStride + E);
        }
        fill(*this, [](int, int, int) { return static_cast<T>(randomElement()); });
        remember();
    }

    T operator()(int k, int i, int j) const { return read(at(k, i, j)); }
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

    void remember() { before = bytes(); }
    T remembered(int k, int i, int j) const {
        const auto [block, byte] = place(k, i, j);
        return read(&before[block][byte]);
    }
    // That since `remember` no byte has changed, or none but the elements.
    bool untouched() const { return bytes() == before; }
    bool gapsUntouched() const {
        std::vector<std::vector<unsigned char>> now = bytes();
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < rows; ++i)
                for (int j = 0; j < columns; ++j) {
                    const auto [block, byte] = place(k, i, j);
                    std::copy_n(&before[block][byte], E, &now[block][byte]);
                }
        return now == before;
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
    static T read(const unsigned char* from) {
        T value;
        std::memcpy(&value, from, E);
        return value;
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

// Sets each element to `value(k, i, j)`: element j of row i of member k.
template <class Operand, class Value> void fill(Operand& operand, const Value& value) {
    for (int k = 0; k < operand.count; ++k)
        for (int i = 0; i < operand.rows; ++i)
            for (int j = 0; j < operand.columns; ++j) operand.set(k, i, j, value(k, i, j));
}

// Gives a single object the elements of member k.
template <class One, class Many> void copyMember(One& one, const Many& many, int k) {
    fill(one, [&](int, int i, int j) { return many(k, i, j); });
}

// That each element has the bits of `expected(k, i, j)`, which may be another operand.
template <class Operand, class Expected> void expectElements(const Operand& operand, const Expected& expected) {
    for (int k = 0; k < operand.count; ++k)
        for (int i = 0; i < operand.rows; ++i)
            for (int j = 0; j < operand.columns; ++j) {
                const typename Operand::Element element = operand(k, i, j), right = expected(k, i, j);
                ASSERT_EQ(bits(element), bits(right))
                    << element << " in place of " << right << ": member " << k << ", row " << i << ", column " << j;
            }
}

// Memory to work in, of exactly the stated size, off any alignment and full of NaNs.
template <class T> class Scratch {
public:
    explicit Scratch(std::size_t bytes) : memory(bytes, 1) { std::fill_n(memory.data, bytes, 0xFF); }
    auto args() const { return std::tuple{reinterpret_cast<T*>(memory.data)}; }

private:
    Memory memory;
};

// The functions of one name: functions.get<T, as>() is the one for an element type and a description.
template <class F, class D, class FL, class DL, class FP, class DP> struct Functions {
    F* f;
    D* d;
    FL* fl;
    DL* dl;
    FP* fp;
    DP* dp;
    template <class T, As as> auto get() const {
        if constexpr (as == As::standard) return pick<single<T>>(f, d);
        else if constexpr (as == As::perObject) return pick<single<T>>(fl, dl);
        else return pick<single<T>>(fp, dp);
    }

private:
    template <bool first, class A, class B> static auto pick(A a, B b) {
        if constexpr (first) return a;
        else return b;
    }
};
#define VMKM_ARRAYS(name) \
    Functions { name##_32f, name##_64f, name##_32f_L, name##_64f_L, name##_32f_P, name##_64f_P }
#define VMKM_SINGLES(name) \
    Functions { name##_32f, name##_64f, name##_32f, name##_64f, name##_32f_P, name##_64f_P }

// The status of a call. One that nobody looks at must be vmkmOk.
class Status {
public:
    explicit Status(vmkmStatusCode code) : code(code) {}
    Status(const Status&) = delete;
    ~Status() {
        if (!isSeen) {
            EXPECT_EQ(code, vmkmOk) << "from a call whose status nobody looks at";
        }
    }
    operator vmkmStatusCode() const {
        isSeen = true;
        return code;
    }

private:
    const vmkmStatusCode code;
    mutable bool isSeen = false;
};

// Calls a C function with its flat argument list, put together from operands, scratch memory and plain arguments.
template <class Operand>
    requires requires(Operand& operand) { operand.args(); }
auto flat(Operand& operand) { return operand.args(); }
template <class Plain>
    requires(!requires(Plain plain) { plain.args(); })
auto flat(Plain plain) { return std::tuple{plain}; }
template <class Function, class... Args> Status call(Function* function, Args&&... args) {
    return Status(std::apply(function, std::tuple_cat(flat(args)...)));
}

// Of the functions of one name, calls the one for the element type and the description of the first operand.
template <class... Pointers, class T, As as, Kind kind, class... Args>
Status call(const Functions<Pointers...>& functions, Objects<T, as, kind>& first, Args&&... args) {
    return call(functions.template get<T, as>(), first, args...);
}

// Runs `[]<class T>() { ... }` for both element types.
template <class Test> void inBothTypes(const Test& test) {
    test.template operator()<float>();
    test.template operator()<double>();
}

// Runs `[]<class T, As as>() { ... }` for both element types and the three descriptions.
template <class Test> void everywhere(const Test& test) {
    inBothTypes([&]<class T>() {
        test.template operator()<T, As::standard>();
        test.template operator()<T, As::perObject>();
        test.template operator()<T, As::perElement>();
    });
}

// The bits of all results, in whose place zeros are left.
template <class T> auto takeBits(std::vector<T>& results) {
    std::vector<decltype(bits(T{}))> all;
    for (T& result : results) all.push_back(bits(std::exchange(result, T{0})));
    return all;
}
template <class T, As as, Kind kind> auto takeBits(Objects<T, as, kind>& results) {
    std::vector<decltype(bits(T{}))> all;
    fill(results, [&](int k, int i, int j) {
        all.push_back(bits(results(k, i, j)));
        return T{0};
    });
    return all;
}

// That a call writes the same bits to its results on one thread and on several.
template <class Call, class... Results> void expectSameOnSeveralThreads(const Call& call, Results&... results) {
    const auto run = [&] {
        (takeBits(results), ...);
        call();
        return std::tuple{takeBits(results)...};
    };
    const auto alone = run();
    onSeveralThreads([&] { EXPECT_TRUE(run() == alone); });
}
