#pragma once
#include <cstdint>

#include "eigen/eigenvectors.h"
#include "eigen/hessenberg.h"
#include "eigen/qr_iteration.h"
#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"

// One general matrix after another: what the functions have in common.
namespace vmkm::general {

// Memory for a matrix of order n: n x n elements for it and for each set of vectors, then some columns to work in.
template <class T> struct Memory {
    T* elements;
    std::ptrdiff_t n;

    Square<T> matrix() const { return {elements, n}; }
    Square<T> vectors(int set) const { return {elements + (set + 1) * n * n, n}; }
    Work<T> work(int sets) const {
        T* const first = vectors(sets).elements;
        return {first, {first + n, first + 2 * n}};
    }
};

// M = Z T Z^T: leaves T in place of the matrix and Z in the first set of vectors.
template <ShiftsFrom from, class T> [[gnu::noinline]] vmkmStatusCode findSchurForm(Memory<T> memory, Work<T> work, Eigenvalues<T> values) {
    const auto h = memory.matrix(), z = memory.vectors(0);
    // Of elements that are not negligible, the squares and the roundings to float must not vanish.
    constexpr T leastRounded = from == ShiftsFrom::floats ? std::numeric_limits<float>::min() : 0;
    values.unit = scaleUp(h, std::max(std::sqrt(std::numeric_limits<T>::min()), leastRounded) / eps<T>);
    reduceToHessenberg(h, work.norms, work.parts[0]);
    formOrthogonal(h, work.norms, z);
    clearBelowSubdiagonal(h);
    return iterate<from>(h, z, values);
}

// The elements that a matrix of order n needs of the caller's scratch memory, for eigenvalues alone or with vectors. A few are left over.
constexpr int64_t scratchElements(int64_t n, bool vectors) { return n * ((vectors ? 3 : 1) * n + 5); }

// Callers' memory need not be aligned, but there is more than needed.
template <class T> T* aligned(void* scratch) {
    constexpr std::uintptr_t boundary = 16;
    const std::uintptr_t beyond = reinterpret_cast<std::uintptr_t>(scratch) % boundary;
    return reinterpret_cast<T*>(static_cast<char*>(scratch) + (beyond ? boundary - beyond : 0));
}

template <class Matrix, class T> void copyIn(const Matrix& matrix, std::ptrdiff_t n, T* elements) {
    for (std::ptrdiff_t i = 0; i < n; ++i)
        for (std::ptrdiff_t j = 0; j < n; ++j) elements[i * n + j] = load(matrix.at(i, j));
}
template <class Matrix, class T> void copyOut(const T* vectors, std::ptrdiff_t n, const Matrix& destination) {
    for (std::ptrdiff_t i = 0; i < n; ++i)
        for (std::ptrdiff_t j = 0; j < n; ++j) store(destination.at(i, j), vectors[j * n + i]);
}

// The road of every call. `Stages::solve(memory, values)` computes the eigenvalues of the matrix in a Memory<T>, and the sets of vectors
// that the function returns. Row i of the caller's matrix is column i there: M is its transpose. Set i of the vectors goes to destination
// i, one vector a column.
template <class Stages, class Many, class T, class Source, class... Destinations>
vmkmStatusCode solveMembers(SquareShape shape, Many count, Dense<T> scratch, Dense<T> realParts, Dense<T> imaginaryParts, Source src,
                            Destinations... vectors) {
    using enum Check;
    using Places = Checks<offsets, strides>;
    const Sizes given{shape, count};
    if (const auto failure = Checks<nulls, sizes, counts>::failure(given, src, scratch, realParts, imaginaryParts, vectors...))
        return failure;
    if (const auto failure = Places::failure(given, src)) return failure;
    if (const auto failure = Places::failure(given, vectors...)) return failure;

    const std::ptrdiff_t n = shape.order;
    constexpr bool withVectors = sizeof...(vectors) > 0;
    const auto slice = [&](int32_t first, int32_t objects, void* room) __attribute__((noinline)) {
        T forOrderOne[8];
        T* const elements = n == 1 ? forOrderOne : aligned<T>(room);
        for (std::ptrdiff_t k = first; k < std::ptrdiff_t{first} + objects; ++k) {
            copyIn(src.view(shape).member(k), n, elements);
            if (const auto failure =
                    Stages::solve(Memory<T>{elements, n}, Eigenvalues<T>{realParts.base + k * n, imaginaryParts.base + k * n}))
                return failure;
            [[maybe_unused]] const T* set = elements;
            (copyOut(set += n * n, n, vectors.view(shape).member(k)), ...);
        }
        return vmkmStatusCode{vmkmOk};
    };
    const int64_t work = n * ((withVectors ? 3 : 1) * n + 1) * count.objects;
    const std::size_t bytes = scratchElements(n, withVectors) * sizeof(T);
    return inSlices(count, work, withVectors ? 500 : 250, work * 30, {scratch.base, bytes}, slice);
}

}  // namespace vmkm::general
