#pragma once
#include <cstdint>
#include <cstring>
#include <utility>

#include "arithmetic/constants.h"
#include "arithmetic/lanes.h"
#include "frame/operands.h"

// Copies matrices from any view into any other. Overlapping operands get what copying in order gives: object by object,
// row by row, each element written before the next is read.
namespace vmkm::move {

// Where the elements of a row are, one after another.
template <class T> struct Steps {
    T* at;
    std::ptrdiff_t stride;

    T* next() { return std::exchange(at, shifted(at, stride)); }
    T* after(std::ptrdiff_t n) const { return inOwnRegister(shifted(at, n * stride)); }
};
template <class T> struct Entries {
    T* const* at;
    std::ptrdiff_t step, offset;

    T* next() { return shifted(*std::exchange(at, at + step), offset); }
    T* const* after(std::ptrdiff_t n) const { return inOwnRegister(at + n * step); }
};
template <class T> Steps<T> row(const Matrix<T>& matrix, std::ptrdiff_t i) { return {matrix.at(i, 0), matrix.elemStride}; }
template <class T> Entries<T> row(const PerElementMatrix<T>& matrix, std::ptrdiff_t i) {
    return {matrix.elements + i * matrix.rowStep, matrix.elemStep, matrix.offset};
}

// `known`: the number of elements at compile time, or 0.
template <int known, class Source, class Target> void copyRow(Source src, Target dst, std::ptrdiff_t elements) {
    if constexpr (known > 0) elements = known;
#pragma GCC unroll 6
    for (; elements > 0; --elements) {
        const auto element = load(src.next());
        store(dst.next(), element);
    }
}
template <class T> [[gnu::noinline, gnu::cold]] void copyOneByOne(const T* src, T* dst, std::ptrdiff_t elements) {
    copyRow<0>(Steps<const T>{src, sizeof(T)}, Steps<T>{dst, sizeof(T)}, elements);
}

// Adjacent elements. Reading them all before writing makes a difference only where `dst` begins within `src`.
template <int known, class T> [[gnu::always_inline]] inline void copyRun(const T* src, T* dst, std::ptrdiff_t elements) {
    if constexpr (known > 0) elements = known;
    const std::size_t bytes = elements * sizeof(T);
    if (reinterpret_cast<std::uintptr_t>(dst) - reinterpret_cast<std::uintptr_t>(src) < bytes) copyOneByOne(src, dst, elements);
    else if constexpr (known > 0) Row<T, known>::load(src).store(dst);
    else if (bytes >= 128) std::memmove(static_cast<void*>(dst), static_cast<const void*>(src), bytes);
    else {  // at least a register; the last one overlaps the one before, and is read before anything is written
        const auto end = Row<T, fullLanes<T>>::load(src + elements - fullLanes<T>);
        for (std::ptrdiff_t j = 0; j < elements - fullLanes<T>; j += fullLanes<T>) Row<T, fullLanes<T>>::load(src + j).store(dst + j);
        end.store(dst + elements - fullLanes<T>);
    }
}

// Views come by reference: passed by value, they go through the stack in other pieces than they were built in, which costs a
// small call half of its time.
template <int known, bool adjacent, class Source, class Target>
[[gnu::noinline]] void copyRows(const Source& source, const Target& target, std::ptrdiff_t elements, std::ptrdiff_t rows,
                                std::ptrdiff_t count) {
    const Source src = source;  // copies stay in registers: a store might change what a reference refers to
    const Target dst = target;
    const auto copy = [&](auto rowsOfEach) __attribute__((always_inline)) {
        for (std::ptrdiff_t k = 0; k < count; ++k) {
            const auto from = src.member(k);
            const auto to = dst.member(k);
            for (std::ptrdiff_t i = 0; i < rowsOfEach; ++i)
                if constexpr (adjacent) copyRun<known>(from.at(i, 0), to.at(i, 0), elements);
                else copyRow<known>(row(from, i), row(to, i), elements);
        }
    };
    if (rows == 1) copy(std::integral_constant<std::ptrdiff_t, 1>());  // without a loop over the rows, in half of the time
    else copy(rows);
}

// Compiled in copy.cpp, for all pairs of views.
template <class Source, class Target> void copyMatrices(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count);

}  // namespace vmkm::move
