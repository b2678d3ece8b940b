#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/whole_row.h"
#include "elementwise/kernels.h"
#include "frame/elements.h"

// Small matrices without gaps, transposed on their way into registers or from there.
namespace vmkm::elementwise {

// Which element of one or more matrices comes to this place when each is transposed, and then has `width` columns.
template <int width, int height> constexpr int transposedFrom(int place) {
    constexpr int elements = width * height;
    return place / elements * elements + place % width * height + place % elements / width;
}

// Of elements in registers. What a compiler makes of single elements moved between registers is far slower.
template <int width, int height, class T, int all>
[[gnu::always_inline]] inline WholeRow<T, all> transposedMatrices(const WholeRow<T, all>& stored) {
    using Whole = WholeRow<T, all>;
    constexpr int lanes = Whole::lanes;
    WholeRow<T, all> result;
    forEachConstant<Whole::registers>([&](auto r) __attribute__((always_inline)) {
        const auto pick = [&]<int place>(Constant<place>) __attribute__((always_inline)) {  // two elements, twice each if there is room
            constexpr int a = transposedFrom<width, height>(place), b = transposedFrom<width, height>(place + 1);
            constexpr int ra = std::min(a / lanes, Whole::registers - 1), rb = std::min(b / lanes, Whole::registers - 1);
            constexpr int la = a - Whole::first(ra), lb = b - Whole::first(rb);
            if constexpr (lanes == 2) return __builtin_shufflevector(stored.part[ra], stored.part[rb], la, 2 + lb);
            else return __builtin_shufflevector(stored.part[ra], stored.part[rb], la, la, 4 + lb, 4 + lb);
        };
        constexpr int first = Whole::first(r);
        if constexpr (lanes == 2) result.part[r] = pick(Constant<first>{});
        else result.part[r] = __builtin_shufflevector(pick(Constant<first>{}), pick(Constant<first + 2>{}), 0, 2, 4, 6);
    });
    return result;
}

template <int width, int height, class T> [[gnu::always_inline]] inline auto transposedMatrix(const T* stored) {
    if constexpr (width * height == fullLanes<T>) {
        return Row<T, width * height>{transposedMatrices<width, height>(WholeRow<T, width * height>::load(stored)).part[0], {}};
    } else
        return Row<T, width * height>::gather([=](int place) __attribute__((always_inline)) {
            return load(stored + transposedFrom<width, height>(place));
        });
}

// A result for each element of such matrices.
template <class T, int all, class Op, class... Sources>
[[gnu::always_inline]] inline WholeRow<T, all> combined(Op op, const Sources&... source) {
    WholeRow<T, all> result;
    forEachConstant<WholeRow<T, all>::registers>([&](auto r) __attribute__((always_inline)) {
        result.part[r] = op(part(source, r, WholeRow<T, all>::first(r))...);
    });
    return result;
}

}  // namespace vmkm::elementwise
