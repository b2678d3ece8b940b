#pragma once
#include "solve/groups.h"

// The result of the QR decomposition: R on and above the diagonal, and in column k below it the vector of reflection k, whose element
// k is 1 and not stored.
namespace vmkm {

constexpr WorkLimits qrLimits{
    .standard32f = {2800}, .standard64f = {2800}, .perObject32f = {1800}, .perObject64f = {1800}, .perElement32f = {1800}};

constexpr int reflections(Shape shape) { return shape.width == shape.height ? shape.width - 1 : shape.width; }

// The shape is checked last.
template <class Many, class... Operands> vmkmStatusCode qrFailure(Shape shape, Many count, const Operands&... operands) {
    using enum Check;
    return Checks<nulls, counts, sizes, strides, offsets, shapes>::failure(
        Sizes{shape.positive(), count.members, shape.width <= shape.height}, operands...);
}

}  // namespace vmkm
