#include "frame/threads.h"

#include <omp.h>
#include <pthread.h>
#include <sched.h>
#include <semaphore.h>
#include <signal.h>
#include <xmmintrin.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <memory>
#include <vector>

#include "vmkcore.h"

// Helpers are threads that sleep between calls. The caller never waits for one to come: it begins at once, and completes every slice that
// nobody has begun. So threads cost little where they can't make a call faster: on a busy machine, or with fewer processors than threads.
namespace vmkm {
namespace {

using namespace std::chrono_literals;

constexpr int mostThreads = 64;  // for one call: each has a bit in Task::notBegun
#ifndef VMKM_LEAST_SLICE         // the sanitized tests put all on several threads that may go there
    #define VMKM_LEAST_SLICE 10'000
#endif
constexpr int64_t leastSlice = VMKM_LEAST_SLICE;  // nanoseconds of work
constexpr std::size_t cacheLine = 64;
using Clock = std::chrono::steady_clock;

int64_t groupsOf(int32_t count, int32_t group) { return (int64_t{count} + group - 1) / group; }

struct Call {
    Slice* slice;
    const void* context;
    int32_t count, group, slices;  // members, of them in a group, and slices of whole groups
    Scratch scratch;               // of the first slice: those of the others follow
    cpu_set_t processors;          // where helpers may run
    unsigned mode;                 // of the caller: how to round, and whether tiny numbers are zero

    struct Result {
        vmkmStatusCode status = vmkmOk;
        unsigned raised = 0;  // floating-point flags
    } results[mostThreads] = {};

    void complete(int number) {
        const int64_t groups = groupsOf(count, group);
        const int64_t first = groups * number / slices * group;
        const int64_t end = std::min<int64_t>(count, groups * (number + 1) / slices * group);
        const Scratch own{static_cast<char*>(scratch.base) + number * scratch.bytes, scratch.bytes};
        _mm_setcsr(mode);
        results[number].status = slice(context, static_cast<int32_t>(first), static_cast<int32_t>(end - first), own);
        results[number].raised = _mm_getcsr() & _MM_EXCEPT_MASK;
    }
};

// Whether it happens soon. To wait for it awake is faster than to be woken, which takes longer than a short call. After `alone`, others may
// use the processor meanwhile: on a busy machine, they keep it for milliseconds.
template <class Happened> bool happensWithin(Clock::duration awake, Clock::duration alone, const Happened& hasHappened) {
    const auto begun = Clock::now();
    while (!hasHappened()) {
        const auto waited = Clock::now() - begun;
        if (waited >= awake) return false;
        if (waited < alone) _mm_pause();
        else sched_yield();
    }
    return true;
}

// Moves this thread there, unless it is there already.
void moveTo(const cpu_set_t& processors) {
    static thread_local cpu_set_t current{};
    if (CPU_EQUAL(&current, &processors)) return;
    sched_setaffinity(0, sizeof processors, &processors);
    current = processors;
}

// The first slice of a set from number `first` on, and on from 0 after the last.
int nextSlice(uint64_t slices, int first) { return (first + std::countr_zero(std::rotr(slices, first))) % mostThreads; }

// Where helpers find a call. It outlives the call: who comes late finds that all slices are taken.
struct Task {
    std::atomic<bool> hasCaller{false};
    Call* call = nullptr;               // which waits until no slice is unfinished: who has taken one may use it
    std::atomic<uint64_t> notBegun{0};  // a bit for each slice
    std::atomic<int> unfinished{0};

    // Thread k begins with slice k: in the next call, it finds the same members in its cache.
    void work(int thread) {
        while (const uint64_t left = notBegun) {
            const int number = nextSlice(left, thread);
            const uint64_t bit = uint64_t{1} << number;
            if (!(notBegun.fetch_and(~bit) & bit)) continue;  // another thread was faster
            if (thread != 0) moveTo(call->processors);
            call->complete(number);
            if (--unfinished == 0) unfinished.notify_all();
        }
    }
};
Task tasks[8];  // for so many callers at once: more keep the processors busy themselves, and work alone

struct alignas(cacheLine) Helper {
    std::atomic<bool> isStarted{false};
    sem_t calls;  // that asked for this helper

    Helper() { sem_init(&calls, 0, 0); }
    bool takesCall() { return sem_trywait(&calls) == 0; }
    bool sleepsUntilCalled() {
        timespec end;
        clock_gettime(CLOCK_MONOTONIC, &end);
        end.tv_sec += 1;
        return sem_clockwait(&calls, CLOCK_MONOTONIC, &end) == 0;
    }
    // A caller posts, and then looks whether the helper is started. This clears that, and then looks for a post: so one sees the other.
    bool isCalledAtTheEnd() {
        isStarted = false;
        return takesCall() && !isStarted.exchange(true);
    }
};
Helper helpers[mostThreads];  // 0 is the caller's place

void start(Helper& helper);

// Starts up to two helpers for slices that nobody has begun. Each of them starts two more: one alone would take longer than a short call.
void startTwo(const Task& task) {
    int missing = 2;
    for (int k = 1; missing && k < mostThreads && task.notBegun >> k; ++k) {
        if (helpers[k].isStarted || helpers[k].isStarted.exchange(true)) continue;
        start(helpers[k]);
        --missing;
    }
}

// Ends after a second without calls: so a program whose main thread has left by pthread_exit ends with its last thread. After a dlclose,
// the library stays until then, and longer: it is linked with -z nodelete.
void* help(void* own) {
    Helper& self = *static_cast<Helper*>(own);
    const sched_param none{};
    sched_setscheduler(0, SCHED_BATCH, &none);  // who is woken does not push a running thread aside, the caller first of all
    const auto thread = static_cast<int>(&self - helpers);
    for (const Task& task : tasks) startTwo(task);
    for (bool isCalled = true; isCalled;) {
        while (self.takesCall()) {}  // one look at the tasks answers them all
        const auto begun = Clock::now();
        for (Task& task : tasks) task.work(thread);
        // Calls often follow calls: so a helper stays awake for a while. A whole millisecond after short calls would take more processor
        // time than these.
        const auto awake = std::clamp<Clock::duration>(4 * (Clock::now() - begun), 200us, 1ms);
        isCalled = happensWithin(awake, 0us, [&] { return self.takesCall(); }) || self.sleepsUntilCalled() || self.isCalledAtTheEnd();
    }
    return nullptr;
}

// All that OpenMP's threads are tied to with OMP_PROC_BIND. Else there are none here.
cpu_set_t findProcessorsOfOpenMP() {
    cpu_set_t processors;
    CPU_ZERO(&processors);
    for (int place = 0; place < omp_get_num_places(); ++place) {
        std::vector<int> numbers(omp_get_place_num_procs(place));
        omp_get_place_proc_ids(place, numbers.data());
        for (const int number : numbers) CPU_SET(number, &processors);
    }
    return processors;
}
// Found when the library is loaded. A static constant of a first call could stay locked in a child process that another thread forks
// meanwhile.
const cpu_set_t processorsOfOpenMP = findProcessorsOfOpenMP();

// Those of the caller; or of OpenMP, which has tied the caller to one.
cpu_set_t processorsForHelpers() {
    if (CPU_COUNT(&processorsOfOpenMP)) return processorsOfOpenMP;
    cpu_set_t callers;
    CPU_ZERO(&callers);
    sched_getaffinity(0, sizeof callers, &callers);
    return callers;
}

// Signals that others send are for the program's own threads.
sigset_t signalsOfOthers() {
    sigset_t signals;
    sigfillset(&signals);
    for (const int own : {SIGBUS, SIGFPE, SIGILL, SIGSEGV, SIGSYS, SIGTRAP}) sigdelset(&signals, own);
    return signals;
}

void start(Helper& helper) {
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    std::size_t stack;
    pthread_attr_getstacksize(&attributes, &stack);  // the program's default, which may be too small
    pthread_attr_setstacksize(&attributes, std::max<std::size_t>(stack, 1 << 18));
    const sigset_t blocked = signalsOfOthers();
    sigset_t callers;
    pthread_sigmask(SIG_SETMASK, &blocked, &callers);  // which the new thread inherits
    pthread_t id;
    if (pthread_create(&id, &attributes, help, &helper) != 0) helper.isStarted = false;  // others do the work
    pthread_sigmask(SIG_SETMASK, &callers, nullptr);
    pthread_attr_destroy(&attributes);
}

// A child process has none of its parent's helpers, and none of the calls that other threads were in.
[[maybe_unused]] const int watchesForks = pthread_atfork(nullptr, nullptr, [] {
    for (Helper& helper : helpers) helper.isStarted = false;
    for (Task& task : tasks) {
        task.notBegun = 0;
        task.hasCaller = false;
    }
});

vmkmStatusCode completeWithHelpers(Task& task, Call& call) {
    task.call = &call;
    task.unfinished = call.slices;
    task.notBegun = ~uint64_t{0} >> (mostThreads - call.slices);
    for (Helper* helper = helpers + 1; helper < helpers + call.slices; ++helper) sem_post(&helper->calls);
    startTwo(task);
    const auto begun = Clock::now();
    task.work(0);
    // Slices take about the same time: what others have begun, they soon complete.
    const auto own = std::min<Clock::duration>(Clock::now() - begun, 100us);
    if (!happensWithin(1ms, own, [&] { return task.unfinished == 0; }))
        while (const int left = task.unfinished) task.unfinished.wait(left);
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

vmkmStatusCode spread(int32_t count, SlicesBegin begin, int64_t nanoseconds, Scratch scratch, Slice* slice, const void* context) {
    const auto alone = [&] { return slice(context, 0, count, scratch); };
    const int threads = std::min(ownGetNumThreads(), mostThreads);
    int32_t group = 1;
    if (begin == SlicesBegin::atWholeGroups) group = 4;
    else if (count / 64 >= threads) group = 8;  // many for each thread: kernels are faster with all lanes filled
    const int64_t groups = groupsOf(count, group);
    const auto slices = static_cast<int32_t>(std::min({int64_t{threads}, groups, nanoseconds / leastSlice}));
    if (slices <= 1) return alone();

    const std::size_t bytes = (scratch.bytes + cacheLine - 1) / cacheLine * cacheLine;
    const std::unique_ptr<void, decltype(&std::free)> memory(bytes ? std::aligned_alloc(cacheLine, bytes * slices) : nullptr, &std::free);
    if (bytes && !memory) return alone();
    Call call{slice, context, count, group, slices, {memory.get(), bytes}, processorsForHelpers(), _mm_getcsr()};
    for (Task& task : tasks) {
        if (!task.hasCaller.exchange(true)) return completeWithHelpers(task, call);
    }
    return alone();
}

}  // namespace vmkm
