#include "product/vector.h"

// One matrix. Arrays of matrices have hardly a kernel in common with it, and are compiled beside it.
namespace vmkm::product {

VMKM_EXPORT_SINGLES(vmkmMul_mv, MatrixVector<additionsOfMv, m, v>)
VMKM_EXPORT_SINGLES(vmkmMul_tv, MatrixVector<additionsOfTv, t, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_mva, MatrixVector<additionsOfMva, m, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_tva, MatrixVector<additionsOfTva, t, va>)

}  // namespace vmkm::product
