#pragma once
#include "elementwise/kernels.h"
#include "elementwise/squares.h"
#include "frame/views.h"

// The four kinds of sources that an operation combines. Each hands its elements to the kernels in the ways that these take:
//     held<N>()              a function of k for N adjacent elements for result k; what results share is kept in registers
//     held<N, n>()           the same for n results that follow each other without gaps
//     heldTransposed<N>()    the same for the transpose of an N x N square without gaps
//     row(k, i)              row i for result k, of adjacent elements
//     walk(k, i)             row i for result k, one element after the other
//     across(k, i, j)        element (i, j) for result k and those that follow
// And each tells whether its elements, rows or matrices follow each other at a distance, in bytes, that makes them one run.
namespace vmkm {

template <class View> struct Members {  // a matrix for each result
    using T = std::remove_const_t<typename View::Element>;
    View view;

    template <int N, int together = 1> auto held() const {
        return [view = view](std::ptrdiff_t k) { return view.member(k).base; };
    }
    template <int N> auto heldTransposed() const {
        return [view = view](std::ptrdiff_t k) __attribute__((always_inline)) { return transposedSquare<N>(view.member(k).base); };
    }
    const T* row(std::ptrdiff_t k, std::ptrdiff_t i) const { return view.member(k).at(i, 0); }
    auto walk(std::ptrdiff_t k, std::ptrdiff_t i) const { return vmkm::row(view.member(k), i); }
    Steps<const T> across(std::ptrdiff_t k, std::ptrdiff_t i, std::ptrdiff_t j) const { return {view.member(k).at(i, j), view.objStride}; }

    bool elementsFollow(std::ptrdiff_t distance) const { return view.elemStride == distance; }
    bool rowsFollow(std::ptrdiff_t distance) const { return view.rowStride == distance; }
    bool matricesFollow(std::ptrdiff_t distance) const { return view.objStride == distance; }
    bool canJoin(std::ptrdiff_t distance) const { return view.objStride == distance; }  // for held<N, n>()
};

template <class View> struct Shared : Members<View> {  // one matrix for all
    using typename Members<View>::T;

    template <int N, int together = 1> auto held() const {
        using Rows = Row<T, together * N>;
        const T* const base = this->view.base;
        return [rows = Rows::gather([=](int place) { return load(base + place % N); })](std::ptrdiff_t) -> const Rows& { return rows; };
    }
    template <int N> auto heldTransposed() const {
        return [row = transposedSquare<N>(this->view.base)](std::ptrdiff_t) -> const Row<T, N * N>& { return row; };
    }
    T across(std::ptrdiff_t, std::ptrdiff_t i, std::ptrdiff_t j) const { return load(this->view.member(0).at(i, j)); }

    bool matricesFollow(std::ptrdiff_t) const { return false; }
    bool canJoin(std::ptrdiff_t) const { return true; }
};

template <class View> struct Numbers {  // a number for each result
    using T = std::remove_const_t<typename View::Element>;
    View view;

    template <int N, int together = 1> auto held() const {
        return [view = view](std::ptrdiff_t k) __attribute__((always_inline)) {
            const T* const first = view.member(k).base;
            if constexpr (together == 1) {
                return load(first);
            } else {
                const auto numbers = Row<T, together>::load(first);
                return Row<T, together * N>::gather([=](int place) __attribute__((always_inline)) { return T{numbers.head[place / N]}; });
            }
        };
    }
    T row(std::ptrdiff_t k, std::ptrdiff_t) const { return load(view.member(k).base); }
    T walk(std::ptrdiff_t k, std::ptrdiff_t) const { return load(view.member(k).base); }
    Steps<const T> across(std::ptrdiff_t k, std::ptrdiff_t, std::ptrdiff_t) const { return {view.member(k).base, view.objStride}; }

    bool elementsFollow(std::ptrdiff_t) const { return true; }
    bool rowsFollow(std::ptrdiff_t) const { return true; }
    bool matricesFollow(std::ptrdiff_t) const { return false; }
    bool canJoin(std::ptrdiff_t) const { return view.objStride == sizeof(T); }
};

template <class Type> struct Number {  // one number for all
    using T = Type;
    T number;

    template <int, int together = 1> auto held() const {
        return [number = number](std::ptrdiff_t) { return number; };
    }
    T row(std::ptrdiff_t, std::ptrdiff_t) const { return number; }
    T walk(std::ptrdiff_t, std::ptrdiff_t) const { return number; }
    T across(std::ptrdiff_t, std::ptrdiff_t, std::ptrdiff_t) const { return number; }

    bool elementsFollow(std::ptrdiff_t) const { return true; }
    bool rowsFollow(std::ptrdiff_t) const { return true; }
    bool matricesFollow(std::ptrdiff_t) const { return true; }
    bool canJoin(std::ptrdiff_t) const { return true; }
};

template <class Source> constexpr bool isMatrix = requires { &Source::template heldTransposed<3>; };

// The source for result k and those that follow.
template <class Source> Source from(const Source& source, std::ptrdiff_t k) {
    if constexpr (requires { source.view; }) return {source.view.from(k)};
    else return source;
}
// The source for the transposed results.
template <class Source> Source turned(const Source& source) {
    if constexpr (requires { source.view; }) return {source.view.transposed()};
    else return source;
}
// A shared matrix as a member for each result: spares a kernel where sharing gains nothing. `source` must outlive the answer.
template <class Target, class Source> const Source& asMembers(const Target&, const Source& source) { return source; }
template <class Target, class View> auto asMembers(const Target&, const Shared<View>& source) {
    if constexpr (std::is_same_v<Target, Tabled<typename Target::Element>>) return Members{tabled(source.view)};
    else return Members<View>{source.view};
}
// The single object at result k.
template <class T> Strided<T> single(const Tabled<T>& view, std::ptrdiff_t k) {
    return {view.member(k).base, 0, view.rowStride, view.elemStride};
}
template <class T> Members<Strided<T>> single(const Members<Tabled<T>>& source, std::ptrdiff_t k) { return {single(source.view, k)}; }
template <class Source> Source single(const Source& source, std::ptrdiff_t) { return source; }

}  // namespace vmkm
