#pragma once
#include <algorithm>
#include <array>
#include <utility>

#include "frame/road.h"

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

// What the road of a call leads to: gives a kernel of the table its members, by all addresses or only by the first ones.
template <class Operands, class Task> struct RunKernel {
    Kernel<Operands, Task>* kernel;
    const Task& task;
    bool firstOnly;

    template <class... Views> [[gnu::noinline]] void operator()(int32_t count, void*, const Views&... views) const {
        if constexpr (requires { Operands{views...}; }) {
            kernel({views...}, count, task);
        } else {
            if constexpr (requires { Operands{first(views)...}; })
                if (firstOnly) return kernel({first(views)...}, count, task);
            [&](const auto&... members) {
                constexpr int longest = Members<int>::longest;  // even: kernels may treat objects in pairs
                for (int done = 0; done < count; done += std::min(longest, count - done))
                    kernel({members.from(done)...}, std::min(longest, count - done), task);
            }(Members<typename Views::Element>(views, count)...);
        }
    }
    template <class... Views>
        requires requires(const Views&... views) { Operands{first(views)...}; }
    [[gnu::always_inline]] void operator()(std::integral_constant<int32_t, 1>, void*, const Views&... views) const {
        kernel({first(views)...}, 1, task);
    }
};

}  // namespace vmkm::product
