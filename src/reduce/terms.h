#pragma once
#include "reduce/groups.h"

// The terms of sums: made of the elements of one operand or two, for one member or side by side for a group.
namespace vmkm::reduce {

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
    // As many terms of member m as a register holds, from term j on.
    [[gnu::always_inline]] Register ofMember(int m, std::ptrdiff_t j) const {
        return made([ =, this ](const auto& start) __attribute__((always_inline)) {
            const T* const first = shifted(start[m], at(j));
            const auto gathered = [&]<int... l>(std::integer_sequence<int, l...>) { return Register{load(shifted(first, at(l)))...}; };
            if constexpr (adjacent) return loadWhole<Register>(first);
            else return gathered(std::make_integer_sequence<int, lanes>{});
        });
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
            return Rows<T, width, members>::terms(registers<width>([&]<int r>(Constant<r>) { return part<width, r>(j); }));
        else return registers<width>([&]<int c>(Constant<c>) { return part<1, 0>(j + c); });
    }

private:
    std::ptrdiff_t at(std::ptrdiff_t j) const { return j * (adjacent ? sizeof(T) : elemStrides[0]); }
    template <class Load> [[gnu::always_inline]] auto made(const Load& load) const {
        if constexpr (operands == 1) return Term::of(load(starts[0]));
        else return Term::of(load(starts[0]), load(starts[1]));
    }
};

}  // namespace vmkm::reduce
