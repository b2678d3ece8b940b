#pragma once
#include <cstddef>

#include "frame/views.h"
#include "product/matrix_additions.h"

namespace vmkm::product {

// Where elements of b and d are adjacent: in their rows; in the columns of b, which may be used transposed, and the rows of d; or neither.
enum class Adjacent { inRows, inColumnsOfB, nowhere };

template <class View> constexpr bool isPerElement = std::is_same_v<View, PerElementView<typename View::Element>>;

// What a product d = a b, or an array of them, is made of. Views are those of matrices as used, transposed or not.
template <class T, template <class> class View> struct Operands {
    View<const T> a, b;
    View<T> d;
    int rows, inner, columns;  // `inner`: terms of each sum

    // The same products, d' = b' a'.
    Operands transposed() const { return {b.transposed(), a.transposed(), d.transposed(), columns, inner, rows}; }
    Operands columnsFrom(std::ptrdiff_t j, int some) const { return {a, b.columnsFrom(j), d.columnsFrom(j), rows, inner, some}; }
    Operands from(std::ptrdiff_t k) const { return {a.from(k), b.from(k), d.from(k), rows, inner, columns}; }
    auto member(std::ptrdiff_t k) const { return product::Operands{a.member(k), b.member(k), d.member(k), rows, inner, columns}; }

    bool areSquares(int order) const { return rows == order && inner == order && columns == order; }
    Adjacent adjacent() const {
        if (d.elemStride != sizeof(T)) return Adjacent::nowhere;
        if (b.elemStride == sizeof(T)) return Adjacent::inRows;
        return b.rowStride == sizeof(T) ? Adjacent::inColumnsOfB : Adjacent::nowhere;
    }
};

// Computes all of `count` products. Compiled in matrix_32f.cpp and matrix_64f.cpp, once for each kind of view.
template <class T, template <class> class View> void multiply(std::ptrdiff_t count, const Operands<T, View>&, ProductAdditions);

// The same where the second factor has one column, or the first one row, with adjacent elements, as d has. Returns whether there are
// kernels for vectors that know the additions and are faster: if not, it does nothing. Compiled in one_column.cpp.
template <class T, template <class> class View> bool multiplyOneColumn(std::ptrdiff_t count, const Operands<T, View>&, ProductAdditions);
template <class T> bool multiplyOneRow(std::ptrdiff_t count, const Operands<T, StandardView>&, ProductAdditions);

// The same where d lies in planes, in members enough to fill a register. Returns false, and does nothing, if a factor is an array that does
// not, or too large. Compiled in matrix_planes.cpp.
template <class T, template <class> class View> bool multiplyPlanes(std::ptrdiff_t count, const Operands<T, View>&, ProductAdditions);

}  // namespace vmkm::product
