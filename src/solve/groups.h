#pragma once
#include "frame/slices.h"
#include "solve/buffers.h"

// Computes the members of arrays in groups, side by side. An algorithm has
//     algorithm(size, members...)       computes a group, or one member, and returns whether there is one in doubt; then it writes nothing
//     algorithm.alone(size, member...)  computes one member of any size, carefully, and returns whether it fails
// and what follows here. In doubt is what may have left the range of the numbers, or come near a tolerance.
namespace vmkm {

template <class T, vmkmStatusCode status> struct Algorithm {
    using Number = T;
    static constexpr vmkmStatusCode failure = status;
    // Whether there is a buffer for groups of this size.
    template <class Size> static bool fitsGroups(Size size) { return Buffer<T, int>::fits(equations(size), unknowns(size)); }
};

// Computes members `first` to `end` - 1, which are whole groups or less than one. Returns where it ends: at a group with one in doubt.
template <Elements elements, int lanes, class Algorithm, class Size, class... Views>
[[gnu::noinline, gnu::noclone, gnu::flatten]] std::ptrdiff_t computeGroups(const Algorithm& algorithm, Size size, std::ptrdiff_t first,
                                                                           std::ptrdiff_t end, const Views&... views) {
    // Copies stay in registers.
    const auto isInDoubt = [&, group = groupOf<lanes>(end - first), ... own = asArray(views)](std::ptrdiff_t k) {
        return algorithm(size, groupView<elements>(own, k, group)...);
    };
    while (first < end && !isInDoubt(first)) first += lanes;
    return std::min(first, end);
}

template <class Algorithm, class Size, class... Members>
[[gnu::noinline, gnu::noclone, gnu::flatten]] bool failsAlone(const Algorithm& algorithm, Size size, const Members&... member) {
    return algorithm.alone(size, member...);
}
// Computes one member, and returns whether it fails.
template <class Algorithm, class Size, class... Members>
[[gnu::noinline, gnu::noclone, gnu::flatten]] bool fails(const Algorithm& algorithm, Size size, const Members&... member) {
    bool inDoubt = true;
    withConstant<1, largestKnown>(squareOrder(size), [&](auto order) { inDoubt = algorithm(order, member...); });
    return inDoubt && failsAlone(algorithm, size, member...);
}

// Computes all members of the views. Returns the algorithm's status of failure if one fails.
template <Elements elements, class Algorithm, class Size, class Count, class... Views>
vmkmStatusCode computeMembers(const Algorithm& algorithm, Size size, Count count, const Views&... views) {
    constexpr bool isArray = std::is_same_v<Count, int32_t>;
    constexpr int lanes = fullLanes<typename Algorithm::Number>;
    bool failed = false;
    const auto computeOne = [&](std::ptrdiff_t k) { failed |= fails(algorithm, size, groupView<elements>(views, k, Group<1>{})...); };
    const auto inGroups = [&]<int width>(auto order, Constant<width>) {
        for (std::ptrdiff_t k = 0; k < count;) {
            const std::ptrdiff_t left = count - k, end = left < width ? count : count - left % width;
            k = computeGroups<elements, width>(algorithm, order, k, end, views...);
            for (const std::ptrdiff_t next = std::min(k + width, end); k < next; ++k) computeOne(k);  // a group with one in doubt
        }
    };
    bool isDone = false;
    if constexpr (isArray) {
        if (count > 1) isDone = withConstant<1, largestKnown>(squareOrder(size), [&](auto order) { inGroups(order, Constant<lanes>{}); });
        if (!isDone && count >= lanes && algorithm.fitsGroups(size)) inGroups(size, Constant<2 * lanes>{}), isDone = true;
    }
    for (std::ptrdiff_t k = 0; k < count && !isDone; ++k) computeOne(k);
    return failed ? Algorithm::failure : vmkmOk;
}

}  // namespace vmkm
