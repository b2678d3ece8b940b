#pragma once
#include "frame/slices.h"
#include "reduce/orders.h"

// One number for each member of an array: what all reductions have in common. An export's file has its terms and its orders of additions.
namespace vmkm::reduce {

template <class T> Work workOn(int64_t elements, Limit limit) {
    return {elements, limit, elements / (64 / int64_t{sizeof(T)}), wholeGroups, /*countsAll=*/true};  // some 64 bytes take a nanosecond
}

inline constexpr auto itself = [](const auto& x) { return x; };
inline constexpr auto square = [](const auto& x) { return x * x; };
inline constexpr auto product = [](const auto& x, const auto& y) { return x * y; };
inline constexpr auto root = [](const auto& x) { return squareRoot(x); };

// Writes where nothing may be aligned. Results are no addresses: GCC need not read operands' strides again, as it would after a `store`.
template <class Value, class T> void write(T* dst, const Value& value) {
    typedef Value Anywhere __attribute__((aligned(1)));
    *reinterpret_cast<Anywhere*>(dst) = value;
}

// Writes result(terms) for each member, in groups first. `packed` is explained with isPacked, `makeTerm` with Terms.
template <Elements elements, bool packed, class T, class Result, class MakeTerm, class... Operands>
void reduceMembers(T* dst, std::ptrdiff_t count, const Result& result, const MakeTerm& makeTerm, const Operands&... operands) {
    const auto termsOf = [&]<int members>(Constant<members>, std::ptrdiff_t k) {
        using Own = Terms<T, members, elements, packed, MakeTerm, decltype(ofMembers<elements, members>(operands, k))...>;
        return Own{makeTerm, {ofMembers<elements, members>(operands, k)...}};
    };
    constexpr int lanes = fullLanes<T>;
    std::ptrdiff_t k = 0;
#pragma GCC unroll 2
    for (; k + lanes <= count; k += lanes) write(dst + k, result(termsOf(Constant<lanes>{}, k)));
    for (; k < count; ++k) write(dst + k, result(termsOf(Constant<1>{}, k)));
}

// The steps of vectors with more than six elements. `four` says whether doubles that lie a stride apart have four partial sums.
template <class Operand, class T> constexpr Stepping stepsOf(Elements elements, bool four) {
    constexpr bool single = std::is_same_v<T, float>;
    if (elements == Elements::adjacent) return {8, 8};
    if (elements == Elements::strided) return {8, !single && four ? 4 : 8};
    if (single && Operand::array) return {4, 4};
    return {8, single ? 8 : 4};
}

// Writes finish(sum) for the `length` terms of each member. Members in groups of four (two in double precision), counted from the array's
// first, may add up otherwise than those behind the last whole group: orders(inGroup) are those of three to six terms.
template <auto orders, Stepping steps, Elements elements, class T, class Finish, class MakeTerm, class... Operands>
void reduceVectors(T* dst, std::ptrdiff_t count, int32_t length, const Finish& finish, const MakeTerm& makeTerm,
                   const Operands&... operands) {
    const auto reduce = [&](auto packed) {
        const auto ofKnown = [&]<int n>(Constant<n>) {
            const auto result = [&]<class Terms>(const Terms& terms) {
                return finish(shortSum<orders(Terms::members > 1)>(terms.template row<n>(0, 0)));
            };
            reduceMembers<elements, packed>(dst, count, result, makeTerm, known<n>(operands)...);
        };
        const auto result = [&]<class Terms>(const Terms& terms) {
            return finish(addInSteps<steps>(typename Terms::Real{}, terms, 0, 0, length));
        };
        if (!withConstant<1, 6>(length, ofKnown)) reduceMembers<elements, packed>(dst, count, result, makeTerm, operands...);
    };
    if (elements != Elements::strided && (isPacked(length, operands) && ...)) reduce(std::true_type{});
    else reduce(std::false_type{});
}

}  // namespace vmkm::reduce
