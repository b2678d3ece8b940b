#pragma once
#include <algorithm>
#include <limits>

#include "eigen/eigenvectors.h"
#include "eigen/qr_iteration.h"
#include "eigen/units.h"

// The general eigenproblem of one matrix, or of several side by side, in these steps: units.h, hessenberg.h, qr_iteration.h,
// triangular_form.h, eigenvectors.h.
namespace vmkm::general {

// How many elements a matrix of order n needs: itself, Z if vectors are wanted, and five columns. The last two are room for the coordinates
// of a vector, which leave two elements free: so the caller's memory may begin anywhere.
constexpr int64_t elementsFor(int64_t n, bool withVectors) { return n * ((withVectors ? 3 : 1) * n + 5); }

// Memory for matrices, which become T, and for what they need.
template <class Real> struct Memory {
    std::ptrdiff_t n;
    bool withVectors;
    Real* elements;
    Origins<Real> origins;

    // 0 becomes T, the others Z.
    Square<Real> matrix(int i) const { return {elements + i * n * n, n}; }
    // 0 belongs to T. The others are room for each step.
    Real* column(int i) const { return matrix(withVectors ? 3 : 1).elements + i * n; }
    TriangularForm<Real> form() const {
        if (withVectors) return {matrix(0), column(0), matrix(1), matrix(2)};
        return {matrix(0), column(0), {nullptr, n}, {nullptr, n}};
    }
};

// Solved matrices: they have their eigenvalues, and find their vectors. The functions must not be inlined where they are long: they would
// be compiled for each way in which the caller's elements may lie, and the library be 600 KB larger.
template <class Real> class Solution {
public:
    const std::ptrdiff_t n;

    Solution(const Memory<Real>& memory, const TriangularForm<Real>& form, const Units<Real>& units, const Mask<Real>& failed)
        : n(memory.n),
          form(form),
          found{memory.column(1), memory.column(2), memory.column(3)},
          units(units),
          failed(failed),
          one(choose(failed, Real(std::numeric_limits<NumberOf<Real>>::quiet_NaN()), Real(1))) {}

    bool anyFailed() const { return any(failed); }
    Complex<Real> value(std::ptrdiff_t i) const { return form.value(i) * (units.ofValues * one); }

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
    const Units<Real> units;
    const Mask<Real> failed;
    const Real one;  // NaN for those that have failed, as all their results
    bool isTransposed = false;
};

// Solves the matrices in this memory.
template <class Real> [[gnu::noinline]] Solution<Real> solve(const Memory<Real>& memory) {
    const TriangularForm<Real> form = memory.form();
    const Units<Real> units = changeUnits(form.t, memory.origins, memory.column(1));
    if (memory.withVectors) {
        std::fill(form.re.elements, form.im.row(memory.n), Real{});
        for (std::ptrdiff_t i = 0; i < memory.n; ++i) form.re(i, i) = Real(1);
    }
    reduceToHessenberg(form.t, form.re, memory.column(1), memory.column(2));
    Mask<Real> endless{};
    if (memory.n == 2) splitPair(form.t, units.balanced);
    else endless = iterate(form.t, form.re);
    makeTriangular(form);
    return Solution<Real>(memory, form, units, endless | !units.finite);
}

}  // namespace vmkm::general
