#pragma once
#include "product/vector_additions.h"

// What the kernels for products d = A x + b know of a call.
namespace vmkm::product {

// Which lines of A have adjacent elements. `none`: the elements of A and of the vectors may lie anywhere; else those of the vectors are
// adjacent, too.
enum class Lines { none, rows, columns };

constexpr Lines adjacentLines(Layout layout, bool isTransposed) {
    if (layout == Layout::apart) return Lines::none;
    const bool areTurned = layout == Layout::turned;
    return areTurned == isTransposed ? Lines::rows : Lines::columns;
}

// Whether there is a b: none, one for all members, or an array.
enum class Added { nothing, vector, vectors };

struct VectorCall {
    Lines lines;
    bool matrices, vectors;  // whether A and x are arrays. If not, all members share one
    Added added = Added::nothing;

    constexpr bool hasAdded() const { return added != Added::nothing; }
    constexpr bool apart() const { return lines == Lines::none; }
    // Whether rows are multiplied as they lie. Else a register holds the sums of x[j] times column j, which needs no exchange of lanes.
    constexpr bool alongRows(int terms) const { return matrices && lines == Lines::rows && terms >= 4; }
};

// The results of a member.
struct Rows {
    int count;
    int usual;  // how many, from the first on, have the usual additions; the others have their own
};

// The same vectors: where each element has a pointer, GCC now knows that the pointers are adjacent, and needs no register for each. That
// takes 0.7 to 0.95 of the time.
template <class View> View asVectors(View view) {
    if constexpr (requires { view.elemStep; }) {
        if (view.elemStep != 1) __builtin_unreachable();  // where the sanitized tests stop
        view.elemStep = 1;
    }
    return view;
}

}  // namespace vmkm::product
