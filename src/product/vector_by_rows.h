#pragma once
#include "arithmetic/in_registers.h"
#include "product/vector_call.h"

// Rows of four or more adjacent elements, multiplied as they lie: as many rows as a register has lanes give a register of results.
//
// In all of these functions, row l begins at `rowAt(l)`, and is multiplied by `vectorOf(l)`.
namespace vmkm::product {

// Register r of each row times register r of its vector.
template <class T, int terms, class VectorOf, class RowAt>
void multiplyPart(Lanes<T, fullLanes<T>>* product, int r, const VectorOf& vectorOf, const RowAt& rowAt) {
    for (int l = 0; l < fullLanes<T>; ++l) product[l] = InRegisters<T, terms>::loadPart(rowAt(l), r) * vectorOf(l).part[r];
}
// All products, in the end each row in a lane.
template <class T, int terms, class VectorOf, class RowAt>
std::array<Lanes<T, fullLanes<T>>, terms> productsOfRows(const VectorOf& vectorOf, const RowAt& rowAt) {
    using Row = InRegisters<T, terms>;
    std::array<typename Row::Register, terms> product;
    for (int r = 0; r < Row::registers; ++r) {
        typename Row::Register part[Row::lanes];
        multiplyPart<T, terms>(part, r, vectorOf, rowAt);
        transpose(part);
        for (int l = 0; l < std::min(Row::lanes, terms); ++l) product[Row::first(r) + l] = part[l];
    }
    return product;
}
// Their sums in steps of a register: rows and lanes are exchanged only once, and for the terms that are left.
template <class T, int terms, class VectorOf, class RowAt>
Lanes<T, fullLanes<T>> sumsInSteps(const VectorOf& vectorOf, const RowAt& rowAt) {
    using Row = InRegisters<T, terms>;
    constexpr int lanes = Row::lanes, whole = terms / lanes;
    typename Row::Register partial[lanes], part[lanes];
    multiplyPart<T, terms>(partial, 0, vectorOf, rowAt);
    for (int r = 1; r < whole; ++r) {
        multiplyPart<T, terms>(part, r, vectorOf, rowAt);
        for (int l = 0; l < lanes; ++l) partial[l] += part[l];
    }
    auto total = typename Row::Register{} + sumsOfLanes(partial);
    if constexpr (whole < Row::registers) {
        multiplyPart<T, terms>(part, whole, vectorOf, rowAt);
        transpose(part);
        for (int j = whole * lanes; j < terms; ++j) total += part[j - Row::first(whole)];
    }
    return total;
}
// Their sums as `additions` says.
template <class T, ShapeAdditions additions, int terms, class VectorOf, class RowAt>
Lanes<T, fullLanes<T>> sumsOfRows(const VectorOf& vectorOf, const RowAt& rowAt) {
    using Value = Lanes<T, fullLanes<T>>;
    if constexpr (additions.step == fullLanes<T>) {
        return sumsInSteps<T, terms>(vectorOf, rowAt);
    } else if constexpr (areOfLanes<T>(additions)) {
        Value product[fullLanes<T>];
        multiplyPart<T, terms>(product, 0, vectorOf, rowAt);
        return sumsOfLanes(product);
    } else {
        const auto product = productsOfRows<T, terms>(vectorOf, rowAt);
        return sumOf<T, additions, /*isLast=*/false, terms, /*hasAdded=*/false>([&](int j) { return product[j]; }, Value{});
    }
}

// The rows of a member's matrix, and its vector, which lies as they do.
template <class T, ShapeAdditions additions, int terms> struct SumsAlongRows {
    using Row = InRegisters<T, terms>;
    Row vector;
    Matrix<const T> matrix;

    void setMatrix(const Matrix<const T>& from) { matrix = from; }
    void setVector(const Matrix<const T>& from) { vector = Row::load(from.base); }

    // See SumsOfColumns. Rows that another register holds too are not computed again.
    template <int size> Lanes<T, fullLanes<T>> sums(int /*r*/, int first, const Lanes<T, fullLanes<T>>& /*added*/) const {
        const auto rowAt = [&](int l) { return matrix.at(first + std::min(l, size - 1), 0); };
        return sumsOfRows<T, additions, terms>([&](int) -> const Row& { return vector; }, rowAt);
    }
    T lastSum(int i, T /*added*/) const {
        Row product;
        for (int r = 0; r < Row::registers; ++r) product.part[r] = Row::loadPart(matrix.at(i, 0), r) * vector.part[r];
        const auto term = [&](int j) { return T{product.part[j / Row::lanes][j - Row::first(j / Row::lanes)]}; };
        return sumOf<T, additions, /*isLast=*/true, terms, /*hasAdded=*/false>(term, T{});
    }
};

}  // namespace vmkm::product
