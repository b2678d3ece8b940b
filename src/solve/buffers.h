#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/group.h"
#include "arithmetic/numbers.h"
#include "frame/operands.h"

// Copies of matrices to work on. An order is a constant up to 6, where everything stays in registers, and a number elsewhere.
namespace vmkm {

constexpr int largestKnown = 6, largestInBuffer = 32;
constexpr bool isKnown(int order) { return order >= 3 && order <= largestKnown; }

// The size of a matrix, or of its system: an order, or a shape.
constexpr int squareOrder(int order) { return order; }
constexpr int squareOrder(Shape shape) { return shape.width == shape.height ? shape.width : 0; }
template <class Order> constexpr Order unknowns(Order order) { return order; }
constexpr int unknowns(Shape shape) { return shape.width; }
template <class Order> constexpr Order equations(Order order) { return order; }
constexpr int equations(Shape shape) { return shape.height; }

// Matrices side by side: buffer[i][j]. They are not cleared, which would take as long as small matrices do.
template <class Real, class Height, class Width = Height> class Buffer {
    alignas(64) Real all[largestInBuffer * (largestInBuffer + 1)];
    std::ptrdiff_t stride;

public:
    static bool fits(int height, int width) { return int64_t{height} * (width | 1) <= largestInBuffer * (largestInBuffer + 1); }
    Buffer(Height, Width width) : stride(width | 1) {}  // odd: so a column is spread over the cache
    Real* operator[](std::ptrdiff_t i) { return all + i * stride; }
};
template <class Real, int height, int width> class Buffer<Real, Constant<height>, Constant<width>> {
    Real all[height][width];

public:
    Buffer(Constant<height> = {}, Constant<width> = {}) {}
    Real* operator[](std::ptrdiff_t i) { return all[i]; }
    const Real* operator[](std::ptrdiff_t i) const { return all[i]; }
};

template <class Real> using KnownRows = Buffer<Real, Constant<largestKnown>>;

// The number of a row or column, of each matrix.
template <class Real> using Index = std::conditional_t<lanesOf<Real> == 1, int, Mask<Real>>;

// Exchanges them where the mask holds.
template <class M, class Value> void exchange(const M& where, Value& x, Value& y) {
    const Value old = x;
    x = choose(where, y, x), y = choose(where, old, y);
}

// Rows of so many elements, or of those up to the diagonal.
struct ToDiagonal {};
template <class I, class Width> constexpr Width lengthOf(I, Width width) { return width; }
template <class I> constexpr auto lengthOf(I row, ToDiagonal) { return next(row); }

template <class Matrices, class Members, class Height, class Width>
void loadMatrices(Matrices& a, const Members& from, Height height, Width width) {
    forEachBelow(height, [&](auto i) { loadRow(a[i], from, i, lengthOf(i, width)); });
}
// Row i goes to row place(i), a number or a function of the member.
template <class Matrices, class Members, class Height, class Width, class Row>
void storeMatrices(Matrices& a, const Members& to, Height height, Width width, const Row& place) {
    forEachBelow(height, [&](auto i) { storeRow(a[i], to, place(i), lengthOf(i, width)); });
}
template <class Matrices, class Members, class Height, class Width>
void storeMatrices(Matrices& a, const Members& to, Height height, Width width) {
    storeMatrices(a, to, height, width, [](auto i) { return i; });
}

// Subtracts a multiple of one row from another, from column j on: of a single matrix with adjacent elements, as many at once as fill a
// vector. Large ones take up to 4 times as long without.
template <class Row, class Real> void subtractMultiple(const Row& row, const Row& other, const Real& multiple, int j, const int end) {
    if constexpr (requires { row.first; }) {
        constexpr int lanes = fullLanes<Real>;
        using Whole = Vector<Real, lanes>;
        for (; j + lanes <= end; j += lanes)
            storeWhole(row.first + j, loadWhole<Whole>(row.first + j) - loadWhole<Whole>(other.first + j) * multiple);
    }
    for (; j < end; ++j) row[j] = row[j] - other[j] * multiple;
}

template <class Real, class Matrices> Real largestElement(Matrices& a, int height, int width) {
    Real largest{};
    for (int i = 0; i < height; ++i)
        for (int j = 0; j < width; ++j) largest = larger(magnitude(Real(a[i][j])), largest);
    return largest;
}

// Computes a copy of one matrix by attempt(rows, carefully), which returns whether it fails: then the destination stays as it is, but for
// matrices that are too large for a buffer. These are copied to the destination, so that there is no second attempt.
template <Elements elements, class Source, class Destination, class Width, class Attempt>
bool failsInCopy(const Source& source, const Destination& destination, int height, Width width, const Attempt& attempt) {
    using T = std::remove_pointer_t<decltype(destination.at(0, 0))>;
    const auto copy = [&](const auto& from, const auto& to) {
        for (int i = 0; i < height; ++i)
            for (int j = 0; j < lengthOf(i, width); ++j) to[i][j] = T(from[i][j]);
    };
    const RowsInPlace<elements, Source> given{source};
    const RowsInPlace<elements, Destination> results{destination};
    const int columns = lengthOf(height - 1, width);
    if (!Buffer<T, int>::fits(height, columns)) return copy(given, results), attempt(results, true);
    Buffer<T, int> buffer(height, columns);
    const RowsInPlace<Elements::adjacent, Matrix<T>> own{{buffer[0], (buffer[1] - buffer[0]) * std::ptrdiff_t{sizeof(T)}, sizeof(T)}};
    for (const bool carefully : {false, true}) {
        copy(given, own);
        if (!attempt(own, carefully)) return copy(own, results), false;
    }
    return true;
}

// Calls use(units) while each column of a matrix is divided by its own unit: a power of two, for which its elements are neither so small
// that their reciprocals overflow, nor so large that these vanish. Larger elements than 1 mostly stay as they are, for beside them there
// may be small ones. Of the factors that `use` leaves, only the upper one is in these units.
template <class T, class Rows, class Use> bool inUnits(const Rows& a, int height, int width, const Use& use) {
    constexpr T huge = std::numeric_limits<T>::max() / 16;
    T* const units = static_cast<T*>(__builtin_alloca(width * sizeof(T)));
    std::fill_n(units, width, T{});
    for (int i = 0; i < height; ++i)
        for (int j = 0; j < width; ++j) units[j] = larger(magnitude(T(a[i][j])), units[j]);
    for (int j = 0; j < width; ++j) units[j] = units[j] < 1 ? powerOfTwo(units[j]) : units[j] < huge ? 1 : 16;
    const bool scales = std::any_of(units, units + width, [](T unit) { return unit != 1; });
    for (int i = 0; i < height && scales; ++i)
        for (int j = 0; j < width; ++j) a[i][j] = a[i][j] / units[j];
    const bool result = use(units);
    for (int i = 0; i < height && scales; ++i)
        for (int j = i; j < width; ++j) a[i][j] = a[i][j] * units[j];
    return result;
}

}  // namespace vmkm
