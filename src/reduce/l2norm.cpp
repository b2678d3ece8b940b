/*
 * Takes the root of the sum of squares of each vector: once the arguments pass their checks,
 * forMembers runs a kernel that squares the terms and adds them in an order chosen by type and
 * layout.
 */
#include "reduce/reduce.h"

namespace vmkm::reduce {
namespace {

// Orders for three to six terms, as rounding depends on them. Layout is tested first, so doubles
// that are not adjacent get lastTermFirst too; `inGroup` matters only for five terms.
template <class X, class T, Elements elements> constexpr ShortAdditions additions(bool inGroup) {
    if (elements != Elements::adjacent) return lastTermFirst;
    if (std::is_same_v<T, double>) return {"(0+2)+1", "(0+2)+(1+3)", "((0+2)+4)+(1+3)", "((0+2)+4)+((1+3)+5)"};
    if (!X::array) return pairByPair;
    return {"0+1+2", "0+1+2+3", inGroup ? "((0+2)+(1+3))+4" : "((0+1)+(2+3))+4", "((0+2)+4)+((1+3)+5)"};
}

template <class X> struct L2Norm {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> dst, Length length, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({length, count}, src, dst)) return failure;
        const auto kernel = [=]<Elements elements>(auto members, Scratch, const auto& results, const auto& vectors) {
            constexpr Stepping steps = stepsOf<X, T>(elements, std::is_same_v<D, PerObject> ? 4 : 8);
            const auto termsOf = [&](auto) { return Squared{knownArray(vectors)}; };
            reduceVectors<Result::root, additions<X, T, elements>, steps, elements>(results.base, members, length.length, termsOf,
                                                                                    comeFromMemory<T>(length.length, count.members));
        };
        // Widened before multiplying: 70000 vectors of 70000 elements make 4.9 billion, more than
        // 32 bits hold.
        const Work work = workOn<T>(int64_t{length.length} * count.members, {1500});
        return forMembers<T>(count, work, noScratch, kernel, dst.view(Length{1}), src.view(length));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmL2Norm_v, L2Norm<v>)
VMKM_EXPORT_ARRAYS(vmkmL2Norm_va, L2Norm<va>)

}  // namespace vmkm::reduce
