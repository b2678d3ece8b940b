/*
 * Compiles multiply for double with the same three views, apart from float, so each type is built
 * by itself.
 */
#include "product/matrix_choice.h"

namespace vmkm::product {

template void multiply(std::ptrdiff_t, const Operands<double, StandardView>&, ProductAdditions);
template void multiply(std::ptrdiff_t, const Operands<double, PerObjectView>&, ProductAdditions);
template void multiply(std::ptrdiff_t, const Operands<double, PerElementView>&, ProductAdditions);

}  // namespace vmkm::product
