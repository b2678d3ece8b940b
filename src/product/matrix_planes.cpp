#include <algorithm>
#include <cstring>
#include <optional>

#include "arithmetic/constants.h"
#include "arithmetic/lanes.h"
#include "product/matrix_operands.h"

// Products of matrices in planes: a register holds the same element of several members. Blocks of sums stay in registers while members
// pass, as many as the nearest cache holds.
namespace vmkm::product {
namespace {

constexpr int room = 2048;  // in registers, for copies of a factor

// A factor as the kernel reads it: where it lies, or copied, some members at a time.
template <class View> class Factor {
    using T = std::remove_const_t<typename View::Element>;
    using Register = Lanes<T, fullLanes<T>>;

    const View given;
    const int rows, columns;
    const bool isCopied;
    Register copies[room];
    const T* places[isStandard<View> ? 1 : room];  // of the copies of each element

    // Whether planes push each other out of the nearest cache: of lines that lie multiples of 4096 bytes apart, it may keep only eight.
    static bool collide(const View& view, int elements) {
        if constexpr (isStandard<View>) return elements > 8 && (view.rowStride | view.elemStride) % 4096 == 0;
        else return false;
    }
    View viewOfCopies(std::ptrdiff_t objStride, std::ptrdiff_t registers) {
        const std::ptrdiff_t size = registers * sizeof(Register);
        const auto first = reinterpret_cast<const T*>(copies);
        if constexpr (isStandard<View>) {
            return {first, objStride, columns * size, size};
        } else {
            for (int e = 0; e < rows * columns; ++e) places[e] = shifted(first, e * size);
            return {places, 0, objStride, columns, 1};
        }
    }

public:
    // `written` is where the first result goes: if the first element lies there, results replace what later blocks still read.
    Factor(const View& view, int rows, int columns, const T* written)
        : given(view), rows(rows), columns(columns), isCopied(view.member(0).at(0, 0) == written || collide(view, rows * columns)) {}
    Factor(const Factor&) = delete;  // views refer to it

    // So many members from k on. Each element of a single matrix fills a register, which serves them all.
    View members(std::ptrdiff_t k, std::ptrdiff_t count) {
        const bool isSingle = given.isSingle();
        if (!isSingle && !isCopied) return given.from(k);
        const auto first = given.member(k);
        const std::ptrdiff_t registers = isSingle ? 1 : count / fullLanes<T>;
        Register* to = copies;
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j, to += registers) {
                const T* const element = first.at(i, j);
                if (isSingle) {
                    *to = filled(load(element));
                } else {
                    std::memcpy(to, element, count * sizeof(T));
                    // Asks for the next members: beyond the caches, that saves a quarter of the time.
                    for (std::ptrdiff_t next = count; next < 2 * count; next += 64 / sizeof(T)) __builtin_prefetch(element + next);
                }
            }
        return viewOfCopies(isSingle ? 0 : sizeof(T), registers);
    }
};

// So many rows and columns of each product. `fromFirst`: sums start with their first term, not with +0.
template <int rows, int columns, class Inner, class T, template <class> class View>
[[gnu::noinline]] void multiplyBlock(std::ptrdiff_t count, Operands<T, View> of, Inner inner, bool fromFirst) {
    using Register = Lanes<T, fullLanes<T>>;
    for (std::ptrdiff_t k = 0; k < count; k += fullLanes<T>) {
        auto columnOfA = of.a.member(k).transposed();
        auto rowOfB = of.b.member(k);
        Register sums[rows][columns];
        const auto add = [&](auto isFirst) {
            Register factors[columns];
            for (int j = 0; j < columns; ++j) factors[j] = loadRegister<Register>(rowOfB.at(0, j));
            for (int i = 0; i < rows; ++i) {
                const auto x = loadRegister<Register>(columnOfA.at(0, i));
                for (int j = 0; j < columns; ++j) sums[i][j] = isFirst() ? x * factors[j] : sums[i][j] + x * factors[j];
            }
            toNextRow(columnOfA);
            toNextRow(rowOfB);
        };
        add(std::true_type{});
        if (!fromFirst)
            for (auto& row : sums)
                for (Register& sum : row) sum = 0 + sum;
        for (int l = 1; l < inner; ++l) add(std::false_type{});
        const auto to = of.d.member(k);
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j) storeRegister(to.at(i, j), sums[i][j]);
    }
}

// Calls use(Constant<size>{}, first) for as few parts as make up 0 ... n - 1, of up to `most` each.
template <int most, class Use> void inParts(int n, const Use& use) {
    for (int first = 0, size; first < n; first += size) {
        const int parts = (n - first + most - 1) / most;
        size = (n - first + parts - 1) / parts;
        withConstant<1, most>(size, [&](auto known) { use(known, first); });
    }
}

// Whole groups of members.
template <class T, template <class> class View>
[[gnu::noinline]] void multiplyGroups(std::ptrdiff_t count, const Operands<T, View>& of, bool fromFirst) {
    const T* const written = of.d.member(0).at(0, 0);
    Factor a(of.a, of.rows, of.inner, written), b(of.b, of.inner, of.columns, written);
    const std::ptrdiff_t elements = std::ptrdiff_t{of.inner} * (of.rows + of.columns);
    const std::ptrdiff_t most = std::max<std::ptrdiff_t>(room / elements, 1) * fullLanes<T>;
    for (std::ptrdiff_t k = 0; k < count; k += most) {
        const std::ptrdiff_t some = std::min(most, count - k);
        const Operands<T, View> members{a.members(k, some), b.members(k, some), of.d.from(k), of.rows, of.inner, of.columns};
        inParts<4>(of.columns, [&](auto width, int j) {
            constexpr int mostRows = width == 4 ? 2 : width == 1 ? 4 : 3;  // of more, sums would leave the registers
            inParts<mostRows>(of.rows, [&](auto height, int i) {
                const auto block = members.columnsFrom(j, width).transposed().columnsFrom(i, height).transposed();
                const auto multiply = [&](auto inner) { multiplyBlock<height, width>(some, block, inner, fromFirst); };
                // Where no loop over the terms is left, an instruction reads one plane only. So processors foresee what comes next, and
                // members from beyond the caches take half the time.
                if (!withConstant<2, 6>(of.inner, multiply)) multiply(of.inner);
            });
        });
    }
}

// The same array by strides, if its planes are equally far apart.
template <class T> std::optional<StandardView<T>> byStrides(const PerElementView<T>& view, int rows, int columns) {
    const auto first = view.member(0);
    const auto distance = [&](int i, int j) {
        return reinterpret_cast<const char*>(first.at(i, j)) - reinterpret_cast<const char*>(first.at(0, 0));
    };
    const StandardView<T> planes{first.at(0, 0), view.objStride, distance(rows > 1, 0), distance(0, columns > 1)};
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < columns; ++j)
            if (planes.member(0).at(i, j) != first.at(i, j)) return {};
    return planes;
}

// The same, by strides if possible: pointers take 1.3 times as long.
template <class T, template <class> class View>
void multiplyByStridesOrPointers(std::ptrdiff_t count, const Operands<T, View>& of, bool fromFirst) {
    if constexpr (isPerElement<View<T>>) {
        const auto a = byStrides(of.a, of.rows, of.inner), b = byStrides(of.b, of.inner, of.columns);
        const auto d = byStrides(of.d, of.rows, of.columns);
        if (a && b && d) return multiplyGroups<T, StandardView>(count, {*a, *b, *d, of.rows, of.inner, of.columns}, fromFirst);
    }
    multiplyGroups(count, of, fromFirst);
}

}  // namespace

template <class T, template <class> class View>
bool multiplyPlanes(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    const auto fits = [](const auto& view, std::ptrdiff_t elements) { return elements <= room && (view.isSingle() || isInPlanes(view)); };
    if (!fits(of.a, std::ptrdiff_t{of.rows} * of.inner) || !fits(of.b, std::ptrdiff_t{of.inner} * of.columns)) return false;

    const std::ptrdiff_t whole = count - count % fullLanes<T>;
    multiplyByStridesOrPointers(whole, of, additions.sums == Sums::fromFirst);
    if (whole < count) multiply(count - whole, of.from(whole), additions);
    return true;
}
template bool multiplyPlanes(std::ptrdiff_t, const Operands<float, StandardView>&, ProductAdditions);
template bool multiplyPlanes(std::ptrdiff_t, const Operands<double, StandardView>&, ProductAdditions);
template bool multiplyPlanes(std::ptrdiff_t, const Operands<float, PerElementView>&, ProductAdditions);
template bool multiplyPlanes(std::ptrdiff_t, const Operands<double, PerElementView>&, ProductAdditions);

}  // namespace vmkm::product
