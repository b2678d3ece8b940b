#pragma once

namespace vmkm {

// Inverts a 4x4 matrix, or returns false if it is singular and writes nothing. Both lie row by row without gaps; they may be the same.
bool invert4x4(const double* matrix, double* inverse);

}  // namespace vmkm
