#include <cstdint>

#include "arithmetic/group.h"
#include "eigen/inverse_iteration.h"
#include "frame/slices.h"

// Eigenvalues of general matrices, alone or with eigenvectors. Several matrices at a time, larger ones one by one.
namespace vmkm::general {
namespace {

// The interface calls the vectors of the source the left ones, and those of its transpose the right ones. It is the transpose that is
// solved: so the eigenvalues of a lower triangular matrix stand in the order of its diagonal.
enum class Side { right, left };

// Never as -0.
template <class T> void write(const T& number, T* to) { store(to, number == 0 ? 0 : number); }

template <class Real, class Sources> void read(Square<Real> matrix, const Sources& sources) {
    for (int l = 0; l < lanesOf<Real>; ++l) {
        const auto from = sources[l];
        for (std::ptrdiff_t i = 0; i < matrix.n; ++i)
            for (std::ptrdiff_t j = 0; j < matrix.n; ++j) numbersOf(l, matrix.row(i))[j] = load(from.at(i, j));
    }
}

// Which matrices have a vector that misses its equation by more than errors of their largest element explain: a few epsilons, and one for
// each term. One that errors of each element explain is right, too: it may belong to a small value, and inverse iteration would lose it.
template <class Real, class Sources> Mask<Real> withWrongVectors(Solution<Real>& solution, const Sources& sources) {
    Mask<Real> wrong{};
    if (!any(solution.inDoubt())) return wrong;
    const std::ptrdiff_t n = solution.n;
    const Real factor = Real(1) / solution.units.ofMatrix;
    const Real most = forAll<Real>((32 + n) * epsilon<Real>), mostOfTerms = Real(100 * epsilon<Real>);
    const auto element = [&](std::ptrdiff_t i, std::ptrdiff_t j) {
        Real x;
        for (int l = 0; l < lanesOf<Real>; ++l) numbersOf(l, &x)[0] = load(sources[l].at(i, j));
        return x * factor;
    };
    for (const bool transposed : {true, false}) {
        solution.setTransposed(transposed);
        for (std::ptrdiff_t e = 0; e < n; ++e) {
            const Eigenvector<Real>& v = solution.vector(e);
            const Complex<Real> value = solution.value(e) * factor;
            for (std::ptrdiff_t i = 0; i < n; ++i) {
                Complex<Real> missed = Complex<Real>{v.re[i], v.im[i]} * value;
                Real terms = size(missed);
                for (std::ptrdiff_t j = 0; j < n; ++j) {
                    const Complex<Real> term = Complex<Real>{v.re[j], v.im[j]} * (transposed ? element(j, i) : element(i, j));
                    missed = missed - term;
                    terms = terms + size(term);
                }
                wrong = wrong | (larger(most, terms * mostOfTerms) < size(missed));
            }
        }
    }
    return wrong & solution.inDoubt();
}

// Writes the eigenvalues of the matrices in which the mask holds.
template <template <class> class Solved, class Real, class Values>
void writeValues(const Solved<Real>& solved, const Mask<Real>& where, const Values& realParts, const Values& imaginaryParts) {
    for (std::ptrdiff_t i = 0; i < solved.n; ++i) {
        const Complex<Real> value = solved.value(i);
        forEach(where, [&](int l) {
            write(numberOf(l, value.re), realParts[l].at(0, i));
            write(numberOf(l, value.im), imaginaryParts[l].at(0, i));
        });
    }
}

// Vector i goes to column i. Of a pair, the first one takes both columns, for its real and imaginary parts: the second is its conjugate.
// Of the left ones the conjugate is written: vmkm.h reads them as u - i w.
template <template <class> class Solved, class Real, class Vectors>
void writeVectors(Solved<Real>& solved, const Mask<Real>& where, Side side, const Vectors& vectors) {
    solved.setTransposed(side == Side::left);
    for (std::ptrdiff_t i = 0; i < solved.n; ++i) {
        const Real sign = solved.sign(i);
        const Mask<Real> written = where & !(sign < Real{});
        if (!any(written)) continue;
        const Eigenvector<Real>& v = solved.vector(i);
        forEach(written, [&](int l) {
            const auto to = vectors[l];
            for (std::ptrdiff_t r = 0; r < solved.n; ++r) write(numbersOf(l, v.re)[r], to.at(r, i));
            if (numberOf(l, sign) > 0)
                for (std::ptrdiff_t r = 0; r < solved.n; ++r) write(numbersOf(l, v.im)[r], to.at(r, i + 1));
        });
    }
}

// Balanced units keep small eigenvalues, and small elements of vectors. Only where they spoil a vector, inverse iteration finds those of
// the matrix. It reads the matrix again, before results take its place.
template <Side... sides, class Real, class Sources, class Values, class... Vectors>
vmkmStatusCode solveGroup(const Memory<Real>& memory, const Sources& sources, const Values& realParts, const Values& imaginaryParts,
                          const Vectors&... vectors) {
    read(memory.form.t, sources);
    Solution<Real> solution = solve(memory);
    const auto writeResults = [&](auto& solved, const Mask<Real>& where) {
        writeValues(solved, where, realParts, imaginaryParts);
        (writeVectors(solved, where, sides, vectors), ...);
    };
    Mask<Real> wrong{};
    if constexpr (sizeof...(sides) > 0) wrong = withWrongVectors(solution, sources);
    writeResults(solution, !(wrong | solution.failed));
    if constexpr (sizeof...(sides) > 0)
        if (any(wrong)) {
            solution.setTransposed(false);
            read(memory.form.im, sources);
            InverseIteration<Real> iteration(memory, solution.units);
            writeResults(iteration, wrong);
        }
    return any(solution.failed) ? vmkmErrNoConvergence : vmkmOk;
}

// The element is the value, bit for bit.
template <class Source, class Values, class... Vectors>
void solveOrderOne(std::ptrdiff_t count, const Source& src, const Values& realParts, const Values& imaginaryParts,
                   const Vectors&... vectors) {
    using T = typename Values::Element;
    for (std::ptrdiff_t k = 0; k < count; ++k) {
        store(realParts.member(k).at(0, 0), load(src.member(k).at(0, 0)));
        store(imaginaryParts.member(k).at(0, 0), T{0});
        (store(vectors.member(k).at(0, 0), T{1}), ...);
    }
}

constexpr int largestInGroups = 32;  // larger ones would leave the cache, and need more of the stack

template <class T, Side... sides, class... Views>
vmkmStatusCode solveMembers(std::ptrdiff_t n, int32_t count, Scratch scratch, const Views&... views) {
    constexpr bool withVectors = sizeof...(sides) > 0;
    if (n == 1) {
        solveOrderOne(count, views...);
        return vmkmOk;
    }
    const auto solveAll = [&]<class Real>(const Memory<Real>& memory) {
        return inGroups<lanesOf<Real>>(count, [&](std::ptrdiff_t first, const auto& group) {
            return solveGroup<sides...>(memory, groupView(views, first, group)...);
        });
    };
    if (count == 1 || n > largestInGroups) {
        static_assert(columnsOnStack * sizeof(T) <= mostOfStackPerRow);
        const auto onStack = static_cast<T*>(__builtin_alloca(columnsOnStack * n * sizeof(T)));
        return solveAll(memoryIn<T>(scratch.alignedElements<T>(), onStack, n, withVectors));
    }
    using Several = RealOf<T, 2 * fullLanes<T>>;  // two registers: while one waits for a root or a quotient, the other computes
    Several elements[elementsFor(largestInGroups, withVectors)], columns[columnsOnStack * largestInGroups];
    static_assert(sizeof elements + sizeof columns <= mostOfStack);
    return solveAll(memoryIn<Several>(elements, columns, n, withVectors));
}

template <class T, bool vectors> vmkmStatusCode scratchSize(SquareShape shape, Dense<int32_t> size) {
    using enum Check;
    if (const auto failure = Checks<nulls, sizes>::failure({shape, Once{}}, size)) return failure;
    constexpr int32_t tooLarge = 1 << 16;  // refused below, where the size of a larger one might overflow
    const int64_t bytes = elementsFor(std::min(shape.order, tooLarge), vectors) * int64_t{sizeof(T)};
    if (bytes > INT32_MAX) return vmkmErrSizeNotPositive;
    store(size.base, static_cast<int32_t>(bytes));
    return vmkmOk;
}

// An operand for each side whose vectors a function finds.
template <Side, class Operand> using For = Operand;

template <class X, Side... sides> struct EigenValues {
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
        const int64_t n = shape.order, work = n * ((withVectors ? 3 : 1) * n + 1) * count.members;
        const std::size_t bytes = elementsFor(n, withVectors) * sizeof(T);
        const auto kernel = [n](int32_t members, Scratch scratch, const auto&... views) {
            return solveMembers<T, sides...>(n, members, scratch, anyView(views)...);
        };
        const Shape list{shape.order, 1};
        constexpr bool adjacent = false;  // or not: one kernel for both, as it hardly takes time to read the elements
        const int64_t nanoseconds = work * (n + 8) / (8 / int64_t{sizeof(T)});
        return inSlices(count, {work, {withVectors ? 500 : 250}, nanoseconds, betweenGroups<T>(n <= largestInGroups)}, adjacent,
                        {scratch.base, bytes}, kernel, src.view(shape).transposed(), realParts.view(list), imaginaryParts.view(list),
                        vectors.view(shape)...);
    }
};

}  // namespace

VMKM_EXPORT(vmkmEigenValuesGetBufSize_32f, scratchSize<float, false>)
VMKM_EXPORT(vmkmEigenValuesGetBufSize_64f, scratchSize<double, false>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_32f, scratchSize<float, true>)
VMKM_EXPORT(vmkmEigenValuesVectorsGetBufSize_64f, scratchSize<double, true>)

VMKM_EXPORT_SINGLES(vmkmEigenValues_m, EigenValues<m>)
VMKM_EXPORT_ARRAYS(vmkmEigenValues_ma, EigenValues<ma>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectors_m, EigenValues<m, Side::right, Side::left>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectors_ma, EigenValues<ma, Side::right, Side::left>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsLeft_m, EigenValues<m, Side::left>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsLeft_ma, EigenValues<ma, Side::left>)
VMKM_EXPORT_SINGLES(vmkmEigenValuesVectorsRight_m, EigenValues<m, Side::right>)
VMKM_EXPORT_ARRAYS(vmkmEigenValuesVectorsRight_ma, EigenValues<ma, Side::right>)

}  // namespace vmkm::general
