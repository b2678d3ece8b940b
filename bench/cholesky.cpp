// Cholesky decompositions and the solution of linear systems with them.
#include "pair.h"

using namespace bench;

namespace {

// Sets the library's Cholesky functions for arrays against Eigen::LLT on the same random matrices.
// ours() makes one call for the whole array, while peer() goes through the objects one by one. The
// solution structs derive from the decomposition and factor once in their constructor, so that
// their own ours() and peer() do nothing but substitution. Library factors and Eigen factors are
// kept apart, but both sides write their solutions to the same dst.
template <class T, int N> Array<T, N, N> randomPositiveDefinite(int count) {
    Array<T, N, N> matrices = random<T, N, N>(count);
    // The product alone is only positive semidefinite: rows (1, 1) and (1, 1) give a singular
    // matrix of twos. Adding the identity lifts every eigenvalue by 1, here to 1 and 5. eval()
    // finishes the result before a, which is also the source, is overwritten.
    for (auto& a : matrices) a = (a * a.transpose() + Object<T, N, N>::Identity()).eval();
    return matrices;
}

template <class T, int N> struct CholeskyDecomposition {
    using LLT = Eigen::LLT<Object<T, N, N>>;
    Array<T, N, N> src, factors;
    std::vector<LLT> peers;
    explicit CholeskyDecomposition(int count) : src(randomPositiveDefinite<T, N>(count)), factors(count), peers(count) {}

    vmkmStatusCode ours() {
        // array() expands to the pointer and the strides in bytes of object, row and element: 36,
        // 12 and 4 for float and N = 3.
        return call<T>(vmkmCholeskyDecomp_ma_32f, vmkmCholeskyDecomp_ma_64f, array(src), array(factors), N, src.size());
    }
    void peer() {
        for (size_t k = 0; k < src.size(); ++k) peers[k].compute(src[k]);
    }
};

template <class T, int N> struct CholeskySolutionMava : CholeskyDecomposition<T, N> {
    using Base = CholeskyDecomposition<T, N>;
    Array<T, N> src2, dst;
    explicit CholeskySolutionMava(int count) : Base(count), src2(random<T, N>(count)), dst(count) {
        // Substitution needs finished factors, so both sides decompose here. The Base:: prefix is
        // needed because this struct hides both names with its own.
        Base::ours();
        Base::peer();
    }

    vmkmStatusCode ours() {
        return call<T>(vmkmCholeskyBackSubst_mava_32f, vmkmCholeskyBackSubst_mava_64f, array(this->factors), array(src2), array(dst), N,
                       dst.size());
    }
    void peer() {
        for (size_t k = 0; k < dst.size(); ++k) dst[k] = this->peers[k].solve(src2[k]);
    }
};

template <class T, int N> struct CholeskySolutionMva : CholeskySolutionMava<T, N> {
    using CholeskySolutionMava<T, N>::CholeskySolutionMava;

    vmkmStatusCode ours() {
        // One matrix for all right sides: single() passes the first factor without an object
        // stride, and peer() accordingly uses peers[0] throughout.
        return call<T>(vmkmCholeskyBackSubst_mva_32f, vmkmCholeskyBackSubst_mva_64f, single(this->factors[0]), array(this->src2),
                       array(this->dst), N, this->dst.size());
    }
    void peer() {
        for (size_t k = 0; k < this->dst.size(); ++k) this->dst[k] = this->peers[0].solve(this->src2[k]);
    }
};

const bool registered[] = {
    againstEigen<CholeskyDecomposition>("CholeskyDecomp_ma"),     againstEigenFurther<CholeskyDecomposition>("CholeskyDecomp_ma"),
    againstEigen<CholeskySolutionMava>("CholeskyBackSubst_mava"), againstEigenFurther<CholeskySolutionMava>("CholeskyBackSubst_mava"),
    againstEigen<CholeskySolutionMva>("CholeskyBackSubst_mva"),
};

}  // namespace
