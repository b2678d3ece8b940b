#pragma once
#include "frame/slices.h"
#include "reduce/additions.h"

// One number for each member of an array: what all reductions have in common. An export's file has its additions, and its terms unless they
// are squares.
namespace vmkm::reduce {

// Limits are promises (frame/slices.h): a new function takes those of a similar one.
template <class T> Work workOn(int64_t elements, Limit limit) {
    const int64_t nanoseconds = elements / (64 / int64_t{sizeof(T)});  // some 64 bytes take one
    return {.amount = elements, .limit = limit, .nanoseconds = nanoseconds, .countsAll = true};
}

// What becomes of a sum.
enum class Result { sum, root };
template <Result result, class Real> Real finished(const Real& sum) {
    if constexpr (result == Result::root) return squareRoot(sum);
    else return sum;
}

// Writes to any address, aligned or not. By the type of what is written, GCC knows that no pointer and no stride changes; after a `store`,
// it would read them again.
template <class Value, class T> void write(T* dst, const Value& value) {
    typedef Value Anywhere __attribute__((aligned(1)));
    *reinterpret_cast<Anywhere*>(dst) = value;
}

// Writes the result of each member, whose sum is sumOf(Members): first of whole groups, then of single members. Groups whose rows are
// adjacent are a promise: they may add up otherwise than single members. Other groups give the same bits, and exist only if they are
// faster.
template <Result result, Neighbours neighbours, class T, class Terms, class Sum>
void reduceInGroups(T* dst, std::ptrdiff_t count, const Terms& terms, const Sum& sumOf) {
    constexpr int lanes = fullLanes<T>;
    constexpr Neighbours alone = areInRows(neighbours) ? Neighbours::inRows : Neighbours::nowhere;
    std::ptrdiff_t k = 0;
    if constexpr (neighbours != Neighbours::nowhere || Terms::groupsPay)
#pragma GCC unroll 2  // short sums would take 1.4 times as long in a loop of one each
        for (; k + lanes <= count; k += lanes) write(dst + k, finished<result>(sumOf(Members<lanes, neighbours, Terms>(terms, k))));
#pragma GCC unroll 2
    for (; k < count; ++k) write(dst + k, finished<result>(sumOf(Members<1, alone, Terms>(terms, k))));
}

// The same for members whose rows have adjacent elements or not.
template <Result result, Elements elements, class T, class Terms, class Sum>
void reduceMembers(T* dst, std::ptrdiff_t count, const Terms& terms, const Sum& sumOf) {
    if constexpr (elements == Elements::adjacent) reduceInGroups<result, Neighbours::inRows>(dst, count, terms, sumOf);
    else if (terms.follow(1)) reduceInGroups<result, Neighbours::acrossMembers>(dst, count, terms, sumOf);
    else reduceInGroups<result, Neighbours::nowhere>(dst, count, terms, sumOf);
}

// Whether members are large, and come from beyond caches of the usual size: then a group takes up to three times as long as one after the
// other, in the order of memory. `count` is that of the array, not of a thread's slice. (The core library knows the caches, but when it is
// asked is a promise.)
template <class T> bool comeFromMemory(std::ptrdiff_t elements, std::ptrdiff_t count) {
    constexpr std::ptrdiff_t small = 6 * 6, usualCaches = 24 << 20;  // smaller ones add up otherwise in groups
    return elements > small && elements * count * std::ptrdiff_t{sizeof(T)} > usualCaches;
}
template <Result result, class T, class Terms, class Sum>
[[gnu::noinline]] void reduceInTurn(T* dst, std::ptrdiff_t count, Terms terms, Sum sumOf) {
    for (std::ptrdiff_t k = 0; k < count; ++k) write(dst + k, finished<result>(sumOf(Members<1, Neighbours::inRows, Terms>(terms, k))));
}

// The steps of vectors with more than six elements. How many partial sums doubles have that lie a stride apart is up to the function.
template <class Operand, class T> constexpr Stepping stepsOf(Elements elements, int partialsOfStrided64f) {
    constexpr bool isFloat = std::is_same_v<T, float>;
    if (elements == Elements::adjacent) return {8, 8};
    if (elements == Elements::strided) return {8, isFloat ? 8 : partialsOfStrided64f};
    if (isFloat && Operand::array) return {4, 4};
    return {8, isFloat ? 8 : 4};
}

// Writes the results of vectors of `length` elements. Their terms are termsOf(n): n is the length, a constant up to nine. Three to six
// terms take additions(inGroup): members in groups of four (two in double precision), counted from the array's first, may add up otherwise
// than those behind the last whole group. For `fromMemory`, see comeFromMemory.
template <Result result, auto additions, Stepping steps, Elements elements, class T, class TermsOf>
void reduceVectors(T* dst, std::ptrdiff_t count, int32_t length, const TermsOf& termsOf, bool fromMemory = false) {
    static_assert(elements == Elements::adjacent || additions(true) == additions(false), "such groups give the bits of single members");
    const auto reduce = [&]<class Length>(Length n) {
        const auto sumOf = [n]<class Members>(const Members& members) {
            if constexpr (isShort<Length>) return shortSum<additions(Members::isGroup)>(members.template vector<Length::value>());
            else return addInSteps<steps>(typename Members::Real{}, members, 0, 0, n);
        };
        const auto terms = termsOf(n);
        if constexpr (elements == Elements::adjacent && columnsPay<T, Length>)
            if (terms.follow(n)) return reduceInGroups<result, Neighbours::throughout>(dst, count, terms, sumOf);
        if constexpr (elements == Elements::adjacent && !isConstant<Length>)
            if (fromMemory) return reduceInTurn<result>(dst, count, terms, sumOf);
        reduceMembers<result, elements>(dst, count, terms, sumOf);
    };
    // Seven to nine terms add up in steps. Arrays of such vectors take up to 4 times as long if the length is no constant. To make longer
    // ones fast, raise the 9: the additions stay the same. (At 16, GCC warns of a fault that is none.)
    if (!withConstant<1, 9>(length, reduce)) reduce(length);
}

}  // namespace vmkm::reduce
