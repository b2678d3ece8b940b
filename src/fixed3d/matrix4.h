#pragma once
#include <smmintrin.h>

#include "fixed3d/values.h"

namespace vmkm {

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
