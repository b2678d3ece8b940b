#pragma once
#include <algorithm>
#include <limits>

#include "eigen/eigenvectors.h"
#include "eigen/qr_iteration.h"
#include "eigen/units.h"

// The general eigenproblem of one matrix, or of several side by side, in these steps: units.h, hessenberg.h, qr_iteration.h,
// triangular_form.h, eigenvectors.h.
namespace vmkm::general {

// How many elements a matrix of order n needs: itself, Z if vectors are wanted, and five columns. Programs count on this size: three
// more columns are on the stack.
constexpr int64_t elementsFor(int64_t n, bool withVectors) { return n * ((withVectors ? 3 : 1) * n + 5); }
constexpr int columnsOnStack = 3;

// Memory for matrices, which become T, and for what they need. Before there are vectors, theirs is room for the other steps.
template <class Real> struct Memory {
    TriangularForm<Real> form;
    Eigenvector<Real> vector;
    Origins<Real> origins;
    Complex<Real>* row;  // of a complex matrix, where the origins are: for a step that needs these no more
};

// Divides so many elements, and the columns on the stack. The last column has two to spare, for the caller's memory may begin anywhere.
template <class Real> Memory<Real> memoryIn(Real* elements, Real* onStack, std::ptrdiff_t n, bool withVectors) {
    const auto z = [&](int i) { return Square<Real>{withVectors ? elements + i * n * n : nullptr, n}; };
    Real* const columns = elements + (withVectors ? 3 : 1) * n * n;
    return {{{elements, n}, columns, z(1), z(2), onStack},
            {columns + n, columns + 2 * n, columns + 3 * n},
            {onStack + n, onStack + 2 * n},
            reinterpret_cast<Complex<Real>*>(onStack + n)};
}

// Solved matrices: they have their eigenvalues, and find their vectors. The functions must not be inlined where they are long: they would
// be compiled for each way in which the caller's elements may lie, and the library be 600 KB larger.
template <class Real> class Solution {
public:
    const std::ptrdiff_t n;
    const Units<Real> units;
    const Mask<Real> failed;  // which have no results

    Solution(const Memory<Real>& memory, const Units<Real>& units, const Mask<Real>& failed)
        : n(memory.form.t.n),
          units(units),
          failed(failed),
          form(memory.form),
          found(memory.vector),
          one(choose(units.finite, Real(1), Real(std::numeric_limits<NumberOf<Real>>::quiet_NaN()))) {}

    Mask<Real> inDoubt() const { return units.apart & !failed; }  // whose vectors may have lost digits
    // For the transposes, its conjugate.
    Complex<Real> value(std::ptrdiff_t i) const { return form.value(place(i)) * (units.ofValues * one); }

    // Whether vectors are those of the transposes from now on.
    [[gnu::noinline]] void setTransposed(bool transposed) {
        if (transposed == isTransposed) return;
        isTransposed = transposed;
        transpose(form);
        for (std::ptrdiff_t i = 0; i < n; ++i) units.origins.exponents[i] = -units.origins.exponents[i];
    }
    // Above zero for the first value of a pair, below for the second.
    Real sign(std::ptrdiff_t i) const { return isTransposed ? -form.imaginary[place(i)] : form.imaginary[i]; }

    // The vector of value i, or for the transposes that of its conjugate, until the next one is found.
    [[gnu::noinline]] const Eigenvector<Real>& vector(std::ptrdiff_t i) const {
        findVector(form, place(i), found);
        units.restore(found.re, found.im, found.room);
        normalise(n, found.re, found.im, sign(i) == Real{}, one);
        return found;
    }

private:
    // The transposes' values stand in reverse order.
    std::ptrdiff_t place(std::ptrdiff_t i) const { return isTransposed ? n - 1 - i : i; }

    const TriangularForm<Real> form;
    const Eigenvector<Real> found;  // the last one
    const Real one;                 // NaN for those that are not finite, as all their results
    bool isTransposed = false;
};

// Solves the matrices in this memory. From order 3 on, those that are not finite fail.
template <class Real> [[gnu::noinline]] Solution<Real> solve(const Memory<Real>& memory) {
    const auto& [form, vector, origins, row] = memory;
    const Units<Real> units = changeUnits(form.t, origins, form.blocks, vector.re);
    if (form.re.elements) {
        makeIdentity(form.re);
        std::fill(form.im.elements, form.im.row(form.im.n), Real{});
    }
    reduceToHessenberg(form.t, form.re, vector.re, vector.im);
    Mask<Real> failed{};
    if (form.t.n == 2) splitPair(form.t, units.mixed);
    else failed = iterate(form.t, form.re) | !units.finite;
    makeTriangular(form);
    return Solution<Real>(memory, units, failed);
}

}  // namespace vmkm::general
