#pragma once
#include "elementwise/kernels.h"
#include "frame/operands.h"

// What an operation combines: views of matrices, all of the same kind as that of the results, and numbers.
namespace vmkm::elementwise {

template <class Of, bool one> struct Numbers {  // one for all results, or one for each
    using Element = typename Of::Element;
    Of view;

    Numbers from(std::ptrdiff_t k) const { return {view.from(k)}; }
    Numbers transposed() const { return *this; }
};

template <class Of> struct Shared {  // marks a single matrix beside arrays, a view whose members are all the same: it stays in registers
    using Element = typename Of::Element;
    Of source;

    Shared from(std::ptrdiff_t) const { return *this; }
    Shared transposed() const { return {source.transposed()}; }
};
template <class Source> const Source& unmarked(const Source& source) { return source; }
template <class View> const View& unmarked(const Shared<View>& shared) { return shared.source; }

template <class View> constexpr bool byElement = requires(View view) { view.elements; };

template <class Source> constexpr bool isMatrix = true;
template <class View, bool one> constexpr bool isMatrix<Numbers<View, one>> = false;
template <class Source> constexpr bool isShared = false;
template <class View> constexpr bool isShared<Shared<View>> = true;

// The first row for result k, of adjacent elements, or its number.
template <class Source> auto firstRow(const Source& source, std::ptrdiff_t k) {
    if constexpr (isMatrix<Source>) return unmarked(source).member(k).base;
    else return load(source.view.member(k).base);
}

// A number is a matrix whose elements are all equal: good enough where elements lie apart.
template <class Source> const auto& allEqual(const Source& source) {
    if constexpr (isMatrix<Source>) return unmarked(source);
    else return source.view;
}

// Whether the elements or rows follow each other at this distance in bytes. Numbers are wherever they are wanted.
template <class Source> bool elementsFollow(const Source& source, std::ptrdiff_t distance) {
    if constexpr (isMatrix<Source>) return unmarked(source).elemStride == distance;
    else return true;
}
template <class Source> bool rowsFollow(const Source& source, std::ptrdiff_t distance) {
    return elementsFollow(source.transposed(), distance);
}
// Whether the elements of each row or of each column are adjacent.
template <class Source> bool areLines(const Source& source) {
    return elementsFollow(source, sizeof(typename Source::Element)) || rowsFollow(source, sizeof(typename Source::Element));
}
// Whether each matrix has no gaps, or all of them together.
template <class Source> [[gnu::always_inline]] inline bool isRow(const Source& source, Shape shape) {
    const std::ptrdiff_t size = sizeof(typename Source::Element);
    return (elementsFollow(source, size) || shape.width == 1) && (shape.height == 1 || rowsFollow(source, size * shape.width));
}
template <class Source> [[gnu::always_inline]] inline bool isRun(const Source& source, Shape shape, std::ptrdiff_t count) {
    const std::ptrdiff_t size = sizeof(typename Source::Element);
    if constexpr (isMatrix<Source>) return (count == 1 || unmarked(source).objStride == size * shape.elements()) && isRow(source, shape);
    else return count == 1 || source.view.objStride == 0;
}

// Row i of every member.
template <class Source> Source rowsAt(Source source, std::ptrdiff_t i) {
    if constexpr (isShared<Source>) return {rowsAt(source.source, i)};
    else if constexpr (isStrided<Source>) source.base = shifted(source.base, i * source.rowStride);
    else if constexpr (isMatrix<Source>) source.offset += i * source.rowStride;
    return source;
}

// A function of k that gives the row for result k, or its number.
template <class Source> auto rowsOf(const Source& source) {
    return [=](std::ptrdiff_t k) __attribute__((always_inline)) { return firstRow(source, k); };
}
template <class View> auto rowsOf(const Numbers<View, true>& one) {
    return [number = firstRow(one, 0)](std::ptrdiff_t) { return number; };
}

// Vectors as the rows of one matrix.
template <class T> Strided<T> asRows(const Strided<T>& vectors) { return {vectors.base, 0, vectors.objStride, vectors.elemStride}; }
// The rows of the first member, as members.
template <class Source> auto rowsOfFirst(const Source& source) {
    if constexpr (isMatrix<Source>) return Strided{unmarked(source).base, unmarked(source).rowStride, 0, unmarked(source).elemStride};
    else return source;
}

}  // namespace vmkm::elementwise
