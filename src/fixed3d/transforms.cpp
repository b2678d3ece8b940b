#include <cfloat>

#include "fixed3d/points.h"
#include "frame/slices.h"

namespace vmkm {
namespace {

constexpr auto full = [](const auto& vector, const auto& m) { return multiplied<PointSum, 4>(vector, m); };
constexpr auto coord = [](const auto& point, const auto& m) { return pointProduct(point, m); };
constexpr auto normal = []<int n, class Number>(const Vec<n, Number>& direction, const auto& m) {
    return multiplied<DirectionSum, n>(direction, m);
};

template <auto by, int n> auto transform(Matrix4 m, Vec<n> vector) { return by(vector, m); }
template <auto by, int n> vmkmStatusCode transformArray(From<Matrix4> m, Vectors<const float> src, Vectors<float> dst, int32_t count) {
    if (count <= 0) return vmkmOk;  // an empty array may have no matrix
    const Matrix4 matrix(m);
    eachVector<n>(src, dst, count, [&](const auto& vector) { return by(vector, matrix); });
    return vmkmOk;
}

// Divides by the last element. Where that is nearly zero, all elements become FLT_MAX, and `failed` is set.
struct Divide {
    bool& failed;

    template <class Number> Vec<3, Number> operator()(const Vec<4, Number>& h) const {
        const auto divisible = magnitude(h[3]) > FLT_MIN;
        failed |= any(!divisible);
        const Number reciprocal = 1 / choose(divisible, h[3], forAll<Number>(1));  // a program may stop at divisions by zero
        return Vec<3, Number>::each([&](int j) { return choose(divisible, h[j] * reciprocal, forAll<Number>(FLT_MAX)); });
    }
};

constexpr int32_t limit = 130;  // points

// Here points are columns, in the standard description, and the matrix transforms them from the left.
template <class Sum, Elements elements>
vmkmStatusCode transformSlice(Matrix4 m, StandardView<const float> src, StandardView<float> dst, int32_t count) {
    bool failed = false;
    eachVector<3, elements>(src, dst, count, [&](const auto& p) { return Divide{failed}(multiplied<Sum, 4>(p, m)); });
    return failed ? vmkmErrZeroDivisor : vmkmOk;
}

vmkmStatusCode transformColumns(Standard::SingleMatrix<const float> src1, Standard::VectorArray<const float> src2,
                                Standard::VectorArray<float> dst, Count count) {
    using enum Check;
    if (const auto failure = Checks<nulls, counts, strides>::failure({true, count.members}, src1, src2, dst)) return failure;

    Matrix4 columns;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) columns.row[j][i] = load(src1.view({4, 4}).member(0).at(i, j));
    const bool adjacentPoints = src2.elemStride == sizeof(float) && dst.elemStride == sizeof(float);
    // Which additions a call has depends on its strides, too: a promise.
    auto kernel = &transformSlice<PointSum, Elements::strided>;
    if (adjacentPoints) kernel = &transformSlice<PointSum, Elements::adjacent>;
    if (adjacentPoints && src1.elemStride == sizeof(float)) kernel = &transformSlice<PointSumInPairs, Elements::adjacent>;
    const auto run = [&](int32_t points, Scratch, const auto& from, const auto& to) { return kernel(columns, from, to, points); };
    const Work work{.amount = count.members, .limit = {limit}, .nanoseconds = count.members};
    return inSlices(count, work, adjacentPoints, noScratch, run, src2.view({3, 1}), dst.view({3, 1}));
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
VMKM_EXPORT(vmkmAffineTransform3DH_mva_32f, transformColumns)

}  // namespace vmkm
