#include <cstdint>

#include "arithmetic/group.h"
#include "eigen/eigenvectors.h"
#include "frame/slices.h"

// Eigenvalues of general matrices, alone or with eigenvectors. They are found for the transpose: so its vectors are the first side, and the
// eigenvalues of a lower triangular matrix stand in the order of its diagonal. Several matrices at a time, larger ones one by one.
namespace vmkm::general {
namespace {

// The elements that a matrix of order n needs of the caller's scratch memory, for eigenvalues alone or with vectors.
constexpr int64_t scratchElements(int64_t n, bool vectors) { return n * ((vectors ? 3 : 1) * n + 5); }

// Those elements, for one matrix or for several.
template <class Real> struct Memory {
    Real* elements;
    std::ptrdiff_t n;
    bool withVectors;

    Square<Real> matrix(int i) const { return {elements + i * n * n, n}; }
    Real* column(int i) const { return matrix(withVectors ? 3 : 1).elements + i * n; }
    TriangularForm<Real> form() const {
        if (withVectors) return {matrix(0), column(0), matrix(1), matrix(2)};
        return {matrix(0), column(0), {nullptr, n}, {nullptr, n}};
    }
    Eigenvector<Real> vector() const { return {column(1), column(2), reinterpret_cast<Complex<Real>*>(column(3))}; }
};

// The eigenvalues of the matrix in this memory are its form's diagonal times `unit`. Of a matrix that fails, all results are multiplied by
// a NaN.
template <class Real> struct Result {
    Real unit, one;
    bool failed;
};

// Balances, and divides by the power of two at the largest element: exact, and then no tolerance depends on the matrix's size, nor does
// anything overflow. A matrix that has a NaN or an infinity becomes 0, to end at once.
template <class Real> [[gnu::noinline]] Result<Real> findForm(const Memory<Real>& memory) {
    using Limits = std::numeric_limits<NumberOf<Real>>;
    const TriangularForm<Real> form = memory.form();
    const std::ptrdiff_t n = memory.n;
    Real *const end = form.t.row(n), *const scales = memory.column(1), unit = 1;
    std::fill_n(scales, n, Real(1));
    Mask<Real> finite = Real{} == Real{};
    for (Mask<Real> changed = finite; any(changed); changed = balance(form.t, scales)) {
        Real largest{};
        for (const Real* x = form.t.elements; x != end; ++x)
            largest = larger(largest, magnitude(*x)), finite = finite & (magnitude(*x) < Real(Limits::infinity()));
        const Real power = choose(changed, powerOfTwo(largest), Real(1)), inverse = Real(1) / power;
        for (Real* x = form.t.elements; x != end; ++x) *x = choose(finite, *x * inverse, Real{});
        unit = unit * power;
    }
    if (memory.withVectors) {
        std::fill(form.re.elements, form.im.row(n), Real{});
        for (std::ptrdiff_t i = 0; i < n; ++i) form.re(i, i) = scales[i];
    }
    reduceToHessenberg(form.t, form.re, memory.column(1), memory.column(2));
    const Mask<Real> failed = iterate(form.t, form.re) | !finite;
    makeTriangular(form);
    const Real one = choose(failed, Real(Limits::quiet_NaN()), Real(1));
    return {unit * one, one, any(failed)};
}

template <class T> void keep(T number, T* to) { store(to, number == 0 ? 0 : number); }  // never -0

// Which matrix the vectors belong to: the source, or its transpose.
enum class Of { source, transpose };

// Finds the vectors of a group of members.
template <class Real, class Vectors>
void findVectors(const Memory<Real>& memory, const Real& length, const Group<lanesOf<Real>>& group, Of side, const Vectors& vectors) {
    using T = NumberOf<Real>;
    constexpr int lanes = lanesOf<Real>;
    const TriangularForm<Real> form = memory.form();
    const Eigenvector<Real> v = memory.vector();
    const std::ptrdiff_t n = memory.n;
    const bool transposed = side == Of::source;
    if (transposed) transpose(form);
    for (std::ptrdiff_t i = 0; i < n; ++i) {
        const std::ptrdiff_t e = transposed ? n - 1 - i : i;
        const Real im = transposed ? -form.imaginary[e] : form.imaginary[e];
        if (!any(!(im < Real{}))) continue;  // the second vector of a pair is the conjugate of the first
        findVector(form, e, length, v);
        for (int l = 0; l < lanes; ++l) {
            const T part = numberOf(l, im);
            if (part < 0) continue;
            const auto to = vectors.member(group[l]);
            const T *const real = reinterpret_cast<const T*>(v.re) + l, *const imaginary = reinterpret_cast<const T*>(v.im) + l;
            for (std::ptrdiff_t r = 0; r < n; ++r) keep(real[r * lanes], to.at(r, i));
            for (std::ptrdiff_t r = 0; part > 0 && r < n; ++r) keep(imaginary[r * lanes], to.at(r, i + 1));
        }
    }
}

// Solves a group of members. Their vectors belong to the matrices that `sides` says, one after the other.
template <class Real, class Source, class Values, class... Vectors>
[[gnu::noinline]] vmkmStatusCode solveTogether(const Memory<Real>& memory, const Group<lanesOf<Real>>& group,
                                               [[maybe_unused]] const Of* sides, const Source& sources, const Values& realParts,
                                               const Values& imaginaryParts, const Vectors&... vectors) {
    constexpr int lanes = lanesOf<Real>;
    const std::ptrdiff_t n = memory.n;
    for (int l = 0; l < lanes; ++l) {
        const auto from = sources.member(group[l]);
        auto* to = reinterpret_cast<NumberOf<Real>*>(memory.elements) + l;
        for (std::ptrdiff_t i = 0; i < n; ++i)
            for (std::ptrdiff_t j = 0; j < n; ++j, to += lanes) store(to, load(from.at(i, j)));
    }
    const Result<Real> result = findForm(memory);
    const TriangularForm<Real> form = memory.form();
    for (std::ptrdiff_t i = 0; i < n; ++i) {
        const Real re = form.t(i, i) * result.unit, im = form.imaginary[i] * result.unit;
        for (int l = 0; l < lanes; ++l)
            keep(numberOf(l, re), realParts.member(group[l]).at(0, i)), keep(numberOf(l, im), imaginaryParts.member(group[l]).at(0, i));
    }
    (findVectors(memory, result.one, group, *sides++, vectors), ...);
    return result.failed ? vmkmErrNoConvergence : vmkmOk;
}

// Larger matrices are solved one by one, in the caller's memory: together they would leave the cache, and need a stack of their own.
constexpr int64_t mostTogether = scratchElements(32, true);

template <class T, class... Views>
[[gnu::noinline]] vmkmStatusCode solveSlice(std::ptrdiff_t n, int32_t objects, void* scratch, const Of* sides, const Views&... views) {
    constexpr bool withVectors = sizeof...(views) > 3;
    const auto solveOne = [&](std::ptrdiff_t k, Group<1> = {}) {
        const std::uintptr_t beyond = reinterpret_cast<std::uintptr_t>(scratch) % sizeof(T);  // there is room for one element more
        T* const elements = reinterpret_cast<T*>(static_cast<char*>(scratch) + (beyond ? sizeof(T) - beyond : 0));
        return solveTogether(Memory<T>{elements, n, withVectors}, {k}, sides, views...);
    };
    if (scratchElements(n, withVectors) > mostTogether) return inGroups<1>(objects, solveOne);
    Several<T> elements[mostTogether];
    return inGroups<lanesOf<Several<T>>>(objects, [&](std::ptrdiff_t first, const auto& group) {
        if (first + 1 == objects) return solveOne(first);
        return solveTogether(Memory<Several<T>>{elements, n, withVectors}, group, sides, views.from(first)...);
    });
}

template <class T, bool vectors> vmkmStatusCode scratchSize(SquareShape shape, Dense<int32_t> size) {
    using enum Check;
    if (const auto failure = Checks<nulls, sizes>::failure({shape, Once{}}, size)) return failure;
    constexpr int32_t tooLarge = 1 << 16;  // larger ones cannot be multiplied out
    const int64_t bytes = scratchElements(std::min(shape.order, tooLarge), vectors) * int64_t{sizeof(T)};
    if (bytes > INT32_MAX) return vmkmErrSizeNotPositive;
    store(size.base, static_cast<int32_t>(bytes));
    return vmkmOk;
}

// An operand for each side whose vectors a function finds.
template <Of, class Operand> using For = Operand;

template <class X, Of... sides> struct EigenValues {
    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src,
                                         For<sides, typename X::template Operand<D, T>>... vectors, Dense<T> realParts,
                                         Dense<T> imaginaryParts, SquareShape shape, CountOf<X> count, Dense<T> scratch) {
        using enum Check;
        using Places = Checks<offsets, strides>;
        const Sizes given{shape, count};
        if (const auto failure = Checks<nulls, sizes, counts>::failure(given, src, scratch, realParts, imaginaryParts, vectors...))
            return failure;
        if (const auto failure = Places::failure(given, src)) return failure;
        if (const auto failure = Places::failure(given, vectors...)) return failure;

        constexpr bool withVectors = sizeof...(sides) > 0;
        const int64_t n = shape.order, work = n * ((withVectors ? 3 : 1) * n + 1) * count.objects;
        const std::size_t bytes = scratchElements(n, withVectors) * sizeof(T);
        const auto kernel = [=](int32_t objects, void* memory, const auto&... views) {
            static constexpr std::array<Of, sizeof...(sides)> whose{sides...};
            return solveSlice<T>(n, objects, memory, whose.data(), views...);
        };
        const Shape list{shape.order, 1};
        return inSlices(count, {work, {withVectors ? 500 : 250}, work * 10, independent}, false, {scratch.base, bytes}, kernel,
                        src.view(shape).transposed(), realParts.view(list), imaginaryParts.view(list), vectors.view(shape)...);
    }
};

}  // namespace

VMKM_EXPORT(vmkmEigenValuesGetBufSize_32f, scratchSize<float, false>)
VMKM_EXPORT(vmkmEigenValuesGetBufSize_64f, scratchSize<double, false>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_32f, scratchSize<float, true>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_64f, scratchSize<double, true>)

VMKM_EXPORT_SINGLES(vmkmEigenValues_m, EigenValues<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValues_ma, EigenValues<ma>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectors_m, EigenValues<m, Of::transpose, Of::source>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectors_ma, EigenValues<ma, Of::transpose, Of::source>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsLeft_m, EigenValues<m, Of::source>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsLeft_ma, EigenValues<ma, Of::source>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsRight_m, EigenValues<m, Of::transpose>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsRight_ma, EigenValues<ma, Of::transpose>)

}  // namespace vmkm::general
