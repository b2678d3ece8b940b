#include "product/matrix_operands.h"
#include "product/vector_choice.h"

// Products of matrices whose second factor has one column, or whose first one has one row: it is a vector, for which there are faster
// kernels.
namespace vmkm::product {
namespace {

// The products d = A x, whose sums go as the rule says. Returns whether there are kernels for them: the elements of x and d must be
// adjacent, and those of A in rows or in columns.
template <StepRule rule, class Source, class Result>
bool multiplyBy(const Source& a, const Source& x, const Result& d, int count, int terms, int results) {
    constexpr std::ptrdiff_t size = sizeof(typename Result::Element);
    const bool inRows = a.elemStride == size, inColumns = a.rowStride == size;
    if (x.elemStride != size || d.elemStride != size || (!inRows && !inColumns)) return false;

    const auto multiplyLines = [&]<Lines lines, bool matrices, bool vectors>() {
        constexpr CallAdditions additions{asOthers, rule};
        constexpr VectorCall call{.lines = lines,
                                  .matrices = matrices,
                                  .vectors = vectors,
                                  .addedVectors = false,
                                  .hasAdded = false,
                                  .turned = rule == StepRule::inTurn || rule == StepRule::byEight};  // rare, so fewer shapes have kernels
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

// Whether all sums go in steps of a register, but for a single row behind blocks of four, which goes as the rule says.
template <class T> bool isRule(StepRule rule, ProductAdditions additions, int rows, int terms) {
    if (terms < leastStepped) return true;  // so few have only one order
    if (rows % 4 == 1) return additions.ofRow<T>(rows - 1, rows) == lastStepping<T>(rule, 0, 1, Place::first);
    return additions.rowsBySums<T>(rows, terms).stepped == rows;
}

}  // namespace

template <class T, template <class> class View>
bool multiplyOneColumn(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    const View<const T> x = of.b.transposed();
    const View<T> d = of.d.transposed();
    if (isRule<T>(StepRule::ofColumn, additions, of.rows, of.inner))
        return multiplyBy<StepRule::ofColumn>(of.a, x, d, count, of.inner, of.rows);
    if constexpr (sizeof(T) == 8)  // for floats, both rules are the same
        if (isRule<T>(StepRule::ofColumnTransposed, additions, of.rows, of.inner))
            return multiplyBy<StepRule::ofColumnTransposed>(of.a, x, d, count, of.inner, of.rows);
    if constexpr (isStandard<View<T>>)  // with a pointer for each matrix, only common shapes would be faster
        if (additions.rowsBySums<T>(of.rows, of.inner).inTurn == of.rows)
            return multiplyBy<StepRule::inTurn>(of.a, x, d, count, of.inner, of.rows);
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
