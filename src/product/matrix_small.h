#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "frame/views.h"
#include "product/matrix_additions.h"

// Products of small matrices with adjacent elements, d[k] = a[k] b[k]: the rows of b[k] stay in registers while those of a[k] pass.
//
// One kernel serves every shape. It is compiled for each number of terms in a sum, up to `mostTerms`, and of columns; wider products go in
// blocks of columns. To make more shapes small, make `mostTerms` larger: each term more takes 36 KB and 3 seconds to compile. A shape that
// deserves a kernel of its own gets it as few rows do: a table, and a line in `multiplyRows`, where most products of one column arrive
// transposed, as one row. Squares have theirs in matrix_squares.h. More terms go to matrix_large.h, and so do products whose last rows have
// steps of their own, 9x9 for one: see `multiplyAdjacent`. Where elements lie apart, matrix_apart.h chooses.
//
// All of a block of b[k] is read before d[k] is written, and row i of a[k] before row i of d[k]. So squares up to order 6, which take one
// block, work in place: d may lie on b, even if that is used transposed, and on an a that is used as stored.
namespace vmkm::product {

constexpr int mostTerms = 9;                                            // of a sum
constexpr int fewTerms = 6;                                             // with more, one kernel serves strides and pointers
template <class T> constexpr int mostColumns = sizeof(T) == 4 ? 8 : 6;  // of a block

constexpr int mostInPlace = 6;  // the largest order of squares that work in place
static_assert(std::min({mostTerms, mostColumns<float>, mostColumns<double>}) >= mostInPlace);

// Where elements are adjacent: in the rows of b and d; in the columns of b, which is used transposed, and the rows of d; or not in every
// operand.
enum class FactorLayout { rows, columnsOfB, apart };
template <class T, class Factor> FactorLayout layoutOf(bool adjacent, const Factor& b) {
    if (!adjacent) return FactorLayout::apart;
    return b.elemStride == sizeof(T) ? FactorLayout::rows : FactorLayout::columnsOfB;
}

// How many products, of how many rows and columns. The sums of the first `stepped` rows go in steps of a register, the others in turn.
struct Extent {
    std::ptrdiff_t count, rows, columns, stepped;
};

// Of fewer terms, sums in steps of a register have the same additions as sums in turn.
constexpr int leastStepped = 4;

// Loads `inner` rows of b into registers.
template <FactorLayout layout, int inner, class T, int most, class Factor>
void loadRows(InRegisters<T, most>* rows, const Factor& b, std::ptrdiff_t columns) {
    using Row = InRegisters<T, most>;
    if constexpr (layout == FactorLayout::rows) {
        for (int l = 0; l < inner; ++l) rows[l] = Row::load(b.at(l, 0), columns);
    } else if constexpr (layout == FactorLayout::apart) {
        Factor from = b;
        for (int l = 0; l < inner; ++l, toNextRow(from)) rows[l] = Row::gather([&](int j) { return from.at(0, j); });
    } else {  // as many columns at a time as a register has lanes, transposed there; a constant r keeps them in registers
        // The last of an odd number of columns goes into both lanes, of which the first is stored over: to transpose it with the column
        // before takes 1.1 times as long.
        constexpr bool oneIsLeft = Row::lanes == 2 && most > 2 && most % 2 == 1;
        if constexpr (oneIsLeft)
            for (int l = 0; l < inner; ++l) rows[l].part[Row::registers - 1] = filled(load(b.at(l, most - 1)));
        forEachConstant<Row::registers - oneIsLeft>([&](auto r) {
            typename Row::Register part[inner];
            loadAdjacent<inner, Row::lanes, T>(part,
                                               [&](int lane) { return b.at(0, std::min(Row::first(r, columns) + lane, columns - 1)); });
            for (int l = 0; l < inner; ++l) rows[l].part[r] = part[l];
        });
    }
}

// The kernel for `inner` terms in a sum and `most` columns. More than four adjacent ones may be fewer that fill as many registers: `extent`
// says how many. `square` ones (see isSmallSquare) have `inner` rows, too, and from order 3 on their sums start with the first product.
template <class T, template <class> class Array, FactorLayout layout, int inner, int most, bool square>
void multiplyMembers(const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds, const Extent& extent) {
    constexpr int lanes = fullLanes<T>;
    constexpr bool apart = layout == FactorLayout::apart;
    constexpr Stepping others = square && inner > 2 ? startingWithFirst : inTurn;
    const std::ptrdiff_t count = extent.count, stepped = extent.stepped;
    const std::ptrdiff_t rows = square ? inner : extent.rows;
    const std::ptrdiff_t columns = !square && most > 4 && !apart ? extent.columns : most;
    const auto a = as, b = bs;  // copied views, which no result can overwrite
    const auto d = knownArray(ds);
    const bool manyB = !b.isSingle();
    InRegisters<T, most> rowsOfB[inner]{};
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (k == 0 || manyB) loadRows<layout, inner>(rowsOfB, b.member(k), columns);
        auto from = a.member(k);
        auto to = d.member(k);
        const auto multiplyNext = [&]<Stepping by>(std::ptrdiff_t some) {
            for (std::ptrdiff_t i = 0; i < some; ++i, toNextRow(from), toNextRow(to)) {
                const auto row = sumOfKnown<T, by, inner>([&](int l) { return load(from.at(0, l)) * rowsOfB[l]; });
                if constexpr (apart) row.scatter([&](int j) { return to.at(0, j); });
                else row.store(to.base, columns);
            }
        };
        if constexpr (!square && inner >= leastStepped && !apart) {
            multiplyNext.template operator()<Stepping{lanes, lanes}>(stepped);
            multiplyNext.template operator()<others>(rows - stepped);
        } else {
            multiplyNext.template operator()<others>(rows);
        }
    }
}

// Up to three rows, which are no loop: the kernel above takes 1.2 to 2.5 times as long. Views come by value: with copies in here that
// lambdas refer to, a single product takes up to 1.5 times as long.
template <FactorLayout layout, int rows, int inner, int columns, bool singleA, Stepping by, class A, class B, class D>
void multiplyUnrolled(std::ptrdiff_t count, A a, B b, D d) {
    using T = typename D::Element;
    Lanes<T, fullLanes<T>> elementsOfA[rows][inner];  // each in all lanes; those of a single a are read once
    const auto readRow = [&](int i, const Matrix<const T>& from) {
        for (int l = 0; l < inner; ++l) elementsOfA[i][l] = filled(load(from.at(i, l)));
    };
    if (singleA)
        for (int i = 0; i < rows; ++i) readRow(i, a.member(0));
    repeat<rows * inner * columns <= 8 ? 4 : 1>(count, [&](std::ptrdiff_t k) {
        InRegisters<T, columns> rowsOfB[inner];
        loadRows<layout, inner>(rowsOfB, b.member(k), columns);
        for (int i = 0; i < rows; ++i) {
            if (!singleA) readRow(i, a.member(k));
            sumOfKnown<T, by, inner>([&](int l) { return elementsOfA[i][l] * rowsOfB[l]; }).store(d.member(k).at(i, 0));
        }
    });
}
template <class T, template <class> class Array, FactorLayout layout, int rows, int inner, int columns>
void multiplyFewRows(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, const Extent& extent) {
    static_assert(rows <= 4);  // the sums of so few rows are alike: `stepped` is 0, or all of them
    const auto multiplyIn = [&]<Stepping by>() {
        if (a.isSingle()) multiplyUnrolled<layout, rows, inner, columns, true, by>(extent.count, a, b, knownArray(d));
        else multiplyUnrolled<layout, rows, inner, columns, false, by>(extent.count, a, b, knownArray(d));
    };
    if (inner >= leastStepped && extent.stepped) multiplyIn.template operator()<Stepping{fullLanes<T>, fullLanes<T>}>();
    else multiplyIn.template operator()<inTurn>();
}

// ---- The tables ----

template <class T, template <class> class Array>
using ProductKernel = void(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, const Extent&);

// By layout, by number of terms from `first` to `last`, and by number of columns from 1 on.
template <class T, template <class> class Array, int first, int last>
constexpr auto kernels = tableOf<2>([](auto l) {
    return tableOf<last + 1 - first>([=](auto i) {
        return tableOf<mostColumns<T>>([=](auto j) -> ProductKernel<T, Array>* {
            constexpr int n = j() + 1, columns = n <= 4 ? n : InRegisters<T, n>::registers * fullLanes<T>;
            return multiplyMembers<T, Array, FactorLayout{l()}, first + i(), columns, false>;
        });
    });
});

// Of few rows: by layout, by number of rows from 1 on, and by numbers of terms and columns from 2 on.
template <class T>
constexpr auto fewRowsKernels = tableOf<2>([](auto l) {
    return tableOf<3>([=](auto h) {
        return tableOf<3>([=](auto i) {
            return tableOf<3>([=](auto j) -> ProductKernel<T, StandardView>* {
                return multiplyFewRows<T, StandardView, FactorLayout{l()}, h() + 1, i() + 2, j() + 2>;
            });
        });
    });
});
constexpr bool isInTableOfFewRows(int inner, const Extent& extent) {
    return extent.rows <= 3 && inner >= 2 && inner <= 4 && extent.columns >= 2 && extent.columns <= 4;
}

// ---- The choice of a kernel, for sums of `inner` terms ----

template <class T, template <class> class Array>
void multiplyBlock(int inner, const Extent& extent, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    const int layout = int(layoutOf<T>(true, b));
    const std::ptrdiff_t place = extent.columns - 1;
    if (inner <= fewTerms) kernels<T, Array, 1, fewTerms>[layout][inner - 1][place](a, b, d, extent);
    else kernels<T, AnyView, fewTerms + 1, mostTerms>[layout][inner - fewTerms - 1][place](a, b, d, extent);
}

// Wide products go in blocks of two registers, one after the other.
template <class T, template <class> class Array>
void multiplyInBlocks(int inner, const Extent& extent, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    const auto [count, rows, columns, stepped] = extent;
    if (columns <= mostColumns<T>) return multiplyBlock<T, Array>(inner, extent, a, b, d);
    constexpr std::ptrdiff_t most = 2 * fullLanes<T>;
    static_assert(most <= mostColumns<T>);
    for (std::ptrdiff_t j = 0; j < columns; j += most)
        multiplyBlock<T, Array>(inner, {count, rows, std::min(most, columns - j), stepped}, a, b.columnsFrom(j), d.columnsFrom(j));
}

template <class T, template <class> class Array>
void multiplyRows(int inner, const Extent& extent, const Array<const T>& a, const Array<const T>& b, const Array<T>& d) {
    if constexpr (isStandard<Array<T>>) {
        const auto [count, rows, columns, stepped] = extent;
        const bool sharesB = count > 1 && b.isSingle();
        if (sharesB && rows == 1)  // the members are the rows of one matrix
            return multiplyInBlocks<T, StandardView>(inner, {1, count, columns, count * stepped}, {a.base, 0, a.objStride, a.elemStride}, b,
                                                     {d.base, 0, d.objStride, d.elemStride});
        if (!sharesB && isInTableOfFewRows(inner, extent))
            return fewRowsKernels<T>[int(layoutOf<T>(true, b))][rows - 1][inner - 2][columns - 2](a, b, d, extent);
    }
    multiplyInBlocks<T, Array>(inner, extent, a, b, d);
}

// The sums of the first `stepped` rows go in steps of a register, the others in turn.
template <class T, template <class> class Array>
void multiplySmall(const ProductShape& shape, int stepped, std::ptrdiff_t count, const Array<const T>& a, const Array<const T>& b,
                   const Array<T>& d) {
    const bool sumsAlike = stepped == 0 || stepped == shape.rows;
    if (shape.columns == 1 && sumsAlike && d.rowStride == sizeof(T))  // a row of the transposed product fills registers
        return multiplyRows<T, Array>(shape.inner, {count, 1, shape.rows, std::min(stepped, 1)}, b.transposed(), a.transposed(),
                                      d.transposed());
    multiplyRows<T, Array>(shape.inner, {count, shape.rows, shape.columns, stepped}, a, b, d);
}

}  // namespace vmkm::product
