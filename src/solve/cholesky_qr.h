#pragma once
#include <emmintrin.h>

#include <array>
#include <cmath>
#include <type_traits>

#include "arithmetic/lanes.h"
#include "arithmetic/steps.h"
#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"

// What the Cholesky and QR families have in common: matrices of order 3 to 6 are computed side by side in registers, others one by one.
namespace vmkm {

template <class Code> using CountOf = std::conditional_t<Code::array, Count, Once>;
template <class Code, class T> constexpr int lanesFor = Code::array ? fullLanes<T> : 1;  // members side by side

// Matrices of these orders are computed in registers, by the function kernel<order>(). For other orders it is null.
constexpr int largestOrder = 6;
constexpr bool isSmall(int order) { return order >= 3 && order <= largestOrder; }
template <class Kernel> constexpr auto smallKernel(int order, const Kernel& kernel) {
    const std::array kernels{kernel.template operator()<3>(), kernel.template operator()<4>(), kernel.template operator()<5>(),
                             kernel.template operator()<6>()};
    return isSmall(order) ? kernels[order - 3] : nullptr;
}
// A matrix of such an order for each member of a group.
template <class T, int lanes> using Squares = Side<T, lanes>[largestOrder][largestOrder];

// How a call reaches the elements of its operands.
enum class Elements { adjacent, strided, scattered };
template <class T, class Use, class... Operands> auto withElements(const Use& use, const Operands&... operands) {
    if constexpr (!(requires { operands.elemStride; } && ...)) return use.template operator()<Elements::scattered>();
    else if (((operands.elemStride == sizeof(T)) && ...)) return use.template operator()<Elements::adjacent>();
    else return use.template operator()<Elements::strided>();
}

// Calls `slice(first, objects, scratch)` for all objects, in slices on several threads if the work exceeds the limit.
template <class Many, class Slice>
vmkmStatusCode inSlices(Many many, int64_t work, int32_t limit, int64_t nanoseconds, Scratch scratch, const Slice& slice) {
    if constexpr (std::is_same_v<Many, Count>)
        if (work > limit) return spread(many.objects, nanoseconds, scratch, slice);
    return slice(0, many.objects, scratch.callers);
}

// Calls use<0>(), use<1>() ... use<n - 1>().
template <int n, class Use> [[gnu::always_inline]] inline void forEachConstant(const Use& use) {
    [&]<int... i>(std::integer_sequence<int, i...>) { (use.template operator()<i>(), ...); }
    (std::make_integer_sequence<int, n>{});
}

// A group of matrices side by side: element (i, j) of member l is at(l, i, j).
template <class T, std::size_t lanes> struct Together {
    std::array<T*, lanes> bases;
    std::ptrdiff_t rowStride, elemStride;
    T* at(int l, int i, int j) const { return shifted(bases[l], i * rowStride + j * elemStride); }
};
template <class T, std::size_t lanes> struct ScatteredTogether {
    T* const* elements;
    std::array<std::ptrdiff_t, lanes> offsets;
    std::ptrdiff_t rowStep, elemStep;
    T* at(int l, int i, int j) const { return shifted(elements[i * rowStep + j * elemStep], offsets[l]); }
};
template <class View, std::size_t lanes>
[[gnu::always_inline]] inline auto together(const View& view, std::ptrdiff_t first, const std::array<std::ptrdiff_t, lanes>& group) {
    Together<typename View::Element, lanes> result{{}, view.rowStride, view.elemStride};
    for (std::size_t l = 0; l < lanes; ++l) result.bases[l] = view.member(first + group[l]).base;
    return result;
}
template <class T, std::size_t lanes>
[[gnu::always_inline]] inline auto together(const Scattered<T>& view, std::ptrdiff_t first,
                                            const std::array<std::ptrdiff_t, lanes>& group) {
    ScatteredTogether<T, lanes> result{view.elements, {}, view.rowStep, view.elemStep};
    for (std::size_t l = 0; l < lanes; ++l) result.offsets[l] = view.member(first + group[l]).offset;
    return result;
}
template <class View, int lanes> using TogetherOf = decltype(together(std::declval<View>(), 0, Group<lanes>{}));

// Elements 0 to n - 1 of row i: each of all members in a register.
template <int n, Elements elements, class T, int lanes, class Group>
[[gnu::always_inline]] inline void loadRow(Side<T, lanes>* row, const Group& from, int i) {
    if constexpr (elements == Elements::adjacent) loadAdjacent<n, lanes, T>(row, [&](int l) { return from.at(l, i, 0); });
    else load<n, lanes, T>(row, [&](int l, int j) { return from.at(l, i, j); });
}
template <int n, Elements elements, class T, int lanes, class Group>
[[gnu::always_inline]] inline void storeRow(const Side<T, lanes>* row, const Group& to, int i) {
    if constexpr (elements == Elements::adjacent) storeAdjacent<n, lanes, T>(row, [&](int l) { return to.at(l, i, 0); });
    else store<n, lanes, T>(row, [&](int l, int j) { return to.at(l, i, j); });
}
// The number of one member.
template <class Value> [[gnu::always_inline]] inline auto numberOf(int member, const Value& value) {
    if constexpr (requires { value[member]; }) return value[member];
    else return value;
}

// Calls `step(first, group)` for groups of members until one fails; from there on for one member at a time, in all lanes, until that fails.
template <int lanes, class Step> [[gnu::always_inline]] inline vmkmStatusCode untilFailure(std::ptrdiff_t count, const Step& step) {
    std::ptrdiff_t first = 0, width = lanes;
    while (first < count) {
        const std::ptrdiff_t last = std::min(width, count - first) - 1;
        Group<lanes> group;
        for (int l = 0; l < lanes; ++l) group[l] = std::min<std::ptrdiff_t>(l, last);
        const vmkmStatusCode failure = step(first, group);
        if (!failure) first += last + 1;
        else if (last) width = 1;
        else return failure;
    }
    return vmkmOk;
}

// Solves a system for each right-hand side, if the order is small. solver<order>() has `load`, which reads the factors of a group of
// matrices, and `solve` for their right-hand sides. A single matrix of an array of right-hand sides is `shared`: it is read once.
template <int lanes, bool shared, class SolverFor, class A, class B, class X>
bool solveSmall(int order, const SolverFor& solver, const A& a, const B& b, const X& x, int count) {
    using Matrices = TogetherOf<A, lanes>;
    using Given = TogetherOf<B, lanes>;
    using Solved = TogetherOf<X, lanes>;
    if (!isSmall(order)) return false;
    if constexpr (shared) {
        typename decltype(solver.template operator()<largestOrder>())::Factors factors;
        const auto load = smallKernel(order, [&]<int n>() { return decltype(solver.template operator()<n>())::template load<Matrices>; });
        const auto solve =
            smallKernel(order, [&]<int n>() { return decltype(solver.template operator()<n>())::template solve<Given, Solved>; });
        load(factors, together(a, 0, Group<lanes>{}));
        inGroups<lanes>(count, [&](std::ptrdiff_t first, const Group<lanes>& group) {
            solve(factors, together(b, first, group), together(x, first, group));
        });
    } else {
        const auto solve = smallKernel(order, [&]<int n>() {
            using Solver = decltype(solver.template operator()<n>());
            return +[](const Matrices& matrices, const Given& given, const Solved& solved) __attribute__((flatten)) {
                typename Solver::Factors factors;
                Solver::load(factors, matrices);
                Solver::solve(factors, given, solved);
            };
        });
        inGroups<lanes>(count, [&](std::ptrdiff_t first, const Group<lanes>& group) {
            solve(together(a, first, group), together(b, first, group), together(x, first, group));
        });
    }
    return true;
}

template <class T> T squareRoot(T x) { return std::sqrt(x); }
inline Vector<float, 4> squareRoot(Vector<float, 4> x) { return _mm_sqrt_ps(x); }
inline Vector<double, 2> squareRoot(Vector<double, 2> x) { return _mm_sqrt_pd(x); }

// Whether a comparison holds for one of the members.
template <class Mask> [[gnu::always_inline]] inline bool any(const Mask& mask) {
    if constexpr (std::is_same_v<Mask, bool>) return mask;
    else return _mm_movemask_epi8(reinterpret_cast<__m128i>(mask));
}

}  // namespace vmkm
