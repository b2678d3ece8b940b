/*
 * Sums the main diagonal of each square matrix by handing it to reduceVectors as a vector of
 * `order` elements. The kernel wraps the matrices so that term j is element (j, j), whatever row
 * is asked for.
 */
#include "reduce/reduce.h"

namespace vmkm::reduce {
namespace {

template <class View> struct Diagonals {
    using T = std::remove_const_t<typename View::Element>;
    // Members are thus grouped only if follow(1) holds, when equal places of successive matrices
    // are neighbours in memory; others are summed singly.
    static constexpr bool groupsPay = false;
    View matrices;

    template <class Matrix> struct Diagonal {
        Matrix matrix;
        const T* at(std::ptrdiff_t, std::ptrdiff_t j) const { return matrix.at(j, j); }
    };
    bool follow(std::ptrdiff_t distance) const { return membersFollow(matrices, distance); }
    auto member(std::ptrdiff_t k) const { return Diagonal<decltype(matrices.member(k))>{matrices.member(k)}; }
    template <class Real> Real term(const Real& x, std::ptrdiff_t) const { return x; }
};

// Ignores its argument because reduceVectors asserts equal orders for groups and single members
// unless elements are adjacent.
template <Elements ofRows> constexpr ShortAdditions additions(bool) { return ofRows == Elements::strided ? fromTheEnd : inOrder; }

template <class X> struct Trace {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, SquareShape shape, Dense<T> dst, CountOf<X> count) {
        if (const auto failure = UsualChecks::failure({shape, count}, src, dst)) return failure;
        const auto kernel = [=]<Elements ofRows>(auto members, Scratch, const auto& results, const auto& matrices) {
            // Elements of a diagonal are never adjacent.
            constexpr Elements elements = ofRows == Elements::adjacent ? Elements::strided : ofRows;
            // The order comes from `ofRows`, since `elements` no longer tells adjacent rows, which
            // add inOrder, from strided ones.
            reduceVectors<Result::sum, additions<ofRows>, inTurn, elements>(results.base, members, shape.order,
                                                                            [&](auto) { return Diagonals{knownArray(matrices)}; });
        };
        // Counts diagonals only: 1000 matrices of order 3 make 3000 elements, multiplied in 64
        // bits.
        const Work work = workOn<T>(int64_t{shape.order} * count.members, {3600});
        return forMembers<T>(count, work, noScratch, kernel, dst.view(Length{1}), src.view(shape));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmTrace_m, Trace<m>)
VMKM_EXPORT_ARRAYS(vmkmTrace_ma, Trace<ma>)

}  // namespace vmkm::reduce
