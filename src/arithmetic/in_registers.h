#pragma once
#include <xmmintrin.h>

#include <algorithm>
#include <array>
#include <utility>

#include "arithmetic/lanes.h"

namespace vmkm {

// Fewer elements than a register has lanes, in its first ones. Exactly n are read or written.
template <int n, class T> Lanes<T, fullLanes<T>> loadFew(const T* p) {
    if constexpr (n == 1) {
        return Lanes<T, fullLanes<T>>{loadRegister<T>(p)};
    } else {
        const __m128 two = _mm_castpd_ps(_mm_set_sd(loadRegister<double>(p)));
        if constexpr (n == 2) return two;
        else return _mm_movelh_ps(two, _mm_set_ss(loadRegister<float>(p + 2)));
    }
}
template <int n, class T> void storeFew(T* p, const Lanes<T, fullLanes<T>>& few) {
    if constexpr (n == 1) {
        store(p, T{few[0]});
    } else {
        _mm_storel_pi(reinterpret_cast<__m64*>(p), few);
        if constexpr (n == 3) store(p + 2, T{few[2]});
    }
}

// A row of n elements in whole registers. The last register overlaps the one before, so that no element needs an instruction of its own:
// what both hold is computed and stored twice. Only the earlier register has to be right about it, which is stored last. One type also
// serves rows of any `length` that needs as many registers, two or more.
template <class T, int n> struct InRegisters {
    static constexpr int lanes = fullLanes<T>, registers = (n + lanes - 1) / lanes;
    using Register = Lanes<T, lanes>;
    Register part[registers];

    // The element in lane 0 of register r.
    static constexpr int first(int r) { return std::max(0, std::min(r * lanes, n - lanes)); }
    static constexpr std::ptrdiff_t first(int r, std::ptrdiff_t length) {
        const bool isOverlapping = r > 0 && r == registers - 1;
        return isOverlapping ? length - lanes : first(r);
    }

    // Adjacent elements, at any address.
    static InRegisters load(const T* p, std::ptrdiff_t length = n) {
        InRegisters row;
        if constexpr (n < lanes) row.part[0] = loadFew<n>(p);
        else
            for (int r = 0; r < registers; ++r) row.part[r] = loadRegister<Register>(p + first(r, length));
        return row;
    }
    // Register r of the row that begins at p.
    static Register loadPart(const T* p, int r) {
        if constexpr (n < lanes) return loadFew<n>(p);
        else return loadRegister<Register>(p + first(r));
    }
    void store(T* p, std::ptrdiff_t length = n) const {
        if constexpr (n < lanes) storeFew<n>(p, part[0]);
        else
            for (int r = registers - 1; r >= 0; --r) storeRegister(p + first(r, length), part[r]);
    }

    // Elements that lie apart: `at(j)` is where element j is.
    template <class At> static InRegisters loadApart(const At& at) {
        const auto whole = [&]<int... l>(int begin, std::integer_sequence<int, l...>) { return Register{vmkm::load(at(begin + l))...}; };
        InRegisters row;
        for (int r = 0; r < registers; ++r) row.part[r] = whole(first(r), std::make_integer_sequence<int, std::min(lanes, n)>{});
        return row;
    }
    template <class At> void storeApart(const At& at) const {
        for (int j = 0; j < n; ++j) vmkm::store(at(j), T{part[j / lanes][j - first(j / lanes)]});
    }

    friend InRegisters operator+(InRegisters a, const InRegisters& b) {
        for (int r = 0; r < registers; ++r) a.part[r] += b.part[r];
        return a;
    }
    // By a number, or by one for each lane.
    template <class Factor> friend InRegisters operator*(const Factor& a, InRegisters b) {
        for (int r = 0; r < registers; ++r) b.part[r] = a * b.part[r];
        return b;
    }
};

// Two registers of a longer row, which begin with elements `low` and `high`: one shuffle can pick any `places` of the row that they hold.
template <int lanes> struct TwoRegisters {
    int low, high;

    static constexpr bool isIn(int first, int place) { return place >= first && place < first + lanes; }
    template <std::size_t n> constexpr bool hold(const std::array<int, n>& places) const {
        return std::ranges::all_of(places, [=, this](int place) { return isIn(low, place) || isIn(high, place); });
    }
    constexpr int lane(int place) const { return isIn(low, place) ? place - low : place - high + lanes; }
};

}  // namespace vmkm
