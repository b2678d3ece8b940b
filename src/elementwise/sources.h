#pragma once
#include "elementwise/kernels.h"
#include "frame/views.h"

// What an operation combines: views of matrices, all of the same kind as that of the results, and numbers. A single object
// beside arrays is a view whose members are all the same.
namespace vmkm::elementwise {

template <class Of> struct Numbers {  // a number for each result
    using View = Of;
    View view;

    Numbers from(std::ptrdiff_t k) const { return {view.from(k)}; }
    Numbers transposed() const { return *this; }
};

template <class Of> struct Shared {  // marks the one object or number for all results: kernels that gain from it keep it in registers
    Of source;

    Shared from(std::ptrdiff_t k) const { return {source.from(k)}; }
};
template <class Source> const Source& unmarked(const Source& source) { return source; }
template <class Source> const Source& unmarked(const Shared<Source>& shared) { return shared.source; }

template <class View> constexpr bool strided = requires(View view) { view.objStride, view.elemStride; };
template <class View> constexpr bool byElement = requires(View view) { view.elements; };

template <class Source> constexpr bool isMatrix = true;
template <class View> constexpr bool isMatrix<Numbers<View>> = false;

// Row i for result k, of adjacent elements.
template <class View> auto adjacentRow(const View& source, std::ptrdiff_t k, std::ptrdiff_t i) { return source.member(k).at(i, 0); }
template <class View> auto adjacentRow(const Numbers<View>& source, std::ptrdiff_t k, std::ptrdiff_t) {
    return load(source.view.member(k).at(0, 0));
}

// A number is a matrix whose elements are all equal: good enough where elements lie apart.
template <class View> const View& allEqual(const View& source) { return source; }
template <class View> const View& allEqual(const Numbers<View>& numbers) { return numbers.view; }

// Whether the elements, rows or objects follow each other at this distance in bytes. Numbers are wherever they are wanted.
template <class View> bool elementsFollow(const View& source, std::ptrdiff_t distance) { return source.elemStride == distance; }
template <class View> bool elementsFollow(const Numbers<View>&, std::ptrdiff_t) { return true; }
template <class View> bool rowsFollow(const View& source, std::ptrdiff_t distance) { return source.rowStride == distance; }
template <class View> bool rowsFollow(const Numbers<View>&, std::ptrdiff_t) { return true; }
template <class View> bool objectsFollow(const View& source, std::ptrdiff_t distance) { return source.objStride == distance; }
template <class View> bool objectsFollow(const Numbers<View>& numbers, std::ptrdiff_t) { return numbers.view.objStride == 0; }

}  // namespace vmkm::elementwise
