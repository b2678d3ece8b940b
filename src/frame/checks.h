#pragma once
#include "frame/operands.h"
#include "vmkm.h"

// The argument checks. A call with several bad arguments returns the status of the first check that fails. Which comes first differs
// between families, and even between twins: so each function names its checks, Checks<nulls, sizes, strides>.
namespace vmkm {

enum class Check {
    nulls,
    sizes,
    counts,
    shapes,
    offsets,
    strides,           // all of them
    innerStrides,      // within a member
    objStridesOfMany,  // between members, if there are several
};

// What the checks have to know beside the operands.
struct Sizes {
    bool positive;  // all widths and heights
    int32_t count;  // of members
    bool fit;       // the operands' shapes, to each other

    Sizes(bool allPositive, int32_t members, bool shapesFit = true) : positive(allPositive), count(members), fit(shapesFit) {}
    template <class Many> Sizes(Shape shape, Many many) : Sizes(shape.positive(), many.members) {}
};

namespace checks {

template <class Operand> constexpr std::ptrdiff_t elementSize = sizeof(typename decltype(Operand{}.view({}))::Element);

template <class Operand> bool isNull(const Operand& o) {
    if constexpr (requires { o.table; }) return !o.table;
    else if constexpr (requires { o.base; }) return !o.base;
    else return false;
}
// Whether this many bytes are whole elements, `least` or more.
template <class Operand> bool areElements(int64_t bytes, int least) {
    return bytes >= least * elementSize<Operand> && bytes % elementSize<Operand> == 0;
}
template <class Operand> bool hasBadOffset(const Operand& o) {
    if constexpr (requires { o.offset; }) return !areElements<Operand>(o.offset, 0);
    else return false;
}
template <class Operand> bool hasBadObjStride(const Operand& o) {
    if constexpr (requires { o.objStride; }) return !areElements<Operand>(o.objStride, 1);
    else return false;
}
template <class Operand> bool hasBadInnerStride(const Operand& o) {
    if constexpr (requires { o.rowStride; }) return !areElements<Operand>(o.rowStride, 1) || !areElements<Operand>(o.elemStride, 1);
    else if constexpr (requires { o.elemStride; }) return !areElements<Operand>(o.elemStride, 1);
    else return false;
}

template <Check check, class... Operands> vmkmStatusCode failure([[maybe_unused]] Sizes given, const Operands&... o) {
    using enum Check;
    if constexpr (check == nulls) return (isNull(o) || ...) ? vmkmErrNullPointer : vmkmOk;
    if constexpr (check == sizes) return given.positive ? vmkmOk : vmkmErrSizeNotPositive;
    if constexpr (check == counts) return given.count > 0 ? vmkmOk : vmkmErrCountNotPositive;
    if constexpr (check == shapes) return given.fit ? vmkmOk : vmkmErrShapeMismatch;
    if constexpr (check == offsets) return (hasBadOffset(o) || ...) ? vmkmErrBadOffset : vmkmOk;
    if constexpr (check == strides) return (hasBadObjStride(o) || ...) || (hasBadInnerStride(o) || ...) ? vmkmErrBadStride : vmkmOk;
    if constexpr (check == innerStrides) return (hasBadInnerStride(o) || ...) ? vmkmErrBadStride : vmkmOk;
    if constexpr (check == objStridesOfMany) return given.count > 1 && (hasBadObjStride(o) || ...) ? vmkmErrBadStride : vmkmOk;
}

}  // namespace checks

// Checks in the order in which they are made. `failure` is the status of the first that fails, or vmkmOk.
template <Check... checked> struct Checks {
    template <class... Operands> static vmkmStatusCode failure(Sizes given, const Operands&... operands) {
        vmkmStatusCode status = vmkmOk;
        (void)((status = checks::failure<checked>(given, operands...)) || ...);  // ends where one fails
        return status;
    }
};

using UsualChecks = Checks<Check::nulls, Check::counts, Check::sizes, Check::shapes, Check::strides, Check::offsets>;

// By description, for families that take their checks as a template argument. The usual ones are the same for each.
template <class> using Usual = UsualChecks;
template <class D>
using CountLate =
    std::conditional_t<std::is_same_v<D, PerElement>, Checks<Check::nulls, Check::sizes, Check::strides, Check::counts, Check::offsets>,
                       Checks<Check::nulls, Check::sizes, Check::strides, Check::offsets, Check::counts>>;

}  // namespace vmkm
