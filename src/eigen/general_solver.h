#pragma once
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
    Origin* origins;  // n for each matrix

    Square<Real> matrix(int i) const { return {elements + i * n * n, n}; }
    Real* column(int i) const { return matrix(withVectors ? 3 : 1).elements + i * n; }
    TriangularForm<Real> form() const {
        if (withVectors) return {matrix(0), column(0), matrix(1), matrix(2)};
        return {matrix(0), column(0), {nullptr, n}, {nullptr, n}};
    }
};

// Solves when it is made. Then it has the eigenvalues, and finds vectors. Its functions must not be inlined where they are long: they would
// be compiled for each way in which the caller's elements may lie, and the library be 600 KB larger.
template <class Real> class GeneralSolver {
public:
    [[gnu::noinline]] explicit GeneralSolver(const Memory<Real>& memory)
        : n(memory.n), form(memory.form()), found{memory.column(1), memory.column(2), memory.column(3)}, units(form.t, memory.origins) {
        if (memory.withVectors) {
            std::fill(form.re.elements, form.im.row(n), Real{});
            for (std::ptrdiff_t i = 0; i < n; ++i) form.re(i, i) = Real(1);
        }
        reduceToHessenberg(form.t, form.re, memory.column(1), memory.column(2));
        failed = iterate(form.t, form.re, units.balanced) | !units.finite;
        makeTriangular(form);

        units.balanced = units.balanced & !failed;  // others may have infinite vectors, which can't be restored
        one = choose(failed, Real(std::numeric_limits<NumberOf<Real>>::quiet_NaN()), Real(1));
    }

    bool anyFailed() const { return any(failed); }
    Complex<Real> value(std::ptrdiff_t i) const { return form.value(i) * (units.ofValues * one); }

    // From now on, vectors are those of the transposes.
    [[gnu::noinline]] void transpose() {
        general::transpose(form);
        units.transpose();
        isTransposed = true;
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

    const std::ptrdiff_t n;

private:
    // The transposes' values stand in reverse order.
    std::ptrdiff_t place(std::ptrdiff_t i) const { return isTransposed ? n - 1 - i : i; }

    const TriangularForm<Real> form;
    const Eigenvector<Real> found;  // the last one
    Units<Real> units;
    Mask<Real> failed;
    Real one;  // NaN for those that have failed, as all their results
    bool isTransposed = false;
};

}  // namespace vmkm::general
