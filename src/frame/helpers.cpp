#include "frame/helpers.h"

#include <omp.h>
#include <pthread.h>
#include <semaphore.h>
#include <signal.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <climits>
#include <ctime>
#include <string_view>
#include <vector>

namespace vmkm {
namespace {

using namespace std::chrono_literals;

std::atomic<int> callers{0};  // threads that have called, and live

struct alignas(cacheLine) Helper {
    enum State { absent, asleep, awake };
    std::atomic<State> state{absent};
    std::atomic<std::size_t> home{0};  // see findHome
    sem_t calls;

    Helper() { sem_init(&calls, 0, 0); }
    bool takesCall() { return sem_trywait(&calls) == 0; }
    // For a minute. Without callers, for a second: programs that start a thread for each call soon have another.
    bool sleepsUntilCalled() {
        state = asleep;
        timespec end;
        clock_gettime(CLOCK_MONOTONIC, &end);
        end.tv_sec += callers != 0 ? 60 : 1;
        const int failure = sem_clockwait(&calls, CLOCK_MONOTONIC, &end);
        sched_yield();  // to be woken can take the processor from the caller
        state = awake;
        return !failure;
    }
    // A caller posts, and then looks whether the helper is absent. This makes it so, and then looks for a post: so one sees the other.
    bool isCalledAtTheEnd() {
        state = absent;
        return takesCall() && becomesPresent();
    }
    // False if it was there, or another thread was faster.
    bool becomesPresent() {
        State before = absent;
        return state.compare_exchange_strong(before, awake);
    }
};
Helper helpers[mostThreads];  // 0 is the caller's place

void* live(void* own) {
    Helper& self = *static_cast<Helper*>(own);
    // The priority of a real-time caller is not for the next one.
    const sched_param none{};
    if (const int policy = sched_getscheduler(0); policy == SCHED_FIFO || policy == SCHED_RR) sched_setscheduler(0, SCHED_OTHER, &none);
    for (bool isCalled = true; isCalled;) {
        while (self.takesCall()) {}  // all are answered at once
        const auto begun = Clock::now();
        help(static_cast<int>(&self - helpers));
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

// A number for where this thread may run, and how urgently: those that it starts have both from it. 0 if it has one processor, which they
// would take from it.
std::size_t findHome() {
    static thread_local const int niceness = sched_getscheduler(0) == SCHED_IDLE ? 20 : getpriority(PRIO_PROCESS, 0);
    cpu_set_t processors = processorsOfOpenMP;
    if (CPU_COUNT(&processors) == 0) sched_getaffinity(0, sizeof processors, &processors);
    if (CPU_COUNT(&processors) == 1) return 0;
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&processors), sizeof processors}) + niceness;
}

// Signals that others send are for the program's own threads.
sigset_t signalsOfOthers() {
    sigset_t signals;
    sigfillset(&signals);
    for (const int own : {SIGBUS, SIGFPE, SIGILL, SIGSEGV, SIGSYS, SIGTRAP}) sigdelset(&signals, own);
    return signals;
}

std::atomic<time_t> lastFailure{0};  // to start a thread: a try takes as long as a short call, and the next one waits for a second

void start(Helper& helper) {
    helper.home = findHome();
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    std::size_t stack;
    pthread_attr_getstacksize(&attributes, &stack);  // the program's default, which may be too small
    pthread_attr_setstacksize(&attributes, std::max<std::size_t>(stack, 1 << 18));
    // OpenMP may have tied the caller to one processor, where the new thread would wait for it.
    if (CPU_COUNT(&processorsOfOpenMP)) {
        cpu_set_t others = processorsOfOpenMP;
        CPU_CLR(sched_getcpu(), &others);
        pthread_attr_setaffinity_np(&attributes, sizeof others, &others);
    }
    const sigset_t blocked = signalsOfOthers();
    sigset_t before;
    pthread_sigmask(SIG_SETMASK, &blocked, &before);  // the new thread inherits it
    pthread_t id;
    if (pthread_create(&id, &attributes, live, &helper) != 0) {  // others do the work
        helper.state = Helper::absent;
        lastFailure = time(nullptr);
    }
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    pthread_attr_destroy(&attributes);
}

// Where a thread has a value, it is a caller. A thread_local object would not do: its destructor isn't called when the main thread leaves
// by pthread_exit. Then the program ends with its last thread, which must not be a helper that sleeps.
pthread_key_t callerKey = PTHREAD_KEYS_MAX;  // none
[[maybe_unused]] const int hasKey = pthread_key_create(&callerKey, [](void*) {
    if (--callers != 0) return;
    for (Helper& helper : helpers) sem_post(&helper.calls);  // it finds that there are no callers
});

// A child process has none of its parent's helpers, and one thread.
[[maybe_unused]] const int watchesForks = pthread_atfork(nullptr, nullptr, [] {
    for (Helper& helper : helpers) helper.state = Helper::absent;
    callers = pthread_getspecific(callerKey) != nullptr;
});

}  // namespace

uint64_t findHelpers(int most) {
    if (!pthread_getspecific(callerKey) && pthread_setspecific(callerKey, &callers) == 0) ++callers;
    const std::size_t home = findHome();
    uint64_t found = 0;
    for (int k = 1; home != 0 && most > 0 && k < mostThreads; ++k) {
        if (helpers[k].state == Helper::absent || helpers[k].home == home) found |= uint64_t{1} << k, --most;
    }
    return found;
}

bool callHelper(int thread) {
    Helper& helper = helpers[thread];
    const bool isAwake = helper.state == Helper::awake;
    sem_post(&helper.calls);
    if (lastFailure != time(nullptr) && helper.becomesPresent()) start(helper);
    return isAwake;
}

}  // namespace vmkm
