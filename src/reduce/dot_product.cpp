#include "reduce/reduce.h"

namespace vmkm::reduce {
namespace {

// Where a product is, as if products were stored: whatever loads elements from an address loads products of elements from here.
template <class T> struct Product {
    const T *x, *y;

    friend Product operator+(Product place, std::ptrdiff_t j) { return {place.x + j, place.y + j}; }
    friend T load(Product place) { return vmkm::load(place.x) * vmkm::load(place.y); }
    template <class Value> friend Value loadRegister(Product place) {
        return vmkm::loadRegister<Value>(place.x) * vmkm::loadRegister<Value>(place.y);
    }
    friend Lanes<float, 4> twoAndTwo(Product a, Product b) { return vmkm::twoAndTwo(a.x, b.x) * vmkm::twoAndTwo(a.y, b.y); }
};

// The products of pairs.
template <class X, class Y> struct Products {
    using T = std::remove_const_t<typename X::Element>;
    static constexpr bool groupsPay = false;
    X xs;
    Y ys;

    template <class MemberX, class MemberY> struct Pair {
        MemberX x;
        MemberY y;
        Product<T> at(std::ptrdiff_t i, std::ptrdiff_t j) const { return {x.at(i, j), y.at(i, j)}; }
    };
    bool follow(std::ptrdiff_t distance) const { return membersFollow(xs, distance) && membersFollow(ys, distance); }
    auto member(std::ptrdiff_t k) const { return Pair<decltype(xs.member(k)), decltype(ys.member(k))>{xs.member(k), ys.member(k)}; }
    template <class Real> Real term(const Real& product, std::ptrdiff_t) const { return product; }
    template <class Register> Register inRegister(const Register& products, std::ptrdiff_t = 0) const { return products; }
};

// The products of all vectors with one of n elements, which are read once: for all that GCC knows, writing results changes them in memory.
template <class X, int n> struct Multiples {
    using T = std::remove_const_t<typename X::Element>;
    static constexpr bool groupsPay = true;
    X xs;
    std::array<T, n> factors;

    // Its place is found anew for each element. If it were found once, GCC would go from element to element: where each vector has a
    // pointer and strided elements, that takes up to 1.2 times as long.
    struct Vector {
        X xs;
        std::ptrdiff_t k;
        auto at(std::ptrdiff_t i, std::ptrdiff_t j) const { return xs.member(k).at(i, j); }
    };
    bool follow(std::ptrdiff_t distance) const { return membersFollow(xs, distance); }
    Vector member(std::ptrdiff_t k) const { return {xs, k}; }
    template <class Real> Real term(const Real& x, std::ptrdiff_t j) const { return x * forAll<Real>(factors[j]); }
    template <class Register> Register inRegister(const Register& x, std::ptrdiff_t j) const {
        return x * loadRegister<Register>(&factors[j]);
    }
};
template <int n, class X, class Y> Multiples<X, n> multiplesOf(const X& xs, const Y& y) {
    Multiples<X, n> multiples{xs, {}};
    for (int j = 0; j < n; ++j) multiples.factors[j] = load(y.member(0).at(0, j));
    return multiples;
}

template <class X, class Y, class T, class D, Elements elements> constexpr ShortAdditions additionsOf(bool /*inGroup*/) {
    constexpr bool isFloat = std::is_same_v<T, float>, ofArrays = Y::array, withOne = X::array && !Y::array;
    if (elements == Elements::perElement) return inOrder;
    if (elements == Elements::adjacent) {
        if (!isFloat) return {"0+1+2", "(0+2)+(1+3)", "((0+2)+(1+3))+4", "(0+(2+4))+(1+(3+5))"};
        if (withOne) return {"0+1+2", "(0+1)+(2+3)", "0+1+2+3+4", "0+1+2+3+4+5"};
        return inOrder;
    }
    if (ofArrays) return lastTermFirst;
    if (!withOne) return {"1+2+0", "3+1+2+0", "4+2+3+0+1", "5+3+4+0+1+2"};
    if (std::is_same_v<D, PerObject>) return fromTheEnd;
    return {"0+1+2", "3+0+1+2", "3+4+0+1+2", "4+5+0+1+2+3"};
}
// For arrays of five or more pairs in single precision, adjacent, all on 16-byte boundaries if the first ones are.
constexpr ShortAdditions additionsOfAligned(bool inGroup) {
    return {inGroup ? "(0+2)+1" : "(0+1)+2", "(0+1)+(2+3)", "((0+1)+(2+3))+4", "((0+1)+(2+3))+(4+5)"};
}

constexpr WorkLimits limits{.standard32f = {5000, 2620},
                            .standard64f = {3500, 2000},
                            .perObject32f = {2400},
                            .perObject64f = {4200, 3300},
                            .perElement32f = {2400},
                            .perElement64f = {2000}};

template <class X, class Y> struct DotProduct {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src1, typename Y::template Operand<D, const T> src2,
                                         Dense<T> dst, Length length, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({length, count}, src1, src2, dst)) return failure;
        const bool fiveOrMore = count.members >= 5;  // in the array, not in a thread's slice
        const bool fromMemory = comeFromMemory<T>(length.length, count.members);
        const auto kernel = [=]<Elements elements>(auto members, Scratch, const auto& results, const auto& x, const auto& y) {
            constexpr Stepping steps = stepsOf<X, T>(elements, X::array ? 4 : 8);
            const auto termsOf = [&]<class N>(N) {
                if constexpr (X::array && !Y::array && isConstant<N>) return multiplesOf<N::value>(knownArray(x), y);
                else return Products{knownArray(x), knownArray(y)};
            };
            if constexpr (elements == Elements::adjacent && std::is_same_v<T, float> && Y::array && std::is_same_v<D, Standard>)
                if (fiveOrMore && x.objStride % 16 == 0 && y.objStride % 16 == 0)
                    return reduceVectors<Result::sum, additionsOfAligned, steps, elements>(results.base, members, length.length, termsOf,
                                                                                           fromMemory);
            reduceVectors<Result::sum, additionsOf<X, Y, T, D, elements>, steps, elements>(results.base, members, length.length, termsOf,
                                                                                           fromMemory);
        };
        const int64_t vectors = int64_t{count.members} + (Y::array ? count.members : 1);
        const Work work = workOn<T>(vectors * length.length, limits.of<T, D>());
        return forMembers<T>(count, work, noScratch, kernel, dst.view(Length{1}), src1.view(length), src2.view(length));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmDotProduct_vv, DotProduct<v, v>)
VMKM_EXPORT_ARRAYS(vmkmDotProduct_vav, DotProduct<va, v>)
VMKM_EXPORT_ARRAYS(vmkmDotProduct_vava, DotProduct<va, va>)

}  // namespace vmkm::reduce
