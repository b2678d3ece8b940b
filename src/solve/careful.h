#pragma once
#include "solve/rows.h"

// The careful way to decompose one matrix, whatever the units of its columns.
namespace vmkm {

// Computes a copy of a matrix by attempt(rows), which returns whether that fails: then the destination stays as it is. Matrices that are
// too large for a buffer are copied to the destination at once. `widthOf(i)` is the number of elements that row i has.
template <Elements elements, class Source, class Destination, class WidthOf, class Attempt>
bool failsInCopy(const Source& source, const Destination& destination, Shape shape, const WidthOf& widthOf, const Attempt& attempt) {
    using T = std::remove_pointer_t<decltype(destination.at(0, 0))>;
    const auto copy = [&](const auto& from, const auto& to) {
        for (int i = 0; i < shape.height; ++i)
            for (int j = 0; j < widthOf(i); ++j) to[i][j] = T(from[i][j]);
    };
    const auto given = inPlace<elements>(source);
    const auto results = inPlace<elements>(destination);
    if (!Buffer<T, Shape>::fits(shape)) {
        copy(given, results);
        return attempt(results);
    }
    Buffer<T, Shape> buffer(shape);
    const auto own = rowsOf(buffer);
    copy(given, own);
    if (attempt(own)) return true;
    copy(own, results);
    return false;
}

// Calls use(units) while each column of a matrix is divided by its own unit: a power of two, for which its elements are neither so small
// that their reciprocals overflow, nor so large that these vanish. Larger elements than 1 mostly stay as they are, for beside them there
// may be small ones. Of the factors that `use` leaves, only the upper one is in these units.
template <class T, class Rows, class Use> bool inUnits(const Rows& a, Shape shape, const Use& use) {
    constexpr T room = 16, huge = std::numeric_limits<T>::max() / room;  // for elements that grow on the way
    const auto [width, height] = shape;
    T* const units = static_cast<T*>(__builtin_alloca(2 * width * sizeof(T)));  // no matrix is too wide
    T* const reciprocals = units + width;
    std::fill_n(units, width, T{});
    for (int i = 0; i < height; ++i)
        for (int j = 0; j < width; ++j) units[j] = larger(magnitude(T(a[i][j])), units[j]);
    for (int j = 0; j < width; ++j) {
        if (units[j] < 1) units[j] = powerOfTwo(units[j]);
        else units[j] = units[j] < huge ? 1 : room;
        reciprocals[j] = 1 / units[j];
    }
    for (int i = 0; i < height; ++i)
        for (int j = 0; j < width; ++j) a[i][j] = a[i][j] * reciprocals[j];
    const bool result = use(units);
    for (int i = 0; i < height; ++i)
        for (int j = i; j < width; ++j) a[i][j] = a[i][j] * units[j];
    return result;
}

}  // namespace vmkm
