#pragma once
#include "eigen/reflection.h"
#include "eigen/shifts.h"
#include "eigen/two_by_two.h"
#include "vmkm.h"

// The double-shift QR iteration: splits blocks of one or two rows off the end of a Hessenberg matrix, until nothing is left.
namespace vmkm::general {

// Where the caller wants the eigenvalues of a matrix.
template <class T> struct Eigenvalues {
    T *realParts, *imaginaryParts;
    T unit = 1;  // of the matrix that they are computed from

    void set(std::ptrdiff_t position, T real, T imaginary) const {
        store(realParts + position, real * unit), store(imaginaryParts + position, imaginary * unit);
    }
};

// In place of Z, for eigenvalues alone: only the rows and columns that still matter are then computed, and what counts as zero
// below the diagonal does not depend on the size of the other elements.
struct NoVectors {};

template <class Vectors> constexpr bool keepsAll = !std::is_same_v<Vectors, NoVectors>;

// The last row whose element before the diagonal is as good as zero, or `top`: a block begins there.
template <bool relative, class T> std::ptrdiff_t splitRow(Square<T> h, std::ptrdiff_t top, std::ptrdiff_t last) {
    const auto norm = [&] {  // of the rows and columns top ... last
        T largest = 0;
        for (std::ptrdiff_t c = top; c <= last; ++c) {
            T sum = 0;
            for (std::ptrdiff_t r = top; r <= std::min(c + 1, last); ++r) sum += std::abs(h(r, c));
            largest = std::max(largest, sum);
        }
        return largest;
    };
    for (std::ptrdiff_t k = last; k > top; --k) {
        T limit = eps<T>;
        if constexpr (relative) {
            T neighbours = std::abs(h(k - 1, k - 1)) + std::abs(h(k, k));
            if (neighbours <= tiny<T>) neighbours = norm();
            limit = std::max(smallest<T>(h.n), eps<T> * neighbours);
        }
        if (std::abs(h(k, k - 1)) <= limit) return k;
    }
    return top;
}

// Reflects rows and columns k ... k + length - 1, within the rows and columns that matter.
template <int length, class T, class Vectors>
void reflectStep(Square<T> h, Vectors z, std::ptrdiff_t top, std::ptrdiff_t last, std::ptrdiff_t k, T t1, const T* v) {
    const T v2 = v[1], v3 = length == 3 ? v[2] : 0, t2 = t1 * v2, t3 = t1 * v3;
    const auto three = [&](auto& a, auto& b, auto& c) {
        const auto sum = (v2 * b + a) + v3 * c;
        a = a - t1 * sum, b = b - t2 * sum, c = c - t3 * sum;
    };
    const auto two = [&](auto& a, auto& b) {
        const auto sum = v2 * b + a;
        a = a - t1 * sum, b = b - t2 * sum;
    };
    const std::ptrdiff_t columns = keepsAll<Vectors> ? h.n : last + 1;
    for (std::ptrdiff_t c = k; c < columns; ++c)
        if constexpr (length == 3) three(h(k, c), h(k + 1, c), h(k + 2, c));
        else two(h(k, c), h(k + 1, c));
    const auto reflectColumns = [&](auto m, std::ptrdiff_t first, std::ptrdiff_t end) {
        if constexpr (length == 3) changeRows(first, end, three, m.column(k), m.column(k + 1), m.column(k + 2));
        else changeRows(first, end, two, m.column(k), m.column(k + 1));
    };
    reflectColumns(h, keepsAll<Vectors> ? 0 : top, std::min(k + 3, last) + 1);
    if constexpr (keepsAll<Vectors>) reflectColumns(z, 0, z.n);
}

// Chases a bulge down the diagonal, from row `start` on.
template <class T, class Vectors> void sweep(Square<T> h, Vectors z, std::ptrdiff_t top, std::ptrdiff_t last, std::ptrdiff_t start, T* v) {
    const auto step = [&]<int length>(std::ptrdiff_t k) __attribute__((always_inline)) {
        if (k > start) std::copy_n(&h(k, k - 1), length, v);
        const auto [tau, beta] = reflect(v[0], v + 1, length - 1);
        if (k > start) {
            h(k, k - 1) = beta;
            std::fill_n(&h(k + 1, k - 1), length - 1, T{0});
        } else if (k > top && tau != 0) {
            h(k, k - 1) = -h(k, k - 1);
        }
        reflectStep<length>(h, z, top, last, k, tau, v);
    };
    for (std::ptrdiff_t k = start; k < last - 1; ++k) step.template operator()<3>(k);
    step.template operator()<2>(last - 1);
}

// Brings the block of the last two rows to its standard form, with all that depends on it.
template <class T, class Vectors> void finishPair(Square<T> h, Vectors z, std::ptrdiff_t last, Eigenvalues<T> values) {
    const std::ptrdiff_t first = last - 1;
    const StandardBlock<T> block = standardise(h(first, first), h(first, last), h(last, first), h(last, last));
    const T imaginary = block.imaginaryPart();
    values.set(first, block.a, imaginary);
    values.set(last, block.d, imaginary ? -imaginary : 0);
    if constexpr (keepsAll<Vectors>) {
        h(first, first) = block.a, h(first, last) = block.b, h(last, first) = block.c, h(last, last) = block.d;
        const Rotation<T> rotate{block.cs, block.sn};
        for (std::ptrdiff_t c = last + 1; c < h.n; ++c) rotate(h(first, c), h(last, c));
        changeRows(0, first, rotate, h.column(first), h.column(last));
        changeRows(0, z.n, rotate, z.column(first), z.column(last));
    }
}

// The eigenvalues of H, in the order of its diagonal. With Z, H becomes T and Z its Schur vectors: Z H Z^T stays what it was, and T has
// blocks of two rows only where eigenvalues are complex. After a failure, the values of the blocks that were split off are written.
template <ShiftsFrom from, class T, class Vectors> vmkmStatusCode iterate(Square<T> h, Vectors z, Eigenvalues<T> values) {
    // Where eigenvalues nearly agree, shifts rounded from double can keep the iteration from ever getting there.
    constexpr ShiftsFrom later = std::is_same_v<T, float> ? from : ShiftsFrom::elements;
    int64_t budget = int64_t{30} * h.n;
    for (std::ptrdiff_t last = h.n - 1, top = 0; last >= 0; last = top - 1) {
        int64_t sweeps = 0;
        for (top = 0;;) {
            top = splitRow<keepsAll<Vectors>>(h, top, last);
            if (top > 0) h(top, top - 1) = 0;
            if (top >= last - 1) break;
            T v[3];
            const bool exceptional = sweeps == 10 || sweeps == 20;
            const std::ptrdiff_t start = sweeps <= 20 ? Shifts<T, from>(h, last, exceptional).start(h, top, last, v)
                                                      : Shifts<T, later>(h, last, exceptional).start(h, top, last, v);
            sweep(h, z, top, last, start, v);
            if (++sweeps == budget) return vmkmErrNoConvergence;
        }
        if (top == last) values.set(last, h(last, last), 0);
        else finishPair(h, z, last, values);
        budget -= sweeps;
    }
    return vmkmOk;
}

}  // namespace vmkm::general
