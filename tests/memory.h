#pragma once
#include <sys/mman.h>

#include <algorithm>
#include <bit>
#include <cstddef>
#include <functional>
#include <map>
#include <memory>
#include <new>
#include <vector>

extern "C" void __asan_init() __attribute__((weak));

// Memory that ends where a page begins that can't be read: compilers read too far where sanitizers see nothing. With sanitizers it is a
// block of the heap, of which they watch both ends. It lies `shift` bytes off its alignment.
class Memory {
public:
    explicit Memory(std::size_t size, int shift = 0) : size(size) {
        const std::size_t bytes = std::max(page, std::bit_ceil(size + shift));
        static std::map<std::size_t, Pool> pools;
        Pool& pool = pools[bytes];
        if (pool.unused.empty() && pool.mappings < mostMappings && !__asan_init) pool.map(bytes);
        if (pool.unused.empty()) {
            block = {new unsigned char[size + shift], [](unsigned char* start) { delete[] start; }};
            data = block.get() + shift;
        } else {
            block = {pool.unused.back(), [&pool](unsigned char* start) { pool.unused.push_back(start); }};
            pool.unused.pop_back();
            data = block.get() + bytes - size - shift;
        }
    }

    std::size_t size;
    unsigned char* data;

private:
    static constexpr std::size_t page = 4096;
    static constexpr int mostMappings = 10000;  // of one size; the system allows some 30,000, with a page behind each

    struct Pool {  // mapping takes longer than most tests
        std::vector<unsigned char*> unused;
        int mappings = 0;

        void map(std::size_t bytes) {
            void* const start = mmap(nullptr, bytes + page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
            if (start == MAP_FAILED || mprotect(static_cast<unsigned char*>(start) + bytes, page, PROT_NONE)) throw std::bad_alloc();
            unused.push_back(static_cast<unsigned char*>(start));
            ++mappings;
        }
    };
    std::unique_ptr<unsigned char[], std::function<void(unsigned char*)>> block;
};
