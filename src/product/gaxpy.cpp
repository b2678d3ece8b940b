/*
 * The three exports share MatrixVector; only the one with va before v has its own additions.
 */
#include "product/vector.h"

namespace vmkm::product {

VMKM_EXPORT_SINGLES(vmkmGaxpy_mv, MatrixVector<additionsOfGaxpy, m, v, v>)
VMKM_EXPORT_ARRAYS(vmkmGaxpy_mva, MatrixVector<additionsOfGaxpy, m, va, va>)
VMKM_EXPORT_ARRAYS(vmkmGaxpy_mvav, MatrixVector<additionsOfGaxpyMvav, m, va, v>)

}  // namespace vmkm::product
