#pragma once
#include <emmintrin.h>

#include <cmath>
#include <limits>

#include "arithmetic/numbers.h"

// Inverses of single 4x4 matrices: by cofactors, in double precision even if the matrix has single.
namespace vmkm {

// A 4x4 matrix whose rows lie side by side in pairs: lane l of even[j] is element (2 * l, j), lane l of odd[j] is element (2 * l + 1, j).
struct RowPairs {
    Lanes<double, 2> even[4], odd[4];
};
inline RowPairs inPairs(const Lanes<float, 4> (&row)[4]) {
    RowPairs m;
    const auto pair = [](__m128 a, __m128 b, Lanes<double, 2>(&elements)[4]) {
        const __m128 first = _mm_unpacklo_ps(a, b), last = _mm_unpackhi_ps(a, b);
        elements[0] = _mm_cvtps_pd(first);
        elements[1] = _mm_cvtps_pd(_mm_movehl_ps(first, first));
        elements[2] = _mm_cvtps_pd(last);
        elements[3] = _mm_cvtps_pd(_mm_movehl_ps(last, last));
    };
    pair(row[0], row[2], m.even);
    pair(row[1], row[3], m.odd);
    return m;
}

// The determinant, and the minors that make it and the inverse.
class Determinant4 {
    using Two = Lanes<double, 2>;

    RowPairs matrix;
    // The minors of rows 2 and 3 beside those of rows 0 and 1. The products of elements in them are exact if these were in single
    // precision: so matrices that are nearly singular keep their digits.
    Two opposite[4][4];

public:
    double value;
    double magnitude;  // of the terms that make the value, which is nothing but rounding error up to 2^-50 of this

    explicit Determinant4(const RowPairs& m) : matrix(m) {
        Two minor[4][4];  // the other way round
        for (int j = 0; j < 3; ++j)
            for (int k = j + 1; k < 4; ++k) {
                minor[j][k] = m.even[j] * m.odd[k] - m.even[k] * m.odd[j];
                opposite[j][k] = Two(_mm_shuffle_epi32(__m128i(minor[j][k]), 0b01001110));  // of integers: see `pick` in lanes.h
            }
        const Two a = minor[0][1] * opposite[2][3], b = minor[0][2] * opposite[1][3], c = minor[0][3] * opposite[1][2];
        const Two sum = a - b + c, sizes = vmkm::magnitude(a) + vmkm::magnitude(b) + vmkm::magnitude(c);
        value = sum[0] + sum[1];
        magnitude = sizes[0] + sizes[1];
    }
    // Of a matrix in single precision. What is not finite is no rounding error.
    bool isRoundingError() const { return std::isfinite(value) && std::abs(value) <= magnitude * 0x1p-50; }

    // The inverse times the determinant, transposed.
    RowPairs cofactors() const {
        const auto plus = [&](const Two(&row)[4], int j, int k, int l) {
            return row[j] * opposite[k][l] - row[k] * opposite[j][l] + row[l] * opposite[j][k];
        };
        const auto minus = [&](const Two(&row)[4], int j, int k, int l) {
            return row[k] * opposite[j][l] - row[j] * opposite[k][l] - row[l] * opposite[j][k];
        };
        return {{plus(matrix.odd, 1, 2, 3), minus(matrix.odd, 0, 2, 3), plus(matrix.odd, 0, 1, 3), minus(matrix.odd, 0, 1, 2)},
                {minus(matrix.even, 1, 2, 3), plus(matrix.even, 0, 2, 3), minus(matrix.even, 0, 1, 3), plus(matrix.even, 0, 1, 2)}};
    }

    // How much the value changes, at most, if each element of the matrix changes by its own size.
    double change() const {
        const RowPairs others = cofactors();
        Two sum{};
        for (int j = 0; j < 4; ++j)
            sum += vmkm::magnitude(matrix.even[j] * others.even[j]) + vmkm::magnitude(matrix.odd[j] * others.odd[j]);
        return sum[0] + sum[1];
    }

    // The inverse of a matrix computed in double precision, then rounded to single. Nothing is judged here: a singular matrix has a
    // determinant that is 0, or next to nothing beside its `magnitude`, and an inverse without meaning, infinities and NaNs included. One
    // that is not finite has nothing but NaNs.
    void storeInverse(Lanes<float, 4> (&row)[4]) const {
        const RowPairs columns = cofactors();
        const double reciprocal = std::isinf(value) ? std::numeric_limits<double>::quiet_NaN() : 1 / value;
        for (int i = 0; i < 4; ++i)
            row[i] = _mm_unpacklo_ps(_mm_cvtpd_ps(columns.even[i] * reciprocal), _mm_cvtpd_ps(columns.odd[i] * reciprocal));
    }
};

}  // namespace vmkm
