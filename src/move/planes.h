#pragma once
#include "arithmetic/constants.h"
#include "move/copying.h"

// Arrays in planes: the first elements of all members, then all second ones, and so on, where strides or pointers say.
namespace vmkm::move {

// Whether an array is like that, and has members enough to gain by it. There may be something between the members, such as imaginary parts.
template <class View> bool liesInPlanes(const View& array, std::ptrdiff_t count) {
    if constexpr (isStandard<View>) return count >= 32 && (isInPlanes(array) || array.objStride < array.elemStride);
    else return count >= 32 && isInPlanes(array);
}

// ---- Overlap ----

struct Range {
    std::uintptr_t begin, end;
    bool meets(const Range& other) const { return begin < other.end && other.begin < end; }
};
// From the first element to the last. Where each element has a pointer, one of them in all members.
template <class View> Range rangeOf(const View& view, Shape shape, std::ptrdiff_t count, std::ptrdiff_t element = 0) {
    const auto between = [](auto first, auto last) {
        return Range{reinterpret_cast<std::uintptr_t>(first), reinterpret_cast<std::uintptr_t>(last + 1)};
    };
    if constexpr (requires { view.elemStride; })
        return between(view.member(0).base, view.member(count - 1).at(shape.height - 1, shape.width - 1));
    else
        return between(shifted(view.table[element], view.offset), shifted(view.table[element], view.offset + (count - 1) * view.objStride));
}

// Whether elements may share a place: steps of one stride end between those of another.
template <class T> bool overlapsItself(const StandardView<T>& view, Shape shape, std::ptrdiff_t count) {
    const auto meet = [](std::ptrdiff_t stride, std::ptrdiff_t steps, std::ptrdiff_t other, std::ptrdiff_t otherSteps) {
        return steps > 1 && otherSteps > 1 && stride < other * otherSteps && other < stride * steps;
    };
    return meet(view.objStride, count, view.rowStride, shape.height) || meet(view.objStride, count, view.elemStride, shape.width) ||
           meet(view.rowStride, shape.height, view.elemStride, shape.width);
}
// The same of runs. With fewer members, comparing all pointers would take longer than it saves.
template <class T> bool overlapsItself(const PerElementView<T>& view, Shape shape, std::ptrdiff_t count) {
    if (count < 2 * shape.elements()) return true;
    for (std::ptrdiff_t e = 1; e < shape.elements(); ++e)
        for (std::ptrdiff_t before = 0; before < e; ++before)
            if (rangeOf(view, shape, count, e).meets(rangeOf(view, shape, count, before))) return true;
    return false;
}

// ---- Copying, in any order ----

constexpr std::ptrdiff_t cachedMembers = 256;  // stay in the caches until all of their elements are copied

// Members as columns: matrix i consists of row i of each.
template <class T> StandardView<T> asColumns(const StandardView<T>& members) {
    return {members.base, members.rowStride, members.elemStride, members.objStride};
}

// Each element of all members, then the next one.
template <class Source, class Target>
[[gnu::noinline]] void copyElementByElement(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    if constexpr (isStandard<Source> && isStandard<Target>) {  // planes that follow each other are one
        copyInOrder(asColumns(src), asColumns(dst), {static_cast<int32_t>(count), shape.width}, shape.height);
    } else {
        const bool areRuns = isInPlanes(src) && isInPlanes(dst);
        for (std::ptrdiff_t i = 0; i < shape.height; ++i)
            for (std::ptrdiff_t j = 0; j < shape.width; ++j) {
                const auto from = src.member(0).at(i, j);
                const auto to = dst.member(0).at(i, j);
                if (areRuns) std::memcpy(static_cast<void*>(to), static_cast<const void*>(from), count * sizeof(*to));
                else copyOneByOne(Steps{from, src.objStride}, Steps{to, dst.objStride}, count);
            }
    }
}

// Copies planes to matrices whose rows hold adjacent elements, or such matrices to planes: the source is what has const elements. Up to
// nine elements of a group of members are transposed in registers. Planes had better be written past the caches if they are large.
template <class Planes, class Rows>
[[gnu::noinline]] void transposeRuns(const Planes& planes, const Rows& matrices, Shape shape, std::ptrdiff_t count, bool pastCaches) {
    using Element = typename Planes::Element;
    using T = std::remove_const_t<Element>;
    constexpr int lanes = fullLanes<T>;
    const auto plane = planes.member(0);
    const Rows rows = matrices;  // a copy stays in registers: a store might change what a reference refers to
    const std::ptrdiff_t elements = shape.elements(), length = isOneRow(rows, shape) ? elements : shape.width;
    for (std::ptrdiff_t begin = 0; begin < count; begin += cachedMembers) {
        const std::ptrdiff_t end = std::min(begin + cachedMembers, count);
        for (std::ptrdiff_t e = 0; e < elements;) {
            const std::ptrdiff_t i = e / length, j = e % length;
            const auto copySome = [&]<int some>(Constant<some>) {
                Element* run[some];
                for (int c = 0; c < some; ++c, ++e) run[c] = inOwnRegister(plane.at(e / shape.width, e % shape.width));
                const auto copyGroup = [&](std::ptrdiff_t k) {
                    const auto place = [&](int l) { return rows.member(k + l).at(i, 0) + j; };
                    Lanes<T, lanes> group[some];
                    if constexpr (std::is_const_v<Element>) {
                        for (int c = 0; c < some; ++c) group[c] = loadRegister<Lanes<T, lanes>>(run[c] + k);
                        storeAdjacent<some, lanes, T>(group, place);
                    } else {
                        loadAdjacent<some, lanes, T>(group, place);
                        for (int c = 0; c < some; ++c)
                            if (pastCaches) streamRegister(run[c] + k, group[c]);
                            else storeRegister(run[c] + k, group[c]);
                    }
                };
                std::ptrdiff_t k = begin;
                for (; k + lanes <= end; k += lanes) copyGroup(k);
                if (k < end) copyGroup(end - lanes);  // reaches back over others
            };
            if (!withConstant<1, 9>(length - j, copySome)) copySome(Constant<8>());
        }
    }
    if (pastCaches) _mm_sfence();  // the caller's later stores come after the streamed ones
}

// Columns are as good as rows. Returns false, and copies nothing, where neither hold adjacent elements.
template <class Planes, class Matrices>
bool transposePlanes(const Planes& planes, const Matrices& matrices, Shape shape, std::ptrdiff_t count, bool pastCaches) {
    if constexpr (isStandard<Matrices>) {
        const bool areColumns = liesColumnByColumn(matrices, shape);
        if (!isInPlanes(planes) || (!areColumns && !areAdjacent<std::remove_const_t<typename Planes::Element>>(matrices))) return false;
        if (areColumns) transposeRuns(planes.transposed(), matrices.transposed(), shape.transposed(), count, pastCaches);
        else transposeRuns(planes, matrices, shape, count, pastCaches);
        return true;
    } else {
        return false;
    }
}

// Copies planes to planes, or between planes and anything else. Returns false, and copies nothing, where `copyInOrder` is as fast.
template <class Source, class Target>
bool copyPlanes(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count, bool pastCaches) {
    const bool fromPlanes = liesInPlanes(src, count), toPlanes = liesInPlanes(dst, count);
    if (fromPlanes && toPlanes) {
        copyElementByElement(src, dst, shape, count);
        return true;
    }
    if (fromPlanes) return transposePlanes(src, dst, shape, count, pastCaches);
    if (!toPlanes) return false;
    if (transposePlanes(dst, src, shape, count, pastCaches)) return true;
    for (std::ptrdiff_t k = 0; k < count; k += cachedMembers)
        copyElementByElement(src.from(k), dst.from(k), shape, std::min(cachedMembers, count - k));
    return true;
}

}  // namespace vmkm::move
