#pragma once
#include "elementwise/combine.h"
#include "elementwise/operations.h"
#include "frame/checks.h"
#include "frame/codes.h"
#include "frame/entry.h"
#include "frame/threads.h"

// Elementwise<Sum, rules, ma, m> is the family of functions that add a matrix to each matrix of an array: the operation
// takes an element of each operand, in the order of the codes.
namespace vmkm {

enum class Order { usual, stridesBeforeSizes, countLate };  // of the checks

// How the work of a call is counted: the elements that it reads and writes, those of a single operand once. In some
// families a constant counts as one more vector, in some a vector counts as one element.
enum class Work { elements, elementsAndConstant, objects, objectsAndConstant };

struct Limit {                           // the most work that a call does without asking for threads
    int32_t adjacent, apart = adjacent;  // by the elements of the rows
};
struct Rules {
    Limit standard32f, standard64f, perObject32f, perObject64f, perElement;
    Order order = Order::usual;
    Work work = Work::elements;
};
constexpr Rules with(Order order, Rules rules) { return rules.order = order, rules; }
constexpr Rules with(Work work, Rules rules) { return rules.work = work, rules; }

template <class Op, Rules rules, class... Codes> class Elementwise {
    template <class Code> static constexpr bool matrix = std::is_base_of_v<m, Code> || std::is_base_of_v<ma, Code>;
    static constexpr bool matrices = (matrix<Codes> || ...), arrays = (Codes::array || ...);
    using Result = std::conditional_t<matrices, std::conditional_t<arrays, ma, m>, std::conditional_t<arrays, va, v>>;
    using Extent = typename decltype([] {
        if constexpr (requires { typename Op::Extent; }) return std::type_identity<typename Op::Extent>{};
        else return std::type_identity<std::conditional_t<matrices, Shape, Length>>{};
    }())::type;
    using Many = std::conditional_t<arrays, Count, Once>;

public:
    template <class T, class D>
    static vmkmStatusCode implementation(typename Codes::template Operand<D, const T>... src, typename Result::template Operand<D, T> dst,
                                         Extent extent, Many many) {
        const Shape shape = extent;
        if (const vmkmStatusCode status = failure<D>({shape, many}, src..., dst)) return status;

        const auto run = [&](int32_t first, int32_t count) __attribute__((always_inline)) {
            combineArrays<Codes::transposed...>(Op{}, extent, count, dst.view(shape).from(first),
                                                from(source<Codes>(src, shape), first)...);
        };
        if constexpr (arrays) {
            const auto slice = [&](int32_t first, int32_t count) __attribute__((noinline)) { run(first, count); };
            const bool adjacent = isAdjacent(dst) && (isAdjacent(src) && ...);
            if (work(shape, many.objects) <= limit<T, D>(adjacent)) slice(0, many.objects);
            else spread(many.objects, nanoseconds<T>(shape, many.objects, adjacent), slice);
        } else {
            run(0, 1);
        }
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

    template <class Code, class Operand> static auto source(const Operand& operand, Shape shape) {
        if constexpr (std::is_same_v<Code, c>) {
            return Number{operand.value};
        } else {
            const auto view = used<Code>(operand, Code::transposed ? shape.transposed() : shape);
            using View = std::remove_const_t<decltype(view)>;
            if constexpr (std::is_same_v<Code, ca>) return Numbers<View>{view};
            else if constexpr (arrays && !Code::array) return Shared<View>{view};
            else return Members<View>{view};
        }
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
    template <class T> static int64_t nanoseconds(Shape shape, int64_t count, bool adjacent) {
        return static_cast<int64_t>(1.0 * shape.width * shape.height * count * (adjacent ? 0.02 * sizeof(T) : 0.4));
    }
    template <class T, class D> static constexpr int32_t limit(bool adjacent) {
        constexpr bool single = std::is_same_v<T, float>;
        constexpr Limit limit = std::is_same_v<D, PerElement>  ? rules.perElement
                                : std::is_same_v<D, PerObject> ? (single ? rules.perObject32f : rules.perObject64f)
                                                               : (single ? rules.standard32f : rules.standard64f);
        return adjacent ? limit.adjacent : limit.apart;
    }
};

}  // namespace vmkm
