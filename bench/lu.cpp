// LU decomposition and solution.
#include "pair.h"

using namespace bench;

namespace {

// Times LU decomposition and the solution of systems from finished factors, against Eigen.
// LUDecomp is both a case and the store from which the two solving cases take their factors: their
// constructors run its ours() and peer() once, so that only the solving is timed. LUDecomp has no
// `dst`, so just the status of our call is checked, whereas the solutions of the other two are
// compared.
template <class T, int N> struct LUDecomp {
    Array<T, N, N> src, factors;
    // N entries for each matrix in one list: 1000 matrices of order 3 take 3000.
    std::vector<int32_t> pivotOrder;
    std::vector<Eigen::PartialPivLU<Object<T, N, N>>> peers;
    explicit LUDecomp(int count) : src(random<T, N, N>(count)), factors(count), pivotOrder(count * N), peers(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmLUDecomp_ma_32f, vmkmLUDecomp_ma_64f, array(src), pivotOrder.data(), array(factors), N, src.size());
    }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) peers[k].compute(src[k]);
    }
};

template <class T, int N> struct LUBackSubstMva {
    LUDecomp<T, N> matrix;
    Array<T, N> src2, dst;
    explicit LUBackSubstMva(int count) : matrix(1), src2(random<T, N>(count)), dst(count) {
        // Each side solves with factors of its own making, so both decompositions must be there
        // before the first ours() or peer().
        matrix.ours();
        matrix.peer();
    }

    vmkmStatusCode ours() {
        return call<T>(vmkmLUBackSubst_mva_32f, vmkmLUBackSubst_mva_64f, single(matrix.factors[0]), matrix.pivotOrder.data(), array(src2),
                       array(dst), N, src2.size());
    }
    void peer() {
        for (size_t k = 0; k < src2.size(); ++k) dst[k] = matrix.peers[0].solve(src2[k]);
    }
};

template <class T, int N> struct LUBackSubstMava {
    LUDecomp<T, N> matrices;
    Array<T, N> src2, dst;
    explicit LUBackSubstMava(int count) : matrices(count), src2(random<T, N>(count)), dst(count) {
        for (auto& matrix : matrices.src) matrix.diagonal().array() += 4;  // solutions that both find to the same digits
        // Must follow the change of the diagonals: both decompositions read src, and the solutions
        // have to belong to the same matrices.
        matrices.ours();
        matrices.peer();
    }

    vmkmStatusCode ours() {
        // Vector k belongs to matrix k, so one count serves both arrays.
        return call<T>(vmkmLUBackSubst_mava_32f, vmkmLUBackSubst_mava_64f, array(matrices.factors), matrices.pivotOrder.data(), array(src2),
                       array(dst), N, src2.size());
    }
    void peer() {
        for (size_t k = 0; k < src2.size(); ++k) dst[k] = matrices.peers[k].solve(src2[k]);
    }
};

const bool registered[] = {
    againstEigenOfOrders<LUDecomp, 2>("LUDecomp_ma", 1000), againstEigen<LUDecomp>("LUDecomp_ma"),
    againstEigenFurther<LUDecomp>("LUDecomp_ma"),           againstEigen<LUBackSubstMva>("LUBackSubst_mva"),
    againstEigen<LUBackSubstMava>("LUBackSubst_mava"),      againstEigenFurther<LUBackSubstMava>("LUBackSubst_mava"),
};

}  // namespace
