// Arrays in planes of elements against the same members in rows. In planes, a register takes an element of several members by one load: so
// most ratios are below 1.
#include "pair.h"

using namespace bench;

namespace {

// The same matrices in both ways, and a pointer to each plane.
template <class T, int N> struct Matrices {
    Array<T, N, N> rows;
    // Element e of member k stands at planes[e * count + k]: with 1000 members, element 1 of
    // member 5 is planes[1005].
    std::vector<T> planes;
    // These point into this object's own `planes`, which must therefore keep its size; a copy of
    // the object would still point into the original.
    std::vector<T*> pointers;

    // The conversion to size_t comes first, so that the whole product is computed in that type.
    explicit Matrices(int count) : rows(random<T, N, N>(count)), planes(std::size_t(N) * N * count) {
        for (auto& member : rows) member.diagonal().array() += 3;  // which makes them regular
        for (int e = 0; e < N * N; ++e) {
            pointers.push_back(&planes[std::size_t(e) * count]);
            for (int k = 0; k < count; ++k) pointers[e][k] = rows[k].data()[e];
        }
    }
    int32_t count() const { return static_cast<int32_t>(rows.size()); }
    // The steps are in bytes: from member to member, then over N elements, then to the next
    // element. For 1000 float matrices of order 3 they are 4, 12000 and 4000. The largest here, 6
    // * 100000 * 8 = 4,800,000, fits an int32_t with ease.
    auto inPlanes() {
        constexpr int32_t size = sizeof(T);
        return std::tuple{planes.data(), size, N * count() * size, count() * size};
    }
    // Each element has its own pointer, so no steps between elements are passed, just the one of
    // sizeof(T) from a member to the next.
    auto byPointer() { return std::tuple{pointers.data(), 0, int32_t{sizeof(T)}}; }
};

// What the cases below share: operands and results, each in both layouts, so that ours and the
// peer read the same values. There is no `dst`, hence the benchmark checks the status of our call
// and compares no results.
template <class T, int N> struct Operands {
    Matrices<T, N> a, b, results;
    // For the inverses alone; order 3 takes 12 numbers.
    T scratch[N * (N + 1)];
    explicit Operands(int count) : a(count), b(count), results(count) {}
};
template <class T, int N> struct ProductInPlanes : Operands<T, N> {
    using Operands<T, N>::Operands;
    // Fixes the order of the arguments for all layouts. Ours and the peer then differ in the
    // tuples that describe the arrays, and the ratio shows the layout alone.
    auto with(auto on32f, auto on64f, const auto& a, const auto& b, const auto& results) {
        return call<T>(on32f, on64f, a, N, N, b, N, N, results, this->a.count());
    }
    vmkmStatusCode ours() {
        return with(vmkmMul_mama_32f, vmkmMul_mama_64f, this->a.inPlanes(), this->b.inPlanes(), this->results.inPlanes());
    }
    // The peer is the same library function, applied to the rows.
    void peer() { with(vmkmMul_mama_32f, vmkmMul_mama_64f, array(this->a.rows), array(this->b.rows), array(this->results.rows)); }
};
// Inherits the peer on rows and replaces our call by the variant that takes pointers to the
// planes.
template <class T, int N> struct ProductByPointer : ProductInPlanes<T, N> {
    using ProductInPlanes<T, N>::ProductInPlanes;
    vmkmStatusCode ours() {
        return this->with(vmkmMul_mama_32f_P, vmkmMul_mama_64f_P, this->a.byPointer(), this->b.byPointer(), this->results.byPointer());
    }
};
template <class T, int N> struct InverseInPlanes : Operands<T, N> {
    using Operands<T, N>::Operands;
    // The results go to an array of their own, so `a` stays as it was and each repetition inverts
    // the same matrices.
    auto with(auto on32f, auto on64f, const auto& a, const auto& results) {
        return call<T>(on32f, on64f, a, &this->scratch[0], results, N, this->a.count());
    }
    vmkmStatusCode ours() { return with(vmkmInvert_ma_32f, vmkmInvert_ma_64f, this->a.inPlanes(), this->results.inPlanes()); }
    void peer() { with(vmkmInvert_ma_32f, vmkmInvert_ma_64f, array(this->a.rows), array(this->results.rows)); }
};
template <class T, int N> struct InverseByPointer : InverseInPlanes<T, N> {
    using InverseInPlanes<T, N>::InverseInPlanes;
    vmkmStatusCode ours() { return this->with(vmkmInvert_ma_32f_P, vmkmInvert_ma_64f_P, this->a.byPointer(), this->results.byPointer()); }
};
template <class T, int N> struct TransposeInPlanes : Operands<T, N> {
    using Operands<T, N>::Operands;
    auto with(auto on32f, auto on64f, const auto& a, const auto& results) {
        return call<T>(on32f, on64f, a, N, N, results, this->a.count());
    }
    vmkmStatusCode ours() { return with(vmkmTranspose_ma_32f, vmkmTranspose_ma_64f, this->a.inPlanes(), this->results.inPlanes()); }
    void peer() { with(vmkmTranspose_ma_32f, vmkmTranspose_ma_64f, array(this->a.rows), array(this->results.rows)); }
};
template <class T, int N> struct TransposeByPointer : TransposeInPlanes<T, N> {
    using TransposeInPlanes<T, N>::TransposeInPlanes;
    vmkmStatusCode ours() {
        return this->with(vmkmTranspose_ma_32f_P, vmkmTranspose_ma_64f_P, this->a.byPointer(), this->results.byPointer());
    }
};
// Both sides write packed matrices into results.planes, which serves here as a plain buffer: its N
// * N * count numbers are exactly what the call fills.
template <class T, int N> struct ExtractFromPlanes : Operands<T, N> {  // to rows: a plain copy is out of reach
    using Operands<T, N>::Operands;
    auto with(auto on32f, auto on64f, const auto& a) {
        return call<T>(on32f, on64f, a, this->results.planes.data(), N, N, this->a.count());
    }
    vmkmStatusCode ours() { return with(vmkmExtract_ma_32f, vmkmExtract_ma_64f, this->a.inPlanes()); }
    void peer() { with(vmkmExtract_ma_32f, vmkmExtract_ma_64f, array(this->a.rows)); }
};
template <class T, int N> struct ExtractByPointer : ExtractFromPlanes<T, N> {
    using ExtractFromPlanes<T, N>::ExtractFromPlanes;
    vmkmStatusCode ours() { return this->with(vmkmExtract_ma_32f_P, vmkmExtract_ma_64f_P, this->a.byPointer()); }
};

// 1024 members are a case of their own: their planes are in each other's way in the caches. 100,000 lie beyond most of them.
template <template <class T, int N> class Case> bool againstRows(const std::string& name) {
    // The first argument is there for its type and the last for its orders, which the compiler
    // deduces from them; the values are not used.
    const auto orders = [&]<class T, int... n>(T, const std::string& type, std::integer_sequence<int, n...>) {
        // With 1024 members, planes of floats begin 4096 bytes apart and planes of doubles 8192,
        // so the elements of one member agree in the low 12 bits of their addresses.
        for (int count : {1000, 1024, 100000})
            (against<Case<T, n>>("rows", name + type + "/" + std::to_string(n) + "/planes/" + std::to_string(count), count), ...);
    };
    // Four orders, three counts and two types make 24 cases for each name, such as
    // "Mul_mama_32f/3/planes/1024". Names of this form do not enter the means in main.cpp.
    constexpr std::integer_sequence<int, 2, 3, 4, 6> all;
    orders(0.0f, "_32f", all);
    orders(0.0, "_64f", all);
    return true;
}
const bool registered[] = {againstRows<ProductInPlanes>("Mul_mama"),       againstRows<ProductByPointer>("Mul_mama_P"),
                           againstRows<InverseInPlanes>("Invert_ma"),      againstRows<InverseByPointer>("Invert_ma_P"),
                           againstRows<TransposeInPlanes>("Transpose_ma"), againstRows<TransposeByPointer>("Transpose_ma_P"),
                           againstRows<ExtractFromPlanes>("Extract_ma"),   againstRows<ExtractByPointer>("Extract_ma_P")};

}  // namespace
