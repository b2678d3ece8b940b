#pragma once
#include <algorithm>
#include <array>
#include <utility>

#include "frame/threads.h"
#include "frame/views.h"

// How the kernels of products get at many objects.
//
// They take Scattered arrays as they are. All others are Listed: matrices that lie alike, at addresses in a list, so that one kernel
// serves arrays with an object stride, arrays of pointers and single objects.
namespace vmkm::product {

// Of products of matrices, and of matrices and vectors.
inline constexpr WorkLimits productLimits{{2500, 1440}, {3600, 1440}, {3600, 1440}, {3600, 1440}, {1440}};

template <class T> struct Listed {
    T* const* addresses;
    std::ptrdiff_t offset, rowStride, elemStride, objStride = 0;

    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(addresses[k], offset), rowStride, elemStride}; }
    Listed from(std::ptrdiff_t k) const { return {addresses + k, offset, rowStride, elemStride}; }
    Strided<T> strided() const { return {addresses[0], objStride, rowStride, elemStride}; }  // where `first` made it
};

// Only the first address, for kernels that find the others by the object stride; `view` must outlive the result.
template <class T> Listed<T> first(const Strided<T>& view) { return {&view.base, 0, view.rowStride, view.elemStride, view.objStride}; }

// Lists the members of an array. Of an array with an object stride only the first addresses are listed: all others lie a
// multiple of `longest` objects behind one of these.
template <class T> class Members {
    T* own[128];
    Listed<T> listed;
    std::ptrdiff_t entries = 0, distance = 0;  // from one member to the next: in the list, in bytes

public:
    static constexpr int longest = sizeof own / sizeof *own;

    Members(const Strided<T>& view, int count) : listed{own, 0, view.rowStride, view.elemStride}, distance(view.objStride) {
        for (int k = 0; k < std::min(count, longest); ++k) own[k] = shifted(view.base, k * view.objStride);
    }
    Members(const Tabled<T>& view, int) : listed{view.objects, view.offset, view.rowStride, view.elemStride}, entries(view.objStep) {}
    Members(const Members&) = delete;

    Listed<T> from(std::ptrdiff_t first) const {  // a multiple of `longest`
        return {listed.addresses + first * entries, listed.offset + first * distance, listed.rowStride, listed.elemStride};
    }
};

template <class Operands, class Task> using Kernel = void(const Operands& operands, int count, const Task& task);

// Kernels by the layout of their operands, and by order: of squares up to `largestSquare`, or 1 for any shape.
constexpr int largestSquare = 6;
template <class Operands, class Task, int layouts, class KernelFor> constexpr auto kernelTable(const KernelFor& kernelFor) {
    return [&]<int... i>(std::integer_sequence<int, i...>) {
        std::array<std::array<Kernel<Operands, Task>*, largestSquare + 1>, layouts> table{};
        ((table[i / largestSquare][i % largestSquare + 1] = kernelFor.template operator()<i / largestSquare, i % largestSquare + 1>()),
         ...);
        return table;
    }
    (std::make_integer_sequence<int, layouts * largestSquare>{});
}

// Runs a kernel on `count` objects, on several threads if `nanoseconds`, the time that one takes, is given. The kernel gets all addresses,
// or only the first ones.
template <class Operands, class Task, class... Views>
[[gnu::noinline]] void runOnMany(Kernel<Operands, Task>* kernel, const Task& task, int count, int64_t nanoseconds, bool firstOnly,
                                 const Views&... views) {
    const auto slice = [&](int32_t start, int32_t objects, void*) {
        if constexpr (requires { Operands{views.from(start)...}; }) {
            kernel({views.from(start)...}, objects, task);
        } else {
            if constexpr (requires { Operands{first(views)...}; })
                if (firstOnly) return kernel({first(views.from(start))...}, objects, task);
            [&](const auto&... members) {
                constexpr int longest = Members<int>::longest;  // even: kernels may treat objects in pairs
                for (int done = 0; done < objects; done += std::min(longest, objects - done))
                    kernel({members.from(done)...}, std::min(longest, objects - done), task);
            }(Members<typename Views::Element>(views.from(start), objects)...);
        }
    };
    if (nanoseconds) spread(count, nanoseconds, {}, slice);
    else slice(0, count, nullptr);
}

}  // namespace vmkm::product
