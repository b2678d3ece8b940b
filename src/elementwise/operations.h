#pragma once
#include <cstdint>

#include "arithmetic/row.h"

// What the element-wise functions do with an element of each source, or with a vector of elements, in the order of their
// arguments. Each multiplication and each addition rounds once.
namespace vmkm::elementwise {

struct Sum {
    auto operator()(auto x, auto y) const { return x + y; }
};
struct Difference {
    auto operator()(auto x, auto y) const { return x - y; }
};
// Both, for loops in which changing signs takes no time that matters: half of the code. A product with -1 might flush what is tiny.
struct SignedSum {
    int32_t sign;  // the bit
    auto operator()(auto x, auto y) const { return x + changed(y); }

private:
    template <class V> V changed(V y) const {
        if constexpr (requires { y[0]; }) {
            using Bits = decltype(y < y);
            return reinterpret_cast<V>(reinterpret_cast<Bits>(y) ^ (Bits{} + sign) << (sizeof y[0] - sizeof sign) * 8);
        } else return changed(Vector<V, fullLanes<V>>{y})[0];
    }
};
template <class Op> struct Swapped {
    Op op;
    auto operator()(auto y, auto x) const { return op(x, y); }
};
inline Sum swapped(Sum sum) { return sum; }
auto swapped(auto op) { return Swapped{op}; }
inline SignedSum merged(Sum) { return {0}; }
inline SignedSum merged(Difference) { return {INT32_MIN}; }
auto merged(auto op) { return op; }
template <class Op> auto merged(Swapped<Op> swapped) { return Swapped{merged(swapped.op)}; }

struct DifferenceFrom {  // the constant comes last and is the minuend
    auto operator()(auto x, auto c) const { return c - x; }
};
struct Multiple {
    auto operator()(auto x, auto c) const { return x * c; }
};
struct Combination {
    auto operator()(auto x, auto weight1, auto y, auto weight2) const { return weight1 * x + weight2 * y; }
};
struct ScaledSum {
    auto operator()(auto x, auto factor, auto y) const { return factor * x + y; }
};

}  // namespace vmkm::elementwise
