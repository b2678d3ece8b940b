/*
 * Compiles multiply for float, once per kind of view, for callers that include only its
 * declaration.
 */
#include "product/matrix_choice.h"

namespace vmkm::product {

template void multiply(std::ptrdiff_t, const Operands<float, StandardView>&, ProductAdditions);
template void multiply(std::ptrdiff_t, const Operands<float, PerObjectView>&, ProductAdditions);
template void multiply(std::ptrdiff_t, const Operands<float, PerElementView>&, ProductAdditions);

}  // namespace vmkm::product
