#include "product/vector.h"

namespace vmkm::product {

VMKM_EXPORT_SINGLES(vmkmMul_mv, MatrixVector<ordersOfMv, m, v>)
VMKM_EXPORT_SINGLES(vmkmMul_tv, MatrixVector<ordersOfTv, t, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_mva, MatrixVector<ordersOfMva, m, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_tva, MatrixVector<ordersOfTva, t, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_mav, MatrixVector<ordersOfMav, ma, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_tav, MatrixVector<ordersOfTav, ta, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_mava, MatrixVector<ordersOfMav, ma, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_tava, MatrixVector<ordersOfTava, ta, va>)

}  // namespace vmkm::product
