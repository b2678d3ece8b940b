// Products of matrices and vectors, and the everyday call, one matrix that transforms many packed vectors, against memcpy.
#include <cstring>

#include "function.h"

using namespace bench;

namespace {

// A copy of as many bytes.
void copy(Comparison<float>& work) {
    std::memcpy(work.dst.elements.data(), work.sources[1].elements.data(), work.dst.elements.size() * sizeof(float));
}
Unlike<float> everyday(int count) {
    const auto data = [=] { return comparison<Product, float, Shape{3, 3}>(FUNCTION(Mul, mva), count, copy); };
    return {data(), data()};
}

// The names leave out the vector that is added.
constexpr Function<"mvv", vmkmGaxpy_mv_32f, vmkmGaxpy_mv_64f> gaxpyMv{"Gaxpy_mv"};
constexpr Function<"mvava", vmkmGaxpy_mva_32f, vmkmGaxpy_mva_64f> gaxpyMva{"Gaxpy_mva"};
constexpr Function<"mvav", vmkmGaxpy_mvav_32f, vmkmGaxpy_mvav_64f> gaxpyMvav{"Gaxpy_mvav"};

const bool registered[] = {
    againstEigen<Product, matrices>(1000, FUNCTION(Mul, mva), FUNCTION(Mul, tva), FUNCTION(Mul, mav), FUNCTION(Mul, tav),
                                    FUNCTION(Mul, mava), FUNCTION(Mul, tava), gaxpyMva, gaxpyMvav),
    againstEigen<Product, fewMatrices>(1000, FUNCTION(Mul, mv), gaxpyMv),
    againstEigen<Product, fewMatrices, strided>(1000, FUNCTION(Mul, mva), FUNCTION(Mul, mava)),
    againstEigen<Product, fewMatrices, byPointer>(1000, FUNCTION(Mul, mva, _L), FUNCTION(Mul, mava, _L)),
    fewAgainstEigen<Product, fewMatrices>(FUNCTION(Mul, mva), FUNCTION(Mul, mava)),
    againstOrder3<Product>(FUNCTION(Mul, mv)),
    againstOther<PlainLoop, Product, matrices>(1000, FUNCTION(Mul, mava), FUNCTION(Mul, mva), FUNCTION(Mul, mav)),
    against("memcpy", "Mul_mva_32f/3/large", 1000000, everyday),
    againstOneThread("Mul_mva_32f/3", everyday),
};

}  // namespace
