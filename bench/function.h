// Compares functions of the library with Eigen for a list of shapes:
//
//     constexpr Shape shapes[] = {{2, 2, 2}, {6, 3, 3}};  // the second: 6x3 times 3x3
//     const bool registered[] = {againstEigen<Product, shapes>(1000, FUNCTION(Mul, mam), FUNCTION(Mul, tata))};
//
// An operation, like Product here, tells the sizes of the operands, the order of the library's arguments and what Eigen computes. The
// letters of a function's name tell the rest. Only Eigen's loop is compiled for each shape. The means over groups of functions find theirs
// by name: a new operation needs a place in `groups` in main.cpp.
#pragma once
#include <array>

#include "pair.h"

namespace bench {

// Rows and columns of the first operand and, for a product of two matrices, the columns of the second.
struct Shape {
    int rows, columns = 0, columns2 = 0;
    std::string name() const {
        std::string text = std::to_string(rows);
        if ((!columns || columns == rows) && (!columns2 || columns2 == rows)) return text;  // a length or a square
        for (int more : {columns, columns2})
            if (more) text += 'x' + std::to_string(more);
        return text;
    }
};
struct Size {
    int rows, columns;
    constexpr int numbers() const { return rows * columns; }
};

// The operands as the function's name has them: "tama" is an array of matrices used transposed and an array of matrices.
struct Operand {
    char kind = 0;
    bool each = false;  // another one for each member of the result
    constexpr Size stored(Size used) const {
        if (kind == 'c') return {1, 1};
        return kind == 't' ? Size{used.columns, used.rows} : used;
    }
};
template <std::size_t size> struct Operands {
    std::array<Operand, 3> list{};
    std::size_t count = 0;
    consteval Operands(const char (&letters)[size]) {
        for (char letter : letters)
            if (letter == 'a') list[count - 1].each = true;
            else if (letter) list[count++].kind = letter;
    }
    constexpr bool arrays() const { return list[0].each || list[1].each || list[2].each; }
    constexpr Operand result() const {
        for (Operand operand : list)
            if (operand.kind == 'v') return {'v', arrays()};
        return {'m', arrays()};
    }
};
template <Operands letters, auto on32f, auto on64f> struct Function {
    static constexpr auto operands = letters;
    const char* name;
    template <class T, class... Args> static vmkmStatusCode call(const Args&... args) { return bench::call<T>(on32f, on64f, args...); }
};
#define FUNCTION(operation, operands, ...)                                                                                  \
    Function<#operands, vmkm##operation##_##operands##_32f##__VA_ARGS__, vmkm##operation##_##operands##_64f##__VA_ARGS__> { \
        #operation "_" #operands #__VA_ARGS__                                                                               \
    }

enum Layout { adjacent, strided, byPointer };  // strided: every second element

template <class T> struct Objects {
    Size size;
    int spacing;
    std::vector<T> elements;
    std::vector<T*> pointers;

    Objects(Size size, int count, Layout layout) : size(size), spacing(size.numbers() > 1 && layout == strided ? 2 : 1) {
        const int distance = size.numbers() * spacing;
        elements.resize(std::size_t(distance) * count);
        for (int k = 0; k < count; ++k) pointers.push_back(elements.data() + std::size_t(distance) * k);
    }
};
template <class T> auto flat(Objects<T>& objects) { return detail::flat(objects.elements); }

// What the library is told about an operand.
template <class T, Operand operand, Layout layout> struct Argument {
    T* data;
    T** pointers;
    int32_t height, width, element, row = width * element, object = height * row;

    Argument(Objects<T>& objects, Size size)
        : data(objects.elements.data()),
          pointers(objects.pointers.data()),
          height(size.rows),
          width(size.columns),
          element((layout == strided ? objects.spacing : 1) * sizeof(T)) {}

    void next() { data = reinterpret_cast<T*>(reinterpret_cast<char*>(data) + object); }

    // Where it lies: pointer and strides.
    auto place() const {
        if constexpr (operand.kind == 'c' && operand.each) return std::tuple{data, element};
        else if constexpr (operand.kind == 'c') return std::tuple{*data};
        else if constexpr (operand.each && layout == byPointer) return std::tuple_cat(std::tuple{pointers, 0}, strides());
        else if constexpr (operand.each) return std::tuple_cat(std::tuple{data, object}, strides());
        else return std::tuple_cat(std::tuple{data}, strides());
    }
    auto strides() const {
        if constexpr (operand.kind == 'v') return std::tuple{element};
        else return std::tuple{row, element};
    }
    auto sizes() const {
        if constexpr (operand.kind == 'v') return std::tuple{height};
        else return std::tuple{width, height};
    }
};

// The same operand for Eigen: a function of the member's number.
template <class T, Operand operand, Size size, Layout layout> auto members(Objects<T>& objects) {
    using Object = bench::Object<T, size.rows, size.columns>;
    if constexpr (operand.kind == 'c') return [data = objects.elements.data()](std::size_t k) { return data[operand.each ? k : 0]; };
    else if constexpr (!operand.each)  // a copy, which can stay in registers
        return [object = *reinterpret_cast<Object*>(objects.elements.data())](std::size_t) -> const Object& { return object; };
    else if constexpr (layout == byPointer)
        return [pointers = objects.pointers.data()](std::size_t k) -> Object& { return *reinterpret_cast<Object*>(pointers[k]); };
    else if constexpr (layout == strided && size.numbers() > 1)
        return [data = objects.elements.data()](std::size_t k) {
            return Eigen::Map<Object, Eigen::Unaligned, Eigen::Stride<2 * size.columns, 2>>(data + 2 * size.numbers() * k);
        };
    else return [data = reinterpret_cast<Object*>(objects.elements.data())](std::size_t k) -> Object& { return data[k]; };
}
template <Operand operand> decltype(auto) used(const auto& object) {
    if constexpr (operand.kind == 't') return object.transpose();
    else return (object);
}

// A function of the library, its operands and a peer that does the same.
template <class T> struct Comparison {
    using Work = void (*)(Comparison&);
    std::vector<Objects<T>> sources;
    Objects<T> dst;
    int32_t count;
    vmkmStatusCode (*callOurs)(Comparison&);
    Work callPeer;

    vmkmStatusCode ours() { return callOurs(*this); }
    void peer() { callPeer(*this); }
};

// Sources are numbered; this is the number of the result in an operation's `size`.
constexpr int result = -1;

// Calls for single objects get constant sizes and are inlined, as in a program: all else takes a quarter of such a call.
template <class Operation, Shape constant, Layout layout, class F, class T> [[gnu::flatten]] vmkmStatusCode callOurs(Comparison<T>& work) {
    return [&]<std::size_t... i>(std::index_sequence<i...>) {
        const auto argument = []<Operand operand>(std::integral_constant<Operand, operand>, Objects<T>& objects, int number) {
            return Argument<T, operand, layout>(objects, constant.rows ? operand.stored(Operation::size(constant, number)) : objects.size);
        };
        auto dst = argument(std::integral_constant<Operand, F::operands.result()>{}, work.dst, result);
        std::tuple sources{argument(std::integral_constant<Operand, F::operands.list[i]>{}, work.sources[i], i)...};
        if constexpr (F::operands.arrays()) return F::template call<T>(Operation::arguments(dst, std::get<i>(sources)...), work.count);
        else {
            vmkmStatusCode status = vmkmOk;
            for (int k = 0; k < work.count && status == vmkmOk; ++k) {
                status = F::template call<T>(Operation::arguments(dst, std::get<i>(sources)...));
                dst.next();
                (std::get<i>(sources).next(), ...);
            }
            return status;
        }
    }
    (std::make_index_sequence<F::operands.count>{});
}

template <class Operation, Shape shape, Layout layout, class F, class T> void callEigen(Comparison<T>& work) {
    constexpr auto seen = [](Operand operand) { return Operand{operand.kind, operand.each || !F::operands.arrays()}; };
    [&]<std::size_t... i>(std::index_sequence<i...>) {
        const auto dst = members<T, seen(F::operands.result()), Operation::size(shape, result), layout>(work.dst);
        const std::tuple sources{
            members<T, seen(F::operands.list[i]), F::operands.list[i].stored(Operation::size(shape, i)), layout>(work.sources[i])...};
        const std::size_t count = work.count;
        for (std::size_t k = 0; k < count; ++k) {
            using Value = decltype(Operation::value(used<F::operands.list[i]>(std::get<i>(sources)(k))...));
            if constexpr (std::is_same_v<Value, T>) dst(k)[0] = Operation::value(used<F::operands.list[i]>(std::get<i>(sources)(k))...);
            else dst(k).noalias() = Operation::value(used<F::operands.list[i]>(std::get<i>(sources)(k))...);
        }
    }
    (std::make_index_sequence<F::operands.count>{});
}

// The operands of a function, with random elements, to be worked on by `peer` as well.
template <class Operation, class T, Shape shape, Layout layout = adjacent, class F>
Comparison<T> comparison(F, int count, typename Comparison<T>::Work peer = nullptr) {
    const auto objects = [&](int i, Operand operand) {
        const bool many = operand.each || !F::operands.arrays();
        return Objects<T>(operand.stored(Operation::size(shape, i)), many ? count : 1, many ? layout : adjacent);
    };
    constexpr Shape constant = F::operands.arrays() ? Shape{0} : shape;
    Comparison<T> work{{}, objects(result, F::operands.result()), count, callOurs<Operation, constant, layout, F, T>, peer};
    std::srand(1);
    for (std::size_t i = 0; i < F::operands.count; ++i) {
        Objects<T>& source = work.sources.emplace_back(objects(i, F::operands.list[i]));
        flat(source).setRandom();
        if constexpr (requires { Operation::diagonal; })
            for (T* object : source.pointers)
                for (int j = 0; j < shape.rows; ++j) object[j * (shape.rows + 1) * source.spacing] += Operation::diagonal;
    }
    return work;
}

// Calls `add` with each element type, shape and function.
template <const auto& shapes, class... F> bool forAll(const auto& add, F... functions) {
    const auto all = [&]<std::size_t... i>(std::index_sequence<i...>, auto function) {
        return ((add.template operator()<float, shapes[i]>(function) && add.template operator()<double, shapes[i]>(function)) && ...);
    };
    return (all(std::make_index_sequence<std::size(shapes)>{}, functions) && ...);
}
template <class T, Shape shape> std::string caseName(const std::string& function) {
    return function + (sizeof(T) == 4 ? "_32f/" : "_64f/") + shape.name();
}

// `count` objects on one thread against Eigen's types of fixed size.
template <class Operation, const auto& shapes, Layout layout = adjacent, class... F> bool againstEigen(int count, F... functions) {
    const auto add = [=]<class T, Shape shape, class Function>(Function function) {
        const std::string name = caseName<T, shape>(std::string(function.name) + (layout == strided ? "_strided" : ""));
        return against("Eigen", name + (count > 5 ? "" : "/few/" + std::to_string(count)), count, [=](int count) {
            return comparison<Operation, T, shape, layout>(function, count, callEigen<Operation, shape, layout, Function, T>);
        });
    };
    return forAll<shapes>(add, functions...);
}
template <class Operation, const auto& shapes, class... F> bool fewAgainstEigen(F... functions) {
    for (int count = 1; count <= 5; ++count) againstEigen<Operation, shapes>(count, functions...);
    return true;
}

// Against a peer that works on sizes known at run time: it has a name and a function template `work` for the operands of F.
template <class Peer, class Operation, const auto& shapes, class... F> bool againstOther(int count, F... functions) {
    const auto add = [=]<class T, Shape shape, class Function>(Function function) {
        return against(Peer::name, caseName<T, shape>(function.name) + "/" + Peer::name, count,
                       [=](int count) { return comparison<Operation, T, shape>(function, count, Peer::template work<Function, T>); });
    };
    return forAll<shapes>(add, functions...);
}

// Calls for different work, whose results are not compared.
template <class T> struct Unlike {
    Comparison<T> first, second;
    vmkmStatusCode ours() { return first.ours(); }
    void peer() { second.peer(); }
};

// A call for one object of order 1 or 2 against the same call for order 3, which has more to do.
constexpr Shape lowest[] = {{1, 1, 1}, {2, 2, 2}};
template <class Operation, class... F> bool againstOrder3(F... functions) {
    const auto add = []<class T, Shape shape>(auto function) {
        return against("order 3", caseName<T, shape>(function.name) + "/order3", 100, [=](int count) {
            return Unlike<T>{comparison<Operation, T, shape>(function, count),
                             comparison<Operation, T, Shape{3, 3, 3}>(function, count, [](Comparison<T>& work) { work.ours(); })};
        });
    };
    return forAll<lowest>(add, functions...);
}

// Small shapes: of matrices, of two matrices that are multiplied, of vectors.
constexpr Shape matrices[] = {{2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {7, 7}, {8, 8}, {12, 12},
                              {2, 3}, {3, 2}, {3, 4}, {4, 3}, {3, 6}, {6, 3}, {3, 9}, {9, 3}};
constexpr Shape products[] = {{2, 2, 2}, {3, 3, 3}, {4, 4, 4}, {5, 5, 5}, {6, 6, 6}, {7, 7, 7}, {8, 8, 8}, {12, 12, 12},
                              {2, 3, 4}, {3, 3, 6}, {3, 4, 4}, {3, 9, 3}, {4, 3, 3}, {4, 4, 1}, {6, 3, 3}, {6, 6, 3}};
constexpr Shape vectors[] = {{2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}};
constexpr Shape squares[] = {{2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {7, 7}, {8, 8}};
constexpr Shape fewMatrices[] = {{3, 3}, {4, 4}, {6, 6}, {3, 4}};

struct Product {
    static constexpr Size size(Shape s, int i) {
        if (i == 0) return {s.rows, s.columns};
        return {i == 1 ? s.columns : s.rows, s.columns2 ? s.columns2 : 1};
    }
    static auto arguments(const auto& dst, const auto&... sources) {
        return std::tuple_cat(std::tuple_cat(sources.place(), sources.sizes())..., dst.place());
    }
    static auto value(const auto& a, const auto& b) { return a * b; }
    static auto value(const auto& a, const auto& b, const auto& c) { return a * b + c; }
};

// An engineer's own three loops.
struct PlainLoop {
    static constexpr auto name = "loop";
    template <class F, class T> static void work(Comparison<T>& work) {
        const auto &a = work.sources[0], &b = work.sources[1];
        const int rows = a.size.rows, inner = a.size.columns, columns = b.size.columns;
        for (int k = 0; k < work.count; ++k) {
            const T *const m = a.pointers[F::operands.list[0].each ? k : 0], *const n = b.pointers[F::operands.list[1].each ? k : 0];
            T* const dst = work.dst.pointers[k];
            for (int j = 0; j < columns; ++j)
                for (int i = 0; i < rows; ++i) {
                    T sum = 0;
                    for (int p = 0; p < inner; ++p) sum += m[i * inner + p] * n[p * columns + j];
                    dst[i * columns + j] = sum;
                }
        }
    }
};

// What functions have in common whose sources and results are all of one shape.
struct Elementwise {
    static constexpr Size size(Shape s, int) { return {s.rows, s.columns ? s.columns : 1}; }
    static auto arguments(const auto& dst, const auto&... sources) { return std::tuple_cat(sources.place()..., dst.place(), dst.sizes()); }
};

}  // namespace bench
