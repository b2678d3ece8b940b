#include "frame/elements.h"
#include "solve/adjugates.h"
#include "solve/inverse4.h"

namespace vmkm {

bool invert4x4(const double* matrix, double* inverse) {
    Elements<Wide<double>, 4> a, x;
    for (int e = 0; e < 16; ++e) a[e / 4][e % 4] = inAllLanes(load(matrix + e));
    if (invert4(a, x)) return false;
    for (int e = 0; e < 16; ++e) store(inverse + e, double{x[e / 4][e % 4][0]});
    return true;
}

}  // namespace vmkm
