#pragma once
#include <cstddef>
#include <cstdint>

#include "frame/views.h"

// What the flat C arguments describe. Each type gathers the arguments that belong to one operand or size, in their
// order; `view` says where the elements lie, given the shape of the matrix as stored.
namespace vmkm {

struct Shape {
    int32_t width, height;

    bool positive() const { return width > 0 && height > 0; }
    Shape transposed() const { return {height, width}; }
    std::ptrdiff_t elements() const { return std::ptrdiff_t{width} * height; }
};
struct Length {
    int32_t length;

    operator Shape() const { return {length, 1}; }
};
struct SquareShape {
    int32_t order;

    operator Shape() const { return {order, order}; }
};
struct Count {
    int32_t objects;
};
struct Once {  // a function of single objects takes no count
    static constexpr int32_t objects = 1;
};

template <class T> struct Scalar {
    T value;

    Strided<const T> view(Shape) const { return {&value, 0, 0, 0}; }
};
template <class T> struct Dense {  // a plain array of results, or of objects without gaps
    T* base;

    Strided<T> view(Shape stored) const {
        constexpr std::ptrdiff_t size = sizeof(T);
        return {base, stored.elements() * size, stored.width * size, size};
    }
};

struct Standard {
    template <class T> struct MatrixArray {
        T* base;
        int32_t objStride, rowStride, elemStride;
        Strided<T> view(Shape) const { return {base, objStride, rowStride, elemStride}; }
    };
    template <class T> struct Matrix {
        T* base;
        int32_t rowStride, elemStride;
        Strided<T> view(Shape) const { return {base, 0, rowStride, elemStride}; }
    };
    template <class T> struct VectorArray {
        T* base;
        int32_t objStride, elemStride;
        Strided<T> view(Shape) const { return {base, objStride, 0, elemStride}; }
    };
    template <class T> struct Vector {
        T* base;
        int32_t elemStride;
        Strided<T> view(Shape) const { return {base, 0, 0, elemStride}; }
    };
    template <class T> struct ScalarArray {
        T* base;
        int32_t objStride;
        Strided<T> view(Shape) const { return {base, objStride, 0, 0}; }
    };
};

// Single objects beside these arrays keep the standard description.
struct PerObject : Standard {
    template <class T> struct MatrixArray {
        T* const* table;
        int32_t offset, rowStride, elemStride;
        Tabled<T> view(Shape) const { return {table, 1, offset, rowStride, elemStride}; }
    };
    template <class T> struct VectorArray {
        T* const* table;
        int32_t offset, elemStride;
        Tabled<T> view(Shape) const { return {table, 1, offset, 0, elemStride}; }
    };
    template <class T> struct ScalarArray {
        T* const* table;
        int32_t offset;
        Tabled<T> view(Shape) const { return {table, 1, offset, 0, 0}; }
    };
};

// Constants beside these arrays keep the standard description.
struct PerElement : Standard {
    template <class T> struct MatrixArray {
        T* const* table;
        int32_t offset, objStride;
        Scattered<T> view(Shape stored) const { return {table, offset, objStride, stored.width, 1}; }
    };
    template <class T> struct Matrix {
        T* const* table;
        int32_t offset;
        Scattered<T> view(Shape stored) const { return {table, offset, 0, stored.width, 1}; }
    };
    template <class T> using VectorArray = MatrixArray<T>;
    template <class T> using Vector = Matrix<T>;
};

// The operand codes of the exported names, vmkmAdd_mam: what kind of operand each source is, whatever its description.
struct m {
    static constexpr bool array = false, transposed = false;
    template <class Description, class T> using Operand = typename Description::template Matrix<T>;
};
struct ma {
    static constexpr bool array = true, transposed = false;
    template <class Description, class T> using Operand = typename Description::template MatrixArray<T>;
};
struct t : m {
    static constexpr bool transposed = true;
};
struct ta : ma {
    static constexpr bool transposed = true;
};
struct v {
    static constexpr bool array = false, transposed = false;
    template <class Description, class T> using Operand = typename Description::template Vector<T>;
};
struct va {
    static constexpr bool array = true, transposed = false;
    template <class Description, class T> using Operand = typename Description::template VectorArray<T>;
};
struct c {
    static constexpr bool array = false, transposed = false;
    template <class, class T> using Operand = Scalar<std::remove_const_t<T>>;
};
struct ca {
    static constexpr bool array = true, transposed = false;
    template <class Description, class T> using Operand = typename Description::template ScalarArray<T>;
};

// What tells a function of such operands how many objects there are.
template <class Code> using CountOf = std::conditional_t<Code::array, Count, Once>;

// The operand as the operation uses it; `stored` is the shape of the matrices in memory.
template <class Code, class Operand> auto used(const Operand& operand, Shape stored) {
    if constexpr (Code::transposed) return operand.view(stored).transposed();
    else return operand.view(stored);
}

// A dense operand that belongs to another one, for each member of it or for a single one.
template <class Code, class T> Strided<T> same(Strided<T> view) {
    if (!Code::array) view.objStride = 0;
    return view;
}

}  // namespace vmkm
