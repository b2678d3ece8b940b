#pragma once
#include <emmintrin.h>

#include <cmath>

#include "arithmetic/numbers.h"

// Inverses of single 4x4 matrices: by cofactors, in double precision even if the matrix has single.
namespace vmkm {

// A 4x4 matrix whose rows lie side by side in pairs: lane l of even[j] is element (2 * l, j), lane l of odd[j] is element (2 * l + 1, j).
struct RowPairs {
    Vector<double, 2> even[4], odd[4];

    RowPairs() = default;
    [[gnu::always_inline]] explicit RowPairs(const Vector<float, 4> (&row)[4]) { pair(row[0], row[2], even), pair(row[1], row[3], odd); }

private:
    [[gnu::always_inline]] static void pair(__m128 a, __m128 b, Vector<double, 2> (&elements)[4]) {
        const __m128 first = _mm_unpacklo_ps(a, b), last = _mm_unpackhi_ps(a, b);
        elements[0] = _mm_cvtps_pd(first), elements[1] = _mm_cvtps_pd(_mm_movehl_ps(first, first));
        elements[2] = _mm_cvtps_pd(last), elements[3] = _mm_cvtps_pd(_mm_movehl_ps(last, last));
    }
};

// The inverse times the determinant, its columns in pairs: lane l of even[i] is element (i, 2 * l), of odd[i] element (i, 2 * l + 1).
struct Adjugate4 {
    using Two = Vector<double, 2>;

    Two even[4], odd[4];
    double determinant;
    double magnitude;  // of the terms that make the determinant, which is nothing but rounding error up to 2^-50 of this

    [[gnu::always_inline]] explicit Adjugate4(const RowPairs& m) {
        // The minors of rows 0 and 1 beside those of rows 2 and 3, and the other way round. Their products are exact if the elements were
        // in single precision: so matrices that are nearly singular keep their digits.
        Two minor[4][4], opposite[4][4];
        for (int j = 0; j < 3; ++j)
            for (int k = j + 1; k < 4; ++k) {
                minor[j][k] = m.even[j] * m.odd[k] - m.even[k] * m.odd[j];
                opposite[j][k] = __builtin_shufflevector(minor[j][k], minor[j][k], 1, 0);
            }
        const auto plus = [&](const Two(&row)[4], int j, int k, int l) __attribute__((always_inline)) {
            return row[j] * opposite[k][l] - row[k] * opposite[j][l] + row[l] * opposite[j][k];
        };
        const auto minus = [&](const Two(&row)[4], int j, int k, int l) __attribute__((always_inline)) {
            return row[k] * opposite[j][l] - row[j] * opposite[k][l] - row[l] * opposite[j][k];
        };
        even[0] = plus(m.odd, 1, 2, 3), odd[0] = minus(m.even, 1, 2, 3);
        even[1] = minus(m.odd, 0, 2, 3), odd[1] = plus(m.even, 0, 2, 3);
        even[2] = plus(m.odd, 0, 1, 3), odd[2] = minus(m.even, 0, 1, 3);
        even[3] = minus(m.odd, 0, 1, 2), odd[3] = plus(m.even, 0, 1, 2);

        const Two a = minor[0][1] * opposite[2][3], b = minor[0][2] * opposite[1][3], c = minor[0][3] * opposite[1][2];
        const Two sum = a - b + c, sizes = vmkm::magnitude(a) + vmkm::magnitude(b) + vmkm::magnitude(c);
        determinant = sum[0] + sum[1], magnitude = sizes[0] + sizes[1];
    }
    // Of a matrix in single precision. A determinant that is a NaN is no rounding error.
    bool isRoundingError() const { return std::abs(determinant) <= magnitude * 0x1p-50; }
};

// The inverse of a matrix in single precision, rounded once. Nothing is judged here: a singular matrix has a determinant that is 0, or
// next to nothing beside `magnitude`, and an inverse without meaning, infinities and NaNs included.
struct Inverse4 {
    Vector<float, 4> row[4];
    double determinant, magnitude;

    [[gnu::always_inline]] explicit Inverse4(const Vector<float, 4> (&m)[4]) : Inverse4(Adjugate4{RowPairs(m)}) {}
    [[gnu::always_inline]] explicit Inverse4(const Adjugate4& adjugate) : determinant(adjugate.determinant), magnitude(adjugate.magnitude) {
        const double reciprocal = 1 / determinant;
        for (int i = 0; i < 4; ++i)
            row[i] = _mm_unpacklo_ps(_mm_cvtpd_ps(adjugate.even[i] * reciprocal), _mm_cvtpd_ps(adjugate.odd[i] * reciprocal));
    }
};

}  // namespace vmkm
