#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/in_registers.h"
#include "product/matrix_additions.h"
#include "product/matrix_small.h"

// Products of single matrices of any size. d must lie on neither factor.
//
// The rows of b lie on the stack, eight or up to four columns of it at a time, while those of a pass.
namespace vmkm::product {

template <class T, int columns> constexpr int mostRows = 48 * 1024 / sizeof(InRegisters<T, columns>);  // about the nearest cache

// Operands come by value, so that no result can overwrite a pointer or a stride.
template <int columns, class T> void multiplyColumns(Operands<T, Matrix> of, ProductAdditions additions) {
    using Row = InRegisters<T, columns>;
    Row rowsOfB[mostRows<T, columns>];
    const Adjacent adjacent = of.adjacent();
    inBlocks<4>(of.inner, [&]<int some>(std::ptrdiff_t l) {
        const Matrix<const T> next{of.b.at(l, 0), of.b.rowStride, of.b.elemStride};
        if (adjacent == Adjacent::inRows) loadRows<Adjacent::inRows, some>(rowsOfB + l, next, columns);
        else if (adjacent == Adjacent::inColumnsOfB) loadRows<Adjacent::inColumnsOfB, some>(rowsOfB + l, next, columns);
        else loadRows<Adjacent::nowhere, some>(rowsOfB + l, next, columns);
    });

    const int whole = of.rows - of.rows % 4;
    for (int first = 0, end; first < of.rows; first = end) {
        end = first < whole ? whole : first + 1;  // the sums of these rows go in the same steps
        withSum<T>(additions.ofRow<T>(first, of.rows), [&](const auto& sum) {
            for (int i = first; i < end; ++i) {
                const Row row = sum(of.inner, [&](std::ptrdiff_t l) { return load(of.a.at(i, l)) * rowsOfB[l]; });
                if (adjacent == Adjacent::nowhere) row.storeApart([&](int j) { return of.d.at(i, j); });
                else row.store(of.d.at(i, 0));
            }
        });
    }
}

// One element after the other.
template <class T, template <class> class Member> void multiplyEachElement(const Operands<T, Member>& of, ProductAdditions additions) {
    for (int i = 0; i < of.rows; ++i)
        withSum<T>(additions.ofRow<T>(i, of.rows), [&](const auto& sum) {
            for (int j = 0; j < of.columns; ++j)
                store(of.d.at(i, j), sum(of.inner, [&](std::ptrdiff_t l) { return load(of.a.at(i, l)) * load(of.b.at(l, j)); }));
        });
}

// One function for all callers: it is long, and takes much longer than a call.
template <class T> [[gnu::noinline]] void multiplyLarge(const Operands<T, Matrix>& of, ProductAdditions additions) {
    if (of.inner > mostRows<T, 4>) return multiplyEachElement(of, additions);
    for (int j = 0; j < of.columns;) {
        const int left = of.columns - j;
        const auto multiply = [&](auto columns) { multiplyColumns<columns>(of.columnsFrom(j, columns), additions); };
        if (left >= 8 && of.inner <= mostRows<T, 8>) {
            multiply(Constant<8>{});
            j += 8;
        } else {
            withConstant<1, 4>(std::min(left, 4), multiply);
            j += 4;
        }
    }
}

}  // namespace vmkm::product
