#include "frame/slices.h"
#include "product/matrix_large.h"
#include "product/matrix_per_element.h"
#include "product/matrix_small.h"

namespace vmkm::product {
namespace {

// Up to which order square products, from order 3 on, are sums that start with the first product. Above it, and in all other shapes, sums
// start at +0, so that a sum of -0 alone is +0; where elements are adjacent, such squares also follow the additions of other shapes.
struct FromFirst {
    int adjacent32f = 6, adjacent32f_L = 6, adjacent64f_L = 6;
    int apart32f = 6, apart32f_L = 6, apart32f_P = 6;

    template <class T, class Description> constexpr int upTo(bool adjacent) const {
        constexpr bool perObject = std::is_same_v<Description, PerObject>;
        if (sizeof(T) == 8) return adjacent && perObject ? adjacent64f_L : 6;
        if (std::is_same_v<Description, PerElement>) return apart32f_P;
        if (perObject) return adjacent ? adjacent32f_L : apart32f_L;
        return adjacent ? adjacent32f : apart32f;
    }
};

constexpr WorkLimits limits{{2500, 1440}, {3600, 1440}, {3600, 1440}, {3600, 1440}, {1440}};

// What all functions of a description share. `elements`: of all operands.
template <class T, class Description, class Many, class A, class B, class D>
vmkmStatusCode multiply(Many many, const ProductShape& shape, int64_t elements, const A& a, const B& b, const D& d) {
    const auto kernel = [&](int32_t count, void*, const auto& a, const auto& b, const auto& d) {
        if constexpr (std::is_same_v<Description, PerElement>) multiplyPerElement<T>(shape, count, a, b, d);
        else if (isSmall<D>(shape)) multiplySmall<T>(shape, count, a, b, d);
        else
            for (std::ptrdiff_t k = 0; k < count; ++k) multiplyLarge<T>(shape, a.member(k), b.member(k), d.member(k));
    };
    const int64_t products = int64_t{many.objects} * shape.rows * shape.columns * shape.inner;
    const Work work{elements, limits.of<T, Description>(), products / (shape.adjacent ? 16 : 4), wholeGroups, /*countsAll=*/true};
    return inSlices(many, work, shape.adjacent, {}, kernel, a, b, d);
}

// dst = src1 src2, for an array if one of them is one. `inTurn64f`: double precision adds its products one after the other also where
// elements are adjacent.
template <class Code1, class Code2, FromFirst fromFirst = FromFirst{}, bool inTurn64f = false> struct Product {
    static constexpr bool array = Code1::array || Code2::array;
    using Result = std::conditional_t<array, ma, m>;

    template <class T, class Description>
    static vmkmStatusCode implementation(typename Code1::template Operand<Description, const T> src1, Shape stored1,
                                         typename Code2::template Operand<Description, const T> src2, Shape stored2,
                                         typename Result::template Operand<Description, T> dst, CountOf<Result> many) {
        const Shape shape1 = Code1::transposed ? stored1.transposed() : stored1;
        const Shape shape2 = Code2::transposed ? stored2.transposed() : stored2;
        const int32_t rows = shape1.height, inner = shape1.width, columns = shape2.width;
        const Sizes given{stored1.positive() && stored2.positive(), many.objects, inner == shape2.height};
        if (const auto failure = UsualChecks::failure(given, src1, src2, dst)) return failure;

        const bool adjacent = !std::is_same_v<Description, PerElement> && areAdjacent<T>(src1, src2, dst);
        const bool square = rows == inner && columns == inner && inner > 2;
        const bool isFromFirst = square && inner <= fromFirst.template upTo<T, Description>(adjacent);
        const bool inTurn = isFromFirst || !adjacent || (inTurn64f && sizeof(T) == 8 && std::is_same_v<Description, Standard>);
        const ProductShape shape{rows, inner, columns, adjacent, {isFromFirst, inTurn, Code1::transposed, Code2::transposed}};

        const int64_t count = many.objects, elements1 = stored1.elements(), elements2 = stored2.elements();
        const int64_t elements = (Code1::array ? count : 1) * elements1 + (Code2::array ? count : 1) * elements2 + count * rows * columns;
        const auto a = used<Code1>(src1, stored1);
        const auto b = used<Code2>(src2, stored2);
        const auto d = dst.view({columns, rows});
        if constexpr (std::is_same_v<Description, PerObject>)
            return multiply<T, Description>(many, shape, elements, perObjectView(a), perObjectView(b), d);
        else return multiply<T, Description>(many, shape, elements, a, b, d);
    }
};

vmkmStatusCode multiplyDense4x4(const float* src1, const float* src2, float* dst) {
    if (!src1 || !src2 || !dst) return vmkmErrNullPointer;
    using Row = InRegisters<float, 4>;
    Row a[4], b[4];  // both are read before anything is written: they may overlap the result
    for (int i = 0; i < 4; ++i) {
        a[i] = Row::load(src1 + 4 * i);
        b[i] = Row::load(src2 + 4 * i);
    }
    for (int i = 0; i < 4; ++i) {
        const auto v = a[i].part[0];
        const Row row =
            ((pick<0, 0, 0, 0>(v) * b[0] + pick<1, 1, 1, 1>(v) * b[1]) + pick<2, 2, 2, 2>(v) * b[2]) + pick<3, 3, 3, 3>(v) * b[3];
        row.store(dst + 4 * i);
    }
    return vmkmOk;
}

}  // namespace

VMKM_EXPORT_SINGLES(vmkmMul_mm, Product<m, m>)
VMKM_EXPORT_SINGLES(vmkmMul_mt, Product<m, t>)
VMKM_EXPORT_SINGLES(vmkmMul_tm, Product<t, m, FromFirst{.adjacent32f = 5}>)
VMKM_EXPORT_SINGLES(vmkmMul_tt, Product<t, t>)

VMKM_EXPORT_ARRAYS(vmkmMul_mam, Product<ma, m, FromFirst{.apart32f_L = 3, .apart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_mat, Product<ma, t, FromFirst{.apart32f = 3, .apart32f_L = 3, .apart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tam, Product<ta, m, FromFirst{.apart32f = 3, .apart32f_L = 3, .apart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tat, Product<ta, t, FromFirst{.apart32f_L = 3}>)

VMKM_EXPORT_ARRAYS(vmkmMul_mma, Product<m, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_mta, Product<m, ta, FromFirst{.adjacent32f_L = 2}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tma, Product<t, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_tta, Product<t, ta, FromFirst{.adjacent32f_L = 2, .adjacent64f_L = 2}>)

VMKM_EXPORT_ARRAYS(vmkmMul_mama, Product<ma, ma, FromFirst{.apart32f = 5}>)
VMKM_EXPORT_ARRAYS(vmkmMul_mata, Product<ma, ta, FromFirst{}, /*inTurn64f=*/true>)
VMKM_EXPORT_ARRAYS(vmkmMul_tama, Product<ta, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_tata, Product<ta, ta>)

VMKM_EXPORT(vmkmMul_mm4x4_32f, multiplyDense4x4)

}  // namespace vmkm::product
