// The core library: what the machine offers. A program that defines these functions itself takes their place.
#pragma once
#include <stdint.h>

#define VMKCORE_API __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

enum {
    vmkFeatureSse42 = 0x80  // the SSE4.2 instructions
};

// The number of threads a call may use: what OpenMP would take, so OMP_NUM_THREADS and omp_set_num_threads decide, but no more than the
// processors that a container pays for.
VMKCORE_API int32_t ownGetNumThreads(void);

// Non-zero when the processor has the feature `mask`, one of the values above; 0 for any other mask.
VMKCORE_API int32_t ownGetFeature(int32_t mask);

// Writes the size of the largest cache that one core reaches, 0 when nothing tells. Returns 0. Cheap to call.
VMKCORE_API int32_t vmkGetMaxCacheSizeB(int32_t* bytes);

#ifdef __cplusplus
}
#endif
