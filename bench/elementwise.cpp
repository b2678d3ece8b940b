// Sums, products with constants, combinations, cross products: small matrices and vectors against Eigen with fixed sizes, large
// arrays against a plain loop, all threads against one.
#include "function.h"

using namespace bench;

namespace {

// Describes each operation by a formula and an argument list, from which comparison() builds both
// sides. value() is what Eigen evaluates for each member of the result; arguments(), inherited
// from Elementwise or replaced, puts pointers, strides, constants and sizes in the library's
// order. The table at the end combines operations with shapes, layouts and functions. Large reuses
// the sum of 4x4 matrices but puts an OpenMP loop in the place of Eigen.
struct Sum : Elementwise {
    static auto value(const auto& x, const auto& y) { return x + y; }
};
struct SumWithConstant : Elementwise {
    // Eigen adds a scalar to arrays but not to matrices, hence the change to array() and back to a
    // matrix expression that can be assigned to dst.
    static auto value(const auto& x, auto c) { return (x.array() + c).matrix(); }
};
struct Multiple : Elementwise {
    // c is a single number of type T: the same for all members with mac, another one for each with
    // vca.
    static auto value(const auto& x, auto c) { return x * c; }
};
struct Combination : Elementwise {
    static auto arguments(const auto& dst, const auto& x, const auto& y) {
        // These constants must match those in value(). Both are exact in binary, so nothing is
        // lost when the function for double receives them as float.
        return std::tuple_cat(x.place(), std::tuple{1.25f}, y.place(), std::tuple{0.75f}, dst.place(), dst.sizes());
    }
    template <class X> static auto value(const X& x, const auto& y) {
        using T = typename X::Scalar;
        // Eigen does not mix float and double in one expression, so the constants take the element
        // type of x. For elements 2 and 4 the result is 2.5 + 3 = 5.5.
        return T(1.25) * x + T(0.75) * y;
    }
};
struct ScaledSum : Elementwise {
    static auto arguments(const auto& dst, const auto& x, const auto& y) {
        return std::tuple_cat(x.place(), std::tuple{1.25f}, y.place(), dst.place(), dst.sizes());
    }
    template <class X> static auto value(const X& x, const auto& y) { return typename X::Scalar(1.25) * x + y; }
};
struct CrossProduct : Elementwise {
    // Replaces the inherited list because the cross product takes no sizes.
    static auto arguments(const auto& dst, const auto& x, const auto& y) { return std::tuple_cat(x.place(), y.place(), dst.place()); }
    static auto value(const auto& x, const auto& y) { return x.cross(y); }
};
// The only shape here, as Eigen's cross() wants three elements. Columns are left at 0, which
// Elementwise::size() turns into 1.
constexpr Shape three[] = {{3}};

// On all threads, against a plain loop that streams on all threads.
template <class T> struct Large {
    Comparison<T> add;
    vmkmStatusCode ours() {
        detail::useThreads(0);
        return add.ours();
    }
    void peer() {
        detail::useThreads(0);
        const T *a = add.sources[0].elements.data(), *b = add.sources[1].elements.data();
        T* const dst = add.dst.elements.data();
        // Matrices lie without gaps, so the loop can ignore their borders: a million of 4x4 are 16
        // million elements.
        const std::ptrdiff_t elements = add.dst.elements.size();
#pragma omp parallel for schedule(static)
        for (std::ptrdiff_t i = 0; i < elements; ++i) dst[i] = a[i] + b[i];
    }
};
// No peer is passed to comparison(), so callPeer stays null and Large::peer() does that work.
template <class T> Large<T> large(int count) { return {comparison<Sum, T, Shape{4, 4}>(FUNCTION(Add, mama), count)}; }

// Each function is registered for every shape and both element types: the first entry makes 6 * 16
// * 2 = 192 cases. The last one takes `add` out of Large, since Large::ours() would set the number
// of threads itself.
const bool registered[] = {
    againstEigen<Sum, matrices>(1000, FUNCTION(Add, mama), FUNCTION(Add, mam), FUNCTION(Add, mat), FUNCTION(Add, tam), FUNCTION(Add, tama),
                                FUNCTION(Add, tata)),
    againstEigen<Multiple, matrices>(1000, FUNCTION(Mul, mac), FUNCTION(Mul, tac)),
    againstEigen<Sum, vectors>(1000, FUNCTION(Add, vava), FUNCTION(Add, vav)),
    againstEigen<SumWithConstant, vectors>(1000, FUNCTION(Add, vac)),
    againstEigen<Multiple, vectors>(1000, FUNCTION(Mul, vca), FUNCTION(Mul, vaca)),
    againstEigen<Combination, vectors>(1000, FUNCTION(LComb, vava), FUNCTION(LComb, vav)),
    againstEigen<ScaledSum, vectors>(1000, FUNCTION(Saxpy, vava)),
    againstEigen<CrossProduct, three>(1000, FUNCTION(CrossProduct, vava), FUNCTION(CrossProduct, vav), FUNCTION(CrossProduct, vva)),
    againstEigen<Sum, fewMatrices, byPointer>(1000, FUNCTION(Add, mama, _L), FUNCTION(Add, mam, _L), FUNCTION(Add, tama, _L)),
    againstEigen<Multiple, fewMatrices, byPointer>(1000, FUNCTION(Mul, mac, _L)),
    againstEigen<Sum, vectors, byPointer>(1000, FUNCTION(Add, vava, _L)),
    fewAgainstEigen<Sum, fewMatrices>(FUNCTION(Add, mama)),
    againstEigen<Sum, fewMatrices>(1000, FUNCTION(Add, mm)),
    againstOrder3<Sum>(FUNCTION(Add, mm)),
    againstOrder3<Multiple>(FUNCTION(Mul, mc)),
    against("plain loop", "Add_mama_32f/large", 1000000, large<float>),
    against("plain loop", "Add_mama_64f/large", 1000000, large<double>),
    againstOneThread("Add_mama_32f/4", [](int count) { return large<float>(count).add; }),
};

}  // namespace
