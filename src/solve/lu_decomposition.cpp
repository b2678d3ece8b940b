#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/lu_elimination.h"

namespace vmkm::lu {
namespace {

constexpr int64_t limit = 1000;

// Factors matrices side by side. Several are left alone if one of them is singular: then each has to be factored by itself. Of a single
// one, the rows that are done are stored, unless each of its elements has a pointer.
template <int lanes, int n, class Source, class Destination>
[[gnu::noinline]] vmkmStatusCode factor(const Source& src, int32_t* pivotOrder, const Destination& dst) {
    using T = typename Destination::Element;
    Elimination<T, n, lanes> elimination;
    for (int i = 0; i < n; ++i) loadRow<n, lanes, T>(elimination.rows[i], src, [i](int) { return i; });
    const int done = lanes == 1 ? elimination.run() : runShared(elimination);
    if (lanes > 1 && done < n) return vmkmErrSingularMatrix;

    const auto row = [&](int k, [[maybe_unused]] int l) {
        if constexpr (lanes == 1) return elimination.pivotOrder[k];
        else return Index<T>{elimination.pivotOrder[k][l]};
    };
    for (int l = 0; l < lanes; ++l)
        for (int k = 0; k < n; ++k) store(pivotOrder + l * n + k, static_cast<int32_t>(row(k, l)));
    if (std::is_same_v<Destination, Apart<T, lanes>> && done < n) return vmkmErrSingularMatrix;
    for (int k = 0; k < n; ++k) {
        if (lanes == 1 && k == done) return vmkmErrSingularMatrix;
        storeRow<n, lanes, T>(elimination.rows[k], dst, [&](int l) { return row(k, l); });
    }
    return vmkmOk;
}

template <int lanes, class S, class D>
constexpr auto kernels = std::array{factor<lanes, 3, S, D>, factor<lanes, 4, S, D>, factor<lanes, 5, S, D>, factor<lanes, 6, S, D>};

// Whether one of these destinations is the source of a later object, which then has to wait.
template <int lanes, class Source, class Destination> bool areChained(const Source& src, const Destination& dst) {
    bool chained = false;
    for (int later = 1; later < lanes; ++later)
        for (int l = 0; l < later; ++l) chained |= dst.at(l, 0, 0) == src.at(later, 0, 0);
    return chained;
}

// Factors matrices of any order, `lanes` from the first on.
template <int lanes, bool adjacent, class Source, class Destination>
[[gnu::always_inline]] inline vmkmStatusCode factorMembers(const Source& source, int32_t* pivotOrder, const Destination& destination,
                                                           std::ptrdiff_t order, std::ptrdiff_t first) {
    pivotOrder += first * order;
    if (lanes == 1 && !hasKernel(order))
        return eliminate<typename Destination::Element>(Objects<Source, 1, adjacent>(source, first), pivotOrder,
                                                        Objects<Destination, 1, adjacent>(destination, first), order);

    using S = Objects<Source, lanes, adjacent && (lanes > 1)>;  // one matrix is read element by element in any case
    using D = Objects<Destination, lanes, adjacent && (lanes > 1)>;
    const S src(source, first);
    const D dst(destination, first);
    if (areChained<lanes>(src, dst)) return vmkmErrSingularMatrix;
    return kernels<lanes, S, D>[order - smallest](src, pivotOrder, dst);
}
template <bool adjacent, class Source, class Destination>
[[gnu::noinline]] vmkmStatusCode factorAll(const Source& source, int32_t* pivotOrder, const Destination& destination, std::ptrdiff_t order,
                                           std::ptrdiff_t count) {
    const auto step = [&]<int lanes>(std::ptrdiff_t first) {
        return factorMembers<lanes, adjacent>(source, pivotOrder, destination, order, first);
    };
    return hasKernel(order) ? inGroupsUntilFailure<fullLanes<typename Destination::Element>>(count, step)
                            : inGroupsUntilFailure<1>(count, step);
}

template <class A> struct LUDecomposition {
    using Many = std::conditional_t<A::array, Count, Once>;

    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<int32_t> pivotOrder,
                                         typename A::template Operand<D, T> dst, SquareShape square, Many many) {
        using enum Check;
        if (const vmkmStatusCode failure =
                Checks<nulls, counts, sizes, strides, offsets>::failure({square.order > 0, many.objects}, src, pivotOrder, dst))
            return failure;

        const std::ptrdiff_t order = square.order;
        const auto factorMatrices = [&](auto adjacent) {
            const auto source = src.view(square);
            const auto destination = dst.view(square);
            if constexpr (!A::array) return factorMembers<1, adjacent>(source, pivotOrder.base, destination, order, 0);

            const auto slice = [&](int32_t first, int32_t objects, void*) {
                return factorAll<adjacent>(source.from(first), pivotOrder.base + first * order, destination.from(first), order, objects);
            };
            const int64_t elements = order * order * many.objects;
            if (elements <= limit) return slice(0, many.objects, nullptr);
            return spread(many.objects, elements * order / (32 / int64_t{sizeof(T)}), Scratch{}, slice);
        };
        return withAdjacency<T>(factorMatrices, src, dst);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUDecomp_m, LUDecomposition<m>)
VMKM_EXPORT_ARRAYS(vmkmLUDecomp_ma, LUDecomposition<ma>)

}  // namespace vmkm::lu
