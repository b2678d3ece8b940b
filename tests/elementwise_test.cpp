// Sums, differences, products with constants, linear combinations, cross products: every function against its formula.
#include <sys/mman.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <string_view>

#include "mode.h"
#include "objects.h"

namespace {

// An operand, by its letters in the names of functions. Lists of them are in the order of the C arguments: of Sub_cv, too, {v, c}.
enum class Code { m, t, ma, ta, v, va, c, ca };
using enum Code;
// The codes ending in a stand for operands with a member of their own for each result; the others
// give their single member to all results.
constexpr bool isArray(Code code) { return code == ma || code == ta || code == va || code == ca; }
constexpr bool isTransposed(Code code) { return code == t || code == ta; }
constexpr bool isConstant(Code code) { return code == c || code == ca; }
constexpr Kind kind(Code code) {
    // Indexed by the value of the code, so its order has to be that of the enumerators. A
    // transposed operand has the kind of a plain one, since only the indexes are swapped on
    // reading.
    constexpr Kind kinds[] = {Kind::matrix, Kind::matrix,  Kind::matrices,  Kind::matrices,
                              Kind::vector, Kind::vectors, Kind::constants, Kind::constants};
    return kinds[static_cast<int>(code)];
}

// Columns come first here, whereas `Objects` is constructed with rows first.
struct Size {
    int width, height, count;
};
// The size of an operand in memory, for results of size `used`. With {3, 2, 7}, a ta has members
// of {2, 3, 7}, a t is {2, 3, 1}, and a ca is {1, 1, 7}.
constexpr Size stored(Code code, Size used) {
    const int members = isArray(code) ? used.count : 1;
    if (isConstant(code)) return {1, 1, members};
    return isTransposed(code) ? Size{used.height, used.width, members} : Size{used.width, used.height, members};
}

// Of a C function: a pointer or a number.
struct Argument {
    // Set for pointers; a number leaves it null, and a pointer leaves `number` 0. A double holds
    // each int32_t and float exactly, so one field is enough for strides, counts and constants.
    void* pointer;
    double number;
    // ChecksEveryOperand compares lists of arguments to see whether a changed field is passed to
    // the function at all.
    friend bool operator==(const Argument&, const Argument&) = default;
    // T is the type of the parameter in the C function and decides which of the two fields is
    // read.
    template <class T> T as() const {
        if constexpr (std::is_pointer_v<T>) return reinterpret_cast<T>(pointer);
        else return static_cast<T>(number);
    }
};

// An operand of whatever type, description and code: element (i, j) for result k.
struct Operand {
    virtual ~Operand() = default;
    // The indexes are those of the result: an operand with one member ignores k, a transposed one
    // swaps i and j, and a constant ignores all but k.
    virtual double operator()(int k, int i, int j) const = 0;
    virtual std::vector<Argument> arguments() = 0;
    virtual bool untouched() const = 0;
    virtual bool gapsUntouched() = 0;

    Code code;
    int members;
    // They lead to fields of the same object, so that a test can change the description through
    // the base class. An operand therefore has to stay where it was made, which holding it by
    // unique_ptr ensures.
    std::array<int32_t*, 3> strides;  // between members, rows and elements
    int32_t* byteOffset;
    // Makes `arguments()` pass a null pointer, while the memory and its description stay as they
    // are.
    bool null = false;
};
template <class T, As as, Code ofCode> struct OperandOf : Operand, Objects<T, as, kind(ofCode)> {
    using Base = Objects<T, as, kind(ofCode)>;
    // Takes the size in memory, which `makeOperand` has already got from `stored`, and not the
    // size of the result.
    OperandOf(Size size, Gaps gaps) : Base(size.height, size.width, size.count, gaps) {
        code = ofCode;
        members = this->count;
        strides = {&this->objStride, &this->rowStride, &this->elemStride};
        byteOffset = &this->offset;
    }
    double operator()(int k, int i, int j) const override {
        // Maps the indexes of the result to those in memory. For a ta, element (k, 0, 2) of the
        // result is read from row 2, column 0 of member k; for a v, any k reads member 0.
        if (!isArray(ofCode)) k = 0;
        if (isConstant(ofCode)) i = j = 0;
        return isTransposed(ofCode) ? Base::operator()(k, j, i) : Base::operator()(k, i, j);
    }
    bool untouched() const override { return Base::untouched(); }
    bool gapsUntouched() override { return Base::gapsUntouched(); }

    std::vector<Argument> arguments() override {
        // A single constant is passed by value, so it contributes one number and has neither a
        // pointer nor strides.
        if (ofCode == c) return {{nullptr, (*this)(0, 0, 0)}};
        return std::apply(
            [&](auto* pointer, auto... numbers) {
                // The pointer comes first, then the strides or offsets in the order in which
                // `args()` gives them. The list is made anew on each call, and so it shows what a
                // test has changed since. The casts take away constness, which `Argument` does not
                // keep.
                return std::vector<Argument>{{null ? nullptr : const_cast<void*>(static_cast<const void*>(pointer)), 0},
                                             {nullptr, static_cast<double>(numbers)}...};
            },
            Base::args());
    }
};
using MakeOperand = std::unique_ptr<Operand> (*)(Size, Gaps);
// Turns a code known at run time into a template argument: it makes one factory for each code and
// picks one by the value of the enumerator, so the table has to keep their order.
template <class T, As as> MakeOperand makeOperand(Code code) {
    constexpr auto make = []<Code code>() -> MakeOperand {
        return [](Size size, Gaps gaps) -> std::unique_ptr<Operand> {
            return std::make_unique<OperandOf<T, as, code>>(stored(code, size), gaps);
        };
    };
    const MakeOperand all[] = {make.template operator()<m>(),  make.template operator()<t>(), make.template operator()<ma>(),
                               make.template operator()<ta>(), make.template operator()<v>(), make.template operator()<va>(),
                               make.template operator()<c>(),  make.template operator()<ca>()};
    return all[static_cast<int>(code)];
}

struct Function;

// A function with operands for a call.
struct Call {
    // A reference, so the function has to outlive the call. `ofEveryFunction` keeps its list in a
    // static variable.
    const Function& function;
    // The size that the function is told, read at each call. Tests may change it after the
    // operands were made, which leaves their memory as it was.
    Size size;
    std::vector<std::unique_ptr<Operand>> sources;
    std::unique_ptr<Operand> dst;

    vmkmStatusCode operator()() { return into(*dst); }
    // Calls with the sources and any destination, even one of the sources, to work in place.
    vmkmStatusCode into(Operand& destination);
};

// One entry of the list that the tests go through. The types are erased: `function` has lost its
// signature, and `call`, `operand` and `expected` were instantiated for the right one when the
// entry was added.
struct Function {
    std::string_view name;
    std::vector<Code> codes;
    As as;
    // The size of an element, 4 for float, as the tests compare it or use it as a stride.
    int bytes;
    bool sized;  // not a cross product
    MakeOperand (*operand)(Code);
    // Casts the function back to its own type and spreads the arguments over its parameters.
    vmkmStatusCode (*call)(void (*function)(), const std::vector<Argument>&);
    void (*function)();
    double (*expected)(const Call&, int k, int i, int j);

    bool any(bool (*of)(Code)) const { return std::any_of(codes.begin(), codes.end(), of); }
    bool matrices() const {
        // Relies on the order of the enumerators, in which m, t, ma and ta come first.
        return any([](Code code) { return code <= ta; });
    }
    bool arrays() const { return any(isArray); }

    // Makes operands for a result of this size. The destination is derived from the codes: a
    // matrix if a source is one, an array if a source is one, and never transposed. Mul_tac with
    // {ta, c} thus writes an ma, and Add_vca with {v, ca} a va.
    Call operator()(Size size, Gaps gaps = {}, Gaps dstGaps = {}) const {
        // Dimensions that the function does not have become 1, so that `each` visits just the
        // elements that are written.
        if (!matrices()) size.height = 1;
        if (!arrays()) size.count = 1;
        const Code one = matrices() ? m : v, each = matrices() ? ma : va;
        Call made{*this, size, {}, operand(arrays() ? each : one)(size, dstGaps)};
        for (Code code : codes) made.sources.push_back(operand(code)(size, gaps));
        return made;
    }
};

// Builds the arguments in the order of the C functions: sources, destination, then width, height
// and count as far as the function has them. Add_vac ends with width and count, CrossProduct_vava
// with the count alone.
vmkmStatusCode Call::into(Operand& destination) {
    std::vector<Argument> all;
    const auto add = [&](const std::vector<Argument>& more) { all.insert(all.end(), more.begin(), more.end()); };
    for (const auto& source : sources) add(source->arguments());
    add(destination.arguments());
    if (function.sized) add({{nullptr, double(size.width)}});
    if (function.matrices()) add({{nullptr, double(size.height)}});
    if (function.arrays()) add({{nullptr, double(size.count)}});
    return function.call(function.function, all);
}
// The parameter serves to deduce the signature and is not used otherwise. The lambda captures
// nothing, so that it converts to the plain pointer in `Function::call`, which is why it receives
// the function again.
template <class... Args> auto caller(vmkmStatusCode (*)(Args...)) {
    return [](void (*function)(), const std::vector<Argument>& arguments) {
        // The indexes below come from the signature and are not checked against the vector, so a
        // wrong list of codes shows up here first.
        EXPECT_EQ(arguments.size(), sizeof...(Args));
        return [&]<std::size_t... n>(std::index_sequence<n...>) {
            return reinterpret_cast<vmkmStatusCode (*)(Args...)>(function)(arguments[n].template as<Args>()...);
        }
        (std::index_sequence_for<Args...>{});
    };
}

// What an element of the result is, from at(n), the same element of source n.
const auto sum = [](auto at) { return at(0) + at(1); };
const auto difference = [](auto at) { return at(0) - at(1); };
// For c - v, whose codes are {v, c} all the same: source 0 is the vector and source 1 the
// constant.
const auto fromConstant = [](auto at) { return at(1) - at(0); };
const auto product = [](auto at) { return at(0) * at(1); };
// The sources are vector, constant, vector, constant, so each constant stands one place behind its
// vector.
const auto combination = [](auto at) { return at(1) * at(0) + at(3) * at(2); };
const auto scaledSum = [](auto at) { return at(1) * at(0) + at(2); };
const auto cross = [](auto at) { return at(0, 1) * at(1, 2) - at(0, 2) * at(1, 1); };  // elements 1 and 2 further on, in a circle

template <class T> struct At {
    const Call& call;
    int k, i, j;
    // The operand gives a double; the cast back to T makes the formula compute and round in the
    // precision of the function. Without `further`, j is taken as it is, for vectors longer than
    // 3. With it, j = 2 and 2 further on gives (2 + 2) % 3 = 1.
    T operator()(int n, int further = 0) const { return static_cast<T>((*call.sources[n])(k, i, further ? (j + further) % 3 : j)); }
};
// The formula is known by its type alone, as a lambda without captures can be constructed from it.
// So this is a plain function whose address fits into `Function::expected`.
template <class T, class Formula> double expected(const Call& call, int k, int i, int j) { return Formula{}(At<T>{call, k, i, j}); }

template <class Functions, class Formula>
void add(std::vector<Function>& all, std::string_view name, const Functions& functions, Formula, std::vector<Code> codes) {
    everywhere([&]<class T, As as>() {
        const auto function = functions.template get<T, as>();
        // The cross product is recognised by the type of its lambda. Its const has to go, since
        // `cross` is a constant but `Formula` was deduced without it.
        constexpr bool sized = !std::is_same_v<Formula, std::remove_const_t<decltype(cross)>>;
        all.push_back({name, codes, as, sizeof(T), sized, &makeOperand<T, as>, caller(function), reinterpret_cast<void (*)()>(function),
                       &expected<T, Formula>});
        // `arrays()` looks at the codes of the finished entry, so it is added first and taken back
        // if need be.
        if (as == As::perObject && !all.back().arrays()) all.pop_back();  // there is none
    });
}

std::vector<Function> allFunctions() {
    std::vector<Function> all;
// The name without its prefix becomes the text that tests compare, and the codes have to follow
// the order of the parameters, because `Call::into` passes the sources in that order.
#define SINGLES(name, formula, ...) add(all, #name, VMKM_SINGLES(vmkm##name), formula, {__VA_ARGS__})
#define ARRAYS(name, formula, ...) add(all, #name, VMKM_ARRAYS(vmkm##name), formula, {__VA_ARGS__})
    SINGLES(Add_mm, sum, m, m);
    SINGLES(Add_tm, sum, t, m);
    SINGLES(Add_tt, sum, t, t);
    ARRAYS(Add_mam, sum, ma, m);
    ARRAYS(Add_mat, sum, ma, t);
    ARRAYS(Add_tam, sum, ta, m);
    ARRAYS(Add_tat, sum, ta, t);
    ARRAYS(Add_mama, sum, ma, ma);
    ARRAYS(Add_tama, sum, ta, ma);
    ARRAYS(Add_tata, sum, ta, ta);
    SINGLES(Sub_mm, difference, m, m);
    SINGLES(Sub_mt, difference, m, t);
    SINGLES(Sub_tm, difference, t, m);
    SINGLES(Sub_tt, difference, t, t);
    ARRAYS(Sub_mam, difference, ma, m);
    ARRAYS(Sub_mat, difference, ma, t);
    ARRAYS(Sub_tam, difference, ta, m);
    ARRAYS(Sub_tat, difference, ta, t);
    ARRAYS(Sub_mma, difference, m, ma);
    ARRAYS(Sub_mta, difference, m, ta);
    ARRAYS(Sub_tma, difference, t, ma);
    ARRAYS(Sub_tta, difference, t, ta);
    ARRAYS(Sub_mama, difference, ma, ma);
    ARRAYS(Sub_mata, difference, ma, ta);
    ARRAYS(Sub_tama, difference, ta, ma);
    ARRAYS(Sub_tata, difference, ta, ta);

    SINGLES(Add_vv, sum, v, v);
    ARRAYS(Add_vav, sum, va, v);
    ARRAYS(Add_vava, sum, va, va);
    SINGLES(Add_vc, sum, v, c);
    ARRAYS(Add_vac, sum, va, c);
    ARRAYS(Add_vca, sum, v, ca);
    ARRAYS(Add_vaca, sum, va, ca);
    SINGLES(Sub_vv, difference, v, v);
    ARRAYS(Sub_vav, difference, va, v);
    ARRAYS(Sub_vva, difference, v, va);
    ARRAYS(Sub_vava, difference, va, va);
    SINGLES(Sub_vc, difference, v, c);
    ARRAYS(Sub_vac, difference, va, c);
    ARRAYS(Sub_vca, difference, v, ca);
    ARRAYS(Sub_vaca, difference, va, ca);
    // The formula is turned round instead of the codes, which stay in the order of the arguments.
    SINGLES(Sub_cv, fromConstant, v, c);
    ARRAYS(Sub_cva, fromConstant, va, c);
    ARRAYS(Sub_cav, fromConstant, v, ca);
    ARRAYS(Sub_cava, fromConstant, va, ca);

    SINGLES(Mul_vc, product, v, c);
    ARRAYS(Mul_vac, product, va, c);
    ARRAYS(Mul_vca, product, v, ca);
    ARRAYS(Mul_vaca, product, va, ca);
    SINGLES(Mul_mc, product, m, c);
    SINGLES(Mul_tc, product, t, c);
    ARRAYS(Mul_mac, product, ma, c);
    ARRAYS(Mul_tac, product, ta, c);
    SINGLES(LComb_vv, combination, v, c, v, c);
    ARRAYS(LComb_vav, combination, va, c, v, c);
    ARRAYS(LComb_vava, combination, va, c, va, c);
    SINGLES(Saxpy_vv, scaledSum, v, c, v);
    ARRAYS(Saxpy_vav, scaledSum, va, c, v);
    ARRAYS(Saxpy_vva, scaledSum, v, c, va);
    ARRAYS(Saxpy_vava, scaledSum, va, c, va);
    SINGLES(CrossProduct_vv, cross, v, v);
    ARRAYS(CrossProduct_vav, cross, va, v);
    ARRAYS(CrossProduct_vva, cross, v, va);
    ARRAYS(CrossProduct_vava, cross, va, va);
    return all;
}

template <class Test> void ofEveryFunction(const Test& test) {
    // Static, because each `Call` keeps a reference to its entry.
    static const std::vector<Function> all = allFunctions();
    for (const Function& function : all) {
        SCOPED_TRACE(testing::Message() << function.name << ", " << function.bytes << " bytes, description "
                                        << static_cast<int>(function.as));
        test(function);
    }
}

// Calls `test(k, i, j)` for each element of the result.
template <class Test> void each(const Call& call, const Test& test) {
    for (int k = 0; k < call.size.count; ++k)
        for (int i = 0; i < call.size.height; ++i)
            for (int j = 0; j < call.size.width; ++j) test(k, i, j);
}
// Computes the expected values from the sources as they are now, so it does not suit a call that
// has overwritten one of them.
void expectResult(const Call& call) {
    int wrong = 0;
    each(call, [&](int k, int i, int j) {
        const double result = (*call.dst)(k, i, j), expected = call.function.expected(call, k, i, j);
        // The comparison of signs tells -0 from 0, which are equal otherwise. Just the first wrong
        // element is reported, lest one fault fill the log with thousands of lines.
        if ((result != expected || std::signbit(result) != std::signbit(expected)) && !wrong++)
            ADD_FAILURE() << result << " in place of " << expected << ": member " << k << ", row " << i << ", column " << j;
    });
}

const Size sizes[] = {{1, 1, 3}, {3, 3, 5}, {4, 4, 5},   {5, 5, 3}, {6, 6, 3},  {2, 2, 9},  {3, 2, 7},  {1, 4, 3},
                      {5, 1, 4}, {7, 9, 2}, {70, 67, 2}, {3, 1, 9}, {6, 1, 11}, {3, 3, 18}, {5, 7, 40}, {13, 3, 2}};
// `inAllLayouts` compares the addresses of these entries and takes the first one for the layout
// without gaps, so that one has to stay in front.
const Gaps gapless = {}, layouts[] = {gapless, {.row = 1, .shift = 1}, {.object = 2}, {.elem = 1, .row = 1}};

// Calls `test(call)` with each size and each layout of the sources; that of the destination is the same, or either of them is gapless.
// Every small size, many of which have kernels of their own, comes without gaps.
template <class Test> void inAllLayouts(const Function& function, const Test& test) {
    for (int width = 1; width <= 9; ++width)
        for (int height = 1; height <= (function.matrices() ? 9 : 1); ++height) {
            SCOPED_TRACE(testing::Message() << width << " x " << height);
            // Cross products are told no width; they take vectors of 3.
            if (!function.sized && width != 3) continue;
            Call call = function({width, height, 11});
            test(call);
        }
    for (const Size& size : sizes)
        for (const Gaps& gaps : layouts)
            for (const Gaps& dstGaps : layouts) {
                // Of the 16 pairs, 10 remain: 4 with the same layout on both sides, 3 with a
                // gapless destination and 3 with gapless sources.
                if (&dstGaps != &gaps && &dstGaps != layouts && &gaps != layouts) continue;
                SCOPED_TRACE(testing::Message()
                             << size.width << " x " << size.height << " x " << size.count << ", gaps " << &gaps - layouts);
                if (!function.sized && size.width != 3) continue;
                Call call = function(size, gaps, dstGaps);
                test(call);
            }
}

TEST(Elementwise, GivesTheFormula) {
    ofEveryFunction([](const Function& function) {
        inAllLayouts(function, [](Call& call) {
            // A failed assertion leaves this lambda alone, so the other sizes and functions are
            // still tested.
            ASSERT_EQ(call(), vmkmOk);
            expectResult(call);
            EXPECT_TRUE(call.dst->gapsUntouched());
            for (const auto& source : call.sources) EXPECT_TRUE(source->untouched());
        });
    });
}

// Members that lie one within the other: the first element of each, then the second of each.
void interleave(Call& call) {
    // Puts equal elements of all members side by side in the same memory. Take 50 members with
    // strides of 12 between rows and 4 between elements of 4 bytes: members are then 4 apart, rows
    // 600 and elements 200.
    const auto interleaveOne = [&](Operand& operand) {
        const auto [member, row, element] = operand.strides;
        *member = call.function.bytes;
        *row *= operand.members;
        *element *= operand.members;
    };
    interleaveOne(*call.dst);
    for (const auto& source : call.sources) interleaveOne(*source);
}

TEST(Elementwise, GivesTheFormulaForInterleavedMembers) {
    ofEveryFunction([](const Function& function) {
        // Strides between members, rows and elements are all needed, which the standard
        // description of an array has.
        if (function.as != As::standard || !function.arrays()) return;
        Call call = function({3, 4, 50});
        interleave(call);
        ASSERT_EQ(call(), vmkmOk);
        expectResult(call);
    });
}

TEST(Elementwise, GivesTheFormulaForMatricesColumnByColumn) {
    ofEveryFunction([](const Function& function) {
        if (function.as == As::perElement || !function.matrices()) return;
        // Exchanges the roles of rows and columns, given a matrix without gaps. For 4 rows of 3
        // floats, the strides are 48, 12 and 4: elements get 48 / (12 / 4) = 16, the length of a
        // column, and rows get 4.
        const auto turn = [&](Operand& operand) {
            const auto [member, row, element] = operand.strides;
            *element = *member / (*row / function.bytes);
            *row = function.bytes;
        };
        for (const Size& size : {Size{3, 4, 9}, {7, 5, 3}, {2, 1, 3}})
            for (const auto& [turnsSources, turnsResults] : {std::pair{true, false}, {false, true}, {true, true}}) {
                // A new call for each combination, because turning an operand twice does not bring
                // back its strides.
                Call call = function(size);
                if (turnsResults) turn(*call.dst);
                if (turnsSources)
                    for (const auto& source : call.sources) turn(*source);
                ASSERT_EQ(call(), vmkmOk);
                expectResult(call);
            }
    });
}

// The destination may be a source of its own kind, element for element.
TEST(Elementwise, WorksInPlace) {
    ofEveryFunction([](const Function& function) {
        inAllLayouts(function, [](Call& call) {
            for (const auto& source : call.sources) {
                if (source->code != call.dst->code) continue;
                // First the result goes to the destination, while the source is intact, and serves
                // as the standard for the call that overwrites the source. If a second source
                // qualifies, both calls read the first one as it has become, so they still have to
                // agree.
                ASSERT_EQ(call(), vmkmOk);
                ASSERT_EQ(call.into(*source), vmkmOk);
                each(call, [&](int k, int i, int j) { EXPECT_EQ((*source)(k, i, j), (*call.dst)(k, i, j)); });
            }
        });
    });
}

TEST(Elementwise, SumsMayReplaceATransposedSquare) {
    ofEveryFunction([](const Function& function) {
        if (function.name.starts_with("Mul")) return;
        const auto check = [&](Call call) {
            for (const auto& source : call.sources) {
                // The kind that goes with the destination, but transposed; vectors have none, and
                // so nothing is called for them.
                if (source->code != (function.arrays() ? ta : t)) continue;
                ASSERT_EQ(call(), vmkmOk);
                ASSERT_EQ(call.into(*source), vmkmOk);
                // The source is written as a plain matrix, with its own strides. Reading it
                // through its code swaps the indexes once more, so element (i, j) of the result is
                // found at (j, i).
                each(call, [&](int k, int i, int j) { EXPECT_EQ((*source)(k, j, i), (*call.dst)(k, i, j)) << call.size.width; });
            }
        };
        for (const Size& size : {Size{2, 2, 5}, {3, 3, 1}, {4, 4, 2}, {5, 5, 9}, {6, 6, 3}}) {
            for (const Gaps& gaps : layouts) check(function(size, gaps, gaps));
            if (function.as != As::standard || !function.arrays()) continue;
            Call interleaved = function(size);
            interleave(interleaved);
            check(std::move(interleaved));
        }
    });
}

// Member by member, the others would take what the first one has become.
TEST(Elementwise, TheFirstSquareGivenByElementMayReplaceASingleSource) {
    constexpr int order = 3, elements = order * order, count = 3, E = sizeof(float);
    for (const bool transposed : {false, true}) {
        const auto subtract = transposed ? vmkmSub_tma_32f_P : vmkmSub_mma_32f_P;
        // The first square is 0 to 8, the start of the results, and the pointers to it are those
        // to the first result. Ones are subtracted from it for each of the three members.
        std::vector<float> ones(elements * count, 1), results(elements * count);
        std::iota(results.begin(), results.end(), 0);
        const float *onesAt[elements], *firstAt[elements];
        float* resultsAt[elements];
        for (int e = 0; e < elements; ++e) {
            onesAt[e] = &ones[e];
            firstAt[e] = resultsAt[e] = &results[e];
        }
        ASSERT_EQ(subtract(firstAt, 0, onesAt, 0, elements * E, resultsAt, 0, elements * E, order, order, count), vmkmOk);
        for (int e = 0; e < elements * count; ++e) {
            const int i = e % elements / order, j = e % order;
            // Element 14 is row 1, column 2 of the second member: 5 - 1 = 4, or 7 - 1 = 6 if the
            // source is transposed.
            EXPECT_EQ(results[e], (transposed ? j * order + i : i * order + j) - 1) << "element " << e;
        }
    }
}

TEST(Elementwise, ReachesMembersBeyond2GiB) {
    constexpr int32_t stride = 1 << 30, count = 4, element = sizeof(float);
    // 4 GiB, with members 1 GiB apart: the third one begins 2^31 bytes on, which no int32_t can
    // hold. The product is computed in size_t for the same reason.
    constexpr std::size_t size = std::size_t{stride} * count;
    // Reserves addresses without setting memory aside for them. The pages read as zeros and are
    // provided when touched, so the test needs just the few around the members.
    void* const memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    ASSERT_NE(memory, MAP_FAILED);
    float* const base = static_cast<float*>(memory);
    float* const elements[] = {base, base + 1, base + 2};
    // Both calls work in place: the zeros become 1, then 3 through pointers to the elements.
    ASSERT_EQ(vmkmAdd_vac_32f(base, stride, element, 1, base, stride, element, 3, count), vmkmOk);
    ASSERT_EQ(vmkmAdd_vac_32f_P(elements, 0, stride, 2, elements, 0, stride, 3, count), vmkmOk);
    for (std::size_t k = 0; k < count; ++k)
        for (int j = 0; j < 3; ++j) EXPECT_EQ(base[k * (stride / element) + j], 3) << "member " << k;
    munmap(memory, size);
}

// ---- Statuses ----

enum class Fault { null, count, size, stride, offset };
// Indexed by `Fault`, so both lists have to keep the same order.
constexpr vmkmStatusCode statuses[] = {vmkmErrNullPointer, vmkmErrCountNotPositive, vmkmErrSizeNotPositive, vmkmErrBadStride,
                                       vmkmErrBadOffset};

// The order in which a function looks for faults. It may name faults that the function cannot
// have; the test removes those with `canHave`.
std::vector<Fault> orderOfChecks(const Function& function) {
    using enum Fault;
    const std::string_view name = function.name;
    if (name == "Add_vav" || name == "Sub_vav" || name == "CrossProduct_vav")
        return function.as == As::perElement ? std::vector{null, size, stride, count, offset}
                                             : std::vector{null, size, stride, offset, count};
    if (function.as == As::standard && (name == "Add_mam" || name == "Sub_mam" || name == "Sub_mma")) return {null, count, stride, size};
    return {null, count, size, stride, offset};
}

bool canHave(const Function& function, Fault fault) {
    switch (fault) {
        case Fault::null:
            return true;
        case Fault::count:
            return function.arrays();
        case Fault::size:
            return function.sized;
        case Fault::stride:
            // A single operand described by pointers to its elements has no strides to get wrong.
            return function.arrays() || function.as == As::standard;
        case Fault::offset:
            return function.as != As::standard;
    }
    return false;
}
// Spoils the destination or the size that is passed, never the memory. Strides and offsets that
// the description does not use change as well, without effect on the arguments.
void spoil(Call& call, Fault fault) {
    switch (fault) {
        case Fault::null:
            call.dst->null = true;
            break;
        case Fault::count:
            call.size.count = 0;
            break;
        case Fault::size:
            call.size.width = 0;
            break;
        case Fault::stride:
            for (int32_t* stride : call.dst->strides) *stride = 0;
            break;
        case Fault::offset:
            *call.dst->byteOffset = -8;
            break;
    }
}

// Of each two faults, the first one counts.
TEST(Elementwise, ChecksInTheOrderOfTheFamily) {
    ofEveryFunction([](const Function& function) {
        std::vector<Fault> order = orderOfChecks(function);
        std::erase_if(order, [&](Fault fault) { return !canHave(function, fault); });
        // The second fault starts at the first, so that each one is also tried alone. All five
        // together make 15 calls.
        for (std::size_t first = 0; first < order.size(); ++first)
            for (std::size_t second = first; second < order.size(); ++second) {
                Call call = function({3, 2, 3});
                spoil(call, order[first]);
                spoil(call, order[second]);
                EXPECT_EQ(call(), statuses[static_cast<int>(order[first])]) << "and " << statuses[static_cast<int>(order[second])];
            }
    });
}

TEST(Elementwise, ChecksEveryOperand) {
    ofEveryFunction([](const Function& function) {
        Call call = function({3, 2, 3});
        // Spoils one field, calls if that changes the arguments, and restores the field so that
        // the next fault is alone again. A field that this description does not pass, such as the
        // offset of a standard one, is skipped.
        const auto check = [&](Operand& operand, auto& value, auto bad, vmkmStatusCode status) {
            const auto before = operand.arguments();
            const auto good = std::exchange(value, bad);
            if (operand.arguments() != before) {
                EXPECT_EQ(call(), status) << bad << " in place of " << good;
            }
            value = good;
        };
        const auto checkAll = [&](Operand& operand) {
            check(operand, operand.null, true, vmkmErrNullPointer);
            for (int32_t* stride : operand.strides)
                for (int32_t bad : {0, -8, 18}) check(operand, *stride, bad, vmkmErrBadStride);
            for (int32_t bad : {-8, 2}) check(operand, *operand.byteOffset, bad, vmkmErrBadOffset);
        };
        for (const auto& source : call.sources)
            if (source->code != c) checkAll(*source);
        checkAll(*call.dst);
        EXPECT_TRUE(call.dst->untouched());
        // The height is passed for matrices alone, so that the others succeed. This call may
        // write, and so it has to follow the check that the destination is untouched.
        call.size.height = 0;
        EXPECT_EQ(call(), function.matrices() ? vmkmErrSizeNotPositive : vmkmOk);
    });
}

// ---- Threads ----

TEST(Elementwise, AsksForThreadsWhenThereIsWorkForThem) {
    ofEveryFunction([](const Function& function) {
        for (const int count : {5, 5000}) {
            if (!function.arrays()) continue;
            Call call = function({3, 4, count});
            EXPECT_EQ(questionsForThreads([&] { EXPECT_EQ(call(), vmkmOk); }), count > 5);
        }
    });
}

// How a family counts its work decides from how many members on it asks: here, of vectors of 8 elements.
TEST(Elementwise, AsksForThreadsFromAPromisedCountOn) {
    ofEveryFunction([](const Function& function) {
        if (function.as != As::standard || function.bytes != 4) return;
        for (const auto& [name, first] :
             {std::pair{"Add_vava", 201}, {"Add_vac", 300}, {"Sub_cva", 2400}, {"Mul_mac", 219}, {"Saxpy_vava", 126}})
            for (const int count : {first - 1, first}) {
                if (function.name != name) continue;
                Call call = function({8, 1, count});
                EXPECT_EQ(questionsForThreads([&] { EXPECT_EQ(call(), vmkmOk); }), count == first) << count << " members";
            }
    });
}

TEST(Elementwise, RoundsAsTheCallerWantsOnAnyNumberOfThreads) {
    ofEveryFunction([](const Function& function) {
        if (function.name != "Add_tam" && function.name != "Mul_vaca" && function.name != "CrossProduct_vva") return;
        // Runs the function and its formula on the same thread, one after the other, so that the
        // expected values are rounded in the mode under test, too.
        const auto expectFormula = [&] {
            Call call = function({function.sized ? 20 : 3, 2, 20000});  // whose results nobody has written yet
            EXPECT_EQ(call(), vmkmOk);
            expectResult(call);
        };
        for (int flags :
             {0, _MM_ROUND_UP | _MM_FLUSH_ZERO_ON}) {  // the first calls start the threads, which take over the mode of that moment
            const Mode mode(flags);
            expectFormula();
            onSeveralThreads(expectFormula);
        }
    });
}

}  // namespace
