#pragma once
#include <algorithm>
#include <array>

#include "arithmetic/constants.h"
#include "arithmetic/whole_row.h"
#include "frame/views.h"
#include "product/matrix_orders.h"
#include "product/row_cursor.h"

// Products of small matrices, d[k] = a[k] b[k]: one kernel, compiled for each inner length up to 9 and each number of columns
// up to 8. All of b[k] is in registers, or nearly, while the rows of a[k] pass.
//
// All of b is read before d is written, and row i of a before row i of d: so d may lie on b, and on an a that is used as stored.
namespace vmkm::product {

// A product or many. The first `stepped` rows are added up in steps of a register, the others in turn.
struct Extent {
    std::ptrdiff_t count, rows, stepped, inner, columns;
};

// Whether the members of an operand are not one and the same.
template <class View> bool differ(const View& view) {
    if constexpr (requires { view.objStep; }) return view.objStep;
    else return view.objStride;
}

// The elements of the rows of b are adjacent, or those of its columns, where it is used transposed.
template <bool transposed, class T, int inner, int most, class M>
[[gnu::always_inline]] inline void loadRows(WholeRow<T, most> (&rows)[inner], const M& b, std::ptrdiff_t columns) {
    if constexpr (!transposed) {
        for (int l = 0; l < inner; ++l) rows[l] = WholeRow<T, most>::load(b.at(l, 0), columns);
    } else {
        constexpr int lanes = fullLanes<T>;
        for (int r = 0; r < rows->registers; ++r) {
            if (most > lanes && most % lanes == 1 && r + 1 == rows->registers) {  // only its last lane is needed
                for (int l = 0; l < inner; ++l)
                    for (int lane = 0; lane < lanes; ++lane) rows[l].part[r][lane] = load(b.at(l, most - 1));
                break;
            }
            Vector<T, lanes> block[inner];
            loadAdjacent<inner, lanes, T>(block, [&](int lane) { return b.at(0, rows->first(r, columns) + std::min(lane, most - 1)); });
            for (int l = 0; l < inner; ++l) rows[l].part[r] = block[l];
        }
    }
}

// In single precision a row of four is one register: its elements are spread faster from there. All of a, too, is read before d is written.
template <bool transposed>
[[gnu::always_inline]] inline void multiply4x4(const Matrix<const float>& a, const WholeRow<float, 4> (&b)[4], const Matrix<float>& d) {
    WholeRow<float, 4> stored[4];
    for (int l = 0; l < 4; ++l) stored[l] = WholeRow<float, 4>::load(transposed ? a.at(0, l) : a.at(l, 0));
    forEachConstant<4>([&](int i) __attribute__((always_inline)) {
        const auto term = [&](int l) __attribute__((always_inline)) {
            const auto lane = Vector<int, 4>{} + (transposed ? i : l);
            return Vector<float, 4>(__builtin_shuffle(Vector<int, 4>(stored[transposed ? l : i].part[0]), lane)) * b[l];
        };
        sumOfKnown<float, startingWithFirst, 4>(term).store(d.at(i, 0));
    });
}

// A matrix of order 2 is one register. Of the first factor, what is multiplied by the rows of b: its columns, each element twice.
template <bool transposed> [[gnu::always_inline]] inline std::array<Vector<float, 4>, 2> columns2x2(const Matrix<const float>& a) {
    const Vector<float, 4> both = twoAndTwo(a.base, transposed ? a.at(0, 1) : a.at(1, 0));
    if constexpr (transposed) return {pick<0, 0, 1, 1>(both), pick<2, 2, 3, 3>(both)};
    else return {pick<0, 0, 2, 2>(both), pick<1, 1, 3, 3>(both)};
}
template <bool transposed>
[[gnu::always_inline]] inline void multiply2x2(const std::array<Vector<float, 4>, 2>& a, const Matrix<const float>& b,
                                               const Matrix<float>& d) {
    const Vector<float, 4> both = twoAndTwo(b.base, transposed ? b.at(0, 1) : b.at(1, 0));
    const auto product = transposed ? 0 + a[0] * pick<0, 2, 0, 2>(both) + a[1] * pick<1, 3, 1, 3>(both)  // sums start at +0
                                    : 0 + a[0] * pick<0, 1, 0, 1>(both) + a[1] * pick<2, 3, 2, 3>(both);
    _mm_storel_pi(reinterpret_cast<__m64*>(d.base), product);
    _mm_storeh_pi(reinterpret_cast<__m64*>(d.at(1, 0)), product);
}

// A single factor, read once: each element in all lanes of a register.
template <class Value, int height, int width> struct Held {
    Value elements[height][width];

    template <class M> [[gnu::always_inline]] explicit Held(const M& from) {
        for (int i = 0; i < height; ++i)
            for (int j = 0; j < width; ++j) {
                elements[i][j] = filled(load(from.at(i, j)));
                asm("" : "+x"(elements[i][j]));  // or GCC would fill them again for each member
            }
    }
    const Held& member(std::ptrdiff_t) const { return *this; }
    const Value* at(int i, int j) const { return &elements[i][j]; }
};

template <class View> [[gnu::always_inline]] inline View columnsFrom(std::ptrdiff_t j, View view) {
    if constexpr (requires { view.offset; }) view.offset += j * view.elemStride;
    else view.base = shifted(view.base, j * view.elemStride);
    return view;
}
// Whether the second factor does not fit the registers. Then a kernel takes so many columns at a time as fill one register of a row. That
// is not for squares that work in place: all their columns need the same rows of a.
template <class T> constexpr bool isLarge(std::ptrdiff_t inner, std::ptrdiff_t columns) {
    return sizeof(T) == 8 && inner > 4 && (columns + fullLanes<T> - 1) / fullLanes<T> * inner > 12;
}

// Three columns in double precision, where the second factor is used transposed: it is not turned, but a register takes two terms of a sum.
// This is the order of sums in steps of two.
template <int inner, class A, class B, class D>
[[gnu::always_inline]] inline void multiplyThreeColumns(const A& a, const B& b, const D& d, std::ptrdiff_t count, std::ptrdiff_t rows) {
    using Two = Vector<double, 2>;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        WholeRow<double, 6> factor[inner / 2];  // two elements of each column
        for (int l = 0; l < inner / 2; ++l)
            for (int j = 0; j < 3; ++j) factor[l].part[j] = loadWhole<Two>(b.member(k).at(2 * l, j));
        WholeRow<double, 3> last, row;
        for (int r = 0; r < 2; ++r) last.part[r] = Two{load(b.member(k).at(inner - 1, r)), load(b.member(k).at(inner - 1, r + 1))};
        auto from = rowsOf<inner>(a.member(k)), to = rowsOf<inner>(d.member(k));
        for (std::ptrdiff_t i = 0; i < rows; ++i, from.next(), to.next()) {
            const auto sums = sumOfKnown<double, inTurn, inner / 2>([&](int l) __attribute__((always_inline)) {
                return Two(_mm_loadh_pd(_mm_load_sd(from.at(2 * l)), from.at(2 * l + 1))) * factor[l];
            });
            for (int r = 0; r < 2; ++r)
                row.part[r] = _mm_unpacklo_pd(sums.part[r], sums.part[r + 1]) + _mm_unpackhi_pd(sums.part[r], sums.part[r + 1]);
            if (inner % 2) row = row + load(from.at(inner - 1)) * last;
            row.store(to.at(0));
        }
    }
}

// `most`: as many columns as fill the registers of a row, of which `extent.columns` are there; or exactly the number of columns.
// `height`: the number of rows, or 0 for any.
// Views come by reference, for a copy that is read at once takes longer than a small product; here they are copied into registers.
template <class T, template <class> class Array, Stepping order, int inner, int most, int height = 0>
void multiplyMembers(const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds, const Extent& extent) {
    constexpr bool square = order == startingWithFirst;
    constexpr int lanes = fullLanes<T>;
    constexpr bool inParts = !square && lanes == 2 && inner > 4 && most == lanes;
    constexpr Stepping inSteps = square || height || inner < lanes ? order : Stepping{lanes, lanes};
    constexpr bool small = inner <= 4 && most <= 4, listed = std::is_same_v<Array<T>, Tabled<T>>;
    if constexpr (!height && small) {
        constexpr int few = listed ? inner : lanes == 2 && inner == 2 && most == 2 ? 2 : 1;  // rows: less work than a loop over them
        if (extent.rows == few && extent.count > 1) {
            if (inner >= lanes && extent.stepped == few) return multiplyMembers<T, Array, inSteps, inner, most, few>(as, bs, ds, extent);
            if (inner < lanes || !extent.stepped) return multiplyMembers<T, Array, order, inner, most, few>(as, bs, ds, extent);
        }
    }
    const std::ptrdiff_t columns = square || inParts || most % lanes ? most : extent.columns, count = extent.count;
    const std::ptrdiff_t rows = extent.rows, stepped = extent.stepped, all = extent.columns;
    const auto a = as, b = bs;
    const auto d = ds;
    if constexpr (lanes == 2 && !square && inner > 5 && most <= 4)
        if (all == 3 && count > 1 && stepped == rows && b.elemStride != sizeof(T)) return multiplyThreeColumns<inner>(a, b, d, count, rows);
    const bool different = differ(a);
    const auto multiplyAll = [&](auto transposed) __attribute__((always_inline)) {
        if constexpr (lanes == 4 && inner == 2 && most == 2 && !height)
            if (rows == 2 && (a.elemStride == sizeof(T) || a.rowStride == sizeof(T))) {  // not so vectors that are rows
                const auto multiplyEach = [&](const auto& columnsOf) __attribute__((always_inline)) {
                    auto first = columnsOf(a.member(0));
#pragma GCC unroll 2
                    for (std::ptrdiff_t k = 0; k < count; ++k) {
                        if (different) first = columnsOf(a.member(k));
                        multiply2x2<transposed.value>(first, b.member(k), d.member(k));
                    }
                };
                return a.elemStride == sizeof(T) ? multiplyEach(columns2x2<false>) : multiplyEach(columns2x2<true>);
            }
        const auto multiplyEach = [&](const auto& a, auto rows) __attribute__((always_inline)) {
            const auto multiplyMember = [&](std::ptrdiff_t k) __attribute__((always_inline)) {
                for (std::ptrdiff_t j = 0; j < (inParts ? all : 1); j += most) {
                    const std::ptrdiff_t first = inParts ? std::min(j, all - most) : 0;  // the last ones overlap those before
                    WholeRow<T, most> factor[inner];
                    if (transposed) loadRows<true>(factor, columnsFrom(first, b.member(k)), columns);
                    else loadRows<false>(factor, columnsFrom(first, b.member(k)), columns);
                    auto from = rowsOf<inner>(a.member(k));
                    T* to = columnsFrom(first, d.member(k)).base;
                    const auto multiplyNext = [&]<Stepping by>() __attribute__((always_inline)) {
                        const auto term = [&](int l) __attribute__((always_inline)) { return load(from.at(l)) * factor[l]; };
                        sumOfKnown<T, by, inner>(term).store(to, columns);
                        from.next(), to = shifted(to, d.rowStride);
                    };
                    if constexpr (square && inner == 4 && lanes == 4) {
                        if (a.elemStride == sizeof(T)) multiply4x4<false>(a.member(k), factor, d.member(k));
                        else multiply4x4<true>(a.member(k), factor, d.member(k));
                    } else if constexpr (requires { rows.value; }) {
                        forEachConstant<rows>([&](int) __attribute__((always_inline)) { multiplyNext.template operator()<inSteps>(); });
                    } else {
                        std::ptrdiff_t i = 0;
                        if constexpr (inner >= lanes)
                            for (; i < stepped; ++i) multiplyNext.template operator()<inSteps>();
                        for (; i < rows; ++i) multiplyNext.template operator()<order>();
                    }
                }
            };
            if constexpr (requires { requires sizeof(a.elements) <= 64; }) {  // one held factor: so short a loop depends on where it lies
#pragma GCC unroll 2
                for (std::ptrdiff_t k = 0; k < count; ++k) multiplyMember(k);
            } else {
                for (std::ptrdiff_t k = 0, left = count; left > 0; ++k, --left) multiplyMember(k);  // counting down: an instruction less
            }
        };
        if constexpr (!square && small && !listed && (height || !decltype(transposed){})) {
            using Register = typename WholeRow<T, most>::Register;
            const auto multiplyFew = [&](auto n) __attribute__((always_inline)) { multiplyEach(Held<Register, n, inner>(a.member(0)), n); };
            constexpr int least = height ? height : 2, largest = height ? height : 3;
            if (!different && count > 1 && (inner < lanes || stepped == rows || (height && order == inTurn)) &&
                withConstant<least, largest>(rows, multiplyFew))
                return;
        }
        if constexpr (height) multiplyEach(a, Constant<height>{});
        else multiplyEach(a, rows);
    };
    const bool transposed = b.elemStride != sizeof(T);
    if constexpr (inner > 6 || most > 4) multiplyAll(transposed);  // one loop for both: half the code
    else if (transposed) multiplyAll(std::true_type{});
    else multiplyAll(std::false_type{});
}

template <class T, template <class> class Array>
using ProductKernel = void(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, const Extent&);

constexpr int longestShort = 9;  // the inner length

// Of adjacent elements, by inner length and number of columns, each from 1 on. Objects with a pointer each have those for squares.
template <class T, template <class> class Array>
constexpr auto shortKernels = [] {
    std::array<std::array<ProductKernel<T, Array>*, 8>, longestShort> table{};
    forEachConstant<8 * longestShort>([&](auto i) {
        constexpr int lanes = fullLanes<T>, inner = i / 8 + 1, columns = i % 8 + 1;
        constexpr bool exact = columns < lanes || (inner == 3 && columns == 3);
        constexpr int most = exact ? columns : (columns + lanes - 1) / lanes * lanes;
        if constexpr (std::is_same_v<Array<T>, Strided<T>> || (inner == columns && inner > 2 && inner <= 6))
            table[inner - 1][columns - 1] = multiplyMembers<T, Array, inTurn, inner, most>;
    });
    return table;
}();

}  // namespace vmkm::product
