/*
 * Finds the eigenvalues and one set of eigenvectors of each matrix: `solveMembers` copies a matrix
 * in, a stage leaves the vectors where Z was, and from there they are copied out.
 */
#include "eigen/members.h"

// Eigenvalues with one set of vectors.
namespace vmkm::general {
namespace {

struct OfTranspose {
    template <class T> static vmkmStatusCode solve(Memory<T> memory, Eigenvalues<T> values) {
        // Room behind the matrix and one set: for n = 4 its columns start at elements 32, 36 and
        // 40.
        const Work<T> work = memory.work(1);
        // Must come first: the vectors are made from T in place of the matrix and Z in set 0.
        if (const auto failure = findSchurForm<ShiftsFrom::floats>(memory, work, values)) return failure;
        return findRightVectors(memory.matrix(), memory.vectors(0), work);
    }
};
// The matrix in memory is the caller's transposed, which swaps left and right vectors.
struct OfMatrix {
    template <class T> static vmkmStatusCode solve(Memory<T> memory, Eigenvalues<T> values) {
        const Work<T> work = memory.work(1);
        if (const auto failure = findSchurForm<ShiftsFrom::floats>(memory, work, values)) return failure;
        findLeftVectors(memory.matrix(), memory.vectors(0), work);
        return vmkmOk;
    }
};

template <class X, class Vectors> struct OneSided {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src, typename X::template Operand<D, T> vectors,
                                         Dense<T> realParts, Dense<T> imaginaryParts, SquareShape order, CountOf<X> count,
                                         Dense<T> scratch) {
        // One destination matches the one set that `Vectors` leaves.
        return solveMembers<Vectors>(order, count, scratch, realParts, imaginaryParts, src, vectors);
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsLeft_m, OneSided<m, OfMatrix>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsLeft_ma, OneSided<ma, OfMatrix>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsRight_m, OneSided<m, OfTranspose>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsRight_ma, OneSided<ma, OfTranspose>)

}  // namespace vmkm::general
