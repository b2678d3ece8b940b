#pragma once
#include "move/copying.h"

// The one place that decides when columns are copied as rows.
namespace vmkm::move {

// Whether the elements of each column follow each other, and then those of the next column: rows of the transposed matrix.
template <class View> bool liesColumnByColumn(const View& view, Shape shape) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    if constexpr (requires { view.elemStride; })
        return shape.height > 1 && view.rowStride == size && view.elemStride >= shape.height * size;
    else return false;
}

// For sources that lie column by column, and results whose rows hold adjacent elements. Compiled once, in transpose.cpp.
template <class Source, class Target>
void copyColumnsToRows(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count, bool pastCaches);

// Copies matrices whose elements may be copied in any order, because no result overlaps its source or itself. Members still come one after
// another. Large results had better be written past the caches, if they are transposed.
template <class Source, class Target>
void copyInAnyOrder(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count, bool pastCaches) {
    if constexpr (requires { src.elemStride, dst.elemStride; })
        if (liesColumnByColumn(src, shape) && areAdjacent<typename Target::Element>(dst))
            return copyColumnsToRows(src, dst, shape, count, pastCaches);
    if (liesColumnByColumn(dst, shape)) return copyInAnyOrder(src.transposed(), dst.transposed(), shape.transposed(), count, pastCaches);
    copyInOrder(src, dst, shape, count);
}
// With caches of the usual size.
template <class Source, class Target> void copyInAnyOrder(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    constexpr std::ptrdiff_t sourceAndResult = 2 * sizeof(typename Target::Element), usualCaches = 24 << 20;
    copyInAnyOrder(src, dst, shape, count, shape.elements() * count * sourceAndResult > usualCaches);
}

}  // namespace vmkm::move
