#pragma once
#include "frame/operands.h"

// What an operation combines: for each member a matrix, whose place a view tells, or one of these. All answer the questions that loops ask
// a view.
namespace vmkm::elementwise {

// The same matrix for all members.
template <class M> struct Single : M {
    const M& member(std::ptrdiff_t) const { return *this; }
    const Single& from(std::ptrdiff_t) const { return *this; }
    Single columnsFrom(std::ptrdiff_t j) const { return {M::columnsFrom(j)}; }
    Single transposed() const { return {M::transposed()}; }
};

// The same number for all elements of all members.
template <class T> struct Number {
    T value;

    const Number& member(std::ptrdiff_t) const { return *this; }
    const Number& from(std::ptrdiff_t) const { return *this; }
    const Number& columnsFrom(std::ptrdiff_t) const { return *this; }
    const Number& transposed() const { return *this; }
    const T* next() const { return &value; }
};

// A number for each member.
template <class View> struct Numbers {
    View view;

    auto member(std::ptrdiff_t k) const { return Number{load(view.member(k).base)}; }
    Numbers from(std::ptrdiff_t k) const { return {view.from(k)}; }
};

// Whether a source begins again with each member, or changes only from member to member: then no single run covers all members. A Number is
// the same everywhere, and fits any run.
template <class Source> constexpr bool repeats = false;
template <class M> constexpr bool repeats<Single<M>> = true;
template <class View> constexpr bool repeats<Numbers<View>> = true;

template <class Source> constexpr bool isMatrixArray = !repeats<Source> && requires(Source source) { source.elemStride; };

// One member as an array of its own.
template <class T> StandardView<T> alone(const Matrix<T>& matrix) { return {matrix.base, 0, matrix.rowStride, matrix.elemStride}; }
template <class T> PerElementView<T> alone(const PerElementMatrix<T>& matrix) {
    return {matrix.table, matrix.offset, 0, matrix.rowStep, matrix.elemStep};
}
template <class T> const Number<T>& alone(const Number<T>& number) { return number; }

// The same operand from row i on.
template <class Source> Source rowsFrom(const Source& source, std::ptrdiff_t i) { return source.transposed().columnsFrom(i).transposed(); }

// Whether something holds for every matrix. Numbers have no say.
template <class Holds, class... Operands> bool everyMatrix(const Holds& holds, const Operands&... operand) {
    const auto ask = [&](const auto& one) {
        if constexpr (requires { one.elemStride; }) return holds(one);
        else return true;
    };
    return (ask(operand) && ...);
}

}  // namespace vmkm::elementwise
