#include "reduce/vectors.h"

namespace vmkm::reduce {
namespace {

// The diagonals of matrices, as vectors.
template <class T> Strided<T> diagonal(const Strided<T>& m) { return {m.base, m.objStride, 0, m.rowStride + m.elemStride}; }
template <class T> Tabled<T> diagonal(const Tabled<T>& m) { return {m.objects, m.objStep, m.offset, 0, m.rowStride + m.elemStride}; }
template <class T> Diagonals<T> diagonal(const Scattered<T>& m) { return {m.elements, m.offset, m.objStride, 0, m.rowStep + m.elemStep}; }

template <class X> struct Trace {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> dst, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const Work work = workOn<T>(int64_t{shape.order} * count.objects, {3600});
        const auto in = [&]<class Short>(Short) {
            const auto reduce = []<Elements elements>(const auto&... call) {  // those of a diagonal are never adjacent
                if constexpr (elements != Elements::adjacent) reduceVectors<Loop<Short, inTurn, Plain, Plain>, elements, true>(call...);
            };
            return reduceMembers(count, work, reduce, shape.order, dst, diagonal(src.view(shape)));
        };
        // Only the order of additions depends on whether the elements of a row are.
        return areAdjacent<T>(src) ? in(InOrder{}) : in(FromTheEnd{});
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmTrace_m, Trace<m>)
VMKM_EXPORT_ARRAYS(vmkmTrace_ma, Trace<ma>)

}  // namespace vmkm::reduce
