#include "reduce/vectors.h"

namespace vmkm {
namespace {

struct Square {
    template <class Value> static Value of(const Value& x) { return x * x; }
};

// The orders of additions, by operand, element type and elements.
template <class X, class T, Elements> struct Short : LastFirst {};
template <class X>
struct Short<X, double, Elements::adjacent> : ShortSums<"(0+2)+1", "(0+2)+(1+3)", "((0+2)+4)+(1+3)", "((0+2)+4)+((1+3)+5)"> {};
template <> struct Short<v, float, Elements::adjacent> : PairByPair {};
template <>
struct Short<va, float, Elements::adjacent> : ByPlace<ShortSums<"0+1+2", "0+1+2+3", "((0+2)+(1+3))+4", "((0+2)+4)+((1+3)+5)">,
                                                      ShortSums<"0+1+2", "0+1+2+3", "((0+1)+(2+3))+4", "((0+2)+4)+((1+3)+5)">> {};

template <class X, class T, class D, Elements elements> constexpr auto partialSums() {
    if constexpr (elements == Elements::scattered) return OfScattered<X, T>{};
    else if constexpr (elements == Elements::strided && std::is_same_v<T, double> && std::is_same_v<D, PerObject>)
        return PartialSums<8, 4>{};
    else return PartialSums<8, 8>{};
}

template <class X> struct L2Norm {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> dst, Length length, CountOf<X> count) {
        const auto kernel = [&]<Elements elements>(int32_t first, auto objects) {
            reduceVectors<Short<X, T, elements>, decltype(partialSums<X, T, D, elements>()), Square, Root, elements>(
                length.length, dst.base + first, objects, src.view(length).from(first));
        };
        return reduceMembers(length, count, int64_t{length.length} * count.objects, {1500}, kernel, dst, src);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmL2Norm_v, L2Norm<v>)
VMKM_EXPORT_ARRAYS(vmkmL2Norm_va, L2Norm<va>)

}  // namespace vmkm
