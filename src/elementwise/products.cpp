#include "elementwise/elementwise.h"

namespace vmkm::elementwise {

constexpr Rules ofVectors{{.standard32f = {2500, 1440},
                           .standard64f = {3600, 1440},
                           .perObject32f = {3600, 1440},
                           .perObject64f = {3600, 1440},
                           .perElement32f = {1440}}};
constexpr Rules byConstants{
    {.standard32f = {2100}, .standard64f = {2100}, .perObject32f = {1200}, .perObject64f = {1200}, .perElement32f = {650}}};
constexpr Rules usual{
    {.standard32f = {4500}, .standard64f = {4500}, .perObject32f = {4500, 3750}, .perObject64f = {4500}, .perElement32f = {4500}}};

VMKM_EXPORT_SINGLES(vmkmMul_vc, Elementwise<Multiple, ofVectors, v, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_vac, Elementwise<Multiple, ofVectors, va, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_vca, Elementwise<Multiple, byConstants, v, ca>)
VMKM_EXPORT_ARRAYS(vmkmMul_vaca, Elementwise<Multiple, byConstants, va, ca>)
VMKM_EXPORT_SINGLES(vmkmMul_mc, Elementwise<Multiple, usual, m, c>)
VMKM_EXPORT_SINGLES(vmkmMul_tc, Elementwise<Multiple, usual, t, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_mac, Elementwise<Multiple, usual, ma, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_tac, Elementwise<Multiple, usual, ta, c>)

VMKM_EXPORT_SINGLES(vmkmLComb_vv, Elementwise<Combination, usual, v, c, v, c>)
VMKM_EXPORT_ARRAYS(vmkmLComb_vav, Elementwise<Combination, usual, va, c, v, c>)
VMKM_EXPORT_ARRAYS(vmkmLComb_vava, Elementwise<Combination, usual, va, c, va, c>)

VMKM_EXPORT_SINGLES(vmkmSaxpy_vv, Elementwise<ScaledSum, usual, v, c, v>)
VMKM_EXPORT_ARRAYS(vmkmSaxpy_vav, Elementwise<ScaledSum, usual, va, c, v>)
VMKM_EXPORT_ARRAYS(vmkmSaxpy_vva, Elementwise<ScaledSum, usual, v, c, va>)
VMKM_EXPORT_ARRAYS(vmkmSaxpy_vava, Elementwise<ScaledSum, usual, va, c, va>)

}  // namespace vmkm::elementwise
