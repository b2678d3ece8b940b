#pragma once
#include <xmmintrin.h>

#include "arithmetic/row.h"

// Inverses of single 4x4 matrices.
namespace vmkm {

// In double precision, or returns false if the matrix is singular and writes nothing. Both lie row by row without gaps; they may be the
// same.
bool invert4x4(const double* matrix, double* inverse);

// In single precision: the inverse times the determinant, which is returned. Lane j belongs to column j of the inverse.
[[gnu::always_inline]] inline float adjugate4x4(const Vector<float, 4> (&m)[4], Vector<float, 4> (&adjugate)[4]) {
    using Four = Vector<float, 4>;
    Four x[] = {m[2], m[3], m[0], m[1]};  // columns
    _MM_TRANSPOSE4_PS(x[0], x[1], x[2], x[3]);
    const auto pair = [&](int j, int k) {
        return __builtin_shufflevector(x[j], x[j], 3, 2, 1, 0) * __builtin_shufflevector(x[k], x[k], 1, 0, 3, 2);
    };
    const Four p01 = pair(0, 1), p02 = pair(0, 2), p03 = pair(0, 3), p12 = pair(1, 2), p13 = pair(1, 3), p23 = pair(2, 3);
    const Four p10 = pair(1, 0), p20 = pair(2, 0), p30 = pair(3, 0), p21 = pair(2, 1), p31 = pair(3, 1), p32 = pair(3, 2);
    adjugate[0] = (x[2] * p13 + ((x[3] * p21 + (x[1] * p32 - x[1] * p23)) - x[3] * p12)) - x[2] * p31;
    adjugate[1] = (x[3] * p02 + (x[2] * p30 + ((x[0] * p23 - x[0] * p32) - x[2] * p03))) - x[3] * p20;
    adjugate[2] = (x[1] * p03 + (x[3] * p10 - (x[3] * p01 + (x[0] * p13 - x[0] * p31)))) - x[1] * p30;
    adjugate[3] = x[1] * p20 + (((x[2] * p01 - (x[0] * p21 - x[0] * p12)) - x[2] * p10) - x[1] * p02);
    const Four terms = __builtin_shufflevector(x[0], x[0], 2, 3, 0, 1) * adjugate[0];
    return (terms[3] + terms[1]) + (terms[2] + terms[0]);
}

}  // namespace vmkm
