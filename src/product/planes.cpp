#include <algorithm>

#include "arithmetic/constants.h"
#include "arithmetic/lanes.h"
#include "product/matrix_operands.h"

// Products of matrices in planes: a register holds the same element of several members.
namespace vmkm::product {
namespace {

constexpr int mostSpread = 32 * 32;  // elements of a single matrix

// An array, or a single matrix as if it were one: each of its elements fills a register.
template <class View> class AsArray {
    using T = std::remove_const_t<typename View::Element>;
    Lanes<T, fullLanes<T>> elements[mostSpread];
    const T* places[mostSpread];

public:
    View view;

    AsArray(const View& given, int rows, int columns) : view(given) {
        if (!given.isSingle()) return;
        const auto single = given.member(0);
        for (int i = 0, e = 0; i < rows; ++i)
            for (int j = 0; j < columns; ++j, ++e) {
                elements[e] = filled(load(single.at(i, j)));
                places[e] = reinterpret_cast<const T*>(elements + e);
            }
        if constexpr (isStandard<View>) view = {places[0], 0, columns * 16, 16};
        else view = {places, 0, 0, columns, 1};
    }
    AsArray(const AsArray&) = delete;  // `view` refers to it
};

// So many rows and columns of each product: their sums stay in registers.
template <int rows, int columns, class T, template <class> class View>
[[gnu::noinline]] void multiplyBlock(std::ptrdiff_t count, Operands<T, View> of, bool fromFirst) {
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
        for (int l = 1; l < of.inner; ++l) add(std::false_type{});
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

}  // namespace

template <class T, template <class> class View>
bool multiplyPlanes(std::ptrdiff_t count, const Operands<T, View>& of, ProductAdditions additions) {
    const auto fits = [](const auto& view, std::ptrdiff_t elements) { return view.isSingle() ? elements <= mostSpread : isInPlanes(view); };
    const std::ptrdiff_t ofA = std::ptrdiff_t{of.rows} * of.inner, ofB = std::ptrdiff_t{of.inner} * of.columns;
    const T* const first = of.d.member(0).at(0, 0);  // in place, a block would read what others have written
    if (!fits(of.a, ofA) || !fits(of.b, ofB) || first == of.a.member(0).at(0, 0) || first == of.b.member(0).at(0, 0)) return false;

    const AsArray a(of.a, of.rows, of.inner), b(of.b, of.inner, of.columns);
    const Operands<T, View> arrays{a.view, b.view, of.d, of.rows, of.inner, of.columns};
    const std::ptrdiff_t whole = count - count % fullLanes<T>;
    const std::ptrdiff_t most = std::max<std::ptrdiff_t>(1024 / (ofA + ofB), 1) * fullLanes<T>;  // members that stay in the first cache
    for (std::ptrdiff_t k = 0; k < whole; k += most) {
        const Operands<T, View> some = arrays.from(k);
        inParts<4>(of.columns, [&](auto width, int j) {
            constexpr int mostRows = width == 4 ? 2 : width == 1 ? 4 : 3;  // of more, sums would leave the registers
            inParts<mostRows>(of.rows, [&](auto height, int i) {
                const Operands<T, View> block = some.columnsFrom(j, width).transposed().columnsFrom(i, height).transposed();
                multiplyBlock<height, width>(std::min(most, whole - k), block, additions.sums == Sums::fromFirst);
            });
        });
    }
    if (whole < count) multiply(count - whole, of.from(whole), additions);
    return true;
}
template bool multiplyPlanes(std::ptrdiff_t, const Operands<float, StandardView>&, ProductAdditions);
template bool multiplyPlanes(std::ptrdiff_t, const Operands<double, StandardView>&, ProductAdditions);
template bool multiplyPlanes(std::ptrdiff_t, const Operands<float, PerElementView>&, ProductAdditions);
template bool multiplyPlanes(std::ptrdiff_t, const Operands<double, PerElementView>&, ProductAdditions);

}  // namespace vmkm::product
