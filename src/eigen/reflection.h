#pragma once
#include "eigen/working_matrix.h"

// Householder reflections I - tau v v^T, where the first element of v is 1 and not stored.
namespace vmkm::general {

template <class T> struct Reflection {
    T tau;   // 0: none
    T beta;  // what becomes of the first element
};

// The length of x, where the squares of its elements are out of range.
template <class T> [[gnu::noinline]] T lengthInSteps(const T* x, std::ptrdiff_t length) {
    T largest = 0, squares = 0;
    for (std::ptrdiff_t i = 0; i < length; ++i) largest = std::max(largest, std::abs(x[i]));
    for (std::ptrdiff_t i = 0; i < length; ++i) squares += (x[i] / largest) * (x[i] / largest);
    return largest * std::sqrt(squares);
}

// Makes the reflection that turns (alpha, x) into (beta, 0 ... 0); x becomes the rest of v.
template <class T> [[gnu::always_inline]] inline Reflection<T> reflect(T alpha, T* x, std::ptrdiff_t length) {
    constexpr T least = std::numeric_limits<T>::min() / eps<T>, most = std::numeric_limits<T>::max();
    T squares = 0;
    for (std::ptrdiff_t i = 0; i < length; ++i) squares += x[i] * x[i];
    if (squares == 0) return {0, alpha};
    const T norm = length == 1 ? std::abs(*x) : squares < least || squares > most ? lengthInSteps(x, length) : std::sqrt(squares);
    const T h = hypotenuse(alpha, norm), beta = alpha < 0 ? h : -h;
    const T scale = 1 / (alpha - beta);
    for (std::ptrdiff_t i = 0; i < length; ++i) x[i] *= scale;
    return {(beta - alpha) / beta, beta};
}

// From the left, on rows `row` and following of the columns from `column` on.
template <class T> void reflectRows(Square<T> m, std::ptrdiff_t row, std::ptrdiff_t column, T tau, const T* v) {
    const std::ptrdiff_t length = m.n - row - 1;
    for (std::ptrdiff_t c = column; c < m.n; ++c) {
        T* x = &m(row, c);
        T sum = x[0];
        for (std::ptrdiff_t i = 0; i < length; ++i) sum += x[i + 1] * v[i];
        sum *= tau;
        x[0] -= sum;
        for (std::ptrdiff_t i = 0; i < length; ++i) x[i + 1] -= sum * v[i];
    }
}

// From the right, on the columns from `column` on. `sums` is room for a column.
template <class T> void reflectColumns(Square<T> m, std::ptrdiff_t column, T tau, const T* v, T* sums) {
    const std::ptrdiff_t length = m.n - column - 1;
    const T* const finished = sums;
    std::copy_n(m.column(column), m.n, sums);
    for (std::ptrdiff_t i = 0; i < length; ++i) {
        const T* const next = m.column(column + 1 + i);
        const auto add = [factor = v[i]](auto& sum, const auto& x) { sum = sum + x * factor; };
        changeRows(0, m.n, add, sums, next);
    }
    for (std::ptrdiff_t i = 0; i <= length; ++i) {
        const auto subtract = [factor = i ? tau * v[i - 1] : tau](auto& x, const auto& sum) { x = x - factor * sum; };
        changeRows(0, m.n, subtract, m.column(column + i), finished);
    }
}

}  // namespace vmkm::general
