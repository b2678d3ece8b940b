// Sums, differences, products with constants, combinations: small matrices and vectors against Eigen with fixed sizes, single
// calls against the expression written out, large arrays against a plain loop, all threads against one.
#include "pair.h"

using namespace bench;

namespace {

// Operands: what our function is given, and what Eigen reads for result k.
template <class Object> struct Each {
    std::vector<Object> objects;
    explicit Each(int count) : objects(random<typename Object::Scalar, Object::RowsAtCompileTime, Object::ColsAtCompileTime>(count)) {}
    auto arguments() { return array(objects); }
    const Object& operator[](std::size_t k) const { return objects[k]; }
};
template <class Object> struct One {
    Object object = Object::Random();
    explicit One(int) {}
    auto arguments() { return single(object); }
    const Object& operator[](std::size_t) const { return object; }
};
template <class Object> struct Constant {
    typename Object::Scalar number = 1.25;
    explicit Constant(int) {}
    auto arguments() { return number; }
    auto operator[](std::size_t) const { return number; }
};
template <class Object> struct Constants {
    std::vector<typename Object::Scalar> numbers;
    explicit Constants(int count) : numbers(count, 1.25) {}
    auto arguments() { return std::tuple{numbers.data(), static_cast<int32_t>(sizeof numbers[0])}; }
    auto operator[](std::size_t k) const { return numbers[k]; }
};
template <template <class> class Operand> struct Transposed {
    template <class Object> struct Of : Operand<Object> {
        using Operand<Object>::Operand;
        auto operator[](std::size_t k) const { return Operand<Object>::operator[](k).transpose(); }
    };
};

// Pointers to the objects of an array, as long as it stays where it is.
template <class Object> struct Table {
    std::vector<typename Object::Scalar*> pointers;
    auto arguments(std::vector<Object>& objects) {
        if (pointers.empty() || pointers[0] != objects[0].data()) {
            pointers.clear();
            for (Object& object : objects) pointers.push_back(object.data());
        }
        return std::apply([&](auto*, int32_t, auto... strides) { return std::tuple{pointers.data(), 0, strides...}; }, array(objects));
    }
    auto operator[](std::size_t k) const { return Eigen::Map<Object>(pointers[k]); }
};
template <class Object> struct EachByPointer {
    Each<Object> each;
    Table<Object> table;
    explicit EachByPointer(int count) : each(count) {}
    auto arguments() { return table.arguments(each.objects); }
    auto operator[](std::size_t k) const { return table[k]; }
};

enum Kind { matrices, vectors };
template <Kind kind, bool byPointer, auto on32f, auto on64f, auto combine, template <class> class... Operands> struct Form {
    template <class T, int N> struct Case {
        using Object = bench::Object<T, N, kind == vectors ? 1 : N>;
        int32_t count;
        std::tuple<Operands<Object>...> operands;
        std::vector<Object> dst;
        Table<Object> table;
        explicit Case(int count) : count(count), operands(Operands<Object>(count)...), dst(count) {}

        vmkmStatusCode ours() {
            const auto result = [&] {
                if constexpr (byPointer) return table.arguments(dst);
                else return array(dst);
            }();
            return std::apply(
                [&](auto&... operand) {
                    if constexpr (kind == vectors) return call<T>(on32f, on64f, operand.arguments()..., result, N, count);
                    else return call<T>(on32f, on64f, operand.arguments()..., result, N, N, count);
                },
                operands);
        }
        void peer() {
            if (byPointer) table.arguments(dst);
            std::apply(
                [&](const auto&... operand) {
                    for (int32_t k = 0; k < count; ++k)
                        if constexpr (byPointer) table[k] = combine(operand[k]...);
                        else dst[k] = combine(operand[k]...);
                },
                operands);
        }
    };
};
constexpr auto sum = [](const auto& x, const auto& y) { return x + y; };
constexpr auto product = [](const auto& x, const auto& y) { return x * y; };
constexpr auto sumWithConstant = [](const auto& x, auto c) { return (x.array() + c).matrix(); };
constexpr auto combination = [](const auto& x, auto a, const auto& y, auto b) { return a * x + b * y; };
constexpr auto scaledSum = [](const auto& x, auto a, const auto& y) { return a * x + y; };

#define COMPARE(name, suffix, kind, ...)                                                                                            \
    againstEigen<Form<kind, sizeof(#suffix) != 1, vmkm##name##_32f##suffix, vmkm##name##_64f##suffix, __VA_ARGS__>::template Case>( \
        #name #suffix)

const bool small =
    COMPARE(Add_mama, , matrices, sum, Each, Each) && COMPARE(Add_mam, , matrices, sum, Each, One) &&
    COMPARE(Add_mat, , matrices, sum, Each, Transposed<One>::Of) && COMPARE(Add_tam, , matrices, sum, Transposed<Each>::Of, One) &&
    COMPARE(Add_tama, , matrices, sum, Transposed<Each>::Of, Each) &&
    COMPARE(Add_tata, , matrices, sum, Transposed<Each>::Of, Transposed<Each>::Of) &&
    COMPARE(Mul_mac, , matrices, product, Each, Constant) && COMPARE(Mul_tac, , matrices, product, Transposed<Each>::Of, Constant) &&
    COMPARE(Add_mama, _L, matrices, sum, EachByPointer, EachByPointer) && COMPARE(Add_mam, _L, matrices, sum, EachByPointer, One) &&
    COMPARE(Add_tama, _L, matrices, sum, Transposed<EachByPointer>::Of, EachByPointer) &&
    COMPARE(Mul_mac, _L, matrices, product, EachByPointer, Constant) && COMPARE(Add_vava, , vectors, sum, Each, Each) &&
    COMPARE(Add_vav, , vectors, sum, Each, One) && COMPARE(Add_vac, , vectors, sumWithConstant, Each, Constant) &&
    COMPARE(Mul_vca, , vectors, product, One, Constants) && COMPARE(Mul_vaca, , vectors, product, Each, Constants) &&
    COMPARE(LComb_vava, , vectors, combination, Each, Constant, Each, Constant) &&
    COMPARE(LComb_vav, , vectors, combination, Each, Constant, One, Constant) &&
    COMPARE(Saxpy_vava, , vectors, scaledSum, Each, Constant, Each) && COMPARE(Add_vava, _L, vectors, sum, EachByPointer, EachByPointer) &&
    COMPARE(LComb_vava, _L, vectors, combination, EachByPointer, Constant, EachByPointer, Constant);

template <class T, int N> struct CrossProduct {
    Array<T, 3> a, b, dst;
    explicit CrossProduct(int count) : a(random<T, 3>(count)), b(a.rbegin(), a.rend()), dst(count) {}

    vmkmStatusCode ours() {
        return call<T>(vmkmCrossProduct_vava_32f, vmkmCrossProduct_vava_64f, array(a), array(b), array(dst),
                       static_cast<int32_t>(dst.size()));
    }
    void peer() {
        for (std::size_t k = 0; k < dst.size(); ++k) dst[k] = a[k].cross(b[k]);
    }
};

// One call for each matrix.
template <class T, int N> struct SingleCalls {
    Array<T, N, N> a, b, dst;
    explicit SingleCalls(int count) : a(random<T, N, N>(count)), b(a), dst(count) {}

    vmkmStatusCode ours() {
        for (std::size_t k = 0; k < dst.size(); ++k)
            call<T>(vmkmAdd_mm_32f, vmkmAdd_mm_64f, single(a[k]), single(b[k]), single(dst[k]), N, N);
        return vmkmOk;
    }
    void peer() {
        for (std::size_t k = 0; k < dst.size(); ++k) dst[k] = a[k] + b[k];
    }
};

// On all threads, against a plain loop that streams on all threads.
template <class T> struct Large {
    using Add = typename Form<matrices, false, vmkmAdd_mama_32f, vmkmAdd_mama_64f, sum, Each, Each>::template Case<T, 4>;
    Add add;
    explicit Large(int count) : add(count) {}

    vmkmStatusCode ours() {
        detail::useThreads(0);
        return add.ours();
    }
    void peer() {
        detail::useThreads(0);
        const T *a = std::get<0>(add.operands)[0].data(), *b = std::get<1>(add.operands)[0].data();
        T* const dst = add.dst[0].data();
        const std::ptrdiff_t elements = std::ptrdiff_t{add.count} * 16;
#pragma omp parallel for schedule(static)
        for (std::ptrdiff_t i = 0; i < elements; ++i) dst[i] = a[i] + b[i];
    }
};

const bool others = against<CrossProduct<float, 3>>("Eigen", "CrossProduct_vava_32f", 1000) &&
                    against<CrossProduct<double, 3>>("Eigen", "CrossProduct_vava_64f", 1000) && againstEigen<SingleCalls>("Add_mm") &&
                    against<Large<float>>("plain loop", "Add_mama_32f/large", 1000000) &&
                    against<Large<double>>("plain loop", "Add_mama_64f/large", 1000000) &&
                    againstOneThread<typename Large<float>::Add>("Add_mama_32f/4");

}  // namespace
