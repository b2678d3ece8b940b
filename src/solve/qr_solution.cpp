#include <string_view>

#include "arithmetic/steps.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/qr.h"
#include "solve/small_systems.h"

namespace vmkm {
namespace {

constexpr WorkLimits limits{{2800}, {2800}, {1800}, {1800}, {1800}};

// How the small orders form the sum of a reflection: 0 is the term of its own row, 1 the one below that, and so on. It fixes the last bits.
struct DotOrders {
    std::string_view first[4];  // of the first reflection, for orders 3 to 6
    std::string_view later[4];  // of the others, by the number of rows below

    constexpr std::string_view of(int n, int reflection) const { return reflection ? later[n - 2 - reflection] : first[n - 3]; }
};
constexpr DotOrders lastRowFirst{{"102", "3012", "40123", "501234"}, {"10", "201", "3012", "40123"}};
constexpr DotOrders lastRowFirstStrided{{"102", "3012", "40123", "534012"}, {"10", "201", "3012", "40123"}};
constexpr DotOrders nextRowFirst{{"102", "1023", "10234", "102345"}, {"10", "102", "1023", "10234"}};
constexpr DotOrders nextRowFirstStrided{{"102", "1230", "34012", "354012"}, {"10", "102", "1023", "10234"}};

template <const DotOrders& orders, int n, int reflection, class Term> [[gnu::always_inline]] inline auto added(const Term& term) {
    constexpr std::string_view order = orders.of(n, reflection);
    auto sum = term(reflection + order[0] - '0');
    forEachConstant<n - reflection - 1>([&]<int t>(Constant<t>) { sum = sum + term(reflection + order[t + 1] - '0'); });
    return sum;
}

// The result of a decomposition, with the coefficient -2 / (v^T v) of each reflection.
template <class T, int lanes> struct Reflections {
    Squares<T, lanes> qr;
    Side<T, lanes> coefficients[largestOrder - 1];
};

// Solves Q R x = b in registers.
template <const DotOrders& orders, class T> struct SmallReflections {
    template <int lanes> using Factors = Reflections<T, lanes>;
    using Reader = SmallReflections<lastRowFirst, T>;

    static constexpr int columns(int, int order) { return order; }

    template <int n, class M> static void load(Constant<n>, Factors<M::lanes>& factors, const M& from) {
        auto& [qr, coefficients] = factors;
        for (int i = 0; i < n; ++i) loadRow<n>(qr[i], from, i);
        forEachConstant<n - 1>([&]<int k>(Constant<k>) {
            const auto one = Side<T, M::lanes>{} + 1;
            coefficients[k] = -2 / added<lastRowFirst, n, k>([&](int i) { return i == k ? one : qr[i][k] * qr[i][k]; });
        });
    }
    template <int n, class B, class X> static void solve(Constant<n>, const Factors<X::lanes>& factors, const B& b, const X& to) {
        const auto& [qr, coefficients] = factors;
        Side<T, X::lanes> x[n], scales[n - 1];
        loadRow<n>(x, b, 0);
        forEachConstant<n - 1>([&]<int k>(Constant<k>) {
            scales[k] = added<orders, n, k>([&](int i) { return i == k ? x[k] : qr[i][k] * x[i]; }) * coefficients[k];
#pragma GCC unroll 6
            for (int i = k + 1; i < n; ++i) x[i] = x[i] + qr[i][k] * scales[k];
        });
        x[n - 1] = x[n - 1] / qr[n - 1][n - 1];
        x[n - 2] = ((x[n - 2] - qr[n - 2][n - 1] * x[n - 1]) + scales[n - 2]) / qr[n - 2][n - 2];
#pragma GCC unroll 6
        for (int i = n - 3; i >= 0; --i) {
            x[i] = scales[i] + x[i];
            if (n > 3) x[i] = x[i] - qr[i][n - 1] * x[n - 1];
#pragma GCC unroll 6
            for (int j = i + 1; j < n - (n > 3); ++j) x[i] = x[i] - qr[i][j] * x[j];
            x[i] = x[i] / qr[i][i];
        }
        storeRow<n>(x, to, 0);
    }
};

// Any shape; c becomes the transpose of Q times b.
template <class T, class M, class B, class X> [[gnu::noinline]] void solve(const M& qr, const B& b, const X& x, Shape shape, T* c) {
    const auto [width, height] = shape;
    const SteppedSum<T, 8, 8> sum;
    const auto at = [&](std::ptrdiff_t i, std::ptrdiff_t j) { return load(qr.at(i, j)); };
    for (int i = 0; i < height; ++i) store(c + i, load(b.at(0, i)));
    for (int k = 0; k < reflections(shape); ++k) {
        const std::ptrdiff_t below = k + 1, rows = height - below;
        const T squares = 1 + sum(rows, [&](std::ptrdiff_t i) { return at(below + i, k) * at(below + i, k); });
        const T dot = load(c + k) + sum(rows, [&](std::ptrdiff_t i) { return at(below + i, k) * load(c + below + i); });
        const T factor = -2 / squares * dot;
        store(c + k, load(c + k) + factor);
        for (int i = k + 1; i < height; ++i) store(c + i, load(c + i) + at(i, k) * factor);
    }
    for (int i = width - 1; i >= 0; --i) {
        const T known = sum(width - 1 - i, [&](std::ptrdiff_t j) { return at(i, i + 1 + j) * load(x.at(0, i + 1 + j)); });
        store(x.at(0, i), (load(c + i) - known) / at(i, i));
    }
}

template <class A, class X> struct QRSolution {
    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, const T> src2, typename X::template Operand<D, T> dst, Shape shape,
                                         CountOf<X> many) {
        if (const auto failure = qrFailure(shape, many, src, scratch, src2, dst)) return failure;
        const auto run = [&]<Elements elements>() {
            const auto slice = [&](int32_t first, int32_t objects, void* memory) {
                const auto qr = src.view(shape).from(A::array ? first : 0);
                const auto b = src2.view(Length{shape.height}).from(first);
                const auto x = dst.view(Length{shape.width}).from(first);
                const int order = squareOrder(shape);
                if (isSmall(order)) {
                    using Solver = SmallReflections<ordersOf(elements), T>;
                    return solveSmall<Solver, lanesFor<X, T>, elementsFor<X>(elements), shared>(order, objects, b, x, qr);
                }
                for (int k = 0; k < objects; ++k) solve(qr.member(k), b.member(k), x.member(k), shape, static_cast<T*>(memory));
                return vmkmStatusCode{vmkmOk};
            };
            const int64_t count = many.objects, elementsOfVectors = int64_t{shape.width} + shape.height;
            const int64_t work = (A::array ? count : 1) * shape.elements() + elementsOfVectors * count;
            const int64_t nanoseconds = (shape.elements() + elementsOfVectors) * count / (isSmall(squareOrder(shape)) ? 4 : 1);
            const Scratch memory{scratch.base, shape.height * sizeof(T)};
            return inSlices(many, work, limits.of<T, D>().when(elements == Elements::adjacent), nanoseconds, memory, slice);
        };
        return withElements<T>(run, src, src2, dst);
    }

private:
    static constexpr bool shared = X::array && !A::array;  // one matrix for many right-hand sides
    static constexpr const DotOrders& ordersOf(Elements elements) {
        if (elements == Elements::strided) return shared ? nextRowFirstStrided : lastRowFirstStrided;
        return shared ? nextRowFirst : lastRowFirst;
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmQRBackSubst_mv, QRSolution<m, v>)
VMKM_EXPORT_ARRAYS(vmkmQRBackSubst_mva, QRSolution<m, va>)
VMKM_EXPORT_ARRAYS(vmkmQRBackSubst_mava, QRSolution<ma, va>)

}  // namespace vmkm
