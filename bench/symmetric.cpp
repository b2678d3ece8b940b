// Symmetric eigenproblems.
#include "pair.h"

using namespace bench;

namespace {

template <class T, int N> Array<T, N, N> randomSymmetric(int count) {
    Array<T, N, N> matrices = random<T, N, N>(count);
    for (auto& matrix : matrices) matrix = (matrix + matrix.transpose()).eval();
    return matrices;
}

template <class T, int N> struct SymmetricValues {
    Array<T, N, N> src;
    Array<T, N> dst;
    T scratch[N * N];
    explicit SymmetricValues(int count) : src(randomSymmetric<T, N>(count)), dst(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmEigenValuesSym_ma_32f, vmkmEigenValuesSym_ma_64f, array(src), scratch, dst.front().data(), N, src.size());
    }
    void peer() {
        Eigen::SelfAdjointEigenSolver<Object<T, N, N>> solver;
        for (size_t k = 0; k < src.size(); ++k) dst[k] = solver.compute(src[k], Eigen::EigenvaluesOnly).eigenvalues().reverse();
    }
};

template <class T, int N> struct SymmetricVectors {
    Array<T, N, N> src, vectors;
    Array<T, N> dst;
    T scratch[N * N];
    explicit SymmetricVectors(int count) : src(randomSymmetric<T, N>(count)), vectors(count), dst(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmEigenValuesVectorsSym_ma_32f, vmkmEigenValuesVectorsSym_ma_64f, array(src), scratch, array(vectors),
                       dst.front().data(), N, src.size());
    }
    void peer() {
        Eigen::SelfAdjointEigenSolver<Object<T, N, N>> solver;
        for (size_t k = 0; k < src.size(); ++k) {
            solver.compute(src[k]);
            dst[k] = solver.eigenvalues().reverse();
            vectors[k] = solver.eigenvectors().rowwise().reverse();
        }
    }
};

const bool registered[] = {
    againstEigen<SymmetricValues>("EigenValuesSym_ma"),
    againstEigen<SymmetricVectors>("EigenValuesVectorsSym_ma"),
    against<SymmetricValues<float, 24>>("Eigen", "EigenValuesSym_ma_32f/24", 100),
    against<SymmetricVectors<float, 24>>("Eigen", "EigenValuesVectorsSym_ma_32f/24", 100),
    against<SymmetricVectors<double, 24>>("Eigen", "EigenValuesVectorsSym_ma_64f/24", 100),
};

}  // namespace
