#pragma once
#include <algorithm>
#include <array>
#include <utility>

#include "arithmetic/constants.h"
#include "arithmetic/whole_row.h"
#include "frame/views.h"
#include "product/matrix_orders.h"
#include "product/row_cursor.h"

// Products of small matrices, d[k] = a[k] b[k]: one kernel, compiled for each inner length and each number of columns up to 8. All of b[k]
// is in registers, or nearly, while the rows of a[k] pass.
//
// All of b is read before d is written, and row i of a before row i of d: so d may lie on b, and on an a that is used as stored.
namespace vmkm::product {

// Matrices that lie alike, at a distance from each other or behind pointers.
template <class T> struct Alike {
    T* const* objects;
    std::ptrdiff_t objStep, offset, objStride, rowStride, elemStride;

    Alike(const Strided<T>& all) : Alike{&all.base, 0, 0, all.objStride, all.rowStride, all.elemStride} {}
    Alike(const Tabled<T>& all) : Alike{all.objects, all.objStep, all.offset, 0, all.rowStride, all.elemStride} {}
    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(objects[k * objStep], offset + k * objStride), rowStride, elemStride}; }
    Alike transposed() const { return {objects, objStep, offset, objStride, elemStride, rowStride}; }

private:
    Alike(T* const* first, std::ptrdiff_t step, std::ptrdiff_t bytes, std::ptrdiff_t object, std::ptrdiff_t row, std::ptrdiff_t element)
        : objects(first), objStep(step), offset(bytes), objStride(object), rowStride(row), elemStride(element) {}
};

// The part of each member that begins at row i and column j.
template <class View> View partOf(const View& view, std::ptrdiff_t i, std::ptrdiff_t j) {
    View part = view;
    if constexpr (requires { part.elements; }) part.elements += i * view.rowStep + j * view.elemStep;
    else if constexpr (requires { part.offset; }) part.offset += i * view.rowStride + j * view.elemStride;
    else part.base = shifted(part.base, i * view.rowStride + j * view.elemStride);
    return part;
}

// Views go from hand to hand by reference: a copy that is read at once takes longer than a small product. Kernels copy them, into
// registers.
template <class T, template <class> class Array>
using ProductKernel = void(const Array<const T>& a, const Array<const T>& b, const Array<T>& d, std::ptrdiff_t count, std::ptrdiff_t rows,
                           std::ptrdiff_t inner, std::ptrdiff_t columns);

// How b lies: the elements of its rows are adjacent, or those of its columns, where it is used transposed, or one of both; or all operands
// lie anywhere.
enum class Lie { rows, columns, adjacent, apart };

template <Lie lie, class T, int inner, int most, class M>
[[gnu::always_inline]] inline void loadRows(WholeRow<T, most> (&rows)[inner], const M& b, std::ptrdiff_t columns) {
    if constexpr (lie == Lie::apart) {
        RowCursor from(b);
        for (int l = 0; l < inner; ++l, from.next()) rows[l] = WholeRow<T, most>::gather([&](int j) { return from.at(j); });
    } else if (lie == Lie::rows || (lie == Lie::adjacent && b.elemStride == sizeof(T))) {
        for (int l = 0; l < inner; ++l) rows[l] = WholeRow<T, most>::load(b.at(l, 0), columns);
    } else {
        constexpr int lanes = fullLanes<T>;
        for (int r = 0; r < rows->registers; ++r) {
            Vector<T, lanes> block[inner];
            loadAdjacent<inner, lanes, T>(block, [&](int lane) { return b.at(0, rows->first(r, columns) + std::min(lane, most - 1)); });
            for (int l = 0; l < inner; ++l) rows[l].part[r] = block[l];
        }
    }
}

// In single precision a row of four is one register, from which its elements are spread faster than from memory.
// All of a is read before d is written, too.
template <bool transposed>
[[gnu::always_inline]] inline void multiply4x4(const Matrix<const float>& a, const WholeRow<float, 4> (&b)[4], const Matrix<float>& d) {
    using Bits = Vector<int, 4>;
    WholeRow<float, 4> stored[4];
    for (int l = 0; l < 4; ++l) stored[l] = WholeRow<float, 4>::load(transposed ? a.at(0, l) : a.at(l, 0));
    forEachConstant<4>([&](int i) __attribute__((always_inline)) {
        const auto term = [&](int l) __attribute__((always_inline)) {
            const int lane = transposed ? i : l;
            return Vector<float, 4>(__builtin_shuffle(Bits(stored[transposed ? l : i].part[0]), Bits{lane, lane, lane, lane})) * b[l];
        };
        sumOfKnown<float, startingWithFirst, 4>(term).store(d.at(i, 0));
    });
}

// Two rows of two columns are one register.
template <Stepping order, int inner>
[[gnu::always_inline]] inline void multiplyInPairs(const Matrix<const float>& a, const WholeRow<float, 2> (&b)[inner],
                                                   const Matrix<float>& d, std::ptrdiff_t rows) {
    Vector<float, 4> twice[inner];
    for (int l = 0; l < inner; ++l) twice[l] = _mm_movelh_ps(b[l].part[0], b[l].part[0]);
    RowCursor first(a);
    float* to = d.base;
    for (; rows > 0; rows -= 2) {
        RowCursor second = first;
        if (rows > 1) second.next();
        const auto both = sumOfKnown<float, order, inner>([&](int l) __attribute__((always_inline)) {
            const __m128 x = _mm_load_ss(first.at(l)), y = _mm_load_ss(second.at(l));
            return Vector<float, 4>(_mm_shuffle_ps(x, y, 0)) * twice[l];
        });
        _mm_storel_pi(reinterpret_cast<__m64*>(to), both);
        if (rows == 1) return;
        to = shifted(to, d.rowStride);
        _mm_storeh_pi(reinterpret_cast<__m64*>(to), both);
        to = shifted(to, d.rowStride);
        first = second, first.next();
    }
}

// `most`: as many columns as fill the registers of a row, of which `given` are there; or exactly the number of columns.
template <class T, template <class> class Array, Lie lie, Stepping order, int inner, int most>
void multiplyMembers(const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds, std::ptrdiff_t count, std::ptrdiff_t rows,
                     std::ptrdiff_t, std::ptrdiff_t given) {
    constexpr bool square = order == startingWithFirst && lie != Lie::apart;  // no other shape has that order
    const std::ptrdiff_t columns = square || most % fullLanes<T> ? most : given;
    const auto a = as, b = bs;
    const auto d = ds;
    [[maybe_unused]] T elements[inner][inner];  // of a, where each has a pointer
    const auto readAll = [&](std::ptrdiff_t k) __attribute__((always_inline)) {
        for (int i = 0; i < inner; ++i)
            for (int l = 0; l < inner; ++l) elements[i][l] = load(a.member(k).at(i, l));
    };
    if constexpr (std::is_same_v<Array<T>, Scattered<T>>) readAll(0);
    const auto multiplyAll = [&]<Lie known>() __attribute__((always_inline)) {
        for (std::ptrdiff_t k = 0; k < count; ++k) {
            WholeRow<T, most> factor[inner];
            loadRows<known>(factor, b.member(k), columns);
            if constexpr (square && inner == 4 && sizeof(T) == 4) {
                if (a.elemStride == sizeof(T)) multiply4x4<false>(a.member(k), factor, d.member(k));
                else multiply4x4<true>(a.member(k), factor, d.member(k));
            } else if constexpr (lie != Lie::apart && most == 2 && sizeof(T) == 4) {
                multiplyInPairs<order>(a.member(k), factor, d.member(k), rows);
            } else if constexpr (std::is_same_v<Array<T>,
                                                Scattered<T>>) {  // squares: all of a is read before d is written, and a single a once
                if (k && a.objStride) readAll(k);
                for (int i = 0; i < inner; ++i)
                    sumOfKnown<T, order, inner>([&](int l) { return elements[i][l] * factor[l]; }).scatter([&](int j) {
                        return d.member(k).at(i, j);
                    });
            } else {
                RowCursor from(a.member(k));
                RowCursor to(d.member(k));
                const auto multiplyNext = [&](int) __attribute__((always_inline)) {
                    const auto term = [&](int l) __attribute__((always_inline)) { return load(from.at(l)) * factor[l]; };
                    const auto row = sumOfKnown<T, order, inner>(term);
                    if constexpr (lie == Lie::apart) row.scatter([&](int j) { return to.at(j); });
                    else row.store(to.at(0), columns);
                    from.next(), to.next();
                };
                if constexpr (square) forEachConstant<inner>(multiplyNext);
                else
                    for (std::ptrdiff_t i = 0; i < rows; ++i) multiplyNext(0);
            }
        }
    };
    if constexpr (lie == Lie::apart || !(square || (inner <= 4 && most <= 4))) multiplyAll.template operator()<lie>();
    else if (b.elemStride == sizeof(T)) multiplyAll.template operator()<Lie::rows>();  // small products feel a choice for each
    else multiplyAll.template operator()<Lie::columns>();
}

// The same for any inner length: b is read again for each row.
template <class T, template <class> class Array, Lie lie, Stepping order, int most>
void multiplyLong(const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds, std::ptrdiff_t count, std::ptrdiff_t rows,
                  std::ptrdiff_t inner, std::ptrdiff_t given) {
    using Result = WholeRow<T, most>;
    const std::ptrdiff_t columns = most % fullLanes<T> ? most : given;
    const auto all = as, others = bs;
    const auto results = ds;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        const auto a = all.member(k), b = others.member(k);
        const auto d = results.member(k);
        for (std::ptrdiff_t i = 0; i < rows; ++i) {
            const auto term = [=](std::ptrdiff_t l) __attribute__((always_inline)) {
                if constexpr (lie == Lie::apart) return load(a.at(i, l)) * Result::gather([=](int j) { return b.at(l, j); });
                else return load(a.at(i, l)) * Result::load(b.at(l, 0), columns);
            };
            const Result row = sumIn<T, order>(inner, term);
            if constexpr (lie == Lie::apart) row.scatter([=](int j) { return d.at(i, j); });
            else row.store(d.at(i, 0), columns);
        }
    }
}

// The same as dot products of the rows of a with the columns of b, where the elements of both are adjacent: the partial sums are lanes. For
// few rows.
template <class T, template <class> class Array, Stepping order>
void multiplyByDots(const Array<const T>& as, const Array<const T>& bs, const Array<T>& ds, std::ptrdiff_t count, std::ptrdiff_t rows,
                    std::ptrdiff_t inner, std::ptrdiff_t columns) {
    constexpr int lanes = fullLanes<T>, registers = order.partials / lanes;
    using Register = Vector<T, lanes>;
    const auto a = as, b = bs;
    const auto d = ds;
    const std::ptrdiff_t whole = registers ? inner / order.step * order.step : 0;
    for (std::ptrdiff_t k = 0; k < count; ++k)
        for (std::ptrdiff_t i = 0; i < rows; ++i) {
            const auto from = a.member(k);
            const T* row = from.at(i, 0);
            T copy[8];
            if (inner == 8 && from.elemStride != sizeof(T)) {  // longer rows that lie apart do not come here
                for (int l = 0; l < 8; ++l) copy[l] = load(from.at(i, l));
                row = copy;
            }
            const T* next = b.member(k).base;
            T* to = d.member(k).at(i, 0);
            for (std::ptrdiff_t left = columns; left > 0; left -= lanes, to += lanes, next = shifted(next, lanes * b.elemStride)) {
                const T* column[lanes];  // the last one in place of those that are not there
                for (int c = 0; c < lanes; ++c) column[c] = shifted(next, (c < left ? c : left - 1) * b.elemStride);
                Register total{};
                if constexpr (registers > 0) {
                    Register sums[lanes];
                    forEachConstant<lanes>([&](auto c) __attribute__((always_inline)) {
                        const auto term = [&](std::ptrdiff_t r) __attribute__((always_inline)) {
                            return loadWhole<Register>(row + r * lanes) * loadWhole<Register>(column[c] + r * lanes);
                        };
                        Register partial[registers];
                        for (int r = 0; r < registers; ++r) partial[r] = Register{} + term(r);
                        for (std::ptrdiff_t l = registers; l < whole / lanes; l += registers)
                            for (int r = 0; r < registers; ++r) partial[r] += term(l + r);
                        if constexpr (registers == 4) sums[c] = (partial[0] + partial[1]) + (partial[2] + partial[3]);
                        else if constexpr (registers == 2) sums[c] = partial[0] + partial[1];
                        else sums[c] = partial[0];
                    });
                    transpose(sums);
                    total = sum<partialsOrder<T, lanes>()>(sums);
                }
                std::ptrdiff_t l = whole;
                for (; l + lanes <= inner; l += lanes) {
                    Register block[lanes];
                    for (int c = 0; c < lanes; ++c) block[c] = loadWhole<Register>(column[c] + l);
                    transpose(block);
                    for (int r = 0; r < lanes; ++r) total += load(from.at(i, l + r)) * block[r];
                }
                for (; l < inner; ++l)
                    total += load(from.at(i, l)) * WholeRow<T, lanes>::gather([&](int c) { return column[c] + l; }).part[0];
                if (left >= lanes) WholeRow<T, lanes>{{total}}.store(to);
                else
                    for (int c = 0; c < left; ++c) store(to + c, T{total[c]});
            }
        }
}

// Squares whose rows behind the fourth are added up in turn.
template <class T, int n> void multiplySquares(const Alike<const T>& a, const Alike<const T>& b, const Alike<T>& d, std::ptrdiff_t count) {
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        WholeRow<T, n> factor[n];
        loadRows<Lie::columns>(factor, b.member(k), n);
        RowCursor from(a.member(k));
        RowCursor to(d.member(k));
        forEachConstant<n>([&](auto i) __attribute__((always_inline)) {
            constexpr Stepping order = i < 4 ? Stepping{fullLanes<T>, fullLanes<T>} : inTurn;
            sumOfKnown<T, order, n>([&](int l) __attribute__((always_inline)) { return load(from.at(l)) * factor[l]; }).store(to.at(0));
            from.next(), to.next();
        });
    }
}

// Whether there is a kernel. Single rows that are left over may do with one for any inner length, and the next four columns.
template <class T, template <class> class Array, Lie lie> constexpr bool isNeeded(int order, int inner, int columns) {
    constexpr int lanes = fullLanes<T>;
    constexpr bool general = std::is_same_v<Array<T>, Alike<T>>;
    const int partials = orders[order].partials;
    const bool square = inner == columns && inner <= 6;
    if (order == 0) return square && inner > 2;
    if (lie == Lie::apart && inner == 0) return order == 1 && columns <= 4 && !std::is_same_v<Array<T>, Strided<T>>;
    if (lie == Lie::apart) return order == 1 && square && (inner == 2 || (inner > 3 && lanes == 4));
    if (inner == 0) return general && lie == Lie::adjacent && columns <= 4 && (order == 1 || partials >= lanes);
    if (!general && !square && (inner > 4 || columns > 4)) return false;
    if (order == 1) return inner < lanes || (inner <= 4 && columns <= 4);
    return orders[order].step == lanes && inner >= lanes;
}

// The kernels by order of additions, inner length (0: any) and number of columns.
template <class T, template <class> class Array, Lie lie>
constexpr auto productKernels = [] {
    constexpr bool apart = lie == Lie::apart;
    constexpr int count = std::size(orders), longest = apart ? 6 : 8;
    std::array<std::array<std::array<ProductKernel<T, Array>*, longest>, longest + 1>, count> table{};
    const auto make = [&]<int order, int inner, int columns>() {
        if constexpr (isNeeded<T, Array, lie>(order, inner, columns)) {
            constexpr int lanes = fullLanes<T>, most = order == 0 || apart || columns < lanes || (inner == 3 && columns == 3)
                                                           ? columns
                                                           : (columns + lanes - 1) / lanes * lanes;
            if constexpr (inner) table[order][inner][columns - 1] = multiplyMembers<T, Array, lie, orders[order], inner, most>;
            else table[order][inner][columns - 1] = multiplyLong<T, Array, lie, orders[order], most>;
        }
    };
    [&]<int... i>(std::integer_sequence<int, i...>) {
        (make.template operator()<i / longest / (longest + 1), i / longest % (longest + 1), i % longest + 1>(), ...);
    }
    (std::make_integer_sequence<int, count * longest*(longest + 1)>{});
    return table;
}();

template <class T, template <class> class Array>
constexpr auto dotsKernels = [] {
    std::array<ProductKernel<T, Array>*, std::size(orders)> table{};
    forEachConstant<std::size(orders)>([&](auto order) {
        constexpr int partials = orders[order].partials;
        if constexpr (partials >= fullLanes<T> || partials == 1) table[order] = multiplyByDots<T, Array, orders[order]>;
    });
    return table;
}();

// Products of any number of columns.
template <class T, Lie lie, template <class> class Array>
void runKernels(int order, int inner, int columns, const Array<const T>& a, const Array<const T>& b, const Array<T>& d,
                std::ptrdiff_t count, std::ptrdiff_t rows) {
    const auto& kernels = productKernels<T, Array, lie>[order];
    constexpr int longest = lie == Lie::apart ? 6 : 8;
    if (columns <= longest) {
        if (inner <= longest && (rows == inner || !std::is_same_v<Array<T>, Scattered<T>>))
            if (const auto kernel = kernels[inner][columns - 1]) return kernel(a, b, d, count, rows, inner, columns);
        if constexpr (lie == Lie::adjacent && std::is_same_v<Array<T>, Alike<T>>)
            if (b.elemStride != sizeof(T)) return dotsKernels<T, Array>[order](a, b, d, count, rows, inner, columns);
        if (columns <= 4)
            if (const auto kernel = kernels[0][columns - 1]) return kernel(a, b, d, count, rows, inner, columns);
    }
    if constexpr (std::is_same_v<Array<T>, Strided<T>>) {
        runKernels<T, lie, Alike>(order, inner, columns, a, b, d, count, rows);
    } else {
        const int widest = columns > 8 ? 8 : 4;
        for (int j = 0; j < columns; j += widest)
            runKernels<T, lie, Array>(order, inner, std::min(widest, columns - j), a, partOf(b, 0, j), partOf(d, 0, j), count, rows);
    }
}

}  // namespace vmkm::product
