#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"
#include "solve/adjugates.h"
#include "solve/blocks.h"
#include "solve/elimination.h"
#include "solve/inverse4.h"
#include "solve/small_orders.h"
#include "solve/small_squares.h"

namespace vmkm {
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

template <bool array, Elements elements>
constexpr Singular singular = array&& elements == Elements::scattered ? Singular::byLastPivot : Singular::byDeterminant;

// Inverts matrices of order n side by side.
template <class T, class Value, bool array, Elements elements, int n> constexpr auto inverter() {
    constexpr bool single = std::is_same_v<T, float>, adjacent = elements == Elements::adjacent;
    if constexpr (n == 2) {
        return invert2<T, singular<array, elements>, Value>;
    } else if constexpr (n == 3) {
        if constexpr (!adjacent) return invert3<T, 2, "0+1+2", Value>;
        else if constexpr (single) return invert3<T, 2, "1+2+0", Value>;
        else return invert3<T, 4, "0+2+1", Value>;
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

// Machine code that several kernels share.
template <auto invert, class Squares> [[gnu::noinline]] bool invertByCall(Squares& a, Squares& inverse) { return invert(a, inverse); }

template <bool array, bool gapless> struct SmallInverses {
    bool inOrder;  // order 3 in single precision: the determinant's terms are added from the first to the last

    template <int n, class Source, class Destination>
    [[gnu::always_inline]] vmkmStatusCode operator()(Constant<n>, bool, const Source& source, const Destination& destination) const {
        using T = typename Source::Element;
        constexpr Elements elements = Source::elements;
        using Value = Side<T, Source::lanes>;
        constexpr auto invert = inverter<T, Value, array, elements, n>();
        SquareOf<Value, n> a, inverse;
        loadSquares<gapless>(a, source);
        bool regular;
        if constexpr (n > 4 || (n == 4 && elements != Elements::adjacent)) regular = invertByCall<invert>(a, inverse);
        else if constexpr (n == 3 && std::is_same_v<T, float>) regular = inOrder ? invert3<T, 2, "0+1+2">(a, inverse) : invert(a, inverse);
        else regular = invert(a, inverse);
        if (!regular) return vmkmErrSingularMatrix;
        storeSquares<gapless>(inverse, destination);
        return vmkmOk;
    }
};

[[gnu::noinline]] vmkmStatusCode invertSingle4x4(const Matrix<const float>& src, const Matrix<float>& dst) {
    Vector<float, 4> rows[4];
    for (int i = 0; i < 4; ++i) rows[i] = loadWhole<Vector<float, 4>>(src.at(i, 0));
    const Inverse4 inverse(rows);
    if (magnitude(inverse.determinant) < tolerance<float>(4)) return vmkmErrSingularMatrix;
    for (int i = 0; i < 4; ++i) _mm_storeu_ps(dst.at(i, 0), inverse.row[i]);
    return vmkmOk;
}

template <class T> class InverterOfAnyOrder {
    std::ptrdiff_t order;
    T least;
    Elimination<T> elimination;

public:
    InverterOfAnyOrder(std::ptrdiff_t order, void* scratch)
        : order(order), least(tolerance<T>(order)), elimination(order, scratch, least) {}

    // The inverse is written while the matrix is still read.
    template <Singular singular, class Source, class Destination>
    [[gnu::noinline]] vmkmStatusCode invert(const Source a, const Destination inverse) const {
        const auto whole = elimination.template run<false>(order, [&](std::ptrdiff_t i, std::ptrdiff_t j) { return load(a.at(i, j)); });
        const T determinant = whole.sign * whole.last * whole.pivots;
        if (!whole.complete) return vmkmErrSingularMatrix;
        if (singular == Singular::byLastPivot ? !(magnitude(whole.last) > least) : magnitude(determinant) <= least)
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
    template <class Source> T minorWithout(const Source a, std::ptrdiff_t row, std::ptrdiff_t column) const {
        const auto minor = elimination.template run<false>(
            order - 1, [&](std::ptrdiff_t i, std::ptrdiff_t j) { return load(a.at(i + (i >= row), j + (j >= column))); });
        if (!(magnitude(minor.last) > least)) return least;
        return minor.last * minor.sign * (minor.complete ? minor.pivots : least);
    }
};

constexpr WorkLimits limits{{3600, 2500}, {2500}, {2500}, {2500}, {2500}};

template <class X> struct Inverse {
    template <class T, class D>
    [[gnu::flatten]] static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Dense<T> scratch,
                                                          typename X::template Operand<D, T> dst, SquareShape shape, CountOf<X> many) {
        using enum Check;
        if (const auto failure = Checks<nulls, counts, sizes, strides, offsets>::failure({shape, many}, src, scratch, dst)) return failure;

        const int64_t order = shape.order;
        const auto source = src.view(shape);
        const auto destination = dst.view(shape);
        if (order == 1)
            return oneByOne(many.objects, [&](int k) -> vmkmStatusCode {
                const T element = load(source.member(k).at(0, 0));
                if (!(magnitude(element) > tolerance<T>(1))) return vmkmErrSingularMatrix;
                store(destination.member(k).at(0, 0), 1 / element);
                return vmkmOk;
            });

        const auto run = [&]<Elements elements>() {
            const auto slice = [&](int32_t first, int32_t objects, void* memory) {
                const auto a = source.from(first);
                const auto x = destination.from(first);
                constexpr int lanes = fullLanes<T>;
                constexpr bool array = X::array || elements == Elements::adjacent, inOrder = X::array && std::is_same_v<D, Standard>;
                const SmallInverses<array, false> kernel{inOrder};
                if constexpr (X::array) {
                    if constexpr (elements == Elements::adjacent)
                        if (order <= 3 && areGapless(order, a, x))
                            return quicklySideBySide<lanes, elements, 3>(order, objects, SmallInverses<array, true>{inOrder}, a, x);
                    if (order == 2) return quicklySideBySide<lanes, elements, 2>(order, objects, kernel, a, x);
                } else {  // with nothing to fill the other lanes
                    if (order <= 3) return quicklySideBySide<1, elements, 3>(order, objects, kernel, a, x);
                    if constexpr (elements == Elements::adjacent && std::is_same_v<T, float>)
                        if (order == 4) return invertSingle4x4(a.member(0), x.member(0));
                }
                if (isSmall(order)) return sideBySide<lanes, elements>(order, objects, kernel, a, x);
                const InverterOfAnyOrder<T> inverter(order, memory);
                return oneByOne(objects,
                                [&](int k) { return inverter.template invert<singular<X::array, elements>>(a.member(k), x.member(k)); });
            };
            const double nanoseconds = (order <= 6 ? 0.25 : order * order / 6.0) * (order * order * order) * many.objects;
            const Scratch memory{scratch.base, sizeof(T) * order * (order + 1)};
            return inSlices(many, 2 * order * many.objects, limits.of<T, D>().when(elements == Elements::adjacent),
                            static_cast<int64_t>(std::min(nanoseconds, 1e18)), memory, slice);
        };
        return withElements<T>(run, src, dst);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmInvert_m, Inverse<m>)
VMKM_EXPORT_ARRAYS(vmkmInvert_ma, Inverse<ma>)

}  // namespace vmkm
