#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>

namespace vmkm {

// A number whose exponent has no bounds: nothing overflows, and nothing vanishes. Else it rounds as T does, so that a result that stays in
// the range of T has the same bits. Rare and many in a row: its operations stay functions.
template <class T> struct Unbounded {
    T fraction;  // 0, or from 1/2 to 1 in magnitude
    int64_t exponent;

    Unbounded() = default;  // not cleared
    [[gnu::noinline]] Unbounded(T x, int64_t unit = 0) {
        int own = 0;
        fraction = x == 0 ? x : std::frexp(x, &own);  // where subnormal numbers count as 0, frexp does not know
        exponent = fraction == 0 ? ofZero : unit + own;
    }
    explicit operator T() const { return in(0); }

    [[gnu::noinline]] friend Unbounded operator+(Unbounded x, Unbounded y) {
        const int64_t unit = std::max(x.exponent, y.exponent);
        return {x.in(unit) + y.in(unit), unit};
    }
    [[gnu::noinline]] friend Unbounded operator-(Unbounded x) { return {-x.fraction, x.exponent}; }
    [[gnu::noinline]] friend Unbounded operator-(Unbounded x, Unbounded y) { return x + -y; }
    [[gnu::noinline]] friend Unbounded operator*(Unbounded x, Unbounded y) { return {x.fraction * y.fraction, x.exponent + y.exponent}; }
    friend Unbounded operator/(Unbounded x, Unbounded y) { return {x.fraction / y.fraction, x.exponent - y.exponent}; }
    friend bool operator>(Unbounded x, Unbounded y) { return (x - y).fraction > 0; }
    friend bool operator==(Unbounded x, Unbounded y) { return (x - y).fraction == 0; }
    friend Unbounded magnitude(Unbounded x) { return {std::abs(x.fraction), x.exponent}; }
    friend Unbounded larger(Unbounded x, Unbounded y) { return x > y ? x : y; }
    friend Unbounded timesPowerOfTwo(Unbounded x, int64_t exponent) { return {x.fraction, x.exponent + exponent}; }

private:
    static constexpr int64_t ofZero = -1'000'000'000'000;  // less than that of any other number
    // How many times the unit 2^exponent it is.
    T in(int64_t unit) const { return std::ldexp(fraction, static_cast<int>(std::clamp<int64_t>(exponent - unit, -9999, 9999))); }
};

}  // namespace vmkm
