#include "frame/helpers.h"

#include <omp.h>
#include <pthread.h>
#include <semaphore.h>
#include <signal.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <ctime>
#include <string_view>
#include <type_traits>
#include <vector>

namespace vmkm {
namespace {

using namespace std::chrono_literals;

struct alignas(cacheLine) Helper {
    enum State { absent, asleep, awake };
    std::atomic<State> state{absent};
    sem_t calls;

    Helper() { sem_init(&calls, 0, 0); }
    bool takesCall() { return sem_trywait(&calls) == 0; }
    // False after a second: a program whose main thread has left ends with its last thread, which may be this one.
    bool sleepsUntilCalled() {
        state = asleep;
        timespec end;
        clock_gettime(CLOCK_MONOTONIC, &end);
        ++end.tv_sec;
        const int failure = sem_clockwait(&calls, CLOCK_MONOTONIC, &end);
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
Helper helpers[mostTeams * mostThreads];  // a team's follow each other. The first is the caller's place

// The home of each team (see findHome), and in the last 16 bits how many threads it has: helpers, and callers at work. Without any, it is
// free for another home.
std::atomic<uint64_t> teams[mostTeams];
constexpr uint64_t threadsOfTeam = 0xffff;

void* live(void* own) {
    Helper& self = *static_cast<Helper*>(own);
    const auto number = static_cast<int>(&self - helpers), team = number / mostThreads;
    sched_param priority{};
    sched_getparam(0, &priority);
    const bool isRealTime = priority.sched_priority != 0;
    for (bool isCalled = true; isCalled;) {
        while (self.takesCall()) {}  // all are answered at once
        const auto begun = Clock::now();
        help(team, number % mostThreads);
        // Calls often follow calls: so a helper stays awake for a while. A whole millisecond after short calls would take more processor
        // time than these. With real-time priority, it would let nobody else on its processor meanwhile.
        const auto awake = isRealTime ? 0us : std::clamp<Clock::duration>(4 * (Clock::now() - begun), 200us, 1ms);
        isCalled = happensWithin(awake, 0us, [&] { return self.takesCall(); }) || self.sleepsUntilCalled() || self.isCalledAtTheEnd();
    }
    --teams[team];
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
uint64_t findHome() {
    cpu_set_t processors = processorsOfOpenMP;
    if (CPU_COUNT(&processors) == 0) sched_getaffinity(0, sizeof processors, &processors);
    if (CPU_COUNT(&processors) == 1) return 0;
    sched_param realTime{};
    sched_getparam(0, &realTime);
    const struct Home {
        cpu_set_t processors;
        int64_t policy, niceness, priority;
    } home{processors, sched_getscheduler(0), getpriority(PRIO_PROCESS, 0), realTime.sched_priority};
    static_assert(std::has_unique_object_representations_v<Home>);  // no padding
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&home), sizeof home}) & ~threadsOfTeam;
}

// Signals that others send are for the program's own threads.
sigset_t signalsOfOthers() {
    sigset_t signals;
    sigfillset(&signals);
    for (const int own : {SIGBUS, SIGFPE, SIGILL, SIGSEGV, SIGSYS, SIGTRAP}) sigdelset(&signals, own);
    return signals;
}

std::atomic<time_t> lastFailure{0};  // to start a thread: a try takes as long as a short call, and the next one waits for a second

void start(int team, Helper& helper) {
    ++teams[team];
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
        --teams[team];
        lastFailure = time(nullptr);
    }
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    pthread_attr_destroy(&attributes);
}

// A child process has none of its parent's helpers.
[[maybe_unused]] const int watchesForks = pthread_atfork(nullptr, nullptr, [] {
    // Only of teams that there were: a process would take 15% longer to start if this wrote to all.
    for (int k = 0; k < mostTeams * mostThreads && teams[k / mostThreads] != 0; ++k) helpers[k].state = Helper::absent;
    for (auto& team : teams) team = 0;
});

}  // namespace

int Team::join() {
    const uint64_t home = findHome();
    if (home == 0) return none;
    for (const bool mayBeFree : {false, true}) {
        for (int team = 0; team < mostTeams; ++team) {
            uint64_t seen = teams[team];
            while ((seen & threadsOfTeam) == 0 ? mayBeFree : (seen & ~threadsOfTeam) == home)
                if (teams[team].compare_exchange_weak(seen, home + (seen & threadsOfTeam) + 1)) return team;
        }
    }
    return none;
}

Team::~Team() {
    if (number != none) --teams[number];
}

bool callHelper(int team, int thread) {
    Helper& helper = helpers[team * mostThreads + thread];
    const bool isAwake = helper.state == Helper::awake;
    sem_post(&helper.calls);
    if (lastFailure != time(nullptr) && helper.becomesPresent()) start(team, helper);
    return isAwake;
}

}  // namespace vmkm
