// Vectors and 4x4 matrices of three-dimensional graphics: arrays of vectors, and calls for one object each, which cost about 2 ns
// themselves while the peer is compiled into the loop.
#include "pair.h"

using namespace bench;

namespace {

using Matrix4 = Object<float, 4, 4>;
// Sets single-precision transformations against Eigen formulas. Vectors holds a matrix, the
// sources and the results: run() passes them to a function for arrays, each() applies a formula to
// one vector after another, and the structs derived from it supply the two sides. Calls does the
// same for functions that take one object per call. The library multiplies row vectors by the
// matrix, with the translation in its last row, whereas the Eigen formulas act on column vectors
// and therefore get the transpose.
const Matrix4 identity = Matrix4::Identity();

// dst[k] from vectors[k], all by the same matrix.
template <int n, int results> struct Vectors {
    Matrix4 m = random<float, 4, 4>(1)[0];
    Array<float, n> vectors;
    Array<float, results> dst;
    // The last column yields w, by which projected vectors are divided. With elements between -1
    // and 1, w = 0.1x + 0.1y + 0.1z + 2 stays between 1.7 and 2.3, far from zero.
    explicit Vectors(int count) : vectors(random<float, n>(count)), dst(count) { m.col(3) << 0.1f, 0.1f, 0.1f, 2; }

    template <class Function> vmkmStatusCode run(Function* function) {
        // Strides are in bytes: 12 for three floats, 16 for four. Taking the address of element 0
        // requires at least one vector.
        return function(m.data(), vectors[0].data(), n * sizeof(float), dst[0].data(), results * sizeof(float), dst.size());
    }
    // Inlined, as in a program: else the peer takes a third longer for few vectors.
    template <class Result> [[gnu::always_inline]] void each(const Result& result) {
        // Transposed once, ahead of the loop. Since m is stored by rows and this copy by columns,
        // both hold the same sixteen numbers in the same order.
        const Eigen::Matrix4f columns = m.transpose();
        for (size_t k = 0; k < dst.size(); ++k) dst[k] = result(columns, vectors[k]);
    }
};
// One function for arrays against a formula of the matrix that acts on columns and of a vector.
template <int n, int results, class Function, class Formula> struct Transform : Vectors<n, results> {
    Function* function;
    Formula formula;
    Transform(int count, Function* function, const Formula& formula) : Vectors<n, results>(count), function(function), formula(formula) {}
    vmkmStatusCode ours() { return this->run(function); }
    void peer() { this->each(formula); }
};
template <int n, int results, class Function, class Formula>
bool transform(const std::string& name, Function* function, const Formula& formula, int count = 1000) {
    // The factory captures function and formula by value, so it does not depend on the parameters
    // of transform() after the return.
    return against("Eigen", name, count, [=](int count) { return Transform<n, results, Function, Formula>(count, function, formula); });
}
// The declared return type forces evaluation inside the lambda; a returned expression would refer
// to temporaries that are gone by then. hnormalized() divides by the fourth component: (2, 4, 6,
// 2) becomes (1, 2, 3).
const auto coord = [](const auto& m, const auto& v) -> Eigen::Vector3f { return (m * v.homogeneous()).hnormalized(); };
const auto coordOfTwo = [](const auto& m, const auto& v) -> Eigen::Vector2f {
    // The missing z counts as 0 and w as 1, so column 2 drops out and column 3 is added whole.
    const Eigen::Vector4f sum = m.col(3) + m.col(0) * v[0] + m.col(1) * v[1];
    return sum.head<2>() / sum[3];
};

struct Project : Vectors<3, 3> {
    using Vectors::Vectors;
    vmkmStatusCode ours() {
        return vmkmProject_m4v3a_32f(m.data(), identity.data(), identity.data(), vectors[0].data(), 12, 640, 480, 0, 1, dst[0].data(), 12,
                                     dst.size());
    }
    void peer() {
        // Maps x from -1..1 to 0..640 and y, upside down, to 480..0; z stays as it is. For
        // example, x = 0.5 gives 320 + 160 = 480, and y = 1 gives 240 - 240 = 0.
        const Eigen::Array3f scale(320, -240, 1), shift(320, 240, 0);
        each([&](const auto& m, const auto& v) -> Eigen::Vector3f { return shift + scale * (m * v.homogeneous()).hnormalized().array(); });
    }
};
// A way back in double precision, as ours.
Eigen::Matrix4d inverseOf(const Matrix4& projection, const Matrix4& view, const Matrix4& world) {
    // Row vectors meet world first, then view, then projection, which fixes the order of the
    // product. The final transpose makes the inverse fit Eigen's column vectors.
    return (world.cast<double>() * view.cast<double>() * projection.cast<double>()).inverse().transpose();
}
Eigen::Vector3f unprojected(const Eigen::Matrix4d& back, const Eigen::Vector3f& v) {
    // Undoes the mapping in Project: x = 480 gives 480 / 320 - 1 = 0.5, and y = 0 gives 1. The
    // decimal point matters, as 2 / 640 in integers is 0.
    const Eigen::Array3d scale(2 / 640.0, -2 / 480.0, 1), shift(-1, 1, 0);
    return (back * (shift + scale * v.cast<double>().array()).matrix().homogeneous()).hnormalized().cast<float>();
}
struct Unproject : Vectors<3, 3> {
    using Vectors::Vectors;
    vmkmStatusCode ours() {
        return vmkmUnproject_m4v3a_32f(m.data(), identity.data(), identity.data(), vectors[0].data(), 12, 640, 480, 0, 1, dst[0].data(), 12,
                                       dst.size());
    }
    void peer() {
        // Inverted once for all vectors, outside the loop; the matrix that each() offers to the
        // formula is ignored.
        const auto back = inverseOf(m, identity, identity);
        each([&](const auto&, const auto& v) { return unprojected(back, v); });
    }
};
struct Transform3DH : Vectors<3, 3> {
    using Vectors::Vectors;
    vmkmStatusCode ours() {
        // This function gets the matrix for column vectors, so the transpose is stored by rows and
        // passed with strides of 16 bytes per row and 4 per element.
        const Matrix4 columns = m.transpose();
        return vmkmAffineTransform3DH_mva_32f(columns.data(), 16, 4, vectors[0].data(), 12, 4, dst[0].data(), 12, 4, dst.size());
    }
    void peer() { each(coord); }
};
struct Transform3DHByRows : Transform3DH {  // with the matrix of the other functions
    using Transform3DH::Transform3DH;
    vmkmStatusCode ours() {
        // Swapping the strides transposes without a copy: row 1, column 3 is read at 1 * 4 + 3 *
        // 16 = 52 bytes, which is m(3, 1).
        return vmkmAffineTransform3DH_mva_32f(m.data(), 4, 16, vectors[0].data(), 12, 4, dst[0].data(), 12, 4, dst.size());
    }
};

// One call for each object: ours(a, b, dst) against dst = formula(a, b).
template <class Source, class Result, class Ours, class Formula> struct Calls {
    // a must stay declared before b, which is initialised from it in reverse: with 1000 objects,
    // b[0] is a[999]. A second call of random() would start from the same seed and make b equal to
    // a, and every cross product zero.
    std::vector<Source> a, b;
    std::vector<Result> dst;
    Ours callOurs;
    Formula formula;
    Calls(int count, const Ours& ours, const Formula& formula)
        : a(random<float, Source::RowsAtCompileTime, Source::ColsAtCompileTime>(count)),
          b(a.rbegin(), a.rend()),
          dst(count),
          callOurs(ours),
          formula(formula) {}

    vmkmStatusCode ours() {
        for (size_t k = 0; k < dst.size(); ++k) callOurs(a[k].data(), b[k].data(), dst[k].data());
        return vmkmOk;
    }
    void peer() {
        for (size_t k = 0; k < dst.size(); ++k) dst[k] = formula(a[k], b[k]);
    }
};
template <class Source, class Result, class Ours, class Formula>
bool calls(const std::string& name, Ours ours, Formula formula, const std::string& peer = "Eigen") {
    return against(peer, name, 1000, [=](int count) { return Calls<Source, Result, Ours, Formula>(count, ours, formula); });
}
using Vector3 = Object<float, 3, 1>;
using Number = Object<float, 1, 1>;

const auto rotation = [](const Vector3& axis, const auto&) -> Matrix4 {
    // The first component serves as the angle too, as in the library's call in the table.
    // AngleAxis needs a unit axis, and the transpose turns Eigen's matrix into one for row
    // vectors.
    return Eigen::Affine3f(Eigen::AngleAxisf(axis[0], axis.normalized())).matrix().transpose();
};
// In double precision: the peer's inverse in single precision is wrong where a matrix is nearly singular.
const auto inverse = [](const Matrix4& m, const auto&) { return m.cast<double>().inverse().cast<float>(); };

const auto invertOfAnyOrder = [](const float* m, const float*, float* dst) {
    // The function for any order works in memory from its caller; here it is a local array, new
    // for each call.
    float scratch[20];
    vmkmInvert_m_32f(m, 16, 4, scratch, dst, 16, 4, 4);
};

// Defined ahead of `registered`, because objects of one file are initialised in the order of their
// definitions.
const Matrix4 projection = random<float, 4, 4>(1)[0];
const auto unproject = [](const float* seen, const float*, float* dst) {
    vmkmUnproject_m4v3_32f(projection.data(), identity.data(), identity.data(), seen, 640, 480, 0, 1, dst);
};

// Formulas such as a + b may return unevaluated expressions: their parameters are references to
// elements of Calls, which still exist when the result is assigned. The determinant is wrapped in
// a 1x1 Number so that its destination has data() like the others.
const bool registered[] = {
    transform<3, 4>("AffineTransform_m4v3a_32f", vmkmAffineTransform_m4v3a_32f,
                    [](const auto& m, const auto& v) -> Eigen::Vector4f { return m * v.homogeneous(); }),
    transform<4, 4>("AffineTransform_m4v4a_32f", vmkmAffineTransform_m4v4a_32f,
                    [](const auto& m, const auto& v) -> Eigen::Vector4f { return m * v; }),
    transform<3, 3>("AffineTransformCoord_m4v3a_32f", vmkmAffineTransformCoord_m4v3a_32f, coord),
    transform<3, 3>("AffineTransformCoord_m4v3a_32f/few", vmkmAffineTransformCoord_m4v3a_32f, coord, 3),
    transform<2, 2>("AffineTransformCoord_m4v2a_32f", vmkmAffineTransformCoord_m4v2a_32f, coordOfTwo),
    transform<3, 3>("AffineTransformNormal_m4v3a_32f", vmkmAffineTransformNormal_m4v3a_32f,
                    [](const auto& m, const auto& v) -> Eigen::Vector3f { return m.template topLeftCorner<3, 3>() * v; }),
    against<Project>("Eigen", "Project_m4v3a_32f", 1000),
    against<Unproject>("Eigen, 64f", "Unproject_m4v3a_32f", 1000),
    calls<Vector3, Vector3>(
        "Unproject_m4v3_32f", unproject, [](auto& a, auto&) { return unprojected(inverseOf(projection, identity, identity), a); },
        "Eigen, 64f"),
    against<Transform3DH>("Eigen", "AffineTransform3DH_mva_32f", 1000),
    against<Transform3DHByRows>("Eigen", "AffineTransform3DH_mva_32f/rows", 1000),
    againstOneThread<Transform3DH>("AffineTransform3DH_mva_32f"),

    calls<Vector3, Vector3>("Add_v3_32f", vmkmAdd_v3_32f, [](auto& a, auto& b) { return a + b; }),
    calls<Vector3, Vector3>("CrossProduct_v3_32f", vmkmCrossProduct_v3_32f, [](auto& a, auto& b) { return a.cross(b); }),
    calls<Vector3, Vector3>(
        "Normalize_v3_32f", [](auto* a, auto*, auto* dst) { vmkmNormalize_v3_32f(a, dst); }, [](auto& a, auto&) { return a.normalized(); }),
    calls<Vector3, Matrix4>(
        "RotationAxis_v3m4_32f", [](auto* a, auto*, auto* dst) { vmkmRotationAxis_v3m4_32f(a, a[0], dst); }, rotation),
    calls<Matrix4, Number>(
        "Det_m4_32f", [](auto* m, auto*, auto* dst) { vmkmDet_m4_32f(m, dst); }, [](auto& m, auto&) { return Number(m.determinant()); }),
    calls<Matrix4, Matrix4>(
        "Invert_m4_32f", [](auto* m, auto*, auto* dst) { vmkmInvert_m4_32f(m, nullptr, dst); }, inverse, "Eigen, 64f"),
    calls<Matrix4, Matrix4>("Invert_m_32f/4", invertOfAnyOrder, inverse, "Eigen, 64f"),
};

}  // namespace
