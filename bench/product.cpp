// Products of matrices: small shapes against Eigen's fixed sizes and a plain loop, orders 8 to 16 against its dynamic ones.
#include "function.h"

using namespace bench;

namespace {

struct Dynamic {
    static constexpr auto name = "dynamic";
    template <class F, class T> static void work(Comparison<T>& work) {
        const auto matrix = [](const Objects<T>& objects, int k) {
            using Matrix = Eigen::Matrix<T, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;
            return Eigen::Map<Matrix>(objects.pointers[k], objects.size.rows, objects.size.columns);
        };
        for (int k = 0; k < work.count; ++k)
            matrix(work.dst, k).noalias() =
                used<F::operands.list[0]>(matrix(work.sources[0], k)) * used<F::operands.list[1]>(matrix(work.sources[1], k));
    }
};
constexpr Shape larger[] = {{8, 8, 8},    {9, 9, 9},    {10, 10, 10}, {11, 11, 11}, {12, 12, 12},
                            {13, 13, 13}, {14, 14, 14}, {15, 15, 15}, {16, 16, 16}};
constexpr Shape few[] = {{3, 3, 3}, {4, 4, 4}, {6, 3, 3}};
constexpr Shape oneColumn[] = {{2, 2, 1}, {3, 3, 1}, {6, 6, 1}, {9, 9, 1}};

const bool registered[] = {
    againstEigen<Product, products>(1000, FUNCTION(Mul, mam), FUNCTION(Mul, mat), FUNCTION(Mul, tam), FUNCTION(Mul, tat)),
    againstEigen<Product, products>(1000, FUNCTION(Mul, mama), FUNCTION(Mul, mata), FUNCTION(Mul, tama), FUNCTION(Mul, tata)),
    againstEigen<Product, oneColumn>(1000, FUNCTION(Mul, mma)),
    againstEigen<Product, few, strided>(1000, FUNCTION(Mul, mama)),
    againstEigen<Product, few, byPointer>(1000, FUNCTION(Mul, mama, _L), FUNCTION(Mul, mta, _L)),
    fewAgainstEigen<Product, few>(FUNCTION(Mul, mama), FUNCTION(Mul, mam)),
    againstOther<PlainLoop, Product, products>(1000, FUNCTION(Mul, mama), FUNCTION(Mul, mam), FUNCTION(Mul, mma)),
    againstOther<Dynamic, Product, larger>(300, FUNCTION(Mul, mama), FUNCTION(Mul, mata), FUNCTION(Mul, tama)),
    againstOneThread("Mul_mama_32f/4",
                     [](int count) {
                         return comparison<Product, float, Shape{4, 4, 4}>(FUNCTION(Mul, mama), count);
                     }),
};

}  // namespace
