/*
 * Multiplies matrices, single or in arrays, each factor used as stored or transposed.
 * Product::implementation derives the shapes, checks them, fixes how sums are added up and
 * estimates the work; inSlices then runs Multiply on the Operands, which calls the multiply
 * compiled in matrix_32f.cpp and matrix_64f.cpp. The order of additions is settled once, before
 * slicing, so that how a call is cut has no say in it. The dense 4x4 export bypasses all this and
 * goes straight to its kernel.
 */
#include "frame/slices.h"
#include "product/matrix_operands.h"
#include "product/matrix_squares.h"

namespace vmkm::product {
namespace {

// Counted in elements of all operands.
constexpr WorkLimits limits{.standard32f = {2500, 1440},
                            .standard64f = {3600, 1440},
                            .perObject32f = {3600, 1440},
                            .perObject64f = {3600, 1440},
                            .perElement32f = {1440}};

// What threads call for their slices.
struct Multiply {
    ProductAdditions additions;
    void operator()(std::ptrdiff_t count, Scratch, const auto& operands) const { multiply(count, operands, additions); }
};

// A single matrix beside arrays of pointers is seen as they are. The result refers to the operand.
template <class Description, class Code, class Operand> auto viewOf(const Operand& operand, Shape stored) {
    if constexpr (std::is_same_v<Description, PerObject> && !Code::array) {
        // The address of the operand's own base serves as a table of one entry, and the zeros keep
        // each member on that entry. So the operand must stay where it is as long as the view is
        // used.
        const PerObjectView view{&operand.base, 0, 0, operand.rowStride, operand.elemStride};
        if constexpr (Code::transposed) return view.transposed();
        else return view;
    } else {
        return used<Code>(operand, stored);
    }
}
// Refuses temporaries: the view would keep the address of a base that is gone.
template <class Description, class Code, class Operand> void viewOf(const Operand&&, Shape) = delete;

// dst = src1 src2, for an array if one of them is one.
template <class Code1, class Code2, OwnAdditions own = OwnAdditions{}> struct Product {
    static constexpr bool array = Code1::array || Code2::array;
    using Result = std::conditional_t<array, ma, m>;

    template <class T, class Description>
    static vmkmStatusCode implementation(typename Code1::template Operand<Description, const T> src1, Shape stored1,
                                         typename Code2::template Operand<Description, const T> src2, Shape stored2,
                                         typename Result::template Operand<Description, T> dst, CountOf<Result> count) {
        // Shapes as used, not as stored: a first factor stored with height 3 and width 2 gives,
        // transposed, 2 rows and an inner length of 3.
        const Shape shape1 = Code1::transposed ? stored1.transposed() : stored1;
        const Shape shape2 = Code2::transposed ? stored2.transposed() : stored2;
        const int32_t rows = shape1.height, inner = shape1.width, columns = shape2.width;
        // The last condition compares the shapes as used; the signs are tested on the stored ones.
        const Sizes given{stored1.positive() && stored2.positive(), count.members, inner == shape2.height};
        if (const auto failure = UsualChecks::failure(given, src1, src2, dst)) return failure;

        const bool adjacent = haveAdjacentRows<T, Description>(src1, src2, dst);
        // Holds for adjacent elements and for others: no function may start sums with their first
        // term beyond order 6, the largest that may work in place.
        static_assert(std::max(own.template largest<T, Description>(true), own.template largest<T, Description>(false)) <= mostInPlace);
        static_assert(own.template sums<T, Description>(false, 0) == Sums::inTurn, "kernels for elements apart know no steps");
        // With 0, other shapes never get sums that start with their first term, for these need an
        // order of at least 3.
        const int order = rows == inner && columns == inner ? inner : 0;  // of squares
        const ProductAdditions additions{own.template sums<T, Description>(adjacent, order), Code1::transposed, Code2::transposed};

        // Counted in elements of all operands.
        const int64_t elements = (Code1::array ? count.members : 1) * stored1.elements() +
                                 (Code2::array ? count.members : 1) * stored2.elements() + int64_t{rows} * columns * count.members;
        // The first factor is widened, so the whole product is formed in 64 bits. 1000 products of
        // order 4 make 64000, estimated below at 4000 nanoseconds if adjacent or in planes, else
        // at 16000.
        const int64_t products = int64_t{count.members} * rows * columns * inner;
        const int64_t nanoseconds = products / (adjacent || isInPlanes(dst.view({columns, rows})) ? 16 : 4);  // so many in each
        const Work work{.amount = elements, .limit = limits.of<T, Description>(), .nanoseconds = nanoseconds, .countsAll = true};

        // The views are made in place: to copy what was just written takes longer than a small product.
        return inSlices(count, work, adjacent, noScratch, Multiply{additions},
                        Operands{viewOf<Description, Code1>(src1, stored1), viewOf<Description, Code2>(src2, stored2),
                                 dst.view({columns, rows}), rows, inner, columns});
    }
};

// Takes no strides: rows are 16 bytes apart and elements 4, so each operand is 16 floats without
// gaps. Pointers are tested before the first read.
vmkmStatusCode multiplyDense4x4(const float* src1, const float* src2, float* dst) {
    if (!src1 || !src2 || !dst) return vmkmErrNullPointer;
    multiply4x4({src1, 16, 4}, {src2, 16, 4}, {dst, 16, 4});
    return vmkmOk;
}

}  // namespace

// The numbers in OwnAdditions decide the last bits of results. In vmkmMul_tm, squares of adjacent
// floats in the standard description start with their first term for orders 3 to 5, while order 6
// goes by rows.
VMKM_EXPORT_SINGLES(vmkmMul_mm, Product<m, m>)
VMKM_EXPORT_SINGLES(vmkmMul_mt, Product<m, t>)
VMKM_EXPORT_SINGLES(vmkmMul_tm, Product<t, m, OwnAdditions{.largest32f = 5}>)
VMKM_EXPORT_SINGLES(vmkmMul_tt, Product<t, t>)

VMKM_EXPORT_ARRAYS(vmkmMul_mam, Product<ma, m, OwnAdditions{.largestApart32f_L = 3, .largestApart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_mat, Product<ma, t, OwnAdditions{.largestApart32f = 3, .largestApart32f_L = 3, .largestApart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tam, Product<ta, m, OwnAdditions{.largestApart32f = 3, .largestApart32f_L = 3, .largestApart32f_P = 3}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tat, Product<ta, t, OwnAdditions{.largestApart32f_L = 3}>)

VMKM_EXPORT_ARRAYS(vmkmMul_mma, Product<m, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_mta, Product<m, ta, OwnAdditions{.largest32f_L = 2}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tma, Product<t, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_tta, Product<t, ta, OwnAdditions{.largest32f_L = 2, .largest64f_L = 2}>)

VMKM_EXPORT_ARRAYS(vmkmMul_mama, Product<ma, ma, OwnAdditions{.largestApart32f = 5}>)
VMKM_EXPORT_ARRAYS(vmkmMul_mata, Product<ma, ta, OwnAdditions{.inTurn64f = true}>)
VMKM_EXPORT_ARRAYS(vmkmMul_tama, Product<ta, ma>)
VMKM_EXPORT_ARRAYS(vmkmMul_tata, Product<ta, ta>)

VMKM_EXPORT(vmkmMul_mm4x4_32f, multiplyDense4x4)

}  // namespace vmkm::product
