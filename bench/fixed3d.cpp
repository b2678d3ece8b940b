// Vectors and 4x4 matrices of three-dimensional graphics: arrays of vectors, and calls for one object each, which cost about 2 ns
// themselves while the peer is compiled into the loop.
#include "pair.h"

using namespace bench;

namespace {

using Matrix4 = Object<float, 4, 4>;

// dst[k] from vectors[k], all by the same matrix.
template <int n, int results> struct Vectors {
    Matrix4 m = random<float, 4, 4>(1)[0];
    Array<float, n> vectors;
    Array<float, results> dst;
    explicit Vectors(int count) : vectors(random<float, n>(count)), dst(count) { m.col(3) << 0.1f, 0.1f, 0.1f, 2; }

    template <class Function> vmkmStatusCode run(Function* function) {
        return function(m.data(), vectors[0].data(), n * sizeof(float), dst[0].data(), results * sizeof(float), dst.size());
    }
    template <class Result> void each(const Result& result) {
        const Eigen::Matrix4f columns = m.transpose();
        for (size_t k = 0; k < dst.size(); ++k) dst[k] = result(columns, vectors[k]);
    }
};
struct Transform : Vectors<3, 4> {
    using Vectors::Vectors;
    vmkmStatusCode ours() { return run(vmkmAffineTransform_m4v3a_32f); }
    void peer() {
        each([](const auto& m, const auto& v) -> Eigen::Vector4f { return m * v.homogeneous(); });
    }
};
struct Transform4 : Vectors<4, 4> {
    using Vectors::Vectors;
    vmkmStatusCode ours() { return run(vmkmAffineTransform_m4v4a_32f); }
    void peer() {
        each([](const auto& m, const auto& v) -> Eigen::Vector4f { return m * v; });
    }
};
struct TransformCoord : Vectors<3, 3> {
    using Vectors::Vectors;
    vmkmStatusCode ours() { return run(vmkmAffineTransformCoord_m4v3a_32f); }
    void peer() {
        each([](const auto& m, const auto& v) -> Eigen::Vector3f { return (m * v.homogeneous()).hnormalized(); });
    }
};
struct TransformCoord2 : Vectors<2, 2> {
    using Vectors::Vectors;
    vmkmStatusCode ours() { return run(vmkmAffineTransformCoord_m4v2a_32f); }
    void peer() {
        each([](const auto& m, const auto& v) -> Eigen::Vector2f {
            const Eigen::Vector4f sum = m.col(3) + m.col(0) * v[0] + m.col(1) * v[1];
            return sum.head<2>() / sum[3];
        });
    }
};
struct TransformNormal : Vectors<3, 3> {
    using Vectors::Vectors;
    vmkmStatusCode ours() { return run(vmkmAffineTransformNormal_m4v3a_32f); }
    void peer() {
        each([](const auto& m, const auto& v) -> Eigen::Vector3f { return m.template topLeftCorner<3, 3>() * v; });
    }
};
struct Project : Vectors<3, 3> {
    using Vectors::Vectors;
    Matrix4 one = Matrix4::Identity();
    vmkmStatusCode ours() {
        return vmkmProject_m4v3a_32f(m.data(), one.data(), one.data(), vectors[0].data(), 12, 640, 480, 0, 1, dst[0].data(), 12,
                                     dst.size());
    }
    void peer() {
        const Eigen::Array3f scale(320, -240, 1), shift(320, 240, 0);
        each([&](const auto& m, const auto& v) -> Eigen::Vector3f { return shift + scale * (m * v.homogeneous()).hnormalized().array(); });
    }
};
// A way back in double precision, as ours.
Eigen::Matrix4d inverseOf(const Matrix4& projection, const Matrix4& view, const Matrix4& world) {
    return (world.cast<double>() * view.cast<double>() * projection.cast<double>()).inverse().transpose();
}
Eigen::Vector3f unprojected(const Eigen::Matrix4d& back, const Eigen::Vector3f& v) {
    const Eigen::Array3d scale(2 / 640.0, -2 / 480.0, 1), shift(-1, 1, 0);
    return (back * (shift + scale * v.cast<double>().array()).matrix().homogeneous()).hnormalized().cast<float>();
}
struct Unproject : Vectors<3, 3> {
    using Vectors::Vectors;
    Matrix4 one = Matrix4::Identity();
    vmkmStatusCode ours() {
        return vmkmUnproject_m4v3a_32f(m.data(), one.data(), one.data(), vectors[0].data(), 12, 640, 480, 0, 1, dst[0].data(), 12,
                                       dst.size());
    }
    void peer() {
        const auto back = inverseOf(m, one, one);
        each([&](const auto&, const auto& v) { return unprojected(back, v); });
    }
};
struct Transform3DH : Vectors<3, 3> {
    using Vectors::Vectors;
    vmkmStatusCode ours() {
        const Matrix4 columns = m.transpose();
        return vmkmAffineTransform3DH_mva_32f(columns.data(), 16, 4, vectors[0].data(), 12, 4, dst[0].data(), 12, 4, dst.size());
    }
    void peer() {
        each([](const auto& m, const auto& v) -> Eigen::Vector3f { return (m * v.homogeneous()).hnormalized(); });
    }
};
struct Transform3DHByRows : Transform3DH {  // with the matrix of the other functions
    using Transform3DH::Transform3DH;
    vmkmStatusCode ours() {
        return vmkmAffineTransform3DH_mva_32f(m.data(), 4, 16, vectors[0].data(), 12, 4, dst[0].data(), 12, 4, dst.size());
    }
};

// One call for each object.
template <class Source, class Result> struct Calls {
    std::vector<Source> a, b;
    std::vector<Result> dst;
    explicit Calls(int count)
        : a(random<float, Source::RowsAtCompileTime, Source::ColsAtCompileTime>(count)), b(a.rbegin(), a.rend()), dst(count) {}

    template <class Call> vmkmStatusCode each(const Call& call) {
        for (size_t k = 0; k < dst.size(); ++k) call(k);
        return vmkmOk;
    }
};
using Vector3 = Object<float, 3, 1>;
struct Add : Calls<Vector3, Vector3> {
    using Calls::Calls;
    vmkmStatusCode ours() {
        return each([&](size_t k) { vmkmAdd_v3_32f(a[k].data(), b[k].data(), dst[k].data()); });
    }
    void peer() {
        each([&](size_t k) { dst[k] = a[k] + b[k]; });
    }
};
struct CrossProduct : Calls<Vector3, Vector3> {
    using Calls::Calls;
    vmkmStatusCode ours() {
        return each([&](size_t k) { vmkmCrossProduct_v3_32f(a[k].data(), b[k].data(), dst[k].data()); });
    }
    void peer() {
        each([&](size_t k) { dst[k] = a[k].cross(b[k]); });
    }
};
struct Normalize : Calls<Vector3, Vector3> {
    using Calls::Calls;
    vmkmStatusCode ours() {
        return each([&](size_t k) { vmkmNormalize_v3_32f(a[k].data(), dst[k].data()); });
    }
    void peer() {
        each([&](size_t k) { dst[k] = a[k].normalized(); });
    }
};
struct RotationAxis : Calls<Vector3, Matrix4> {
    using Calls::Calls;
    vmkmStatusCode ours() {
        return each([&](size_t k) { vmkmRotationAxis_v3m4_32f(a[k].data(), a[k][0], dst[k].data()); });
    }
    void peer() {
        each([&](size_t k) {
            const Eigen::Affine3f rotation(Eigen::AngleAxisf(a[k][0], a[k].normalized()));
            dst[k] = rotation.matrix().transpose();
        });
    }
};
struct Det : Calls<Matrix4, Object<float, 1, 1>> {
    using Calls::Calls;
    vmkmStatusCode ours() {
        return each([&](size_t k) { vmkmDet_m4_32f(a[k].data(), dst[k].data()); });
    }
    void peer() {
        each([&](size_t k) { dst[k][0] = a[k].determinant(); });
    }
};
// In double precision: the peer's inverse in single precision is wrong where a matrix is nearly singular.
struct Invert : Calls<Matrix4, Matrix4> {
    using Calls::Calls;
    vmkmStatusCode ours() {
        return each([&](size_t k) { vmkmInvert_m4_32f(a[k].data(), nullptr, dst[k].data()); });
    }
    void peer() {
        each([&](size_t k) { dst[k] = a[k].cast<double>().inverse().cast<float>(); });
    }
};
struct InvertOfAnyOrder : Invert {
    using Invert::Invert;
    float scratch[20];
    vmkmStatusCode ours() {
        return each([&](size_t k) { vmkmInvert_m_32f(a[k].data(), 16, 4, scratch, dst[k].data(), 16, 4, 4); });
    }
};
struct UnprojectOne : Calls<Vector3, Vector3> {
    using Calls::Calls;
    Matrix4 m = random<float, 4, 4>(1)[0], one = Matrix4::Identity();
    vmkmStatusCode ours() {
        return each(
            [&](size_t k) { vmkmUnproject_m4v3_32f(m.data(), one.data(), one.data(), a[k].data(), 640, 480, 0, 1, dst[k].data()); });
    }
    void peer() {
        each([&](size_t k) { dst[k] = unprojected(inverseOf(m, one, one), a[k]); });
    }
};

const bool registered[] = {
    against<Transform>("Eigen", "AffineTransform_m4v3a_32f", 1000),
    against<Transform4>("Eigen", "AffineTransform_m4v4a_32f", 1000),
    against<TransformCoord>("Eigen", "AffineTransformCoord_m4v3a_32f", 1000),
    against<TransformCoord>("Eigen", "AffineTransformCoord_m4v3a_32f/few", 3),
    against<TransformCoord2>("Eigen", "AffineTransformCoord_m4v2a_32f", 1000),
    against<TransformNormal>("Eigen", "AffineTransformNormal_m4v3a_32f", 1000),
    against<Project>("Eigen", "Project_m4v3a_32f", 1000),
    against<Unproject>("Eigen, 64f", "Unproject_m4v3a_32f", 1000),
    against<UnprojectOne>("Eigen, 64f", "Unproject_m4v3_32f", 1000),
    against<Transform3DH>("Eigen", "AffineTransform3DH_mva_32f", 1000),
    against<Transform3DHByRows>("Eigen", "AffineTransform3DH_mva_32f/rows", 1000),
    againstOneThread<Transform3DH>("AffineTransform3DH_mva_32f"),
    against<Add>("Eigen", "Add_v3_32f", 1000),
    against<CrossProduct>("Eigen", "CrossProduct_v3_32f", 1000),
    against<Normalize>("Eigen", "Normalize_v3_32f", 1000),
    against<RotationAxis>("Eigen", "RotationAxis_v3m4_32f", 1000),
    against<Det>("Eigen", "Det_m4_32f", 1000),
    against<Invert>("Eigen, 64f", "Invert_m4_32f", 1000),
    against<InvertOfAnyOrder>("Eigen, 64f", "Invert_m_32f/4", 1000),
};

}  // namespace
