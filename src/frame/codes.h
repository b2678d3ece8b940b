#pragma once
#include "frame/operands.h"

// The operand codes of the exported names, vmkmAdd_mam: what kind of operand each source is, whatever its description.
namespace vmkm {

struct m {
    static constexpr bool array = false, transposed = false;
    template <class Description, class T> using Operand = typename Description::template Matrix<T>;
};
struct ma {
    static constexpr bool array = true, transposed = false;
    template <class Description, class T> using Operand = typename Description::template MatrixArray<T>;
};
struct t : m {
    static constexpr bool transposed = true;
};
struct ta : ma {
    static constexpr bool transposed = true;
};
struct v {
    static constexpr bool array = false, transposed = false;
    template <class Description, class T> using Operand = typename Description::template Vector<T>;
};
struct va {
    static constexpr bool array = true, transposed = false;
    template <class Description, class T> using Operand = typename Description::template VectorArray<T>;
};
struct c {
    static constexpr bool array = false, transposed = false;
    template <class, class T> using Operand = Scalar<std::remove_const_t<T>>;
};
struct ca {
    static constexpr bool array = true, transposed = false;
    template <class Description, class T> using Operand = typename Description::template ScalarArray<T>;
};

// What tells a function of such operands how many objects there are.
template <class Code> using CountOf = std::conditional_t<Code::array, Count, Once>;

// The operand as the operation uses it; `stored` is the shape of the matrices in memory.
template <class Code, class Operand> auto used(const Operand& operand, Shape stored) {
    if constexpr (Code::transposed) return operand.view(stored).transposed();
    else return operand.view(stored);
}

// A dense operand that belongs to another one, for each member of it or for a single one.
template <class Code, class T> Strided<T> same(Strided<T> view) {
    if (!Code::array) view.objStride = 0;
    return view;
}

}  // namespace vmkm
