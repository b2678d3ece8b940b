/*
 * Copies a matrix or vector, or an array of them, from strided or per-element sources into dense
 * storage. One template serves the exported functions: arguments are checked, then the copy runs
 * in whatever order suits the layout.
 */
#include "frame/checks.h"
#include "frame/entry.h"
#include "move/any_order.h"

namespace vmkm::move {
namespace {

// Which check comes first, and so which status several bad arguments get, differs between functions, and is a promise.
using enum Check;
using NullsFirst = Checks<nulls, sizes, counts, offsets, strides>;
using SizesFirst = Checks<sizes, nulls, offsets>;

template <class X> constexpr bool isVector = std::is_same_v<X, v> || std::is_same_v<X, va>;

// With a pointer per element, single operands report a bad size before a null, except `v` of
// floats: given both faults, doubles get the size status, floats the null status.
template <class X, class T, class D>
using ChecksOf = std::conditional_t<std::is_same_v<D, PerElement> && !X::array && !(std::is_same_v<X, v> && std::is_same_v<T, float>),
                                    SizesFirst, NullsFirst>;

template <class X> struct Extract {
    using Size = std::conditional_t<isVector<X>, Length, Shape>;

    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> dst, Size size, CountOf<X> count) {
        const Shape shape = size;
        if (const auto status = ChecksOf<X, T, D>::failure({shape, count}, src, dst)) return status;
        // `shape` is the result's, so a transposed operand with a 3 by 2 result is read as 2 by 3.
        copyInAnyOrder(used<X>(src, X::transposed ? shape.transposed() : shape), dst.view(shape), shape, count.members);
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmExtract_m, Extract<m>)
VMKM_EXPORT_SINGLES(vmkmExtract_t, Extract<t>)
VMKM_EXPORT_SINGLES(vmkmExtract_v, Extract<v>)
VMKM_EXPORT_ARRAYS(vmkmExtract_ma, Extract<ma>)
VMKM_EXPORT_ARRAYS(vmkmExtract_ta, Extract<ta>)
VMKM_EXPORT_ARRAYS(vmkmExtract_va, Extract<va>)

}  // namespace vmkm::move
