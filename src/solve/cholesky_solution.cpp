#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/cholesky.h"
#include "solve/small_systems.h"

namespace vmkm {
namespace {

constexpr WorkLimits limitsOfMva{{1200}, {720}, {720}, {720}, {720}}, limitsOfMava{{2050, 1700}, {1700}, {1700}, {1700}, {1700}, {2050}};

// The order in which the back substitution subtracts the terms i + 1 to n - 1 from element i. It fixes the last bits.
enum class Back { ascending, descending, lastFirst };
constexpr int termOf(Back back, int n, int i, int t) {
    if (back == Back::descending) return n - 1 - t;
    if (back == Back::lastFirst) return t ? i + t : n - 1;
    return i + 1 + t;
}

struct Backs {  // by order
    Back of4And5 = Back::lastFirst, of6 = Back::lastFirst;
    constexpr Back of(int order) const { return order == 3 ? Back::ascending : order == 6 ? of6 : of4And5; }
};

// Solves L L^T x = b in registers.
template <Backs backs, class T> struct SmallSubstitution {
    template <int lanes> using Factors = Squares<T, lanes>;
    using Reader = SmallSubstitution<Backs{}, T>;

    static constexpr int columns(int row, int) { return row + 1; }

    template <int n, class L> static void load(Constant<n>, Factors<L::lanes>& l, const L& from) {
        forEachConstant<n>([&]<int i>(Constant<i>) { loadRow<i + 1>(l[i], from, i); });
    }
    template <int n, class B, class X> static void solve(Constant<n>, const Factors<X::lanes>& l, const B& b, const X& to) {
        constexpr Back back = backs.of(n);
        Side<T, X::lanes> x[n];
        loadRow<n>(x, b, 0);
#pragma GCC unroll 6
        for (int i = 0; i < n; ++i) {
#pragma GCC unroll 6
            for (int j = 0; j < i; ++j) x[i] = x[i] - l[i][j] * x[j];
            x[i] = x[i] * l[i][i];
        }
#pragma GCC unroll 6
        for (int i = n - 1; i >= 0; --i) {
#pragma GCC unroll 6
            for (int t = 0; t < n - 1 - i; ++t) {
                const int j = termOf(back, n, i, t);
                x[i] = x[i] - l[j][i] * x[j];
            }
            x[i] = x[i] * l[i][i];
        }
        storeRow<n>(x, to, 0);
    }
};

// The same for any order; the destination also holds L^T x.
template <Stepping by, Back back, class T, class L, class B, class X>
[[gnu::noinline]] void solve(const L& l, const B& b, const X& x, int n) {
    const auto xAt = [&](std::ptrdiff_t j) { return load(x.at(0, j)); };
    for (int i = 0; i < n; ++i) {
        const T rest = lessProducts<by, T>(load(b.at(0, i)), i, [&](std::ptrdiff_t j) { return load(l.at(i, j)) * xAt(j); });
        store(x.at(0, i), rest * load(l.at(i, i)));
    }
    for (int i = n - 1; i >= 0; --i) {
        const T rest = lessProducts<by, T>(xAt(i), n - 1 - i, [&](std::ptrdiff_t t) {
            const int j = termOf(back, n, i, t);
            return load(l.at(j, i)) * xAt(j);
        });
        store(x.at(0, i), rest * load(l.at(i, i)));
    }
}

template <class A, class X> struct CholeskySolution {
    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, typename X::template Operand<D, const T> src2,
                                         typename X::template Operand<D, T> dst, SquareShape shape, CountOf<X> many) {
        if (const auto failure = ChecksOf<D>::failure({shape, many}, src, src2, dst)) return failure;
        const int64_t n = shape.order, count = many.objects, factors = A::array ? count : 1;
        const auto run = [&]<Elements elements>() {
            const auto slice = [&](int32_t first, int32_t objects, void*) {
                const auto l = src.view(shape).from(A::array ? first : 0);
                const auto b = src2.view(Length{shape.order}).from(first);
                const auto x = dst.view(Length{shape.order}).from(first);
                if (isSmall(n)) {
                    using Solver = SmallSubstitution<backsOf<T>(elements), T>;
                    return solveSmall<Solver, lanesFor<X, T>, elementsFor<X>(elements), shared>(n, objects, b, x, l);
                }
                constexpr Stepping by = X::array && elements == Elements::strided ? Stepping{2, 2} : longSums<T, elements>;
                constexpr Back back = elements == Elements::adjacent ? Back::ascending : Back::descending;
                for (int k = 0; k < objects; ++k) solve<by, back, T>(l.member(k), b.member(k), x.member(k), n);
                return vmkmStatusCode{vmkmOk};
            };
            const int64_t work = (factors * n + 2 * count) * n, nanoseconds = count * n * (n + 2) / (isSmall(n) ? 6 : 1);
            return inSlices(many, work, limits.of<T, D>().when(elements == Elements::adjacent), nanoseconds, {}, slice);
        };
        return withElements<T>(run, src, src2, dst);
    }

private:
    static constexpr bool shared = X::array && !A::array;  // one factor for many right-hand sides
    static constexpr const WorkLimits& limits = A::array ? limitsOfMava : limitsOfMva;
    template <class D>
    using ChecksOf = std::conditional_t<shared && std::is_same_v<D, PerObject>,
                                        Checks<Check::nulls, Check::strides, Check::offsets, Check::sizes, Check::counts>,
                                        Checks<Check::nulls, Check::counts, Check::sizes, Check::strides, Check::offsets>>;

    template <class T> static constexpr Backs backsOf(Elements elements) {
        if (!X::array && sizeof(T) == 4 && elements == Elements::adjacent) return {.of4And5 = Back::ascending};
        if (A::array && sizeof(T) == 8 && elements == Elements::scattered) return {.of6 = Back::descending};
        return {};
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCholeskyBackSubst_mv, CholeskySolution<m, v>)
VMKM_EXPORT_ARRAYS(vmkmCholeskyBackSubst_mva, CholeskySolution<m, va>)
VMKM_EXPORT_ARRAYS(vmkmCholeskyBackSubst_mava, CholeskySolution<ma, va>)

}  // namespace vmkm
