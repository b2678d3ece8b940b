#pragma once
#include <array>

#include "frame/threads.h"
#include "solve/rows.h"

// Gaussian elimination with exchanges of columns, of matrices of any order, one or several side by side.
namespace vmkm {

// Where it happens: in a buffer, or for orders above largestInBuffer in the caller's memory. That may lie anywhere, and has room for more
// than the elements.
template <class Real> class Workspace {
    Buffer<Real, Shape> own;
    Real* first;
    std::ptrdiff_t stride;

public:
    explicit Workspace(int order, Scratch scratch = noScratch) : own({order, order}), first(own[0]), stride(own[1] - own[0]) {
        constexpr uintptr_t size = sizeof(NumberOf<Real>);
        if (order <= largestInBuffer) return;
        first = reinterpret_cast<Real*>((reinterpret_cast<uintptr_t>(scratch.base) + size - 1) & -size);
        stride = order;
    }
    Workspace(const Workspace&) = delete;  // `first` may point into it
    Real* operator[](std::ptrdiff_t i) const { return first + i * stride; }
};

// A column, as a list of its elements.
template <class Real> struct Column {
    const Workspace<Real>& a;
    std::ptrdiff_t j;

    Real& operator[](std::ptrdiff_t i) const { return a[i][j]; }
};

// An index for each matrix.
template <class Real> using IndexOfEach = std::array<int, lanesOf<Real>>;

// Multiplies rows and columns with powers of two, so that the largest element of each is from 1 to 2. The factors of columns are mostly 1
// or more, and come first: so small elements in rows with large ones do not vanish.
template <class T> void scale(const Workspace<T>& a, int n, T* ofRows, T* ofColumns, bool columnsFirst = false) {
    std::fill_n(ofColumns, n, T{});
    if (columnsFirst) {
        for (int i = 0; i < n; ++i)
            for (int j = 0; j < n; ++j) ofColumns[j] = larger(magnitude(a[i][j]), ofColumns[j]);
        for (int j = 0; j < n; ++j) ofColumns[j] = 1 / powerOfTwo(ofColumns[j]);
        for (int i = 0; i < n; ++i) {
            T largest{};
            for (int j = 0; j < n; ++j) largest = larger(magnitude(a[i][j] * ofColumns[j]), largest);
            ofRows[i] = 1 / powerOfTwo(largest);
            for (int j = 0; j < n; ++j) a[i][j] = a[i][j] * ofColumns[j] * ofRows[i];
        }
        return;
    }
    for (int i = 0; i < n; ++i) {
        T largest{};
        for (int j = 0; j < n; ++j) largest = larger(magnitude(a[i][j]), largest);
        ofRows[i] = 1 / powerOfTwo(largest);
        for (int j = 0; j < n; ++j) ofColumns[j] = larger(magnitude(a[i][j]) * ofRows[i], ofColumns[j]);
    }
    for (int j = 0; j < n; ++j) ofColumns[j] = 1 / powerOfTwo(ofColumns[j]);
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) a[i][j] = a[i][j] * ofColumns[j] * ofRows[i];
}

// Each matrix exchanges column k for the one where row k has its largest element from there on. Returns which one that is.
template <class Real> IndexOfEach<Real> exchangeColumns(const Workspace<Real>& a, int k, int n) {
    using T = NumberOf<Real>;
    constexpr int lanes = lanesOf<Real>;
    Real largest = magnitude(a[k][k]), place = forAll<Real>(k);
    for (int j = k + 1; j < n; ++j) {
        const Real size = magnitude(a[k][j]);
        place = choose(size > largest, forAll<Real>(j), place);
        largest = larger(size, largest);
    }
    IndexOfEach<Real> found;
    for (int l = 0; l < lanes; ++l) found[l] = static_cast<int>(numberOf(l, place));
    for (int i = 0; i < n; ++i) {  // without a branch: whether an exchange is needed, no processor can foresee
        const auto row = reinterpret_cast<Anywhere<T>*>(a[i]);
        for (int l = 0; l < lanes; ++l) std::swap(row[k * lanes + l], row[found[l] * lanes + l]);
    }
    return found;
}

// Takes the steps k to k + steps - 1 in row i. For inverses, the columns of the pivots make room for those of the inverse.
template <bool inverse, int steps, class Real> void reduceRow(const Workspace<Real>& a, int i, int k, int n) {
    Real* const row = a[i];
    const int first = inverse ? 0 : k + steps;
    const Real multiple = row[k];
    if (inverse) row[k] = Real{};
    if constexpr (steps == 1) {
        subtractMultiples<Real>(row, {a[k]}, {multiple}, first, n);
    } else {
        const Real second = row[k + 1] - a[k][k + 1] * multiple;
        subtractMultiples<Real>(row, {a[k], a[k + 1]}, {multiple, second}, first, n);
        row[k + 1] = inverse ? Real{} - a[k + 1][k + 1] * second : second;  // in place of what the subtraction has left there
    }
}
template <bool inverse, int steps, class Real> void reduceOthers(const Workspace<Real>& a, int k, int n) {
    for (int i = 0; inverse && i < k; ++i) reduceRow<inverse, steps>(a, i, k, n);
    for (int i = k + steps; i < n; ++i) reduceRow<inverse, steps>(a, i, k, n);
}

// Eliminates column after column. `reciprocalOf(k, found)` is called when column k has been exchanged for the columns `found`, and returns
// the reciprocals of the pivots. Two steps at a time: so the elements are read and written half as often.
template <bool inverse, class Real, class Reciprocal> void eliminate(const Workspace<Real>& a, int n, const Reciprocal& reciprocalOf) {
    const auto divideByPivot = [&](int k) {
        const Real reciprocal = reciprocalOf(k, exchangeColumns(a, k, n));
        if (inverse) a[k][k] = forAll<Real>(1);
        for (int j = inverse ? 0 : k + 1; j < n; ++j) a[k][j] = a[k][j] * reciprocal;
    };
    int k = 0;
    for (; k + 2 <= n; k += 2) {
        divideByPivot(k);
        reduceRow<inverse, 1>(a, k + 1, k, n);
        divideByPivot(k + 1);
        reduceOthers<inverse, 2>(a, k, n);
        if (inverse) reduceRow<inverse, 1>(a, k, k + 1, n);  // last: the others needed it as it was
    }
    if (k == n) return;
    divideByPivot(k);
    reduceOthers<inverse, 1>(a, k, n);
}

}  // namespace vmkm
