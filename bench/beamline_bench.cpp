/*
 * Measures beam optics on two scales: rays sent through the finished map of one dipole, and the
 * recalculation of a line of ten dipoles and ten drifts. The first uses a dipole of its own, the
 * second the shared list of blocks. In both the argument is the order, 1 or 2.
 */
#include "beamline/blocks/block_d.h"
#include "beamline/optics/lineoptics.h"
#include "beamline/optics/raymap.h"

#include <benchmark/benchmark.h>

// A ray through one dipole: order 1 the matrix, order 2 with all second-order terms.
static void RayThroughDipole(benchmark::State& state)
{
    BLOCK_D dipole;
    dipole.entrance = {0.2, 20};
    dipole.exit = {0.1, 10};
    dipole.n = 0.2;
    dipole.CalcMatrix(true);
    const RayMap map(dipole, int(state.range(0)));
    std::vector<std::array<double, 6>> rays(256, {1, 2, 1, 2, 0, 0.5}), out = rays;
    for (auto _ : state) {
        for (size_t i = 0; i < rays.size(); ++i) map.Transport(rays[i].data(), out[i].data());
        benchmark::ClobberMemory();
    }
    // Inverted, the rate becomes a time: a round of 2.56 us for 256 rays shows 10 ns.
    state.counters["per ray"] = benchmark::Counter(
        double(rays.size()), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(RayThroughDipole)->Arg(1)->Arg(2);

// Maps of dipoles and drifts from their fields, chained in second order.
static void OpticsOfTwentyBlocks(benchmark::State& state)
{
    Blocks() = BlockList();
    for (int i = 0; i < 10; ++i) {
        auto* dipole = static_cast<BLOCK_D*>(CreateBlock(BlockKind::Dipole));
        if (state.range(0) == 2) dipole->CalcMatrix(true);
        CreateBlock(BlockKind::Drift)->SetLength(1);
    }
    for (auto _ : state) RecalculateOptics();
    // The list is shared by the process, so it is left empty.
    Blocks() = BlockList();
}
BENCHMARK(OpticsOfTwentyBlocks)->Arg(1)->Arg(2)->Unit(benchmark::kMicrosecond);
