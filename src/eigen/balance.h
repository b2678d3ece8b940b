#pragma once
#include <cstddef>
#include <limits>
#include <utility>

#include "eigen/exponents.h"
#include "eigen/square.h"

// Balances matrices whose rows and columns have units of their own. Errors are relative to the largest element: where units mix, they hide
// the small eigenvalues. M = P D M' D^-1 P^T has the same ones, whatever the order P and the units D. In M', row and column i are of
// similar size. D has powers of two, so that nothing is rounded.
//
// P sorts the rows into blocks. Each depends on itself and on later ones only, so that M' is zero below the blocks, and the next steps
// leave it so: a block gets no errors from others. Where each row is a block, the eigenvalues are the elements of the diagonal.
namespace vmkm::general {

// Row and column i of M' are row and column rows[i] of M, in a unit of 2^exponents[i].
template <class Real> struct Origins { Real *rows, *exponents; };

template <class Real> class Balancing {
public:
    // Each list receives n numbers: blocks[i] says where the block of row i begins. `sizes` is room for as many.
    Balancing(Square<Real> m, const Origins<Real>& origins, Real* blocks, Real* sizes)
        : m(m), rows(origins.rows), exponents(origins.exponents), blocks(blocks), sizes(sizes) {
        for (std::ptrdiff_t i = 0; i < m.n; ++i) {
            rows[i] = Real(i);
            exponents[i] = blocks[i] = Real{};
        }
    }

    // Sorts the rows and columns of matrix l into blocks.
    void sortIntoBlocks(int l) {
        const auto elements = numbersOf(l, m.elements), order = numbersOf(l, sizes), block = numbersOf(l, blocks);
        const auto dependsOn = [&](std::ptrdiff_t i, std::ptrdiff_t j) {
            return elements[static_cast<std::ptrdiff_t>(order[i]) * m.n + static_cast<std::ptrdiff_t>(order[j])] != 0;
        };
        const auto isNeededBy = [&](std::ptrdiff_t i, std::ptrdiff_t j) { return dependsOn(j, i); };
        // Moves the rows j for which holds(first, j), directly or through others, behind `first`, and returns their end.
        const auto gather = [&](std::ptrdiff_t first, std::ptrdiff_t end, const auto& holds) {
            std::ptrdiff_t found = first + 1;
            for (std::ptrdiff_t i = first; i < found; ++i)
                for (std::ptrdiff_t j = found; j < end; ++j)
                    if (holds(i, j)) std::swap(order[j], order[found++]);
            return found;
        };
        for (std::ptrdiff_t i = 0; i < m.n; ++i) order[i] = static_cast<NumberOf<Real>>(i);
        for (std::ptrdiff_t first = 0; first < m.n;) {
            std::ptrdiff_t end = gather(first, m.n, isNeededBy);
            while (gather(first, end, dependsOn) < end) {
                std::swap(order[first], order[end - 1]);  // `first` doesn't depend on this one: fewer rows do
                end = gather(first, end, isNeededBy);
            }
            if (end - first == m.n) return;  // most matrices are one block: they stay as they are
            for (const auto begin = static_cast<NumberOf<Real>>(first); first < end; ++first) block[first] = begin;
        }
        for (std::ptrdiff_t i = 0; i < m.n; ++i) {
            std::ptrdiff_t from = i;
            while (numbersOf(l, rows)[from] != order[i]) ++from;
            exchange(l, i, from);
        }
    }

    // Makes M' of the matrices in which the mask holds, with elements up to 2. Returns the exponent of their largest ones before M' was
    // divided by it.
    Real changeUnits(const Mask<Real>& where, const Real& largest) {
        while (equalise(where)) {}
        forEach(where, [&](int l) { sortBySize(l); });

        const Real smallest = Real(std::numeric_limits<NumberOf<Real>>::min_exponent);  // of a power of two that is a normal number
        Real size = smallest;
        for (std::ptrdiff_t i = 0; i < m.n; ++i) size = larger(size, sizes[i]);
        // Where all blocks are 0, so are the eigenvalues: then what is between the blocks keeps its size.
        assign(size == smallest, size, larger(size, exponentOf(largest)));

        lowerBlocks(where, size);
        for (std::ptrdiff_t i = 0; i < m.n; ++i)
            for (std::ptrdiff_t j = 0; j < m.n; ++j) assign(where, m(i, j), scaled(m(i, j), exponents[j] - exponents[i] - size));
        return size;
    }

private:
    Mask<Real> inOneBlock(std::ptrdiff_t i, std::ptrdiff_t j) const { return blocks[i] == blocks[j]; }

    void exchange(int l, std::ptrdiff_t a, std::ptrdiff_t b) {
        const auto swap = [l](Real& x, Real& y) { std::swap(numbersOf(l, &x)[0], numbersOf(l, &y)[0]); };
        if (a == b) return;
        for (Real* const list : {rows, exponents}) swap(list[a], list[b]);
        for (std::ptrdiff_t i = 0; i < m.n; ++i) swap(m(a, i), m(b, i));
        for (std::ptrdiff_t i = 0; i < m.n; ++i) swap(m(i, a), m(i, b));
    }

    // One step towards rows and columns of similar size within each block. The diagonal counts: beside a large element there, small ones
    // need no other unit. Returns whether any have changed. In the end none do: each change makes the larger of the two sizes smaller, and
    // the other one no larger than that.
    bool equalise(const Mask<Real>& where) {
        const Real none = Real(exponentOfZero<Real>);
        Mask<Real> changed{};
        for (std::ptrdiff_t i = 0; i < m.n; ++i) {
            Real row = none, column = none;
            for (std::ptrdiff_t j = 0; j < m.n; ++j) {
                const Mask<Real> counts = inOneBlock(i, j);
                row = larger(row, choose(counts, exponentOf(m(i, j)) + exponents[j], none));
                column = larger(column, choose(counts, exponentOf(m(j, i)) - exponents[j], none));
            }
            sizes[i] = row - exponents[i];
            const Real step = choose(where, half(sizes[i] - (column + exponents[i])), Real{});
            exponents[i] = exponents[i] + step;
            changed = changed | !(step == Real{});
        }
        return any(changed);
    }

    // The largest row of each block comes first: errors are then relative to the size of their rows.
    void sortBySize(int l) {
        const auto size = numbersOf(l, sizes), block = numbersOf(l, blocks);
        for (std::ptrdiff_t i = 0; i < m.n; ++i) {
            std::ptrdiff_t largest = i;
            for (std::ptrdiff_t j = i + 1; j < m.n && block[j] == block[i]; ++j)
                if (size[largest] < size[j]) largest = j;
            std::swap(size[i], size[largest]);
            exchange(l, i, largest);
        }
    }

    // Lowers the units of each block as far as the blocks before it need, so that no element of M' is larger than `size`.
    void lowerBlocks(const Mask<Real>& where, const Real& size) {
        for (std::ptrdiff_t j = 1; j < m.n; ++j) {
            Real excess{};
            for (std::ptrdiff_t i = 0; i < j; ++i) excess = larger(excess, exponentOf(m(i, j)) + exponents[j] - exponents[i] - size);
            for (std::ptrdiff_t i = 0; i < m.n; ++i) assign(where & inOneBlock(i, j), exponents[i], exponents[i] - excess);
        }
    }

    const Square<Real> m;
    Real *const rows, *const exponents, *const blocks, *const sizes;
};

}  // namespace vmkm::general
