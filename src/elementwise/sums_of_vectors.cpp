/*
 * Exports sums and differences of vectors with vectors or constants, each as an Elementwise
 * instance of an operation, rules and two operand tags. All rules share one set of limits and
 * differ in how arguments are checked or counted. Sums have no form with the constant first, as
 * the order does not matter to them.
 */
#include "elementwise/elementwise.h"

namespace vmkm::elementwise {

constexpr Rules usual{
    {.standard32f = {4800}, .standard64f = {1400}, .perObject32f = {2500}, .perObject64f = {2500}, .perElement32f = {1500}}};
constexpr Rules countLate{usual.limits, Checked::countLate};
// Names its members because it skips the one for the order of checks, which keeps its default.
constexpr Rules constantAsVector{.limits = usual.limits, .counted = Counted::elementsAndConstant};
// The exports ending in Sub_vac and Sub_cva have the same tags, va and c, and differ in the
// operation and in this way of counting.
constexpr Rules fromConstant{.limits = usual.limits, .counted = Counted::membersAndConstant};

VMKM_EXPORT_SINGLES(vmkmAdd_vv, Elementwise<Sum, usual, v, v>)
VMKM_EXPORT_ARRAYS(vmkmAdd_vav, Elementwise<Sum, countLate, va, v>)
VMKM_EXPORT_ARRAYS(vmkmAdd_vava, Elementwise<Sum, usual, va, va>)
VMKM_EXPORT_SINGLES(vmkmAdd_vc, Elementwise<Sum, usual, v, c>)
VMKM_EXPORT_ARRAYS(vmkmAdd_vac, Elementwise<Sum, constantAsVector, va, c>)
VMKM_EXPORT_ARRAYS(vmkmAdd_vca, Elementwise<Sum, usual, v, ca>)
VMKM_EXPORT_ARRAYS(vmkmAdd_vaca, Elementwise<Sum, usual, va, ca>)

VMKM_EXPORT_SINGLES(vmkmSub_vv, Elementwise<Difference, usual, v, v>)
VMKM_EXPORT_ARRAYS(vmkmSub_vav, Elementwise<Difference, countLate, va, v>)
VMKM_EXPORT_ARRAYS(vmkmSub_vva, Elementwise<Difference, usual, v, va>)
VMKM_EXPORT_ARRAYS(vmkmSub_vava, Elementwise<Difference, usual, va, va>)
VMKM_EXPORT_SINGLES(vmkmSub_vc, Elementwise<Difference, usual, v, c>)
VMKM_EXPORT_ARRAYS(vmkmSub_vac, Elementwise<Difference, constantAsVector, va, c>)
VMKM_EXPORT_ARRAYS(vmkmSub_vca, Elementwise<Difference, usual, v, ca>)
VMKM_EXPORT_ARRAYS(vmkmSub_vaca, Elementwise<Difference, usual, va, ca>)

// Constant minus vector; the vector comes first all the same.
VMKM_EXPORT_SINGLES(vmkmSub_cv, Elementwise<DifferenceFrom, usual, v, c>)
VMKM_EXPORT_ARRAYS(vmkmSub_cva, Elementwise<DifferenceFrom, fromConstant, va, c>)
VMKM_EXPORT_ARRAYS(vmkmSub_cav, Elementwise<DifferenceFrom, usual, v, ca>)
VMKM_EXPORT_ARRAYS(vmkmSub_cava, Elementwise<DifferenceFrom, usual, va, ca>)

}  // namespace vmkm::elementwise
