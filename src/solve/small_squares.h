#pragma once
#include "solve/groups.h"
#include "solve/minors.h"

// Matrices of order n side by side. If they have no gaps, all their elements are read and written as one row.
namespace vmkm {

// Two matrices of an odd number of elements, one behind the other, in half as many loads.
template <int n> [[gnu::always_inline]] inline void loadPairWithoutGaps(const double* first, SquareOf<Vector<double, 2>, n>& a) {
    constexpr int count = n * n;
    Vector<double, 2> pairs[count];
    for (int p = 0; p < count; ++p) pairs[p] = loadWhole<Vector<double, 2>>(first + 2 * p);
    for (int e = 0; e < count; ++e) {
        const Vector<double, 2> one = pairs[e / 2], other = pairs[(count + e) / 2];
        a.all[e] = e % 2 ? __builtin_shufflevector(one, other, 1, 2) : __builtin_shufflevector(one, other, 0, 3);
    }
}

template <bool gapless, class Value, int n, class Members>
[[gnu::always_inline]] inline void loadSquares(SquareOf<Value, n>& a, const Members& from) {
    if constexpr (gapless) {
        if constexpr (Members::lanes == 2 && n == 3)
            if (from.bases[1] == from.bases[0] + n * n) return loadPairWithoutGaps(from.bases[0], a);
        loadRow<n * n>(a.all, from, 0);
    } else {
        for (int i = 0; i < n; ++i) loadRow<n>(a[i], from, i);
    }
}
// Row i goes to row place(i), as in storeMatrices.
template <bool gapless, class Value, int n, class Members, class Row>
[[gnu::always_inline]] inline void storeSquares(const SquareOf<Value, n>& a, const Members& to, unsigned failed, const Row& place) {
    if (gapless && !failed) [[likely]]
        return storeRow<n * n>(a.all, to, 0);
    if (!failed) [[likely]]
        return storeMatrices(a, to, 0, Constant<n>{}, Constant<n>{}, place);
    const SquareOf<Value, n> copy = a;  // until then, they can stay in registers
    storeMatrices(copy, to, failed, Constant<n>{}, Constant<n>{}, place);
}

template <class... Views> bool areGapless(std::ptrdiff_t order, const Views&... views) {
    return ((views.rowStride == order * views.elemStride) && ...);
}

}  // namespace vmkm
