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
        if (order <= largestInBuffer) return;
        first = scratch.alignedElements<Real>();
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

// Multiplies rows and columns of some matrices with powers of two, so that the largest element of each is from 1 to 2. Rows are seen to
// first. The factors of columns are then mostly 1 or more, and are multiplied first: so small elements beside large ones do not vanish.
// Where both have units of their own, it takes some turns, each of which goes half the way. Rare: it stays a function, and so does what
// undoes it.
template <class Real, class Rows>
[[gnu::noinline]] void scale(Rows& a, int n, Real* ofRows, Real* ofColumns, const Mask<Real>& which, int turns = 1) {
    std::fill_n(ofRows, n, forAll<Real>(1));
    std::fill_n(ofColumns, n, forAll<Real>(1));
    for (int step = 0; step < 2 * turns; ++step) {
        const bool byRows = step % 2 == 0;
        Real *const own = byRows ? ofRows : ofColumns, *const others = byRows ? ofColumns : ofRows;
        for (int i = 0; i < n; ++i) {
            Real largest{};
            for (int j = 0; j < n; ++j) largest = larger(magnitude(byRows ? a[i][j] : a[j][i]) * others[j], largest);
            largest = choose(which, largest * own[i], forAll<Real>(1));
            own[i] = own[i] / powerOfTwo(turns == 1 ? largest : squareRoot(largest));
        }
    }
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

// Subtracts multiples of rows k, k + 1 ... from rows i, i + 1 ..., as many columns at once as fill a register. Returns the column where
// less than that is left.
template <class Register, class Real, int rows, int steps>
int subtractMultiples(const Workspace<Real>& a, int i, int k, const Real (&multiples)[rows][steps], int j, int n) {
    constexpr int columns = sizeof(Register) / sizeof(Real);
    const auto at = [](Real * p) -> auto& {
        if constexpr (columns == 1) return *p;
        else return *reinterpret_cast<Anywhere<Register>*>(p);
    };
    Real *to[rows], *from[steps];
    for (int r = 0; r < rows; ++r) to[r] = a[i + r];
    for (int s = 0; s < steps; ++s) from[s] = a[k + s];
    for (; j + columns <= n; j += columns) {
        Register pivotRows[steps];
        for (int s = 0; s < steps; ++s) pivotRows[s] = at(from[s] + j);
        for (int r = 0; r < rows; ++r) {
            Register rest = at(to[r] + j);
            for (int s = 0; s < steps; ++s) rest = rest - pivotRows[s] * multiples[r][s];
            at(to[r] + j) = rest;
        }
    }
    return j;
}

// Takes the steps k, k + 1 ... in rows i, i + 1 ... For inverses, the columns of the pivots make room for those of the inverse, which begin
// with 0. They come last: a processor waits if it reads a register of numbers one of which was just written.
template <bool inverse, int steps, int rows, class Real> void reduceRows(const Workspace<Real>& a, int i, int k, int n) {
    Real multiples[rows][steps];
    // x less the multiples of rows k + first to k + last - 1, in column k + s
    const auto less = [&](Real x, int r, int first, int last, int s) {
        for (int t = first; t < last; ++t) x = x - a[k + t][k + s] * multiples[r][t];
        return x;
    };
    for (int r = 0; r < rows; ++r)
        for (int s = 0; s < steps; ++s) multiples[r][s] = less(a[i + r][k + s], r, 0, s, s);
    int j = inverse ? 0 : k + steps;
    if constexpr (lanesOf<Real> == 1) j = subtractMultiples<Lanes<Real, fullLanes<Real>>>(a, i, k, multiples, j, n);
    subtractMultiples<Real>(a, i, k, multiples, j, n);
    for (int r = 0; r < rows; ++r)
        for (int s = 0; s < steps; ++s) a[i + r][k + s] = inverse ? less(Real{}, r, s, steps, s) : multiples[r][s];
}
// The same in all rows from i to end - 1. Of a single matrix two at once: so rows k, k + 1 ... are read half as often.
// A function of its own: large determinants take 1.2 times as long without.
template <bool inverse, int steps, class Real> [[gnu::noinline]] void reduce(const Workspace<Real>& a, int i, int end, int k, int n) {
    if constexpr (lanesOf<Real> == 1)
        for (; i + 2 <= end; i += 2) reduceRows<inverse, steps, 2>(a, i, k, n);
    for (; i < end; ++i) reduceRows<inverse, steps, 1>(a, i, k, n);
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
        reduce<inverse, 1>(a, k + 1, k + 2, k, n);
        divideByPivot(k + 1);
        if (inverse) reduce<inverse, 2>(a, 0, k, k, n);
        reduce<inverse, 2>(a, k + 2, n, k, n);
        if (inverse) reduce<inverse, 1>(a, k, k + 1, k + 1, n);  // last: the others needed it as it was
    }
    if (k == n) return;
    divideByPivot(k);
    if (inverse) reduce<inverse, 1>(a, 0, k, k, n);
}

}  // namespace vmkm
