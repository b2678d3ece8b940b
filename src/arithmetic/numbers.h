#pragma once
#include <immintrin.h>

#include <cmath>

#include "arithmetic/row.h"

// Functions of one number, or of the same number of several objects side by side.
namespace vmkm {

inline float magnitude(float x) { return std::abs(x); }
inline double magnitude(double x) { return std::abs(x); }
inline Vector<float, 4> magnitude(Vector<float, 4> x) { return _mm_andnot_ps(_mm_set1_ps(-0.0f), x); }
inline Vector<double, 2> magnitude(Vector<double, 2> x) { return _mm_andnot_pd(_mm_set1_pd(-0.0), x); }

inline float squareRoot(float x) { return std::sqrt(x); }
inline double squareRoot(double x) { return std::sqrt(x); }
inline Vector<float, 4> squareRoot(Vector<float, 4> x) { return _mm_sqrt_ps(x); }
inline Vector<double, 2> squareRoot(Vector<double, 2> x) { return _mm_sqrt_pd(x); }

// Whether a comparison holds for one of the objects.
inline bool any(bool holds) { return holds; }
inline bool any(Vector<int, 4> holds) { return _mm_movemask_ps(reinterpret_cast<__m128>(holds)); }
inline bool any(Vector<long, 2> holds) { return _mm_movemask_pd(reinterpret_cast<__m128d>(holds)); }

// The number of one object.
template <class Value> [[gnu::always_inline]] inline auto numberOf(int object, const Value& value) {
    if constexpr (requires { value[object]; }) return value[object];
    else return value;
}

}  // namespace vmkm
