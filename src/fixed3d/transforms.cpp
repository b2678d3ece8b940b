#include "fixed3d/points.h"

namespace vmkm {
namespace {

constexpr auto full = [](const auto& vector, const auto& m) { return product<Homogeneous, 4>(vector, m); };
constexpr auto coord = [](const auto& point, const auto& m) { return pointProduct(point, m); };
constexpr auto normal = []<int n, class Number>(const Vec<n, Number>& direction, const auto& m) {
    return product<Direction, n>(direction, m);
};

template <auto by, int n> auto transform(Matrix4 m, Vec<n> vector) { return by(vector, m); }
template <auto by, int n>
vmkmStatusCode transformArray(From<Matrix4> m, const float* src, int32_t srcStride, float* dst, int32_t dstStride, int32_t count) {
    eachVector<n>({src, srcStride, 0, sizeof *src}, {dst, dstStride, 0, sizeof *dst}, count, Matrix4(m), by);
    return vmkmOk;
}

}  // namespace

#define EXPORT_TRANSFORMS(name, by, n)                       \
    VMKM_EXPORT_VALUE(name##_m4v##n##_32f, transform<by, n>) \
    VMKM_EXPORT(name##_m4v##n##a_32f, transformArray<by, n>)

EXPORT_TRANSFORMS(vmkmAffineTransform, full, 2)
EXPORT_TRANSFORMS(vmkmAffineTransform, full, 3)
EXPORT_TRANSFORMS(vmkmAffineTransform, full, 4)
EXPORT_TRANSFORMS(vmkmAffineTransformCoord, coord, 2)
EXPORT_TRANSFORMS(vmkmAffineTransformCoord, coord, 3)
EXPORT_TRANSFORMS(vmkmAffineTransformNormal, normal, 2)
EXPORT_TRANSFORMS(vmkmAffineTransformNormal, normal, 3)

}  // namespace vmkm
