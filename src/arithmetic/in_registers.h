#pragma once
#include <xmmintrin.h>

#include <algorithm>
#include <array>
#include <utility>

#include "arithmetic/lanes.h"

namespace vmkm {

// n adjacent elements in whole registers. The last register overlaps the one before, so that no element needs an instruction of its own:
// what both hold is computed twice, each time the same, and stored twice. Fewer elements than a register has lanes stand in its first ones.
// Reads and writes exactly n elements, at any address; or `length`, for which as many registers are needed.
template <class T, int n> struct InRegisters {
    static constexpr int lanes = fullLanes<T>, registers = (n + lanes - 1) / lanes;
    using Register = Vector<T, lanes>;
    Register part[registers];

    // The element in lane 0 of register r.
    static constexpr int first(int r) { return std::max(0, std::min(r * lanes, n - lanes)); }
    static constexpr std::ptrdiff_t first(int r, std::ptrdiff_t length) { return r && r + 1 == registers ? length - lanes : first(r); }

    static InRegisters load(const T* p, std::ptrdiff_t length = n) {
        InRegisters row;
        for (int r = 0; r < registers; ++r)
            if constexpr (n >= lanes) row.part[r] = loadWhole<Register>(p + first(r, length));
            else if constexpr (n == 1) row.part[r] = Register{loadWhole<T>(p)};
            else if constexpr (n == 2) row.part[r] = two(p);
            else row.part[r] = _mm_movelh_ps(two(p), _mm_set_ss(loadWhole<float>(p + 2)));
        return row;
    }
    // The last register first: lanes that another register holds too may have anything in them.
    void store(T* p, std::ptrdiff_t length = n) const {
        for (int r = registers - 1; r >= 0; --r)
            if constexpr (n >= lanes) storeWhole(p + first(r, length), part[r]);
            else if constexpr (n == 1) vmkm::store(p, T{part[r][0]});
            else {
                _mm_storel_pi(reinterpret_cast<__m64*>(p), part[r]);
                if constexpr (n == 3) vmkm::store(p + 2, T{part[r][2]});
            }
    }

    // The same for elements that lie apart: `at(j)` is where element j is. Each is read and written once, and stands in one lane only:
    // those of the last register in its first lanes, which are cheaper to reach. Rows of several registers are scattered then, not stored.
    template <class At> static InRegisters gather(const At& at) {
        const auto whole = [&]<int... l>(int r, std::integer_sequence<int, l...>) {
            return Register{r * lanes + l < n ? vmkm::load(at(r * lanes + l)) : T{}...};
        };
        InRegisters row;
        for (int r = 0; r < registers; ++r) row.part[r] = whole(r, std::make_integer_sequence<int, std::min(lanes, n)>{});
        return row;
    }
    template <int begin = 0, class At> void scatter(const At& at) const {
        for (int j = begin; j < n; ++j) vmkm::store(at(j), T{part[j / lanes][j % lanes]});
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

private:
    static __m128 two(const float* p) { return _mm_castpd_ps(_mm_set_sd(loadWhole<double>(reinterpret_cast<const double*>(p)))); }
};

// Two registers of a longer row, by the places of their first elements. What they hold between them is put together by one shuffle.
template <int lanes> struct TwoRegisters {
    int low, high;

    static constexpr bool isIn(int first, int place) { return place >= first && place < first + lanes; }
    template <std::size_t n> constexpr bool hold(const std::array<int, n>& places) const {
        return std::ranges::all_of(places, [=, this](int place) { return isIn(low, place) || isIn(high, place); });
    }
    constexpr int lane(int place) const { return isIn(low, place) ? place - low : place - high + lanes; }
};

}  // namespace vmkm
