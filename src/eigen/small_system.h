#pragma once
#include "eigen/working_matrix.h"

// Systems of one or two rows, B x = scale * b: a diagonal block of T, minus an eigenvalue on its diagonal. They may be singular.
// Numbers have one part when the eigenvalue is real, two when it is complex.
namespace vmkm::general {

template <class T, int rows> struct Block {
    T elements[rows * rows];  // column after column
    T imaginary;              // of the diagonal elements
};

template <class T, int parts, int rows> struct Solution {
    T x[parts][rows];
    T scale = 1;  // less than 1 where x would otherwise be too large
    T norm = 0;

    void multiply(T factor) {
        for (auto& part : x)
            for (T& element : part) element *= factor;
        scale *= factor;
    }
};

template <class T> struct SystemLimits {
    T smallestPivot;  // takes the place of smaller ones
    T largest;        // for a complex system of one row
};

namespace detail {

template <class T> constexpr T huge = 1 / (2 * tiny<T>);

// The factor for a right-hand side of size b that keeps b / pivot below `limit`.
template <class T> T reduction(T pivot, T b, T limit) { return pivot < 1 && b > 1 && b > limit * pivot ? 1 / b : T{1}; }

template <int parts, int rows, class T> T size(const T (&x)[parts][rows], int row) {
    return parts == 1 ? std::abs(x[0][row]) : std::abs(x[0][row]) + std::abs(x[parts - 1][row]);
}

// (x, y) / (re, im) * scale, plainly where squares and products are in range.
template <class T> void divide(T& x, T& y, T re, T im, T scale = 1) {
    T squares = re * re + im * im;
    const T products = (std::abs(re) + std::abs(im)) * (std::abs(x) + std::abs(y));
    if (!(squares >= std::numeric_limits<T>::min() && std::max(squares, products) <= std::numeric_limits<T>::max())) {
        const T unit = 1 / std::max(std::abs(re), std::abs(im));
        x = x * scale * unit, y = y * scale * unit, scale = 1;
        re *= unit, im *= unit, squares = re * re + im * im;
    }
    const T factor = scale / squares, old = x;
    x = (re * x + im * y) * factor;
    y = (re * y - im * old) * factor;
}

template <class T> void solveRow(Solution<T, 1, 1>& s, Block<T, 1> block, const T (&b)[1][1], SystemLimits<T> limits) {
    T pivot = block.elements[0];
    if (std::abs(pivot) < limits.smallestPivot) pivot = limits.smallestPivot;
    s.scale = reduction(std::abs(pivot), size(b, 0), huge<T>);
    s.x[0][0] = (b[0][0] * s.scale) / pivot;
}
template <class T> void solveRow(Solution<T, 2, 1>& s, Block<T, 1> block, const T (&b)[2][1], SystemLimits<T> limits) {
    T re = block.elements[0], im = block.imaginary;
    if (std::abs(re) + std::abs(im) < limits.smallestPivot) re = limits.smallestPivot, im = 0;
    s.scale = reduction(std::abs(re) + std::abs(im), size(b, 0), limits.largest);
    s.x[0][0] = b[0][0], s.x[1][0] = b[1][0];
    divide(s.x[0][0], s.x[1][0], re, im, s.scale);
}

// The elements of a 2x2 block, seen from the pivot: itself, the other one in its column, in its row, and the one opposite.
constexpr int fromPivot[4][4] = {{0, 1, 2, 3}, {1, 0, 3, 2}, {2, 3, 0, 1}, {3, 2, 1, 0}};

// Elimination; the pivot's row comes first in b and the pivot's column first in x.
template <class T>
void eliminate(T (&x)[1][2], T& scale, const Block<T, 2>& block, const int (&at)[4], const T (&b)[1][2], T smallestPivot) {
    const auto& c = block.elements;
    const T inverse = 1 / c[at[0]], l21 = c[at[1]] * inverse, u12 = c[at[2]];
    T u22 = c[at[3]] - u12 * l21;
    if (std::abs(u22) < smallestPivot) u22 = smallestPivot;
    const T b1 = b[0][0], b2 = b[0][1] - l21 * b1;
    scale = reduction(std::abs(u22), std::max(std::abs((inverse * u22) * b1), std::abs(b2)), huge<T>);
    x[0][1] = (b2 * scale) / u22;
    x[0][0] = (b1 * scale - u12 * x[0][1]) * inverse;
}
template <class T>
void eliminate(T (&x)[2][2], T& scale, const Block<T, 2>& block, const int (&at)[4], const T (&b)[2][2], T smallestPivot) {
    const auto& c = block.elements;
    const T im[4] = {block.imaginary, 0, 0, block.imaginary};
    const T u11 = c[at[0]], i11 = im[at[0]], u12 = c[at[2]], i12 = im[at[2]];
    T inverse, iInverse, l21, iL21, u22, i22, i12Scaled;
    if (at[0] == 0 || at[0] == 3) {  // the other two are real
        if (std::abs(u11) > std::abs(i11)) {
            const T t = i11 / u11;
            inverse = 1 / (u11 * (1 + t * t)), iInverse = -(t * inverse);
        } else {
            const T t = u11 / i11;
            iInverse = -1 / (i11 * (1 + t * t)), inverse = -(t * iInverse);
        }
        l21 = c[at[1]] * inverse, iL21 = c[at[1]] * iInverse;
        u22 = c[at[3]] - u12 * l21, i22 = im[at[3]] - u12 * iL21, i12Scaled = u12 * iInverse;
    } else {
        inverse = 1 / u11, iInverse = 0;
        l21 = c[at[1]] * inverse, iL21 = im[at[1]] * inverse;
        u22 = (c[at[3]] + i12 * iL21) - u12 * l21, i22 = -(u12 * iL21) - i12 * l21, i12Scaled = i12 * inverse;
    }
    const T u12Scaled = u12 * inverse;
    T size22 = std::abs(u22) + std::abs(i22);
    if (size22 < smallestPivot) u22 = size22 = smallestPivot, i22 = 0;

    T b1 = b[0][0], i1 = b[1][0], b2 = (iL21 * i1 - l21 * b1) + b[0][1], i2 = (b[1][1] - l21 * i1) - iL21 * b1;
    const T bound = (std::abs(b1) + std::abs(i1)) * (size22 * (std::abs(inverse) + std::abs(iInverse)));
    scale = reduction(size22, std::max(bound, std::abs(b2) + std::abs(i2)), huge<T>);
    b1 *= scale, i1 *= scale, b2 *= scale, i2 *= scale;
    x[0][1] = b2, x[1][1] = i2;
    divide(x[0][1], x[1][1], u22, i22);
    x[0][0] = ((inverse * b1 - iInverse * i1) + i12Scaled * x[1][1]) - u12Scaled * x[0][1];
    x[1][0] = ((inverse * i1 + iInverse * b1) - u12Scaled * x[1][1]) - i12Scaled * x[0][1];
}

template <class T, int parts>
void solveRow(Solution<T, parts, 2>& s, const Block<T, 2>& block, const T (&b)[parts][2], SystemLimits<T> limits) {
    int pivot = 0;
    T largest = 0;
    for (int q = 0; q < 4; ++q) {
        const bool onDiagonal = q == 0 || q == 3;
        const T element = std::abs(block.elements[q]) + (parts == 2 && onDiagonal ? std::abs(block.imaginary) : 0);
        if (element > largest) largest = element, pivot = q;
    }
    if (largest < limits.smallestPivot) {  // in place of the block, a multiple of the identity
        s.scale = reduction(limits.smallestPivot, std::max(size(b, 0), size(b, 1)), huge<T>);
        const T factor = s.scale / limits.smallestPivot;
        for (int p = 0; p < parts; ++p)
            for (int r = 0; r < 2; ++r) s.x[p][r] = factor * b[p][r];
        return;
    }
    const int firstRow = pivot % 2, firstColumn = pivot / 2;
    T inOrder[parts][2], x[parts][2];
    for (int p = 0; p < parts; ++p)
        for (int r = 0; r < 2; ++r) inOrder[p][r] = b[p][r ^ firstRow];
    eliminate(x, s.scale, block, fromPivot[pivot], inOrder, limits.smallestPivot);
    for (int p = 0; p < parts; ++p)
        for (int r = 0; r < 2; ++r) s.x[p][r] = x[p][r ^ firstColumn];
    const T norm = std::max(size(x, 0), size(x, 1));
    if (norm > 1 && largest > 1 && norm > huge<T> / largest) s.multiply(largest / huge<T>);
}

}  // namespace detail

template <class T, int parts, int rows>
Solution<T, parts, rows> solve(const Block<T, rows>& block, const T (&b)[parts][rows], SystemLimits<T> limits) {
    Solution<T, parts, rows> solution;
    detail::solveRow(solution, block, b, limits);
    for (int r = 0; r < rows; ++r) solution.norm = std::max(solution.norm, detail::size(solution.x, r));
    return solution;
}

}  // namespace vmkm::general
