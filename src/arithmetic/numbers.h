#pragma once
#include <smmintrin.h>

#include <cmath>
#include <concepts>
#include <limits>

// An algorithm that is written for a type Real serves one member, or several side by side: Real is a number, a register with the same
// number of several members, or two such registers. Each member gets the bits that it has alone. Write forAll<Real>(x) for a constant: a
// single register can't be made from a number.
//
// A comparison gives a Mask, which is a bool or says for each member whether it holds. &, | and ! combine masks, and `choose` chooses by
// them: nothing branches for one member only.
namespace vmkm {

// `lanes` numbers side by side in one register. (GCC takes a size that depends on a parameter only in a typedef.)
template <class T, int lanes> struct OfLanes { typedef T Type __attribute__((vector_size(lanes * sizeof(T)))); };
template <class T, int lanes> using Lanes = typename OfLanes<T, lanes>::Type;
template <class T> constexpr int fullLanes = 16 / sizeof(T);  // promised additions count on registers of 16 bytes, too

// The same number for each member.
inline Lanes<float, 4> filled(float x) { return _mm_set1_ps(x); }
inline Lanes<double, 2> filled(double x) { return _mm_set1_pd(x); }

// Two registers: while one waits for a root or a quotient, the other computes.
template <class V> struct Twice {
    V a, b;

    Twice() = default;  // not cleared
    Twice(const V& first, const V& second) : a(first), b(second) {}
    Twice(decltype(V{}[0] + 0) x) : a(filled(x)), b(a) {}

    friend Twice operator+(const Twice& x, const Twice& y) { return {x.a + y.a, x.b + y.b}; }
    friend Twice operator-(const Twice& x, const Twice& y) { return {x.a - y.a, x.b - y.b}; }
    friend Twice operator*(const Twice& x, const Twice& y) { return {x.a * y.a, x.b * y.b}; }
    friend Twice operator/(const Twice& x, const Twice& y) { return {x.a / y.a, x.b / y.b}; }
    friend Twice operator-(const Twice& x) { return {-x.a, -x.b}; }
    friend auto operator<(const Twice& x, const Twice& y) { return Twice<decltype(x.a < y.a)>{x.a < y.a, x.b < y.b}; }
    friend auto operator<=(const Twice& x, const Twice& y) { return Twice<decltype(x.a < y.a)>{x.a <= y.a, x.b <= y.b}; }
    friend auto operator>(const Twice& x, const Twice& y) { return y < x; }
    friend auto operator>=(const Twice& x, const Twice& y) { return y <= x; }
    friend auto operator==(const Twice& x, const Twice& y) { return Twice<decltype(x.a < y.a)>{x.a == y.a, x.b == y.b}; }
    friend Twice operator&(const Twice& x, const Twice& y) { return {x.a & y.a, x.b & y.b}; }
    friend Twice operator|(const Twice& x, const Twice& y) { return {x.a | y.a, x.b | y.b}; }
    friend Twice operator!(const Twice& x) { return {~x.a, ~x.b}; }
};

// The number of one member.
template <class Real> auto numberOf(int member, const Real& x) {
    if constexpr (requires { x.a; }) {
        constexpr int half = sizeof x.a / sizeof x.a[0];
        return member < half ? x.a[member] : x.b[member - half];
    } else if constexpr (requires { x[0]; }) return x[member];
    else return x;
}
template <class Real> using NumberOf = decltype(numberOf(0, Real{}));
template <class Real> constexpr int lanesOf = sizeof(Real) / sizeof(NumberOf<Real>);
template <class Real> using Mask = decltype(Real{} < Real{});
template <class Real> constexpr NumberOf<Real> epsilon = std::numeric_limits<NumberOf<Real>>::epsilon();

template <class Real> Real forAll(NumberOf<Real> x) {
    if constexpr (lanesOf<Real> == 1 || requires { Real{}.a; }) return x;
    else return filled(x);
}

template <std::floating_point T> T magnitude(T x) { return std::abs(x); }
inline Lanes<float, 4> magnitude(Lanes<float, 4> x) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), x); }
inline Lanes<double, 2> magnitude(Lanes<double, 2> x) { return _mm_andnot_pd(_mm_set1_pd(-0.0), x); }
template <class V> Twice<V> magnitude(const Twice<V>& x) { return {magnitude(x.a), magnitude(x.b)}; }

template <std::floating_point T> T squareRoot(T x) { return std::sqrt(x); }
inline Lanes<float, 4> squareRoot(Lanes<float, 4> x) { return _mm_sqrt_ps(x); }
inline Lanes<double, 2> squareRoot(Lanes<double, 2> x) { return _mm_sqrt_pd(x); }
template <class V> Twice<V> squareRoot(const Twice<V>& x) { return {squareRoot(x.a), squareRoot(x.b)}; }

// x where the mask holds, else y.
template <class Real> Real choose(bool where, const Real& x, const Real& y) { return where ? x : y; }
template <class V> V choose(Lanes<int, 4> where, const V& x, const V& y) {
    return reinterpret_cast<V>(_mm_blendv_ps(reinterpret_cast<__m128>(y), reinterpret_cast<__m128>(x), reinterpret_cast<__m128>(where)));
}
template <class V> V choose(Lanes<long, 2> where, const V& x, const V& y) {
    return reinterpret_cast<V>(_mm_blendv_pd(reinterpret_cast<__m128d>(y), reinterpret_cast<__m128d>(x), reinterpret_cast<__m128d>(where)));
}
template <class M, class V> Twice<V> choose(const Twice<M>& where, const Twice<V>& x, const Twice<V>& y) {
    return {choose(where.a, x.a, y.a), choose(where.b, x.b, y.b)};
}

// Exchanges them where the mask holds.
template <class M, class Real> void exchange(const M& where, Real& x, Real& y) {
    const Real old = x;
    x = choose(where, y, x);
    y = choose(where, old, y);
}

// The larger one; y where one of them is a NaN.
template <std::floating_point T> T larger(T x, T y) { return x > y ? x : y; }
inline Lanes<float, 4> larger(Lanes<float, 4> x, Lanes<float, 4> y) { return _mm_max_ps(x, y); }
inline Lanes<double, 2> larger(Lanes<double, 2> x, Lanes<double, 2> y) { return _mm_max_pd(x, y); }
template <class V> Twice<V> larger(const Twice<V>& x, const Twice<V>& y) { return {larger(x.a, y.a), larger(x.b, y.b)}; }

// The smaller one; y where one of them is a NaN.
template <std::floating_point T> T smaller(T x, T y) { return x < y ? x : y; }
inline Lanes<float, 4> smaller(Lanes<float, 4> x, Lanes<float, 4> y) { return _mm_min_ps(x, y); }
inline Lanes<double, 2> smaller(Lanes<double, 2> x, Lanes<double, 2> y) { return _mm_min_pd(x, y); }
template <class V> Twice<V> smaller(const Twice<V>& x, const Twice<V>& y) { return {smaller(x.a, y.a), smaller(x.b, y.b)}; }

// For which members a mask holds: bit l stands for member l.
inline unsigned membersIn(bool mask) { return mask; }
inline unsigned membersIn(Lanes<int, 4> mask) { return _mm_movemask_ps(reinterpret_cast<__m128>(mask)); }
inline unsigned membersIn(Lanes<long, 2> mask) { return _mm_movemask_pd(reinterpret_cast<__m128d>(mask)); }
template <class M> unsigned membersIn(const Twice<M>& mask) { return membersIn(mask.a) | membersIn(mask.b) << lanesOf<M>; }

template <class M> bool any(const M& mask) { return membersIn(mask) != 0; }
template <class M> bool any(const Twice<M>& mask) { return membersIn(mask.a | mask.b) != 0; }

// The power of two at x, which is not negative: x / powerOfTwo(x) is from 1 to 2. Its reciprocal is a normal number too, so that 0 and the
// smallest and the largest numbers get one that is only near.
inline Lanes<float, 4> powerOfTwo(Lanes<float, 4> x) {
    const __m128i exponent = _mm_srli_epi32(_mm_castps_si128(x), 23);
    return _mm_castsi128_ps(_mm_slli_epi32(_mm_min_epi32(_mm_max_epi32(exponent, _mm_set1_epi32(1)), _mm_set1_epi32(253)), 23));
}
inline Lanes<double, 2> powerOfTwo(Lanes<double, 2> x) {
    const __m128i exponent = _mm_srli_epi64(_mm_castpd_si128(x), 52);
    return _mm_castsi128_pd(_mm_slli_epi64(_mm_min_epi32(_mm_max_epi32(exponent, _mm_set1_epi64x(1)), _mm_set1_epi64x(2045)), 52));
}
template <std::floating_point T> T powerOfTwo(T x) { return powerOfTwo(Lanes<T, fullLanes<T>>{x})[0]; }
template <class V> Twice<V> powerOfTwo(const Twice<V>& x) { return {powerOfTwo(x.a), powerOfTwo(x.b)}; }

}  // namespace vmkm
