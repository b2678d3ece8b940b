#pragma once
#include <algorithm>
#include <bit>

#include "arithmetic/constants.h"
#include "arithmetic/numbers.h"
#include "arithmetic/together.h"
#include "frame/operands.h"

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
    Buffer(Constant<height> = {}, Constant<width> = {}) {}
    Real* operator[](std::ptrdiff_t i) { return all[i]; }
    const Real* operator[](std::ptrdiff_t i) const { return all[i]; }
};

template <class Real> using KnownRows = Buffer<Real, Constant<largestKnown>>;

// The number of a row or column, of each matrix.
template <class Real> using Index = std::conditional_t<lanesOf<Real> == 1, int, Mask<Real>>;

// Exchanges them where the mask holds.
template <class M, class Value> [[gnu::always_inline]] inline void exchange(const M& where, Value& x, Value& y) {
    const Value old = x;
    x = choose(where, y, x), y = choose(where, old, y);
}

// Rows of so many elements, or of those up to the diagonal.
struct ToDiagonal {};
template <class I, class Width> constexpr Width lengthOf(I, Width width) { return width; }
template <class I> constexpr auto lengthOf(I row, ToDiagonal) { return next(row); }

template <class Matrices, class Members, class Height, class Width>
[[gnu::always_inline]] inline void loadMatrices(Matrices& a, const Members& from, Height height, Width width) {
    forEachBelow(
        height, [&](auto i) __attribute__((always_inline)) { loadRow(a[i], from, i, lengthOf(i, width)); });
}

// Row i goes to row place(i), a number or a function of the member.
template <class Matrices, class Members, class Height, class Width, class Row>
[[gnu::always_inline]] inline void storeMatrices(Matrices& a, const Members& to, Height height, Width width, const Row& place) {
    const std::conditional_t<Members::elements == Elements::strided, Members, const Members&> own = to;  // strides stay in registers
    forEachBelow(
        height, [&](auto i) __attribute__((always_inline)) { storeRow(a[i], own, place(i), lengthOf(i, width)); });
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

// Calls use(units) while each column of a matrix is divided by its own unit: a power of two, for which its elements are neither so small
// that their reciprocals overflow, nor so large that these vanish. Larger elements than 1 mostly stay as they are, for beside them there
// may be small ones. Of the factors that `use` leaves, only the upper one is in these units.
template <class T, class Rows, class Use> [[gnu::always_inline]] inline auto inUnits(Rows& a, int height, int width, const Use& use) {
    constexpr T huge = std::numeric_limits<T>::max() / 16;
    T* const units = static_cast<T*>(__builtin_alloca(2 * width * sizeof(T)));
    T* const reciprocals = units + width;
    const auto forRows = [&](const auto& step, bool upper) __attribute__((always_inline)) {
        for (int i = 0; i < height; ++i) {
            const auto row = a[i];
            for (int j = upper ? i : 0; j < width; ++j) step(row, j);
        }
    };
    std::fill_n(units, width, T{});
    forRows([&](const auto& row, int j) { units[j] = larger(magnitude(T(row[j])), units[j]); }, false);
    for (int j = 0; j < width; ++j) units[j] = units[j] < 1 ? powerOfTwo(units[j]) : units[j] < huge ? 1 : 16;
    if (std::all_of(units, reciprocals, [](T unit) { return unit == 1; })) return use(units);
    for (int j = 0; j < width; ++j) reciprocals[j] = 1 / units[j];
    forRows([&](const auto& row, int j) { row[j] = row[j] * reciprocals[j]; }, false);
    const auto result = use(units);
    forRows([&](const auto& row, int j) { row[j] = row[j] * units[j]; }, true);
    return result;
}

// The rows of a copy in the caller's memory, for orders that are too large for a buffer.
template <Elements elements, class Source, class Destination, class Width>
auto copiedRows(const Source& src, const Destination& dst, int height, Width width) {
    const RowsInPlace<elements, Destination> rows{dst};
    for (int i = 0; i < height; ++i) {
        const auto from = rowInPlace<elements>(src, i);
        const auto to = rows[i];
        for (int j = 0; j < lengthOf(i, width); ++j) to[j] = from[j];
    }
    return rows;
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
    static constexpr int leastKnown = 1;              // the first order that is a constant
    static constexpr int quickOrders = largestKnown;  // up to this order, the way to a function takes too long
    static constexpr bool quickAlone = false;         // whether one member of known order takes less time than a group
    static constexpr bool quickTogether = false;      // whether a whole group of known order takes no longer than one member
    static constexpr int largestInGroups = std::numeric_limits<int>::max();  // larger members are computed one by one
    static constexpr int largestOwn = 0;         // up to this order, strided arrays have their own code: see AnyArray
    static constexpr bool plainlyFirst = false;  // whether what is in doubt in a group may be none for one member
    // Whether a buffer takes no member: then each is computed alone and carefully, in memory of the caller.
    template <class Size> static bool isLarge(Size size) { return !Buffer<T, int>::fits(equations(size), unknowns(size)); }
    // What computes one member of any order, which may be the same for several algorithms.
    template <class Self> static const Self& forOne(const Self& self) { return self; }
};

// An array of pointers, as one that has strides but no base: so arrays of both kinds can share machine code.
template <class T> struct Listed : Strided<T> {
    T* const* objects;

    Matrix<T> member(std::ptrdiff_t k) const { return {shifted(objects[k], this->objStride), this->rowStride, this->elemStride}; }
    Listed from(std::ptrdiff_t k) const { return {*this, objects + k}; }
};
template <class T> Listed<T> listed(const Tabled<T>& a) { return {{nullptr, a.offset, a.rowStride, a.elemStride}, a.objects}; }
template <class View> const View& listed(const View& view) { return view; }

template <class T> struct AnyArray { const Strided<T>& array; };  // without a base, it is a Listed
template <Elements elements, class T, std::size_t lanes>
[[gnu::always_inline]] inline auto together(const AnyArray<T>& any, std::ptrdiff_t first, const std::array<std::ptrdiff_t, lanes>& group) {
    if (any.array.base) return together<elements>(any.array, first, group);
    return together<elements>(static_cast<const Listed<T>&>(any.array), first, group);
}

// Members as a kernel reads them fastest. One alone has just been stored number by number, which is slow to read in pairs.
template <class Order, class Members> [[gnu::always_inline]] inline const Members& quickToRead(const Members& members) { return members; }
template <class Order, class T, Elements elements> [[gnu::always_inline]] inline auto quickToRead(const Together<T, 1, elements>& one) {
    return Together<T, 1, elements>{{inOwnRegister(one.bases[0])}, inOwnRegister(one.rowStride), inOwnRegister(one.elemStride)};
}
// Tables of elements have no gaps: with constants for the steps between these, GCC needs no address for each.
template <class Order, class T, std::size_t lanes>
[[gnu::always_inline]] inline auto quickToRead(const ScatteredTogether<T, lanes>& members) {
    ScatteredTogether<T, lanes> result{members.table, {}, members.rowStep, 1};
    if constexpr (requires { Order::value; }) result.rowStep = Order::value;
    for (std::size_t l = 0; l < lanes; ++l) result.offsets[l] = inOwnRegister(members.offsets[l]);
    return result;
}

// An algorithm computes a group of members and returns those that are in doubt or fail; if there are any, it writes no results. In doubt is
// what may have left the range of the numbers, or may be within the tolerance. The careful way, for one member alone, decides.
template <class Order, class Algorithm, class Size, class... Members>
[[gnu::noinline, gnu::flatten, gnu::aligned(64)]] unsigned compute(const Algorithm& algorithm, Size size, bool careful,
                                                                   const Members&... members) {
    if constexpr (std::is_same_v<Order, Size>) return algorithm(size, careful, quickToRead<Order>(members)...);
    else return algorithm(Order{}, careful, quickToRead<Order>(members)...);
}
template <class Order, class Algorithm, class Size, class... Members>
[[gnu::always_inline]] inline unsigned computeKnown(const Algorithm& algorithm, Order order, Size size, const Members&... members) {
    if constexpr (Order::value <= Algorithm::quickOrders) return algorithm(order, false, quickToRead<Order>(members)...);
    else return compute<Order>(algorithm, size, false, members...);
}

// Computes members alone: carefully, and unless they were in doubt before, plainly at first. Bit l of `members` stands for member first +
// l. Returns whether one of them fails.
template <Elements elements, class Algorithm, class Size, class... Views>
[[gnu::noinline, gnu::cold]] bool anyFails(unsigned members, std::ptrdiff_t first, const Algorithm& algorithm, Size size, bool plainlyFirst,
                                           const Views&... views) {
    bool failed = false;
    auto self = algorithm;
    if constexpr (requires { self.memory; })  // where the caller gives none, a vector is enough
        if (!self.memory) self.memory = __builtin_alloca(equations(size) * sizeof(typename Algorithm::Number));
    for (; members; members &= members - 1) {
        const std::ptrdiff_t k = first + std::countr_zero(members);
        const auto isInDoubt = [&](bool careful) {
            return compute<Size>(self, size, careful, together<elements>(views, k, Group<1>{})...) != 0;
        };
        failed |= (!plainlyFirst || isInDoubt(false)) && isInDoubt(true);
    }
    return failed;
}

template <int lanes> [[gnu::noinline, gnu::cold]] Group<lanes> groupWithout(unsigned settled, std::ptrdiff_t count) {
    Group<lanes> group = groupOf<lanes>(count);
    for (int l = 0; l < lanes; ++l)
        if (settled >> l & 1) group[l] = std::countr_one(settled);
    return group;
}
// Calls run(first, group), which returns those that are in doubt, for all members. Of a group with such, settle(members, first) computes
// these alone; then it runs again for the others, which take the places of the settled ones. None of these is in doubt then: what a member
// is does not depend on its neighbours.
template <int width, class Run, class Settle>
[[gnu::always_inline]] inline void inSettledGroups(std::ptrdiff_t count, const Run& run, const Settle& settle) {
    unsigned settled = 0;  // members of the group at `first`
    for (std::ptrdiff_t first = 0; first < count;) {
        const std::ptrdiff_t left = count - first;
        const bool again = settled;
        const Group<width> group = again ? groupWithout<width>(settled, left) : groupOf<width>(left);
        const std::ptrdiff_t end = again || left < width ? first + 1 : count - width + 1;
        for (settled = 0; first < end; first += width)
            if ((settled = run(first, group))) [[unlikely]]
                break;
        if (!settled) continue;
        const unsigned existing = (1u << std::min<std::ptrdiff_t>(count - first, width)) - 1;
        settle(settled & existing, first);
        if (again || (settled & existing) == existing) settled = 0, first += width;
    }
}

// Computes all members of the views. Returns Algorithm::failure if one fails. The class of the algorithm should not depend on the
// description of the operands, so that those that look the same share machine code.
template <Elements elements, class Size, class Algorithm, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode sideBySide(Size size, std::ptrdiff_t count, const Algorithm& algorithm,
                                                        const Views&... views) {
    constexpr bool isAny = (requires { views.array; } && ...), becomesAny = elements == Elements::strided && !isAny;
    constexpr int leastKnown = std::max(isAny ? Algorithm::largestOwn + 1 : 1, Algorithm::leastKnown),
                  mostKnown = becomesAny ? Algorithm::largestOwn : largestKnown;
    constexpr int lanes = fullLanes<typename Algorithm::Number>;
    bool failed = false;
    const auto settle = [&](unsigned members, std::ptrdiff_t first) {
        failed |= anyFails<elements>(members, first, Algorithm::forOne(algorithm), size, Algorithm::plainlyFirst, views...);
    };
    const auto inGroups = [&]<int width>(Constant<width>, std::ptrdiff_t objects, const auto& run) __attribute__((always_inline)) {
        // Copies of the views stay in registers.
        const auto runGroup = [&, ... own = views ](std::ptrdiff_t first, const Group<width>& group) __attribute__((always_inline)) {
            return run(together<elements>(own, first, group)...);
        };
        inSettledGroups<width>(objects, runGroup, settle);
    };
    const auto known = [&](auto order) __attribute__((always_inline)) {
        const auto run = [&](const auto&... members) __attribute__((always_inline)) {
            return computeKnown(algorithm, order, size, members...);
        };
        if constexpr (Algorithm::quickAlone)
            if (count == 1) return inGroups(Constant<1>{}, count, run);
        inGroups(Constant<lanes>{}, count, run);
    };
    if constexpr (leastKnown <= mostKnown)
        if (withConstant<leastKnown, mostKnown>(squareOrder(size), known)) return failed ? Algorithm::failure : vmkmOk;
    if constexpr (becomesAny)  // but for other sizes where small orders have their own code, too
        if ((squareOrder(size) && squareOrder(size) <= largestKnown) || !Algorithm::largestOwn)
            return sideBySideByCall<elements>(size, count, algorithm, views...);
    const bool isLarge = Algorithm::isLarge(size);
    std::ptrdiff_t grouped = 0;
    if (count >= lanes && !isLarge && equations(size) <= Algorithm::largestInGroups) {  // few are faster one by one
        const std::ptrdiff_t rest = count % (2 * lanes);
        grouped = rest < lanes ? count - rest : count;
        inGroups(
            Constant<2 * lanes>{}, grouped, [&](const auto&... members) __attribute__((always_inline)) {
                return compute<Size>(algorithm, size, false, members...);
            });
    }
    for (std::ptrdiff_t k = grouped; k < count; ++k)
        if (isLarge || compute<Size>(Algorithm::forOne(algorithm), size, false, together<elements>(views, k, Group<1>{})...))
            failed |= anyFails<elements>(1, k, Algorithm::forOne(algorithm), size, isLarge && Algorithm::plainlyFirst, views...);
    return failed ? Algorithm::failure : vmkmOk;
}

template <Elements elements, class Size, class Algorithm, class... T>
[[gnu::noinline, gnu::flatten]] vmkmStatusCode sideBySideByCall(Size size, std::ptrdiff_t count, Algorithm algorithm,
                                                                const Strided<T>&... views) {
    return sideBySide<elements>(size, count, algorithm, AnyArray<T>{views}...);
}

// The same for a single object. Its views have just been stored: they are copied number by number.
template <Elements elements, class Size, class Algorithm, class... Views>
[[gnu::always_inline]] inline vmkmStatusCode sideBySide(Size size, Constant<1>, const Algorithm& algorithm, const Views&... views) {
    unsigned doubtful = 0;
    const auto known = [&](auto order) __attribute__((always_inline)) {
        constexpr int width = Algorithm::quickTogether ? fullLanes<typename Algorithm::Number> : 1;
        doubtful = computeKnown(algorithm, order, size, together<elements>(views.from(0), 0, Group<width>{})...);
    };
    bool isKnown = false;
    if constexpr (Algorithm::leastKnown <= largestKnown)
        isKnown = withConstant<Algorithm::leastKnown, largestKnown>(squareOrder(size), known);
    const bool isLarge = !isKnown && Algorithm::isLarge(size);
    if (!isKnown)
        doubtful = isLarge || compute<Size>(Algorithm::forOne(algorithm), size, false, together<elements>(views.from(0), 0, Group<1>{})...);
    if (!doubtful) [[likely]]
        return vmkmOk;
    const bool plainlyFirst = (isKnown || isLarge) && Algorithm::plainlyFirst;
    return anyFails<elements>(1, 0, Algorithm::forOne(algorithm), size, plainlyFirst, views.from(0)...) ? Algorithm::failure : vmkmOk;
}

}  // namespace vmkm
