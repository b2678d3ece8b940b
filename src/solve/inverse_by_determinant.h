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

// A determinant is trusted if the terms that it is the sum of are not much larger, and none of them may have overflowed or vanished. In
// some modes, what overflows becomes the largest number, and all below the least becomes 0. The sums have up to 24 terms.
//
// How small it may be beside these terms. Doubles have digits to spare.
template <class T> constexpr T leastTrusted = sizeof(T) == 4 ? 0x1p-10 : 0x1p-16;

// Most are trusted because they are large beside what the largest element allows.
template <int n, class Real> Mask<Real> isLarge(const Real& determinant, const Real& largest) {
    using T = NumberOf<Real>;
    constexpr T scale = 8 / leastTrusted<T>;
    const Real bound = power<n>(largest) * T{32};  // infinite if something may have overflowed, or the largest number in some modes
    return (magnitude(determinant) * scale > larger(bound, forAll<Real>(leastUsual<T> * scale))) &
           (bound < forAll<Real>(std::numeric_limits<T>::max()));
}
// Which ones are not trusted.
template <class Real, int n> Mask<Real> areDoubtful(const Real& determinant, const SquareOf<Real, n>& a) {
    using T = NumberOf<Real>;
    const Real largest = largestElement(a);
    const Mask<Real> others = !isLarge<n>(determinant, largest);
    if (!any(others)) return others;
    // sums[columns] adds up the magnitudes of the terms of a determinant: that of the first rows and these columns.
    std::array<Real, only(n)> sums{forAll<Real>(1)};
    for (unsigned columns = 0; columns < only(n) - 1; ++columns)
        for (int j = 0; j < n; ++j) {
            if (columns & only(j)) continue;
            Real& sum = sums[columns | only(j)];
            sum = sum + sums[columns] * magnitude(a[std::popcount(columns)][j]);
        }
    const Real sum = sums.back(), ofMinors = power<n - 1>(largest);  // what minors do not exceed by much
    const Real limit = larger(larger(sum * leastTrusted<T>, ofMinors * leastUsual<T>), forAll<Real>(leastUsual<T>));
    const auto inRange = larger(sum, ofMinors) < forAll<Real>(std::numeric_limits<T>::max() / 32);
    return others & !((magnitude(determinant) > limit) & inRange);
}
// Whether one is not trusted, asked if not all are large. That is rare, and stays out of the way.
template <int n, class Real, class Members> [[gnu::noinline]] bool isDoubtful(Real determinant, const Members& members) {
    SquareOf<Real, n> a;
    loadSquares(a, members);
    return any(areDoubtful(determinant, a));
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
