#include "reduce/vectors.h"

namespace vmkm::reduce {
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
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> dst, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto kernel = [=]<Elements elements>(auto objects, void*, const auto& results, const auto& matrices) {
            // Only the order of additions depends on whether the elements of a row are adjacent: those of a diagonal never are.
            using Short = std::conditional_t<elements == Elements::strided, FromTheEnd, InOrder>;
            constexpr Elements diagonals = elements == Elements::scattered ? Elements::scattered : Elements::strided;
            reduceVectors<Short, inTurn, Element, Plain, diagonals>(shape.order, results.base, objects, diagonal(matrices));
        };
        const Work work = workOn<T>(int64_t{shape.order} * count.objects, {3600});
        return forMembers<T>(count, work, {}, kernel, dst.view(Length{1}), src.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmTrace_m, Trace<m>)
VMKM_EXPORT_ARRAYS(vmkmTrace_ma, Trace<ma>)

}  // namespace vmkm::reduce
