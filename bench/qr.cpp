// QR decompositions and the solution of linear systems with them.
#pragma GCC diagnostic ignored "-Warray-bounds"  // GCC 12 sees reads in Eigen that never happen
#include "pair.h"

using namespace bench;

namespace {

template <class T, int N> struct QRDecomposition {
    Array<T, N, N> src, dst;
    T scratch[N];
    explicit QRDecomposition(int count) : src(random<T, N, N>(count)), dst(count) {
        for (auto& matrix : src) matrix.diagonal().array() += 2;  // far from singular: both solutions must agree
    }

    vmkmStatusCode ours() { return call<T>(vmkmQRDecomp_ma_32f, vmkmQRDecomp_ma_64f, array(src), scratch, array(dst), N, N, src.size()); }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].householderQr().matrixQR();
    }
};

template <class T, int N> struct QRSolutionMava {
    Array<T, N, N> src;
    Array<T, N> src2, dst;
    std::vector<Eigen::HouseholderQR<Object<T, N, N>>> peers;
    T scratch[N];
    explicit QRSolutionMava(int count) : src2(random<T, N>(count)), dst(count) {
        QRDecomposition<T, N> decomposition(count);
        decomposition.ours();
        src = decomposition.dst;
        for (const auto& matrix : decomposition.src) peers.emplace_back(matrix);
    }

    vmkmStatusCode ours() {
        return call<T>(vmkmQRBackSubst_mava_32f, vmkmQRBackSubst_mava_64f, array(src), scratch, array(src2), array(dst), N, N, dst.size());
    }
    void peer() {
        for (size_t k = 0; k < dst.size(); ++k) dst[k] = peers[k].solve(src2[k]);
    }
};

template <class T, int N> struct QRSolutionMva : QRSolutionMava<T, N> {
    using QRSolutionMava<T, N>::QRSolutionMava;

    vmkmStatusCode ours() {
        return call<T>(vmkmQRBackSubst_mva_32f, vmkmQRBackSubst_mva_64f, single(this->src[0]), this->scratch, array(this->src2),
                       array(this->dst), N, N, this->dst.size());
    }
    void peer() {
        for (size_t k = 0; k < this->dst.size(); ++k) this->dst[k] = this->peers[0].solve(this->src2[k]);
    }
};

const bool registered[] = {
    againstEigen<QRDecomposition>("QRDecomp_ma"),
    againstEigenFurther<QRDecomposition>("QRDecomp_ma"),
    againstEigen<QRSolutionMava>("QRBackSubst_mava"),
    againstEigen<QRSolutionMva>("QRBackSubst_mva"),
};

}  // namespace
