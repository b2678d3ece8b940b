// Determinants and inverses.
#include "function.h"

using namespace bench;

namespace {

template <class T> T* scratch() {
    static T numbers[32 * 33];
    return numbers;
}
struct Determinant {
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

const bool registered[] = {
    againstEigen<Determinant, squares>(1000, FUNCTION(Det, ma)),
    againstEigen<Determinant, large>(100, FUNCTION(Det, ma)),
    againstEigen<Inverse, squares>(1000, FUNCTION(Invert, ma)),
    againstEigen<Inverse, large>(100, FUNCTION(Invert, ma)),
    againstOrder3<Determinant>(FUNCTION(Det, m)),
    againstOrder3<Inverse>(FUNCTION(Invert, m)),
};

}  // namespace
