#include "product/vector.h"

namespace vmkm::product {

VMKM_EXPORT_SINGLES(vmkmMul_mv, MatrixVector<additionsOfMv, m, v>)
VMKM_EXPORT_SINGLES(vmkmMul_tv, MatrixVector<additionsOfTv, t, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_mva, MatrixVector<additionsOfMva, m, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_tva, MatrixVector<additionsOfTva, t, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_mav, MatrixVector<additionsOfMav, ma, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_tav, MatrixVector<additionsOfTav, ta, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_mava, MatrixVector<additionsOfMav, ma, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_tava, MatrixVector<additionsOfTava, ta, va>)

}  // namespace vmkm::product
