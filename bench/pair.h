// Measures the library side by side with a peer that does the same work on the same data.
//
// A case holds the data of `count` objects and does the work in two ways. When it has a `dst`, both must give the same there.
//
//     template <class T, int N> struct Transpose {
//         Array<T, N, N> src, dst;
//         explicit Transpose(int count) : src(random<T, N, N>(count)), dst(count) {}
//         vmkmStatusCode ours() { return call<T>(vmkmTranspose_ma_32f, vmkmTranspose_ma_64f, array(src), N, N, array(dst), src.size()); }
//         void peer() { for (size_t k = 0; k < src.size(); ++k) dst[k] = src[k].transpose(); }
//     };
//     const bool registered[] = {againstEigen<Transpose>("Transpose_ma")};
//
// No two files may have a case template of the same name: GCC takes one for the other, even in unnamed namespaces. Plain structures and
// lists of shapes may share theirs.
#pragma once
#include <benchmark/benchmark.h>

#include <functional>
#include <string>
#include <vector>

#include "arrays.h"

namespace bench {

namespace detail {

struct Work {
    std::function<void()> ours, peer;
    int64_t objects;
};
void measure(benchmark::State& state, const Work& work);
void useThreads(int threads);  // 0: all

template <class T> auto flat(std::vector<T>& numbers) {
    return Eigen::Map<Eigen::Array<T, Eigen::Dynamic, 1>>(numbers.data(), numbers.size());
}
template <class T, int... shape> auto flat(std::vector<Eigen::Matrix<T, shape...>>& objects) {
    return Eigen::Map<Eigen::Array<T, Eigen::Dynamic, 1>>(objects.data()->data(), objects.size() * objects.data()->size());
}

// Why measuring `work` would say nothing, or null.
template <class Case> const char* fault(Case& work) {
    if (work.ours() != vmkmOk) return "our call fails";
    if constexpr (requires { work.dst; }) {
        auto ours = work.dst;
        flat(work.dst).setZero();
        work.peer();
        if (!flat(ours).isApprox(flat(work.dst), 1e-3f)) return "the results differ";
    }
    return nullptr;
}

template <class Make> void run(benchmark::State& state, int count, const std::string& peer, const Make& make) {
    useThreads(1);
    auto work = make(count);
    if (const char* why = fault(work)) return state.SkipWithError(why);
    state.SetLabel(peer);
    measure(state, {[&] { work.ours(); }, [&] { work.peer(); }, count});
}

}  // namespace detail

// `count` objects on one thread, against a peer of that name.
template <class Make> bool against(const std::string& peer, const std::string& name, int count, const Make& make) {
    benchmark::RegisterBenchmark(name.c_str(), detail::run<Make>, count, peer, make);
    return true;
}
template <class Case> bool against(const std::string& peer, const std::string& name, int count) {
    return against(peer, name, count, [](int count) { return Case(count); });
}

// Both types and the given orders, `count` objects, one thread.
template <template <class T, int N> class Case, int... orders> bool againstEigenOfOrders(const std::string& name, int count) {
    const auto type = [&]<class T>(T, const std::string& suffix) {
        return (against<Case<T, orders>>("Eigen", name + suffix + "/" + std::to_string(orders), count) && ...);
    };
    return type(0.0f, "_32f") && type(0.0, "_64f");
}
template <template <class T, int N> class Case> bool againstEigen(const std::string& name) {
    return againstEigenOfOrders<Case, 3, 4, 5, 6>(name, 1000);
}
template <template <class T, int N> class Case> bool againstEigenFurther(const std::string& name) {
    return againstEigenOfOrders<Case, 8, 16, 32>(name, 100);
}

// Our call on all threads against our call on one, for arrays from small to large. No ratio should exceed 1.
template <class Make> bool againstOneThread(const std::string& name, const Make& make) {
    for (int count : {100, 1000, 3000, 10000, 30000, 100000, 1000000}) {
        const auto run = [count, make](benchmark::State& state) {
            auto work = make(count);
            const auto on = [&work](int threads) {
                return [&work, threads] {
                    detail::useThreads(threads);
                    work.ours();
                };
            };
            state.SetLabel("one thread");
            detail::measure(state, {on(0), on(1), count});
        };
        benchmark::RegisterBenchmark((name + "/threads/" + std::to_string(count)).c_str(), run);
    }
    return true;
}

template <class Case> bool againstOneThread(const std::string& name) {
    return againstOneThread(name, [](int count) { return Case(count); });
}

}  // namespace bench
