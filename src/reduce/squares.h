#pragma once
#include "reduce/reduce.h"

// Sums of the squares of the elements of small matrices: of one member, or side by side of a group of members.
namespace vmkm::reduce {

template <class Terms> struct Squares {
    using value_type = typename Terms::Value;
    Terms first;
    std::ptrdiff_t rowStride;

    [[gnu::always_inline]] Terms row(int i) const { return first.from(i * rowStride); }
};

// A value whose additions happen where they stand: GCC else defers them, but not the loads, and runs out of registers.
template <class Value> struct Prompt {
    Value value;
    [[gnu::always_inline]] friend Prompt operator+(Prompt a, const Prompt& b) {
        a.value = a.value + b.value;
        asm("" : "+x"(a.value));
        return a;
    }
};
template <class Value> Prompt(Value) -> Prompt<Value>;

// The n x n elements in rows of `width` columns: rows add up first, in the order `down`, then the columns `across`.
template <int n, int width, Order down, Order across> struct ByColumns {
    template <class T, int members>
    [[gnu::always_inline]] static auto of(const Squares<Terms<Square, Elements::adjacent, T, members>>& squares) {
        return sum<across>(Rows<T, width, members>::terms(tableOf<width>([&]<int r>(Constant<r>) {
            return sum<down>([&](int i) { return Prompt{squares.row(i * width / n).template part<width, r>(i * width % n)}; }).value;
        })));
    }
};

// The n x n elements one by one, counted row by row.
template <int n, Order order> struct ByElements {
    template <class Squares> [[gnu::always_inline]] static auto of(const Squares& squares) {
        const auto rows = tableOf<n>([&]<int i>(Constant<i>) { return squares.row(i).template row<n>(0); });
        return sum<order>([&](int e) { return rows[e / n][e % n]; });
    }
};

// Six rows of four columns, added in the order `down`, and of two: the sums of columns 4 and 5 in the even rows, then in the
// odd rows, stand below columns 0 to 3 and are added to these, or by themselves when `apart`.
template <Order down, bool apart> struct FourAndTwoColumns {
    template <int members>
    [[gnu::always_inline]] static auto of(const Squares<Terms<Square, Elements::adjacent, float, members>>& squares) {
        const auto four = [&]<int r>(Constant<r>) { return sum<down>([&](int i) { return squares.row(i).template part<4, r>(0); }); };
        const auto two = [&]<int r>(Constant<r>) {
            return sum<"0+1+2">([&](int i) { return pairs<r, members>(squares.row(2 * i).starts[0], squares.row(2 * i + 1).starts[0]); });
        };
        const auto across = [](const auto& columns) { return sum<"(0+2)+(1+3)">(Rows<float, 4, members>::terms(columns)); };
        if constexpr (apart) return across(tableOf<4>(four)) + across(tableOf<4>(two));
        else return across(tableOf<4>([&](auto r) { return four(r) + two(r); }));
    }

private:
    // Register r of rows that consist of columns 4 and 5 of two rows.
    template <int r, int members> [[gnu::always_inline]] static auto pairs(const auto& above, const auto& below) {
        if constexpr (members == 1) return Square::of(load((r < 2 ? above : below)[0] + 4 + r % 2));
        else return Square::of(twoAndTwo(above[r] + 4, below[r] + 4));
    }
};

// Row by row, each of `width` columns: a row is added element by element, in its order or the last element first, or as a sum of its own.
struct RowByRow {
    bool lastFirst = false, whole = false;
    int apart = 1;           // how many partial sums take the rows in turn
    bool firstWhole = true;  // whether the first of them adds each row as a sum of its own, as the others do
};
template <int width, RowByRow by> struct ByRows {
    int height;

    template <class Squares> [[gnu::always_inline]] auto of(const Squares& squares) const {
        using Value = typename Squares::value_type;
        const auto add = [&](Value& sum, int i, bool whole) {
            const auto row = squares.row(i).template row<width>(0);
            Value total = whole ? Value{} : sum;
            if constexpr (by.lastFirst) total = total + row[width - 1];
            for (int j = 0; j < width - by.lastFirst; ++j) total = total + row[j];
            sum = whole ? sum + total : total;
            asm("" : "+x"(sum));  // else GCC 12 vectorizes loops over rows wrongly when the last element comes first
        };
        Value sum{};
        int i = 0;
        if constexpr (by.apart > 1)
            if (height >= by.apart) {
                std::array<Value, by.apart> partial{};
                for (; i + by.apart <= height; i += by.apart)
                    for (int p = 0; p < by.apart; ++p) add(partial[p], i + p, p || by.firstWhole);
                sum = vmkm::sum<partialsOrder<Value, by.apart>()>(partial);
            }
        for (; i < height; ++i) add(sum, i, by.whole);
        return sum;
    }
};

}  // namespace vmkm::reduce
