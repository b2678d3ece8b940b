#include "reduce/reduce.h"

namespace vmkm::reduce {
namespace {

// All pairs with the same second vector.
template <class X, class Y> struct ProductsWithOne : Products<X, Y> {};
template <class X, class Y> ProductsWithOne(X, Y) -> ProductsWithOne<X, Y>;
template <int n, class X, class Y> auto ofLength(const ProductsWithOne<X, Y>& terms) {
    Multiples<X, n> multiples{terms.xs, {}};
    for (int j = 0; j < n; ++j) multiples.factors[j] = load(terms.ys.member(0).at(0, j));
    return multiples;
}

template <class X, class Y, class T, class D, Elements elements> constexpr ShortAdditions additionsOf(bool) {
    constexpr bool single = std::is_same_v<T, float>, ofArrays = Y::array, withOne = X::array && !Y::array;
    if (elements == Elements::perElement) return inOrder;
    if (elements == Elements::adjacent) {
        if (!single) return {"0+1+2", "(0+2)+(1+3)", "((0+2)+(1+3))+4", "(0+(2+4))+(1+(3+5))"};
        if (withOne) return {"0+1+2", "(0+1)+(2+3)", "0+1+2+3+4", "0+1+2+3+4+5"};
        return inOrder;
    }
    if (ofArrays) return lastFirst;
    if (!withOne) return {"1+2+0", "3+1+2+0", "4+2+3+0+1", "5+3+4+0+1+2"};
    if (std::is_same_v<D, PerObject>) return fromTheEnd;
    return {"0+1+2", "3+0+1+2", "3+4+0+1+2", "4+5+0+1+2+3"};
}
// Of single precision, adjacent, at least five pairs (each thread has more), all on 16-byte boundaries if the first are.
constexpr ShortAdditions additionsOfAligned(bool inGroup) {
    return {inGroup ? "(0+2)+1" : "(0+1)+2", "(0+1)+(2+3)", "((0+1)+(2+3))+4", "((0+1)+(2+3))+(4+5)"};
}

constexpr WorkLimits limits{{5000, 2620}, {3500, 2000}, {2400}, {4200, 3300}, {2400}, {2000}};

template <class X, class Y> struct DotProduct {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src1, typename Y::template Operand<D, const T> src2,
                                         Dense<T> dst, Length length, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({length, count}, src1, src2, dst)) return failure;
        const auto kernel = [=]<Elements elements>(auto objects, void*, const auto& results, const auto& x, const auto& y) {
            constexpr Stepping steps = stepsOf<X, T>(elements, X::array);
            constexpr bool sameY = X::array && !Y::array;
            const auto reduce = [&]<auto additions>() {
                const bool gapless = areGapless(x, length.length) && (sameY ? length.length <= 6 : areGapless(y, length.length));
                if constexpr (sameY)
                    reduceVectors<Result::sum, additions, steps, elements>(results.base, objects, length.length,
                                                                           ProductsWithOne{asArray(x), y}, gapless);
                else
                    reduceVectors<Result::sum, additions, steps, elements>(results.base, objects, length.length,
                                                                           Products{asArray(x), asArray(y)}, gapless);
            };
            if constexpr (elements == Elements::adjacent && std::is_same_v<T, float> && Y::array && std::is_same_v<D, Standard>)
                if (objects >= 5 && x.objStride % 16 == 0 && y.objStride % 16 == 0) return reduce.template operator()<additionsOfAligned>();
            reduce.template operator()<additionsOf<X, Y, T, D, elements>>();
        };
        const int64_t vectors = int64_t{count.objects} + (Y::array ? count.objects : 1);
        const Work work = workOn<T>(vectors * length.length, limits.of<T, D>());
        return forMembers<T>(count, work, {}, kernel, dst.view(Length{1}), src1.view(length), src2.view(length));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDotProduct_vv, DotProduct<v, v>)
VMKM_EXPORT_ARRAYS(vmkmDotProduct_vav, DotProduct<va, v>)
VMKM_EXPORT_ARRAYS(vmkmDotProduct_vava, DotProduct<va, va>)

}  // namespace vmkm::reduce
