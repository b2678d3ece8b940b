#pragma once
#include "elementwise/kernels.h"
#include "frame/views.h"

// What an operation combines: views of matrices, all of the same kind as that of the results, and numbers. A single object beside arrays is
// a view whose members are all the same.
namespace vmkm::elementwise {

template <class Of> struct Numbers {  // a number for each result
    using View = Of;
    using Element = typename Of::Element;
    View view;

    Numbers from(std::ptrdiff_t k) const { return {view.from(k)}; }
    Numbers transposed() const { return *this; }
};

template <class Of> struct Shared {  // marks the one object or number for all results: kernels keep it in registers
    using Element = typename Of::Element;
    Of source;

    Shared from(std::ptrdiff_t) const { return *this; }
    Shared transposed() const { return {source.transposed()}; }
};
template <class Source> const Source& unmarked(const Source& source) { return source; }
template <class Source> const Source& unmarked(const Shared<Source>& shared) { return shared.source; }

template <class View> constexpr bool strided = requires(View view) { view.objStride, view.elemStride; };
template <class View> constexpr bool byElement = requires(View view) { view.elements; };

template <class Source> constexpr bool isMatrix = true;
template <class View> constexpr bool isMatrix<Numbers<View>> = false;
template <class Source> constexpr bool isMatrix<Shared<Source>> = isMatrix<Source>;
template <class Source> constexpr bool isShared = false;
template <class Source> constexpr bool isShared<Shared<Source>> = true;

// The first row for result k, of adjacent elements.
template <class View> auto firstRow(const View& source, std::ptrdiff_t k) { return source.member(k).base; }
template <class View> auto firstRow(const Numbers<View>& source, std::ptrdiff_t k) { return load(source.view.member(k).base); }

// A number is a matrix whose elements are all equal: good enough where elements lie apart.
template <class View> const View& allEqual(const View& source) { return source; }
template <class View> const View& allEqual(const Numbers<View>& numbers) { return numbers.view; }

// Whether the elements or rows follow each other at this distance in bytes. Numbers are wherever they are wanted.
template <class View> bool elementsFollow(const View& source, std::ptrdiff_t distance) { return source.elemStride == distance; }
template <class View> bool elementsFollow(const Numbers<View>&, std::ptrdiff_t) { return true; }
template <class View> bool rowsFollow(const View& source, std::ptrdiff_t distance) { return source.rowStride == distance; }
template <class View> bool rowsFollow(const Numbers<View>&, std::ptrdiff_t) { return true; }
template <class Source> bool elementsFollow(const Shared<Source>& shared, std::ptrdiff_t distance) {
    return elementsFollow(shared.source, distance);
}
template <class Source> bool rowsFollow(const Shared<Source>& shared, std::ptrdiff_t distance) {
    return rowsFollow(shared.source, distance);
}

// Row i of every member, or the elements from j on.
template <class T> Strided<T> rowsAt(Strided<T> view, std::ptrdiff_t i, std::ptrdiff_t j = 0) {
    return view.base = shifted(view.base, i * view.rowStride + j * view.elemStride), view;
}
template <class T> Tabled<T> rowsAt(Tabled<T> view, std::ptrdiff_t i, std::ptrdiff_t j = 0) {
    return view.offset += i * view.rowStride + j * view.elemStride, view;
}
template <class View> Numbers<View> rowsAt(const Numbers<View>& numbers, std::ptrdiff_t, std::ptrdiff_t = 0) { return numbers; }
template <class Source> Shared<Source> rowsAt(const Shared<Source>& shared, std::ptrdiff_t i, std::ptrdiff_t j = 0) {
    return {rowsAt(shared.source, i, j)};
}

// The rows of the first member, as members.
template <class T> Strided<T> rowsOfFirst(const Strided<T>& view) { return {view.base, view.rowStride, 0, view.elemStride}; }
template <class T> Numbers<Strided<T>> rowsOfFirst(const Numbers<Strided<T>>& numbers) { return {{numbers.view.base, 0, 0, 0}}; }

}  // namespace vmkm::elementwise
