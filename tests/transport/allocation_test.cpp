// A walk through the line works in memory that it keeps.

#include "ca48line.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

static long allocations = 0;

[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    ++allocations;
    return std::malloc(size > 0 ? size : 1);
}
[[gnu::noinline]] void* operator new(std::size_t size)
{
    if (void* const memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

TEST(Transmission, AllocatesNothing)
{
    Ca48Line line;
    for (const auto& [Z, N] : {std::pair(16, 26), {15, 24}, {17, 27}, {11, 18}}) {
        Ccalc record(Creglage(Z, N));
        TransmitNucleus(record, {.store = true});    // the first one makes the memory
        const long before = allocations;
        TransmitNucleus(record, {.store = true});
        const long made = allocations - before;
        EXPECT_EQ(made, 0) << "Z = " << Z << ", N = " << N;
    }
}
