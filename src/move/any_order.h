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

// ---- Interleaved members: an array holds the first element of all of them, say, then the second one of all ----

// Whether an array is like that. A few members are copied as all others.
template <class T> bool isInterleaved(const StandardView<T>& view, std::ptrdiff_t count) {
    return count >= 32 && view.objStride < view.elemStride;
}

// Whether elements may share a place: steps of one stride end between those of another.
template <class T> bool overlapsItself(const StandardView<T>& view, Shape shape, std::ptrdiff_t count) {
    const auto meet = [](std::ptrdiff_t stride, std::ptrdiff_t steps, std::ptrdiff_t other, std::ptrdiff_t otherSteps) {
        return steps > 1 && otherSteps > 1 && stride < other * otherSteps && other < stride * steps;
    };
    return meet(view.objStride, count, view.rowStride, shape.height) || meet(view.objStride, count, view.elemStride, shape.width) ||
           meet(view.rowStride, shape.height, view.elemStride, shape.width);
}

// Members as columns: matrix i consists of row i of each.
template <class T> StandardView<T> asColumns(const StandardView<T>& members) {
    return {members.base, members.rowStride, members.elemStride, members.objStride};
}

template <class T>
[[gnu::noinline]] void copyInterleaved(const StandardView<const T>& source, const StandardView<T>& target, Shape shape,
                                       std::ptrdiff_t count, bool pastCaches) {
    // Columns are as good as rows.
    const bool areColumns = shape.width == 1 || liesColumnByColumn(source, shape) || liesColumnByColumn(target, shape);
    const auto src = areColumns ? source.transposed() : source;
    const auto dst = areColumns ? target.transposed() : target;
    if (areColumns) shape = shape.transposed();
    // Small matrices at equal steps are one row: then more elements are transposed at once.
    if (shape.elements() <= 256 && isOneRow(src, shape) && isOneRow(dst, shape)) shape = {static_cast<int32_t>(shape.elements()), 1};

    const auto from = asColumns(src);
    const auto to = asColumns(dst);
    const bool areTransposed = !isInterleaved(source, count) || !isInterleaved(target, count);
    const std::ptrdiff_t block = areTransposed ? 256 : count;  // members that stay in the caches
    pastCaches = pastCaches && areAdjacent<T>(to);             // else the lines that are written aren't whole
    for (std::ptrdiff_t k = 0; k < count; k += block) {
        const Shape columns{static_cast<int32_t>(std::min(block, count - k)), shape.width};
        copyInAnyOrder(from.columnsFrom(k), to.columnsFrom(k), columns, shape.height, pastCaches);
    }
}

// With caches of the usual size, and members that may be interleaved.
template <class Source, class Target> void copyInAnyOrder(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    constexpr std::ptrdiff_t sourceAndResult = 2 * sizeof(typename Target::Element), usualCaches = 24 << 20;
    const bool pastCaches = shape.elements() * count * sourceAndResult > usualCaches;
    if constexpr (isStandard<Source> && isStandard<Target>)
        if (isInterleaved(src, count) || isInterleaved(dst, count)) return copyInterleaved(src, dst, shape, count, pastCaches);
    copyInAnyOrder(src, dst, shape, count, pastCaches);
}

}  // namespace vmkm::move
