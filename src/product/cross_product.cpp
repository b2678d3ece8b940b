/*
 * Multiplies vectors of three elements crosswise, single ones or arrays. After the checks,
 * forMembers gets one generic kernel and the views of both sources and the result. The kernel
 * takes members in groups, one per lane of a register: first whole groups that lie in planes, if
 * the views allow it, then the rest through the usual access. Both ways share the same arithmetic
 * and differ just in how a group finds its elements.
 */
#include "arithmetic/group.h"
#include "frame/slices.h"

namespace vmkm::product {
namespace {

template <class X, class Y, template <class> class ChecksOf = Usual> struct CrossProduct {
    using Result = std::conditional_t<X::array || Y::array, va, v>;

    template <class T, class D>
    static vmkmStatusCode implementation(typename X::template Operand<D, const T> src1, typename Y::template Operand<D, const T> src2,
                                         typename Result::template Operand<D, T> dst, CountOf<Result> count) {
        constexpr Length length{3};
        // Leaves before a view is made or the kernel runs.
        if (const auto failure = ChecksOf<D>::failure({length, count}, src1, src2, dst)) return failure;

        // Its views are copies, which stay in registers.
        const auto kernel = []<Elements elements>(auto members, Scratch, auto x, auto y, auto results) {
            constexpr int lanes = Result::array ? fullLanes<T> : 1;
            using Triple = std::array<RealOf<T, lanes>, 3>;
            const auto read = [](const auto& group) {
                Triple vector;
                loadRow<3>(vector.data(), group, 0);
                return vector;
            };
            const auto usual = [](const auto& vectors, std::ptrdiff_t first, const Group<lanes>& group) {
                return groupView<elements>(knownArray(vectors), first, group);
            };
            Triple a = read(usual(x, 0, {})), b = read(usual(y, 0, {}));  // singles are read once
            const auto multiply = [&](std::ptrdiff_t first, std::ptrdiff_t count, const auto& groupOf) {
                inGroups<lanes>(count, [&](std::ptrdiff_t begin, const Group<lanes>& group) {
                    // An array is read anew for each group; a single factor keeps the value from
                    // above for all groups.
                    if constexpr (X::array) a = read(groupOf(x, first + begin, group));
                    if constexpr (Y::array) b = read(groupOf(y, first + begin, group));
                    // Both factors are whole in registers before storeRow writes, so a result
                    // lying exactly on a source of the same group does no harm. (1, 0, 0) and (0,
                    // 1, 0) give (0, 0, 1).
                    const RealOf<T, lanes> product[]{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
                    storeRow<3>(product, groupOf(results, first + begin, group), 0);
                });
            };
            std::ptrdiff_t whole = 0;
            if constexpr (Result::array && mayBeInPlanes<elements, decltype(x), decltype(y), decltype(results)>)
                if (areInPlanes<T>(x, y, results)) {
                    // With 4 lanes, 10 members give 8 here, and the last 2 go the usual way.
                    // Without planes it stays 0 and all go that way.
                    whole = members - members % lanes;
                    multiply(0, whole, [](const auto& vectors, std::ptrdiff_t first, const auto&) {
                        return planesGroup<T, lanes, elements>(vectors, first);
                    });
                }
            multiply(whole, members - whole, usual);
        };
        // Counted in vectors: 1000 members make 3000 if both sources are arrays, 2001 if one is
        // single.
        const int64_t vectors = int64_t{count.members} + (X::array ? count.members : 1) + (Y::array ? count.members : 1);
        const Work work{.amount = vectors, .limit = {3000}, .nanoseconds = count.members};
        return forMembers<T>(count, work, noScratch, kernel, src1.view(length), src2.view(length), dst.view(length));
    }
};

}  // namespace

VMKM_EXPORT_SINGLES(vmkmCrossProduct_vv, CrossProduct<v, v>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vav, CrossProduct<va, v, CountLate>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vva, CrossProduct<v, va>)
VMKM_EXPORT_ARRAYS(vmkmCrossProduct_vava, CrossProduct<va, va>)

}  // namespace vmkm::product
