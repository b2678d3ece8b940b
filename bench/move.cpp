// Moving elements: small matrices against Eigen, large arrays against memcpy.
#include <cstring>

#include "function.h"

using namespace bench;

namespace {

// Times copies, extractions and transpositions, first of small matrices against Eigen, then of
// large arrays against memcpy. Copy is the base: Extract and Transpose replace just what differs,
// be it the argument list, the sizes or the Eigen expression. The same operation types serve both
// kinds of comparison.
struct Copy : Elementwise {
    static const auto& value(const auto& x) { return x; }
};
struct Extract : Copy {
    // The destination goes in as a bare pointer with its sizes, without the steps that a place
    // would bring.
    static auto arguments(const auto& dst, const auto& x) { return std::tuple_cat(x.place(), std::tuple{dst.data}, dst.sizes()); }
};
struct Transpose : Copy {
    // The result has the sides exchanged: {2, 3} reads 2 x 3 and writes 3 x 2.
    static constexpr Size size(Shape s, int i) { return i == result ? Size{s.columns, s.rows} : Size{s.rows, s.columns}; }
    static auto arguments(const auto& dst, const auto& x) { return std::tuple_cat(x.place(), x.sizes(), dst.place()); }
    // In Eigen this is a view of x, so elements move when it is assigned, and x must live until
    // then.
    static auto value(const auto& x) { return x.transpose(); }
};
constexpr Shape large[] = {{4, 4}, {32, 32}};
constexpr Function<"ma", vmkmCopy_ma_32f_SS, vmkmCopy_ma_64f_SS> copyMa{"Copy_ma_SS"};

// The same bytes moved by one memcpy.
template <class Operation> bool againstMemcpy(auto function) {
    const auto add = []<class T, Shape shape>(auto function) {
        const auto make = [=](int count) {
            const auto copy = [](Comparison<T>& work) {
                // The length comes from dst but fits the source too, since all three operations
                // keep the number of elements.
                std::memcpy(work.dst.elements.data(), work.sources[0].elements.data(), work.dst.elements.size() * sizeof(T));
            };
            return Unlike<T>{comparison<Operation, T, shape>(function, count), comparison<Operation, T, shape>(function, count, copy)};
        };
        // 16,000,000 elements for either shape: 1,000,000 matrices of 4 x 4 or 15,625 of 32 x 32,
        // which is 64 MB of floats or 128 MB of doubles. The ending "/large" keeps these cases out
        // of the means that main.cpp prints.
        return against("memcpy", caseName<T, shape>(function.name) + "/large", 16000000 / (shape.rows * shape.columns), make);
    };
    return forAll<large>(add, function);
}

const bool registered[] = {
    againstEigen<Transpose, matrices>(1000, FUNCTION(Transpose, ma)),
    againstEigen<Extract, matrices>(1000, FUNCTION(Extract, ma), FUNCTION(Extract, ta)),
    fewAgainstEigen<Transpose, fewMatrices>(FUNCTION(Transpose, ma)),
    againstEigen<Copy, matrices>(1000, copyMa),
    againstOrder3<Transpose>(FUNCTION(Transpose, m)),
    againstOrder3<Extract>(FUNCTION(Extract, m)),
    againstMemcpy<Transpose>(FUNCTION(Transpose, ma)),
    againstMemcpy<Copy>(copyMa),
    againstMemcpy<Extract>(FUNCTION(Extract, ma)),
};

}  // namespace
