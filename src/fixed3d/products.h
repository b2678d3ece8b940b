#pragma once
#include <smmintrin.h>

#include <cmath>

#include "fixed3d/values.h"

// Products and lengths of short vectors, and products of 4x4 matrices.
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

constexpr Matrix4 identity4{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

template <int a, int b, int c, int d> Four pick(Four v) { return __builtin_shufflevector(v, v, a, b, c, d); }

inline Matrix4 transposed(Matrix4 m) {
    _MM_TRANSPOSE4_PS(m.row[0], m.row[1], m.row[2], m.row[3]);
    return m;
}

inline Matrix4 operator*(const Matrix4& a, const Matrix4& b) {
    const auto row = [&](int i) { return a[i][0] * b[0] + a[i][1] * b[1] + a[i][2] * b[2] + a[i][3] * b[3]; };
    return {{row(0), row(1), row(2), row(3)}};
}

}  // namespace vmkm
