#pragma once
#include "elementwise/combine.h"
#include "frame/slices.h"

// Elementwise<Sum, rules, ma, m> is the family of functions that add a matrix to each matrix of an array: the operation
// takes an element of each operand, in the order of the codes. For a new operation, write it in operations.h and export its families.
namespace vmkm::elementwise {

// What differs between families that do the same is a promise. A new family needs only limits: those of the one that is most like it.

// The order of the checks, which decides the status when several arguments are bad.
enum class Checked { usual, stridesBeforeSizes, countLate };

// How the work of a call is counted against its limits, and so when the core library is asked for threads: the elements that it reads and
// writes, those of a single operand once; or these and a constant as if it were one more vector; or members and a constant, each as one.
enum class Counted { elements, elementsAndConstant, membersAndConstant };

struct Rules {
    WorkLimits limits;
    Checked checked = Checked::usual;
    Counted counted = Counted::elements;
};

template <class Op, class Extent> struct Combine {
    Extent extent;

    void operator()(auto count, Scratch, const auto&... view) const { combine(Op{}, extent, count, view...); }
};

template <class Op, Rules rules, class... Codes> class Elementwise {
    template <class Code> static constexpr bool matrix = requires(typename Code::template Operand<Standard, float> x) { x.rowStride; };
    static constexpr bool matrices = (matrix<Codes> || ...), arrays = (Codes::array || ...);
    using Result = std::conditional_t<matrices, std::conditional_t<arrays, ma, m>, std::conditional_t<arrays, va, v>>;
    using Extent = std::conditional_t<matrices, Shape, Length>;

public:
    template <class T, class D>
    static vmkmStatusCode implementation(typename Codes::template Operand<D, const T>... src, typename Result::template Operand<D, T> dst,
                                         Extent extent, CountOf<Result> count) {
        const Shape shape = extent;
        if (const auto failure = decltype(checks<D>())::failure({shape, count}, src..., dst)) return failure;

        if constexpr (arrays)
            if (count.members > 1) {
                const bool adjacent = haveAdjacentRows<T, D>(dst, src...);
                const bool inLines = adjacent || move::liesColumnByColumn(dst.view(shape), shape);
                return inSlices(count, work<T, D>(shape, count.members, inLines), adjacent, noScratch, Combine<Op, Extent>{extent},
                                dst.view(shape), source<Codes>(src, shape)...);
            }
        // One member, of an array too, goes its way without slices, which would take up to half of its time.
        combine(Op{}, extent, Constant<1>{}, alone(dst.view(shape).member(0)), alone(source<Codes>(src, shape).member(0))...);
        return vmkmOk;
    }

private:
    template <class D> static constexpr auto checks() {
        using enum Check;
        if constexpr (rules.checked == Checked::countLate) return CountLate<D>{};
        else if constexpr (rules.checked == Checked::stridesBeforeSizes && std::is_same_v<D, Standard>)
            return Checks<nulls, counts, strides, sizes>{};
        else return UsualChecks{};
    }

    template <class Code, class Operand> static auto source(const Operand& operand, Shape shape) {
        const Shape stored = Code::transposed ? shape.transposed() : shape;
        if constexpr (std::is_same_v<Code, c>) return Number{operand.value};
        else if constexpr (std::is_same_v<Code, ca>) return Numbers{operand.view(stored)};
        else if constexpr (arrays && !Code::array) return Single{used<Code>(operand, stored).member(0)};
        else return used<Code>(operand, stored);
    }

    template <class T, class D> static Work work(Shape shape, int64_t count, bool inLines) {
        return {.amount = amount(shape.elements(), count),
                .limit = rules.limits.template of<T, D>(),
                .nanoseconds = nanoseconds<T>(shape.elements() * count, inLines),
                .begin = SlicesBegin::anywhere,
                .countsAll = rules.counted != Counted::membersAndConstant};
    }

    // As `Counted` says, of members of so many elements.
    static int64_t amount(int64_t elements, int64_t count) {
        const int64_t member = rules.counted == Counted::membersAndConstant ? 1 : elements;
        const auto of = [=]<class Code>(Code) -> int64_t {
            if (std::is_same_v<Code, c>) return rules.counted == Counted::elements ? 0 : member;
            return (Code::array ? count : 1) * (std::is_same_v<Code, ca> ? 1 : member);
        };
        return ((count * member) + ... + of(Codes{}));
    }

    // How long a call takes for so many elements of the result: if rows or columns hold adjacent elements, as long as these take to come
    // from a cache, or from memory if they are many.
    template <class T> static int64_t nanoseconds(int64_t elements, bool inLines) {
        constexpr int64_t usualCache = 32 << 20, fromCache = 128, fromMemory = 32, apart = 2;  // the last three in a nanosecond
        const int64_t bytes = elements * (1 + sizeof...(Codes)) * sizeof(T);
        return inLines ? bytes / (bytes > usualCache ? fromMemory : fromCache) : elements / apart;
    }
};

}  // namespace vmkm::elementwise
