#pragma once
#include "frame/checks.h"
#include "frame/entry.h"
#include "frame/threads.h"

// What calls do behind their checks where threads may pay: they call a kernel for all members, or for slices of them on several threads.
namespace vmkm {

// Up to this much work, a short call does not ask the core library how many threads there are. These limits are promises, for programs may
// replace that library; a new family may take those of a similar one. Beyond them, `spread` asks, and uses threads if they save time.
// How work is counted is up to the family.
struct Limit {
    int32_t adjacent, apart = adjacent;  // by the elements of the rows

    constexpr int32_t when(bool isAdjacent) const { return isAdjacent ? adjacent : apart; }
};
struct WorkLimits {
    Limit standard32f, standard64f, perObject32f, perObject64f, perElement32f, perElement64f = perElement32f;

    template <class T, class Description> constexpr Limit of() const {
        constexpr bool isFloat = std::is_same_v<T, float>;
        if (std::is_same_v<Description, PerElement>) return isFloat ? perElement32f : perElement64f;
        if (std::is_same_v<Description, PerObject>) return isFloat ? perObject32f : perObject64f;
        return isFloat ? standard32f : standard64f;
    }
};

struct Work {
    int64_t amount;       // as the family counts it, against its limit
    Limit limit;          // up to which a short call stays on its own thread
    int64_t nanoseconds;  // about how long it takes there
    SlicesBegin begin = SlicesBegin::atWholeGroups;
    bool countsAll = false;  // whether the amount grows with every size of the call. If not, a small one may take long, too

    // Whether other threads may help: they do if each gets enough work (threads.cpp). The limits are about short calls: one that takes long
    // is spread whatever its amount.
    bool isLarge(bool adjacent) const { return amount > limit.when(adjacent) || (!countsAll && nanoseconds > 50'000); }
};

template <class Kernel, class... Arguments> vmkmStatusCode callKernel(const Kernel& kernel, const Arguments&... arguments) {
    if constexpr (std::is_void_v<decltype(kernel(arguments...))>) {
        kernel(arguments...);
        return vmkmOk;
    } else {
        return kernel(arguments...);
    }
}

// The kernel for a slice: one function, whether it is the whole array or one of several. Else every kernel would be compiled twice.
template <class Kernel, class... Views>
[[gnu::noinline]] vmkmStatusCode runSlice(const Kernel& kernel, int32_t members, Scratch scratch, const Views&... views) {
    return callKernel(kernel, members, scratch, views...);
}

// Calls kernel(members, scratch, views...) for all members, or for each slice of them when the work exceeds its limit. The views begin with
// the first member of the slice; a single object is the same for all. Of a function of single objects, `members` is a constant. Returns the
// status of the first member that fails.
template <class Many, class Kernel, class... Views>
vmkmStatusCode inSlices(Many many, const Work& work, bool adjacent, Scratch scratch, const Kernel& kernel, const Views&... views) {
    if constexpr (std::is_same_v<Many, Once>) {
        return callKernel(kernel, std::integral_constant<int32_t, 1>{}, scratch, views...);
    } else {
        if (!work.isLarge(adjacent)) return runSlice(kernel, many.members, scratch, views...);
        return spread(many.members, work.begin, work.nanoseconds, scratch,
                      [&](int32_t first, int32_t members, Scratch own) { return runSlice(kernel, members, own, views.from(first)...); });
    }
}

// The same for a kernel.operator()<elements>, which is compiled for each way in which the elements may lie.
template <class T, class Many, class Kernel, class... Views>
vmkmStatusCode forMembers(Many many, const Work& work, Scratch scratch, const Kernel& kernel, const Views&... views) {
    const auto run = [&]<Elements elements>() {
        const auto known = [kernel](const auto&... arguments) { return kernel.template operator()<elements>(arguments...); };
        return inSlices(many, work, elements == Elements::adjacent, scratch, known, views...);
    };
    return withElements<T>(run, views...);
}

}  // namespace vmkm
