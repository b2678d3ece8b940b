// Eigenvalues of general matrices with one set of eigenvectors.
#include <Eigen/Eigenvalues>

#include "pair.h"

using namespace bench;

namespace {

// Times the eigenvalues of general matrices together with left or right eigenvectors, against
// Eigen's EigenSolver. VectorsLeft holds all buffers and the peer; VectorsRight inherits them and
// replaces only our call. Neither has a `dst`, so the status of our call is checked but the
// numbers are not compared.
template <class T, int N> struct VectorsLeft {
    Array<T, N, N> src, vectors;
    // The scratch space does not grow with `count`: order 3 takes 3 * (3 * 3 + 5) = 42 numbers for
    // the whole array.
    std::vector<T> realParts, imagParts, scratch;
    std::vector<Eigen::Matrix<std::complex<T>, N, 1>> values;
    std::vector<Eigen::Matrix<std::complex<T>, N, N>> complexVectors;
    explicit VectorsLeft(int count)
        : src(random<T, N, N>(count)),
          vectors(count),
          realParts(N * count),
          imagParts(N * count),
          scratch(N * (3 * N + 5)),
          values(count),
          complexVectors(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmEigenValuesVectorsLeft_ma_32f, vmkmEigenValuesVectorsLeft_ma_64f, array(src), array(vectors), realParts.data(),
                       imagParts.data(), N, src.size(), scratch.data());
    }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) {
            // The constructor does the whole decomposition. It finds right eigenvectors, in the
            // cases of VectorsLeft too.
            const Eigen::EigenSolver<Eigen::Matrix<T, N, N>> solver(src[k]);
            // eigenvectors() puts the complex columns together when called, so that is part of the
            // time.
            values[k] = solver.eigenvalues(), complexVectors[k] = solver.eigenvectors();
        }
    }
};

template <class T, int N> struct VectorsRight : VectorsLeft<T, N> {
    using VectorsLeft<T, N>::VectorsLeft;

    // Hides the inherited ours(). The benchmark knows the case by its own type, so this needs no
    // virtual call.
    vmkmStatusCode ours() {
        return call<T>(vmkmEigenValuesVectorsRight_ma_32f, vmkmEigenValuesVectorsRight_ma_64f, array(this->src), array(this->vectors),
                       this->realParts.data(), this->imagParts.data(), N, this->src.size(), this->scratch.data());
    }
};

const bool registered = againstEigen<VectorsLeft>("EigenValuesVectorsLeft_ma") && againstEigen<VectorsRight>("EigenValuesVectorsRight_ma");

}  // namespace
