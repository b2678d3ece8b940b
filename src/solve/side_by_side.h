#pragma once
#include <cstdint>

#include "arithmetic/lanes.h"
#include "frame/views.h"
#include "solve/minors.h"

// Matrices of an array side by side: element (i, j) of as many as a register has lanes in one vector.
namespace vmkm::inverse {

template <class T> using Wide = Vector<T, fullLanes<T>>;

inline Wide<float> inAllLanes(float x) { return _mm_set1_ps(x); }
inline Wide<double> inAllLanes(double x) { return _mm_set1_pd(x); }
inline Wide<float> magnitude(Wide<float> x) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), x); }
inline Wide<double> magnitude(Wide<double> x) { return _mm_andnot_pd(_mm_set1_pd(-0.0), x); }

// The set of lanes in which a comparison holds.
inline unsigned lanesWhere(Vector<int32_t, 4> holds) { return _mm_movemask_ps(reinterpret_cast<__m128>(holds)); }
inline unsigned lanesWhere(Vector<int64_t, 2> holds) { return _mm_movemask_pd(reinterpret_cast<__m128d>(holds)); }

// Calls `use.template operator()<n>()` if the order n is one of those that are computed side by side, or else `others()`.
template <int n = 2, class Use, class Others> auto withOrder(int64_t order, const Use& use, const Others& others) {
    if constexpr (n > 6) return others();
    else return order == n ? use.template operator()<n>() : withOrder<n + 1>(order, use, others);
}

// A group of them.
template <class T> struct StridedGroup {
    std::array<T*, fullLanes<T>> starts;
    std::ptrdiff_t rowStride, elemStride;

    T* at(int l, int i, int j) const { return shifted(starts[l], i * rowStride + j * elemStride); }
};
template <class T> struct ScatteredGroup {
    T* const* elements;
    std::array<std::ptrdiff_t, fullLanes<T>> offsets;
    std::ptrdiff_t rowStep;

    T* at(int l, int i, int j) const { return shifted(elements[i * rowStep + j], offsets[l]); }
};
template <class View, std::size_t lanes>
[[gnu::always_inline]] inline auto groupOf(const View& view, std::ptrdiff_t first, const std::array<std::ptrdiff_t, lanes>& group) {
    using T = typename View::Element;
    const auto matrices = members(view, first, group);
    if constexpr (requires { view.rowStep; }) {
        ScatteredGroup<T> result{view.elements, {}, view.rowStep};
        for (std::size_t l = 0; l < lanes; ++l) result.offsets[l] = matrices[l].offset;
        return result;
    } else {
        StridedGroup<T> result{{}, view.rowStride, view.elemStride};
        for (std::size_t l = 0; l < lanes; ++l) result.starts[l] = matrices[l].base;
        return result;
    }
}

// How the elements of a matrix lie: without any gap, at least those of a row, or not even these.
enum class Rows { gapless, adjacent, apart };

// Two matrices of an odd number of elements, one behind the other, in half as many loads.
template <int n> [[gnu::always_inline]] inline void loadPairWithoutGaps(const double* first, Elements<Wide<double>, n>& a) {
    constexpr int count = n * n;
    Wide<double> pairs[count];
    for (int p = 0; p < count; ++p) pairs[p] = loadWhole<Wide<double>>(first + 2 * p);
    for (int e = 0; e < count; ++e) {
        const Wide<double> one = pairs[e / 2], other = pairs[(count + e) / 2];
        a.all[e] = e % 2 ? __builtin_shufflevector(one, other, 1, 2) : __builtin_shufflevector(one, other, 0, 3);
    }
}

template <Rows rows, int n, class T, class Group>
[[gnu::always_inline]] inline void loadGroup(const Group& group, Elements<Wide<T>, n>& a) {
    constexpr int lanes = fullLanes<T>;
    if constexpr (rows == Rows::gapless) {
        if constexpr (lanes == 2 && n == 3)
            if (group.starts[1] == group.starts[0] + n * n) return loadPairWithoutGaps(group.starts[0], a);
        loadAdjacent<n * n, lanes, T>(a.all, [&](int l) { return group.starts[l]; });
    } else {
        for (int i = 0; i < n; ++i)
            if constexpr (rows == Rows::adjacent) loadAdjacent<n, lanes, T>(a[i], [&](int l) { return group.at(l, i, 0); });
            else load<n, lanes, T>(a[i], [&](int l, int j) { return group.at(l, i, j); });
    }
}
template <Rows rows, int n, class T, class Group>
[[gnu::always_inline]] inline void storeGroup(const Elements<Wide<T>, n>& a, const Group& group) {
    constexpr int lanes = fullLanes<T>;
    if constexpr (rows == Rows::gapless) {
        storeAdjacent<n * n, lanes, T>(a.all, [&](int l) { return group.starts[l]; });
    } else {
        for (int i = 0; i < n; ++i)
            if constexpr (rows == Rows::adjacent) storeAdjacent<n, lanes, T>(a[i], [&](int l) { return group.at(l, i, 0); });
            else store<n, lanes, T>(a[i], [&](int l, int j) { return group.at(l, i, j); });
    }
}

}  // namespace vmkm::inverse
