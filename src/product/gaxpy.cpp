#include "product/vector.h"

namespace vmkm::product {

VMKM_EXPORT_SINGLES(vmkmGaxpy_mv, MatrixVector<ordersOfGaxpy, m, v, v>)
VMKM_EXPORT_ARRAYS(vmkmGaxpy_mva, MatrixVector<ordersOfGaxpy, m, va, va>)
VMKM_EXPORT_ARRAYS(vmkmGaxpy_mvav, MatrixVector<ordersOfGaxpyMvav, m, va, v>)

}  // namespace vmkm::product
