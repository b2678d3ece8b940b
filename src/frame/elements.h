#pragma once
#include <cstddef>
#include <cstring>
#include <type_traits>

namespace vmkm {

template <class T> T* shifted(T* p, std::ptrdiff_t bytes) {
    using Byte = std::conditional_t<std::is_const_v<T>, const char, char>;
    return reinterpret_cast<T*>(reinterpret_cast<Byte*>(p) + bytes);
}

// Keeps GCC from putting addresses side by side in vectors, which are slow to get out again.
template <class Address> [[gnu::always_inline]] inline Address inOwnRegister(Address address) {
    asm("" : "+r"(address));
    return address;
}

// Callers' pointers need not be aligned, not even to the element: every element is read and written through these.
template <class T> std::remove_const_t<T> load(T* p) {
    std::remove_const_t<T> value;
    std::memcpy(&value, static_cast<const void*>(p), sizeof value);
    return value;
}
template <class T> void store(T* p, T value) { std::memcpy(static_cast<void*>(p), &value, sizeof value); }

}  // namespace vmkm
