#pragma once
#include <set>

#include "objects.h"

// A good argument is 8, as a size, a count, a stride or an offset, or leads to memory. A bad one is -8 or null.
template <class Argument> Argument argument(bool isBad) {
    static double memory[4096], *table[8 * 8];
    for (double*& entry : table) entry = memory;
    if constexpr (!std::is_pointer_v<Argument>) return isBad ? -8 : 8;
    else if (isBad) return nullptr;
    else if constexpr (std::is_pointer_v<std::remove_pointer_t<Argument>>) return reinterpret_cast<Argument>(table);
    else return reinterpret_cast<Argument>(memory);
}

// Expects that a function finds each bad argument, alone among good ones.
template <class... Arguments> void expectChecks(vmkmStatusCode (*function)(Arguments...)) {
    constexpr bool isPointer[] = {std::is_pointer_v<Arguments>...}, isElement[] = {std::is_floating_point_v<Arguments>...};
    const std::set<vmkmStatusCode> ofNumbers = {vmkmErrSizeNotPositive, vmkmErrCountNotPositive, vmkmErrBadStride, vmkmErrBadOffset};
    const auto callWith = [&]<std::size_t... numbers>(std::size_t bad, std::index_sequence<numbers...>) {
        return function(argument<Arguments>(numbers == bad)...);
    };
    for (std::size_t bad = 0; bad < sizeof...(Arguments); ++bad) {
        if (isElement[bad]) continue;
        const vmkmStatusCode status = callWith(bad, std::index_sequence_for<Arguments...>{});
        EXPECT_TRUE(isPointer[bad] ? status == vmkmErrNullPointer : ofNumbers.contains(status)) << "argument " << bad << ": " << status;
    }
}
// The same for all functions of these names.
template <class... Names> void expectChecksOfAll(const Names&... names) {
    everywhere([&]<class T, As as>() {
        SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, description " << static_cast<int>(as));
        (expectChecks(names.template get<T, as>()), ...);
    });
}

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
