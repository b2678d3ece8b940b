#include "frame/threads.h"

#include <omp.h>
#include <pthread.h>
#include <sched.h>
#include <xmmintrin.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <chrono>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <vector>

#include "vmkcore.h"

// A call that takes long is cut into parts, and helpers take some of them: threads that sleep between calls. The caller never waits for a
// helper to come. It begins at once, and takes every part that nobody has begun. So threads cost little where they can't make a call
// faster: on a busy machine, or where there are fewer processors than threads.
namespace vmkm {
namespace {

using Clock = std::chrono::steady_clock;
constexpr int mostThreads = 64;        // for one call: each part is a bit
constexpr int64_t leastPart = 10'000;  // nanoseconds of work
constexpr std::size_t cacheLine = 64;

struct Call {
    Slice* slice;
    const void* context;
    int32_t count, group, parts;
    char* scratch;
    std::size_t scratchBytes;  // for each part
    unsigned mode;             // the caller's: how to round, and whether tiny numbers are zero

    struct Result {
        vmkmStatusCode status = vmkmOk;
        unsigned raised = 0;  // floating-point flags
    } results[mostThreads] = {};

    void complete(int part) {
        const int64_t groups = (int64_t{count} + group - 1) / group;
        const int64_t first = groups * part / parts * group;
        const int64_t end = std::min<int64_t>(count, groups * (part + 1) / parts * group);
        _mm_setcsr(mode);
        results[part].status =
            slice(context, static_cast<int32_t>(first), static_cast<int32_t>(end - first), scratch + part * scratchBytes);
        results[part].raised = _mm_getcsr() & _MM_EXCEPT_MASK;
    }
};

// Stays awake for a while: calls often follow calls, and waking takes longer than a short one. Others may use the processor.
void waitWhile(const std::atomic<int>& number, int value) {
    const auto sleeps = Clock::now() + std::chrono::milliseconds(1);
    while (number == value) {
        if (Clock::now() < sleeps) sched_yield();
        else number.wait(value);
    }
}

// Where helpers find a call. It outlives the call, so who comes late finds that all parts are taken.
struct Task {
    std::atomic<bool> hasCaller{false};
    Call* call = nullptr;
    std::atomic<uint64_t> parts{0};  // that nobody has begun: a bit for each
    std::atomic<int> unfinished{0};

    // Thread k begins with part k: in the next call it finds the same members in its cache. Returns whether there was anything to do.
    bool work(int thread) {
        bool worked = false;
        while (const uint64_t left = parts) {
            const int part = (thread + std::countr_zero(std::rotr(left, thread))) % mostThreads;
            const uint64_t bit = uint64_t{1} << part;
            if (!(parts.fetch_and(~bit) & bit)) continue;  // another thread was faster
            call->complete(part);
            worked = true;
            if (--unfinished == 0) unfinished.notify_all();
        }
        return worked;
    }
};
Task tasks[2];  // when more callers are there, the processors are busy: the others work alone
std::atomic<int> published{0};
std::atomic<bool> exists[mostThreads] = {};

void* help(void* number) {
    const auto thread = static_cast<int>(reinterpret_cast<std::intptr_t>(number));
    for (;;) {
        const int seen = published;
        bool worked = false;
        for (Task& task : tasks) worked |= task.work(thread);
        if (worked) waitWhile(published, seen);
        else published.wait(seen);
    }
}

// All that OpenMP uses, for OMP_PROC_BIND ties the caller to one. None when nobody chose.
cpu_set_t chosenProcessors() {
    cpu_set_t processors;
    CPU_ZERO(&processors);
    for (int place = 0; place < omp_get_num_places(); ++place) {
        std::vector<int> numbers(omp_get_place_num_procs(place));
        omp_get_place_proc_ids(place, numbers.data());
        for (const int number : numbers) CPU_SET(number, &processors);
    }
    return processors;
}

void startHelper(int thread) {
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    const cpu_set_t processors = chosenProcessors();
    if (CPU_COUNT(&processors)) pthread_attr_setaffinity_np(&attributes, sizeof processors, &processors);
    pthread_t id;
    pthread_create(&id, &attributes, help, reinterpret_cast<void*>(std::intptr_t{thread}));  // when it fails, others take its parts
    pthread_attr_destroy(&attributes);
}

// A child process has neither its parent's helpers nor its calls.
[[maybe_unused]] const int watchesForks = pthread_atfork(nullptr, nullptr, [] {
    for (std::atomic<bool>& helper : exists) helper = false;
    for (Task& task : tasks) {
        task.parts = 0;
        task.hasCaller = false;
    }
});

// The status is that of the first member that failed.
vmkmStatusCode completeTogether(Task& task, Call& call) {
    for (int thread = 1; thread < call.parts; ++thread) {
        if (!exists[thread] && !exists[thread].exchange(true)) startHelper(thread);
    }
    task.call = &call;
    task.unfinished = call.parts;
    task.parts = ~uint64_t{0} >> (mostThreads - call.parts);
    ++published;
    for (int helper = 1; helper < call.parts; ++helper) published.notify_one();
    task.work(0);
    while (const int left = task.unfinished) waitWhile(task.unfinished, left);
    task.hasCaller = false;

    vmkmStatusCode status = vmkmOk;
    unsigned raised = 0;
    for (const Call::Result& result : call.results) {
        if (status == vmkmOk) status = result.status;
        raised |= result.raised;
    }
    _mm_setcsr(call.mode | raised);
    return status;
}

}  // namespace

vmkmStatusCode spread(int32_t count, int32_t group, int64_t nanoseconds, Scratch scratch, Slice* slice, const void* context) {
    const auto alone = [&] { return slice(context, 0, count, scratch.callers); };
    const int threads = std::min(ownGetNumThreads(), mostThreads);
    if (group == independent && count / 64 >= threads) group = 8;  // kernels are faster with all lanes filled
    const int64_t groups = (int64_t{count} + group - 1) / group;
    const auto parts = static_cast<int32_t>(std::min({int64_t{threads}, groups, nanoseconds / leastPart}));
    if (parts <= 1) return alone();

    const std::size_t bytes = (scratch.bytes + cacheLine - 1) / cacheLine * cacheLine;
    const std::unique_ptr<char, decltype(&std::free)> memory(static_cast<char*>(std::aligned_alloc(cacheLine, bytes * parts)), &std::free);
    if (!memory) return alone();
    Call call{slice, context, count, group, parts, memory.get(), bytes, _mm_getcsr()};
    for (Task& task : tasks) {
        if (!task.hasCaller.exchange(true)) return completeTogether(task, call);
    }
    return alone();
}

}  // namespace vmkm
