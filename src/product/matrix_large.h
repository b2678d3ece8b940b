#pragma once
#include <algorithm>
#include <array>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/matrix_additions.h"
#include "product/matrix_small.h"

// Products of single matrices of any size. d must lie on neither factor.
//
// The rows of b lie on the stack, eight or up to four columns of it at a time, while those of a pass. Where they are too many, they do in
// portions: else each result would read a column of b of its own from beyond the caches.
namespace vmkm::product {

template <class T, int columns> constexpr int mostRows = 48 * 1024 / sizeof(InRegisters<T, columns>);  // about the nearest cache

template <int columns, class T>
void loadRowsOfB(InRegisters<T, columns>* rows, const Matrix<const T>& b, std::ptrdiff_t count, Adjacent adjacent) {
    inBlocks<4>(count, [&]<int some>(std::ptrdiff_t l) {
        const Matrix<const T> next{b.at(l, 0), b.rowStride, b.elemStride};
        if (adjacent == Adjacent::inRows) loadRows<Adjacent::inRows, some>(rows + l, next, columns);
        else if (adjacent == Adjacent::inColumnsOfB) loadRows<Adjacent::inColumnsOfB, some>(rows + l, next, columns);
        else loadRows<Adjacent::nowhere, some>(rows + l, next, columns);
    });
}
template <int columns, class T> void storeRowOfD(const InRegisters<T, columns>& row, const Matrix<T>& d, int i, Adjacent adjacent) {
    if (adjacent == Adjacent::nowhere) row.storeApart([&](int j) { return d.at(i, j); });
    else row.store(d.at(i, 0));
}

// Operands come by value: then GCC knows that no result overwrites a pointer or a stride.
template <int columns, class T> void multiplyColumns(Operands<T, Matrix> of, ProductAdditions additions) {
    using Row = InRegisters<T, columns>;
    Row rowsOfB[mostRows<T, columns>];
    const Adjacent adjacent = of.adjacent();
    loadRowsOfB<columns>(rowsOfB, of.b, of.inner, adjacent);

    const int whole = of.rows - of.rows % 4;
    for (int first = 0, end; first < of.rows; first = end) {
        end = first < whole ? whole : first + 1;  // the sums of these rows go in the same steps
        withSum<T>(additions.ofRow<T>(first, of.rows), [&](const auto& sum) {
            for (int i = first; i < end; ++i) {
                const Row row = sum(of.inner, [&](std::ptrdiff_t l) { return load(of.a.at(i, l)) * rowsOfB[l]; });
                storeRowOfD<columns>(row, of.d, i, adjacent);
            }
        });
    }
}

// The same in portions of b, between which the partial sums of some rows of d wait.
template <int columns, class T> [[gnu::noinline]] void multiplyInPortions(Operands<T, Matrix> of, ProductAdditions additions) {
    using Row = InRegisters<T, columns>;
    constexpr int portion = 8 * 1024 / sizeof(Row), someRows = 64;
    static_assert(portion % 16 == 0, "only the last portion may end within a step");
    Row rowsOfB[portion];
    const Adjacent adjacent = of.adjacent();
    for (std::ptrdiff_t first = 0; first < of.rows; first += someRows) {
        std::array<Row, 8> waiting[someRows]{};  // as many as any steps have
        for (std::ptrdiff_t begin = 0; begin < of.inner; begin += portion) {
            const std::ptrdiff_t terms = std::min<std::ptrdiff_t>(portion, of.inner - begin);
            loadRowsOfB<columns>(rowsOfB, {of.b.at(begin, 0), of.b.rowStride, of.b.elemStride}, terms, adjacent);
            for (std::ptrdiff_t i = first; i < std::min<std::ptrdiff_t>(first + someRows, of.rows); ++i)
                withSum<T>(additions.ofRow<T>(i, of.rows), [&]<int step, int partials>(const SteppedSum<T, step, partials>&) {
                    const auto term = [&](std::ptrdiff_t l) { return load(of.a.at(i, begin + l)) * rowsOfB[l]; };
                    std::array<Row, partials> partial;
                    std::copy_n(waiting[i - first].begin(), partials, partial.begin());
                    std::ptrdiff_t next = 0;
                    for (; next + step <= terms; next += step)
#pragma GCC unroll 16
                        for (int l = 0; l < step; ++l) partial[l % partials] = partial[l % partials] + term(next + l);
                    std::copy_n(partial.begin(), partials, waiting[i - first].begin());
                    if (begin + terms < of.inner) return;
                    Row total = sum<additionsOfPartials<T, partials>()>(partial);
                    for (; next < terms; ++next) total = total + term(next);
                    storeRowOfD<columns>(total, of.d, i, adjacent);
                });
        }
    }
}

// One function for all callers: it is long, and takes much longer than a call.
template <class T> [[gnu::noinline]] void multiplyLarge(const Operands<T, Matrix>& of, ProductAdditions additions) {
    for (std::ptrdiff_t j = 0; j < of.columns;) {
        const auto multiply = [&](auto columns) {
            if (of.inner <= mostRows<T, columns>) multiplyColumns<columns>(of.columnsFrom(j, columns), additions);
            else multiplyInPortions<columns>(of.columnsFrom(j, columns), additions);
        };
        const std::ptrdiff_t left = of.columns - j;
        if (left >= 8) {
            multiply(Constant<8>{});
            j += 8;
        } else {
            withConstant<1, 4>(std::min<std::ptrdiff_t>(left, 4), multiply);
            j += 4;
        }
    }
}

}  // namespace vmkm::product
