// Dot products, norms and traces. Their last bits depend on the order in which the terms are added, which is fixed for each
// way of calling: the tests add in these orders too, one number at a time.
#include <algorithm>
#include <array>
#include <cmath>

#include "faults.h"
#include "objects.h"
#include "sums.h"

namespace {

// Each constant stands for one function in all its variants: get<T, as>() picks the one for an
// element type and a description. The tests hand these constants to call, or ask for the function
// itself when they must pass strides of their own.
constexpr auto dotVv = VMKM_SINGLES(vmkmDotProduct_vv);
constexpr auto dotVav = VMKM_ARRAYS(vmkmDotProduct_vav);
constexpr auto dotVava = VMKM_ARRAYS(vmkmDotProduct_vava);
constexpr auto normV = VMKM_SINGLES(vmkmL2Norm_v);
constexpr auto normVa = VMKM_ARRAYS(vmkmL2Norm_va);
constexpr auto traceM = VMKM_SINGLES(vmkmTrace_m);
constexpr auto traceMa = VMKM_ARRAYS(vmkmTrace_ma);
constexpr auto frobNormM = VMKM_SINGLES(vmkmFrobNorm_m);
constexpr auto frobNormMa = VMKM_ARRAYS(vmkmFrobNorm_ma);

// Operands of numbers so different in size that another order of additions shows in most of their sums.
template <class T, As as, Kind kind> struct Terms : Objects<T, as, kind> {
    // Fills the members on construction, so that a Terms can be used at once. Each element takes
    // two draws: one for the number, one for a power of two that is never negative. A second draw
    // of 1.5 gives 3 * 1.5 = 4.5, cut to 4, and so a factor of 16.
    Terms(int rows, int columns, int count, Gaps gaps = {}) : Objects<T, as, kind>(rows, columns, count, gaps) {
        fill(*this,
             [](int, int, int) { return std::ldexp(static_cast<T>(randomElement()), static_cast<int>(3 * std::abs(randomElement()))); });
    }
};

// 31 is a multiple of neither group size: 31 / 4 * 4 = 28 leaves three members behind groups of
// four floats, and 31 / 2 * 2 = 30 leaves one behind pairs of doubles.
constexpr int count = 31;  // members: enough for another order to show in one of them, and some behind the last group

// ---- Sums

// Reads additions that are written as text, and does them: terms are 0 to 9, then a to z.
template <class T> struct Reader {
    // The next character to read. sum() and operand() call each other and move this one pointer,
    // so each goes on where the other stopped.
    const char* next;
    // A reference: the terms must outlive the reader, which lives for a single expression in
    // added().
    const std::vector<T>& terms;

    // Adds from left to right and stops at the first character that is no plus: a closing bracket,
    // which operand() then skips, or the end of the text. "4+2+3" is (4+2)+3.
    T sum() {
        T total = operand();
        while (*next == '+') {
            ++next;
            // Each step is rounded to T by the assignment, as an addition in a register of such
            // elements would be.
            total = total + operand();
        }
        return total;
    }
    // Reads one term or one sum in brackets. Spaces are not understood, and the text must be well
    // formed.
    T operand() {
        const char c = *next++;
        // Digits come before letters in the character set, so one comparison tells them apart: 'a'
        // is term 10 and 'o' term 24, the last of a 5 x 5 matrix. at() throws if a text names a
        // term that the vector does not have.
        if (c != '(') return terms.at(c <= '9' ? c - '0' : c - 'a' + 10);
        const T total = sum();
        ++next;  // the closing bracket
        return total;
    }
};
// The sum starts with its first term and not with 0, which decides the sign of a sum of negative
// zeros.
template <class T> T added(const char* additions, const std::vector<T>& terms) { return Reader<T>{additions, terms}.sum(); }

// ---- Vectors

struct VectorAdditions {
    // Written orders for 3, 4, 5 and 6 terms, at index length - 3.
    std::array<const char*, 4> ofThreeToSix;
    // How inSteps adds the other lengths. A single partial sum, the default, is what the traces
    // use together with oneByOne.
    size_t step, partials = 1;

    // The size is tested before it serves as an index: it is unsigned, so for one or two terms
    // size() - 3 would wrap round to a huge number.
    template <class T> T sum(const std::vector<T>& terms) const {
        return terms.size() >= 3 && terms.size() <= 6 ? added(ofThreeToSix[terms.size() - 3], terms) : inSteps(step, partials, terms);
    }
};
const std::array<const char*, 4> leftToRight = {"0+1+2", "0+1+2+3", "0+1+2+3+4", "0+1+2+3+4+5"};

// Gives floats of an array steps of 4 with 4 partial sums, floats of a single call 8 with 8, and
// doubles 8 with 4 either way.
template <class T> VectorAdditions perElement(std::array<const char*, 4> ofThreeToSix, bool array) {
    return {ofThreeToSix, single<T> && array ? 4u : 8u, single<T> && !array ? 8u : 4u};
}

// `arrays` counts the operands that are arrays: 0 for dotVv, 1 for dotVav, 2 for dotVava. The
// cases are tried in turn, so a later line holds only for what the earlier ones let pass: from the
// line with `partials` on, some elements lie apart.
template <class T, As as> VectorAdditions dotAdditions(int arrays, bool adjacent) {
    if (as == As::perElement) return perElement<T>(leftToRight, arrays);
    // Two doubles at a time: even and odd terms gather in sums of their own. Of five terms, the
    // last is added after both have met.
    if (adjacent && !single<T>) return {{"0+1+2", "(0+2)+(1+3)", "((0+2)+(1+3))+4", "(0+(2+4))+(1+(3+5))"}, 8, 8};
    if (adjacent && arrays == 1) return {{"0+1+2", "(0+1)+(2+3)", "0+1+2+3+4", "0+1+2+3+4+5"}, 8, 8};
    if (adjacent) return {leftToRight, 8, 8};
    // Four partial sums are for doubles of arrays; floats, and doubles of a single pair of
    // vectors, have eight.
    const size_t partials = arrays && !single<T> ? 4 : 8;
    if (arrays == 0) return {{"1+2+0", "3+1+2+0", "4+2+3+0+1", "5+3+4+0+1+2"}, 8, partials};
    if (arrays == 2) return {{"0+1+2", "3+0+1+2", "4+0+1+2+3", "5+0+1+2+3+4"}, 8, partials};
    if (as == As::standard) return {{"0+1+2", "3+0+1+2", "3+4+0+1+2", "4+5+0+1+2+3"}, 8, partials};
    return {{"1+2+0", "2+3+1+0", "3+4+2+0+1", "4+5+3+0+1+2"}, 8, partials};
}
// `inGroup` matters in the last line alone: for five adjacent floats, a member in a whole group of
// four adds (0+2)+(1+3)+4, one behind the groups (0+1)+(2+3)+4.
template <class T, As as> VectorAdditions normAdditions(bool array, bool adjacent, bool inGroup) {
    VectorAdditions additions = {{"0+1+2", "3+0+1+2", "4+0+1+2+3", "5+0+1+2+3+4"}, 8, 8};
    if (as == As::perElement) return perElement<T>(additions.ofThreeToSix, array);
    // Changes the partial sums and keeps the written orders, so it shows from seven elements on,
    // or below three.
    if (!adjacent && array && as == As::perObject && !single<T>) additions.partials = 4;
    if (!adjacent) return additions;
    if (!single<T>) return {{"0+2+1", "(0+2)+(1+3)", "(0+2+4)+(1+3)", "(0+2+4)+(1+3+5)"}, 8, 8};
    if (!array) return {{"0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4", "(0+1)+(2+3)+(4+5)"}, 8, 8};
    return {{"0+1+2", "0+1+2+3", inGroup ? "(0+2)+(1+3)+4" : "(0+1)+(2+3)+4", "(0+2+4)+(1+3+5)"}, 8, 8};
}

// Calls test(length, gaps, other gaps); vectors of adjacent elements come aligned to 16 bytes, without gaps, and off any alignment.
template <class Test> void forVectors(const Test& test) {
    // One and two elements go to inSteps, three to six have written orders, and from seven on
    // inSteps takes over again: 8 is one whole step, 9 and 11 leave a rest, and 21 is two steps
    // and five behind them.
    for (int length : {1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 21}) {
        // -length & 3 fills a vector up to a multiple of four elements: a length of 5 gets 3 more,
        // a length of 8 none.
        const Gaps aligned = {.object = -length & 3}, gapless, odd = {.object = 1, .shift = 1}, spaced = {.elem = 1};
        for (auto [first, second] :
             {std::pair{aligned, aligned}, {gapless, gapless}, {odd, aligned}, {aligned, odd}, {spaced, spaced}, {gapless, spaced}}) {
            SCOPED_TRACE(testing::Message() << "length " << length << ", " << first << " and " << second);
            test(length, first, second);
        }
    }
}

TEST(DotProduct, AddsInItsOrder) {
    everywhere([]<class T, As as>() {
        forVectors([](int length, Gaps gaps1, Gaps gaps2) {
            Terms<T, as, Kind::vectors> src1(1, length, count, gaps1), src2(1, length, count, gaps2);
            Terms<T, as, Kind::vector> one(1, length, 1, gaps2);
            // One vector with gaps is enough to lose the order for adjacent elements, which the
            // pair of gapless and spaced vectors checks.
            const bool adjacent = !gaps1.elem && !gaps2.elem;
            // The products as the sums take them. Each is stored as a T and so rounded before any
            // addition. `with` may be an array or a single vector, whose only member is 0.
            const auto products = [&](int k, const auto& with, int l) {
                std::vector<T> terms;
                for (int j = 0; j < length; ++j) terms.push_back(src1(k, 0, j) * with(l, 0, j));
                return terms;
            };
            // One element more than there are members: the 99 behind the results must survive the
            // call.
            std::vector<T> dst(count + 1, 99);
            ASSERT_EQ(call(dotVav, src1, one, dst.data(), length, count), vmkmOk);
            // Compared as bits, since numbers that compare equal can still differ in the sign of a
            // zero.
            for (int k = 0; k < count; ++k) EXPECT_EQ(bits(dst[k]), bits(dotAdditions<T, as>(1, adjacent).sum(products(k, one, 0)))) << k;
            EXPECT_EQ(dst[count], 99);

            // Five members are the fewest for which the order of aligned vectors is expected, and
            // four are one too few. Five also leave a member behind the first group.
            for (const int members : {count, 5, 4}) {
                dst.assign(count + 1, 99);
                ASSERT_EQ(call(dotVava, src1, src2, dst.data(), length, members), vmkmOk);
                // Looks at the distances between vectors, not at where the first one lies.
                const bool aligned = members >= 5 && src1.objStride % 16 == 0 && src2.objStride % 16 == 0;
                for (int k = 0; k < members; ++k) {
                    VectorAdditions additions = dotAdditions<T, as>(2, adjacent);
                    // Aligned standard floats have orders of their own. Three elements are added
                    // as 0+2+1 within whole groups of four members and as 0+1+2 behind them: of 31
                    // members the last three, of five the last one.
                    if (single<T> && as == As::standard && adjacent && aligned)
                        additions.ofThreeToSix = {k < members / 4 * 4 ? "0+2+1" : "0+1+2", "(0+1)+(2+3)", "(0+1)+(2+3)+4",
                                                  "(0+1)+(2+3)+(4+5)"};
                    EXPECT_EQ(bits(dst[k]), bits(additions.sum(products(k, src2, k)))) << k << " of " << members;
                }
                EXPECT_EQ(dst[members], 99);
            }

            // Single calls are checked with the same numbers: each member is copied in turn to an
            // object with the same gaps. Their orders differ from those of arrays, as 0 operands
            // are arrays here.
            Objects<T, as, Kind::vector> other(1, length, 1, gaps1);
            for (int k = 0; k < count; ++k) {
                copyMember(other, src1, k);
                ASSERT_EQ(call(dotVv, other, one, dst.data(), length), vmkmOk);
                EXPECT_EQ(bits(dst[0]), bits(dotAdditions<T, as>(0, adjacent).sum(products(k, one, 0)))) << k;
            }
        });
    });
}

TEST(DotProduct, OfZerosIsNegativeOnlyWhereTheSumStartsWithATerm) {
    everywhere([]<class T, As as>() {
        for (int length = 1; length <= 8; ++length)
            for (int gap : {0, 1}) {
                // Hides the outer count. Five members are one group of four and one behind it.
                const int count = 5;
                Objects<T, as, Kind::vectors> ones(1, length, count, {.elem = gap});
                Objects<T, as, Kind::vector> zeros(1, length, 1, {.elem = gap});
                for (int j = 0; j < length; ++j) {
                    zeros.set(0, 0, j, -T{0});
                    for (int k = 0; k < count; ++k) ones.set(k, 0, j, 1);
                }
                T dst[count];
                ASSERT_EQ(call(dotVav, ones, zeros, dst, length, count), vmkmOk);
                // Every product is -0. A sum that starts with a term stays -0, but 0 + -0 is +0,
                // so lengths that start from a zero partial sum lose the sign: 1, 2, 7 and 8 here.
                for (T dot : dst) EXPECT_EQ(std::signbit(dot), length >= 3 && length <= 6) << length;
            }
    });
}

TEST(L2Norm, AddsInItsOrder) {
    everywhere([]<class T, As as>() {
        forVectors([](int length, Gaps gaps, Gaps) {
            Terms<T, as, Kind::vectors> src(1, length, count, gaps);
            Objects<T, as, Kind::vector> one(1, length, 1, gaps);
            const auto squares = [&](int k) {
                std::vector<T> terms;
                for (int j = 0; j < length; ++j) terms.push_back(src(k, 0, j) * src(k, 0, j));
                return terms;
            };
            std::vector<T> dst(count + 1, 99);
            ASSERT_EQ(call(normVa, src, dst.data(), length, count), vmkmOk);
            // The root is taken of the sum in T, and the place of the member is passed on because
            // it can change the order.
            for (int k = 0; k < count; ++k)
                EXPECT_EQ(bits(dst[k]), bits(std::sqrt(normAdditions<T, as>(true, !gaps.elem, k < count / 4 * 4).sum(squares(k))))) << k;
            EXPECT_EQ(dst[count], 99);

            for (int k = 0; k < count; ++k) {
                copyMember(one, src, k);
                ASSERT_EQ(call(normV, one, dst.data(), length), vmkmOk);
                // The place in a group means nothing for one vector, hence the last false.
                EXPECT_EQ(bits(dst[0]), bits(std::sqrt(normAdditions<T, as>(false, !gaps.elem, false).sum(squares(k))))) << k;
            }
        });
    });
}

// ---- Matrices

const Gaps matrixGaps[] = {{}, {.row = 1, .shift = 1}, {.row = 2, .object = 4}, {.elem = 1}, {.elem = 1, .row = 1}};

TEST(Trace, AddsInItsOrder) {
    everywhere([]<class T, As as>() {
        for (int order : {1, 2, 3, 4, 5, 6, 7, 9})
            for (const Gaps& gaps : matrixGaps) {
                Terms<T, as, Kind::matrices> src(order, order, count, gaps);
                Objects<T, as, Kind::matrix> one(order, order, 1, gaps);
                const auto sum = [&](int k) {
                    std::vector<T> diagonal;
                    for (int i = 0; i < order; ++i) diagonal.push_back(src(k, i, i));
                    // Elements apart are added from the second or a later one: the diagonal of a 4
                    // x 4 matrix as ((2+3)+1)+0. Descriptions per element keep to left to right,
                    // whatever the gaps.
                    if (gaps.elem && as != As::perElement)
                        return VectorAdditions{{"1+2+0", "2+3+1+0", "3+4+2+0+1", "4+5+3+0+1+2"}, oneByOne}.sum(diagonal);
                    return VectorAdditions{leftToRight, oneByOne}.sum(diagonal);
                };
                std::vector<T> dst(count + 1, 99);
                ASSERT_EQ(call(traceMa, src, order, dst.data(), count), vmkmOk);
                for (int k = 0; k < count; ++k) EXPECT_EQ(bits(dst[k]), bits(sum(k))) << k << " of order " << order;
                EXPECT_EQ(dst[count], 99);
                for (int k = 0; k < count; ++k) {
                    copyMember(one, src, k);
                    ASSERT_EQ(call(traceM, one, order, dst.data()), vmkmOk);
                    EXPECT_EQ(bits(dst[0]), bits(sum(k))) << k << " of order " << order;
                }
            }
    });
}

// The squares of a matrix in rows, and how its elements lie.
template <class T> struct Squares {
    // Row after row without gaps, whatever the matrix in memory looks like: element (i, j) is at i
    // * width + j.
    std::vector<T> all;
    int width, height;
    // `adjacent` is about elements within a row, `gapless` about the rows: elements may lie apart
    // while no further gap separates the rows.
    bool adjacent, gapless;

    std::vector<T> row(int i) const { return {all.begin() + i * width, all.begin() + (i + 1) * width}; }
    // The stretches that are added without a break. A gapless matrix of 3 rows of 4 is one run of
    // 12, one with row gaps is three runs of 4. Rests are therefore counted per matrix or per row.
    std::vector<std::vector<T>> runs() const {
        if (gapless) return {all};
        std::vector<std::vector<T>> rows;
        for (int i = 0; i < height; ++i) rows.push_back(row(i));
        return rows;
    }
    // Columns, each added up in one order, then the columns in another.
    T columns(const char* down, const char* across) const {
        std::vector<T> sums;
        for (int j = 0; j < width; ++j) {
            std::vector<T> column;
            for (int i = 0; i < height; ++i) column.push_back(all[i * width + j]);
            sums.push_back(added(down, column));
        }
        return added(across, sums);
    }
    // Partial sums that go on from run to run.
    T continued(size_t step, const char* fold) const {
        std::vector<T> partial(single<T> ? 4 : 2);
        for (const auto& run : runs())
            for (size_t j = 0; j < run.size(); ++j) partial[j < run.size() / step * step ? j % partial.size() : 0] += run[j];
        return added(fold, partial);
    }
    // Adds neighbours first, across the ends of rows too: in a 3 x 3 matrix the second pair is the
    // last element of row 0 and the first of row 1. The ninth square has no partner and is added
    // at the end.
    T pairs(size_t step, size_t partials) const {
        std::vector<T> sums;
        for (size_t e = 0; e + 1 < all.size(); e += 2) sums.push_back(all[e] + all[e + 1]);
        const T sum = inSteps(step, partials, sums);
        return all.size() % 2 ? sum + all.back() : sum;
    }
};

template <class T, As as> T frobNormSum(const Squares<T>& q) {
    // The order of a square matrix, or 0, which matches none of the cases for square ones.
    const int n = q.width == q.height ? q.width : 0;
    if (as == As::perElement) return q.pairs(8, single<T> ? 8 : 4);
    if (!single<T>) {
        T sum = 0;
        // Each row starts from the sum so far instead of a new zero, so the rests of the rows are
        // added between them.
        for (int i = 0; i < q.height; ++i) sum = inSteps(8, 8, q.row(i), sum);
        return sum;
    }
    if (n == 2) return added("(0+1)+(2+3)", q.all);
    if (n == 3) return q.columns("0+1+2", "0+1+2");
    if (n == 4) return q.adjacent ? q.columns("(0+1)+(2+3)", "(0+2)+(1+3)") : q.columns("0+1+2+3", "(0+1)+(2+3)");
    if (n == 5 && q.adjacent) return q.columns("(0+1)+(2+3)+4", "(0+2)+(1+3)+4");
    // Four sums that begin as columns 0 to 3. The last column is shared out: its elements in rows
    // 0, 2 and 4 (4, e, o) go to the first sum, those in rows 1 and 3 (9, j) to the second.
    if (n == 5) return added("((0+5+4+a+f+e+k+o)+(1+6+9+b+g+j+l))+((2+7+c+h+m)+(3+8+d+i+n))", q.all);
    return q.continued(8, q.adjacent ? "(0+2)+(1+3)" : "(0+1)+(2+3)");
}

// For members of arrays in the standard description with adjacent elements. `inGroup` changes the
// order of 3 x 3 matrices in both types and of 4 x 4 floats; `aligned` that of 6 x 6 floats.
template <class T> T frobNormSumOfAdjacent(const Squares<T>& q, bool inGroup, bool aligned) {
    const int n = q.width == q.height ? q.width : 0;
    if (single<T>) {
        if (n == 3) return inGroup ? added("(((0+1)+8)+(2+3))+((4+5)+(6+7))", q.all) : q.columns("0+1+2", "0+1+2");
        if (n == 4) return q.columns("(0+1)+(2+3)", inGroup ? "(0+1)+(2+3)" : "(0+2)+(1+3)");
        if (n == 5) return q.columns("(0+1)+(2+3)+4", "(0+2)+(1+3)+4");
        if (n == 6) {
            const auto column = [&](int j, const char* additions) {
                return added(additions, std::vector<T>{q.all[j], q.all[6 + j], q.all[12 + j], q.all[18 + j], q.all[24 + j], q.all[30 + j]});
            };
            // The last two columns are added in halves: p from rows 0, 2 and 4, q from rows 1, 3
            // and 5.
            const T p4 = column(4, "0+2+4"), p5 = column(5, "0+2+4"), q4 = column(4, "1+3+5"), q5 = column(5, "1+3+5");
            // Alignment changes both the order down the first four columns and where the halves
            // join: unaligned, each half joins one of these columns before the columns meet.
            const char* down = aligned ? "((0+1)+(2+3))+(4+5)" : "((0+1)+5)+((2+3)+4)";
            const T c[] = {column(0, down), column(1, down), column(2, down), column(3, down)};
            if (aligned) return ((c[0] + c[2]) + (c[1] + c[3])) + ((p4 + q4) + (p5 + q5));
            return ((c[0] + p4) + (c[2] + q4)) + ((c[1] + p5) + (c[3] + q5));
        }
        return q.continued(8, "(0+2)+(1+3)");
    }
    if (n == 3) return inGroup ? added("(((0+1)+8)+(2+5))+((3+4)+(6+7))", q.all) : q.columns("0+1+2", "0+2+1");
    if (n == 4) return added("(((0+2)+(4+6))+((8+a)+(c+e)))+(((1+3)+(5+7))+((9+b)+(d+f)))", q.all);
    if (n == 5) return q.columns("(0+1)+(2+3)+4", "(0+1)+(2+3)+4");
    if (n == 6) {
        std::vector<T> halves[2];
        // Six is even, so the parity of an element's index is that of its column: one half holds
        // columns 0, 2 and 4, the other 1, 3 and 5. Each has 18 squares, named 0 to h.
        for (int e = 0; e < 36; ++e) halves[e % 2].push_back(q.all[e]);
        const char* additions = "((((0+1)+(2+3))+(g+h))+((4+5)+(6+7)))+(((8+9)+(a+b))+((c+d)+(e+f)))";
        return added(additions, halves[0]) + added(additions, halves[1]);
    }
    return q.continued(4, "0+1");
}

template <class T, As as> T frobNormSumOfOthers(const Squares<T>& q) {
    // Except in descriptions per element, the second and third rows start with their diagonal
    // elements: 4 before 3 and 5, 8 before 6 and 7.
    if (q.width == 3 && q.height == 3) return added(as == As::perElement ? "0+1+2+3+4+5+6+7+8" : "0+1+2+4+3+5+8+6+7", q.all);
    constexpr int lanes = 16 / sizeof(T);
    if (as == As::perElement) return q.pairs(lanes, lanes);

    constexpr bool ownCases = as == As::perObject && !single<T>;  // where elements are not adjacent
    T t = 0;
    int i = 0;
    if (q.width >= 4 && q.width <= 6) {
        // Adds a row to a sum one element at a time. With lastFirst, the row is turned by one
        // place: five elements are added as 4, 0, 1, 2, 3. `row` is a copy, so turning it leaves
        // the matrix alone.
        const auto onto = [&](T sum, std::vector<T> row, bool lastFirst) {
            if (lastFirst) std::rotate(row.begin(), row.end() - 1, row.end());
            for (T square : row) sum += square;
            return sum;
        };
        // Gapless rows of five or six start with their last element; rows of four do so for
        // doubles per object that lie apart.
        const bool lastFirst = q.gapless && (q.width > 4 || (ownCases && !q.adjacent));
        if (q.adjacent && q.height >= lanes) {
            std::vector<T> partial(lanes);
            // Whole rows are dealt out to as many partial sums as a register has elements. Of nine
            // rows of floats, rows 0 to 7 go to four sums, and `i` stays at 8 for the loop below.
            for (; i < q.height / lanes * lanes; ++i) partial[i % lanes] += onto(0, q.row(i), lastFirst);
            t = folded(partial);
        }
        // (a+b+c+d) added to t is not t+a+b+c+d: gapless rows that keep their order are summed
        // first, others are added to t element by element.
        for (; i < q.height; ++i) t = q.gapless && !lastFirst ? t + onto(0, q.row(i), false) : onto(t, q.row(i), lastFirst);
        return t;
    }
    if (q.width == 3 && ownCases && !q.adjacent) {
        // Even and odd rows gather apart. An odd row is summed first; an even one only if the
        // matrix is gapless. With an odd number of rows, the last is added to the total one
        // element at a time.
        T even = 0, odd = 0;
        for (; i + 1 < q.height; i += 2) {
            const auto a = q.row(i), b = q.row(i + 1);
            even = q.gapless ? even + (a[0] + a[1] + a[2]) : even + a[0] + a[1] + a[2];
            odd = odd + (b[0] + b[1] + b[2]);
        }
        t = even + odd;
        return i < q.height ? t + q.row(i)[0] + q.row(i)[1] + q.row(i)[2] : t;
    }
    for (const auto& run : q.runs()) {
        if (!q.adjacent) {
            t = inSteps(8, single<T> ? 8 : 4, run, t);
        } else if (const size_t wide = run.size() / (8 * lanes) * 8 * lanes) {
            // Blocks of 32 floats or 16 doubles come first, then the rest in single registers,
            // going on from the same sum. A run of 41 floats is 32 and 9. Runs shorter than a
            // block are added one by one.
            t = inSteps<T>(8 * lanes, 8 * lanes, {run.begin(), run.begin() + wide}, t);
            t = inSteps<T>(lanes, lanes, {run.begin() + wide, run.end()}, t);
        } else {
            for (T square : run) t += square;
        }
    }
    return t;
}

TEST(FrobNorm, AddsInItsOrder) {
    struct Size {
        int width, height;
    };
    // Sizes for whole blocks and a rest: with row gaps, 19 doubles are 16 and 3, and 41 floats are
    // 32 and 9. The loops below stay at nine columns, where only a gapless matrix can fill a
    // block.
    std::vector<Size> sizes = {{19, 4}, {41, 3}};
    for (int width = 1; width <= 9; ++width)
        for (int height = 1; height <= 9; ++height) sizes.push_back({width, height});
    everywhere([&]<class T, As as>() {
        for (auto [width, height] : sizes)
            for (const Gaps& gaps : matrixGaps) {
                SCOPED_TRACE(testing::Message() << width << " x " << height << ", " << gaps);
                Terms<T, as, Kind::matrices> src(height, width, count, gaps);
                Objects<T, as, Kind::matrix> one(height, width, 1, gaps);
                const auto squares = [&](int k) {
                    Squares<T> q = {{}, width, height, !gaps.elem, !gaps.row};
                    for (int i = 0; i < height; ++i)
                        for (int j = 0; j < width; ++j) q.all.push_back(src(k, i, j) * src(k, i, j));
                    return q;
                };
                std::vector<T> dst(count + 1, 99);
                ASSERT_EQ(call(frobNormMa, src, width, height, dst.data(), count), vmkmOk);
                // Rows must keep the alignment as well as members, since one stride can be a
                // multiple of 16 bytes without the other.
                const bool aligned = src.objStride % 16 == 0 && src.rowStride % 16 == 0;
                constexpr int lanes = 16 / sizeof(T), inGroups = count / lanes * lanes;
                for (int k = 0; k < count; ++k) {
                    const Squares<T> q = squares(k);
                    // Picks the table of orders: standard descriptions with adjacent elements have
                    // one, everything else in arrays the other. Single matrices below use a third.
                    const bool known = as == As::standard && q.adjacent;
                    const T sum = known ? frobNormSumOfAdjacent(q, k < inGroups, aligned) : frobNormSumOfOthers<T, as>(q);
                    EXPECT_EQ(bits(dst[k]), bits(std::sqrt(sum))) << k;
                }
                EXPECT_EQ(dst[count], 99);
                for (int k = 0; k < count; ++k) {
                    copyMember(one, src, k);
                    ASSERT_EQ(call(frobNormM, one, width, height, dst.data()), vmkmOk);
                    EXPECT_EQ(bits(dst[0]), bits(std::sqrt(frobNormSum<T, as>(squares(k))))) << k;
                }
            }
    });
}

// Columns of adjacent elements, and members within each other, are read in whole registers: the bits are those of elements that lie apart.
TEST(FrobNorm, OfColumnsHasTheBitsOfElementsApart) {
    everywhere([]<class T, As as>() {
        if constexpr (as != As::perElement)
            for (int width = 1; width <= 10; ++width)
                for (int height = 1; height <= 10; ++height) {
                    SCOPED_TRACE(testing::Message() << width << " x " << height);
                    Terms<T, as, Kind::matrices> apart(height, width, count, {.elem = 1, .row = 1});
                    // Holds the transposed matrix, `width` rows of `height` adjacent elements, so
                    // that with its strides exchanged it reads as the matrix in `apart`, with
                    // adjacent elements down the columns.
                    Objects<T, as, Kind::matrices> transposed(width, height, count, {.row = 1});
                    fill(transposed, [&](int k, int j, int i) { return apart(k, i, j); });
                    std::vector<T> expected(count), dst(count);
                    ASSERT_EQ(call(frobNormMa, apart, width, height, expected.data(), count), vmkmOk);
                    auto columns = transposed.args();
                    std::swap(std::get<2>(columns), std::get<3>(columns));  // the strides of rows and elements
                    const auto norms = [&](auto... matrices) {
                        return frobNormMa.get<T, as>()(matrices..., width, height, dst.data(), count);
                    };
                    ASSERT_EQ(std::apply(norms, columns), vmkmOk);
                    EXPECT_EQ(dst, expected);
                }
    });
}
TEST(Reductions, OfVectorsWithinEachOtherHaveTheBitsOfVectorsApart) {
    inBothTypes([]<class T>() {
        for (int length = 2; length <= 17; ++length) {
            SCOPED_TRACE(length);
            Terms<T, As::standard, Kind::vectors> apart(1, length, count, {.elem = 1});
            // Exchanging the two strides in the calls below makes neighbours in memory belong to
            // different vectors.
            Objects<T, As::standard, Kind::vectors> within(1, count, length);  // element k of vector j is element j of vector k
            Objects<T, As::standard, Kind::vector> one(1, length, 1, {.elem = 1});
            fill(within, [&](int j, int, int k) { return apart(k, 0, j); });
            // Runs one function on both layouts of the first operand, with the same second
            // operand, if any, so that a difference can come only from how the first is read.
            const auto expectSame = [&](const auto& functions, const auto&... second) {
                const auto function = functions.template get<T, As::standard>();
                const auto reduced = [&](auto& vectors, int objStride, int elemStride) {
                    std::vector<T> dst(count);
                    const T* first = std::get<0>(vectors.args());
                    EXPECT_EQ(vmkmOk, function(first, objStride, elemStride, second..., dst.data(), length, count));
                    return dst;
                };
                EXPECT_EQ(reduced(within, within.elemStride, within.objStride), reduced(apart, apart.objStride, apart.elemStride));
            };
            expectSame(normVa);
            expectSame(dotVav, std::get<0>(one.args()), one.elemStride);
            expectSame(dotVava, std::get<0>(within.args()), within.elemStride, within.objStride);
        }
    });
}

// ---- Threads and arguments

// Some orders depend on a member's place in the array, which must not become its place in a thread's part.
TEST(Reductions, GiveTheSameBitsOnAnyNumberOfThreads) {
    everywhere([]<class T, As as>() {
        // Both counts leave 3 behind groups of four and 1 behind pairs, so the last members have
        // the order of those behind the groups.
        for (const int count : {511, 120003}) {  // slices of many members begin at whole groups anyway
            Terms<T, as, Kind::matrices> matrices(3, 3, count);
            // A gap of one makes vectors of three fill four elements, which gives floats the
            // aligned order of dotVava.
            Terms<T, as, Kind::vectors> aligned(1, 3, count, {.object = 1}), five(1, 5, count);
            // A quarter for each of the four reductions, so that one comparison covers them.
            std::vector<T> dst(4 * count);
            const auto reduce = [&] {
                call(frobNormMa, matrices, 3, 3, &dst[0], count);
                call(dotVava, aligned, aligned, &dst[count], 3, count);
                call(normVa, five, &dst[2 * count], 5, count);
                call(traceMa, matrices, 3, &dst[3 * count], count);
            };
            expectSameOnSeveralThreads(reduce, dst);
        }
    });
}

// In elements: of floats and doubles, adjacent and apart.
using Limits = std::array<std::array<int, 2>, 2>;

TEST(Reductions, StayOnTheirThreadUpToTheirLimits) {
    everywhere([]<class T, As as>() {
        const auto ofDescription = [](const Limits& standard, const Limits& perObject, const Limits& perElement) {
            // Picks by description, then by type; the gap of the loop below is the last index.
            // Standard floats with a gap have a limit of 2620.
            const Limits& limits = as == As::standard ? standard : as == As::perObject ? perObject : perElement;
            return limits[!single<T>];
        };
        const auto dot = ofDescription({{{5000, 2620}, {3500, 2000}}}, {{{2400, 2400}, {4200, 3300}}}, {{{2400, 2400}, {2000, 2000}}});
        const auto frob = ofDescription({{{2500, 1800}, {1800, 1500}}}, {{{1600, 1600}, {1600, 1600}}}, {{{1500, 1500}, {2500, 2500}}});
        for (const int gap : {0, 1}) {
            // Enough for the largest count tried: a limit of 5000 elements gives 5000 / 2 - 1 =
            // 2499 members, and one more.
            const int most = 2500;
            Objects<T, as, Kind::vectors> vectors(1, 2, most, {.elem = gap});
            Objects<T, as, Kind::vector> one(1, 2, 1, {.elem = gap});
            Objects<T, as, Kind::matrices> matrices(2, 2, most, {.elem = gap});
            std::vector<T> dst(most);
            // At the limit nobody may ask for the number of threads; one member more must ask
            // exactly once.
            const auto expectLimit = [&](int members, const auto& reduce) {
                for (const int count : {members, members + 1})
                    EXPECT_EQ(questionsForThreads([&] { ASSERT_EQ(reduce(count), vmkmOk); }), count > members) << count << ", gap " << gap;
            };
            // The divisor is what a member adds to the work: 2 elements here, 4 for two vectors or
            // a whole matrix, 2 for a diagonal. The vector that all members share counts like a
            // member, hence the - 1.
            expectLimit(dot[gap] / 2 - 1, [&](int count) { return call(dotVav, vectors, one, dst.data(), 2, count); });
            expectLimit(dot[gap] / 4, [&](int count) { return call(dotVava, vectors, vectors, dst.data(), 2, count); });
            expectLimit(1500 / 2, [&](int count) { return call(normVa, vectors, dst.data(), 2, count); });
            expectLimit(3600 / 2, [&](int count) { return call(traceMa, matrices, 2, dst.data(), count); });
            expectLimit(frob[gap] / 4, [&](int count) { return call(frobNormMa, matrices, 2, 2, dst.data(), count); });
        }
    });
}

TEST(Reductions, ReportTheFirstFault) {
    expectChecksOfAll(dotVv, dotVav, dotVava, normV, normVa, traceM, traceMa, frobNormM, frobNormMa);
    everywhere([]<class T, As as>() {
        T dst[1];
        const auto at = [&](bool good) { return good ? dst : nullptr; };
        Objects<T, as, Kind::vectors> vectors(1, 1, 1), others(1, 1, 1);
        Objects<T, as, Kind::matrices> matrices(1, 1, 1);
        Objects<T, as, Kind::vector> vector(1, 1, 1), other(1, 1, 1);
        Objects<T, as, Kind::matrix> matrix(1, 1, 1);
        // `d` tells whether the destination is given, `n` is the size and `count` the number of
        // members: these are what expectFaultsInOrder varies besides the objects. Functions for
        // single objects ignore the count.
        const auto dotWithOne = [&](bool d, int n, int count) { return call(dotVav, vectors, vector, at(d), n, count); };
        expectFaultsInOrder(dotWithOne, vectors);
        expectFaultsInOrder(dotWithOne, vector);
        expectFaultsInOrder([&](bool d, int n, int count) { return call(dotVava, vectors, others, at(d), n, count); }, vectors, others);
        expectFaultsInOrder([&](bool d, int n, int count) { return call(normVa, vectors, at(d), n, count); }, vectors);
        expectFaultsInOrder([&](bool d, int n, int count) { return call(traceMa, matrices, n, at(d), count); }, matrices);
        expectFaultsInOrder([&](bool d, int n, int count) { return call(frobNormMa, matrices, 1, n, at(d), count); }, matrices);

        expectFaultsInOrder([&](bool d, int n, int) { return call(dotVv, vector, other, at(d), n); }, vector, other);
        expectFaultsInOrder([&](bool d, int n, int) { return call(normV, vector, at(d), n); }, vector);
        expectFaultsInOrder([&](bool d, int n, int) { return call(traceM, matrix, n, at(d)); }, matrix);
        expectFaultsInOrder([&](bool d, int n, int) { return call(frobNormM, matrix, 1, n, at(d)); }, matrix);
    });
}

}  // namespace
