// Vectors and 4x4 matrices of three-dimensional graphics.
#include <array>
#include <cfenv>
#include <cfloat>
#include <cmath>
#include <limits>
#include <utility>

#include "faults.h"
#include "objects.h"

namespace {

template <size_t n> using Vec = std::array<float, n>;
using Matrix = Vec<16>;
constexpr float infinity = std::numeric_limits<float>::infinity(), notANumber = std::numeric_limits<float>::quiet_NaN();
constexpr Matrix identity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// The n numbers that a function writes behind its sources, or a matrix made of numbers.
template <size_t n> const float* flat(const Vec<n>& source) { return source.data(); }
// Lets numbers stand among the vectors in a list of sources; they are passed on as they are.
float flat(float number) { return number; }
// For functions whose destination is the last parameter. n is the number of elements written;
// sources may be longer than what the function reads, as when a `Vec<4>` is given to a function
// for 3.
template <size_t n, class Function, class... Sources> Vec<n> result(Function* function, const Sources&... sources) {
    Vec<n> dst{};
    EXPECT_EQ(function(flat(sources)..., dst.data()), vmkmOk);
    return dst;
}
// For functions whose destination is the first parameter. The numbers may be of any arithmetic
// type.
template <class Function, class... Numbers> Matrix matrix(Function* function, Numbers... numbers) {
    Matrix dst;
    // NaN is equal to nothing, so an element that the function leaves out fails any later
    // comparison.
    dst.fill(notANumber);
    EXPECT_EQ(function(dst.data(), static_cast<float>(numbers)...), vmkmOk);
    return dst;
}

template <size_t n> void expectNear(const Vec<n>& a, const Vec<n>& b, float tolerance = 2e-6f) {
    for (size_t i = 0; i < n; ++i) EXPECT_NEAR(a[i], b[i], tolerance) << "element " << i;
}

// ---- Vectors

constexpr Vec<4> a = {1.1f, -2.3f, 0.7f, 5}, b = {0.3f, 4.1f, -1.9f, -5}, c = {-3.7f, 0.2f, 2.9f, 0.1f}, d = {2.2f, 1.3f, -0.6f, 8};

float element(const Vec<4>& source, int i) { return source[i]; }
// A number is the same for each element, so that `expectFormula` can expand vectors and numbers
// alike.
float element(float number, int) { return number; }

// That the functions for 2, 3 and 4 elements give `formula` for each, also if a source is `dst`, and write no more.
template <class Function, class Formula, class... Sources>
void expectFormula(std::array<Function*, 3> functions, float tolerance, const Formula& formula, const Sources&... sources) {
    for (int n = 2; n <= 4; ++n) {
        // `before` is what the destination held: the elements behind the n results must still be
        // the same.
        const auto expect = [&](const Vec<4>& dst, const Vec<4>& before) {
            for (int i = 0; i < n; ++i) EXPECT_NEAR(dst[i], formula(element(sources, i)...), tolerance) << "element " << i << " of " << n;
            for (int i = n; i < 4; ++i) EXPECT_EQ(dst[i], before[i]);
        };
        Vec<4> apart = {9, 9, 9, 9};
        EXPECT_EQ(functions[n - 2](flat(sources)..., apart.data()), vmkmOk);
        expect(apart, {9, 9, 9, 9});
        // Repeats the call with the destination in place of one source; numbers are passed over.
        // The expected values come from the original sources, as the function overwrites a copy.
        const auto inPlace = [&](const auto& source) {
            if constexpr (std::is_same_v<decltype(source), const Vec<4>&>) {
                Vec<4> dst = source;
                // Recognises the source by its address and not by its contents, and passes the
                // copy for it, which is also the destination.
                const auto replaced = [&](const auto& other) {
                    if constexpr (std::is_same_v<decltype(other), const Vec<4>&>) return &other == &source ? dst.data() : other.data();
                    else return other;
                };
                functions[n - 2](replaced(sources)..., dst.data());
                expect(dst, source);
            }
        };
        (inPlace(sources), ...);
    }
}
// From 2 to 4 elements, since `expectFormula` takes the function for n from place n - 2.
#define SIZES(name) \
    std::array { name##_v2_32f, name##_v3_32f, name##_v4_32f }

TEST(FixedVectors, GiveTheFormulaForEachElement) {
    const auto sum = [](float x, float y) { return x + y; };
    const auto difference = [](float x, float y) { return x - y; };
    const auto product = [](float x, float s) { return x * s; };
    const auto smaller = [](float x, float y) { return std::fmin(x, y); };
    const auto larger = [](float x, float y) { return std::fmax(x, y); };
    const auto between = [](float x, float y, float s) { return x + (y - x) * s; };
    // The order of the additions counts, as this is compared with a tolerance of 0. The parameters
    // follow those of the function: two points, the first weight, the third point, the second
    // weight.
    const auto inTriangle = [](float x, float y, float s, float z, float t) { return ((y - x) * s + x) + (z - x) * t; };
    expectFormula(SIZES(vmkmAdd), 0, sum, a, b);
    expectFormula(SIZES(vmkmSub), 0, difference, a, b);
    expectFormula(SIZES(vmkmMulC), 0, product, a, 0.3f);
    expectFormula(SIZES(vmkmMin), 0, smaller, a, b);
    expectFormula(SIZES(vmkmMax), 0, larger, a, b);
    expectFormula(SIZES(vmkmInterpolationLinear), 0, between, a, b, 0.3f);
    expectFormula(SIZES(vmkmBaryCentric), 0, inTriangle, a, b, 0.3f, c, 1.7f);

    // The cubic in double, which rounds otherwise than the functions, hence the tolerance of 1e-5.
    const auto cubic = [](double first, double tangent, double last, double lastTangent, double s) {
        return (2 * s * s * s - 3 * s * s + 1) * first + (s * s * s - 2 * s * s + s) * tangent + (3 * s * s - 2 * s * s * s) * last +
               (s * s * s - s * s) * lastTangent;
    };
    // The curve runs from x to y. Its tangent at each end is half the difference of the two
    // neighbours, so it is a Hermite curve with (y - w) / 2 and (z - x) / 2.
    const auto through = [&](double w, double x, double y, double z, double s) { return cubic(x, (y - w) / 2, y, (z - x) / 2, s); };
    // Both ends, a point between them and one beyond the last.
    for (float s : {0.f, 0.3f, 1.f, 1.4f}) {
        expectFormula(SIZES(vmkmHermite), 1e-5f, cubic, a, b, c, d, s);
        expectFormula(SIZES(vmkmInterpolationCatmullRom), 1e-5f, through, a, b, c, d, s);
    }
}

// In single precision, each of these weights would be a bit off.
TEST(FixedVectors, HermiteWeightsAreRoundedOnce) {
    // With a 1 in one source and zeros in the others, the result is the weight of that source. For
    // s = 0.3, the first is 2 * 0.027 - 3 * 0.09 + 1 = 0.784.
    const Vec<2> one = {1}, none = {};
    EXPECT_EQ(result<2>(vmkmHermite_v2_32f, one, none, none, none, 0.3f)[0], 0.784f);
    EXPECT_EQ(result<2>(vmkmHermite_v2_32f, none, one, none, none, 0.1f)[0], 0.081f);
    EXPECT_EQ(result<2>(vmkmHermite_v2_32f, none, none, one, none, 0.3f)[0], 0.216f);
}

TEST(FixedVectors, MinAndMaxTakeTheSecondUnlessTheFirstIsBetter) {
    for (auto* function : {vmkmMin_v3_32f, vmkmMax_v3_32f}) {
        // Neither 0 nor -0 is less than the other, and comparisons with NaN are false, so in all
        // three places the second operand is taken, by the minimum and the maximum alike.
        const Vec<3> better = result<3>(function, Vec<3>{0.f, notANumber, 1}, Vec<3>{-0.f, 2, notANumber});
        EXPECT_TRUE(std::signbit(better[0]));
        EXPECT_EQ(better[1], 2);
        EXPECT_TRUE(std::isnan(better[2]));
    }
}

TEST(FixedVectors, ProductsAndLengths) {
    // The sums lose the 1 if it is added after 1e8, or before.
    const Vec<4> large = {1e8f, -1e8f, 1, 4}, ones = {1, 1, 1, 1};
    EXPECT_EQ(result<1>(vmkmDotProduct_v2_32f, a, b)[0], a[0] * b[0] + a[1] * b[1]);
    // Floats near 1e8 are 8 apart, so 1e8 + 1 is 1e8 again. The sum is 1 if the large numbers
    // cancel out first.
    EXPECT_EQ(result<1>(vmkmDotProduct_v3_32f, large, ones)[0], 1);
    EXPECT_EQ(result<1>(vmkmDotProduct_v4_32f, large, ones)[0], 5);

    // The vectors have whole lengths, such as 1 + 1 + 9 + 25 = 36 = 6 * 6, so squares and roots
    // are exact. The unit vector has to equal a division by the length; a product with its
    // reciprocal could differ in the last bit.
    const auto expectLength = [](float length, auto* squared, auto* root, auto* normalize, auto vector) {
        constexpr size_t n = std::tuple_size_v<decltype(vector)>;
        EXPECT_EQ(result<1>(squared, vector)[0], length * length);
        EXPECT_EQ(result<1>(root, vector)[0], length);
        const Vec<n> unit = result<n>(normalize, vector);
        for (size_t i = 0; i < n; ++i) EXPECT_EQ(unit[i], vector[i] / length) << "element " << i << " of " << n;
    };
    expectLength(5, vmkmLenSqr_v2_32f, vmkmLen_v2_32f, vmkmNormalize_v2_32f, Vec<2>{3, 4});
    expectLength(7, vmkmLenSqr_v3_32f, vmkmLen_v3_32f, vmkmNormalize_v3_32f, Vec<3>{2, 3, 6});
    expectLength(6, vmkmLenSqr_v4_32f, vmkmLen_v4_32f, vmkmNormalize_v4_32f, Vec<4>{1, 1, 3, 5});
    // The first of four squares is added last: 3 times 1 is not lost beside 2^24.
    EXPECT_EQ(result<4>(vmkmNormalize_v4_32f, Vec<4>{4096, 1, 1, 1})[0], 4096 / std::sqrt(4096 * 4096.f + 3));
    // The zero vector has length 0, and 0 / 0 is NaN; the function still reports success.
    EXPECT_TRUE(std::isnan(result<3>(vmkmNormalize_v3_32f, Vec<3>{})[1]));
}

TEST(FixedVectors, CrossProductsStandAtRightAngles) {
    // 2 * 7 - 3 * 5 = -1.
    EXPECT_EQ(result<1>(vmkmCrossProduct_v2_32f, Vec<2>{2, 3}, Vec<2>{5, 7})[0], -1);
    EXPECT_EQ(result<3>(vmkmCrossProduct_v3_32f, Vec<3>{1, 2, 3}, Vec<3>{5, 7, 11}), (Vec<3>{1, 4, -3}));

    // The product with any fourth vector is the determinant.
    const Vec<4> cross = result<4>(vmkmCrossProduct_v4_32f, a, b, c);
    // For a, b and c, the determinant has two equal rows and is 0: the product stands at right
    // angles to all three. With d, it shows the sign and the size as well.
    for (const Vec<4>& v : {a, b, c, d}) {
        Matrix rows;
        for (int i = 0; i < 4; ++i) rows[i] = v[i], rows[4 + i] = a[i], rows[8 + i] = b[i], rows[12 + i] = c[i];
        EXPECT_NEAR(result<1>(vmkmDotProduct_v4_32f, v, cross)[0], result<1>(vmkmDet_m4_32f, rows)[0], 1e-4f);
    }
}

// ---- Matrices

constexpr Matrix m = {3, 1, -2, 0.5f, 0.25f, 4, 1, -1, 2, -3, 5, 1, -1, 0.5f, 2, 6};
Matrix multiplied(const Matrix& first, const Matrix& second) { return result<16>(vmkmMul_mm4x4_32f, first, second); }

TEST(FixedMatrices, RecogniseTheIdentity) {
    const auto isIdentity = [](const Matrix& src) {
        // Neither of the two answers, so that an answer never written would show.
        int32_t answer = -1;
        EXPECT_EQ(vmkmIsIdentity_m4_32f(src.data(), &answer), vmkmOk);
        return answer;
    };
    EXPECT_EQ(isIdentity(matrix(vmkmIdentity_m4_32f)), 1);
    // Elements 0, 5, 10 and 15 are the diagonal. A -0 beside it still makes an identity, while
    // 1e-30 beside it, or NaN on it, does not: there is no tolerance.
    for (size_t e = 0; e < 16; ++e) {
        Matrix other = identity;
        other[e] = e % 5 ? -0.f : 1;
        EXPECT_EQ(isIdentity(other), 1);
        other[e] = e % 5 ? 1e-30f : notANumber;
        EXPECT_EQ(isIdentity(other), 0) << "element " << e;
    }
}

TEST(FixedMatrices, TransposeInPlaceAndAfterAProduct) {
    // Element e is row e / 4, column e % 4, so element 1 is taken from element 4.
    const auto flipped = [](const Matrix& src) {
        Matrix dst;
        for (int e = 0; e < 16; ++e) dst[e] = src[e % 4 * 4 + e / 4];
        return dst;
    };
    Matrix inPlace = m;
    vmkmTranspose_m4_32f(inPlace.data(), inPlace.data());
    EXPECT_EQ(inPlace, flipped(m));
    const Matrix other = matrix(vmkmRotationYawPitchRoll_m4_32f, 1, 2, 3);
    expectNear(result<16>(vmkmMulTranspose_m4_32f, m, other), flipped(multiplied(m, other)));
}

TEST(FixedMatrices, InvertOrSayThatTheyAreSingular) {
    Matrix inverse = m;
    float det = 0;
    // The source is also the destination, and the determinant is wanted as well.
    EXPECT_EQ(vmkmInvert_m4_32f(inverse.data(), &det, inverse.data()), vmkmOk);
    expectNear(multiplied(m, inverse), identity);
    EXPECT_NEAR(det, 561.3125f, 1e-3f);
    EXPECT_NEAR(result<1>(vmkmDet_m4_32f, m)[0], 561.3125f, 1e-3f);

    // The determinant is 2^-90 times the last element. With 2^-29, it is 2^-119 and the matrix is
    // inverted; with 2^-30, it is 2^-120 and the matrix counts as singular, whatever the sign.
    const auto diagonal = [](float last) { return Matrix{0x1p-30f, 0, 0, 0, 0, 0x1p-30f, 0, 0, 0, 0, 0x1p-30f, 0, 0, 0, 0, last}; };
    EXPECT_EQ(vmkmInvert_m4_32f(diagonal(0x1p-29f).data(), nullptr, inverse.data()), vmkmOk);
    EXPECT_EQ(inverse, (Matrix{0x1p30f, 0, 0, 0, 0, 0x1p30f, 0, 0, 0, 0, 0x1p30f, 0, 0, 0, 0, 0x1p29f}));
    // Something recognisable, to see below that none of the refused calls has written an inverse.
    inverse = m;
    EXPECT_EQ(vmkmInvert_m4_32f(diagonal(0x1p-30f).data(), nullptr, inverse.data()), vmkmErrSingularMatrix);
    EXPECT_EQ(vmkmInvert_m4_32f(diagonal(-0x1p-30f).data(), &det, inverse.data()), vmkmErrSingularMatrix);
    const Matrix twice = {.1f, .2f, .3f, .4f, .5f, .6f, .7f, .9f, .1f, .2f, .3f, .4f, 0, 0, 0, 1};  // the same row, that is
    EXPECT_EQ(vmkmInvert_m4_32f(twice.data(), &det, inverse.data()), vmkmErrSingularMatrix);
    EXPECT_EQ(inverse, m);
    // Unlike the inverse, the determinant is written for a singular matrix, too.
    EXPECT_EQ(det, 0);
    const Matrix infinite = {2, -1, -1, -1, 2, 2, 0, 2, 2, infinity, 2, 2, 1, 0, .5f, -1};  // whose determinant is infinite, too
    // An infinite determinant is no error: the status is good, and the inverse consists of NaNs.
    EXPECT_EQ(vmkmInvert_m4_32f(infinite.data(), &det, inverse.data()), vmkmOk);
    EXPECT_TRUE(std::isinf(det));
    for (float element : inverse) EXPECT_TRUE(std::isnan(element));
}

TEST(FixedMatrices, KeepTheirDigitsWhenNearlySingularOrLarge) {
    // off + diagonal * identity, whose inverse has (diagonal + 3 * off) / d on the diagonal and -off / d beside it.
    const struct {
        float diagonal, off;
    } cases[] = {{0x1p-10f, 1}, {0x1p-13f, 1}, {0x1p-20f, 1}, {1e10f, 0}, {0x1p100f, 0x1p98f}, {-0x1p-29f, 0x1p-30f}};
    for (const auto& [diagonal, off] : cases) {
        SCOPED_TRACE(testing::Message() << diagonal << " beside " << off);
        // In double, since the product may leave the range of float: 2^100 * (2^100 + 4 * 2^98) =
        // 2^201. The diagonal of that inverse, 1.75 * 2^100 / 2^201 = 1.75 * 2^-101, fits again.
        const double d = double{diagonal} * (double{diagonal} + 4 * double{off});
        Matrix src, inverse, byOrder;
        float scratch[20];
        for (int e = 0; e < 16; ++e) src[e] = e % 5 ? off : off + diagonal;
        EXPECT_EQ(vmkmInvert_m4_32f(src.data(), nullptr, inverse.data()), vmkmOk);
        // The function for any order has to be as exact as the one for 4x4. It is given strides of
        // 16 and 4 bytes and 20 floats of scratch memory.
        EXPECT_EQ(vmkmInvert_m_32f(src.data(), 16, 4, scratch, byOrder.data(), 16, 4, 4), vmkmOk);
        for (int e = 0; e < 16; ++e) {
            const auto expected = static_cast<float>((e % 5 ? -double{off} : diagonal + 3 * double{off}) / d);
            EXPECT_FLOAT_EQ(inverse[e], expected) << "element " << e;
            EXPECT_FLOAT_EQ(byOrder[e], expected) << "element " << e;
        }
    }
}

// ---- Transforms of single vectors

Vec<3> moved(const Matrix& by, const Vec<3>& point) { return result<3>(vmkmAffineTransformCoord_m4v3_32f, by, point); }

TEST(Transforms, ScaleMoveAndRotate) {
    EXPECT_EQ(moved(matrix(vmkmScaling_m4_32f, 2, 3, 4), {1, 10, 100}), (Vec<3>{2, 30, 400}));
    EXPECT_EQ(moved(matrix(vmkmTranslation_m4_32f, 2, 3, 4), {1, 10, 100}), (Vec<3>{3, 13, 104}));

    const float angle = 0.4f, s = std::sin(angle), c = std::cos(angle);
    const Matrix x = matrix(vmkmRotationX_m4_32f, angle), y = matrix(vmkmRotationY_m4_32f, angle), z = matrix(vmkmRotationZ_m4_32f, angle);
    // A positive angle takes y towards z, z towards x and x towards y, about the axes x, y and z.
    expectNear(moved(x, {1, 2, 0}), {1, 2 * c, 2 * s});
    expectNear(moved(y, {0, 1, 2}), {2 * s, 1, 2 * c});
    expectNear(moved(z, {2, 0, 1}), {2 * c, 2 * s, 1});
    // The axis has length 5, so this also shows that its length makes no difference.
    expectNear(result<16>(vmkmRotationAxis_v3m4_32f, Vec<3>{5, 0, 0}, angle), x);
    expectNear(result<16>(vmkmRotationAxis_v3m4_32f, Vec<3>{0, 5, 0}, angle), y);
    expectNear(result<16>(vmkmRotationAxis_v3m4_32f, Vec<3>{0, 0, 5}, angle), z);
    // A third of a turn about the diagonal takes x to y, y to z and z to x.
    expectNear(moved(result<16>(vmkmRotationAxis_v3m4_32f, Vec<3>{1, 1, 1}, 2 * std::acos(0.5f)), {1, 2, 3}), {3, 1, 2});

    // Roll about z stands first in the product, then pitch about x, then yaw about y, though the
    // function takes them as yaw, pitch, roll.
    const Matrix turns =
        multiplied(multiplied(matrix(vmkmRotationZ_m4_32f, 0.3f), matrix(vmkmRotationX_m4_32f, 0.2f)), matrix(vmkmRotationY_m4_32f, 0.1f));
    expectNear(matrix(vmkmRotationYawPitchRoll_m4_32f, 0.1f, 0.2f, 0.3f), turns);
}

TEST(Transforms, LookAtPutsTheTargetInFront) {
    // From the eye to the target it is (2, 3, 6), of length 7. `above` is one unit higher than the
    // target.
    const Vec<3> eye = {1, 2, 3}, target = {3, 5, 9}, up = {0, 1, 0}, above = {3, 6, 9};
    // The left-handed view has the target at positive z, the right-handed one at negative z.
    for (const auto& [lookAt, distance] : {std::pair{&vmkmLookAtLH_m4_32f, 7.f}, {&vmkmLookAtRH_m4_32f, -7.f}}) {
        const Matrix view = result<16>(lookAt, eye, target, up);
        expectNear(moved(view, eye), {0, 0, 0});
        expectNear(moved(view, target), {0, 0, distance});
        // What is higher in the world must appear straight above the target. The line of sight
        // climbs by 3 in 7, so the unit shrinks to sqrt(40) / 7, about 0.9.
        const Vec<3> seen = moved(view, above);
        EXPECT_NEAR(seen[0], 0, 2e-6f);
        EXPECT_GT(seen[1], 0.5f);
        // Determinant 1 means that neither view mirrors the scene.
        EXPECT_NEAR(result<1>(vmkmDet_m4_32f, view)[0], 1, 2e-6f);
    }
    const Vec<3> origin{}, ahead = {0, 0, 1};
    // Looking along z from the origin changes nothing, and that exactly.
    EXPECT_EQ(result<16>(vmkmLookAtLH_m4_32f, origin, ahead, up), identity);
}

TEST(Transforms, ProjectionsFillTheCube) {
    // The numbers agree with each other: r - l is w and t - b is h, and the angle `fovY` sees the
    // height h at the distance zNear.
    constexpr float zNear = 2, zFar = 8, l = -1, r = 3, b = -2, t = 6, w = 4, h = 8;
    const float fovY = 2 * std::atan(h / 2 / zNear);
    const struct {
        Matrix m;
        bool right, perspective, centred;
    } cases[] = {
        {matrix(vmkmOrthoLH_m4_32f, w, h, zNear, zFar), false, false, true},
        {matrix(vmkmOrthoRH_m4_32f, w, h, zNear, zFar), true, false, true},
        {matrix(vmkmOrthoOffCenterLH_m4_32f, l, r, b, t, zNear, zFar), false, false, false},
        {matrix(vmkmOrthoOffCenterRH_m4_32f, l, r, b, t, zNear, zFar), true, false, false},
        {matrix(vmkmPerspectiveLH_m4_32f, w, h, zNear, zFar), false, true, true},
        {matrix(vmkmPerspectiveRH_m4_32f, w, h, zNear, zFar), true, true, true},
        {matrix(vmkmPerspectiveOffCenterLH_m4_32f, l, r, b, t, zNear, zFar), false, true, false},
        {matrix(vmkmPerspectiveOffCenterRH_m4_32f, l, r, b, t, zNear, zFar), true, true, false},
        {matrix(vmkmPerspectiveFovLH_m4_32f, fovY, w / h, zNear, zFar), false, true, true},
        {matrix(vmkmPerspectiveFovRH_m4_32f, fovY, w / h, zNear, zFar), true, true, true},
    };
    for (const auto& [projection, right, perspective, centred] : cases) {
        SCOPED_TRACE(&projection - &cases[0].m);
        // With perspective, the view widens in proportion to the distance: at zFar, it is 8 / 2 =
        // 4 times as wide as at zNear.
        const float forward = right ? -1 : 1, wider = perspective ? zFar / zNear : 1;
        // The lower left corner on the near plane and the upper right one on the far plane. For
        // the perspective that is not centred, the latter is (12, 24) at distance 8. They have to
        // land on (-1, -1, 0) and (1, 1, 1).
        const Vec<3> lower = {centred ? -w / 2 : l, centred ? -h / 2 : b, forward * zNear};
        const Vec<3> upper = {wider * (centred ? w / 2 : r), wider * (centred ? h / 2 : t), forward * zFar};
        expectNear(moved(projection, lower), {-1, -1, 0});
        expectNear(moved(projection, upper), {1, 1, 1});
    }
}

// ---- Arrays of vectors

// A column whose sum shows in which order it is added up: with a row of ones, it is 9, 8, 5 or other numbers.
constexpr Matrix telling = {1e8f, 0, 0, 0, 5, 0, 0, 0, 4, 0, 0, 0, -1e8f, 0, 0, 1};
// Also given to the functions for 2 or 3 elements, which read the beginning.
constexpr Vec<4> ones = {1, 1, 1, 1};

TEST(Transforms, AddInTheirOrder) {
    // Floats near 1e8 are 8 apart, so 1e8 + 5 becomes 1e8 + 8. A result of 5 or 9 means that the
    // large numbers cancelled out before the small ones joined; 8 means that 5 was added to 1e8
    // and rounded.
    EXPECT_EQ(result<4>(vmkmAffineTransform_m4v2_32f, telling, ones), (Vec<4>{5, 0, 0, 1}));
    EXPECT_EQ(result<4>(vmkmAffineTransform_m4v3_32f, telling, ones), (Vec<4>{9, 0, 0, 1}));
    EXPECT_EQ(result<4>(vmkmAffineTransform_m4v4_32f, telling, ones), (Vec<4>{8, 0, 0, 1}));
    EXPECT_EQ(result<2>(vmkmAffineTransformCoord_m4v2_32f, telling, ones), (Vec<2>{5, 0}));
    EXPECT_EQ(result<3>(vmkmAffineTransformCoord_m4v3_32f, telling, ones), (Vec<3>{8, 0, 0}));
    // Directions are not moved, so -1e8 from the last row is missing. The expected values are sums
    // of floats in the same order: 1e8 + 5 + 4 is rounded twice, to 1e8 + 8 and then to 1e8 + 16.
    EXPECT_EQ(result<2>(vmkmAffineTransformNormal_m4v2_32f, telling, ones), (Vec<2>{1e8f + 5, 0}));
    EXPECT_EQ(result<3>(vmkmAffineTransformNormal_m4v3_32f, telling, ones), (Vec<3>{1e8f + 5 + 4, 0, 0}));
}

// That an array of vectors of n elements, whose results have `results`, gives the bits of single ones, with any strides.
template <class Array, class Single> void expectSameAsSingles(int n, int results, const Array& array, const Single& single) {
    using Vectors = Objects<float, As::standard, Kind::vectors>;
    // Gaps behind the source vectors and behind the results, in elements.
    for (const auto& [gap, dstGap] : {std::pair{0, 0}, {1, 0}, {0, 1}, {2, 3}})
        for (int count = 0; count <= 9; ++count) {
            SCOPED_TRACE(testing::Message() << count << " vectors of " << n << " with gaps " << gap << ", " << dstGap);
            // One vector more than the function is told of, to see that it stops in time, and to
            // have some memory even for count 0.
            Vectors src(1, n, count + 1, {.object = gap, .shift = 1}), dst(1, results, count + 1, {.object = dstGap, .shift = 1});
            const auto expect = [&](const Vectors& written) {
                for (int k = 0; k < count; ++k) {
                    Vec<4> one, source;
                    // Takes the source as it was at first, because in the second round the results
                    // have replaced it.
                    for (int j = 0; j < n; ++j) source[j] = src.remembered(k, 0, j);
                    single(source.data(), one.data());
                    for (int j = 0; j < results; ++j) EXPECT_EQ(written(k, 0, j), one[j]) << "vector " << k;
                }
            };
            const auto [from, fromStride, fromElem] = src.args();
            const auto [to, toStride, toElem] = dst.args();
            const float behind = dst(count, 0, 0);
            EXPECT_EQ(array(from, fromStride, to, toStride, count), vmkmOk);
            expect(dst);
            EXPECT_EQ(dst(count, 0, 0), behind);
            EXPECT_TRUE(src.untouched() && dst.gapsUntouched());
            // With n = 2 and 4 results, a gap of 2 is just enough, since 2 + 2 = 4: the last two
            // results then lie in the gap. With a gap of 1, each result would overwrite the next
            // source.
            if (n + gap < results) continue;  // no room to work in place
            array(from, fromStride, from, fromStride, count);
            expect(src);
        }
}

TEST(Transforms, OfArraysGiveTheBitsOfSingleVectors) {
    const auto expect = [](int n, int results, auto* array, auto* single) {
        expectSameAsSingles(
            n, results, [&](auto... args) { return array(m.data(), args...); }, [&](auto... args) { single(m.data(), args...); });
        // With a count of 0, null pointers are no error.
        EXPECT_EQ(array(nullptr, nullptr, 0, nullptr, 0, 0), vmkmOk);
    };
    expect(2, 4, vmkmAffineTransform_m4v2a_32f, vmkmAffineTransform_m4v2_32f);
    expect(3, 4, vmkmAffineTransform_m4v3a_32f, vmkmAffineTransform_m4v3_32f);
    expect(4, 4, vmkmAffineTransform_m4v4a_32f, vmkmAffineTransform_m4v4_32f);
    expect(2, 2, vmkmAffineTransformCoord_m4v2a_32f, vmkmAffineTransformCoord_m4v2_32f);
    expect(3, 3, vmkmAffineTransformCoord_m4v3a_32f, vmkmAffineTransformCoord_m4v3_32f);
    expect(2, 2, vmkmAffineTransformNormal_m4v2a_32f, vmkmAffineTransformNormal_m4v2_32f);
    expect(3, 3, vmkmAffineTransformNormal_m4v3a_32f, vmkmAffineTransformNormal_m4v3_32f);
}

TEST(Transforms, OfArraysWhoseResultsOverlapAreInOrder) {
    const Vec<12> points = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    const float *by = m.data(), *i = identity.data();
    const auto expect = [&](const auto& transform) {
        // In bytes. Each result takes 12, so with all of these strides neighbours overlap, and
        // what remains depends on the order of writing.
        for (int stride : {8, 4, 0, -4, -8}) {
            SCOPED_TRACE(stride);
            Vec<20> together{}, inOrder{};
            // The results start at element 8 to leave room on both sides: with a stride of -8, the
            // last one begins at 8 - 6 = 2, and with 8 it ends at 8 + 6 + 2 = 16.
            transform(points.data(), together.data() + 8, stride, 4);
            // One call for each point defines the order that the call for all four has to keep.
            for (int k = 0; k < 4; ++k) transform(&points[3 * k], inOrder.data() + 8 + k * stride / 4, stride, 1);
            EXPECT_EQ(together, inOrder);
        }
    };
    for (auto* function : {vmkmAffineTransformCoord_m4v3a_32f, vmkmAffineTransformNormal_m4v3a_32f})
        expect([&](const float* src, float* dst, int stride, int count) { function(by, src, 12, dst, stride, count); });
    for (auto* function : {vmkmProject_m4v3a_32f, vmkmUnproject_m4v3a_32f})
        expect(
            [&](const float* src, float* dst, int stride, int count) { function(by, i, i, src, 12, 640, 480, 0, 1, dst, stride, count); });
}

// The matrix is read before anything is written, and so it may lie among the results.
TEST(Transforms, OfArraysMayReplaceTheMatrix) {
    const Vec<24> points = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24};
    const auto expect = [&](const auto& transform) {
        // Large enough for the matrix and for 96 bytes of results, be it 6 vectors of 16 bytes or
        // 8 of 12.
        Vec<24> onMatrix{}, besideMatrix;
        std::copy(m.begin(), m.end(), onMatrix.begin());
        // Both start with the same contents, so that elements which the function does not write
        // compare equal.
        besideMatrix = onMatrix;
        transform(onMatrix.data(), points.data(), onMatrix.data());
        transform(m.data(), points.data(), besideMatrix.data());
        EXPECT_EQ(onMatrix, besideMatrix);
    };
    for (auto* function : {vmkmAffineTransform_m4v4a_32f, vmkmAffineTransformCoord_m4v3a_32f, vmkmAffineTransformNormal_m4v2a_32f})
        expect([&](const float* by, const float* src, float* dst) { function(by, src, 16, dst, 16, 6); });
    const float* i = identity.data();
    for (auto* function : {vmkmProject_m4v3a_32f, vmkmUnproject_m4v3a_32f})
        expect([&](const float* by, const float* src, float* dst) { function(by, i, i, src, 12, 640, 480, 0, 1, dst, 12, 8); });
}

// Of a matrix and a vector, either may lie where the result is written.
TEST(Transforms, MayReplaceTheirSources) {
    const auto expect = [](const auto& transform) {
        // Each pair starts from the same contents, for the functions that write fewer than four
        // elements leave the rest alone.
        Vec<4> onVector = a, besideVector = a;
        transform(m.data(), onVector.data(), onVector.data());
        transform(m.data(), a.data(), besideVector.data());
        EXPECT_EQ(onVector, besideVector);
        Matrix onMatrix = m, besideMatrix = m;
        transform(onMatrix.data(), a.data(), onMatrix.data());
        transform(m.data(), a.data(), besideMatrix.data());
        EXPECT_EQ(onMatrix, besideMatrix);
    };
    for (auto* transform :
         {vmkmAffineTransform_m4v2_32f, vmkmAffineTransform_m4v3_32f, vmkmAffineTransform_m4v4_32f, vmkmAffineTransformCoord_m4v2_32f,
          vmkmAffineTransformCoord_m4v3_32f, vmkmAffineTransformNormal_m4v2_32f, vmkmAffineTransformNormal_m4v3_32f})
        expect(transform);
    // The first three elements, 3, 1 and -2, are the axis, and the rotation is written over them.
    Matrix onAxis = m;
    vmkmRotationAxis_v3m4_32f(onAxis.data(), 1, onAxis.data());
    EXPECT_EQ(onAxis, result<16>(vmkmRotationAxis_v3m4_32f, m, 1.f));
    const float* i = identity.data();
    for (auto* function : {vmkmProject_m4v3_32f, vmkmUnproject_m4v3_32f}) {
        // Each of the three matrices is replaced in turn, while the other two are the identity.
        expect([&](const float* by, const float* src, float* dst) { function(by, i, i, src, 640, 480, 0, 1, dst); });
        expect([&](const float* by, const float* src, float* dst) { function(i, by, i, src, 640, 480, 0, 1, dst); });
        expect([&](const float* by, const float* src, float* dst) { function(i, i, by, src, 640, 480, 0, 1, dst); });
    }
}

// ---- The screen

// A world and a camera that shows it on a screen of 640 x 480.
struct Scene {
    // World and view may be left out, as may the range of depths, which is 0 to 1 then.
    Matrix projection, view = identity, world = identity;
    float minZ = 0, maxZ = 1;

    vmkmStatusCode project(const Vec<3>& point, Vec<3>& dst) const {
        return vmkmProject_m4v3_32f(projection.data(), view.data(), world.data(), point.data(), 640, 480, minZ, maxZ, dst.data());
    }
    vmkmStatusCode unproject(const Vec<3>& seen, Vec<3>& dst) const {
        return vmkmUnproject_m4v3_32f(projection.data(), view.data(), world.data(), seen.data(), 640, 480, minZ, maxZ, dst.data());
    }
    // For n / 3 points stored one after the other, hence strides of 12 bytes on both sides.
    template <size_t n> vmkmStatusCode projectAll(const Vec<n>& points, Vec<n>& dst) const {
        return vmkmProject_m4v3a_32f(projection.data(), view.data(), world.data(), points.data(), 12, 640, 480, minZ, maxZ, dst.data(), 12,
                                     n / 3);
    }
    template <size_t n> vmkmStatusCode unprojectAll(const Vec<n>& seen, Vec<n>& dst) const {
        return vmkmUnproject_m4v3a_32f(projection.data(), view.data(), world.data(), seen.data(), 12, 640, 480, minZ, maxZ, dst.data(), 12,
                                       n / 3);
    }
};
Matrix lens() { return matrix(vmkmPerspectiveFovLH_m4_32f, 1, 1.5f, 1, 20); }
Matrix aside() { return result<16>(vmkmLookAtLH_m4_32f, Vec<3>{1, 2, -9}, Vec<3>{}, Vec<3>{0, 1, 0}); }

TEST(Screen, ShowsPointsAndFindsThemAgain) {
    // The depths go from 10 to 20 instead of 0 to 1, so that a function ignoring the range would
    // be found out.
    const Scene scene = {lens(), aside(), matrix(vmkmRotationYawPitchRoll_m4_32f, 0.1f, 0.2f, 0.3f), 10, 20};
    Vec<21> points, seen{}, found{};
    for (size_t e = 0; e < points.size(); ++e) points[e] = std::sin(static_cast<float>(e));
    EXPECT_EQ(scene.projectAll(points, seen), vmkmOk);
    EXPECT_EQ(scene.unprojectAll(seen, found), vmkmOk);
    expectNear(found, points, 1e-3f);
    Vec<21> inPlace = points;
    scene.projectAll(inPlace, inPlace);
    // In place, the results have to be the same to the bit.
    EXPECT_EQ(inPlace, seen);
    scene.unprojectAll(inPlace, inPlace);
    EXPECT_EQ(inPlace, found);
    for (int k = 0; k < 7; ++k) {
        const auto member = [k](const Vec<21>& all) { return Vec<3>{all[3 * k], all[3 * k + 1], all[3 * k + 2]}; };
        // The same way in three steps: from the world's own coordinates to the world, to the
        // camera, to the cube.
        const Vec<3> cube = moved(scene.projection, moved(scene.view, moved(scene.world, member(points))));
        Vec<3> one;
        EXPECT_EQ(scene.project(member(points), one), vmkmOk);
        // The cube goes from -1 to 1 in x and y and from 0 to 1 in depth. The middle of the screen
        // is (320, 240), y points down there, and the depth is 10 + (20 - 10) * z.
        expectNear(one, {320 + 320 * cube[0], 240 - 240 * cube[1], 10 + 10 * cube[2]}, 1e-3f);
        // Projected alone, a point may differ a little from the one in an array; on the way back,
        // both have to be equal.
        expectNear(one, member(seen), 1e-3f);
        EXPECT_EQ(scene.unproject(member(seen), one), vmkmOk);
        EXPECT_EQ(one, member(found));
    }
}

TEST(Screen, FindsPointsFarFromTheOrigin) {
    const Vec<3> eye = {600, -500, 620}, target = {604, -497, 629}, up = {0, 1, 0};
    // The world keeps its default, the identity. Coordinates around 600 leave few digits for the
    // small distances to the camera.
    const Scene scene = {matrix(vmkmPerspectiveFovRH_m4_32f, 1, 1.5f, 1, 100), result<16>(vmkmLookAtRH_m4_32f, eye, target, up)};
    for (int k = 0; k < 50; ++k) {
        // Points that are at most 1 away from the target in each direction.
        const Vec<3> point = {target[0] + std::sin(k * 1.f), target[1] + std::sin(k * 2.f), target[2] + std::sin(k * 3.f)};
        Vec<3> seen, found;
        EXPECT_EQ(scene.project(point, seen), vmkmOk);
        EXPECT_EQ(scene.unproject(seen, found), vmkmOk);
        expectNear(found, point, 2 * 0x1p-14f);  // two units in the last place
    }
}

TEST(Screen, HasNoWayBackFromASingularProjection) {
    const Scene flat = {Matrix{}};
    const Vec<3> seen = {480, 120, 0.5f};
    Vec<3> dst = {7, 8, 9};
    EXPECT_EQ(flat.unprojectAll(seen, dst), vmkmErrSingularMatrix);
    // The function for arrays leaves the destination alone, while the one for a single point
    // writes 0.5 into each element, in spite of the same status.
    EXPECT_EQ(dst, (Vec<3>{7, 8, 9}));
    EXPECT_EQ(flat.unproject(seen, dst), vmkmErrSingularMatrix);
    EXPECT_EQ(dst, (Vec<3>{0.5f, 0.5f, 0.5f}));
}

// Its product with the others is rounded, so that the determinant is not 0.
TEST(Screen, HasNoWayBackFromAFlatWorld) {
    const Matrix rotation = matrix(vmkmRotationX_m4_32f, 1), flat = multiplied(rotation, matrix(vmkmScaling_m4_32f, 1, 0, 1));
    // The range of depths spans 13 powers of ten. Such a projection is extreme, but not singular,
    // and has to be told from the flat world.
    const Matrix farther = matrix(vmkmPerspectiveFovLH_m4_32f, 1, 1.5f, 1e-7f, 1e6f);
    const Vec<3> seen = {300, 200, 0.5f};
    Vec<3> dst;
    EXPECT_EQ((Scene{lens(), aside(), flat}.unproject(seen, dst)), vmkmErrSingularMatrix);
    EXPECT_EQ((Scene{farther, aside(), rotation}.unproject(seen, dst)), vmkmOk);
}

// ---- Promised bits

// The bits of the results of functions that only add, subtract, multiply, divide and find square roots. These operations are rounded once,
// so that every compiler gives the same; another order of additions gives others.
class Checksum {
public:
    // The functions share the random numbers and the sum, so their order is part of the result.
    template <class... Functions> explicit Checksum(Functions*... functions) { (add(functions), ...); }
    template <class... Params> void add(vmkmStatusCode (*function)(Params...)) {
        for (int call = 0; call < 100; ++call) {
            // The braces fix the order in which the arguments are made, from left to right; in a
            // function call, it would be up to the compiler, and so would the random numbers. The
            // tuple also keeps the arrays alive during the call.
            std::tuple arguments{argument<Params>()...};
            EXPECT_EQ(std::apply([&](auto&... all) { return function(passed(all)...); }, arguments), vmkmOk);
            std::apply([&](const auto&... all) { (addResults<Params>(all), ...); }, arguments);
        }
    }
    uint64_t value = 0;

private:
    using Numbers = std::array<float, 48>;
    // Starts the same in each object, so that the same functions give the same sum again.
    uint32_t random = 1;

    // From 1 to 2, or the same divided by 4, 16 or 64; one of four is negative.
    float number() {
        // The product wraps round at 2^32, as is defined for unsigned numbers.
        random = random * 1664525 + 1013904223;
        const float scale = 1.f / static_cast<float>(1 << (random >> 30) * 2);
        // Bits 7 to 29 are the fraction, the two above them choose the scale, and bits 28 and 29
        // being 0 makes the number negative. After the first step, `random` is 1015568748: scale
        // 1, positive, and 7934130 / 2^23 for the fraction, which gives about 1.946.
        return (1 + static_cast<float>(random >> 7 & 0x7FFFFF) * 0x1p-23f) * (random >> 28 & 3 ? scale : -scale);
    }
    template <class Param> auto argument() {
        if constexpr (std::is_pointer_v<Param>) {
            // Sources are filled with random numbers; a destination stays 0. 48 floats are enough
            // for a matrix as well as for twelve vectors.
            Numbers numbers{};
            if constexpr (std::is_same_v<Param, const float*>)
                for (float& x : numbers) x = number();
            return numbers;
        } else if constexpr (std::is_same_v<Param, float>) {
            return number();
        } else {
            return int32_t{12};  // the strides of vectors of three, and how many there are
        }
    }
    // Preferred to the template below for arrays, which would otherwise be copied.
    static float* passed(Numbers& numbers) { return numbers.data(); }
    template <class Number> static Number passed(Number number) { return number; }
    template <class Param, class Argument> void addResults(const Argument& argument) {
        // Adds the whole array behind each float*, including what the function did not write, so
        // that writing too much changes the sum, too. As the multiplication follows each xor, the
        // order of the elements counts.
        if constexpr (std::is_same_v<Param, float*>)
            for (float result : argument) value = (value ^ bits(result)) * 0x100000001B3;
    }
};
// A list of three arguments for a pack of parameters, whereas `SIZES` makes an array.
#define SINGLES(name) name##_v2_32f, name##_v3_32f, name##_v4_32f

// Twelve points, and a matrix whose rows or columns are adjacent.
template <int rowStride, int elemStride, int objStride, int pointElemStride>
vmkmStatusCode transform3DH(const float* by, const float* points, float* dst) {
    // The strides are template arguments, which leaves three pointers as parameters, for
    // `Checksum` to fill.
    return vmkmAffineTransform3DH_mva_32f(by, rowStride, elemStride, points, objStride, pointElemStride, dst, objStride, pointElemStride,
                                          12);
}

// Functions of angles. The sines and cosines of these four are far from the middle between two floats: every system rounds them alike.
float angle(float random) { return std::array{0.75f, 0.875f, 1.625f, 2.125f}[bits(random) % 4]; }
vmkmStatusCode rotationAxis(const float* axis, float random, float* dst) { return vmkmRotationAxis_v3m4_32f(axis, angle(random), dst); }
vmkmStatusCode rotationYawPitchRoll(float* dst, float yaw, float pitch, float roll) {
    return vmkmRotationYawPitchRoll_m4_32f(dst, angle(yaw), angle(pitch), angle(roll));
}
// The angle is doubled, so that half of it is one of the four.
template <auto perspective> vmkmStatusCode perspectiveFov(float* dst, float random, float aspect, float zNear, float zFar) {
    return perspective(dst, 2 * angle(random), aspect, zNear, zFar);
}

TEST(FixedSizes, HaveTheBitsOfTheirAdditions) {
    const auto expect = [](uint64_t expected, auto*... functions) {
        // On failure, the sum is computed once more for the message, in the notation of the
        // constants below.
        EXPECT_EQ(Checksum(functions...).value, expected) << std::hex << "0x" << Checksum(functions...).value;
    };
    expect(0xddef02b23c2f5395, SINGLES(vmkmDotProduct), SINGLES(vmkmLenSqr), SINGLES(vmkmLen), SINGLES(vmkmNormalize));
    expect(0x886e675528225793, SINGLES(vmkmCrossProduct));
    expect(0xc8cb2dbc7a27debc, SINGLES(vmkmInterpolationLinear), SINGLES(vmkmBaryCentric));
    expect(0xc14187dfbc837ad5, SINGLES(vmkmHermite), SINGLES(vmkmInterpolationCatmullRom));
    expect(0x5c5a30ec22385831, vmkmMulTranspose_m4_32f, vmkmDet_m4_32f, vmkmInvert_m4_32f);
    expect(0xf50c680b064a7579, vmkmLookAtLH_m4_32f, vmkmLookAtRH_m4_32f);
    expect(0x72febfc1a4336956, vmkmOrthoLH_m4_32f, vmkmOrthoRH_m4_32f, vmkmOrthoOffCenterLH_m4_32f, vmkmOrthoOffCenterRH_m4_32f);
    expect(0x54d3288045770978, vmkmPerspectiveLH_m4_32f, vmkmPerspectiveRH_m4_32f);
    expect(0xbc25f9587d3bd7de, vmkmPerspectiveOffCenterLH_m4_32f, vmkmPerspectiveOffCenterRH_m4_32f);
    expect(0x57b6e77b0291e1b2, rotationAxis, rotationYawPitchRoll);
    expect(0xb6b4902b6ba3731c, perspectiveFov<vmkmPerspectiveFovLH_m4_32f>, perspectiveFov<vmkmPerspectiveFovRH_m4_32f>);
    expect(0xe08879df3bd64da5, vmkmAffineTransform_m4v2_32f, vmkmAffineTransform_m4v3_32f, vmkmAffineTransform_m4v4_32f);
    expect(0x2a45aa1cbb047d3a, vmkmAffineTransformCoord_m4v2_32f, vmkmAffineTransformCoord_m4v3_32f);
    expect(0xaeca9a5f5d6f03da, vmkmAffineTransformNormal_m4v2_32f, vmkmAffineTransformNormal_m4v3_32f);
    // A matrix by rows, the same by columns, and points stored by coordinate: twelve x, then
    // twelve y, then twelve z, 48 bytes apart.
    expect(0x709161cc1a5115a0, transform3DH<16, 4, 12, 4>, transform3DH<4, 16, 12, 4>, transform3DH<16, 4, 4, 48>);
    expect(0xb5cd6ba3446609b2, vmkmProject_m4v3_32f, vmkmProject_m4v3a_32f);
    expect(0xf2272af46a970c60, vmkmUnproject_m4v3_32f, vmkmUnproject_m4v3a_32f);
}

TEST(FixedSizes, HaveNoNegativeZeros) {
    const Vec<3> origin{}, ahead = {0, 0, 1}, up = {0, 1, 0};
    const Matrix identities[] = {matrix(vmkmRotationX_m4_32f, 0), matrix(vmkmRotationY_m4_32f, 0), matrix(vmkmRotationZ_m4_32f, 0),
                                 matrix(vmkmRotationYawPitchRoll_m4_32f, 0, 0, 0), result<16>(vmkmLookAtLH_m4_32f, origin, ahead, up)};
    for (const Matrix& made : identities)
        for (size_t e = 0; e < 16; ++e) EXPECT_EQ(bits(made[e]), bits(identity[e])) << "element " << e << " of " << &made - identities;
    EXPECT_EQ(bits(matrix(vmkmPerspectiveFovLH_m4_32f, 1, 1, 0, 1)[14]), bits(0.f));
    const Vec<4> none{};
    for (float element : result<4>(vmkmCrossProduct_v4_32f, none, none, none)) EXPECT_EQ(bits(element), bits(0.f));
}

// ---- AffineTransform3DH

using Columns = Objects<float, As::standard, Kind::vectors>;
using Square = Objects<float, As::standard, Kind::matrix>;

Square square(const Matrix& elements, int gap) {
    // The gap lies between the elements of a row, so that both layouts of a matrix can be tried.
    Square result(4, 4, 1, {.elem = gap});
    for (int e = 0; e < 16; ++e) result.set(0, e % 4, e / 4, elements[e]);  // columns are transformed by the transpose
    return result;
}

TEST(AffineTransform3DH, DividesOrMarksEachPoint) {
    for (int gap : {0, 1})
        for (int count : {1, 4, 7}) {
            // The fourth column becomes (0, 0, 1, 0), and so the divisor of each point is its own
            // z.
            Matrix byZ = telling;  // divides by z
            byZ[11] = 1;
            byZ[15] = 0;
            Square by = square(byZ, gap);
            Columns src(1, 3, count, {.elem = gap, .object = 1}), dst(1, 3, count, {.elem = gap});
            // FLT_MIN is 2^-126; the third depth is the next float above it. With 1 point, none is
            // bad; with 4, the second and the last are; with 7, -FLT_MIN and FLT_MIN join them.
            const float depths[] = {1, 0, 0x1.000002p-126f, notANumber, -FLT_MIN, 1, FLT_MIN};
            fill(src, [&](int k, int, int j) { return j == 2 ? depths[k] : 1; });
            // The contents have changed since the construction, and `untouched` has to compare
            // with the new ones.
            src.remember();
            // Cleared so that the check after the call sees the flags of this call: a bad point
            // must be marked without a division by zero.
            std::feclearexcept(FE_ALL_EXCEPT);
            EXPECT_EQ(call(vmkmAffineTransform3DH_mva_32f, by, src, dst, count), count == 1 ? vmkmOk : vmkmErrZeroDivisor);
            EXPECT_FALSE(std::fetestexcept(FE_DIVBYZERO));
            for (int k = 0; k < count; ++k) {
                // Negated rather than written with <=, so that NaN is marked as well.
                const bool marked = !(std::abs(depths[k]) > FLT_MIN);
                EXPECT_EQ(dst(k, 0, 1), marked ? FLT_MAX : 0) << "point " << k;
                // For the depth just above FLT_MIN, the quotient exceeds the range of float and is
                // infinite with either sum, as 8 / 2^-126 = 2^129.
                EXPECT_EQ(dst(k, 0, 0), marked ? FLT_MAX : (gap ? 9 : 8) / depths[k]);  // two orders of additions
            }
            EXPECT_TRUE(src.untouched() && dst.gapsUntouched());
            // In place, and therefore last: the source is no longer needed.
            EXPECT_EQ(call(vmkmAffineTransform3DH_mva_32f, by, src, src, count), count == 1 ? vmkmOk : vmkmErrZeroDivisor);
            expectElements(src, dst);
        }
}

TEST(AffineTransform3DH, IsTheSameOnAnyNumberOfThreads) {
    constexpr int count = 100003;
    Square by = square(m, 0);
    Columns src(1, 3, count), dst(1, 3, count);
    // A single bad point in the middle has to show in the common status, whichever thread meets
    // it.
    for (int j = 0; j < 3; ++j) src.set(count / 2, 0, j, notANumber);
    expectSameOnSeveralThreads([&] { EXPECT_EQ(call(vmkmAffineTransform3DH_mva_32f, by, src, dst, count), vmkmErrZeroDivisor); }, dst);

    // Up to 130 points, the calling thread works alone; from 131 on, the function asks for others.
    for (int points : {130, 131})
        EXPECT_EQ(questionsForThreads([&] { call(vmkmAffineTransform3DH_mva_32f, by, src, dst, points); }), points > 130);
}

TEST(AffineTransform3DH, ReportsTheFirstFault) {
    expectChecks(vmkmAffineTransform3DH_mva_32f);
    float x[16]{};
    const auto status = [&](const float* src, int32_t stride, int32_t elemStride, int32_t dstStride, int32_t count) {
        return vmkmAffineTransform3DH_mva_32f(x, 16, 4, src, stride, elemStride, x, dstStride, 4, count);
    };
    // Everything is wrong at first, and then less and less: the null pointer counts before the
    // count, and the count before the strides.
    EXPECT_EQ(status(nullptr, 0, 0, 0, 0), vmkmErrNullPointer);
    EXPECT_EQ(status(x, 0, 0, 0, 0), vmkmErrCountNotPositive);
    // A negative stride of the source, a stride between elements that is no multiple of 4, and a
    // stride of 0 in the destination, each one alone.
    EXPECT_EQ(status(x, -4, 4, 12, 1), vmkmErrBadStride);
    EXPECT_EQ(status(x, 12, 2, 12, 1), vmkmErrBadStride);
    EXPECT_EQ(status(x, 12, 4, 0, 1), vmkmErrBadStride);
}

}  // namespace
