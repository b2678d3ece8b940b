#include "frame/threads.h"

#include <omp.h>
#include <xmmintrin.h>

#include <algorithm>

#include "vmkcore.h"

namespace vmkm {

namespace {
// Less than this is not worth another thread: waking one that sleeps takes about as long.
constexpr int64_t nanosecondsPerThread = 20000;
constexpr int64_t group = 4;
}  // namespace

void spread(int32_t count, int64_t nanoseconds, void (*slice)(const void*, int32_t, int32_t), const void* context) {
    const int32_t available = ownGetNumThreads();
    const int64_t groups = (int64_t{count} + group - 1) / group;
    const auto useful = static_cast<int32_t>(std::min({int64_t{available}, groups, nanoseconds / nanosecondsPerThread}));
    if (useful <= 1 || count < available) return slice(context, 0, count);

    const unsigned callersMode = _mm_getcsr();  // rounding and flush-to-zero; the OpenMP runtime does not carry them over
#pragma omp parallel num_threads(useful)
    {
        const unsigned ownMode = _mm_getcsr();
        _mm_setcsr(callersMode);
        const int64_t threads = omp_get_num_threads(), thread = omp_get_thread_num();
        const int64_t first = groups * thread / threads * group;
        const int64_t end = std::min<int64_t>(count, groups * (thread + 1) / threads * group);
        if (first < end) slice(context, static_cast<int32_t>(first), static_cast<int32_t>(end - first));
        _mm_setcsr(ownMode);
    }
}

}  // namespace vmkm
