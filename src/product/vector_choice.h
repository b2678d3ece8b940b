#pragma once
#include "product/vector_gapless.h"
#include "product/vector_large.h"
#include "product/vector_planes.h"
#include "product/vector_registers.h"
#include "product/vector_rows.h"

// Which kernel makes the products d = A x + b of a call: the first one here that serves its members and their shape. The few that it
// leaves, because they fill no register, go on to `rows` or `large`.
//
// | kernel    | members                                                                      | shapes                                |
// |-----------|------------------------------------------------------------------------------|---------------------------------------|
// | planes    | 32 or more in planes                                                         | up to 12 terms                        |
// | gapless   | by strides, without gaps                                                     | commonShapes                          |
// | registers | by strides, with adjacent elements                                           | up to 12 terms and 32 results         |
// |           | by pointer, with adjacent elements; or anywhere, if they share a matrix      | commonShapes                          |
// | rows      | all                                                                          | up to 7 terms, or 12 if added in turn |
// | large     | all                                                                          | all                                   |
//
// Each has its file, vector_<kernel>.h, and its section below. If all members share a matrix, `gapless` and `registers` are for 8 or more.
namespace vmkm::product {

inline constexpr int mostVectorTerms = 12;
// The fewest members for which it pays to read first the matrix that they share, and to find the planes that they lie in.
inline constexpr int fewestSharing = 8, fewestInPlanes = 32;

// Matrices that many callers have, by terms and results: one of five rows and three columns is {3, 5}. Kernels that know both numbers take
// 0.3 to 1 of the time of others. Add a shape at the end.
inline constexpr SmallShape commonShapes[] = {{2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}, {4, 3}, {3, 4}, {6, 3},
                                              {3, 6}, {3, 2}, {2, 3}, {4, 2}, {2, 4}, {6, 2}, {2, 6}, {7, 7}};
constexpr bool isCommon(int terms, int results) {
    return std::ranges::find(commonShapes, SmallShape{terms, results}) != std::end(commonShapes);
}
static_assert(isCommon(2, 2) && isCommon(3, 3) && isCommon(4, 4) && isCommon(5, 5) && isCommon(6, 6),
              "squares work in place, and may have their own additions");
static_assert(std::ranges::all_of(commonShapes, [](SmallShape s) { return s.terms < lastStep; }), "longer rows may be left to `large`");

// The shapes that have kernels: the common ones; then, for each number of terms, any number of results, which is written 0, and each that
// is less than `lanes`.
template <int lanes> struct KernelShapes {
    static constexpr int common = std::size(commonShapes), count = common + mostVectorTerms * lanes;

    static constexpr SmallShape at(int place) {
        if (place < common) return commonShapes[place];
        return {(place - common) / lanes + 1, (place - common) % lanes};
    }
    static constexpr int placeOf(int terms, int results) {
        if (isCommon(terms, results)) return std::ranges::find(commonShapes, SmallShape{terms, results}) - commonShapes;
        return common + (terms - 1) * lanes + (results < lanes ? results : 0);
    }
    // The same, from a table.
    static int find(int terms, int results) {
        static constexpr int most = 8;  // as many results as that, or more, are any number
        static_assert(std::ranges::all_of(commonShapes, [](SmallShape s) { return s.results < most; }));
        static constexpr auto places = tableOf<mostVectorTerms * most>([](auto i) -> char { return placeOf(i / most + 1, i % most + 1); });
        return places[(terms - 1) * most + std::min(results, most) - 1];
    }
};

// `x` stands for the b that is not there.
template <CallAdditions additions, VectorCall call, class Source, class Result> struct VectorProducts {
    const Source &a, &x, &b;
    const Result& d;
    const int terms, results;

    void multiply(int count) const {
        // The last member of an odd number may have other rows with their own additions.
        const Rows rows = rowsAt(Place::first), ofLast = rowsAt(Place::last);
        const int alike = rows.usual == ofLast.usual ? count : count - count % 2;
        const int done = alike > 0 && terms <= mostVectorTerms ? multiplyTogether(alike, rows) : 0;
        if (done < alike) multiplyAlone(done, alike - done, rows);
        if (alike < count) multiplyAlone(alike, count - alike, ofLast);
    }

private:
    using T = typename Result::Element;
    using Kernel = int(const Source& a, const Source& x, const Source& b, const Result& d, int count, Rows rows);
    static constexpr std::ptrdiff_t size = sizeof(T);
    static constexpr bool byStrides = isStandard<Source>;

    Rows rowsAt(Place place) const { return {results, additions.usualCount(terms, results, place)}; }

    // This, and the functions that it calls, return how many members they have done: none that are for the next kernel.
    int multiplyTogether(int count, Rows rows) const {
        if (const int done = inPlanes(count)) return done;
        if (!call.matrices && count < fewestSharing) return 0;
        if (const int done = withoutGaps(count, rows)) return done;
        return inRegisters(count, rows);
    }
    // So many members from `first` on, which is even, so that each stays in its place of a pair.
    void multiplyAlone(int first, int count, Rows rows) const {
        if (first == 0) return multiplyAlone(a, x, b, d, count, rows);
        multiplyAlone(a.from(first), x.from(first), b.from(first), d.from(first), count, rows);
    }

    // The kernel for the shape, of those for each place of KernelShapes.
    using Shapes = KernelShapes<!call.apart() && byStrides ? fullLanes<T> : 1>;
    template <class KernelAt> auto forShape(const KernelAt&) const {
        static constexpr auto kernels = tableOf<Shapes::count>(KernelAt{});
        return kernels[Shapes::find(terms, results)];
    }
    template <int place>
    static constexpr ShapeAdditions additionsAt = additions.template ofShape<T>(Shapes::at(place).terms, Shapes::at(place).results);

    // What kernels need to know of the call. Functions that differ in something else share them: a single matrix is read as if its elements
    // lay anywhere.
    static constexpr VectorCall known = [] {
        VectorCall known = call;
        if (!call.matrices && !call.apart()) known.lines = Lines::rows;
        return known;
    }();

    // ---- planes ----

    int inPlanes(int count) const {
        constexpr bool hasStrides = requires { d.objStride; };
        if constexpr (call.apart() && (call.matrices || call.vectors) && hasStrides) {
            const bool areInPlanes = isInPlanes(d) && (!call.matrices || isInPlanes(a)) && (!call.vectors || isInPlanes(x)) &&
                                     (call.added != Added::vectors || isInPlanes(b));
            if (!areInPlanes || count < fewestInPlanes) return 0;
            const auto kernel = forShape([](auto place) { return planesKernel<place>(); });
            return multiplyPlanes<call.hasAdded()>(a, x, b, d, count, terms, results, kernel);
        }
        return 0;
    }
    // All rows of a common shape go together if that saves reading the members' vectors again, or if they are so short that the loop shows.
    template <int place> static constexpr PlanesKernel<T> planesKernel() {
        constexpr SmallShape shape = Shapes::at(place);
        constexpr int together = shape.results && (call.vectors || shape.terms < 3) ? shape.results : 1;
        return {multiplyRowsInPlanes<additionsAt<place>, shape.terms, together, call, T>, together};
    }

    // ---- gapless ----

    int withoutGaps(int count, Rows rows) const {
        if constexpr (!call.apart() && byStrides && (call.matrices || call.vectors)) {
            const bool areGapless = (!call.matrices || (a.objStride == terms * results * size && haveGaplessLines())) &&
                                    (!call.vectors || x.objStride == terms * size) &&
                                    (call.added != Added::vectors || b.objStride == results * size) && d.objStride == results * size;
            if (areGapless)
                if (Kernel* const kernel = forShape([](auto place) { return gaplessKernel<place>(); }))
                    return kernel(a, x, b, d, count, rows);
        }
        return 0;
    }
    int lineLength() const { return call.lines == Lines::columns ? results : terms; }
    bool haveGaplessLines() const { return (call.lines == Lines::columns ? a.elemStride : a.rowStride) == lineLength() * size; }

    // Null where members alone are as fast.
    template <int place> static constexpr Kernel* gaplessKernel() {
        constexpr SmallShape shape = Shapes::at(place);
        if constexpr (place >= Shapes::common || additionsAt<place>.differ) return nullptr;
        else if constexpr (shape.template membersTogether<T>() == 1) return nullptr;
        else if constexpr (call.alongRows(shape.terms)) return multiplyGaplessRows<additionsAt<place>, shape, known, T>;
        else if constexpr (shape.terms < 4) return multiplyGapless<additionsAt<place>, shape, known, T>;
        else return nullptr;
    }

    // ---- registers ----

    // Lines of adjacent elements fill them, or a single matrix that stays in them.
    int inRegisters(int count, Rows rows) const {
        if constexpr (call.matrices ? !call.apart() : call.vectors) {
            // Short lines are read with the next one.
            if constexpr (call.matrices)
                if (lineLength() < 4 && !haveGaplessLines()) return 0;
            // Only vector_large.h knows the additions of long last rows.
            const bool areLastLong = terms >= lastStep && rows.usual < results;
            if (areLastLong || results > mostResults) return 0;
            if (Kernel* const kernel = forShape([](auto place) { return registersKernel<place>(); }))
                return kernel(a, x, b, d, count, rows);
        }
        return 0;
    }
    // Null for uncommon shapes where elements lie apart, or members have pointers: all would take hundreds of KB more.
    template <int place> static constexpr Kernel* registersKernel() {
        constexpr SmallShape shape = Shapes::at(place);
        constexpr VectorCall arrays = [] {  // a single b is an array whose members are all the same
            VectorCall arrays = known;
            if (call.hasAdded()) arrays.added = Added::vectors;
            return arrays;
        }();
        if constexpr (place >= Shapes::common && (call.apart() || !byStrides)) return nullptr;
        else return multiplyInRegisters<additionsAt<place>, shape.terms, shape.results, arrays>;
    }

    // ---- rows, large ----

    void multiplyAlone(const Source& a, const Source& x, const Source& b, const Result& d, int count, Rows rows) const {
        const bool areLongColumns = call.lines == Lines::columns && results > 16;  // which vector_large.h reads a register at a time
        if (terms <= mostRowTerms && !areLongColumns) forShape([](auto place) { return rowsKernel<place>(); })(a, x, b, d, count, rows);
        else multiplyLongRows<additions.others, call.hasAdded(), call.lines>(a, x, b, d, count, terms, results);
    }
    static constexpr int mostRowTerms = additions.others == StepRule::inTurn ? mostVectorTerms : lastStep - 1;
    template <int place> static constexpr Kernel* rowsKernel() {
        constexpr SmallShape shape = Shapes::at(place);
        // Which rows differ depends on the member, but in squares.
        constexpr int fixedRows = additions.areSquares(shape.terms, shape.results) ? shape.results : 0;
        // With a matrix for each member, knowing the number of rows saves up to 0.4 of the time.
        constexpr int knownRows = call.matrices && place < Shapes::common ? shape.results : 0;
        if constexpr (shape.terms > mostRowTerms) return nullptr;
        else return multiplyOneByOne<additions.template ofShape<T>(shape.terms, fixedRows), shape.terms, knownRows, call.hasAdded()>;
    }
};

}  // namespace vmkm::product
