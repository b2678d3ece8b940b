#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "product/matrix_kernels.h"

namespace vmkm {
namespace {

// What the functions do differently: the order up to which the elements of square products, from order 3 on, are sums that
// start with the first product. Above it, and in all other shapes, sums start at +0, so that a sum of -0 alone is +0; where
// elements are adjacent, such squares also follow the orders of other shapes.
struct Rules {
    int adjacent32f = 6, adjacent32f_L = 6, adjacent64f_L = 6;
    int apart32f = 6, apart32f_L = 6, apart32f_P = 6;
    bool inTurn64f = false;  // other shapes of adjacent elements add their products one by one

    template <class T, class Description> constexpr int adjacentSquares() const {
        constexpr bool perObject = std::is_same_v<Description, PerObject>;
        return sizeof(T) == 4 ? (perObject ? adjacent32f_L : adjacent32f) : (perObject ? adjacent64f_L : 6);
    }
    template <class T, class Description> constexpr int apartSquares() const {
        if (sizeof(T) == 8) return 6;
        return std::is_same_v<Description, Standard> ? apart32f : std::is_same_v<Description, PerObject> ? apart32f_L : apart32f_P;
    }
};

// dst = src1 src2, for an array if one of them is one.
template <class Code1, class Code2, Rules rules = Rules{}> struct Product {
    static constexpr bool array = Code1::array || Code2::array;
    using Result = std::conditional_t<array, ma, m>;
    using Many = std::conditional_t<array, Count, Once>;

    template <class T, class Description>
    static vmkmStatusCode implementation(typename Code1::template Operand<Description, const T> src1, Shape stored1,
                                         typename Code2::template Operand<Description, const T> src2, Shape stored2,
                                         typename Result::template Operand<Description, T> dst, Many many) {
        const Shape shape1 = Code1::transposed ? stored1.transposed() : stored1,
                    shape2 = Code2::transposed ? stored2.transposed() : stored2;
        using enum Check;
        if (const vmkmStatusCode failure = Checks<nulls, counts, sizes, shapes, strides, offsets>::failure(
                Sizes{stored1.positive() && stored2.positive(), many.objects, shape1.width == shape2.height}, src1, src2, dst))
            return failure;

        const ProductShape shape{shape1.height, shape1.width, shape2.width};
        const auto a = used<Code1>(src1, stored1);
        const auto b = used<Code2>(src2, stored2);
        const auto d = dst.view({shape.columns, shape.rows});
        bool adjacent = false;
        if constexpr (!std::is_same_v<Description, PerElement>)
            adjacent = src1.elemStride == sizeof(T) && src2.elemStride == sizeof(T) && dst.elemStride == sizeof(T);
        const ProductOrders& orders = adjacent ? adjacentOrder<T, Description> : productsInTurn;
        const auto kernel = choose<T, Description>(shape, adjacent);
        if constexpr (!array && std::is_same_v<Description, Standard>) {  // the shortest way
            kernel({{&a.base, a.rowStride, a.elemStride}, {&b.base, b.rowStride, b.elemStride}, {&d.base, d.rowStride, d.elemStride}}, 1,
                   shape, orders);
            return vmkmOk;
        }
        const auto slice = [&](int32_t first, int32_t objects) {
            run<T>(kernel, a.from(first), b.from(first), d.from(first), objects, shape, orders);
        };

        if constexpr (array) {
            const int64_t count = many.objects, results = int64_t{shape.rows} * shape.columns;
            const int64_t work =
                (Code1::array ? count : 1) * stored1.elements() + (Code2::array ? count : 1) * stored2.elements() + count * results;
            const int64_t limit = !adjacent ? 1440 : std::is_same_v<Description, Standard> && sizeof(T) == 4 ? 2500 : 3600;
            if (work > limit) {
                spread(many.objects, count * results * shape.inner / (adjacent ? 12 : 4), slice);
                return vmkmOk;
            }
        }
        slice(0, many.objects);
        return vmkmOk;
    }

private:
    template <class T, class Description>
    static constexpr ProductOrders adjacentOrder = rules.inTurn64f && sizeof(T) == 8 && std::is_same_v<Description, Standard>
                                                       ? productsInTurn
                                                       : adjacentOrders<T, Code1::transposed, Code2::transposed>;

    template <class T, class Description> static auto choose(ProductShape shape, [[maybe_unused]] bool adjacent) {
        constexpr int adjacentTo = rules.template adjacentSquares<T, Description>(),
                      apartTo = rules.template apartSquares<T, Description>();
        const auto kernel = [&]<int n>() {  // for squares of order n, or 0: any shape
            constexpr ProductOrders apart = n <= apartTo ? firstProductFirst : productsInTurn;
            constexpr ProductOrders inRows = n <= adjacentTo ? firstProductFirst : adjacentOrder<T, Description>;
            if constexpr (std::is_same_v<Description, PerElement>) {
                if constexpr (n == 0) return scatteredShapes<T>;
                else return scatteredSquares<T, n, apart>;
            } else {
                if constexpr (n == 0) return stridedShapes<T>;
                else return adjacent ? adjacentSquares<T, n, Code1::transposed, Code2::transposed, inRows> : stridedSquares<T, n, apart>;
            }
        };
        switch (shape.rows == shape.inner && shape.rows == shape.columns ? shape.rows : 0) {
            case 3:
                return kernel.template operator()<3>();
            case 4:
                return kernel.template operator()<4>();
            case 5:
                return kernel.template operator()<5>();
            case 6:
                return kernel.template operator()<6>();
        }
        return kernel.template operator()<0>();
    }
};

vmkmStatusCode multiplyDense4x4(const float* src1, const float* src2, float* dst) {
    if (!src1 || !src2 || !dst) return vmkmErrNullPointer;
    constexpr std::ptrdiff_t element = sizeof(float), row = 4 * element;
    multiply4x4(AdjacentMatrix<const float, false>({src1, row, element}), AdjacentMatrix<const float, false>({src2, row, element}),
                AdjacentMatrix<float, false>({dst, row, element}));
    return vmkmOk;
}

}  // namespace
}  // namespace vmkm

using namespace vmkm;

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
