#pragma once
#include <cstddef>
#include <cstring>
#include <type_traits>

// Where the elements lie, in the three ways that callers have them. A view is an array of matrices: a vector is a
// matrix of one row, a single matrix an array whose members are all the same, a constant a matrix whose elements are
// all the same. All steps are 64-bit, so arrays beyond 2 GiB work.
namespace vmkm {

template <class T> T* shifted(T* p, std::ptrdiff_t bytes) {
    using Byte = std::conditional_t<std::is_const_v<T>, const char, char>;
    return reinterpret_cast<T*>(reinterpret_cast<Byte*>(p) + bytes);
}

// Keeps GCC from putting addresses side by side in vectors, which are slow to get out again: determinants of strided 4x4 matrices take 1.5
// times as long without.
template <class Address> Address inOwnRegister(Address address) {
    asm("" : "+r"(address));
    return address;
}

// Callers' pointers need not be aligned, not even to the element: every element is read and written through these.
template <class T> std::remove_const_t<T> load(T* p) {
    std::remove_const_t<T> value;
    std::memcpy(&value, static_cast<const void*>(p), sizeof value);
    return value;
}
template <class T> void store(T* p, T value) { std::memcpy(static_cast<void*>(p), &value, sizeof value); }

// A number at any address.
template <class T> struct [[gnu::packed, gnu::may_alias]] Anywhere {
    T value;

    operator T() const { return value; }
    void operator=(T x) { value = x; }
};

template <class T> struct Matrix {
    T* base;
    std::ptrdiff_t rowStride, elemStride;

    T* at(std::ptrdiff_t i, std::ptrdiff_t j) const { return shifted(base, i * rowStride + j * elemStride); }
    Matrix transposed() const { return {base, elemStride, rowStride}; }
    Matrix columnsFrom(std::ptrdiff_t j) const { return {at(0, j), rowStride, elemStride}; }
};

template <class T> struct StandardView {
    using Element = T;
    T* base;
    std::ptrdiff_t objStride, rowStride, elemStride;

    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(base, k * objStride), rowStride, elemStride}; }
    StandardView from(std::ptrdiff_t k) const { return {shifted(base, k * objStride), objStride, rowStride, elemStride}; }
    StandardView transposed() const { return {base, objStride, elemStride, rowStride}; }
    StandardView columnsFrom(std::ptrdiff_t j) const { return {shifted(base, j * elemStride), objStride, rowStride, elemStride}; }
    bool isSingle() const { return !objStride; }
};

template <class View> constexpr bool isStandard = std::is_same_v<View, StandardView<typename View::Element>>;

template <class T> struct PerObjectView {
    using Element = T;
    T* const* table;
    std::ptrdiff_t objStep;  // pointers between members: 1, or 0 for a single matrix
    std::ptrdiff_t offset, rowStride, elemStride;

    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(table[k * objStep], offset), rowStride, elemStride}; }
    PerObjectView from(std::ptrdiff_t k) const { return {table + k * objStep, objStep, offset, rowStride, elemStride}; }
    PerObjectView transposed() const { return {table, objStep, offset, elemStride, rowStride}; }
    PerObjectView columnsFrom(std::ptrdiff_t j) const { return {table, objStep, offset + j * elemStride, rowStride, elemStride}; }
    bool isSingle() const { return !objStep; }
};

// The same array of pointers, which GCC now knows not to be a single matrix: loops over members take up to 1.2 times as long without.
template <class View> View knownArray(View view) {
    if constexpr (requires { view.objStep; }) {
        if (view.isSingle()) __builtin_unreachable();  // where the sanitized tests stop
        view.objStep = 1;
    }
    return view;
}

// An array whose members are all the first one of `view`.
template <class T> StandardView<T> asSingle(StandardView<T> view) {
    view.objStride = 0;
    return view;
}

template <class T> struct PerElementMatrix {
    T* const* table;
    std::ptrdiff_t offset, rowStep, elemStep;

    T* at(std::ptrdiff_t i, std::ptrdiff_t j) const { return shifted(table[i * rowStep + j * elemStep], offset); }
    PerElementMatrix transposed() const { return {table, offset, elemStep, rowStep}; }
};

// If GCC saw how a row follows from the one before, it would keep an address for each element of a small matrix, and run out of registers:
// that takes a tenth more code and time.
template <class T> void toNextRow(Matrix<T>& matrix) { matrix.base = inOwnRegister(shifted(matrix.base, matrix.rowStride)); }
template <class T> void toNextRow(PerElementMatrix<T>& matrix) { matrix.table = inOwnRegister(matrix.table + matrix.rowStep); }

template <class T> struct PerElementView {
    using Element = T;
    T* const* table;
    std::ptrdiff_t offset, objStride;
    std::ptrdiff_t rowStep, elemStep;  // pointers from row to row, and from element to element

    PerElementMatrix<T> member(std::ptrdiff_t k) const { return {table, offset + k * objStride, rowStep, elemStep}; }
    PerElementView from(std::ptrdiff_t k) const { return {table, offset + k * objStride, objStride, rowStep, elemStep}; }
    PerElementView transposed() const { return {table, offset, objStride, elemStep, rowStep}; }
    PerElementView columnsFrom(std::ptrdiff_t j) const { return {table + j * elemStep, offset, objStride, rowStep, elemStep}; }
    bool isSingle() const { return !objStride; }
};

// An array whose members lie a stride apart, or have a pointer each: where addresses take little of the time, one function serves both. It
// refers to the view that it is made of.
template <class T> struct AnyView {
    using Element = T;
    T* const* table;
    std::ptrdiff_t objStep;  // pointers between members: 1, or 0 if all members share one
    std::ptrdiff_t offset, objStride, rowStride, elemStride;

    AnyView(const StandardView<T>& v)
        : table(&v.base), objStep(0), offset(0), objStride(v.objStride), rowStride(v.rowStride), elemStride(v.elemStride) {}
    AnyView(const StandardView<T>&&) = delete;
    AnyView(const PerObjectView<T>& v)
        : table(v.table), objStep(v.objStep), offset(v.offset), objStride(0), rowStride(v.rowStride), elemStride(v.elemStride) {}
    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(table[k * objStep], offset + k * objStride), rowStride, elemStride}; }
    bool isSingle() const { return !objStep && !objStride; }
};
template <class T> AnyView<T> knownArray(const AnyView<T>& view) { return view; }  // an objStep of 0 may mean a stride here

// The same array as such a view. An array with a pointer for each element stays as it is.
template <class View> auto anyView(const View& view) {
    if constexpr (requires { AnyView(view); }) return AnyView(view);
    else return view;
}
template <class View> void anyView(const View&&) = delete;

// A single matrix seen as the arrays beside it are, so that one kernel takes them all. The result refers to it.
template <class T> const PerObjectView<T>& perObjectView(const PerObjectView<T>& view) { return view; }
template <class T> PerObjectView<T> perObjectView(const StandardView<T>& single) {
    return {&single.base, 0, 0, inOwnRegister(single.rowStride), inOwnRegister(single.elemStride)};
}
template <class View> void perObjectView(const View&&) = delete;

template <class Operand, class T>
concept OfAnotherType = !std::is_same_v<std::remove_const_t<typename Operand::Element>, T>;
// Whether the elements of every row are adjacent. Views of other elements than T have no say.
template <class T, class... Operands> bool areAdjacent(const Operands&... operands) {
    const auto isAdjacent = []<class Operand>(const Operand& operand) {
        constexpr bool isPerElementView = requires { operand.rowStep; };
        constexpr bool isPerElementOperand = requires { operand.view({}).rowStep; };
        static_assert(!isPerElementView && !isPerElementOperand, "where each element may have a pointer, ask haveAdjacentRows");
        if constexpr (OfAnotherType<Operand, T> || !requires { operand.elemStride; }) return true;
        else return operand.elemStride == sizeof(T);
    };
    return (isAdjacent(operands) && ...);
}

// Whether an array lies in planes of elements: the first ones of all members follow each other, then all second ones, and so on.
template <class View> bool isInPlanes(const View& array) {
    if constexpr (requires { array.objStride; }) return array.objStride == sizeof(typename View::Element);
    else return false;
}

// How a call reaches the elements of its operands: those of a row are adjacent, or a stride apart, or each has a pointer.
enum class Elements { adjacent, strided, perElement };
template <class T, class Use, class... Operands> auto withElements(const Use& use, const Operands&... operands) {
    if constexpr (!(requires { operands.elemStride; } && ...)) return use.template operator()<Elements::perElement>();
    else if (areAdjacent<T>(operands...)) return use.template operator()<Elements::adjacent>();
    else return use.template operator()<Elements::strided>();
}

}  // namespace vmkm
