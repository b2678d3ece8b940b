#pragma once
#include "arithmetic/constants.h"
#include "reduce/terms.h"

// The terms of one member, or of a group: what a sum reads.
namespace vmkm::reduce {

// As many numbers of each member as a register has lanes, in a register of its own: terms as they lie in memory, or sums of such.
template <class T, int members> struct Block {
    using Register = Lanes<T, fullLanes<T>>;
    using InLanes = std::conditional_t<members == 1, Register, std::array<Register, members>>;
    Register of[members];

    friend Block operator+(Block a, const Block& b) {
        for (int m = 0; m < members; ++m) a.of[m] += b.of[m];
        return a;
    }

    // The same by lanes: [l] is the number in lane l, of a group a register with that of each member.
    InLanes lanes() const {
        if constexpr (members == 1) return of[0];
        else {
            InLanes lanes;
            std::copy_n(of, members, lanes.data());
            transpose(lanes.data());
            return lanes;
        }
    }
    static Block ofLanes(const InLanes& lanes) {
        if constexpr (members == 1) return {{lanes}};
        else {
            Block block;
            std::copy_n(lanes.data(), members, block.of);
            transpose(block.of);
            return block;
        }
    }
};

// All columns of as many vectors as a register has lanes, which follow each other without gaps and begin at `first`.
template <class Real, std::size_t n, class Place> void loadColumns(std::array<Real, n>& columns, const Place& first) {
    if constexpr (n == 3 && lanesOf<Real> == 4) {  // half the time that columnOf would take for products
        const Real a = loadRegister<Real>(first), b = loadRegister<Real>(first + 4), c = loadRegister<Real>(first + 8);
        const Real low = __builtin_shufflevector(a, b, 1, 2, 4, 5), high = __builtin_shufflevector(b, c, 2, 3, 5, 6);
        columns[0] = __builtin_shufflevector(a, high, 0, 3, 4, 6);
        columns[1] = __builtin_shufflevector(low, high, 0, 2, 5, 7);
        columns[2] = __builtin_shufflevector(low, c, 1, 3, 4, 7);
    } else {
        for (std::size_t j = 0; j < n; ++j) columns[j] = columnOf<n>(first, j);
    }
}

// For which lengths this is worth a loop of its own: vector by vector takes 1.3 to 1.8 times as long.
template <class T, class Length> constexpr bool columnsPay = false;
template <int n> constexpr bool columnsPay<float, Constant<n>> = n == 2 || n == 3;
template <int n> constexpr bool columnsPay<double, Constant<n>> = n == 3 || n == 5;

// Which elements a group finds next to each other in memory. For a single member, they are adjacent in its rows or nowhere.
enum class Neighbours {
    inRows,
    throughout,  // in rows, and the members follow each other without gaps
    inColumns,
    acrossMembers,  // the same element of each
    nowhere,
};
constexpr bool areInRows(Neighbours which) { return which == Neighbours::inRows || which == Neighbours::throughout; }

// One member, or a group of as many as a register has lanes. Real is a number, or a register with that of each member: so a sum is written
// once for both.
template <int count, Neighbours neighbours, class Terms> struct Members {
    using T = typename Terms::T;
    using Real = RealOf<T, count>;
    using Block = reduce::Block<T, count>;
    static constexpr int members = count, lanes = fullLanes<T>;
    static constexpr bool isGroup = count > 1, adjacent = areInRows(neighbours);
    // Up to this width, rows are worth a loop of their own in a group: of known width, they come faster.
    static constexpr int knownWidths = neighbours == Neighbours::inColumns ? 8 : 3;

    Members(const Terms& terms, std::ptrdiff_t first) : terms(terms) {
        for (int m = 0; m < members; ++m) member[m] = terms.member(first + m);
    }

    // Row 1 is row 0 from now on. Norms of strided 3x3 floats take 1.3 times as long if they ask for rows 0, 1 and 2 instead: the addresses
    // of all elements do not fit into the registers.
    void dropFirstRow() {
        for (auto& one : member) toNextRow(one);
    }

    // The n terms of row i from term j on.
    template <int n> std::array<Real, n> row(std::ptrdiff_t i, std::ptrdiff_t j) const {
        static_assert(neighbours != Neighbours::throughout, "such members are read whole: see `vector`");
        std::array<Real, n> row;
        if constexpr (adjacent) loadAdjacent<n, members, T>(row.data(), [&](int m) { return place(m, i, j); });
        else
            for (int c = 0; c < n; ++c) row[c] = element(i, j + c);
        for (int c = 0; c < n; ++c) row[c] = terms.term(row[c], j + c);
        return row;
    }
    Real at(std::ptrdiff_t i, std::ptrdiff_t j) const { return row<1>(i, j)[0]; }

    // Calls use(row) for rows `i` to `height`, of n terms each. Where elements of a column are adjacent, rows come in blocks.
    template <int n, class Use> void forRows(int i, int height, const Use& use) const {
        if constexpr (neighbours == Neighbours::inColumns) {
            const auto block = [&]<int rows>(Constant<rows>) {
                Real columns[n][rows];
                for (int j = 0; j < n; ++j) loadAdjacent<rows, members, T>(columns[j], [&](int m) { return place(m, i, j); });
                for (int r = 0; r < rows; ++r) {
                    std::array<Real, n> row;
                    for (int j = 0; j < n; ++j) row[j] = terms.term(columns[j][r], j);
                    use(row);
                }
                i += rows;
            };
            while (i + lanes <= height) block(Constant<lanes>{});
            withConstant<1, lanes - 1>(height - i, block);
        } else {
#pragma GCC unroll 2  // else norms of 4x2 floats take twice as long
            for (; i < height; ++i) use(row<n>(i, 0));
        }
    }

    // All terms of a vector of n.
    template <int n> std::array<Real, n> vector() const {
        if constexpr (neighbours == Neighbours::throughout) {
            std::array<Real, n> vector;
            loadColumns(vector, place(0, 0, 0));
            for (int j = 0; j < n; ++j) vector[j] = terms.term(vector[j], j);
            return vector;
        } else {
            return row<n>(0, 0);
        }
    }

    // As many as a register has lanes, from there on: of member m.
    auto inRegister(int m, std::ptrdiff_t i, std::ptrdiff_t j) const {
        using Register = typename Block::Register;
        if constexpr (adjacent) return terms.inRegister(loadRegister<Register>(place(m, i, j)), j);
        else {
            Register x;
            for (int l = 0; l < lanes; ++l) x[l] = load(place(m, i, j + l));
            return terms.inRegister(x, j);
        }
    }
    // And of all members.
    Block block(std::ptrdiff_t i, std::ptrdiff_t j) const {
        Block block;
        for (int m = 0; m < members; ++m) block.of[m] = inRegister(m, i, j);
        return block;
    }
    // Two terms of row i and two of the next one, from there on. Terms that depend on j can't be asked without it.
    auto ofTwoRows(int m, std::ptrdiff_t i, std::ptrdiff_t j) const {
        return terms.inRegister(twoAndTwo(place(m, i, j), place(m, i + 1, j)));
    }

private:
    const Terms& terms;
    decltype(terms.member(0)) member[members];

    auto place(int m, std::ptrdiff_t i, std::ptrdiff_t j) const {
        if constexpr (adjacent) return member[m].at(i, 0) + j;
        else return member[m].at(i, j);
    }
    Real element(std::ptrdiff_t i, std::ptrdiff_t j) const {
        if constexpr (neighbours == Neighbours::acrossMembers) return loadRegister<Real>(place(0, i, j));
        else return loadLanes<members, T>([&](int m) { return place(m, i, j); });
    }
};

}  // namespace vmkm::reduce
