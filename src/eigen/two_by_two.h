#pragma once
#include "eigen/working_matrix.h"

namespace vmkm::general {

// A 2x2 block (a, b; c, d) in its standard form, upper triangular or with equal diagonal elements and b and c of opposite signs,
// and the rotation (cs, -sn; sn, cs) that leads to it.
template <class T> struct StandardBlock {
    T a, b, c, d;
    T cs = 1, sn = 0;

    // Of the first eigenvalue, whose real part is a. The other one is d, with the opposite imaginary part.
    T imaginaryPart() const {
        if (!(std::abs(c) > tiny<T>)) return 0;
        return static_cast<T>(std::sqrt(double{std::abs(b)}) * std::sqrt(double{std::abs(c)}));
    }
};

template <class T> StandardBlock<T> standardise(T a, T b, T c, T d) {
    const auto isZero = [](T x) { return std::abs(x) <= tiny<T>; };
    const auto sign = [](T x) { return x < 0 ? T{-1} : T{1}; };
    const T difference = a - d;
    if (isZero(c)) return {a, b, c, d};
    if (isZero(b)) return {d, -c, 0, a, 0, 1};
    if (isZero(difference) && sign(b) != sign(c)) return {a, b, c, d};

    const T p = difference * T{0.5};
    const T larger = std::max(std::abs(b), std::abs(c)), smaller = std::min(std::abs(b), std::abs(c)) * sign(b) * sign(c);
    const T scale = std::max(std::abs(p), larger);
    const T z = (p / scale) * p + (larger / scale) * smaller;
    if (z >= 4 * eps<T>) {  // two real eigenvalues
        const T root = static_cast<T>(std::sqrt(double{scale}) * std::sqrt(double{z}));
        const T distance = p > 0 ? p + root : p - root;
        const T length = hypotenuse(c, distance);
        return {d + distance, b - c, 0, d - smaller * (larger / distance), distance / length, c / length};
    }

    // Complex eigenvalues, or real ones that nearly agree: make the elements of the diagonal equal.
    const T sum = b + c, length = hypotenuse(sum, difference);
    const T cs = static_cast<T>(std::sqrt((double{std::abs(sum) / length} + 1) * 0.5));
    const T sn = (sum < 0 ? p : -p) / (length * cs);
    const T aa = a * cs + b * sn, bb = b * cs - a * sn, cc = c * cs + d * sn, dd = d * cs - c * sn;
    const T upper = bb * cs + dd * sn, lower = cc * cs - aa * sn, mean = ((dd + aa) * cs + (cc - bb) * sn) * T{0.5};
    if (isZero(lower)) return {mean, upper, lower, mean, cs, sn};
    if (isZero(upper)) return {mean, -lower, 0, mean, -sn, cs};
    if (sign(upper) != sign(lower)) return {mean, upper, lower, mean, cs, sn};

    const T rootOfUpper = std::sqrt(std::abs(upper)), rootOfLower = std::sqrt(std::abs(lower));
    const T half = rootOfUpper * rootOfLower * sign(lower), unit = 1 / std::sqrt(std::abs(upper + lower));
    const T newCs = (cs * rootOfUpper - sn * rootOfLower) * unit, newSn = (cs * rootOfLower + sn * rootOfUpper) * unit;
    return {mean + half, upper - lower, 0, mean - half, newCs, newSn};
}

}  // namespace vmkm::general
