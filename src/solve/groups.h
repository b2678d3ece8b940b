#pragma once
#include "frame/slices.h"
#include "solve/rows.h"

// Computes the members of any operands: those of arrays in groups, side by side, and what is in doubt once more, alone and carefully. In
// doubt is what may have left the range of the numbers, or come near a tolerance. An algorithm has
//     algorithm(size, members...)             computes a group, or one member. Returns whether one is in doubt; then it writes nothing
//     algorithm.carefully(shape, member...)   computes one member of any shape. Returns whether it fails
// and what follows here.
namespace vmkm {

template <class T, vmkmStatusCode status> struct Algorithm {
    using Number = T;
    static constexpr vmkmStatusCode failure = status;
    // Whether a buffer has room for copies of so many members of this shape, which has no Square.
    template <int lanes> static bool fits(Shape shape) { return Buffer<T, Shape>::fits(shape); }
};

// Members in the form in which GCC reaches their elements fastest. Single matrices take up to 2.4 times as long without.
template <class Size, class Members> const Members& quickToRead(Size, const Members& members) { return members; }
// One alone has just been stored number by number, which is slow to read in pairs.
template <class Size, class T, Elements elements> auto quickToRead(Size, const GroupView<T, 1, elements>& one) {
    return GroupView<T, 1, elements>{{inOwnRegister(one.bases[0])}, inOwnRegister(one.rowStride), inOwnRegister(one.elemStride)};
}
// Pointers to the elements of a matrix follow each other: with constants for the steps between them, no address has to be computed.
template <class Size, class T, std::size_t lanes> auto quickToRead(Size size, PerElementGroupView<T, lanes> members) {
    members.rowStep = size.width;
    members.elemStep = 1;
    return members;
}

template <class Algorithm, class... Members>
[[gnu::noinline]] bool failsCarefully(const Algorithm& algorithm, Shape shape, const Members&... member) {
    return algorithm.carefully(shape, member...);
}
// Computes one member, and returns whether it fails.
template <class Algorithm, class... Members>
[[gnu::noinline, gnu::flatten]] bool fails(const Algorithm& algorithm, Shape shape, const Members&... member) {
    bool inDoubt = true;
    const auto compute = [&](auto size) { inDoubt = algorithm(size, quickToRead(size, member)...); };
    if (!withKnownOrder(shape, compute) && algorithm.template fits<1>(shape)) compute(shape);
    return inDoubt && failsCarefully(algorithm, shape, member...);
}

// The members of an array, a stride apart or with a pointer each: one type, so that both share machine code. For orders up to 4, looking
// which of them it is would take too long.
template <class T> struct AnyView {
    T* const* objects;  // null if there are no pointers
    T* base;
    std::ptrdiff_t step, rowStride, elemStride;

    AnyView(const StandardView<T>& v)
        : objects(nullptr), base(v.base), step(v.objStride), rowStride(v.rowStride), elemStride(v.elemStride) {}
    AnyView(const PerObjectView<T>& v)
        : objects(v.objects), base(nullptr), step(v.offset), rowStride(v.rowStride), elemStride(v.elemStride) {}
    Matrix<T> member(std::ptrdiff_t k) const {
        return {objects ? shifted(objects[k], step) : shifted(base, k * step), rowStride, elemStride};
    }
};
template <class Size, class View> decltype(auto) shareable(const View& view) {
    constexpr bool isSmall = requires { requires Size::width.value <= 4; };
    if constexpr (isSmall || requires { view.rowStep; }) return (view);
    else return AnyView(view);
}

// Computes members `first` to `end` - 1, which are whole groups or less than one. Returns where it ends: at a group with one in doubt.
template <Elements elements, int lanes, class Algorithm, class Size, class... Views>
[[gnu::noinline, gnu::flatten]] std::ptrdiff_t computeGroups(const Algorithm& algorithm, Size size, std::ptrdiff_t first,
                                                             std::ptrdiff_t end, const Views&... views) {
    // Copies stay in registers.
    const auto isInDoubt = [&, group = groupOf<lanes>(end - first), ... own = asArray(views)](std::ptrdiff_t k) {
        return algorithm(size, quickToRead(size, groupView<elements>(own, k, group))...);
    };
    while (first < end && !isInDoubt(first)) first += lanes;
    return std::min(first, end);
}

// Computes all members of the views. Returns the algorithm's status of failure if one fails.
template <Elements elements, class Algorithm, class Count, class... Views>
vmkmStatusCode computeMembers(const Algorithm& algorithm, Shape shape, Count count, const Views&... views) {
    bool failed = false;
    const auto computeAlone = [&](std::ptrdiff_t first, std::ptrdiff_t end) {
        for (std::ptrdiff_t k = first; k < end; ++k) failed |= fails(algorithm, shape, groupView<elements>(views, k, Group<1>{})...);
    };
    const auto computeInGroups = [&]<class Size, int lanes>(Size size, Constant<lanes>) {
        for (std::ptrdiff_t k = 0; k < count;) {
            const std::ptrdiff_t left = count - k, end = left < lanes ? count : count - left % lanes;
            k = computeGroups<elements, lanes>(algorithm, size, k, end, shareable<Size>(views)...);
            const std::ptrdiff_t next = std::min(k + lanes, end);
            computeAlone(k, next);  // the group with one in doubt
            k = next;
        }
    };
    constexpr int lanes = fullLanes<typename Algorithm::Number>;
    const auto computeInRegisters = [&](auto size) { computeInGroups(size, Constant<lanes>{}); };
    const bool isDone = count > 1 && withKnownOrder(shape, computeInRegisters);
    if (!isDone && count >= lanes && algorithm.template fits<lanes>(shape)) computeInGroups(shape, Constant<2 * lanes>{});
    else if (!isDone) computeAlone(0, count);
    return failed ? Algorithm::failure : vmkmOk;
}

}  // namespace vmkm
