#include "reduce/vectors.h"

namespace vmkm {
namespace {

struct Product {
    template <class Value> static Value of(const Value& x, const Value& y) { return x * y; }
};

// The orders of additions, by operands, element type, description and elements.
template <class X, class Y, class T, class D, Elements> struct Short : InOrder {};
template <class X, class Y, class D>
struct Short<X, Y, double, D, Elements::adjacent> : ShortSums<"0+1+2", "(0+2)+(1+3)", "((0+2)+(1+3))+4", "(0+(2+4))+(1+(3+5))"> {};
template <class D> struct Short<va, v, float, D, Elements::adjacent> : ShortSums<"0+1+2", "(0+1)+(2+3)", "0+1+2+3+4", "0+1+2+3+4+5"> {};
template <class T, class D> struct Short<v, v, T, D, Elements::strided> : ShortSums<"1+2+0", "3+1+2+0", "4+2+3+0+1", "5+3+4+0+1+2"> {};
template <class T> struct Short<va, v, T, Standard, Elements::strided> : ShortSums<"0+1+2", "3+0+1+2", "3+4+0+1+2", "4+5+0+1+2+3"> {};
template <class T> struct Short<va, v, T, PerObject, Elements::strided> : FromTheEnd {};
template <class T, class D> struct Short<va, va, T, D, Elements::strided> : LastFirst {};

// Of single precision, adjacent, when there are at least five pairs and all start on 16-byte boundaries if the first do.
using OfAligned = ByPlace<ShortSums<"(0+2)+1", "(0+1)+(2+3)", "((0+1)+(2+3))+4", "((0+1)+(2+3))+(4+5)">, PairByPair>;

template <class X, class T, Elements elements> constexpr auto partialSums() {
    if constexpr (elements == Elements::scattered) return OfScattered<X, T>{};
    else if constexpr (elements == Elements::strided && std::is_same_v<T, double> && X::array) return PartialSums<8, 4>{};
    else return PartialSums<8, 8>{};
}

constexpr WorkLimits limits{{5000, 2620}, {3500, 2000}, {2400}, {4200, 3300}, {2400}, {2000}};

template <class X, class Y> struct DotProduct {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src1, typename Y::template Operand<D, const T> src2,
                                         Dense<T> dst, Length length, CountOf<X> count) {
        const int64_t vectors = int64_t{count.objects} + (Y::array ? count.objects : 1);
        const auto kernel = [&]<Elements elements>(int32_t first, auto objects) {
            const auto reduce = [&]<class Short>(Short) {
                const auto x = src1.view(length).from(first);
                const auto y = src2.view(length).from(first);
                using Long = decltype(partialSums<X, T, elements>());
                using Others = std::conditional_t<X::array && !Y::array, ForAll<decltype(y)>, decltype(y)>;
                reduceVectors<Short, Long, Product, Plain, elements>(length.length, dst.base + first, objects, x, Others{y});
            };
            if constexpr (elements == Elements::adjacent && std::is_same_v<T, float> && Y::array && std::is_same_v<D, Standard>)
                if (count.objects >= 5 && src1.objStride % 16 == 0 && src2.objStride % 16 == 0) return reduce(OfAligned{});
            reduce(Short<X, Y, T, D, elements>{});
        };
        return reduceMembers(length, count, vectors * length.length, limits.of<T, D>(), kernel, dst, src1, src2);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDotProduct_vv, DotProduct<v, v>)
VMKM_EXPORT_ARRAYS(vmkmDotProduct_vav, DotProduct<va, v>)
VMKM_EXPORT_ARRAYS(vmkmDotProduct_vava, DotProduct<va, va>)

}  // namespace vmkm
