#include "frame/checks.h"
#include "frame/entry.h"
#include "move/copying.h"

namespace vmkm::move {
namespace {

using enum Check;
template <class T, class D>
using Order =
    std::conditional_t<std::is_same_v<D, PerElement> && std::is_same_v<T, float>, Checks<nulls, sizes, offsets, counts, objStridesOfMany>,
                       Checks<nulls, sizes, counts, innerStrides, offsets, objStridesOfMany>>;

// Every row is a piece of this one that begins an element further left.
constexpr int32_t small = 6;
template <class T> constexpr T unitRow[2 * small - 1] = {0, 0, 0, 0, 0, 1};

template <class T> void clear(T* first, std::ptrdiff_t elements) { std::memset(static_cast<void*>(first), 0, elements * sizeof(T)); }
template <class Row> void clearRow(Row row, int32_t elements) {
    using T = std::remove_pointer_t<decltype(row.next())>;
    if constexpr (std::is_same_v<Row, Steps<T>>)
        if (row.stride == sizeof(T)) return clear(row.at, elements);
#pragma GCC unroll 2
    for (; elements > 0; --elements) store(row.next(), T{});
}

template <class T> Strided<const T> unitRows() { return {unitRow<T> + small - 1, 0, -std::ptrdiff_t{sizeof(T)}, sizeof(T)}; }

// Many very small ones are copied from one without gaps.
template <class T, class Operand> [[gnu::noinline]] void copyUnit(Operand dst, Shape shape, int32_t count) {
    T unit[16];
    copyMatrices(unitRows<T>(), Dense<T>{unit}.view(shape), shape, 1);
    copyMatrices(same<m>(Dense<const T>{unit}.view(shape)), dst.view(shape), shape, count);
}

struct LoadIdentity {
    template <class T, class D> static vmkmStatusCode implementation(typename D::template MatrixArray<T> dst, Shape shape, Count count) {
        if (const auto status = Order<T, D>::failure({shape, count}, dst)) return status;
        const auto view = dst.view(shape);
        const int32_t ones = std::min(shape.width, shape.height);
        const bool isSmall = std::max(shape.width, shape.height) <= small;
        if (isSmall && shape.elements() <= 16 && count.objects >= 16) return copyUnit<T>(dst, shape, count.objects), vmkmOk;
        if constexpr (!std::is_same_v<D, PerElement>)
            if (constexpr std::ptrdiff_t size = sizeof(T); view.elemStride == size) {
                if (isSmall) return copyMatrices(unitRows<T>(), view, shape, count.objects), vmkmOk;
                if (view.rowStride == shape.width * size) {
                    for (std::ptrdiff_t k = 0; k < count.objects; ++k) {
                        T* one = view.member(k).base;
                        clear(one, shape.elements());
                        for (int32_t i = 0; i < ones; ++i, one += shape.width + 1) store(one, T{1});
                    }
                    return vmkmOk;
                }
            }
        for (std::ptrdiff_t k = 0; k < count.objects; ++k) {
            const auto matrix = view.member(k);
            int32_t i = 0;
            for (; i < ones; ++i) {  // overlapping rows: each is complete before the next
                clearRow(row(matrix, i), shape.width);
                store(matrix.at(i, i), T{1});
            }
            for (; i < shape.height; ++i) clearRow(row(matrix, i), shape.width);
        }
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_ARRAYS(vmkmLoadIdentity_ma, LoadIdentity)

}  // namespace vmkm::move
