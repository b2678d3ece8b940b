#pragma once
#include <sched.h>
#include <xmmintrin.h>

#include <chrono>
#include <cstddef>

// Helpers: threads that sleep until a caller needs them.
namespace vmkm {

constexpr int mostThreads = 64;  // for one call. The caller is thread 0, and its helpers have the numbers after it
constexpr int mostTeams = 32;    // at a time
constexpr std::size_t cacheLine = 64;

// Callers that may run on the same processors, and are as urgent, share a team of helpers: threads have both from those that start them.
// Helpers keep both: to move takes milliseconds on a busy machine, and services may forbid it. While a Team lives, its thread is a caller.
class Team {
public:
    Team() = default;
    Team(const Team&) = delete;
    ~Team();

    static constexpr int none = -1;  // if helpers would take the caller's only processor, or all teams are taken
    const int number = join();

private:
    static int join();
};

// Lets that helper call `help`, as soon as it comes. Returns whether it is awake: to wake or to start one takes ten microseconds.
bool callHelper(int team, int thread);

// What a helper does when it is called (threads.cpp).
void help(int team, int thread);

// Whether it happens soon. To wait for it awake is faster than to be woken, which takes longer than a short call. After `alone`, others may
// use the processor meanwhile: on a busy machine, they keep it for milliseconds.
using Clock = std::chrono::steady_clock;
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

}  // namespace vmkm
