#include "frame/slices.h"
#include "product/matrix_large.h"
#include "product/matrix_per_element.h"
#include "product/matrix_small.h"

namespace vmkm::product {
namespace {

// What the functions do differently: the order up to which the elements of square products, from order 3 on, are sums that
// start with the first product. Above it, and in all other shapes, sums start at +0, so that a sum of -0 alone is +0; where
// elements are adjacent, such squares also follow the orders of other shapes.
struct Rules {
    int adjacent32f = 6, adjacent32f_L = 6, adjacent64f_L = 6;
    int apart32f = 6, apart32f_L = 6, apart32f_P = 6;
    bool inTurn64f = false;  // other shapes of adjacent elements add their products one by one

    template <class T, class Description> constexpr int squares(bool adjacent) const {
        constexpr bool perObject = std::is_same_v<Description, PerObject>;
        if (sizeof(T) == 8) return adjacent && perObject ? adjacent64f_L : 6;
        if (std::is_same_v<Description, PerElement>) return apart32f_P;
        return adjacent ? (perObject ? adjacent32f_L : adjacent32f) : perObject ? apart32f_L : apart32f;
    }
};

constexpr WorkLimits limits{{2500, 1440}, {3600, 1440}, {3600, 1440}, {3600, 1440}, {1440}};

// What the road of a call leads to.
template <class T> struct Multiply {
    ProductShape shape;
    bool adjacent;

    template <template <class> class Array>
    [[gnu::always_inline]] void operator()(int32_t count, void*, const Array<const T>& a, const Array<const T>& b,
                                           const Array<T>& d) const {
        if constexpr (std::is_same_v<Array<T>, PerElementView<T>>) multiplyPerElement(shape, count, a, b, d);
        else if (shape.inner <= mostSmall) multiplySmall<T, Array>(shape, adjacent, count, a, b, d);
        else
            for (std::ptrdiff_t k = 0; k < count; ++k) multiplyLarge<T>(shape, a.member(k), b.member(k), d.member(k));
    }
};

// What all functions of a description share. `many1`, `many2`: whether a factor is an array.
template <class T, class Description, class Many, class A, class B, class D>
[[gnu::always_inline]] inline vmkmStatusCode multiplyAll(Many many, const ProductShape& shape, bool adjacent, bool many1, bool many2,
                                                         const A& a, const B& b, const D& d) {
    const int64_t count = many.objects, results = count * shape.rows * shape.columns, products = results * shape.inner;
    const int64_t elements = (many1 ? count : 1) * shape.rows * shape.inner + (many2 ? count : 1) * shape.inner * shape.columns + results;
    const Work work{elements, limits.of<T, Description>(), products / (adjacent ? 16 : 4), wholeGroups, /*countsAll=*/true};
    return inSlices(many, work, adjacent, {}, Multiply<T>{shape, adjacent}, a, b, d);
}

template <class T, class Description, class... Arguments> [[gnu::noinline]] vmkmStatusCode callMultiplyAll(const Arguments&... arguments) {
    return multiplyAll<T, Description>(arguments...);
}

// dst = src1 src2, for an array if one of them is one.
template <class Code1, class Code2, Rules rules = Rules{}> struct Product {
    static constexpr bool array = Code1::array || Code2::array;
    using Result = std::conditional_t<array, ma, m>;

    template <class T, class Description>
    static vmkmStatusCode implementation(typename Code1::template Operand<Description, const T> src1, Shape stored1,
                                         typename Code2::template Operand<Description, const T> src2, Shape stored2,
                                         typename Result::template Operand<Description, T> dst, CountOf<Result> many) {
        const Shape shape1 = Code1::transposed ? stored1.transposed() : stored1,
                    shape2 = Code2::transposed ? stored2.transposed() : stored2;
        const Sizes given{stored1.positive() && stored2.positive(), many.objects, shape1.width == shape2.height};
        if (const auto failure = UsualChecks::failure(given, src1, src2, dst)) return failure;

        const auto a = used<Code1>(src1, stored1);
        const auto b = used<Code2>(src2, stored2);
        const auto d = dst.view({shape2.width, shape1.height});
        const bool adjacent = !std::is_same_v<Description, PerElement> && areAdjacent<T>(src1, src2, dst);
        const bool square = shape1.height == shape1.width && shape1.height == shape2.width && shape1.height > 2;
        const bool startsWithFirst = square && shape1.height <= rules.template squares<T, Description>(adjacent);
        const bool inTurn = !adjacent || (rules.inTurn64f && sizeof(T) == 8 && std::is_same_v<Description, Standard>);
        const ProductAdditions& orders = startsWithFirst ? firstProductFirst
                                         : inTurn        ? productsInTurn
                                                         : adjacentAdditions<T, Code1::transposed, Code2::transposed>;
        const ProductShape shape{shape1.height, shape1.width, shape2.width, orders};
        if constexpr (std::is_same_v<Description, Standard> && !array)  // a call takes longer than a part of a small product
            return multiplyAll<T, Description>(many, shape, adjacent, Code1::array, Code2::array, a, b, d);
        else if constexpr (std::is_same_v<Description, PerObject>)
            return callMultiplyAll<T, Description>(many, shape, adjacent, Code1::array, Code2::array, perObjectView(a), perObjectView(b),
                                                   d);
        else return callMultiplyAll<T, Description>(many, shape, adjacent, Code1::array, Code2::array, a, b, d);
    }
};

vmkmStatusCode multiplyDense4x4(const float* src1, const float* src2, float* dst) {
    if (!src1 || !src2 || !dst) return vmkmErrNullPointer;
    using Row = InRegisters<float, 4>;
    Row a[4], b[4];  // both are read before anything is written: they may overlap the result
    for (int i = 0; i < 4; ++i) a[i] = Row::load(src1 + 4 * i), b[i] = Row::load(src2 + 4 * i);
    for (const Row& row : a) {
        const auto v = row.part[0];
        (((pick<0, 0, 0, 0>(v) * b[0] + pick<1, 1, 1, 1>(v) * b[1]) + pick<2, 2, 2, 2>(v) * b[2]) + pick<3, 3, 3, 3>(v) * b[3]).store(dst);
        dst += 4;
    }
    return vmkmOk;
}

}  // namespace

VMKM_EXPORT_SINGLES(vmkmMul_mm, Product<m, m>)
VMKM_EXPORT_SINGLES(vmkmMul_mt, Product<m, t>)
VMKM_EXPORT_SINGLES(vmkmMul_tm, Product<t, m, Rules{.adjacent32f = 5}>)
VMKM_EXPORT_SINGLES(vmkmMul_tt, Product<t, t>)

VMKM_EXPORT_ARRAYS(vmkmMul_mam, Product<ma, m, Rules{.apart32f_L = 3, .apart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_mat, Product<ma, t, Rules{.apart32f = 3, .apart32f_L = 3, .apart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tam, Product<ta, m, Rules{.apart32f = 3, .apart32f_L = 3, .apart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tat, Product<ta, t, Rules{.apart32f_L = 3}>)

VMKM_EXPORT_ARRAYS(vmkmMul_mma, Product<m, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_mta, Product<m, ta, Rules{.adjacent32f_L = 2}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tma, Product<t, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_tta, Product<t, ta, Rules{.adjacent32f_L = 2, .adjacent64f_L = 2}>)

VMKM_EXPORT_ARRAYS(vmkmMul_mama, Product<ma, ma, Rules{.apart32f = 5}>)
VMKM_EXPORT_ARRAYS(vmkmMul_mata, Product<ma, ta, Rules{.inTurn64f = true}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tama, Product<ta, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_tata, Product<ta, ta>)

VMKM_EXPORT(vmkmMul_mm4x4_32f, multiplyDense4x4)

}  // namespace vmkm::product
