#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

// Random numbers for rays: xoshiro256++ (Blackman and Vigna, ACM Trans. Math. Softw. 47 (2021) 36), which no run can
// exhaust, and Gaussians with their true tails by the ziggurat of Marsaglia and Tsang, J. Stat. Softw. 5 (2000) 8.
class RayRandom {
public:
    explicit RayRandom(uint64_t seed);

    uint64_t Bits()
    {
        const uint64_t result = std::rotl(s[0] + s[3], 23) + s[0], shifted = s[1] << 17;
        s[2] ^= s[0], s[3] ^= s[1], s[1] ^= s[2], s[0] ^= s[3], s[2] ^= shifted;
        s[3] = std::rotl(s[3], 45);
        return result;
    }
    double Uniform() { return (double(int64_t(Bits() >> 12)) + 0.5) * 0x1p-52; }    // in the open interval (0, 1)
    double Exponential() { return -std::log(Uniform()); }

    double Gauss()    // mean 0, sigma 1
    {
        const uint64_t bits = Bits();
        const int layer = bits & (Layers - 1);
        const double x = double(int64_t(bits) >> 11) * 0x1p-52 * edge[layer];
        return std::abs(x) < edge[layer + 1] ? x : GaussAtEdge(layer, x);
    }
    double Gauss(double mean, double sigma) { return sigma > 0 ? mean + sigma * Gauss() : mean; }

    // The skewed energy loss of SampleMoyalLoss for the width 1: mean 0, the tail towards positive values.
    // A Moyal variable is minus the logarithm of a squared Gaussian one.
    double SkewedLoss()
    {
        constexpr double MoyalMean = 1.2703628454614782;
        const double g = Gauss();
        return 2 / 3. * (-std::log(g * g + 1e-300) - MoyalMean);
    }

private:
    static constexpr int Layers = 256;
    double GaussAtEdge(int layer, double x);

    uint64_t s[4];
    double edge[Layers + 1];    // half widths of layers of equal area under the bell, the widest first
};

// The stream of all rays of the program. It starts differently in every session.
RayRandom& RayStream();
// The same seed gives the same rays. It also seeds the program's other stream, from which a few tables draw.
void SeedRays(int seed);
