#include "fixed3d/values.h"

namespace vmkm {
namespace {

template <int n> Vec<n> add(Vec<n> a, Vec<n> b) { return a + b; }
template <int n> Vec<n> subtract(Vec<n> a, Vec<n> b) { return a - b; }
template <int n> Vec<n> scale(Vec<n> a, float scalar) { return a * scalar; }
template <int n> Vec<n> smaller(Vec<n> a, Vec<n> b) {
    return Vec<n>::each([&](int i) { return a[i] < b[i] ? a[i] : b[i]; });
}
template <int n> Vec<n> larger(Vec<n> a, Vec<n> b) {
    return Vec<n>::each([&](int i) { return a[i] > b[i] ? a[i] : b[i]; });
}

template <int n> float squaredLength(Vec<n> a) { return dot(a, a); }
template <int n> float length(Vec<n> a) { return std::sqrt(dot(a, a)); }

float crossOfTwo(Vec<2> a, Vec<2> b) { return a[0] * b[1] - a[1] * b[0]; }
Vec<4> crossOfFour(Vec<4> a, Vec<4> b, Vec<4> c) {
    const auto minor = [&](int i, int j) { return b[i] * c[j] - b[j] * c[i]; };
    const float m01 = minor(0, 1), m02 = minor(0, 2), m03 = minor(0, 3), m12 = minor(1, 2), m13 = minor(1, 3), m23 = minor(2, 3);
    return {m23 * a[1] - m13 * a[2] + m12 * a[3], negated(m23 * a[0] - m03 * a[2] + m02 * a[3]), m13 * a[0] - m03 * a[1] + m01 * a[3],
            negated(m12 * a[0] - m02 * a[1] + m01 * a[2])};
}

template <int n> Vec<n> linear(Vec<n> a, Vec<n> b, float weight) { return a + (b - a) * weight; }

template <int n> Vec<n> hermite(Vec<n> first, Vec<n> firstTangent, Vec<n> last, Vec<n> lastTangent, float s) {
    const float s2 = s * s, s3 = s2 * s;
    const double t = s, t2 = s2, t3 = s3;  // their sums would lose digits in 32f; that the powers are rounded is a promise
    const auto ofDifference = static_cast<float>(t3 - 3 * t2 + t3);
    const auto ofFirst = static_cast<float>(t - t2 - t2 + t3), ofLast = static_cast<float>(t3 - t2);
    return (first - last) * ofDifference + ((first + firstTangent * ofFirst) + lastTangent * ofLast);
}
template <int n> Vec<n> catmullRom(Vec<n> before, Vec<n> first, Vec<n> last, Vec<n> behind, float s) {
    return hermite(first, (last - before) * 0.5f, last, (behind - first) * 0.5f, s);
}

template <int n> Vec<n> baryCentric(Vec<n> a, Vec<n> b, float weightOfB, Vec<n> c, float weightOfC) {
    return ((b - a) * weightOfB + a) + (c - a) * weightOfC;
}

}  // namespace

VMKM_EXPORT_VECTORS(vmkmAdd, add)
VMKM_EXPORT_VECTORS(vmkmSub, subtract)
VMKM_EXPORT_VECTORS(vmkmMulC, scale)
VMKM_EXPORT_VECTORS(vmkmMin, smaller)
VMKM_EXPORT_VECTORS(vmkmMax, larger)

VMKM_EXPORT_VECTORS(vmkmDotProduct, dot)
VMKM_EXPORT_VALUE(vmkmCrossProduct_v2_32f, crossOfTwo)
VMKM_EXPORT_VALUE(vmkmCrossProduct_v3_32f, cross)
VMKM_EXPORT_VALUE(vmkmCrossProduct_v4_32f, crossOfFour)
VMKM_EXPORT_VECTORS(vmkmLenSqr, squaredLength)
VMKM_EXPORT_VECTORS(vmkmLen, length)
VMKM_EXPORT_VECTORS(vmkmNormalize, normalized)

VMKM_EXPORT_VECTORS(vmkmInterpolationLinear, linear)
VMKM_EXPORT_VECTORS(vmkmHermite, hermite)
VMKM_EXPORT_VECTORS(vmkmInterpolationCatmullRom, catmullRom)
VMKM_EXPORT_VECTORS(vmkmBaryCentric, baryCentric)

}  // namespace vmkm
