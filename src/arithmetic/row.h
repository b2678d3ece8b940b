#pragma once
#include <cstring>

#include "arithmetic/numbers.h"

namespace vmkm {

// N adjacent elements in registers: 16-byte vectors first, then a pair, then a single element.
// Reads and writes exactly N elements, at any address.
template <class T, int N> struct Row {
    static constexpr int lanes = N >= fullLanes<T> ? fullLanes<T> : N >= 2 ? 2 : 1;
    Vector<T, lanes> head;
    [[no_unique_address]] Row<T, N - lanes> tail;

    static Row load(const T* p) {
        Row r;
        std::memcpy(&r.head, static_cast<const void*>(p), sizeof r.head);
        r.tail = Row<T, N - lanes>::load(p + lanes);
        return r;
    }
    void store(T* p) const {
        std::memcpy(static_cast<void*>(p), &head, sizeof head);
        tail.store(p + lanes);
    }

    // The row of element(0), element(1) ..., and each element handed to keep(j, value): for elements that lie apart.
    template <class Element> [[gnu::always_inline]] static Row gather(const Element& element, int first = 0) {
        Row r;
        for (int j = 0; j < lanes; ++j) r.head[j] = element(first + j);
        r.tail = Row<T, N - lanes>::gather(element, first + lanes);
        return r;
    }
    template <class Keep> [[gnu::always_inline]] void scatter(const Keep& keep, int first = 0) const {
        for (int j = 0; j < lanes; ++j) keep(first + j, T{head[j]});
        tail.scatter(keep, first + lanes);
    }

    [[gnu::always_inline]] friend Row operator+(const Row& a, const Row& b) { return {a.head + b.head, a.tail + b.tail}; }
    [[gnu::always_inline]] friend Row operator*(auto a, const Row& b) { return {a * b.head, a * b.tail}; }  // a number, or a register
};
template <class T> struct Row<T, 0> {
    static Row load(const T*) { return {}; }
    void store(T*) const {}
    template <class Element> static Row gather(const Element&, int) { return {}; }
    template <class Keep> void scatter(const Keep&, int) const {}
    friend Row operator+(Row, Row) { return {}; }
    friend Row operator*(auto, Row) { return {}; }
};

}  // namespace vmkm
