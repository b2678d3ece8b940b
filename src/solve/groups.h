#pragma once
#include "arithmetic/constants.h"
#include "arithmetic/numbers.h"
#include "arithmetic/together.h"

// Matrices side by side, in a buffer. Algorithms are written for a type Real (see numbers.h) and an order that is a constant up to 6, where
// everything stays in registers, and a number elsewhere.
namespace vmkm {

constexpr int largestKnown = 6, largestInBuffer = 32;
constexpr bool isKnown(int order) { return order >= 3 && order <= largestKnown; }

// Rows of numbers, each with its own place: buffer[i][j]. They are not cleared, which would take as long as small matrices do.
template <class Real, class Height, class Width = Height> class Buffer {
    alignas(64) Real all[largestInBuffer * (largestInBuffer + 1)];
    std::ptrdiff_t stride;

public:
    static bool fits(int height, int width) { return int64_t{height} * (width | 1) <= largestInBuffer * (largestInBuffer + 1); }
    Buffer(Height, Width width) : stride(lanesOf<Real> == 1 ? width : width | 1) {}  // odd: so a column is spread over the cache
    Real* operator[](std::ptrdiff_t i) { return all + i * stride; }
};
template <class Real, int height, int width> class Buffer<Real, Constant<height>, Constant<width>> {
    Real all[height][width];

public:
    Buffer(Constant<height>, Constant<width>) {}
    Real* operator[](std::ptrdiff_t i) { return all[i]; }
    const Real* operator[](std::ptrdiff_t i) const { return all[i]; }
};

template <class Real> struct KnownRows : Buffer<Real, Constant<largestKnown>> {
    KnownRows() : Buffer<Real, Constant<largestKnown>>({}, {}) {}
};

enum class Part { whole, lowerTriangle };

template <Part part = Part::whole, class Matrices, class Members, class Height, class Width>
[[gnu::always_inline]] inline void loadMatrices(Matrices& a, const Members& from, Height height, Width width) {
    forEachBelow(
        height, [&](auto i) __attribute__((always_inline)) {
            if constexpr (part == Part::whole) loadRow(a[i], from, i, width);
            else loadRow(a[i], from, i, next(i));
        });
}

// Row i goes to row place(i), a number or a function of the member. Nothing is written of the members whose bits are set in `failed`.
template <Part part = Part::whole, class Matrices, class Members, class Height, class Width, class Row>
[[gnu::always_inline]] inline void storeMatrices(Matrices& a, const Members& to, unsigned failed, Height height, Width width,
                                                 const Row& place) {
    if (!failed) [[likely]]
        return forEachBelow(
            height, [&](auto i) __attribute__((always_inline)) {
                if constexpr (part == Part::whole) storeRow(a[i], to, place(i), width);
                else storeRow(a[i], to, place(i), next(i));
            });
    using Real = Side<typename Members::Element, Members::lanes>;
    for (int l = 0; l < Members::lanes; ++l)
        for (int i = 0; i < height && !(failed >> l & 1); ++i)
            for (int j = 0; j < (part == Part::whole ? int{width} : i + 1); ++j)
                store(to[l].at(rowOf(l, place(i)), j), numberOf(l, Real(a[i][j])));
}

template <class Real, class Matrices> Real largestElement(Matrices& a, int height, int width) {
    Real largest[4] = {};  // of every fourth column: one after the other would wait
    for (int i = 0; i < height; ++i) {
        const auto row = a[i];
        inBlocks<4>(width, [&]<int columns>(std::ptrdiff_t j) {
            for (int c = 0; c < columns; ++c) largest[c] = larger(magnitude(Real(row[j + c])), largest[c]);
        });
    }
    return larger(larger(largest[0], largest[1]), larger(largest[2], largest[3]));
}

template <class T> bool areOnes(const T* numbers, int count) {
    return std::all_of(numbers, numbers + count, [](T x) { return x == 1; });
}
// Divides each column of a matrix by its own unit: a power of two, for which its elements are neither so small that their reciprocals
// overflow, nor so large that these vanish. Larger elements than 1 mostly stay as they are, for beside them there may be small ones.
template <class T, class Rows> void toUnits(Rows& a, T* units, int height, int width) {
    constexpr T huge = std::numeric_limits<T>::max() / 16;
    std::fill_n(units, width, T{});
    for (int i = 0; i < height; ++i) {
        const auto row = a[i];
        for (int j = 0; j < width; ++j) units[j] = larger(magnitude(T(row[j])), units[j]);
    }
    for (int j = 0; j < width; ++j) units[j] = units[j] < 1 ? powerOfTwo(units[j]) : units[j] < huge ? 1 : 16;
    if (areOnes(units, width)) return;
    for (int j = 0; j < width; ++j) units[j] = 1 / units[j];
    for (int i = 0; i < height; ++i) {
        const auto row = a[i];
        for (int j = 0; j < width; ++j) row[j] = row[j] * units[j];
    }
    for (int j = 0; j < width; ++j) units[j] = 1 / units[j];
}
// Of its factors, only the upper one is in these units.
template <class T, class Rows> void fromUnits(Rows& a, const T* units, int width) {
    if (areOnes(units, width)) return;
    for (int i = 0; i < width; ++i) {
        const auto row = a[i];
        for (int j = i; j < width; ++j) row[j] = row[j] * units[j];
    }
}

// In the caller's memory, for orders that are too large for a buffer.
template <Elements elements, Part part = Part::whole, class Source, class Destination>
void copyInPlace(const Source& src, const Destination& dst, int height, int width) {
    for (int i = 0; i < height; ++i) {
        const auto from = rowInPlace<elements>(src, i);
        const auto to = rowInPlace<elements>(dst, i);
        for (int j = 0; j < (part == Part::whole ? width : i + 1); ++j) to[j] = from[j];
    }
}

// The size of a matrix, or of its system: an order, which is a constant where it is known, or a shape.
constexpr int squareOrder(int order) { return order; }
constexpr int squareOrder(Shape shape) { return shape.width == shape.height ? shape.width : 0; }
template <class Order> constexpr Order unknowns(Order order) { return order; }
constexpr int unknowns(Shape shape) { return shape.width; }
template <class Order> constexpr Order equations(Order order) { return order; }
constexpr int equations(Shape shape) { return shape.height; }

// What an algorithm is by default.
template <class T, vmkmStatusCode status> struct Algorithm {
    using Number = T;
    static constexpr vmkmStatusCode failure = status;
    static constexpr int leastKnown = 3;          // the first order that is a constant
    static constexpr int quickOrders = 0;         // up to this order, the way to a function would take as long as the algorithm
    static constexpr bool quickTogether = false;  // whether a whole group of known order takes no longer than one member
    static constexpr int largestInGroups = std::numeric_limits<int>::max();  // larger members are computed one by one
    static constexpr bool plainlyFirst = false;  // whether what is in doubt in a group may be none for one member
    // What computes one member of any order, which may be the same for several algorithms.
    template <class Self> static const Self& forOne(const Self& self) { return self; }
};

// An algorithm computes a group of members, returns those that are in doubt or fail, and writes nothing of these. In doubt is what may have
// left the range of the numbers, or may be within the tolerance. The careful way, for one member alone, decides.
template <class Order, class Algorithm, class Size, class... Members>
[[gnu::noinline, gnu::flatten, gnu::aligned(64)]] unsigned compute(const Algorithm& algorithm, Size size, bool careful,
                                                                   const Members&... members) {
    if constexpr (std::is_same_v<Order, Size>) return algorithm(size, careful, members...);
    else return algorithm(Order{}, careful, members...);
}

// Whether member k fails, computed alone: carefully, and unless it was in doubt before, plainly at first.
template <Elements elements, class Algorithm, class Size, class... Views>
[[gnu::noinline]] bool fails(const Algorithm& algorithm, Size size, std::ptrdiff_t k, bool plainlyFirst, const Views&... views) {
    for (const bool careful : {false, true})
        if (careful || plainlyFirst)
            if (!compute<Size>(algorithm, size, careful, together<elements>(views, k, Group<1>{})...)) return false;
    return true;
}

// Computes all members of the views, up to the largest order that a buffer takes. Returns Algorithm::failure if one fails. The class of the
// algorithm should not depend on the description of the operands, so that those that look the same share machine code.
template <Elements elements, class Size, class Count, class Algorithm, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode sideBySide(Size size, Count count, const Algorithm& algorithm, const Views&... views) {
    constexpr int lanes = fullLanes<typename Algorithm::Number>;
    constexpr bool many = std::is_integral_v<Count>;  // the count of a single object is a constant
    bool failed = false;
    // Copies of the views stay in registers. Those of a single object have just been stored: they are copied number by number.
    const auto copied = [](const auto& view) __attribute__((always_inline)) {
        if constexpr (many) return view;
        else return view.from(0);
    };
    const auto failsOfMany = [&](std::ptrdiff_t k, bool plainlyFirst) __attribute__((noinline)) {
        return fails<elements>(Algorithm::forOne(algorithm), size, k, plainlyFirst, views...);
    };
    const auto memberFails = [&](std::ptrdiff_t k, bool plainlyFirst) __attribute__((always_inline)) {
        if constexpr (many) return failsOfMany(k, plainlyFirst);
        else return fails<elements>(Algorithm::forOne(algorithm), size, k, plainlyFirst, copied(views)...);
    };
    const auto groups = [&]<int width, class Order>(Constant<width>, Order order, std::ptrdiff_t objects) __attribute__((always_inline)) {
        const auto step = [&, ... own = copied(views) ](std::ptrdiff_t first, const Group<width>& group) __attribute__((always_inline)) {
            const unsigned doubtful = [&]() __attribute__((always_inline)) {
                if constexpr (requires { requires Order::value <= Algorithm::quickOrders; })
                    return algorithm(order, false, together<elements>(own, first, group)...);
                else return compute<Order>(algorithm, size, false, together<elements>(own, first, group)...);
            }
            ();
            if (doubtful) [[unlikely]]
                for (int l = 0; l < width; ++l)
                    if (doubtful >> l & 1 && (!l || group[l] != group[l - 1]))
                        failed |= memberFails(first + group[l], Algorithm::plainlyFirst);
        };
        // Like inGroups, but the last group is no variable: read back from memory, it costs up to 15 ns.
        for (std::ptrdiff_t first = 0, end = objects - objects % width; first < objects; end = objects) {
            const Group<width> group = groupOf<width>(objects - first);
            for (; first < end; first += width) step(first, group);
        }
    };
    const auto knownOrder = [&]<int n>(Constant<n> order) __attribute__((always_inline)) {
        constexpr bool allLanes = Algorithm::quickTogether || (many && Algorithm::quickOrders > 0);
        if constexpr (!allLanes)
            if (count == 1) return groups(Constant<1>{}, order, count);
        if constexpr (many || allLanes) groups(Constant<lanes>{}, order, count);
    };
    if constexpr (Algorithm::leastKnown <= largestKnown)
        if (withConstant<Algorithm::leastKnown, largestKnown>(squareOrder(size), knownOrder)) return failed ? Algorithm::failure : vmkmOk;
    std::ptrdiff_t grouped = 0;
    if constexpr (many)
        if (count >= lanes && equations(size) <= Algorithm::largestInGroups) {  // few are faster one by one
            const std::ptrdiff_t rest = count % (2 * lanes);
            grouped = rest < lanes ? count - rest : count;
            groups(Constant<2 * lanes>{}, size, grouped);
        }
    for (std::ptrdiff_t k = grouped; k < count; ++k)
        if (compute<Size>(Algorithm::forOne(algorithm), size, false, together<elements>(copied(views), k, Group<1>{})...))
            failed |= memberFails(k, false);
    return failed ? Algorithm::failure : vmkmOk;
}

}  // namespace vmkm
