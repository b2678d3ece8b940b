#pragma once
#include <cstddef>
#include <type_traits>

#include "arithmetic/numbers.h"
#include "frame/operands.h"

// The symmetric eigenproblem is written once for a type Real: one number, or the same number of several matrices. Comparisons of them
// give a condition for each matrix, and `choose` chooses by it.
namespace vmkm::symmetric {

// Two vectors: while one waits for a root or a quotient, the other computes.
template <class V> struct Twice {
    V a, b;

    Twice() : a{}, b{} {}
    Twice(V first, V second) : a(first), b(second) {}
    Twice(decltype(V{}[0] + 0) x) : a(V{} + x), b(V{} + x) {}

    friend Twice operator+(Twice x, Twice y) { return {x.a + y.a, x.b + y.b}; }
    friend Twice operator-(Twice x, Twice y) { return {x.a - y.a, x.b - y.b}; }
    friend Twice operator*(Twice x, Twice y) { return {x.a * y.a, x.b * y.b}; }
    friend Twice operator/(Twice x, Twice y) { return {x.a / y.a, x.b / y.b}; }
    friend auto operator<(Twice x, Twice y) { return Twice<decltype(x.a < y.a)>{x.a < y.a, x.b < y.b}; }
    friend auto operator<=(Twice x, Twice y) { return Twice<decltype(x.a < y.a)>{x.a <= y.a, x.b <= y.b}; }
    friend auto operator>(Twice x, Twice y) { return y < x; }
    friend auto operator==(Twice x, Twice y) { return Twice<decltype(x.a < y.a)>{x.a == y.a, x.b == y.b}; }
    friend Twice operator&&(Twice x, Twice y) { return {x.a & y.a, x.b & y.b}; }
    friend Twice operator!(Twice x) { return {~x.a, ~x.b}; }
};

template <class Real> constexpr int numbersIn = 1;
template <class V> constexpr int numbersIn<Twice<V>> = 2 * sizeof(V) / sizeof(V{}[0]);

template <class Condition, class Real> Real choose(Condition condition, Real x, Real y) { return condition ? x : y; }
template <class Mask, class V> Twice<V> choose(Twice<Mask> mask, Twice<V> x, Twice<V> y) {
    return {mask.a ? x.a : y.a, mask.b ? x.b : y.b};
}

using vmkm::any, vmkm::magnitude, vmkm::squareRoot;
template <class Mask> bool any(Twice<Mask> mask) { return any(mask.a | mask.b); }
template <class V> Twice<V> squareRoot(Twice<V> x) { return {squareRoot(x.a), squareRoot(x.b)}; }
template <class V> Twice<V> magnitude(Twice<V> x) { return {magnitude(x.a), magnitude(x.b)}; }

// As many numbers as Real holds, side by side in memory, where they are rounded to the type T.
using Singles = Twice<Vector<float, 4>>;
using Doubles = Twice<Vector<double, 2>>;
template <class Real, class T> Real read(const T* from) {
    if constexpr (std::is_same_v<Real, Singles>) return {_mm_loadu_ps(from), _mm_loadu_ps(from + 4)};
    else if constexpr (!std::is_same_v<Real, Doubles>) return load(from);
    else if constexpr (std::is_same_v<T, double>) return {_mm_loadu_pd(from), _mm_loadu_pd(from + 2)};
    else {
        const __m128 four = _mm_loadu_ps(from);
        return {_mm_cvtps_pd(four), _mm_cvtps_pd(_mm_movehl_ps(four, four))};
    }
}
template <class T, class Real> void write(T* to, Real x) {
    if constexpr (std::is_same_v<Real, Singles>) _mm_storeu_ps(to, x.a), _mm_storeu_ps(to + 4, x.b);
    else if constexpr (!std::is_same_v<Real, Doubles>) store(to, static_cast<T>(x));
    else if constexpr (std::is_same_v<T, double>) _mm_storeu_pd(to, x.a), _mm_storeu_pd(to + 2, x.b);
    else _mm_storeu_ps(to, _mm_movelh_ps(_mm_cvtpd_ps(x.a), _mm_cvtpd_ps(x.b)));
}

// A matrix, or a list as its only row. Element (i, j) of several matrices lies side by side from `place.at(i, j)` on.
template <class Number, class Place> struct Elements {
    using Real = Number;
    using Stored = std::remove_pointer_t<decltype(std::declval<Place>().at(0, 0))>;
    Place place;

    Real operator()(std::ptrdiff_t i, std::ptrdiff_t j) const { return read<Real>(place.at(i, j)); }
    void set(std::ptrdiff_t i, std::ptrdiff_t j, Real x) const { write(place.at(i, j), x); }
    template <class Condition> void update(Condition where, std::ptrdiff_t i, std::ptrdiff_t j, Real x) const {
        set(i, j, choose(where, x, (*this)(i, j)));
    }
    Real operator()(std::ptrdiff_t j) const { return (*this)(0, j); }
    void set(std::ptrdiff_t j, Real x) const { set(0, j, x); }
    template <class Condition> void update(Condition where, std::ptrdiff_t j, Real x) const { update(where, 0, j, x); }

    auto transposed() const { return Elements<Real, Place>{place.transposed()}; }
    static Real rounded(Real x) {
        Stored stored[numbersIn<Real>];
        write(stored, x);
        return read<Real>(stored);
    }
};
template <class Real, class Place> Elements<Real, Place> elements(const Place& place) { return {place}; }

// In place of the eigenvectors where none are wanted.
struct NoVectors {
    NoVectors view(Shape) const { return {}; }
    NoVectors from(std::ptrdiff_t) const { return {}; }
    NoVectors member(std::ptrdiff_t) const { return {}; }
};
template <class Real> NoVectors elements(NoVectors) { return {}; }
template <class Group> NoVectors together(NoVectors, std::ptrdiff_t, const Group&) { return {}; }
template <class Vectors> constexpr bool wanted = !std::is_same_v<Vectors, NoVectors>;

}  // namespace vmkm::symmetric
