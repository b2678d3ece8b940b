#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/adjugates.h"
#include "solve/blocks.h"
#include "solve/elimination.h"
#include "solve/inverse4.h"

namespace vmkm::inverse {
namespace {

// The orders of additions of orders 4 to 6, other than those of closed forms of their own.
constexpr Expansions adjacent64f{
    .last3 = {"2-1+0"},
    .last4 = {"0-3+2-1"},
    .last5 = {"4-3+2-1+0"},
    .last6 = {"4-5-3+2-1+0"},
    .first3 = {"2-1+0"},
    .middle4 = {"0-3+2-1"},
    .first4 = {"3-0-2+1"},
    .middle5 = {"4-3+2-1+0"},
    .first5 = {"4-3+2-1+0"},
};
constexpr Expansions singleApart{
    .last3 = {"0-1+2"},
    .last4 = {"0-1+2-3"},
    .last5 = {"0-1+2-3+4"},
    .last6 = {"0-1+2-3+4-5"},
    .first3 = {"2-1+0"},
    .middle4 = {"0-3+2-1"},
    .first4 = {"3-0-2+1"},
    .middle5 = {"4-3+2-1+0", "4-3+2-1+0", "4-3+2+0-1", "4+2-3-1+0"},
    .first5 = {"4-3+2-1+0", "4-3+2-1+0", "4-3+2+0-1", "4+2-3-1+0"},
};
constexpr Expansions arrayApart{
    .last3 = {"0-1+2", "0+2-1"},
    .last4 = {"0-1+2-3", "0-3-1+2"},
    .last5 = {"0-1+2-3+4", "0+4-1+2-3"},
    .last6 = {"0-5-1+2-3+4"},
    .first3 = {"2-1+0"},
    .middle4 = {"2-3-1+0"},
    .first4 = {"3-2+1-0", "1-2-0+3"},
    .middle5 = {"4-3+2-1+0", "4-3+2-1+0", "4-3+2+0-1", "4+2-3-1+0"},
    .first5 = {"4-3+2-1+0", "2-3-1+0+4", "2-3+0-1+4"},
};

template <class D, bool array>
constexpr Singular singular = array&& std::is_same_v<D, PerElement> ? Singular::byLastPivot : Singular::byDeterminant;

// Inverts matrices of order n side by side.
template <class T, class D, bool array, bool adjacent, int n> constexpr auto inverter() {
    constexpr bool single = std::is_same_v<T, float>;
    if constexpr (n == 2) {
        return invert2<T, singular<D, array>>;
    } else if constexpr (n == 3) {
        if constexpr (!adjacent || (single && array && std::is_same_v<D, Standard>)) return invert3<T, 2, "0+1+2">;
        else if constexpr (single) return invert3<T, 2, "1+2+0">;
        else return invert3<T, 4, "0+2+1">;
    } else if constexpr (!adjacent && array) {
        return ByMinors<arrayApart, T>::template invert<n>;
    } else if constexpr (!adjacent) {
        return ByMinors<singleApart, T>::template invert<n>;
    } else if constexpr (n == 4) {
        constexpr int factor = single ? 2 : 4;
        return invert4<T, factor>;
    } else if constexpr (!single) {
        return ByMinors<adjacent64f, T>::template invert<n>;
    } else if constexpr (n == 5) {
        return invert5;
    } else {
        return invert6;
    }
}

// Returns lanes with singular matrices; if there are any, nothing is written.
template <auto invert, Rows rows, int n, class T, class Source, class Destination>
[[gnu::always_inline]] inline unsigned invertGroup(const Source& source, const Destination& destination) {
    Elements<Wide<T>, n> a, inverse;
    loadGroup<rows, n, T>(source, a);
    const unsigned singular = invert(a, inverse);
    if (!singular) storeGroup<rows, n, T>(inverse, destination);
    return singular;
}
template <auto invert, Rows rows, int n, class T, class Source, class Destination>
[[gnu::noinline]] unsigned invertGroupByCall(const Source& source, const Destination& destination) {
    return invertGroup<invert, rows, n, T>(source, destination);
}

template <auto invert, Rows rows, int n, class T, class Source, class Destination>
[[gnu::flatten]] vmkmStatusCode invertSideBySide(const Source source, const Destination destination, std::ptrdiff_t count) {
    vmkmStatusCode status = vmkmOk;
    for (std::ptrdiff_t first = 0, last = count - 1; first <= last;) {
        Group<fullLanes<T>> group;  // the last member takes the lanes behind it
        for (int l = 0; l < fullLanes<T>; ++l) group[l] = std::min<std::ptrdiff_t>(l, last - first);
        const auto from = groupOf(source, first, group);
        const auto to = groupOf(destination, first, group);
        unsigned singular;
        if constexpr (rows == Rows::gapless && n < 5) singular = invertGroup<invert, rows, n, T>(from, to);
        else singular = invertGroupByCall<invert, rows, n, T>(from, to);
        if (singular) status = vmkmErrSingularMatrix, last = first + std::countr_zero(singular) - 1;  // again, without it
        else first += fullLanes<T>;
    }
    return status;
}

template <class T> class InverterOfAnyOrder {
    std::ptrdiff_t order;
    T least;
    Elimination<T> elimination;

public:
    InverterOfAnyOrder(std::ptrdiff_t order, void* scratch)
        : order(order), least(tolerance<T>(order)), elimination(order, scratch, least) {}

    // The inverse is written while the matrix is still read.
    template <Singular singular, class Source, class Destination> vmkmStatusCode invert(const Source& a, const Destination& inverse) const {
        const auto whole = elimination.template run<false>(order, [&](std::ptrdiff_t i, std::ptrdiff_t j) { return load(a.at(i, j)); });
        const T determinant = whole.sign * whole.last * whole.pivots;
        if (!whole.complete) return vmkmErrSingularMatrix;
        if (singular == Singular::byLastPivot ? !(std::abs(whole.last) > least) : std::abs(determinant) <= least)
            return vmkmErrSingularMatrix;
        const T reciprocal = 1 / determinant;
        for (std::ptrdiff_t i = 0; i < order; ++i)
            for (std::ptrdiff_t j = 0; j < order; ++j) {
                const T scaled = minorWithout(a, i, j) * reciprocal;
                store(inverse.at(j, i), (i + j) % 2 ? -scaled : scaled);
            }
        return vmkmOk;
    }

private:
    // Its magnitude is never less than the tolerance.
    template <class Source> T minorWithout(const Source& a, std::ptrdiff_t row, std::ptrdiff_t column) const {
        const auto minor = elimination.template run<false>(
            order - 1, [&](std::ptrdiff_t i, std::ptrdiff_t j) { return load(a.at(i + (i >= row), j + (j >= column))); });
        if (!(std::abs(minor.last) > least)) return least;
        return minor.last * minor.sign * (minor.complete ? minor.pivots : least);
    }
};

template <class T, class Source, class Destination>
vmkmStatusCode invertOrder1(const Source& source, const Destination& destination, std::ptrdiff_t count) {
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const T element = load(source.member(k).at(0, 0));
        if (!(std::abs(element) > tolerance<T>(1))) return vmkmErrSingularMatrix;
        store(destination.member(k).at(0, 0), 1 / element);
    }
    return vmkmOk;
}

constexpr WorkLimits limits{{3600, 2500}, {2500}, {2500}, {2500}, {2500}};

template <class X> struct Inverse {
    using Many = std::conditional_t<X::array, Count, Once>;

    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                         typename X::template Operand<D, T> dst, SquareShape shape, Many count) {
        using enum Check;
        if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, count}, src, scratch, dst)) return failure;

        const int64_t order = shape.order;
        const auto source = src.view(shape);
        const auto destination = dst.view(shape);
        if (order == 1) return invertOrder1<T>(source, destination, count.objects);

        bool adjacent = false;
        if constexpr (!std::is_same_v<D, PerElement>) adjacent = src.elemStride == sizeof(T) && dst.elemStride == sizeof(T);
        const auto slice = [&](int32_t first, int32_t objects, void* memory) -> vmkmStatusCode {
            const auto a = source.from(first);
            const auto x = destination.from(first);
            const auto sideBySide = [&]<int n>() {
                if constexpr (!std::is_same_v<D, PerElement>)
                    if (adjacent) {
                        constexpr auto invert = inverter<T, D, X::array, true, n>();
                        if (src.rowStride == n * sizeof(T) && dst.rowStride == n * sizeof(T))
                            return invertSideBySide<invert, Rows::gapless, n, T>(a, x, objects);
                        return invertSideBySide<invert, Rows::adjacent, n, T>(a, x, objects);
                    }
                return invertSideBySide<inverter<T, D, X::array, false, n>(), Rows::apart, n, T>(a, x, objects);
            };
            const auto oneByOne = [&]() -> vmkmStatusCode {
                const InverterOfAnyOrder<T> inverter(order, memory);
                for (int32_t k = 0; k < objects; ++k)
                    if (const auto failure = inverter.template invert<singular<D, X::array>>(a.member(k), x.member(k))) return failure;
                return vmkmOk;
            };
            return withOrder(order, sideBySide, oneByOne);
        };
        if constexpr (X::array)
            if (2 * order * count.objects > limits.of<T, D>().when(adjacent)) {
                const double nanoseconds = (order <= 6 ? 0.25 : order * order / 6.0) * (order * order * order) * count.objects;
                return spread(count.objects, static_cast<int64_t>(std::min(nanoseconds, 1e18)),
                              {scratch.base, sizeof(T) * order * (order + 1)}, slice);
            }
        return slice(0, count.objects, scratch.base);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmInvert_m, Inverse<m>)
VMKM_EXPORT_ARRAYS(vmkmInvert_ma, Inverse<ma>)

}  // namespace vmkm::inverse

bool vmkm::invert4x4(const double* matrix, double* inverse) {
    using namespace vmkm::inverse;
    Elements<Wide<double>, 4> a, x;
    for (int e = 0; e < 16; ++e) a.all[e] = inAllLanes(load(matrix + e));
    if (invert4<double, 4>(a, x)) return false;
    for (int e = 0; e < 16; ++e) store(inverse + e, double{x.all[e][0]});
    return true;
}
