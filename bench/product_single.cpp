// Products of matrices of which the first is a single one, and calls for one product.
#include "function.h"

using namespace bench;

namespace {

constexpr Shape few[] = {{2, 2, 2}, {3, 3, 3}, {4, 4, 4}, {5, 5, 5}, {6, 6, 6}, {6, 3, 3}, {3, 4, 4}};

const bool registered[] = {
    againstEigen<Product, products>(1000, FUNCTION(Mul, mma), FUNCTION(Mul, mta), FUNCTION(Mul, tma), FUNCTION(Mul, tta)),
    againstEigen<Product, few>(1000, FUNCTION(Mul, mm), FUNCTION(Mul, mt), FUNCTION(Mul, tm), FUNCTION(Mul, tt)),
    againstOrder3<Product>(FUNCTION(Mul, mm), FUNCTION(Mul, tt)),
};

}  // namespace
