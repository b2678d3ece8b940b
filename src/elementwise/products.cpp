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

VMKM_EXPORT_SINGLES(vmkmMul_vc, Elementwise<Product, ofVectors, v, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_vac, Elementwise<Product, ofVectors, va, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_vca, Elementwise<Product, byConstants, v, ca>)
VMKM_EXPORT_ARRAYS(vmkmMul_vaca, Elementwise<Product, byConstants, va, ca>)
VMKM_EXPORT_SINGLES(vmkmMul_mc, Elementwise<Product, ofMatrices, m, c>)
VMKM_EXPORT_SINGLES(vmkmMul_tc, Elementwise<Product, ofMatrices, t, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_mac, Elementwise<Product, ofMatrices, ma, c>)
VMKM_EXPORT_ARRAYS(vmkmMul_tac, Elementwise<Product, ofMatrices, ta, c>)

}  // namespace vmkm::elementwise
