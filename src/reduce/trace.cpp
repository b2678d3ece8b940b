#include "reduce/vectors.h"

namespace vmkm {
namespace {

struct Element {
    template <class Value> static Value of(const Value& x) { return x; }
};

// The diagonals of matrices, as vectors.
template <class T> Strided<T> diagonal(const Strided<T>& m) { return {m.base, m.objStride, 0, m.rowStride + m.elemStride}; }
template <class T> Tabled<T> diagonal(const Tabled<T>& m) { return {m.objects, m.objStep, m.offset, 0, m.rowStride + m.elemStride}; }
template <class T> Scattered<T> diagonal(const Scattered<T>& m) { return {m.elements, m.offset, m.objStride, 0, m.rowStep + m.elemStep}; }

template <class X> struct Trace {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Length order, Dense<T> dst, CountOf<X> count) {
        const auto kernel = [&]<Elements elements>(int32_t first, auto objects) {
            // Only the order of additions depends on whether the elements of a row are adjacent: those of a diagonal never are.
            using Short = std::conditional_t<elements == Elements::strided, FromTheEnd, InOrder>;
            constexpr Elements diagonals = elements == Elements::scattered ? Elements::scattered : Elements::strided;
            const auto matrices = src.view({order.length, order.length}).from(first);
            reduceVectors<Short, RunningSum, Element, Plain, diagonals>(order.length, dst.base + first, objects, diagonal(matrices));
        };
        return reduceMembers(order, count, int64_t{order.length} * count.objects, {3600}, kernel, dst, src);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmTrace_m, Trace<m>)
VMKM_EXPORT_ARRAYS(vmkmTrace_ma, Trace<ma>)

}  // namespace vmkm
