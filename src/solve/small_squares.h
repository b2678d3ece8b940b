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

template <int n, class Members> bool isGapless(const Members& members) {
    if constexpr (n > 4 || Members::elements != Elements::adjacent || Members::lanes == 1) return false;
    else return members.rowStride == n * sizeof(typename Members::Element);
}

template <class Value, int n, class Members> [[gnu::always_inline]] inline void loadSquares(SquareOf<Value, n>& a, const Members& from) {
    if constexpr (Members::lanes == 2 && n == 3 && Members::elements == Elements::adjacent)
        if (isGapless<n>(from) && from.bases[1] == from.bases[0] + n * n) [[likely]]
            return loadPairWithoutGaps(from.bases[0], a);
    if (isGapless<n>(from)) [[likely]]
        return loadRow<n * n>(a.all, from, 0);
    for (int i = 0; i < n; ++i) loadRow<n>(a[i], from, i);
}
// Row i goes to row place(i), as in storeMatrices.
template <class Value, int n, class Members, class Row>
[[gnu::always_inline]] inline void storeSquares(const SquareOf<Value, n>& a, const Members& to, unsigned failed, const Row& place) {
    if (!failed) [[likely]]
        return isGapless<n>(to) ? storeRow<n * n>(a.all, to, 0) : storeMatrices(a, to, 0, Constant<n>{}, Constant<n>{}, place);
    const SquareOf<Value, n> copy = a;  // until then, they can stay in registers
    storeMatrices(copy, to, failed, Constant<n>{}, Constant<n>{}, place);
}

}  // namespace vmkm
