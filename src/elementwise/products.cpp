/*
 * Binds three operations, Multiple, Combination and ScaledSum, to exported names, each with a
 * table of Rules and the kinds of its sources. All of it is settled at compile time. Functions
 * that name the same table share it, so a changed number affects each of them.
 */
#include "elementwise/elementwise.h"

namespace vmkm::elementwise {

// Designated initializers must keep the order in which Rules declares its members. Where one
// number stands instead of two, as for perElement32f, the rest is left to its default.
constexpr Rules ofVectors{{.standard32f = {2500, 1440},
                           .standard64f = {3600, 1440},
                           .perObject32f = {3600, 1440},
                           .perObject64f = {3600, 1440},
                           .perElement32f = {1440}}};
// For the two products whose second source is ca.
constexpr Rules byConstants{
    {.standard32f = {2100}, .standard64f = {2100}, .perObject32f = {1200}, .perObject64f = {1200}, .perElement32f = {650}}};
constexpr Rules ofMatrices{
    {.standard32f = {3500}, .standard64f = {3500}, .perObject32f = {3500, 1500}, .perObject64f = {3500}, .perElement32f = {1700}}};
// Shared by all three forms of Combination.
constexpr Rules ofCombinations{
    {.standard32f = {4500}, .standard64f = {4500}, .perObject32f = {4500, 3750}, .perObject64f = {4500}, .perElement32f = {4500}}};
constexpr Rules ofScaledSums{{.standard32f = {3000, 2000},
                              .standard64f = {3000, 1200},
                              .perObject32f = {1500, 1000},
                              .perObject64f = {1000},
                              .perElement32f = {1200}}};
// Differs from ofScaledSums in perObject32f alone, which has no second number here; used where
// just the last source is va.
constexpr Rules ofScaledVectors{
    {.standard32f = {3000, 2000}, .standard64f = {3000, 1200}, .perObject32f = {1500}, .perObject64f = {1000}, .perElement32f = {1200}}};

// Sources are listed in the order in which the operation takes them: ScaledSum of 2, 3 and 4 gives
// 3 * 2 + 4 = 10, but with the last two exchanged 4 * 2 + 3 = 11.
VMKM_EXPORT_SINGLES(vmkmMul_vc, Elementwise<Multiple, ofVectors, v, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_vac, Elementwise<Multiple, ofVectors, va, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_vca, Elementwise<Multiple, byConstants, v, ca>)
VMKM_EXPORT_ARRAYS(vmkmMul_vaca, Elementwise<Multiple, byConstants, va, ca>)
VMKM_EXPORT_SINGLES(vmkmMul_mc, Elementwise<Multiple, ofMatrices, m, c>)
VMKM_EXPORT_SINGLES(vmkmMul_tc, Elementwise<Multiple, ofMatrices, t, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_mac, Elementwise<Multiple, ofMatrices, ma, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_tac, Elementwise<Multiple, ofMatrices, ta, c>)

VMKM_EXPORT_SINGLES(vmkmLComb_vv, Elementwise<Combination, ofCombinations, v, c, v, c>)
VMKM_EXPORT_ARRAYS(vmkmLComb_vav, Elementwise<Combination, ofCombinations, va, c, v, c>)
VMKM_EXPORT_ARRAYS(vmkmLComb_vava, Elementwise<Combination, ofCombinations, va, c, va, c>)

VMKM_EXPORT_SINGLES(vmkmSaxpy_vv, Elementwise<ScaledSum, ofScaledSums, v, c, v>)
VMKM_EXPORT_ARRAYS(vmkmSaxpy_vav, Elementwise<ScaledSum, ofScaledSums, va, c, v>)
VMKM_EXPORT_ARRAYS(vmkmSaxpy_vva, Elementwise<ScaledSum, ofScaledVectors, v, c, va>)
VMKM_EXPORT_ARRAYS(vmkmSaxpy_vava, Elementwise<ScaledSum, ofScaledSums, va, c, va>)

}  // namespace vmkm::elementwise
