#pragma once
#include <array>

#include "arithmetic/constants.h"
#include "arithmetic/lanes.h"
#include "product/vector_call.h"

// Products d = A x + b in planes: a register holds the same element of several members.
namespace vmkm::product {

// One element of every member of an array, which begins at `first`; or of the operand that all members share.
template <bool isArray, class T> class Plane {
    using Register = Lanes<T, fullLanes<T>>;
    std::conditional_t<isArray, const T*, Register> elements;

public:
    Plane() = default;
    explicit Plane(const T* first) {
        if constexpr (isArray) elements = first;
        else elements = filled(load(first));
    }
    Register operator[](std::ptrdiff_t k) const {
        if constexpr (isArray) return loadRegister<Register>(elements + k);
        else return elements;
    }
};
template <bool isArray, int n, class T> std::array<Plane<isArray, T>, n> planesAt(const T* const* firsts) {
    std::array<Plane<isArray, T>, n> planes;
    for (int e = 0; e < n; ++e) planes[e] = Plane<isArray, T>(firsts[e]);
    return planes;
}

inline constexpr int mostPlanes = 64;  // of an operand, at a time

// Some rows of `count` members, which are whole groups. Each operand is given by the places of the first member's elements. All of x is
// read before results are written, which may replace it.
template <class T> using RowsInPlanes = void(std::ptrdiff_t count, const T* const* a, const T* const* x, const T* const* b, T* const* d);
template <ShapeAdditions additions, int terms, int rows, VectorCall call, class T>
void multiplyRowsInPlanes(std::ptrdiff_t count, const T* const* a, const T* const* x, const T* const* b, T* const* d) {
    static_assert(rows * terms <= mostPlanes);
    static_assert(rows > 1 || !additions.differ, "a single row doesn't know whether it is the last one");
    using Register = Lanes<T, fullLanes<T>>;
    const auto matrix = planesAt<call.matrices, rows * terms>(a);
    const auto vector = planesAt<call.vectors, terms>(x);
    constexpr int addedRows = call.hasAdded() ? rows : 0;
    const auto added = planesAt<(call.added == Added::vectors), addedRows>(b);
    std::array<T*, rows> results;
    std::copy_n(d, rows, results.begin());
    repeat<2>(count / fullLanes<T>, [&](std::ptrdiff_t group) {
        const std::ptrdiff_t k = group * fullLanes<T>;
        Register factors[terms];
        for (int j = 0; j < terms; ++j) factors[j] = vector[j][k];
        forEachConstant<rows>([&](auto i) {
            constexpr bool isLast = additions.differ && i == rows - 1;
            const auto term = [&](int j) { return factors[j] * matrix[i * terms + j][k]; };
            Register own{};
            if constexpr (call.hasAdded()) own = added[i][k];
            storeRegister(results[i] + k, sumOf<T, additions, isLast, terms, call.hasAdded()>(term, own));
        });
    });
}

template <class T> struct PlanesKernel {
    RowsInPlanes<T>* multiply;
    int rows;  // so many at a time
};

// Returns how many members it has done: whole groups. Where they lie is found out here, once for all shapes.
template <bool hasAdded, class Source, class Result, class T>
[[gnu::noinline]] int multiplyPlanes(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, int results,
                                     PlanesKernel<T> kernel) {
    constexpr int most = 512;  // members at a time: their x stays in the first cache
    const int whole = count - count % fullLanes<T>;
    for (std::ptrdiff_t k = 0; k < whole; k += most)
        for (int first = 0; first < results; first += kernel.rows) {
            const T *ofA[mostPlanes], *ofX[mostPlanes], *ofB[mostPlanes];
            T* ofD[mostPlanes];
            for (int j = 0; j < terms; ++j) ofX[j] = x.member(k).at(0, j);
            for (int i = 0; i < kernel.rows; ++i) {
                for (int j = 0; j < terms; ++j) ofA[i * terms + j] = a.member(k).at(first + i, j);
                if (hasAdded) ofB[i] = b.member(k).at(0, first + i);
                ofD[i] = d.member(k).at(0, first + i);
            }
            kernel.multiply(std::min<std::ptrdiff_t>(most, whole - k), ofA, ofX, ofB, ofD);
        }
    return whole;
}

}  // namespace vmkm::product
