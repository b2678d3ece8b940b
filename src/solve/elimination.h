#pragma once
#include <cmath>
#include <cstdint>

// Gaussian elimination of matrices of any order, in memory at any address. Rows stay where they are: a list tells their order.
namespace vmkm {

template <class T> struct Unaligned { typedef T Type __attribute__((aligned(1), may_alias)); };

template <class T> class Elimination {
    using Element = typename Unaligned<T>::Type;
    using Index = typename Unaligned<int32_t>::Type;
    std::ptrdiff_t stride;
    Element* elements;
    Index* rows;
    T tolerance;

public:
    // `scratch` has room for order x order elements and `order` indices.
    Elimination(std::ptrdiff_t order, void* scratch, T tolerance)
        : stride(order),
          elements(static_cast<Element*>(scratch)),
          rows(reinterpret_cast<Index*>(elements + order * order)),
          tolerance(tolerance) {}

    struct Result {
        bool complete;  // no pivot was below the tolerance
        T sign;         // -1 after an odd number of exchanges of rows
        T pivots;       // the product of all but the last one
        T last;
    };

    // Of the matrix whose elements are `at(i, j)`. The multiples of a row are quotients, or products with the pivot's reciprocal.
    template <bool quotients, class At> Result run(std::ptrdiff_t order, const At& at) const {
        for (std::ptrdiff_t i = 0; i < order; ++i) {
            rows[i] = static_cast<int32_t>(i);
            for (std::ptrdiff_t j = 0; j < order; ++j) elements[i * stride + j] = at(i, j);
        }
        Result result{true, 1, 1, 0};
        for (std::ptrdiff_t k = 0; k < order - 1; ++k) {
            std::ptrdiff_t best = k;
            for (std::ptrdiff_t i = k + 1; i < order; ++i)
                if (std::abs(row(i)[k]) > std::abs(row(best)[k])) best = i;
            if (best != k) {
                const int32_t index = rows[k];
                rows[k] = rows[best], rows[best] = index;
                result.sign = -result.sign;
            }
            const Element* const pivotRow = row(k);
            const T pivot = pivotRow[k];
            if (std::abs(pivot) < tolerance) {
                result.complete = false;
                break;
            }
            const T reciprocal = 1 / pivot;
            for (std::ptrdiff_t i = k + 1; i < order; ++i) {
                Element* const reduced = row(i);
                const T multiple = quotients ? reduced[k] / pivot : reduced[k] * reciprocal;
                for (std::ptrdiff_t j = k + 1; j < order; ++j) reduced[j] = reduced[j] - pivotRow[j] * multiple;
            }
            result.pivots = result.pivots * pivot;
        }
        result.last = row(order - 1)[order - 1];
        return result;
    }

private:
    Element* row(std::ptrdiff_t i) const { return elements + rows[i] * stride; }
};

}  // namespace vmkm
