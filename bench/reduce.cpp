// Dot products, norms and traces.
#include "function.h"

using namespace bench;

namespace {

struct Reduction {
    static constexpr Size size(Shape s, int i) { return i == result ? Size{1, 1} : Elementwise::size(s, i); }
};
struct DotProduct : Reduction {
    static auto arguments(const auto& dst, const auto& x, const auto& y) {
        return std::tuple_cat(x.place(), y.place(), std::tuple{dst.data}, x.sizes());
    }
    static auto value(const auto& x, const auto& y) { return x.dot(y); }
};
struct Norm : Reduction {
    static auto value(const auto& x) { return x.norm(); }
};
struct L2Norm : Norm {
    static auto arguments(const auto& dst, const auto& x) { return std::tuple_cat(x.place(), std::tuple{dst.data}, x.sizes()); }
};
struct FrobNorm : Norm {
    static auto arguments(const auto& dst, const auto& x) { return std::tuple_cat(x.place(), x.sizes(), std::tuple{dst.data}); }
};
struct Trace : Reduction {
    static auto arguments(const auto& dst, const auto& x) { return std::tuple_cat(x.place(), std::tuple{x.width, dst.data}); }
    static auto value(const auto& x) { return x.trace(); }
};

const bool registered[] = {
    againstEigen<DotProduct, vectors>(1000, FUNCTION(DotProduct, vav), FUNCTION(DotProduct, vava)),
    againstEigen<L2Norm, vectors>(1000, FUNCTION(L2Norm, va)),
    againstEigen<Trace, squares>(1000, FUNCTION(Trace, ma)),
    againstEigen<FrobNorm, matrices>(1000, FUNCTION(FrobNorm, ma)),
    fewAgainstEigen<DotProduct, vectors>(FUNCTION(DotProduct, vava)),
    fewAgainstEigen<FrobNorm, fewMatrices>(FUNCTION(FrobNorm, ma)),
    againstOrder3<DotProduct>(FUNCTION(DotProduct, vv)),
    againstOrder3<L2Norm>(FUNCTION(L2Norm, v)),
    againstOrder3<Trace>(FUNCTION(Trace, m)),
    againstOrder3<FrobNorm>(FUNCTION(FrobNorm, m)),
};

}  // namespace
