#pragma once

#include <cstdint>

// Which settings were made the user's defaults since the options file was last written; each bit stands for some of its
// sections.
struct ChangeFlags {
    uint32_t first = 0, second = 0;

    bool Test(int bit) const { return (bit < 32 ? first >> bit : second >> (bit - 32)) & 1; }
    bool Any() const { return first || second; }
};

constexpr int ShownOptions = 2;    // the bit of what stands on the screen; it is kept at the end of the program

ChangeFlags& ChangedOptions();
void MarkChanged(int bit);
void MarkChanged2(int bit);    // of the second word
