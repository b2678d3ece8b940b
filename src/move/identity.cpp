#include "frame/checks.h"
#include "frame/entry.h"
#include "move/copying.h"

namespace vmkm::move {
namespace {

using enum Check;
template <class T, class D>
using ChecksOf =
    std::conditional_t<std::is_same_v<D, PerElement> && std::is_same_v<T, float>, Checks<nulls, sizes, offsets, counts, objStridesOfMany>,
                       Checks<nulls, sizes, counts, innerStrides, offsets, objStridesOfMany>>;

// Small identity matrices without gaps, by width: what an array gets is copied from here.
constexpr int32_t small = 6;
template <class T>
constexpr auto units = [] {
    std::array<std::array<T, small * small>, small + 1> units{};
    for (int32_t width = 1; width <= small; ++width)
        for (int32_t i = 0; i < width; ++i) units[width][i * (width + 1)] = 1;
    return units;
}();

template <Elements elements, class M, class Length> void clearRow(const M& matrix, std::ptrdiff_t i, Length length) {
    if constexpr (elements == Elements::adjacent) {
        std::memset(static_cast<void*>(matrix.at(i, 0)), 0, length * sizeof(*matrix.base));
    } else {
        auto elementsOfRow = row(matrix, i);
#pragma GCC unroll 6
        for (std::ptrdiff_t j = length; j > 0; --j) store(elementsOfRow.next(), {});
    }
}

// `width` is a number, or a Constant. Rows may overlap, and pointers repeat: each row is complete before the next. Without gaps, all rows
// are cleared at once.
template <Elements elements, class View, class Width>
[[gnu::noinline]] void loadRows(const View& target, Width width, int32_t height, std::ptrdiff_t count) {
    using T = typename View::Element;
    const View dst = target;  // a copy stays in registers: a store might change what a reference refers to
    const bool atOnce = elements == Elements::adjacent && isGapless(dst, {width, height});
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto matrix = dst.member(k);
        if (atOnce) clearRow<elements>(matrix, 0, std::ptrdiff_t{width} * height);
        for (int32_t i = 0; i < height; ++i) {
            if (!atOnce) clearRow<elements>(matrix, i, width);
            if (i < width) store(matrix.at(i, i), T{1});
        }
    }
}

struct LoadIdentity {
    template <class T, class D> static vmkmStatusCode implementation(typename D::template MatrixArray<T> dst, Shape shape, Count count) {
        if (const auto status = ChecksOf<T, D>::failure({shape, count}, dst)) return status;
        const auto view = dst.view(shape);
        if (!std::is_same_v<D, PerElement> && shape.width <= small && shape.height <= small) {
            const Dense<const T> unit{units<T>[shape.width].data()};
            copyMatrices(same<m>(unit.view(shape)), view, shape, count.objects);
            return vmkmOk;
        }
        const auto load = [&]<Elements elements>() {
            const auto ofWidth = [&](auto width) { loadRows<elements>(view, width, shape.height, count.objects); };
            if (!withConstant<1, 6>(shape.width, ofWidth)) ofWidth(shape.width);
        };
        withElements<T>(load, view);
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_ARRAYS(vmkmLoadIdentity_ma, LoadIdentity)

}  // namespace vmkm::move
