#pragma once

#include <cstddef>
#include <vector>

// Memory for the points of distributions. A calculation makes and drops thousands of them, nearly all of one size, so
// every thread keeps what is given back for the next one that asks.

void* TakeArrayMemory(std::size_t bytes);
void ReturnArrayMemory(void* memory, std::size_t bytes) noexcept;

template <class T>
struct ArrayMemory {
    using value_type = T;
    ArrayMemory() = default;
    template <class U>
    ArrayMemory(const ArrayMemory<U>&) {}
    T* allocate(std::size_t count) { return static_cast<T*>(TakeArrayMemory(count * sizeof(T))); }
    void deallocate(T* memory, std::size_t count) noexcept { ReturnArrayMemory(memory, count * sizeof(T)); }
    bool operator==(const ArrayMemory&) const { return true; }
};

template <class T>
using Array = std::vector<T, ArrayMemory<T>>;
