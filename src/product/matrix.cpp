#include "frame/road.h"
#include "product/matrix_apart.h"
#include "product/matrix_kernels.h"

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

// Up to eight columns, or any number in parts; but not in parts what is read once for many rows, and squares in lists.
template <class T, template <class> class Array>
[[gnu::always_inline]] inline void multiplyNarrow(const Array<const T>& a, const Array<const T>& b, const Array<T>& d,
                                                  const Extent& extent) {
    const bool listed = std::is_same_v<Array<T>, Tabled<T>>;
    const bool whole = extent.columns <= 8 && (listed ? extent.inner == extent.columns : extent.count == 1 && extent.rows > 16);
    const std::ptrdiff_t most = !whole && isLarge<T>(extent.inner, extent.columns) ? fullLanes<T> : extent.columns;
    if (const auto kernel = shortKernels<T, Array>[extent.inner - 1][most - 1]) return kernel(a, b, d, extent);
    if constexpr (std::is_same_v<Array<T>, Tabled<T>>) {  // one object after the other
        const auto kernel = shortKernels<T, Strided>[extent.inner - 1][most - 1];
        const Extent one{1, extent.rows, extent.stepped, extent.inner, extent.columns};
        Strided<const T> ak{nullptr, 0, a.rowStride, a.elemStride}, bk{nullptr, 0, b.rowStride, b.elemStride};
        Strided<T> dk{nullptr, 0, d.rowStride, d.elemStride};
        for (std::ptrdiff_t k = 0; k < extent.count; ++k) {
            ak.base = a.member(k).base, bk.base = b.member(k).base, dk.base = d.member(k).base;
            kernel(ak, bk, dk, one);
        }
    }
}

template <class T, template <class> class Array>
[[gnu::noinline]] void multiplyWide(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, const Extent& extent) {
    const auto [count, rows, stepped, inner, columns] = extent;
    constexpr std::ptrdiff_t atOnce = 2 * fullLanes<T>;
    for (std::ptrdiff_t j = 0; j < columns; j += atOnce)
        multiplyNarrow<T, Array>(a, columnsFrom(j, b), columnsFrom(j, d),
                                 {count, rows, stepped, inner, std::min<std::ptrdiff_t>(atOnce, columns - j)});
}

// Sums that do not start with their first product. Adjacent are the elements of rows, or of columns where a factor is used transposed.
// The sizes come one by one: GCC reads neighbours in memory as one, which has to wait when they were just written.
template <class T, template <class> class Array>
[[gnu::always_inline]] inline void multiplyAdjacent(int rows, int inner, int columns, const ProductOrders& orders, std::ptrdiff_t count,
                                                    const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    Extent extent{count, rows, orders.stepped(rows, inner), inner, columns};
    const bool longSteps = inner >= 8 && extent.stepped < rows && orders.whole != inTurn;
    if (inner > longestShort || longSteps) {
        for (std::ptrdiff_t k = 0; k < count; ++k) multiplyLarge<T>({rows, inner, columns, orders}, a.member(k), b.member(k), d.member(k));
        return;
    }
    const bool alike = extent.stepped == 0 || extent.stepped == rows;
    if constexpr (std::is_same_v<Array<T>, Strided<T>>)
        if (alike && columns > 2 && !b.objStride && a.objStride == rows * a.rowStride &&
            d.objStride == rows * d.rowStride)  // one tall matrix
            extent = {1, count * rows, count * extent.stepped, inner, columns};
    if (alike && columns == 1 && d.rowStride == sizeof(T)) {  // a row of the transposed product
        const Extent transposed{extent.count, 1, extent.stepped > 0, inner, extent.rows};
        const auto multiply = extent.rows > 8 && !isLarge<T>(inner, extent.rows) ? multiplyWide<T, Array> : multiplyNarrow<T, Array>;
        if constexpr (std::is_same_v<Array<T>, Strided<T>>)
            if (!a.objStride)  // the vectors are the rows of one tall matrix
                return multiply({b.base, 0, b.objStride, b.rowStride}, a.transposed(), {d.base, 0, d.objStride, sizeof(T)},
                                {1, count, transposed.stepped * count, inner, rows});
        return multiply(b.transposed(), a.transposed(), d.transposed(), transposed);
    }
    if (columns > 8 && !isLarge<T>(inner, columns)) multiplyWide<T, Array>(a, b, d, extent);
    else multiplyNarrow<T, Array>(a, b, d, extent);
}

// What the road of a call leads to.
template <class T> struct Multiply {
    ProductShape shape;
    bool adjacent;

    template <template <class> class Array>
    [[gnu::always_inline]] void operator()(int32_t count, void*, const Array<const T>& a, const Array<const T>& b,
                                           const Array<T>& d) const {
        if constexpr (!std::is_same_v<Array<T>, Scattered<T>>)
            if (adjacent) {
                if (&shape.orders != &firstProductFirst)
                    return multiplyAdjacent<T, Array>(shape.rows, shape.inner, shape.columns, shape.orders, count, a, b, d);
                const Extent extent{count, shape.rows, 0, shape.inner, shape.columns};
                withConstant<3, 6>(shape.inner, [&](auto n) { multiplyMembers<T, Array, startingWithFirst, n, n, n>(a, b, d, extent); });
                return;
            }
        multiplyApart<T>(shape, count, a, b, d);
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
        const ProductOrders& orders = startsWithFirst ? firstProductFirst
                                      : inTurn        ? productsInTurn
                                                      : adjacentOrders<T, Code1::transposed, Code2::transposed>;
        const ProductShape shape{shape1.height, shape1.width, shape2.width, orders};
        if constexpr (std::is_same_v<Description, Standard> && !array)  // a call takes longer than a part of a small product
            return multiplyAll<T, Description>(many, shape, adjacent, Code1::array, Code2::array, a, b, d);
        else if constexpr (std::is_same_v<Description, PerObject>)
            return callMultiplyAll<T, Description>(many, shape, adjacent, Code1::array, Code2::array, tabled(a), tabled(b), d);
        else return callMultiplyAll<T, Description>(many, shape, adjacent, Code1::array, Code2::array, a, b, d);
    }
};

vmkmStatusCode multiplyDense4x4(const float* src1, const float* src2, float* dst) {
    if (!src1 || !src2 || !dst) return vmkmErrNullPointer;
    WholeRow<float, 4> rows[4];
    for (int l = 0; l < 4; ++l) rows[l] = WholeRow<float, 4>::load(src2 + 4 * l);
    multiply4x4<false>(Matrix<const float>{src1, 16, 4}, rows, Matrix<float>{dst, 16, 4});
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
