#pragma once
#include "objects.h"

// Expects the status of each fault, with everything wrong at first, then with one fault alone in each of the operands.
// `callWith(given, size, count)` calls the function, with a null pointer unless `given`.
template <class Call, class First, class... Others> void expectFaultsInOrder(const Call& callWith, First& first, Others&... others) {
    constexpr bool hasCount = First::array, hasStrides = First::array || First::as == As::standard, hasOffsets = First::as != As::standard;
    const auto describe = [](int32_t stride, int32_t offset, auto&... some) {
        ((some.objStride = some.rowStride = some.elemStride = stride, some.offset = offset), ...);
    };
    describe(2, -8, first, others...);
    EXPECT_EQ(callWith(false, 0, 0), vmkmErrNullPointer);
    if (hasCount) {
        EXPECT_EQ(callWith(true, 0, 0), vmkmErrCountNotPositive);
    }
    EXPECT_EQ(callWith(true, 0, 1), vmkmErrSizeNotPositive);
    const auto expectAlone = [&](auto& operand) {
        describe(8, 0, first, others...);
        describe(2, -8, operand);
        if (hasStrides) {
            EXPECT_EQ(callWith(true, 1, 1), vmkmErrBadStride);
        }
        describe(8, -8, operand);
        if (hasOffsets) {
            EXPECT_EQ(callWith(true, 1, 1), vmkmErrBadOffset);
        }
    };
    expectAlone(first);
    (expectAlone(others), ...);
    describe(8, 0, first, others...);
    EXPECT_EQ(callWith(true, 1, 1), vmkmOk);
}
