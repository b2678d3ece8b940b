#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/lu_substitution.h"

namespace vmkm::lu {
namespace {

template <class T, class Description, bool array, bool adjacent> constexpr LongSums longSums() {
    constexpr int lanes = fullLanes<T>;
    if (std::is_same_v<Description, PerElement>) return lanes == 4 ? LongSums{4, 4, 2} : LongSums{8, 4, 2};
    if (array) return adjacent ? LongSums{8, 8} : LongSums{2, 2};
    if (adjacent) return {8, 8, lanes};
    return {8, lanes == 4 ? 8 : 4};
}

// The factors of one matrix, for many systems: rows in the order of the pivots, and the reciprocals of these.
template <class T> struct Shared {
    Side<T, fullLanes<T>> rows[largest][largest];  // each element in all lanes
    int pivotOrder[largest];

    template <class Factors> Shared(const Factors& factors, const int32_t* order, std::ptrdiff_t n) {
        for (int i = 0; i < n; ++i) {
            pivotOrder[i] = load(order + i);
            for (int j = 0; j < n; ++j) {
                const T factor = load(factors.at(pivotOrder[i], j));
                for (int l = 0; l < fullLanes<T>; ++l) rows[i][j][l] = i == j ? 1 / factor : factor;
            }
        }
    }
};

// Solves systems side by side, each with its own factors, or all with the same.
template <int lanes, int n, class Factors, class Source, class Destination>
[[gnu::noinline]] void solve(const Factors& factors, const int32_t* pivotOrder, const Source& b, const Destination& dst) {
    using T = typename Destination::Element;
    using Value = Side<T, lanes>;
    const auto first = [](int) { return 0; };
    Value x[n];
    if constexpr (std::is_same_v<Factors, Shared<T>>) {
        const auto factor = [&](int i, int j) {
            if constexpr (lanes == 1) return T{factors.rows[i][j][0]};
            else return factors.rows[i][j];
        };
        Value stored[n];
        loadRow<n, lanes, T>(stored, b, first);
        for (int i = 0; i < n; ++i) x[i] = stored[factors.pivotOrder[i]];
        substitute<n>(x, factor, [&](int i, Value y) { return y * factor(i, i); });
    } else {
        Value rows[n][n];
        for (int i = 0; i < n; ++i) {
            const auto row = [&](int l) { return load(pivotOrder + l * n + i); };
            loadRow<n, lanes, T>(rows[i], factors, row);
            load<1, lanes, T>(x + i, [&](int l, int) { return b.at(l, 0, row(l)); });
        }
        const auto factor = [&](int i, int j) { return rows[i][j]; };
        substitute<n>(x, factor, [&](int i, Value y) { return y / rows[i][i]; });
    }
    storeRow<n, lanes, T>(x, dst, first);
}

template <int lanes, class F, class S, class D>
constexpr auto kernels = std::array{solve<lanes, 3, F, S, D>, solve<lanes, 4, F, S, D>, solve<lanes, 5, F, S, D>, solve<lanes, 6, F, S, D>};

// Solves systems of any order, `lanes` from the first on.
template <int lanes, bool adjacent, LongSums sums, class Factors, class Source, class Destination>
[[gnu::always_inline]] inline void solveMembers(const Factors& factors, const int32_t* pivotOrder, const Source& source,
                                                const Destination& destination, std::ptrdiff_t order, std::ptrdiff_t first) {
    using F = Objects<Factors, lanes, adjacent>;
    using S = Objects<Source, lanes, adjacent>;
    using D = Objects<Destination, lanes, adjacent>;
    const F f(factors, first);
    const S b(source, first);
    const D x(destination, first);
    if (lanes == 1 && !hasKernel(order)) substituteAny<typename Destination::Element, sums>(f, pivotOrder, b, x, order);
    else kernels<lanes, F, S, D>[order - smallest](f, pivotOrder, b, x);
}

template <bool adjacent, bool areShared, LongSums sums, class Factors, class Source, class Destination>
[[gnu::noinline]] void solveAll(const Factors& factors, const int32_t* pivotOrder, const Source& source, const Destination& destination,
                                std::ptrdiff_t order, std::ptrdiff_t count) {
    using T = typename Destination::Element;
    const auto each = [&]<int lanes>(std::ptrdiff_t first) {
        solveMembers<lanes, adjacent, sums>(factors, pivotOrder + (areShared ? 0 : first * order), source, destination, order, first);
    };
    if (!hasKernel(order)) {
        for (std::ptrdiff_t k = 0; k < count; ++k) each.template operator()<1>(k);
    } else if constexpr (areShared) {
        const Shared<T> shared(factors.member(0), pivotOrder, order);
        inGroups<T>(count, [&]<int lanes>(std::ptrdiff_t first) {
            using S = Objects<Source, lanes, adjacent>;
            using D = Objects<Destination, lanes, adjacent>;
            kernels<lanes, Shared<T>, S, D>[order - smallest](shared, pivotOrder, S(source, first), D(destination, first));
        });
    } else {
        inGroups<T>(count, each);
    }
}

template <class A, class X> struct LUBackSubst {
    using Many = std::conditional_t<X::array, Count, Once>;

    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<const int32_t> pivotOrder,
                                         typename X::template Operand<D, const T> src2, typename X::template Operand<D, T> dst,
                                         SquareShape square, Many many) {
        using enum Check;
        if (const vmkmStatusCode failure =
                Checks<nulls, counts, sizes, strides, offsets>::failure({square.order > 0, many.objects}, src, pivotOrder, src2, dst))
            return failure;

        const std::ptrdiff_t order = square.order;
        const Shape vector = Length{square.order};
        const auto solveSystems = [&](auto adjacent) {
            constexpr LongSums sums = longSums<T, D, X::array, adjacent>();
            const auto factors = src.view(square);
            const auto b = src2.view(vector);
            const auto x = dst.view(vector);
            if constexpr (!X::array) return solveMembers<1, adjacent, sums>(factors, pivotOrder.base, b, x, order, 0);

            const auto slice = [&](int32_t first, int32_t objects) {
                solveAll<adjacent, !A::array, sums>(factors.from(first), pivotOrder.base + (A::array ? first * order : 0), b.from(first),
                                                    x.from(first), order, objects);
            };
            const int64_t count = many.objects, work = A::array ? (order + 2) * order * count : (order + 2 * count) * order;
            if (work <= (A::array ? 1200 : 700)) slice(0, many.objects);
            else spread(many.objects, order * order * count / (16 / int64_t{sizeof(T)}), slice);
        };
        withAdjacency<T>(solveSystems, src, src2, dst);
        return vmkmOk;
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUBackSubst_mv, LUBackSubst<m, v>)
VMKM_EXPORT_ARRAYS(vmkmLUBackSubst_mva, LUBackSubst<m, va>)
VMKM_EXPORT_ARRAYS(vmkmLUBackSubst_mava, LUBackSubst<ma, va>)

}  // namespace vmkm::lu
