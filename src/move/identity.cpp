#include "frame/checks.h"
#include "frame/entry.h"
#include "move/any_order.h"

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

template <class T> void clear(T* first, std::ptrdiff_t length) { std::memset(static_cast<void*>(first), 0, length * sizeof(T)); }
template <template <class> class Row, class T> void fill(Row<T> row, std::ptrdiff_t length, T value) {
    if constexpr (requires { row.stride; })
        if (row.stride == sizeof(T)) {
            if (value == 0) return clear(row.at, length);
            for (; length >= fullLanes<T>; length -= fullLanes<T>)
                storeRegister(std::exchange(row.at, row.at + fullLanes<T>), filled(value));
        }
#pragma GCC unroll 6
    for (; length > 0; --length) store(row.next(), value);
}

// `width` is a number, or a Constant. Rows may overlap, and pointers repeat: each row is complete before the next, and its 1 is written
// last.
template <class View, class Width> [[gnu::noinline]] void writeRows(const View& target, Width width, int32_t height, std::ptrdiff_t count) {
    const View dst = target;  // a copy stays in registers: a store might change what a reference refers to
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto matrix = dst.member(k);
        for (std::ptrdiff_t i = 0; i < height; ++i) {
            fill(row(matrix, i), width, typename View::Element{0});
            if (i < width) store(matrix.at(i, i), typename View::Element{1});
        }
    }
}

// The same for small squares: no element is written twice, which takes half of the time.
template <class View, int order> [[gnu::noinline]] void writeSquares(const View& target, Constant<order>, std::ptrdiff_t count) {
    const View dst = target;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto matrix = dst.member(k);
        forEachConstant<order>([&](int i) {
            forEachConstant<order>([&](int j) {
                if (j != i) store(matrix.at(i, j), typename View::Element{0});
            });
            store(matrix.at(i, i), typename View::Element{1});
        });
    }
}

// Matrices without gaps, which are cleared at once.
template <class View> void writeWhole(const View& target, Shape shape, std::ptrdiff_t count) {
    const View dst = target;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto matrix = dst.member(k);
        clear(matrix.base, shape.elements());
        for (std::ptrdiff_t i = 0; i < std::min(shape.width, shape.height); ++i) store(matrix.at(i, i), typename View::Element{1});
    }
}

// In planes: each element of all members in turn.
template <class View> [[gnu::noinline]] void writePlanes(const View& dst, Shape shape, std::ptrdiff_t count) {
    using T = typename View::Element;
    const auto place = dst.member(0);
    for (std::ptrdiff_t i = 0; i < shape.height; ++i)
        for (std::ptrdiff_t j = 0; j < shape.width; ++j) fill(Steps{place.at(i, j), dst.objStride}, count, static_cast<T>(i == j));
}

template <class View> void writeIdentities(const View& dst, Shape shape, std::ptrdiff_t count) {
    using T = typename View::Element;
    if constexpr (requires { dst.objStride; })
        if (liesInPlanes(dst, count) && !overlapsItself(dst, shape, count)) return writePlanes(dst, shape, count);
    if (liesColumnByColumn(dst, shape)) return writeIdentities(dst.transposed(), shape.transposed(), count);
    if constexpr (requires { dst.elemStride; }) {
        if (dst.elemStride == sizeof(T)) {
            const bool isSmall = shape.width <= small && shape.height <= small;
            if (isSmall) return copyInOrder(asSingle(Dense<const T>{units<T>.ofWidth[shape.width]}.view(shape)), dst, shape, count);
            if (isOneRow(dst, shape)) return writeWhole(dst, shape, count);
        }
    }
    const auto write = [&](auto width) {
        if constexpr (isConstant<decltype(width)>)
            if (shape.height == width) return writeSquares(dst, width, count);
        writeRows(dst, width, shape.height, count);
    };
    if (!withConstant<1, small>(shape.width, write)) write(shape.width);
}

struct LoadIdentity {
    template <class T, class D> static vmkmStatusCode implementation(typename D::template MatrixArray<T> dst, Shape shape, Count count) {
        if (const auto status = ChecksOf<T, D>::failure({shape, count}, dst)) return status;
        writeIdentities(dst.view(shape), shape, count.members);
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_ARRAYS(vmkmLoadIdentity_ma, LoadIdentity)

}  // namespace vmkm::move
