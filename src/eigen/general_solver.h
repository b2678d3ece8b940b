#pragma once
#include <limits>

#include "eigen/balance.h"
#include "eigen/eigenvectors.h"
#include "eigen/qr_iteration.h"

// The general eigenproblem of one matrix, or of several side by side, in four steps: hessenberg.h, qr_iteration.h, triangular_form.h,
// eigenvectors.h. Before, each matrix gets units in which its elements are small, and where it needs it, of similar size: balance.h.
namespace vmkm::general {

// Memory for a group: the matrices, which become T, then Z if vectors are wanted, and columns.
template <class Real> struct Memory {
    Real* elements;
    std::ptrdiff_t n;
    bool withVectors;

    // The elements that a matrix needs.
    static constexpr int64_t size(int64_t n, bool withVectors) { return n * ((withVectors ? 3 : 1) * n + 5); }

    Square<Real> matrix(int i) const { return {elements + i * n * n, n}; }
    Real* column(int i) const { return matrix(withVectors ? 3 : 1).elements + i * n; }
    TriangularForm<Real> form() const {
        if (withVectors) return {matrix(0), column(0), matrix(1), matrix(2)};
        return {matrix(0), column(0), {nullptr, n}, {nullptr, n}};
    }
    Eigenvector<Real> vector() const { return {column(1), column(2), reinterpret_cast<Complex<Real>*>(column(3))}; }
};

// Calls use(l) for each matrix in which a mask holds.
template <class M, class Use> void forEach(const M& mask, const Use& use) {
    const unsigned objects = objectsIn(mask);
    for (int l = 0; objects >> l != 0; ++l)
        if (objects >> l & 1) use(l);
}

// The matrices are solved when this is made. What follows are their eigenvalues, and then the vectors of one or both sides.
template <class Real> class GeneralSolver {
    using T = NumberOf<Real>;
    static constexpr int lanes = lanesOf<Real>;

public:
    // `origins` is room for n of each matrix.
    GeneralSolver(const Memory<Real>& memory, Origin* origins) : memory(memory), origins(origins) { solve(); }

    bool anyFailed() const { return any(failed); }
    Complex<Real> value(std::ptrdiff_t i) const { return memory.form().value(i) * unit; }

    // From now on, vectors are those of the transposes.
    void transpose() {
        general::transpose(memory.form());
        isTransposed = true;
    }
    // Above zero for the first value of a pair, below for the second.
    Real sign(std::ptrdiff_t i) const {
        const Real imaginary = memory.form().imaginary[place(i)];
        return isTransposed ? -imaginary : imaginary;
    }
    // The vector of value i: element r of matrix l is in row(l, r).
    Eigenvector<Real> vector(std::ptrdiff_t i) const {
        const Eigenvector<Real> v = memory.vector();
        findVector(memory.form(), place(i), v);
        forEach(balanced, [&](int l) { restoreUnits(l, numbersOf(l, v.re), numbersOf(l, v.im)); });
        normalise(memory.n, v.re, v.im, sign(i) == Real{}, one);
        return v;
    }
    std::ptrdiff_t row(int l, std::ptrdiff_t r) const { return objectsIn(balanced) >> l & 1 ? origins[l * memory.n + r].row : r; }

private:
    static T* numbersOf(int l, Real* list) { return reinterpret_cast<T*>(list) + l; }  // of matrix l: they are `lanes` apart

    // The transposes' values stand in reverse order.
    std::ptrdiff_t place(std::ptrdiff_t i) const { return isTransposed ? memory.n - 1 - i : i; }

    void solve() {
        const TriangularForm<Real> form = memory.form();
        const Mask<Real> finite = changeUnits(form.t);
        if (memory.withVectors) {
            std::fill(form.re.elements, form.im.row(memory.n), Real{});
            for (std::ptrdiff_t i = 0; i < memory.n; ++i) form.re(i, i) = Real(1);
        }
        reduceToHessenberg(form.t, form.re, memory.column(1), memory.column(2));
        failed = iterate(form.t, form.re, balanced) | !finite;
        makeTriangular(form);
        one = choose(failed, Real(std::numeric_limits<T>::quiet_NaN()), Real(1));
        unit = unit * one;
        balanced = balanced & !failed;
    }

    // Balances the matrices that need it, and divides all by the power of two at their largest element: exact, and then no tolerance
    // depends on a matrix's size, nor does anything overflow. Returns which are finite: the others become 0, to end at once.
    Mask<Real> changeUnits(Square<Real> m) {
        const Extent<Real> extent(m);
        Real ownUnits{};
        forEach(extent.mayMix(m.n), [&](int l) {
            const Alone<T> matrix{numbersOf(l, m.elements), m.n, lanes};
            *numbersOf(l, &ownUnits) = Balancing<T>(matrix, origins + l * m.n).run();
        });
        balanced = Real{} < ownUnits;
        unit = choose(balanced, ownUnits, powerOfTwo(extent.largest));
        const Real factor = choose(balanced, Real(1), Real(1) / unit);
        for (Real* x = m.elements; x != m.row(m.n); ++x) *x = choose(extent.finite, *x * factor, Real{});
        return extent.finite;
    }

    // Brings a vector of a balanced matrix into the units of its origin, or of a transposed one into their reciprocals. The largest element
    // is then near 1.
    void restoreUnits(int l, T* re, T* im) const {
        const std::ptrdiff_t n = memory.n;
        const auto exponent = [&](std::ptrdiff_t i) { return (isTransposed ? -1 : 1) * origins[l * n + i].exponent; };
        int size = std::numeric_limits<int>::min();
        for (std::ptrdiff_t i = 0; i < n; ++i) {
            const T x = larger(magnitude(re[i * lanes]), magnitude(im[i * lanes]));
            if (x > 0) size = std::max(size, std::ilogb(x) + exponent(i));
        }
        for (std::ptrdiff_t i = 0; i < n; ++i) {
            re[i * lanes] = std::ldexp(re[i * lanes], exponent(i) - size);
            im[i * lanes] = std::ldexp(im[i * lanes], exponent(i) - size);
        }
    }

    const Memory<Real>& memory;
    Origin* origins;        // of each row, one matrix after the other
    Mask<Real> balanced{};  // which matrices have origins
    Mask<Real> failed{};    // all their results are NaN
    Real unit, one;         // of the values, and the length of vectors
    bool isTransposed = false;
};

}  // namespace vmkm::general
