/*
 * Computes cross products of 3-element vectors, for single vectors and for arrays of them. The
 * exported families pass the operation and its rules to Elementwise, and the work arrives in
 * combineSingle or combineSlice. These pick a loop by whether the elements are adjacent, and the
 * loop takes several vectors at a time, one in each lane.
 */
#include "arithmetic/together.h"
#include "elementwise/elementwise.h"

namespace vmkm {
namespace {

struct CrossProduct {
    struct Extent {
        // Nothing is left to choose at run time: the shape is fixed at one row of three elements.
        static constexpr std::size_t arity = 0;
        operator Shape() const { return {3, 1}; }
    };
};

// The three components of several vectors side by side.
template <bool adjacent, int lanes, class View>
[[gnu::always_inline]] inline auto components(const View& source, std::ptrdiff_t first, const Group<lanes>& group) {
    using T = std::remove_const_t<typename View::Element>;
    const auto vectors = members(source, first, group);
    std::array<Side<T, lanes>, 3> result;
    // Adjacent elements need one address per vector, others one per component.
    if constexpr (adjacent) loadAdjacent<3, lanes, T>(result.data(), [&](int l) { return vectors[l].base; });
    else load<3, lanes, T>(result.data(), [&](int l, int j) { return vectors[l].at(0, j); });
    return result;
}

template <bool adjacent, class Target, class Source>
[[gnu::noinline]] void crossProducts(std::ptrdiff_t count, Target dst, Source left, Source right) {
    using T = typename Target::Element;
    constexpr int lanes = fullLanes<T>;
    inGroups<lanes>(
        count, [&](std::ptrdiff_t first, const Group<lanes>& group) __attribute__((always_inline)) {
            // Both operands are loaded before the result is stored, because each component needs
            // two from either side and dst may be a source.
            const auto a = components<adjacent, lanes>(left, first, group);
            const auto b = components<adjacent, lanes>(right, first, group);
            // For example, (1, 2, 3) and (4, 5, 6) give 12 - 15, 12 - 6 and 5 - 8, so (-3, 6, -3).
            const Side<T, lanes> product[]{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
            const auto vectors = members(dst, first, group);
            if constexpr (adjacent) storeAdjacent<3, lanes, T>(product, [&](int l) { return vectors[l].base; });
            else store<3, lanes, T>(product, [&](int l, int j) { return vectors[l].at(0, j); });
        });
}

template <class Extent, class Target, class Left, class Right>
void combineSlice(CrossProduct, Extent, std::ptrdiff_t count, const Target& dst, const Left& left, const Right& right) {
    // crossProducts takes both sources as one type, so they must agree once unmarked.
    const auto &a = unmarked(left), &b = unmarked(right);
    if constexpr (requires { dst.elemStride; }) {
        constexpr std::ptrdiff_t size = sizeof(typename Target::Element);
        // One flag governs the loads and the store, so a single operand with gaps sends all three
        // to the general loop.
        if (dst.elemStride == size && a.elemStride == size && b.elemStride == size) return crossProducts<true>(count, dst, a, b);
    }
    crossProducts<false>(count, dst, a, b);
}

template <class Extent, class Target, class Source>
void combineSingle(CrossProduct op, Extent extent, const Target& dst, const Source& left, const Source& right) {
    combineSlice(op, extent, 1, dst, left, right);
}

constexpr Rules usual{
    .limits = {.standard32f = {3000}, .standard64f = {3000}, .perObject32f = {3000}, .perObject64f = {3000}, .perElement32f = {3000}},
    .work = Work::objects};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCrossProduct_vv, Elementwise<CrossProduct, usual, v, v>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vav, Elementwise<CrossProduct, with(Order::countLate, usual), va, v>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vva, Elementwise<CrossProduct, usual, v, va>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vava, Elementwise<CrossProduct, usual, va, va>)

}  // namespace vmkm
