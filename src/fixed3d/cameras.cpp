/*
 * Builds 4 x 4 float matrices from a few numbers or vectors and exports each builder by value. As
 * vectors stand to the left, a row of a matrix is what becomes of an axis, and the last row holds
 * the movement. Builders for left and right hands are one template each, in which the hand changes
 * only signs and directions. Orthographic and perspective projections each go through one shared
 * function, which takes scales or sizes and an offset.
 */
#include "fixed3d/values.h"

// Matrices that scale, move, rotate and project. Vectors are rows, to the left of the matrix: v * M.
namespace vmkm {
namespace {

Matrix4 scaling(float x, float y, float z) { return Matrix4{{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0, 0, 0, 1}}}; }
Matrix4 translation(float x, float y, float z) { return Matrix4{{identity4[0], identity4[1], identity4[2], {x, y, z, 1}}}; }

// A positive angle turns y towards z: 90 degrees take (0, 1, 0) to (0, 0, 1). Likewise rotationY
// turns z towards x, and rotationZ turns x towards y.
Matrix4 rotationX(float angle) {
    const float s = std::sin(angle), c = std::cos(angle);
    return Matrix4{{{1, 0, 0, 0}, {0, c, s, 0}, {0, negated(s), c, 0}, {0, 0, 0, 1}}};
}
Matrix4 rotationY(float angle) {
    const float s = std::sin(angle), c = std::cos(angle);
    return Matrix4{{{c, 0, negated(s), 0}, {0, 1, 0, 0}, {s, 0, c, 0}, {0, 0, 0, 1}}};
}
Matrix4 rotationZ(float angle) {
    const float s = std::sin(angle), c = std::cos(angle);
    return Matrix4{{{c, s, 0, 0}, {negated(s), c, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}
Matrix4 rotationAbout(Vec<3> axis, float angle) {
    const float s = std::sin(angle), c = std::cos(angle);
    // The axis may have any length but zero, as it is normalized first. For the z axis, t is (0,
    // 0, 1 - c) and r is (0, 0, s), and the matrix becomes that of rotationZ.
    const Vec<3> a = normalized(axis), t = a * (1 - c), r = a * s;
    return Matrix4{{{t[0] * a[0] + c, t[1] * a[0] + r[2], t[2] * a[0] - r[1], 0},
                    {t[0] * a[1] - r[2], t[1] * a[1] + c, t[2] * a[1] + r[0], 0},
                    {t[0] * a[2] + r[1], t[1] * a[2] - r[0], t[2] * a[2] + c, 0},
                    {0, 0, 0, 1}}};
}
Matrix4 rotationYawPitchRoll(float yaw, float pitch, float roll) {
    const float sy = std::sin(yaw), cy = std::cos(yaw), sp = std::sin(pitch), cp = std::cos(pitch), sr = std::sin(roll),
                cr = std::cos(roll);
    // This is rotationZ(roll) * rotationX(pitch) * rotationY(yaw) multiplied out, so a vector is
    // rolled first and yawed last. Float products depend on their grouping: other parentheses may
    // change the last bits.
    return Matrix4{{{sr * (sy * sp) + cy * cr, cp * sr, sr * (sp * cy) - sy * cr, 0},
                    {cr * (sy * sp) - cy * sr, cp * cr, sy * sr + cr * (sp * cy), 0},
                    {sy * cp, negated(sp), cy * cp, 0},
                    {0, 0, 0, 1}}};
}

enum class Hand { left, right };  // the camera looks along z, or along -z

template <Hand hand> Matrix4 lookAt(Vec<3> eye, Vec<3> target, Vec<3> up) {
    // Each axis needs the one before. y needs no normalizing, since z and x are perpendicular and
    // of length 1. The eye must differ from the target, and up must not be parallel to the view,
    // or an axis has no direction.
    const Vec<3> z = normalized(hand == Hand::left ? target - eye : eye - target), x = normalized(cross(up, z)), y = cross(z, x);
    // The axes are columns, so that a product with a row vector measures it along each of them,
    // and the last row brings the eye to the origin. With the left hand, an eye at (0, 0, -5) sees
    // a target at the origin at z = 5.
    return Matrix4{{{x[0], y[0], z[0], 0},
                    {x[1], y[1], z[1], 0},
                    {x[2], y[2], z[2], 0},
                    {negated(dot(x, eye)), negated(dot(y, eye)), negated(dot(z, eye)), 1}}};
}

// Projections move what they see by x and y.
template <Hand hand> Matrix4 orthoMoved(float width, float height, float zNear, float zFar, float x, float y) {
    // Depth runs from 0 at zNear to 1 at zFar for both hands. With planes at 1 and 5, the left
    // hand gets z / 4 - 0.25; the right hand sees negative z and so divides by -4. The planes must
    // differ.
    const float depth = hand == Hand::left ? zFar - zNear : zNear - zFar;
    return Matrix4{{{2 / width, 0, 0, 0}, {0, 2 / height, 0, 0}, {0, 0, 1 / depth, 0}, {x, y, zNear / (zNear - zFar), 1}}};
}
template <Hand hand> Matrix4 ortho(float width, float height, float zNear, float zFar) {
    return orthoMoved<hand>(width, height, zNear, zFar, 0, 0);
}
template <Hand hand> Matrix4 orthoOffCenter(float left, float right, float bottom, float top, float zNear, float zFar) {
    // The offset brings the middle of the view to 0. From left = 0 to right = 800 it is -1, so x =
    // 0 lands at -1 and x = 800 at 1.
    return orthoMoved<hand>(right - left, top - bottom, zNear, zFar, (left + right) / (left - right), (bottom + top) / (bottom - top));
}

template <Hand hand> Matrix4 perspectiveOfScales(float xScale, float yScale, float zNear, float zFar, float x = 0, float y = 0) {
    // forward makes w the distance along the view, positive for both hands. With planes at 1 and
    // 5, the left hand gets 1.25 * z - 1.25, which divided by w = z is 0 at the near plane and 1
    // at the far one.
    const float depth = hand == Hand::left ? zFar - zNear : zNear - zFar, forward = hand == Hand::left ? 1 : -1;
    return Matrix4{{{xScale, 0, 0, 0}, {0, yScale, 0, 0}, {x, y, zFar / depth, forward}, {0, 0, zNear * zFar / (zNear - zFar), 0}}};
}
template <Hand hand> Matrix4 perspective(float width, float height, float zNear, float zFar) {
    return perspectiveOfScales<hand>((zNear + zNear) / width, (zNear + zNear) / height, zNear, zFar);
}
template <Hand hand> Matrix4 perspectiveOffCenter(float left, float right, float bottom, float top, float zNear, float zFar) {
    // The offset is multiplied by z and later divided by w. For the right hand w is -z, which
    // turns its sign, so the denominator is turned around to make up for it.
    const float x = (left + right) / (hand == Hand::left ? left - right : right - left);
    const float y = (bottom + top) / (hand == Hand::left ? bottom - top : top - bottom);
    return perspectiveOfScales<hand>((zNear + zNear) / (right - left), (zNear + zNear) / (top - bottom), zNear, zFar, x, y);
}
template <Hand hand> Matrix4 perspectiveFov(float fovY, float aspect, float zNear, float zFar) {
    // The scale is the cotangent of half the angle: 90 degrees give 1, and with an aspect of 2 the
    // x scale is 0.5.
    const float half = fovY * 0.5f, yScale = std::cos(half) / std::sin(half);
    Matrix4 m = perspectiveOfScales<hand>(yScale / aspect, yScale, zNear, zFar);
    // For planes at 1 and 5 both formulas give -1.25. If the planes coincide at a positive
    // distance, both differences are +0, and this one gives minus infinity where the shared one
    // gives plus infinity.
    if (hand == Hand::left) m.row[3] = Four{0, 0, negated(zNear * zFar) / (zFar - zNear), 0};  // zeros and infinities have another sign
    return m;
}

}  // namespace

// The first name gets the left hand. Both instances have the same signature, so names in the wrong
// order would still compile.
#define EXPORT_HANDS(nameLH, nameRH, function)      \
    VMKM_EXPORT_VALUE(nameLH, function<Hand::left>) \
    VMKM_EXPORT_VALUE(nameRH, function<Hand::right>)

VMKM_EXPORT_VALUE(vmkmScaling_m4_32f, scaling)
VMKM_EXPORT_VALUE(vmkmTranslation_m4_32f, translation)
VMKM_EXPORT_VALUE(vmkmRotationX_m4_32f, rotationX)
VMKM_EXPORT_VALUE(vmkmRotationY_m4_32f, rotationY)
VMKM_EXPORT_VALUE(vmkmRotationZ_m4_32f, rotationZ)
VMKM_EXPORT_VALUE(vmkmRotationAxis_v3m4_32f, rotationAbout)
VMKM_EXPORT_VALUE(vmkmRotationYawPitchRoll_m4_32f, rotationYawPitchRoll)
EXPORT_HANDS(vmkmLookAtLH_m4_32f, vmkmLookAtRH_m4_32f, lookAt)
EXPORT_HANDS(vmkmOrthoLH_m4_32f, vmkmOrthoRH_m4_32f, ortho)
EXPORT_HANDS(vmkmOrthoOffCenterLH_m4_32f, vmkmOrthoOffCenterRH_m4_32f, orthoOffCenter)
EXPORT_HANDS(vmkmPerspectiveLH_m4_32f, vmkmPerspectiveRH_m4_32f, perspective)
EXPORT_HANDS(vmkmPerspectiveOffCenterLH_m4_32f, vmkmPerspectiveOffCenterRH_m4_32f, perspectiveOffCenter)
EXPORT_HANDS(vmkmPerspectiveFovLH_m4_32f, vmkmPerspectiveFovRH_m4_32f, perspectiveFov)

}  // namespace vmkm
