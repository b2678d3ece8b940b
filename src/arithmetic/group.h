#pragma once
#include <algorithm>
#include <array>
#include <cstddef>
#include <type_traits>

#include "arithmetic/lanes.h"
#include "frame/views.h"
#include "vmkm.h"

// Members of an array that are computed side by side: which ones, and where their elements are.
namespace vmkm {

template <int lanes> using Group = std::array<std::ptrdiff_t, lanes>;  // members, counted from the group's first

// Members 0 to count - 1. Where fewer are left than a group has lanes, the last one takes the other lanes: it is computed and stored more
// than once, each time the same.
template <int lanes> Group<lanes> groupOf(std::ptrdiff_t count) {
    Group<lanes> group;
    for (int l = 0; l < lanes; ++l) group[l] = std::min<std::ptrdiff_t>(l, count - 1);
    return group;
}

// Calls `step(first, group)` for all members, in groups. Where steps return a status, that of the first member of their group that fails,
// the result is the first of these: a failure ends nothing.
template <int lanes, class Step> auto inGroups(std::ptrdiff_t count, const Step& step) {
    constexpr bool mayFail = !std::is_void_v<decltype(step(0, Group<lanes>{}))>;
    vmkmStatusCode failure = vmkmOk;
    Group<lanes> group;
    for (int l = 0; l < lanes; ++l) group[l] = l;
    std::ptrdiff_t first = 0;
    for (std::ptrdiff_t end = count - count % lanes; first < count; end = count) {
        for (; first < end; first += lanes)
            if constexpr (mayFail) {
                const vmkmStatusCode status = step(first, group);
                failure = failure ? failure : status;
            } else {
                step(first, group);
            }
        group = groupOf<lanes>(count - first);
    }
    if constexpr (mayFail) return failure;
}

// The members of a group: one type for arrays with an object stride and arrays of pointers, so that one compiled kernel serves both.
template <class T, std::size_t count, Elements how> struct GroupView {
    using Element = std::remove_const_t<T>;
    static constexpr int lanes = count;
    static constexpr Elements elements = how;
    std::array<T*, count> bases;
    std::ptrdiff_t rowStride, elemStride;

    Matrix<T> operator[](int l) const { return {bases[l], rowStride, elemStride}; }
};
template <class T, std::size_t count> struct PerElementGroupView {
    using Element = std::remove_const_t<T>;
    static constexpr int lanes = count;
    static constexpr Elements elements = Elements::perElement;
    T* const* table;
    std::array<std::ptrdiff_t, count> offsets;
    std::ptrdiff_t rowStep, elemStep;

    PerElementMatrix<T> operator[](int l) const { return {table, offsets[l], rowStep, elemStep}; }
};

template <Elements elements = Elements::strided, class View, std::size_t lanes>
auto groupView(const View& view, std::ptrdiff_t first, const std::array<std::ptrdiff_t, lanes>& group) {
    const auto one = view.member(first + group[0]);
    if constexpr (requires { one.elements; }) {
        PerElementGroupView<typename View::Element, lanes> result{one.elements, {}, one.rowStep, one.elemStep};
        for (std::size_t l = 0; l < lanes; ++l) result.offsets[l] = inOwnRegister(view.member(first + group[l]).offset);
        return result;
    } else {
        GroupView<std::remove_pointer_t<decltype(one.base)>, lanes, elements> result{
            {}, inOwnRegister(one.rowStride), inOwnRegister(one.elemStride)};
        for (std::size_t l = 0; l < lanes; ++l) result.bases[l] = inOwnRegister(view.member(first + group[l]).base);
        return result;
    }
}

// The first n elements of a row: each of all members in one Real. The row is a number, or a function of the member; n is a constant, or a
// number.
template <class Row> std::ptrdiff_t rowOf([[maybe_unused]] int member, const Row& row) {
    if constexpr (requires { row(member); }) return row(member);
    else return row;
}
// Where they are: place(l, j) is that of element j of member l.
template <class T, int lanes> struct AdjacentPlaces {
    T* first[lanes];  // found once, and not kept in a lambda: GCC would call memmove for each copy

    T* operator()(int l, std::ptrdiff_t j) const { return first[l] + j; }
};
template <class Members, class Row> auto placesOf(const Members& members, const Row& row) {
    if constexpr (Members::elements == Elements::adjacent) {
        AdjacentPlaces<std::remove_pointer_t<decltype(members[0].at(0, 0))>, Members::lanes> places;
        for (int l = 0; l < Members::lanes; ++l) places.first[l] = inOwnRegister(members[l].at(rowOf(l, row), 0));
        return places;
    } else {
        return [&members, row](int l, std::ptrdiff_t j) { return members[l].at(rowOf(l, row), j); };
    }
}
template <int n, Elements elements, class Real, class Place> void loadFrom(Real* values, const Place& place) {
    using T = NumberOf<Real>;
    constexpr int lanes = lanesOf<Real>;
    if constexpr (lanes > fullLanes<T>) {
        Vector<T, lanes / 2> half[2][n];
        for (int h = 0; h < 2; ++h) loadFrom<n, elements>(half[h], [&](int l, std::ptrdiff_t j) { return place(h * lanes / 2 + l, j); });
        for (int j = 0; j < n; ++j) values[j] = {half[0][j], half[1][j]};
    } else if constexpr (elements == Elements::adjacent) {
        loadAdjacent<n, lanes, T>(values, [&](int l) { return place(l, 0); });
    } else {
        load<n, lanes, T>(values, place);
    }
}
template <int n, Elements elements, class Real, class Place> void storeTo(const Real* values, const Place& place) {
    using T = NumberOf<Real>;
    constexpr int lanes = lanesOf<Real>;
    if constexpr (lanes > fullLanes<T>) {
        for (int h = 0; h < 2; ++h) {
            Vector<T, lanes / 2> half[n];
            for (int j = 0; j < n; ++j) half[j] = h ? values[j].b : values[j].a;
            storeTo<n, elements>(half, [&](int l, std::ptrdiff_t j) { return place(h * lanes / 2 + l, j); });
        }
    } else if constexpr (elements == Elements::adjacent) {
        storeAdjacent<n, lanes, T>(values, [&](int l) { return place(l, 0); });
    } else {
        store<n, lanes, T>(values, place);
    }
}
// Calls use.operator()<columns>(j) for blocks of the columns 0 to n - 1.
template <int width, class Use> void inBlocks(std::ptrdiff_t n, const Use& use) {
    std::ptrdiff_t j = 0;
    for (; j + width <= n; j += width) use.template operator()<width>(j);
    for (; j < n; ++j) use.template operator()<1>(j);
}

template <int n, class Real, class Members, class Row> void loadRow(Real* values, const Members& from, const Row& row) {
    loadFrom<n, Members::elements>(values, placesOf(from, row));
}
template <int n, class Real, class Members, class Row> void storeRow(const Real* values, const Members& to, const Row& row) {
    storeTo<n, Members::elements>(values, placesOf(to, row));
}
// The numbers may lie anywhere: values[j] is one of them.
template <class Number, class Values, class Members, class Row>
void loadRow(const Values& values, const Members& from, const Row& row, Number n) {
    if constexpr (requires { Number::value; }) return loadRow<Number::value>(values, from, row);
    else {
        using Real = RealOf<typename Members::Element, Members::lanes>;
        const auto place = placesOf(from, row);
        inBlocks<fullLanes<NumberOf<Real>>>(n, [&]<int width>(std::ptrdiff_t first) {
            Real block[width];
            loadFrom<width, Members::elements>(block, [&](int l, std::ptrdiff_t j) { return place(l, first + j); });
            for (int j = 0; j < width; ++j) values[first + j] = block[j];
        });
    }
}
template <class Number, class Values, class Members, class Row>
void storeRow(const Values& values, const Members& to, const Row& row, Number n) {
    if constexpr (requires { Number::value; }) return storeRow<Number::value>(values, to, row);
    else {
        using Real = RealOf<typename Members::Element, Members::lanes>;
        const auto place = placesOf(to, row);
        inBlocks<fullLanes<NumberOf<Real>>>(n, [&]<int width>(std::ptrdiff_t first) {
            Real block[width];
            for (int j = 0; j < width; ++j) block[j] = values[first + j];
            storeTo<width, Members::elements>(block, [&](int l, std::ptrdiff_t j) { return place(l, first + j); });
        });
    }
}

}  // namespace vmkm
