#pragma once
#include <pmmintrin.h>

// While it lives, numbers are rounded, and the smallest ones flushed to zero, as these flags say: _MM_ROUND_UP | _MM_FLUSH_ZERO_ON.
class Mode {
public:
    explicit Mode(int flags) : usual(_mm_getcsr()) { _mm_setcsr(usual | flags); }
    ~Mode() { _mm_setcsr(usual); }
    Mode(const Mode&) = delete;
    Mode& operator=(const Mode&) = delete;

private:
    unsigned usual;
};
constexpr int flushToZero = _MM_FLUSH_ZERO_ON | _MM_DENORMALS_ZERO_ON;
