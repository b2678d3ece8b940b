#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "elementwise/operands.h"

// Rows of adjacent elements, and the loop over the members. An operation takes a register of each source, or an element, in the order of
// its arguments. A source may be overwritten: what is read again is read before it is stored.
namespace vmkm::elementwise {

// Register r of a row, which begins with element j. A row is an address, or in registers already, or a number that stands for each element.
template <int lanes, class T> auto registerOf(const T* row, int, std::ptrdiff_t j) { return loadRegister<RealOf<T, lanes>>(row + j); }
template <int lanes, std::floating_point T> T registerOf(T number, int, std::ptrdiff_t) { return number; }
template <int lanes, class Row>
    requires requires(Row row) { row.part; }
auto registerOf(const Row& row, int r, std::ptrdiff_t) { return row.part[r]; }

// A row that fills a register, or so many, of which the last one overlaps the one before; 0 stands for any number. That last one
// is computed before anything is stored: in place, what it shares with the one before would be overwritten by then.
template <int lanes, int registers, class Op, class T, class... Rows>
void combineRow(Op op, std::ptrdiff_t length, T* dst, const Rows&... row) {
    const auto results = [&](int r, std::ptrdiff_t j) { return RealOf<T, lanes>(op(registerOf<lanes>(row, r, j)...)); };
    const std::ptrdiff_t last = length - lanes;
    const auto end = results(std::max(registers - 1, 0), last);
    if constexpr (registers > 0) {
        forEachConstant<registers - 1>([&](auto r) { storeRegister(dst + r * lanes, results(r, r * lanes)); });
    } else {
        static_assert(!(requires { row.part; } || ...), "which register comes next is known only where they are counted");
        std::ptrdiff_t j = 0;
        for (; j + 7 * lanes < last; j += 8 * lanes)
            forEachConstant<8>([&](auto r) { storeRegister(dst + j + r * lanes, results(0, j + r * lanes)); });
        for (; j < last; j += lanes) storeRegister(dst + j, results(0, j));
    }
    storeRegister(dst + last, end);
}

// All elements of all members in one row.
template <class Op, class T, class... Rows> [[gnu::noinline]] void combineRun(Op op, std::ptrdiff_t length, T* dst, Rows... row) {
    if (length >= fullLanes<T>) return combineRow<fullLanes<T>, 0>(op, length, dst, row...);
    for (std::ptrdiff_t j = 0; j < length; ++j) store(dst + j, op(registerOf<1>(row, 0, j)...));
}

// The first row of a member, or its number.
template <class T> T* rowOf(const Matrix<T>& matrix) { return matrix.base; }
template <class T> T rowOf(const Number<T>& number) { return number.value; }
template <class Row> const Row& rowOf(const Row& row) { return row; }

// In each round of a loop over members of so many registers, or any number: 0.
constexpr int membersAtOnce(int registers) {
    if (registers == 1) return 4;
    return registers >= 2 && registers <= 4 ? 2 : 1;
}

// Calls one(dst, source...) with every member, which has so many registers, or any number: 0. The operands are copies, which stay in
// registers: a store might change what a reference refers to.
template <int registers, class One, class View, class... Sources>
void forEachMember(std::ptrdiff_t count, const One& one, View dst, Sources... source) {
    repeat<membersAtOnce(registers)>(count, [&](std::ptrdiff_t k) { one(dst.member(k), source.member(k)...); });
}

// An array without gaps, whose members GCC knows to be so many elements apart.
template <int elements, class T> struct Gapless {
    T* first;

    Matrix<T> member(std::ptrdiff_t k) const { return {first + k * elements, 0, 0}; }
};

}  // namespace vmkm::elementwise
