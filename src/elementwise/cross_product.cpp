#include "arithmetic/lanes.h"
#include "elementwise/elementwise.h"

namespace vmkm {
namespace {

struct CrossProduct {
    struct Extent {
        static constexpr std::size_t arity = 0;
        operator Shape() const { return {3, 1}; }
    };
};

// The three components of several vectors side by side, or of one for all.
template <bool adjacent, int lanes, class View> [[gnu::always_inline]] inline auto components(const Members<View>& source) {
    return [view = source.view](std::ptrdiff_t first, const Group<lanes>& group) __attribute__((always_inline)) {
        using T = typename Members<View>::T;
        const auto vectors = members(view, first, group);
        std::array<Side<T, lanes>, 3> result;
        if constexpr (adjacent) loadAdjacent<3, lanes, T>(result.data(), [&](int l) { return vectors[l].base; });
        else load<3, lanes, T>(result.data(), [&](int l, int j) { return vectors[l].at(0, j); });
        return result;
    };
}
template <bool adjacent, int lanes, class View> auto components(const Shared<View>& source) {
    std::array<typename Shared<View>::T, 3> result;
    for (int j = 0; j < 3; ++j) result[j] = load(source.view.member(0).at(0, j));
    return [result](std::ptrdiff_t, const Group<lanes>&) { return result; };
}

template <bool adjacent, class Target, class... Sources>
[[gnu::noinline]] void crossProducts(std::ptrdiff_t count, const Target& to, const Sources&... from) {
    using T = typename Target::Element;
    constexpr int lanes = fullLanes<T>;
    [&](auto dst, auto left, auto right) {
        inGroups<lanes>(
            count, [&](std::ptrdiff_t first, const Group<lanes>& group) __attribute__((always_inline)) {
                const auto a = left(first, group);
                const auto b = right(first, group);
                const Side<T, lanes> product[]{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
                const auto vectors = members(dst, first, group);
                if constexpr (adjacent) storeAdjacent<3, lanes, T>(product, [&](int l) { return vectors[l].base; });
                else store<3, lanes, T>(product, [&](int l, int j) { return vectors[l].at(0, j); });
            });
    }(to, components<adjacent, lanes>(from)...);
}

template <bool, bool, class Target, class... Sources>
void combineArrays(CrossProduct, CrossProduct::Extent, std::ptrdiff_t count, const Target& dst, const Sources&... source) {
    if constexpr (requires { dst.elemStride; })
        if (dst.elemStride == sizeof(typename Target::Element) && ((source.view.elemStride == dst.elemStride) && ...))
            return crossProducts<true>(count, dst, source...);
    crossProducts<false>(count, dst, source...);
}

constexpr Rules usual{.standard32f = {3000},
                      .standard64f = {3000},
                      .perObject32f = {3000},
                      .perObject64f = {3000},
                      .perElement = {3000},
                      .work = Work::objects};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCrossProduct_vv, Elementwise<CrossProduct, usual, v, v>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vav, Elementwise<CrossProduct, with(Order::countLate, usual), va, v>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vva, Elementwise<CrossProduct, usual, v, va>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vava, Elementwise<CrossProduct, usual, va, va>)

}  // namespace vmkm
