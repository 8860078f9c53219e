/*
 * Measures look-ups of nuclear data, kinematics and the copying of records. AskAll puts one
 * question to every known nuclide and serves the benchmarks that differ only in the question; the
 * list of nuclides is built once and kept. Mass estimates, copies and the conversion between
 * energy and Brho have loops of their own.
 */
#include "nucdata/compound.h"
#include "nucdata/decay/halflife.h"
#include "nucdata/kinematics.h"
#include "nucdata/reglage.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclearproperties.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

const std::vector<Celement>& KnownNuclides()
{
    // Built at the first call and then kept. Z starts at 1, so the free neutron is left out.
    static const std::vector<Celement> nuclides = [] {
        std::vector<Celement> all;
        for (int Z = 1; Z <= MaxZ; ++Z) {
            for (int N = 0; N <= MaxN; ++N) {
                if (GetIsotopeCodeZN(Z, N) > 0) all.emplace_back(Z, N);
            }
        }
        return all;
    }();
    return nuclides;
}

// Asks for one value of every known nuclide; the counter is the time for one.
template <class Question>
void AskAll(benchmark::State& state, Question question)
{
    for (auto _ : state) {
        for (const Celement& nucleus : KnownNuclides()) benchmark::DoNotOptimize(question(nucleus));
    }
    // Rounds times nuclides, which the library turns into items per second.
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(KnownNuclides().size()));
}

void Status(benchmark::State& state) { AskAll(state, [](auto& nucleus) { return GetIsotopeCode(nucleus); }); }
void MassExcess(benchmark::State& state) { AskAll(state, [](auto& nucleus) { return nucleus.GetMassExcess(); }); }
void IonMass(benchmark::State& state) { AskAll(state, [](auto& nucleus) { return nucleus.GetIonMassAtOwnQ(); }); }
void MeasuredHalfLife(benchmark::State& state) { AskAll(state, [](auto& nucleus) { return GetHalfLife(nucleus, 0); }); }
void ModelHalfLife(benchmark::State& state) { AskAll(state, [](auto& nucleus) { return GetHalfLife(nucleus, 1); }); }
void DecayMode(benchmark::State& state) { AskAll(state, [](auto& nucleus) { return GetDecayMode(nucleus).mode; }); }
void Momentum(benchmark::State& state) { AskAll(state, [](auto& ion) { return MomentumFromEnergy(ion, 140); }); }

// All masses that nobody has measured, as a chart of nuclear properties asks for them once.
void EstimatedMasses(benchmark::State& state)
{
    for (auto _ : state) {
        // A new table in each round, so that this object holds no masses estimated in the round
        // before.
        s_mass masses;
        masses.ReadNuclideDatabase();
        masses.FillWorkingTable();
        for (int Z = 1; Z <= 120; ++Z) {
            // Z = 50 asks for N = 25 to 110. Lookup takes the mass number first, so N = 82 is
            // asked there as 132, 50.
            for (int N = Z / 2; N <= 2 * Z + 10; ++N) benchmark::DoNotOptimize(masses.Lookup(Z + N, Z));
        }
    }
}

template <class Record>
void Copy(benchmark::State& state)
{
    const Record source;
    Record target;
    for (auto _ : state) {
        // Assigns to an existing record, so its construction is not measured.
        target = source;
        benchmark::DoNotOptimize(target);
    }
}

void BrhoAndBack(benchmark::State& state)
{
    double energy = 140;
    for (auto _ : state) {
        // The result is the input of the next round, so no round can be skipped. There and back,
        // the energy stays at 140 up to rounding.
        energy = EnergyFromBrho(BrhoFromEnergy(energy, 47.94, 20), 47.94, 20);
        benchmark::DoNotOptimize(energy);
    }
}

}  // namespace

BENCHMARK(Status);
BENCHMARK(MassExcess);
BENCHMARK(IonMass);
BENCHMARK(MeasuredHalfLife);
BENCHMARK(ModelHalfLife)->Unit(benchmark::kMillisecond);
BENCHMARK(DecayMode);
BENCHMARK(Momentum);
BENCHMARK(EstimatedMasses)->Unit(benchmark::kMillisecond);
BENCHMARK(Copy<Celement>);
BENCHMARK(Copy<Creglage>);
BENCHMARK(Copy<Compound>);
BENCHMARK(BrhoAndBack);
