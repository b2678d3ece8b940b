#pragma once
#include "arithmetic/row.h"
#include "frame/elements.h"

// Small squares without gaps, transposed on their way into registers or from there.
namespace vmkm::elementwise {

// Which element of one or more N x N squares comes to this place when each is transposed.
template <int N> constexpr int transposedFrom(int place) {
    const int square = place / (N * N) * (N * N), within = place % (N * N);
    return square + within % N * N + within / N;
}

template <int N, class T> [[gnu::always_inline]] inline Row<T, N * N> transposedSquare(const T* stored) {
    return Row<T, N * N>::gather([=](int place) __attribute__((always_inline)) { return load(stored + transposedFrom<N>(place)); });
}

template <int i, class T, int length> [[gnu::always_inline]] inline auto vectorOf(const Row<T, length>& row) {
    if constexpr (i == 0) return row.head;
    else return vectorOf<i - 1>(row.tail);
}
// The elements from `place` on. What a compiler makes of single elements moved between registers is far slower.
template <int N, int place = 0, class T, int all> [[gnu::always_inline]] inline auto transposedSquares(const Row<T, all>& stored) {
    constexpr int lanes = fullLanes<T>;
    if constexpr (place == all) {
        return Row<T, 0>{};
    } else if constexpr (place == all - 1) {  // the last element stays where it is
        return Row<T, 1>{vectorOf<place / lanes>(stored), {}};
    } else {
        const auto pick = [&]<int first>() __attribute__((always_inline)) {  // two elements, in lanes 0 and lanes / 2
            constexpr int a = transposedFrom<N>(first), b = transposedFrom<N>(first + 1);
            const auto x = vectorOf<a / lanes>(stored), y = vectorOf<b / lanes>(stored);
            if constexpr (lanes == 2) return __builtin_shufflevector(x, y, a % 2, 2 + b % 2);
            else return __builtin_shufflevector(x, y, a % 4, -1, 4 + b % 4, -1);
        };
        Vector<T, lanes> head = pick.template operator()<place>();
        if constexpr (lanes == 4) head = __builtin_shufflevector(head, pick.template operator()<place + 2>(), 0, 2, 4, 6);
        return Row<T, all - place>{head, transposedSquares<N, place + lanes>(stored)};
    }
}

}  // namespace vmkm::elementwise
