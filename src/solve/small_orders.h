#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/numbers.h"
#include "arithmetic/together.h"

// Matrices of small order are computed side by side in registers, by code of their own for each order.
namespace vmkm {

constexpr int largestOrder = 6;
constexpr bool isSmall(int order) { return order >= 3 && order <= largestOrder; }

template <class Code, class T> constexpr int lanesFor = Code::array ? fullLanes<T> : 1;  // members side by side

// A single object is read element by element in any case.
template <class Code> constexpr Elements elementsFor(Elements elements) {
    return !Code::array && elements == Elements::adjacent ? Elements::strided : elements;
}

// A matrix for each member of a group.
template <class T, int lanes> using Squares = Side<T, lanes>[largestOrder][largestOrder];

template <int order, class Kernel, class... Members>
[[gnu::flatten]] vmkmStatusCode ofOrder(const Kernel& kernel, bool alone, const Members&... members) {
    return kernel(Constant<order>{}, alone, members...);
}
template <int lanes, Elements elements, class Kernel, class... Views> constexpr auto kernelOf(int order) {
    return withConstant<3, largestOrder>(order,
                                         []<int n>(Constant<n>) { return &ofOrder<n, Kernel, TogetherOf<Views, lanes, elements>...>; });
}

// Calls `kernel(Constant<order>{}, alone, members...)` for groups of members of each view, until one fails. `alone` says that all lanes
// have the same member: of this one, a kernel may store what there is when it fails. The class of the kernel should not depend on the
// description of the operands, so that those that look the same share its machine code.
template <int lanes, Elements elements, class Kernel, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode sideBySide(int order, std::ptrdiff_t count, const Kernel& kernel, const Views&... views) {
    const auto compute = kernelOf<lanes, elements, Kernel, Views...>(order);
    if constexpr (lanes == 1) return compute(kernel, true, together<elements>(views, 0, Group<1>{})...);
    return untilFailure<lanes>(
        count, [&](std::ptrdiff_t first, const Group<lanes>& group)
                   __attribute__((always_inline)) { return compute(kernel, !group.back(), together<elements>(views, first, group)...); });
}

// The same for kernels that are much faster with a single member than with the same one in all lanes.
template <Elements elements, class Kernel, class View, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode sideBySideOrAlone(int order, std::ptrdiff_t count, const Kernel& kernel, const View& view,
                                                               const Views&... views) {
    if (count == 1) return sideBySide<1, elements>(order, 1, kernel, view, views...);
    return sideBySide<fullLanes<typename View::Element>, elements>(order, count, kernel, view, views...);
}

// The same for kernels that take hardly more time than the way to them: each order up to `largest` has a loop of its own.
template <int lanes, Elements elements, int largest, class Kernel, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode quicklySideBySide(int order, std::ptrdiff_t count, const Kernel& kernel,
                                                               const Views&... views) {
    return withConstant<2, largest>(
        order, [&]<int n>(Constant<n> constant) __attribute__((always_inline)) {
            return untilFailure<lanes>(
                count, [&](std::ptrdiff_t first, const Group<lanes>& group) __attribute__((always_inline)) {
                    return kernel(constant, !group.back(), together<elements>(views, first, group)...);
                });
        });
}

}  // namespace vmkm
