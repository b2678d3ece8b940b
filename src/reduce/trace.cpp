#include "reduce/reduce.h"

namespace vmkm::reduce {
namespace {

template <Elements ofRows> constexpr ShortAdditions additions(bool) { return ofRows == Elements::strided ? fromTheEnd : inOrder; }

template <class X> struct Trace {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> dst, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto kernel = [=]<Elements ofRows>(auto objects, void*, const auto& results, const auto& matrices) {
            constexpr Elements elements = ofRows == Elements::adjacent ? Elements::strided : ofRows;
            reduceVectors<Result::sum, additions<ofRows>, inTurn, elements>(results.base, objects, shape.order,
                                                                            Diagonals{asArray(matrices)}, areGapless(matrices, 0));
        };
        const Work work = workOn<T>(int64_t{shape.order} * count.objects, {3600});
        return forMembers<T>(count, work, {}, kernel, dst.view(Length{1}), src.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmTrace_m, Trace<m>)
VMKM_EXPORT_ARRAYS(vmkmTrace_ma, Trace<ma>)

}  // namespace vmkm::reduce
