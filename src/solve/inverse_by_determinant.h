#pragma once
#include "arithmetic/additions.h"
#include "solve/inverse_by_elimination.h"
#include "solve/minors.h"

// Inverses of orders up to 4: minors divided by the determinant. Where its terms cancel, it may lose more digits than elimination does, as
// of covariances of points on a line. So it is compared with them, and what is doubtful is found in another way.
namespace vmkm {

// The magnitudes of a determinant's terms, added up, and the largest element of the matrix.
template <class Real> struct Terms { Real sum, largestElement; };
template <class Real, int n> Terms<Real> termsOf(const SquareOf<Real, n>& a) {
    std::array<Real, only(n)> sums;  // for the first rows and each set of as many columns
    sums[0] = forAll<Real>(1);
    forEachConstant<only(n) - 1>([&](auto before) {
        constexpr unsigned columns = before + 1, row = std::popcount(columns) - 1, first = std::countr_zero(columns);
        Real& sum = sums[columns];
        sum = sums[columns & ~only(first)] * magnitude(a[row][first]);
        for (unsigned j = first + 1; j < n; ++j)
            if (columns & only(j)) sum = sum + sums[columns & ~only(j)] * magnitude(a[row][j]);
    });
    return {sums.back(), largestElement(a)};
}
// About the same in half the time, unless rows have units of their own: as if four terms had the largest element of each column.
template <class Real, int n> Terms<Real> aboutTermsOf(const SquareOf<Real, n>& a) {
    Terms<Real> terms{forAll<Real>(4), {}};
    for (int j = 0; j < n; ++j) {
        Real largest = magnitude(a[0][j]);
        for (int i = 1; i < n; ++i) largest = larger(magnitude(a[i][j]), largest);
        terms.sum = terms.sum * largest;
        terms.largestElement = larger(largest, terms.largestElement);
    }
    return terms;
}

// So much must be left of the terms. With half of it, errors of floats reach 15 times those of elimination. Doubles have six bits to spare,
// and elimination would take ten times as long. Minors of order 2 are elements: any other way loses as many digits.
template <class T, int n> constexpr T leastLeft = n <= 2 ? 32 * std::numeric_limits<T>::epsilon() : sizeof(T) == 4 ? 0x1p-10 : 0x1p-20;

template <int n, class Real> Real power(const Real& x) {
    if constexpr (n == 0) return forAll<Real>(1);
    else if constexpr (n == 1) return x;
    else return power<n / 2>(x) * power<n - n / 2>(x);
}
// Whether so much is left, and nothing has overflowed or vanished on the way: in some modes, what overflows becomes the largest number, and
// all below the least becomes 0.
template <int n, class Real> Mask<Real> areTrusted(const Real& determinant, const Terms<Real>& terms) {
    using T = NumberOf<Real>;
    const Real ofMinors = power<n - 1>(terms.largestElement);  // where it is far above the determinant, small minors may have vanished
    const Real least = larger(terms.sum * leastLeft<T, n>, larger(ofMinors, forAll<Real>(1)) * leastUsual<T>);
    const Real most = larger(terms.sum, ofMinors) * T{8};  // minors are sums of up to 6 products
    return (magnitude(determinant) > least) & (most < forAll<Real>(std::numeric_limits<T>::max()));
}

// Returns the determinant, or 0, which is never trusted, if the reciprocal of a pivot may have overflowed.
template <class Real> Real invert2(const SquareOf<Real, 2>& a, SquareOf<Real, 2>& inverse) {
    const auto exchanged = magnitude(a[1][0]) > magnitude(a[0][0]);
    const auto row = [&](int i, int j) { return choose(exchanged, a[1 - i][j], a[i][j]); };
    const Real last = row(1, 1) - row(0, 1) * (row(1, 0) * (1 / row(0, 0)));
    const Real determinant = choose(exchanged, -last, last) * row(0, 0);
    const Real reciprocal = 1 / determinant;
    inverse[0][0] = a[1][1] * reciprocal;
    inverse[0][1] = 0 - a[0][1] * reciprocal;
    inverse[1][0] = 0 - a[1][0] * reciprocal;
    inverse[1][1] = a[0][0] * reciprocal;
    return choose(magnitude(row(0, 0)) < forAll<Real>(std::numeric_limits<NumberOf<Real>>::min()), Real{}, determinant);
}

// The additions are those of the determinant's terms.
template <Additions additions, class Real> Real invert3(const SquareOf<Real, 3>& a, SquareOf<Real, 3>& inverse) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const int r = (j + 1) % 3, s = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
            inverse[i][j] = a[r][c] * a[s][d] - a[r][d] * a[s][c];
        }
    const Real det = sum<additions>(std::array{a[0][0] * inverse[0][0], a[1][0] * inverse[0][1], a[2][0] * inverse[0][2]});
    const Real reciprocal = 1 / det;
    for (Real& element : inverse.all) element = element * reciprocal;
    return det;
}

// By minors that are formed once: those without column i make row i.
template <class Real> Real invert4(const SquareOf<Real, 4>& a, SquareOf<Real, 4>& inverse) {
    const auto on23 = minorsOnColumns<2, 3>(a);
    const auto on01 = minorsOnColumns<0, 1>(a);
    const auto product = [&](unsigned rows) { return on01.on[rows] * on23.on[15 - rows]; };
    const Real det = (product(3) - product(5)) + (product(9) + product(6)) - (product(10) - product(12));
    const Real reciprocal = 1 / det;
    const auto finishRow = [&]<unsigned columns>(const Minors<Real, 4, columns>& minors) {
        constexpr int i = std::countr_one(columns);
        forEachConstant<4>([&](auto j) { inverse[i][j] = minors.on[15 & ~only(j)] * ((i + j) % 2 ? -reciprocal : reciprocal); });
    };
    finishRow(expanded<1, Expansion("0-1+2")>(a, on23));
    finishRow(expanded<0, Expansion("0-1+2")>(a, on23));
    finishRow(expanded<3, Expansion("0-1+2")>(a, on01));
    finishRow(expanded<2, Expansion("0-1+2")>(a, on01));
    return det;
}

// Floats in double precision, and back.
inline double widened(float x) { return x; }
inline Twice<Lanes<double, 2>> widened(Lanes<float, 4> x) { return {_mm_cvtps_pd(x), _mm_cvtps_pd(_mm_movehl_ps(x, x))}; }
inline float rounded(double x) { return static_cast<float>(x); }
inline Lanes<float, 4> rounded(const Twice<Lanes<double, 2>>& x) { return _mm_movelh_ps(_mm_cvtpd_ps(x.a), _mm_cvtpd_ps(x.b)); }

// An element that was rounded to a float is off by up to epsilon, one that was computed by some more.
constexpr float mostRounding = 4 * epsilon<float>;

// Of floats, in double precision: products of two are exact there, so that no digit is lost that counts. Returns which matrices are
// regular: those whose determinant can't come to be 0 if each element changes by as much.
template <class Real, int n> [[gnu::noinline]] Mask<Real> invertInDouble(const SquareOf<Real, n>& a, SquareOf<Real, n>& inverse) {
    using Precise = decltype(widened(Real{}));
    SquareOf<Precise, n> exact, found;
    for (int e = 0; e < n * n; ++e) exact.all[e] = widened(a.all[e]);
    if constexpr (n == 2) invert2(exact, found);
    else if constexpr (n == 3) invert3<"0+1+2">(exact, found);
    else invert4(exact, found);
    for (int e = 0; e < n * n; ++e) inverse.all[e] = rounded(found.all[e]);
    Real change{};  // of the determinant, beside itself, if each element changes by its own size
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) change = change + magnitude(a[i][j] * inverse[j][i]);
    return change * mostRounding < forAll<Real>(1);
}

// The inverses of a group.
template <class Real, int n> struct InverseByDeterminant {
    SquareOf<Real, n> inverse;
    Real determinant;
    bool inDoubt;

    template <class Destination> void storeTo(const Destination& destination) const { storeSquares(inverse, destination); }

    // A closer look. Those that are doubtful are found in another way: of floats in double precision, of doubles by elimination.
    template <class Source, class Destination> bool storeBetter(const Source& source, const Destination& destination) const {
        SquareOf<Real, n> a, better;
        loadSquares(a, source);
        // What passed the quick look passes here, too: so no bit depends on what stands beside a matrix.
        const Mask<Real> doubtful = !(areTrusted<n>(determinant, aboutTermsOf(a)) | areTrusted<n>(determinant, termsOf(a)));
        if (!any(doubtful)) {
            storeTo(destination);
            return false;
        }
        Mask<Real> regular;
        if constexpr (std::is_same_v<NumberOf<Real>, float>) regular = invertInDouble(a, better);
        else regular = invertByElimination(a, doubtful, better);
        for (int e = 0; e < n * n; ++e) better.all[e] = choose(doubtful, better.all[e], inverse.all[e]);
        if (any(doubtful & !regular)) return true;
        storeSquares(better, destination);
        return false;
    }
};

}  // namespace vmkm
