#pragma once
#include <algorithm>
#include <array>
#include <cstddef>
#include <type_traits>

#include "arithmetic/constants.h"
#include "arithmetic/lanes.h"
#include "frame/views.h"
#include "vmkm.h"

// Groups: members of an array that are computed side by side, one in each lane of a register.
namespace vmkm {

// ---- Which members ----

template <int lanes> using Group = std::array<std::ptrdiff_t, lanes>;  // members, counted from the group's first

// The first of `count` members. Where there are fewer than lanes, the last one takes the other lanes: it is computed and stored more than
// once, each time the same.
template <int lanes> Group<lanes> groupOf(std::ptrdiff_t count) {
    Group<lanes> group;
    for (int l = 0; l < lanes; ++l) group[l] = std::min<std::ptrdiff_t>(l, count - 1);
    return group;
}

// Calls step(first, group) for all members, in groups. If it returns a status, the result is the first that is not vmkmOk: a failure ends
// nothing.
template <int lanes, class Step> vmkmStatusCode inGroups(std::ptrdiff_t count, const Step& step) {
    vmkmStatusCode failure = vmkmOk;
    std::ptrdiff_t first = 0;
    Group<lanes> group = groupOf<lanes>(lanes);
    for (const std::ptrdiff_t end : {count - count % lanes, count}) {  // whole groups, then what is left: both in one loop of machine code
        for (; first < end; first += lanes) {
            if constexpr (std::is_void_v<decltype(step(first, group))>) {
                step(first, group);
            } else {
                const vmkmStatusCode status = step(first, group);
                if (failure == vmkmOk) failure = status;
            }
        }
        group = groupOf<lanes>(count - first);
    }
    return failure;
}

// ---- Where they lie ----

// The members of a group, one for each lane. Those of an array with an object stride and those that have a pointer each are of one type, so
// that one compiled kernel serves both.
template <class T, std::size_t size, Elements how> struct GroupView {
    using Element = std::remove_const_t<T>;
    static constexpr int lanes = size;
    static constexpr Elements elements = how;
    std::array<T*, size> bases;
    std::ptrdiff_t rowStride, elemStride;

    Matrix<T> operator[](int l) const { return {bases[l], rowStride, elemStride}; }
};
template <class T, std::size_t size> struct PerElementGroupView {
    using Element = std::remove_const_t<T>;
    static constexpr int lanes = size;
    static constexpr Elements elements = Elements::perElement;
    T* const* table;
    std::array<std::ptrdiff_t, size> offsets;
    std::ptrdiff_t rowStep, elemStep;

    PerElementMatrix<T> operator[](int l) const { return {table, offsets[l], rowStep, elemStep}; }
};

template <Elements elements = Elements::strided, class View, std::size_t lanes>
auto groupView(const View& view, std::ptrdiff_t first, const std::array<std::ptrdiff_t, lanes>& group) {
    const auto one = view.member(first + group[0]);
    if constexpr (requires { one.table; }) {
        PerElementGroupView<typename View::Element, lanes> result{one.table, {}, one.rowStep, one.elemStep};
        for (std::size_t l = 0; l < lanes; ++l) result.offsets[l] = inOwnRegister(view.member(first + group[l]).offset);
        return result;
    } else {
        GroupView<std::remove_pointer_t<decltype(one.base)>, lanes, elements> result{
            {}, inOwnRegister(one.rowStride), inOwnRegister(one.elemStride)};
        for (std::size_t l = 0; l < lanes; ++l) result.bases[l] = inOwnRegister(view.member(first + group[l]).base);
        return result;
    }
}

// Whether arrays lie in planes. Single matrices have no say, for they were read before; nor have views of other elements than T, as pivots.
template <class T, class... Views> bool areInPlanes(const Views&... views) {
    return ((OfAnotherType<Views, T> || views.isSingle() || isInPlanes(views)) && ...);
}
// Whether to ask: code for planes is not made where the answer is known.
template <Elements elements, class... Views>
constexpr bool mayBeInPlanes = elements != Elements::adjacent && (requires { &Views::objStride; } && ...);

// A whole group of an array in planes, which begins with its first member: the same element of all members is read and written at once.
template <class View, int size, Elements how> struct PlanesGroup : View {
    using Element = std::remove_const_t<typename View::Element>;
    static constexpr int lanes = size;
    static constexpr Elements elements = how;

    auto operator[](int l) const { return this->member(l); }
};
template <class Members> constexpr bool isPlanesGroup = false;
template <class View, int size, Elements how> constexpr bool isPlanesGroup<PlanesGroup<View, size, how>> = true;

// The group that begins with member `first`. One of other elements than T is like any other.
template <class T, int lanes, Elements elements, class View> auto planesGroup(const View& view, std::ptrdiff_t first) {
    if constexpr (OfAnotherType<View, T>) {
        return groupView(view, first, groupOf<lanes>(lanes));
    } else {
        PlanesGroup<View, lanes, elements> group{view.from(first)};
        group.objStride = sizeof(T);  // which GCC now knows
        return group;
    }
}

// ---- Their rows ----
// Row i of every member, or row i(l) of member l.

// Whether it is one register for each element.
template <class Members, class Row> constexpr bool isRowOfPlanes = isPlanesGroup<Members> && !std::is_invocable_v<Row, int>;

// The places of its elements: place(l, j) is that of element j of member l.
template <class Members, class Row> auto placesOf(const Members& members, const Row& i) {
    return [&members, i](int l, std::ptrdiff_t j) {
        std::ptrdiff_t row;
        if constexpr (requires { i(l); }) row = i(l);
        else row = i;
        if constexpr (Members::elements == Elements::adjacent) return members[l].at(row, 0) + j;
        else return members[l].at(row, j);
    };
}
template <class Members, class Row> void placesOf(const Members&&, const Row&) = delete;  // the places refer to the members

// Adjacent elements come in whole registers.
template <class Members> constexpr int columnsAtOnce = Members::elements == Elements::adjacent ? fullLanes<typename Members::Element> : 1;

// values[j] = element j of the row, for its first n elements; n is a constant, or a number.
template <class Number, class Values, class Members, class Row>
void loadRow(const Values& values, const Members& from, const Row& i, Number n) {
    using T = typename Members::Element;
    if constexpr (isRowOfPlanes<Members, Row>)
        return forEachBelow(n, [&](auto j) { values[j] = loadRegister<RealOf<T, Members::lanes>>(from[0].at(i, j)); });
    const auto place = placesOf(from, i);
    inBlocks<columnsAtOnce<Members>>(n, [&]<int columns>(std::ptrdiff_t first) {
        RealOf<T, Members::lanes> block[columns];
        loadElements<columns, Members::elements>(block, [&](int l, std::ptrdiff_t j) { return place(l, first + j); });
        for (int j = 0; j < columns; ++j) values[first + j] = block[j];
    });
}
template <int n, class Real, class Members, class Row> void loadRow(Real* values, const Members& from, const Row& i) {
    loadRow(values, from, i, Constant<n>{});
}

// The other way.
template <class Number, class Values, class Members, class Row>
void storeRow(const Values& values, const Members& to, const Row& i, Number n) {
    using T = typename Members::Element;
    if constexpr (isRowOfPlanes<Members, Row>)
        return forEachBelow(n, [&](auto j) { storeRegister(to[0].at(i, j), RealOf<T, Members::lanes>(values[j])); });
    const auto place = placesOf(to, i);
    inBlocks<columnsAtOnce<Members>>(n, [&]<int columns>(std::ptrdiff_t first) {
        RealOf<T, Members::lanes> block[columns];
        for (int j = 0; j < columns; ++j) block[j] = values[first + j];
        storeElements<columns, Members::elements>(block, [&](int l, std::ptrdiff_t j) { return place(l, first + j); });
    });
}
template <int n, class Real, class Members, class Row> void storeRow(const Real* values, const Members& to, const Row& i) {
    storeRow(values, to, i, Constant<n>{});
}

}  // namespace vmkm
