/*
 * Measures reaction models: fragment cross sections, secondary reactions, losses, velocities,
 * two-body kinematics and scattering angles. SetUp writes the projectile and connects the target
 * in shared state, so the benchmarks that use these call it before their loop; the others pass
 * their nuclei as arguments. In some the energy or the angle grows a little with each round, so
 * that a question does not repeat.
 */
#include <benchmark/benchmark.h>

#include "nucdata/collision/losscrosssection.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "programfiles.h"
#include "reactions/epax.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/reactioncinematique.h"
#include "reactions/ruthdistr.h"
#include "reactions/secondaryreactions.h"

namespace {

// Beryllium. It has to outlive the benchmarks, since the connected function returns a reference to
// it.
Compound target(4, 4000, 3);

// Takes the mass number first: 238 and 92 give a projectile with Z = 92, N = 146 and no electrons.
void SetUp(int a, int z)
{
    SetDirectories(Paths(), ProgramFolder(), "/nowhere/");
    // The plus sign turns the lambda into a plain function pointer. That works only without
    // captures, so target stands outside the functions.
    ConnectTargetMaterial(+[]() -> const Compound& { return target; });
    Projectile() = Cproj(z, a - z, z, 500, 1, IntensityUnit::pnA);
}

// All fragments of a 238U beam.
void EpaxChart(benchmark::State& state)
{
    SetUp(238, 92);
    for (auto _ : state) {
        EPAX epax;
        double sum = 0;
        // 92 values of Z times 147 of N make 13,524 cross sections in a round. CrossSection takes
        // the mass number, hence z + n.
        for (int z = 1; z <= 92; ++z)
            for (int n = 0; n <= 146; ++n) sum += epax.CrossSection(z, z + n, static_cast<int>(state.range(0)));
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(EpaxChart)->Arg(EPAX_215)->Arg(EPAX_31a)->Unit(benchmark::kMillisecond);

// All nuclei behind one thick target.
void SecondaryReactions(benchmark::State& state)
{
    SetUp(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    Base_SR memory;
    for (auto _ : state)
        SecondaryReactionsInTarget(memory, nullptr, target, SecondaryProcedure::AllCoefficients, Celement(1, 0));
    state.counters["nuclei"] = memory.GetSize();
}
BENCHMARK(SecondaryReactions)->Args({48, 20})->Args({136, 54})->Args({238, 92})->Unit(benchmark::kMillisecond);

void LossCrossSection(benchmark::State& state)
{
    const Celement ion(16, 26);
    double energy = 100;
    for (auto _ : state) benchmark::DoNotOptimize(FusionCrossSectionOnMaterial(ion, target, energy += 1e-3));
}
BENCHMARK(LossCrossSection);

// As often as the transmission asks: once for each depth of the target.
void FragmentVelocity(benchmark::State& state)
{
    SetUp(48, 20);
    Options().velocityMethod = static_cast<int>(state.range(0));
    const Celement fragment(16, 26);
    for (auto _ : state) benchmark::DoNotOptimize(FragmentVelocityRatioInTarget(Projectile(), fragment, 140));
}
BENCHMARK(FragmentVelocity)->DenseRange(0, 5);

void TwoBodyKinematics(benchmark::State& state)
{
    const Celement a(18, 22), b(4, 5);
    // The same pair goes in and comes out, 40Ar and 9Be.
    ReactionCinematique reaction(100, a, 0, b, 0, a, 0, b, 0, false);
    double theta = 0;
    for (auto _ : state) {
        reaction.Solve(100);
        reaction.SolveAtAngle(theta += 0.001);
        benchmark::DoNotOptimize(reaction.angleC);
    }
}
BENCHMARK(TwoBodyKinematics);

// As the rays of a beam ask: a new table for each step through matter, and one angle drawn from it.
void RutherfordScattering(benchmark::State& state)
{
    const Celement beam(18, 22);
    double energy = 20, after;
    for (auto _ : state) {
        const RuthDistr angles(beam, energy += 1e-4, target, 1, 30, 10);
        // Only one angle is drawn from each table, so every angle bears the cost of building one.
        benchmark::DoNotOptimize(angles.SampleScatteringAngle(after));
    }
}
BENCHMARK(RutherfordScattering);

}    // namespace
