#include "arithmetic/inverse4.h"
#include "fixed3d/points.h"

// Points of a world as a screen shows them, and the way back.
namespace vmkm {
namespace {

struct Camera {
    From<Matrix4> projection, view, world;  // the world comes first: point * world * view * projection
};

struct Viewport {
    float width, height, minZ, maxZ;

    // From -1..1 in x and y, which grows upwards, and 0..1 in z to places on the screen, where y grows downwards.
    template <class Number> Vec<3, Number> toScreen(const Vec<3, Number>& p) const {
        const float x = width * 0.5f, y = height * 0.5f;
        return {x + x * p[0], y + -y * p[1], minZ + (maxZ - minZ) * p[2]};
    }
    Vec<3> fromScreen(const Vec<3>& p) const { return {2 * p[0] / width - 1, 1 + -2 * p[1] / height, (p[2] - minZ) / (maxZ - minZ)}; }
};

vmkmStatusCode project(Camera camera, From<Vec<3>> src, Viewport viewport, To<Vec<3>> dst) {
    const auto inWorld = multiplied<PointSumInPairs, 4>(Vec<3>(src), Matrix4(camera.world));
    const auto inView = multiplied<PointSum, 4>(inWorld, Matrix4(camera.view));
    const Four seen = PointSum::sum(inView, Matrix4(camera.projection));
    dst = viewport.toScreen(firstOf<3>(seen / seen[3]));
    return vmkmOk;
}
// With the product of the matrices, and so with other last bits: see vmkm.h.
vmkmStatusCode projectArray(Camera camera, Vectors<const float> src, Viewport viewport, Vectors<float> dst, int32_t count) {
    const Matrix4 all = Matrix4(camera.world) * (Matrix4(camera.view) * Matrix4(camera.projection));
    eachVector<3>(src, dst, count, [&](const auto& p) { return viewport.toScreen(pointProduct(p, all)); });
    return vmkmOk;
}

// The way back, in double precision: far from the origin, the matrices of a scene cancel most of their digits.
class WayBack {
    using Two = Lanes<double, 2>;
    Two back[4][2];  // rows from the screen, by halves; a multiple, which the division of a point takes away
    bool exists;

    static RowPairs product(const RowPairs& a, const Matrix4& b) {
        const auto columns = [&](const Two(&rows)[4], Two(&result)[4]) {
            for (int j = 0; j < 4; ++j)
                result[j] = rows[0] * double{b[0][j]} + rows[1] * double{b[1][j]} + rows[2] * double{b[2][j]} + rows[3] * double{b[3][j]};
        };
        RowPairs all;
        columns(a.even, all.even);
        columns(a.odd, all.odd);
        return all;
    }

    // Whether the product of the matrices has an inverse, given its determinant. Of a NaN it has one, with NaNs.
    static bool isRegular(const Determinant4& determinant, const Camera& camera) {
        const double size = std::abs(determinant.value);
        if (size < 0x1p-1014) return false;  // its terms may have left the range of numbers
        // The product is rounded, which can give a singular one a determinant that is not 0. Only the matrices themselves tell, and to ask
        // them takes a third more time. A larger determinant can't come from rounding, unless the product lost 30 of its 53 bits.
        constexpr double mostByRounding = 0x1p-20;
        if (size < determinant.magnitude * mostByRounding)
            for (const Matrix4& m : {Matrix4(camera.world), Matrix4(camera.view), Matrix4(camera.projection)})
                if (Determinant4(inPairs(m.row)).isRoundingError()) return false;
        return true;
    }

public:
    WayBack(const Camera& camera, const Viewport& viewport) {
        const Matrix4 world(camera.world);
        const Determinant4 determinant(product(product(inPairs(world.row), Matrix4(camera.view)), Matrix4(camera.projection)));
        const RowPairs cofactors = determinant.cofactors();
        exists = isRegular(determinant, camera);
        const double x = 2.0 / viewport.width, y = -2.0 / viewport.height, z = 1 / (double{viewport.maxZ} - viewport.minZ);
        for (int h = 0; h < 2; ++h) {
            const auto inverse = [&](int i) { return Two{cofactors.even[i][h], cofactors.odd[i][h]}; };
            back[0][h] = x * inverse(0);
            back[1][h] = y * inverse(1);
            back[2][h] = z * inverse(2);
            back[3][h] = inverse(3) - inverse(0) + inverse(1) - double{viewport.minZ} * back[2][h];
        }
    }
    explicit operator bool() const { return exists; }

    // `Number` is a double, or those of two points.
    template <class Number> Vec<3, Number> operator()(const Vec<3, Number>& p) const {
        const auto sum = [&](int j) {
            const auto element = [&](int i) { return back[i][j / 2][j % 2]; };
            return (element(3) + p[2] * element(2)) + (p[0] * element(0) + p[1] * element(1));
        };
        return Vec<3, Number>{sum(0), sum(1), sum(2)} * (1 / sum(3));
    }
    Vec<3> operator()(const Vec<3>& p) const {
        const auto found = (*this)(Vec<3, double>{p[0], p[1], p[2]});
        return Vec<3>::each([&](int j) { return static_cast<float>(found[j]); });
    }
    Vec<3, Four> operator()(const Vec<3, Four>& p) const {
        const auto first = (*this)(Vec<3, Two>::each([&](int j) { return _mm_cvtps_pd(p[j]); }));
        const auto last = (*this)(Vec<3, Two>::each([&](int j) { return _mm_cvtps_pd(_mm_movehl_ps(p[j], p[j])); }));
        return Vec<3, Four>::each([&](int j) { return _mm_movelh_ps(_mm_cvtpd_ps(first[j]), _mm_cvtpd_ps(last[j])); });
    }
};

vmkmStatusCode unproject(Camera camera, From<Vec<3>> src, Viewport viewport, To<Vec<3>> dst) {
    const Vec<3> seen(src);
    const WayBack wayBack(camera, viewport);
    dst = wayBack ? wayBack(seen) : viewport.fromScreen(seen);  // as vmkm.h promises; an array is left as it is
    return wayBack ? vmkmOk : vmkmErrSingularMatrix;
}
vmkmStatusCode unprojectArray(Camera camera, Vectors<const float> src, Viewport viewport, Vectors<float> dst, int32_t count) {
    const WayBack wayBack(camera, viewport);
    if (!wayBack) return vmkmErrSingularMatrix;
    eachVector<3>(src, dst, count, wayBack);
    return vmkmOk;
}

}  // namespace

VMKM_EXPORT(vmkmProject_m4v3_32f, project)
VMKM_EXPORT(vmkmProject_m4v3a_32f, projectArray)
VMKM_EXPORT(vmkmUnproject_m4v3_32f, unproject)
VMKM_EXPORT(vmkmUnproject_m4v3a_32f, unprojectArray)

}  // namespace vmkm
