#pragma once
#include "eigen/small_system.h"
#include "vmkm.h"

// Eigenvectors of M = Z T Z^T, from the two sides. T is as the iteration leaves it. Columns of Z become the vectors of the eigenvalues
// in the same positions: a real one, or the real and the imaginary part for a pair of complex eigenvalues.
namespace vmkm::general {

// Memory to work in: three columns.
template <class T> struct Work {
    T* norms;     // of the columns of T, above the diagonal
    T* parts[2];  // the eigenvector of T, real and imaginary part
};

// Whether rows j and j + 1 of T belong together.
template <class T> bool startsPair(Square<T> t, std::ptrdiff_t j) { return j >= 0 && j + 1 < t.n && std::abs(t(j + 1, j)) > tiny<T>; }

// One eigenvalue of T, or a pair: its position and its part in the systems to solve.
template <int parts, class T> struct Eigenvalue {
    Square<T> t;
    std::ptrdiff_t first;
    const std::ptrdiff_t last = first + parts - 1;
    const T real = t(first, first);
    const T imaginary = parts == 2 ? std::sqrt(std::abs(t(first, last))) * std::sqrt(std::abs(t(last, first))) : 0;
    const SystemLimits<T> limits{std::max(eps<T> * (std::abs(real) + std::abs(imaginary)), smallest<T>(t.n)), largest<T>(t.n)};

    // The elements of x that belong to the eigenvalue itself: a real one in the first row, an
    // imaginary one in the second row of a pair.
    void start(T* const (&x)[2], T realElement, T imaginaryElement) const {
        x[0][first] = realElement;
        if (parts == 2) x[0][last] = x[1][first] = 0, x[1][last] = imaginaryElement;
    }

    // Solves for `rows` elements of x from `row` on. The block is transposed, and the eigenvalue conjugate, for the second side.
    template <int rows, bool transposed> Solution<T, parts, rows> solve(T* const (&x)[2], std::ptrdiff_t row) const {
        Block<T, rows> block;
        T b[parts][rows];
        for (int c = 0; c < rows; ++c)
            for (int r = 0; r < rows; ++r) block.elements[c * rows + r] = transposed ? t(row + c, row + r) : t(row + r, row + c);
        for (int d = 0; d < rows; ++d) block.elements[d * rows + d] -= real;
        block.imaginary = transposed ? imaginary : -imaginary;
        for (int p = 0; p < parts; ++p) std::copy_n(x[p] + row, rows, b[p]);
        return general::solve(block, b, limits);
    }
};

// Rescales the elements `begin` to `end` - 1 of x as the solution is, and puts it into its place.
template <class T, int parts, int rows>
void keep(const Solution<T, parts, rows>& solution, T* const (&x)[2], std::ptrdiff_t row, std::ptrdiff_t begin, std::ptrdiff_t end) {
    for (int p = 0; p < parts; ++p) {
        if (solution.scale != 1)
            for (std::ptrdiff_t k = begin; k < end; ++k) x[p][k] *= solution.scale;
        std::copy_n(solution.x[p], rows, x[p] + row);
    }
}

template <class T> void scaleColumn(Square<T> z, std::ptrdiff_t column, T factor) {
    const auto scale = [&](auto& x) { x = x * factor; };
    changeRows(0, z.n, scale, z.column(column));
}

// Column `own` of Z becomes Z x, where x has elements at `own` and from `begin` to `end` - 1.
template <class T> void transformBack(Square<T> z, std::ptrdiff_t own, const T* x, std::ptrdiff_t begin, std::ptrdiff_t end) {
    scaleColumn(z, own, x[own]);
    for (std::ptrdiff_t k = begin; k < end; ++k) {
        const T* const column = z.column(k);
        const auto add = [f = x[k]](auto& sum, const auto& element) { sum = sum + element * f; };
        changeRows(0, z.n, add, z.column(own), column);
    }
}

// The largest element of one or two adjacent columns, where the parts of complex elements are added up.
template <int parts, class T> T largestElement(Square<T> z, std::ptrdiff_t column) {
    T largest = 0;
    for (std::ptrdiff_t r = 0; r < z.n; ++r) {
        const T element = std::abs(z(r, column)) + (parts == 2 ? std::abs(z(r, column + parts - 1)) : 0);
        largest = std::max(largest, element);
    }
    return largest;
}
template <int parts, class T> void scaleColumns(Square<T> z, std::ptrdiff_t column, T factor) {
    for (int p = 0; p < parts; ++p) scaleColumn(z, column + p, factor);
}

// Gives every vector the length 1, and makes the largest element of complex ones real.
template <class T> void normalise(Square<T> t, Square<T> z) {
    const auto squares = [&](std::ptrdiff_t column) {
        T sum = 0;
        for (std::ptrdiff_t r = 0; r < z.n; ++r) sum += z(r, column) * z(r, column);
        return sum;
    };
    const auto toLengthOne = [&]<int parts>(std::ptrdiff_t first) {
        const auto length = [&] { return parts == 2 ? squares(first) + squares(first + parts - 1) : squares(first); };
        T sum = length();
        if (!(sum <= std::numeric_limits<T>::max())) {
            scaleColumns<parts>(z, first, 1 / largestElement<parts>(z, first));
            sum = length();
        }
        if (sum > (parts == 2 ? 0 : tiny<T>)) scaleColumns<parts>(z, first, 1 / std::sqrt(sum));
    };
    for (std::ptrdiff_t first = 0; first < t.n; ++first) {
        if (!startsPair(t, first)) {
            toLengthOne.template operator()<1>(first);
            continue;
        }
        toLengthOne.template operator()<2>(first);
        T *const re = z.column(first), *const im = z.column(++first);
        std::ptrdiff_t at = 0;
        T largest = 0;
        for (std::ptrdiff_t r = 0; r < z.n; ++r)
            if (const T size = re[r] * re[r] + im[r] * im[r]; size > largest) largest = size, at = r;
        const T a = re[at], b = im[at], length = std::sqrt(a * a + b * b);
        if (!(length > 0)) continue;
        const T sign = a < 0 && std::abs(b) < std::abs(a) ? -1 : 1;
        changeRows(0, z.n, Rotation<T>{sign * (a / length), sign * (b / length)}, re, im);
    }
}

// The first side: vectors x with M x = lambda x. Fails when nothing is left of a complex one.
template <class T> [[gnu::noinline]] vmkmStatusCode findRightVectors(Square<T> t, Square<T> z, Work<T> work) {
    for (std::ptrdiff_t c = 0; c < t.n; ++c) {
        work.norms[c] = 0;
        for (std::ptrdiff_t r = 0; r < c; ++r) work.norms[c] += std::abs(t(r, c));
    }
    T* const(&x)[2] = work.parts;
    const auto find = [&]<int parts>(std::ptrdiff_t first) {
        const Eigenvalue<parts, T> value{t, first};
        const std::ptrdiff_t last = value.last;
        const T upper = t(first, last), lower = t(last, first);
        if (parts == 1 || std::abs(upper) > std::abs(lower)) value.start(x, 1, value.imaginary / upper);
        else value.start(x, -value.imaginary / lower, 1);
        for (int p = 0; p < parts; ++p)
            for (std::ptrdiff_t k = 0; k < first; ++k) x[p][k] = -x[p][first + p] * t(k, first + p);

        const auto solveFor = [&]<int rows>(std::ptrdiff_t row) {
            auto solution = value.template solve<rows, false>(x, row);
            const T norm = std::max(work.norms[row], work.norms[row + rows - 1]);
            if (solution.norm > 1 && norm > value.limits.largest / solution.norm) {
                for (auto& part : solution.x)
                    for (T& element : part) element /= solution.norm;
                solution.scale /= solution.norm;
            }
            keep(solution, x, row, 0, last + 1);
            for (int p = 0; p < parts; ++p)
                for (std::ptrdiff_t k = 0; k < row; ++k)
                    for (int c = 0; c < rows; ++c) x[p][k] -= solution.x[p][c] * t(k, row + c);
        };
        for (std::ptrdiff_t row = first - 1; row >= 0; --row)
            if (startsPair(t, row - 1)) solveFor.template operator()<2>(--row);
            else solveFor.template operator()<1>(row);

        for (int p = 0; p < parts; ++p) transformBack(z, first + p, x[p], 0, first);
        if constexpr (parts == 2) {
            const T size = largestElement<2>(z, first);
            if (size <= eps<T>) return vmkmErrNoConvergence;
            scaleColumns<2>(z, first, 1 / size);
        }
        return vmkmOk;
    };
    for (std::ptrdiff_t last = t.n - 1; last >= 0; --last)
        if (!startsPair(t, last - 1)) find.template operator()<1>(last);
        else if (find.template operator()<2>(--last)) return vmkmErrNoConvergence;
    normalise(t, z);
    return vmkmOk;
}

// The second side: vectors x with M^T x = lambda x, or, for a pair, its second eigenvalue.
template <class T> [[gnu::noinline]] void findLeftVectors(Square<T> t, Square<T> z, Work<T> work) {
    T* const(&x)[2] = work.parts;
    const auto find = [&]<int parts>(std::ptrdiff_t first) {
        const Eigenvalue<parts, T> value{t, first};
        const std::ptrdiff_t last = value.last, n = t.n;
        const T upper = t(first, last), lower = t(last, first);
        if (parts == 1 || std::abs(upper) < std::abs(lower)) value.start(x, 1, -value.imaginary / lower);
        else value.start(x, value.imaginary / upper, 1);
        for (int p = 0; p < parts; ++p)
            for (std::ptrdiff_t k = last + 1; k < n; ++k) x[p][k] = -x[p][first + p] * t(first + p, k);

        const auto solveFor = [&]<int rows>(std::ptrdiff_t row) {
            for (int p = 0; p < parts; ++p)
                for (int r = 0; r < rows; ++r) {
                    T sum = 0;
                    for (std::ptrdiff_t k = last + 1; k < row; ++k) sum += x[p][k] * t(k, row + r);
                    x[p][row + r] -= sum;
                }
            const auto solution = value.template solve<rows, true>(x, row);
            keep(solution, x, row, first, n);
            if (solution.norm > 1 / (eps<T> * eps<T>)) {  // it would go on growing. A power of two changes no digit
                const T factor = std::ldexp(T{1}, -std::ilogb(solution.norm));
                for (int p = 0; p < parts; ++p)
                    for (std::ptrdiff_t k = first; k < n; ++k) x[p][k] *= factor;
            }
        };
        for (std::ptrdiff_t row = last + 1; row < n; ++row)
            if (startsPair(t, row)) solveFor.template operator()<2>(row++);
            else solveFor.template operator()<1>(row);

        for (int p = 0; p < parts; ++p) transformBack(z, first + p, x[p], last + 1, n);
        const T size = largestElement<parts>(z, first);
        if (size > tiny<T>) scaleColumns<parts>(z, first, 1 / size);
    };
    for (std::ptrdiff_t first = 0; first < t.n; ++first)
        if (startsPair(t, first)) find.template operator()<2>(first++);
        else find.template operator()<1>(first);
    normalise(t, z);
}

}  // namespace vmkm::general
