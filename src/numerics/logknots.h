#pragma once

#include <bit>
#include <cstdint>

// Positive numbers with 2^Bits of them in every octave. The knot below a number stands in its leading bits.
template <int Bits>
struct LogKnots {
    static constexpr int Shift = 52 - Bits;
    static int64_t Below(double x) { return std::bit_cast<int64_t>(x) >> Shift; }
    static double At(int64_t knot) { return std::bit_cast<double>(knot << Shift); }
    // One of the two neighbours, the nearer one more often: on average a linear interpolation.
    static int64_t Near(double x, uint64_t randomBits)
    {
        return (std::bit_cast<int64_t>(x) + int64_t(randomBits >> (64 - Shift))) >> Shift;
    }
};
