// Copying, extracting, transposing, identity matrices.
#include <unistd.h>

#include <csignal>
#include <numeric>
#include <string>

#include "core.h"
#include "faults.h"
#include "objects.h"

namespace {

// That the elements are as expected, and nothing else has changed.
template <class Moved, class Expected> void expectMoved(Moved& moved, const Expected& expected) {
    expectElements(moved, expected);
    EXPECT_TRUE(moved.gapsUntouched());
}

// Width comes first here, as in the library's calls, while Objects is built from rows first: a
// Size of {3, 5, 4} becomes Objects(5, 3, 4). Tests of single matrices or vectors ignore the
// count.
struct Size {
    int width, height, count;
};
const Size sizes[] = {{3, 3, 5}, {4, 4, 5},   {5, 5, 3}, {6, 6, 3}, {1, 1, 2},  {1, 9, 2},  {9, 1, 2},   {3, 5, 4}, {7, 4, 3},
                      {9, 6, 2}, {37, 70, 2}, {2, 2, 5}, {8, 7, 3}, {13, 1, 3}, {17, 1, 2}, {3, 3, 300}, {6, 7, 99}};
// inLayouts names a layout in its messages by its index in this array, so 0 stands for gapless and
// 4 for inPlanes.
const Gaps gapless = {}, layouts[] = {gapless, {.row = 1, .shift = 1}, {.object = 2}, {.elem = 1}, inPlanes};

// Calls `test(source gaps, destination gaps, size)` for each size, with rows of adjacent elements and with others, and for every small
// size, many of which have kernels of their own, without gaps.
template <class Test> void inLayouts(const Test& test) {
    // These 81 sizes run with one pair of layouts; the 17 sizes of the table below run with all 25
    // pairs, so a test is called 81 + 425 = 506 times.
    for (int width = 1; width <= 9; ++width)
        for (int height = 1; height <= 9; ++height) {
            SCOPED_TRACE(testing::Message() << width << " x " << height);
            test(gapless, gapless, {width, height, 3});
        }
    for (const Size& size : sizes)
        for (const Gaps& src : layouts)
            for (const Gaps& dst : layouts) {
                // The indices come from subtracting addresses, so both loops must bind references
                // into `layouts`; a copy of the element would have an address outside the array.
                SCOPED_TRACE(testing::Message()
                             << size.width << " x " << size.height << ", layouts " << &src - layouts << ", " << &dst - layouts);
                test(src, dst, size);
            }
}

// Lists the nine functions by source, then by destination, each in the order S, L, P. The index in
// copy() relies on that order.
#define COPIES(name) std::make_tuple(name##_SS, name##_SL, name##_SP, name##_LS, name##_LL, name##_LP, name##_PS, name##_PL, name##_PP)
// Picks the function for a pair of descriptions at compile time. The index is from * 3 + to, so As
// has to number its values in the order S, L, P: from 1 to 2 gives 1 * 3 + 2 = 5, which is the _LP
// function.
template <class T, As from, As to, bool matrices> auto copy() {
    const auto pick = [](auto functions) { return std::get<static_cast<int>(from) * 3 + static_cast<int>(to)>(functions); };
    // The branches return different function types, which a deduced return type allows only
    // because if constexpr discards those not taken.
    if constexpr (matrices && single<T>) return pick(COPIES(vmkmCopy_ma_32f));
    else if constexpr (matrices) return pick(COPIES(vmkmCopy_ma_64f));
    else if constexpr (single<T>) return pick(COPIES(vmkmCopy_va_32f));
    else return pick(COPIES(vmkmCopy_va_64f));
}

template <class T, As from, As to> void copiesMatricesAndVectors() {
    expectChecks(copy<T, from, to, true>());
    expectChecks(copy<T, from, to, false>());
    inLayouts([](Gaps srcGaps, Gaps dstGaps, Size size) {
        const auto [width, height, count] = size;
        Objects<T, from, Kind::matrices> src(height, width, count, srcGaps);
        Objects<T, to, Kind::matrices> dst(height, width, count, dstGaps);
        // A failed ASSERT_EQ returns from this lambda alone, so the remaining sizes and layouts
        // are still tried.
        ASSERT_EQ(call(copy<T, from, to, true>(), src, dst, width, height, count), vmkmOk);
        // The source serves as the expected values: it can be asked for element (k, i, j) just
        // like the lambdas that other tests pass.
        expectMoved(dst, src);

        // Vectors are held as objects of a single row, and the vector functions therefore take a
        // width but no height.
        Objects<T, from, Kind::vectors> vectors(1, width, count, srcGaps);
        Objects<T, to, Kind::vectors> copies(1, width, count, dstGaps);
        ASSERT_EQ(call(copy<T, from, to, false>(), vectors, copies, width, count), vmkmOk);
        expectMoved(copies, vectors);
    });
}
TEST(Copy, BetweenAllDescriptions) {
    everywhere([]<class T, As from>() {
        copiesMatricesAndVectors<T, from, As::standard>();
        copiesMatricesAndVectors<T, from, As::perObject>();
        copiesMatricesAndVectors<T, from, As::perElement>();
    });
}

// Compares the library with a plain loop over members, rows and elements in which every write is
// seen by later reads. With one row of three adjacent elements, the source at index 0 and the
// destination at 1, the value 0 spreads to indices 1, 2 and 3. An implementation that loads
// several elements before it stores them must give the same result.
TEST(Copy, OverlappingOperandsAreCopiedInOrder) {
    constexpr int E = sizeof(float);
    // The generator starts from its fixed default seed, so a trial number in a failure message
    // leads to the same operands in the next run. Adding or reordering calls of below() changes
    // all later trials.
    std::minstd_rand random;
    const auto below = [&](int end) { return static_cast<int>(random() % end); };
    for (int trial = 0; trial < 10000; ++trial) {
        // The count is 1 to 12 or 32 to 43, so short and long arrays both occur.
        const int width = 1 + below(8), height = 1 + below(6), count = 1 + below(12) + (below(2) ? 31 : 0);
        struct Strides {
            int object, row, element;
        } s, d;
        // Strides are counted in elements here and multiplied by E for the call. The later choices
        // overwrite the earlier ones, and source and destination are chosen independently, so any
        // arrangement can meet any other.
        for (Strides* strides : {&s, &d}) {
            strides->element = below(4) ? 1 : 1 + below(3);
            strides->row = below(2) ? width : 1 + below(10);
            strides->object = below(2) ? width * height : 1 + below(50);
            if (below(2)) {  // column by column
                // With a height of 3, the elements of a row lie 3 apart and the rows 1 apart,
                // which packs the columns. Taking the earlier row stride instead leaves gaps
                // between columns or makes them overlap.
                strides->element = below(2) ? height : strides->row;
                strides->row = 1;
            }
            if (!below(3)) {  // element by element
                strides->object = 1 + below(2);
                // All members' copies of one element lie together. With a count of 4, an object
                // stride of 1 and a width of 2, elements are 4 apart and rows 8 or 9.
                strides->element = count * strides->object;
                strides->row = width * strides->element + below(2);
            }
        }
        // Enough for the farthest element: 43 members 2 apart, 6 rows 689 apart and 8 elements 86
        // apart reach 84 + 3445 + 602 = 4131, and the start adds up to 699, which makes 4830.
        // Larger ranges above need more memory here.
        std::vector<float> memory(8000);
        // Each float holds its own index, so a wrong value in a failure tells where it was read.
        // Floats represent integers of this size exactly.
        for (float& element : memory) element = static_cast<float>(&element - memory.data());
        std::vector<float> expected = memory;
        // Half of the starts fall within the first 12 elements, which makes close overlaps
        // frequent; the others spread over 700.
        const auto somewhere = [&] { return memory.data() + below(below(2) ? 12 : 700); };
        float *const src = somewhere(), *const dst = somewhere();
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < height; ++i)
                for (int j = 0; j < width; ++j)
                    expected[dst - memory.data() + k * d.object + i * d.row + j * d.element] =
                        expected[src - memory.data() + k * s.object + i * s.row + j * s.element];
        ASSERT_EQ(vmkmCopy_ma_32f_SS(src, s.object * E, s.row * E, s.element * E, dst, d.object * E, d.row * E, d.element * E, width,
                                     height, count),
                  vmkmOk);
        // The whole memory is compared, so a write outside the destination fails as well as a
        // wrong element.
        ASSERT_EQ(memory, expected) << "trial " << trial;
    }
}

// Runs of some 35 elements, of which some meet. One operand may have strides: its members are in planes, too, or in rows.
TEST(Copy, OverlappingPlanesAreCopiedInOrder) {
    constexpr int E = sizeof(float);
    std::minstd_rand random;
    const auto below = [&](int end) { return static_cast<int>(random() % end); };
    for (int trial = 0; trial < 3000; ++trial) {
        const int width = 1 + below(3), height = 1 + below(2), elements = width * height, count = 31 + below(9);
        // The farthest table entry starts at 1990 and its run ends by 2028. The strided operand
        // reaches 1990 + 38 + 5 * 40 = 2228 in planes and 1990 + 38 * 6 + 5 = 2223 in rows.
        std::vector<float> memory(2500);
        std::iota(memory.begin(), memory.end(), 0);
        std::vector<float> expected = memory;
        std::vector<float*> src, dst;
        // Starts are multiples of 10 while runs are 31 to 39 long, so two runs can be apart,
        // overlap in part or coincide, within one operand as well as between the two.
        for (auto* table : {&src, &dst})
            for (int e = 0; e < elements; ++e) table->push_back(memory.data() + 10 * below(200));

        const bool planes = below(2);
        // Planes are 40 apart, more than the largest count of 39, so the strided operand does not
        // overlap itself. In rows, members follow each other without gaps.
        const int object = planes ? 1 : elements, element = planes ? 40 : 1;
        float* const base = src[0];
        // Replays the copy on `expected`, member by member. Both arguments map (k, e) to an
        // address in `memory`, which is turned into an index, since the loop must read and write
        // `expected` alone.
        const auto copied = [&](const auto& from, const auto& to) {
            for (int k = 0; k < count; ++k)
                for (int e = 0; e < elements; ++e) expected[to(k, e) - memory.data()] = expected[from(k, e) - memory.data()];
        };
        const auto inTable = [](const auto& table) { return [&](int k, int e) { return table[e] + k; }; };
        const auto byStrides = [&](int k, int e) { return base + k * object + e * element; };
        const int which = below(3);
        if (which == 0) {
            copied(inTable(src), inTable(dst));
            vmkmCopy_ma_32f_PP(src.data(), 0, E, dst.data(), 0, E, width, height, count);
        } else if (which == 1) {
            copied(byStrides, inTable(dst));
            // The row stride of width * element puts element (i, j) at (i * width + j) * element,
            // the place that byStrides gives for e = i * width + j. For planes and a width of 3,
            // rows are 120 floats apart.
            vmkmCopy_ma_32f_SP(base, object * E, width * element * E, element * E, dst.data(), 0, E, width, height, count);
        } else {
            // Here the roles are exchanged: the table `dst` is read and the strided operand at
            // `base` is written.
            copied(inTable(dst), byStrides);
            vmkmCopy_ma_32f_PS(dst.data(), 0, E, base, object * E, width * element * E, element * E, width, height, count);
        }
        ASSERT_EQ(memory, expected) << "trial " << trial;

        for (int k = 0; k < count; ++k)  // of identity matrices, each row is complete before the next
            for (int i = 0; i < height; ++i) {
                for (int j = 0; j < width; ++j) expected[dst[i * width + j] + k - memory.data()] = 0;
                // A matrix taller than wide has rows without a diagonal element. With a width of 1
                // and a height of 2, row 1 would look up dst[2] in a table of two pointers.
                if (i < width) expected[dst[i * width + i] + k - memory.data()] = 1;
            }
        vmkmLoadIdentity_ma_32f_P(dst.data(), 0, E, width, height, count);
        ASSERT_EQ(memory, expected) << "identity, trial " << trial;
    }
}

TEST(Extract, AllKindsFromAllDescriptions) {
    const auto extracts = [](const auto& functions, auto src, bool transposed, auto... sizes) {
        // These are the sizes of the result. The source of a transposing function is built with
        // its sides exchanged, so its columns become the rows here.
        const int rows = transposed ? src.columns : src.rows, columns = transposed ? src.rows : src.columns;
        Objects<typename decltype(src)::Element, As::standard, Kind::matrices> dst(rows, columns, src.count);
        // Extracting functions write adjacent elements and take no strides for them, so of the
        // destination's arguments just the first, the pointer, is passed.
        ASSERT_EQ(call(functions, src, std::get<0>(dst.args()), sizes...), vmkmOk);
        expectMoved(dst, [&](int k, int i, int j) { return transposed ? src(k, j, i) : src(k, i, j); });
    };
    everywhere([&]<class T, As as>() {
        // The second layout has no use here, because the destination has no gaps.
        inLayouts([&](Gaps gaps, Gaps, Size size) {
            using Matrix = Objects<T, as, Kind::matrix>;
            using Matrices = Objects<T, as, Kind::matrices>;
            const auto [width, height, count] = size;
            extracts(VMKM_SINGLES(vmkmExtract_m), Matrix(height, width, 1, gaps), false, width, height);
            // The sizes passed are those of the result: the source has `width` rows and `height`
            // columns. The transposing functions tested further down take the sizes of the source
            // instead.
            extracts(VMKM_SINGLES(vmkmExtract_t), Matrix(width, height, 1, gaps), true, width, height);
            extracts(VMKM_SINGLES(vmkmExtract_v), Objects<T, as, Kind::vector>(1, width, 1, gaps), false, width);
            extracts(VMKM_ARRAYS(vmkmExtract_ma), Matrices(height, width, count, gaps), false, width, height, count);
            extracts(VMKM_ARRAYS(vmkmExtract_ta), Matrices(width, height, count, gaps), true, width, height, count);
            extracts(VMKM_ARRAYS(vmkmExtract_va), Objects<T, as, Kind::vectors>(1, width, count, gaps), false, width, count);
        });
    });
}

// All of them would take 40 GB: the pointers end soon, and by then the first elements must have been written.
float firstExtracted;
TEST(Extract, ElementsThat32BitsCannotCount) {
    const auto stops = [](const auto& extract) {
        // The handler reports through the exit code whether the first element had arrived.
        // std::signal takes a plain function pointer, so the lambda can capture nothing and the
        // destination has to be a global.
        const auto stop = [](int) { _exit(firstExtracted == 1 ? 0 : 1); };
        const float element = 1;
        const float* const table[] = {&element, nullptr};
        // The statement runs in a child process, so the handler is not installed in the test
        // program itself. A function that took the number of elements for zero would return
        // without a signal, and that fails the expectation too.
        EXPECT_EXIT((std::signal(SIGSEGV, stop), extract(table)), testing::ExitedWithCode(0), "");
    };
    // 2^16 * 2^16 is 2^32, which becomes 0 in 32 bits. The call below has 2^16 * 2^15 = 2^31
    // elements, one more than a signed 32-bit integer can hold.
    stops([](auto table) { vmkmExtract_m_32f_P(table, 0, &firstExtracted, 1 << 16, 1 << 16); });
    stops([](auto table) { vmkmExtract_ma_32f_P(table, 0, 4, &firstExtracted, 1 << 16, 1 << 15, 1); });
}

template <class T, As as> void transposes(Size size, Gaps srcGaps, Gaps dstGaps) {
    const auto [width, height, count] = size;
    // Passes the sizes of the source, columns first, between the two operands. `many` is empty for
    // a single matrix and holds the count for an array.
    const auto transpose = [&](const auto& functions, auto src, auto dst, auto... many) {
        ASSERT_EQ(call(functions, src, src.columns, src.rows, dst, many...), vmkmOk);
        expectMoved(dst, [&](int k, int i, int j) { return src(k, j, i); });
    };
    using Matrix = Objects<T, as, Kind::matrix>;
    using Matrices = Objects<T, as, Kind::matrices>;
    transpose(VMKM_SINGLES(vmkmTranspose_m), Matrix(height, width, 1, srcGaps), Matrix(width, height, 1, dstGaps));
    transpose(VMKM_ARRAYS(vmkmTranspose_ma), Matrices(height, width, count, srcGaps), Matrices(width, height, count, dstGaps), count);
}
TEST(Transpose, AllDescriptions) {
    everywhere([]<class T, As as>() { inLayouts([](Gaps src, Gaps dst, Size size) { transposes<T, as>(size, src, dst); }); });
}
TEST(Transpose, LargeMatricesPastTheCaches) {
    Core core({.cacheBytes = 1 << 20});
    for (const Gaps& gaps : {gapless, Gaps{.row = 1, .shift = 1}}) {
        // 1037 x 130 floats take 539,240 bytes, so source and destination together need 1,078,480,
        // slightly more than the 1,048,576 given to Core; 256 x 430 floats need 880,640 for both
        // and stay below.
        for (const Size& size : {Size{1037, 205, 2}, {1037, 130, 1}, {256, 430, 1}, {50, 49, 50}})
            transposes<float, As::standard>(size, gapless, gaps);
        transposes<double, As::standard>({1037, 1630, 1}, gapless, gaps);
    }
}

// The first element of all members, then the second one of all, and so on.
TEST(Transpose, BetweenRowsAndPlanes) {
    constexpr int E = sizeof(float), count = 300;
    for (const auto& [width, height] : {std::pair{3, 1}, {3, 5}, {4, 4}}) {
        const int elements = width * height;
        std::vector<float> src(elements * count), planes(src.size()), back(src.size()), expected(src.size());
        std::iota(src.begin(), src.end(), 0);
        // Element (i, j) of member k goes to row j, column i, in the plane of that element. For 3
        // x 5, member 7, row 1, column 2, source index 7 * 15 + 3 + 2 = 110 goes to (2 * 5 + 1) *
        // 300 + 7 = 3307.
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < height; ++i)
                for (int j = 0; j < width; ++j) expected[(j * height + i) * count + k] = src[k * elements + i * width + j];
        EXPECT_EQ(vmkmTranspose_ma_32f(src.data(), elements * E, width * E, E, width, height, planes.data(), E, height * count * E,
                                       count * E, count),
                  vmkmOk);
        EXPECT_EQ(planes, expected);
        // The way back swaps width and height, since the source is now the transposed matrix, and
        // must restore the original rows.
        EXPECT_EQ(vmkmTranspose_ma_32f(planes.data(), E, height * count * E, count * E, height, width, back.data(), elements * E, width * E,
                                       E, count),
                  vmkmOk);
        EXPECT_EQ(back, src);
    }
}

TEST(Transpose, AsksForTheCacheOnlyWhenItMatters) {
    constexpr int32_t E = sizeof(float), all = 1 << 18;
    std::vector<float> src(all), dst(all);
    std::vector<double> src64(all), dst64(all);
    const auto array = [&](int width, int height, int count) {
        return vmkmTranspose_ma_32f(src.data(), width * height * E, width * E, E, width, height, dst.data(), width * height * E, height * E,
                                    E, count);
    };
    const auto single = [&](int width, int height) {
        return vmkmTranspose_m_32f(src.data(), width * E, E, width, height, dst.data(), height * E, E);
    };
    const auto questions = [](const auto& transpose, int32_t cacheBytes = 1 << 30) {
        // A Core lives for just one call, and its count is read before it goes. The check of the
        // status is an EXPECT because ASSERT_EQ returns without a value, which this lambda cannot
        // do.
        Core core({.cacheBytes = cacheBytes});
        EXPECT_EQ(transpose(), vmkmOk);
        return core.cacheAsked;
    };
    // The number of elements does not decide for a single matrix: 128 x 300 has 38,400 and asks
    // nothing, while 129 x 129 has 16,641 and asks.
    EXPECT_EQ(questions([&] { return single(128, 300); }), 0);
    EXPECT_EQ(questions([&] { return single(129, 129); }), 1);
    // 8 x 8 x 256 is 16,384 elements, the most for which this shape is expected not to ask; one
    // more member brings the question. Arrays of 4 x 4 do not ask even with 160,000 elements.
    EXPECT_EQ(questions([&] { return array(8, 8, 256); }), 0);
    EXPECT_EQ(questions([&] { return array(8, 8, 257); }), 1);
    EXPECT_EQ(questions([&] { return array(4, 4, 10000); }), 0);
    EXPECT_EQ(questions([&] { return array(130, 130, 3); }), 1 + 3);  // for the array, then for each matrix
    // With so small a cache, the question for the array is the last one: the three matrices do not
    // ask again.
    EXPECT_EQ(questions([&] { return array(130, 130, 3); }, 1000), 1);
    EXPECT_EQ(questions([&] { return vmkmTranspose_m_64f(src64.data(), 2400, 8, 300, 300, dst64.data(), 2400, 8); }), 0);
}

TEST(LoadIdentity, AllDescriptions) {
    everywhere([]<class T, As as>() {
        inLayouts([](Gaps, Gaps gaps, Size size) {
            const auto [width, height, count] = size;
            Objects<T, as, Kind::matrices> dst(height, width, count, gaps);
            ASSERT_EQ(call(VMKM_ARRAYS(vmkmLoadIdentity_ma), dst, width, height, count), vmkmOk);
            expectMoved(dst, [](int, int i, int j) { return static_cast<T>(i == j); });
        });
    });
}
TEST(LoadIdentity, OverlappingRowsAreCompleteOneByOne) {
    std::vector<float> dst(10, 5);
    // Rows of 4 floats start 2 floats apart. Row 2 sets index 6, which row 3 clears before it sets
    // index 9; the one of row 1, at index 3, lies just before row 2 and stays.
    EXPECT_EQ(vmkmLoadIdentity_ma_32f(dst.data(), 0, 8, 4, 4, 4, 1), vmkmOk);
    EXPECT_EQ(dst, (std::vector<float>{1, 0, 0, 1, 0, 0, 0, 0, 0, 1}));
    dst.assign(23, 5);
    EXPECT_EQ(vmkmLoadIdentity_ma_32f(dst.data(), 0, 8, 4, 9, 8, 1), vmkmOk);
    std::vector<float> expected(23, 0);
    // The one of row i lies at 2i + i = 3i and the next row starts at 2i + 2, so it is cleared
    // from i = 2 on. Rows 0 and 1 keep theirs, and row 7 has no successor.
    expected[0] = expected[3] = expected[21] = 1;  // the others are cleared by the next row
    EXPECT_EQ(dst, expected);
    dst.assign(6, 5);
    // Element (i, j) lies at i + 2j. Row 1 sets index 3, and row 3 clears it as its first element.
    EXPECT_EQ(vmkmLoadIdentity_ma_32f(dst.data(), 0, 4, 8, 2, 4, 1), vmkmOk);  // columns overlap, too
    EXPECT_EQ(dst, (std::vector<float>{1, 0, 0, 0, 0, 0}));

    float a = 5, b = 5;
    float* shared[] = {&a, &b, &a, &b};  // both rows
    EXPECT_EQ(vmkmLoadIdentity_ma_32f_P(shared, 0, 4, 2, 2, 1), vmkmOk);
    EXPECT_EQ(std::pair(a, b), std::pair(0.f, 1.f));
}
TEST(LoadIdentity, InPlanes) {
    constexpr int E = sizeof(float), width = 4, height = 3, count = 40;
    for (const int step : {count, 2}) {  // with a step of 2, members overlap, and the last one is complete
        // `expected` starts with the same fives, so floats outside the matrices have to keep them.
        // With a step of 2 the last index written is 39 + 11 * 2 = 61.
        std::vector<float> dst(width * height * count, 5), expected = dst;
        for (int k = 0; k < count; ++k)
            for (int i = 0; i < height; ++i)
                for (int j = 0; j < width; ++j) expected[k + (i * width + j) * step] = i == j;
        EXPECT_EQ(vmkmLoadIdentity_ma_32f(dst.data(), E, width * step * E, step * E, width, height, count), vmkmOk);
        EXPECT_EQ(dst, expected);
    }
}

// Arguments that are all bad at first.
template <class T> struct Arguments {
    static constexpr int32_t E = sizeof(T);
    T memory[8] = {};
    T* pointers[2] = {memory, memory};

    T* base = nullptr;
    T** table = nullptr;
    // The strides are no multiples of the element size: 2 and 5 for float, 4 and 9 for double. The
    // offset is a multiple but negative, so its sign is what must be refused.
    int32_t size = 0, count = 0, stride = E / 2, objStride = E + 1, offset = -E;

    // Mends what a function complains of, and says what that was.
    std::string mend(vmkmStatusCode complaint) {
        switch (complaint) {
            case vmkmErrNullPointer:
                base = memory;
                table = pointers;
                return "null ";
            case vmkmErrSizeNotPositive:
                size = 1;
                return "size ";
            case vmkmErrCountNotPositive:
                // With a single member, copying and loading identities accept any object stride,
                // so a count of 1 would hide the complaint about objStride.
                count = 2;
                return "count ";
            case vmkmErrBadOffset:
                offset = 0;
                return "offset ";
            // The status does not tell which stride is meant, so `stride` is mended first and
            // objStride at the next complaint. If objStride was meant the first time, the function
            // complains again and the second round mends it.
            case vmkmErrBadStride:
                (stride != E ? stride : objStride) = E;
                return "stride ";
            default:
                return "status " + std::to_string(complaint);
        }
    }
};

template <class T> struct Checks {
    std::string order;  // the first bad argument, the next one when that is mended, and so on
    // A plain function pointer, so the lambdas in the tables capture nothing and take all they
    // pass from Arguments.
    vmkmStatusCode (*call)(Arguments<T>&);
};
template <class T, std::size_t n> void expectOrders(const Checks<T> (&cases)[n]) {
    for (const auto& [order, call] : cases) {
        Arguments<T> a;
        std::string complaints;
        // At most six mendings are possible: null, size, count, offset and two strides. The fixed
        // bound also ends the loop when mending does not satisfy a function.
        for (int i = 0; i < 8; ++i)
            if (const vmkmStatusCode status = call(a)) {
                const std::string complaint = a.mend(status);
                // Repeated complaints of one kind are recorded once, so two bad strides in
                // succession read as one "stride ". With another complaint between them, both
                // appear, as in "stride offset stride ".
                if (!complaints.ends_with(complaint)) complaints += complaint;
            }
        EXPECT_EQ(complaints, order) << "case " << &order - &cases[0].order;
    }
}

TEST(Move, OrderOfChecks) {
    expectChecksOfAll(VMKM_SINGLES(vmkmExtract_m), VMKM_SINGLES(vmkmExtract_t), VMKM_SINGLES(vmkmExtract_v), VMKM_ARRAYS(vmkmExtract_ma),
                      VMKM_ARRAYS(vmkmExtract_ta), VMKM_ARRAYS(vmkmExtract_va), VMKM_SINGLES(vmkmTranspose_m),
                      VMKM_ARRAYS(vmkmTranspose_ma), VMKM_ARRAYS(vmkmLoadIdentity_ma));
    using F = Arguments<float>;
    using D = Arguments<double>;
    // The orders differ between functions and have to be kept as they are: vmkmCopy_va_32f_SP
    // complains of the offset before any stride, while vmkmCopy_va_64f_SP below complains of a
    // stride first.
    expectOrders<float>({
        {"null size count offset stride ",
         [](F& a) { return vmkmCopy_va_32f_SP(a.base, a.objStride, a.stride, a.table, a.offset, a.objStride, a.size, a.count); }},
        {"null size count offset stride ",
         [](F& a) { return vmkmCopy_va_32f_LP(a.table, a.offset, a.stride, a.table, a.offset, a.objStride, a.size, a.count); }},
        {"null size count stride offset stride ",
         [](F& a) { return vmkmCopy_va_32f_PS(a.table, a.offset, a.objStride, a.base, a.objStride, a.stride, a.size, a.count); }},
        {"null size count stride offset stride ",
         [](F& a) {
             return vmkmCopy_ma_32f_SP(a.base, a.objStride, a.stride, a.stride, a.table, a.offset, a.objStride, a.size, a.size, a.count);
         }},

        {"null size stride ", [](F& a) { return vmkmExtract_m_32f(a.base, a.stride, a.stride, a.base, a.size, a.size); }},
        {"size null offset ", [](F& a) { return vmkmExtract_t_32f_P(a.table, a.offset, a.base, a.size, a.size); }},
        {"null size offset ", [](F& a) { return vmkmExtract_v_32f_P(a.table, a.offset, a.base, a.size); }},
        {"null size count offset stride ",
         [](F& a) { return vmkmExtract_ma_32f_P(a.table, a.offset, a.objStride, a.base, a.size, a.size, a.count); }},
        {"null size count offset stride ",
         [](F& a) { return vmkmExtract_ma_32f_L(a.table, a.offset, a.stride, a.stride, a.base, a.size, a.size, a.count); }},

        {"null size count stride offset ",
         [](F& a) { return vmkmLoadIdentity_ma_32f_L(a.table, a.offset, a.stride, a.stride, a.size, a.size, a.count); }},
        {"null size offset count stride ",
         [](F& a) { return vmkmLoadIdentity_ma_32f_P(a.table, a.offset, a.objStride, a.size, a.size, a.count); }},

        {"null size offset ", [](F& a) { return vmkmTranspose_m_32f_P(a.table, a.offset, a.size, a.size, a.table, a.offset); }},
        {"null count size stride offset ",
         [](F& a) {
             return vmkmTranspose_ma_32f_L(a.table, a.offset, a.stride, a.stride, a.size, a.size, a.table, a.offset, a.stride, a.stride,
                                           a.count);
         }},
    });
    expectOrders<double>({
        {"null size count stride offset stride ",
         [](D& a) { return vmkmCopy_va_64f_SP(a.base, a.objStride, a.stride, a.table, a.offset, a.objStride, a.size, a.count); }},
        {"size null offset ", [](D& a) { return vmkmExtract_v_64f_P(a.table, a.offset, a.base, a.size); }},
        {"null size count offset stride ",
         [](D& a) { return vmkmLoadIdentity_ma_64f_P(a.table, a.offset, a.objStride, a.size, a.size, a.count); }},
    });
}

TEST(Move, StrideOfASingleMember) {
    float src = 1, dst = 0;
    // Object strides of -5 and 3 are no multiples of 4, yet they pass, since with a count of 1
    // there is no second member to reach.
    EXPECT_EQ(vmkmCopy_ma_32f_SS(&src, -5, 4, 4, &dst, 3, 4, 4, 1, 1, 1), vmkmOk);
    EXPECT_EQ(dst, 1);
    EXPECT_EQ(vmkmLoadIdentity_ma_32f(&dst, 0, 4, 4, 1, 1, 1), vmkmOk);
    // Extracting and transposing differ from copying here: they refuse an object stride of 0 even
    // for a single member, and transposing does so for the destination's stride alone.
    EXPECT_EQ(vmkmExtract_ma_32f(&src, 0, 4, 4, &dst, 1, 1, 1), vmkmErrBadStride);
    EXPECT_EQ(vmkmTranspose_ma_32f(&src, 4, 4, 4, 1, 1, &dst, 0, 4, 4, 1), vmkmErrBadStride);
}

}  // namespace
