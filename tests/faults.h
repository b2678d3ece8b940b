#pragma once
#include <gtest/gtest.h>

#include "vmkm.h"

// Expects the status of each fault, with everything wrong at first, then with one fault alone in each of the operands. Which faults there
// can be depends on their description. `callWith(given, size, count)` calls the function, with a null pointer unless `given`.
template <class Call, class... Operands>
void expectFaultsInOrder(bool array, bool strides, bool offsets, const Call& callWith, Operands&... operands) {
    const auto describe = [](int32_t stride, int32_t offset, auto&... some) {
        ((some.objStride = some.rowStride = some.elemStride = stride, some.offset = offset), ...);
    };
    describe(2, -8, operands...);
    EXPECT_EQ(callWith(false, 0, 0), vmkmErrNullPointer);
    if (array) {
        EXPECT_EQ(callWith(true, 0, 0), vmkmErrCountNotPositive);
    }
    EXPECT_EQ(callWith(true, 0, 1), vmkmErrSizeNotPositive);
    const auto expectAlone = [&](auto& operand) {
        describe(8, 0, operands...);
        describe(2, -8, operand);
        if (strides) {
            EXPECT_EQ(callWith(true, 1, 1), vmkmErrBadStride);
        }
        describe(8, -8, operand);
        if (offsets) {
            EXPECT_EQ(callWith(true, 1, 1), vmkmErrBadOffset);
        }
    };
    (expectAlone(operands), ...);
    describe(8, 0, operands...);
    EXPECT_EQ(callWith(true, 1, 1), vmkmOk);
}
