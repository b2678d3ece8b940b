#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/together.h"
#include "arithmetic/whole_row.h"
#include "product/row_cursor.h"
#include "product/vector_orders.h"

// Products d = A x + b of small shapes, whose number of products is a constant: of adjacent elements, and of any.
//
// d may lie on x or b: a kernel reads all of x first, and each element of b before it writes the result in its place.
namespace vmkm::product {

// By reference: copied into a structure, the views would cost more than a small product.
template <class Source, class Result> struct VectorOperands {
    const Source &a, &x, &b;
    const Result& d;
};
template <class Source, class Result>
VectorOperands(const Source&, const Source&, const Source&, const Result&) -> VectorOperands<Source, Result>;
struct Each {  // which operands have a member of their own for each result
    bool matrix, vector;
    bool hasAdded;
};
struct VectorShape {
    int terms, results;
};
// `usual`: how many results are summed like the first ones of a large matrix. Returns how many last objects it leaves, too few for it.
template <class Operands> using VectorKernel = int(const Operands& operands, int count, const VectorShape& shape, int usual);

// Which elements of A are adjacent: those of a row, those of a column, or none for sure. Those of the vectors are, too, then.
enum class Adjacent { none, rows, columns };

// The products of x and as many rows as a register has lanes, and an element to add.
template <class T, int terms, class Value = Vector<T, fullLanes<T>>> struct Products {
    static constexpr int lanes = fullLanes<T>, whole = terms / lanes * lanes;
    Value product[terms], added;
    Value left, right;  // halves of the sum of whole steps

    template <RowOrder order, bool hasAdded> [[gnu::always_inline]] Value sum() const {
        constexpr std::string_view text = order.text;
        Value total{};
        if constexpr (!text.empty()) total = vmkm::sum<Order(order.text), 0, text.size()>(*this);
        else {
            constexpr int stepped = order.step > 1 ? terms / order.step * order.step : 0;
            if constexpr (stepped > 0 && order.step == 8) total += vmkm::sum<partialsOrder<T, 8>()>(product);
            else if constexpr (stepped > 0) total = (total + left) + right;
            forEachConstant<terms - stepped>([&](int j) __attribute__((always_inline)) { total = total + product[stepped + j]; });
        }
        return hasAdded && text.find('b') == text.npos ? total + added : total;
    }
    [[gnu::always_inline]] Value operator[](int letter) const {  // of a text
        return letter < terms ? product[letter] : letter == 'b' - 'a' + 10 ? added : left + right;
    }

    template <class Factor, class Column> [[gnu::always_inline]] void ofColumns(const Factor (&vector)[terms], const Column& column) {
        for (int j = 0; j < terms; ++j) product[j] = vector[j] * column(j);
        Value partial[lanes];
        for (int l = 0; l < lanes && whole; ++l) {
            partial[l] = product[l];
            for (int j = l + lanes; j < whole; j += lanes) partial[l] = partial[l] + product[j];
        }
        if constexpr (whole > 0) left = lanes == 2 ? partial[0] : partial[0] + partial[lanes / 2];
        if constexpr (whole > 0) right = lanes == 2 ? partial[1] : partial[1] + partial[lanes - 1];
    }
    // From rows of adjacent elements, the first one for lane 0, and the vector of each lane. Only lanes `begin` to `end - 1` are needed.
    template <int begin, int end, class VectorOf, class M>
    [[gnu::always_inline]] void ofRows(const VectorOf& vectorOf, const M& matrix, int first) {
        constexpr bool oneLeft = terms > lanes && terms % lanes == 1;  // read alone
        constexpr int registers = WholeRow<T, terms>::registers - oneLeft;
        Value block[registers][lanes] = {}, steps[lanes] = {};
        for (int l = begin; l < end; ++l) {
            const T* start = matrix.at(first + l, 0);  // of long rows of doubles, GCC would keep an offset for each register
            if (lanes == 2 && terms > 4 && !__builtin_constant_p(matrix.rowStride)) start = inOwnRegister(start);
            const auto row = WholeRow<T, terms - oneLeft>::load(start);
            for (int v = 0; v < registers; ++v) block[v][l] = row.part[v] * vectorOf(l).part[v];
            steps[l] = block[0][l];
            for (int v = 1; v < whole / lanes; ++v) steps[l] = steps[l] + block[v][l];
        }
        if constexpr (whole > 0) addLanes(steps);
        for (int v = 0; v < registers; ++v) {
            transpose(block[v]);
            for (int l = 0; l < std::min(lanes, terms); ++l) product[WholeRow<T, terms>::first(v) + l] = block[v][l];
        }
        if constexpr (oneLeft) {
            const auto column = WholeRow<T, end>::gather([&](int l) { return matrix.at(first + l, terms - 1); });
            const auto last = Row<T, lanes>::gather([&](int l) { return T{vectorOf(l).part[registers][lanes - 1]}; });
            product[terms - 1] = column.part[0] * last.head;
        }
    }

private:
    [[gnu::always_inline]] void addLanes(const Vector<double, 2> (&row)[2]) {
        left = _mm_unpacklo_pd(row[0], row[1]), right = _mm_unpackhi_pd(row[0], row[1]);
    }
    [[gnu::always_inline]] void addLanes(const Vector<float, 4> (&row)[4]) {
        const auto halves = [](__m128 p, __m128 q) { return _mm_blend_ps(p, q, 0b1100) + _mm_shuffle_ps(p, q, _MM_SHUFFLE(1, 0, 3, 2)); };
        const __m128 upper = halves(row[0], row[1]), lower = halves(row[2], row[3]);
        left = _mm_shuffle_ps(upper, lower, _MM_SHUFFLE(2, 0, 2, 0)), right = _mm_shuffle_ps(upper, lower, _MM_SHUFFLE(3, 1, 3, 1));
    }
};

// The same vectors: where each element has a pointer, GCC knows that the pointers are adjacent.
template <class View> [[gnu::always_inline]] inline View asVectors(View view) {
    if constexpr (requires { view.elemStep; }) view.elemStep = 1;
    return view;
}

constexpr int mostInRows = 9, mostTerms = 12, mostResults = 32;
template <class T> using Blocks = std::array<Vector<T, fullLanes<T>>, mostTerms * mostResults / fullLanes<T>>;

// The columns of a single matrix in whole registers: first those of as many results as a register has lanes, up to `all`. Behind the last
// result, the first one follows. The last registers overlap, as in WholeRow. By value, so that GCC knows that no result overwrites them.
template <class T, class M> [[gnu::always_inline]] inline auto blocksOf(const M& matrix, int terms, int results, int all) {
    constexpr int lanes = fullLanes<T>;
    Blocks<T> blocks;
    for (int i = 0, e = 0, next = 0; i < all; i += lanes) {
        if (i && i + lanes > all) next = all - lanes;
        int row[lanes];
        for (int& r : row) r = std::exchange(next, next + 1 < results ? next + 1 : 0);
        for (int j = 0; j < terms; ++j, ++e) blocks[e] = WholeRow<T, lanes>::gather([&](int l) { return matrix.at(row[l], j); }).part[0];
    }
    return blocks;
}
// So that not every kernel holds the code.
template <class T, class M> [[gnu::noinline, gnu::noclone]] auto blocksByCall(const M& matrix, int terms, int results, int all) {
    return blocksOf<T>(matrix, terms, results, all);
}
// Elements i to i + n - 1 of a vector. Where they lie apart, each costs instructions: those before `begin` are not needed.
template <Adjacent adjacent, int begin, class Part, class M> [[gnu::always_inline]] inline Part loadVector(const M& vector, int i) {
    if constexpr (adjacent == Adjacent::none) return Part::gather([&](int j) { return vector.at(0, i + std::max(j, begin)); });
    else return Part::load(vector.at(0, 0) + i);
}
template <Adjacent adjacent, int begin, class Part, class M>
[[gnu::always_inline]] inline void storeVector(const M& vector, int i, const Part& part) {
    if constexpr (adjacent == Adjacent::none) part.template scatter<begin>([&](int j) { return vector.at(0, i + j); });
    else part.store(vector.at(0, 0) + i);
}

// Element j of the vectors that the lanes of register r belong to, where each has so many results. There are n elements from x on.
template <int r, int j, int terms, int results, int n, class T> [[gnu::always_inline]] inline auto elementsFor(const T* x) {
    using Value = Vector<T, fullLanes<T>>;
    constexpr auto at = [](int l) { return (r * fullLanes<T> + l) / results * terms + j; };
    if constexpr (sizeof(T) == 8) return Value{load(x + at(0)), load(x + at(1))};
    else {  // from one register if they fit, mostly one of those that the n elements fill
        constexpr int low = std::min(at(0) / 4 < at(3) / 4 && at(3) - at(0) < 4 ? at(0) : at(0) / 4 * 4, n - 4);
        constexpr int high = std::min(at(3) / 4 * 4, n - 4);
        constexpr auto lane = [=](int l) { return at(l) - low < 4 ? at(l) - low : at(l) - high + 4; };
        if constexpr (lane(3) < 4) return pick<lane(0), lane(1), lane(2), lane(3)>(loadWhole<Value>(x + low));
        else return __builtin_shufflevector(loadWhole<Value>(x + low), loadWhole<Value>(x + high), lane(0), lane(1), lane(2), lane(3));
    }
}

// As many results at a time as a register has lanes. Where no elements are adjacent, A is a single matrix. `known`: the number of results,
// or 0 for any from a whole register to mostResults, all summed alike.
template <class T, RowOrders orders, int terms, int known, Each each, Adjacent adjacent, class Operands>
[[gnu::noinline, gnu::flatten]] int multiplyVectors(const Operands& o, int count, const VectorShape& shape, int) {
    constexpr int lanes = fullLanes<T>, size = known && known < lanes ? known : lanes;
    constexpr bool rows = each.matrix && adjacent == Adjacent::rows;
    using Part = WholeRow<T, size>;
    if constexpr (!known && (terms == 7 || terms == 8 || terms == 12))  // squares are up to 1.4 times faster with a constant
        if (shape.results == terms) return multiplyVectors<T, orders, terms, terms, each, adjacent>(o, count, shape, 0);
    const int results = known ? known : shape.results;
    const auto a = each.matrix ? asArray(o.a) : o.a;                                                 // copies stay in registers
    const auto x = asVectors(each.vector && (!each.matrix || terms == known) ? asArray(o.x) : o.x);  // other matrices may share one
    const auto b = asVectors(o.b);
    const auto d = asVectors(asArray(o.d));

    const auto blocks = each.matrix ? Blocks<T>{} : blocksByCall<T>(a.member(0), terms, results, results);
    constexpr bool picks = lanes == 4 && terms >= 4 && terms <= 9 && adjacent != Adjacent::none;  // elements of x, from whole registers
    std::conditional_t<picks, Vector<T, lanes>, T> vector[terms];
    WholeRow<T, terms> vectorInRow;
    const auto readVector = [&](std::ptrdiff_t k) __attribute__((always_inline)) {
        const auto from = x.member(k);
        if constexpr (rows) vectorInRow = WholeRow<T, terms>::load(from.at(0, 0));
        else if constexpr (picks)
            forEachConstant<terms>([&](auto j) { vector[j] = elementsFor<0, j, terms, lanes, terms>(from.at(0, 0)); });
        else
            for (int j = 0; j < terms; ++j) vector[j] = load(adjacent == Adjacent::none ? from.at(0, j) : from.at(0, 0) + j);
    };
    if constexpr (!each.vector) readVector(0);

    const auto multiply = [&, a = a, x = x, b = b, d = d ](std::ptrdiff_t k) __attribute__((always_inline)) {
        if constexpr (each.vector) readVector(k);
        const auto matrix = a.member(k);
        const auto added = b.member(k);
        const auto to = d.member(k);
        // Results i to i + size - 1, which are block r; all as the last row is if `own`. Lanes before `begin` may have anything in them.
        const auto part = [&]<bool own, int begin>(int i, std::ptrdiff_t r) __attribute__((always_inline)) {
            Products<T, terms> products;
            if constexpr (rows) products.template ofRows<begin, size>([&](int) { return vectorInRow; }, matrix, i);
            else
                products.ofColumns(
                    vector, [&](int j) __attribute__((always_inline)) {
                        if constexpr (each.matrix) return Part::load(matrix.at(0, j) + i).part[0];
                        else return blocks[r * terms + j];
                    });
            if constexpr (each.hasAdded) products.added = loadVector<adjacent, begin, Part>(added, i).part[0];
            return Part{{products.template sum<orders.of(own), each.hasAdded>()}};
        };
        // The last block overlaps the one before, which overwrites what is too much of it. But where d may lie on b, it must wait.
        constexpr int left = known % size, begin = left ? size - left : 0;  // 0 where it is not known
        constexpr bool allOwn = orders.differ() && left == 1 && (!each.hasAdded || adjacent == Adjacent::none);
        const int last = (results - 1) / size, end = results - size;
        const bool odd = rows && !known && lanes == 2 && results % 2;
        Part totals = odd ? part.template operator()<false, 1>(end, last) : part.template operator()<allOwn, begin>(end, last);
        if constexpr (orders.differ() && !allOwn)
            totals.part[0][size - 1] = part.template operator()<true, size - 1>(end, last).part[0][size - 1];
        if constexpr (!each.hasAdded) storeVector<adjacent, begin>(to, end, totals);
        for (int r = 0; r < last; ++r) storeVector<adjacent, 0>(to, r * size, part.template operator()<false, 0>(r * size, r));
        if constexpr (each.hasAdded) storeVector<adjacent, begin>(to, end, totals);
    };
    int k = 0;
    if constexpr (!each.matrix && adjacent != Adjacent::none && terms == 2 && known == 2)
        for (; k + 3 < count; k += 4) multiply(k), multiply(k + 1), multiply(k + 2), multiply(k + 3);
    else if constexpr (known && known <= lanes)  // so short that the loop shows
        for (; k + 1 < count; k += 2) multiply(k), multiply(k + 1);
    for (; k < count; ++k) multiply(k);
    return 0;
}

// One result after the other, from elements that lie anywhere. `known` is the number of results, or 0.
template <class T, RowOrders orders, int terms, int known, bool hasAdded, class Operands>
[[gnu::noinline, gnu::flatten]] int multiplyRows(const Operands& o, int count, const VectorShape& shape, [[maybe_unused]] int usual) {
    const auto a = o.a;
    const auto x = asVectors(o.x);
    const auto b = asVectors(o.b);
    const auto d = asVectors(asArray(o.d));
    for (int k = 0; k < count; ++k) {
        T vector[terms];
        const auto from = rowsOf<terms>(x.member(k));
        for (int j = 0; j < terms; ++j) vector[j] = load(from.at(j));
        auto row = rowsOf<terms>(a.member(k));
        const auto added = b.member(k);
        const auto to = d.member(k);
        const auto next = [&]<bool own>(int i) __attribute__((always_inline)) {
            Products<T, terms, T> products;
            products.ofColumns(
                vector, [&](int j) __attribute__((always_inline)) { return load(row.at(j)); });
            if constexpr (hasAdded) products.added = load(added.at(0, i));
            T total = products.template sum<orders.of(own), hasAdded>();
            asm("" : "+x"(total));  // else GCC mixes the rows, and runs out of registers
            row.next();
            store(to.at(0, i), total);
        };
        const int results = known ? known : shape.results, first = !orders.differ() ? results : known ? known - 1 : usual;
        int i = 0;
        for (; i < first; ++i) next.template operator()<false>(i);
        if constexpr (orders.differ())
            for (; i < results; ++i) next.template operator()<true>(i);
    }
    return 0;
}

}  // namespace vmkm::product
