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

// Beyond the orders of againstEigen.
template <template <class T, int N> class Case> bool ofLargerOrders(const std::string& name) {
    const auto type = [&]<class T>(T, const std::string& suffix) {
        return against<Case<T, 2>>("Eigen", name + suffix + "/2", 1000) && against<Case<T, 8>>("Eigen", name + suffix + "/8", 100) &&
               against<Case<T, 16>>("Eigen", name + suffix + "/16", 100) && against<Case<T, 32>>("Eigen", name + suffix + "/32", 20);
    };
    return type(0.0f, "_32f") && type(0.0, "_64f");
}

const bool registered = againstEigen<Determinant>("Det_ma") && againstEigen<Inverse>("Invert_ma") &&
                        ofLargerOrders<Determinant>("Det_ma") && ofLargerOrders<Inverse>("Invert_ma");

}  // namespace
