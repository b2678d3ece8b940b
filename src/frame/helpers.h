#pragma once
#include <sched.h>
#include <xmmintrin.h>

#include <chrono>
#include <cstddef>

// Helpers: threads that sleep until a caller needs them.
namespace vmkm {

constexpr int mostThreads = 64;  // for one call. The caller is thread 0, and its helpers have the numbers after it
constexpr std::size_t cacheLine = 64;

// Helpers stay as long as a thread that has called this.
void keepHelpers();

// Lets that helper call `help`, as soon as it comes. Returns whether it is awake: to wake or to start one takes ten microseconds.
bool callHelper(int thread);

// What a helper does when it is called (threads.cpp).
void help(int thread);

// Where the helpers of this caller may run, and how they get there.
cpu_set_t processorsForHelpers();
void moveTo(const cpu_set_t& processors);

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
