#pragma once
#include <cstdlib>

#include "arithmetic/additions.h"
#include "arithmetic/group.h"
#include "fixed3d/values.h"

// Row vectors times matrices: one vector with whole rows of the matrix, or four vectors side by side with its elements.
namespace vmkm {

// Column j of a matrix, each element in all lanes.
struct Column {
    const Matrix4& matrix;
    int j;

    Four operator[](int i) const { return filled(matrix[i][j]); }
};

// Vector times matrix: in which order the products of two, three or four elements are added up. `p` is a vector, and m has the rows of the
// matrix; or p has the elements of several vectors, and m has those of a column. Term 3 of fewer elements is the last row: times 1.
template <Additions two, Additions three> struct SumOfProducts {
    template <int n, class P, class M> static Four sum(const Vec<n, P>& p, const M& m) {
        const auto term = [&](int i) { return i < n ? p[i] * m[i] : m[i]; };
        if constexpr (n == 2) return vmkm::sum<two>(term);
        else if constexpr (n == 3) return vmkm::sum<three>(term);
        else return vmkm::sum<"(0+1)+(2+3)">(term);
    }
};
// Points are followed by a 1: these two are the same but for their last bits. Which of them a function has is a promise; a new one may take
// either.
using PointSum = SumOfProducts<"3+0+1", "3+0+1+2">;
using PointSumInPairs = SumOfProducts<"3+0+1", "(3+2)+(0+1)">;
using DirectionSum = SumOfProducts<"0+1", "0+1+2">;  // followed by a 0

template <int n> Vec<n> firstOf(Four v) {
    return Vec<n>::each([&](int j) { return v[j]; });
}

// The first elements of vector * matrix.
template <class Sum, int results, int n> Vec<results> multiplied(const Vec<n>& vector, const Matrix4& m) {
    return firstOf<results>(Sum::sum(vector, m));
}
template <class Sum, int results, int n> Vec<results, Four> multiplied(const Vec<n, Four>& vectors, const Matrix4& m) {
    return Vec<results, Four>::each([&](int j) { return Sum::sum(vectors, Column{m, j}); });
}

// The same, divided by the last element.
template <int n> Vec<n> pointProduct(const Vec<n>& point, const Matrix4& m) {
    const Four sum = PointSumInPairs::sum(point, m);
    return firstOf<n>(sum / sum[3]);
}
template <int n> Vec<n, Four> pointProduct(const Vec<n, Four>& points, const Matrix4& m) {
    return multiplied<PointSumInPairs, n>(points, m) / PointSumInPairs::sum(points, Column{m, 3});
}

// Vectors in an array, as the C functions describe them.
template <class T> struct Vectors {
    T* base;
    int32_t stride;

    operator StandardView<T>() const { return {base, stride, 0, sizeof(T)}; }
};

// dst[k] = result(src[k]) for arrays of vectors of n elements. `result` takes one vector, or four side by side, and gives the same bits
// either way.
template <int n, Elements elements = Elements::adjacent, class Result>
void eachVector(const StandardView<const float>& src, const StandardView<float>& dst, std::ptrdiff_t count, const Result& result) {
    constexpr int results = decltype(result(Vec<n>{}))::size;
    const auto one = [&](std::ptrdiff_t k) {
        const auto found = result(Vec<n>::each([&](int j) { return load(src.member(k).at(0, j)); }));
        for (int j = 0; j < results; ++j) store(dst.member(k).at(0, j), found[j]);
    };
    const auto four = [&](std::ptrdiff_t k) {
        Vec<n, Four> vectors;
        loadElements<n, elements>(vectors.at, [&](int l, std::ptrdiff_t j) { return src.member(k + l).at(0, j); });
        storeElements<results, elements>(result(vectors).at, [&](int l, std::ptrdiff_t j) { return dst.member(k + l).at(0, j); });
    };
    // A result of four elements fills a register alone. Of results that overlap, the last one wins: they are stored one by one. Elements
    // that lie apart may alternate with those of other points, which is no overlap.
    const bool overlap = elements == Elements::adjacent && std::abs(dst.objStride) < std::ptrdiff_t{results * sizeof(float)};
    std::ptrdiff_t k = 0;
    if (results != 4 && !overlap)
        for (; k + 4 <= count; k += 4) four(k);
    for (; k < count; ++k) one(k);
}

}  // namespace vmkm
