// Determinants and inverses.
#include "function.h"

using namespace bench;

namespace {

// Times determinants and inverses against Eigen. Determinant and Inverse give function.h the
// sizes, the argument list of our call and the matching Eigen expression, while FlatInverse is a
// case of its own, with nearly singular data. All three hand our call the same scratch buffer for
// an element type, so two calls of one type must not run at once. It holds N * (N + 1) numbers for
// order 32, the largest in `large`.
template <class T> T* scratch() {
    static T numbers[32 * 33];
    return numbers;
}
struct Determinant {
    // Only the rows of the shape count: {3, 3} gives a 3 x 3 operand and a 1 x 1 result.
    static constexpr Size size(Shape s, int i) { return i == result ? Size{1, 1} : Size{s.rows, s.rows}; }
    template <class Dst> static auto arguments(const Dst& dst, const auto& x) {
        return std::tuple_cat(x.place(), std::tuple{x.width, scratch<std::decay_t<decltype(*dst.data)>>(), dst.data});
    }
    static auto value(const auto& x) { return x.determinant(); }
};
struct Inverse : Elementwise {
    static constexpr int diagonal = 3;  // far from singular
    static auto arguments(const auto& dst, const auto& x) {
        return std::tuple_cat(x.place(), std::tuple{scratch<std::decay_t<decltype(*dst.data)>>()}, dst.place(), std::tuple{dst.width});
    }
    static auto value(const auto& x) { return x.inverse(); }
};
constexpr Shape large[] = {{16, 16}, {32, 32}};

// Covariances of points on a surface: the deviation across it is 1% of those along it.
template <class T, int N> struct FlatInverse {
    Array<T, N, N> src, dst;
    explicit FlatInverse(int count) : dst(count) {
        // The normal (0, 0, 2) gives diag(4.0004, 4.0004, 0.0004): deviations of 2.0001 along the
        // surface and 0.02 across it.
        for (const auto& normal : random<T, N>(count))
            src.push_back(Object<T, N, N>::Identity() * (normal.squaredNorm() * T(1.0001)) - normal * normal.transpose());
    }

    vmkmStatusCode ours() { return call<T>(vmkmInvert_ma_32f, vmkmInvert_ma_64f, array(src), scratch<T>(), array(dst), N, src.size()); }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].inverse();
    }
};

const bool registered[] = {
    againstEigen<Determinant, squares>(1000, FUNCTION(Det, ma)),
    againstEigen<Determinant, large>(100, FUNCTION(Det, ma)),
    againstEigen<Inverse, squares>(1000, FUNCTION(Invert, ma)),
    againstEigen<Inverse, large>(100, FUNCTION(Invert, ma)),
    againstEigenOfOrders<FlatInverse, 2, 3, 4>("Invert_ma_flat", 1000),
    againstOrder3<Determinant>(FUNCTION(Det, m)),
    againstOrder3<Inverse>(FUNCTION(Invert, m)),
};

}  // namespace
