#include <optional>

#include "reduce/frobnorm_sums.h"
#include "reduce/reduce.h"

// Which matrices add up their squares in which way. norms(sumOf) writes the norms of all of them, roots of sumOf(squares).
namespace vmkm::reduce {
namespace {

struct Layout {
    Shape shape;
    bool isOneRow;  // the next row begins where one more element of this row would
    bool aligned;   // all rows are on 16-byte boundaries if the first one is

    int order() const { return shape.width == shape.height ? shape.width : 0; }  // 0 if they are not square
};

template <class View> Layout layoutOf(const View& matrices, const Shape& shape) {
    Layout layout{shape, false, false};
    if constexpr (requires { matrices.rowStride; }) layout.isOneRow = matrices.rowStride == shape.width * matrices.elemStride;
    if constexpr (isStandard<View>) layout.aligned = matrices.objStride % 16 == 0 && matrices.rowStride % 16 == 0;
    return layout;
}

// Calls use(height, width) for a sum that takes a matrix as one row where it is one.
template <class Use> void withRows(const Layout& layout, const Use& use) {
    if (layout.isOneRow) use(Constant<1>{}, layout.shape.elements());
    else use(layout.shape.height, layout.shape.width);
}

// The same for arrays. Single rows take up to 1.7 times as long if their size is no constant: so it is one up to 6x3. Larger ones would
// gain a sixth at most, and those of 28 elements or more take up to 5 times as long.
template <class Use> void withRowsOfMany(const Layout& layout, const Use& use) {
    const auto useAsOneRow = [&](auto elements) { use(Constant<1>{}, elements); };
    if (!layout.isOneRow || !withConstant<1, 18>(layout.shape.elements(), useAsOneRow)) withRows(layout, use);
}

// ---- Single matrices

template <class Norms> void normsOfSingleAdjacentFloats(const Norms& norms, const Layout& layout) {
    const int order = layout.order();
    if (order == 2) return norms(sumOfAll<2, "(0+1)+(2+3)">);
    if (order == 3) return norms(sumOfColumns<3, "0+1+2", "0+1+2">);
    if (order == 4) return norms(sumOfColumns<4, "(0+1)+(2+3)", "(0+2)+(1+3)">);
    if (order == 5) return norms(sumOfColumns<5, "(0+1)+(2+3)+4", "(0+2)+(1+3)+4">);
    withRows(layout, [&](auto height, auto width) { norms(sumInLanes<"(0+2)+(1+3)">(height, width)); });
}
template <class Norms> void normsOfSingleStridedFloats(const Norms& norms, const Layout& layout) {
    const int order = layout.order();
    if (order == 2) return norms(sumOfAll<2, "(0+1)+(2+3)">);
    if (order == 3) return norms(sumOfColumns<3, "0+1+2", "0+1+2">);
    if (order == 4) return norms(sumOfColumns<4, "0+1+2+3", "(0+1)+(2+3)">);
    if (order == 5) return norms(sumOfAll<5, "((0+5+4+a+f+e+k+o)+(1+6+9+b+g+j+l))+((2+7+c+h+m)+(3+8+d+i+n))">);
    withRows(layout, [&](auto height, auto width) { norms(sumInLanes<"(0+1)+(2+3)">(height, width)); });
}
template <class Norms> void normsOfSingleDoubles(const Norms& norms, const Layout& layout) {
    norms(sumInSteps<Stepping{8, 8}>(layout.shape.height, layout.shape.width));
}

// ---- Arrays of matrices with adjacent elements, in the standard description

template <class Norms> void normsOfAdjacentFloats(const Norms& norms, const Layout& layout) {
    const int order = layout.order();
    if (order == 3) return norms(sumByGroup(sumOfAll<3, "(((0+1)+8)+(2+3))+((4+5)+(6+7))">, sumOfColumns<3, "0+1+2", "0+1+2">));
    if (order == 4) return norms(sumByGroup(sumOfColumns<4, "(0+1)+(2+3)", "(0+1)+(2+3)">, sumOfColumns<4, "(0+1)+(2+3)", "(0+2)+(1+3)">));
    if (order == 5) return norms(sumOfColumns<5, "(0+1)+(2+3)+4", "(0+2)+(1+3)+4">);
    if (order == 6 && layout.aligned) return norms(sumOf6x6Floats<true>);
    if (order == 6) return norms(sumOf6x6Floats<false>);
    withRowsOfMany(layout, [&](auto height, auto width) { norms(sumInLanes<"(0+2)+(1+3)">(height, width)); });
}
template <class Norms> void normsOfAdjacentDoubles(const Norms& norms, const Layout& layout) {
    const int order = layout.order();
    if (order == 3) return norms(sumByGroup(sumOfAll<3, "(((0+1)+8)+(2+5))+((3+4)+(6+7))">, sumOfColumns<3, "0+1+2", "0+2+1">));
    if (order == 4) return norms(sumOfEvenAndOdd<4, "((0+1)+(2+3))+((4+5)+(6+7))">);
    if (order == 5) return norms(sumOfColumns<5, "(0+1)+(2+3)+4", "(0+1)+(2+3)+4">);
    if (order == 6) return norms(sumOfEvenAndOdd<6, "((((0+1)+(2+3))+(g+h))+((4+5)+(6+7)))+(((8+9)+(a+b))+((c+d)+(e+f)))">);
    withRowsOfMany(layout, [&](auto height, auto width) { norms(sumInLanes<"0+1">(height, width)); });
}

// ---- Other arrays with strides

// Rows of three, four, five and six squares: `oneRow` if the matrix is one in memory (Layout::isOneRow), else `separate`. `asLonger` ones
// add up as longer rows do.
struct ShortRows {
    OntoSum separate, oneRow;
};
using RowTable = std::array<std::optional<ShortRows>, 4>;
constexpr std::nullopt_t asLonger = std::nullopt;

constexpr RowTable adjacentRows = {
    asLonger,
    ShortRows{.separate = {"0+1+2+3+4", "0+(1+2+3+4)"}, .oneRow = {"0+(1+2+3+4)", "0+(1+2+3+4)"}},
    ShortRows{.separate = {"0+1+2+3+4+5", "0+(1+2+3+4+5)"}, .oneRow = {"0+5+1+2+3+4", "0+(5+1+2+3+4)"}},
    ShortRows{.separate = {"0+1+2+3+4+5+6", "0+(1+2+3+4+5+6)"}, .oneRow = {"0+6+1+2+3+4+5", "0+(6+1+2+3+4+5)"}},
};
constexpr RowTable stridedRows = {
    asLonger,
    ShortRows{.separate = {"0+1+2+3+4"}, .oneRow = {"0+(1+2+3+4)"}},
    ShortRows{.separate = {"0+1+2+3+4+5"}, .oneRow = {"0+5+1+2+3+4"}},
    ShortRows{.separate = {"0+1+2+3+4+5+6"}, .oneRow = {"0+6+1+2+3+4+5"}},
};
constexpr RowTable stridedRowsOfDoublePointers = {
    ShortRows{.separate = {"0+1+2+3", "0+(1+2+3)", "0+1+2+3"}, .oneRow = {"0+1+2+3", "0+(1+2+3)"}},
    ShortRows{.separate = {"0+1+2+3+4"}, .oneRow = {"0+4+1+2+3"}},
    ShortRows{.separate = {"0+1+2+3+4+5"}, .oneRow = {"0+5+1+2+3+4"}},
    ShortRows{.separate = {"0+1+2+3+4+5+6"}, .oneRow = {"0+6+1+2+3+4+5"}},
};

template <class T, class D, bool adjacent> constexpr RowTable tableOfRows() {
    if (adjacent) return adjacentRows;
    if (std::is_same_v<T, double> && std::is_same_v<D, PerObject>) return stridedRowsOfDoublePointers;
    return stridedRows;
}

template <class T, class D, bool adjacent, class Norms> void normsOfOthers(const Norms& norms, const Layout& layout) {
    if (layout.order() == 3) return norms(sumOfAll<3, "0+1+2+4+3+5+8+6+7">);

    // Returns whether rows of this width have additions of their own.
    const auto normsOfShortRows = [&]<int width>(Constant<width>) {
        constexpr std::optional<ShortRows> rows = tableOfRows<T, D, adjacent>()[width - 3];
        if constexpr (rows == asLonger) {
            return false;
        } else {
            if (layout.isOneRow) norms(sumOfRows<width, rows->oneRow>(layout.shape.height));
            else norms(sumOfRows<width, rows->separate>(layout.shape.height));
            return true;
        }
    };
    if (withConstant<3, 6>(layout.shape.width, normsOfShortRows)) return;

    if constexpr (adjacent) {
        withRowsOfMany(layout, [&](auto height, auto width) { norms(sumInWideSteps(height, width)); });
    } else {
        constexpr Stepping steps{8, std::is_same_v<T, float> ? 8 : 4};
        withRows(layout, [&](int height, std::ptrdiff_t width) { norms(sumInSteps<steps>(height, width)); });
    }
}

// ---- Pointers per element

template <class X, class T, class Norms> void normsOfPerElement(const Norms& norms, const Layout& layout) {
    constexpr int lanes = fullLanes<T>;
    constexpr Stepping steps = X::array ? Stepping{lanes, lanes} : Stepping{8, 2 * lanes};
    if (X::array && layout.order() == 3) return norms(sumOfAll<3, "0+1+2+3+4+5+6+7+8">);
    const auto ofOrder = [&](auto order) { norms(sumOfPairs<steps>(Constant<order * order>())); };
    if (!X::array || !withConstant<2, 6>(layout.order(), ofOrder)) norms(sumOfPairs<steps>(layout.shape.elements()));
}

// ---- The functions

constexpr WorkLimits limits{.standard32f = {2500, 1800},
                            .standard64f = {1800, 1500},
                            .perObject32f = {1600},
                            .perObject64f = {1600},
                            .perElement32f = {1500},
                            .perElement64f = {2500}};

template <class X> struct FrobNorm {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, Shape shape, Dense<T> dst, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const int32_t all = count.members;  // a constant if it is 1: then the kernel has no copy, which takes up to half of such a call
        const auto kernel = [=]<Elements elements>(auto members, Scratch, const auto& results, const auto& matrices) {
            constexpr bool adjacent = elements == Elements::adjacent, isFloat = std::is_same_v<T, float>;
            const Squared squares{knownArray(matrices)};
            const auto norms = [&](const auto& sumOf) {
                if constexpr (X::array && isFloat && elements == Elements::strided)  // of doubles, whole registers save no time
                    if (matrices.rowStride == sizeof(T))
                        return reduceInGroups<Result::root, Neighbours::inColumns>(results.base, members, squares, sumOf);
                if constexpr (X::array && adjacent)
                    if (comeFromMemory<T>(shape.elements(), all))
                        return reduceInTurn<Result::root>(results.base, members, squares, sumOf);
                reduceMembers<Result::root, elements>(results.base, members, squares, sumOf);
            };
            const Layout layout = layoutOf(matrices, shape);
            if constexpr (elements == Elements::perElement) normsOfPerElement<X, T>(norms, layout);
            else if constexpr (!X::array && !isFloat) normsOfSingleDoubles(norms, layout);
            else if constexpr (!X::array && adjacent) normsOfSingleAdjacentFloats(norms, layout);
            else if constexpr (!X::array) normsOfSingleStridedFloats(norms, layout);
            else if constexpr (!adjacent || !std::is_same_v<D, Standard>) normsOfOthers<T, D, adjacent>(norms, layout);
            else if constexpr (isFloat) normsOfAdjacentFloats(norms, layout);
            else normsOfAdjacentDoubles(norms, layout);
        };
        const Work work = workOn<T>(shape.elements() * count.members, limits.of<T, D>());
        return forMembers<T>(count, work, noScratch, kernel, dst.view(Length{1}), src.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmFrobNorm_m, FrobNorm<m>)
VMKM_EXPORT_ARRAYS(vmkmFrobNorm_ma, FrobNorm<ma>)

}  // namespace vmkm::reduce
