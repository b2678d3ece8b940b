/*
 * Exports matrix-vector products as instances of MatrixVector, two of which share `additionsOfMav`
 * and so one set of addition orders.
 */
#include "product/vector.h"

// Arrays of matrices.
namespace vmkm::product {

VMKM_EXPORT_ARRAYS(vmkmMul_mav, MatrixVector<additionsOfMav, ma, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_tav, MatrixVector<additionsOfTav, ta, v>)
VMKM_EXPORT_ARRAYS(vmkmMul_mava, MatrixVector<additionsOfMav, ma, va>)
VMKM_EXPORT_ARRAYS(vmkmMul_tava, MatrixVector<additionsOfTava, ta, va>)

}  // namespace vmkm::product
