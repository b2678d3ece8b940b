// Takes the place of the core library in the tests: while a Core lives, it gives the answers and counts the questions.
//
//     Core core({.threads = 4});
//     vmkmMul_mama_32f(...);
//     EXPECT_EQ(core.threadsAsked, 1);
//
// Without one, the library is told: three threads, no feature, no cache size.
#pragma once
#include <gtest/gtest.h>

#include <cstdint>

struct CoreAnswers {
    int32_t threads = 1;
    int32_t features = 0;  // the masks that the processor has
    int32_t cacheBytes = 0;
};

class Core {
public:
    explicit Core(CoreAnswers answers);
    ~Core();
    Core(const Core&) = delete;
    Core& operator=(const Core&) = delete;

    CoreAnswers answers;
    int threadsAsked = 0, featuresAsked = 0, cacheAsked = 0;

private:
    Core* outer;
};

// How often a call asks for the number of threads: once, if it has work for several. From how much work on it asks is a promise
// (frame/slices.h).
template <class Call> int questionsForThreads(const Call& call) {
    const Core core({.threads = 1});
    call();
    return core.threadsAsked;
}

// Lets the library take several threads, and checks that it asks for them. It uses them when there is work for 20 microseconds.
template <class Call> void onSeveralThreads(const Call& call) {
    const Core core({.threads = 8});
    call();
    EXPECT_GT(core.threadsAsked, 0) << "not enough work for several threads";
}
