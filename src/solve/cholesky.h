#pragma once
#include "arithmetic/steps.h"
#include "frame/views.h"

// The Cholesky factor L of A = L L^T, in the lower triangle of a matrix: the reciprocals of L's diagonal elements stand on the diagonal,
// so that no solution divides. Nothing above the diagonal is read or written.
namespace vmkm {

template <class T, Elements elements>
constexpr Stepping longSums = sizeof(T) == 8 && elements != Elements::adjacent ? Stepping{8, 4} : Stepping{8, 8};

}  // namespace vmkm
