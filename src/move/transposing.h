#pragma once
#include "arithmetic/in_registers.h"
#include "frame/operands.h"

// Transposing in registers.
namespace vmkm::move {

// ---- Squares of as many rows and columns as a register has lanes ----

template <class T> struct Square { Lanes<T, fullLanes<T>> row[fullLanes<T>]; };

template <class T> Square<T> transposed(Square<T> square) {
    transpose(square.row);
    return square;
}

// The part of a matrix that begins with element (i, j).
template <class T> Square<T> squareAt(const Matrix<const T>& matrix, std::ptrdiff_t i, std::ptrdiff_t j) {
    const T* const first = inOwnRegister(matrix.at(i, 0) + j);  // else GCC keeps an address for each row, and runs out of registers
    Square<T> square;
    for (int r = 0; r < fullLanes<T>; ++r) square.row[r] = loadRegister<Lanes<T, fullLanes<T>>>(shifted(first, r * matrix.rowStride));
    return square;
}
// Without its first `done` rows.
template <class T> void storeSquare(const Square<T>& square, const Matrix<T>& matrix, std::ptrdiff_t i, std::ptrdiff_t j, int done = 0) {
    T* const first = inOwnRegister(matrix.at(i, 0) + j);
    for (int r = 0; r < fullLanes<T>; ++r)
        if (r >= done) storeRegister(shifted(first, r * matrix.rowStride), square.row[r]);
}

// A matrix in squares; the last ones of a row or a column reach back over others. `at(i, j)` gives that of the source from element (i, j)
// on, and `put(i, j, square)` stores one in the result. A strip of rows becomes two cache lines of each row of the result.
template <class T> constexpr std::ptrdiff_t strip = 128 / sizeof(T);
template <class T, class At, class Put>
void transposeSquares(Shape shape, const At& at, const Put& put, std::ptrdiff_t firstStrip = strip<T>) {
    constexpr std::ptrdiff_t side = fullLanes<T>;
    for (std::ptrdiff_t top = 0, bottom = firstStrip; top < shape.height; top = bottom, bottom += strip<T>) {
        bottom = std::min<std::ptrdiff_t>(bottom, shape.height);
        for (std::ptrdiff_t column = 0; column < shape.width; column += side) {
            const std::ptrdiff_t j = std::min(column, shape.width - side);
            std::ptrdiff_t i = top;
            for (; i + side <= bottom; i += side) put(j, i, transposed(at(i, j)));
            if (i < bottom) put(j, bottom - side, transposed(at(bottom - side, j)));
        }
    }
}

// ---- Small matrices, held in registers as one row ----

// The place in the source of the element that comes to `place` in the result, which has so many columns and rows.
template <int width, int height> constexpr int transposedFrom(int place) { return place % width * height + place / width; }

// The numbers of two registers that hold all of these elements between them, if there are such.
struct HeldBy {
    int a = 0, b = 0;
    bool exists = false;
};
template <class Whole, std::size_t n> constexpr HeldBy registersWith(const std::array<int, n>& elements) {
    for (int a = 0; a < Whole::registers; ++a)
        for (int b = a; b < Whole::registers; ++b)
            if (TwoRegisters<Whole::lanes>{Whole::first(a), Whole::first(b)}.hold(elements)) return {a, b, true};
    return {};
}
template <int width, int height, class Whole, int... place>
constexpr HeldBy sourcesOf = registersWith<Whole>(std::array{transposedFrom<width, height>(place)...});

// The result, which has `width` columns; `stored(r)` is register r of the source. A register of the result takes one shuffle if two of the
// source hold its elements, else three. What a compiler makes of single elements moved between registers is far slower.
template <int width, int height, class Whole, class Stored> Whole transposed(const Stored& stored) {
    using Register = typename Whole::Register;
    using Bits = Lanes<std::conditional_t<Whole::lanes == 2, long, int>, Whole::lanes>;  // integers are shuffled without a copy
    const auto pick = [&]<int... place>() {
        constexpr HeldBy by = sourcesOf<width, height, Whole, place...>;
        constexpr TwoRegisters<Whole::lanes> from{Whole::first(by.a), Whole::first(by.b)};
        return Register(
            __builtin_shufflevector(Bits(stored(by.a)), Bits(stored(by.b)), from.lane(transposedFrom<width, height>(place))...));
    };
    Whole result;
    forEachConstant<Whole::registers>([&](auto r) {
        constexpr int e = Whole::first(r);
        if constexpr (Whole::lanes == 2) result.part[r] = pick.template operator()<e, e + 1>();
        else if constexpr (sourcesOf<width, height, Whole, e, e + 1, e + 2, e + 3>.exists)
            result.part[r] = pick.template operator()<e, e + 1, e + 2, e + 3>();
        else
            result.part[r] = __builtin_shufflevector(pick.template operator()<e, e, e + 1, e + 1>(),
                                                     pick.template operator()<e + 2, e + 2, e + 3, e + 3>(), 0, 2, 4, 6);
    });
    return result;
}

// The same for any small matrix: stores a result of `width` columns and `height` rows from `to` on. `at.operator()<lanes>(e)` gives so many
// elements of the source, from its element e on.
template <int width, int height, class T, class At> void transposeWhole(const At& at, T* to) {
    constexpr int elements = width * height, last = elements - 1, lanes = fullLanes<T>;
    constexpr bool areSquares = width % lanes == 0 && height % lanes == 0, fillAllRegisters = elements > 16 * lanes;
    if constexpr (areSquares || fillAllRegisters) {
        static_assert(width >= lanes && height >= lanes, "a square needs as many columns and rows as a register has lanes");
        const auto squareFrom = [&](std::ptrdiff_t i, std::ptrdiff_t j) {
            Square<T> square;
            for (int r = 0; r < lanes; ++r) square.row[r] = at.template operator()<lanes>((i + r) * height + j);
            return square;
        };
        const auto storeIn = [to](std::ptrdiff_t i, std::ptrdiff_t j, const Square<T>& square) {
            for (int r = 0; r < lanes; ++r) storeRegister(to + (i + r) * width + j, square.row[r]);
        };
        if constexpr (areSquares && width == height) {
            // Each with its counterpart: so the result may replace the source.
            for (std::ptrdiff_t i = 0; i < height; i += lanes) {
                for (std::ptrdiff_t j = 0; j < i; j += lanes) {
                    const Square<T> below = transposed(squareFrom(i, j)), above = transposed(squareFrom(j, i));
                    storeIn(j, i, below);
                    storeIn(i, j, above);
                }
                storeIn(i, i, transposed(squareFrom(i, i)));
            }
        } else {
            transposeSquares<T>({height, width}, squareFrom, storeIn);
        }
    } else {
        constexpr bool lastIsAlone = elements % lanes == 1;  // it stays where it is, and would need a register of its own
        using Whole = InRegisters<T, lastIsAlone ? last : elements>;
        const Whole result = transposed<width, height, Whole>([&](int r) { return at.template operator()<lanes>(Whole::first(r)); });
        if constexpr (lastIsAlone) store(to + last, at.template operator()<1>(last));
        result.store(to);
    }
}

}  // namespace vmkm::move
