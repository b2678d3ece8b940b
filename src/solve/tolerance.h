#pragma once
#include <cstdint>
#include <limits>

namespace vmkm {

// What a determinant or a pivot must reach, for a matrix not to be singular. It is absolute: only what is all but 0 stays below.
template <class T> constexpr T tolerance(int64_t order, int factor = 2) {
    return static_cast<T>(factor * order * order * order) * std::numeric_limits<T>::min();
}

}  // namespace vmkm
