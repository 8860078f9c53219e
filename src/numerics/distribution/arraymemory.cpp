#include "numerics/distribution/arraymemory.h"

#include <new>
#include <utility>

namespace {

constexpr std::size_t Step = 256, SizeCount = 256;    // arrays up to 64 kB, a list for every size

struct Free {
    Free* next;
};
thread_local Free* freeArrays[SizeCount];
thread_local bool threadEnds = false;

// Distributions may outlive the thread's own objects, so the lists themselves need no destructor.
struct Cleaner {
    ~Cleaner()
    {
        threadEnds = true;
        for (Free*& list : freeArrays)
            while (list) ::operator delete(std::exchange(list, list->next));
    }
};

std::size_t SizeIndex(std::size_t bytes) { return bytes == 0 ? 0 : (bytes - 1) / Step; }

}  // namespace

void* TakeArrayMemory(std::size_t bytes)
{
    const std::size_t i = SizeIndex(bytes);
    if (i >= SizeCount) return ::operator new(bytes);
    if (Free* const memory = freeArrays[i]) {
        freeArrays[i] = memory->next;
        return memory;
    }
    return ::operator new((i + 1) * Step);
}

void ReturnArrayMemory(void* memory, std::size_t bytes) noexcept
{
    static thread_local const Cleaner cleaner;
    const std::size_t i = SizeIndex(bytes);
    if (i >= SizeCount || threadEnds) {
        ::operator delete(memory);
        return;
    }
    freeArrays[i] = new (memory) Free{freeArrays[i]};
}
