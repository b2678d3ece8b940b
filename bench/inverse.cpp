// Determinants and inverses.
#include "pair.h"

using namespace bench;

namespace {

template <class T, int N> struct Determinant {
    Array<T, N, N> src;
    std::vector<T> scratch = std::vector<T>(N * (N + 1)), dst;
    explicit Determinant(int count) : src(random<T, N, N>(count)), dst(count) {}

    vmkmStatusCode ours() { return call<T>(vmkmDet_ma_32f, vmkmDet_ma_64f, array(src), N, scratch.data(), dst.data(), src.size()); }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].determinant();
    }
};

template <class T, int N> struct Inverse {
    Array<T, N, N> src, dst;
    std::vector<T> scratch = std::vector<T>(N * (N + 1));
    explicit Inverse(int count) : src(random<T, N, N>(count)), dst(count) {
        for (auto& matrix : src) matrix.diagonal().array() += 3;  // far from singular
    }

    vmkmStatusCode ours() { return call<T>(vmkmInvert_ma_32f, vmkmInvert_ma_64f, array(src), scratch.data(), array(dst), N, src.size()); }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].inverse();
    }
};

const bool registered =
    againstEigen<Determinant>("Det_ma") && againstEigen<Inverse>("Invert_ma") &&
    against<Determinant<float, 2>>("Eigen", "Det_ma_32f/2", 1000) && against<Determinant<double, 8>>("Eigen", "Det_ma_64f/8", 100) &&
    against<Inverse<float, 2>>("Eigen", "Invert_ma_32f/2", 1000) && against<Inverse<double, 8>>("Eigen", "Invert_ma_64f/8", 100);

}  // namespace
