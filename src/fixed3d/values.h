#pragma once
#include <cmath>
#include <type_traits>

#include "arithmetic/lanes.h"
#include "frame/entry.h"
#include "vmkm.h"

// Short vectors and 4x4 matrices as values, their products, and exported functions made of functions of such values.
namespace vmkm {

// `Number` is a float, or the same element of several vectors side by side.
template <int n, class Number = float> struct Vec {
    static constexpr int size = n;
    Number at[n];

    Number operator[](int i) const { return at[i]; }
    template <class Element> static Vec each(const Element& element) {
        Vec result;
        for (int i = 0; i < n; ++i) result.at[i] = element(i);
        return result;
    }
    friend Vec operator+(const Vec& a, const Vec& b) {
        return each([&](int i) { return a[i] + b[i]; });
    }
    friend Vec operator-(const Vec& a, const Vec& b) {
        return each([&](int i) { return a[i] - b[i]; });
    }
    friend Vec operator*(const Vec& a, Number b) {
        return each([&](int i) { return a[i] * b; });
    }
    friend Vec operator/(const Vec& a, Number b) {
        return each([&](int i) { return a[i] / b; });
    }
};

using Four = Lanes<float, 4>;
struct Matrix4 {
    Four row[4];

    Four operator[](int i) const { return row[i]; }
};

// -x, but 0 where -x would be -0.
inline float negated(float x) { return 0 - x; }

template <int n> float dot(Vec<n> a, Vec<n> b) {
    float sum = a[0] * b[0];
    for (int i = 1; i < n; ++i) sum = sum + a[i] * b[i];
    return sum;
}

inline Vec<3> cross(Vec<3> a, Vec<3> b) { return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]}; }

template <int n> Vec<n> normalized(Vec<n> x) {
    // Four elements begin with the second: the last bit of the length can differ from that of vmkmLen.
    if constexpr (n == 4) return x / std::sqrt(dot<4>({x[1], x[2], x[3], x[0]}, {x[1], x[2], x[3], x[0]}));
    else return x / std::sqrt(dot(x, x));
}

constexpr Matrix4 identity4{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

inline Matrix4 transposed(Matrix4 m) {
    _MM_TRANSPOSE4_PS(m.row[0], m.row[1], m.row[2], m.row[3]);
    return m;
}

inline Matrix4 operator*(const Matrix4& a, const Matrix4& b) {
    const auto row = [&](int i) { return a[i][0] * b[0] + a[i][1] * b[1] + a[i][2] * b[2] + a[i][3] * b[3]; };
    return {{row(0), row(1), row(2), row(3)}};
}

// Pointers of the flat C arguments, as what they point to.
template <class Value> struct From {
    const float* base;

    operator Value() const {
        if constexpr (std::is_same_v<Value, Matrix4>)
            return {{loadRegister<Four>(base), loadRegister<Four>(base + 4), loadRegister<Four>(base + 8), loadRegister<Four>(base + 12)}};
        else return Value::each([this](int i) { return load(base + i); });
    }
};
template <class Value> struct To {
    std::conditional_t<std::is_same_v<Value, int32_t>, int32_t, float>* base;

    void operator=(const Value& value) const {
        if constexpr (std::is_arithmetic_v<Value>) store(base, value);
        else if constexpr (std::is_same_v<Value, Matrix4>) std::memcpy(static_cast<void*>(base), &value, sizeof value);
        else
            for (int i = 0; i < value.size; ++i) store(base + i, value[i]);
    }
};

// The implementation that stores function(sources ...) in `dst`: behind the sources, or before them if they are plain numbers.
template <auto function> struct Storing;
template <class Value, class... Sources, Value (*function)(Sources...)> struct Storing<function> {
    template <class Source> using Argument = std::conditional_t<std::is_same_v<Source, float>, float, From<Source>>;

    static vmkmStatusCode behind(Argument<Sources>... sources, To<Value> dst) {
        dst = function(sources...);
        return vmkmOk;
    }
    static vmkmStatusCode before(To<Value> dst, Argument<Sources>... sources) { return behind(sources..., dst); }
    static constexpr auto implementation = [] {
        if constexpr ((std::is_same_v<Sources, float> && ...)) return &before;
        else return &behind;
    }();
};

}  // namespace vmkm

// Exports function(sources ...), a function of values; or function<n> for vectors of 2, 3 and 4 elements.
#define VMKM_EXPORT_VALUE(name, ...) VMKM_EXPORT(name, vmkm::Storing<&__VA_ARGS__>::implementation)
#define VMKM_EXPORT_VECTORS(name, function)       \
    VMKM_EXPORT_VALUE(name##_v2_32f, function<2>) \
    VMKM_EXPORT_VALUE(name##_v3_32f, function<3>) \
    VMKM_EXPORT_VALUE(name##_v4_32f, function<4>)
