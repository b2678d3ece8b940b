#include "frame/slices.h"
#include "product/matrix_apart.h"
#include "product/matrix_large.h"
#include "product/matrix_small.h"
#include "product/matrix_squares.h"

namespace vmkm::product {
namespace {

// Counted in elements of all operands.
constexpr WorkLimits limits{.standard32f = {2500, 1440},
                            .standard64f = {3600, 1440},
                            .perObject32f = {3600, 1440},
                            .perObject64f = {3600, 1440},
                            .perElement32f = {1440}};

// For a new fast shape, see matrix_small.h. Squares up to `mostInPlace` work in place. `multiplyLarge` does not, but gets none of them: of
// less than eight terms, `steppedRows` knows all sums.
template <class T, template <class> class Array>
void multiplyAdjacent(const ProductShape& shape, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                      const Array<T>& d) {
    if (isSmallSquare(shape)) return multiplySmallSquares<T>(shape, count, a, b, d);
    if (shape.inner <= mostTerms) {
        const std::optional<int> stepped = shape.additions.steppedRows<T>(shape.rows, shape.inner);
        if (stepped) return multiplySmall<T>(shape, *stepped, count, a, b, d);
    }
    for (std::ptrdiff_t k = 0; k < count; ++k) multiplyLarge<T>(shape, a.member(k), b.member(k), d.member(k));
}

// What all functions of a description share. `elements`: of all operands.
template <class T, class Description, class Many, class A, class B, class D>
vmkmStatusCode multiply(Many count, const ProductShape& shape, int64_t elements, const A& a, const B& b, const D& d) {
    const auto kernel = [&](int32_t members, Scratch, const auto& a, const auto& b, const auto& d) {
        if constexpr (!std::is_same_v<Description, PerElement>) {
            if (shape.adjacent) return multiplyAdjacent<T>(shape, members, a, b, d);
            // Columns of adjacent elements are the rows of the transposed product.
            if (a.rowStride == sizeof(T) && b.rowStride == sizeof(T) && d.rowStride == sizeof(T)) {
                const ProductShape transposed{shape.columns, shape.inner, shape.rows, true, shape.additions};
                return multiplyAdjacent<T>(transposed, members, b.transposed(), a.transposed(), d.transposed());
            }
        }
        multiplyApart<T>(shape, members, a, b, d);
    };
    const int64_t products = int64_t{count.members} * shape.rows * shape.columns * shape.inner;
    const int64_t nanoseconds = products / (shape.adjacent ? 16 : 4);  // so many in each
    const Work work{.amount = elements, .limit = limits.of<T, Description>(), .nanoseconds = nanoseconds, .countsAll = true};
    return inSlices(count, work, shape.adjacent, noScratch, kernel, a, b, d);
}

// dst = src1 src2, for an array if one of them is one.
template <class Code1, class Code2, SumRules rules = SumRules{}> struct Product {
    static constexpr bool array = Code1::array || Code2::array;
    using Result = std::conditional_t<array, ma, m>;

    template <class T, class Description>
    static vmkmStatusCode implementation(typename Code1::template Operand<Description, const T> src1, Shape stored1,
                                         typename Code2::template Operand<Description, const T> src2, Shape stored2,
                                         typename Result::template Operand<Description, T> dst, CountOf<Result> count) {
        const Shape shape1 = Code1::transposed ? stored1.transposed() : stored1;
        const Shape shape2 = Code2::transposed ? stored2.transposed() : stored2;
        const int32_t rows = shape1.height, inner = shape1.width, columns = shape2.width;
        const Sizes given{stored1.positive() && stored2.positive(), count.members, inner == shape2.height};
        if (const auto failure = UsualChecks::failure(given, src1, src2, dst)) return failure;

        const bool adjacent = haveAdjacentRows<T, Description>(src1, src2, dst);
        const bool square = rows == inner && columns == inner;
        static_assert(std::max(rules.template mostFromFirst<T, Description>(true), rules.template mostFromFirst<T, Description>(false)) <=
                      mostInPlace);  // the tables of squares end there
        const bool fromFirst = square && inner > 2 && inner <= rules.template mostFromFirst<T, Description>(adjacent);
        const bool inTurn64f = rules.inTurn64f && sizeof(T) == 8 && std::is_same_v<Description, Standard>;
        const ProductAdditions additions{fromFirst, !adjacent || inTurn64f, Code1::transposed, Code2::transposed};
        const ProductShape shape{rows, inner, columns, adjacent, additions};

        const int64_t results = int64_t{rows} * columns * count.members;
        const int64_t elements =
            (Code1::array ? count.members : 1) * stored1.elements() + (Code2::array ? count.members : 1) * stored2.elements() + results;
        const auto a = used<Code1>(src1, stored1);
        const auto b = used<Code2>(src2, stored2);
        const auto d = dst.view({columns, rows});
        if constexpr (std::is_same_v<Description, PerObject>)
            return multiply<T, Description>(count, shape, elements, perObjectView(a), perObjectView(b), d);
        else return multiply<T, Description>(count, shape, elements, a, b, d);
    }
};

vmkmStatusCode multiplyDense4x4(const float* src1, const float* src2, float* dst) {
    if (!src1 || !src2 || !dst) return vmkmErrNullPointer;
    multiply4x4({src1, 16, 4}, {src2, 16, 4}, {dst, 16, 4});
    return vmkmOk;
}

}  // namespace

VMKM_EXPORT_SINGLES(vmkmMul_mm, Product<m, m>)
VMKM_EXPORT_SINGLES(vmkmMul_mt, Product<m, t>)
VMKM_EXPORT_SINGLES(vmkmMul_tm, Product<t, m, SumRules{.fromFirst32f = 5}>)
VMKM_EXPORT_SINGLES(vmkmMul_tt, Product<t, t>)

VMKM_EXPORT_ARRAYS(vmkmMul_mam, Product<ma, m, SumRules{.fromFirstApart32f_L = 3, .fromFirstApart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_mat, Product<ma, t, SumRules{.fromFirstApart32f = 3, .fromFirstApart32f_L = 3, .fromFirstApart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tam, Product<ta, m, SumRules{.fromFirstApart32f = 3, .fromFirstApart32f_L = 3, .fromFirstApart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tat, Product<ta, t, SumRules{.fromFirstApart32f_L = 3}>)

VMKM_EXPORT_ARRAYS(vmkmMul_mma, Product<m, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_mta, Product<m, ta, SumRules{.fromFirst32f_L = 2}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tma, Product<t, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_tta, Product<t, ta, SumRules{.fromFirst32f_L = 2, .fromFirst64f_L = 2}>)

VMKM_EXPORT_ARRAYS(vmkmMul_mama, Product<ma, ma, SumRules{.fromFirstApart32f = 5}>)
VMKM_EXPORT_ARRAYS(vmkmMul_mata, Product<ma, ta, SumRules{.inTurn64f = true}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tama, Product<ta, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_tata, Product<ta, ta>)

VMKM_EXPORT(vmkmMul_mm4x4_32f, multiplyDense4x4)

}  // namespace vmkm::product
