// vmkm_bench [-q] [FILTER] [Google Benchmark's options]: measures the pairs whose names match, -q quickly,
// three times with the machine code in other places, and closes with the ratios ours / peer of the best times, worst first.
#include <link.h>
#include <omp.h>
#include <sys/mman.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <limits>
#include <map>
#include <regex>
#include <set>

#include "pair.h"

namespace bench::detail {

void useThreads(int threads) {
    static const int all = omp_get_max_threads();
    omp_set_num_threads(threads ? threads : all);
}

namespace {
double seconds(const std::function<void()>& work, int calls) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < calls; ++i) {
        work();
        benchmark::ClobberMemory();
    }
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
}  // namespace

// Ours and the peer take turns, some 20 microseconds each; the best turn of each counts. What else runs on the machine
// then hits both alike, and neither for long enough to show.
void measure(benchmark::State& state, const Work& work) {
    const double once = std::min(seconds(work.ours, 1), seconds(work.peer, 1));
    const int calls = 1 + static_cast<int>(20e-6 / once);
    double ours = std::numeric_limits<double>::infinity(), peer = ours;
    for (auto _ : state) {
        ours = std::min(ours, seconds(work.ours, calls));
        peer = std::min(peer, seconds(work.peer, calls));
    }
    const double nanoseconds = 1e9 / calls / static_cast<double>(work.objects);
    state.counters["ours"] = ours * nanoseconds;
    state.counters["peer"] = peer * nanoseconds;
}

}  // namespace bench::detail

namespace {

// Why some cases take longer than their peer. Only what was timed stands here.
const struct {
    std::regex cases;
    const char* reason;
} reasons[] = {
    {std::regex("(Add|Mul|Gaxpy)_(mm|mt|tm|tt|mv)_..f/[0-9x]+|.*/few/.*"), "a call that fails its last check takes 3 to 4 ns"},
    {std::regex("Det_ma_..f/2"), "with the choice of a pivot, but no division, a * d - b * c takes 1.6 to 2 times as long"},
    {std::regex("Invert_ma_(flat_)?..f/2"), "with a pivot and its reciprocal, a minimal loop takes 1.75 to 2 times as long as without"},
};

// Cases of which a mean is printed: arrays of small objects that lie side by side.
const std::regex arrays("[A-Za-z0-9]+_[a-z]*a[a-z]*(_SS)?_..f/[0-9x]+");
const struct Group {
    const char *name, *cases;
} groups[] = {
    {"matrix times matrix", "Mul_[mta]+_.*"},
    {"matrix times vector, Gaxpy", "Mul_[mt]a?va?_.*|Gaxpy_.*"},
    {"element by element, cross products", "(Add|Sub|LComb|Saxpy|CrossProduct)_.*|Mul_.*c.*_.*"},
    {"dot products, norms, traces, transposes, copies", "(DotProduct|L2Norm|FrobNorm|Trace|Transpose|Extract|Copy)_.*"},
    {"all of these", "(Mul|Gaxpy|Add|Sub|LComb|Saxpy|CrossProduct|DotProduct|L2Norm|FrobNorm|Trace|Transpose|Extract|Copy)_.*"},
};

// Copies all machine code to other physical pages: in some, the same code takes up to four times as long.
void moveCode() {
    const auto moveSegments = [](dl_phdr_info* object, size_t, void*) {
        constexpr uintptr_t page = 4096;
        for (int i = 0; i < object->dlpi_phnum; ++i) {
            const auto& segment = object->dlpi_phdr[i];
            if (segment.p_type != PT_LOAD || !(segment.p_flags & PF_X) || !segment.p_filesz || !object->dlpi_addr) continue;
            const uintptr_t start = (object->dlpi_addr + segment.p_vaddr) & -page;
            const size_t size = (object->dlpi_addr + segment.p_vaddr + segment.p_memsz - start + page - 1) & -page;
            void* copy = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
            if (copy == MAP_FAILED) continue;
            madvise(copy, size, MADV_NOHUGEPAGE);
            std::memcpy(copy, reinterpret_cast<void*>(start), size);
            if (mprotect(copy, size, PROT_READ | PROT_EXEC) == 0)
                mremap(copy, size, size, MREMAP_MAYMOVE | MREMAP_FIXED, reinterpret_cast<void*>(start));
        }
        return 0;
    };
    dl_iterate_phdr(moveSegments, nullptr);
}

class Ratios : public benchmark::BenchmarkReporter {
public:
    bool ReportContext(const Context&) override { return true; }

    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            if (run.error_occurred) {
                std::printf("%s: %s\n", run.benchmark_name().c_str(), run.error_message.c_str());
                failed = true;
            } else {
                Row& best = fastest.try_emplace(run.benchmark_name(), Row{run.benchmark_name(), run.report_label}).first->second;
                best.ours = std::min<double>(best.ours, run.counters.at("ours"));
                best.peer = std::min<double>(best.peer, run.counters.at("peer"));
            }
        }
    }

    void print() {
        for (const auto& [name, row] : fastest) rows.push_back(row);
        std::sort(rows.begin(), rows.end(), [](const Row& a, const Row& b) { return a.ratio() > b.ratio(); });
        std::printf("\nnanoseconds per object, worst ratio first\n\n%7s %12s %12s  %-10s  %s\n", "ratio", "ours", "peer", "peer", "case");
        for (const Row& r : rows)
            std::printf("%7.2f %12.2f %12.2f  %-10s  %-32s%s\n", r.ratio(), r.ours, r.peer, r.peerName.c_str(), r.name.c_str(), r.reason());

        std::printf("\nadjacent arrays against Eigen\n\n%7s %7s %7s\n", "mean", "worst", "cases");
        for (const Group& group : groups) printMean(group.name, std::regex(group.cases));
        std::set<std::string> functions;
        for (const Row& r : rows) functions.insert(r.name.substr(0, r.name.rfind("f/") - 3));
        for (const std::string& function : functions) printMean(function.c_str(), std::regex(function + "_..f/.*"));
    }

    bool failed = false;

private:
    struct Row {
        std::string name, peerName;
        double ours = std::numeric_limits<double>::infinity(), peer = ours;
        double ratio() const { return ours / peer; }
        const char* reason() const {
            const auto known =
                std::find_if(std::begin(reasons), std::end(reasons), [&](const auto& r) { return std::regex_match(name, r.cases); });
            return ratio() > 1.02 && known != std::end(reasons) ? known->reason : "";
        }
    };
    // The geometric mean of the ratios of many small objects that lie side by side.
    void printMean(const char* name, const std::regex& cases) const {
        double logarithms = 0, worst = 0;
        int count = 0;
        for (const Row& r : rows) {
            if (!std::regex_match(r.name, arrays) || !std::regex_match(r.name, cases)) continue;
            logarithms += std::log(r.ratio());
            worst = std::max(worst, r.ratio());
            ++count;
        }
        if (count) std::printf("%7.2f %7.2f %7d  %s\n", std::exp(logarithms / count), worst, count, name);
    }
    std::map<std::string, Row> fastest;
    std::vector<Row> rows;
};

}  // namespace

int main(int argc, char** argv) {
    bench::detail::useThreads(0);  // remembers how many there are
    std::vector<std::string> options{argv[0], "--benchmark_min_time=0.02"};
    for (int i = 1; i < argc; ++i) {
        const std::string option = argv[i];
        if (option == "-q") options.push_back("--benchmark_min_time=0.002");
        else options.push_back(option[0] == '-' ? option : "--benchmark_filter=" + option);
    }
    std::vector<char*> pointers;
    for (std::string& option : options) pointers.push_back(option.data());
    pointers.push_back(nullptr);
    int count = static_cast<int>(options.size());
    benchmark::Initialize(&count, pointers.data());
    if (benchmark::ReportUnrecognizedArguments(count, pointers.data())) return 2;

    Ratios ratios;
    for (int round = 0; round < 3; ++round) {
        moveCode();
        benchmark::RunSpecifiedBenchmarks(&ratios);
    }
    ratios.print();
    return ratios.failed;
}
