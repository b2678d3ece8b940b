/*
 * Solves an array of small symmetric matrices in groups of as many as a Real has numbers.
 * solveInGroups forms the groups, solveGroup interleaves one on the stack, and solveTogether has
 * the solver treat it as a single matrix of Reals. The results are then taken apart again, matrix
 * by matrix.
 */
#pragma once
#include "arithmetic/together.h"
#include "eigen/symmetric_solver.h"

// Arrays of small matrices: several at a time, side by side. Element (i, j) of all of them, then the next element.
namespace vmkm::symmetric {

// Sizes the arrays in solveGroup, which doesn't check n: callers must keep to it.
constexpr int largestInGroups = 24;

template <class Real, class T, bool withVectors>
[[gnu::noinline]] vmkmStatusCode solveTogether(int n, const Matrix<T>& a, const Matrix<T>& values, const Matrix<T>& vectors) {
    constexpr Rules rules = rulesOfArrays(withVectors);
    if constexpr (withVectors) return solve(n, elements<Real>(a), elements<Real>(values), elements<Real>(vectors), rules);
    else return solve(n, elements<Real>(a), elements<Real>(values), NoVectors{}, rules);
}

// Writes the results if all matrices succeed, or whatever there is when they are all the `same` one.
template <class Real, class Source, class Results, class Vectors>
[[gnu::noinline]] vmkmStatusCode solveGroup(int n, const Source& src, const Results& results, const Vectors& vectors, bool same) {
    using T = typename Results::Element;
    constexpr int lanes = Results::lanes;
    constexpr std::ptrdiff_t size = sizeof(T[lanes]);
    T elements[2][largestInGroups * largestInGroups][lanes], list[largestInGroups][lanes];
    // Steps are in bytes, and rows are packed for n. With n = 3 and four doubles a row takes 96
    // bytes, so element (1, 2) starts at 96 + 64 = 160. The values are a single row, hence the
    // step of 0.
    const Matrix<T> a = {elements[0][0], n * size, size}, eigenvectors = {elements[1][0], n * size, size}, values = {list[0], 0, size};
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j)
            for (int l = 0; l < lanes; ++l) a.at(i, j)[l] = load(src[l].at(i, j));

    const vmkmStatusCode status = solveTogether<Real, T, wanted<Vectors>>(n, a, values, eigenvectors);
    // Different matrices share one status, so a failure leaves before anything is stored.
    if (status && !same) return status;
    for (int l = 0; l < lanes; ++l) {
        for (int j = 0; j < n; ++j) store(results[l].at(0, j), values.at(0, j)[l]);
        if constexpr (wanted<Vectors>)
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < n; ++j) store(vectors[l].at(i, j), eigenvectors.at(i, j)[l]);
    }
    return status;
}

template <class Real, class T, class Source, class Vectors>
vmkmStatusCode solveInGroups(int n, std::ptrdiff_t count, const Source& src, const Strided<T>& results, const Vectors& vectors) {
    constexpr int lanes = numbersIn<Real>;
    return untilFailure<lanes>(count, [&](std::ptrdiff_t first, const Group<lanes>& group) {
        // A last entry of 0 means that all lanes hold the one matrix at `first`.
        const bool same = !group.back();
        return solveGroup<Real>(n, together(src, first, group), together(results, first, group), together(vectors, first, group), same);
    });
}

}  // namespace vmkm::symmetric
