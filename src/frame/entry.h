#pragma once
#include <array>
#include <cstddef>
#include <numeric>
#include <tuple>
#include <utility>

#include "vmkm.h"

namespace vmkm {

// Converts to anything.
struct Argument {
    template <class T> operator T() const;
};
// How many of the flat C arguments a parameter of an implementation gathers: as many as it can be made of, {}, {a}, {a, b} ...
template <class Param, class... Arguments> constexpr std::size_t arity() {
    if constexpr (requires { Param{Arguments{}..., Argument{}}; }) return arity<Param, Arguments..., Argument>();
    else return sizeof...(Arguments);
}

// Where the arguments of each parameter begin, and where the last ones end.
template <class... Params> constexpr auto firstArguments() {
    const std::array<std::size_t, sizeof...(Params)> counts{arity<Params>()...};
    std::array<std::size_t, sizeof...(Params) + 1> first{};
    std::partial_sum(counts.begin(), counts.end(), first.begin() + 1);
    return first;
}

// The function behind an exported name: takes the flat C argument list and calls `implementation`,
// whose parameters (operands, sizes, scalars) each gather the arguments that belong to them.
template <auto implementation, class Prototype> struct Entry;

template <class Result, class... Params, Result (*implementation)(Params...), class... Args> struct Entry<implementation, Result(Args...)> {
    static Result call(Args... args) { return gather(std::tuple{args...}, std::index_sequence_for<Params...>{}); }

private:
    static constexpr auto firstArgument = firstArguments<Params...>();
    static_assert(firstArgument.back() == sizeof...(Args), "the implementation takes another argument list");

    template <std::size_t... P> static Result gather(const std::tuple<Args...>& args, std::index_sequence<P...>) {
        return implementation(build<Params, firstArgument[P]>(args, std::make_index_sequence<arity<Params>()>{})...);
    }
    template <class Param, std::size_t first, std::size_t... I>
    static Param build([[maybe_unused]] const std::tuple<Args...>& args, std::index_sequence<I...>) {
        return Param{std::get<first + I>(args)...};
    }
};

}  // namespace vmkm

// Exports `name`, declared in vmkm.h. C++ can't define a function by its type alone, without a list of parameters: so `name` is a jump to
// the entry of its implementation. Assembler text can't name a template: so the jump goes through a pointer, name_arraddr ("array of
// addresses", of which each function has one).
#define VMKM_EXPORT(name, ...)                                                                                    \
    extern "C" __attribute__((visibility("hidden"))) decltype(&name) const name##_arraddr;                        \
    __attribute__((used)) decltype(&name) const name##_arraddr = &vmkm::Entry<__VA_ARGS__, decltype(name)>::call; \
    asm(".pushsection .text\n.globl " #name "\n.type " #name ", @function\n" #name ":\n\tjmp *" #name             \
        "_arraddr(%rip)\n"                                                                                        \
        ".size " #name ", . - " #name "\n.popsection");

// Exports a family, whose `implementation<T, Description>` is the function for an element type and a description:
// of single members (two types, two descriptions), or of arrays (two types, three descriptions).
#define VMKM_EXPORT_SINGLES(name, ...)                                              \
    VMKM_EXPORT(name##_32f, __VA_ARGS__::implementation<float, vmkm::Standard>)     \
    VMKM_EXPORT(name##_64f, __VA_ARGS__::implementation<double, vmkm::Standard>)    \
    VMKM_EXPORT(name##_32f_P, __VA_ARGS__::implementation<float, vmkm::PerElement>) \
    VMKM_EXPORT(name##_64f_P, __VA_ARGS__::implementation<double, vmkm::PerElement>)
#define VMKM_EXPORT_ARRAYS(name, ...)                                              \
    VMKM_EXPORT_SINGLES(name, __VA_ARGS__)                                         \
    VMKM_EXPORT(name##_32f_L, __VA_ARGS__::implementation<float, vmkm::PerObject>) \
    VMKM_EXPORT(name##_64f_L, __VA_ARGS__::implementation<double, vmkm::PerObject>)
