#include "product/one_column.h"
#include "product/vector.h"

// Arrays of matrices.
namespace vmkm::product {

VMKM_EXPORT_ARRAYS(vmkmMul_mav, MatrixVector<additionsOfMav, ma, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_tav, MatrixVector<additionsOfTav, ta, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_mava, MatrixVector<additionsOfMav, ma, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_tava, MatrixVector<additionsOfTava, ta, va>)

// ---- Products of matrices whose second factor has one column ----

namespace {

template <StepRule rule, Lines lines, bool vectors, class T, template <class> class View>
void multiplyVectors(int count, const Operands<T, View>& of) {
    constexpr CallAdditions additions{asOthers, rule};
    constexpr VectorCall call{.lines = lines, .matrices = true, .vectors = vectors, .addedVectors = false, .hasAdded = false};
    const View<const T> x = of.b.transposed();
    const View<T> d = of.d.transposed();
    VectorProducts<additions, call, View<const T>, View<T>>{of.a, x, x, d, of.inner, of.rows}.multiply(count);
}
template <StepRule rule, Lines lines, class T, template <class> class View> void multiplyColumns(int count, const Operands<T, View>& of) {
    if (of.b.isSingle()) multiplyVectors<rule, lines, false>(count, of);
    else multiplyVectors<rule, lines, true>(count, of);
}

// Whether a single row behind blocks of four adds up as one of the two rules says, whichever factors are used transposed.
template <class T> constexpr bool isLastRowKnown() {
    for (const bool transposed1 : {false, true})
        for (const bool transposed2 : {false, true}) {
            const Stepping last = ProductAdditions{Sums::byRows, transposed1, transposed2}.template ofRow<T>(4, 5);
            if (last != lastStepping<T>(StepRule::ofColumn, 0, 1, Place::first) &&
                last != lastStepping<T>(StepRule::ofColumnTransposed, 0, 1, Place::first))
                return false;
        }
    return true;
}
static_assert(isLastRowKnown<float>() && isLastRowKnown<double>());

}  // namespace

template <class T, template <class> class View>
void multiplyOneColumn(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    if constexpr (sizeof(T) == 8)
        if (of.rows % 4 == 1 &&
            additions.ofRow<T>(of.rows - 1, of.rows) == lastStepping<T>(StepRule::ofColumnTransposed, 0, 1, Place::first))
            return multiplyColumns<StepRule::ofColumnTransposed, Lines::columns>(count, of);
    if (of.a.elemStride == sizeof(T)) return multiplyColumns<StepRule::ofColumn, Lines::rows>(count, of);
    multiplyColumns<StepRule::ofColumn, Lines::columns>(count, of);
}
template void multiplyOneColumn(std::ptrdiff_t, const Operands<float, StandardView>&, ProductAdditions);
template void multiplyOneColumn(std::ptrdiff_t, const Operands<float, PerObjectView>&, ProductAdditions);
template void multiplyOneColumn(std::ptrdiff_t, const Operands<double, StandardView>&, ProductAdditions);
template void multiplyOneColumn(std::ptrdiff_t, const Operands<double, PerObjectView>&, ProductAdditions);

}  // namespace vmkm::product
