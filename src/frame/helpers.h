#pragma once
#include <sched.h>
#include <xmmintrin.h>

#include <chrono>
#include <cstddef>
#include <cstdint>

// Helpers: threads that sleep until a caller needs them.
namespace vmkm {

constexpr int mostThreads = 64;  // for one call. The caller is thread 0, and its helpers have the numbers after it
constexpr std::size_t cacheLine = 64;

// Up to so many helpers for this thread: a bit for each. They run where it may, for they have that from who starts them, and never move:
// on a busy machine that takes milliseconds, and services whose system calls are restricted may not ask for it.
uint64_t findHelpers(int most);

// Lets that helper call `help`, as soon as it comes. Returns whether it is awake: to wake or to start one takes ten microseconds.
bool callHelper(int thread);

// What a helper does when it is called (threads.cpp).
void help(int thread);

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
