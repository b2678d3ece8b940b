#include "core.h"

#include <atomic>

#include "vmkcore.h"

namespace {
Core* current = nullptr;

// The current answers, after one more question of the kind that `asked` counts.
CoreAnswers answer(int Core::*asked) {
    if (!current) return {.threads = 3};
    ++std::atomic_ref(current->*asked);  // some tests have several callers
    return current->answers;
}
}  // namespace

Core::Core(CoreAnswers a) : answers(a), outer(current) { current = this; }
Core::~Core() { current = outer; }

int32_t ownGetNumThreads() { return answer(&Core::threadsAsked).threads; }

int32_t ownGetFeature(int32_t mask) { return answer(&Core::featuresAsked).features & mask; }

int32_t vmkGetMaxCacheSizeB(int32_t* bytes) {
    *bytes = answer(&Core::cacheAsked).cacheBytes;
    return 0;
}
