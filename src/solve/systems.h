#pragma once
#include <xmmintrin.h>

#include <utility>

#include "solve/groups.h"

// Solutions of linear systems with the result of a decomposition. `Systems` is the algorithm that groups.h asks for, and a Solver has what
// differs between decompositions. `matrix...` is the matrix, and for LU its pivot order:
//     Factors<Real>                            the rows of a group's matrices, of an order that is a constant, and what `load` adds
//     load(size, rows, matrix...)              copies the rows of a group's matrices
//     rowsOf(matrix...)                        the rows of one matrix, where they lie
//     loadRightSides(height, x, b, matrix...)  copies right-hand sides to x, in the order of the rows
//     solve<Real>(size, x, factors)            makes solutions of them, in place, for an order that is a constant. The first unknown
//                                              comes last, and depends on all others: Overflows looks at nothing else
//     solve<Real, Element>(shape, x, rows)     the same for any other. An Element is a Real, or a T of one matrix where it lies
namespace vmkm {

// Has room for every order that is a constant.
template <class Real> using LargestSquare = SquareOf<Real, largestKnownOrder>;

// How many equations there are at most.
template <class Size> constexpr int mostEquations = Buffer<char, Size>::room;
template <int n> constexpr int mostEquations<Order<n>> = n;

// Notices, while it lives, what overflows on the way to solutions. When rounding to nearest, that becomes infinite, and so does the first
// unknown, or NaN, for multiples of all others were subtracted from it. In other modes it may become the largest number, and only the
// processor knows.
template <class T> class Overflows {
    static constexpr unsigned flag = _MM_EXCEPT_OVERFLOW;
    static constexpr T most = std::numeric_limits<T>::max();
    T limit;  // below it, the first unknown tells that nothing has overflowed
    bool wasRaised = false;

    // Without asking the processor, which takes as long as a small system.
    static bool isToNearest() {
        T one = 1;
        asm volatile("" : "+x"(one));
        constexpr T little = std::numeric_limits<T>::epsilon() / 8;
        return one + little == one - little;
    }
    static bool takeFlag() {
        asm volatile("" ::: "memory");  // what came before has been computed
        const unsigned state = _mm_getcsr();
        if (state & flag) _mm_setcsr(state & ~flag);
        asm volatile("" ::: "memory");  // what follows is not computed before
        return state & flag;
    }
    template <class Real> [[gnu::noinline]] bool isConfirmed(Real firstUnknown) const {
        const bool isRaised = limit != most && takeFlag();  // always taken: else it would tell of the next members
        return isRaised || any(!(magnitude(firstUnknown) < forAll<Real>(most)));
    }

public:
    Overflows() : limit(isToNearest() ? most : 0) {
        if (limit == 0) wasRaised = takeFlag();
    }
    ~Overflows() {
        if (wasRaised) _mm_setcsr(_mm_getcsr() | flag);
    }
    Overflows(const Overflows&) = delete;

    // Since it was last asked.
    template <class Real> bool haveHappened(const Real& firstUnknown) const {
        return any(!(magnitude(firstUnknown) < forAll<Real>(limit))) && isConfirmed(firstUnknown);
    }
};

// The right-hand sides, and then the solutions in their place.
template <class Real, class Size> struct Solutions {
    Size size;
    Real x[mostEquations<Size>];
    bool inDoubt;

    explicit Solutions(Size size) : size(size) {}
    template <class Members> void storeTo(const Members& to) const { storeRow(x, to, 0, size.width); }
};

template <class X, class T> void multiply(X x, int n, T factor) {
    for (int i = 0; i < n; ++i) x[i] = x[i] * factor;
}

// `shared` if all systems have the same matrix.
template <class Solver, class T, bool shared> struct Systems : Algorithm<T, vmkmOk> {
    Overflows<T> overflows;
    Scratch scratch;                                                    // room for the equations, or none
    typename Solver::template Factors<Lanes<T, fullLanes<T>>> factors;  // of a matrix that all systems share, if its order is known

    explicit Systems(Scratch scratch) : scratch(scratch) {}

    template <class... M> [[gnu::noinline]] void loadFactors(Shape shape, const M&... matrix) {
        constexpr Group<fullLanes<T>> same{};  // all zeros: each lane gets the one matrix
        this->withKnownOrder(shape, [&](auto size) { Solver::load(size, factors, groupView(matrix, 0, same)...); });
    }

    // A shared matrix needs no room.
    static bool fits(Shape shape) { return shared ? shape.height <= mostEquations<Shape> : Buffer<T, Shape>::fits(shape); }
    static constexpr bool isQuickerAlone = false;  // `carefully` begins in the same way

    template <int n, class B, class... M> auto operator()(Order<n> size, const B& b, const M&... matrix) const {
        static_assert(n <= largestKnownOrder, "Factors have no room for it");
        using Real = RealOf<T, B::lanes>;
        Solutions<Real, Order<n>> found(size);
        Solver::loadRightSides(size.height, found.x, b, matrix...);
        if constexpr (shared && B::lanes > 1) {
            Solver::template solve<Real>(size, found.x, factors);
        } else {
            typename Solver::template Factors<Real> own;
            Solver::load(size, own, matrix...);
            Solver::template solve<Real>(size, found.x, own);
        }
        found.inDoubt = overflows.haveHappened(found.x[0]);
        return found;
    }
    template <class B, class... M> auto operator()(Shape shape, const B& b, const M&... matrix) const {
        using Real = RealOf<T, B::lanes>;
        Solutions<Real, Shape> found(shape);
        Real* const x = found.x;
        x[0] = Real{};  // GCC does not know that there is an equation
        Solver::loadRightSides(shape.height, x, b, matrix...);
        if constexpr (shared) {  // one matrix is read where it lies
            Solver::template solve<Real, T>(shape, x, Solver::rowsOf(matrix[0]...));
        } else {
            Buffer<Real, Shape> rows(shape);
            static_assert(sizeof found + sizeof rows <= mostOfStack);
            Solver::load(shape, rows, matrix...);
            Solver::template solve<Real, Real>(shape, x, rows);
        }
        found.inDoubt = overflows.haveHappened(found.x[0]);
        return found;
    }
    // If a number overflows on the way, the system is solved again in a larger unit, in which small numbers may lose digits.
    template <class B, class X, class... M> bool carefully(Shape shape, const B& b, const X& to, const M&... matrix) const {
        const auto room =
            scratch.bytes ? scratch.base : __builtin_alloca(shape.height * sizeof(T));  // there may be any number of equations
        const auto x = static_cast<Anywhere<T>*>(room);
        for (const T unit : {1, 1 << 16}) {
            Solver::loadRightSides(shape.height, x, b, matrix...);
            if (unit > 1) multiply(x, shape.height, 1 / unit);
            Solver::template solve<T, T>(shape, x, Solver::rowsOf(matrix[0]...));
            if (unit > 1) multiply(x, shape.height, unit);
            if (!overflows.haveHappened(T(x[0]))) break;
        }
        for (int i = 0; i < shape.width; ++i) store(to[0].at(0, i), T(x[i]));
        return false;
    }
};

// What solvers have in common whose rows stay in their order.
struct RowsInOrder {
    template <class Real> using Factors = LargestSquare<Real>;
    template <class Height, class X, class B, class M> static void loadRightSides(Height n, X x, const B& b, const M&) {
        loadRow(x, b, 0, n);
    }
    template <class M> static auto rowsOf(const M& matrix) { return inPlace(matrix); }
};

// What all solutions share. `scratch` has room for the equations, or none if they are as many as the unknowns. The views are those of
// the right-hand sides, the solutions and the matrix. Solver<T, elements, array, shared>: `shared` is one matrix for many right-hand sides.
template <template <class, Elements, bool, bool> class SolverOf, class A, class X, class T, class... Views>
vmkmStatusCode solveSystems(Shape shape, CountOf<X> count, const Limit& limit, Scratch scratch, const Views&... views) {
    const auto kernel = [=]<Elements how>(auto members, Scratch scratch, const auto& b, const auto& x, const auto&... matrix) {
        constexpr bool shared = X::array && !A::array;
        using Solver = SolverOf<T, how, X::array, shared>;
        Systems<Solver, T, shared> systems(scratch);
        if (shared && members > 1) systems.loadFactors(shape, matrix...);
        return computeMembers<how>(systems, shape, members, b, x, matrix...);
    };
    const int64_t elements = shape.elements(), ofVectors = (int64_t{shape.height} + shape.width) * count.members;
    const int64_t work = (A::array ? count.members : 1) * elements + ofVectors;
    const int64_t nanoseconds = (elements * count.members + ofVectors) / (16 / int64_t{sizeof(T)});
    return forMembers<T>(count, {work, limit, nanoseconds, SlicesBegin::anywhere}, scratch, kernel, views...);
}

}  // namespace vmkm
