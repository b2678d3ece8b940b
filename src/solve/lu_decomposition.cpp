#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/lu_elimination.h"
#include "solve/small_orders.h"

namespace vmkm {
namespace {

constexpr int32_t limit = 1000;

// Whether one of these destinations is the source of a later matrix, which then has to wait.
template <class Source, class Destination> bool areChained(const Source& src, const Destination& dst) {
    bool chained = false;
    for (int later = 1; later < Source::lanes; ++later)
        for (int l = 0; l < later; ++l) chained |= dst[l].at(0, 0) == src[later].at(0, 0) && dst[l].at(0, 0) != dst[later].at(0, 0);
    return chained;
}

// Of a singular matrix, the rows that are done are stored, unless each of its elements has a pointer.
struct SmallLUDecomposition {
    template <int n, class Source, class Pivots, class Destination>
    vmkmStatusCode operator()(Constant<n>, bool alone, const Source& src, const Pivots& pivotOrder, const Destination& dst) const {
        constexpr int lanes = Source::lanes;
        if (!alone && areChained(src, dst)) return vmkmErrSingularMatrix;
        PivotedRows<typename Source::Element, n, lanes> matrices;
        for (int i = 0; i < n; ++i) loadRow<n>(matrices.rows[i], src, i);
        const int done = lanes == 1 && n < 5 ? matrices.eliminate() : eliminateByCall(matrices);
        if (done < n && !alone) return vmkmErrSingularMatrix;

        const auto row = [&](int k, int l) { return numberOf(l, matrices.pivotOrder[k]); };
        for (int l = 0; l < lanes; ++l)
            for (int k = 0; k < n; ++k) store(pivotOrder.bases[l] + k, static_cast<int32_t>(row(k, l)));
        if (Source::elements == Elements::scattered && done < n) return vmkmErrSingularMatrix;
        for (int k = 0; k < n; ++k) {
            if (k == done) return vmkmErrSingularMatrix;
            storeRow<n>(matrices.rows[k], dst, [&](int l) { return row(k, l); });
        }
        return vmkmOk;
    }
};

template <class A> struct LUDecomposition {
    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<int32_t> pivotOrder,
                                         typename A::template Operand<D, T> dst, SquareShape shape, CountOf<A> many) {
        using enum Check;
        if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, many}, src, pivotOrder, dst))
            return failure;

        const int64_t order = shape.order, work = order * order * many.objects;
        const auto run = [&]<Elements elements>() {
            const auto slice = [&](int32_t first, int32_t objects, void*) {
                const auto source = src.view(shape).from(first);
                const auto pivots = pivotOrder.view(Length{shape.order}).from(first);
                const auto destination = dst.view(shape).from(first);
                if (isSmall(order)) return sideBySideOrAlone<elements>(order, objects, SmallLUDecomposition{}, source, pivots, destination);
                return oneByOne(objects, [&](int k) {
                    return eliminate<elements, T>(source.member(k), pivots.member(k).base, destination.member(k), order);
                });
            };
            return inSlices(many, work, limit, work * order / (32 / int64_t{sizeof(T)}), {}, slice);
        };
        return withElements<T>(run, src, dst);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUDecomp_m, LUDecomposition<m>)
VMKM_EXPORT_ARRAYS(vmkmLUDecomp_ma, LUDecomposition<ma>)

}  // namespace vmkm
