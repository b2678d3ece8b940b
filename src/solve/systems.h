#pragma once
#include "solve/groups.h"

// Solutions of linear systems with the result of a decomposition. A Solver has, for orders from its `leastKnown` to 6,
//     Factors<Real>                    what it keeps of a matrix
//     load(order, factors, matrix...)
//     solve(order, factors, b, x, matrix...)  from the members of b to numbers x
// and for all others
//     solve<Real>(size, x, matrix...)  from right-hand sides to solutions, in x; the matrix is the same for all of them
// Solvers that do the last alike name one of them as `Alone`, whose machine code serves all.
// When a number overflows on the way, the system is solved once more, in a larger unit.
namespace vmkm {

constexpr int largerUnit = 1 << 16;
template <class Real, class X> void multiply(const X& x, int count, NumberOf<Real> factor) {
    for (int i = 0; i < count; ++i) x[i] = Real(x[i]) * forAll<Real>(factor);
}

// Stores the solutions and returns those that are not finite; if there is another way to them, these are not stored. What is not finite in
// any unknown, it is in the first one, from which multiples of all others were subtracted.
template <class Real, class Members, class Order>
[[gnu::always_inline]] inline unsigned storeSolutions(Real* x, const Members& to, Order n, bool last) {
    const unsigned out = last ? 0 : objectsIn(!(magnitude(x[0]) < forAll<Real>(std::numeric_limits<NumberOf<Real>>::max())));
    Real* rows[] = {x};
    storeMatrices(rows, to, out, Constant<1>{}, n, [](auto) { return 0; });
    return out;
}

// `Shared` are the factors of the one matrix of all systems, which is read once, or void. `memory` is for more equations than a buffer
// takes.
template <class Solver, class T, class Shared> struct Systems : Algorithm<T, vmkmOk> {
    static constexpr int quickOrders = 4, leastKnown = Solver::leastKnown;
    static constexpr bool anyOrderInGroups = !std::is_void_v<Shared>;
    const Shared* shared;
    T* memory = nullptr;

    static auto alone(const Systems&) { return Systems<typename Solver::Alone, T, void>{}; }

    template <int n, class B, class X, class... M>
    unsigned operator()(Constant<n> order, bool, const B& b, const X& to, const M&... matrix) const {
        using Real = Side<T, X::lanes>;
        using Factors = typename Solver::template Factors<Real>;
        Real x[n];
        if constexpr (std::is_same_v<Factors, Shared>) {
            Solver::solve(order, *shared, b, x, matrix...);
        } else {
            Factors factors;
            Solver::load(order, factors, matrix...);
            Solver::solve(order, factors, b, x, matrix...);
        }
        return storeSolutions(x, to, order, false);
    }
    template <class Size, class B, class X, class... M>
    unsigned operator()(Size size, bool careful, const B& b, const X& to, const M&... matrix) const {
        using Real = Side<T, X::lanes>;
        Buffer<Real, int> buffer(1, equations(size));
        const auto solve = [&](auto x) __attribute__((always_inline)) {
            if (careful) multiply<Real>(x, equations(size), T{1} / largerUnit);
            Solver::template solve<Real>(size, x, matrix[0]...);
            if (careful) multiply<Real>(x, unknowns(size), largerUnit);
        };
        if constexpr (X::lanes == 1) {
            const AdjacentRow<T> x{memory ? memory : buffer[0]};
            for (int i = 0; i < equations(size); ++i) x[i] = load(b[0].at(0, i));
            solve(x);
            if (!careful && !(magnitude(T(x[0])) < std::numeric_limits<T>::max())) return 1;
            for (int i = 0; i < unknowns(size); ++i) store(to[0].at(0, i), T(x[i]));
            return 0;
        } else {
            loadRow(buffer[0], b, 0, equations(size));
            solve(buffer[0]);
            return storeSolutions(buffer[0], to, unknowns(size), careful);
        }
    }
};

template <class Solver, Elements elements, class Factors, class... M>
[[gnu::noinline]] void loadShared(int order, Factors& factors, const M&... matrix) {
    constexpr int lanes = lanesOf<std::remove_all_extents_t<decltype(factors.rows)>>;
    withConstant<3, largestKnown>(
        order, [&]<int n>(Constant<n> known) { Solver::load(known, factors, together<elements>(matrix, 0, Group<lanes>{})...); });
}

// Systems with more equations than a buffer takes, one after another.
template <Elements elements, class Size, class T, class Systems, class... Views>
[[gnu::noinline]] void solveLarge(Size size, std::ptrdiff_t count, T* scratch, Systems systems, const Views&... views) {
    systems.memory = scratch ? scratch : static_cast<T*>(__builtin_alloca(equations(size) * sizeof(T)));
    for (std::ptrdiff_t k = 0; k < count; ++k)
        for (const bool careful : {false, true})
            if (!compute<Size>(systems, size, careful, together<elements>(views, k, Group<1>{})...)) break;
}

// `scratch` has room for the equations, or is null if they are as many as the unknowns.
template <class Solver, Elements elements, bool shared, class Size, class T, class Count, class B, class X, class... M>
[[gnu::always_inline]] inline vmkmStatusCode solveSystems(Size size, Count count, T* scratch, const B& b, const X& x, const M&... matrix) {
    const auto solve = [&](const auto& systems) __attribute__((always_inline))->vmkmStatusCode {
        if (Buffer<T, int>::fits(1, equations(size))) return sideBySide<elements>(size, count, systems, b, x, matrix...);
        return solveLarge<elements>(size, count, scratch, systems.alone(systems), b, x, matrix...), vmkmOk;
    };
    if constexpr (shared) {
        using Factors = typename Solver::template Factors<Vector<T, fullLanes<T>>>;
        Factors factors;
        if (isKnown(squareOrder(size))) loadShared<Solver, elements>(squareOrder(size), factors, matrix...);
        return solve(Systems<Solver, T, Factors>{{}, &factors});
    } else {
        return solve(Systems<Solver, T, void>{});
    }
}

}  // namespace vmkm
