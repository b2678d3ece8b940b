/*
 * Each lane of a `Floats` holds its own matrix, so pivots are picked by masks, and a failed test
 * in one lane fails the whole call. Column exchanges make the pivot the largest of its row; what
 * elimination leaves is inverted through its adjugate, and the leading rows and columns of the
 * inverse are then computed from that block. Exchanged columns of a matrix are exchanged rows of
 * its inverse, undone last one first. The result is written only once all tests have passed.
 */
#pragma once
#include "solve/adjugates.h"

// Inverses of orders 5 and 6 in single precision, side by side: the leading columns are eliminated until a block of order 4 is left.
// The matrices themselves are used up.
namespace vmkm {

using Floats = Wide<float>;

// The exchange, in each lane, of a leading column with the one that has the largest element of a row. Of several that have it, the first
// in the order `candidates` counts.
template <int leading, int... candidates> struct Exchange {
    std::array<Vector<int, 4>, sizeof...(candidates)> chosen;  // all bits set or none

    // With magnitudes 2, 5, 5, 1, 0 and candidates 3, 2, 1, 0, 4, column 2 is chosen: it clears
    // `open`, so column 1, though equal, is not.
    explicit Exchange(const Floats* row) {
        Floats largest = magnitude(row[leading]);
        ((largest = _mm_max_ps(largest, magnitude(row[candidates]))), ...);
        Vector<int, 4> open = ~Vector<int, 4>{};
        int c = 0;
        ((chosen[c] = open & (magnitude(row[candidates]) == largest), open &= ~chosen[c], ++c), ...);
        // A NaN equals nothing, so its lane would be left without a choice; it takes the last
        // candidate.
        chosen[c - 1] |= open;  // a NaN
    }
    // The masks exclude one another, so a lane swaps at most once, and applying the same exchange
    // again undoes it.
    template <class Member> [[gnu::always_inline]] void apply(const Member& member) const {
        int c = 0;
        ((candidates == leading ? void() : exchange(chosen[c], member(leading), member(candidates)), ++c), ...);
    }
    template <int n> void columns(SquareOf<Floats, n>& a) const {
        for (int i = 0; i < n; ++i) apply([&](int j) -> Floats& { return a[i][j]; });
    }
    template <int n> void rows(SquareOf<Floats, n>& a) const {
        for (int j = 0; j < n; ++j) apply([&](int i) -> Floats& { return a[i][j]; });
    }

private:
    [[gnu::always_inline]] static void exchange(Vector<int, 4> where, Floats& a, Floats& b) {
        const Floats old = a;
        a = where ? b : a, b = where ? old : b;
    }
};

// The last four rows and columns of the inverse, from those of what is left of `a`.
template <int n> [[gnu::always_inline]] inline bool invertBlock(const SquareOf<Floats, n>& a, SquareOf<Floats, n>& inverse) {
    constexpr int first = n - 4;
    SquareOf<Floats, 4> block, adjugate;
    for (int e = 0; e < 16; ++e) block[e / 4][e % 4] = a[first + e / 4][first + e % 4];
    const Floats det = adjugate4(block, adjugate);
    // The determinant is that of the remaining block alone, but the tolerance goes by the full
    // order n.
    if (anyBelow(tolerance<float>(n), det)) return false;
    const Floats reciprocal = 1 / det;
    for (int e = 0; e < 16; ++e) inverse[first + e / 4][first + e % 4] = adjugate[e / 4][e % 4] * reciprocal;
    return true;
}

inline bool invert5(SquareOf<Floats, 5>& b, SquareOf<Floats, 5>& x) {
    const Exchange<0, 3, 2, 1, 0, 4> exchange(b[0]);
    exchange.columns(b);
    if (anyBelow(tolerance<float>(5), b[0][0])) return false;
    const Floats reciprocal = 1 / b[0][0];
    Floats negated[5];
    for (int i = 1; i < 5; ++i) {
        const Floats multiplier = reciprocal * b[i][0];
        // Column 0 of the inverse is the inverted block times these, so they must outlast the
        // elimination.
        negated[i] = -multiplier;
        for (int j = 1; j < 5; ++j) b[i][j] = b[i][j] - b[0][j] * multiplier;
    }
    if (!invertBlock(b, x)) return false;
    const auto row = [](const auto& term) { return ((term(1) + term(2)) + term(3)) + term(4); };
    for (int i = 1; i < 5; ++i) x[i][0] = row([&](int k) { return x[i][k] * negated[k]; });
    for (int j = 1; j < 5; ++j) x[0][j] = -(row([&](int k) { return x[k][j] * b[0][k]; }) * reciprocal);
    // Needs x[1..4][0], which the loop over i has just filled.
    x[0][0] = reciprocal - row([&](int k) { return x[k][0] * b[0][k]; }) * reciprocal;
    exchange.rows(x);
    return true;
}

inline bool invert6(SquareOf<Floats, 6>& c, SquareOf<Floats, 6>& x) {
    const Exchange<0, 5, 4, 3, 2, 1, 0> exchange(c[0]);
    exchange.columns(c);
    if (anyBelow(tolerance<float>(6), c[0][0])) return false;
    const Floats reciprocal = 1 / c[0][0];
    for (int i = 1; i < 6; ++i) {
        c[i][0] = c[i][0] * reciprocal;
        for (int j = 1; j < 6; ++j) c[i][j] = c[i][j] - c[0][j] * c[i][0];
    }

    const Exchange<1, 5, 4, 3, 2, 1> exchange1(c[1]);
    // Row 0 is exchanged too, since back substitution multiplies its elements by rows of x in the
    // new order.
    exchange1.columns(c);
    if (anyBelow(tolerance<float>(6), c[1][1])) return false;
    const Floats reciprocal1 = 1 / c[1][1];
    for (int i = 2; i < 6; ++i) {
        c[i][1] = reciprocal1 * c[i][1];
        // Merges both steps into one multiple of the original row 0: with multipliers 3 and 4 and
        // c[1][0] = 2, row i - 3 row 0 - 4 (row 1 - 2 row 0) leaves 3 - 8 = -5 here.
        c[i][0] = c[i][0] - c[1][0] * c[i][1];
        for (int j = 2; j < 6; ++j) c[i][j] = c[i][j] - c[1][j] * c[i][1];
    }
    if (!invertBlock(c, x)) return false;

    for (int i = 2; i < 6; ++i)
        for (int j = 0; j < 2; ++j) {
            const auto term = [&](int k) { return x[i][k] * -c[k][j]; };
            // Float sums depend on their order, so regrouping these terms can change the last
            // bits.
            x[i][j] = i % 2 ? ((term(3) + term(4)) + term(5)) + term(2) : ((term(2) + term(3)) + term(4)) + term(5);
        }
    const auto minusRows = [&](Floats start, int i, int first, int j) {
        for (int k = first; k < 6; ++k) start = start - x[k][j] * c[i][k];
        return start;
    };
    const Floats zero{}, one = zero + 1;
    // Row 1 is solved before row 0, whose sums start at k = 1 and read it.
    x[1][0] = (minusRows(zero, 1, 2, 0) - c[1][0] * one) * reciprocal1;
    x[1][1] = (minusRows(one, 1, 2, 1) - c[1][0] * zero) * reciprocal1;
    for (int j = 2; j < 6; ++j) x[1][j] = minusRows(-(c[1][2] * x[2][j]), 1, 3, j) * reciprocal1;
    x[0][0] = minusRows(one, 0, 1, 0) * reciprocal;
    x[0][1] = minusRows(zero, 0, 1, 1) * reciprocal;
    for (int j = 2; j < 6; ++j) x[0][j] = minusRows(-(c[0][1] * x[1][j]), 0, 2, j) * reciprocal;
    exchange1.rows(x);
    exchange.rows(x);
    return true;
}

}  // namespace vmkm
