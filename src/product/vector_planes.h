#pragma once
#include <cstring>

#include "arithmetic/lanes.h"
#include "product/vector_call.h"

// Products d = A x + b in planes: a register holds the same element of several members. They go row by row, so that the places of a row's
// elements stay in registers.
namespace vmkm::product {

// The same element of all members, from the first one on; or of a single operand.
template <bool ofEach, class T> class SameElement {
    using Register = Lanes<T, fullLanes<T>>;
    std::conditional_t<ofEach, const T*, Register> elements;

public:
    SameElement() = default;
    explicit SameElement(const T* first) {
        if constexpr (ofEach) elements = first;
        else elements = filled(load(first));
    }
    Register operator[](std::ptrdiff_t k) const {
        if constexpr (ofEach) return loadRegister<Register>(elements + k);
        else return elements;
    }
};

// One row of whole groups. `a` and `x` are the places of its factors in the first member.
template <class T> using RowKernel = void(std::ptrdiff_t count, const T* const* a, const T* const* x, const T* b, T* d);
template <ShapeAdditions additions, bool isLast, int terms, VectorCall call, class T>
void multiplyRow(std::ptrdiff_t count, const T* const* a, const T* const* x, const T* b, T* d) {
    SameElement<call.matrices, T> row[terms];
    SameElement<call.vectors, T> vector[terms];
    for (int j = 0; j < terms; ++j) {
        row[j] = SameElement<call.matrices, T>(a[j]);
        vector[j] = SameElement<call.vectors, T>(x[j]);
    }
    const SameElement<call.addedVectors, T> added(b);
    for (std::ptrdiff_t k = 0; k < count; k += fullLanes<T>) {
        const auto term = [&](int j) { return vector[j][k] * row[j][k]; };
        storeRegister(d + k, sumOf<T, additions, isLast, terms, call.hasAdded>(term, added[k]));
    }
}

template <class T> struct RowKernels {
    RowKernel<T>* usual;
    RowKernel<T>* last;  // for rows with their own additions
    bool hasAdded;
};

// Returns how many members it has done: whole groups. Where they lie is found out here for all kernels.
template <int mostTerms, class Source, class Result, class T>
[[gnu::noinline]] int multiplyPlanes(const Source& a, const Source& x, const Source& b, const Result& d, int count, int terms, Rows rows,
                                     const RowKernels<T>& kernels) {
    constexpr int most = 512;  // members at a time: their x stays in the first cache
    constexpr int largestInPlace = 6;
    T room[largestInPlace][most];  // for results that replace x, until all of it is read
    const bool inPlace = rows.count <= largestInPlace && d.member(0).at(0, 0) == x.member(0).at(0, 0);
    const int whole = count - count % fullLanes<T>;
    for (int k = 0; k < whole; k += most) {
        const int some = std::min(most, whole - k);
        const auto matrix = a.member(k);
        const auto vector = x.member(k), added = b.member(k);
        const auto to = d.member(k);
        const T *ofA[mostTerms], *ofX[mostTerms];
        for (int j = 0; j < terms; ++j) ofX[j] = vector.at(0, j);
        for (int i = 0; i < rows.count; ++i) {
            for (int j = 0; j < terms; ++j) ofA[j] = matrix.at(i, j);
            const auto kernel = i < rows.usual ? kernels.usual : kernels.last;
            kernel(some, ofA, ofX, kernels.hasAdded ? added.at(0, i) : ofX[0], inPlace ? room[i] : to.at(0, i));
        }
        for (int i = 0; i < rows.count && inPlace; ++i) std::memcpy(to.at(0, i), room[i], some * sizeof(T));
    }
    return whole;
}

}  // namespace vmkm::product
