#pragma once
#include "reduce/runs.h"

// Sums over the elements of the vectors of an array: dot products, norms, traces.
namespace vmkm::reduce {

// A vector that serves all members is copied first, if its length is known: for all that GCC knows, writing results changes memory.
template <class Length, class View> View held(const View& view) { return view; }
template <class Length, class View>
    requires(Length::value <= 6)
auto held(const ForAll<View>& view) {
    HeldVector<Length::value, std::remove_const_t<typename View::Element>> copy;
    for (std::size_t e = 0; e < copy.elements.size(); ++e) copy.elements[e] = load(view.member(0).at(0, e % Length::value));
    return copy;
}

// Calls reduce(length, dst, count, views...); for arrays in a function of its own, with everything in it: what GCC leaves as a call in a
// loop costs several times a short sum. So does memory: GCC passes a view in registers when, as `asVectors` leaves it, not all is used.
template <class Reduce, Elements elements, class Length, class T, class... Views>
[[gnu::noinline, gnu::flatten]] static void ownFunction(Views... views, T* dst, int32_t count, Length length) {
    Reduce{}.template operator()<elements>(length, dst, count, held<Length>(asVectors<elements>(views))...);
}
template <Elements elements, class Reduce, class Length, class T, class Count, class... Views>
[[gnu::always_inline]] inline void inOwnFunction(const Reduce& reduce, Length length, T* dst, Count count, const Views&... views) {
    if constexpr (!std::is_same_v<Count, int32_t>) reduce.template operator()<elements>(length, dst, count, views...);
    else ownFunction<Reduce, elements, Length, T, Views...>(asVectors<elements>(views)..., dst, count, length);
}

// The loops over the members. Short and `steps` are the orders of additions for 3 to 6 and for other lengths. Term::of(x, y..) makes a term
// of the sum from elements of each view; Finish::of makes the result from the sum.
template <class Short, Stepping steps, class Term, class Finish> struct Loop {
    template <Elements elements, int n, class T, class Count, class... Views>
        requires(n <= 6)
    [[gnu::always_inline]] void operator()(Constant<n>, T* dst, Count count, const Views&... views) const {
        constexpr bool array = std::is_same_v<Count, int32_t>;
        const auto ofOne = [&](std::ptrdiff_t k) {
            std::array<T, n> terms;
            for (int j = 0; j < n; ++j) terms[j] = Term::of(load(views.from(k).member(0).at(0, j))...);
            return Short::of(terms);
        };
        const auto inGroups = [&]<class Rows>(Rows) {
            const auto ofGroup = [&](std::ptrdiff_t k) {
                return Short::of(Rows::terms(tableOf<n>([&](auto r) { return Term::of(Rows::template of<r>(views.from(k))...); })));
            };
            reduceInGroups<Finish, !std::is_same_v<Rows, ColumnRows<T, n, false>>>(dst, count, ofGroup, ofOne);
        };
        if constexpr (array && elements == Elements::adjacent) {
            if constexpr (loadGapless<T, n>)
                if ((GaplessRows<T, n>::fit(views) && ...)) return inGroups(GaplessRows<T, n>{});
            return inGroups(Rows<T, n>{});
        }
        if constexpr (array && elements == Elements::scattered)
            if ((ColumnRows<T, n, true>::fit(views) && ...)) return inGroups(ColumnRows<T, n, true>{});
        if constexpr (array && (std::is_same_v<Views, HeldVector<n, T>> || ...)) return inGroups(ColumnRows<T, n, false>{});
        reduceOneByOne<Finish>(dst, count, ofOne);
    }

    // Longer vectors; `length` is a number or a constant.
    template <Elements elements, class Length, class T, class Count, class... Views>
    [[gnu::always_inline]] void operator()(Length length, T* dst, Count count, const Views&... views) const {
        const auto sums = [=]<int members>(Constant<members>) {
            return [=](std::ptrdiff_t k) __attribute__((always_inline)) {
                if constexpr (elements == Elements::adjacent)
                    return InSteps<steps>::of(Terms<Term, elements, T, members, sizeof...(Views)>(k, views...), length);
                else {
                    const auto term = [=](std::ptrdiff_t j) { return Term::of(load(views.member(k).at(0, j))...); };
                    if constexpr (steps != inTurn) return sumIn<T, steps>(length, term);
                    T total{};
#pragma GCC unroll 4
                    for (std::ptrdiff_t j = 0, end = length; j < end; ++j) total = total + term(j);
                    return total;
                }
            };
        };
        if constexpr (std::is_same_v<Count, int32_t> && elements == Elements::adjacent)
            reduceInGroups<Finish>(dst, count, sums(Constant<fullLanes<T>>{}), sums(Constant<1>{}));
        else reduceOneByOne<Finish>(dst, count, sums(Constant<1>{}));
    }
};

// Finds the loop for a length. A constant makes sums of up to nine terms up to twice as fast.
template <class Loop, Elements elements, bool diagonals = false, class T, class Count, class... Views>
[[gnu::always_inline]] inline void reduceVectors(int32_t length, T* dst, Count count, const Views&... views) {
    const auto of = [&](auto known) __attribute__((always_inline)) { inOwnFunction<elements>(Loop{}, known, dst, count, views...); };
    constexpr bool array = std::is_same_v<Count, int32_t>;
    if (((!array && elements != Elements::scattered) || length <= 6) && (withConstant<3, 6>(length, of) || withConstant<1, 2>(length, of)))
        return;
    if ((diagonals || (array && elements == Elements::adjacent)) && withConstant<7, 9 - diagonals>(length, of)) return;
    of(length);
}

// Calls reduce.operator()<elements>(length, dst, count, views...) as forMembers does it, but only threads get views in memory.
template <class Many, class Reduce, class T, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode reduceMembers(Many many, const Work& work, const Reduce& reduce, int32_t length, Dense<T> dst,
                                                           const Views&... views) {
    const auto run = [&]<Elements elements>() __attribute__((always_inline)) {
        const auto kernel = [=](auto objects, void*, const auto& results, const auto&... vectors) __attribute__((always_inline)) {
            inOwnFunction<elements>(reduce, length, results.base, objects, Views{vectors}...);
        };
        if (!std::is_same_v<Many, Once> && work.isLarge(elements == Elements::adjacent))
            return spreadMembers(many.objects, work, {}, kernel, dst.view(Length{1}), views.from(0)...);
        return inSlices(many, work, elements == Elements::adjacent, {}, kernel, dst.view(Length{1}), views...);
    };
    return withElements<T>(run, views...);
}

}  // namespace vmkm::reduce
