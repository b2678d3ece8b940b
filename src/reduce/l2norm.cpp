#include "reduce/vectors.h"

namespace vmkm::reduce {
namespace {

// The orders of additions, by operand, element type and elements.
template <class X, class T, Elements> struct Short : LastFirst {};
template <class X>
struct Short<X, double, Elements::adjacent> : ShortSums<"(0+2)+1", "(0+2)+(1+3)", "((0+2)+4)+(1+3)", "((0+2)+4)+((1+3)+5)"> {};
template <> struct Short<v, float, Elements::adjacent> : PairByPair {};
template <>
struct Short<va, float, Elements::adjacent> : ByPlace<ShortSums<"0+1+2", "0+1+2+3", "((0+2)+(1+3))+4", "((0+2)+4)+((1+3)+5)">,
                                                      ShortSums<"0+1+2", "0+1+2+3", "((0+1)+(2+3))+4", "((0+2)+4)+((1+3)+5)">> {};

template <class X> struct L2Norm {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> dst, Length length, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({length, count}, src, dst)) return failure;
        const auto reduce = []<Elements elements>(const auto&... call) {
            constexpr Stepping steps = stepsOf<X, T>(elements, std::is_same_v<D, PerObject>);
            reduceVectors<Loop<Short<X, T, elements>, steps, Square, Root>, elements>(call...);
        };
        const Work work = workOn<T>(int64_t{length.length} * count.objects, {1500});
        return reduceMembers(count, work, reduce, length.length, dst, src.view(length));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmL2Norm_v, L2Norm<v>)
VMKM_EXPORT_ARRAYS(vmkmL2Norm_va, L2Norm<va>)

}  // namespace vmkm::reduce
