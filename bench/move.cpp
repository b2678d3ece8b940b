// Moving elements: small transpositions against Eigen, large arrays against memcpy.
#include <cstring>

#include "pair.h"

using namespace bench;

namespace {

template <class T, int N> struct Transpose {
    Array<T, N, N> src, dst;
    explicit Transpose(int count) : src(random<T, N, N>(count)), dst(count) {}

    vmkmStatusCode ours() { return call<T>(vmkmTranspose_ma_32f, vmkmTranspose_ma_64f, array(src), N, N, array(dst), src.size()); }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].transpose();
    }
};

// The same bytes moved by one memcpy.
template <class T, int N> struct Copy {
    Array<T, N, N> src, dst;
    explicit Copy(int count) : src(random<T, N, N>(count)), dst(count) {}

    vmkmStatusCode ours() { return call<T>(vmkmCopy_ma_32f_SS, vmkmCopy_ma_64f_SS, array(src), array(dst), N, N, src.size()); }
    void peer() { std::memcpy(dst.data()->data(), src.data()->data(), src.size() * sizeof src[0]); }
};
template <class T, int N> struct Extract : Copy<T, N> {
    using Copy<T, N>::Copy, Copy<T, N>::src, Copy<T, N>::dst;
    vmkmStatusCode ours() { return call<T>(vmkmExtract_ma_32f, vmkmExtract_ma_64f, array(src), dst.data()->data(), N, N, src.size()); }
};
template <class T, int N> struct TransposeAndCopy {
    Transpose<T, N> transpose;
    Copy<T, N> copy;
    explicit TransposeAndCopy(int count) : transpose(count), copy(count) {}
    vmkmStatusCode ours() { return transpose.ours(); }
    void peer() { copy.peer(); }
};

template <template <class, int> class Case> bool againstMemcpy(const std::string& name) {
    const auto order = [&]<int N>(const std::string& suffix) {
        constexpr int count = 16000000 / (N * N);
        return against<Case<float, N>>("memcpy", name + "_32f" + suffix, count) &&
               against<Case<double, N>>("memcpy", name + "_64f" + suffix, count);
    };
    return order.template operator()<4>("/4/large") && order.template operator()<32>("/32/large");
}

const bool registered = againstEigen<Transpose>("Transpose_ma") && againstMemcpy<TransposeAndCopy>("Transpose_ma") &&
                        againstMemcpy<Copy>("Copy_ma_SS") && againstMemcpy<Extract>("Extract_ma");

}  // namespace
