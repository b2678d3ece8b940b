// Eigenvalues of general matrices, alone, with one set of eigenvectors and with both.
#include <Eigen/Eigenvalues>

#include "pair.h"

using namespace bench;

namespace {

// Sets the library's eigenvalue functions for arrays of real matrices against Eigen::EigenSolver
// on the same random input. The base struct owns the input, the flat arrays of real and imaginary
// parts and the scratch memory; the derived ones add room for eigenvectors and pass it in the same
// call. Both sides write their eigenvalues to the same arrays, the peer by way of keep().
template <class T, int N> struct EigenValues {
    using Solver = Eigen::EigenSolver<Eigen::Matrix<T, N, N>>;
    Array<T, N, N> src;
    std::vector<T> realParts, imagParts, scratch;
    // The scratch memory depends on N but not on count: 3 * (9 + 5) = 42 elements for N = 3,
    // shared by all matrices of a call.
    explicit EigenValues(int count) : src(random<T, N, N>(count)), realParts(count * N), imagParts(count * N), scratch(N * (3 * N + 5)) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmEigenValues_ma_32f, vmkmEigenValues_ma_64f, array(src), realParts.data(), imagParts.data(), N, src.size(),
                       scratch.data());
    }
    void peer() {
        // With false the solver skips the eigenvectors, which this case does not ask of the
        // library either.
        for (size_t k = 0; k < src.size(); ++k) keep(k, Solver(src[k], false));
    }
    // Splits Eigen's complex eigenvalues into the two real arrays. Matrix k owns the elements from
    // k * N up to k * N + N - 1: 8 to 11 for k = 2 and N = 4.
    void keep(size_t k, const Solver& solver) {
        for (int j = 0; j < N; ++j) {
            realParts[k * N + j] = solver.eigenvalues()[j].real();
            imagParts[k * N + j] = solver.eigenvalues()[j].imag();
        }
    }
};

template <class T, int N> struct VectorsLeft : EigenValues<T, N> {
    using Base = EigenValues<T, N>;
    Array<T, N, N> vectors;
    // A real matrix can have conjugate pairs of eigenvalues with complex eigenvectors, so Eigen's
    // result needs complex elements and cannot share the real storage of `vectors`.
    std::vector<Eigen::Matrix<std::complex<T>, N, N>> complexVectors;
    explicit VectorsLeft(int count) : Base(count), vectors(count), complexVectors(count) {}

    vmkmStatusCode ours() { return solve(vmkmEigenValuesVectorsLeft_ma_32f, vmkmEigenValuesVectorsLeft_ma_64f); }
    void peer() {
        for (size_t k = 0; k < Base::src.size(); ++k) {
            const typename Base::Solver solver(Base::src[k]);
            Base::keep(k, solver);
            complexVectors[k] = solver.eigenvectors();
        }
    }
    // Takes the pair of functions as arguments, so that VectorsRight can replace them and inherit
    // everything else, peer() included.
    template <class Single, class Double> vmkmStatusCode solve(Single* on32f, Double* on64f) {
        return call<T>(on32f, on64f, array(Base::src), array(vectors), Base::realParts.data(), Base::imagParts.data(), N, Base::src.size(),
                       Base::scratch.data());
    }
};
template <class T, int N> struct VectorsRight : VectorsLeft<T, N> {
    using VectorsLeft<T, N>::VectorsLeft;
    vmkmStatusCode ours() { return this->solve(vmkmEigenValuesVectorsRight_ma_32f, vmkmEigenValuesVectorsRight_ma_64f); }
};

// The peer solves two problems: for the matrix and for its transpose.
template <class T, int N> struct VectorsOfBoth : EigenValues<T, N> {
    using Base = EigenValues<T, N>;
    Array<T, N, N> right, left;
    explicit VectorsOfBoth(int count) : Base(count), right(count), left(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmEigenValuesVectors_ma_32f, vmkmEigenValuesVectors_ma_64f, array(Base::src), array(right), array(left),
                       Base::realParts.data(), Base::imagParts.data(), N, Base::src.size(), Base::scratch.data());
    }
    void peer() {
        typename Base::Solver solver;
        for (size_t k = 0; k < Base::src.size(); ++k) {
            // compute() returns the solver itself, and the next compute() overwrites its results,
            // so the vectors must be stored before the transpose is solved. pseudoEigenvectors()
            // is real: a conjugate pair takes two real columns.
            left[k] = solver.compute(Base::src[k]).pseudoEigenvectors();
            right[k] = solver.compute(Base::src[k].transpose()).pseudoEigenvectors();
            // The solver now holds the solution for the transpose, which has the same eigenvalues
            // as the matrix itself.
            Base::keep(k, solver);
        }
    }
};

const bool registered[] = {
    againstEigen<EigenValues>("EigenValues_ma"),
    againstEigen<VectorsOfBoth>("EigenValuesVectors_ma"),
    againstEigen<VectorsLeft>("EigenValuesVectorsLeft_ma"),
    againstEigen<VectorsRight>("EigenValuesVectorsRight_ma"),
};

}  // namespace
