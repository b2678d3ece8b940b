#include "reduce/vectors.h"

namespace vmkm::reduce {
namespace {

// The orders of additions, by operands, element type, description and elements.
template <class X, class Y, class T, class D, Elements> struct Short : InOrder {};
template <class X, class Y, class D>
struct Short<X, Y, double, D, Elements::adjacent> : ShortSums<"0+1+2", "(0+2)+(1+3)", "((0+2)+(1+3))+4", "(0+(2+4))+(1+(3+5))"> {};
template <class D> struct Short<va, v, float, D, Elements::adjacent> : ShortSums<"0+1+2", "(0+1)+(2+3)", "0+1+2+3+4", "0+1+2+3+4+5"> {};
template <class T, class D> struct Short<v, v, T, D, Elements::strided> : ShortSums<"1+2+0", "3+1+2+0", "4+2+3+0+1", "5+3+4+0+1+2"> {};
template <class T> struct Short<va, v, T, Standard, Elements::strided> : ShortSums<"0+1+2", "3+0+1+2", "3+4+0+1+2", "4+5+0+1+2+3"> {};
template <class T> struct Short<va, v, T, PerObject, Elements::strided> : FromTheEnd {};
template <class T, class D> struct Short<va, va, T, D, Elements::strided> : LastFirst {};

// Of single precision, adjacent, at least five pairs (each thread has more), all on 16-byte boundaries if the first are.
using OfAligned = ByPlace<ShortSums<"(0+2)+1", "(0+1)+(2+3)", "((0+1)+(2+3))+4", "((0+1)+(2+3))+(4+5)">, PairByPair>;

constexpr WorkLimits limits{{5000, 2620}, {3500, 2000}, {2400}, {4200, 3300}, {2400}, {2000}};

template <class X, class Y> struct DotProduct {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src1, typename Y::template Operand<D, const T> src2,
                                         Dense<T> dst, Length length, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({length, count}, src1, src2, dst)) return failure;
        const auto reduce = []<Elements elements>(int32_t length, T* dst, auto count, const auto& x, const auto& y) {
            const auto in = [&]<class Short>(Short) {
                reduceVectors<Loop<Short, stepsOf<X, T>(elements, X::array), Product, Plain>, elements>(length, dst, count, x, y);
            };
            if constexpr (elements == Elements::adjacent && std::is_same_v<T, float> && Y::array && std::is_same_v<D, Standard>)
                if (length >= 3 && length <= 6 && count >= 5 && x.objStride % 16 == 0 && y.objStride % 16 == 0) return in(OfAligned{});
            in(Short<X, Y, T, D, elements>{});
        };
        const int64_t vectors = int64_t{count.objects} + (Y::array ? count.objects : 1);
        const Work work = workOn<T>(vectors * length.length, limits.of<T, D>());
        using View = decltype(src2.view(length));
        const std::conditional_t<X::array && !Y::array, ForAll<View>, View> others{src2.view(length)};
        return reduceMembers(count, work, reduce, length.length, dst, src1.view(length), others);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDotProduct_vv, DotProduct<v, v>)
VMKM_EXPORT_ARRAYS(vmkmDotProduct_vav, DotProduct<va, v>)
VMKM_EXPORT_ARRAYS(vmkmDotProduct_vava, DotProduct<va, va>)

}  // namespace vmkm::reduce
