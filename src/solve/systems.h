#pragma once
#include <utility>

#include "solve/groups.h"

// Solutions of linear systems with the result of a decomposition. A Solver has
//     load(size, rows, matrix...)              reads matrices side by side
//     rowsOf(matrix...)                        the rows of one matrix, where they lie
//     loadRightSides(order, x, b, matrix...)   into x, in the order of the rows
//     solve<Real, Element>(size, x, rows)      from right-hand sides to solutions in x; elements are of the type Real, or T if the matrix
//                                              is the same for all
//     Factors<Real>                            rows of an order that is a constant, and what `load` computes from them once
namespace vmkm {

// Returns whether solutions are not finite, and else stores them. What is not finite in any unknown, it is in the
// first one, from which multiples of all others were subtracted.
template <class Real, class Members, class Order> bool storeSolutions(Real* x, const Members& to, Order n) {
    const bool inDoubt = any(!(magnitude(x[0]) < forAll<Real>(std::numeric_limits<NumberOf<Real>>::max())));
    if (!inDoubt) storeRow(x, to, 0, n);
    return inDoubt;
}

template <class Solver, class T, bool shared> struct Systems : Algorithm<T, vmkmOk> {
    void* memory;                                                        // room for the equations, or null
    typename Solver::template Factors<Vector<T, fullLanes<T>>> factors;  // of a matrix that all systems share, if its order is known

    explicit Systems(void* memory) : memory(memory) {}

    // A shared matrix is read where it lies.
    template <class Size> static bool fitsGroups(Size size) {
        return shared ? Buffer<T, int>::fits(1, equations(size)) : Algorithm<T, vmkmOk>::fitsGroups(size);
    }

    template <int n, class B, class X, class... M> bool operator()(Constant<n> order, const B& b, const X& to, const M&... matrix) const {
        using Real = RealOf<T, X::lanes>;
        Real x[n];
        if constexpr (shared && X::lanes > 1) {
            Solver::loadRightSides(order, x, b, matrix...);
            Solver::template solve<Real, Real>(order, x, factors);
        } else {
            typename Solver::template Factors<Real> own;
            Solver::load(order, own, matrix...);
            Solver::loadRightSides(order, x, b, matrix...);
            Solver::template solve<Real, Real>(order, x, std::as_const(own));
        }
        return storeSolutions(x, to, order);
    }
    template <class Size, class B, class X, class... M> bool operator()(Size size, const B& b, const X& to, const M&... matrix) const {
        using Real = RealOf<T, X::lanes>;
        Buffer<Real, int> buffer(1, equations(size));
        Real* const x = buffer[0];
        x[0] = Real{};  // GCC does not know that there is an equation
        Solver::loadRightSides(equations(size), x, b, matrix...);
        if constexpr (shared) {
            Solver::template solve<Real, T>(size, x, Solver::rowsOf(matrix[0]...));
        } else {
            Buffer<Real, int> rows(equations(size), unknowns(size));
            Solver::load(size, rows, matrix...);
            Solver::template solve<Real, Real>(size, x, rows);
        }
        return storeSolutions(x, to, unknowns(size));
    }
    // If a number overflows on the way, the system is solved again in a larger unit, in which small numbers may lose digits.
    template <class Size, class B, class X, class... M> bool alone(Size size, const B& b, const X& to, const M&... matrix) const {
        const AdjacentRow<T> x{static_cast<T*>(memory ? memory : __builtin_alloca(equations(size) * sizeof(T)))};
        for (const T unit : {1, 1 << 16}) {
            Solver::loadRightSides(equations(size), x, b, matrix...);
            for (int i = 0; i < equations(size); ++i) x[i] = x[i] / unit;
            Solver::template solve<T, T>(size, x, Solver::rowsOf(matrix[0]...));
            for (int i = 0; i < unknowns(size); ++i) x[i] = x[i] * unit;
            if (magnitude(T(x[0])) < std::numeric_limits<T>::max()) break;
        }
        for (int i = 0; i < unknowns(size); ++i) store(to[0].at(0, i), T(x[i]));
        return false;
    }
};

// What solvers have in common whose rows stay in their order.
struct RowsInOrder {
    template <class Real> using Factors = KnownRows<Real>;
    template <class Order, class X, class B, class M> static void loadRightSides(Order n, X x, const B& b, const M&) {
        loadRow(x, b, 0, n);
    }
    template <class M> static auto rowsOf(const M& matrix) { return RowsInPlace<Elements::strided, M>{matrix}; }
};

// The road of all solutions. `scratch` has room for the equations, or is null if they are as many as the unknowns. The views are those of
// the right-hand sides, the solutions and the matrix. Solver<T, elements, array, shared>: `shared` is one matrix for many right-hand sides.
template <template <class, Elements, bool, bool> class SolverOf, class A, class X, class T, class Size, class... Views>
vmkmStatusCode solveSystems(Size size, CountOf<X> many, const Limit& limit, Scratch scratch, const Views&... views) {
    const auto kernel = [=]<Elements how>(auto objects, void* memory, const auto& b, const auto& x, const auto&... matrix) {
        constexpr bool shared = X::array && !A::array;
        using Solver = SolverOf<T, how, X::array, shared>;
        Systems<Solver, T, shared> systems(memory);
        const auto loadShared = [&](auto order) { Solver::load(order, systems.factors, groupView(matrix, 0, Group<fullLanes<T>>{})...); };
        if constexpr (shared) withConstant<1, largestKnown>(squareOrder(size), loadShared);
        return computeMembers<how>(systems, size, objects, b, x, matrix...);
    };
    const int64_t count = many.objects, height = equations(size), width = unknowns(size);
    const int64_t elements = height * width, ofVectors = (height + width) * count;
    const int64_t nanoseconds = (elements * count + ofVectors) / (16 / int64_t{sizeof(T)});
    return forMembers<T>(many, {(A::array ? count : 1) * elements + ofVectors, limit, nanoseconds, independent}, scratch, kernel, views...);
}

}  // namespace vmkm
