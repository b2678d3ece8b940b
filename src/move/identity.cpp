#include "frame/checks.h"
#include "frame/entry.h"
#include "move/copying.h"

namespace vmkm::move {
namespace {

// Which check comes first, and so which status several bad arguments get, differs between functions, and is a promise.
using enum Check;
template <class T, class D>
using ChecksOf =
    std::conditional_t<std::is_same_v<D, PerElement> && std::is_same_v<T, float>, Checks<nulls, sizes, offsets, counts, objStridesOfMany>,
                       Checks<nulls, sizes, counts, innerStrides, offsets, objStridesOfMany>>;

constexpr int32_t small = 6;  // columns and rows of matrices that have ways of their own

// Identity matrices without gaps, by width, from which small ones are copied.
template <class T> struct Units {
    T ofWidth[small + 1][small * small] = {};

    constexpr Units() {
        for (int width = 1; width <= small; ++width)
            for (int i = 0; i < width; ++i) ofWidth[width][i * (width + 1)] = 1;
    }
};
template <class T> constexpr Units<T> units;

// Writes the zeros of row i. Adjacent elements are cleared together, that of the 1 with them.
template <Elements elements, class M> void clearRow(const M& matrix, int32_t i, int32_t width) {
    using T = std::remove_reference_t<decltype(*matrix.at(0, 0))>;
    if constexpr (elements == Elements::adjacent) std::memset(static_cast<void*>(matrix.at(i, 0)), 0, width * sizeof(T));
    else
        for (int32_t j = 0; j < width; ++j)
            if (j != i) store(matrix.at(i, j), T{0});
}

// Identity matrices, row by row. `width` and `height` are numbers, or Constants. Rows may overlap, and pointers repeat: each row is
// complete before the next, and its 1 is written last. Rows without gaps between them are cleared at once.
template <Elements elements, class Matrices, class Width, class Height>
[[gnu::noinline]] void writeRows(const Matrices& matrices, Width width, Height height, std::ptrdiff_t count) {
    const auto dst = matrices.view({width, height});
    using T = std::remove_reference_t<decltype(*dst.member(0).at(0, 0))>;
    const bool atOnce = elements == Elements::adjacent && isGapless(dst, {width, height});
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto matrix = dst.member(k);
        if (atOnce) std::memset(static_cast<void*>(matrix.at(0, 0)), 0, std::size_t(width) * height * sizeof(T));
        forEachBelow(height, [&](auto i) {
            if (!atOnce) clearRow<elements>(matrix, i, width);
            if (i < width) store(matrix.at(i, i), T{1});
        });
    }
}

struct LoadIdentity {
    template <class T, class D> static vmkmStatusCode implementation(typename D::template MatrixArray<T> dst, Shape shape, Count count) {
        if (const auto status = ChecksOf<T, D>::failure({shape, count}, dst)) return status;
        if constexpr (std::is_same_v<D, PerElement>) {
            const auto ofWidth = [&](auto width) {
                if (shape.height == width) writeRows<Elements::perElement>(dst, width, width, count.members);
                else writeRows<Elements::perElement>(dst, width, shape.height, count.members);
            };
            if (withConstant<1, small>(shape.width, ofWidth)) return vmkmOk;
        } else if (shape.width <= small && shape.height <= small) {
            const Dense<const T> unit{units<T>.ofWidth[shape.width]};
            copyMatrices(same<m>(unit.view(shape)), dst.view(shape), shape, count.members);
            return vmkmOk;
        }
        const auto write = [&]<Elements elements>() { writeRows<elements>(dst, shape.width, shape.height, count.members); };
        withElements<T>(write, dst.view(shape));
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_ARRAYS(vmkmLoadIdentity_ma, LoadIdentity)

}  // namespace vmkm::move
