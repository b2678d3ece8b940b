/*
 * Solves with the LU factors of a matrix: each right-hand side is put in the order of the pivots,
 * then the lower factor is substituted forward and the upper one backward, both over the same x.
 * LUBackSubst checks the operands and hands their views to solveSystems with LUSolver, which
 * supplies loading and substitution. Rows of known order can be copied already permuted; a Shape
 * can be read in place through the pivot order. What load leaves on the diagonal must agree with
 * what solve does with it.
 */
#include "arithmetic/steps.h"
#include "solve/systems.h"

// Solutions by forward and backward substitution with the factors of a matrix.
namespace vmkm {
namespace {

// Additions fix the last bits: programs compare results with stored ones. In matrices above order 6, products add up in such steps, which
// begin where the unknowns do or, when there is a boundary, at an unknown whose number is a multiple of it.
struct LongSums {
    Stepping by;
    int boundary = 1;  // a power of two
};
// Backward sums start at another unknown in each row; a boundary above 1 still lets their steps
// begin at the same multiples.
template <class T, bool array> constexpr LongSums longSums(Elements elements) {
    constexpr int lanes = fullLanes<T>;
    if (elements == Elements::perElement) return lanes == 4 ? LongSums{{4, 4}, 2} : LongSums{{8, 4}, 2};
    if (array) return elements == Elements::adjacent ? LongSums{{8, 8}} : LongSums{{2, 2}};
    if (elements == Elements::adjacent) return {{8, 8}, lanes};
    return {{8, lanes == 4 ? 8 : 4}};
}

template <class T, Elements elements, bool array, bool shared> struct LUSolver {
    // Whether the diagonal gets the reciprocals of the pivots, of a known order: with one matrix for all systems.
    static constexpr bool multiplies(int order) { return shared && order >= 3; }
    template <class Real> using Factors = LargestSquare<Real>;  // in the order of the pivots

    // Entries count from 0 and name the stored row that serves as row i: with the order {2, 0, 1},
    // x[0] comes from b[2] and row 0 of the factors from stored row 2.
    static int place(const Matrix<const int32_t>& pivotOrder, int i) { return vmkm::load(pivotOrder.base + i); }

    template <class Size, class Rows, class M, class Pivots>
    static void load(Size size, Rows& rows, const M& from, const Pivots& pivotOrder) {
        if constexpr (isPlanesGroup<M> && mostEquations<Size> <= M::lanes) {  // one by one, elements take up to 1.5 times as long
            using Real = RealOf<T, M::lanes>;
            SquareOf<Real, Size::width> stored;
            loadRows(stored, from, size);
            for (int i = 0; i < size.height; ++i) {
                const auto places = loadLanes<M::lanes, int32_t>([&](int l) { return pivotOrder[l].at(0, i); });
                // As Reals, the row numbers compare to masks as wide as the elements. With places
                // {2, 0, 1, 0}, k = 0 matches in lanes 1 and 3, which take row 0 of their own
                // squares.
                const Real chosen = __builtin_convertvector(places, Real);
                std::ranges::copy(rowWhere(stored, [&](int k) { return chosen == forAll<Real>(k); }), rows[i]);
            }
        } else {
            forEachBelow(size.height, [&](int i) {
                const auto row = [&](int l) { return place(pivotOrder[l], i); };
                loadRow(rows[i], from, row, size.width);
            });
        }
        // A Shape keeps its pivots, whatever its order, because its solve divides by them.
        // Otherwise the reciprocals formed once here spare each right-hand side its divisions.
        if (std::is_same_v<Size, Shape> || !multiplies(size.height)) return;
        for (int i = 0; i < size.height; ++i) rows[i][i] = 1 / rows[i][i];
    }
    template <class Height, class X, class B, class M, class Pivots>
    static void loadRightSides(Height n, X x, const B& b, const M&, const Pivots& pivotOrder) {
        // x must not lie over b: with the order {1, 0}, writing x[0] = b[1] would destroy the b[0]
        // that x[1] still needs.
        const auto given = placesOf(b, 0);
        for (int i = 0; i < n; ++i) {
            RealOf<T, B::lanes> value;
            loadElements<1, B::elements>(&value, [&](int l, int) { return given(l, place(pivotOrder[shared ? 0 : l], i)); });
            x[i] = value;
        }
    }

    template <class Real, int n> static void solve(Order<n>, Real (&x)[n], const Factors<Real>& rows) {
        static_assert(n <= 6, "larger orders add up like a Shape");
#pragma GCC unroll largestKnownOrder  // so that everything stays in registers
        for (int i = 1; i < n; ++i) {
            for (int j = 1; j < i; ++j) x[i] = x[i] - rows[i][j] * x[j];
            x[i] = x[i] - rows[i][0] * x[0];  // the first column last
        }
#pragma GCC unroll largestKnownOrder
        for (int i = n - 1; i >= 0; --i) {
            // Above order 3, each row but the last begins with the last column, and the loop then
            // stops short of it: row 1 of order 5 subtracts columns 4, 2, 3, but row 0 of order 3
            // takes 1, 2.
            const bool lastFirst = n > 3 && i < n - 1;
            if (lastFirst) x[i] = x[i] - rows[i][n - 1] * x[n - 1];
            for (int j = i + 1; j < n - lastFirst; ++j) x[i] = x[i] - rows[i][j] * x[j];
            x[i] = multiplies(n) ? x[i] * rows[i][i] : x[i] / rows[i][i];
        }
    }

    template <class M, class Pivots> struct PivotedRowsInPlace {
        M matrix;
        Pivots pivotOrder;

        auto operator[](int i) const { return inPlace<elements>(matrix)[place(pivotOrder, i)]; }
    };
    template <class M, class Pivots> static auto rowsOf(const M& matrix, const Pivots& order) { return PivotedRowsInPlace{matrix, order}; }
    template <class Real, class Element, class X, class Rows> static void solve(Shape shape, X x, const Rows& rows) {
        const int n = shape.height;
        const auto productsOf = [&](const auto& row, int first, int end) {
            constexpr LongSums sums = longSums<T, array>(elements);
            const auto product = [&](std::ptrdiff_t j) { return Real(row[j]) * Real(x[j]); };
            // The mask gives the distance to the next multiple of the boundary: from first = 5
            // with boundary 4 it is 3, so products 5 to 7 are added in turn and the steps begin at
            // 8. The minimum keeps short sums within their end.
            const int whole = std::min(first + (-first & (sums.boundary - 1)), end);
            Real start{};
            for (int j = first; j < whole; ++j) start = start + product(j);
            return sumIn<T, sums.by>(
                end - whole, [&](std::ptrdiff_t j) { return product(whole + j); }, start);
        };
        // Nothing is divided here: the lower factor has an implied diagonal of 1, and the pivot is
        // stored in its place.
        for (int i = 1; i < n; ++i) x[i] = Real(x[i]) - productsOf(rows[i], 0, i);
        for (int i = n - 1; i >= 0; --i) {
            const auto row = rows[i];
            const Real y = x[i];
            x[i] = (i == n - 1 ? y : y - productsOf(row, i + 1, n)) / Real(row[i]);
        }
    }
};

template <class A, class X> struct LUBackSubst {
    template <class T, class D>
    static vmkmStatusCode implementation(typename A::template Operand<D, const T> src, Dense<const int32_t> pivotOrder,
                                         typename X::template Operand<D, const T> src2, typename X::template Operand<D, T> dst,
                                         SquareShape shape, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, pivotOrder, src2, dst)) return failure;
        const Length length{shape.order};
        const auto pivots = pivotOrder.view(length);
        // A single matrix has one pivot order for all right-hand sides, which loadRightSides reads
        // as member 0.
        return solveSystems<LUSolver, A, X, T>(shape, count, {A::array ? 1200 : 700}, noScratch, src2.view(length), dst.view(length),
                                               src.view(shape), A::array ? pivots : asSingle(pivots));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmLUBackSubst_mv, LUBackSubst<m, v>)
VMKM_EXPORT_ARRAYS(vmkmLUBackSubst_mva, LUBackSubst<m, va>)
VMKM_EXPORT_ARRAYS(vmkmLUBackSubst_mava, LUBackSubst<ma, va>)

}  // namespace vmkm
