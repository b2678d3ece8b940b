/* Opens the library argv[1], lets it work on several threads, and closes it, again and again: the threads outlive the calls.
   Then the main thread leaves, and the program ends with its last thread: it must not wait for those of the library. */
#include <dlfcn.h>
#include <pthread.h>
#include <stdlib.h>

#include "vmkm.h"

enum { count = 65536 };
static float a[count][16], product[count][16];

int main(int argc, char** argv) {
    (void)argc;
    setenv("OMP_NUM_THREADS", "4", 1);
    for (int i = 0; i < 300; ++i) {
        void* const library = dlopen(argv[1], RTLD_NOW);
        if (!library) return 1;
        __typeof__(vmkmMul_mama_32f)* const multiply = (__typeof__(vmkmMul_mama_32f)*)dlsym(library, "vmkmMul_mama_32f");
        if (!multiply || multiply(a[0], 64, 16, 4, 4, 4, a[0], 64, 16, 4, 4, 4, product[0], 64, 16, 4, count)) return 1;
        dlclose(library);
    }
    pthread_exit(NULL);
}
