// Who does the work of a call: the frame's own functions, for an exported one does not tell.
#include <gtest/gtest.h>
#include <unistd.h>
#include <xmmintrin.h>

#include <cstring>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

#include "core.h"
#include "frame/road.h"

namespace vmkm {
namespace {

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

// 8 threads are there. Members 5 and 2 fail, each in its own way.
Division divide(int count, int64_t work, int64_t nanoseconds, int group = wholeGroups) {
    const Core core({.threads = 8});
    Division result;
    result.done.resize(count);
    char callers[100];
    std::mutex mutex;
    const auto kernel = [&](int32_t objects, void* scratch, Members members) -> vmkmStatusCode {
        const int first = members.first;
        std::memset(scratch, first, sizeof callers);
        const std::lock_guard lock(mutex);
        result.threads.insert(std::this_thread::get_id());
        result.scratch.insert(scratch);
        result.firsts.insert(first);
        for (int k = first; k < first + objects; ++k) ++result.done[k];
        if (first <= 2 && first + objects > 2) return vmkmErrSingularMatrix;
        return first <= 5 && first + objects > 5 ? vmkmErrNotPositiveDefinite : vmkmOk;
    };
    result.status = inSlices(Count{count}, {work, {1000}, nanoseconds, group}, true, {callers, sizeof callers}, kernel, Members{});
    result.threadsAsked = core.threadsAsked;
    EXPECT_EQ(result.done, std::vector<int>(count, 1));
    return result;
}

constexpr int64_t second = 1'000'000'000;

TEST(Threads, LongCallsOfFewMembersUseSeveral) {
    for (const int64_t work : {1, 2000}) {
        const Division seven = divide(7, work, second, 1);
        EXPECT_EQ(seven.threads.size(), 7);
        EXPECT_EQ(seven.scratch.size(), 7);  // each has its own
        EXPECT_EQ(seven.status, vmkmErrSingularMatrix);
    }
    EXPECT_EQ(divide(48, 1, second).threads.size(), 8);
}

TEST(Threads, ShortCallsStayOnTheirOwn) {
    for (const int64_t work : {1000, 1001}) {
        const Division stays = divide(10000, work, 5'000);
        EXPECT_EQ(stays.threads, std::set{std::this_thread::get_id()});
        EXPECT_EQ(stays.threadsAsked, work > 1000);
    }
}

TEST(Threads, DoNotPartGroups) {
    EXPECT_EQ(divide(7, 1, second).firsts, (std::set{0, 4}));
    for (const int first : divide(1003, 1, second).firsts) EXPECT_EQ(first % 4, 0);
}

TEST(Threads, AChildProcessHasNoneOfItsParents) {
    EXPECT_EQ(divide(8, 1, second, 1).threads.size(), 8);
    EXPECT_EXIT((alarm(20), _exit(divide(8, 1, second, 1).threads.size())), testing::ExitedWithCode(1), "");
}

TEST(Threads, KeepTheirOwnMode) {
    const auto modes = [] {
        std::set<unsigned> all;
#pragma omp parallel num_threads(8)
#pragma omp critical
        all.insert(_mm_getcsr() & ~_MM_EXCEPT_MASK);
        return all;
    };
    const std::set<unsigned> before = modes();
    const unsigned callers = _mm_getcsr();
    _mm_setcsr(callers | _MM_FLUSH_ZERO_ON);
    divide(8, 1, second, 1);
    _mm_setcsr(callers);
    EXPECT_EQ(modes(), before);
}

}  // namespace
}  // namespace vmkm
