#pragma once
#include "solve/groups.h"

// Solutions of linear systems with the result of a decomposition. A Solver has, for orders 3 to 6,
//     Factors<Real>                    what it keeps of a matrix
//     load(order, factors, matrix...)
//     solve(order, factors, b, x, matrix...)  from the members of b to numbers x
// and for all others
//     solve<Real>(size, x, matrix...)  from right-hand sides to solutions, in x; the matrix is the same for all of them
// When a number overflows on the way, the system is solved once more, in a larger unit.
namespace vmkm {

constexpr int unknowns(int order) { return order; }
constexpr int unknowns(Shape shape) { return shape.width; }
constexpr int equations(int order) { return order; }
constexpr int equations(Shape shape) { return shape.height; }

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

// `Shared` are the factors of the one matrix of all systems, which is read once, or void.
template <class Solver, class T, class Shared> struct Systems : Algorithm<T, vmkmOk> {
    static constexpr int quickOrders = 4, leastKnown = Solver::leastKnown;
    static constexpr bool anyOrderInGroups = !std::is_void_v<Shared>;
    const Shared* shared;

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
        Buffer<Real, int> room(1, equations(size));
        Real* const x = room[0];
        x[0] = Real{};  // GCC does not see that there is an equation
        loadRow(x, b, 0, equations(size));
        if (careful) multiply<Real>(x, equations(size), T{1} / largerUnit);
        Solver::template solve<Real>(size, x, matrix[0]...);
        if (careful) multiply<Real>(x, unknowns(size), largerUnit);
        return storeSolutions(x, to, unknowns(size), careful);
    }
};

// One system with more equations than a buffer takes, in memory: in that of the solution, or in the caller's scratch memory if it needs
// more.
template <class Solver, Elements elements, class T, class Size, class B, class X, class... M>
[[gnu::noinline]] void solveInPlace(Size size, T* scratch, const B& b, const X& solution, const M&... matrix) {
    const auto solve = [&](auto x) {
        const auto from = rowInPlace<elements>(b, 0);
        T largest = 0;
        for (int i = 0; i < equations(size); ++i) {
            const T element = from[i];
            x[i] = element, largest = larger(magnitude(element), largest);
        }
        const T unit = largest > std::numeric_limits<T>::max() / largerUnit ? largerUnit : 1;
        multiply<T>(x, equations(size), 1 / unit);
        Solver::template solve<T>(size, x, matrix...);
        multiply<T>(x, unknowns(size), unit);
        return x;
    };
    const auto to = rowInPlace<elements>(solution, 0);
    if (equations(size) == unknowns(size)) return void(solve(to));
    const auto x = solve(AdjacentRow<T>{scratch});
    for (int i = 0; i < unknowns(size); ++i) to[i] = T(x[i]);
}

template <class Solver, Elements elements, class Factors, class... M>
[[gnu::noinline]] void loadShared(int order, Factors& factors, const M&... matrix) {
    constexpr int lanes = lanesOf<std::remove_all_extents_t<decltype(factors.rows)>>;
    withConstant<3, largestKnown>(
        order, [&]<int n>(Constant<n> known) { Solver::load(known, factors, together<elements>(matrix, 0, Group<lanes>{})...); });
}

// `scratch` is only for systems that are not square.
template <class Solver, Elements elements, bool shared, class Size, class T, class Count, class B, class X, class... M>
[[gnu::always_inline]] inline vmkmStatusCode solveSystems(Size size, Count count, T* scratch, const B& b, const X& x, const M&... matrix) {
    if (!Buffer<T, int>::fits(1, equations(size))) {
        for (std::ptrdiff_t k = 0; k < count; ++k)
            solveInPlace<Solver, elements>(size, scratch, b.member(k), x.member(k), matrix.member(k)...);
        return vmkmOk;
    }
    if constexpr (shared) {
        using Factors = typename Solver::template Factors<Vector<T, fullLanes<T>>>;
        Factors factors;
        if (isKnown(squareOrder(size))) loadShared<Solver, elements>(squareOrder(size), factors, matrix...);
        return sideBySide<elements>(size, count, Systems<Solver, T, Factors>{{}, &factors}, b, x, matrix...);
    } else {
        return sideBySide<elements>(size, count, Systems<Solver, T, void>{}, b, x, matrix...);
    }
}

}  // namespace vmkm
