#pragma once
#include "elementwise/combine.h"
#include "elementwise/operations.h"
#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"

// Elementwise<Sum, rules, ma, m> is the family of functions that add a matrix to each matrix of an array: the operation
// takes an element of each operand, in the order of the codes. A call goes from `implementation` (checks, operands) to
// combineArrays (threads), combineSlice (the choice of a loop), and the loop.
namespace vmkm {

enum class Order { usual, stridesBeforeSizes, countLate };  // of the checks

// How the work of a call is counted: the elements that it reads and writes, those of a single operand once. In some
// families a constant counts as one more vector, in some a vector counts as one element.
enum class Work { elements, elementsAndConstant, objects, objectsAndConstant };

struct Rules {
    WorkLimits limits;
    Order order = Order::usual;
    Work work = Work::elements;
};
constexpr Rules with(Order order, Rules rules) { return rules.order = order, rules; }
constexpr Rules with(Work work, Rules rules) { return rules.work = work, rules; }

// A `large` call may use several threads.
template <class Op, class Extent, class View, class... Sources>
[[gnu::noinline]] void combineArrays(Op op, Extent extent, int32_t count, bool large, const View& dst, const Sources&... source) {
    if (!large) return combineSlice(op, extent, count, dst, source...);

    constexpr int64_t size = sizeof(typename View::Element), usualCache = 32 << 20;
    const int64_t elements = Shape(extent).elements() * count, bytes = elements * size * (1 + sizeof...(Sources));
    int64_t nanoseconds = elements * 2 / 5;
    if constexpr (requires { dst.elemStride; })
        if (dst.elemStride == size) nanoseconds = bytes / (bytes > usualCache ? 32 : 128);  // what memory and the caches deliver
    spread(count, nanoseconds,
           [&](int32_t first, int32_t objects) { combineSlice(op, extent, objects, dst.from(first), from(source, first)...); });
}

// The arguments that tell the size of an object; an operation may know it.
template <class Op, class Usual> struct ExtentOf { using Type = Usual; };
template <class Op, class Usual>
    requires requires { typename Op::Extent; }
struct ExtentOf<Op, Usual> {
    using Type = typename Op::Extent;
};

template <class Op, Rules rules, class... Codes> class Elementwise {
    template <class Code> static constexpr bool matrix = std::is_base_of_v<m, Code> || std::is_base_of_v<ma, Code>;
    static constexpr bool matrices = (matrix<Codes> || ...), arrays = (Codes::array || ...);
    using Result = std::conditional_t<matrices, std::conditional_t<arrays, ma, m>, std::conditional_t<arrays, va, v>>;
    using Extent = typename ExtentOf<Op, std::conditional_t<matrices, Shape, Length>>::Type;
    using Many = std::conditional_t<arrays, Count, Once>;

public:
    template <class T, class D>
    static vmkmStatusCode implementation(typename Codes::template Operand<D, const T>... src, typename Result::template Operand<D, T> dst,
                                         Extent extent, Many many) {
        const Shape shape = extent;
        if (const vmkmStatusCode status = failure<D>({shape, many}, src..., dst)) return status;

        const auto run = [&](const auto& results, const auto&... view) __attribute__((always_inline)) {
            const std::conditional_t<std::is_same_v<D, PerElement>, Shape, Extent> size(extent);
            if constexpr (arrays) {
                const bool large = work(shape, many.objects) > rules.limits.of<T, D>().when(isAdjacent(dst) && (isAdjacent(src) && ...));
                combineArrays(Op{}, size, many.objects, large, results, source<Codes, D>(view)...);
            } else {
                combineSingle(Op{}, size, results, source<Codes, D>(view)...);
            }
        };
        run(dst.view(shape), used<Codes>(src, Codes::transposed ? shape.transposed() : shape)...);
        return vmkmOk;
    }

private:
    template <class D, class... Operands> static vmkmStatusCode failure(Sizes given, const Operands&... operands) {
        using enum Check;
        constexpr bool perElement = std::is_same_v<D, PerElement>;
        if constexpr (rules.order == Order::stridesBeforeSizes && std::is_same_v<D, Standard>)
            return Checks<nulls, counts, strides, sizes>::failure(given, operands...);
        else if constexpr (rules.order == Order::countLate && !perElement)
            return Checks<nulls, sizes, strides, offsets, counts>::failure(given, operands...);
        else if constexpr (rules.order == Order::countLate)
            return Checks<nulls, sizes, strides, counts, offsets>::failure(given, operands...);
        else return Checks<nulls, counts, sizes, strides, offsets>::failure(given, operands...);
    }

    // All operands get the kind of view that the results have; `view` must outlive the answer.
    template <class D, class View> static decltype(auto) alike(const View& view) {
        if constexpr (std::is_same_v<D, PerElement>) return scattered(view);
        else if constexpr (std::is_same_v<D, PerObject>) return tabled(view);
        else return (view);
    }
    template <class Code, class D, class View> static decltype(auto) source(const View& view) {
        constexpr bool matters = !std::is_same_v<D, PerElement>;  // whose loops treat all sources alike
        constexpr bool number = matters && (std::is_same_v<Code, c> || std::is_same_v<Code, ca>);
        constexpr bool shared = matters && arrays && !Code::array;
        if constexpr (number && shared) return Shared{Numbers{alike<D>(view)}};
        else if constexpr (number) return Numbers{alike<D>(view)};
        else if constexpr (shared) return Shared{alike<D>(view)};
        else return alike<D>(view);
    }

    template <class Operand> static bool isAdjacent(const Operand& operand) {
        if constexpr (requires { operand.elemStride; }) return operand.elemStride == checks::elementSize<Operand>;
        else return true;
    }
    static int64_t work(Shape shape, int64_t count) {
        constexpr bool objects = rules.work == Work::objects || rules.work == Work::objectsAndConstant;
        constexpr bool constant = rules.work == Work::elementsAndConstant || rules.work == Work::objectsAndConstant;
        const int64_t object = objects ? 1 : shape.elements();
        const auto of = [&]<class Code>(Code) -> int64_t {
            if (std::is_same_v<Code, c>) return constant ? object : 0;
            return (Code::array ? count : 1) * (std::is_same_v<Code, ca> ? 1 : object);
        };
        return ((count * object) + ... + of(Codes{}));
    }
};

}  // namespace vmkm
