#include "fixed3d/points.h"
#include "solve/inverse4.h"

// Points of a world as a screen shows them, and the way back.
namespace vmkm {
namespace {

struct Camera {
    static constexpr std::size_t arity = 3;
    From<Matrix4> projection, view, world;  // the world comes first: point * world * view * projection
};

struct Viewport {
    static constexpr std::size_t arity = 4;
    float width, height, minZ, maxZ;

    // From -1..1 in x and y, which grows upwards, and 0..1 in z to places on the screen, where y grows downwards.
    template <class Number> Vec<3, Number> toScreen(const Vec<3, Number>& p) const {
        const float x = width * 0.5f, y = height * 0.5f;
        return {x + x * p[0], y + -y * p[1], minZ + (maxZ - minZ) * p[2]};
    }
    template <class Number> Vec<3, Number> fromScreen(const Vec<3, Number>& p) const {
        return {2 * p[0] / width - 1, 1 + -2 * p[1] / height, (p[2] - minZ) / (maxZ - minZ)};
    }
};

Strided<const float> points(const float* src, int32_t stride) { return {src, stride, 0, sizeof *src}; }
Strided<float> points(float* dst, int32_t stride) { return {dst, stride, 0, sizeof *dst}; }

vmkmStatusCode project(Camera camera, From<Vec<3>> src, Viewport viewport, To<Vec<3>> dst) {
    const auto inWorld = product<Point, 4>(Vec<3>(src), Matrix4(camera.world));
    const auto inView = product<Homogeneous, 4>(inWorld, Matrix4(camera.view));
    const Four seen = Homogeneous::sum(inView, Matrix4(camera.projection));
    dst = viewport.toScreen(firstOf<3>(seen / seen[3]));
    return vmkmOk;
}
vmkmStatusCode projectArray(Camera camera, const float* src, int32_t srcStride, Viewport viewport, float* dst, int32_t dstStride,
                            int32_t count) {
    const Matrix4 all = Matrix4(camera.world) * (Matrix4(camera.view) * Matrix4(camera.projection));
    eachVector<3>(points(src, srcStride), points(dst, dstStride), count, all,
                  [&](const auto& p, const auto& m) { return viewport.toScreen(pointProduct(p, m)); });
    return vmkmOk;
}

// The inverse of the whole way from the world to the screen, through 64f; false if there is none.
bool invert(Camera camera, Matrix4& inverse) {
    const Matrix4 all = Matrix4(camera.world) * Matrix4(camera.view) * Matrix4(camera.projection);
    double wide[16];
    for (int e = 0; e < 16; ++e) wide[e] = all[e / 4][e % 4];
    if (!invert4x4(wide, wide)) return false;
    for (int e = 0; e < 16; ++e) inverse.row[e / 4][e % 4] = static_cast<float>(wide[e]);
    return true;
}

vmkmStatusCode unproject(Camera camera, From<Vec<3>> src, Viewport viewport, To<Vec<3>> dst) {
    const Vec<3> seen = viewport.fromScreen(Vec<3>(src));
    Matrix4 inverse;
    const bool regular = invert(camera, inverse);
    dst = regular ? pointProduct(seen, inverse) : seen;
    return regular ? vmkmOk : vmkmErrSingularMatrix;
}
vmkmStatusCode unprojectArray(Camera camera, const float* src, int32_t srcStride, Viewport viewport, float* dst, int32_t dstStride,
                              int32_t count) {
    Matrix4 inverse;
    if (!invert(camera, inverse)) return vmkmErrSingularMatrix;
    eachVector<3>(points(src, srcStride), points(dst, dstStride), count, inverse,
                  [&](const auto& p, const auto& m) { return pointProduct(viewport.fromScreen(p), m); });
    return vmkmOk;
}

}  // namespace

VMKM_EXPORT(vmkmProject_m4v3_32f, project)
VMKM_EXPORT(vmkmProject_m4v3a_32f, projectArray)
VMKM_EXPORT(vmkmUnproject_m4v3_32f, unproject)
VMKM_EXPORT(vmkmUnproject_m4v3a_32f, unprojectArray)

}  // namespace vmkm
