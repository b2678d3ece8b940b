#pragma once
#include "reduce/groups.h"

// The terms of sums over adjacent elements, of one member or of a group: made from one operand's elements, or from those of two.
namespace vmkm::reduce {

// Where a row of each member starts.
template <class T, int members> struct Starts : std::array<const T*, members> {
    template <class View> [[gnu::always_inline]] Starts(const View& view, std::ptrdiff_t k) {
        forEachConstant<members>([&](auto m) __attribute__((always_inline)) {
            const T* start = view.member(k + m).base;
            asm("" : "+r"(start));  // else GCC keeps an address for every row of every member
            (*this)[m] = start;
        });
    }
    template <class View> [[gnu::always_inline]] Starts(const ForAll<View>& view, std::ptrdiff_t) { this->fill(view.base); }
};

template <class Term, class T, int members, int operands = 1> struct AdjacentTerms {
    using value_type = Side<T, members>;
    static constexpr int lanes = fullLanes<T>, group = members;
    static constexpr std::ptrdiff_t size = sizeof(T);
    using Register = Vector<T, lanes>;
    std::array<Starts<T, members>, operands> starts;

    template <class... Views> [[gnu::always_inline]] AdjacentTerms(std::ptrdiff_t k, const Views&... views) : starts{Starts<T, members>(views, k)...} {}

    // As many terms of member m as a register holds, from `offset` bytes behind its start on.
    [[gnu::always_inline]] Register ofMember(int m, std::ptrdiff_t offset) const {
        return made([=](const auto& start) __attribute__((always_inline)) { return loadWhole<Register>(shifted(start[m], offset)); });
    }
    // Register r of the rows of `width` terms that begin there: see Rows.
    template <int width, int r> [[gnu::always_inline]] value_type part(std::ptrdiff_t offset) const {
        return made([=](const auto& start) __attribute__((always_inline)) { return Rows<T, width, members>::template load<r>(start, offset); });
    }
    // These rows, each term of all members side by side.
    template <int width> [[gnu::always_inline]] auto row(std::ptrdiff_t offset) const {
        return Rows<T, width, members>::terms(registers<width>([&]<int r>(Constant<r>) { return part<width, r>(offset); }));
    }

private:
    template <class Load> [[gnu::always_inline]] auto made(const Load& load) const {
        if constexpr (operands == 1) return Term::of(load(starts[0]));
        else return Term::of(load(starts[0]), load(starts[1]));
    }
};

}  // namespace vmkm::reduce
