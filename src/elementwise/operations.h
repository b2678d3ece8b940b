#pragma once

// What the element-wise functions do with an element of each source, in the order of their arguments. Each comes as a number, or with
// others in a register, which may hold only two floats; a constant may be a number beside registers. Write operations with operators, which
// take them all and round once: the functions of numbers.h need full registers.
namespace vmkm::elementwise {

struct Sum {
    auto operator()(auto x, auto y) const { return x + y; }
};
struct Difference {
    auto operator()(auto x, auto y) const { return x - y; }
};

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
