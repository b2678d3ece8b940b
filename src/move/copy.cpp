#include "frame/checks.h"
#include "frame/entry.h"
#include "move/any_order.h"

namespace vmkm::move {

namespace {

// Which check comes first, and so which status several bad arguments get, differs between functions, and is a promise.
using enum Check;
using InnerStridesFirst = Checks<nulls, sizes, counts, innerStrides, offsets, objStridesOfMany>;
using OffsetsFirst = Checks<nulls, sizes, counts, offsets, innerStrides, objStridesOfMany>;

template <class X, class T, class Target>
using ChecksOf = std::conditional_t<std::is_same_v<X, va> && std::is_same_v<T, float> && std::is_same_v<Target, PerElement>, OffsetsFirst,
                                    InnerStridesFirst>;

// Whether no result overlaps its source or itself: then the order in which its elements are copied makes no difference.
template <class Source, class Target> bool isOrderFree(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    if constexpr (requires { src.objStride, dst.objStride; })
        if (liesInPlanes(src, count) || liesInPlanes(dst, count)) {
            if (overlapsItself(dst, shape, count)) return false;
            const std::ptrdiff_t sources = isStandard<Source> ? 1 : shape.elements(), results = isStandard<Target> ? 1 : shape.elements();
            for (std::ptrdiff_t s = 0; s < sources; ++s)
                for (std::ptrdiff_t r = 0; r < results; ++r)
                    if (rangeOf(src, shape, count, s).meets(rangeOf(dst, shape, count, r))) return false;
            return true;
        }
    if constexpr (requires { src.elemStride, dst.elemStride; }) {
        if (!liesColumnByColumn(dst, shape) && !liesColumnByColumn(dst.transposed(), shape.transposed())) return false;
        // Which lies first in memory, of member k: -1 the source, 1 the result; 0 if they overlap.
        const auto first = [=](std::ptrdiff_t k) {
            const Range from = rangeOf(src.from(k), shape, 1), to = rangeOf(dst.from(k), shape, 1);
            if (from.meets(to)) return 0;
            return from.begin < to.begin ? -1 : 1;
        };
        if constexpr (isStandard<Source> && isStandard<Target>) {
            return first(0) && first(0) == first(count - 1);  // and for those between them, whose distance grows evenly
        } else {
            for (std::ptrdiff_t k = 0; k < count; ++k)
                if (!first(k)) return false;
            return true;
        }
    }
    return false;
}

// Not inlined: a call that copies few elements stays quick.
template <class Source, class Target>
[[gnu::noinline]] void copyMany(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    if (isOrderFree(src, dst, shape, count)) copyInAnyOrder(src, dst, shape, count);
    else copyInOrder(src, dst, shape, count);
}

// Whether another order may be faster: then it is worth asking whether it is free.
template <class T, class Source, class Target> bool mayGain(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    if constexpr (requires { src.elemStride, dst.elemStride; }) return !areAdjacent<T>(src, dst) && shape.elements() * count > 64;
    else if constexpr (requires { src.objStride, dst.objStride; }) return liesInPlanes(src, count) || liesInPlanes(dst, count);
    else return false;
}

template <class X, class T, class Source, class Target>
vmkmStatusCode copy(typename X::template Operand<Source, const T> src, typename X::template Operand<Target, T> dst,
                    std::conditional_t<std::is_same_v<X, va>, Length, Shape> size, Count count) {
    const Shape shape = size;
    if (const auto status = ChecksOf<X, T, Target>::failure({shape, count}, src, dst)) return status;
    const auto from = src.view(shape);
    const auto to = dst.view(shape);
    if (mayGain<T>(from, to, shape, count.members)) copyMany(from, to, shape, count.members);
    else copyInOrder(from, to, shape, count.members);
    return vmkmOk;
}

}  // namespace

// The last letters name the descriptions of the source and of the destination.
#define VMKM_EXPORT_COPIES(name, ...)                                \
    VMKM_EXPORT(name##_SS, copy<__VA_ARGS__, Standard, Standard>)    \
    VMKM_EXPORT(name##_SL, copy<__VA_ARGS__, Standard, PerObject>)   \
    VMKM_EXPORT(name##_SP, copy<__VA_ARGS__, Standard, PerElement>)  \
    VMKM_EXPORT(name##_LS, copy<__VA_ARGS__, PerObject, Standard>)   \
    VMKM_EXPORT(name##_LL, copy<__VA_ARGS__, PerObject, PerObject>)  \
    VMKM_EXPORT(name##_LP, copy<__VA_ARGS__, PerObject, PerElement>) \
    VMKM_EXPORT(name##_PS, copy<__VA_ARGS__, PerElement, Standard>)  \
    VMKM_EXPORT(name##_PL, copy<__VA_ARGS__, PerElement, PerObject>) \
    VMKM_EXPORT(name##_PP, copy<__VA_ARGS__, PerElement, PerElement>)

VMKM_EXPORT_COPIES(vmkmCopy_ma_32f, ma, float)
VMKM_EXPORT_COPIES(vmkmCopy_ma_64f, ma, double)
VMKM_EXPORT_COPIES(vmkmCopy_va_32f, va, float)
VMKM_EXPORT_COPIES(vmkmCopy_va_64f, va, double)

}  // namespace vmkm::move
