#pragma once
#include "frame/road.h"
#include "solve/groups.h"

// Solutions of linear systems with the result of a decomposition. A Solver has
//     load(size, rows, matrix...)              reads matrices side by side
//     rowsOf(matrix...)                        the rows of one matrix, where they lie
//     loadRightSides(order, x, b, matrix...)   into x, in the order of the rows
//     solve<Real, Element>(size, x, rows)      from right-hand sides to solutions in x; elements are of the type Real, or T if the matrix
//                                              is the same for all
//     Factors<Real>                            rows of an order that is a constant, and what `load` computes from them once
// Solvers that compute single members alike name one of them as `ForOne`, whose machine code serves all.
namespace vmkm {

// What is not finite in any unknown, it is in the first one, from which multiples of all others were subtracted.
template <class Real> [[gnu::always_inline]] inline auto isFinite(const Real& first) {
    return magnitude(first) < forAll<Real>(std::numeric_limits<NumberOf<Real>>::max());
}
// Stores the solutions and returns those that are not finite, and then stores nothing.
template <class Real, class Members, class Order>
[[gnu::always_inline]] inline unsigned storeSolutions(Real* x, const Members& to, Order n) {
    const unsigned out = objectsIn(!isFinite(x[0]));
    if (!out) storeRow(x, to, 0, n);
    return out;
}

// `Shared` are the factors of the one matrix of all systems, which is read once, or void. `memory` has room for the equations, or is null.
template <class Solver, class T, class Shared> struct Systems : Algorithm<T, vmkmOk> {
    static constexpr bool haveOneMatrix = !std::is_void_v<Shared>;
    static constexpr int largestInGroups = haveOneMatrix ? Algorithm<T, vmkmOk>::largestInGroups : largestInBuffer;
    static constexpr int largestOwn = haveOneMatrix || sizeof(T) == 4 ? 4 : largestKnown;  // there, floats gain less
    static constexpr bool plainlyFirst = true;  // it divides, groups may multiply by reciprocals that overflow
    void* memory;
    const Shared* shared = nullptr;

    static auto forOne(const Systems& self) { return Systems<typename Solver::ForOne, T, void>{{}, self.memory}; }
    template <class Size> static bool isLarge(Size size) { return !Buffer<T, int>::fits(1, equations(size)); }

    template <int n, class B, class X, class... M>
    [[gnu::always_inline]] unsigned operator()(Constant<n> order, bool, const B& b, const X& to, const M&... matrix) const {
        using Real = Side<T, X::lanes>;
        using Factors = typename Solver::template Factors<Real>;
        Real x[n];
        [[maybe_unused]] Factors own;
        const Factors* factors = &own;
        if constexpr (std::is_same_v<Factors, Shared>) factors = shared;
        else Solver::load(order, own, matrix...);
        Solver::loadRightSides(order, x, b, matrix...);
        Solver::template solve<Real, Real>(order, x, *factors);
        return storeSolutions(x, to, order);
    }
    // Carefully, when a number has overflowed on the way, it is solved in a larger unit. Elsewhere, small numbers keep their digits.
    template <class Size, class B, class X, class... M>
    unsigned operator()(Size size, bool careful, const B& b, const X& to, const M&... matrix) const {
        using Real = Side<T, X::lanes>;
        Buffer<Real, int> buffer(1, equations(size));
        if constexpr (X::lanes == 1) {
            constexpr T unit = 1 << 16;
            const AdjacentRow<T> x{isLarge(size) ? static_cast<T*>(memory) : buffer[0]};
            Solver::loadRightSides(equations(size), x, b, matrix...);
            for (int i = 0; i < equations(size) && careful; ++i) x[i] = x[i] / unit;
            Solver::template solve<T, T>(size, x, Solver::rowsOf(matrix[0]...));
            for (int i = 0; i < unknowns(size) && careful; ++i) x[i] = x[i] * unit;
            if (!careful && !isFinite(T{x[0]})) return 1;
            for (int i = 0; i < unknowns(size); ++i) store(to[0].at(0, i), T{x[i]});
            return 0;
        } else {
            Real* const x = buffer[0];
            Solver::loadRightSides(equations(size), x, b, matrix...);
            if constexpr (haveOneMatrix) {
                Solver::template solve<Real, T>(size, x, Solver::rowsOf(matrix[0]...));
            } else {
                Buffer<Real, int> rows(equations(size), unknowns(size));
                Solver::load(size, rows, matrix...);
                Solver::template solve<Real, Real>(size, x, rows);
            }
            return storeSolutions(x, to, unknowns(size));
        }
    }
};

// What solvers have in common whose rows stay in their order.
struct RowsInOrder {
    template <class Real> using Factors = KnownRows<Real>;
    template <class Order, class X, class B, class M>
    [[gnu::always_inline]] static void loadRightSides(Order n, X x, const B& b, const M&) {
        loadRow(x, b, 0, n);
    }
    template <class M> static auto rowsOf(const M& matrix) { return RowsInPlace<Elements::strided, M>{matrix}; }
};

// One matrix as each member of a group, of which every element is read once.
template <int count, class One> struct Repeated : One {
    static constexpr int lanes = count;
    auto operator[](int) const { return One::operator[](0); }
};
template <int count, class One> Repeated<count, One> repeated(const One& one) { return {one}; }

template <class Solver, class Factors, class... M>
[[gnu::noinline]] void loadShared(int order, Factors& __restrict factors, const M&... matrix) {
    constexpr int lanes = lanesOf<std::remove_pointer_t<decltype(factors[0])>>;
    withConstant<1, largestKnown>(
        order, [&]<int n>(Constant<n> known) { Solver::load(known, factors, repeated<lanes>(together(matrix, 0, Group<1>{}))...); });
}

// The road of all solutions. `scratch` has room for the equations, or is null if they are as many as the unknowns. The views are those of
// the right-hand sides, the solutions and the matrix. Solver<T, elements, array, shared>: `shared` is one matrix for many right-hand sides.
template <template <class, Elements, bool, bool> class SolverOf, class A, class X, class T, class Size, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode solveSystems(Size size, CountOf<X> many, const Limit& limit, Scratch scratch,
                                                          const Views&... views) {
    const auto kernel = [size = X::array ? inOwnRegister(size) : size]<Elements how>(  // stored as one: so GCC reads a shape
        auto objects, void* memory, const auto& b, const auto& x, const auto&... matrix) __attribute__((always_inline)) {
        constexpr bool shared = X::array && !A::array;
        using Solver = SolverOf<T, how, X::array, shared>;
        if constexpr (shared) {
            using Factors = typename Solver::template Factors<Vector<T, fullLanes<T>>>;
            Factors factors;
            if (squareOrder(size) <= largestKnown) loadShared<Solver>(squareOrder(size), factors, matrix...);
            return sideBySide<how>(size, objects, Systems<Solver, T, Factors>{{}, memory, &factors}, b, x, matrix...);
        } else {
            return sideBySide<how>(size, objects, Systems<Solver, T, void>{{}, memory}, b, x, matrix...);
        }
    };
    const int64_t count = many.objects, height = equations(size), width = unknowns(size);
    const int64_t elements = height * width, ofVectors = (height + width) * count;
    const int64_t nanoseconds = (elements * count + ofVectors) / (16 / int64_t{sizeof(T)});
    return forMembers<T>(many, {(A::array ? count : 1) * elements + ofVectors, limit, nanoseconds, independent}, scratch, kernel,
                         listed(views)...);
}

}  // namespace vmkm
