#pragma once
#include "reduce/runs.h"

// Sums over the elements of the vectors of an array: dot products, norms, traces.
namespace vmkm::reduce {

// What a loop over the members reads again and again, copied first: for all that GCC knows, writing results changes memory.
template <int length, class View> View held(const View& view) { return view; }

template <int length, class View> auto held(const ForAll<View>& view) {
    HeldVector<length, std::remove_const_t<typename View::Element>> copy;
    for (std::size_t e = 0; e < copy.elements.size(); ++e) copy.elements[e] = load(view.member(0).at(0, e % length));
    return copy;
}

template <int length, class T> struct HeldTable {
    std::array<T*, length> elements;
    std::ptrdiff_t objStride;
    Scattered<T> from(std::ptrdiff_t k) const { return {elements.data(), k * objStride, objStride, 0, 1}; }
};
template <int length, class T> auto held(const Scattered<T>& view) {
    HeldTable<length, T> copy{{}, view.objStride};
    for (int j = 0; j < length; ++j) copy.elements[j] = view.member(0).at(0, j);
    return copy;
}

// Of a constant number of terms.
template <class Short, Stepping steps, class T, class Value, std::size_t n>
[[gnu::always_inline]] inline Value sumOfKnownLength(const std::array<Value, n>& terms) {
    if constexpr (n >= 3 && n <= 6) return Short::of(terms);
    else return sumOfKnown<T, steps, n>([&](int j) __attribute__((always_inline)) { return terms[j]; });
}

// The sums of longer vectors; `length` is a number or a constant.
template <Stepping steps, class Term, class Finish, Elements elements, class Length, class T, class Count, class... Views>
[[gnu::always_inline]] inline void reduceLong(Length length, T* dst, Count count, const Views&... views) {
    const auto sums = [=]<int members>(Constant<members>) {
        return [=](std::ptrdiff_t k) __attribute__((always_inline)) {
            if constexpr (elements == Elements::adjacent)
                return InSteps<steps>::of(Terms<Term, elements, T, members, sizeof...(Views)>(k, views...), length);
            else {
                const auto of = [length](const auto&... vector) {
                    const auto term = [=](std::ptrdiff_t j) { return Term::of(load(vector.at(0, j))...); };
                    if constexpr (steps != inTurn) return sumIn<T, steps>(length, term);
                    T total{};
#pragma GCC unroll 4
                    for (std::ptrdiff_t j = 0; j < length; ++j) total = total + term(j);
                    return total;
                };
                return of(views.member(k)...);
            }
        };
    };
    const auto ofOne = sums(Constant<1>{});
    if constexpr (std::is_same_v<Count, int32_t> && elements == Elements::adjacent)
        reduceInGroups<Finish>(dst, count, sums(Constant<fullLanes<T>>{}), ofOne);
    else
        for (std::ptrdiff_t k = 0; k < count; ++k) store(dst + k, Finish::of(ofOne(k)));
}

// Short and `steps` are the orders of additions for 3 to 6 and for other lengths. Term::of(x, y..) makes a term of the sum from
// elements of each view; Finish::of makes the result from the sum.
template <class Short, Stepping steps, class Term, class Finish, Elements elements, class T, class Count, class... Views>
[[gnu::always_inline]] inline void reduceVectors(int32_t length, T* dst, Count count, const Views&... views) {
    constexpr bool array = std::is_same_v<Count, int32_t>;
    constexpr bool tabled = !(std::is_base_of_v<Strided<const T>, Views> && ...);

    const auto ofLength = [&]<int n>(Constant<n>) {
        const auto oneByOne = [&](const auto&... held) {
            return [&](std::ptrdiff_t k) {
                const auto of = [](const auto&... vector) {
                    std::array<T, n> terms;
                    for (int j = 0; j < n; ++j) terms[j] = Term::of(load(vector.at(0, j))...);
                    return sumOfKnownLength<Short, steps, T>(terms);
                };
                return of(held.from(k).member(0)...);
            };
        };
        [&](const auto&... held) {
            const auto inGroups = [&]<class Rows>(Rows) {
                const auto ofGroup = [&](std::ptrdiff_t k) {
                    return sumOfKnownLength<Short, steps, T>(
                        Rows::terms(registers<n>([&]<int r>(Constant<r>) { return Term::of(Rows::template of<r>(held.from(k))...); })));
                };
                if constexpr (std::is_same_v<Rows, ColumnRows<T, n, false>>)
                    reduceInGroups<Finish, false>(dst, count, ofGroup, oneByOne(held...));
                else reduceInGroups<Finish>(dst, count, ofGroup, oneByOne(views...));
            };
            if constexpr (array && elements == Elements::adjacent) {
                if constexpr (!tabled && loadGapless<T, n>)
                    if ((GaplessRows<T, n>::fit(views) && ...)) return inGroups(GaplessRows<T, n>{});
                return inGroups(Rows<T, n>{});
            }
            if constexpr (array && elements == Elements::scattered)
                if ((ColumnRows<T, n, true>::fit(views) && ...)) return inGroups(ColumnRows<T, n, true>{});
            if constexpr (array && elements != Elements::adjacent && (std::is_same_v<decltype(held), const HeldVector<n, T>&> || ...))
                return inGroups(ColumnRows<T, n, false>{});
            reduceOneByOne<Finish>(dst, count, oneByOne(held...));
        }(held<n>(views)...);
    };
    if (withConstant<3, 6>(length, ofLength) || withConstant<1, 2>(length, ofLength)) return;
    const auto longer = [&](auto n) __attribute__((always_inline)) { reduceLong<steps, Term, Finish, elements>(n, dst, count, views...); };
    if constexpr (array && elements == Elements::adjacent)
        if (withConstant<7, 9>(length, longer)) return;  // a constant makes these up to twice as fast
    longer(length);
}

}  // namespace vmkm::reduce
