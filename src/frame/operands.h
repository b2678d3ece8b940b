#pragma once
#include <cstddef>
#include <cstdint>

#include "frame/views.h"

// What the flat C arguments describe. Each type gathers the arguments that belong to one operand or size, in their order; `view` says where
// the elements lie, given the shape of the matrix as stored. checks.h knows the fields by their names: a pointer is the `base` of elements
// or a `table` of pointers, and all offsets and strides are called as here.
namespace vmkm {

struct Shape {
    int32_t width, height;

    bool positive() const { return width > 0 && height > 0; }
    Shape transposed() const { return {height, width}; }
    constexpr std::ptrdiff_t elements() const { return std::ptrdiff_t{width} * height; }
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
    int32_t members;
};
struct Once {  // a function of single matrices takes no count
    static constexpr int32_t members = 1;
};

template <class T> struct Scalar { T value; };
template <class T> struct Dense {  // a plain array of results, or members without gaps
    T* base;

    StandardView<T> view(Shape stored) const {
        constexpr std::ptrdiff_t size = sizeof(T);
        return {base, stored.elements() * size, stored.width * size, size};
    }
};

struct Standard {
    template <class T> struct MatrixArray {
        T* base;
        int32_t objStride, rowStride, elemStride;
        StandardView<T> view(Shape) const { return {base, objStride, rowStride, elemStride}; }
    };
    template <class T> struct SingleMatrix {
        T* base;
        int32_t rowStride, elemStride;
        StandardView<T> view(Shape) const { return {base, 0, rowStride, elemStride}; }
    };
    template <class T> struct VectorArray {
        T* base;
        int32_t objStride, elemStride;
        StandardView<T> view(Shape) const { return {base, objStride, 0, elemStride}; }
    };
    template <class T> struct SingleVector {
        T* base;
        int32_t elemStride;
        StandardView<T> view(Shape) const { return {base, 0, 0, elemStride}; }
    };
    template <class T> struct ScalarArray {
        T* base;
        int32_t objStride;
        StandardView<T> view(Shape) const { return {base, objStride, 0, 0}; }
    };
};

// Single matrices and vectors beside these arrays keep the standard description.
struct PerObject : Standard {
    template <class T> struct MatrixArray {
        T* const* table;
        int32_t offset, rowStride, elemStride;
        PerObjectView<T> view(Shape) const { return {table, 1, offset, rowStride, elemStride}; }
    };
    template <class T> struct VectorArray {
        T* const* table;
        int32_t offset, elemStride;
        PerObjectView<T> view(Shape) const { return {table, 1, offset, 0, elemStride}; }
    };
    template <class T> struct ScalarArray {
        T* const* table;
        int32_t offset;
        PerObjectView<T> view(Shape) const { return {table, 1, offset, 0, 0}; }
    };
};

// Constants beside these arrays keep the standard description.
struct PerElement : Standard {
    template <class T> struct MatrixArray {
        T* const* table;
        int32_t offset, objStride;
        PerElementView<T> view(Shape stored) const { return {table, offset, objStride, stored.width, 1}; }
    };
    template <class T> struct SingleMatrix {
        T* const* table;
        int32_t offset;
        PerElementView<T> view(Shape stored) const { return {table, offset, 0, stored.width, 1}; }
    };
    template <class T> using VectorArray = MatrixArray<T>;
    template <class T> using SingleVector = SingleMatrix<T>;
};

// The operand codes of the exported names, vmkmAdd_mam: what kind of operand each source is, whatever its description.
template <bool isArray, bool isTransposed, template <class, class> class OperandOf> struct Code {
    static constexpr bool array = isArray, transposed = isTransposed;
    template <class Description, class T> using Operand = OperandOf<Description, T>;
};
template <class Description, class T> using MatrixOf = typename Description::template SingleMatrix<T>;
template <class Description, class T> using MatricesOf = typename Description::template MatrixArray<T>;
template <class Description, class T> using VectorOf = typename Description::template SingleVector<T>;
template <class Description, class T> using VectorsOf = typename Description::template VectorArray<T>;
template <class, class T> using ConstantOf = Scalar<std::remove_const_t<T>>;
template <class Description, class T> using ConstantsOf = typename Description::template ScalarArray<T>;
using m = Code<false, false, MatrixOf>;
using t = Code<false, true, MatrixOf>;
using ma = Code<true, false, MatricesOf>;
using ta = Code<true, true, MatricesOf>;
using v = Code<false, false, VectorOf>;
using va = Code<true, false, VectorsOf>;
using c = Code<false, false, ConstantOf>;
using ca = Code<true, false, ConstantsOf>;

// What tells a function of such operands how many members there are.
template <class Code> using CountOf = std::conditional_t<Code::array, Count, Once>;

// The operand as the operation uses it; `stored` is the shape of the matrices in memory.
template <class Code, class Operand> auto used(const Operand& operand, Shape stored) {
    if constexpr (Code::transposed) return operand.view(stored).transposed();
    else return operand.view(stored);
}

// Whether the elements of all rows are adjacent, in operands of this description.
template <class T, class Description, class... Operands> bool haveAdjacentRows(const Operands&... operands) {
    if constexpr (std::is_same_v<Description, PerElement>) return false;
    else return areAdjacent<T>(operands...);
}

}  // namespace vmkm
