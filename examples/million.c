/* A million small matrices, one call. */
#include <stdio.h>
#include <stdlib.h>
#include <time.h>
#include <vmkm.h>

enum { count = 1000000, order = 4 };
typedef float Matrix[order][order];

static double seconds(void) {
    struct timespec now;
    timespec_get(&now, TIME_UTC);
    return (double)now.tv_sec + 1e-9 * (double)now.tv_nsec;
}

static void print(const char* name, Matrix m) {
    printf("%s\n", name);
    for (int i = 0; i < order; ++i) printf("    %8.1f %8.1f %8.1f %8.1f\n", m[i][0], m[i][1], m[i][2], m[i][3]);
}

int main(void) {
    Matrix* src = malloc(count * sizeof *src);
    Matrix* dst = malloc(count * sizeof *dst);
    if (!src || !dst) return EXIT_FAILURE;
    for (int k = 0; k < count; ++k)
        for (int i = 0; i < order; ++i)
            for (int j = 0; j < order; ++j) {
                src[k][i][j] = (float)(k % 1000 + 10 * i + j);
                dst[k][i][j] = 0;
            }

    const int32_t element = sizeof(float), row = order * element, matrix = order * row;
    const double start = seconds();
    const vmkmStatusCode status =
        vmkmTranspose_ma_32f(&src[0][0][0], matrix, row, element, order, order, &dst[0][0][0], matrix, row, element, count);
    const double elapsed = seconds() - start;
    if (status != vmkmOk) {
        fprintf(stderr, "status %d\n", (int)status);
        return EXIT_FAILURE;
    }

    print("the last matrix", src[count - 1]);
    print("transposed", dst[count - 1]);
    printf("%s: transposed %d %dx%d matrices in %.1f ms\n", vmkmGetLibVersion()->libraryName, count, order, order, 1e3 * elapsed);
    free(src);
    free(dst);
    return EXIT_SUCCESS;
}
