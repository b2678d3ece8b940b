#include "product/matrix_operands.h"
#include "product/matrix_small.h"
#include "product/vector_choice.h"

// Products of matrices whose second factor has one column, or whose first one has one row: it is a vector, for which there are faster
// kernels.
namespace vmkm::product {
namespace {

template <class T, template <class> class View> using Kernels = void(int count, const Operands<T, View>&);

template <StepRule rule, Lines lines, bool vectors, class T, template <class> class View>
void multiplyVectors(int count, const Operands<T, View>& of) {
    constexpr CallAdditions additions{asOthers, rule};
    constexpr bool isRare = rule == StepRule::inTurn || rule == StepRule::byEight;  // so that fewer shapes have kernels
    constexpr VectorCall call{
        .lines = lines, .matrices = true, .vectors = vectors, .addedVectors = false, .hasAdded = false, .turned = isRare};
    const View<const T> x = of.b.transposed();
    const View<T> d = of.d.transposed();
    VectorProducts<additions, call, View<const T>, View<T>>{of.a, x, x, d, of.inner, of.rows}.multiply(count);
}
template <StepRule rule, Lines lines, class T, template <class> class View> void multiplyLines(int count, const Operands<T, View>& of) {
    if (of.b.isSingle()) multiplyVectors<rule, lines, false>(count, of);
    else multiplyVectors<rule, lines, true>(count, of);
}
template <StepRule rule, class T, template <class> class View> Kernels<T, View>* kernelsBy(Lines lines) {
    if (lines == Lines::columns) return multiplyLines<rule, Lines::columns, T, View>;
    return multiplyLines<rule, Lines::rows, T, View>;
}

// Which lines of `a` have adjacent elements. None, too, if the columns of b or d have not.
template <class T, template <class> class View> Lines adjacentLines(const Operands<T, View>& of) {
    constexpr std::ptrdiff_t size = sizeof(T);
    const bool inRows = of.a.elemStride == size, inColumns = of.a.rowStride == size;
    if (of.b.rowStride != size || of.d.rowStride != size || (!inRows && !inColumns)) return Lines::none;
    return inColumns && of.inner > 1 ? Lines::columns : Lines::rows;  // a single column is faster as rows of one element
}

// Whether all sums go in steps of a register, but for a single row behind blocks of four, which goes as the rule says.
template <class T> bool isRule(StepRule rule, ProductAdditions additions, int rows, int terms) {
    if (terms < leastStepped) return true;  // so few have only one order
    if (rows % 4 == 1) return additions.ofRow<T>(rows - 1, rows) == lastStepping<T>(rule, 0, 1, Place::first);
    return additions.rowsBySums<T>(rows, terms).stepped == rows;
}

// The kernels that add up as `additions` says; or null, if there are none or others are faster.
template <class T, template <class> class View>
Kernels<T, View>* kernelsFor(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    const Lines lines = adjacentLines(of);
    if (lines == Lines::none) return nullptr;
    // multiplySmall keeps a matrix that many products share in registers, if it is small and its rows add up alike: here, they would take
    // up to three times as long.
    const bool isShared = count > 1 && of.a.isSingle();
    if (isShared && of.inner <= mostTerms && additions.rowsBySums<T>(of.rows, of.inner).areAlike()) return nullptr;

    if (isRule<T>(StepRule::ofColumn, additions, of.rows, of.inner)) return kernelsBy<StepRule::ofColumn, T, View>(lines);
    if constexpr (sizeof(T) == 8)  // for floats, both rules are the same
        if (isRule<T>(StepRule::ofColumnTransposed, additions, of.rows, of.inner))
            return multiplyLines<StepRule::ofColumnTransposed, Lines::columns, T, View>;
    if constexpr (isStandard<View<T>>)  // with a pointer for each matrix, only common shapes would be faster
        if (additions.sums == Sums::inTurn) return kernelsBy<StepRule::inTurn, T, View>(lines);
    return nullptr;
}

}  // namespace

template <class T, template <class> class View>
bool multiplyOneColumn(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    const auto multiply = kernelsFor(count, of, additions);
    if (multiply) multiply(count, of);
    return multiply;
}
template bool multiplyOneColumn(std::ptrdiff_t, const Operands<float, StandardView>&, ProductAdditions);
template bool multiplyOneColumn(std::ptrdiff_t, const Operands<float, PerObjectView>&, ProductAdditions);
template bool multiplyOneColumn(std::ptrdiff_t, const Operands<double, StandardView>&, ProductAdditions);
template bool multiplyOneColumn(std::ptrdiff_t, const Operands<double, PerObjectView>&, ProductAdditions);

template <class T> bool multiplyOneRow(std::ptrdiff_t count, const Operands<T, StandardView>& of, ProductAdditions additions) {
    // The transposed products have one column, whose sums all go as that of the row. For those in turn, multiplySmall has kernels.
    constexpr Stepping byEight = usualStepping<T>(StepRule::byEight);
    if (additions.ofRow<T>(0, 1) != byEight || of.inner < byEight.step) return false;
    const Operands<T, StandardView> transposed = of.transposed();
    const Lines lines = adjacentLines(transposed);
    if (lines != Lines::none) kernelsBy<StepRule::byEight, T, StandardView>(lines)(count, transposed);
    return lines != Lines::none;
}
template bool multiplyOneRow(std::ptrdiff_t, const Operands<float, StandardView>&, ProductAdditions);
template bool multiplyOneRow(std::ptrdiff_t, const Operands<double, StandardView>&, ProductAdditions);

}  // namespace vmkm::product
