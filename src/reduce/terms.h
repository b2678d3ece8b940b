#pragma once
#include <array>
#include <cstddef>

#include "arithmetic/constants.h"
#include "arithmetic/lanes.h"
#include "frame/views.h"

// Groups of members, as many as a register has lanes: the sums of all for little more than the price of one. Rows of `length`
// elements of each member fill `length` registers. They lie there as they load best, which does for operations element by
// element; `terms` then puts element j of every member into register j.
namespace vmkm::reduce {

// A view of one object that serves every member.
template <class View> struct ForAll : View {
    auto member(std::ptrdiff_t) const { return View::member(0); }
    ForAll from(std::ptrdiff_t) const { return *this; }
};

// Whether rows of this length without gaps between them fill the registers in fewer loads: see GaplessRows.
template <class T, int length> constexpr bool loadGapless = length == 2 || length == 3 || (length == 5 && sizeof(T) == 8);

// The elements of a vector for all members; where gapless rows are loaded, once for each member of a group.
template <int length, class T> struct HeldVector {
    std::array<T, length*(loadGapless<T, length> ? fullLanes<T> : 1)> elements;
    const HeldVector& from(std::ptrdiff_t) const { return *this; }
    Matrix<const T> member(std::ptrdiff_t) const { return {elements.data(), 0, sizeof(T)}; }
};

// Diagonals of matrices: the pointers to their elements are a step apart. Those of other vectors follow one another.
template <class T> struct Diagonals : Scattered<T> {};

// Only what says where vectors lie.
template <Elements elements, class View> [[gnu::always_inline]] inline View asVectors(const View& v) {
    constexpr std::ptrdiff_t size = sizeof(typename View::Element);
    if constexpr (std::is_same_v<View, Diagonals<typename View::Element>>) return {v.elements, v.offset, v.objStride, 0, v.elemStep};
    else if constexpr (elements == Elements::scattered) return {v.elements, v.offset, v.objStride, 0, 1};
    else if constexpr (requires { v.objects; }) return {v.objects, 1, v.offset, 0, elements == Elements::adjacent ? size : v.elemStride};
    else return {v.base, v.objStride, 0, elements == Elements::adjacent ? size : v.elemStride};
}

// Adjacent elements. Whole registers of each member come first, then pairs, then single ones. Does for one member, too.
template <class T, int length, int members = fullLanes<T>> struct Rows {
    using Value = Side<T, members>;

    // Register r; the elements of member m begin at start(m).
    template <int r, class Start> [[gnu::always_inline]] static Value load(const Start& start) {
        constexpr int first = firstColumn(r);
        return loadOfBlock<width(first), members, T>(r - first, [&](int m) { return start(m) + first; });
    }
    template <int r, class View> [[gnu::always_inline]] static Value of(const View& view) {
        return load<r>([&](int m) { return view.member(m).base; });
    }

    template <int first = 0> [[gnu::always_inline]] static std::array<Value, length> terms(std::array<Value, length> r) {
        if constexpr (first < length) {
            partBlock<width(first)>(&r[first]);
            return terms<first + width(first)>(r);
        }
        return r;
    }

private:
    // From column `first` on, `width` elements of each member fill `width` registers.
    static constexpr int width(int first) { return blockOf<members>(length - first); }
    static constexpr int firstColumn(int r) {
        int first = 0;
        while (first + width(first) <= r) first += width(first);
        return first;
    }
};

// Rows of an odd length without gaps between the members: these fill the registers in fewer loads.
template <class T, int length> struct GaplessRows {
    using Value = Vector<T, fullLanes<T>>;

    static constexpr bool fit(const Strided<const T>& view) { return view.objStride == length * sizeof(T); }
    static constexpr bool fit(const Tabled<const T>&) { return false; }
    static constexpr bool fit(const HeldVector<length, T>&) { return true; }

    template <int r, class View> [[gnu::always_inline]] static Value of(const View& view) {
        return loadWhole<Value>(view.member(0).base + r * fullLanes<T>);
    }

    [[gnu::always_inline]] static std::array<Value, length> terms(const std::array<Value, length>& r) {
        if constexpr (length == 2) {
            return Rows<T, length>::terms(r);  // lie as they do there
        } else if constexpr (sizeof(T) == 4) {
            static_assert(length == 3);
            const Value low = __builtin_shufflevector(r[0], r[1], 1, 2, 4, 5), high = __builtin_shufflevector(r[1], r[2], 2, 3, 5, 6);
            return {{__builtin_shufflevector(r[0], high, 0, 3, 4, 6), __builtin_shufflevector(low, high, 0, 2, 5, 7),
                     __builtin_shufflevector(low, r[2], 1, 3, 4, 7)}};
        } else {
            const auto term = [&]<int j>(Constant<j>) {
                return __builtin_shufflevector(r[j / 2], r[(length + j) / 2], j % 2, 2 + (length + j) % 2);
            };
            return tableOf<length>(term);
        }
    }
};

// Elements j of the members, which lie apart, or side by side: pointers per element allow that.
template <class T, int length, bool sideBySide> struct ColumnRows {
    using Value = Vector<T, fullLanes<T>>;

    static bool fit(const Scattered<const T>& view) { return view.objStride == sizeof(T); }
    static bool fit(const HeldVector<length, T>&) { return true; }

    template <int r, class View> [[gnu::always_inline]] static Value of(const View& view) {
        if constexpr (sideBySide) return loadWhole<Value>(view.member(0).at(0, r));
        Value elements;
        load<1, fullLanes<T>, T>(&elements, [&](int l, int) { return view.member(l).at(0, r); });
        return elements;
    }
    template <int r> static Value of(const HeldVector<length, T>& view) { return filled(view.elements[r]); }

    static const std::array<Value, length>& terms(const std::array<Value, length>& rows) { return rows; }
};

// What follows are the terms of sums: made of the elements of one operand or two, for one member or side by side for a group.

struct Product {
    template <class Value> static Value of(const Value& x, const Value& y) { return x * y; }
};
struct Square {
    template <class Value> static Value of(const Value& x) { return x * x; }
};

// Where a row of each member starts.
template <class T, int members> struct Starts : std::array<const T*, members> {
    template <class View> [[gnu::always_inline]] Starts(const View& view, std::ptrdiff_t k) {
        // Else GCC keeps an address for every row of every member.
        for (int m = 0; m < members; ++m) (*this)[m] = inOwnRegister(view.member(k + m).base);
    }
    template <class View> [[gnu::always_inline]] Starts(const ForAll<View>& view, std::ptrdiff_t) { this->fill(view.base); }
};

template <class Term, Elements elements, class T, int members, int operands = 1> struct Terms {
    using Value = Side<T, members>;
    static constexpr int lanes = fullLanes<T>, group = members;
    static constexpr bool adjacent = elements == Elements::adjacent;
    using Register = Vector<T, lanes>;
    std::array<Starts<T, members>, operands> starts;
    std::array<std::ptrdiff_t, operands> elemStrides;  // two operands have adjacent elements

    template <class... Views>
    [[gnu::always_inline]] Terms(std::ptrdiff_t k, const Views&... views)
        : starts{Starts<T, members>(views, k)...}, elemStrides{views.elemStride...} {}

    // The terms from another row on.
    [[gnu::always_inline]] Terms from(std::ptrdiff_t offset) const {
        Terms terms = *this;
        for (auto& operand : terms.starts)
            for (const T*& start : operand) start = shifted(start, offset);
        return terms;
    }
    // As many adjacent terms of member m as a register holds, from term j on.
    [[gnu::always_inline]] Register ofMember(int m, std::ptrdiff_t j) const {
        return made([ =, this ](const auto& start)
                        __attribute__((always_inline)) { return loadWhole<Register>(shifted(start[m], at(j))); });
    }
    // Register r of the rows of `width` terms that begin there: see Rows.
    template <int width, int r> [[gnu::always_inline]] Value part(std::ptrdiff_t j) const {
        return made([ =, this ](const auto& start) __attribute__((always_inline)) {
            return Rows<T, width, members>::template load<r>([&](int m) { return shifted(start[m], at(j)); });
        });
    }
    // These rows, each term of all members side by side.
    template <int width> [[gnu::always_inline]] auto row(std::ptrdiff_t j) const {
        if constexpr (adjacent)
            return Rows<T, width, members>::terms(tableOf<width>([&]<int r>(Constant<r>) { return part<width, r>(j); }));
        else return tableOf<width>([&]<int c>(Constant<c>) { return part<1, 0>(j + c); });
    }

private:
    std::ptrdiff_t at(std::ptrdiff_t j) const { return j * (adjacent ? sizeof(T) : elemStrides[0]); }
    template <class Load> [[gnu::always_inline]] auto made(const Load& load) const {
        if constexpr (operands == 1) return Term::of(load(starts[0]));
        else return Term::of(load(starts[0]), load(starts[1]));
    }
};

}  // namespace vmkm::reduce
