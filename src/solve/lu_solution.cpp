#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/lu_substitution.h"
#include "solve/small_systems.h"

namespace vmkm {
namespace {

template <class T, bool array> constexpr LongSums longSums(Elements elements) {
    constexpr int lanes = fullLanes<T>;
    if (elements == Elements::scattered) return lanes == 4 ? LongSums{4, 4, 2} : LongSums{8, 4, 2};
    if (array) return elements == Elements::adjacent ? LongSums{8, 8} : LongSums{2, 2};
    if (elements == Elements::adjacent) return {8, 8, lanes};
    return {8, lanes == 4 ? 8 : 4};
}

// Solves systems of small order, each with its own factors.
struct SmallLUSolution {
    template <int n, class B, class X, class M, class Pivots>
    vmkmStatusCode operator()(Constant<n>, bool, const B& b, const X& to, const M& factors, const Pivots& pivotOrder) const {
        using T = typename X::Element;
        Side<T, X::lanes> rows[n][n], x[n];
        for (int i = 0; i < n; ++i) {
            const auto row = [&](int l) { return load(pivotOrder.bases[l] + i); };
            loadRow<n>(rows[i], factors, row);
            load<1, X::lanes, T>(x + i, [&](int l, int) { return b[l].at(0, row(l)); });
        }
        substitute<n>(x, rows, [](const auto& y, const auto& pivot) { return y / pivot; });
        storeRow<n>(x, to, 0);
        return vmkmOk;
    }
};

// The same with the factors of one matrix, which are read once.
template <class T> struct SharedLUSolution {
    using Reader = SharedLUSolution;
    template <int lanes> struct Factors {
        Squares<T, lanes> rows;  // in the order of the pivots, with the reciprocals of these
        int32_t pivotOrder[largestOrder];
    };

    static constexpr int columns(int, int order) { return order; }

    template <int n, class M, class Pivots>
    static void load(Constant<n>, Factors<M::lanes>& factors, const M& from, const Pivots& pivotOrder) {
        for (int i = 0; i < n; ++i) {
            factors.pivotOrder[i] = vmkm::load(pivotOrder.bases[0] + i);
            loadRow<n>(factors.rows[i], from, factors.pivotOrder[i]);
            factors.rows[i][i] = 1 / factors.rows[i][i];
        }
    }
    template <int n, class B, class X> static void solve(Constant<n>, const Factors<X::lanes>& factors, const B& b, const X& to) {
        Side<T, X::lanes> x[n], stored[n];
        loadRow<n>(stored, b, 0);
        for (int i = 0; i < n; ++i) x[i] = stored[factors.pivotOrder[i]];
        substitute<n>(x, factors.rows, [](const auto& y, const auto& reciprocal) { return y * reciprocal; });
        storeRow<n>(x, to, 0);
    }
};

template <class A, class X> struct LUSolution {
    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<const int32_t> pivotOrder,
                                         typename X::template Operand<D, const T> src2, typename X::template Operand<D, T> dst,
                                         SquareShape shape, CountOf<X> many) {
        using enum Check;
        if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, many}, src, pivotOrder, src2, dst))
            return failure;

        const int64_t order = shape.order, count = many.objects;
        const auto run = [&]<Elements elements>() {
            const auto slice = [&](int32_t first, int32_t objects, void*) {
                const auto factors = src.view(shape).from(A::array ? first : 0);
                const auto pivots = pivotOrder.view(Length{shape.order}).from(A::array ? first : 0);
                const auto b = src2.view(Length{shape.order}).from(first);
                const auto x = dst.view(Length{shape.order}).from(first);
                if (isSmall(order)) {
                    if constexpr (X::array && !A::array)
                        return solveSmall<SharedLUSolution<T>, fullLanes<T>, elements, true>(order, objects, b, x, factors, pivots);
                    else if (A::array && elements == Elements::adjacent && order == 3)
                        return quicklySideBySide<fullLanes<T>, elements, 3>(order, objects, SmallLUSolution{}, b, x, factors, pivots);
                    else return sideBySideOrAlone<elements>(order, objects, SmallLUSolution{}, b, x, factors, pivots);
                }
                for (int k = 0; k < objects; ++k)
                    substituteAny<longSums<T, X::array>(elements), elements, T>(factors.member(k), pivots.member(A::array ? k : 0).base,
                                                                                b.member(k), x.member(k), order);
                return vmkmStatusCode{vmkmOk};
            };
            const int64_t work = A::array ? (order + 2) * order * count : (order + 2 * count) * order;
            return inSlices(many, work, A::array ? 1200 : 700, order * order * count / (16 / int64_t{sizeof(T)}), {}, slice);
        };
        return withElements<T>(run, src, src2, dst);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUBackSubst_mv, LUSolution<m, v>)
VMKM_EXPORT_ARRAYS(vmkmLUBackSubst_mva, LUSolution<m, va>)
VMKM_EXPORT_ARRAYS(vmkmLUBackSubst_mava, LUSolution<ma, va>)

}  // namespace vmkm
