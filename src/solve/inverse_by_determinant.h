#pragma once
#include "arithmetic/additions.h"
#include "solve/minors.h"

// Inverses of orders up to 4: minors divided by the determinant, which has to be trusted.
namespace vmkm {

template <int n, class Real> Real power(const Real& x) {
    if constexpr (n == 0) return forAll<Real>(1);
    else if constexpr (n == 1) return x;
    else return power<n / 2>(x) * power<n - n / 2>(x);
}

// The magnitudes of all terms of a determinant, added up.
template <class Real, int n> Real sizeOfTerms(const SquareOf<Real, n>& a) {
    std::array<Real, only(n)> sizes{forAll<Real>(1)};  // those of the first rows and each set of as many columns
    forEachConstant<only(n) - 1>([&](auto columns) {
        for (int j = 0; j < n; ++j) {
            if (columns & only(j)) continue;
            Real& size = sizes[columns | only(j)];
            size = size + sizes[columns] * magnitude(a[std::popcount(unsigned{columns})][j]);
        }
    });
    return sizes.back();
}
// A determinant that is smaller beside its terms may be nothing but rounding error.
template <class T> constexpr T leastRegular = 32 * std::numeric_limits<T>::epsilon();

// Sums lose digits where their terms cancel. Where elements times minors do, the matrix is nearly singular, and any other way to invert it
// loses as many. Where the terms of minors do, elimination loses fewer: so much must be left of them. Doubles have digits to spare.
template <class T> constexpr T leastOfMinors = sizeof(T) == 4 ? 0x1p-10 : 0x1p-16;
// And so much in the row where most is: else the determinant loses more than elimination does, as of points on a line. Doubles keep nine
// digits even so, and elimination would take up to seven times as long.
template <class T> constexpr T leastOfBestRow = sizeof(T) == 4 ? 0x1p-4 : 0x1p-11;

// Whether determinants are more than this share of their terms. Nothing may have overflowed or vanished: in some modes, what overflows
// becomes the largest number, and all below the least becomes 0.
template <int n, class Real> Mask<Real> areAbove(NumberOf<Real> share, const Real& determinant, const Real& terms, const Real& largest) {
    using T = NumberOf<Real>;
    const Real ofMinors = power<n - 1>(largest);  // what minors do not exceed by much
    const Real least = larger(terms * share, larger(ofMinors, forAll<Real>(1)) * leastUsual<T>);
    return (magnitude(determinant) > least) & (larger(terms, ofMinors) < forAll<Real>(std::numeric_limits<T>::max() / 64));
}

// Which inverses by determinants are as good as others.
template <class Real, int n> Mask<Real> areTrusted(const Real& determinant, const SquareOf<Real, n>& a, const SquareOf<Real, n>& inverse) {
    using T = NumberOf<Real>;
    const Real size = magnitude(determinant), terms = sizeOfTerms(a);
    Mask<Real> trusted = areAbove<n>(leastRegular<T>, determinant, terms, largestElement(a));
    if constexpr (n <= 2) return trusted;  // minors are elements
    Real best{};
    for (int i = 0; i < n; ++i) {
        Real timesMinors{};
        for (int j = 0; j < n; ++j) timesMinors = timesMinors + magnitude(a[i][j] * inverse[j][i]) * size;
        trusted = trusted & (timesMinors > terms * leastOfMinors<T>);
        best = larger(timesMinors, best);
    }
    return trusted & (best > terms * leastOfBestRow<T>);
}

// The largest elements of columns: that of all, and their product, which terms of determinants do not exceed.
template <class Real> struct LargestOfColumns {
    Real ofAll, product;

    template <std::size_t n> explicit LargestOfColumns(const Real (&each)[n]) : ofAll(each[0]), product(each[0]) {
        for (std::size_t j = 1; j < n; ++j) {
            ofAll = larger(each[j], ofAll);
            product = product * each[j];
        }
    }
};
template <class Real, int n> LargestOfColumns<Real> largestOfColumns(const SquareOf<Real, n>& a) {
    Real each[n] = {};
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) each[j] = larger(magnitude(a[i][j]), each[j]);
    return LargestOfColumns<Real>(each);
}
// A quick look that most of them pass: the determinant is large beside what the largest elements of the columns allow.
template <int n, class Real> Mask<Real> areLarge(const Real& determinant, const LargestOfColumns<Real>& largest) {
    return areAbove<n>(0x1p-8, determinant, largest.product, largest.ofAll);
}
// A second look, for doubles only: hardly any terms cancel, or those of the determinant do, but not those of the largest minor.
template <class Real, int n>
Mask<Real> areClear(const Real& determinant, const SquareOf<Real, n>& a, const LargestOfColumns<Real>& largest, const Real& ofInverse) {
    using T = NumberOf<Real>;
    const Mask<Real> large = areLarge<n>(determinant, largest);
    if constexpr (std::is_same_v<T, float>) return large;
    const Real terms = sizeOfTerms(a), minor = ofInverse * magnitude(determinant);
    return large | areAbove<n>(leastOfBestRow<T>, determinant, terms, largest.ofAll) |
           (areAbove<n>(leastOfMinors<T>, determinant, terms, largest.ofAll) & (minor > power<n - 1>(largest.ofAll) * leastOfBestRow<T>));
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

// What comes out.
template <class Real, int n> struct InverseByDeterminant {
    SquareOf<Real, n> inverse;
    bool inDoubt;

    template <class Destination> void storeTo(const Destination& destination) const { storeSquares(inverse, destination); }
};

}  // namespace vmkm
