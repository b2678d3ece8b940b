/* A program whose thread sanitizer knows the library only by its calls of memcpy, malloc and the like. If that reported a race, the program
   would fail: helpers write what the caller reads, and what it reads and writes again before the next call. */
#include <stdlib.h>

#include "vmkm.h"

enum { order = 8, count = 16384 };
static double a[count][order][order], determinants[count], values[2][count][order];

int main(void) {
    int32_t bytes;
    vmkmEigenValuesGetBufSize_64f(order, &bytes);
    double scratch[order * (order + 1)], *const large = malloc(bytes), sum = 0;
    for (int call = 0; call < 10; ++call) {
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < order * order; ++i) a[k][0][i] = (k + 7 * i + call) % 11;
        vmkmDet_ma_64f(a[0][0], sizeof a[0], sizeof a[0][0], sizeof(double), order, scratch, determinants, count);
        vmkmEigenValues_ma_64f(a[0][0], sizeof a[0], sizeof a[0][0], sizeof(double), values[0][0], values[1][0], order, count / 32, large);
        for (int k = 0; k < count; ++k) sum += determinants[k] + values[0][k][0];
    }
    free(large);
    return sum == 0;
}
