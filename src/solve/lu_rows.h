#pragma once
#include <array>
#include <cstddef>
#include <type_traits>

#include "arithmetic/lanes.h"
#include "frame/views.h"

// How LU decomposition and solution get at objects of known order: one, or several side by side.
namespace vmkm::lu {

// Objects that lie alike, wherever each of them is: one kernel serves arrays with an object stride and arrays of pointers.
template <class T, int lanes, bool areAdjacent> struct Alike {
    using Element = T;
    static constexpr bool adjacent = areAdjacent;
    std::array<T*, lanes> bases;
    std::ptrdiff_t rowStride, elemStride;

    template <class View> Alike(const View& view, std::ptrdiff_t first) : rowStride(view.rowStride), elemStride(view.elemStride) {
        const View objects = view.from(first);
        for (int l = 0; l < lanes; ++l) bases[l] = objects.member(l).base;
    }
    T* at(int l, std::ptrdiff_t i, std::ptrdiff_t j) const {
        return shifted(bases[l], i * rowStride + j * (adjacent ? std::ptrdiff_t{sizeof(T)} : elemStride));
    }
};
template <class T, int lanes> struct Apart : Scattered<T> {
    static constexpr bool adjacent = false;

    Apart(const Scattered<T>& view, std::ptrdiff_t first) : Scattered<T>(view.from(first)) {}
    T* at(int l, std::ptrdiff_t i, std::ptrdiff_t j) const { return this->member(l).at(i, j); }
};
template <class View, int lanes, bool adjacent>
using Objects = std::conditional_t<std::is_same_v<View, Scattered<typename View::Element>>, Apart<typename View::Element, lanes>,
                                   Alike<typename View::Element, lanes, adjacent>>;

// The first n elements of row `row(l)` of object l; if they are adjacent, they are read and written whole.
template <int n, int lanes, class T, class Objects, class Row>
[[gnu::always_inline]] inline void loadRow(Side<T, lanes>* elements, const Objects& objects, const Row& row) {
    if constexpr (Objects::adjacent) loadAdjacent<n, lanes, T>(elements, [&](int l) { return objects.at(l, row(l), 0); });
    else load<n, lanes, T>(elements, [&](int l, int j) { return objects.at(l, row(l), j); });
}
template <int n, int lanes, class T, class Objects, class Row>
[[gnu::always_inline]] inline void storeRow(const Side<T, lanes>* elements, const Objects& objects, const Row& row) {
    if constexpr (Objects::adjacent) storeAdjacent<n, lanes, T>(elements, [&](int l) { return objects.at(l, row(l), 0); });
    else store<n, lanes, T>(elements, [&](int l, int j) { return objects.at(l, row(l), j); });
}

// Calls `step.template operator()<n>(first)` for groups of n objects: as many as a register has lanes, then one by one.
template <class T, class Step> [[gnu::always_inline]] inline void inGroups(std::ptrdiff_t count, const Step& step) {
    inGroupsUntilFailure<fullLanes<T>>(count, [&]<int lanes>(std::ptrdiff_t first) {
        step.template operator()<lanes>(first);
        return vmkmStatusCode{vmkmOk};
    });
}

// Calls `use` with whether the elements of all rows are adjacent, as a constant, as far as the description of the operands tells.
template <class T, class Use, class... Operands> auto withAdjacency(const Use& use, const Operands&... operands) {
    if constexpr ((requires { operands.elemStride; } && ...))
        if (((operands.elemStride == sizeof(T)) && ...)) return use(std::true_type{});
    return use(std::false_type{});
}

constexpr int smallest = 3, largest = 6;  // the orders for which there are kernels of their own
constexpr bool hasKernel(std::ptrdiff_t order) { return order >= smallest && order <= largest; }

}  // namespace vmkm::lu
