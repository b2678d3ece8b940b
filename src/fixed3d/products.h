#pragma once
#include <cmath>

#include "fixed3d/values.h"

// Products and lengths of short vectors.
namespace vmkm {

template <int n> float dot(Vec<n> a, Vec<n> b) {
    float sum = a[0] * b[0];
    for (int i = 1; i < n; ++i) sum = sum + a[i] * b[i];
    return sum;
}

inline Vec<3> cross(Vec<3> a, Vec<3> b) { return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]}; }

template <int n> Vec<n> normalized(Vec<n> x) {
    // Four elements begin with the second: the last bit of the length can differ from that of vmkmLen.
    if constexpr (n == 4) return x / std::sqrt(dot<4>({x[1], x[2], x[3], x[0]}, {x[1], x[2], x[3], x[0]}));
    else return x / std::sqrt(dot(x, x));
}

}  // namespace vmkm
