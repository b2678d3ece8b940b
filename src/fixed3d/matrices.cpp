#include "arithmetic/inverse4.h"
#include "fixed3d/values.h"

namespace vmkm {
namespace {

Matrix4 identity() { return identity4; }
int32_t isIdentity(Matrix4 m) {
    const auto equal = [&](int i) { return m[i] == identity4[i]; };
    return !any(!(equal(0) & equal(1) & equal(2) & equal(3)));
}
Matrix4 multiplyTransposed(Matrix4 a, Matrix4 b) { return transposed(a * b); }

// Expanded by row 0. Lane j belongs to its element j; p < q < r are the other columns.
float determinant(Matrix4 m) {
    const auto p = [&](int i) { return pick<1, 0, 0, 0>(m[i]); };
    const auto q = [&](int i) { return pick<2, 2, 1, 1>(m[i]); };
    const auto r = [&](int i) { return pick<3, 3, 3, 2>(m[i]); };
    const Four minors = p(1) * (q(2) * r(3) - r(2) * q(3)) - q(1) * (p(2) * r(3) - r(2) * p(3)) + r(1) * (p(2) * q(3) - q(2) * p(3));
    const Four terms = m[0] * minors;
    return (terms[0] - terms[1]) + (terms[2] - terms[3]);
}

constexpr double leastDeterminant = 0x1p-119;  // as vmkm.h promises

vmkmStatusCode invert(From<Matrix4> src, To<float> det, To<Matrix4> dst) {
    const Determinant4 determinant(inPairs(Matrix4(src).row));
    const bool singular = std::abs(determinant.value) < leastDeterminant || determinant.isRoundingError();
    if (det.base) det = singular ? 0 : static_cast<float>(determinant.value);
    if (singular) return vmkmErrSingularMatrix;
    Matrix4 inverse;
    determinant.storeInverse(inverse.row);
    dst = inverse;
    return vmkmOk;
}

}  // namespace

VMKM_EXPORT_VALUE(vmkmIdentity_m4_32f, identity)
VMKM_EXPORT_VALUE(vmkmIsIdentity_m4_32f, isIdentity)
VMKM_EXPORT_VALUE(vmkmTranspose_m4_32f, transposed)
VMKM_EXPORT_VALUE(vmkmMulTranspose_m4_32f, multiplyTransposed)
VMKM_EXPORT_VALUE(vmkmDet_m4_32f, determinant)
VMKM_EXPORT(vmkmInvert_m4_32f, invert)

}  // namespace vmkm
