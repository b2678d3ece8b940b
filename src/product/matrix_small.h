#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/matrix_additions.h"
#include "product/matrix_operands.h"

// Products of small matrices, d[k] = a[k] b[k]: the rows of b[k] stay in registers while those of a[k] pass.
//
// One kernel serves every shape. It is compiled for each number of terms in a sum, up to `mostTerms`, and of columns; wider products go in
// blocks of columns. To make more shapes small, make `mostTerms` larger: each term more takes 36 KB and 3 seconds to compile. A shape that
// deserves a kernel of its own gets it as few rows do: a table, and a line in `multiplyRows`.
namespace vmkm::product {

constexpr int mostTerms = 12;                                           // of a sum
constexpr int fewTerms = 6;                                             // with more, one kernel serves strides and pointers
template <class T> constexpr int mostColumns = sizeof(T) == 4 ? 8 : 6;  // of a block
static_assert(areSmallSumsKnown<float>(mostTerms) && areSmallSumsKnown<double>(mostTerms));

// A block of b[k] is read before its part of d[k] is written, and row i of a[k] before row i of d[k]. So d may lie on b, and on an a that
// is used as stored, as long as all columns are one block.
static_assert(std::min({mostTerms, mostColumns<float>, mostColumns<double>}) >= mostInPlace);

// Loads `inner` rows of b into registers.
template <Adjacent adjacent, int inner, class T, int most, class Factor>
void loadRows(InRegisters<T, most>* rows, const Factor& b, std::ptrdiff_t columns) {
    using Row = InRegisters<T, most>;
    if constexpr (adjacent == Adjacent::inRows) {
        for (int l = 0; l < inner; ++l) rows[l] = Row::load(b.at(l, 0), columns);
    } else if constexpr (adjacent == Adjacent::nowhere) {
        Factor from = b;
        for (int l = 0; l < inner; ++l, toNextRow(from)) rows[l] = Row::loadApart([&](int j) { return from.at(0, j); });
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

// Views are copied: then GCC knows that no result overwrites a pointer or a stride.
template <class T, template <class> class View>
using ProductKernel = void(std::ptrdiff_t count, const Operands<T, View>&, const RowsBySums& rows);

// The kernel for `inner` terms in a sum and `most` columns. More than four adjacent ones may be fewer that fill as many registers.
template <class T, template <class> class View, Adjacent adjacent, int inner, int most>
void multiplyMembers(std::ptrdiff_t count, const Operands<T, View>& operands, const RowsBySums& rows) {
    const auto a = operands.a, b = operands.b;
    const auto d = knownArray(operands.d);
    const std::ptrdiff_t rowsInSteps = rows.stepped, rowsInTurn = rows.inTurn;
    const std::ptrdiff_t columns = most > 4 && adjacent != Adjacent::nowhere ? operands.columns : most;
    const bool manyB = !b.isSingle();
    InRegisters<T, most> rowsOfB[inner]{};
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        if (k == 0 || manyB) loadRows<adjacent, inner>(rowsOfB, b.member(k), columns);
        auto from = a.member(k);
        auto to = d.member(k);
        const auto multiplyNext = [&]<Stepping by>(std::ptrdiff_t some) {
            for (std::ptrdiff_t i = 0; i < some; ++i, toNextRow(from), toNextRow(to)) {
                const auto row = sumOfKnown<T, by, inner>([&](int l) { return load(from.at(0, l)) * rowsOfB[l]; });
                if constexpr (adjacent == Adjacent::nowhere) row.storeApart([&](int j) { return to.at(0, j); });
                else row.store(to.base, columns);
            }
        };
        if constexpr (inner >= leastStepped && adjacent != Adjacent::nowhere) multiplyNext.template operator()<ofRegister<T>>(rowsInSteps);
        multiplyNext.template operator()<inTurn>(rowsInTurn);
    }
}

// Few rows, which are no loop: the kernel above takes 1.2 to 2.5 times as long. Views come by value: with copies in here that lambdas
// refer to, a single product takes up to 1.5 times as long.
template <Adjacent adjacent, int rows, int inner, int columns, bool singleA, Stepping by, class A, class B, class D>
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
        loadRows<adjacent, inner>(rowsOfB, b.member(k), columns);
        for (int i = 0; i < rows; ++i) {
            if (!singleA) readRow(i, a.member(k));
            sumOfKnown<T, by, inner>([&](int l) { return elementsOfA[i][l] * rowsOfB[l]; }).store(d.member(k).at(i, 0));
        }
    });
}
template <class T, template <class> class View, Adjacent adjacent, int height, int inner, int columns>
void multiplyFewRows(std::ptrdiff_t count, const Operands<T, View>& operands, const RowsBySums& rows) {
    const auto multiplyIn = [&]<Stepping by>() {
        const auto& a = operands.a;
        const auto& b = operands.b;
        if (a.isSingle()) multiplyUnrolled<adjacent, height, inner, columns, true, by>(count, a, b, knownArray(operands.d));
        else multiplyUnrolled<adjacent, height, inner, columns, false, by>(count, a, b, knownArray(operands.d));
    };
    if (inner >= leastStepped && rows.stepped) multiplyIn.template operator()<ofRegister<T>>();
    else multiplyIn.template operator()<inTurn>();
}

// ---- The tables ----

// By `adjacent`, by number of terms from `first` to `last`, and by number of columns from 1 on.
template <class T, template <class> class View, int first, int last>
constexpr auto kernels = tableOf<2>([](auto adjacent) {
    return tableOf<last + 1 - first>([=](auto i) {
        return tableOf<mostColumns<T>>([=](auto j) -> ProductKernel<T, View>* {
            constexpr int n = j() + 1, columns = n <= 4 ? n : InRegisters<T, n>::registers * fullLanes<T>;
            return multiplyMembers<T, View, Adjacent{adjacent()}, first + i(), columns>;
        });
    });
});

// Of few rows: by `adjacent`, and by numbers of rows, terms and columns from 2 on. A single row is for the kernels of vectors.
template <class T>
constexpr auto fewRowsKernels = tableOf<2>([](auto adjacent) {
    return tableOf<fewRows - 1>([=](auto h) {
        return tableOf<3>([=](auto i) {
            return tableOf<3>([=](auto j) -> ProductKernel<T, StandardView>* {
                return multiplyFewRows<T, StandardView, Adjacent{adjacent()}, h() + 2, i() + 2, j() + 2>;
            });
        });
    });
});
template <class T> bool isInTableOfFewRows(const Operands<T, StandardView>& of) {
    return of.rows >= 2 && of.rows <= fewRows && of.inner >= 2 && of.inner <= 4 && of.columns >= 2 && of.columns <= 4;
}

// ---- The choice of a kernel ----

template <class T, template <class> class View>
void multiplyBlock(std::ptrdiff_t count, const Operands<T, View>& of, const RowsBySums& rows) {
    const int adjacent = int(of.adjacent());
    if (of.inner <= fewTerms) return kernels<T, View, 1, fewTerms>[adjacent][of.inner - 1][of.columns - 1](count, of, rows);
    const Operands<T, AnyView> any{of.a, of.b, of.d, of.rows, of.inner, of.columns};
    kernels<T, AnyView, fewTerms + 1, mostTerms>[adjacent][of.inner - fewTerms - 1][of.columns - 1](count, any, rows);
}

// Wide products go in blocks of two registers, one after the other.
template <class T, template <class> class View>
void multiplyInBlocks(std::ptrdiff_t count, const Operands<T, View>& of, const RowsBySums& rows) {
    if (of.columns <= mostColumns<T>) return multiplyBlock(count, of, rows);
    constexpr int most = 2 * fullLanes<T>;
    static_assert(most <= mostColumns<T>);
    for (std::ptrdiff_t j = 0; j < of.columns; j += most)
        multiplyBlock(count, of.columnsFrom(j, std::min<std::ptrdiff_t>(most, of.columns - j)), rows);
}

template <class T, template <class> class View>
void multiplyRows(std::ptrdiff_t count, const Operands<T, View>& of, const RowsBySums& rows) {
    if constexpr (isStandard<View<T>>) {
        const bool sharesB = count > 1 && of.b.isSingle();
        if (!sharesB && isInTableOfFewRows(of))
            return fewRowsKernels<T>[int(of.adjacent())][of.rows - 2][of.inner - 2][of.columns - 2](count, of, rows);
    }
    multiplyInBlocks(count, of, rows);
}

// Products whose sums have no other steps than those of a register.
template <class T, template <class> class View>
void multiplySmall(std::ptrdiff_t count, const Operands<T, View>& of, const RowsBySums& rows) {
    if (of.columns == 1 && rows.areAlike() && of.d.rowStride == sizeof(T))  // a row of the transposed product fills registers
        return multiplyRows(count, of.transposed(), rows.stepped ? RowsBySums{.stepped = 1} : RowsBySums{.inTurn = 1});
    multiplyRows(count, of, rows);
}

}  // namespace vmkm::product
