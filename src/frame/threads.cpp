#include "frame/threads.h"

#include <omp.h>
#include <pthread.h>
#include <sys/single_threaded.h>
#include <xmmintrin.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <memory>

#include "vmkcore.h"

namespace vmkm {
namespace {

constexpr std::size_t cacheLine = 64;
constexpr double leastPerThread = 10e-6;  // seconds of work
constexpr double staysAwake = 1e-3;       // a worker waits at least so long for more work before it sleeps

// Whether threads have paid for a caller lately. Awake ones start in microseconds. For sleeping ones, or when other programs or
// callers keep the processors busy, a call may wait for milliseconds: how many depends on the machine, so it is measured.
// This decides only who does the work, never a result. Times are in seconds.
class Experience {
public:
    void begin(double now) {
        if (now - lastCall > staysAwake) chances = 0, timeAlone = 0;
        start = now;
    }
    // When call follows call, threads get another chance after some time without them.
    bool threadsPay(double saved) const { return chances > 0 || saved > wakingTakes || timeAlone > patience; }

    void workedAlone(double now) {
        timeAlone += now - start;
        wakingTakes -= 0.05 * (now - start);  // it may have been an accident
        lastCall = now;
    }
    void sharedWork(double ownShare, int threads, double now) {
        if (!chances) wakingTakes = now - start - ownShare, chances = mostChances;
        const double lost = now - start - ownShare * threads;
        if (lost < 0) chances = mostChances, patience = firstPatience;
        else if (patience += 10 * lost; !--chances) patience *= 2;
        timeAlone = 0;
        lastCall = now;
    }

private:
    static constexpr double firstPatience = 1e-3;
    static constexpr int mostChances = 4;  // threads that woke up on one processor part after a call or two
    int chances = 0;
    double wakingTakes = 20e-6, timeAlone = 0, patience = firstPatience, start = 0, lastCall = 0;
};
thread_local Experience experience;

// Callers that are here at the same time part the processors among them.
class Caller {
public:
    Caller() : present(callers.fetch_add(1, std::memory_order_relaxed) + 1) {}
    ~Caller() { callers.fetch_sub(1, std::memory_order_relaxed); }
    const int present;

private:
    static inline std::atomic<int> callers{0};
};

// A child process has none of its parent's threads, but the OpenMP runtime would wait for them.
thread_local bool workersAreGone = false;  // a thread that the child makes gets its own
[[gnu::constructor]] void watchForks() {
    static bool hasOthers;
    pthread_atfork([] { hasOthers = !__libc_single_threaded; }, nullptr, [] { workersAreGone |= hasOthers; });
}

}  // namespace

vmkmStatusCode spread(int32_t count, int32_t group, int64_t nanoseconds, Scratch scratch, Slice* slice, const void* context) {
    const int32_t available = workersAreGone ? 1 : ownGetNumThreads();
    if (group == independent && count / 64 >= available) group = 8;  // kernels are faster with all lanes filled
    const int64_t groups = (int64_t{count} + group - 1) / group;
    const Caller caller;
    const double onOneThread = 1e-9 * static_cast<double>(nanoseconds);
    const auto useful = static_cast<int32_t>(std::min({double(available) / caller.present, double(groups), onOneThread / leastPerThread}));
    if (useful <= 1) return slice(context, 0, count, scratch.callers);
    experience.begin(omp_get_wtime());
    const std::size_t bytes = (scratch.bytes + cacheLine - 1) / cacheLine * cacheLine;
    std::unique_ptr<char, decltype(&std::free)> blocks(nullptr, &std::free);
    const bool pays = experience.threadsPay(onOneThread - onOneThread / useful);
    if (pays && bytes) blocks.reset(static_cast<char*>(std::aligned_alloc(cacheLine, bytes * useful)));
    if (!pays || (bytes && !blocks)) {
        const vmkmStatusCode status = slice(context, 0, count, scratch.callers);
        experience.workedAlone(omp_get_wtime());
        return status;
    }

    struct Failure {
        int64_t first = INT64_MAX;
        vmkmStatusCode status = vmkmOk;
    } failure;
    unsigned raised = 0;  // flags, by any thread
    double ownShare = 0;
    int team = 1;
    const unsigned callersMode = _mm_getcsr();  // rounding and flush-to-zero; the OpenMP runtime does not carry them over
#pragma omp parallel num_threads(useful)
    {
        const unsigned ownMode = _mm_getcsr();
        _mm_setcsr(callersMode);
        const int64_t threads = omp_get_num_threads(), thread = omp_get_thread_num();  // no more than groups: each has some
        const int64_t first = groups * thread / threads * group;
        const int64_t end = std::min<int64_t>(count, groups * (thread + 1) / threads * group);
        const double begin = thread ? 0 : omp_get_wtime();
        void* const ownScratch = blocks.get() + thread * bytes;
        if (const auto status = slice(context, static_cast<int32_t>(first), static_cast<int32_t>(end - first), ownScratch)) {
#pragma omp critical
            if (first < failure.first) failure = {first, status};
        }
        if (!thread) ownShare = omp_get_wtime() - begin, team = omp_get_num_threads();
#pragma omp atomic
        raised |= _mm_getcsr() & _MM_EXCEPT_MASK;
        _mm_setcsr(ownMode);
    }
    _mm_setcsr(callersMode | raised);
    experience.sharedWork(ownShare, team, omp_get_wtime());
    return failure.status;
}

}  // namespace vmkm
