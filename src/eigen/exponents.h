#pragma once
#include <cstdint>
#include <limits>
#include <type_traits>

#include "arithmetic/numbers.h"

// Exponents as whole numbers of the type Real: those of several matrices are added and compared side by side, as their elements are.
namespace vmkm::general {

// That of zero: below all others, whatever the units.
template <class Real> constexpr NumberOf<Real> exponentOfZero = -0x1p23;

// Calls change(register) for each register of x.
template <class Real, class Change> Real inRegisters(const Real& x, const Change& change) {
    if constexpr (requires { x.a; }) return {change(x.a), change(x.b)};
    else if constexpr (lanesOf<Real> == 1) return change(Lanes<Real, fullLanes<Real>>{x})[0];
    else return change(x);
}

// Where a number has its exponent: before the bits of its fraction, and larger by `bias`. The sum of `whole` and a whole number has that
// number in its last bits.
template <class T> struct Format {
    using Bits = Lanes<std::conditional_t<sizeof(T) == 4, uint32_t, uint64_t>, fullLanes<T>>;
    static constexpr int fraction = std::numeric_limits<T>::digits - 1;
    static constexpr T bias = std::numeric_limits<T>::max_exponent - 1, whole = 1 / std::numeric_limits<T>::epsilon();
};

// x is from 1 to 2 times the power of two with this exponent.
template <class Real> Real exponentOf(const Real& x) {
    using T = NumberOf<Real>;
    using F = Format<T>;
    return inRegisters(magnitude(x), []<class V>(const V& size) {
        const V exponent = V(typename F::Bits(size) >> F::fraction | typename F::Bits(filled(F::whole))) - (F::whole + F::bias);
        return choose(size == 0, filled(exponentOfZero<T>), exponent);
    });
}

// 2 to this power, which is a normal number.
template <class Real> Real powerOfTwoTo(const Real& exponent) {
    using F = Format<NumberOf<Real>>;
    return inRegisters(exponent, []<class V>(const V& e) { return V(typename F::Bits(e + (F::whole + F::bias)) << F::fraction); });
}

// x 2^exponent, in two steps: from the smallest to the largest number it is further than a power of two reaches.
template <class Real> Real scaled(const Real& x, const Real& exponent) {
    const Real most = forAll<Real>(Format<NumberOf<Real>>::bias - 1);
    const Real first = larger(smaller(exponent, most), -most), second = larger(smaller(exponent - first, most), -most);
    return x * powerOfTwoTo(first) * powerOfTwoTo(second);
}

// Half of a whole number, rounded toward zero in every mode: that of 1 and -1 is 0, so that steps of such halves end.
template <class Real> Real half(const Real& x) {
    return inRegisters(x, []<class V>(const V& number) {
        constexpr int towardZero = _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC;
        if constexpr (lanesOf<V> == 4) return V(_mm_round_ps(number * 0.5f, towardZero));
        else return V(_mm_round_pd(number * 0.5, towardZero));
    });
}

}  // namespace vmkm::general
