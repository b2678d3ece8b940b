#include "frame/threads.h"

#include <pthread.h>
#include <xmmintrin.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstdlib>
#include <memory>
#include <optional>

#include "frame/helpers.h"
#include "vmkcore.h"

// The caller never waits for a helper to come: it begins at once, and completes every slice that nobody has begun. So threads cost little
// where they can't make a call faster: on a busy machine, or with fewer processors than threads.
namespace vmkm {

// They tell a program's thread sanitizer, which does not see our threads wait for each other, that what came before a release comes before
// what follows an acquire. Other programs don't have them.
extern "C" {
[[gnu::weak]] void __tsan_acquire(void*);
[[gnu::weak]] void __tsan_release(void*);
}

namespace {

using namespace std::chrono_literals;

#ifndef VMKM_LEAST_SLICE  // the sanitized tests put all on several threads that may go there
    #define VMKM_LEAST_SLICE 10'000
#endif
// In nanoseconds of work. To wake a helper takes longer than the least slice: those that sleep get larger ones, and a caller wakes one more
// for each `forEachWoken`.
constexpr int64_t leastSlice = VMKM_LEAST_SLICE, leastForSleepers = 7 * leastSlice, forEachWoken = 10 * leastSlice;

int64_t groupsOf(int32_t count, int32_t group) { return (int64_t{count} + group - 1) / group; }

struct Call {
    Slice* slice;
    const void* context;
    int32_t count, group, slices;  // members, of them in a group, and slices of whole groups
    Scratch scratch;               // of the first slice: those of the others follow
    unsigned mode;                 // of the caller: how to round, and whether tiny numbers are zero
    int toWake;                    // helpers that the caller wakes. Each of them wakes two more

    struct Result {
        vmkmStatusCode status = vmkmOk;
        unsigned raised = 0;  // floating-point flags
    } results[mostThreads] = {};

    void complete(int number) {
        const int64_t groups = groupsOf(count, group);
        const int64_t first = groups * number / slices * group;
        const int64_t end = std::min<int64_t>(count, groups * (number + 1) / slices * group);
        const Scratch own{static_cast<char*>(scratch.base) + number * scratch.bytes, scratch.bytes};
        if (__tsan_acquire) __tsan_acquire(this);
        _mm_setcsr(mode);
        results[number].status = slice(context, static_cast<int32_t>(first), static_cast<int32_t>(end - first), own);
        results[number].raised = _mm_getcsr() & _MM_EXCEPT_MASK;
        if (__tsan_release) __tsan_release(this);
    }
};

// Numbers from 0 to 63, of which each is taken once.
class Numbers {
    std::atomic<uint64_t> left{0};  // a bit for each
    static_assert(mostThreads <= 64);

public:
    void clear() { left = 0; }
    void fill(int first, int last) { left = ~uint64_t{0} << first & ~uint64_t{0} >> (63 - last); }
    bool areLeft() const { return left != 0; }
    // The first from `start` on, and on from 0 after the last.
    std::optional<int> take(int start) {
        while (const uint64_t seen = left) {
            const int number = (start + std::countr_zero(std::rotr(seen, start))) % 64;
            const uint64_t bit = uint64_t{1} << number;
            if (left.fetch_and(~bit) & bit) return number;  // else another thread was faster
        }
        return {};
    }
};

// Where helpers find a call. It outlives the call: who comes late finds that all slices are taken, or those of the next call.
struct alignas(cacheLine) Task {
    std::atomic<bool> hasCaller{false};
    Call* call = nullptr;  // which waits until no slice is unfinished: who has taken one may use it
    Numbers slices;        // that nobody has begun
    Numbers helpers;       // that nobody has called
    std::atomic<int> unfinished{0};

    // Thread k begins with slice k: in the next call, it finds the same members in its cache.
    void work(int team, int thread) {
        callHelpers(team, thread == 0 ? call->toWake : 2);
        while (const auto number = slices.take(thread)) {
            call->complete(*number);
            if (--unfinished == 0) unfinished.notify_all();  // the caller may have gone on: the next slice may be of another call
        }
    }

private:
    // Those that are awake, until so many had to be woken.
    void callHelpers(int team, int toWake) {
        while (toWake > 0 && slices.areLeft()) {
            const auto helper = helpers.take(0);
            if (!helper) return;
            if (!callHelper(team, *helper)) --toWake;
        }
    }
};
Task tasks[mostTeams][8];  // for so many callers of a team at once: more keep the processors busy themselves, and work alone

// A child process has none of the calls that other threads were in.
[[maybe_unused]] const int watchesForks = pthread_atfork(nullptr, nullptr, [] {
    for (auto& ofTeam : tasks) {
        for (Task& task : ofTeam) {
            task.slices.clear();
            task.hasCaller = false;
        }
    }
});

vmkmStatusCode completeWithHelpers(Task& task, int team, Call& call) {
    if (__tsan_release) __tsan_release(&call);
    task.call = &call;
    task.unfinished = call.slices;
    task.helpers.fill(1, call.slices - 1);
    task.slices.fill(0, call.slices - 1);  // last: helpers that are still here from the call before begin at once
    const auto begun = Clock::now();
    task.work(team, 0);
    // Slices take about the same time: what others have begun, they soon complete.
    const auto own = std::min<Clock::duration>(Clock::now() - begun, 100us);
    if (!happensWithin(1ms, own, [&] { return task.unfinished == 0; }))
        while (const int left = task.unfinished) task.unfinished.wait(left);
    task.hasCaller = false;
    if (__tsan_acquire) __tsan_acquire(&call);

    vmkmStatusCode status = vmkmOk;
    unsigned raised = 0;
    for (const Call::Result& result : call.results) {
        if (status == vmkmOk) status = result.status;
        raised |= result.raised;
    }
    _mm_setcsr(call.mode | raised);
    return status;
}

// Whether helpers are still awake from the call before, which may have taken as long as this one will.
std::atomic<Clock::time_point> lastCall;
bool followsAnother(int64_t nanoseconds) {
    const auto now = Clock::now();
    return now - lastCall.exchange(now) < 200us + std::chrono::nanoseconds(nanoseconds);
}

}  // namespace

void help(int team, int thread) {
    for (Task& task : tasks[team]) task.work(team, thread);
}

vmkmStatusCode spread(int32_t count, SlicesBegin begin, int64_t nanoseconds, Scratch scratch, Slice* slice, const void* context) {
    const auto alone = [&] { return slice(context, 0, count, scratch); };
    const int threads = std::min(ownGetNumThreads(), mostThreads);
    if (std::min({int64_t{threads}, int64_t{count}, nanoseconds / leastSlice}) <= 1) return alone();

    const int64_t least = followsAnother(nanoseconds) ? leastSlice : leastForSleepers;
    int32_t group = 1;
    if (begin == SlicesBegin::atWholeGroups || begin == SlicesBegin::betweenFours) group = 4;
    if (begin == SlicesBegin::betweenEights || count / 64 >= threads) group = 8;  // kernels are faster with all lanes filled
    // A few large members get a thread each: alone, they take less time than a group.
    if (begin != SlicesBegin::atWholeGroups && count <= threads && nanoseconds / count >= least) group = 1;
    const auto slices = static_cast<int32_t>(std::min({int64_t{threads}, groupsOf(count, group), nanoseconds / least}));
    if (slices <= 1) return alone();
    const Team team;
    if (team.number == Team::none) return alone();

    const std::size_t bytes = (scratch.bytes + cacheLine - 1) / cacheLine * cacheLine;
    const std::unique_ptr<void, decltype(&std::free)> memory(bytes ? std::aligned_alloc(cacheLine, bytes * slices) : nullptr, &std::free);
    if (bytes && !memory) return alone();
    const auto toWake = static_cast<int>(std::min<int64_t>(slices, 1 + nanoseconds / forEachWoken));
    Call call{slice, context, count, group, slices, {memory.get(), bytes}, _mm_getcsr(), toWake};
    for (Task& task : tasks[team.number]) {
        if (!task.hasCaller.exchange(true)) return completeWithHelpers(task, team.number, call);
    }
    return alone();
}

}  // namespace vmkm
