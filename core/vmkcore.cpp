#include "vmkcore.h"

#include <cpuid.h>
#include <omp.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <fstream>

namespace {

// The largest cache that one core reaches, as the processor describes it; 0 when it does not.
int64_t describedCache() {
    int64_t largest = 0;
    for (unsigned leaf : {0x4u, 0x8000001Du}) {  // of one format
        unsigned a, b, c, d;
        for (unsigned index = 0; __get_cpuid_count(leaf, index, &a, &b, &c, &d) && (a & 31) != 0; ++index) {
            const int64_t ways = (b >> 22) + 1, partitions = (b >> 12 & 1023) + 1, line = (b & 4095) + 1, sets = int64_t{c} + 1;
            largest = std::max(largest, ways * partitions * line * sets);
        }
    }
    return largest;
}

// Some virtual machines hide that description, and the system then adds up the caches of the whole processor,
// of which one core reaches a part: seldom more than 32 MiB.
int64_t systemsCache() {
    constexpr int64_t most = 32 << 20;
    return std::clamp<int64_t>(std::max(sysconf(_SC_LEVEL2_CACHE_SIZE), sysconf(_SC_LEVEL3_CACHE_SIZE)), 0, most);
}

// How many processors a container pays for: its part of each period of time. More threads would all stand still when that is used up.
int32_t paidProcessors() {
    double part = 0, period = 0;
    std::ifstream("/sys/fs/cgroup/cpu.max") >> part >> period;  // "max" when there is no limit
    if (period == 0) {                                          // older systems have two files, and -1
        std::ifstream("/sys/fs/cgroup/cpu/cpu.cfs_quota_us") >> part;
        std::ifstream("/sys/fs/cgroup/cpu/cpu.cfs_period_us") >> period;
    }
    return part > 0 && period > 0 ? static_cast<int32_t>(std::ceil(part / period)) : INT32_MAX;
}

}  // namespace

int32_t ownGetNumThreads() {
    static std::atomic<int32_t> paid = 0;  // no constant: a child process, forked while another thread finds it, would wait for that thread
    if (paid == 0) paid = paidProcessors();
    const bool insideRegion = omp_get_active_level() >= omp_get_max_active_levels();
    return insideRegion ? 1 : std::min({omp_get_max_threads(), omp_get_thread_limit(), paid.load()});
}

int32_t ownGetFeature(int32_t mask) { return mask == vmkFeatureSse42 && __builtin_cpu_supports("sse4.2"); }

int32_t vmkGetMaxCacheSizeB(int32_t* bytes) {
    constexpr int32_t unknown = -1;
    static std::atomic<int32_t> found = unknown;  // asking can take longer than transposing a matrix
    int32_t size = found.load(std::memory_order_relaxed);
    if (size == unknown) {
        const int64_t described = describedCache();
        size = static_cast<int32_t>(std::min<int64_t>(described ? described : systemsCache(), INT32_MAX));
        found.store(size, std::memory_order_relaxed);
    }
    *bytes = size;
    return 0;
}
