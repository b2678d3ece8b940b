// Eigenvalues and eigenvectors of general matrices.
#include <Eigen/Eigenvalues>

#include "pair.h"

using namespace bench;

namespace {

template <class T, int N> struct EigenValues {
    Array<T, N, N> src;
    std::vector<T> realParts, imagParts, scratch;
    explicit EigenValues(int count) : src(random<T, N, N>(count)), realParts(count * N), imagParts(count * N), scratch(N * (3 * N + 5)) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmEigenValues_ma_32f, vmkmEigenValues_ma_64f, array(src), realParts.data(), imagParts.data(), N, src.size(),
                       scratch.data());
    }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) keep(k, Eigen::EigenSolver<Eigen::Matrix<T, N, N>>(src[k], false));
    }
    void keep(size_t k, const Eigen::EigenSolver<Eigen::Matrix<T, N, N>>& solver) {
        for (int j = 0; j < N; ++j) {
            realParts[k * N + j] = solver.eigenvalues()[j].real();
            imagParts[k * N + j] = solver.eigenvalues()[j].imag();
        }
    }
};

// The peer solves two problems: for the matrix and for its transpose.
template <class T, int N> struct EigenValuesVectors : EigenValues<T, N> {
    using Base = EigenValues<T, N>;
    Array<T, N, N> right, left;
    explicit EigenValuesVectors(int count) : Base(count), right(count), left(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmEigenValuesVectors_ma_32f, vmkmEigenValuesVectors_ma_64f, array(Base::src), array(right), array(left),
                       Base::realParts.data(), Base::imagParts.data(), N, Base::src.size(), Base::scratch.data());
    }
    void peer() {
        Eigen::EigenSolver<Eigen::Matrix<T, N, N>> solver;
        for (size_t k = 0; k < Base::src.size(); ++k) {
            left[k] = solver.compute(Base::src[k]).pseudoEigenvectors();
            right[k] = solver.compute(Base::src[k].transpose()).pseudoEigenvectors();
            Base::keep(k, solver);
        }
    }
};

const bool registered = againstEigen<EigenValues>("EigenValues_ma") && againstEigen<EigenValuesVectors>("EigenValuesVectors_ma");

}  // namespace
