/*
 * Builds the layer table for the Gaussian draws of RayRandom, settles the draws that its quick
 * test leaves open, and holds the one shared stream.
 */
#include "numerics/rayrandom.h"

#include "numerics/random.h"

#include <random>

// Of a ziggurat of 256 layers.
constexpr double TailStart = 3.6541528853610088, LayerArea = 0.00492867323399;

static double Bell(double x) { return std::exp(-x * x / 2); }

RayRandom::RayRandom(uint64_t seed)
{
    std::mt19937_64 spread(seed);
    for (uint64_t& word : s) word = spread();

    edge[0] = LayerArea / Bell(TailStart);    // the lowest layer holds the tail too
    edge[1] = TailStart;
    for (int i = 2; i < Layers; ++i) edge[i] = std::sqrt(-2 * std::log(LayerArea / edge[i - 1] + Bell(edge[i - 1])));
    edge[Layers] = 0;
}

double RayRandom::GaussAtEdge(int layer, double x)
{
    // Here x lends only its sign; the distance beyond TailStart is drawn anew until the
    // exponential test accepts it.
    if (layer == 0) {
        double beyond;
        do beyond = Exponential() / TailStart;
        while (2 * Exponential() < beyond * beyond);
        return std::copysign(TailStart + beyond, x);
    }
    const double bottom = Bell(edge[layer]), top = Bell(edge[layer + 1]);
    return bottom + Uniform() * (top - bottom) < Bell(x) ? x : Gauss();
}

RayRandom& RayStream()
{
    static RayRandom stream(std::random_device{}());
    return stream;
}

void SeedRays(int seed)
{
    // Overwrites the stream in place, so references from RayStream stay valid.
    RayStream() = RayRandom(seed);
    SeedRandom(seed);
}
