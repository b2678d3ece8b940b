/*
 * Exports sums and differences of two matrices, each as an Elementwise instance made of an
 * operation, a set of rules and two operand tags. The tags stand in the order of the letters in
 * the exported name. Sums need each pair of the four tags once, which makes 10, while differences
 * depend on the order and have all 16.
 */
#include "elementwise/elementwise.h"

namespace vmkm::elementwise {

// Limits that are not named here keep the defaults of their type.
constexpr Rules usual{
    {.standard32f = {2999, 1999}, .standard64f = {1999}, .perObject32f = {1999}, .perObject64f = {1999}, .perElement32f = {1999}}};
// Differs from the usual rules only in what is checked first. It belongs to the exports that pair
// ma with m, in either order; those with two arrays or with a transposed operand do not use it.
constexpr Rules stridesFirst{usual.limits, Checked::stridesBeforeSizes};

VMKM_EXPORT_SINGLES(vmkmAdd_mm, Elementwise<Sum, usual, m, m>)
VMKM_EXPORT_SINGLES(vmkmAdd_tm, Elementwise<Sum, usual, t, m>)
VMKM_EXPORT_SINGLES(vmkmAdd_tt, Elementwise<Sum, usual, t, t>)
VMKM_EXPORT_ARRAYS(vmkmAdd_mam, Elementwise<Sum, stridesFirst, ma, m>)
VMKM_EXPORT_ARRAYS(vmkmAdd_mat, Elementwise<Sum, usual, ma, t>)
VMKM_EXPORT_ARRAYS(vmkmAdd_tam, Elementwise<Sum, usual, ta, m>)
VMKM_EXPORT_ARRAYS(vmkmAdd_tat, Elementwise<Sum, usual, ta, t>)
VMKM_EXPORT_ARRAYS(vmkmAdd_mama, Elementwise<Sum, usual, ma, ma>)
VMKM_EXPORT_ARRAYS(vmkmAdd_tama, Elementwise<Sum, usual, ta, ma>)
VMKM_EXPORT_ARRAYS(vmkmAdd_tata, Elementwise<Sum, usual, ta, ta>)

VMKM_EXPORT_SINGLES(vmkmSub_mm, Elementwise<Difference, usual, m, m>)
VMKM_EXPORT_SINGLES(vmkmSub_mt, Elementwise<Difference, usual, m, t>)
VMKM_EXPORT_SINGLES(vmkmSub_tm, Elementwise<Difference, usual, t, m>)
VMKM_EXPORT_SINGLES(vmkmSub_tt, Elementwise<Difference, usual, t, t>)
VMKM_EXPORT_ARRAYS(vmkmSub_mam, Elementwise<Difference, stridesFirst, ma, m>)
VMKM_EXPORT_ARRAYS(vmkmSub_mat, Elementwise<Difference, usual, ma, t>)
VMKM_EXPORT_ARRAYS(vmkmSub_tam, Elementwise<Difference, usual, ta, m>)
VMKM_EXPORT_ARRAYS(vmkmSub_tat, Elementwise<Difference, usual, ta, t>)
VMKM_EXPORT_ARRAYS(vmkmSub_mma, Elementwise<Difference, stridesFirst, m, ma>)
VMKM_EXPORT_ARRAYS(vmkmSub_mta, Elementwise<Difference, usual, m, ta>)
VMKM_EXPORT_ARRAYS(vmkmSub_tma, Elementwise<Difference, usual, t, ma>)
VMKM_EXPORT_ARRAYS(vmkmSub_tta, Elementwise<Difference, usual, t, ta>)
VMKM_EXPORT_ARRAYS(vmkmSub_mama, Elementwise<Difference, usual, ma, ma>)
VMKM_EXPORT_ARRAYS(vmkmSub_mata, Elementwise<Difference, usual, ma, ta>)
VMKM_EXPORT_ARRAYS(vmkmSub_tama, Elementwise<Difference, usual, ta, ma>)
VMKM_EXPORT_ARRAYS(vmkmSub_tata, Elementwise<Difference, usual, ta, ta>)

}  // namespace vmkm::elementwise
