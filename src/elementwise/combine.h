#pragma once
#include "elementwise/apart.h"
#include "elementwise/operations.h"
#include "elementwise/transposed.h"

// Chooses the loops that suit the places of the elements:
//     all in one run        a single loop
//     adjacent elements     rows.h
//     transposed sources    transposed.h
//     elements apart        apart.h
namespace vmkm::elementwise {

template <class Op, class Target, class... Sources>
[[gnu::noinline]] void combineOthers(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    constexpr std::ptrdiff_t size = sizeof(typename Target::T);
    if (shape.width == 1 && shape.height > 1) return combineOthers(op, shape.transposed(), count, dst.column(), source.column()...);
    if constexpr (!requires { dst.view.elements; }) {
        if (shape.width == 1 || (dst.elementsFollow(size) && (source.elementsFollow(size) && ...)))
            return combineAdjacent(op, shape, count, dst, source...);
        if constexpr ((Sources::transposed || ...))
            if (dst.elementsFollow(size) && ((Sources::transposed ? source.rowsFollow(size) : source.elementsFollow(size)) && ...))
                if (combineTransposed(op, shape, count, dst, source...)) return;
    }
    combineApart(op, shape, count, dst, source...);
}

template <class Op, class Target, class... Sources>
[[gnu::always_inline]] inline void combine(Op op, Shape shape, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    if constexpr (isStandard<decltype(dst.view)>)
        if (dst.isRun(shape, count) && (source.isRun(shape, count) && ...))
            return combineRun(op, shape.elements() * count, dst.view.base, source.first()...);
    combineOthers(op, shape, count, dst, source...);
}

}  // namespace vmkm::elementwise
