// Products of two matrices: orders 3 to 6 against fixed sizes, 8 to 16 against dynamic ones, other descriptions against
// adjacent elements.
#include "pair.h"

using namespace bench;

namespace {

// A product function, by its versions for 32f and 64f: each operand is an array or one matrix, as stored or transposed.
template <auto on32f, auto on64f, bool array1, bool transposed1, bool array2, bool transposed2> struct Product {
    template <bool isArray> static auto operand(auto& objects) {
        if constexpr (isArray) return array(objects);
        else return single(objects.front());
    }
    template <bool transposed> static auto used(const auto& matrix) {
        if constexpr (transposed) return matrix.transpose();
        else return matrix;
    }

    template <class T, int N> struct Case {
        Array<T, N, N> src1, src2, dst;
        explicit Case(int count) : src1(random<T, N, N>(count)), src2(src1.rbegin(), src1.rend()), dst(count) {}

        vmkmStatusCode ours() {
            if constexpr (array1 || array2)
                return call<T>(on32f, on64f, operand<array1>(src1), N, N, operand<array2>(src2), N, N, array(dst), dst.size());
            else
                for (size_t k = 0; k < dst.size(); ++k) call<T>(on32f, on64f, single(src1[k]), N, N, single(src2[k]), N, N, single(dst[k]));
            return vmkmOk;
        }
        void peer() {
            constexpr bool each1 = array1 || !array2, each2 = array2 || !array1;
            for (size_t k = 0; k < dst.size(); ++k) {
                const auto &a = src1[each1 ? k : 0], &b = src2[each2 ? k : 0];
                if constexpr (transposed1 && transposed2) dst[k].noalias() = a.transpose() * b.transpose();
                else if constexpr (transposed1) dst[k].noalias() = a.transpose() * b;
                else if constexpr (transposed2) dst[k].noalias() = a * b.transpose();
                else dst[k].noalias() = a * b;
            }
        }
    };
    // Eigen's matrices of a size known at run time.
    template <class T, int N> struct Dynamic {
        Case<T, N> fixed;
        std::vector<Eigen::Matrix<T, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>> a, b, d;
        explicit Dynamic(int count)
            : fixed(count), a(fixed.src1.begin(), fixed.src1.end()), b(fixed.src2.begin(), fixed.src2.end()), d(a) {}

        vmkmStatusCode ours() { return fixed.ours(); }
        void peer() {
            for (size_t k = 0; k < d.size(); ++k)
                if constexpr (transposed2) d[k].noalias() = a[k] * b[k].transpose();
                else if constexpr (transposed1) d[k].noalias() = a[k].transpose() * b[k];
                else d[k].noalias() = a[k] * b[k];
        }
    };
};

using Mm = Product<vmkmMul_mm_32f, vmkmMul_mm_64f, false, false, false, false>;
using Mt = Product<vmkmMul_mt_32f, vmkmMul_mt_64f, false, false, false, true>;
using Tm = Product<vmkmMul_tm_32f, vmkmMul_tm_64f, false, true, false, false>;
using Tt = Product<vmkmMul_tt_32f, vmkmMul_tt_64f, false, true, false, true>;
using Mam = Product<vmkmMul_mam_32f, vmkmMul_mam_64f, true, false, false, false>;
using Mat = Product<vmkmMul_mat_32f, vmkmMul_mat_64f, true, false, false, true>;
using Tam = Product<vmkmMul_tam_32f, vmkmMul_tam_64f, true, true, false, false>;
using Tat = Product<vmkmMul_tat_32f, vmkmMul_tat_64f, true, true, false, true>;
using Mma = Product<vmkmMul_mma_32f, vmkmMul_mma_64f, false, false, true, false>;
using Mta = Product<vmkmMul_mta_32f, vmkmMul_mta_64f, false, false, true, true>;
using Tma = Product<vmkmMul_tma_32f, vmkmMul_tma_64f, false, true, true, false>;
using Tta = Product<vmkmMul_tta_32f, vmkmMul_tta_64f, false, true, true, true>;
using Mama = Product<vmkmMul_mama_32f, vmkmMul_mama_64f, true, false, true, false>;
using Mata = Product<vmkmMul_mata_32f, vmkmMul_mata_64f, true, false, true, true>;
using Tama = Product<vmkmMul_tama_32f, vmkmMul_tama_64f, true, true, true, false>;
using Tata = Product<vmkmMul_tata_32f, vmkmMul_tata_64f, true, true, true, true>;

// Other descriptions of the same arrays, against adjacent elements.
template <class T, int N> struct MamaStrided {
    Mama::Case<T, N> adjacent;
    std::vector<T> a, b, d;  // every second element
    explicit MamaStrided(int count) : adjacent(count), a(2 * N * N * count, T{1}), b(a), d(a) {}

    vmkmStatusCode ours() {
        constexpr int32_t element = 2 * sizeof(T), row = N * element, object = N * row;
        const auto strided = [=](auto& elements) { return std::tuple{elements.data(), object, row, element}; };
        return call<T>(vmkmMul_mama_32f, vmkmMul_mama_64f, strided(a), N, N, strided(b), N, N, strided(d), adjacent.dst.size());
    }
    void peer() { adjacent.ours(); }
};
template <class T, int N, bool transposed2> struct PerObject {
    using Adjacent = typename std::conditional_t<transposed2, Mta, Mama>::template Case<T, N>;
    Adjacent adjacent;
    std::vector<T*> a, b, d;
    explicit PerObject(int count) : adjacent(count) {
        for (int k = 0; k < count; ++k) {
            a.push_back(adjacent.src1[k].data());
            b.push_back(adjacent.src2[k].data());
            d.push_back(adjacent.dst[k].data());
        }
    }

    vmkmStatusCode ours() {
        constexpr int32_t element = sizeof(T), row = N * element;
        const auto listed = [=](auto& objects) { return std::tuple{objects.data(), 0, row, element}; };
        if constexpr (transposed2)
            return call<T>(vmkmMul_mta_32f_L, vmkmMul_mta_64f_L, single(adjacent.src1[0]), N, N, listed(b), N, N, listed(d), d.size());
        else return call<T>(vmkmMul_mama_32f_L, vmkmMul_mama_64f_L, listed(a), N, N, listed(b), N, N, listed(d), d.size());
    }
    void peer() { adjacent.ours(); }
};
template <class T, int N> using MamaPerObject = PerObject<T, N, false>;
template <class T, int N> using MtaPerObject = PerObject<T, N, true>;

template <template <class, int> class Case> bool againstAdjacent(const std::string& name) {
    const auto order = [&]<int N>() {
        const std::string suffix = "/" + std::to_string(N);
        return against<Case<float, N>>("adjacent", name + "_32f" + suffix, 1000) &&
               against<Case<double, N>>("adjacent", name + "_64f" + suffix, 1000);
    };
    return order.template operator()<3>() && order.template operator()<4>() && order.template operator()<5>() &&
           order.template operator()<6>();
}
template <class Product> bool againstDynamic(const std::string& name) {
    return [&]<int... N>(std::integer_sequence<int, N...>) {
        return ((against<typename Product::template Dynamic<float, 8 + N>>("dynamic", name + "_32f/" + std::to_string(8 + N), 300) &&
                 against<typename Product::template Dynamic<double, 8 + N>>("dynamic", name + "_64f/" + std::to_string(8 + N), 300)) &&
                ...);
    }
    (std::make_integer_sequence<int, 9>{});
}

const bool registered = againstEigen<Mm::Case>("Mul_mm") && againstEigen<Mt::Case>("Mul_mt") && againstEigen<Tm::Case>("Mul_tm") &&
                        againstEigen<Tt::Case>("Mul_tt") && againstEigen<Mam::Case>("Mul_mam") && againstEigen<Mat::Case>("Mul_mat") &&
                        againstEigen<Tam::Case>("Mul_tam") && againstEigen<Tat::Case>("Mul_tat") && againstEigen<Mma::Case>("Mul_mma") &&
                        againstEigen<Mta::Case>("Mul_mta") && againstEigen<Tma::Case>("Mul_tma") && againstEigen<Tta::Case>("Mul_tta") &&
                        againstEigen<Mama::Case>("Mul_mama") && againstEigen<Mata::Case>("Mul_mata") &&
                        againstEigen<Tama::Case>("Mul_tama") && againstEigen<Tata::Case>("Mul_tata") && againstDynamic<Mama>("Mul_mama") &&
                        againstDynamic<Mata>("Mul_mata") && againstDynamic<Tama>("Mul_tama") &&
                        againstAdjacent<MamaStrided>("Mul_mama_strided") && againstAdjacent<MamaPerObject>("Mul_mama_L") &&
                        againstAdjacent<MtaPerObject>("Mul_mta_L") && againstOneThread<Mama::Case<float, 4>>("Mul_mama_32f/4");

}  // namespace
