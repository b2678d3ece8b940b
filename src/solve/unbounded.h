#pragma once
#include <algorithm>
#include <cstdint>

#include "arithmetic/numbers.h"

namespace vmkm {

// A number whose exponent has no bounds, digit * base^place: nothing overflows, and nothing vanishes. Else it rounds as T does, so that a
// result that stays in the range of T has the same bits. Rare and many in a row: its operations stay functions.
template <class T> struct Unbounded {
    double digit;  // a T: 0, or from 1 / root to root in magnitude
    int64_t place;

    Unbounded() = default;  // not cleared
    Unbounded(T x, int64_t at = 0) : digit(x), place(at) {
        if (!isDigit(x)) normalize();
    }
    explicit operator T() const {
        T x = digit;
        for (int64_t p = std::clamp<int64_t>(place, -mostPlaces, mostPlaces); p != 0; p += p < 0 ? 1 : -1) x *= p < 0 ? 1 / base : base;
        return x;
    }

    [[gnu::noinline]] friend Unbounded operator+(Unbounded x, Unbounded y) {
        constexpr T units[] = {1, 1 / base, 1 / base / base};  // what is smaller still does no more than decide how the sum is rounded
        if (x.place < y.place) std::swap(x, y);
        return {T(x.digit) + T(y.digit) * units[std::min<int64_t>(x.place - y.place, 2)], x.place};
    }
    [[gnu::noinline]] friend Unbounded operator*(Unbounded x, Unbounded y) { return {T(x.digit) * T(y.digit), x.place + y.place}; }
    friend Unbounded operator/(Unbounded x, Unbounded y) { return {T(x.digit) / T(y.digit), x.place - y.place}; }
    friend Unbounded operator-(Unbounded x) {
        x.digit = -x.digit;
        return x;
    }
    friend Unbounded operator-(Unbounded x, Unbounded y) { return x + -y; }
    friend bool operator>(Unbounded x, Unbounded y) { return (x - y).digit > 0; }
    friend bool operator==(Unbounded x, Unbounded y) { return (x - y).digit == 0; }
    friend Unbounded magnitude(Unbounded x) {
        x.digit = magnitude(x.digit);
        return x;
    }
    friend Unbounded larger(Unbounded x, Unbounded y) { return x > y ? x : y; }
    friend Unbounded powerOfTwo(Unbounded x) { return {powerOfTwo(T(x.digit)), x.place}; }

private:
    static constexpr T root = sizeof(T) == 4 ? T(0x1p20) : T(0x1p160), base = root * root;
    static constexpr int mostPlaces = 5;                   // beyond all numbers of T
    static constexpr int64_t ofZero = -1'000'000'000'000;  // before that of any other number

    static bool isDigit(T x) { return magnitude(x) >= 1 / root && magnitude(x) < root; }
    [[gnu::noinline]] void normalize() {
        if (digit == 0) {
            place = ofZero;
            return;
        }
        for (int p = 0; p < mostPlaces && !isDigit(digit); ++p) {  // infinities and NaNs stay what they are
            const bool isLarge = magnitude(digit) >= root;
            digit *= isLarge ? 1 / base : base;
            place += isLarge ? 1 : -1;
        }
    }
};

}  // namespace vmkm
