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

// Small identity matrices without gaps, by width.
constexpr int32_t small = 6;
template <class T>
constexpr auto units = [] {
    std::array<std::array<T, small * small>, small> units{};
    for (int32_t width = 1; width <= small; ++width)
        for (int32_t i = 0; i < width; ++i) units[width - 1][i * (width + 1)] = 1;
    return units;
}();

template <class T> void clear(T* first, std::ptrdiff_t elements) { std::memset(static_cast<void*>(first), 0, elements * sizeof(T)); }
template <class T, template <class> class Row> void clearRow(Row<T> row, int32_t elements) {
    if constexpr (requires { row.stride; })
        if (row.stride == sizeof(T)) return clear(row.at, elements);
#pragma GCC unroll 4
    for (; elements > 0; --elements) store(row.next(), T{});
}

struct LoadIdentity {
    template <class T, class D> static vmkmStatusCode implementation(typename D::template MatrixArray<T> dst, Shape shape, Count count) {
        if (const auto status = ChecksOf<T, D>::failure({shape, count}, dst)) return status;
        const auto view = dst.view(shape);  // copyMatrices gets one of its own: this one stays in registers
        const int32_t ones = std::min(shape.width, shape.height);
        if constexpr (!std::is_same_v<D, PerElement>) {
            if (shape.width <= small && shape.height <= small && (view.elemStride == sizeof(T) || count.objects >= 16)) {
                copyMatrices(same<m>(Dense<const T>{units<T>[shape.width - 1].data()}.view(shape)), dst.view(shape), shape, count.objects);
                return vmkmOk;
            }
            if (constexpr std::ptrdiff_t size = sizeof(T); view.elemStride == size && view.rowStride == shape.width * size) {
                for (std::ptrdiff_t k = 0; k < count.objects; ++k) {
                    T* one = view.member(k).base;
                    clear(one, shape.elements());
                    for (int32_t i = ones; i > 0; --i, one += shape.width + 1) store(one, T{1});
                }
                return vmkmOk;
            }
        }
        const auto load = [&](auto width) {
            for (std::ptrdiff_t k = 0; k < count.objects; ++k) {
                const auto matrix = view.member(k);
                for (int32_t i = 0; i < shape.height; ++i) {  // rows may overlap, pointers repeat: each row is complete before the next
                    clearRow(row(matrix, i), width);
                    if (i < ones) store(matrix.at(i, i), T{1});
                }
            }
        };
        if (!withConstant<1, (std::is_same_v<D, PerElement> ? 4 : 7)>(shape.width, load)) load(shape.width);
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_ARRAYS(vmkmLoadIdentity_ma, LoadIdentity)

}  // namespace vmkm::move
