#pragma once
#include "solve/small_orders.h"

// Solutions of linear systems of small order, side by side. A Solver has Factors<lanes>, what it keeps of a matrix for each member of a
// group; load(order, factors, a...), which reads them from the result of a decomposition; and solve(order, factors, b, x).
// Where systems share a matrix, its Reader has `load`, and columns(row, order) tells how much of a row that needs.
namespace vmkm {

// Each system has a matrix of its own.
template <class Solver> struct OwnMatrices {
    template <int n, class B, class X, class... A>
    vmkmStatusCode operator()(Constant<n> order, bool, const B& b, const X& x, const A&... a) const {
        typename Solver::template Factors<X::lanes> factors;
        Solver::load(order, factors, a...);
        Solver::solve(order, factors, b, x);
        return vmkmOk;
    }
};

// One matrix for all right-hand sides is read once.
template <class Solver, int lanes> struct SharedMatrix {
    typename Solver::template Factors<lanes>& factors;

    template <int n, class B, class X> vmkmStatusCode operator()(Constant<n> order, bool, const B& b, const X& x) const {
        Solver::solve(order, factors, b, x);
        return vmkmOk;
    }
};
template <class Solver, int lanes> struct ReadMatrix {
    typename Solver::template Factors<lanes>& factors;

    template <int n, class... A> vmkmStatusCode operator()(Constant<n> order, bool, const A&... a) const {
        Solver::load(order, factors, a...);
        return vmkmOk;
    }
};

template <class Solver, int lanes, Elements elements, bool shared, class B, class X, class A, class... Rest>
[[gnu::always_inline]] inline vmkmStatusCode solveSmall(int order, std::ptrdiff_t count, const B& b, const X& x, const A& a,
                                                        const Rest&... rest) {
    if constexpr (shared) {
        typename Solver::template Factors<lanes> factors;
        using T = typename X::Element;
        T copy[largestOrder][largestOrder];  // so that one function reads them all
        for (int i = 0; i < order; ++i)
            for (int j = 0; j < Solver::columns(i, order); ++j) copy[i][j] = load(a.member(0).at(i, j));
        const Strided<const T> matrix{copy[0], 0, sizeof copy[0], sizeof(T)};
        using Read = ReadMatrix<typename Solver::Reader, lanes>;
        const auto read = kernelOf<lanes, Elements::strided, Read, Strided<const T>, Rest...>(order);
        read(Read{factors}, true, together(matrix, 0, Group<lanes>{}), together(rest, 0, Group<lanes>{})...);
        return sideBySide<lanes, elements>(order, count, SharedMatrix<Solver, lanes>{factors}, b, x);
    } else {
        return sideBySide<lanes, elements>(order, count, OwnMatrices<Solver>{}, b, x, a, rest...);
    }
}

}  // namespace vmkm
