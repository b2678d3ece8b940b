#include "product/matrix_operands.h"
#include "product/matrix_small.h"
#include "product/vector_choice.h"

// Products of matrices whose second factor has one column, or whose first one has one row: it is a vector, for which there are faster
// kernels.
namespace vmkm::product {
namespace {

// The products d = A x, whose sums go as the rule says. The elements of x and of d are adjacent. Returns whether there are kernels: those
// of A must be adjacent, too, in rows or in columns.
template <StepRule rule, class Source, class Result>
bool multiplyBy(const Source& a, const Source& x, const Result& d, int count, int terms, int results) {
    constexpr std::ptrdiff_t size = sizeof(typename Result::Element);
    const bool inRows = a.elemStride == size, inColumns = a.rowStride == size;
    if (!inRows && !inColumns) return false;

    const auto multiplyLines = [&]<Lines lines, bool matrices, bool vectors>() {
        constexpr CallAdditions additions{asOthers, rule};
        constexpr VectorCall call{.lines = lines, .matrices = matrices, .vectors = vectors};
        VectorProducts<additions, call, Source, Result>{a, x, x, d, terms, results}.multiply(count);
    };
    const auto multiply = [&]<bool matrices, bool vectors>() {
        if (inColumns && terms > 1) multiplyLines.template operator()<Lines::columns, matrices, vectors>();
        else multiplyLines.template operator()<Lines::rows, matrices, vectors>();  // a single column, too: as rows of one element
    };
    if (count >= fewestSharing && a.isSingle()) multiply.template operator()<false, true>();
    else if (x.isSingle()) multiply.template operator()<true, false>();
    else multiply.template operator()<true, true>();
    return true;
}

}  // namespace

template <class T, template <class> class View>
bool multiplyOneColumn(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    const RowsBySums sums = additions.rowsBySums<T>(of.rows, of.inner);
    // With pointers, only common shapes have kernels here that read a shared matrix once. multiplySmall has others.
    const bool isShared = count > 1 && of.a.isSingle();
    if (!isStandard<View<T>> && isShared && of.inner <= mostTerms && sums.areAlike()) return false;

    const View<const T> x = of.b.transposed();
    const View<T> d = of.d.transposed();
    // Whether all sums go in steps of a register, but for a single row behind blocks of four, which goes as the rule says.
    const auto isRule = [&](StepRule rule) {
        if (of.inner < leastStepped) return true;  // so few have only one order
        if (of.rows % 4 == 1) return additions.ofRow<T>(of.rows - 1, of.rows) == lastStepping<T>(rule, 0, 1, Place::first);
        return sums.stepped == of.rows;
    };
    if (isRule(StepRule::ofColumn)) return multiplyBy<StepRule::ofColumn>(of.a, x, d, count, of.inner, of.rows);
    if constexpr (sizeof(T) == 8)  // for floats, both rules are the same
        if (isRule(StepRule::ofColumnTransposed)) return multiplyBy<StepRule::ofColumnTransposed>(of.a, x, d, count, of.inner, of.rows);
    if constexpr (isStandard<View<T>>)  // with pointers, only common shapes would be faster
        if (sums.inTurn == of.rows) return multiplyBy<StepRule::inTurn>(of.a, x, d, count, of.inner, of.rows);
    return false;
}
template bool multiplyOneColumn(std::ptrdiff_t, const Operands<float, StandardView>&, ProductAdditions);
template bool multiplyOneColumn(std::ptrdiff_t, const Operands<float, PerObjectView>&, ProductAdditions);
template bool multiplyOneColumn(std::ptrdiff_t, const Operands<double, StandardView>&, ProductAdditions);
template bool multiplyOneColumn(std::ptrdiff_t, const Operands<double, PerObjectView>&, ProductAdditions);

template <class T> bool multiplyOneRow(std::ptrdiff_t count, const Operands<T, StandardView>& of, ProductAdditions additions) {
    if (of.inner == 1) return false;  // a number times a row: d may lie on b, which kernels for vectors read while they write
    // The transposed products have one column, whose sums all go as that of the row.
    const StandardView<const T> a = of.b.transposed();
    const Stepping steps = plainest<T>(additions.ofRow<T>(0, 1), of.inner);
    if (steps == inTurn) return multiplyBy<StepRule::inTurn>(a, of.a, of.d, count, of.inner, of.columns);
    if (steps == usualStepping<T>(StepRule::byEight)) return multiplyBy<StepRule::byEight>(a, of.a, of.d, count, of.inner, of.columns);
    return false;
}
template bool multiplyOneRow(std::ptrdiff_t, const Operands<float, StandardView>&, ProductAdditions);
template bool multiplyOneRow(std::ptrdiff_t, const Operands<double, StandardView>&, ProductAdditions);

}  // namespace vmkm::product
