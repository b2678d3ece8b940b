// Products of matrices and vectors: 1,000 against Eigen, other descriptions against objects without gaps, and the everyday
// call, one matrix that transforms many packed vectors, against memcpy.
#include <cstring>

#include "pair.h"

using namespace bench;

namespace {

// What a case needs, and the argument list behind a call: src1, its sizes, src2 and its length, dst and the count.
template <class T, int N> struct Data {
    Array<T, N, N> matrices;
    Array<T, N> vectors, added, dst;
    explicit Data(int count) : matrices(random<T, N, N>(count)), vectors(random<T, N>(count)), added(random<T, N>(count)), dst(count) {}

    template <class Single, class Double, class A, class X> vmkmStatusCode mul(Single* on32f, Double* on64f, A a, X x) {
        return call<T>(on32f, on64f, a, N, N, x, N, array(dst), dst.size());
    }
    template <class Single, class Double, class B> vmkmStatusCode gaxpy(Single* on32f, Double* on64f, B b) {
        return call<T>(on32f, on64f, single(matrices[0]), N, N, array(vectors), N, b, N, array(dst), dst.size());
    }
    template <class Result> void each(const Result& result) {
        for (size_t k = 0; k < dst.size(); ++k) dst[k].noalias() = result(k);
    }
};

template <class T, int N> struct Mva : Data<T, N> {
    using Data<T, N>::Data;
    vmkmStatusCode ours() { return this->mul(vmkmMul_mva_32f, vmkmMul_mva_64f, single(this->matrices[0]), array(this->vectors)); }
    void peer() {
        const auto a = this->matrices[0];
        this->each([&](size_t k) { return a * this->vectors[k]; });
    }
};
template <class T, int N> struct Tva : Data<T, N> {
    using Data<T, N>::Data;
    vmkmStatusCode ours() { return this->mul(vmkmMul_tva_32f, vmkmMul_tva_64f, single(this->matrices[0]), array(this->vectors)); }
    void peer() {
        const auto a = this->matrices[0];
        this->each([&](size_t k) { return a.transpose() * this->vectors[k]; });
    }
};
template <class T, int N> struct Mav : Data<T, N> {
    using Data<T, N>::Data;
    vmkmStatusCode ours() { return this->mul(vmkmMul_mav_32f, vmkmMul_mav_64f, array(this->matrices), single(this->vectors[0])); }
    void peer() {
        const auto x = this->vectors[0];
        this->each([&](size_t k) { return this->matrices[k] * x; });
    }
};
template <class T, int N> struct Tav : Data<T, N> {
    using Data<T, N>::Data;
    vmkmStatusCode ours() { return this->mul(vmkmMul_tav_32f, vmkmMul_tav_64f, array(this->matrices), single(this->vectors[0])); }
    void peer() {
        const auto x = this->vectors[0];
        this->each([&](size_t k) { return this->matrices[k].transpose() * x; });
    }
};
template <class T, int N> struct Mava : Data<T, N> {
    using Data<T, N>::Data;
    vmkmStatusCode ours() { return this->mul(vmkmMul_mava_32f, vmkmMul_mava_64f, array(this->matrices), array(this->vectors)); }
    void peer() {
        this->each([&](size_t k) { return this->matrices[k] * this->vectors[k]; });
    }
};
template <class T, int N> struct Tava : Data<T, N> {
    using Data<T, N>::Data;
    vmkmStatusCode ours() { return this->mul(vmkmMul_tava_32f, vmkmMul_tava_64f, array(this->matrices), array(this->vectors)); }
    void peer() {
        this->each([&](size_t k) { return this->matrices[k].transpose() * this->vectors[k]; });
    }
};
template <class T, int N> struct GaxpyMva : Data<T, N> {
    using Data<T, N>::Data;
    vmkmStatusCode ours() { return this->gaxpy(vmkmGaxpy_mva_32f, vmkmGaxpy_mva_64f, array(this->added)); }
    void peer() {
        const auto a = this->matrices[0];
        this->each([&](size_t k) { return a * this->vectors[k] + this->added[k]; });
    }
};
template <class T, int N> struct GaxpyMvav : Data<T, N> {
    using Data<T, N>::Data;
    vmkmStatusCode ours() { return this->gaxpy(vmkmGaxpy_mvav_32f, vmkmGaxpy_mvav_64f, single(this->added[0])); }
    void peer() {
        const auto a = this->matrices[0];
        const auto b = this->added[0];
        this->each([&](size_t k) { return a * this->vectors[k] + b; });
    }
};

// The same work on objects of which only a table of pointers is known (`gap` 0), or with elements between theirs.
template <class T, int N, bool matrixArray, int gap> struct Described {
    static constexpr int32_t E = (1 + gap) * sizeof(T), row = N * E, matrix = N * row;
    struct Operand {
        std::vector<T> elements;
        std::vector<T*> objects;
        Operand(int count, int size) : elements((1 + gap) * size * count), objects(count) {
            for (int k = 0; k < count; ++k) objects[k] = elements.data() + (1 + gap) * size * k;
        }
    };
    Data<T, N> gapless;
    Operand matrices, vectors, results;
    explicit Described(int count) : gapless(count), matrices(count, N * N), vectors(count, N), results(count, N) {}

    vmkmStatusCode ours() {
        const auto count = static_cast<int32_t>(results.objects.size());
        const auto run = [&](auto on32f, auto on64f, auto a, auto x, auto d) { return call<T>(on32f, on64f, a, N, N, x, N, d, count); };
        const std::tuple first{matrices.elements.data(), row, E};
        if constexpr (gap) {
            const std::tuple x{vectors.elements.data(), row, E}, d{results.elements.data(), row, E};
            if constexpr (matrixArray)
                return run(vmkmMul_mava_32f, vmkmMul_mava_64f, std::tuple{matrices.elements.data(), matrix, row, E}, x, d);
            else return run(vmkmMul_mva_32f, vmkmMul_mva_64f, first, x, d);
        } else {
            const std::tuple x{vectors.objects.data(), 0, E}, d{results.objects.data(), 0, E};
            if constexpr (matrixArray)
                return run(vmkmMul_mava_32f_L, vmkmMul_mava_64f_L, std::tuple{matrices.objects.data(), 0, row, E}, x, d);
            else return run(vmkmMul_mva_32f_L, vmkmMul_mva_64f_L, first, x, d);
        }
    }
    void peer() {
        if constexpr (matrixArray) gapless.mul(vmkmMul_mava_32f, vmkmMul_mava_64f, array(gapless.matrices), array(gapless.vectors));
        else gapless.mul(vmkmMul_mva_32f, vmkmMul_mva_64f, single(gapless.matrices[0]), array(gapless.vectors));
    }
};
// Elements with gaps are read and written one at a time: the 20 loads of a 4x4 matrix and its vector alone take twice as long as the whole
// gapless product in 32f, so that this ratio stays above 2. Mul_mva_L and Mul_mva_strided of order 3 in 32f stay close to 2: gapless
// vectors go four in three registers, while each of the others takes loads and stores of its own.
template <class T, int N> bool againstGapless(const std::string& order) {
    return against<Described<T, N, false, 0>>("gapless", "Mul_mva_L" + order, 1000) &&
           against<Described<T, N, true, 0>>("gapless", "Mul_mava_L" + order, 1000) &&
           against<Described<T, N, false, 1>>("gapless", "Mul_mva_strided" + order, 1000) &&
           against<Described<T, N, true, 1>>("gapless", "Mul_mava_strided" + order, 1000);
}

// The everyday call beside a copy of as many bytes.
struct Everyday {
    Data<float, 3> data;
    explicit Everyday(int count) : data(count) {}
    vmkmStatusCode ours() { return data.mul(vmkmMul_mva_32f, vmkmMul_mva_64f, single(data.matrices[0]), array(data.vectors)); }
    void peer() { std::memcpy(data.dst[0].data(), data.vectors[0].data(), data.dst.size() * sizeof data.dst[0]); }
};

const bool others = againstGapless<float, 3>("_32f/3") && againstGapless<float, 4>("_32f/4") && againstGapless<float, 6>("_32f/6") &&
                    againstGapless<double, 3>("_64f/3") && againstGapless<double, 4>("_64f/4") && againstGapless<double, 6>("_64f/6") &&
                    against<Everyday>("memcpy", "Mul_mva_32f/3/large", 1000000) && againstOneThread<Mva<float, 3>>("Mul_mva_32f/3") &&
                    againstOneThread<Mava<double, 5>>("Mul_mava_64f/5");
const bool registered = againstEigen<Mva>("Mul_mva") && againstEigen<Tva>("Mul_tva") && againstEigen<Mav>("Mul_mav") &&
                        againstEigen<Tav>("Mul_tav") && againstEigen<Mava>("Mul_mava") && againstEigen<Tava>("Mul_tava") &&
                        againstEigen<GaxpyMva>("Gaxpy_mva") && againstEigen<GaxpyMvav>("Gaxpy_mvav");

}  // namespace
