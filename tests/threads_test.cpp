// Who does the work of a call: the frame's own functions, for an exported one does not tell.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <pthread.h>
#include <sched.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <xmmintrin.h>

#include <atomic>
#include <cerrno>
#include <cfloat>
#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstring>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

#include "core.h"
#include "frame/slices.h"

// How many threads this program was refused; below 0, it gets them.
static std::atomic<int> refusedThreads = -1;
int pthread_create(pthread_t* id, const pthread_attr_t* attributes, void* (*run)(void*), void* argument) noexcept {
    static const auto create = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
    if (refusedThreads < 0) return create(id, attributes, run, argument);
    ++refusedThreads;
    return EAGAIN;
}

namespace vmkm {
namespace {

// Lets nobody through before all are there. Who waits for half a minute gives up, and the test sees too few.
class Meeting {
public:
    explicit Meeting(std::size_t members) : missing(members) {}
    void join() {
        std::unique_lock lock(mutex);
        if (--missing == 0) changed.notify_all();
        changed.wait_for(lock, std::chrono::seconds(30), [&] { return missing <= 0; });
    }

private:
    std::mutex mutex;
    std::condition_variable changed;
    std::ptrdiff_t missing;
};

struct Members {
    int32_t first = 0;
    Members from(int32_t k) const { return {first + k}; }
};

struct Division {
    std::set<std::thread::id> threads;
    std::set<void*> scratch;
    std::vector<int> done;
    std::set<int> firsts;
    vmkmStatusCode status;
    int threadsAsked;
};

struct Call {
    int count;
    int64_t work, nanoseconds;
    SlicesBegin begin = SlicesBegin::atWholeGroups;
};

// 8 threads are there, and the call is expected to use `threads` of them. Members 5 and 2 fail, each in its own way.
Division divide(const Call& call, int threads) {
    const Core core({.threads = 8});
    Division result;
    result.done.resize(call.count);
    char callers[100];
    std::mutex mutex;
    Meeting meeting(threads);
    const auto kernel = [&](int32_t objects, Scratch scratch, Members members) -> vmkmStatusCode {
        const int first = members.first;
        meeting.join();
        std::memset(scratch.elements<char>(sizeof callers), first, sizeof callers);
        const std::lock_guard lock(mutex);
        result.threads.insert(std::this_thread::get_id());
        result.scratch.insert(scratch.base);
        result.firsts.insert(first);
        for (int k = first; k < first + objects; ++k) ++result.done[k];
        if (first <= 2 && first + objects > 2) return vmkmErrSingularMatrix;
        return first <= 5 && first + objects > 5 ? vmkmErrNotPositiveDefinite : vmkmOk;
    };
    const Work work{.amount = call.work, .limit = {1000}, .nanoseconds = call.nanoseconds, .begin = call.begin};
    result.status = inSlices(Count{call.count}, work, /*adjacent=*/true, {callers, sizeof callers}, kernel, Members{});
    result.threadsAsked = core.threadsAsked;
    EXPECT_EQ(result.done, std::vector<int>(call.count, 1));
    EXPECT_EQ(result.threads.size(), threads);
    return result;
}

constexpr int64_t second = 1'000'000'000;

// Calls this on 8 threads, when all are there.
template <class Function> void onEightThreads(const Function& function) {
    const Core core({.threads = 8});
    Meeting meeting(8);
    spread(8, SlicesBegin::anywhere, second, {}, [&](int32_t, int32_t, Scratch) -> vmkmStatusCode {
        meeting.join();
        function();
        return vmkmOk;
    });
}

// The first ones of those where this thread may run.
cpu_set_t processors(int most) {
    cpu_set_t all, first;
    sched_getaffinity(0, sizeof all, &all);
    CPU_ZERO(&first);
    for (int cpu = 0; cpu < CPU_SETSIZE && CPU_COUNT(&first) < most; ++cpu)
        if (CPU_ISSET(cpu, &all)) CPU_SET(cpu, &first);
    return first;
}

class Threads : public testing::Test {
    void SetUp() override {
        if (CPU_COUNT(&all) == 1) GTEST_SKIP() << "on one processor, every call stays on its own thread";
    }
    void TearDown() override { sched_setaffinity(0, sizeof all, &all); }

protected:
    const cpu_set_t all = processors(CPU_SETSIZE);
};

TEST_F(Threads, LongCallsOfFewMembersUseSeveral) {
    for (const int64_t work : {1, 2000}) {
        const Division seven = divide({7, work, second, SlicesBegin::betweenEights}, 7);
        EXPECT_EQ(seven.scratch.size(), 7);  // each has its own
        EXPECT_EQ(seven.status, vmkmErrSingularMatrix);
    }
    divide({48, 1, second}, 8);
}

TEST_F(Threads, ShortCallsStayOnTheirOwn) {
    for (const int64_t work : {1000, 1001}) {
        const Division stays = divide({10000, work, 5'000}, 1);
        EXPECT_EQ(stays.threads, std::set{std::this_thread::get_id()});
        EXPECT_EQ(stays.threadsAsked, work > 1000);
    }
}

TEST_F(Threads, DoNotPartGroups) {
    EXPECT_EQ(divide({7, 1, second}, 2).firsts, (std::set{0, 4}));
    EXPECT_EQ(divide({12, 1, second, SlicesBegin::betweenEights}, 2).firsts, (std::set{0, 8}));
    EXPECT_EQ(divide({7, 1, 50'000, SlicesBegin::betweenEights}, 1).firsts, std::set{0});
    for (const int first : divide({1003, 1, second}, 8).firsts) EXPECT_EQ(first % 4, 0);
}

TEST_F(Threads, NobodyWaitsForOnesThatAreBusy) {
    Meeting begun(9), end(9);
    const auto keepBusy = [&](int32_t, int32_t, Scratch) -> vmkmStatusCode {
        begun.join();
        end.join();
        return vmkmOk;
    };
    const Core core({.threads = 8});
    std::thread other([&] { spread(8, SlicesBegin::anywhere, second, {}, keepBusy); });
    begun.join();
    std::set<std::thread::id> threads;
    const auto alone = [&](int32_t, int32_t, Scratch) -> vmkmStatusCode {
        threads.insert(std::this_thread::get_id());
        return vmkmOk;
    };
    EXPECT_EQ(spread(8, SlicesBegin::anywhere, second, {}, alone), vmkmOk);
    EXPECT_EQ(threads, std::set{std::this_thread::get_id()});
    end.join();
    other.join();
}

// Those that are still here from the call before may take a slice of the next one at any moment. One that is not ready hangs, but rarely.
TEST_F(Threads, FindTheNextCallReady) {
    const Core core({.threads = 8});
    constexpr int calls = 200'000;
    std::atomic<int> done = 0;
    const auto count = [&](int32_t, int32_t members, Scratch) -> vmkmStatusCode {
        done += members;
        return vmkmOk;
    };
    for (int i = 0; i < calls; ++i) spread(8, SlicesBegin::anywhere, second, {}, count);
    EXPECT_EQ(done, 8 * calls);
}

// Nor has it the calls of other threads. Two callers want eight each: so slices are left, which nobody may take in the child.
TEST_F(Threads, AChildProcessHasItsOwn) {
#pragma omp parallel num_threads(8)
    {}  // OpenMP's threads are gone in the child, too
    const Core core({.threads = 8});
    const pid_t parent = getpid();
    Meeting begun(10), end(10);
    const auto keepBusy = [&](int32_t, int32_t, Scratch) -> vmkmStatusCode {
        if (getpid() != parent) _exit(1);
        begun.join();
        end.join();
        return vmkmOk;
    };
    const auto call = [&] { spread(8, SlicesBegin::anywhere, second, {}, keepBusy); };
    std::thread one(call), two(call);
    begun.join();
    const auto threads = [] { return divide({8, 1, second, SlicesBegin::anywhere}, 8).threads.size(); };
    EXPECT_EXIT((alarm(60), threads(), _exit(threads())), testing::ExitedWithCode(8), "");
    end.join();
    one.join();
    two.join();
}

TEST_F(Threads, HelpAThirdCaller) {
    const Core core({.threads = 8});
    Meeting begun(3), end(3);
    const auto keepBusy = [&](int32_t first, int32_t, Scratch) -> vmkmStatusCode {
        if (first != 0) return vmkmOk;
        begun.join();
        end.join();
        return vmkmOk;
    };
    const auto call = [&] { spread(2, SlicesBegin::anywhere, second, {}, keepBusy); };
    std::thread one(call), two(call);
    begun.join();
    Meeting meeting(2);
    std::atomic<int> others = 0;
    const auto caller = std::this_thread::get_id();
    spread(8, SlicesBegin::anywhere, second, {}, [&](int32_t, int32_t, Scratch) -> vmkmStatusCode {
        meeting.join();
        others += std::this_thread::get_id() != caller;
        return vmkmOk;
    });
    EXPECT_GT(others, 0);
    end.join();
    one.join();
    two.join();
}

// A new thread gets the program's default, which may be too small.
TEST_F(Threads, HaveRoom) {
    const auto inAChild = [] {
        alarm(60);
        pthread_attr_t small;
        pthread_attr_init(&small);
        pthread_attr_setstacksize(&small, 1 << 16);
        pthread_setattr_default_np(&small);
        onEightThreads([] {
            [[maybe_unused]] volatile char room[100'000];
            room[0] = 0;
        });
        _exit(0);
    };
    EXPECT_EXIT(inAChild(), testing::ExitedWithCode(0), "");
}

// Helpers outlive the call that began them. Who may run elsewhere, or has another priority, has others.
TEST_F(Threads, RunWhereAndAsTheCallerDoes) {
    struct Home {
        cpu_set_t processors;
        int policy = sched_getscheduler(0), niceness = getpriority(PRIO_PROCESS, 0);
        Home() { sched_getaffinity(0, sizeof processors, &processors); }
        bool operator==(const Home& other) const {
            return CPU_EQUAL(&processors, &other.processors) && policy == other.policy && niceness == other.niceness;
        }
    };
    const auto call = [] {
        const Home callers;
        std::atomic<int> others = 0;
        onEightThreads([&] { others += !(Home() == callers); });
        EXPECT_EQ(others, 0);
    };
    std::thread([&] {
        call();
        setpriority(PRIO_PROCESS, 0, 19);
        call();
    }).join();
    std::thread([&] {
        const sched_param urgent{.sched_priority = 1};
        sched_setscheduler(0, SCHED_FIFO, &urgent);  // if this user may
        call();
    }).join();
    const cpu_set_t two = processors(2);
    sched_setaffinity(0, sizeof two, &two);
    call();
    sched_setaffinity(0, sizeof all, &all);
    call();
}

// Services may forbid a program to change its processors, and end it when it tries. Others may still do it.
TEST_F(Threads, NeverMove) {
    const auto inAChild = [] {
        alarm(60);
        Meeting forbidden(2), moved(2);
        std::thread other([&] {
            forbidden.join();
            const cpu_set_t two = processors(2);
            sched_setaffinity(getpid(), sizeof two, &two);
            moved.join();
        });
        sock_filter filter[] = {BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
                                BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_sched_setaffinity, 0, 1),
                                BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_KILL_PROCESS), BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW)};
        const sock_fprog program{std::size(filter), filter};
        prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
        if (prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) != 0) _exit(1);  // else nothing would be forbidden
        onEightThreads([] {});
        forbidden.join();
        moved.join();
        onEightThreads([] {});
        _exit(0);
    };
    EXPECT_EXIT(inAChild(), testing::ExitedWithCode(0), "");
}

// A try takes as long as a short call: there is one a second.
TEST_F(Threads, AreNotAskedForInVain) {
    const auto inAChild = [] {
        alarm(60);
        const Core core({.threads = 8});
        const auto caller = std::this_thread::get_id();
        std::atomic<int> others = 0;
        const auto call = [&] {
            spread(8, SlicesBegin::anywhere, second, {}, [&](int32_t, int32_t, Scratch) -> vmkmStatusCode {
                others += std::this_thread::get_id() != caller;
                return vmkmOk;
            });
        };
        refusedThreads = 0;
        for (int i = 0; i < 1000; ++i) call();
        if (others != 0 || refusedThreads == 0 || refusedThreads > 100) _exit(1);
        refusedThreads = -1;
        while (others == 0) call();
        _exit(0);
    };
    EXPECT_EXIT(inAChild(), testing::ExitedWithCode(0), "");
}

TEST_F(Threads, LeaveACallerItsOnlyProcessor) {
    const cpu_set_t one = processors(1);
    sched_setaffinity(0, sizeof one, &one);
    divide({48, 1, second}, 1);
}

TEST_F(Threads, LeaveSignalsToTheProgram) {
    std::atomic<int> takeOthers = 0, takeOwn = 0;
    onEightThreads([&] {
        sigset_t blocked;
        pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
        takeOthers += !sigismember(&blocked, SIGTERM);
        takeOwn += !sigismember(&blocked, SIGSYS);  // of a system call that a sandbox handles
    });
    EXPECT_EQ(takeOthers, 1);  // the caller
    EXPECT_EQ(takeOwn, 8);
}

// Rounding and flags belong to a thread; a caller does not see that there are several.
TEST_F(Threads, ShareTheCallersFloatingPointState) {
    const Core core({.threads = 8});
    const unsigned before = _mm_getcsr(), mode = (before & ~_MM_EXCEPT_MASK) | _MM_FLUSH_ZERO_ON | _MM_ROUND_UP;
    for (const double factor : {2., 1.}) {
        Meeting meeting(8);
        std::atomic<int> others = 0;
        _mm_setcsr(mode | _MM_EXCEPT_DIV_ZERO);
        spread(8, SlicesBegin::anywhere, second, {}, [&](int32_t first, int32_t, Scratch) -> vmkmStatusCode {
            others += (_mm_getcsr() & ~_MM_EXCEPT_MASK) != mode;
            meeting.join();
            volatile double large = DBL_MAX;
            if (first == 7) large = large * factor;
            return vmkmOk;
        });
        const unsigned after = _mm_getcsr();
        _mm_setcsr(before);
        EXPECT_EQ(others, 0);
        EXPECT_EQ(after & (_MM_EXCEPT_OVERFLOW | _MM_EXCEPT_DIV_ZERO), _MM_EXCEPT_DIV_ZERO | (factor > 1 ? _MM_EXCEPT_OVERFLOW : 0));
    }
}

}  // namespace
}  // namespace vmkm
