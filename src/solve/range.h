#pragma once
#include <xmmintrin.h>

namespace vmkm {

// Tells whether computations stay in the range of their numbers: nothing overflows, no digit vanishes in a number that is too small, and
// nothing is divided by 0. The processor takes note of it, in flags that the caller finds as they were.
class RangeFlags {
    static constexpr unsigned left = _MM_EXCEPT_OVERFLOW | _MM_EXCEPT_UNDERFLOW | _MM_EXCEPT_DIV_ZERO;
    const unsigned ofCaller = _mm_getcsr() & left;

public:
    RangeFlags() {
        if (ofCaller) forget();
    }
    ~RangeFlags() {
        if (ofCaller) _mm_setcsr(_mm_getcsr() | ofCaller);
    }
    RangeFlags(const RangeFlags&) = delete;

    // Whether it has held since it was last asked, too. Asking takes longer than a small determinant.
    template <class Store> bool holdsWhile(const Store& storeResults) const {
        asm volatile("" ::: "memory");  // the results are stored after this
        storeResults();
        asm volatile("" ::: "memory");  // and before this
        const bool holds = !(_mm_getcsr() & left);
        if (!holds) forget();
        return holds;
    }
    void forget() const { _mm_setcsr(_mm_getcsr() & ~left); }
};

}  // namespace vmkm
