#include "elementwise/elementwise.h"

namespace vmkm::elementwise {
namespace {

constexpr Rules ofVectors{{.standard32f = {2500, 1440},
                           .standard64f = {3600, 1440},
                           .perObject32f = {3600, 1440},
                           .perObject64f = {3600, 1440},
                           .perElement32f = {1440}}};
constexpr Rules byConstants{
    {.standard32f = {2100}, .standard64f = {2100}, .perObject32f = {1200}, .perObject64f = {1200}, .perElement32f = {650}}};
constexpr Rules ofMatrices{
    {.standard32f = {3500}, .standard64f = {3500}, .perObject32f = {3500, 1500}, .perObject64f = {3500}, .perElement32f = {1700}}};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmMul_vc, Elementwise<Multiple, ofVectors, v, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_vac, Elementwise<Multiple, ofVectors, va, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_vca, Elementwise<Multiple, byConstants, v, ca>)
VMKM_EXPORT_ARRAYS(vmkmMul_vaca, Elementwise<Multiple, byConstants, va, ca>)
VMKM_EXPORT_SINGLES(vmkmMul_mc, Elementwise<Multiple, ofMatrices, m, c>)
VMKM_EXPORT_SINGLES(vmkmMul_tc, Elementwise<Multiple, ofMatrices, t, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_mac, Elementwise<Multiple, ofMatrices, ma, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_tac, Elementwise<Multiple, ofMatrices, ta, c>)

}  // namespace vmkm::elementwise
