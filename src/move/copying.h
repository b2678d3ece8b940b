#pragma once
#include <smmintrin.h>

#include <cstdint>
#include <cstring>
#include <utility>

#include "arithmetic/constants.h"
#include "arithmetic/lanes.h"
#include "frame/operands.h"

// Copies matrices from any view into any other. `copyInOrder` copies member by member, row by row, each element before the next is read:
// vmkmCopy promises that to operands that overlap, vmkmLoadIdentity to rows that do. All others call `copyInAnyOrder` (any_order.h), which
// is faster for columns.
namespace vmkm::move {

// The elements of a row that lie apart, one after another: at equal steps, or where a table of pointers says. `after(n)` is what `at` will
// be n elements later.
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
    return {matrix.table + i * matrix.rowStep, matrix.elemStep, matrix.offset};
}

template <class Source, class Target> void copyOneByOne(Source src, Target dst, std::ptrdiff_t length) {
#pragma GCC unroll 6
    for (; length > 0; --length) {
        const auto element = load(src.next());
        store(dst.next(), element);
    }
}

// Adjacent elements of a known number: all are read before one is written.
template <int bytes, class T> void copyAtOnce(const T* from, T* to) {
    constexpr int part = bytes >= 16 ? 16 : bytes >= 8 ? 8 : 4;
    const auto first = loadRegister<Lanes<char, part>>(from);
    if constexpr (bytes > part) copyAtOnce<bytes - part>(shifted(from, part), shifted(to, part));
    storeRegister(to, first);
}

// As storeRegister, past the caches.
template <class T, class Value> void streamRegister(T* to, const Value& value) {
    const auto bits = reinterpret_cast<__m128i>(value);
    if (reinterpret_cast<std::uintptr_t>(to) % 16 == 0) {
        _mm_stream_si128(reinterpret_cast<__m128i*>(to), bits);
    } else {  // halves need not be aligned
        _mm_stream_si64(reinterpret_cast<long long*>(to), _mm_extract_epi64(bits, 0));
        _mm_stream_si64(reinterpret_cast<long long*>(to) + 1, _mm_extract_epi64(bits, 1));
    }
}

// `length` is a number, or a Constant.
template <Elements elements, class Source, class Target, class Length>
void copyRow(const Source& src, const Target& dst, std::ptrdiff_t i, Length length) {
    if constexpr (elements == Elements::adjacent) {
        const auto from = src.at(i, 0);
        const auto to = dst.at(i, 0);
        const std::size_t bytes = length * sizeof(*to);
        // Reading everything first makes a difference only if `to` is among the elements to read.
        if (reinterpret_cast<std::uintptr_t>(to) - reinterpret_cast<std::uintptr_t>(from) >= bytes) [[likely]] {
            if constexpr (requires { Length::value; }) copyAtOnce<Length::value * sizeof(*to)>(from, to);
            else std::memmove(static_cast<void*>(to), static_cast<const void*>(from), bytes);
            return;
        }
    }
    copyOneByOne(row(src, i), row(dst, i), length);
}

template <Elements elements, class Source, class Target, class Length>
[[gnu::noinline]] void copyRows(const Source& source, const Target& target, Length length, std::ptrdiff_t rows, std::ptrdiff_t count) {
    const Source src = knownArray(source);  // copies stay in registers: a store might change what a reference refers to
    const Target dst = knownArray(target);
    const auto copy = [&](auto rowsOfEach) {
        for (std::ptrdiff_t k = 0; k < count; ++k) {
            const auto from = src.member(k);
            const auto to = dst.member(k);
            for (std::ptrdiff_t i = 0; i < rowsOfEach; ++i) copyRow<elements>(from, to, i, length);
        }
    };
    if (rows == 1) copy(Constant<1>());  // without a loop over the rows, in half of the time
    else copy(rows);
}

// Short rows have loops of their own: up to a 3x6 matrix without gaps, or 6 elements that lie apart.
template <Elements elements, class Source, class Target>
void copyRowsOf(const Source& src, const Target& dst, std::ptrdiff_t length, std::ptrdiff_t rows, std::ptrdiff_t count) {
    const auto ofLength = [&](auto known) { copyRows<elements>(src, dst, known, rows, count); };
    constexpr int longest = elements == Elements::adjacent ? 3 * 6 : 6;
    if (length > longest || !withConstant<1, longest>(length, ofLength)) ofLength(length);
}

// Whether the elements of a matrix follow each other at equal steps, from row to row too.
template <class View> bool isOneRow(const View& view, Shape shape) {
    if constexpr (requires { view.elemStride; }) return view.rowStride == shape.width * view.elemStride;
    else return view.rowStep == shape.width * view.elemStep;
}

// Whether the elements of each column follow each other, and then those of the next column: rows of the transposed matrix.
template <class View> bool liesColumnByColumn(const View& view, Shape shape) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    if constexpr (requires { view.elemStride; })
        return shape.height > 1 && view.rowStride == size && view.elemStride >= shape.height * size;
    else return false;
}

// Not inlined: callers that copy only what they have no loop for stay short and quick.
template <class Source, class Target>
[[gnu::noinline]] void copyInOrder(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    if (shape.width == 1 && shape.height > 1)  // a column is as good as a row
        return copyInOrder(src.transposed(), dst.transposed(), shape.transposed(), count);
    std::ptrdiff_t length = shape.width, rows = shape.height;
    if (isOneRow(src, shape) && isOneRow(dst, shape)) {
        length *= rows;
        rows = 1;
    }
    if constexpr (isStandard<Source> && isStandard<Target>)
        if (rows == 1 && src.objStride == length * src.elemStride && dst.objStride == length * dst.elemStride) {  // all members are, too
            length *= count;
            count = 1;
        }
    const auto copy = [&]<Elements elements>() { copyRowsOf<elements>(src, dst, length, rows, count); };
    withElements<typename Target::Element>(copy, src, dst);
}

}  // namespace vmkm::move
