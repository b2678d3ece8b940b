// Dot products, norms and traces.
#include "pair.h"

using namespace bench;

namespace {

template <class T, int N> struct DotProductVav {
    Array<T, N> src1;
    Object<T, N, 1> src2;
    std::vector<T> dst;
    explicit DotProductVav(int count) : src1(random<T, N>(count)), src2(random<T, N>(1)[0]), dst(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmDotProduct_vav_32f, vmkmDotProduct_vav_64f, array(src1), single(src2), dst.data(), N, src1.size());
    }
    void peer() {
        for (size_t k = 0; k < src1.size(); ++k) dst[k] = src1[k].dot(src2);
    }
};

template <class T, int N> struct DotProductVava {
    Array<T, N> src1, src2;
    std::vector<T> dst;
    explicit DotProductVava(int count) : src1(random<T, N>(count)), src2(random<T, N>(count)), dst(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmDotProduct_vava_32f, vmkmDotProduct_vava_64f, array(src1), array(src2), dst.data(), N, src1.size());
    }
    void peer() {
        for (size_t k = 0; k < src1.size(); ++k) dst[k] = src1[k].dot(src2[k]);
    }
};

template <class T, int N> struct L2Norm {
    Array<T, N> src;
    std::vector<T> dst;
    explicit L2Norm(int count) : src(random<T, N>(count)), dst(count) {}

    vmkmStatusCode ours() { return call<T>(vmkmL2Norm_va_32f, vmkmL2Norm_va_64f, array(src), dst.data(), N, src.size()); }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].norm();
    }
};

template <class T, int N> struct Trace {
    Array<T, N, N> src;
    std::vector<T> dst;
    explicit Trace(int count) : src(random<T, N, N>(count)), dst(count) {}

    vmkmStatusCode ours() { return call<T>(vmkmTrace_ma_32f, vmkmTrace_ma_64f, array(src), N, dst.data(), src.size()); }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].trace();
    }
};

template <class T, int N> struct FrobNorm {
    Array<T, N, N> src;
    std::vector<T> dst;
    explicit FrobNorm(int count) : src(random<T, N, N>(count)), dst(count) {}

    vmkmStatusCode ours() { return call<T>(vmkmFrobNorm_ma_32f, vmkmFrobNorm_ma_64f, array(src), N, N, dst.data(), src.size()); }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].norm();
    }
};

const bool registered = againstEigen<DotProductVav>("DotProduct_vav") && againstEigen<DotProductVava>("DotProduct_vava") &&
                        againstEigen<L2Norm>("L2Norm_va") && againstEigen<Trace>("Trace_ma") && againstEigen<FrobNorm>("FrobNorm_ma");

}  // namespace
