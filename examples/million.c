/* A million products of 4x4 matrices in one call. */
#include <stdio.h>
#include <time.h>
#include <vmkm.h>

enum { count = 1000000, element = sizeof(float), row = 4 * element, matrix = 4 * row };

static float a[count][4][4], b[count][4][4], product[count][4][4];

static double milliseconds(void) {
    struct timespec now;
    timespec_get(&now, TIME_UTC);
    return 1e3 * (double)now.tv_sec + 1e-6 * (double)now.tv_nsec;
}

int main(void) {
    for (int k = 0; k < count; ++k)
        for (int i = 0; i < 4; ++i) {
            for (int j = 0; j < 4; ++j) {
                a[k][i][j] = (float)(i + j);
                product[k][i][j] = -1; /* memory that is used for the first time is slow */
            }
            b[k][i][i] = (float)k;
        }

    const double start = milliseconds();
    const vmkmStatusCode status = vmkmMul_mama_32f(&a[0][0][0], matrix, row, element, 4, 4, /* width and height */
                                                   &b[0][0][0], matrix, row, element, 4, 4, /* of each source */
                                                   &product[0][0][0], matrix, row, element, count);
    const double elapsed = milliseconds() - start;
    if (status != vmkmOk) {
        fprintf(stderr, "status %d: vmkm.h explains it\n", (int)status);
        return 1;
    }

    printf("%d products of 4x4 matrices in %.1f ms. The last one:\n", count, elapsed);
    for (int i = 0; i < 4; ++i) {
        const float* x = product[count - 1][i];
        printf("%9.0f %9.0f %9.0f %9.0f\n", x[0], x[1], x[2], x[3]);
    }
    return 0;
}
