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
    // Which of them lies first in memory, from member k to member `last`: -1 the source, 1 the result; 0 if they overlap.
    const auto first = [=](std::ptrdiff_t k, std::ptrdiff_t last) {
        const auto begin = [=](const auto& view) { return reinterpret_cast<std::uintptr_t>(view.member(k).base); };
        const auto end = [=](const auto& view) {
            return reinterpret_cast<std::uintptr_t>(view.member(last).at(shape.height - 1, shape.width - 1) + 1);
        };
        if (end(src) <= begin(dst)) return -1;
        return end(dst) <= begin(src) ? 1 : 0;
    };
    if constexpr (isStandard<Source> && isStandard<Target>)
        if (isInterleaved(src, count) || isInterleaved(dst, count)) return first(0, count - 1) && !overlapsItself(dst, shape, count);
    if (!liesColumnByColumn(dst, shape) && !liesColumnByColumn(dst.transposed(), shape.transposed())) return false;
    if constexpr (isStandard<Source> && isStandard<Target>) {
        return first(0, 0) && first(0, 0) == first(count - 1, count - 1);  // and for those between them, whose distance grows evenly
    } else {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            if (!first(k, k)) return false;
        return true;
    }
}

// Not inlined: a call that copies few elements stays quick.
template <class Source, class Target>
[[gnu::noinline]] void copyMany(const Source& src, const Target& dst, Shape shape, std::ptrdiff_t count) {
    if (isOrderFree(src, dst, shape, count)) copyInAnyOrder(src, dst, shape, count);
    else copyInOrder(src, dst, shape, count);
}

template <class X, class T, class Source, class Target>
vmkmStatusCode copy(typename X::template Operand<Source, const T> src, typename X::template Operand<Target, T> dst,
                    std::conditional_t<std::is_same_v<X, va>, Length, Shape> size, Count count) {
    const Shape shape = size;
    if (const auto status = ChecksOf<X, T, Target>::failure({shape, count}, src, dst)) return status;
    const auto from = src.view(shape);
    const auto to = dst.view(shape);
    constexpr std::ptrdiff_t few = 64;  // elements, which are copied before it is clear whether they overlap
    if constexpr (!std::is_same_v<Source, PerElement> && !std::is_same_v<Target, PerElement>)
        if (!areAdjacent<T>(from, to) && shape.elements() * count.members > few) {
            copyMany(from, to, shape, count.members);
            return vmkmOk;
        }
    copyInOrder(from, to, shape, count.members);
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
