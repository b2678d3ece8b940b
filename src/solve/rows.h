#pragma once
#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/group.h"
#include "arithmetic/numbers.h"
#include "frame/operands.h"

// Matrices to work on: copies of a group's members side by side, a copy of one, or one where it lies. rows[i][j] is an element of any.
namespace vmkm {

// Up to this order, each algorithm has an Order; an Algorithm (groups.h) may name a larger one for itself. The compiler stops wherever a
// larger Order would not add up like a Shape: it must.
constexpr int largestKnownOrder = 6;
// Up to this order, copies lie on the stack, several side by side. Larger matrices get units before determinants and inverses choose their
// pivots: so another limit would change bits of both.
constexpr int largestInBuffer = 32;

// The size of square matrices whose order is a constant, so that everything stays in registers. All others have a Shape.
template <int n> struct Order { static constexpr Constant<n> width{}, height{}; };

// Up to order 4, loading, arithmetic and storing are one function for each way in which elements may lie. Of larger matrices, all these
// ways share the arithmetic on copies: it is in functions that must not be inlined, or the machine code would be a third longer.
template <class Size> constexpr bool isSmall = requires { requires Size::width.value <= 4; };

// Copies. They are not cleared, which would take as long as small matrices do.
template <class Real, class Size> struct Buffer;
template <class Real, int n> struct Buffer<Real, Order<n>> {
    Real all[n * n];  // row by row

    explicit Buffer(Order<n> = {}) {}
    Real* operator[](std::ptrdiff_t i) { return all + i * n; }
    const Real* operator[](std::ptrdiff_t i) const { return all + i * n; }
};
template <class Real, int n> using SquareOf = Buffer<Real, Order<n>>;
template <class Real> struct Buffer<Real, Shape> {
    static constexpr int room = largestInBuffer * (largestInBuffer + 1);
    alignas(64) Real all[room];
    std::ptrdiff_t stride;

    // Of squares, all up to largestInBuffer fit, and no others: Workspace and lists of so many numbers rely on it.
    static bool fits(Shape shape) { return int64_t{shape.height} * (shape.width | 1) <= room; }
    explicit Buffer(Shape shape) : stride(shape.width | 1) {}  // odd: so a column is spread over the cache
    Real* operator[](std::ptrdiff_t i) { return all + i * stride; }
    const Real* operator[](std::ptrdiff_t i) const { return all + i * stride; }
};

// The rows of a matrix where it lies, in whatever way. Only if its elements are known to be adjacent, they are pointers.
template <Elements elements, class M> struct RowsInPlace {
    using Place = decltype(M{}.at(0, 0));
    using Number = Anywhere<std::remove_const_t<std::remove_pointer_t<Place>>>;
    using Element = std::conditional_t<std::is_const_v<std::remove_pointer_t<Place>>, const Number, Number>;
    struct Row {
        M matrix;
        std::ptrdiff_t i;

        Element& operator[](std::ptrdiff_t j) const { return *reinterpret_cast<Element*>(matrix.at(i, j)); }
    };
    M matrix;

    auto operator[](std::ptrdiff_t i) const {
        if constexpr (elements == Elements::adjacent) return reinterpret_cast<Element*>(matrix.at(i, 0));
        else return Row{matrix, i};
    }
};
template <Elements elements = Elements::strided, class M> RowsInPlace<elements, M> inPlace(const M& matrix) { return {matrix}; }

// Those of a buffer with one matrix.
template <class T> auto rowsOf(Buffer<T, Shape>& buffer) {
    constexpr std::ptrdiff_t size = sizeof(T);
    return inPlace<Elements::adjacent>(Matrix<T>{buffer[0], buffer.stride * size, size});
}
template <Elements elements, class M> auto rowsOf(const RowsInPlace<elements, M>& rows) { return rows; }

template <class Rows, class Members, class Size> void loadRows(Rows& rows, const Members& from, Size size) {
    forEachBelow(size.height, [&](auto i) { loadRow(rows[i], from, i, size.width); });
}
template <class Rows, class Members, class Size> void storeRows(Rows& rows, const Members& to, Size size) {
    forEachBelow(size.height, [&](auto i) { storeRow(rows[i], to, i, size.width); });
}

// Of each member the row k for which isRow(k) holds.
template <class Real, int n, class IsRow> std::array<Real, n> rowWhere(const SquareOf<Real, n>& rows, const IsRow& isRow) {
    std::array<Real, n> row;
    std::copy_n(rows[0], n, row.data());
    for (int k = 1; k < n; ++k) {
        const Mask<Real> chosen = isRow(k);
        for (int j = 0; j < n; ++j) row[j] = choose(chosen, rows[k][j], row[j]);
    }
    return row;
}
// The row whose place is i.
template <class Real, int n> std::array<Real, n> rowAt(int i, const SquareOf<Real, n>& rows, const Real (&places)[n]) {
    return rowWhere(rows, [&](int k) { return places[k] == forAll<Real>(i); });
}
// Whether rows that go to a place of their own in each member are brought into that order first: floats in planes take up to 1.4 times as
// long without.
template <class Members> constexpr bool takesWholeRows = isPlanesGroup<Members> && sizeof(typename Members::Element) == 4;

// Sums from here on are right even if some of their terms have vanished because they were too small.
template <class T> constexpr T leastUsual = std::numeric_limits<T>::min() / std::numeric_limits<T>::epsilon();

template <class Real, int n> Real largestElement(const SquareOf<Real, n>& a) {
    Real largest[2] = {};  // one after the other would wait
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) largest[(i + j) % 2] = larger(largest[(i + j) % 2], magnitude(a[i][j]));
    return larger(largest[0], largest[1]);
}
template <class Real, class Rows> Real largestElement(Rows& rows, int height, int width) {
    Real largest[4] = {};  // of every fourth column: one after the other would wait
    for (int i = 0; i < height; ++i)
        inBlocks<4>(width, [&]<int columns>(std::ptrdiff_t j) {
            for (int c = 0; c < columns; ++c) largest[c] = larger(magnitude(Real(rows[i][j + c])), largest[c]);
        });
    return larger(larger(largest[0], largest[1]), larger(largest[2], largest[3]));
}

}  // namespace vmkm
