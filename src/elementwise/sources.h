#pragma once
#include "frame/operands.h"
#include "move/copying.h"

// What an operation combines, and the walks through it that loops take: rows of adjacent elements from member to member, the elements of a
// row, or the same element of every member.
namespace vmkm::elementwise {

using move::Steps;

// A matrix for each result or a single one for all; a number for each result or one for all.
enum class Role { each, single, numberOfEach, number };

// Rows from member to member: those of a strided array are Steps.
template <class T> struct Listed {
    T* const* objects;
    std::ptrdiff_t offset;
    T* next() { return shifted(*objects++, offset); }
};
template <class T> struct Same { const T* row; };
template <class T> struct Number {
    T value;
    T at(std::ptrdiff_t, std::ptrdiff_t) const { return value; }
};
template <class Walk> struct Numbers { Walk walk; };
template <class T> Steps<T> rowsOf(const StandardView<T>& view, std::ptrdiff_t i) { return {view.member(0).at(i, 0), view.objStride}; }
template <class T> Listed<T> rowsOf(const PerObjectView<T>& view, std::ptrdiff_t i) {
    return {view.objects, view.offset + i * view.rowStride};
}

template <Role as, bool isTransposed, class View> struct Source {
    static constexpr Role role = as;
    using T = std::remove_const_t<typename View::Element>;
    static constexpr bool transposed = isTransposed, isNumber = role == Role::number || role == Role::numberOfEach;
    static constexpr bool repeats = role == Role::single || role == Role::numberOfEach;  // from member to member, or within one
    View view;  // as the operation sees it; a number is a matrix whose elements are all equal

    Source from(std::ptrdiff_t k) const { return {view.from(k)}; }
    Source partAt(std::ptrdiff_t i, std::ptrdiff_t j) const {
        Source part = *this;
        if constexpr (isStandard<View>) part.view.base = view.member(0).at(i, j);
        else part.view.offset += i * view.rowStride + j * view.elemStride;
        return part;
    }
    // A column is as good as a row.
    Source<role, false, View> column() const { return {view.transposed()}; }

    // The first row, or the number.
    auto first() const {
        if constexpr (isNumber) return load(view.base);
        else return view.base;
    }
    // The rows of member k, as an array.
    auto rowsAsArray(std::ptrdiff_t k) const {
        constexpr Role role = isNumber ? Role::number : Role::each;
        const auto one = view.member(k);
        return Source<role, false, StandardView<typename View::Element>>{{one.base, one.rowStride, 0, one.elemStride}};
    }
    // Row i of every member.
    auto rows(std::ptrdiff_t i = 0) const {
        if constexpr (role == Role::each) return rowsOf(view, i);
        else if constexpr (role == Role::single) return Same<T>{view.member(0).at(i, 0)};
        else if constexpr (role == Role::numberOfEach) return Numbers{rowsOf(view, 0)};
        else return Number<T>{load(view.base)};
    }
    auto member(std::ptrdiff_t k) const {
        if constexpr (isNumber) return Number<T>{load(view.member(k).base)};
        else return view.member(k);
    }
    // The elements of row i of member k.
    auto row(std::ptrdiff_t k, std::ptrdiff_t i) const {
        if constexpr (isNumber) return member(k);
        else return move::row(view.member(k), i);
    }
    // Element (i, j) of every member.
    auto elements(std::ptrdiff_t i, std::ptrdiff_t j) const {
        const auto first = view.member(0).at(i, j);
        if constexpr (role == Role::each || role == Role::numberOfEach) return Steps{first, view.objStride};
        else return Number<T>{load(first)};
    }

    // Whether elements, rows or members are so many bytes apart. Numbers are wherever they are wanted.
    bool elementsFollow(std::ptrdiff_t distance) const { return isNumber || view.elemStride == distance; }
    bool rowsFollow(std::ptrdiff_t distance) const { return isNumber || view.rowStride == distance; }
    bool membersFollow(std::ptrdiff_t distance) const {
        if (role == Role::each) return view.objStride == distance;
        return role != Role::numberOfEach || view.objStride == sizeof(T);
    }
    // Whether the elements of all matrices are one row.
    bool isRun(Shape shape, std::ptrdiff_t count) const {
        const std::ptrdiff_t element = sizeof(T), row = element * shape.width;
        return (shape.width == 1 || elementsFollow(element)) && (shape.height == 1 || rowsFollow(row)) &&
               (count == 1 || (!repeats && membersFollow(row * shape.height)));
    }
};
template <class View> using Results = Source<Role::each, false, View>;

}  // namespace vmkm::elementwise
