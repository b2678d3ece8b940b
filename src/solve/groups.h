#pragma once
#include <tuple>

#include "frame/slices.h"
#include "solve/rows.h"

// Computes the members of any operands: those of arrays in groups, side by side, and what is in doubt once more, at last alone and
// carefully. In doubt is what may have left the range of the numbers, or come near a tolerance. An algorithm has
//
//     algorithm(size, sources...)                 finds the results of a group, or of one member, and returns them:
//         .inDoubt                                whether one of them can't be trusted: then none is stored
//         .storeTo(destinations...)
//     algorithm.storeBetter(size, operands...)    finds better ones, if there is a way for groups, too. Returns whether one stays in doubt
//     algorithm.carefully(shape, operands...)     computes and stores one member of any shape. Returns whether it fails
//
// and what follows here. `size` is an Order, or the shape if there is none for it. An operand is a group (arithmetic/group.h): operand[l]
// is the matrix in lane l, and loadRow and storeRow read and write them all. Sources are those whose elements are constants.
namespace vmkm {

template <class T, vmkmStatusCode status, int largestOrder = largestKnownOrder> struct Algorithm {
    using Number = T;
    static constexpr vmkmStatusCode failure = status;
    // Calls use(Order<n>{}) if there is one for this shape, and returns whether there is. A fast shape that is not square would get its
    // type here, and must add up like a Shape, too.
    template <class Use> static bool withKnownOrder(Shape shape, const Use& use) {
        if (shape.width != shape.height) return false;
        return withConstant<1, largestOrder>(shape.width, [&]<int n>(Constant<n>) { use(Order<n>{}); });
    }
    // Whether algorithm(shape, sources...) has room for members of this shape. Others are always computed carefully.
    static bool fits(Shape shape) { return Buffer<T, Shape>::fits(shape); }
    // Whether it is worth calling for one member, too, before `carefully`.
    static constexpr bool isQuickerAlone = true;
};

// Results that are the rows of matrices.
template <class Real, class Size> struct FoundRows {
    Size size;
    Buffer<Real, Size> rows;
    bool inDoubt;

    explicit FoundRows(Size size) : size(size), rows(size) {}
    template <class Destination> void storeTo(const Destination& dst) const { storeRows(rows, dst, size); }
};

// Calls Algorithm::compute(size, copies), which computes copies of members and returns whether one is in doubt. Small ones would take up to
// 1.8 times as long if they shared a function, too (rows.h).
template <class Algorithm, class Size, class Copies> [[gnu::noinline]] bool computeShared(Size size, Copies& copies) {
    return Algorithm::compute(size, copies);
}
template <class Algorithm, class Size, class Copies> bool computeCopies(Size size, Copies& copies) {
    return isSmall<Size> ? Algorithm::compute(size, copies) : computeShared<Algorithm>(size, copies);
}

// ---- Sources and destinations

template <class Operand> constexpr bool isSource = std::is_const_v<std::remove_pointer_t<decltype(std::declval<Operand>()[0].at(0, 0))>>;

// Calls use(sources...), or use(destinations...), with those of the operands.
template <bool sources, class Use, class... Operands> decltype(auto) withThose(const Use& use, const Operands&... operands) {
    const auto ifWanted = []<class Operand>(const Operand& operand) {
        if constexpr (isSource<Operand> == sources) return std::tuple<const Operand&>(operand);
        else return std::tuple<>();
    };
    return std::apply(use, std::tuple_cat(ifWanted(operands)...));
}

// Computes a group, or one member, and stores the results unless one is in doubt. Returns whether one is.
template <class Algorithm, class Size, class... Operands>
bool endsInDoubt(const Algorithm& algorithm, Size size, const Operands&... operands) {
    const auto found = withThose<true>([&](const auto&... sources) { return algorithm(size, sources...); }, operands...);
    if (found.inDoubt) {
        // Not `found`: its results would be written to memory where none is in doubt, too.
        if constexpr (requires { algorithm.storeBetter(size, operands...); }) return algorithm.storeBetter(size, operands...);
        else return true;
    }
    withThose<false>([&](const auto&... destinations) { found.storeTo(destinations...); }, operands...);
    return false;
}

// Pointers to the elements of a matrix follow each other. With constants for the steps between them, no address has to be computed: small
// systems take up to 1.3 times as long without.
template <class Size, class Members> Members withKnownSteps(Size, Members members) {
    if constexpr (requires { members.rowStep; } && !std::is_same_v<Size, Shape>) {
        // No operand of this family is transposed or has another width. If one did, the sanitized tests would stop here.
        if (members.rowStep != Size::width || members.elemStep != 1) __builtin_unreachable();
        members.rowStep = Size::width;
        members.elemStep = 1;
    }
    return members;
}

// ---- One member

// One that has no Order, or is in doubt. Returns whether it fails. It needs memory: in one function with the others, these would take up to
// 1.4 times as long.
template <class Algorithm, class... Members>
[[gnu::noinline]] bool computeInMemory(const Algorithm& algorithm, Shape shape, bool inDoubt, const Members&... member) {
    if constexpr (Algorithm::isQuickerAlone)  // with copies, which stay in registers
        if (!inDoubt && algorithm.fits(shape) && !endsInDoubt(algorithm, shape, Members(member)...)) return false;
    return algorithm.carefully(shape, member...);
}
// Returns whether the member fails.
template <class Algorithm, class... Members>
[[gnu::noinline]] bool computeAlone(const Algorithm& algorithm, Shape shape, const Members&... member) {
    bool inDoubt = false;
    const auto compute = [&](auto order) { inDoubt = endsInDoubt(algorithm, order, withKnownSteps(order, member)...); };
    const bool isKnown = algorithm.withKnownOrder(shape, compute);
    if (isKnown && !inDoubt) return false;
    return computeInMemory(algorithm, shape, inDoubt, member...);
}

// ---- Arrays

// Matrices up to order 4 keep the view that they have: they would take up to 1.6 times as long.
template <class Size, class View> decltype(auto) viewFor(const View& view) {
    if constexpr (isSmall<Size>) return (view);
    else return anyView(view);
}

// How many members of this size are computed side by side. Larger ones in two registers: while one waits for a root or a quotient, the
// other computes.
template <class T, class Size> constexpr int lanesFor = std::is_same_v<Size, Shape> ? 2 * fullLanes<T> : fullLanes<T>;

// Computes groups from member `first` on, until one is in doubt. Returns the first member of that group, or `count` or more if there is
// none. What follows a doubt is left to the caller: a call in the loop would take the registers from it.
template <Elements elements, class Algorithm, class Size, class... Views>
[[gnu::noinline]] std::ptrdiff_t computeUntilDoubt(const Algorithm& algorithm, Size size, std::ptrdiff_t first, std::ptrdiff_t count,
                                                   const Views&... views) {
    constexpr int lanes = lanesFor<typename Algorithm::Number, Size>;
    const auto groupEndsInDoubt = [&, ... own = views](std::ptrdiff_t k, const Group<lanes>& group) {  // copies stay in registers
        return endsInDoubt(algorithm, size, withKnownSteps(size, groupView<elements>(own, k, group))...);
    };
    while (first < count) {  // whole groups, then the rest
        const std::ptrdiff_t left = count - first, end = left < lanes ? count : count - left % lanes;
        const Group<lanes> group = groupOf<lanes>(left);
        for (; first < end; first += lanes)
            if (groupEndsInDoubt(first, group)) return first;
    }
    return first;
}
// The same for whole groups in planes. Returns the first member of what is left. With a choice in each row instead, other layouts would
// take up to 1.8 times as long.
template <Elements elements, class Algorithm, class Size, class... Views>
[[gnu::noinline]] std::ptrdiff_t computePlanesUntilDoubt(const Algorithm& algorithm, Size size, std::ptrdiff_t first, std::ptrdiff_t count,
                                                         const Views&... views) {
    using T = typename Algorithm::Number;
    constexpr int lanes = lanesFor<T, Size>;
    const auto groupEndsInDoubt = [&, ... own = views](std::ptrdiff_t k) {
        return endsInDoubt(algorithm, size, withKnownSteps(size, planesGroup<T, lanes, elements>(own, k))...);
    };
    for (; first + lanes <= count; first += lanes)
        if (groupEndsInDoubt(first)) break;
    return first;
}

// Returns whether a member fails.
template <Elements elements, class Algorithm, class... Views>
[[gnu::noinline]] bool computeArray(const Algorithm& algorithm, Shape shape, std::ptrdiff_t count, const Views&... views) {
    using T = typename Algorithm::Number;
    bool failed = false;
    std::ptrdiff_t first = 0;
    while (first < count) {
        int alone = 1;  // how many follow that are computed alone: one without a group, or a group in doubt
        const auto computeGroups = [&]<class Size>(Size size) {
            alone = lanesFor<T, Size>;
            if constexpr (mayBeInPlanes<elements, Views...>)
                if (areInPlanes<T>(views...)) {
                    first = computePlanesUntilDoubt<elements>(algorithm, size, first, count, views...);
                    if (first + alone <= count) return;  // a whole group is left, which is in doubt
                }
            first = computeUntilDoubt<elements>(algorithm, size, first, count, viewFor<Size>(views)...);
        };
        const bool isKnown = algorithm.withKnownOrder(shape, computeGroups);
        if (!isKnown && count >= fullLanes<T> && algorithm.fits(shape)) computeGroups(shape);
        for (const std::ptrdiff_t end = std::min(first + alone, count); first < end; ++first)
            failed |= computeAlone(algorithm, shape, groupView<elements>(views, first, Group<1>{})...);
    }
    return failed;
}

// Computes all members of the views. Returns the algorithm's status of failure if one fails.
template <Elements elements, class Algorithm, class Count, class... Views>
vmkmStatusCode computeMembers(const Algorithm& algorithm, Shape shape, Count count, const Views&... views) {
    const bool failed = count == 1 ? computeAlone(algorithm, shape, groupView<elements>(views, 0, Group<1>{})...)
                                   : computeArray<elements>(algorithm, shape, count, views...);
    return failed ? Algorithm::failure : vmkmOk;
}

}  // namespace vmkm
