// Arrays of small objects that Eigen and the library both work on, and calls of the library on them.
#pragma once
#include <Eigen/Dense>
#include <cstdint>
#include <cstdlib>
#include <tuple>
#include <type_traits>
#include <vector>

#include "vmkm.h"

namespace bench {

template <class T, int rows, int columns> using Object = Eigen::Matrix<T, rows, columns, columns == 1 ? Eigen::ColMajor : Eigen::RowMajor>;
template <class T, int rows, int columns = 1> using Array = std::vector<Object<T, rows, columns>>;  // one column: vectors

// Values between -1 and 1, the same in every run.
template <class T, int rows, int columns = 1> Array<T, rows, columns> random(int count) {
    Array<T, rows, columns> objects(count);
    std::srand(1);
    for (auto& object : objects) object.setRandom();
    return objects;
}

// The arguments that describe a single matrix or vector: pointer, row stride (matrices only), element stride.
template <class Object> auto single(Object& object) {
    constexpr int32_t element = sizeof(typename Object::Scalar);
    if constexpr (Object::IsVectorAtCompileTime) return std::tuple{object.data(), element};
    else return std::tuple{object.data(), Object::ColsAtCompileTime * element, element};
}

// The same for an array, whose object stride follows the pointer.
template <class Objects> auto array(Objects& objects) {
    return std::apply(
        [](auto* data, auto... strides) {
            return std::tuple{data, static_cast<int32_t>(sizeof(typename Objects::value_type)), strides...};
        },
        single(objects.front()));
}

// Calls the function for the element type T. Arguments are operands as above, or plain C arguments.
template <class T, class Single, class Double, class... Args> vmkmStatusCode call(Single* on32f, Double* on64f, Args... args) {
    const auto plain = []<class Arg>(Arg arg) {
        if constexpr (requires { std::tuple_size<Arg>::value; }) return arg;
        else return std::tuple{arg};
    };
    const auto arguments = std::tuple_cat(plain(args)...);
    if constexpr (std::is_same_v<T, float>) return std::apply(on32f, arguments);
    else return std::apply(on64f, arguments);
}

}  // namespace bench
