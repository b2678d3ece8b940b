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
template <Additions two, Additions three> struct Products {
    template <int n, class P, class M> static Four sum(const Vec<n, P>& p, const M& m) {
        const auto term = [&](int i) { return i < n ? p[i] * m[i] : m[i]; };
        if constexpr (n == 2) return vmkm::sum<two>(term);
        else if constexpr (n == 3) return vmkm::sum<three>(term);
        else return vmkm::sum<"(0+1)+(2+3)">(term);
    }
};
using Homogeneous = Products<"3+0+1", "3+0+1+2">;
using Point = Products<"3+0+1", "(3+2)+(0+1)">;
using Direction = Products<"0+1", "0+1+2">;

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
    const Four sum = Point::sum(point, m);
    return firstOf<n>(sum / sum[3]);
}
template <int n> Vec<n, Four> pointProduct(const Vec<n, Four>& points, const Matrix4& m) {
    return multiplied<Point, n>(points, m) / Point::sum(points, Column{m, 3});
}

// Four vectors without gaps. In the three registers that they fill, each element of a vector has a lane that its other elements have not:
// so the lanes are put in order first, and then chosen.
inline void storePacked(const Vec<3, Four>& vectors, float* first) {
    const Four x = pick<0, 3, 2, 1>(vectors[0]), y = pick<1, 0, 3, 2>(vectors[1]), z = pick<2, 1, 0, 3>(vectors[2]);
    _mm_storeu_ps(first, __builtin_shufflevector(__builtin_shufflevector(x, y, 0, 5, 2, 3), z, 0, 1, 6, 3));
    _mm_storeu_ps(first + 4, __builtin_shufflevector(__builtin_shufflevector(x, y, 4, 1, 2, 7), z, 0, 5, 2, 3));
    _mm_storeu_ps(first + 8, __builtin_shufflevector(__builtin_shufflevector(x, y, 0, 1, 6, 3), z, 4, 1, 2, 7));
}

// Vectors in an array, as the C functions describe them.
template <class T> struct Points {
    T* base;
    int32_t stride;

    operator StandardView<T>() const { return {base, stride, 0, sizeof(T)}; }
};

// dst[k] = result(src[k]) for arrays of vectors of n elements. `result` takes one vector, or four side by side, and gives the same bits
// either way.
template <int n, Elements elements = Elements::adjacent, class Result>
void eachVector(StandardView<const float> src, StandardView<float> dst, std::ptrdiff_t count, const Result& result) {
    constexpr int results = decltype(result(Vec<n>{}))::size;
    constexpr bool adjacent = elements == Elements::adjacent;
    const auto advance = [&](int vectors) { src = src.from(vectors), dst = dst.from(vectors), count -= vectors; };
    const auto one = [&]() {
        Vec<n> vector;
        if constexpr (adjacent && n == 4) vector = firstOf<4>(loadWhole<Four>(src.base));
        else vector = Vec<n>::each([&](int j) { return load(src.member(0).at(0, j)); });
        const auto found = result(vector);
        for (int j = 0; j < results; ++j) store(dst.member(0).at(0, j), found[j]);
    };
    // A result of four elements fills a register: one vector at a time is faster.
    if (results != 4 && count >= 4) {
        if (adjacent && std::abs(dst.objStride) < std::ptrdiff_t{results * sizeof(float)})
            for (; count >= 4; advance(1)) one();  // of results that overlap, the last one wins
        constexpr std::ptrdiff_t packed = 3 * sizeof(float);
        if constexpr (adjacent && n == 3 && results == 3)
            if (src.objStride == packed && dst.objStride == packed)
                for (; count >= 4; advance(4))
                    storePacked(result(Vec<3, Four>::each([&](int j) { return columnOf<3>(src.base, j); })), dst.base);
        for (; count >= 4; advance(4)) {
            Vec<n, Four> vectors;
            loadFrom<n, elements>(vectors.at, [&](int l, std::ptrdiff_t j) { return src.member(l).at(0, j); });
            storeTo<results, elements>(result(vectors).at, [&](int l, std::ptrdiff_t j) { return dst.member(l).at(0, j); });
        }
    }
    for (; count > 0; advance(1)) one();
}

}  // namespace vmkm
